/*
 * Turns the page's uniform parts, each of one direction and writing mode, into the first region
 * candidates. With a single part its frame is enough to pick the lines. With several, each part
 * gets one candidate if its area can be kept free of the others, and otherwise a row of blocks
 * that foreign text does not touch. Small pieces are then joined to their surroundings, and
 * sidebars and pagewide cuts follow on the finished list. Failures travel in page.status, which is
 * tested between the steps, and lines that already have a region are foreign to later blocks.
 */
#include "ks/regions/complex_list.h"

#include <algorithm>
#include <array>
#include <map>
#include <span>
#include <utility>
#include <vector>

#include "foundation/rect_index.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/sidebars.h"
#include "ks/regions/cuts/wide_separators.h"
#include "ks/regions/line_geometry.h"
#include "ks/regions/page_setup.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/tables_and_frames.h"
#include "model/cso.h"

// The first candidates of a page: one for each of its parts, or several where text of another direction
// stands between the lines of a part.

namespace {

/// So much of a line lies in the area that it belongs to, in percent.
constexpr int32_t kMostlyInside = 50;

// Picks by direction, writing mode, index range and place in the part's frame. Callers loosen or
// replace single conditions afterwards.
zqTxtLnSelector SelectorOf(const zqUniformPart& part) {
  zqTxtLnSelector selector;
  selector.rectToCheck = part.frame;
  selector.checkMode = kMostlyInside;
  selector.orientation = part.orientation;
  selector.writingMode = part.writingMode;
  selector.firstLine = part.firstLine;
  selector.lastLine = part.lastLine;
  return selector;
}

// Goes through the parts one by one, so what a part finds on the page depends on those before it.
// Joining waits until all parts have their candidates.
int16_t InitSeveralParts(zqRegionPage& page) {
  uint32_t most = 0;
  for (int32_t orientation = 0; orientation <= zqOrientOther; ++orientation) {
    for (int32_t mode = 0; mode <= zqWriteBtRl; ++mode) {
      zqUniformPart& part = *GetPagePart(page, mode, orientation);
      if (part.count == 0) continue;
      const uint32_t before = page.complexList->GetCount();
      if (InitOrientedRegions(page, part) != zqStatusOK) return page.status;
      most = std::max(most, page.complexList->GetCount() - before);
      // From now on IsContinuousRegion ignores this part's frame and looks at the candidates made
      // from it, which may take less room.
      part.processed = true;
    }
  }
  // Only a part that gave more than one candidate was split, and only then can there be pieces to
  // put back.
  if (most > 1) ReconnectAdjacentParts(page);
  MergeEmbeddedParts(page);
  return page.status;
}

// A good status does not promise a candidate: it may still be null, so callers that use it test
// both.
int16_t AddPartRegion(zqRegionPage& page, zqTxtLnSelector& selector, zqRegCandidate** out) {
  zqRegCandidate* candidate;
  MakeRegAndPutInList(page, page.complexList.get(), selector, &candidate, true);
  if (out != nullptr) *out = candidate;
  return page.status;
}

/// The two small pages that are printed on one sheet, each through a clip of its own; else the area itself,
/// also where they are no more than two columns.
std::vector<zqRect> PagesIn(const zqRegionPage& page, const zqRect& area) {
  if (page.pageSeparators.size() < 2) return {area};
  std::map<uint32_t, zqRect> pages;  // by clip
  for (const zqTxtLn& line : page.lines) {
    const zqCSO* const run = line.cso->FirstDescendentOfType(zqTypeTextRun);
    // Lines without a text run are gathered under clip 0, together with those whose run has that
    // number.
    pages[run != nullptr ? run->m_clipIndex : 0].Enclose(line.cso->m_visRect);
  }
  if (pages.size() != 2 || page.pageRect.Width() <= page.pageRect.Height()) return {area};
  zqRect first = pages.begin()->second, second = pages.rbegin()->second;
  // The map is ordered by clip number, which says nothing about the place on the sheet.
  if (second.left < first.left) std::swap(first, second);
  const int32_t fold = page.pageRect.Center().x;
  // On a sheet 1000 wide the fold is at 500. Text up to 480 and from 520 on makes two pages; text
  // up to 510 on the first leaves the area whole.
  if (first.right > fold || second.left < fold) return {area};
  return {{area.top, area.bottom, area.left, fold}, {area.top, area.bottom, fold, area.right}};
}

/// Only the first candidate of upright text is cut.
int16_t CutAtPagewideElems(zqRegionPage& page) {
  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get())) {
    // These two marks together are what PageSidebarFound gives its sidebar. Skipping it lets the
    // main column be the one that is cut.
    const bool sidebar = candidate.state == zqRegFinal && candidate.origin == zqRegSeparated;
    if (candidate.lineCount == 0) {
      candidate.state = zqRegDisabled;
    } else if (candidate.commonOrientation == zqOrientUpright && !sidebar) {
      bool made = false;
      return page.status = SeparateByPagewideElems(page, candidate, &made);
    }
  }
  return page.status;
}

}  // namespace

