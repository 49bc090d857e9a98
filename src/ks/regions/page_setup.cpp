/*
 * Prepares the record of a page for its division into regions. InitPage empties it,
 * MakeTextLineArray fills and judges the line records, and GetPageInfo adds the ruling lines and
 * sorts the free lines into parts by writing mode and orientation. They must run in that order,
 * because each reads counts that the one before has left in the shared zqRegionPage. Trouble
 * travels as a status, which these three steps also keep in the page. Along the way, single lines
 * that would mislead the later division get the direction of their surroundings.
 */
#include "ks/regions/page_setup.h"

#include <algorithm>

#include "engine/ks.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/object_kinds.h"
#include "ks/common/turned_words.h"
#include "ks/regions/columns/page_environment.h"
#include "ks/regions/complex_list.h"
#include "ks/regions/region_candidate.h"
#include "model/artifact.h"
#include "model/cso.h"
#include "run/keeper_names.h"
#include "run/session.h"

namespace {

constexpr int32_t kPingInterval = 10000;

// Quarter turns have a slot each. Whatever else a line may report shares the slot of
// zqOrientOther, so the result can index the arrays by orientation.
size_t OrientationSlot(int32_t orientation) {
  return IsQuarterTurn(orientation) ? static_cast<size_t>(orientation) : size_t{zqOrientOther};
}

// Takes over the beams that are enabled and belong to the current OC index, as copies that the
// page's list owns. When the keeper has no lines, rulingLines stays null, and MeasureRulingLines
// takes that as nothing to do.
int16_t CopyRulingLines(zqRegionPage& page) {
  const zqList* found = FindGlobalKeeperList(zqKeeperPage, kOrthogonalLinesKeeper);
  if (found == nullptr || found->GetCount() == 0) return page.status;
  page.rulingLines = std::make_unique<zqList>();
  for (const zqBeam& beam : BeamsOf(found)) {
    if (beam.disabled || beam.ocIndex != zqProcessSession::GetOCIndex()) continue;
    auto copy = std::make_unique<zqBeam>();
    copy->Set(beam);
    if (!page.rulingLines->Append(0, nullptr, copy.release(), zqOwned)) return zqStatusNoMemory;
  }
  return page.status;
}

int16_t MeasureRulingLines(zqRegionPage& page) {
  if (page.rulingLines == nullptr) return page.status;
  // Each direction is projected twice. Along its own length it gives a profile and a set, across
  // it only a set: vertical rules fill vertRulesHist and vertRulesY on the y axis, and vertRulesX
  // on the x axis.
  const struct {
    bool vertical, y;
    zqHistogram* histogram;
    OneDSet* set;
  } wanted[] = {{true, true, &page.vertRulesHist, &page.vertRulesY},
                {true, false, nullptr, &page.vertRulesX},
                {false, false, &page.horzRulesHist, &page.horzRulesX},
                {false, true, nullptr, &page.horzRulesY}};
  for (const auto& w : wanted) {
    const int16_t status = zqPageEnvironment::ProjectRulingLines(page.rulingLines.get(), w.vertical, w.y,
                                                                 page.pageRect, w.histogram, w.set);
    if (status != zqStatusOK) return status;
  }
  return page.status;
}

/// Form fields and notes have no text to tell their direction.
void OrientAnnotations(zqRegionPage& page) {
  // The floor of 0 keeps a negative index from becoming an orientation. With forceHorizontal this
  // is 0, and then annotations end up at 0 whatever their shape.
  const int32_t most =
      page.forceHorizontal
          ? 0
          : std::max(0, zqPageEnvironment::IndexOfMost(page.orientationLines, zqOrientOther));
  const bool allUpright =
      page.forceHorizontal && page.orientationLines[zqOrientUpright] > 3 * page.LineCount() / 4;
  for (zqTxtLn& line : page.lines) {
    if (!line.IsFree() || line.IsTxtLine()) continue;
    const zqRect frame = line.CombinedFrame();
    // Only a frame more than four times as high as wide takes the main orientation of the text. At
    // a width of 100, a height of 400 still gives 0 and 401 does not. The product is formed in 64
    // bits so that it can't overflow.
    line.orientation = !allUpright && frame.Height() > int64_t{4} * frame.Width() ? most : 0;
  }
}

/// Tells each line how many others overlap it. From top to bottom, each looks only at those that begin before
/// it ends. False when the user has cancelled.
bool CountOverlaps(std::vector<zqTxtLn*> byTop) {
  // The vector is a copy, so the caller's order stays. The inner loop below depends on this
  // sorting: once a line begins at or below the bottom of the current one, all later ones do too
  // and the search can stop.
  std::stable_sort(byTop.begin(), byTop.end(), [](const zqTxtLn* a, const zqTxtLn* b) {
    return a->cso->m_visRect.top < b->cso->m_visRect.top;
  });
  uint32_t steps = 0;
  for (size_t j = 0; j < byTop.size(); ++j) {
    const zqRect& rect = byTop[j]->cso->m_visRect;
    for (size_t k = j + 1; k < byTop.size() && byTop[k]->cso->m_visRect.top < rect.bottom; ++k) {
      // On a crowded page the comparisons grow with the square of the lines, so the user gets a
      // chance to cancel after every kPingInterval of them, counted over the whole page.
      if (++steps % kPingInterval == 0 && !zqKS::Ping()) return false;
      if (!RectsOverlap(rect, byTop[k]->cso->m_visRect)) continue;
      // Each pair is met once, from its upper line, so both counts must be raised here.
      ++byTop[j]->overlapCount;
      ++byTop[k]->overlapCount;
    }
  }
  return true;
}

/// A letter that stands on its head within a row, as in some names, is of that row. By itself it would divide
/// the page into what is above and below it.
void SetRightLettersInRows(const std::vector<zqTxtLn*>& free) {
  // Only text at most twice as wide as high counts as a letter. It needs an upright text line at
  // the same height, less than the letter's own width away. Changes take effect at once, so a
  // letter set right here can be the neighbour that sets right a later one.
  for (zqTxtLn* letter : free) {
    const zqRect& own = letter->cso->m_visRect;
    if (!letter->IsTxtLine() || letter->orientation != zqOrient180 || own.Width() > 2 * own.Height())
      continue;
    const auto isNeighbour = [&own](const zqTxtLn* line) {
      const zqRect& rect = line->cso->m_visRect;
      return line->IsTxtLine() && line->orientation == zqOrientUpright &&
             segm::Overlap(rect.YProj(), own.YProj()) && GapBetween(rect.XProj(), own.XProj()) < own.Width();
    };
    if (std::any_of(free.begin(), free.end(), isNeighbour)) letter->orientation = zqOrientUpright;
  }
}

/// Words that a table has turned to save room are of its rows. By themselves they would tear them apart.
void CountTurnedCellsAsUpright(const std::vector<zqTxtLn*>& free) {
  // The vectors turned and words are filled in step, so that the answer for words[i] belongs to
  // turned[i]. An entry in one without the other would turn the wrong lines.
  std::vector<zqTxtLn*> turned;
  std::vector<zqRect> words, upright;
  for (zqTxtLn* line : free) {
    if (!line->IsTxtLine() || !IsQuarterTurn(line->orientation)) continue;
    if (IsSideways(line->orientation)) turned.push_back(line);
    (IsSideways(line->orientation) ? words : upright).push_back(line->cso->m_visRect);
  }
  const std::vector<bool> cells = FindTurnedCells(words, upright);
  for (size_t i = 0; i < turned.size(); ++i)
    if (cells[i]) turned[i]->orientation = zqOrientUpright;
}

/// How many lines there are of each orientation, where they are, and how large.
void MeasureLines(zqRegionPage& page, const std::vector<zqTxtLn*>& free) {
  // If no line can be measured, minLineSize stays at INT32_MAX and avgLineSize at 0. The counts of
  // text lines and annotations are only added to, so they rely on InitPage having set them to
  // zero.
  page.minLineSize = INT32_MAX;
  page.maxLineSize = page.avgLineSize = 0;
  int64_t sum = 0;
  int32_t sizes = 0;
  for (const zqTxtLn* line : free) {
    if (!line->IsTxtLine()) {
      ++page.annotLineCount;
      continue;
    }
    ++page.textLineCount;
    const size_t slot = OrientationSlot(line->orientation);
    ++page.orientationLines[slot];
    page.orientationRects[slot].Enclose(line->cso->m_visRect);
    page.textRect.Enclose(line->cso->m_visRect);
    zqSegm along, cross;
    // A line without a usable size still counts for its orientation and its place, but must not
    // pull down the smallest or average size.
    if (!line->EffSizes(along, cross) || cross.end <= cross.start) continue;
    const int32_t size = cross.end - cross.start;
    page.minLineSize = std::min(page.minLineSize, size);
    page.maxLineSize = std::max(page.maxLineSize, size);
    sum += size;
    ++sizes;
  }
  if (sizes > 0) page.avgLineSize = static_cast<int32_t>(sum / sizes);
}

/// Adds each part to the sums of its mode, of its orientation and of all. The largest gives the page its
/// direction.
void SumUpParts(zqRegionPage& page) {
  // The comparison is strict, so of equal parts the first one met wins. That is the one with the
  // lower orientation, and within it the lower mode.
  int32_t most = 0;
  for (int32_t orientation = 0; orientation <= zqOrientMixed; ++orientation) {
    for (int32_t mode = 0; mode <= zqWriteMixed; ++mode) {
      zqUniformPart& part = *GetPagePart(page, mode, orientation);
      if (part.count == 0) continue;
      ++page.pagePartCount;
      if (part.count > most) {
        most = part.count;
        page.pageWritingMode = mode;
        page.pageOrientation = orientation;
      }
      // Index -1 stands for "all" in that direction. The loops begin at 0, so the sums are never
      // added to themselves. They must be empty beforehand, which InitPageParts sees to.
      for (zqUniformPart* sum :
           {GetPagePart(page, -1, -1), GetPagePart(page, -1, orientation), GetPagePart(page, mode, -1)}) {
        sum->count += part.count;
        sum->frame.Enclose(part.frame);
        sum->firstLine = std::min(sum->firstLine, part.firstLine);
        sum->lastLine = std::max(sum->lastLine, part.lastLine);
        sum->minSize = std::min(sum->minSize, part.minSize);
        sum->maxSize = std::max(sum->maxSize, part.maxSize);
        sum->sizeSum += part.sizeSum;
      }
    }
  }
}

/// From those sums.
void CountDirections(zqRegionPage& page) {
  for (int32_t mode = 0; mode <= zqWriteMixed; ++mode) {
    page.writingModeCount += GetPagePart(page, mode, -1)->count > 0;
  }
  for (int32_t orientation = 0; orientation <= zqOrientMixed; ++orientation) {
    const zqUniformPart& sum = *GetPagePart(page, -1, orientation);
    page.orientationCount += sum.count > 0;
    // Orientations beyond zqOrientCW keep the numbers they already have. Without any part, so do
    // all others, and the counts from EvaluateLineArray stand.
    if (orientation > zqOrientCW || page.pagePartCount == 0) continue;
    page.partLines[static_cast<size_t>(orientation)] = sum.count;
    // An orientation without lines in parts keeps its earlier rectangle, though its count has
    // become 0.
    if (sum.count > 0) page.orientationRects[static_cast<size_t>(orientation)] = sum.frame;
  }
}

}  // namespace

