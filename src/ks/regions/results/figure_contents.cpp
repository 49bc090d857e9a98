#include "ks/regions/results/figure_contents.h"

#include <cwchar>
#include <cwctype>
#include <functional>
#include <map>
#include <set>

#include "foundation/letter_case.h"
#include "foundation/rect_index.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/regions/candidates.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/figures/post_process.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/stage/text_frames.h"
#include "ks/regions/region_candidate.h"
#include "model/cso.h"
#include "model/cso_types.h"

namespace {

/// Percent of a drawing that lies in a box: its border may be drawn over the edge.
constexpr int32_t kWhole = 95;

/// Whether text stands on a shape; high letters may reach over its edge.
bool StandsOn(const zqRect& text, const zqRect& shape) {
  constexpr int32_t kHeld = 90;  // percent
  return shape.Contains(text, kHeld);
}

/// Of a line that reads like a sentence.
constexpr ptrdiff_t kFewestWords = 4;

/// A chart or diagram of many parts keeps the text that is its own.
bool KeepsItsText(const zqGraphicElem& figure) {
  constexpr int32_t kMany = 8;
  const int32_t inside = figure.crossedLineCount, moved = figure.captionLineCount;
  return figure.componentCount > kMany && (inside > kMany || (moved > 0 && inside - moved > 1));
}

bool IsPicture(const zqGraphicElem* part) { return part->cso->IsOfType(zqAnyPicture); }

ptrdiff_t WordsIn(const zqTxtLn& line) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*line.cso));
  return std::ranges::count(View(text), L' ') + 1;
}

/// A word or a number with its unit, such as a price.
bool SaysSomething(const zqTxtLn* line) {
  const auto tells = [](wchar_t c) { return IsLetter(c) || std::iswdigit(static_cast<wint_t>(c)) != 0; };
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*line->cso));
  return text.length() >= 2 && std::ranges::any_of(View(text), tells);
}

bool HasWord(const zqTxtLn* line) {
  return std::ranges::count_if(View(WideTextOf(*line->cso)), IsLetter) >= 2;
}

/// Such as "Figure 3: Rain in June".
bool BeginsCaption(const zqTxtLn& line) {
  constexpr size_t kShortestWord = 3;
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*line.cso));
  const std::wstring_view words = View(text);
  const size_t number = words.find(L' ') + 1, title = words.find(L' ', number) + 1;
  return number > kShortestWord && title > 0 && IsLetter(words[0]) && !IsNoCapital(words[0]) &&
         std::iswdigit(static_cast<wint_t>(words[number])) != 0 &&
         std::wcschr(L".:", words[title - 2]) != nullptr;
}

zqRect DrawnPartOf(const zqGraphicElem& figure) {
  zqRect drawn = figure.cso->m_visRect;
  for (const zqGraphicElem* component : figure.components) drawn.Enclose(component->cso->m_visRect);
  return drawn;
}

/// Leaves a figure its labels: of its text, only a caption beside the drawing is marked as moved into it,
/// with the lines of that size that follow.
void MarkCaptionOnly(zqRegionPage& page, const zqGraphicElem& figure) {
  const zqRect drawn = DrawnPartOf(figure);
  const zqTxtLn* caption = nullptr;
  for (zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
    if (line.figureNumb != figure.id || !line.IsFree()) continue;
    const bool beside = line.IsTxtLine() && !RectsOverlap(line.cso->m_visRect, drawn);
    if (beside && BeginsCaption(line)) caption = &line;
    if (!beside || (caption != nullptr && line.fontHeight != caption->fontHeight)) caption = nullptr;
    line.movedToFigure = caption != nullptr;
  }
}

bool HasFigureLine(const zqGraphicElem& figure, const zqTxtLn& line) {
  return line.figureNumb == figure.id && line.IsFree() && line.IsTxtLine();
}