// Also cleans up: a part from which no line can be picked gets a count of 0, so the later walks
// over the parts pass it by. The first part is the first by direction, then by writing mode; it
// stays null when the answer is 0.
int32_t CountHomogeneousParts(zqRegionPage& page, zqUniformPart** first) {
  *first = nullptr;
  int32_t n = 0;
  for (int32_t orientation = 0; orientation <= zqOrientOther; ++orientation) {
    for (int32_t mode = 0; mode <= zqWriteBtRl; ++mode) {
      zqUniformPart& part = *GetPagePart(page, mode, orientation);
      if (part.count == 0) continue;
      int32_t from, to;
      zqRect bounds;
      if (SelectTxtLinesForReg(page, -1, SelectorOf(part), &from, &to, &bounds) < 1) {
        part.count = 0;
        continue;
      }
      ++n;
      if (*first == nullptr) *first = &part;
    }
  }
  return n;
}

int16_t InitializeComplexList(zqRegionPage& page) {
  if (page.lines.empty()) return page.status;
  zqUniformPart* first;
  const int32_t n = CountHomogeneousParts(page, &first);
  if (n == 1) {
    zqTxtLnSelector selector = SelectorOf(*first);
    // Such a part has no single direction to ask for, so the condition is dropped. The same goes
    // for the writing mode below.
    if (first->orientation >= zqOrientOther) selector.orientation = -1;
    if (first->writingMode >= zqWriteHorz) selector.writingMode = -1;
    // With two sheets, a line that the first has taken is not offered to the second.
    selector.skipRegionLines = true;
    for (const zqRect& sheet : PagesIn(page, selector.rectToCheck)) {
      selector.rectToCheck = sheet;
      zqRegCandidate* candidate;
      if (AddPartRegion(page, selector, &candidate) != zqStatusOK || candidate == nullptr) return page.status;
    }
  } else if (n > 1 && InitSeveralParts(page) != zqStatusOK) {
    return page.status;
  }

  // Must come before the cuts, since it wants a single main candidate and they may leave several.
  // Its answer is not needed, because a page without a sidebar goes on in the same way.
  if (!page.pageSeparators.empty()) PageSidebarFound(page);
  if (page.status == zqStatusOK && n > 0) CalcPagewideYProjs(page);
  if (page.status == zqStatusOK && page.partLines[zqOrientUpright] > 0) CutAtPagewideElems(page);
  if (page.status == zqStatusOK) CheckAboveAndBelow(page);
  return page.status;
}

