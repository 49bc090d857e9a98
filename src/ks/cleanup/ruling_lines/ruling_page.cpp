/*
 * Gathers what the search for ruling lines needs to know of one page: its text elements and their
 * heights, objects sorted into caches by kind, and the list of raw lines. The constructor collects
 * the text and measures it, since later tests compare with minTextHeight. The caches, the stripes
 * and the verdicts on tinted grounds are worked out at the first request and kept. On these rest
 * the tests whether a white object is blank or shows as a rule or cell, with IsBlank joining the
 * others.
 */
#include "ks/cleanup/ruling_lines/ruling_page.h"

#include <algorithm>

#include "engine/ks.h"
#include "ks/cleanup/ruling_lines/area_text.h"
#include "ks/cleanup/ruling_lines/stripes.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "model/annot.h"
#include "model/graphic.h"

namespace {

constexpr uint32_t kPingStep = 1000;
constexpr uint8_t kPaper = 250;  // gray; the palest tints are darker

// The cast is unchecked, so this may only get objects that were collected as paths, lines or
// rectangles.
bool IsFilled(const zqCSO* path) { return static_cast<const zqGraphic*>(path)->m_filled; }

template <class Wanted>
std::vector<zqCSO*> Only(std::vector<zqCSO*> objects, Wanted wanted) {
  std::erase_if(objects, [&](zqCSO* object) { return !wanted(object); });
  return objects;
}

/// Of lines in the very same place the last one survives: the one that shows most.
int32_t StyleRank(const zqRawLine& line) {
  return line.lineStyle == zqLineDotted ? 0 : line.lineStyle == zqLineDashed ? 1 : 2;
}

// Style decides only between equal rectangles, so lines in the same place become neighbours,
// dotted before dashed before the rest.
bool CompareRects(const zqRawLine& a, const zqRawLine& b) {
  return a.rect == b.rect ? StyleRank(a) < StyleRank(b) : a.rect < b.rect;
}

}  // namespace

zqRulingPage::zqRulingPage(zqCSO& page, zqRecognitionMode mode, zqKSPassType pass)
    : cso(page),
      mode(mode),
      pass(pass),
      forForms(mode == zqModeForm || mode == zqModeFindFields || mode == zqModeOrderFields),
      pageRect(page.m_visRect) {
  // If the fill has no gray value, whitePage keeps its initial value.
  if (uint8_t grey = 0; page.m_fillColor.GetGray(grey)) whitePage = grey >= zqWhiteLimit;
  MakeTextElemArray();
  EvalTextElemArray();
}

void zqRulingPage::MakeTextElemArray() {
  const auto isElement = [this](zqCSO* object) {
    // The line already stands for its runs; counting both would weigh the same text twice.
    if (object->IsOfType(zqTypeTextRun) && object->Parent()->IsOfType(zqTypeTextLine)) return false;
    return forForms || object->Parent() == &cso;
  };
  textElems = zqObjectCache(Only(zqCollect(cso, zqAnyText | zqTypeAnnot), isElement));
  const std::vector<zqCSO*>& elements = textElems.Objects();
  const auto turned =
      std::ranges::count_if(elements, [](zqCSO* e) { return IsSideways(e->Orientation(false)); });
  // The division rounds down: of 5 elements 2 may be turned, but not 3. A page without elements
  // counts as horizontal.
  mostlyHorizontalText = turned <= std::ssize(elements) / 2;
}

void zqRulingPage::EvalTextElemArray() {
  zqHeights texts, widgets;
  for (zqCSO* element : textElems.Objects()) {
    const zqRect& rect = element->m_visRect;
    if (element->IsOfType(zqTypeAnnot)) {
      if (IsOneLineWidget(*element)) widgets.Add(ShorterSide(rect));
      continue;
    }
    // Slanted text is counted here although it adds no height below, so textCount can be above
    // zero while texts is empty.
    ++textCount;
    // The box of slanted text says nothing of its size.
    const zqOrientation orientation = element->Orientation(false);
    if (IsQuarterTurn(orientation)) texts.Add(LengthAcross(rect, !IsSideways(orientation)));
  }
  textCount += widgets.count;
  // Without text or one-line fields the heights and doubleLineDist keep their initial values.
  if (textCount == 0) return;

  // This is the larger of the two smallest heights: 80 for texts and 120 for fields give 120. Mean
  // and largest come from texts alone.
  minTextHeight = std::max(texts.smallest, widgets.smallest);
  avgTextHeight = texts.Mean();
  maxTextHeight = texts.largest;
  doubleLineDist = DoubleLinesMergeDist(minTextHeight);
}

