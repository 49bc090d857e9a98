/*
 * Takes framed text out of the candidates that hold it, so that each frame ends as a candidate of
 * its own. A candidate with only framed text is replaced by one piece for each frame; another is
 * cut round one frame at a time, into the frame's text and what stands on its sides. If the page's
 * only candidate still has as many lines as all frames together, the framed list itself takes its
 * place. Both cutting methods are also called for single candidates while regions are decomposed,
 * and report through done whether the candidate has been replaced. Frames that have been used are
 * disabled, so that they are not cut out twice.
 */
#include "ks/regions/cuts/framed_regions.h"

#include "engine/ks.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/regions/candidates.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/figures/surroundings.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/hierarchy.h"

namespace {

bool HasFrames(const zqRegionPage& page) {
  // The list may be null, and the methods below use it unasked, so this test has to come before
  // them.
  return page.framedList != nullptr && page.framedList->GetCount() > 0;
}

// The list must not be empty, since its head is used unchecked.
zqRegCandidate& FirstOf(const zqList& list) { return CandidateOf(list.Head()); }

/// Makes a candidate of the selected lines that lie in the rectangle by half, as a piece of the parent.
zqRegCandidate* MakePiece(zqRegionPage& page, const zqRegCandidate& parent, zqTxtLnSelector selector,
                          const zqRect& rect, zqRegOrigin origin) {
  // An earlier failure or an unset rectangle gives no piece. Callers can thus make several pieces
  // in a row and look at the status afterwards, without a later call hiding the first error.
  if (page.status != zqStatusOK || !rect.IsValid()) return nullptr;
  selector.rectToCheck = rect;
  selector.checkMode = kHalfInside;
  zqRegCandidate* piece = nullptr;
  page.status = MakeRegAndPutInList(page, page.complexList.get(), selector, &piece, true);
  if (piece == nullptr) return nullptr;
  piece->origin = origin;
  piece->parentNumb = parent.number;
  piece->columnNumb = parent.columnNumb;
  return piece;
}

// --- Cutting round a frame

/// The frame's text without the descenders of its last line, which may hang out of the candidate.
zqRect TextWithoutDescenders(const zqRegCandidate& framed) {
  zqRect text = GetRegTextRect(framed);
  if (!text.IsValid()) return text;
  // The strip taken off is a third of the thinnest row: 10 for a row of 30. The last line still
  // lies two thirds inside the rectangle, so the test for half in MakePiece keeps it. Which edge
  // moves depends on where the foot of the text points.
  const int32_t descent = framed.minThickness / 3;
  if (framed.commonOrientation == zqOrientUpright) text.bottom -= descent;
  if (framed.commonOrientation == zqOrientCCW) text.right -= descent;
  if (framed.commonOrientation == zqOrient180) text.top += descent;
  if (framed.commonOrientation == zqOrientCW) text.left += descent;
  return text;
}

/// What is left of the candidate on the two sides of the frame; unset where no text stands.
std::array<zqRect, 2> SubtractReg(const zqRect& bounds, const zqRect& frame, const zqLinesAround& around) {
  // Text to the left or right decides for upright cuts, and each side then has the full height of
  // the candidate. Otherwise the sides lie above and below at full width. For a candidate from 0
  // to 1000 and a frame from 400 to 700, the sides are 0 to 400 and 700 to 1000. Lines at the
  // corners do not choose the direction, but they are enough to make a side, so that text standing
  // only above right is not lost.
  std::array<zqRect, 2> sides;
  if (around.left + around.right > 0) {
    if (around.left + around.aboveLeft + around.belowLeft > 0)
      sides[0] = {bounds.top, bounds.bottom, bounds.left, frame.left};
    if (around.right + around.aboveRight + around.belowRight > 0)
      sides[1] = {bounds.top, bounds.bottom, frame.right, bounds.right};
  } else {
    if (around.above + around.aboveLeft + around.aboveRight > 0)
      sides[0] = {bounds.top, frame.top, bounds.left, bounds.right};
    if (around.below + around.belowLeft + around.belowRight > 0)
      sides[1] = {frame.bottom, bounds.bottom, bounds.left, bounds.right};
  }
  return sides;
}

/// Whether the only frame of a page may be one of its two columns: the page shows no other gutter, or one
/// side of the frame lies in the gutter.
bool MayBeOneOfTwoColumns(zqRegionPage& page, const zqRegCandidate& candidate, const zqRect& frame) {
  if (candidate.headerFooter != 0) return false;
  if (page.pageSeparators.empty())
    return page.nextColumnNumber == 0 && IsPagewide(page, candidate.complex.BoundRect(), true, false);
  const zqSegm& gutter = page.pageSeparators.front().position;
  const zqSegm width = zqAxes{AreLinesHorizontal(page, candidate)}.Column(frame);
  // Exactly one edge must lie in the first gutter. With a gutter from 480 to 520, frames at 500 to
  // 950 and at 100 to 500 pass; one at 600 to 950 has no edge in it and fails.
  return gutter.IsValInside(width.start) != gutter.IsValInside(width.end);
}

// Numbers follow the reading order of the page, not that of the candidate. If the next number is 0
// on an upright page, a frame centred at 300 gets 0 and text centred at 900 gets 1; upside down it
// is the other way round. A number from 0 up also matters later, as MayHaveColumns then asks
// TrySecondLevelColumns.
void NumberTwoColumns(zqRegionPage& page, zqRegCandidate& framed, const zqPoint& frame,
                      zqRegCandidate& beside, const zqPoint& text) {
  const int32_t orientation = page.pageOrientation;
  const bool frameFirst = orientation == zqOrientUpright ? frame.x < text.x
                          : orientation == zqOrient180   ? frame.x > text.x
                          : orientation == zqOrientCCW   ? frame.y < text.y
                                                         : frame.y > text.y;
  (frameFirst ? framed : beside).columnNumb = page.nextColumnNumber++;
  (frameFirst ? beside : framed).columnNumb = page.nextColumnNumber++;
}

/// Whether a box has no more than a letter or a sign, such as that before an answer to choose from. It stands
/// in a line, and is no text to be cut out.
bool IsSign(const zqRegionPage& page, const zqRegCandidate& frame) {
  // Spaces at the ends do not count: "A)" is a sign, "Yes" is not.
  constexpr int32_t kLongest = 2;
  return frame.lineCount == 1 &&
         Trimmed(WideTextOf(*page.lines[static_cast<size_t>(frame.firstLine)].cso)).length() <= kLongest;
}

/// Replaces the candidate by the frame's text and the text on one or two sides of it; false when there is
/// none.
bool CutRoundFrame(zqRegionPage& page, zqRegCandidate& candidate, zqRegCandidate& frame,
                   const zqLinesAround& around, int32_t formConfidence, bool twoColumns) {
  const bool sideBySide = around.left + around.right > 0;
  const std::array<zqRect, 2> sides =
      SubtractReg(candidate.complex.BoundRect(), frame.complex.BoundRect(), around);
  std::array<zqRegCandidate*, 2> pieces{};
  for (size_t k = 0; k < 2; ++k) {
    // The sides are made before the framed piece. If neither finds lines, the method can still
    // give up with the candidate and the frame as they were.
    pieces[k] = MakePiece(page, candidate, SelectorFor(candidate), sides[k],
                          sideBySide ? zqRegCutAlong : zqRegCutAcross);
    if (pieces[k] != nullptr) MarkHeaderFooter(page, *pieces[k]);
  }
  if (page.status != zqStatusOK || (pieces[0] == nullptr && pieces[1] == nullptr)) return false;

  const zqRect text = TextWithoutDescenders(frame);
  zqRegCandidate* framed = MakePiece(page, candidate, SelectorFor(candidate), text, zqRegFramed);
  // The sides already exist, so the candidate counts as divided even when this piece fails.
  if (page.status != zqStatusOK) return true;
  if (framed != nullptr) {
    framed->formConf = formConfidence;
    if (sideBySide) framed->state = frame.state & ~zqRegTryColumns;
    // Two columns need exactly one side with text. The index k is that of a piece that was made,
    // and the other must be missing.
    const size_t k = pieces[0] != nullptr ? 0 : 1;
    if (twoColumns && pieces[1 - k] == nullptr && pieces[k]->headerFooter == 0)
      NumberTwoColumns(page, *framed, text.Center(), *pieces[k], sides[k].Center());
  }
  frame.state = zqRegDisabled;
  RetireCandidate(page, candidate);
  return true;
}

int16_t SeparateByRegSizeFrames(zqRegionPage& page) {
  // A piece joins the list, and may be cut again by another frame.
  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get())) {
    // The walk also reaches the framed pieces made by earlier cuts. They are finished here.
    if (candidate.origin == zqRegFramed) continue;
    zqTxtLnSelector selector = SelectorFor(candidate);
    bool done = false;
    // The properties are brought up to date first, because the cut compares the candidate's bounds
    // and text rectangle with those of the frames.
    if ((page.status = CalcRegProperties(page, candidate, selector)) != zqStatusOK ||
        (page.status = SeparateRegionByRegSizeFrames(page, candidate, &done)) != zqStatusOK)
      break;
  }
  return page.status;
}