/// Where a figure is nothing but pictures with their frames and rules, its labels are on the pictures. What
/// reads like a sentence beside them is their caption, with all that is no smaller; and so is a word or two,
/// when there are no more of these than pictures.
bool MarkTextBesidePictures(zqRegionPage& page, const zqGraphicElem& figure) {
  std::vector<const zqGraphicElem*> pictures;
  const auto sort = [&](const zqGraphicElem* part) {
    if (IsPicture(part)) pictures.push_back(part);
    return part->cso->IsOfType(zqAnyPicture | zqAnyRule) || IsBox(*part);
  };
  if (!sort(&figure) || !std::ranges::all_of(figure.components, sort) || pictures.empty()) return false;
  std::vector<zqTxtLn*> beside;
  std::set<int32_t> sizes;
  for (zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
    const auto isOn = [&](const zqGraphicElem* picture) {
      return RectsOverlap(line.cso->m_visRect, picture->cso->m_visRect);
    };
    if (!HasFigureLine(figure, line) || std::ranges::any_of(pictures, isOn)) continue;
    beside.push_back(&line);
    if (WordsIn(line) >= kFewestWords) sizes.insert(line.fontHeight);
  }
  if (beside.size() <= pictures.size() && std::ranges::all_of(beside, HasWord)) {
    for (const zqTxtLn* line : beside) sizes.insert(line->fontHeight);
  }
  for (zqTxtLn* line : beside) line->movedToFigure |= !sizes.empty() && line->fontHeight >= *sizes.begin();
  return !sizes.empty();
}

/// The type size that most text of these lines has; 0 without any.
template <class Test>
int32_t MostUsedSize(const zqRegionPage& page, Test isMeant) {
  std::map<int32_t, int64_t> lengths;
  for (const zqTxtLn& line : page.lines) {
    if (isMeant(line)) lengths[line.fontHeight] += LongerSide(line.cso->m_visRect);
  }
  const auto most = std::ranges::max_element(lengths, {}, [](const auto& size) { return size.second; });
  return most != lengths.end() ? most->first : 0;
}

/// Whether most lines begin or end at one edge, or share a centre. Labels stand where the drawing wants them.
bool AreAligned(const std::vector<zqTxtLn*>& lines, int32_t tolerance) {
  const auto agree = [&](auto place) {
    return std::ranges::any_of(lines, [&](const zqTxtLn* first) {
      return 2 * std::ranges::count_if(lines,
                                       [&](const zqTxtLn* line) {
                                         return std::abs(place(line->cso->m_visRect) -
                                                         place(first->cso->m_visRect)) <= tolerance;
                                       }) >
             std::ssize(lines);
    });
  };
  return agree([](const zqRect& r) { return r.left; }) || agree([](const zqRect& r) { return r.right; }) ||
         agree([](const zqRect& r) { return r.Center().x; });
}

/// A title that is painted over pictures, with what goes with it: there are no more strokes than lines, one
/// of these is larger than any label, and they stand in one block or are all that the page says.
bool MarkTitleOnPicture(zqRegionPage& page, const zqGraphicElem& figure) {
  std::vector<zqTxtLn*> lines;
  int32_t largest = 0, smallest = INT32_MAX;
  for (zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
    if (!HasFigureLine(figure, line)) continue;
    if (line.orientation != page.pageOrientation) return false;
    lines.push_back(&line);
    largest = std::max(largest, line.fontHeight);
    smallest = std::min(smallest, line.fontHeight);
  }
  const auto pictures = IsPicture(&figure) + std::ranges::count_if(figure.components, IsPicture);
  if (pictures == 0 || lines.size() < 2 || figure.componentCount - pictures > std::ssize(lines)) return false;
  const int32_t usual = MostUsedSize(page, [](const zqTxtLn& line) { return line.IsRunningText(); });
  if (2 * largest <= 3 * (usual > 0 ? usual : smallest)) return false;
  const bool cover = std::ranges::all_of(
      page.lines, [&](const zqTxtLn& line) { return !line.IsTxtLine() || line.figureNumb == figure.id; });
  if (!cover && !AreAligned(lines, smallest / 2)) return false;
  for (zqTxtLn* line : lines) line->movedToFigure = true;
  return true;
}

/// What one writes in is a form, and no drawing: its text says what to write.
bool IsForm(zqRegionPage& page, const zqGraphicElem& figure) {
  if (IsPicture(&figure) || std::ranges::any_of(figure.components, IsPicture)) return false;
  int32_t fields = 0, lines = 0;
  for (const zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
    if (line.figureNumb == figure.id && line.IsFree()) ++(line.IsTxtLine() ? lines : fields);
  }
  return fields > 0 && lines > 0;
}

