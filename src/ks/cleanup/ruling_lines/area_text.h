#pragma once
#include <cstdint>
#include <vector>

#include "foundation/rect.h"

class zqCSO;
class zqComplex;
class zqHistogram;
class zqList;
class zqTextLine;

// Ruling lines are judged against the text around them: how tall it is, and how much of it lies in an area.
// An area holds an object when it holds nine tenths of the object's visible rectangle.

/// The sizes of some objects across their text; all 0 without objects.
struct zqHeights {
  int32_t count = 0;
  int32_t smallest = 0;
  int32_t largest = 0;
  int64_t sum = 0;

  void Add(int32_t height);
  int32_t Mean() const { return count > 0 ? static_cast<int32_t>(sum / count) : 0; }
};

struct zqAreaHeights {
  zqHeights lines;   ///< text lines, and runs that are in none
  zqHeights annots;  ///< widgets of one line: buttons, check boxes, text fields
};

/// Of what lies below root in the area; null is everywhere. Text counts while it is loose: a kid of the page,
/// a section or a table.
zqAreaHeights EvalTextLines(zqCSO* root, const zqRect* area);
/// Whether an annotation is a widget that is about as high as a line of text.
bool IsOneLineWidget(const zqCSO& object);

/// The loose text lines and runs below root that can be seen.
std::vector<zqCSO*> LooseTexts(zqCSO* root);
inline bool AreaHolds(const zqRect& area, const zqRect& rect) { return area.Contains(rect, 90); }

/// Counts the loose texts in the area. The other outputs, each optional, tell of them only when a histogram
/// is given: their projections, whether at least half run horizontally, how many run the prevailing way, the
/// area they cover, and whether each begins with a run that has digits.
///
/// cutDescenders ends all upright loose text below root at its baseline, for good.
int32_t EvalTextElemsInsideRect(zqCSO* root, const zqRect* area, zqHistogram* histY = nullptr,
                                zqHistogram* histX = nullptr, bool* horizontal = nullptr,
                                int32_t* dominant = nullptr, zqComplex* complex = nullptr,
                                bool* digits = nullptr, bool cutDescenders = false);

/// The box around the page's kids, drawings apart, that lie wholly on it; unset without any.
void PageRectWithoutMargins(zqCSO* page, zqRect& r);

/// How close two parallel beams must be to count as one double rule, given the text in the area (null: on the
/// page): no text could stand between them.
int32_t CalcParallelBeamsToleranceForTheArea(zqCSO* page, const zqList* beams, int32_t minTol,
                                             const zqRect* area);

// For other callers.
/// As EvalTextLines, of loose runs outside tables. None is taken to be lower than the lowest widget.
zqHeights EvalTextRuns(zqCSO* root);
bool LineIsInside(const zqRect& r, zqTextLine* line);
