/*
 * Works out the space after the objects of a page in two passes over the same entries, kept in the
 * order of the walk. The first pass measures pairs that stand below one another and adds up their
 * gaps; the second fills in pairs left open from those sums, so it has to come second. The space
 * of a pair is stored on its earlier object, while the flag on the later one tells the second pass
 * what to skip.
 */
#include "ks/text/paragraphs/object_spacing.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "model/obj_iter.h"
#include "model/paragraph.h"
#include "model/struct_data_records.h"

namespace {
constexpr float kUsualSpace = 75;       // an eighth of an inch
constexpr float kLeastSpace = 18;       // less is none between paragraphs
constexpr float kFigureSpace = 18.75f;  // for what text leaves below its baseline, and a figure does not
}  // namespace

struct zqGetObjSpacing::Entry {
  explicit Entry(zqCSO& o) : object(&o) {
    if (!o.IsOfType(zqTypeParagraph)) return;
    lines = static_cast<int32_t>(o.NumDescendentsOfType(zqTypeTextLine));
    if (lines == 0) return;
    paragraph = static_cast<zqParagraph*>(object);
    zqFontData font;
    if (paragraph->GetDominantFont(&font)) size = font.vSize;
  }

  /// That of a single line is not known; it is taken for 1.2 times the font size.
  float Leading() const { return paragraph->m_leading != 0 ? paragraph->m_leading : size * 10; }
  // Lies one leading above the first baseline, so that lines set evenly across two paragraphs
  // leave no gap: a last baseline at 100, the next one at 150 and a leading of 50 give 150 - 50 -
  // 100 = 0.
  float Top() const {
    return paragraph != nullptr ? paragraph->BaseLine(true) - Leading()
                                : static_cast<float>(object->Before());
  }
  // For text this is the last baseline, reckoned from the first: 100 with 3 lines and a leading of
  // 50 gives 200.
  float Bottom() const {
    if (paragraph == nullptr) return static_cast<float>(object->After());
    return paragraph->BaseLine(true) + Leading() * static_cast<float>(lines - 1);
  }
  bool HasOwnLeading() const { return lines > 1 && paragraph->m_leading != 0; }
  void SetSpaceAfter(float space) const {
    if (object->IsOptionalContentModifiable()) SpaceDataOf(object)->SetSpaceAfter(space, true);
  }

  zqCSO* object;
  zqParagraph* paragraph = nullptr;  ///< null for a figure or table, and without text
  int32_t lines = 0;
  float size = 1;
  bool measured = false;  ///< against the one before, or left out
};

zqGetObjSpacing::zqGetObjSpacing(uint32_t onMask, uint32_t exceptMask, uint32_t typeMask)
    : zqKS(onMask, exceptMask), m_typeMask(typeMask) {
  m_process = zqProcessLayerAndBase;
  SetProcessingOption(zqOptionNoLayoutAttributes);
  m_changes[zqModifyContainer] = typeMask;
}

zqGetPgSpacing::zqGetPgSpacing(uint32_t onMask, uint32_t exceptMask)
    : zqGetObjSpacing(onMask, exceptMask, zqTypeParagraph) {}

zqGetAllSpacing::zqGetAllSpacing(uint32_t onMask, uint32_t exceptMask)
    : zqGetObjSpacing(onMask, exceptMask, zqTypeParagraph | zqAnyDiagram) {}

bool zqGetObjSpacing::Process(zqCSO* page) {
  // The sums are members, so the figures of several pages would mix without this.
  m_paraGapSum = m_paraSizeSum = m_mixedGapSum = 0;
  m_mixedCount = 0;
  std::vector<Entry> entries;
  zqObjBag_It<zqCSO> walk(*page, m_typeMask);
  while (zqCSO* object = walk++) entries.emplace_back(*object);
  SetSimpleSpacing(entries);
  SetOffsetSpacing(entries);
  return true;
}

float zqGetObjSpacing::GetSpacing(const Entry& a, const Entry& b) {
  const float gap = b.Top() - a.Bottom();
  return (a.paragraph != nullptr) == (b.paragraph != nullptr) ? gap : gap + kFigureSpace;
}

