#include <algorithm>
#include <cmath>

#include "model/container.h"
#include "model/obj_iter.h"
#include "model/text_line.h"

namespace {

/// Numbers, of which the mean and the spread are wanted.
struct Samples {
  int32_t n = 0;
  double sum = 0;
  double squares = 0;

  void Add(double value) {
    ++n;
    sum += value;
    squares += value * value;
  }
  void Remove(double value) {
    --n;
    sum -= value;
    squares -= value * value;
  }
};

}  // namespace

void zqContainer::GetThreadRect(zqRect& rect) {
  const zqRect own = *GetRect(zqPathVisible);
  rect = own;
  if (!Parent() || !own.IsValid()) return;
  Parent()->GetComplex(zqPathVisible)->ForEachIn(own, [&](const zqRect& part) {
    return rect.Enclose(part), true;
  });
}

bool zqContainer::GetNextTextLineRect(zqCSO*& cursor, zqRect& rect) {
  zqObjBag_It<zqCSO> lines(*this, zqTypeTextLine, zqTypeTextRun);
  if (cursor) lines.reset(cursor);
  cursor = nullptr;
  zqCSO* line = lines++;
  if (!line) return false;

  // What hangs below the baseline would make neighbouring lines overlap.
  const auto aboveBaseline = [this](zqCSO* object) {
    zqRect r = *object->GetRect(zqPathVisible);
    SetAfter(zqClampCoord(double{static_cast<zqTextLine*>(object)->BaseLine(true)}), &r);
    return r;
  };
  rect = aboveBaseline(line);
  const int32_t quarter = Block(&rect) / 4;
  while ((line = lines++)) {
    const zqRect next = aboveBaseline(line);
    const int32_t middle = Middle(&next);
    if (Start(&next) + quarter < End(&rect) || middle + quarter < Before(&rect) ||
        middle - quarter > After(&rect)) {
      cursor = line;
      break;
    }
    rect.Enclose(next);
  }
  return true;
}

bool zqContainer::GetAvgSD(int32_t n, double sum, double sumOfSquares, double& mean, double& spread) {
  if (n < 1) return false;
  mean = sum / n;
  spread = std::sqrt(std::max(sumOfSquares - sum * sum / n, 0.0));
  return true;
}

bool zqContainer::GetAlignment(zqAlign& align, bool& centred, bool allowJustify, bool allowEnd, float& start,
                               float& end, float& firstIndent, float& lineAdvance) {
  align = zqAlignNone;
  start = end = firstIndent = lineAdvance = 0;
  zqCSO* cursor = nullptr;
  zqRect line;
  if (!GetNextTextLineRect(cursor, line)) return true;

  const double quarter = 0.25 * Block(&line);
  const int32_t firstStart = Start(&line), firstEnd = End(&line);
  int32_t lastEnd = firstEnd, lastAfter = After(&line);
  Samples starts, ends, centres, advances;
  ends.Add(firstEnd);
  centres.Add(Center(&line));
  while (cursor && GetNextTextLineRect(cursor, line)) {
    lastEnd = End(&line);
    starts.Add(Start(&line));
    ends.Add(lastEnd);
    centres.Add(Center(&line));
    advances.Add(1.0 * After(&line) - lastAfter);
    lastAfter = After(&line);
  }
  // The first line may be indented, and the last one may end anywhere.
  const int32_t following = advances.n;
  if (following == 0) {
    starts.Add(firstStart);
    advances.Add(0);
  }
  if (following >= 2) ends.Remove(lastEnd);

  double startMean, startSpread, endMean, endSpread, centreMean, centreSpread, advance, advanceSpread;
  if (!GetAvgSD(starts.n, starts.sum, starts.squares, startMean, startSpread) ||
      !GetAvgSD(ends.n, ends.sum, ends.squares, endMean, endSpread) ||
      !GetAvgSD(centres.n, centres.sum, centres.squares, centreMean, centreSpread) ||
      !GetAvgSD(advances.n, advances.sum, advances.squares, advance, advanceSpread))
    return false;
  if (following == 1) endMean = std::max(endMean, 1.0 * firstEnd);

  const bool startAligned = startSpread < quarter, endAligned = endSpread < quarter;
  centred = centred && centreSpread < 1.5 * quarter;
  if (following > 0 && (following == 1 || startAligned)) {
    const bool justified = endAligned || (following == 1 && firstEnd >= lastEnd);
    align = allowJustify && justified ? zqAlignJustify : zqAlignStart;
    firstIndent = static_cast<float>(firstStart - startMean);
  } else if (following > 0 && centred) {
    align = zqAlignCenter;
  } else if (following > 0 && endAligned && allowEnd) {
    ends.Add(lastEnd);
    GetAvgSD(ends.n, ends.sum, ends.squares, endMean, endSpread);
    if (endSpread < quarter) align = zqAlignEnd;
  }
  start = static_cast<float>(startMean);
  end = static_cast<float>(endMean);
  lineAdvance = static_cast<float>(advance);
  return true;
}