std::vector<zqCSO*> zqRulingPage::ObjectsOfCache(zqOrthLineCacheType type) {
  const auto shown = [this](uint32_t types) { return zqCollect(cso, types, zqTypeArtifact); };
  switch (type) {
    case kTextCache:
      return Only(zqCollect(cso, zqAnyText), [](zqCSO* text) { return GetColor(*text, true).has_value(); });
    case kAnnotCache:
      // With no annotations in these two passes IsPartOfAnnot finds nothing, so the line caches
      // keep the boxes that lie on fields.
      if (pass == zqPassFormFields || pass == zqPassFormOrder) return {};
      return Only(zqCollect(cso, zqTypeAnnot), [](zqCSO* object) {
        const auto* annot = static_cast<zqAnnot*>(object);
        return annot->IsWidget() || annot->m_kind == zqAnnotText;
      });
    case kRasterCache:
      return zqCollect(cso, zqAnyPicture);
    case kVectorCache:
      return Only(shown(zqAnyPath), [](zqCSO* path) { return IsFilled(path) && path->m_fillColor.IsSet(); });
    case kGraphicCache:
      return shown(zqAnyLeaf & ~(zqAnyStraightLine | zqTypeTextRun));
    case kLineCache:
    case kFilledLineCache:
      return Only(shown(zqAnyStraightLine | zqTypeRect), [&](zqCSO* path) {
        // IsPartOfAnnot asks for the annotation cache while this one is being built. That works
        // because the annotation cache needs no other; a filter that asked for its own cache would
        // never end.
        return path->IsVisible() && (type == kLineCache || IsFilled(path)) && !IsPartOfAnnot(*path);
      });
    case kCacheCount:
      break;
  }
  return {};
}

// A filled slot is handed out as it is, so objects changed on the page afterwards are not seen
// through it.
const zqObjectCache& zqRulingPage::Cache(zqOrthLineCacheType type) {
  if (!m_caches[type]) m_caches[type] = zqObjectCache(ObjectsOfCache(type));
  return *m_caches[type];
}

bool zqRulingPage::PingExit() {
  // Only one call in kPingStep reaches the engine, so this may stand in tight loops. Once
  // cancelled is set, no further ping is made.
  if (!cancelled && ++m_pingCount % kPingStep == 0) cancelled = !zqKS::Ping();
  return cancelled;
}

bool zqRulingPage::StandsOutFromBelow(const zqCSO& object) const {
  const std::optional<uint32_t> color = GetColor(object, true);
  // Along its middle: between two tints the paper shows, and their edges reach a little under the line.
  const zqRect& rect = object.m_visRect;
  const bool level = rect.Width() > rect.Height();
  const int32_t middle = segm::Middle(level ? rect.YProj() : rect.XProj());
  // The strip is one unit thick, so its area equals the length of the line: at a length of 400,
  // more than 100 units must lie on other colors.
  const zqRect core = RectOfLine(level ? rect.XProj() : rect.YProj(), {middle, middle + 1}, level);
  uint64_t onColor = 0;
  for (const zqCSO* below : zqPartners(object, zqLowerPartners)) {
    if (below->IsOfType(zqAnyDrawing) && !below->IsWhite(kPaper, false) && GetColor(*below, false) != color)
      onColor += core.CommonArea(below->m_visRect);
  }
  // It may cross tinted and bare rows in turn.
  return onColor > core.Area() / 4;
}

// A white rule parts tints if they touch it on both sides, each along more than half its length.
// At a length of 100, 60 and 51 will do, while 90 and 40 will not.
bool zqRulingPage::PartsTints(const zqCSO& rule) {
  if (!rule.IsWhite(kPaper, false)) return false;  // the tint of a line of text may be nearly white
  const zqRect& rect = rule.m_visRect;
  const bool level = rect.Width() > rect.Height();
  const zqSegm own = ExtentAcross(rect, level);
  int64_t before = 0, behind = 0;  // how much of its length tints touch
  for (const zqCSO* tint : Cache(kVectorCache).Near(Inflated(rect, kTouchTolerance))) {
    // Skipped are fills no thicker than the smallest text, nearly white ones, and those that come
    // after the rule in serial order.
    if (!tint->IsOfType(zqTypeRect) || ShorterSide(tint->m_visRect) <= minTextHeight ||
        tint->IsWhite(kPaper, false) || tint->SerialNumberCompare(rule) > 0)
      continue;
    const zqSegm its = ExtentAcross(tint->m_visRect, level);
    // Both ends of a tint must lie further to the same side than those of the rule. A tint that
    // reaches beyond it on both sides counts for neither, as it is not parted there.
    if (its.start < own.start && its.end < own.end) before += OverlapAlong(tint->m_visRect, rect, level);
    if (its.start > own.start && its.end > own.end) behind += OverlapAlong(tint->m_visRect, rect, level);
  }
  if (2 * std::min(before, behind) > LongerSide(rect)) return true;
  // Below the last row it closes the columns that such rules part.
  return level && 2 * before > LongerSide(rect) &&
         std::ranges::any_of(Cache(kLineCache).Near(Inflated(rect, kMaxDoubleLineDist)),
                             [&](const zqCSO* other) {
                               // The inner call gets an upright rule and so ends at the test for
                               // level; the recursion goes one step deep.
                               return other->IsOfType(zqTypeVerticalLine) &&
                                      other->m_visRect.top < rect.top && PartsTints(*other);
                             });
}

