#include "ks/tables/ruled/grids_apart.h"

#include <algorithm>

#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/table_content.h"
#include "ks/tables/white_space/cell_text.h"

namespace {

constexpr int32_t kSameRule = 8;  // units

using Grid = std::unique_ptr<zqTblPrototype>;

/// Whether the rules between the columns of the lower grid go on those of the upper one. The names of its
/// rows may stand left of these, and the tint of the heads may run on behind the last column.
bool HaveSameRules(const zqTblPrototype& upper, const zqTblPrototype& lower) {
  constexpr std::ptrdiff_t kFewest = 4;  // rules
  const auto isOf = [](const OneDSet& rules) {
    return [&rules](const zqSegm& rule) {
      return std::ranges::any_of(rules,
                                 [&](const zqSegm& other) { return other.DistFrom(rule) <= kSameRule; });
    };
  };
  const zqSegm width(lower.outerRect.left - kSameRule, lower.outerRect.right + kSameRule);
  const auto isBeyond = [&](const zqSegm& rule) { return rule.start > width.end; };
  return lower.vertLines.Count() > kFewest && upper.outerRect.left >= width.start &&
         std::ranges::all_of(
             upper.vertLines,
             [&](const zqSegm& rule) { return isBeyond(rule) || isOf(lower.vertLines)(rule); }) &&
         std::all_of(std::next(lower.vertLines.begin()), lower.vertLines.end(), isOf(upper.vertLines));
}

/// The texts of a page, and what they say of its grids.
class Sheet {
 public:
  explicit Sheet(zqCSO& page) : m_texts(ObjectsUnder(page, zqAnyText, zqTypePage | zqTypeTable)) {}

  /// Whether names of groups, which begin in the first column, part rows of numbers from those above them.
  bool AreParts(const zqTblPrototype& upper, const zqTblPrototype& lower) const {
    constexpr int64_t kMostRows = 3;  // empty or with a name, between them
    const zqRect& below = lower.outerRect;
    const int64_t gap = int64_t{below.top} - upper.outerRect.bottom;
    if (gap < 0 || gap * lower.GetNumbOfRows() > kMostRows * below.Height() || !HaveSameRules(upper, lower))
      return false;
    const int32_t names = lower.vertLines.GetSegm(1).start;
    const auto isName = [&](zqCSO* text) { return VisibleRectOf(*text).left < names; };
    const std::vector<zqCSO*> between = Between(upper, lower);
    return !between.empty() && std::ranges::all_of(between, isName) && HasHeads(upper) &&
           BeginsWithValues(lower);
  }

  /// The rows of both, and one for each name.
  Grid Join(const zqTblPrototype& upper, const zqTblPrototype& lower, const zqList& beams) const {
    const zqRect& below = lower.outerRect;
    const zqRect whole(upper.outerRect.top, below.bottom, below.left, below.right);
    std::vector<zqCSO*> names = Between(upper, lower);
    auto joined = std::make_unique<zqTblPrototype>(whole);
    int32_t horizontal = 0, vertical = 0;
    joined->LoadBeamsIntoTable(&beams, &horizontal, &vertical, false);
    const auto rule = [&](int32_t y, int32_t end) {
      if (whole.left + kSameRule < end) joined->AddBeam({y, y + 1, whole.left, end}, 100, zqBeamVirtual);
    };
    for (const zqSegm& line : upper.horzLines) rule(line.start, upper.outerRect.left);
    for (const zqBeam& beam : upper.depot.beams)  // what was added when that was joined
      if (beam.type == zqBeamVirtual && beam.horizontal) joined->AddBeam(beam.rect, 100, zqBeamVirtual);
    std::ranges::sort(names, {}, [](zqCSO* name) { return VisibleRectOf(*name).top; });
    for (size_t i = 1; i < names.size(); ++i)
      if (const zqSegm gap(VisibleRectOf(*names[i - 1]).bottom, VisibleRectOf(*names[i]).top);
          gap.start < gap.end)
        rule(segm::Middle(gap), whole.right);
    joined->MakeTableFromBeamList(&whole);
    return joined;
  }

 private:
  static constexpr int32_t kInCell = 50;  // percent of a text
  std::vector<zqCSO*> Between(const zqTblPrototype& upper, const zqTblPrototype& lower) const {
    const zqRect& below = lower.outerRect;
    return m_texts.In({upper.outerRect.bottom, below.top, below.left, below.right}, kInCell);
  }
  std::vector<zqCSO*> TextsOfRow(const zqTblPrototype& grid, int32_t row) const {
    zqRect rect;
    grid.GetRowRect(row, nullptr, &rect, 0);
    return m_texts.In(rect, kInCell);
  }
  /// The first row that has any text says nothing but words.
  bool HasHeads(const zqTblPrototype& grid) const {
    for (int32_t row = 0; row < grid.GetNumbOfRows(); ++row)
      if (const std::vector<zqCSO*> texts = TextsOfRow(grid, row); !texts.empty())
        return std::ranges::none_of(
            texts, [](zqCSO* text) { return std::ranges::any_of(View(WideTextOf(*text)), IsPlainDigit); });
    return false;
  }
  bool BeginsWithValues(const zqTblPrototype& grid) const {
    const int32_t names = grid.vertLines.GetSegm(1).start;
    std::ptrdiff_t values = 0, words = 0;
    for (zqCSO* text : TextsOfRow(grid, 0))
      if (VisibleRectOf(*text).left >= names)
        ++(wst::KindOf(wst::TextOf(*text), false) == wst::zqTextKind::kValue ? values : words);
    return values > 1 && words == 0;
  }

  const zqObjectCache m_texts;
};

}  // namespace

void JoinGridsApart(zqCSO& page, const zqList& beams, std::vector<Grid>& grids, zqList& doubtful) {
  const Sheet sheet(page);
  std::vector<Grid*> byTop;
  for (Grid& grid : grids) byTop.push_back(&grid);
  std::ranges::stable_sort(byTop, {}, [](const Grid* grid) { return (*grid)->outerRect.top; });
  for (auto lower = byTop.begin(); lower != byTop.end(); ++lower) {
    Grid& grid = **lower;
    const auto isAbove = [&](const Grid* other) { return *other && sheet.AreParts(**other, *grid); };
    if (const auto upper = std::find_if(byTop.begin(), lower, isAbove); upper != lower) {
      grid = sheet.Join(***upper, *grid, beams);
      (*upper)->reset();
      continue;
    }
    for (zqListElement* element = doubtful.Head(); element; element = element->Next()) {
      const auto& heads = PayloadOf<zqTblPrototype>(element);
      if (!sheet.AreParts(heads, *grid)) continue;
      grid = sheet.Join(heads, *grid, beams);
      doubtful.Delete(element);
      break;
    }
  }
  std::erase(grids, nullptr);
}