// --- Pages with nothing but framed text

bool AllTextIsFramed(const zqRegionPage& page) {
  // Only line counts are compared, and disabled frames count as well.
  if (page.complexList->GetCount() != 1) return false;
  int64_t framedLines = 0;
  for (const zqRegCandidate& framed : zqCandidates(page.framedList.get())) framedLines += framed.lineCount;
  return framedLines == FirstOf(*page.complexList).lineCount;
}

void ReplaceByFramedRegs(zqRegionPage& page, zqRegCandidate& candidate) {
  for (zqRegCandidate& framed : zqCandidates(page.framedList.get())) {
    framed.parentNumb = candidate.number;
    zqTxtLnSelector selector;
    selector.regionNumb = candidate.number;
    // Lines are matched by candidate and frame number, not by position. This also serves frames
    // that reach out of the candidate, at which SplitRegIntoSetOfFramedRegs gives up.
    selector.frameNumb = framed.number;
    if (!framed.IsDisabled()) AttachTextLinesToReg(page, framed.number, selector);
  }
  RetireCandidate(page, candidate);
  page.complexList->Append(page.framedList.get());
}

}  // namespace

// The rectangle comes from the projections of the text, not from the candidate's area. They run
// along and across the lines, so the orientation is needed to turn them into page coordinates.
zqRect GetRegTextRect(const zqRegCandidate& candidate) {
  const OneDSet &along = candidate.alongProjs, &across = candidate.crossProjs;
  if (candidate.lineCount == 0 || along.Count() == 0 || across.Count() == 0) return {};
  return AxesOf(candidate.commonOrientation)
      .Rect({along.Start(), along.End()}, {across.Start(), across.End()});
}

