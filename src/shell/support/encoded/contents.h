#pragma once
#include <string>
#include <string_view>

#include "shell/support/encoded/encoded_string.h"

// How the files of this folder reach into an encoded string, so that each operation is written once for
// both forms.

namespace estr {

inline constexpr std::string_view kMark = "\xFE\xFF";

inline bool IsWide(ESEncoding encoding) {
  return encoding == kESEUnicode || encoding == kESEUnicodeWithEscapes;
}

inline std::string_view Contents(EStr e) { return {e->bytes, static_cast<std::size_t>(e->length)}; }
/// The bytes may be the string's own.
void SetContents(EStr, std::string_view bytes, ESEncoding);
/// Bytes of the string's own form, without a mark.
void Append(EStr, std::string_view bytes);

/// The units of a two-byte string, or each byte of any other as one.
std::u16string Characters(EStr);
void SetCharacters(EStr, std::u16string_view, ESEncoding);

}  // namespace estr