// Puts every field listed here back to its start, since the record serves one page after another.
// It must run before the other steps, some of which only add to what they find.
int16_t InitPage(zqRegionPage& page) {
  page.pageIndex = zqKS::PageIndex();
  page.docColumnCount = 0;
  page.portrait = page.lightPage = true;
  page.orientationCount = page.writingModeCount = page.pagePartCount = 0;
  // -1 means that no direction has been found yet.
  page.pageWritingMode = page.pageOrientation = -1;
  page.lightThreshold = zqWhiteLimit;
  InitPageParts(page);

  page.rulingLines.reset();
  for (zqHistogram* histogram : {&page.horzRulesHist, &page.vertRulesHist, &page.dominantTextHist})
    histogram->Clear();
  for (OneDSet* set :
       {&page.horzRulesX, &page.horzRulesY, &page.vertRulesX, &page.vertRulesY, &page.pagewideProjs})
    set->Clear();

  page.lines.clear();
  page.textLineCount = page.annotLineCount = page.tableLineCount = 0;
  page.lineArea = 0;
  page.headerZone = page.footerZone = zqRect();
  page.charBulletCount = page.graphBulletCount = 0;
  page.bulletExtent = zqRect();

  // These lists are made anew, so later steps can use them without a check for null. The three
  // keeper lists below are looked up instead, and a lookup may find nothing.
  for (std::unique_ptr<zqList>* list :
       {&page.complexList, &page.regionList, &page.tableList, &page.layerList, &page.framedList,
        &page.flowList, &page.backgroundList, &page.graphicList, &page.figureList})
    *list = std::make_unique<zqList>();
  page.tablePrototypes.reset();
  page.frameList = FindGlobalKeeperList(zqKeeperPage, kFrameListKeeper);
  page.lowConfTables = FindGlobalKeeperList(zqKeeperPage, kLowConfTablesListKeeper);
  page.highConfTables = FindGlobalKeeperList(zqKeeperPage, kHighConfTablesListKeeper);
  page.nextRegionNumber = page.nextColumnNumber = 0;
  page.highestLevel = -1;

  for (auto* separators :
       {&page.pageSeparators, &page.completeSeparators, &page.internalSeparators, &page.regionSeparators})
    separators->clear();
  page.spanningFigureCount = 0;
  page.nextGraphicId = page.graphicsComplexity = 0;
  page.inlineThreshold = zqRegionPage::kUsualInlineThreshold;
  // A page that was cancelled or failed must not keep the next ones from being looked at.
  return page.status = zqStatusOK;
}

