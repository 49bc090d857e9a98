#include "ks/text/words/run_compression.h"

#include "ks/common/tree_tools.h"
#include "ks/text/lines/filled_gaps.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/words/double_words.h"
#include "ks/text/words/word_breaks.h"
#include "model/page.h"
#include "model/text_run.h"

namespace {

zqPage* PageOf(zqCSO* object) {
  return static_cast<zqPage*>(object->IsOfType(zqTypePage) ? object : object->GetMy(zqTypePage));
}

bool AreDrawnAlike(zqTextRun& a, zqTextRun& b) {
  return a.m_fontId == b.m_fontId && a.m_hSize == b.m_hSize && a.m_vSize == b.m_vSize &&
         a.m_angle == b.m_angle && a.m_angleSum == b.m_angleSum && a.m_clipIndex == b.m_clipIndex &&
         a.IsVisible() == b.IsVisible() && a.m_decoration == b.m_decoration &&
         a.m_glyphOrient == b.m_glyphOrient && a.m_reversedChars == b.m_reversedChars &&
         a.m_checkLineHeight == b.m_checkLineHeight && a.m_advance == b.m_advance &&
         a.WritingMode() == b.WritingMode() && a.Orientation(false) == b.Orientation(false) &&
         a.SameColor(b, true, true);
}

}  // namespace

zqCompressTextRuns::zqCompressTextRuns(uint32_t onMask, uint32_t exceptMask)
    : zqTextrunCombineKS(onMask, exceptMask) {
  m_process = zqProcessOnce;
  m_changes[zqModifyContainer] = zqTypeTextRun;
}

bool zqCompressTextRuns::ValidMatch(zqTextRun& first, zqTextRun& second) {
  const int32_t blanks =
      first.m_trailBlanks + first.m_removedTrail + second.m_leadBlanks + second.m_removedLead;
  // A blank amid a word can still be taken away at the end of a run, and no more within one.
  const bool isWithinWord = blanks > 0 && first.m_contentChars > 0 && second.m_contentChars > 0 &&
                            !first.m_recognised && !ShowsGap(first, second);
  // Letters that are drawn against their reading go back from one word to the next, which would lie between.
  if (first.m_reversedChars && !IsDrawnBefore(first, second)) return false;
  return AreDrawnAlike(first, second) && first.BaseLine(true) == second.BaseLine(true) && blanks <= 1 &&
         !isWithinWord && (first.m_numCharRects == 0) == (second.m_numCharRects == 0) &&
         ShouldCombine(first, second, false);
}

bool zqCompressTextRuns::Process(zqCSO* object) {
  bool off = false;
  GetParameter("Turn Off Text Run Compression", off);
  zqPage* page = PageOf(object);
  if (off || page == nullptr) return true;

  const std::vector<zqTextRun*> runs =
      zqRunsOf(*object, RecognitionMode() == zqModeForm ? zqTypeTextLine : zqTypeTextLine | zqTypeArtifact);
  // What is compressed already cannot become a part.
  const zqFilledGaps gaps(runs);
  const auto goesOn = [&](zqTextRun& previous, zqTextRun& run) {
    return run.Prev() == &previous && !previous.m_compressed && !run.m_compressed &&
           ValidMatch(previous, run) && gaps.FillerBetween(previous, run) == nullptr;
  };
  for (size_t from = 0, to = 0; from < runs.size(); from = to) {
    for (++to; to < runs.size() && goesOn(*runs[to - 1], *runs[to]);) ++to;
    page->m_runsCompressed = true;
    if (runs[from]->Compress(static_cast<uint32_t>(to - from), nullptr) == nullptr) return false;
  }
  return true;
}

zqExpandTextRuns::zqExpandTextRuns(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  SetProcessingOption(zqRunOnEveryPage);
  m_changes[zqModifyContainer] = zqTypeTextRun;
}

bool zqExpandTextRuns::IsDue(bool initial) const {
  return !initial || GetKeeper(zqKeeperPage, zqDoubleWordKeeper) != nullptr;
}

bool zqExpandTextRuns::Expand(zqCSO* object, bool initial) {
  const zqPage* page = PageOf(object);
  if (page == nullptr || !page->m_runsCompressed || !IsDue(initial)) return true;
  for (zqTextRun* run : zqAllRunsOf(*object)) {
    if (zqTextRun::Decompress(run, true, false) == 0) return false;
  }
  return true;
}

bool zqExpandTextRuns::Done(zqCSO* object, bool initial) {
  zqPage* page = PageOf(object);
  if (page != nullptr && IsDue(initial)) page->m_runsCompressed = false;
  return true;
}
