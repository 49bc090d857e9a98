#include "ks/text/paragraphs/split_lead_paragraphs.h"

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "foundation/histogram.h"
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

  // What follows a line that ends early may be the next paragraph, further away. Where such lines are in the
  // majority, as in a letter, their distances would pass for the usual one.
  zqRect flow;
  paragraph->GetThreadRect(flow);
  const int32_t flowEnd = paragraph->End(&flow);
  zqHistogram withinText, all;
  const Reference* reference = &places.front();
  for (size_t i = 1; i < lines.size(); ++i) {
    if (reference->SharesRowWith(places[i])) continue;
    const int32_t distance = zqClampCoord(reference->DistanceTo(places[i]));
    all += zqSegm(distance, distance + 1);
    if (!zqEndsEarly(*lines[i - 1], *lines[i], flowEnd)) withinText += zqSegm(distance, distance + 1);
    reference = &places[i];
  }
  if (all.Count() == 0) return true;
  const zqHistogram& distances = withinText.Count() > 0 ? withinText : all;
  const int64_t usual = std::max<int64_t>((distances.GetMedian1000() + 500) / 1000, 1);

  zqTextLine* before = lines.front();
  reference = &places.front();
  size_t cut = 0;
  for (size_t i = 1; i < lines.size(); ++i) {
    zqTextLine* line = lines[i];
    const bool otherFont = line->FontDiffersFrom(before, true);
    const bool sameRow = reference->SharesRowWith(places[i]) && !otherFont && !line->ColorDiffersFrom(before);
    zqTextLine* previous = std::exchange(before, line);
    if (sameRow) continue;
    const int64_t distance = reference->DistanceTo(places[i]);
    reference = &places[i];
    if (100 * distance <= 110 * usual) continue;
    // A little more room is enough where a sentence ends.
    const int64_t allowed = otherFont ? 110 : zqEndsSentence(*previous) ? 120 : 133;
    if (100 * distance <= allowed * usual) continue;
    const int64_t confidence = (50 * (100 * distance / usual) + allowed / 2) / allowed;
    zqParagraph* piece = CreateNewParagraph(paragraph, static_cast<int32_t>(i - cut),
                                            static_cast<uint16_t>(std::min<int64_t>(confidence, 100)), false);
    if (piece == nullptr) return false;
    piece->m_firstLine = paragraph->m_firstLine + static_cast<int32_t>(cut);
    cut = i;
  }
  return cut == 0 || CreateNewParagraph(paragraph, static_cast<int32_t>(lines.size() - cut), 100) != nullptr;
}