int16_t MakeTextLineArray(zqRegionPage& page) {
  constexpr int32_t kFewLines = 32;
  constexpr int32_t kStrayShare = 8;  // one line in so many
  // Counting and filling must use the same kinds of objects, because the array is sized by the
  // first and filled by the second.
  page.lines.assign(zqPageEnvironment::CountTextLines(page.cso, zqLinesAndAnnots), zqTxtLn());
  if (!page.lines.empty())
    page.status = zqPageEnvironment::FillTextLineArray(page.cso, zqLinesAndAnnots, page.lines, true);
  if (page.status == zqStatusOK) page.status = EvaluateLineArray(page);
  // A short page, or one with a single writing mode, is left as it is: there is too little to
  // judge by, or nothing to smooth.
  if (page.status != zqStatusOK || page.LineCount() <= kFewLines || page.writingModeCount < 2)
    return page.status;

  int32_t classes = 0, others = 0;
  for (const uint32_t glyphs :
       {uint32_t{zqGlyphsLatin}, uint32_t{zqGlyphsFarEast}, uint32_t{zqGlyphRightToLeft}})
    classes += page.cso->HasGlyphType(glyphs);
  for (int32_t mode = 0; mode <= zqWriteMixed; ++mode)
    others += mode != page.pageWritingMode ? page.writingModeLines[mode] : 0;
  // Smoothing needs at least two classes of glyphs on the page and few lines that differ from the
  // main mode. Of 80 lines, at most 9 may differ, since 80 / 8 is 10 and the comparison is strict.
  if (classes >= 2 && others < page.LineCount() / kStrayShare) SmoothExtraneousText(page);
  return page.status;
}

