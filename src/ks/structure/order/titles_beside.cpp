#include "ks/structure/order/steps.h"

#include <algorithm>

#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "model/text_line.h"

namespace {

using Objects = std::vector<zqCSO*>;

/// Tables and pictures side by side, and the titles that may stand over them. Lives while the order is made.
class TitledRow {
 public:
  /// The tables and pictures beside the one at this place, which is read first.
  TitledRow(const Objects& order, size_t first, const zqOrderFrame& frame) : m_frame(frame), m_order(order) {
    for (auto at = order.begin() + static_cast<ptrdiff_t>(first); at != order.end(); ++at) {
      const auto isBeside = [&](const zqCSO* other) {
        return segm::Overlap(HeightOf(**at), HeightOf(*other)) &&
               !segm::Overlap(WidthOf(**at), WidthOf(*other));
      };
      if ((*at)->IsOfType(zqAnyDiagram) && std::ranges::all_of(m_things, isBeside)) m_things.push_back(*at);
    }
  }

  /// What the last of these lines name, for each thing; nothing when they are no titles. These look alike: in
  /// other letters the title of the page may stand over one of them.
  std::vector<Objects> TitlesIn(Objects lines) const {
    std::ranges::stable_sort(lines, std::greater(), [&](const zqCSO* line) { return HeightOf(*line).end; });
    std::vector<Objects> titles;
    for (const zqCSO* thing : m_things) {
      titles.push_back(TitleOf(*thing, lines));
      if (titles.back().empty() || IsNearerAbove(titles.back(), *thing) ||
          !LookAlike(*titles.back().front(), *titles.front().front()))
        return {};
    }
    return titles;
  }

  const Objects& Things() const { return m_things; }

 private:
  zqSegm HeightOf(const zqCSO& object) const { return m_frame.AsRead(object.m_visRect).YProj(); }
  zqSegm WidthOf(const zqCSO& object) const { return m_frame.AsRead(object.m_visRect).XProj(); }

  /// The lines over one thing alone that stand nearer to it than to what is above them; the last one first.
  Objects TitleOf(const zqCSO& thing, const Objects& fromBelow) const {
    constexpr size_t kMostLines = 3;
    Objects title;
    int32_t below = HeightOf(thing).start;
    int32_t gap = 0;
    for (zqCSO* line : fromBelow) {
      if (!segm::Overlap(WidthOf(*line), WidthOf(thing))) continue;
      const int32_t white = below - HeightOf(*line).end, height = segm::Length(HeightOf(*line));
      if (title.empty()) {
        gap = white;
        if (gap < -height / 2 || gap > 2 * height) return {};
      } else if (!StandsBelow(static_cast<zqTextLine&>(*line), static_cast<zqTextLine&>(*title.back())) ||
                 white > height) {
        return white > gap ? title : Objects();
      }
      const auto isOver = [&](const zqCSO* other) { return segm::Overlap(WidthOf(*line), WidthOf(*other)); };
      if (std::ranges::count_if(m_things, isOver) > 1 || title.size() == kMostLines) return {};
      if (!title.empty() && line->Parent() != title.front()->Parent()) return {};
      title.push_back(line);
      below = HeightOf(*line).start;
    }
    return title;
  }

  /// Whether a text stands nearer to a table or picture above it than to this one.
  bool IsNearerAbove(const Objects& fromBelow, const zqCSO& thing) const {
    const int32_t white = HeightOf(thing).start - HeightOf(*fromBelow.front()).end;
    const zqCSO& top = *fromBelow.back();
    return std::ranges::any_of(m_order,
                               [&](const zqCSO* other) {
                                 const int32_t above = HeightOf(top).start - HeightOf(*other).end;
                                 return other->IsOfType(zqAnyDiagram) && above >= 0 && above < white &&
                                        segm::Overlap(WidthOf(top), WidthOf(*other));
                               }) &&
           !IsTitleOfNext(m_order, *top.Parent(), m_frame);
  }

  const zqOrderFrame& m_frame;
  const Objects& m_order;
  Objects m_things;
};

/// The text below one picture and above the one at this place, when what stands beside these is read between.
/// Null when there is none.
const zqCSO* TextBetweenPictures(const Objects& order, size_t at, const zqOrderFrame& frame) {
  const auto isApart = [&](const zqCSO* one) {
    return [&, width = frame.AsRead(one->m_visRect).XProj()](const zqCSO* other) {
      return !segm::Overlap(frame.AsRead(other->m_visRect).XProj(), width);
    };
  };
  const auto picture = order.begin() + static_cast<ptrdiff_t>(at);
  const auto rest = std::find_if_not(std::reverse_iterator(picture), order.rend(), isApart(*picture)).base();
  if (rest == picture || rest - order.begin() < 2 || !(*picture)->IsOfType(zqTypeFigure)) return nullptr;
  const zqCSO* const text = *(rest - 1);
  return IsBelowPicture(*text, **(rest - 2), frame) && std::all_of(rest, picture, isApart(text)) ? text
                                                                                                 : nullptr;
}

}  // namespace

bool PutTitlesToTheirs(Objects& order, const zqOrderFrame& frame) {
  for (size_t i = 1; i < order.size(); ++i) {
    if (!order[i]->IsOfType(zqAnyDiagram)) continue;
    const TitledRow row(order, i, frame);
    Objects lines;  // of the texts before it, as many as there may be titles
    for (size_t k = i; k > 0 && i - k < row.Things().size() && order[k - 1]->IsOfType(zqTypeRegion); --k) {
      const Objects more = zqKids(*order[k - 1], zqTypeTextLine);
      lines.insert(lines.end(), more.begin(), more.end());
    }
    if (row.Things().size() < 2) {
      const zqCSO* const text = TextBetweenPictures(order, i, frame);
      lines = text != nullptr ? zqKids(*text, zqTypeTextLine) : Objects();
    }
    const std::vector<Objects> titles = row.TitlesIn(lines);
    for (size_t k = 0; k < titles.size(); ++k) {
      zqCSO* const title = TakeOut({titles[k].rbegin(), titles[k].rend()}, order);
      if (title == nullptr) return false;
      order.insert(std::ranges::find(order, row.Things()[k]), title);
    }
  }
  return true;
}
