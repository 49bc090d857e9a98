// A font's text map, read and written; what was written must read back the same.
#include "fonts/to_unicode.h"

#include <cstdlib>

#include "fonts/cmap.h"

namespace {

// The same bytes can be read under two setups: codes of one byte from 32 to 255, or codes of two
// bytes from 0 to 0x2FF. Both readings of a round need the same setup, or their texts could not be
// compared.
_t_FTFontData read(const std::uint8_t* data, std::size_t size, bool singleByte) {
  _t_FTFontData font;
  font.baseFontName = "Font (1)";
  font.singleByte = singleByte;
  font.identityCollection = !singleByte;
  font.codeLength.fill(singleByte ? 1 : 2);
  font.firstCode = singleByte ? 32 : 0;
  font.lastCode = singleByte ? 255 : 0x2FF;
  StmMemory memory{data, static_cast<std::int32_t>(size)};
  CMapBudget budget;
  budget.stores = 20'000;
  ParseToUnicodeText(nullptr, &StmMemoryRead, &memory, &font, &budget);
  return font;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size > 1 << 20) return 0;
  for (const bool singleByte : {true, false}) {
    const _t_FTFontData font = read(data, size, singleByte);
    const std::string text = ToUnicodeText(font);
    if (font.unicode.pool.size() > 100'000 || text.size() > 2'000'000) continue;
    const _t_FTFontData again =
        read(reinterpret_cast<const std::uint8_t*>(text.data()), text.size(), singleByte);
    // Texts are compared and not the maps, so what is written has to be a fixed point of reading
    // and writing.
    if (!text.empty() && ToUnicodeText(again) != text) std::abort();
  }
  return 0;
}