// Fills the counts by glyphs, mode and orientation, the overlaps and the line sizes from the
// records. Lines that are not free add to lineArea and nothing else.
int16_t EvaluateLineArray(zqRegionPage& page) {
  page.glyphClassLines.fill(0);
  page.writingModeLines.fill(0);
  page.orientationLines.fill(0);
  page.orientationRects.fill(zqRect());
  page.textRect = zqRect();
  page.lineArea = 0;

  std::vector<zqTxtLn*> free;
  for (zqTxtLn& line : page.lines) {
    page.lineArea += static_cast<int64_t>(line.cso->m_visRect.Area());
    if (!line.IsFree()) continue;
    // These pointers lead into page.lines, which must not grow or shrink while they are in use.
    free.push_back(&line);
    // A line with glyphs of several classes counts in each of them, so the three numbers can add
    // up to more than the lines.
    page.glyphClassLines[0] += line.cso->HasGlyphType(zqGlyphsLatin);
    page.glyphClassLines[1] += line.cso->HasGlyphType(zqGlyphsFarEast);
    page.glyphClassLines[2] += line.cso->HasGlyphType(zqGlyphRightToLeft);
    const int32_t mode = line.cso->WritingMode();
    if (mode >= 0 && mode <= zqWriteMixed) ++page.writingModeLines[mode];
  }
  page.pageWritingMode = zqPageEnvironment::IndexOfMost(page.writingModeLines);
  page.writingModeCount = static_cast<int32_t>(std::count_if(
      page.writingModeLines.begin(), page.writingModeLines.end(), [](int32_t n) { return n > 0; }));

  if (!CountOverlaps(free)) return zqStatusCancelled;

  // Both corrections come before MeasureLines, or the counts by orientation would still hold the
  // old directions.
  SetRightLettersInRows(free);
  CountTurnedCellsAsUpright(free);
  MeasureLines(page, free);
  for (zqTxtLn* line : free) {
    // The frames come last because those of annotations need the average line size, which
    // MeasureLines has just found.
    line->InitCombinedFrame();
    if (!line->IsTxtLine()) line->SetCombinedFrameForTxtAnnot(page.avgLineSize);
  }
  page.partLines = page.orientationLines;
  return zqStatusOK;
}