// A part of one direction becomes one candidate or goes on to InitNonContinuousRegs. Slanted lines
// share no rows, so each free one gets a candidate from its own frame.
int16_t InitOrientedRegions(zqRegionPage& page, zqUniformPart& part) {
  constexpr int32_t kInItsFrame = 80;  // percent
  if (part.orientation != zqOrientOther) {
    zqComplex area;
    // False means either that foreign text is in the way or that a step failed; only the status
    // tells which.
    if (!IsContinuousRegion(page, part, area))
      return page.status == zqStatusOK ? InitNonContinuousRegs(page, part) : page.status;
    zqTxtLnSelector selector = SelectorOf(part);
    // Where pieces were cut out, the bounding rectangle would take in foreign places again, so the
    // lines are tested against the pieces. An area that was left empty, as for a part of one line,
    // keeps the plain frame.
    if (area.GetNumberOfEntries() > 1) {
      selector.rectToCheck = zqRect();
      selector.SetComplexToCheck(&area, kMostlyInside);
    }
    return AddPartRegion(page, selector, nullptr);
  }
  // Slanted lines stand each for itself.
  for (int32_t i = part.firstLine; i <= part.lastLine; ++i) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (line.orientation != zqOrientOther || line.writingMode != part.writingMode || !line.IsFree()) continue;
    if (line.regionNumb >= 0 && line.figureNumb >= 0) continue;
    zqTxtLnSelector selector;
    selector.rectToCheck = line.CombinedFrame();
    selector.checkMode = kInItsFrame;
    selector.firstLine = selector.lastLine = i;
    zqRegCandidate* candidate;
    if (AddPartRegion(page, selector, &candidate) != zqStatusOK) return page.status;
    if (candidate == nullptr) continue;
    // The part's direction and mode replace whatever the single line yielded.
    candidate->commonOrientation = part.orientation;
    candidate->commonWritingMode = part.writingMode;
  }
  return page.status;
}

// Starts with the part's frame and takes away the frames of other parts that reach into it, one
// after the other. The first that cannot be removed ends the attempt.
bool IsContinuousRegion(zqRegionPage& page, const zqUniformPart& part, zqComplex& area) {
  // Here the area is not filled in, and the caller falls back on the part's frame.
  if (part.count < 2 || page.pagePartCount == 1) return true;
  area = part.frame;
  for (int32_t orientation = 0; orientation <= zqOrientMixed; ++orientation) {
    for (int32_t mode = 0; mode <= zqWriteBtRl; ++mode) {
      const zqUniformPart& other = *GetPagePart(page, mode, orientation);
      // A processed part already has candidates, and the test at the end compares with those
      // instead.
      if (&other == &part || other.count == 0 || other.processed || !(area & other.frame)) continue;
      if (!EdgeRectRemoved(page, part, area, other.frame) || page.status != zqStatusOK) return false;
    }
  }
  // Even a carved area is no use if it meets a live candidate with lines.
  return std::ranges::none_of(zqCandidates(page.complexList.get()), [&](const zqRegCandidate& candidate) {
    return candidate.lineCount > 0 && !candidate.IsDisabled() && (area & candidate.complex);
  });
}

namespace {

/// How many of the part's lines in the area reach into each sector round the rectangle.
zqVicinity::Numbers LinesAround(const zqRegionPage& page, const zqUniformPart& part, const zqComplex& area,
                                const zqRect& rect) {
  // The edges of the rectangle and of the area's bounds make a grid of three by three, counted row
  // by row: cell 5 is row 1, column 2, the piece to the right. A line that reaches into several
  // cells counts in each, so a zero means that the cell can go without touching a line.
  constexpr int32_t kInside = 90;  // percent
  const zqRect b = area.BoundRect();
  const std::array<int32_t, 4> y{b.top, rect.top, rect.bottom, b.bottom},
      x{b.left, rect.left, rect.right, b.right};
  zqVicinity::Numbers lines{};
  zqTxtLnSelector selector;
  if (area.GetNumberOfEntries() == 1) {
    selector.rectToCheck = b;
    selector.checkMode = kInside;
  } else {
    // The bounds would also count lines in pieces that were removed before.
    selector.SetComplexToCheck(&area, kInside);
  }
  selector.orientation = part.orientation;
  selector.writingMode = part.writingMode;
  for (int32_t i = 0; i < page.LineCount(); ++i) {
    if (!SelectTextlineFromArray(page, i, selector)) continue;
    const zqRect frame = page.lines[static_cast<size_t>(i)].CombinedFrame();
    for (size_t cell = 0; cell < lines.size(); ++cell) {
      const size_t row = cell / 3, column = cell % 3;
      lines[cell] += RectsOverlap(frame, zqRect(y[row], y[row + 1], x[column], x[column + 1]));
    }
  }
  return lines;
}

}  // namespace

