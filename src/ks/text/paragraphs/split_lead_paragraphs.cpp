#include "ks/text/paragraphs/split_lead_paragraphs.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "foundation/histogram.h"
#include "ks/common/sentences.h"
#include "ks/text/lines/line_tools.h"
#include "model/paragraph.h"
#include "model/text_line.h"

namespace {

/// A line from which the distance to the following ones is measured.
struct Reference {
  explicit Reference(zqTextLine& line)
      : baseline(zqClampCoord(double{line.BaseLine(true)})), scale(line.AverageScaleY()) {}

  int64_t DistanceTo(const Reference& other) const { return std::abs(int64_t{other.baseline} - baseline); }
  /// What stands closer is in the same row.
  bool SharesRowWith(const Reference& other) const {
    return DistanceTo(other) <= zqClampCoord((double{scale} + other.scale) / 3);
  }

  int32_t baseline;
  float scale;
};

/// Where each line from the second on begins an entry, as in a dictionary: its further lines stand in. Those
/// go on full lines, so they are not the first of paragraphs; and most that stand out follow on a line that
/// ends, as running text around a quotation does not. Empty where lines do not hang.
std::vector<bool> FindHangingEntries(zqParagraph& paragraph, const std::vector<zqTextLine*>& lines) {
  constexpr int32_t kFewest = 2;  // lines that stand in
  zqRect flow;
  paragraph.GetThreadRect(flow);
  std::vector<bool> begins(lines.size());
  int32_t inner = 0, afterEnd = 0, afterFull = 0;
  for (size_t i = 1; i < lines.size(); ++i) {
    const int64_t in = int64_t{paragraph.Start(&lines[i]->m_visRect)} - paragraph.Start();
    const bool isOver = EndsEarly(*lines[i - 1], *lines[i], paragraph.End(&flow));
    begins[i] = in <= lines[i]->Block() / 3;
    if (begins[i]) {
      ++(isOver ? afterEnd : afterFull);
    } else if (isOver) {
      return {};
    } else {
      ++inner;
    }
  }
  if (inner < kFewest || afterFull >= afterEnd) return {};
  return begins;
}

}  // namespace

zqSplitLeadParagraphs::zqSplitLeadParagraphs(uint32_t onMask, uint32_t exceptMask)
    : zqParagraphKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  SetProcessingOption(zqOptionNoParagraphRepair);
  m_changes[zqModifyCreated] = zqTypeParagraph;
}

bool zqSplitLeadParagraphs::Process(zqCSO* object) {
  auto* paragraph = static_cast<zqParagraph*>(object);
  const std::vector<zqTextLine*> lines = LinesOf(*paragraph);
  if (lines.size() < 2) return true;
  std::vector<Reference> places;
  for (zqTextLine* line : lines) places.emplace_back(*line);

  constexpr float kSolid = 0.9f;  // times the type size; what stands closer are the parts of a formula
  int64_t closest = INT32_MAX;
  zqHistogram distances;
  const Reference* reference = &places.front();
  for (size_t i = 1; i < lines.size(); ++i) {
    if (reference->SharesRowWith(places[i])) continue;
    const int32_t distance = zqClampCoord(reference->DistanceTo(places[i]));
    distances += zqSegm(distance, distance + 1);
    if (distance >= kSolid * places[i].scale) closest = std::min<int64_t>(closest, distance);
    reference = &places[i];
  }
  if (distances.Count() == 0) return true;
  const int64_t usual = std::max<int64_t>((distances.GetMedian1000() + 500) / 1000, 1);
  // Where most entries are a line long, the usual distance is the one between entries. And where paragraphs
  // have neither an indent nor a space between them, only the last line of one tells that it ends.
  const auto isBetweenEntries = [&](size_t next, int64_t distance) {
    zqTextLine &line = *lines[next - 1], &other = *lines[next];
    return (2 * distance >= 3 * closest || SentenceEndsBefore(line, other)) &&
           (EndsEarly(line, other, paragraph->End()) || EndsEarly(line, other));
  };

  const std::vector<bool> entries = FindHangingEntries(*paragraph, lines);

  size_t cut = 0;
  const auto isBelowTitle = [&](size_t next) {
    return next == cut + 1 && next + 1 < lines.size() && !BeginsItem(*lines[cut]) &&
           IsTitleOf(*lines[cut], *lines[next], *lines[next + 1]);
  };

  zqTextLine* before = lines.front();
  reference = &places.front();
  for (size_t i = 1; i < lines.size(); ++i) {
    zqTextLine* line = lines[i];
    const bool otherFont = line->FontDiffersFrom(before, true);
    const bool sameRow = reference->SharesRowWith(places[i]) && !otherFont && !line->ColorDiffersFrom(before);
    before = line;
    if (sameRow) continue;
    const int64_t distance = reference->DistanceTo(places[i]);
    reference = &places[i];
    const int64_t allowed = otherFont ? 110 : 133;  // percent of the usual distance
    const bool beginsEntry = !entries.empty() && entries[i];
    if (!beginsEntry && 100 * distance <= allowed * usual && !isBetweenEntries(i, distance) &&
        !isBelowTitle(i))
      continue;
    // A formula moves the lines of a sentence apart.
    if (!beginsEntry && SentenceGoesOn(*lines[i - 1], *line)) continue;
    const int64_t confidence = (50 * (100 * distance / usual) + allowed / 2) / allowed;
    zqParagraph* piece = CreateNewParagraph(paragraph, static_cast<int32_t>(i - cut),
                                            static_cast<uint16_t>(std::min<int64_t>(confidence, 100)), false);
    if (piece == nullptr) return false;
    piece->m_firstLine = paragraph->m_firstLine + static_cast<int32_t>(cut);
    piece->m_isListItem |= !entries.empty();
    cut = i;
  }
  paragraph->m_isListItem |= cut > 0 && !entries.empty();
  return cut == 0 || CreateNewParagraph(paragraph, static_cast<int32_t>(lines.size() - cut), 100) != nullptr;
}
