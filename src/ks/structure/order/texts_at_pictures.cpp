#include "ks/structure/order/steps.h"

#include <algorithm>

#include "foundation/onedset.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "model/region.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

using Objects = std::vector<zqCSO*>;
using Lines = std::vector<zqTextLine*>;

/// How far a text may stand from its picture.
constexpr int32_t kNear = zqUnitsPerInch / 4;

/// A rule or a small sign has no text of its own.
bool IsPicture(const zqCSO& object) {
  constexpr int32_t kLeastPicture = zqUnitsPerInch / 3;
  return object.IsOfType(zqTypeFigure) && ShorterSide(object.m_visRect) >= kLeastPicture;
}

/// What no white parts that runs all the way down between them.
OneDSet ColumnsOf(const std::vector<zqRect>& rects) {
  constexpr int32_t kLeastGutter = zqUnitsPerInch / 6;
  OneDSet columns;
  for (const zqRect& rect : rects) columns += rect.XProj();
  columns.CloseSmallGaps(kLeastGutter - 1);  // web pages have just that between photos
  return columns;
}

/// The pictures of the page as they are read. Region finding makes one figure of drawings that stand close to
/// each other: here they are several.
std::vector<zqRect> PicturesOf(const std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame) {
  std::vector<zqRect> pictures;
  const auto add = [&](const zqCSO& figure) {
    std::vector<zqRect> drawings;
    for (const zqCSO* drawing : zqAllKids(figure)) drawings.push_back(frame.AsRead(drawing->m_visRect));
    const zqSegm height = frame.AsRead(figure.m_visRect).YProj();
    for (const zqSegm& width : ColumnsOf(drawings))
      pictures.emplace_back(height.start, height.end, width.start, width.end);
  };
  for (const zqOrderElem& block : blocks) {
    if (IsPicture(*block.object)) add(*block.object);
  }
  return pictures;
}

/// Puts the lines first that stand between the pictures and what reaches over several of these. Returns the
/// first of the others.
Objects::iterator PartAtWideLine(Objects& lines, const std::vector<zqRect>& pictures, bool areAbove,
                                 const zqOrderFrame& frame) {
  zqSegm near(INT32_MIN, INT32_MAX);
  for (const zqCSO* line : lines) {
    const zqRect place = frame.AsRead(line->m_visRect);
    const auto isUnder = [&](const zqRect& picture) { return segm::Overlap(picture.XProj(), place.XProj()); };
    if (std::ranges::count_if(pictures, isUnder) < 2) continue;
    if (areAbove) {
      near.end = std::min(near.end, place.top);
    } else {
      near.start = std::max(near.start, place.bottom);
    }
  }
  return std::stable_partition(lines.begin(), lines.end(), [&](const zqCSO* line) {
    return segm::Covers(near, frame.AsRead(line->m_visRect).YProj());
  });
}

/// The lines of a region, parted by the pictures beside each other that they stand at. One part when some
/// stand at none of these, or at several.
std::vector<Objects> PartsOf(const Objects& lines, const std::vector<zqRect>& pictures,
                             const zqOrderFrame& frame) {
  std::vector<zqRect> places;
  for (const zqCSO* line : lines) places.push_back(frame.AsRead(line->m_visRect));
  const auto isIn = [](const zqSegm& column) {
    return [&column](const zqRect& place) { return segm::Overlap(place.XProj(), column); };
  };
  for (const zqSegm& column : ColumnsOf(places)) {
    const int32_t middle = segm::Middle(column);
    if (std::ranges::none_of(pictures, isIn({middle, middle + 1}))) return {lines};
  }
  std::vector<Objects> parts;
  places.insert(places.end(), pictures.begin(), pictures.end());
  for (const zqSegm& column : ColumnsOf(places)) {
    Objects part;
    std::ranges::copy_if(lines, std::back_inserter(part),
                         [&](const zqCSO* line) { return isIn(column)(frame.AsRead(line->m_visRect)); });
    if (!part.empty()) parts.push_back(part);
  }
  return parts;
}

Lines LinesOf(const Objects& objects) {
  Lines lines;
  for (zqCSO* object : objects) lines.push_back(static_cast<zqTextLine*>(object));
  return lines;
}

