#pragma once
#include <cstdint>

class zqCSO;

/// A poster is read from afar, so its text is larger than that of a book. But the sizes by which headings,
/// lines and gaps are known are those of books, so such a page is read smaller.
///
/// Answers by how much, 1, 2, 4 and so on: until the sheet is one to be held, or its text is as large as in a
/// book. The longer side is in engine units.
int32_t zqShrinkageOf(zqCSO& page, int32_t longerSide);