/// Whether a drawing is near that this may be a part of: others of several parts, or a line that leads here.
bool BelongsToDrawing(const zqRegionPage& page, const zqGraphicElem& figure) {
  const zqRect near = Inflated(figure.rect, page.avgLineSize);
  const zqRect inBorder = Inflated(figure.rect, -page.avgLineSize / 4);  // where a line may end
  for (const zqGraphicElem& other : Principals(page)) {
    if (&other == &figure || other.ground || other.IsArtifact() || other.grType == zqGrBox ||
        !RectsOverlap(other.rect, near) || IsPicture(&other) ||
        std::ranges::any_of(other.components, IsPicture))
      continue;
    // What runs off the sheet leads nowhere.
    const bool leads = LeadsTo(other, inBorder) && page.pageRect.Contains(Inflated(other.rect, 1), 100);
    if (leads || (other.IsFigureOrBlock() && other.componentCount > 1)) return true;
  }
  return false;
}

/// A path of several pieces is a drawing by itself.
bool IsOneShape(const zqCSO& object) {
  const zqGraphic* const path = PathOf(&object);
  zqPathProfile profile;
  return path != nullptr &&
         MakePathProfile(static_cast<int32_t>(path->m_data.size()), path->m_data.data(), path->m_filled,
                         profile) &&
         profile.subpaths <= 1;
}

/// A rule, be it painted as a flat gradient between the parts of a panel.
bool IsRule(const zqRegionPage& page, const zqCSO& object) {
  constexpr int64_t kFlat = 8;  // times as long as wide
  const int32_t width = ShorterSide(object.m_visRect);
  return object.IsOfType(zqAnyRule) ||
         (2 * width < page.avgLineSize && LongerSide(object.m_visRect) > kFlat * width);
}

/// Whether some shapes stand side by side with room between, or one round others, as badges and cards do. The
/// slices of a pie touch.
bool StandApart(const std::vector<zqRect>& shapes) {
  for (size_t i = 0; i < shapes.size(); ++i) {
    for (size_t j = i + 1; j < shapes.size(); ++j) {
      const zqRect &a = shapes[i], &b = shapes[j];
      if (RectsOverlap(a, b) && !a.Contains(b, kWhole) && !b.Contains(a, kWhole)) return false;
    }
  }
  return true;
}

/// Whether the figure is only the ground of a text, such as the bar of a heading and the tint below it: rules
/// and shapes alone, each with text on it or round all the others. The boxes of a diagram have labels, and
/// the bars of a chart none; so there is a sentence on boxes, or nothing else is drawn near. Other shapes
/// that touch, with a text of one size on each, are a drawing too.
bool IsPanel(zqRegionPage& page, const zqGraphicElem& figure) {
  constexpr ptrdiff_t kFewestInBox = 5;
  std::vector<zqRect> texts, shapes;
  zqRect text;
  std::set<int32_t> sizes;
  bool sentence = false, says = false;
  for (const zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
    if (!HasFigureLine(figure, line)) continue;
    texts.push_back(line.cso->m_visRect);
    text.Enclose(line.cso->m_visRect);
    sizes.insert(line.fontHeight);
    sentence |= WordsIn(line) >= kFewestInBox;
    says |= SaysSomething(&line);
  }
  const zqRect drawn = DrawnPartOf(figure);
  bool boxes = true, together = sizes.size() > 1;
  const auto isGround = [&](const zqGraphicElem* part) {
    const zqRect& box = part->cso->m_visRect;
    const auto isNear = [near = Inflated(box, page.avgLineSize)](const zqRect& line) {
      return RectsOverlap(line, near);
    };
    const bool speck = 2 * LongerSide(box) < page.avgLineSize && std::ranges::none_of(texts, isNear);
    if (speck || IsRule(page, *part->cso)) return true;
    const bool whole = box.Contains(drawn, kWhole);
    boxes &= part->cso->IsOfType(zqTypeRect);
    together |= whole || StandsOn(text, box);
    shapes.push_back(box);
    const auto isOn = [&](const zqRect& line) { return StandsOn(line, box); };
    return IsOneShape(*part->cso) && (whole || std::ranges::any_of(texts, isOn));
  };
  return says && isGround(&figure) && std::ranges::all_of(figure.components, isGround) &&
         (!shapes.empty() || drawn.Contains(text, 100)) &&
         ((sentence && boxes) ||
          ((boxes || together || StandApart(shapes)) && !BelongsToDrawing(page, figure)));
}

