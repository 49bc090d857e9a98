#pragma once
#include <vector>

#include "foundation/complex.h"

class zqCSO;
class zqImage;
struct zqRect;

/// Strokes that lie close together, as those of a chart or a map do, in the order in which they are painted.
struct zqDenseDrawing {
  std::vector<zqCSO*> strokes;
  zqComplex shape;  ///< coarse, and with holes where the drawing leaves room for text
};

/// For pages with too many strokes to look at each: the time hardly grows with their number.
std::vector<zqDenseDrawing> FindDenseDrawings(const std::vector<zqCSO*>& strokes, const zqRect& page);

/// An image of all strokes, which take its place before the page is written. Null when memory has run out.
zqImage* MakePicture(const zqDenseDrawing& drawing);