// Taking out the bare rectangle could leave a hole, so the piece removed reaches to at least one
// edge of the bounds. It must be free of the part's own lines in each sector that it covers.
bool EdgeRectRemoved(zqRegionPage& page, const zqUniformPart& part, zqComplex& area, const zqRect& rect) {
  if (area.IsEmpty()) return false;
  const zqRect b = area.BoundRect();
  using enum zqVicinity::Sector;
  const zqVicinity::Numbers lines = LinesAround(page, part, area, rect);
  const auto free = [&](std::initializer_list<size_t> cells) {
    return std::all_of(cells.begin(), cells.end(), [&](size_t cell) { return lines[cell] == 0; });
  };
  // With text in the rectangle, or on all four sides of it, no piece can go. After this test at
  // least one side is free.
  if (!free({kItself}) || (lines[kAbove] > 0 && lines[kLeft] > 0 && lines[kRight] > 0 && lines[kBelow] > 0))
    return false;
  const auto remove = [&](const zqRect& r) {
    page.status = area -= r;
    return page.status == zqStatusOK;
  };

  // A whole band at an edge goes first, then the smallest corner, then the smallest piece from one side.
  if (free({kAboveLeft, kAbove, kAboveRight, kLeft, kRight}))
    return remove({b.top, rect.bottom, b.left, b.right});
  if (free({kLeft, kRight, kBelowLeft, kBelow, kBelowRight}))
    return remove({rect.top, b.bottom, b.left, b.right});
  if (free({kAboveLeft, kLeft, kBelowLeft, kAbove, kBelow}))
    return remove({b.top, b.bottom, b.left, rect.right});
  if (free({kAbove, kBelow, kAboveRight, kRight, kBelowRight}))
    return remove({b.top, b.bottom, rect.left, b.right});
  struct Piece {
    bool possible;
    zqRect rect;
  };
  // Answers whether a piece was possible, while the flag tells whether its removal worked. Kept
  // apart, a failed removal does not lead on to a try with other pieces. Of equal pieces the
  // earlier one wins.
  const auto removeSmallest = [&](std::initializer_list<Piece> pieces, bool& removed) {
    const Piece* smallest = nullptr;
    for (const Piece& piece : pieces) {
      if (piece.possible && (smallest == nullptr || piece.rect.Area() < smallest->rect.Area()))
        smallest = &piece;
    }
    removed = smallest != nullptr && remove(smallest->rect);
    return smallest != nullptr;
  };
  bool removed = false;
  // Take bounds 600 wide and 800 high and a rectangle from 100 to 200 down and 400 to 500 across.
  // The upper left corner piece is 200 by 500, or 100000, the lower right one 700 by 200, or
  // 140000. If both are free, the upper left one goes.
  if (removeSmallest({{free({kAboveLeft, kAbove, kLeft}), {b.top, rect.bottom, b.left, rect.right}},
                      {free({kAbove, kAboveRight, kRight}), {b.top, rect.bottom, rect.left, b.right}},
                      {free({kRight, kBelowRight, kBelow}), {rect.top, b.bottom, rect.left, b.right}},
                      {free({kLeft, kBelowLeft, kBelow}), {rect.top, b.bottom, b.left, rect.right}}},
                     removed))
    return removed;
  // For the same rectangle the piece from the left is 50000, from the right 20000, from above
  // 20000 and from below 70000. If all are free, the right one goes, being first of the two
  // smallest.
  removeSmallest({{free({kLeft}), {rect.top, rect.bottom, b.left, rect.right}},
                  {free({kRight}), {rect.top, rect.bottom, rect.left, b.right}},
                  {free({kAbove}), {b.top, rect.bottom, rect.left, rect.right}},
                  {free({kBelow}), {rect.top, b.bottom, rect.left, rect.right}}},
                 removed);
  return removed;
}