// Gives a line of another writing mode the page's mode when its surroundings speak for it, and
// returns how many were changed. A line that overlaps two or more others is left alone. Changes
// are seen at once, so a line smoothed early supports those after it.
int32_t SmoothExtraneousText(zqRegionPage& page) {
  int32_t changed = 0;
  for (zqTxtLn& line : page.lines) {
    if (line.writingMode == page.pageWritingMode || line.overlapCount > 1) continue;
    const zqRect rect = line.cso->m_visRect;
    struct {
      int32_t gap = INT32_MAX / 2;
      const zqTxtLn* line = nullptr;
    } nearest[4];  // above, below, left, right
    bool alone = false;
    for (const zqTxtLn& other : page.lines) {
      if (&other == &line || !other.IsFree()) continue;
      const zqRect& r = other.cso->m_visRect;
      const bool x = segm::Overlap(rect.XProj(), r.XProj()), y = segm::Overlap(rect.YProj(), r.YProj());
      if (x && y) {
        // When the only line it overlaps is also of another mode, the two support each other and
        // the line stays as it is. Other overlapping lines say nothing about the gaps and are
        // passed over.
        if (line.overlapCount != 1 || other.writingMode == page.pageWritingMode) continue;
        alone = true;
        break;
      }
      if (!x && !y) continue;
      // A line that shares the x range is above or below, one that shares the y range is left or
      // right. For a line from 500 to 600 in y, one that ends at 460 gives before = 40 and goes to
      // slot 0. One from 650 to 750 gives before = -250, so it goes to slot 1 with the gap after =
      // 50.
      const int32_t before = x ? rect.top - r.bottom : rect.left - r.right;
      const int32_t after = x ? r.top - rect.bottom : r.left - rect.right;
      auto& side = nearest[(x ? 0 : 2) + (before >= 0 ? 0 : 1)];
      const int32_t gap = before >= 0 ? before : after;
      if (gap >= 0 && gap < side.gap) side.gap = gap, side.line = &other;
    }
    if (alone) continue;
    // With a font height of 100, a shorter side of 90 and an average line size of 80, a neighbour
    // is close up to 100 + 40 = 140 units.
    const int32_t limit = std::max(line.fontHeight, ShorterSide(rect)) + page.avgLineSize / 2;
    int32_t sides = 0, close = 0;
    bool foreign = false;
    for (const auto& side : nearest) {
      if (side.line == nullptr) continue;
      foreign = foreign || side.line->writingMode != page.pageWritingMode;
      ++sides;
      close += side.gap <= limit;
    }
    // One nearest neighbour of another mode is enough to forbid the change. Otherwise it takes
    // three sides with at least one close, or two that are both close. A line with a neighbour on
    // a single side is never changed.
    if (!foreign && ((sides >= 3 && close >= 1) || (sides == 2 && close == 2))) {
      line.writingMode = page.pageWritingMode;
      ++changed;
    }
  }
  return changed;
}

