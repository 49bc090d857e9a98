#pragma once
#include <string>

#include "host/types.h"

struct _t_FTTempFontData;

/// Reads the built-in encoding of a Type 1 program ("FontFile"): glyph names and the codes that show them.
/// Answers 0, also for a program without an encoding or with a broken one; 1 with err -11 when out of memory.
std::int32_t ParseType1Ex(ObxObj stream, _t_FTTempFontData*, std::int32_t* err);
/// The same for a program in memory.
std::int32_t ParseType1Bytes(const std::uint8_t* data, std::int32_t length, _t_FTTempFontData*,
                             std::int32_t* err);

/// False when the program ("FontFile") is known to have no glyph of that name.
bool MayHaveType1Glyph(ObxObj stream, const std::string& name);

/// Whether the program ("FontFile") says that its letters are bold and upright: slanted ones may be the signs
/// of formulas. False for what is no stream.
bool IsBoldType1(ObxObj stream);
