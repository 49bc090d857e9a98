#pragma once
#include <span>

#include "ks/tables/white_space/table_page.h"

// Regions side by side are most often the text columns of a page. More than four never are.
namespace wst {

/// Whether a group looks like them, or like the captions of pictures side by side.
bool CanBeColumns(zqWSTPage& page, std::span<zqCSO* const> regions);
/// Whether it stands inside one of them.
bool BePartOfColumns(zqWSTPage& page, std::span<zqCSO* const> regions);
/// None is more than twice as wide as another. Many regions are not compared, and pass.
bool HaveLikeWidths(std::span<zqCSO* const> regions);

}  // namespace wst
