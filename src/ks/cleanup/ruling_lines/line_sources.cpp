#include "ks/cleanup/ruling_lines/line_sources.h"

#include <algorithm>
#include <span>

#include "foundation/outline.h"
#include "ks/cleanup/ruling_lines/barcodes.h"
#include "ks/cleanup/ruling_lines/ruling_page.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "model/graphic.h"
#include "model/image.h"

namespace {

constexpr int32_t kLeastFrameSize = 12;      // units; a flatter stroked rectangle is one line
constexpr int32_t kMaxSlantThickness = 32;   // units, of the box of a line that is slightly askew
constexpr int32_t kLeastSlantRatio = 64;     // of the sides of that box
constexpr int32_t kLeastLengthOnPage = 64;   // units, of a line that runs off the page
constexpr int32_t kLeastShadeContrast = 64;  // squared distance of two colours
constexpr int32_t kMuchText = 64;            // text elements

using Sides = std::array<zqRect, 4>;

// --- Shaded blocks

bool StandsOutFromPaper(const zqRulingPage& page, uint32_t color) {
  const uint32_t paper = GetColor(page.cso, false).value_or(0xFFFFFF);
  int32_t distance = 0;
  for (const int shift : {0, 8, 16}) {
    const int32_t difference =
        static_cast<int32_t>(color >> shift & 0xFF) - static_cast<int32_t>(paper >> shift & 0xFF);
    distance += difference * difference;
  }
  return distance >= kLeastShadeContrast;
}

/// The fill together with those of its colour that touch it: a block is often painted in strips.
zqRect ExtendableFillRect(zqRulingPage& page, const zqGraphic& graphic) {
  zqRect block = graphic.m_visRect;
  for (const zqCSO* piece : page.Cache(kVectorCache).Near(graphic.m_visRect)) {
    if (GetColor(*piece, false) != GetColor(graphic, false)) continue;
    // A rule across the lines of text may run on far beyond the block; only its thickness is added.
    zqRect added = piece->m_visRect;
    if (page.mostlyHorizontalText && piece->IsOfType(zqTypeVerticalLine))
      added.top = added.bottom = zqUnsetCoord;
    if (!page.mostlyHorizontalText && piece->IsOfType(zqTypeHorizontalLine))
      added.left = added.right = zqUnsetCoord;
    block.Enclose(added);
  }
  return block;
}

/// Whether a fill shows nothing of itself, for it lies on one of its own colour: the tint of a paragraph in a
/// cell that has the same.
bool IsLostIn(const zqCSO& ground, const zqCSO& fill) {
  return &ground != &fill && ground.IsOfType(zqTypeRect) && fill.IsOfType(zqTypeRect) &&
         ground.SerialNumberCompare(fill) < 0 && GetColor(ground, false) == GetColor(fill, false) &&
         ground.m_visRect.Contains(fill.m_visRect, 100);
}

bool TextOnTopFound(zqRulingPage& page, const zqGraphic& graphic) {
  constexpr int32_t kOnIt = 25;  // percent of the text
  return std::ranges::any_of(page.Cache(kTextCache).Near(graphic.m_visRect), [&](const zqCSO* text) {
    return GetColor(*text, true) != GetColor(graphic, false) && text->SerialNumberCompare(graphic) >= 0 &&
           graphic.m_visRect.Contains(text->m_visRect, kOnIt);
  });
}

bool GraphicsOnTopFound(zqRulingPage& page, const zqGraphic& graphic) {
  constexpr int32_t kOnIt = 10;  // percent of either
  const zqRect& rect = graphic.m_visRect;
  return std::ranges::any_of(page.Cache(kGraphicCache).Near(rect), [&](const zqCSO* other) {
    const zqRect& its = other->m_visRect;
    const bool ground =
        other->IsOfType(zqTypeRect) && other->SerialNumberCompare(graphic) < 0 && its.Contains(rect, 100);
    // Where the borders of cells meet there is often a dot of its own.
    const bool joint = LongerSide(its) <= page.minTextHeight && !rect.Contains(its, 100);
    return other != &graphic && !ground && !joint && !IsLostIn(graphic, *other) &&
           (rect.Contains(its, kOnIt) || its.Contains(rect, kOnIt));
  });
}

/// A tint behind a heading or a row of a table, whose edges part the text as lines would; not a part of a
/// picture, nor the ground of the page.
bool TestForBkgrBlock(zqRulingPage& page, const zqGraphic& graphic) {
  const std::optional<uint32_t> color = GetColor(graphic, false);
  const bool cell = page.IsCellOnGround(graphic);
  if (page.textElems.Objects().empty() || !color || !(cell || StandsOutFromPaper(page, *color)) ||
      std::ranges::any_of(page.Cache(kVectorCache).Near(graphic.m_visRect),
                          [&](const zqCSO* ground) { return IsLostIn(*ground, graphic); }))
    return false;
  const zqRect block = ExtendableFillRect(page, graphic);
  if (block.Area() > page.pageRect.Area() / 8 || ShorterSide(block) <= page.minTextHeight) return false;
  const bool band = page.avgTextHeight > 0 && LongerSide(block) > 10 * int64_t{page.avgTextHeight};
  return !GraphicsOnTopFound(page, graphic) && (band || cell || TextOnTopFound(page, graphic));
}

constexpr int32_t kBorder = kMaxDoubleLineDist;  // units; it may be a double rule

/// A tint with those that stand in one row or column with it.
struct TintedStrip {
  zqRect rect;
  bool even = true;  ///< they are all as thick
};

TintedStrip StripOfTints(zqRulingPage& page, const zqRect& tint, bool horizontal) {
  const zqSegm core = ExtentAcross(Inflated(tint, -kTouchTolerance), horizontal);
  const zqRect level = RectOfLine(ExtentAlong(page.pageRect, horizontal), core, horizontal);
  std::vector<zqRect> others;
  for (const zqCSO* fill : page.Cache(kVectorCache).Near(level)) {
    const zqRect& rect = fill->m_visRect;
    if (ShorterSide(rect) > kBorder && RectsOverlap(rect, level) && !page.IsBlank(*fill))
      others.push_back(rect);
  }
  std::ranges::sort(others, {}, [&](const zqRect& rect) { return ExtentAlong(rect, horizontal).start; });

  zqSegm all = ExtentAlong(tint, horizontal);
  bool even = true;
  const auto add = [&](const zqRect& other) {
    const zqSegm own = ExtentAlong(other, horizontal);
    if (segm::Covers(all, own) || own.start > all.end + kBorder || own.end < all.start - kBorder) return;
    all = {std::min(all.start, own.start), std::max(all.end, own.end)};
    even &= std::abs(LengthAcross(other, horizontal) - LengthAcross(tint, horizontal)) <= kBorder;
  };
  std::for_each(others.begin(), others.end(), add);
  std::for_each(others.rbegin(), others.rend(), add);
  return {RectOfLine(all, ExtentAcross(tint, horizontal), horizontal), even};
}

/// Whether tints run on past the end of the ruled table that they stand against, and say nothing there: a
/// band of colour across a sheet that has a chart or notes beside its table.
bool RunPastTable(zqRulingPage& page, const zqRect& strip, const zqRect& border, bool horizontal) {
  const auto rulesAt = [&](const zqRect& place, bool level) {
    std::vector<zqRect> rules;
    for (const zqCSO* rule : page.Cache(kLineCache).Near(place)) {
      const zqRect& rect = rule->m_visRect;
      if (ShorterSide(rect) <= kBorder && RectsOverlap(rect, place) && !page.IsBlank(*rule) &&
          IsRectALine(rect, kLineRatio) == (level ? zqShapeHorizontal : zqShapeVertical))
        rules.push_back(rect);
    }
    return rules;
  };
  const std::vector<zqRect> columnRules = rulesAt(border, !horizontal);
  if (columnRules.size() < 2) return false;
  const auto endOf = [&](const zqRect& rule) { return ExtentAlong(rule, horizontal).end; };
  const zqRect side = std::ranges::max(columnRules, {}, endOf);
  const zqSegm beyond(endOf(side) + kBorder, endOf(strip));
  if (segm::Length(beyond) <= page.avgTextHeight) return false;
  const zqRect rest = RectOfLine(beyond, ExtentAcross(strip, horizontal), horizontal);
  const std::vector<zqRect> rowRules = rulesAt(Inflated(side, kTouchTolerance), horizontal);
  return !rowRules.empty() &&
         std::ranges::none_of(rowRules, [&](const zqRect& row) { return endOf(row) > beyond.start; }) &&
         std::ranges::none_of(page.Cache(kTextCache).Near(rest),
                              [&](const zqCSO* text) { return rest.Contains(text->m_visRect, 50); });
}

/// Whether it stands against a ruled table from outside, and is no row or column of it. In a spreadsheet the
/// bar with the table's title and a panel of notes beside it are tinted cells, too. But all rules lead away
/// from them, the border runs on where they end, and their text does not keep to the table's rows or columns.
bool StandsBesideRuledTable(zqRulingPage& page, const zqRect& tint) {
  for (const bool horizontal : {true, false}) {
    const TintedStrip tints = StripOfTints(page, tint, horizontal);
    const zqRect& strip = tints.rect;
    const zqSegm along = ExtentAlong(strip, horizontal), across = ExtentAcross(strip, horizontal);
    const auto crossesText = [&](const zqRect& rule) {
      const int32_t at = segm::Middle(ExtentAlong(rule, horizontal));
      return std::ranges::any_of(page.Cache(kTextCache).Near(strip), [&](const zqCSO* text) {
        const zqSegm own = ExtentAlong(Inflated(text->m_visRect, -kTouchTolerance), horizontal);
        return own.start < at && at < own.end && strip.Contains(text->m_visRect, 50);
      });
    };
    for (const int32_t side : {across.start, across.end}) {
      const zqRect border = Inflated(RectOfLine(along, {side, side + 1}, horizontal), kBorder);
      const zqSegm band = ExtentAcross(border, horizontal);
      bool runsOn = false, leadsIn = false, isCell = true;
      for (const zqCSO* rule : page.Cache(kLineCache).Near(border)) {
        const zqRect& rect = rule->m_visRect;
        const zqLineShape shape = IsRectALine(rect, kLineRatio);
        if (shape == zqShapeNoLine || ShorterSide(rect) > kBorder || !RectsOverlap(rect, border) ||
            page.IsBlank(*rule))
          continue;
        if ((shape == zqShapeHorizontal) == horizontal) {
          runsOn |= ExtentAlong(rect, horizontal).end > along.end + 2 * kBorder;
          continue;
        }
        const bool before = ExtentAcross(rect, horizontal).start < band.start;
        const bool behind = ExtentAcross(rect, horizontal).end > band.end;
        leadsIn |= side == across.start ? behind : before;
        if (side == across.start ? before : behind) isCell = isCell && tints.even && !crossesText(rect);
      }
      if (!leadsIn && ((runsOn && !isCell) || RunPastTable(page, strip, border, horizontal))) return true;
    }
  }
  return false;
}

// --- Frames

/// Filled by pictures, and without text.
bool RectIsAFigureFrame(zqRulingPage& page, const zqCSO& frame) {
  const zqRect& rect = frame.m_visRect;
  double pictures = 0;
  for (const zqCSO* picture : page.Cache(kRasterCache).Near(rect)) {
    if (picture != &frame && rect.Contains(picture->m_visRect, 100))
      pictures += static_cast<double>(picture->m_visRect.Area());
  }
  return 8 * pictures > 7 * static_cast<double>(rect.Area()) &&
         std::ranges::none_of(page.textElems.Near(rect),
                              [&](const zqCSO* text) { return RectsOverlap(text->m_visRect, rect); });
}

/// What the path paints, when that is four rectangles: from the top, left before right.
std::optional<Sides> PaintedSides(zqGraphic& graphic) {
  const zqComplex& painted = *graphic.GetComplex(zqPathVisible);
  if (painted.GetNumberOfEntries() != 4) return std::nullopt;
  Sides sides;
  std::copy_n(painted.begin(), sides.size(), sides.begin());
  return sides;
}

Sides GetExplicitFrame(const zqRect& r, int32_t pen) {
  const zqRect inner = Inflated(r, -pen, -pen);
  return {{{r.top, inner.top, r.left, r.right},
           {inner.bottom, r.bottom, r.left, r.right},
           {r.top, r.bottom, r.left, inner.left},
           {r.top, r.bottom, inner.right, r.right}}};
}

/// Whether other shapes take up most of it, as the frames of its cells do in that of a table. A frame around
/// an article may have one around its title.
bool IsFullOfShapes(zqRulingPage& page, const zqCSO& frame) {
  const zqRect& place = frame.m_visRect;
  uint64_t taken = 0;
  for (const zqCSO* shape : page.Cache(kVectorCache).Near(place)) {
    if (shape != &frame && shape->IsOfType(zqTypeGraphic) && place.Contains(shape->m_visRect, 100))
      taken += shape->m_visRect.Area();
  }
  return taken > place.Area() / 2;
}

/// Whether its own colour fills what the sides enclose: they are what a paragraph's tint leaves of the
/// cell's. Frames within a frame, as those of cells in that of their table, fill nothing.
bool IsRestOfTint(zqRulingPage& page, const zqGraphic& graphic, const Sides& sides) {
  const zqRect hole(sides[0].bottom, sides[3].top, sides[1].right, sides[2].left);
  const auto isFrame = [&](zqCSO& fill) {
    return fill.IsOfType(zqTypeGraphic) && PaintedSides(static_cast<zqGraphic&>(fill)) &&
           (!fill.m_visRect.Contains(hole, 100) || IsFullOfShapes(page, fill));
  };
  uint64_t filled = 0;
  for (zqCSO* fill : page.Cache(kVectorCache).Near(hole)) {
    if (fill != &graphic && GetColor(*fill, false) == GetColor(graphic, false) && !isFrame(*fill))
      filled += hole.CommonArea(fill->m_visRect);
  }
  return filled > hole.Area() / 2;
}

/// Whether a side of a tint is not seen, as it lies in the tint of the next line of a text. Beside a cell
/// stand others with text of their own.
bool IsWithinText(zqRulingPage& page, const zqGraphic& tint, const zqRect& side) {
  const zqRect& own = tint.m_visRect;
  const auto covers = [&](const zqCSO* fill) {
    return fill != &tint && fill->IsOfType(zqTypeRect) && fill->m_visRect.XProj() == own.XProj() &&
           GetColor(*fill, false) == GetColor(tint, false) && fill->m_visRect.Contains(side, 100);
  };
  const zqRect row(own.top, own.bottom, page.pageRect.left, page.pageRect.right);
  const auto isBeside = [&](const zqCSO* text) {
    return row.Contains(text->m_visRect, 50) && !segm::Overlap(text->m_visRect.XProj(), own.XProj());
  };
  return std::ranges::any_of(page.Cache(kVectorCache).Near(side), covers) &&
         std::ranges::none_of(page.textElems.Near(row), isBeside);
}

/// The sides of a path of any shape that paints a frame, such as one rectangle cut out of another.
std::optional<Sides> GetImplicitFrame(zqRulingPage& page, zqGraphic& graphic) {
  constexpr int32_t kSideRatio = 4;
  constexpr zqLineShape kShapes[] = {zqShapeHorizontal, zqShapeVertical, zqShapeVertical, zqShapeHorizontal};
  const std::optional<Sides> sides = PaintedSides(graphic);
  const auto hasShape = [](const zqRect& side, zqLineShape shape) {
    return IsRectALine(side, kSideRatio) == shape;
  };
  if (!sides || !std::ranges::equal(*sides, kShapes, hasShape) || IsRestOfTint(page, graphic, *sides))
    return std::nullopt;
  return graphic.GetComplex(zqPathVisible)->IsConnected(true) ? sides : std::nullopt;
}

/// Whether a side of a path is neither level nor upright.
bool HasSlant(const zqGraphic& graphic) {
  const std::vector<zqPathOperation> path = zqOperationsOf(graphic.m_data);
  return std::ranges::adjacent_find(path, [](const zqPathOperation& from, const zqPathOperation& to) {
           return to.code == zqPathLine && from.End().x != to.End().x && from.End().y != to.End().y;
         }) != path.end();
}

/// The borders of a cell that meet at its corners and were filled as one shape: a browser prints those to the
/// right and below so, and leaves the others to the next cells. The bevel of a button meets at a slant.
std::vector<zqRect> GetBordersOfCell(zqGraphic& graphic) {
  constexpr int32_t kMostBorders = 3;  // four are a frame
  if (!graphic.m_filled || graphic.m_stroked || HasSlant(graphic)) return {};
  const zqComplex& painted = *graphic.GetComplex(zqPathVisible);
  if (painted.GetNumberOfEntries() < 2 || painted.GetNumberOfEntries() > kMostBorders) return {};
  std::vector<zqRect> borders(painted.begin(), painted.end());
  const auto countOf = [&](zqLineShape shape) {
    return std::ranges::count_if(borders, [&](const zqRect& border) {
      return ShorterSide(border) <= kBorder && IsRectALine(border, kLineRatio) == shape;
    });
  };
  const ptrdiff_t level = countOf(zqShapeHorizontal), upright = countOf(zqShapeVertical);
  const bool areBorders = level > 0 && upright > 0 && level + upright == std::ssize(borders);
  return areBorders && painted.IsConnected(true) ? borders : std::vector<zqRect>();
}

// --- From objects to lines

zqRawLine& AddLine(zqRulingPage& page, zqCSO& object, const zqRect& rect) {
  zqRawLine& line = page.lines.emplace_back();
  line.rect = rect;
  line.owner = &object;
  line.fromObject = line.visible = true;
  if (object.IsOfType(zqAnyStraightLine)) line.lineStyle = static_cast<zqGraphic&>(object).m_dashStyle;
  return line;
}

void AddFrame(zqRulingPage& page, zqGraphic& graphic, std::span<const zqRect> sides, zqBeamType type) {
  for (const zqRect& side : sides) {
    if (type == zqBeamBlockSide && IsWithinText(page, graphic, side)) continue;
    zqRawLine& line = AddLine(page, graphic, side);
    line.frameSide = true;
    line.type = type;
  }
}

/// A fill is a line when no text would fit into it. Where there is much text, the smallest is no measure, but
/// what holds text is none.
int32_t ThinLineTolerance(const zqRulingPage& page) {
  if (page.textCount <= kMuchText) return page.minTextHeight;
  const int64_t average = page.avgTextHeight;
  return std::max(page.minTextHeight,
                  zqClampCoord(std::min((average + page.maxTextHeight) / 2, 3 * average / 2)));
}

bool HoldsText(const zqRulingPage& page, const zqRect& fill) {
  return std::ranges::any_of(page.textElems.Near(fill),
                             [&](const zqCSO* text) { return fill.Contains(text->m_visRect, 100); });
}

void ConvertRectOrImage(zqRulingPage& page, zqCSO& object) {
  const zqRect& rect = object.m_visRect;
  const bool thin = ShorterSide(rect) <= ThinLineTolerance(page);
  const bool image = object.IsOfType(zqTypeImage);
  if (image && !(thin && static_cast<zqImage&>(object).m_transparent)) return;
  if (RectIsAFigureFrame(page, object) || page.IsPartOfAnnot(object)) return;
  if (image) {
    AddLine(page, object, rect);
    return;
  }

  auto& graphic = static_cast<zqGraphic&>(object);
  const auto sides = [&](int32_t pen) { return PaintedSides(graphic).value_or(GetExplicitFrame(rect, pen)); };
  if (graphic.m_filled && TestForBkgrBlock(page, graphic)) {
    // Nobody writes on the edge of a tint, and a line drawn along it would get lost in it.
    if (!page.forForms && !page.IsStripe(rect) && !StandsBesideRuledTable(page, rect))
      AddFrame(page, graphic, sides(1), page.IsCellOnGround(graphic) ? zqBeamRuling : zqBeamBlockSide);
  } else if (graphic.m_filled && thin && !HoldsText(page, rect)) {
    AddLine(page, graphic, rect);
  } else if (graphic.m_stroked && !rect.Contains(page.pageRect, 100)) {
    if (ShorterSide(rect) >= kLeastFrameSize)
      AddFrame(page, graphic, sides(PenWidth(graphic)), zqBeamRuling);
    else
      AddLine(page, graphic, rect);
  }
}

/// The tints of a table's cells, where a program has painted many of them in one go: those that nothing but a
/// rule parts are one block, and it ends at rules that run on beyond it.
std::vector<zqRect> TintsOfCells(zqRulingPage& page, zqGraphic& graphic) {
  constexpr int32_t kRule = 4, kMostPieces = 200;  // units
  const std::optional<uint32_t> color = GetColor(graphic, false);
  const zqComplex& painted = *graphic.GetComplex(zqPathVisible);
  if (page.forForms || !graphic.m_filled || !color || !StandsOutFromPaper(page, *color) ||
      painted.GetNumberOfEntries() > kMostPieces)
    return {};
  std::vector<zqRect> blocks;
  for (zqRect piece : painted) {
    const auto isNext = [&](const zqRect& block) {
      return RectsOverlap(Inflated(block, kRule, kRule), piece);
    };
    for (auto block = blocks.begin(); (block = std::ranges::find_if(blocks, isNext)) != blocks.end();) {
      piece.Enclose(*block);
      blocks.erase(block);
    }
    blocks.push_back(piece);
  }
  const auto isFilled = [&](const zqRect& block) {
    uint64_t area = 0;
    for (const zqRect& piece : painted) area += block.CommonArea(piece);
    return 10 * area > 9 * block.Area() && ShorterSide(block) > page.minTextHeight;
  };
  const auto endsAtRule = [&](const zqRect& block, int32_t end) {
    const zqRect near(end - kRule, end + kRule, block.left, block.right);
    return std::ranges::any_of(page.Cache(kLineCache).Near(near), [&](const zqCSO* rule) {
      return rule->IsOfType(zqTypeHorizontalLine) && RectsOverlap(rule->m_visRect, near) &&
             rule->m_visRect.Width() > block.Width() + page.minTextHeight &&
             segm::Covers(Inflated(rule->m_visRect, kRule, 0).XProj(), block.XProj());
    });
  };
  // Drawn rules part columns better than tints, which may end beside them.
  const auto hasColumnRules = [&](const zqRect& block) {
    return std::ranges::any_of(page.Cache(kLineCache).Near(Inflated(block, page.minTextHeight, 0)),
                               [](const zqCSO* rule) { return rule->IsOfType(zqTypeVerticalLine); });
  };
  const auto isTint = [&](const zqRect& block) {
    return isFilled(block) && endsAtRule(block, block.top) && endsAtRule(block, block.bottom) &&
           !hasColumnRules(block);
  };
  return std::ranges::all_of(blocks, isTint) ? blocks : std::vector<zqRect>();
}

void ConvertPath(zqRulingPage& page, zqCSO& object) {
  auto& graphic = static_cast<zqGraphic&>(object);
  for (const zqRect& block : TintsOfCells(page, graphic))
    AddFrame(page, graphic, GetExplicitFrame(block, 1), zqBeamBlockSide);
  if (const std::optional<Sides> sides = GetImplicitFrame(page, graphic))
    AddFrame(page, graphic, *sides, zqBeamRuling);
  AddFrame(page, graphic, GetBordersOfCell(graphic), zqBeamRuling);
}

/// The direction of a line or parallelogram that is as good as horizontal or vertical.
zqLineShape IsOrthogCSO(const zqCSO& object) {
  if (object.IsOfType(zqTypeHorizontalLine)) return zqShapeHorizontal;
  if (object.IsOfType(zqTypeVerticalLine)) return zqShapeVertical;
  const zqRect& rect = object.m_visRect;
  const int32_t thickness = ShorterSide(rect);
  if (thickness > kMaxSlantThickness || thickness * kLeastSlantRatio > LongerSide(rect)) return zqShapeNoLine;
  return thickness == rect.Width() ? zqShapeVertical : zqShapeHorizontal;
}

void ConvertLine(zqRulingPage& page, zqCSO& object) {
  const auto& graphic = static_cast<zqGraphic&>(object);
  const zqRect& rect = object.m_visRect;
  const zqLineShape shape = IsOrthogCSO(object);
  const bool painted = object.IsOfType(zqAnyStraightLine)
                           ? graphic.m_dashStyle >= zqLineDotted && graphic.m_dashStyle <= zqLineDouble
                           : graphic.m_filled;
  zqRect onPage;
  if (shape == zqShapeNoLine || !painted || !zqRect::Intersection(rect, page.pageRect, onPage)) return;
  if (onPage != rect && LongerSide(onPage) < kLeastLengthOnPage) return;
  if (page.IsPartOfAnnot(object) || BarcodeLine(page, object)) return;

  zqRawLine& line = AddLine(page, object, rect);
  line.horizontal = shape == zqShapeHorizontal;
  line.vertical = shape == zqShapeVertical;
}

void ConvertCSOToRawLines(zqRulingPage& page, uint32_t types, void (*convert)(zqRulingPage&, zqCSO&)) {
  for (zqCSO* object : zqCollect(page.cso, types, zqTypeArtifact)) {
    if (page.PingExit()) return;
    if (object->IsVisible() && object->m_visRect.IsValid() && !page.IsBlank(*object)) convert(page, *object);
  }
}

}  // namespace

int32_t PenWidth(const zqGraphic& graphic) { return std::max(1, zqClampCoord(double{graphic.m_lineWidth})); }

void MakeRectArray(zqRulingPage& page) {
  // In this order: of lines in the same place the last survives.
  ConvertCSOToRawLines(page, zqTypeRect | zqTypeImage, ConvertRectOrImage);
  ConvertCSOToRawLines(page, zqTypeGraphic, ConvertPath);
  ConvertCSOToRawLines(page, zqAnyStraightLine, ConvertLine);
  ConvertCSOToRawLines(page, zqTypeParallelogram, ConvertLine);
}
