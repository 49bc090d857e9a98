#include "fonts/to_unicode.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <optional>

#include "fonts/cmap.h"
#include "fonts/font_atoms.h"
#include "fonts/font_lib.h"
#include "fonts/streams.h"
#include "host/frame.h"
#include "host/object_read.h"

namespace {

std::uint16_t codeOf(const std::string& bytes) {
  std::uint32_t code = 0;
  for (const char c : bytes) code = code << 8 | static_cast<std::uint8_t>(c);
  return static_cast<std::uint16_t>(code);
}

/// Whether somebody can know the text of the code: not the marker, not a glyph number taken for a letter, and
/// no control character. Old fonts number their glyphs by names such as CR and FF, which mean nothing of the
/// kind.
bool known(const UniView& text) {
  if (text.guessed) return false;
  const bool isControl = *text.values < ' ' && *text.values != '\t' && *text.values != '\n';
  return text.count != 1 || (*text.values != kUnknownUnicode && !isControl);
}

/// The text as it is published: ligatures are letters to whoever searches or listens.
std::u16string published(const UniView& text) {
  constexpr std::u16string_view kLigatures[] = {u"ff", u"fi", u"fl", u"ffi", u"ffl", u"st", u"st"};
  std::u16string letters;
  for (std::int32_t i = 0; i < text.count; ++i) {
    const std::uint16_t value = text.values[i];
    if (value >= 0xFB00 && value <= 0xFB06)
      letters += kLigatures[value - 0xFB00];
    else
      letters += static_cast<char16_t>(value);
  }
  return letters;
}

/// Calls each(code) for the codes of the font's range that may have text of their own or of a collection.
template <class Each>
void eachCode(const _t_FTFontData& font, Each each) {
  for (std::uint32_t code = font.firstCode; code <= font.lastCode; ++code) {
    if ((font.identityCollection || font.hasOwnMap) && !font.unicode.entries.touched(code >> 8)) {
      code |= 0xFF;
      continue;
    }
    if (!font.hasOwnMap || font.unicode.entries[code].set) each(static_cast<std::uint16_t>(code));
  }
}

template <class... Args>
void append(std::string* text, const char* format, Args... args) {
  char line[64];
  const int length = std::snprintf(line, sizeof line, format, args...);
  text->append(line, static_cast<std::size_t>(length));
}

/// The font name where only regular characters may stand.
std::string escapedName(const char* name) {
  std::string text;
  for (; *name; ++name) {
    const auto c = static_cast<unsigned char>(*name);
    if (c > ' ' && c < 0x7F && !std::strchr("()<>[]{}/%#", c)) {
      text += static_cast<char>(c);
    } else {
      append(&text, "#%02x", unsigned{c});
    }
  }
  return text;
}

/// A section whose count is known only when it is complete.
class Section {
 public:
  Section(std::string* text, const char* name) : text_(text), name_(name), start_(text->size()) {
    append(text_, "999 begin%s\r", name_);
  }
  std::int32_t count() const { return count_; }
  void entry() { ++count_; }
  void end() {
    char digits[16];
    std::snprintf(digits, sizeof digits, "%3ld", static_cast<long>(std::max(count_, 1)));
    text_->replace(start_, 3, digits, 3);
    append(text_, "end%s\r", name_);
  }

