#include "engine/lying_text.h"

#include <array>
#include <set>

#include "model/obj_iter.h"
#include "model/text_run.h"

int16_t zqTurnToRead(zqCSO& page) {
  constexpr int64_t kFew = 4;      // a running head, a page number: the rest is this many times as long
  constexpr size_t kFewLines = 2;  // a stamp at the edge of a page without other text
  struct Side {
    int64_t letters = 0;
    std::set<int32_t> lines;
  };
  std::array<Side, 2> lying;  // running up the page, and down
  int64_t others = 0;
  zqObjBag_It<zqCSO> runs(page, zqTypeTextRun);
  while (zqCSO* object = runs++) {
    auto& run = static_cast<zqTextRun&>(*object);
    const zqOrientation orientation = run.Orientation(false);
    if (orientation != zqOrientCCW && orientation != zqOrientCW) {
      others += run.m_unicode.length();
      continue;
    }
    Side& side = lying[orientation == zqOrientCCW ? 0 : 1];
    side.letters += run.m_unicode.length();
    side.lines.insert(run.m_baseline.x);
  }
  const Side& more = lying[lying[1].letters > lying[0].letters ? 1 : 0];
  others += lying[0].letters + lying[1].letters - more.letters;
  if (more.letters <= kFew * others || more.lines.size() <= kFewLines) return 0;
  return &more == &lying[0] ? 90 : 270;
}
