#pragma once
#include "model/struct_data_records.h"

/// How far the sizes of letters may lie apart that are meant to be the same.
inline constexpr float kSameTextSize = 0.5f;  // points

/// Whether the sentence of a text goes on in another one by the words alone, whatever stands between the two.
bool SurelyGoesOn(const zqPGData& text, const zqPGData& rest);
/// Whether a full line ends a page or column in the midst of a sentence, which goes on on the next one,
/// however the two parts are set. The rest of a word may be in another font by name alone.
bool IsCutSentence(const zqPGData& text, const zqPGData& rest);