namespace {

/// The lines that a selector does not pick, by place. Finished blocks are foreign to the next ones as well.
class ForeignLines {
 public:
  ForeignLines(const zqRegionPage& page, const zqTxtLnSelector& own)
      : m_page(page), m_own(own), m_known(page.lines.size()) {
    Update(0, page.LineCount() - 1);
  }

  // A line once known as foreign stays so and is not entered twice. The own selector skips lines
  // that have a region, so calling this after a block was made turns the block's lines into
  // foreign ones.
  void Update(int32_t first, int32_t last) {
    for (int32_t i = first; i <= last; ++i) {
      if (m_known[static_cast<size_t>(i)] || SelectTextlineFromArray(m_page, i, m_own)) continue;
      m_known[static_cast<size_t>(i)] = true;
      m_places.Add(i, FrameOf(i));
    }
  }

  // The index only narrows the choice; the frames themselves decide.
  bool AnyIn(const zqRect& area) const {
    return std::ranges::any_of(m_places.Near(area),
                               [&](int32_t i) { return RectsOverlap(FrameOf(i), area); });
  }

 private:
  zqRect FrameOf(int32_t i) const { return m_page.lines[static_cast<size_t>(i)].CombinedFrame(); }

  const zqRegionPage& m_page;
  // Held by reference, so the selector must outlive this object, and a change to it alters what
  // later updates find.
  const zqTxtLnSelector& m_own;
  std::vector<bool> m_known;
  zqRectIndex m_places;
};

/// Lines beside the row that begins the next block belong to that one. Takes them out of the bounds, and
/// answers how many lines the block keeps.
size_t EndBlockAboveRow(std::span<const tlRef> block, const OneDSet& rows, const zqSegm& row, bool horizontal,
                        zqRect& bounds) {
  zqSegm reached;
  // With a single row there is nothing to take off. Otherwise this finds the stretch of the
  // block's rows in which the new row lies.
  if (rows.Count() <= 1 || !rows.GetParentSegm(row, &reached)) return block.size();
  size_t kept = 0;
  zqRect shorter;
  // For lines at 100 to 110, 120 to 130 and again 120 to 130 in another column, a new row at 122
  // to 128 reaches the stretch 120 to 130. One line is kept, and both lines of the second row go
  // to the next block.
  for (;
       kept < block.size() && ExtentAcross(block[kept].cso->m_visRect, horizontal).OverlapSize(reached) <= 0;
       ++kept)
    shorter.Enclose(block[kept].cso->m_visRect);
  // If even the first line stands beside the new row, the block stays whole. So at least one line
  // is always kept, and the caller moves forward.
  if (!shorter.IsValid()) return block.size();
  bounds = shorter;
  return kept;
}

}  // namespace

