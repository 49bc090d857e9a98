#pragma once
#include <cstdint>

class zqCSO;

/// A table or picture that is too wide for its page is often set on its side there, and the sheet is not
/// marked as turned. Whoever reads it turns the sheet, so such a page is read turned, too.
///
/// Answers by how much, in degrees clockwise: 90 or 270 if nearly all text lies on the same side, else 0.
int16_t zqTurnToRead(zqCSO& page);
