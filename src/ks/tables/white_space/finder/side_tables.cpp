#include "ks/tables/white_space/finder/steps.h"

#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/grouping/boundaries.h"
#include "ks/tables/white_space/layout_match.h"
#include "ks/tables/white_space/lists_beside.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/tables_below.h"
#include "ks/tables/white_space/verdict.h"
#include "ks/tables/white_space/wrapped_cells.h"
#include "model/annot.h"
#include "model/region.h"
#include "model/text_line.h"

namespace wst {
namespace {

constexpr size_t kMostColumns = 4;
constexpr int32_t kWideText = 1000;  // units; running text is wider

struct RegionWidths {
  explicit RegionWidths(std::span<zqCSO* const> regions) {
    for (zqCSO* region : regions) {
      narrowest = std::min(narrowest, PlaceOf(*region).Width());
      widest = std::max(widest, PlaceOf(*region).Width());
    }
  }
  int32_t narrowest = kUnmeasured, widest = 0;
};

/// Whether all lines of some band, but one at most, are the numbers of a list.
bool HasListColumn(const zqLineMatrix& matrix, const OneDSet& bands) {
  return std::ranges::any_of(bands, [&](const zqSegm& band) {
    int32_t others = 0;
    for (const zqWSTLine& row : matrix)
      for (const zqWSTText& line : row.lines)
        others += InColumn(line.rect, band) && KindOf(line.text, true) != zqTextKind::kLabel;
    return others < 2;
  });
}

/// For a group as wide as the page: whether its bands are equally wide, and no heading hides a further gap.
bool BandsAreAlike(const zqHistogram& hist, const OneDSet& bands) {
  constexpr int32_t kAlike = 220, kSameWidth = 100;  // units
  if (bands.Count() != 2) return bands.Count() < 2 || 2 * bands.MinSegmSize() > bands.MaxSegmSize();
  const auto spread = [](const OneDSet& set) { return set.MaxSegmSize() - set.MinSegmSize(); };
  const OneDSet stacked = StackedColumns(hist, 1);
  if (stacked.Count() != 2) return stacked.Count() < 2;
  if (spread(stacked) <= kSameWidth) return true;
  if (stacked.MinSegmSize() <= kWideText) return false;
  const OneDSet body = StackedColumns(hist, hist.GetMax() / 3);
  return body.Count() <= 2 && spread(body) <= kAlike;
}

/// Whether a group looks like the text columns of a page, which regions side by side most often are, or like
/// the captions of pictures side by side. More than four never are columns.
bool CanBeColumns(zqWSTPage& page, std::span<zqCSO* const> regions) {
  constexpr int32_t kNoMargin = 10, kJustified = 5, kSmallMargin = 200, kVeryRagged = 400, kWideMargin = 600,
                    kRagged = 200, kNarrowText = 1200, kSameWidth = 200, kTextColumn = 1300;  // units
  if (regions.size() > kMostColumns) return false;
  if (std::ranges::all_of(regions, [&](zqCSO* region) { return HasBigFigureAbove(page, PlaceOf(*region)); }))
    return true;
  if (!page.hasNumberedRegions) return false;
  const zqTextBlock text = MapHist(regions);
  const OneDSet bands = Covered(text.xHist);
  const int32_t count = bands.Count();
  if (count == 0 || IsNumberTable(text.matrix, bands)) return false;

  const RegionWidths widths(regions);
  const int32_t spread = widths.widest - widths.narrowest, pageWidth = page.pageRect.Width();
  const int32_t margin = Apart(bands.Size(), pageWidth);
  // Justified text is equally wide to the unit.
  if (spread <= 1 && count <= 4)
    return margin <= kNoMargin || (count == 2 && 5 * bands.Size() > 4 * pageWidth);
  if (spread <= kJustified && count >= 3) return HasListColumn(text.matrix, bands);
  // Ragged text fills the page.
  if ((margin < kSmallMargin && spread <= kVeryRagged) ||
      (margin < kWideMargin && spread < kRagged && widths.narrowest > kNarrowText))
    return BandsAreAlike(text.xHist, bands);

  const bool acrossAllColumns = count >= 3 && Apart(bands.Size(), page.regionXCoverage.Size()) < kSameWidth;
  const bool twoOfThem = count == 2 && spread <= 4 && widths.narrowest > kTextColumn;
  if (acrossAllColumns || twoOfThem)
    return CheckPossibleColumns(page, bands) || HasListColumn(text.matrix, bands);
  if (count != 2) return false;
  const bool sidebar =
      widths.widest > 2 * widths.narrowest && widths.narrowest > kWideText && 2 * widths.widest > pageWidth;
  return sidebar || HasListColumn(text.matrix, bands);
}

/// Whether it stands inside one of them.
bool BePartOfColumns(zqWSTPage& page, std::span<zqCSO* const> regions) {
  constexpr int32_t kSameEdge = 10;  // units
  if (regions.size() > kMostColumns) return false;
  OneDSet columns;
  int32_t aligned = 0;
  for (zqCSO* other : page.objects.Blocks(zqTypeRegion | zqAnyDiagram | zqTypeImage)) {
    columns += PlaceOf(*other).XProj();
    for (zqCSO* region : regions)
      aligned += region != other && Apart(PlaceOf(*region).left, PlaceOf(*other).left) < kSameEdge;
  }
  return columns.Count() >= 2 && aligned >= 2 && std::ranges::any_of(regions, [&](zqCSO* region) {
           const zqRect own = PlaceOf(*region);
           return columns.Contains(zqSegm(own.left - 1, own.right + 1));
         });
}

/// None is more than twice as wide as another. Many regions are not compared, and pass.
bool HaveLikeWidths(std::span<zqCSO* const> regions) {
  const RegionWidths widths(regions);
  return regions.size() > kMostColumns || widths.widest <= 2 * widths.narrowest;
}

/// Text of any larger size is judged as if it had this height, in units.
constexpr int32_t kMaxLineHeight = 40;

/// Single lines join no group by themselves, but may be cells of one. Answers whether there were any.
bool IncludeOneLineRegions(zqWSTPage& page, const zqRect& rect, std::vector<zqCSO*>& regions) {
  const size_t before = regions.size();
  for (zqCSO* region : page.objects.Overlapping(rect, zqTypeRegion)) {
    if (Holds(rect, PlaceOf(*region)) && std::ranges::find(regions, region) == regions.end() &&
        GetSegsInRegion(*region).y.Count() <= 1)
      regions.push_back(region);
  }
  return regions.size() > before;
}

bool OverlapWithBigFigures(zqWSTPage& page, const zqRect& rect, const std::vector<zqCSO*>& regions) {
  constexpr int32_t kBigFigure = 800;  // units
  return std::ranges::any_of(page.objects.Overlapping(rect, zqAnyDiagram), [&](zqCSO* other) {
    const zqRect place = PlaceOf(*other);
    return std::ranges::find(regions, other) == regions.end() &&
           (other->IsOfType(zqTypeTable) || LongerSide(place) > kBigFigure);
  });
}

/// Whether lines of a head or foot are rows of their own: a rule parts them, both have values, or the upper
/// one is a title that runs on over the cells of the lower.
bool ArePartedRows(zqPageRules& rules, const zqWSTLine& above, const zqWSTLine& below) {
  const zqSegm between(above.bounds.bottom, below.bounds.top);
  const auto parts = [&](const zqRect& rule) {
    return Holds(between, rule.YProj()) && Holds(rule.XProj(), below.bounds.XProj());
  };
  return std::ranges::any_of(rules.WholeRules(), parts) || AreTwoRows(above, below) ||
         (above.lines.size() == 1 && HasCells(below) && std::ranges::count_if(below.lines, IsValue) > 1 &&
          above.bounds.right > GetLineSegs(below).GetSegm(1).start);
}

/// Takes in a head above the table and a foot below it: a few rows in its columns, behind a rule.
void MergeTopBotRegionsToWSTable(zqWSTPage& page, zqRect& table, const OneDSet& columns, OneDSet& rows) {
  constexpr int32_t kHeadReach = 170, kFootReach = 100;        // units
  constexpr int32_t kHeadGap = 50, kFootGap = 100;             // units, between their columns
  constexpr int32_t kHeadTolerance = 80, kFootTolerance = 50;  // units
  const auto fits = [&](zqCSO& region, int32_t minGap, int32_t tolerance) {
    const auto [x, y] = GetSegsInRegion(region);
    return y.Count() <= 3 && BeAlignedWithTextlines(x, columns, minGap, true) &&
           BeLeftCenterRight(x, columns, tolerance);
  };
  std::vector<zqCSO*> taken;
  bool seekHead = true, seekFoot = true;
  const zqRect reach(table.top - kHeadReach, table.bottom + kFootReach, table.left, table.right);
  for (zqCSO* region : page.objects.Overlapping(reach, zqTypeRegion)) {
    const zqRect place = PlaceOf(*region);
    if (seekHead && place.bottom < table.top) {
      if (FindRegionInArray(page, *region)) {
        seekHead = false;
      } else if (fits(*region, kHeadGap, kHeadTolerance) &&
                 page.rules.AcrossOthogonal(place.bottom, table.top, true)) {
        taken.push_back(region);
        seekHead = false;
      }
    } else if (seekFoot && table.bottom < place.top) {
      if (FindRegionInArray(page, *region)) break;
      if (fits(*region, kFootGap, kFootTolerance) &&
          page.rules.AcrossOthogonal(table.bottom - 2, place.top, true)) {
        taken.push_back(region);
        seekFoot = false;
      }
    }
  }
  for (zqCSO* region : taken) {
    table.Enclose(PlaceOf(*region));
    rows += PlaceOf(*region).YProj();
    const zqLineMatrix lines = CollectTextLines(UprightLines(*region));
    for (size_t i = 1; i < lines.size(); ++i)
      if (ArePartedRows(page.rules, lines[i - 1], lines[i]))
        rows -= zqSegm(lines[i - 1].bounds.bottom, lines[i].bounds.top);
  }
}

bool VertBeamOverlapPrevTLines(const zqLineMatrix& matrix, int32_t row, const zqRect& separator) {
  return std::ranges::any_of(std::span(matrix).first(row), [&](const zqWSTLine& above) {
    return std::ranges::any_of(above.lines,
                               [&](const zqWSTText& line) { return Overlap(line.rect, separator); });
  });
}

/// Moves a separator aside for the lines of a row that only reach into its gap. False when one fills the gap.
bool PassRow(const zqLineMatrix& matrix, const OneDSet& rows, int32_t row, const zqSegm& gap,
             zqRect& separator) {
  constexpr int32_t kRoom = 20;  // units
  for (const zqWSTText& line : matrix[row].lines) {
    if (!Overlap(line.rect, separator)) continue;
    const bool roomLeft = gap.start + kRoom < line.rect.left;
    const bool roomRight = gap.end > line.rect.right + kRoom;
    if (row == 0 || !(roomLeft || roomRight)) return false;
    separator =
        ColumnSeparator((roomLeft ? gap.start + line.rect.left : gap.end + line.rect.right) / 2, separator);
    if (VertBeamOverlapPrevTLines(matrix, row, separator)) separator.top = Middle(GapAfter(rows, row - 1));
  }
  return true;
}

/// Lays a separator in each gap, in pieces between the rows that cross it.
void AddBlockedVertBeams(zqWSTPage& page, const zqLineMatrix& matrix, const OneDSet& gaps,
                         const zqRect& table) {
  OneDSet rows;
  for (const zqWSTLine& row : matrix)
    for (const zqWSTText& line : row.lines) rows += line.rect.YProj();
  const int32_t count = RowCount(matrix);
  if (rows.Count() != count) return;

  for (const zqSegm& gap : gaps) {
    zqRect separator = ColumnSeparator(Middle(gap), table);
    for (int32_t row = 0; row < count; ++row) {
      if (PassRow(matrix, rows, row, gap, separator)) continue;
      if (row > 0) {
        separator.bottom = Middle(GapAfter(rows, row - 1));
        page.rules.Add(separator);
        separator.bottom = table.bottom;
      }
      separator.top = row + 1 < count ? Middle(GapAfter(rows, row)) : table.bottom;
    }
    page.rules.Add(separator);
  }
}

/// A heading over two columns hides the gap between them.
void DoBlockedVertBeams(zqWSTPage& page, const zqTextBlock& text, const OneDSet& columns,
                        const zqRect& table) {
  const OneDSet stacked =
      StackedColumns(text.xHist, std::min(RowCount(text.matrix) / 3, page.scanletDoc ? 4 : 2));
  if (stacked.Count() != columns.Count())
    AddBlockedVertBeams(page, text.matrix, BlockedGaps(stacked, columns), table);
}

/// Whether each text has a frame of its own, with paper between the frames: boxes side by side are no
/// columns.
bool HaveOwnFrames(zqWSTPage& page, const zqRect& group, const std::vector<zqCSO*>& regions) {
  OneDSet columns;
  for (zqCSO* region : regions) columns += PlaceOf(*region).XProj();
  const OneDSet gaps = Gaps(columns);
  const auto partsFrames = [&](const zqSegm& gap) {
    std::vector<zqRect> sides;
    for (const zqBeam* side : page.rules.Within(group, gap, false))
      if (const zqRect rule = PlaceOf(*side);
          !IsSeparator(*side) && segm::Covers(rule.YProj(), group.YProj()))
        sides.push_back(rule);
    if (sides.size() != 2) return false;
    const zqSegm height = segm::Common(sides[0].YProj(), sides[1].YProj());
    return std::ranges::none_of(page.rules.Touching(height, true), [&](const zqBeam* rule) {
      return segm::Covers(PlaceOf(*rule).XProj(), gap);
    });
  };
  return gaps.Count() > 0 && std::ranges::all_of(gaps, partsFrames);
}

/// Without the title above it, in larger letters: those of texts side by side may have been written together.
std::vector<zqTextLine*> WithoutTitle(std::vector<zqTextLine*> text) {
  constexpr float kLarger = 1.3f;
  const auto top = std::ranges::min_element(text, {}, [](zqTextLine* line) { return PlaceOf(*line).top; });
  if (top != text.end() && std::ranges::all_of(text, [&](zqTextLine* line) {
        return line == *top || (*top)->AverageScaleY() > kLarger * line->AverageScaleY();
      }))
    text.erase(top);
  return text;
}

/// Whether each column is text by itself, with words in most rows, that was written before the next one.
/// Those of a table are written row by row.
bool AreReadInTurn(std::span<zqCSO* const> regions) {
  constexpr size_t kSeveral = 3;
  OneDSet columns;
  for (zqCSO* region : regions) columns += PlaceOf(*region).XProj();
  std::vector<std::vector<zqTextLine*>> texts, bodies;
  for (const zqSegm& column : columns) {
    std::vector<zqTextLine*>& text = texts.emplace_back();
    for (zqCSO* region : regions)
      if (Overlap(PlaceOf(*region).XProj(), column))
        std::ranges::copy(UprightLines(*region), std::back_inserter(text));
    std::ranges::sort(text, {}, &zqTextLine::m_serial);
    bodies.push_back(WithoutTitle(text));
  }
  const auto hasWord = [](const zqWSTLine& row) {  // a code has to name what stands beside it
    return std::ranges::any_of(row.lines, [&](const zqWSTText& text) {
      return row.lines.size() > 1 ? SaysWord(*text.line) : HasLongWord(View(WideTextOf(*text.line)));
    });
  };
  return texts.size() > 1 && (AreWrittenInTurn(texts) || AreWrittenInTurn(bodies)) &&
         std::ranges::any_of(texts, [](zqTextPieces text) { return text.size() >= kSeveral; }) &&
         std::ranges::all_of(texts, [&](zqTextPieces text) {
           const zqLineMatrix rows = CollectTextLines(text);
           return IsRunningText(text) || 2 * std::ranges::count_if(rows, hasWord) >= std::ssize(rows);
         });
}

/// Whether each column is a form by itself, with fields at most of its texts: these name them, not what
/// stands beside them in the row.
bool AreFormsSideBySide(std::span<zqCSO* const> regions) {
  return std::ranges::all_of(regions, [](zqCSO* region) {
    const auto fields = std::ranges::count_if(zqKids(*region, zqTypeAnnot), [](const zqCSO* annot) {
      return static_cast<const zqAnnot*>(annot)->IsWidget();
    });
    return fields > 1 && 2 * fields > GetSegsInRegion(*region).y.Count();
  });
}

void MakeTableOfGroup(zqWSTPage& page, const zqWSTRegion& group) {
  constexpr int32_t kTrust = 90;  // percent of their confidence
  std::vector<zqCSO*> regions = page.objects.Find(group.objects);
  zqRect table = group.rect;
  const auto isAtPicture = [](const zqCSO* region) {
    return static_cast<const zqRegion*>(region)->m_atPicture;
  };
  if (regions.size() < 2 || std::ranges::all_of(regions, isAtPicture)) return;
  if (OverlapWithOthers(page, table, regions) && !IncludeOneLineRegions(page, table, regions)) return;
  if (OverlapWithBigFigures(page, table, regions) || HaveOwnFrames(page, table, regions)) return;
  page.hasNumberedRegions =
      std::ranges::any_of(regions, [](const zqCSO* region) { return IsNumbered(*region); });
  if (CanBeColumns(page, regions) || BePartOfColumns(page, regions) || AreListsSideBySide(regions) ||
      AreFormsSideBySide(regions) || AreReadInTurn(regions))
    return;

  // Regions of like width over half the page must show more.
  const bool strict = HaveLikeWidths(regions) && page.pageRect.Width() <= 2 * table.Width();
  zqTextBlock text = MapHist(regions);
  const zqTableVerdict verdict = BeRealWSTable(
      page, text,
      {.lineHeight = std::min(text.minLineHeight, kMaxLineHeight), .remap = strict, .mindFigures = true});
  if (!verdict.isTable) return;

  OneDSet columns = verdict.columns;
  if (TrimText(page, regions, text.minLineHeight, table)) {
    text = MapHist(regions);
    columns = CombineSegments(Covered(text.xHist), text.minLineHeight);
  }
  const zqRect body = table;
  MergeTopBotRegionsToWSTable(page, table, columns, text.ySegs);
  if (!Holds(body.XProj(), table.XProj())) {  // the head shows a column that was read apart
    text = MapHist(page.objects.Overlapping(table, zqTypeRegion));
    columns = CombineSegments(Covered(text.xHist), text.minLineHeight);
  }
  JoinHeadsToColumns(text.matrix, columns);
  CommonMarkWSTable(page, table, GetRegionConfidence(regions, kTrust));
  if (page.farEastPage) CloseRubyGapsOnY(text.ySegs);
  AnalyzeBlockY(text.matrix, text.ySegs, columns, table, page.scanletDoc);
  JoinWrappedRows(page.rules, text.matrix, columns, text.ySegs);
  page.rules.AddFormTableBeams(table, Gaps(text.ySegs), true);
  page.rules.AddFormTableBeams(table, Gaps(columns), false);
  DoBlockedVertBeams(page, text, columns, table);
}

// --- Under a bar

std::optional<zqRect> FindHorzBarFigure(const zqWSTPage& page) {
  constexpr int32_t kSlack = 50;                                      // units
  constexpr int32_t kThinnest = 201, kThickest = 249, kShort = 3000;  // units
  for (zqCSO* object : ObjectsUnder(page.cso, zqTypeFigure | zqTypeArtifact)) {
    const zqRect bar = PlaceOf(*object);
    if (!TouchesEdge(bar, PlaceOf(page.cso)) && bar.Height() >= kThinnest && bar.Height() <= kThickest &&
        bar.Width() > kShort && 3 * bar.Width() + kSlack > 2 * page.pageRect.Width())
      return bar;
  }
  return std::nullopt;
}

std::optional<zqRect> FindVertBarNumRegion(zqWSTPage& page, int32_t barRight) {
  constexpr int32_t kWidest = 249, kShort = 1800, kSameEdge = 100;  // units
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    const zqRect column = PlaceOf(*region);
    if (column.Width() > kWidest || column.Height() <= kShort || Apart(column.right, barRight) >= kSameEdge)
      continue;
    const auto amounts = std::ranges::count_if(UprightLines(*region), [](const zqTextLine* line) {
      return KindOf(TextOf(*line), false) == zqTextKind::kValue;
    });
    if (region->NumDescendentsOfType(zqTypeTextLine) < amounts + 2) return column;
  }
  return std::nullopt;
}

/// Whether no region fills the gaps between the rows of those before it.
bool ShareRows(const std::vector<zqCSO*>& regions) {
  OneDSet rows;
  return std::ranges::all_of(regions, [&](zqCSO* region) {
    const int32_t before = rows.Count();
    rows += GetSegsInRegion(*region).y;
    return rows.Count() >= before;
  });
}

}  // namespace

