/*
 * Learns from a Type 1 font program what its built-in encoding and weight are, and whether it may
 * hold a given glyph. The encoding and the weight are read token by token through a ring of four,
 * judged by the newest token and those just before it, and no further than the operator eexec,
 * behind which the program is encrypted. Host streams and bytes in memory share one reading loop
 * for the encoding and differ only in the read procedure. The search for a glyph decrypts the part
 * behind eexec instead and looks through it as text.
 */
#include "fonts/type1.h"

#include <algorithm>
#include <new>

#include "fonts/font_lib.h"
#include "fonts/ft_records.h"
#include "fonts/glyph_names.h"
#include "fonts/ps_tokens.h"
#include "fonts/standard_fonts.h"
#include "fonts/streams.h"
#include "host/object_read.h"
#include "host/objects.h"

namespace {

constexpr std::size_t kLongestName = 128;  // Longer ones mean nothing to anybody.
constexpr std::int32_t kMostNames = 0xFFFF;

/// The last four tokens of the program; back(0) is the newest.
class TokenWindow {
 public:
  // The slot given out counts as back(0) at once, before it is filled. The mask needs a ring whose
  // size is a power of two.
  _t_StmToken* next() { return &tokens_[++newest_ & 3]; }
  const _t_StmToken& back(unsigned age) const { return tokens_[(newest_ - age) & 3]; }
  bool isOperator(unsigned age, std::string_view name) const {
    return back(age).kind == kStmOperator && back(age).text == name;
  }

 private:
  _t_StmToken tokens_[4];
  unsigned newest_ = 3;
};

/// Acts on the newest token; false when there is no more to learn from the program.
bool StoreType1Encoding(_t_FTTempFontData& font, const TokenWindow& tokens) {
  if (tokens.isOperator(0, "eexec")) return false;
  if (tokens.isOperator(0, "StandardEncoding")) {
    font.names.use(*CFFStdStrings());
    std::copy_n(CFFStandardEncoding(), 256, font.codes.begin());
    return false;
  }
  // In "dup 65 /A put" the four tokens are back(3) to back(0). The slash is dropped, and codes[65]
  // gets the number of "A". A code outside 0 to 255 still adds its name.
  if (tokens.isOperator(0, "put") && tokens.back(1).kind == kStmName && tokens.back(2).kind == kStmInteger &&
      tokens.isOperator(3, "dup")) {
    if (font.names.count() == kMostNames) return false;
    const std::int32_t glyph = font.names.add(std::string_view(tokens.back(1).text).substr(1, kLongestName));
    const std::int32_t code = tokens.back(2).value;
    if (code >= 0 && code < 256)
      font.codes[static_cast<std::size_t>(code)] = static_cast<std::uint16_t>(glyph);
  }
  return true;
}

std::int32_t readEncoding(StmReadProc read, void* source, _t_FTTempFontData* font, std::int32_t* err) {
  try {
    font->names.clear();
    font->names.add(".notdef");
    font->codes.fill(0);
    font->hasCodes = true;
    const auto tokenizer = CreateStmTokenizer(read, source);
    TokenWindow tokens;
    // A broken token ends the loop just as the end of the program does, and what was found until
    // then stays.
    while (NextStmToken(tokenizer.get(), tokens.next()) == kStmOk && StoreType1Encoding(*font, tokens)) {
    }
    return 0;
  } catch (const std::bad_alloc&) {
    *err = kFontNoMemory;
    return 1;
  }
}

}  // namespace

std::int32_t ParseType1Ex(ObxObj stream, _t_FTTempFontData* font, std::int32_t* err) {
  const OpenStream source(HostStreamOpenDecoded(stream, kHostStreamDecoded));
  return readEncoding(StmHostStreamRead, source.get(), font, err);
}

std::int32_t ParseType1Bytes(const std::uint8_t* data, std::int32_t length, _t_FTTempFontData* font,
                             std::int32_t* err) {
  StmMemory memory{data, length};
  return readEncoding(StmMemoryRead, &memory, font, err);
}

bool MayHaveType1Glyph(ObxObj stream, const std::string& name) {
  std::int32_t length = 0;
  const HostBytes program = StreamToChar(stream, &length);
  const std::string_view text(reinterpret_cast<const char*>(program.get()), static_cast<std::size_t>(length));
  const std::size_t start = text.find("eexec");
  if (start == text.npos) return true;
  // The names stand in the private part, where the key of a byte depends on those before it.
  std::string names;
  // The start key of eexec. It moves on with the encrypted byte, not the decrypted one, and the
  // largest product, 65790 * 52845, still fits into 32 bits.
  std::uint32_t key = 55665;
  for (const char c : text.substr(std::min(text.find_first_not_of(" \t\r\n", start + 5), text.size()))) {
    const auto byte = static_cast<std::uint8_t>(c);
    names += static_cast<char>(byte ^ key >> 8);
    key = ((byte + key) * 52845 + 22719) & 0xFFFF;
  }
  // In doubt the answer is true: without "/CharStrings" the decrypted text tells nothing. The
  // space keeps "/A" from being found in "/Aacute".
  return names.find("/CharStrings") == names.npos || names.find("/" + name + " ") != names.npos;
}

bool IsBoldType1(ObxObj stream) {
  if (!hostIs(stream, kHostStreamObj)) return false;
  const OpenStream source(HostStreamOpenDecoded(stream, kHostStreamDecoded));
  const auto tokenizer = CreateStmTokenizer(StmHostStreamRead, source.get());
  TokenWindow tokens;
  bool isBold = false, isSlanted = false;
  while (NextStmToken(tokenizer.get(), tokens.next()) == kStmOk && !tokens.isOperator(0, "eexec")) {
    // A name and its value are neighbours, as in "/Weight (Bold)". A later pair overrides an
    // earlier one, and a program without "/ItalicAngle" counts as upright.
    if (tokens.back(1).kind != kStmName) continue;
    if (tokens.back(1).text == "/Weight") isBold = tokens.back(0).text == "Bold";
    if (tokens.back(1).text == "/ItalicAngle") isSlanted = tokens.back(0).value != 0;
  }
  return isBold && !isSlanted;
}
