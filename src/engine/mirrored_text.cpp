#include "engine/mirrored_text.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <vector>

#include "model/obj_iter.h"
#include "model/text_run.h"

namespace {

constexpr uint32_t kWordFromLeft =
    zqGlyphLetter | zqGlyphsFarEast | zqGlyphIndic | zqGlyphEthiopic | zqGlyphMongolian;

bool IsLevel(zqTextRun& run) { return run.Orientation(true) % 2 == 0; }
bool IsFromRight(zqTextRun& run) { return run.HasGlyphType(zqGlyphRightToLeft); }
bool IsWord(zqTextRun& run) { return run.HasGlyphType(kWordFromLeft); }
bool IsNumber(zqTextRun& run) { return run.HasGlyphType(zqGlyphDigit); }

struct Letters {
  explicit Letters(zqCSO& text) {
    zqObjBag_It<zqCSO> runs(text, zqTypeTextRun);
    while (zqCSO* object = runs++) {
      auto& run = static_cast<zqTextRun&>(*object);
      if (IsFromRight(run)) {
        fromRight += run.m_unicode.length();
      } else if (IsWord(run)) {
        fromLeft += run.m_unicode.length();
      }
    }
  }
  int64_t fromLeft = 0, fromRight = 0;
};

int64_t HeightOf(const zqTextRun& run) { return std::max(run.m_visRect.Height(), 1); }

/// By how much a run stands beside others; negative where it overlaps them.
int64_t GapBeside(const zqRect& others, const zqTextRun& run) {
  return std::max(int64_t{run.m_visRect.left} - others.right, int64_t{others.left} - run.m_visRect.right);
}
int64_t GapAcross(const zqRect& others, const zqTextRun& run) {
  return std::max(int64_t{run.m_visRect.top} - others.bottom, int64_t{others.top} - run.m_visRect.bottom);
}

/// How many of the runs, in the order in which they were drawn, are one piece from the left: the words of a
/// name or a sentence with all between them, a formula, or the parts of one number.
size_t FromLeft(std::span<zqTextRun* const> runs) {
  size_t count = 1;
  bool words = IsWord(*runs[0]);
  zqRect piece = runs[0]->m_visRect;
  for (size_t i = 1; i < runs.size(); ++i) {
    zqTextRun& run = *runs[i];
    const int64_t size = HeightOf(run);
    if (IsFromRight(run) || 5 * GapAcross(piece, run) > -size) break;
    words |= IsWord(run);
    if (GapBeside(piece, run) > (words ? size : size / 5)) break;
    piece.Enclose(run.m_visRect);
    if (IsWord(run) || IsNumber(run)) count = i + 1;
  }
  return count;
}

void TurnRound(zqTextRun& run, const zqRect& within) {
  const int64_t sum = int64_t{within.left} + within.right;
  const auto turn = [sum](zqRect& r) {
    if (r.IsValid()) r = zqRect(r.top, r.bottom, zqClampCoord(sum - r.right), zqClampCoord(sum - r.left));
  };
  for (int32_t i = 0; i < run.m_numCharRects; ++i) turn(run.m_charRects[i]);
  zqRect place = run.m_visRect;
  turn(place);
  run.SetRect(place, zqPathBothClipped);
  run.SetOutline(place, zqPathBothClipped);
  run.m_advance = zqAdvanceRight;
}

}  // namespace

bool zqMirrored::Prevails(zqCSO& page) {
  const Letters letters(page);
  return letters.fromRight > 2 * letters.fromLeft;
}

bool zqMirrored::IsReadFromRight(zqCSO& text) {
  const Letters letters(text);
  return letters.fromRight > letters.fromLeft;
}

void zqMirrored::TurnWordsRound(zqCSO& mirrored) {
  std::vector<zqTextRun*> level;
  zqObjBag_It<zqCSO> runs(mirrored, zqTypeTextRun);
  while (zqCSO* object = runs++) {
    auto& run = static_cast<zqTextRun&>(*object);
    run.SetWritingMode(zqWriteLrTb, true);
    if (IsLevel(run)) {
      if (run.m_visRect.IsValid()) level.push_back(&run);
    } else if (!IsFromRight(run)) {
      // It lies on its other side.
      run.m_angle = -run.m_angle;
      for (const bool nearest : {false, true}) run.SetOrientation(zqOrientUnknown, nearest);
    }
  }
  for (auto from = level.begin(); from != level.end();) {
    // Signs alone belong to the text round them.
    if (IsFromRight(**from) || !(IsWord(**from) || IsNumber(**from))) {
      ++from;
      continue;
    }
    const std::span piece(from, FromLeft({from, level.end()}));
    zqRect place;
    for (const zqTextRun* run : piece) place.Enclose(run->m_visRect);
    for (zqTextRun* run : piece) TurnRound(*run, place);
    from += std::ssize(piece);
  }
  for (zqTextRun* run : level) run->m_baseline.x = run->m_visRect.left;
}
