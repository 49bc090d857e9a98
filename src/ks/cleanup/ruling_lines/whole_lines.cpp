#include "ks/cleanup/ruling_lines/whole_lines.h"

#include <algorithm>
#include <cstdlib>

#include "foundation/onedset.h"
#include "ks/cleanup/ruling_lines/check_boxes.h"
#include "ks/cleanup/ruling_lines/line_gluing.h"
#include "ks/cleanup/ruling_lines/ruling_page.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "model/cso.h"

namespace {

/// Two enabled lines of one direction.
struct Parallels {
  int32_t length[2], thickness[2], gap, overlap;
};

/// Those so close that the eye takes them for one; thick lines may be further apart.
std::optional<Parallels> CloseParallels(const zqRulingPage& page, const zqBeam& a, const zqBeam& b) {
  Parallels p{};
  if (!zqBeam::DistBetweenLines(&a, &b, &p.gap, &p.overlap)) return std::nullopt;
  a.LineLengthAndWidth(&p.length[0], &p.thickness[0]);
  b.LineLengthAndWidth(&p.length[1], &p.thickness[1]);
  const int32_t thickest = std::min(std::max(p.thickness[0], p.thickness[1]), page.doubleLineDist);
  return p.gap <= std::max(page.doubleLineDist, 2 * thickest) ? std::optional(p) : std::nullopt;
}

/// Calls change for every pair of close parallels; it answers whether it changed them, and so does this.
template <class Change>
bool ChangeCloseParallels(zqRulingPage& page, Change change) {
  const zqLineIndex all = page.IndexOfLines(), level = all.OfDirection(true),
                    upright = all.OfDirection(false);
  const int32_t reach = 2 * page.doubleLineDist;
  bool any = false;
  for (int32_t i = 0; i < page.LineCount() && !page.PingExit(); ++i) {
    zqRawLine& line = page.lines[i];
    if (line.disabled || !(line.horizontal || line.vertical)) continue;
    const zqLineIndex& index = line.horizontal ? level : upright;
    index.VisitLater(i, line.vertical ? reach : 0, line.horizontal ? reach : 0, [&](int32_t j) {
      if (const std::optional<Parallels> pair = CloseParallels(page, line, page.lines[j]))
        any = change(line, page.lines[j], *pair) || any;
      return !line.disabled;
    });
  }
  return any;
}

/// Neighbouring cells draw the line between them twice.
void RemoveRedundantGraphics(zqRulingPage& page) {
  for (size_t i = 1; i < page.lines.size(); ++i) {
    if (page.lines[i].rect == page.lines[i - 1].rect) page.lines[i - 1].disabled = true;
  }
  page.SortRects();
}

void CombineDoubleLines(zqRulingPage& page) {
  const auto combine = [](zqBeam& line, zqBeam& twin, const Parallels& p) {
    const int64_t shorter = std::min(p.length[0], p.length[1]), slack = shorter / 64;
    if (std::abs(p.length[0] - p.length[1]) > slack || std::abs(shorter - p.overlap) > slack) return false;
    line.rect.Enclose(twin.rect);
    line.combined = twin.disabled = true;
    return true;
  };
  bool any = false;
  while (ChangeCloseParallels(page, combine)) any = true;
  if (any) page.SortRects();
}

/// Drops what has not become a line, and a short thick bar that sits on a long thin rule.
void RemoveInvalidTouchingGraphics(zqRulingPage& page) {
  for (zqRawLine& line : page.lines) {
    line.Classify(kLineRatio);
    if (!line.horizontal && !line.vertical) line.disabled = true;
  }
  ChangeCloseParallels(page, [&](zqBeam& a, zqBeam& b, const Parallels& p) {
    const auto isBlot = [&](int blot, int rule) {
      return 8 * int64_t{p.thickness[rule]} < p.thickness[blot] &&
             2 * int64_t{p.length[blot]} < p.length[rule];
    };
    if (p.overlap < 2 * page.doubleLineDist) return false;
    a.disabled = isBlot(0, 1);
    b.disabled = isBlot(1, 0);
    return a.disabled || b.disabled;
  });
  page.SortRects();
}

/// The stripes are two fills, or one with a stripe of the paper's colour painted over it.
bool HasTwoStripes(zqRulingPage& page, const zqBeam& line) {
  OneDSet ink, paper;
  for (const zqCSO* part : page.Cache(kLineCache).Near(line.rect)) {
    if (part->IsOfType(line.horizontal ? zqTypeHorizontalLine : zqTypeVerticalLine) ||
        !line.rect.Contains(part->m_visRect, 100))
      continue;
    const bool white = part->IsWhite(zqWhiteLimit, false);
    (white == page.whitePage ? paper : ink) += ExtentAcross(part->m_visRect, line.horizontal);
  }
  if (ink.Count() == 1) ink -= paper;
  return ink.Count() > 1;
}

}  // namespace

void ConvertRectsIntoLines(zqRulingPage& page) {
  page.SortRects();
  RemoveRedundantGraphics(page);
  ConnectThroughRects(page, true);
  ConnectThroughRects(page, false);
  if (!page.forForms) CombineDoubleLines(page);
  // Before the gluing, which would join a check box to the lines that it touches.
  ExtractCheckboxRects(page);
  GlueHorizontalLines(page);
  GlueVerticalLines(page);
  RemoveInvalidTouchingGraphics(page);
  if (!page.forForms) CombineDoubleLines(page);
}

void ReclassifyCombinedLines(zqRulingPage& page) {
  if (page.LineCount() <= 1) return;
  for (zqRawLine& line : page.lines) {
    if (page.PingExit()) return;
    if (!line.disabled && line.type == zqBeamRuling && line.combined && HasTwoStripes(page, line))
      line.type = zqBeamDouble;
  }
}

void MarkIsolatedLines(zqRulingPage& page) {
  if (page.LineCount() <= 1) return;
  const zqLineIndex index = page.IndexOfLines();
  for (zqRawLine& line : page.lines) {
    if (page.PingExit()) return;
    const bool touched = index.AnyNear(
        Inflated(line.rect, kTouchTolerance, kTouchTolerance),
        [&](const zqBeam& other) { return !other.disabled && other.horizontal != line.horizontal; });
    line.finderWord = touched ? zqBeamTouched : zqBeamIsolated;
  }
}