/// Whether the figure is the border of a notice: drawn round its text with some room between, or a band of
/// ornaments above or below it that is longer.
bool IsBorder(zqRegionPage& page, const zqGraphicElem& figure) {
  zqRect text;
  bool words = false;
  for (const zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
    if (!HasFigureLine(figure, line)) continue;
    text.Enclose(line.cso->m_visRect);
    words |= HasWord(&line);
  }
  const zqRect drawn = DrawnPartOf(figure);
  const bool round = drawn.Contains(text, 100);
  const bool band = drawn.Height() <= 2 * page.avgLineSize && segm::Covers(drawn.XProj(), text.XProj());
  const zqRect room = round ? Inflated(text, page.avgLineSize) : text;
  const auto isClear = [&](const zqGraphicElem* part) { return !RectsOverlap(part->cso->m_visRect, room); };
  return words && figure.componentCount > 1 && (round || band) && isClear(&figure) &&
         std::ranges::all_of(figure.components, isClear) && !BelongsToDrawing(page, figure);
}

/// What is drawn of a figure: shapes with text on them, and on these the rest.
struct DrawnParts {
  std::vector<zqRect> panels;
  std::vector<zqRect> signs;
  bool onPicture = false;  ///< a panel is one
};

/// Answers whether the figure is nothing but panels, which hold all of its text, and signs on them.
bool FindPanels(const zqGraphicElem& figure, const std::vector<zqTxtLn*>& lines, DrawnParts& found) {
  std::vector<const zqGraphicElem*> parts(figure.components.begin(), figure.components.end());
  parts.push_back(&figure);
  const auto placeOf = [](const zqGraphicElem* part) -> const zqRect& { return part->cso->m_visRect; };
  std::ranges::stable_sort(parts, std::greater(),
                           [&](const zqGraphicElem* part) { return AreaOf(placeOf(part)); });
  for (const zqGraphicElem* part : parts) {
    const zqRect& place = placeOf(part);
    const auto isOn = [&](const zqRect& panel) {
      return panel.Contains(place, kWhole) && !place.Contains(panel, kWhole);
    };
    const auto holds = [&](const zqTxtLn* line) { return StandsOn(line->cso->m_visRect, place); };
    const bool shape = IsOneShape(*part->cso) || IsPicture(part);
    const bool inner = std::ranges::any_of(found.panels, isOn);
    // A frame within another holds all text as well.
    if (shape && (inner ? std::ranges::all_of(lines, holds) : std::ranges::any_of(lines, holds))) {
      found.panels.push_back(place);
      found.onPicture |= IsPicture(part);
    } else if (inner) {
      found.signs.push_back(place);
    } else {
      return false;
    }
  }
  return std::ranges::all_of(lines, [&](const zqTxtLn* line) {
    return std::ranges::any_of(found.panels,
                               [&](const zqRect& panel) { return StandsOn(line->cso->m_visRect, panel); });
  });
}

/// On a panel there may be drawings beside the text, such as the sign of a company or the seal of a
/// certificate. Most labels stand close to what is drawn, and take more room than text leaves to a sign. What
/// is written on a picture may be a label wherever it stands, unless it is a sentence.
bool MarkTextBesideSigns(zqRegionPage& page, const zqGraphicElem& figure) {
  std::vector<zqTxtLn*> lines;
  for (zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
    if (HasFigureLine(figure, line)) lines.push_back(&line);
  }
  DrawnParts parts;
  if (std::ranges::none_of(lines, HasWord) || !FindPanels(figure, lines, parts)) return false;
  const auto isSentence = [](const zqTxtLn* line) { return WordsIn(*line) >= kFewestWords; };
  if (parts.onPicture ? std::ranges::none_of(lines, isSentence) : parts.signs.empty()) return false;
  zqRect drawn;
  for (const zqRect& sign : parts.signs) drawn.Enclose(sign);
  int64_t textArea = 0;
  ptrdiff_t words = 0, apart = 0;
  bool clear = true;
  for (const zqTxtLn* line : lines) {
    const zqRect& place = line->cso->m_visRect;
    const auto isNear = [near = Inflated(place, page.avgLineSize)](const zqRect& sign) {
      return RectsOverlap(sign, near);
    };
    textArea += AreaOf(place);
    words += WordsIn(*line);
    if (std::ranges::none_of(parts.signs, isNear)) apart += WordsIn(*line);
    clear &= !RectsOverlap(place, drawn);
  }
  const bool small = clear && AreaOf(drawn) < textArea;
  if ((!small && 2 * apart <= words) || (!parts.onPicture && BelongsToDrawing(page, figure))) return false;
  for (zqTxtLn* line : lines) line->movedToFigure = true;
  return true;
}

