#include <cstdlib>

#include "bridge/stream_tokens.h"

namespace {

void require(bool holds) {
  if (!holds) std::abort();
}

/// What was kept through the edits must be what a fresh look at the text finds. Of several numbers in one
/// property list, an artifact loses one only.
void requireInStep(const StreamObj& stream) {
  // Where the data of an inline image end is a guess, which looks at what follows.
  if (stream.Text().find("BI") != std::string::npos) return;
  const StreamObj fresh(stream.Text());
  auto found = fresh.MarkedContent().begin();
  for (const MCCTokenObj& kept : stream.MarkedContent()) {
    const bool there = found != fresh.MarkedContent().end() && found->offset == kept.offset;
    if (kept.pairOffset != 0)
      require(there && found->tagEnd == kept.tagEnd && found->pairOffset == kept.pairOffset &&
              found->pairEnd == kept.pairEnd && found->mcid == kept.mcid);
    if (there) require(found->end == kept.end && found->closing == kept.closing), ++found;
  }
  require(found == fresh.MarkedContent().end());
}

}  // namespace

// A content stream whose marked content is renamed, joined and made an artifact.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  StreamObj stream(std::string(reinterpret_cast<const char*>(data), size));
  std::vector<int32_t> numbers;
  for (const MCCTokenObj& mark : stream.MarkedContent())
    if (mark.mcid >= 0 && numbers.size() < 20) numbers.push_back(mark.mcid);

  int32_t last = -1;
  for (const int32_t number : numbers) {
    if (MCCTokenObj* const mark = stream.Find(number)) stream.Rename(*mark, "/Paragraph");
    requireInStep(stream);
    MCCTokenObj *const first = stream.Find(last), *const second = stream.Find(number);
    if (first == nullptr || second == nullptr || !stream.Combine(*first, *second)) last = number;
    requireInStep(stream);
  }
  for (const int32_t number : numbers) {
    if (MCCTokenObj* const mark = stream.Find(number)) stream.Replace(*mark, "/Artifact", "/Type /Layout");
    requireInStep(stream);
  }
  stream.RemoveArtifactIDs();
  requireInStep(stream);
  return 0;
}
