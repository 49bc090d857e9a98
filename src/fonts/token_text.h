#pragma once
#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>

#include "host/types.h"

struct _t_StmToken;

// For other callers: tokens back as text, and listings of streams, to look into font programs and CMaps.

/// The bytes as a literal string, parentheses included.
std::string FormatPSString(std::string_view bytes);

std::string OutputToken(const _t_StmToken&);
/// Whether two tokens of these kinds run together when written without a blank.
bool TokenNeedsBlank(std::uint8_t previousKind, std::uint8_t kind);

/// Writes the tokens of a stream, with the private part and the charstrings of a Type 1 program decrypted,
/// and how the reading ended.
void DumpStream(std::FILE*, ObxObj stream);
/// Writes the decoded bytes of a stream, 64 to a line, with their characters below.
void DumpStreamHex(std::FILE*, ObxObj stream);
