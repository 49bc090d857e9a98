#pragma once
#include <span>

#include "ks/tables/white_space/table_page.h"

// Lists side by side: those of a menu, each under a heading of its own with a price beside each dish, and
// those with bullets, as on the cards of a slide. Their rows are often at one height, but no row runs across.
// The choices of an exam, which count on along the row, are cut apart here as well.
namespace wst {

/// Whether regions that are tried as one table hold nothing but such lists.
bool AreListsSideBySide(std::span<zqCSO* const> regions);
/// Cuts up the regions that hold such lists.
void SeparateListsSideBySide(zqWSTPage& page);

}  // namespace wst
