#pragma once
#include <optional>

#include "foundation/rect.h"

class zqCSO;
class zqKS;

/// What a caller has pointed at on a page, to have the table there recognised.
struct zqTablePick {
  /// From the script's parameters "Table Picker ..."; nothing unless they name a place on the page.
  static std::optional<zqTablePick> Read(const zqKS& source, zqCSO& page);

  zqPoint point;  ///< of a rectangle, its centre
  zqRect rect;    ///< cut to the page; not valid when a point was given

  bool IsRect() const { return rect.IsValid(); }
};
