#include "ks/structure/sections/text_columns.h"

#include <algorithm>
#include <cstdlib>
#include <span>

#include "foundation/histogram.h"
#include "foundation/onedset.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/sections/sections.h"
#include "model/paragraph.h"

namespace {

constexpr int32_t kSlack = 18;  // by which a block may miss the edge of its column

struct Columns {
  int32_t start = 0;  ///< of the first
  std::vector<int32_t> widths;
  std::vector<int32_t> gaps;
};

// --- Finding them

/// Single lines and figures in a line begin anywhere.
bool ShowsColumn(zqCSO& block) {
  if (block.m_type == zqTypeParagraph) return static_cast<zqParagraph&>(block).m_lineCount > 1;
  return block.m_type == zqTypeTable || PlacementDataOf(&block)->m_placement == zqPlaceBlock;
}

/// The places where much begins, at least an inch apart.
std::vector<zqSegm> FindPeaks(const zqHistogram& starts) {
  OneDSet clusters;
  starts.GetSegments(&clusters, starts.GetMax() / 4);
  clusters.CloseSmallGaps(zqUnitsPerInch);
  std::vector<zqSegm> peaks;
  for (const zqSegm& cluster : clusters) starts.RangeOfMax(&peaks.emplace_back(), &cluster);
  return peaks;
}

/// Begins at a peak and ends before the next.
bool BelongsTo(const zqSegm& block, const std::vector<zqSegm>& peaks, size_t column) {
  return block.start >= peaks[column].start - kSlack && block.start <= peaks[column].end + kSlack &&
         (column + 1 == peaks.size() || block.end <= peaks[column + 1].start - kSlack);
}

/// Lengths near their average become the average; percent is of the sum of the two.
void EvenOut(std::vector<int32_t>& lengths, int64_t percent) {
  int64_t sum = 0;
  for (const int32_t length : lengths) sum += length;
  const int64_t average = (sum + std::ssize(lengths) / 2) / std::ssize(lengths);
  for (int32_t& length : lengths) {
    if (100 * std::abs(length - average) < percent * (length + average))
      length = static_cast<int32_t>(average);
  }
}

/// No widths when there are fewer than two columns.
Columns SetUpColumns(zqCSO& container) {
  std::vector<zqSegm> blocks;
  zqHistogram starts;
  for (zqCSO* block : zqCollect(container, zqAnyBlock)) {
    if (!ShowsColumn(*block) || !block->m_visRect.IsValid()) continue;
    const zqSegm& extent = blocks.emplace_back(block->Start(), block->End());
    starts.AddSegm({extent.start - kSlack, extent.start + kSlack},
                   zqClampCoord(int64_t{block->Block()} * 16 / zqUnitsPerInch));
  }
  if (blocks.size() < 2) return {};
  std::vector<zqSegm> peaks = FindPeaks(starts);
  for (size_t i = 0; i < peaks.size();) {
    const auto first = std::find_if(blocks.begin(), blocks.end(),
                                    [&](const zqSegm& block) { return BelongsTo(block, peaks, i); });
    if (first != blocks.end() && first->end > peaks[i].end) {
      ++i;
    } else {
      peaks.erase(peaks.begin() + static_cast<ptrdiff_t>(i));
    }
  }
  if (peaks.size() < 2) return {};

  const auto startOf = [&peaks](size_t i) { return segm::Middle(peaks[i]); };
  Columns columns;
  columns.start = startOf(0);
  for (size_t i = 0; i < peaks.size(); ++i) {
    int32_t end = peaks[i].end;
    for (const zqSegm& block : blocks) {
      if (BelongsTo(block, peaks, i)) end = std::max(end, block.end);
    }
    columns.widths.push_back(end - startOf(i));
    if (i + 1 < peaks.size()) columns.gaps.push_back(startOf(i + 1) - end);
  }
  constexpr int64_t kSameWidth = 5, kSameGap = 10;  // percent
  EvenOut(columns.widths, kSameWidth);
  EvenOut(columns.gaps, kSameGap);
  return columns;
}

// --- Marking what lies in them

bool IsInOneColumn(zqCSO& block, const Columns& columns) {
  int32_t start = columns.start;
  for (size_t i = 0; i < columns.widths.size(); ++i) {
    const int32_t end = start + columns.widths[i];
    if (block.Start() >= start - kSlack && block.End() <= end + kSlack) return true;
    if (i < columns.gaps.size()) start = end + columns.gaps[i];
  }
  return false;
}

/// The container takes the columns over from its kids.
bool CopyColumns(const Columns& columns, zqContainer& to) {
  for (zqCSO* kid : zqAllKids(to)) static_cast<zqContainer*>(kid)->FreeColumnData();
  bool good = to.SetNumColumns(static_cast<int32_t>(columns.widths.size()));
  for (size_t i = 0; good && i < columns.widths.size(); ++i) {
    const auto column = static_cast<int32_t>(i);
    good = to.SetColumnWidth(column, columns.widths[i], false) &&
           (i == columns.gaps.size() || to.SetColumnGap(column, columns.gaps[i], false));
  }
  to.SetModified(true);
  return good;
}

/// The caption that stands beside a figure stays with it, whatever its own width; else the object itself.
zqCSO& KeptWith(zqCSO& object) {
  if (!zqIsTagged(object, "Caption")) return object;
  for (zqCSO* neighbour : {object.Prev(), object.Next()}) {
    if (neighbour != nullptr && neighbour->IsOfType(zqTypeFigure)) return *neighbour;
  }
  return object;
}

bool CombineColumns(const Columns& columns, std::span<zqCSO* const> run) {
  if (run.empty()) return true;
  zqContainer* const section = zqWrap(*run[0], "Sect");
  return section != nullptr &&
         std::all_of(run.begin() + 1, run.end(), [section](zqCSO* kid) { return section->Append(kid); }) &&
         CopyColumns(columns, *section);
}

/// inColumns tells whether all of the object is; else the runs of its kids that are get containers,
/// where it may hold such.
bool CompactColumns(const Columns& columns, zqCSO& object, bool& inColumns) {
  inColumns = object.IsOfType(zqAnyBlock) && IsInOneColumn(object, columns);
  if (object.IsOfType(zqAnyBlock) || !object.AllowedKids(zqAnyBlock)) return true;
  const std::vector<zqCSO*> kids = zqAllKids(object);
  const bool divisible = !HoldsOnlyItems(object);
  size_t first = 0;
  for (size_t i = 0; i < kids.size(); ++i) {
    bool extends = false;
    if (!CompactColumns(columns, KeptWith(*kids[i]), extends)) return false;
    if (extends) continue;
    if (divisible && !CombineColumns(columns, std::span(kids).subspan(first, i - first))) return false;
    first = i + 1;
  }
  const auto run = std::span(kids).subspan(first);
  inColumns = first == 0 && !kids.empty();
  if (inColumns) return CopyColumns(columns, static_cast<zqContainer&>(object));
  return !divisible || (run.size() == 1 && run[0]->m_type == zqTypeContainer) || CombineColumns(columns, run);
}

}  // namespace

bool MarkTextColumns(zqCSO& object) {
  if (!object.IsOfType(zqAnyContainer & ~zqAnyBlock)) return true;
  const Columns columns = SetUpColumns(object);
  bool inColumns = false;
  return columns.widths.empty() || CompactColumns(columns, object, inColumns);
}