/// Whether texts side by side are the columns of a table that stands at the pictures by chance: written row
/// by row, without a sentence that goes on below.
bool AreColumnsOfTable(const std::vector<Objects>& parts) {
  constexpr ptrdiff_t kMostRows = 2;  // as a name and what it costs
  std::vector<Lines> texts;
  std::ranges::transform(parts, std::back_inserter(texts), LinesOf);
  const auto isInRow = [&](zqTextLine* line) {
    return std::ranges::any_of(texts.back(), [&](zqTextLine* other) { return AreInRow(*line, *other); });
  };
  return std::ranges::count_if(texts.front(), isInRow) > kMostRows && !AreWrittenInTurn(texts) &&
         !HoldRunningTexts(texts);
}

/// The lines of a text that goes past a picture and its caption.
struct PastPicture {
  Objects above, beside, caption, below;
};

/// Empty where a text does not stand beside both, or a sentence goes round them.
PastPicture PartsPast(const zqRect& picture, const Objects& fromTop, const zqOrderFrame& frame) {
  constexpr ptrdiff_t kMostOfCaption = 4, kFewestBeside = 3;
  constexpr float kLeading = 1.5f;  // parts of the size; lines of recognised text may be lower than that
  const auto at = [&](const zqCSO* line) { return frame.AsRead(line->m_visRect); };
  PastPicture parts;
  zqRect caption = picture;
  zqSegm room(INT32_MIN, INT32_MAX);  // between the lines above and below the picture
  for (zqCSO* line : fromTop) {
    const zqRect place = at(line);
    if (!segm::Overlap(place.XProj(), picture.XProj())) continue;
    if (place.bottom <= picture.top) {
      room.start = place.bottom;
    } else if (place.top < picture.bottom) {
      return {};
    } else if (parts.caption.empty() ? place.top - caption.bottom <= kNear
                                     : static_cast<float>(place.bottom - caption.bottom) <=
                                           kLeading * static_cast<zqTextLine&>(*line).AverageScaleY()) {
      if (!segm::Covers(picture.XProj(), place.XProj())) return {};
      parts.caption.push_back(line);
      caption.bottom = std::max(caption.bottom, place.bottom);
    } else {
      room.end = std::min(room.end, place.top);
    }
  }
  if (parts.caption.empty() || std::ssize(parts.caption) > kMostOfCaption) return {};
  for (zqCSO* line : fromTop) {
    const int32_t middle = segm::Middle(at(line).YProj());
    if (std::ranges::count(parts.caption, line) > 0) continue;
    (middle < room.start ? parts.above : middle >= room.end ? parts.below : parts.beside).push_back(line);
  }
  const auto countBeside = [&](const zqSegm& height) {
    return std::ranges::count_if(parts.beside,
                                 [&](zqCSO* line) { return segm::Overlap(at(line).YProj(), height); });
  };
  const auto goesOn = [](const Objects& text, const Objects& next) {
    return !text.empty() && !next.empty() &&
           SentenceGoesOn(static_cast<zqTextLine&>(*text.back()), static_cast<zqTextLine&>(*next.front()));
  };
  if (countBeside(picture.YProj()) < kFewestBeside || countBeside({picture.bottom, caption.bottom}) == 0 ||
      goesOn(parts.above, parts.beside) || goesOn(parts.beside, parts.below))
    return {};
  return parts;
}

}  // namespace

bool PartCaptionsFromTextsBeside(std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame) {
  for (const zqRect& picture : PicturesOf(blocks, frame)) {
    for (size_t i = 0; i < blocks.size(); ++i) {
      const zqCSO& region = *blocks[i].object;
      if (!IsOwnText(region) || !zqKids(region, zqTypeFigure).empty()) continue;
      const PastPicture parts = PartsPast(picture, LinesFromTop(region, frame), frame);
      if (parts.caption.empty()) continue;
      if (!LiftOut(blocks, i, parts.caption) || (!parts.below.empty() && !LiftOut(blocks, i, parts.below)) ||
          (!parts.above.empty() && !LiftOut(blocks, i, parts.beside)))
        return false;
      break;
    }
  }
  return true;
}

