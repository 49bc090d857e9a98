#include "ks/text/lines/textline_finder.h"

#include <algorithm>
#include <unordered_map>
#include <utility>
#include <vector>

#include "ks/text/lines/line_tools.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/session.h"

namespace {

/// The runs that belong to no line yet.
class LooseRuns {
 public:
  LooseRuns(zqCSO& page, zqRecognitionMode mode)
      : m_walk(page, zqTypeTextRun, zqTypeTextLine | (mode == zqModeForm ? 0u : uint32_t{zqTypeArtifact})) {}
  zqTextRun* Next() { return static_cast<zqTextRun*>(m_walk++); }

 private:
  zqObjBag_It<zqCSO> m_walk;
};

// Marks of single characters while their direction is sought.
constexpr uint16_t kJoinsTurned = 0, kJoinsAsIs = 1, kTurned = 2;

/// How many characters of a font have a neighbour, as they are and when turned; and how many were tried.
struct Tally {
  static constexpr int32_t kLeast = 3;
  int32_t own = 0, test = 0, pairs = 0;

  bool Turn() const {
    constexpr int32_t kFewPairs = 10;
    constexpr int32_t kShareOfMany = 25, kShareOfFew = 50;  // percent
    return test >= kLeast && test >= own &&
           int64_t{100} * test >= int64_t{pairs} * (pairs > kFewPairs ? kShareOfMany : kShareOfFew);
  }
};

}  // namespace

zqTextlineFinderKS::zqTextlineFinderKS(uint32_t onMask, uint32_t exceptMask)
    : zqTextrunCombineKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeTextLine;
}

bool zqTextlineFinderKS::Process(zqCSO* page) {
  return CheckVertWrtModes(page) && CheckWritingModes(page) && CombineRuns(page);
}

bool zqTextlineFinderKS::CheckVertWrtModes(zqCSO* page) {
  bool rightToLeft = false, mongolian = false;
  for (LooseRuns runs(*page, RecognitionMode()); zqTextRun* run = runs.Next();) {
    if (run->HasGlyphType(zqGlyphRightToLeft)) {
      rightToLeft = true;
    } else if (run->HasGlyphType(zqGlyphMongolian)) {
      mongolian = true;
    }
  }
  for (LooseRuns runs(*page, RecognitionMode()); zqTextRun* run = runs.Next();) {
    if (run->WritingMode() == zqWriteHorz && !rightToLeft) run->SetWritingMode(zqWriteLrTb, true);
    if (run->WritingMode() == zqWriteVert && !mongolian) run->SetWritingMode(zqWriteTbRl, true);
  }
  return true;
}

bool zqTextlineFinderKS::GetTestWritingMode(zqTextRun& run, zqWritingMode& mode) {
  if (run.m_unicode.length() > 1) return false;
  switch (mode) {
    case zqWriteLrTb:
    case zqWriteVert:
      mode = zqWriteTbRl;
      return true;
    case zqWriteTbRl:
      mode = zqWriteLrTb;
      return true;
    default:
      return false;
  }
}