void zqGetObjSpacing::SetSimpleSpacing(std::vector<Entry>& entries) {
  constexpr int32_t kBeside = 150;  // units
  const Entry* previous = nullptr;
  const zqParagraph* lastParagraph = nullptr;
  for (Entry& entry : entries) {
    zqCSO& object = *entry.object;
    const zqPlacement placement = PlacementDataOf(&object)->m_placement;
    if (placement == zqPlaceInline || placement == zqPlaceStart) {
      // Such an object counts as done and does not become the previous one, so its neighbours are
      // measured across it.
      entry.measured = true;
      continue;
    }
    const Entry* const before = previous;
    // Moves on even if the pair is skipped below, so the next object is measured against this one.
    previous = &entry;
    if (before != nullptr) {
      const zqWritingMode mode = object.EffectiveWritingMode(),
                          other = before->object->EffectiveWritingMode();
      if (mode != zqWriteUnknown && other != zqWriteUnknown && mode != other) continue;
    }

    bool sameArea = false;
    if (entry.paragraph != nullptr) {
      const zqParagraph* const last = lastParagraph;
      lastParagraph = entry.paragraph;
      sameArea = last != nullptr && last->m_area == entry.paragraph->m_area;
      if (!sameArea && last != nullptr && before != nullptr) {
        const zqRect& r = before->object->m_visRect;
        const int64_t width = std::max(object.Inline(), object.Inline(&r));
        // Starts that lie apart by at least the wider width mean another column: 100 and 450 with
        // widths of 200 and 300 are left to the second pass.
        if (std::abs(int64_t{object.Start()} - object.Start(&r)) >= width) continue;
      }
    }
    if (before == nullptr) continue;

    const bool paragraphs = before->paragraph != nullptr && entry.paragraph != nullptr;
    float gap = GetSpacing(*before, entry);
    // What begins a quarter of an inch higher stands beside the other one, not below it.
    if (!(paragraphs && sameArea) && gap < -kBeside) continue;
    const bool turned =
        object.Orientation(false) == zqOrientOther && before->object->Orientation(false) == zqOrientOther;
    if (turned || (paragraphs && std::fabs(gap) < zqDistTolerance)) gap = 0;
    before->SetSpaceAfter(gap);
    entry.measured = true;
    if (!paragraphs) {
      m_mixedGapSum += gap;
      ++m_mixedCount;
    } else if (gap != 0) {
      // Gaps of 0 stay out, so the average tells how wide the space is where there is one.
      m_paraGapSum += gap;
      m_paraSizeSum += std::trunc(before->size + entry.size) * 0.5;
    }
  }
}

void zqGetObjSpacing::SetOffsetSpacing(const std::vector<Entry>& entries) const {
  const double mean = m_mixedCount > 0 ? m_mixedGapSum / m_mixedCount : kUsualSpace;
  for (size_t i = 1; i < entries.size(); ++i) {
    const Entry &previous = entries[i - 1], &entry = entries[i];
    if (entry.measured) continue;
    double space = mean;
    if (previous.paragraph != nullptr && entry.paragraph != nullptr) {
      // With a leading of its own on either side, the pair gets no estimate.
      if (previous.HasOwnLeading() || entry.HasOwnLeading()) continue;
      space = kUsualSpace;
      // Scales the average by the size of the letters: gaps of 60 over sizes of 20 give 3 for each
      // unit of size, so sizes 10 and 12 get 11 * 3 = 33.
      if (m_paraSizeSum > 0)
        space = std::trunc(previous.size + entry.size) * 0.5 * m_paraGapSum / m_paraSizeSum;
      if (space < kLeastSpace) space = 0;
    } else if (previous.paragraph != nullptr || entry.paragraph != nullptr) {
      space += kFigureSpace;
    }
    // An estimate is kept from being negative, though a measured gap may be.
    previous.SetSpaceAfter(static_cast<float>(std::max(space, 0.0)));
  }
}
