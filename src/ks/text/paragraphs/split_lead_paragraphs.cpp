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
    if (100 * distance <= allowed * usual && !isBetweenEntries(i, distance) && !isBelowTitle(i)) continue;
    // A formula moves the lines of a sentence apart.
    if (SentenceGoesOn(*lines[i - 1], *line)) continue;
    const int64_t confidence = (50 * (100 * distance / usual) + allowed / 2) / allowed;
    zqParagraph* piece = CreateNewParagraph(paragraph, static_cast<int32_t>(i - cut),
                                            static_cast<uint16_t>(std::min<int64_t>(confidence, 100)), false);
    if (piece == nullptr) return false;
    piece->m_firstLine = paragraph->m_firstLine + static_cast<int32_t>(cut);
    cut = i;
  }
  return cut == 0 || CreateNewParagraph(paragraph, static_cast<int32_t>(lines.size() - cut), 100) != nullptr;
}