/// The smallest shape of a figure that a text stands on; null when that is a box, such as the cell of a
/// table, or none.
const zqGraphicElem* BadgeUnder(const zqGraphicElem& figure, const zqRect& text) {
  const zqGraphicElem* best = nullptr;
  const auto look = [&](const zqGraphicElem* part) {
    const zqRect& place = part->cso->m_visRect;
    if (StandsOn(text, place) && (best == nullptr || AreaOf(place) < AreaOf(best->cso->m_visRect)))
      best = part;
  };
  look(&figure);
  std::ranges::for_each(figure.components, look);
  return best != nullptr && !best->cso->IsOfType(zqTypeRect) ? best : nullptr;
}

/// The first line that a figure has left, with all that stand near it and on the same badge.
zqRect FirstBlockIn(zqRegionPage& page, const zqGraphicElem& figure) {
  zqRect block;
  const zqGraphicElem* badge = nullptr;
  for (bool grown = true; std::exchange(grown, false);) {
    for (const zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
      const zqRect& place = line.cso->m_visRect;
      if (line.figureNumb != figure.id || !line.IsFree() || block.Contains(place, 100)) continue;
      const zqGraphicElem* const own = BadgeUnder(figure, place);
      if (!block.IsValid()) badge = own;
      if (block.IsValid() && (own != badge || !RectsOverlap(Inflated(block, 2 * page.avgLineSize), place)))
        continue;
      block.Enclose(place);
      grown = true;
    }
  }
  return block;
}

/// Gives a block of a figure's text to the region round the figure, or makes one of it, as of all that stands
/// on a badge. Answers whether the text has left.
bool FreeBlock(zqRegionPage& page, const zqGraphicElem& figure, const zqRect& block) {
  zqTxtLnSelector lines;
  lines.figureNumb = figure.id;
  lines.rectToCheck = block;
  lines.checkMode = 100;
  zqRegCandidate* region = figure.parentRegion;
  if (region != nullptr && BadgeUnder(figure, block) == nullptr &&
      region->complex.BoundRect().Contains(block, 100)) {
    const bool left = AttachTextLinesToReg(page, region->number, lines) > 0;
    zqTxtLnSelector own;
    own.regionNumb = region->number;
    return Succeeded(page, CalcRegProperties(page, *region, own)) && left;
  }
  if (!Succeeded(page, MakeRegAndPutInList(page, page.regionList.get(), lines, &region, true)) ||
      region == nullptr || region->IsDisabled())
    return false;
  region->origin = zqRegFramed;
  region->state = zqRegFinal;
  region->confidence = 100;
  region->columnNumb = figure.columnNumber;
  return true;
}

/// Frees all that stands in a figure. What is drawn is decoration.
void DissolveFigure(zqRegionPage& page, zqGraphicElem& figure) {
  for (zqRect block = FirstBlockIn(page, figure); block.IsValid() && FreeBlock(page, figure, block);)
    block = FirstBlockIn(page, figure);
  figure.grType = zqGrArtifact;
  figure.firstLine = figure.lastLine = -1;
}

/// Whether each line stands right below the one before it.
bool AreOneBlock(const std::vector<zqTxtLn*>& lines) {
  return std::ranges::adjacent_find(lines, [](const zqTxtLn* above, const zqTxtLn* below) {
           const zqRect &a = above->cso->m_visRect, &b = below->cso->m_visRect;
           return !segm::Overlap(a.XProj(), b.XProj()) || b.top - a.bottom > below->fontHeight;
         }) == lines.end();
}

/// Headlines are set far larger than the text of the page, whatever is drawn behind them. The labels of a
/// drawing may be as large, but of these there are several, each at a place of its own.
bool MarkHeadlines(zqRegionPage& page, const zqGraphicElem& figure, int32_t textSize) {
  if (textSize <= 0) return false;
  std::map<int32_t, std::vector<zqTxtLn*>> sizes;
  for (zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
    if (HasFigureLine(figure, line) && line.orientation == page.pageOrientation &&
        2 * line.fontHeight > 3 * textSize && HasWord(&line))
      sizes[line.fontHeight].push_back(&line);
  }
  std::erase_if(sizes, [](const auto& size) { return !AreOneBlock(size.second); });
  ptrdiff_t words = 0;
  for (const auto& [size, lines] : sizes) {
    for (const zqTxtLn* line : lines) words += WordsIn(*line);
  }
  if (words < 2) return false;
  for (const auto& [size, lines] : sizes) {
    for (zqTxtLn* line : lines) line->movedToFigure = true;
  }
  return true;
}

