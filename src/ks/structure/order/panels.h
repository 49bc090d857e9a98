#pragma once
#include <functional>
#include <vector>

#include "ks/structure/order/order_regions.h"

/// The panels of a page: boxes drawn behind or round texts of their own, as on a poster or in a leaflet, each
/// with the bar above it that has its title. The larger come first. Cells of a table are none.
///
/// And a tint across the page is a band: what stands on it is read before what stands below.
std::vector<zqRect> FindPanels(zqCSO& page, std::vector<zqRect>& bands);

/// Whether the first of the lines in a box stands alone, and is set in another way than the last one.
bool HasTitle(const std::vector<zqTextLine*>& lines);

/// Parts the regions that reach from a panel into text beside it, or also above and below; what is new comes
/// last.
bool PartAtPanels(std::vector<zqOrderElem>& blocks, const std::vector<zqRect>& panels,
                  const zqOrderFrame& frame, bool alsoStacked);

/// Whether what stands in a panel is read in several pieces.
bool TearsPanel(const std::vector<zqCSO*>& order, const std::vector<zqRect>& panels);

/// Puts blocks into reading order that are no panels.
using zqBlockReader = std::function<std::vector<zqCSO*>(const std::vector<zqOrderElem>&)>;

/// The blocks in reading order, each panel to its end.
std::vector<zqCSO*> ReadPanels(const std::vector<zqOrderElem>& blocks, const std::vector<zqRect>& panels,
                               const zqOrderFrame& frame, const zqBlockReader& read);