int16_t ProcessFramedRegs(zqRegionPage& page) {
  if (!HasFrames(page)) return zqStatusOK;
  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get())) {
    if (candidate.origin == zqRegFramed) continue;
    bool done = false;
    page.status = SplitRegIntoSetOfFramedRegs(page, candidate, &done);
    if (page.status != zqStatusOK) return page.status;
  }
  // Cutting round single frames is left for pages where framed and free text are mixed.
  if (!AllTextIsFramed(page)) return SeparateByRegSizeFrames(page);
  ReplaceByFramedRegs(page, FirstOf(*page.complexList));
  return page.status;
}

int16_t SplitRegIntoSetOfFramedRegs(zqRegionPage& page, zqRegCandidate& candidate, bool* done) {
  *done = false;
  if (candidate.IsDisabled() || !HasFrames(page)) return page.status;
  const zqRect bounds = candidate.complex.BoundRect();
  std::vector<zqRegCandidate*> frames;
  int64_t framedLines = 0;
  for (zqRegCandidate& framed : zqEnabledCandidates(page.framedList.get())) {
    zqTxtLnSelector selector;
    selector.rectToCheck = GetRegTextRect(framed);
    selector.checkMode = kHalfInside;
    if (!RectsOverlap(selector.rectToCheck, bounds)) continue;
    // One frame that overlaps the candidate without lying wholly inside it ends the attempt.
    // Nothing has been changed by then, as frames are only collected in this loop.
    if (!bounds.Contains(selector.rectToCheck, 100)) return zqStatusOK;
    framedLines += CountSelectedTxtLines(page, selector);
    frames.push_back(&framed);
  }
  // Frames of 5 and 7 lines account for a candidate of 12. With 5 and 6 a line stands free, and
  // the candidate is left for SeparateRegionByRegSizeFrames.
  if (framedLines != candidate.lineCount) return page.status;

  *done = true;
  for (zqRegCandidate* framed : frames) {
    MakePiece(page, candidate, zqTxtLnSelector(), GetRegTextRect(*framed), zqRegFramed);
    if (page.status != zqStatusOK) return page.status;
    framed->state = zqRegDisabled;
  }
  // The candidate goes last, since MakePiece reads its number and column for every piece.
  RetireCandidate(page, candidate);
  return page.status;
}