void side_by_side::CheckRegMatrix(zqWSTPage& page) {
  for (const zqWSTRegion& group : page.regionMatrix) MakeTableOfGroup(page, group);
}

void GrabSmallRegions(zqWSTPage& page) {
  constexpr int32_t kTrust = 80;                       // percent of their confidence
  constexpr int32_t kBelowBar = 200, kHeadings = 100;  // units
  const auto bar = FindHorzBarFigure(page);
  const auto amounts = bar ? FindVertBarNumRegion(page, bar->right) : std::nullopt;
  if (!amounts || amounts->top <= bar->bottom || amounts->top - bar->bottom > kBelowBar) return;
  zqRect table = *bar;
  table.Enclose(*amounts);
  table.top = bar->bottom + 2;

  const std::vector<zqCSO*> regions = page.objects.Overlapping(table, zqTypeRegion);
  if (regions.size() < 2 || !ShareRows(regions)) return;
  const zqTextBlock text = MapHist(regions);
  const zqTableVerdict verdict =
      BeRealWSTable(page, text, {.lineHeight = std::min(text.minLineHeight, kMaxLineHeight), .remap = true});
  if (!verdict.isTable) return;

  CommonMarkWSTable(page, table, GetRegionConfidence(regions, kTrust));
  page.rules.AddFormTableBeams(table, Gaps(text.ySegs), true);
  page.rules.AddFormTableBeams(table, Gaps(verdict.columns), false);
  // A heading may span columns; their separators begin below it.
  if (const OneDSet stacked = HackHistogram(text.xHist, 1); verdict.columns.Count() < stacked.Count()) {
    table.top += kHeadings;
    page.rules.AddFormTableBeams(table, BlockedGaps(stacked, verdict.columns), false);
  }
}

}  // namespace wst
