#include "ks/tables/ruled/steps.h"

#include <algorithm>
#include <set>

#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/object_kinds.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/heads/cell_values.h"
#include "ks/tables/table_content.h"

namespace {

constexpr int32_t kSameRule = 8;  // units

using Grid = std::unique_ptr<zqTblPrototype>;

/// Whether the rules between the columns of the lower grid go on those of the upper one. The names of its
/// rows may stand left of these, and the tint of the heads may run on behind the last column. Where each has
/// a frame, only those of a sheet with many columns belong together.
bool HaveSameRules(const zqTblPrototype& upper, const zqTblPrototype& lower) {
  constexpr std::ptrdiff_t kOneColumn = 2, kFewOfSheet = 4;  // rules
  const auto isOf = [](const OneDSet& rules) {
    return [&rules](const zqSegm& rule) {
      return std::ranges::any_of(rules,
                                 [&](const zqSegm& other) { return other.DistFrom(rule) <= kSameRule; });
    };
  };
  const zqSegm width(lower.outerRect.left - kSameRule, lower.outerRect.right + kSameRule);
  const auto isBeyond = [&](const zqSegm& rule) { return rule.start > width.end; };
  const bool isOpen = lower.depot.Lines(zqVertLines).front().type == zqBeamVirtual;
  return lower.vertLines.Count() > (isOpen ? kOneColumn : kFewOfSheet) &&
         upper.outerRect.left >= width.start &&
         std::ranges::all_of(
             upper.vertLines,
             [&](const zqSegm& rule) { return isBeyond(rule) || isOf(lower.vertLines)(rule); }) &&
         std::all_of(std::next(lower.vertLines.begin()), lower.vertLines.end(), isOf(upper.vertLines));
}

/// The texts of a page, and what they say of its grids.
class Sheet {
 public:
  explicit Sheet(zqCSO& page) : m_texts(ObjectsUnder(page, zqAnyText, zqTypePage | zqTypeTable)) {}

  /// Whether names of groups, each alone in its row, part rows without heads of their own from those above
  /// them.
  bool AreParts(const zqTblPrototype& upper, const zqTblPrototype& lower) const {
    constexpr int64_t kMostRows = 3;  // empty or with a name, between them
    const zqRect& below = lower.outerRect;
    const int64_t gap = int64_t{below.top} - upper.outerRect.bottom;
    if (gap < 0 || gap * lower.GetNumbOfRows() > kMostRows * below.Height() || !HaveSameRules(upper, lower))
      return false;
    const std::vector<zqCSO*> names = Between(upper, lower);
    const auto isBeside = [](zqCSO* name, zqCSO* next) {
      return segm::Overlap(VisibleRectOf(*name).YProj(), VisibleRectOf(*next).YProj());
    };
    const auto isSentence = [](zqCSO* name) { return IsWholeSentence(View(WideTextOf(*name))); };
    return !names.empty() && std::ranges::adjacent_find(names, isBeside) == names.end() &&
           std::ranges::none_of(names, isSentence) && GoesOn(upper, lower);
  }

  /// The rows of both, and one for each name.
  Grid Join(const zqTblPrototype& upper, const zqTblPrototype& lower, const zqList& beams) const {
    const zqRect& below = lower.outerRect;
    const zqRect whole(upper.outerRect.top, below.bottom, below.left, below.right);
    const std::vector<zqCSO*> names = Between(upper, lower);
    auto joined = std::make_unique<zqTblPrototype>(whole);
    int32_t horizontal = 0, vertical = 0;
    joined->LoadBeamsIntoTable(&beams, &horizontal, &vertical, false);
    const auto rule = [&](int32_t y, int32_t end) {
      if (whole.left + kSameRule < end) joined->AddBeam({y, y + 1, whole.left, end}, 100, zqBeamVirtual);
    };
    for (const zqSegm& line : upper.horzLines) rule(line.start, upper.outerRect.left);
    for (const zqBeam& beam : upper.depot.beams)  // what was added when that was joined
      if (beam.type == zqBeamVirtual && beam.horizontal) joined->AddBeam(beam.rect, 100, zqBeamVirtual);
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
    std::vector<zqCSO*> texts =
        m_texts.In({upper.outerRect.bottom, below.top, below.left, below.right}, kInCell);
    std::ranges::sort(texts, {}, [](zqCSO* text) { return VisibleRectOf(*text).top; });
    return texts;
  }
  /// The texts of the first row that has any, or of the last one.
  std::vector<zqCSO*> TextsAtEnd(const zqTblPrototype& grid, bool last) const {
    std::vector<zqCSO*> texts;
    for (int32_t row = 0, rows = grid.GetNumbOfRows(); row < rows && texts.empty(); ++row) {
      zqRect rect;
      grid.GetRowRect(last ? rows - 1 - row : row, nullptr, &rect, 0);
      texts = m_texts.In(rect, kInCell);
    }
    return texts;
  }
  /// Whether the upper grid begins with heads, and the lower one with values. Heads look otherwise, or have
  /// no amounts.
  bool GoesOn(const zqTblPrototype& upper, const zqTblPrototype& lower) const {
    const std::vector<zqCSO*> heads = TextsAtEnd(upper, false), first = TextsAtEnd(lower, false);
    if (heads.empty() || first.empty()) return false;
    const auto isAmount = [](zqCSO* text) { return head_cells::IsAmount(head_cells::TextOf(*text)); };
    if (std::ranges::any_of(heads, isAmount)) return false;
    return std::ranges::any_of(first, isAmount) ||
           (!LookAlike(*heads.back(), *first.back()) &&
            LookAlike(*first.back(), *TextsAtEnd(lower, true).back()));
  }

  const zqObjectCache m_texts;
};

}  // namespace

void JoinGridsApart(zqCSO& page, const zqList& beams, std::vector<Grid>& grids, zqList& doubtful) {
  const Sheet sheet(page);
  std::vector<zqTblPrototype*> byTop = TablePrototypesIn(&doubtful);
  for (const Grid& grid : grids) byTop.push_back(grid.get());
  std::ranges::stable_sort(byTop, {}, [](const zqTblPrototype* grid) { return grid->outerRect.top; });
  std::set<const zqTblPrototype*> joined;
  for (auto lower = byTop.begin(); lower != byTop.end(); ++lower) {
    const auto upper = std::find_if(byTop.begin(), lower, [&](const zqTblPrototype* other) {
      return !joined.contains(other) && sheet.AreParts(*other, **lower);
    });
    if (upper == lower) continue;
    grids.push_back(sheet.Join(**upper, **lower, beams));
    joined.insert({*upper, *lower});
    *lower = grids.back().get();
  }
  std::erase_if(grids, [&](const Grid& grid) { return joined.contains(grid.get()); });
  for (zqListElement *element = doubtful.Head(), *next; element; element = next) {
    next = element->Next();
    if (joined.contains(&PayloadOf<zqTblPrototype>(element))) doubtful.Delete(element);
  }
}
