#pragma once
#include <cmath>
#include <string>

#include "foundation/rect.h"
#include "foundation/tmpstr.h"
#include "model/cso_types.h"

// What the descriptions of objects in dumps have in common.

/// Formats like printf and appends the result to both texts. The wide one gets nothing when a name in it is
/// not valid UTF-8.
[[gnu::format(printf, 3, 4)]] void zqDescribe(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide,
                                              const char* format, ...);

/// A distance as dumps show it.
inline int32_t zqWhole(float distance) { return zqClampCoord(std::round(double{distance})); }

/// Both margins, with stars where the text is aligned: "* 40 0 *" is justified text.
std::string zqMarginText(zqAlign alignment, float left, float right);

/// A mask of zqDirection as letters: "TL" is the top left corner.
std::string zqEdgeLetters(uint32_t edges);

/// How much of a width is left after a text, at least a cut word's; 0, which is no limit, stays 0.
int32_t zqRoomAfter(const zqTmpStr<char>& text, int32_t width);