bool PartTextsAtPictures(std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame) {
  const std::vector<zqRect> pictures = PicturesOf(blocks, frame);
  if (pictures.size() < 2) return true;
  Objects objects;
  for (const zqOrderElem& block : blocks) objects.push_back(block.object);
  for (size_t i = 0; i < blocks.size(); ++i) {
    const zqCSO& region = *blocks[i].object;
    if (!IsOwnText(region) || !zqKids(region, zqTypeFigure).empty()) continue;
    const zqSegm height = frame.AsRead(region.m_visRect).YProj();
    // Names below pictures may stand above one that is as wide as all of these.
    for (const bool areAbove : {true, false}) {
      std::vector<zqRect> near;
      std::ranges::copy_if(pictures, std::back_inserter(near), [&](const zqRect& picture) {
        return GapBetween(picture.YProj(), height) <= kNear &&
               (segm::Middle(picture.YProj()) < segm::Middle(height)) == areAbove;
      });
      Objects lines = zqKids(region, zqTypeTextLine);
      const auto others = PartAtWideLine(lines, near, areAbove, frame);
      std::vector<Objects> parts = PartsOf({lines.begin(), others}, near, frame);
      if (parts.size() < 2 || AreColumnsOfTable(parts) || (areAbove && IsTitleOfNext(objects, region, frame)))
        continue;
      if (others != lines.end()) parts.emplace(parts.begin(), others, lines.end());
      static_cast<zqRegion&>(*blocks[i].object).m_atPicture = others == lines.end();
      for (auto part = std::next(parts.begin()); part != parts.end(); ++part) {
        if (!LiftOut(blocks, i, *part)) return false;
        static_cast<zqRegion&>(*blocks.back().object).m_atPicture = true;
      }
      break;
    }
  }
  return true;
}

bool IsBelowPicture(const zqCSO& text, const zqCSO& picture, const zqOrderFrame& frame) {
  const zqRect below = frame.AsRead(text.m_visRect), place = frame.AsRead(picture.m_visRect);
  return IsPicture(picture) && text.IsOfType(zqTypeRegion) && segm::Overlap(below.XProj(), place.XProj()) &&
         below.top >= segm::Middle(place.YProj()) && below.top - place.bottom <= kNear;
}

bool IsTitleOfNext(Objects objects, const zqCSO& text, const zqOrderFrame& frame) {
  const auto at = [&](const zqCSO* object) { return frame.AsRead(object->m_visRect); };
  std::erase_if(objects,
                [&](const zqCSO* object) { return !segm::Overlap(at(object).XProj(), at(&text).XProj()); });
  std::ranges::stable_sort(objects, {}, [&](const zqCSO* object) { return at(object).top; });
  const auto isPicture = [](const zqCSO* object) { return IsPicture(*object); };
  const auto first = std::ranges::find_if(objects, isPicture);
  const auto end = std::find_if(objects.rbegin(), objects.rend(), isPicture).base();
  if (first == objects.begin() || std::find(first, end, &text) == end) return false;
  const auto isAlike = [&](const zqCSO* other) {
    return other->IsOfType(zqTypeRegion) && LookAlike(*other, text) &&
           !IsRunningText(LinesOf(zqKids(*other, zqTypeTextLine)));
  };
  return std::all_of(std::prev(first), end,
                     [&](const zqCSO* one) { return isPicture(one) || isAlike(one); }) &&
         (end == objects.end() || !isAlike(*end) || !IsBelowPicture(**end, **std::prev(end), frame));
}

/// Whether a text is a column whose last sentence is read on in the next.
bool GoesOnInNext(const Objects& order, Objects::const_iterator text) {
  const auto next = std::next(text);
  if (next == order.end() || !(*next)->IsOfType(zqTypeRegion)) return false;
  const Lines lines = LinesOf(zqKids(**text, zqTypeTextLine)), more = LinesOf(zqKids(**next, zqTypeTextLine));
  return IsRunningText(lines) && !more.empty() &&
         SentenceGoesOn(View(WideTextOf(*lines.back())), View(WideTextOf(*more.front())));
}

void PutTextsBelowPictures(Objects& order, const zqOrderFrame& frame) {
  const auto at = [&](const zqCSO* object) { return frame.AsRead(object->m_visRect); };
  for (auto picture = order.begin(); picture != order.end(); ++picture) {
    const zqRect place = at(*picture);
    const auto next = std::next(picture);
    const auto text = std::find_if(next, order.end(), [&](const zqCSO* object) {
      return segm::Overlap(at(object).XProj(), place.XProj());
    });
    if (text == next || text == order.end() || !IsBelowPicture(**text, **picture, frame) ||
        IsTitleOfNext(order, **text, frame))
      continue;
    const auto isApart = [&](const zqCSO* other) {
      return !segm::Overlap(at(other).XProj(), at(*text).XProj());
    };
    const auto isBeside = [&](const zqCSO* other) {
      return IsPicture(*other) && segm::Overlap(at(other).YProj(), place.YProj());
    };
    if (std::all_of(next, text, isApart) && std::any_of(next, text, isBeside) && !GoesOnInNext(order, text))
      std::rotate(next, text, std::next(text));
  }
}
