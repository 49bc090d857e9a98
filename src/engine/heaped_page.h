#pragma once
#include <vector>

class zqCSO;

// Rules compare what lies over each other, and each field with all others, pair by pair: a small file can ask
// for billions of these pairs.

/// Whether a page asks for far more of them by its texts, or by more fields than any form has. It cannot be
/// read.
bool zqHasHeapedText(zqCSO& page);
/// Whether it does so by its drawings alone, as a chart of some thousand curves. They can be taken for one.
bool zqHasHeapedDrawings(zqCSO& page);
bool zqAreHeaped(const std::vector<zqCSO*>& drawings);