bool zqTextlineFinderKS::CheckWritingModes(zqCSO* page) {
  if (m_session == nullptr) return SetError(zqStatusNoObject);
  const uint32_t fonts = m_session->m_doc.FontCount();
  if (fonts == 0) return true;
  struct Candidate {
    zqTextRun* run;
    zqWritingMode own, test;
    bool turns;
  };
  std::vector<Candidate> candidates;
  for (LooseRuns runs(*page, RecognitionMode()); zqTextRun* run = runs.Next();) {
    for (const uint16_t mark : {kJoinsTurned, kJoinsAsIs, kTurned}) run->SetTempBool(false, mark);
    Candidate& added = candidates.emplace_back(Candidate{run, run->WritingMode(), run->WritingMode(), false});
    added.turns = GetTestWritingMode(*run, added.test);
  }

  std::unordered_map<uint32_t, Tally> tallies;
  const auto count = [&](const zqTextRun& run, int32_t Tally::*what) {
    if (run.m_fontId >= 1 && run.m_fontId <= fonts) tallies[run.m_fontId].*what += run.m_unicode.length();
  };
  const bool bySize = BySize();
  // Tries each run with the one before it.
  const auto tryPairs = [&](bool turnFirst, bool turnSecond) {
    for (size_t i = 1; i < candidates.size(); ++i) {
      const Candidate &first = candidates[i - 1], &second = candidates[i];
      if ((turnFirst && !first.turns) || (turnSecond && !second.turns)) continue;
      const std::pair<const Candidate*, bool> pair[] = {{&first, turnFirst}, {&second, turnSecond}};
      for (const auto& [c, turned] : pair) {
        if (turned) c->run->m_writingMode = c->test;
        if (!turnFirst && !turnSecond) count(*c->run, &Tally::pairs);
      }
      if (first.run->ShouldCombineInTextLine(*second.run, m_anyFontKey, true, true, bySize)) {
        for (const auto& [c, turned] : pair) {
          c->run->SetTempBool(true, turned ? kJoinsTurned : kJoinsAsIs);
          count(*c->run, turned ? &Tally::test : &Tally::own);
        }
      }
      for (const auto& [c, turned] : pair) c->run->m_writingMode = c->own;
    }
  };
  tryPairs(true, true);
  tryPairs(true, false);
  tryPairs(false, true);
  const auto anyFont = [&](auto test) {
    return std::any_of(tallies.begin(), tallies.end(), [&](const auto& font) { return test(font.second); });
  };
  // Hardly a page has characters that join when turned. Then there is nothing to compare them with.
  if (!anyFont([](const Tally& tally) { return tally.test >= Tally::kLeast; })) return true;
  tryPairs(false, false);
  if (!anyFont([](const Tally& tally) { return tally.Turn(); })) return true;

  for (const Candidate& candidate : candidates) {
    zqTextRun* run = candidate.run;
    const auto font = tallies.find(run->m_fontId);
    if (font == tallies.end() || !font->second.Turn()) continue;
    if (run->TempBool(kJoinsAsIs) && !run->TempBool(kJoinsTurned)) continue;
    if (ModifyWritingMode(*run)) run->SetTempBool(true, kTurned);
  }
  return true;
}

bool zqTextlineFinderKS::ModifyWritingMode(zqTextRun& run) {
  const zqWritingMode old = run.WritingMode();
  zqWritingMode mode = old;
  if (!GetTestWritingMode(run, mode)) return false;
  run.SetWritingMode(mode, true);
  if (old == zqWriteVert) return false;
  const int32_t height = run.m_visRect.Height(), width = run.m_visRect.Width();
  switch (run.Orientation(false)) {
    case zqOrientUpright:
      run.m_baseline.y += mode == zqWriteTbRl ? -height : height;
      break;
    case zqOrient180:
      run.m_baseline.y += mode == zqWriteTbRl ? height : -height;
      break;
    case zqOrientCCW:
    case zqOrientCW:
      run.m_baseline.x -= width;
      break;
    default:
      break;
  }
  return true;
}

bool zqTextlineFinderKS::CombineRuns(zqCSO* page) {
  LooseRuns runs(*page, RecognitionMode());
  zqObjList<zqCSO> line;
  zqTextRun* previous = nullptr;
  int32_t lastGap = 0;  // between words of the line
  while (zqTextRun* run = runs.Next()) {
    if (previous != nullptr && !ShouldCombine(*previous, *run, true) &&
        !IsSpreadWord(*previous, *run, lastGap)) {
      if (!CreateTextLine(line)) return false;
      lastGap = 0;
    } else if (previous != nullptr) {
      lastGap = previous->DistFromAlign(*run, 0);
    }
    line.add(*run);
    previous = run;
  }
  return line.isEmpty() || CreateTextLine(line);
}

bool zqTextlineFinderKS::IsSpreadWord(zqTextRun& before, zqTextRun& word, int32_t gap) {
  constexpr int32_t kRounding = 2;  // units
  return gap > 0 && std::abs(before.DistFromAlign(word, 0) - gap) <= kRounding &&
         before.CanCombineInTextLine(word) && before.m_fontIndex == word.m_fontIndex &&
         before.BaseLine(true) == word.BaseLine(true) && !StandsBetween(before, word);
}

bool zqTextlineFinderKS::CreateTextLine(zqObjList<zqCSO>& runs) {
  auto made = std::make_unique<zqTextLine>(true);
  const bool moved = runs.MoveUnder(made.get(), true, false);  // they are calculated below
  zqTextLine* line = made->Parent() != nullptr ? made.release() : nullptr;
  if (!moved || line == nullptr) return false;
  runs.freeList(TShouldDelete::KeepElements);
  line->CalculateBounds(false, zqDefaultShift);
  if (!line->Reorder()) return false;
  zqNameCountingLetter(*line);
  line->CalculateBaseLine();
  return true;
}