int16_t SeparateRegionByRegSizeFrames(zqRegionPage& page, zqRegCandidate& candidate, bool* done) {
  *done = false;
  if (candidate.IsDisabled() || !HasFrames(page)) return page.status;
  const zqRect bounds = candidate.complex.BoundRect(), ownText = GetRegTextRect(candidate);
  bool twoColumns = false;
  // Columns are considered only in this mode and with a single frame. If that frame does not touch
  // the candidate, there is nothing to cut.
  if (page.source.RecognitionMode() == zqModeTag && page.framedList->GetCount() == 1) {
    const zqRect& only = FirstOf(*page.framedList).complex.BoundRect();
    if (!RectsOverlap(only, bounds)) return page.status;
    twoColumns = MayBeOneOfTwoColumns(page, candidate, only);
  }

  for (zqListElement *e = page.framedList->Head(), *next; e != nullptr; e = next) {
    // The next element is fetched now because this one may be deleted below.
    next = e->Next();
    zqRegCandidate& frame = CandidateOf(e);
    if (frame.IsDisabled()) continue;
    const int32_t formConfidence = frame.CalculateTableFormConfidence(page.lowConfTables);
    if (formConfidence != 0) frame.formConf = formConfidence;
    const zqRect text = TextWithoutDescenders(frame);
    // The frame's text must lie wholly inside the candidate. Where it equals the candidate's own
    // text nothing stands round it, and a cut would only make the same piece again.
    if (!text.IsValid() || !bounds.Contains(text, 100) || text == ownText) continue;

    const zqLinesAround around = EnclosedRegsRelations(page, candidate, frame);
    const bool beside = around.left + around.right > 0, stacked = around.above + around.below > 0;
    // A frame with no text on any of its four sides leaves the list for good. The reference to it
    // is dead from here on; the next test is true in that case and skips to the next element
    // before IsSign could read it.
    if (!beside && !stacked) page.framedList->Delete(e);
    // No straight cut frees a frame that the text flows round.
    if (beside == stacked || (beside && IsSign(page, frame))) continue;
    // Neighbours are counted along the direction of the lines, so for upright lines of text those
    // above and below stand for the columns.
    const bool oneNeighbour = AreLinesHorizontal(page, candidate) ? (around.left > 0) != (around.right > 0)
                                                                  : (around.above > 0) != (around.below > 0);
    *done = CutRoundFrame(page, candidate, frame, around, formConfidence, twoColumns && oneNeighbour);
    // One frame is cut out in each call. The pieces join the complex list and meet the remaining
    // frames on their own turn.
    break;
  }
  return page.status;
}