bool zqRulingPage::RunsAlongItsTint(const zqCSO& rule) {
  // The dots at the corners of the frame of a cell are no tint, and one that the rule ends at is not along
  // it.
  const zqRect& rect = rule.m_visRect;
  const bool level = rect.Width() > rect.Height();
  const int32_t thick = ShorterSide(rect) + kTouchTolerance;
  return std::ranges::any_of(Cache(kVectorCache).Near(Inflated(rect, kTouchTolerance)),
                             [&](const zqCSO* fill) {
                               // Both the fill and the stretch it shares with the rule must be
                               // longer than the rule is thick, which rules out corner dots and
                               // fills that merely touch its end.
                               return !fill->IsOfType(zqAnyRule) && LongerSide(fill->m_visRect) > thick &&
                                      OverlapAlong(fill->m_visRect, rect, level) > thick &&
                                      GetColor(*fill, false) == GetColor(rule, true);
                             });
}

// Tells a very pale but visible rule from the pale edge of a tint. A rule with no fill of its
// color along it passes at once; one beside such a fill needs three rules of the same color that
// cross its direction and have no such fill themselves.
bool zqRulingPage::IsPaleRule(const zqCSO& object) {
  constexpr int32_t kFewestColumnRules = 3;
  if (!object.IsOfType(zqAnyRule) || object.IsWhite(kPaper, false)) return false;
  const zqRect& rect = object.m_visRect;
  const bool level = rect.Width() > rect.Height();
  if (segm::Covers(ExtentAlong(rect, level), ExtentAlong(pageRect, level))) return false;  // squared paper
  if (!RunsAlongItsTint(object)) return true;
  int32_t leadingAway = 0;
  return std::ranges::any_of(Cache(kLineCache).Near(Inflated(rect, kTouchTolerance)), [&](const zqCSO* rule) {
    const zqRect& other = rule->m_visRect;
    // The counter stands last in the condition, so it rises only for rules that passed the other
    // tests, and the search stops at the third.
    return rule->IsOfType(zqAnyRule) && (other.Width() > other.Height()) != level &&
           GetColor(*rule, true) == GetColor(object, true) && !RunsAlongItsTint(*rule) &&
           ++leadingAway == kFewestColumnRules;
  });
}

bool zqRulingPage::IsBlank(const zqCSO& object) {
  // On a page that is not white, white objects show, so nothing is blank.
  if (!whitePage) return false;
  const bool drawn = object.IsOfType(zqAnyPath) && !static_cast<const zqGraphic&>(object).m_filled;
  // The boxes of forms are often drawn so palely that what is written in them stands out.
  if (forForms) return object.IsWhite(drawn ? kPaper : zqWhiteLimit, false);
  const bool line = drawn || object.IsOfType(zqAnyRule);
  // The color test comes first, so the searches through neighbours run only for white objects. Any
  // one of the exceptions keeps the object.
  return object.IsWhite(zqWhiteLimit, false) &&
         !(line && (StandsOutFromBelow(object) || PartsTints(object))) && !IsPaleRule(object) &&
         !IsCellOnGround(object);
}

// A fill counts as a cell if an earlier rectangle of another color holds it completely and is
// itself nearly covered with such fills, so that the ground shows only as lines between them.
bool zqRulingPage::IsCellOnGround(const zqCSO& fill) {
  if (forForms || !fill.IsOfType(zqTypeRect)) return false;
  return std::ranges::any_of(Cache(kVectorCache).Near(fill.m_visRect), [&](const zqCSO* ground) {
    return ground->SerialNumberCompare(fill) < 0 && ground->m_visRect.Contains(fill.m_visRect, 100) &&
           GetColor(*ground, false) != GetColor(fill, false) && IsCoveredWithCells(*ground);
  });
}