/// The drawing with the labels that are left.
void FitOutline(zqRegionPage& page, zqGraphicElem& figure) {
  zqRect bounds = DrawnPartOf(figure);
  for (const zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
    if (line.figureNumb == figure.id) bounds.Enclose(line.cso->m_visRect);
  }
  bounds.ClipTo(page.pageRect);
  Succeeded(page, figure.outline.Set(bounds));
  figure.outlineSet = true;
}

}  // namespace

int16_t MergeEnclosedGraphics(zqRegionPage& page) {
  constexpr int32_t kLoose = zqGrVertLine | zqGrHorzLine | zqGrTextBox | zqGrReserved | zqGrImage |
                             zqGrOther | zqGrHorzArrow | zqGrVertArrow | zqGrCheckBox | zqGrAnnotFrame |
                             zqGrFrame | zqGrArtifact | zqGrDifficult;
  OneDSet figuresX, figuresY;
  if (CountPrincipalElems(page, zqGrFigure, 0, zqAnyDrawing, &figuresX, &figuresY) == 0) return page.status;
  std::vector<zqGraphicElem*> figures;
  zqRectIndex places;
  for (zqGraphicElem& figure : Principals(page)) {
    if (figure.grType != zqGrFigure || figure.outline.GetComplex().IsEmpty()) continue;
    places.Add(static_cast<int32_t>(figures.size()), figure.outline.GetComplex().BoundRect());
    figures.push_back(&figure);
  }
  for (zqGraphicElem& element : Principals(page)) {
    if (!element.ContainsSubType(kLoose) || !figuresX.Contains(element.rect.XProj()) ||
        !figuresY.Contains(element.rect.YProj()))
      continue;
    for (const int32_t near : places.Near(element.rect)) {
      zqGraphicElem& figure = *figures[static_cast<size_t>(near)];
      if (!figure.outline.GetComplex().Contains(element.rect, 100)) continue;
      if (!Succeeded(page, MergeGrElems(page, element, figure))) return page.status;
      break;
    }
  }
  return page.status;
}

bool MakeRegionsOfFigureText(zqRegionPage& page) {
  std::set<const zqGraphicElem*> labelled, headed;
  const int32_t textSize =
      MostUsedSize(page, [](const zqTxtLn& line) { return line.IsTxtLine() && line.figureNumb < 0; });
  bool made = false;
  for (zqGraphicElem& figure : Principals(page)) {
    if (!figure.IsFigureOrBlock()) continue;
    for (const zqGraphicElem* component : figure.components) TakeOverLines(page, *component, figure);
    if (IsForm(page, figure) || IsPanel(page, figure) || IsBorder(page, figure)) {
      DissolveFigure(page, figure);
      made = true;
    } else if (MarkTextBesideSigns(page, figure)) {
      figure.grType = zqGrFigure;
      labelled.insert(&figure);
    } else if (!figure.IsGrFigure()) {
      continue;
    } else if (KeepsItsText(figure)) {
      labelled.insert(&figure);
      MarkCaptionOnly(page, figure);
    } else if (MarkTextBesidePictures(page, figure) || MarkTitleOnPicture(page, figure)) {
      labelled.insert(&figure);
    } else if (MarkHeadlines(page, figure, textSize)) {
      headed.insert(&figure);
    }
  }
  for (const zqTxtLn& line : page.lines) {
    if (line.containerCSO != nullptr || !line.movedToFigure || line.figureNumb < 0) continue;
    zqGraphicElem* figure = GetFigureFromNumber(page, line.figureNumb);
    if (figure == nullptr) continue;
    zqTxtLnSelector selector;
    selector.figTextOnly = true;
    selector.figureNumb = figure->id;
    zqRegCandidate* region;
    if (MakeRegAndPutInList(page, page.regionList.get(), selector, &region, true) != zqStatusOK) break;
    if (region == nullptr) continue;
    region->fromFigure = true;
    region->origin = zqRegFigureText;
    region->sourceFigure = figure->id;
    region->state = zqRegFinal;
    region->confidence = 100;
    region->columnNumb = figure->columnNumber;
    figure->figureOrigin = zqFigTextTakenOut;
    figure->captionLineCount = 0;
    if (labelled.contains(figure)) {
      FitOutline(page, *figure);
    } else if (!headed.contains(figure)) {
      figure->firstLine = figure->lastLine = -1;
      ContractFigure(page, figure);
    }
    made = true;
  }
  return made;
}