/// Walks the lines by position and closes a block whenever the next line would draw foreign text into it.
int16_t InitNonContinuousRegs(zqRegionPage& page, const zqUniformPart& part) {
  if (part.firstLine < 0 || part.lastLine >= page.LineCount()) return page.status;
  // Must come first: lines that get a region here are left out when the part's remaining lines are
  // collected.
  if (MixedFramesExist(page) && CopyFramedRegsToComplexList(page, part) != zqStatusOK) return page.status;
  zqTxtLnSelector own;
  own.skipRegionLines = true;
  own.orientation = part.orientation;
  own.writingMode = part.writingMode;
  // Copied before the index range is set, because each block brings its own.
  zqTxtLnSelector block = own;
  own.firstLine = part.firstLine;
  own.lastLine = part.lastLine;
  const std::vector<tlRef> refs = MakeTextLineRefs(page, own);
  // The range served to collect the lines. It is reset before ForeignLines is built, which keeps
  // looking at this selector.
  own.firstLine = own.lastLine = -1;

  ForeignLines foreign(page, own);
  const bool horizontal = AreLinesHorizontal(part.orientation, part.writingMode);
  const auto make = [&](const zqRect& rect) {
    block.rectToCheck = rect;
    block.checkMode = kMostlyInside;
    return AddPartRegion(page, block, nullptr) == zqStatusOK;
  };

  // The first holds the current line on trial, the second is the last extent that met no foreign
  // text. Only the second ever becomes a candidate.
  zqRect bounds, accepted;
  OneDSet rows;
  size_t start = 0, lastRestart = refs.size();
  for (size_t k = 0; k < refs.size(); ++k) {
    if (!bounds.IsValid()) start = k;
    bounds.Enclose(refs[k].cso->m_visRect);
    const zqSegm row = ExtentAcross(refs[k].cso->m_visRect, horizontal);
    if (!foreign.AnyIn(bounds)) {
      // Neighbours by position need not be neighbours by index, so the range grows at both ends.
      // It may span lines of other blocks, which the rectangle has to keep out.
      block.firstLine = accepted.IsValid() ? std::min(block.firstLine, refs[k].index) : refs[k].index;
      block.lastLine = accepted.IsValid() ? std::max(block.lastLine, refs[k].index) : refs[k].index;
      accepted = bounds;
      rows += row;
      if (k + 1 == refs.size() && !make(accepted)) return page.status;
      continue;
    }
    if (!accepted.IsValid()) {
      // The first line alone meets foreign text. It finds a region in the end.
      bounds = zqRect();
      rows.Clear();
      continue;
    }
    const size_t next =
        EndBlockAboveRow(std::span(refs).subspan(start, k - start), rows, row, horizontal, accepted) + start;
    if (!make(accepted)) return page.status;
    // Without this the next block could spread over the one just made.
    foreign.Update(block.firstLine, block.lastLine);
    const size_t restart = next - 1;  // the last line of the block; the next one begins a new block
    if (restart == lastRestart) break;
    lastRestart = restart;
    bounds = accepted = zqRect();
    rows.Clear();
    k = restart;
  }
  return page.status;
}

// Frames whose main direction and mode are those of the part are taken over as finished
// candidates, picked by frame number instead of place.
int16_t CopyFramedRegsToComplexList(zqRegionPage& page, const zqUniformPart& part) {
  for (const zqRegCandidate& framed : zqCandidates(page.framedList.get())) {
    if (framed.lineCount == 0 || framed.domOrientation != part.orientation ||
        framed.domWritingMode != part.writingMode)
      continue;
    zqTxtLnSelector selector;
    selector.frameNumb = framed.number;
    zqRegCandidate* copy;
    if (MakeRegAndPutInList(page, page.complexList.get(), selector, &copy, true) != zqStatusOK)
      return page.status;
    if (copy == nullptr) continue;
    copy->origin = zqRegFramed;
    // The number counts in the framed list, not in the list that the copy is in.
    copy->parentNumb = framed.number;
    copy->state = zqRegFinal;
  }
  return page.status;
}

/// Single lines of another direction that stand in the rows of a candidate, such as a number or a word.
void MergeEmbeddedParts(zqRegionPage& page) {
  constexpr int32_t kMostThickness = 4;  // times that of the lines around
  constexpr int32_t kInside = 40;        // percent
  for (zqRegCandidate& c : zqEnabledCandidates(page.complexList.get())) {
    if (c.lineCount < 2 || !IsQuarterTurn(c.commonOrientation)) continue;
    const bool horizontal = IsHorizontalText(c.commonOrientation, c.commonWritingMode);
    const zqRect bounds = c.complex.BoundRect();
    const auto along = [horizontal](const zqRect& r) { return ExtentAlong(r, horizontal); };
    for (zqRegCandidate& d : zqCandidates(page.complexList.get())) {
      if (&d == &c || d.IsDisabled() || d.lineCount > 1) continue;
      // Both direction and writing mode must differ, yet the lines must run the same way across
      // the page, or the piece could not stand in a row.
      if (d.commonOrientation == c.commonOrientation || d.commonWritingMode == c.commonWritingMode) continue;
      if (IsHorizontalText(d.commonOrientation, d.commonWritingMode) != horizontal) continue;
      const zqRect inner = d.complex.BoundRect();
      if (d.avgThickness > kMostThickness * c.avgThickness || !bounds.Contains(inner, kInside)) continue;
      const int32_t extent = LengthAlong(inner, horizontal);
      // The window grows only along the row: a number at 200 to 230 looks from 140 to 290, and
      // lines above and below stay out.
      zqRect window = Inflated(inner, horizontal ? 2 * extent : 0, horizontal ? 0 : 2 * extent);
      OneDSet row(along(inner));
      for (int32_t i = c.firstLine; i <= c.lastLine; ++i) {
        const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
        if (line.regionNumb != c.number) continue;
        const zqRect frame = line.CombinedFrame();
        // With only two lines both count, however far away they are.
        if (c.lineCount == 2 || RectsOverlap(frame, window)) row += along(frame);
      }
      // One stretch means that no line stands beside the piece with a gap. For the number at 200
      // to 230 and a text at 100 to 190 the gap is 10, less than half of 30, and they are joined;
      // with a gap of 15 they are not.
      if (row.Count() < 2 || row.Size() - row.SumLength() >= extent / 2) continue;
      CombineRegns(page, c, d, true);
    }
  }
}