bool zqRulingPage::IsCoveredWithCells(const zqCSO& ground) {
  constexpr size_t kFewestCells = 4;
  if (!ground.IsOfType(zqTypeRect) || ground.IsWhite(kPaper, false)) return false;
  // The entry is made before the verdict is known and overwritten at the end, so each ground is
  // measured once however many of its cells ask.
  const auto [known, isNew] = m_coveredWithCells.try_emplace(&ground, false);
  if (!isNew) return known->second;

  std::vector<zqRect> cells;
  for (const zqCSO* fill : Cache(kVectorCache).Near(ground.m_visRect)) {
    const zqRect& rect = fill->m_visRect;
    const auto holds = [&](const zqRect& cell) { return cell.Contains(rect, 100); };
    // A fill inside a cell already taken is left out, so a tint laid over a cell does not count as
    // another one.
    if (fill->IsOfType(zqTypeRect) && ground.SerialNumberCompare(*fill) < 0 &&
        ShorterSide(rect) > minTextHeight && ground.m_visRect.Contains(rect, 100) &&
        std::ranges::none_of(cells, holds))
      cells.push_back(rect);
  }
  // Each cell is widened by half the distance of a double line on every side, which closes the
  // narrow gaps where the ground shows as a line.
  uint64_t covered = 0;
  for (const zqRect& cell : cells)
    covered += ground.m_visRect.CommonArea(Inflated(cell, kMaxDoubleLineDist / 2, kMaxDoubleLineDist / 2));
  // Four cells must cover more than nine tenths. The division comes first and rounds down: an area
  // of 1005 asks for more than 900.
  known->second = cells.size() >= kFewestCells && covered > ground.m_visRect.Area() / 10 * 9;
  return known->second;
}

bool zqRulingPage::IsStripe(const zqRect& tint) {
  // The stripes are searched once; finding none is also a result and is kept.
  if (!m_stripes) m_stripes = FindStripes(*this);
  return std::ranges::any_of(*m_stripes, [&](const zqRect& row) { return row.Contains(tint, 100); });
}

bool zqRulingPage::IsPartOfAnnot(const zqCSO& object) {
  constexpr int32_t kInside = 90, kMostlyInside = 70;  // percent
  if (object.IsOfType(zqAnyRule)) return false;
  const zqRect& rect = object.m_visRect;
  return std::ranges::any_of(Cache(kAnnotCache).Near(rect), [&](const zqCSO* annot) {
    int32_t share = 0;
    // Contains must run first because it fills in share. The second test catches a box slightly
    // larger than its field: with area 100 around a field of 80, only 80 percent lies inside, but
    // the box holds the whole field.
    return annot->m_visRect.Contains(rect, kInside, &share) ||
           (share > kMostlyInside && rect.Contains(annot->m_visRect, kInside));
  });
}

// Removes disabled lines, sorts the rest and counts them anew by direction. Lines move in memory
// here, so pointers and indexes taken before no longer fit.
void zqRulingPage::SortRects() {
  std::erase_if(lines, [](const zqRawLine& line) { return line.disabled; });
  if (!std::ranges::is_sorted(lines, CompareRects))
    std::stable_sort(lines.begin(), lines.end(), CompareRects);
  horzCount = vertCount = 0;
  for (zqRawLine& line : lines) {
    line.Classify(kLineRatio);
    horzCount += line.horizontal ? 1 : 0;
    vertCount += line.vertical ? 1 : 0;
  }
}

// The index holds pointers into lines rather than copies, so it must be built again after lines
// are added, removed or sorted.
zqLineIndex zqRulingPage::IndexOfLines() {
  std::vector<zqBeam*> all;
  all.reserve(lines.size());
  for (zqRawLine& line : lines) all.push_back(&line);
  return zqLineIndex(std::move(all));
}

// A quarter of the text height, up to the cap: 40 gives 10 if the cap allows it. Without a known
// height the cap itself applies.
int32_t DoubleLinesMergeDist(int32_t textHeight) {
  return textHeight > 0 ? std::min(kMaxDoubleLineDist, textHeight / 4) : kMaxDoubleLineDist;
}

// Packs red, green and blue into one number, so 255, 128, 0 becomes 0xFF8000. Without a stroke
// color the fill is used even if strokeFirst is set. Two objects whose color has no RGB value
// compare as equal.
std::optional<uint32_t> GetColor(const zqCSO& object, bool strokeFirst) {
  const zqColor& color =
      strokeFirst && object.m_strokeColor.IsSet() ? object.m_strokeColor : object.m_fillColor;
  uint8_t r = 0, g = 0, b = 0;
  if (!color.GetRGB(r, g, b)) return std::nullopt;
  return uint32_t{r} << 16 | uint32_t{g} << 8 | b;
}