 private:
  std::string* text_;
  const char* name_;
  std::size_t start_;
  std::int32_t count_ = 0;
};

void writeCodeSpace(const _t_FTFontData& font, std::string* text) {
  Section section(text, "codespacerange");
  const std::uint32_t firstByte = font.firstCode >> 8;
  const std::uint32_t lastByte = font.lastCode >> 8;
  for (std::uint32_t byte = firstByte; byte <= lastByte;) {
    std::uint32_t end = byte;
    while (end < lastByte && font.codeLength[end + 1] == font.codeLength[byte]) ++end;
    if (font.codeLength[byte] == 1) {
      const bool simple = firstByte == lastByte;
      const std::uint32_t low = simple ? font.firstCode : std::max<std::uint32_t>(byte, font.firstCode);
      const std::uint32_t high = simple ? font.lastCode : std::min<std::uint32_t>(end, font.lastCode);
      append(text, "<%02x> <%02x>\r", low, high);
      section.entry();
    } else if (font.codeLength[byte] == 2) {
      append(text, "<%04x> <%04x>\r", std::max<std::uint32_t>(byte << 8, font.firstCode),
             std::min<std::uint32_t>((end << 8) + 0xFF, font.lastCode));
      section.entry();
    }
    byte = end + 1;
  }
  section.end();
}

/// The mappings, in blocks of at most 100 entries. False when they tell nothing.
bool writeMappings(const _t_FTFontData& font, std::string* text) {
  constexpr std::int32_t kBlock = 100;
  std::optional<Section> block;
  std::uint32_t written = font.firstCode;  // Codes below it stand in a range already.
  bool any = false;
  eachCode(font, [&](std::uint16_t code) {
    if (code < written) return;
    const UniView view = unicodeOf(font, code);
    if (!known(view)) return;  // a reader may know what this code says, or guess it better
    const std::u16string letters = published(view);
    const char16_t value = letters.size() == 1 ? letters[0] : u'\0';
    std::uint32_t last = code;
    while (letters.size() == 1 && last < font.lastCode && last >> 8 == (last + 1) >> 8) {
      const UniView next = unicodeOf(font, static_cast<std::uint16_t>(last + 1));
      const std::uint32_t expected = value + (last + 1 - code);
      if (!known(next) || next.count != 1 || *next.values != expected || expected >> 8 != value >> 8 ||
          published(next).size() != 1)
        break;
      ++last;
    }
    if (!block) block.emplace(text, "bfrange");
    append(text, code > 0xFF || font.codeLength[code] != 1 ? "<%04x> <%04x>" : "<%02x> <%02x>",
           unsigned{code}, last);
    text->append(" <");
    for (const char16_t letter : letters) append(text, "%04x", unsigned{letter});
    text->append(">\r");
    block->entry();
    any = true;
    written = last + 1;
    if (block->count() == kBlock) {
      block->end();
      block.reset();
    }
  });
  if (block) block->end();
  return any;
}

}  // namespace

std::int32_t ParseToUnicodeText(StmReadProc read, void* context, _t_FTFontData* font, CMapBudget* budget) {
  const auto tokenizer = CreateStmTokenizer(read, context);
  _t_StmToken token;
  std::int32_t mappings = 0;
  const auto store = [&](std::uint32_t code, const std::string& bytes) {
    if (budget->stores-- <= 0) return false;
    AddUniBytes(font, static_cast<std::uint16_t>(code), reinterpret_cast<const std::uint8_t*>(bytes.data()),
                static_cast<std::int32_t>(bytes.size()));
    ++mappings;
    return true;
  };
  enum { kOutside, kCharCode, kCharText, kRangeLow, kRangeHigh, kRangeText, kRangeList } state = kOutside;
  std::uint32_t low = 0;
  std::uint32_t high = 0;
  while (budget->stores > 0 && tokenizer && NextStmToken(tokenizer.get(), &token) == kStmOk) {
    if (token.kind == kStmOperator && (token.text == "endbfchar" || token.text == "endbfrange")) {
      state = kOutside;
    } else if (state == kOutside) {
      if (token.kind != kStmOperator) continue;
      if (token.text == "beginbfchar") state = kCharCode;
      if (token.text == "beginbfrange") state = kRangeLow;
    } else if (token.kind == kStmArrayOpen && state == kRangeText) {
      state = kRangeList;
    } else if (token.kind == kStmArrayClose && state == kRangeList) {
      state = kRangeLow;
    } else if (token.kind == kStmString) {
      switch (state) {
        case kCharCode:
          low = codeOf(token.text);
          state = kCharText;
          break;
        case kCharText:
          store(low, token.text);
          state = kCharCode;
          break;
        case kRangeLow:
          low = codeOf(token.text);
          state = kRangeHigh;
          break;
        case kRangeHigh:
          high = codeOf(token.text);
          state = kRangeText;
          break;
        case kRangeText:
          for (std::uint32_t code = low; code <= high && store(code, token.text); ++code) {
            AdvanceRangeText(token.text);
          }
          state = kRangeLow;
          break;
        case kRangeList:
          store(low++, token.text);
          break;
        case kOutside:
          break;
      }
    }
  }
  return mappings;
}