// Puts back the one or two lines that the walk in blocks split off inside a long candidate. Unlike
// in MergeEmbeddedParts, direction and mode must be the same.
void ReconnectAdjacentParts(zqRegionPage& page) {
  constexpr int32_t kLong = 32, kShort = 2;  // lines
  constexpr int32_t kInside = 10;            // percent
  for (zqRegCandidate& c : zqEnabledCandidates(page.complexList.get())) {
    if (c.lineCount < kLong) continue;
    // Taken before the joining, so the place to search does not grow with what is added.
    const zqComplex area = c.complex;
    for (zqRegCandidate& d : zqCandidates(page.complexList.get())) {
      if (&d == &c || d.IsDisabled() || d.lineCount > kShort ||
          !area.Contains(d.complex.BoundRect(), kInside))
        continue;
      if (d.domOrientation != c.domOrientation || d.domWritingMode != c.domWritingMode) continue;
      CombineRegns(page, c, d, true);
    }
  }
}

namespace {

/// A word in letters so large that several lines of text run through them, as behind the pages of a draft.
bool LiesAcrossLines(const zqRegionPage& page, const zqTxtLn& word) {
  constexpr int32_t kLeastLines = 3;
  // With an average line size of 12 the letters must be higher than 36, and a word 40 high must be
  // longer than 80, which keeps out a single large initial.
  return word.overlapCount >= kLeastLines && word.fontHeight > int64_t{kLeastLines} * page.avgLineSize &&
         LongerSide(word.cso->m_visRect) > int64_t{2} * word.fontHeight;
}

}  // namespace

// Sorts the free lines into ordinary text, level words behind text and large slanted lines, then
// gives each stamp a final candidate in the layer list, apart from the page's other regions.
void ExtractStampLayers(zqRegionPage& page) {
  std::vector<zqTxtLn*> slanted, level;
  bool hasText = false;
  for (zqTxtLn& line : page.lines) {
    if (!line.IsFree() || !line.IsTxtLine()) continue;
    const bool isLevel = IsQuarterTurn(line.orientation);
    if (isLevel && LiesAcrossLines(page, line)) {
      level.push_back(&line);
    } else if (isLevel) {
      hasText = true;
    } else if (line.fontHeight >= page.avgLineSize + page.minLineSize && line.overlapCount > 0) {
      slanted.push_back(&line);
    }
  }
  // Without ordinary level text there is nothing that a stamp could lie over.
  if (!hasText) return;
  if (slanted.size() == 1) level.push_back(slanted.front());  // two are no stamp
  for (zqTxtLn* stamp : level) {
    zqTxtLnSelector selector;
    selector.firstLine = selector.lastLine = stamp->index;
    zqRegCandidate* candidate;
    MakeRegAndPutInList(page, page.layerList.get(), selector, &candidate, true);
    if (candidate == nullptr) continue;
    candidate->stampLayer = -1;
    candidate->state = zqRegFinal;
    // Marked only once the candidate exists, so a line for which none was made stays ordinary
    // text.
    stamp->stampLayer = true;
  }
}