int16_t GetPageInfo(zqRegionPage& page) {
  constexpr int32_t kMargin = 15;  // percent of the longer side
  page.pageRect = page.cso->m_visRect;
  uint8_t gray = 0;
  // A page whose colour has no gray value counts as light.
  page.lightPage = !page.cso->m_fillColor.GetGray(gray) || gray >= page.lightThreshold;
  page.status = CopyRulingLines(page);
  if (page.status == zqStatusOK) page.status = MeasureRulingLines(page);
  if (page.status != zqStatusOK) return page.status;

  // This first answer is for OrientAnnotations and for the annotations in MakeHomogeneousParts,
  // which replaces it at its end by one drawn from the finished parts.
  page.forceHorizontal = page.orientationLines[zqOrientOther] == 0 &&
                         std::none_of(page.lines.begin(), page.lines.end(), [](const zqTxtLn& l) {
                           return l.IsFree() && l.IsTxtLine() && l.writingMode != zqWriteLrTb;
                         });
  if (page.annotLineCount > 0) OrientAnnotations(page);
  ExtractStampLayers(page);
  MakeHomogeneousParts(page);

  const bool upright = IsLevel(page.pageOrientation);
  // A level page is portrait until its width exceeds five quarters of its height: at a height of
  // 1000, up to 1250. A page whose main orientation is not level counts as portrait whatever its
  // shape.
  page.portrait =
      !upright || page.pageRect.Width() <= static_cast<int32_t>(int64_t{5} * page.pageRect.Height() / 4);
  // A longer side of 7000 gives a margin of 1050.
  page.headerFooterMargin = static_cast<int32_t>(int64_t{LongerSide(page.pageRect)} * kMargin / 100);
  return page.status;
}

// Turns sideways labels upright when they share their height with running text and stand amid
// upright lines. Returns whether there were any. Only the records change: the parts and counts of
// the page remain as they were until they are made again.
bool CountLabelsAmidTextAsUpright(zqRegionPage& page) {
  std::vector<zqTxtLn*> labels;
  std::vector<zqRect> upright;
  OneDSet running;
  for (zqTxtLn& line : page.lines) {
    if (!line.IsFree() || !line.IsTxtLine() || line.figureNumb >= 0) continue;
    if (IsSideways(line.orientation)) labels.push_back(&line);
    if (line.orientation != zqOrientUpright) continue;
    upright.push_back(line.cso->m_visRect);
    if (line.IsRunningText()) running += line.cso->m_visRect.YProj();
  }
  // All labels are judged against the lines that were upright from the start. They are turned only
  // afterwards, so one label can't serve as the surroundings of another.
  std::erase_if(labels, [&](const zqTxtLn* label) {
    const zqRect& rect = label->cso->m_visRect;
    return !(running & rect.YProj()) || !StandsAmid(rect, upright);
  });
  for (zqTxtLn* label : labels) label->orientation = zqOrientUpright;
  return !labels.empty();
}