std::int32_t ParseToUnicodeStream(ObxObj stream, _t_FTFontData* font, CMapBudget* budget, std::int32_t* err) {
  std::int32_t mappings = 0;
  const ObxObj base = HostDictGet(HostStreamGetDict(stream), FT_UseCMap_K);
  if (hostIs(base, kHostName)) {
    *err = kFontUnsupportedType0;
    return 0;
  }
  if (hostIs(base, kHostStreamObj) && budget->references-- > 0) {
    mappings = ParseToUnicodeStream(base, font, budget, err);
    if (*err < 0) return mappings;
  }
  const OpenStream open(HostStreamOpenDecoded(stream, kHostStreamDecoded));
  return mappings + ParseToUnicodeText(&StmHostStreamRead, open.get(), font, budget);
}

void ReadToUnicode(ObxObj fontDict, _t_FTTempFontData*, _t_FTFontData* font, std::int32_t* err) {
  const ObxObj map = HostDictGet(fontDict, FT_ToUnicode_K);
  if (hostIs(map, kHostName)) {
    *err = kFontUnsupportedType0;
    font->unicodeIncomplete = false;
    return;
  }
  if (!hostIs(map, kHostStreamObj)) return;
  CMapBudget budget;
  const std::int32_t mappings = ParseToUnicodeStream(map, font, &budget, err);
  // A collection knows thousands of characters that the font never shows.
  std::int32_t withText = 0;
  eachCode(*font, [&](std::uint16_t code) {
    withText += font->unicode.entries[code].set && known(unicodeOf(*font, code));
  });
  font->unicodeIncomplete = withText > mappings;
  font->hasOwnMap = !font->singleByte && mappings > 0;
}

bool HasReadableGlyphs(const _t_FTFontData& font) {
  if (!font.singleByte) return font.hasOwnMap;
  std::int32_t more = 0;
  for (std::uint32_t code = font.firstCode; code <= font.lastCode; ++code) {
    if (known(unicodeOf(font, static_cast<std::uint16_t>(code))))
      ++more;
    else if (std::strcmp(font.glyphs[code].name, ".notdef") != 0)
      --more;
  }
  return more > 0;
}

std::string ToUnicodeText(const _t_FTFontData& font) {
  const std::string name = escapedName(font.baseFontName);
  std::string text =
      "/CIDInit /ProcSet findresource begin\r12 dict begin\rbegincmap\r/CIDSystemInfo <<\r/Registry (" +
      name + "+0) def\r/Ordering (T1UV) def\r/Supplement 0 def\r>> def\r/CMapName /" + name + "+0 def\r";
  writeCodeSpace(font, &text);
  if (!writeMappings(font, &text)) return {};
  text += "endcmap\rCMapName currentdict /CMap defineresource pop\rend end\r\r";
  return text;
}

void SetCodeText(_t_FTFontData* font, std::uint16_t code, const std::uint16_t* values, std::int32_t count) {
  if (font) AddUniUns16(font, code, values, count);
}

bool HasToUni(_t_FTFontData* font, _t_FTData* document) {
  if (!font || !document || font->unicodeIncomplete) return false;
  bool has = false;
  const std::int32_t code =
      hostTry([&] { has = hostIs(HostDictGet(font->dict, FT_ToUnicode_K), kHostStreamObj); });
  return code == 0 && has;
}

bool WriteToUni(_t_FTFontData* font, _t_FTData* document) {
  if (!font && document) font = document->current;
  if (!font || !document || font->firstCode > font->lastCode) return false;
  return hostTry([&] {
           const std::string text = ToUnicodeText(*font);
           if (text.empty()) return;
           // The zero byte after the text belongs to the stream.
           const ObxObj stream =
               CharToStream(HostObjGetDoc(font->dict), reinterpret_cast<const std::uint8_t*>(text.c_str()),
                            static_cast<std::int32_t>(text.size()) + 1, true);
           HostDictPut(font->dict, FT_ToUnicode_K, stream);
         }) == 0;
}