void InitPageParts(zqRegionPage& page) {
  // Starting at -1 includes the cells that hold the sums.
  for (int32_t mode = -1; mode <= zqWriteMixed; ++mode) {
    for (int32_t orientation = -1; orientation <= zqOrientMixed; ++orientation) {
      zqUniformPart& part = *GetPagePart(page, mode, orientation);
      part.Clear();
      part.writingMode = mode;
      part.orientation = orientation;
    }
  }
}

zqUniformPart* GetPagePart(zqRegionPage& page, int32_t writingMode, int32_t orientation) {
  if (writingMode < -1 || writingMode > zqWriteMixed || orientation < -1 || orientation > zqOrientMixed)
    return nullptr;
  // The shift by one gives the sums, which have index -1, the first row and column.
  return &page.pageParts[static_cast<size_t>(writingMode + 1)][static_cast<size_t>(orientation + 1)];
}

zqUniformPart* GetPagePart(zqRegionPage& page, const zqRegCandidate& candidate) {
  // A candidate with -1 for mode or orientation gets the sum over all of them, and one with values
  // out of range gets null.
  return GetPagePart(page, candidate.domWritingMode, candidate.domOrientation);
}

// Clears what it is about to count, parts and sums included, so it can run again after lines have
// changed. Lines in tables or with a figure number are in no part.
int16_t MakeHomogeneousParts(zqRegionPage& page) {
  page.pageWritingMode = page.pageOrientation = -1;
  page.pagePartCount = page.writingModeCount = page.orientationCount = 0;
  InitPageParts(page);
  page.partLines[zqOrientOther] = 0;
  for (zqTxtLn& line : page.lines) {
    if (!line.IsFree() || line.figureNumb >= 0) continue;
    const bool annotation = !line.IsTxtLine();
    const bool plain = annotation && page.forceHorizontal;
    // What is known of the line's frame goes before what the line says of itself. On a page that
    // is horizontal throughout, annotations skip both and count as upright.
    const int32_t orientation = plain                        ? 0
                                : line.frameOrientation >= 0 ? line.frameOrientation
                                                             : line.orientation;
    const int32_t mode = plain ? 0 : line.frameWritingMode >= 0 ? line.frameWritingMode : line.writingMode;
    page.textRect.Enclose(line.cso->m_visRect);
    // A mode of -1 must be kept out here, because GetPagePart would answer with a cell for sums
    // and the line would count twice.
    if (orientation != zqOrientUnknown && mode != -1) {
      if (zqUniformPart* part = GetPagePart(page, mode, orientation)) part->AddTxtLine(line);
    }
    if (orientation == zqOrientOther) {
      ++page.partLines[zqOrientOther];
      page.orientationRects[zqOrientOther].Enclose(line.cso->m_visRect);
    }
    // Annotations stay as they are, whatever their orientation. Only text can become an artifact.
    if ((orientation != zqOrientUnknown && orientation != zqOrientMixed) || annotation) continue;
    // Letters strewn over the page are decoration. The record names the artifact from now on, so that nobody
    // meets the line that is gone.
    zqArtifact* artifact = page.source.CreateArtifact(*line.cso, zqArtLayout, true);
    if (artifact == nullptr) return page.status = zqStatusNoMemory;
    zqCSO* emptied = line.cso;
    line.cso = line.containerCSO = artifact;
    // The old line is deleted only if nothing is left in it. The record already points to the
    // artifact by then.
    if (emptied->NumKids(true) == 0 && !zqCSO::Delete(emptied, false)) return page.status = zqStatusNoMemory;
  }

  // CountDirections reads the sums that SumUpParts makes, so the order matters.
  SumUpParts(page);
  CountDirections(page);
  page.forceHorizontal = page.pagePartCount == 1 && page.pageWritingMode == zqWriteLrTb &&
                         page.pageOrientation == zqOrientUpright;
  return page.status;
}
