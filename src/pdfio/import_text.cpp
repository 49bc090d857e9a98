// Runs of characters of the page become text runs: their state and place, their font, their text.

#include <algorithm>
#include <cmath>
#include <cwctype>
#include <iterator>
#include <string>
#include <utility>

#include "fonts/font_lib.h"
#include "foundation/win_ansi.h"
#include "host/atoms.h"
#include "model/clip.h"
#include "model/obj_iter.h"
#include "model/text_run.h"
#include "pdfio/fixed.h"
#include "pdfio/pdf_data.h"
#include "run/quor_utils.h"
#include "run/session.h"

namespace {

/// The tables of codes, and the digits that count characters, take no more of one code.
constexpr uint32_t kMostNarrow = 7;
constexpr float kUnitsPerPoint = 600.0f / 72;

float Number(HostFixed value) { return static_cast<float>(value) / kHostFixedOne; }
int32_t Rounded(float value) { return zqClampCoord(double{value} + 0.5); }
int32_t Sum(int64_t a, int64_t b) { return zqClampCoord(a + b); }

/// zqTmpStr takes the length 0 for "all".
template <class T>
void Store(const std::vector<T>& from, zqTmpStr<T>* to) {
  if (to == nullptr) return;
  to->Clear();
  if (!from.empty()) to->CopyStr(from.data(), static_cast<int32_t>(from.size()));
}

HostTextState TextStateOf(HostElem text, int32_t run) {
  HostTextState state{};
  HostTextElemGetTextState(text, kHostByRun, run, &state, sizeof state);
  if ((state.flags & kHostCharSpacing) == 0) state.charSpacing = 0;
  if ((state.flags & kHostWordSpacing) == 0) state.wordSpacing = 0;
  if ((state.flags & kHostRenderMode) == 0) state.renderMode = 0;
  return state;
}

/// The sides between which a line of this orientation runs, and which way.
struct Line {
  int32_t zqRect::*start;
  int32_t zqRect::*end;
  int32_t sign;
};
constexpr Line kLines[] = {{&zqRect::left, &zqRect::right, 1},
                           {&zqRect::bottom, &zqRect::top, -1},
                           {&zqRect::right, &zqRect::left, -1},
                           {&zqRect::top, &zqRect::bottom, 1}};

bool IsQuarterTurn(zqOrientation o) { return o >= zqOrientUpright && o <= zqOrientCW; }

/// A character's box reaches to the next character; this takes away the spacing, which is given in ems and in
/// engine units. A very negative one has turned the box round, or left nothing of it.
void TakeSpacing(zqRect& r, zqOrientation orientation, float ems, int32_t units) {
  if (!IsQuarterTurn(orientation) || (ems > -1 && units == 0)) return;
  const Line& line = kLines[orientation];
  int32_t &start = r.*line.start, &end = r.*line.end;
  if (ems > -1) {
    end = Sum(end, -int64_t{line.sign} * units);
  } else if (ems > -100) {
    const int32_t before = start;
    start = end;
    end = Sum(before, -int64_t{line.sign} * units);
  } else {
    const int32_t at = end > 0 ? end : start;
    const int32_t size = orientation % 2 == 0 ? r.Height() : r.Width();
    start = line.sign > 0 ? at : Sum(at, size);
    end = line.sign > 0 ? Sum(at, size) : at;
  }
}

void KeepVisible(zqRect& r) {
  if (r.right <= r.left) r.right = Sum(r.left, 1);
  if (r.bottom <= r.top) r.bottom = Sum(r.top, 1);
}

/// One of count equal parts, in the order in which they are read.
zqRect Part(const zqRect& r, zqOrientation orientation, int32_t index, int32_t count) {
  zqRect part = r;
  if (count < 2 || !IsQuarterTurn(orientation)) return part;
  const Line& line = kLines[orientation];
  const auto at = [&](int64_t i) {
    return zqClampCoord(r.*line.start + (int64_t{r.*line.end} - r.*line.start) * i / count);
  };
  part.*line.start = at(index);
  part.*line.end = at(index + 1);
  KeepVisible(part);
  return part;
}

/// Makes slanted ends of a box upright where they cross the baseline.
void Straighten(HostQuad& quad, HostElem text, int32_t run, bool alongH, HostMatrix& matrix, bool& known) {
  const auto straighten = [&](HostPoint& a, HostPoint& b) {
    if (a.h == b.h || a.v == b.v) return;
    if (!known) HostTextElemGetMatrix(text, kHostByRun, run, &matrix);
    known = true;
    const auto cross = [](HostFixed at, HostFixed a1, HostFixed a2, HostFixed b1, HostFixed b2) {
      const HostFixed share = ZQFixedDiv(Sum(at, -int64_t{a1}), Sum(a2, -int64_t{a1}));
      return Sum(b1, ZQFixedMul(share, Sum(b2, -int64_t{b1})));
    };
    if (alongH) {
      a.h = b.h = cross(matrix.v, b.v, a.v, b.h, a.h);
    } else {
      a.v = b.v = cross(matrix.h, b.h, a.h, b.v, a.v);
    }
  };
  // The corners may be named as the letter stands, or as the page does. Its ends run across the line.
  const HostPoint &top = quad.topLeft, &bottom = quad.bottomLeft;
  const bool isUpright = std::abs(int64_t{top.v} - bottom.v) > std::abs(int64_t{top.h} - bottom.h);
  const bool areEnds = isUpright == alongH;
  straighten(quad.topLeft, areEnds ? quad.bottomLeft : quad.topRight);
  straighten(areEnds ? quad.topRight : quad.bottomLeft, quad.bottomRight);
}

/// A font of drawings may have its glyphs upside down, and is mirrored to set them right.
bool IsMirrored(HostElem text, int32_t run, const zqFontAttrsStruct* font) {
  if (font == nullptr || font->host.top < font->host.bottom) return false;
  HostMatrix m{};
  HostTextElemGetMatrix(text, kHostByRun, run, &m);
  return int64_t{m.a} * m.d < int64_t{m.b} * m.c;
}

/// The glyphs of a Type 3 font are drawings of any size. Most are made for the text size, as in other fonts.
/// Those that are measured in the dots of a printer are as large as their letters tell; the font's box, which
/// is as wide as the widest glyph in use, serves where there are no Latin letters.
float GlyphScale(const zqFontAttrsStruct& font) {
  constexpr float kUsual = 2;  // wide and narrow faces at their text size
  if (font.host.type != SL_Atoms::Type3_K) return 1;
  const float letters = LetterScale(*font.program);
  const float scale =
      letters > 0 ? letters : static_cast<float>(std::abs(int64_t{font.host.right} - font.host.left)) / 1000;
  return scale == 0 || (scale * kUsual > 1 && scale < kUsual) ? 1 : scale;
}

/// A text face that also has signs for mathematics, which hang down, has a box far deeper than high. Its
/// letters stand on their line all the same: only fonts of signs, and drawings, hang as a whole.
void KeepLettersOnLine(zqFontAttrsStruct& font) {
  HostFontAttrs& host = font.host;
  const bool hangs = 2 * int64_t{host.top} + host.bottom < 0 && host.type != SL_Atoms::Type3_K;
  if (hangs && HasLettersOrDigits(*font.program)) host.bottom = host.descent;
}

/// The box of a font has room for accents over its capitals, from which the height of a letter is measured.
/// That of a Type 3 font, as browsers make them of other fonts, holds the letters in use alone; but they tell
/// how high the capitals are, some with the sign of a depth.
void GiveRoomForAccents(HostFontAttrs& host) {
  constexpr int32_t kHalfSize = 500, kWholeSize = 1000;
  const int32_t capital = std::abs(host.capHeight);
  if (host.type != SL_Atoms::Type3_K || host.top <= 0 || capital <= kHalfSize || capital >= kWholeSize)
    return;
  const float share = zqTextRun::GetExactPosition(zqCharHigh, 1, 0);
  host.top = std::max(host.top, static_cast<int32_t>(static_cast<float>(capital) / share));
}

}  // namespace

bool zqPDFData::GetTextRunData(zqTextRun* run, HostElem text, int32_t runIndex, int32_t first, int32_t last) {
  if (run == nullptr || m_session == nullptr) return false;
  if (run->m_loaded) return true;
  if (runIndex < 0 || first < 0 || last < first) return false;
  return GetTextState(run, text, runIndex) && GetTextScale(run, text, runIndex) &&
         GetTextFont(run, text, runIndex) && GetTextBuffer(run, text, first, last) &&
         GetTextWritingMode(run, text, runIndex) && GetTextRects(run, text, runIndex, first, last);
}

bool zqPDFData::GetTextState(zqTextRun* run, HostElem text, int32_t runIndex) {
  const HostTextState state = TextStateOf(text, runIndex);
  run->m_charSpacing = Number(state.charSpacing);
  run->m_wordSpacing = Number(state.wordSpacing);
  run->m_visible = state.renderMode != kHostInvisibleText;
  HostGState graphics{};
  HostTextElemGetGState(text, kHostByRun, runIndex, &graphics, sizeof graphics);
  const int32_t mode = state.renderMode;
  SetColor(run, graphics, mode == 0 || mode == 2, mode == 1 || mode == 2);
  // Programs without a bold font stroke the letters in their own colour.
  const bool isBold = mode == 2 && graphics.lineWidth > 0 && run->m_fillColor == run->m_strokeColor;
  run->m_fontIndex = isBold ? zqTextRun::kDrawnBold : 0;
  return true;
}

bool zqPDFData::GetTextScale(zqTextRun* run, HostElem text, int32_t runIndex) {
  HostMatrix m{};
  HostTextElemGetMatrix(text, kHostByRun, runIndex, &m);
  run->m_baseline = PDFtoCSC(HostPoint{m.h, m.v});

  const float a = Number(m.a), b = Number(m.b), c = Number(m.c), d = Number(m.d);
  float angle = std::atan2(b, a), slant = std::atan2(c, d);
  ConvertAngle(angle);
  ConvertAngle(slant);
  run->m_angle = angle;
  run->m_angleSum = angle + slant;
  // Sizes are held against distances on the page everywhere, so on a page that was scaled down they shrink
  // with it.
  const float factor = Number(m_factor);
  run->m_hScale = std::sqrt(a * a + b * b) / factor;
  run->m_vScale = std::sqrt(c * c + d * d) / factor;
  return true;
}

uint32_t zqPDFData::GetFontId(HostFont contentFont) {
  zqDocSession& fonts = m_session->m_doc;
  zqFontAttrsStruct record;
  record.contentFont = contentFont;
  HostFontGetObj(record.contentFont, &record.fontDict);
  if (const uint32_t known = fonts.CheckFontCache(&record)) return known;

  HostFontGetAttrs(record.contentFont, &record.host, sizeof record.host);
  const bool triedBefore = fonts.GetPDEFont(record.fontDict) != nullptr;
  if (!ProcessPDEFont(record, true)) return 0;
  // The session keeps the font of the first try, but not what each further one takes.
  const auto refuse = [&] {
    if (triedBefore && record.editFont != record.contentFont) HostElemRelease(record.editFont);
    return 0u;
  };
  int32_t error = 0;
  // New codes and texts go into the dictionary that the written page will use.
  if (!HostGuarded([&] {
        record.program =
            FontedTextSetFontEx(m_doc, m_fontData, record.editDict, record.host.name, &error, nullptr);
      })) {
    return refuse();
  }
  if (record.program == nullptr) {
    // The rest of the page may be known.
    record.program = FontedTextUnreadFont(m_fontData, record.editDict, error);
    record.modifiable = false;
    if (record.program == nullptr) return refuse();
  }
  const uint32_t id = fonts.AddToFontCache(&record);
  zqFontAttrsStruct* const font = fonts.CheckFontCache(id);
  if (font == nullptr) return id;
  HostGuarded([&] { font->isBoldWithoutName = IsBoldWithoutName(*font->program); });
  KeepLettersOnLine(*font);
  GiveRoomForAccents(font->host);
  if (WidthOfLetters(*font->program) > 0) font->host.flags |= kHostFontFixedPitch;
  if (font->host.type == SL_Atoms::Type0_K) return id;
  font->glyphScale = GlyphScale(*font);

  zqTmpStr<wchar_t> wide;
  zqTmpStr<char> narrow;
  for (int32_t code = 0; code < 256; ++code) {
    const auto byte = static_cast<uint8_t>(code);
    if (!Translate(*font, &byte, 1, wide, narrow, nullptr, nullptr, nullptr) ||
        !fonts.SetCharEncoding(id, byte, wide, narrow)) {
      return 0;
    }
  }
  return id;
}

bool zqPDFData::GetTextFont(zqTextRun* run, HostElem text, int32_t runIndex) {
  const HostFont contentFont = HostTextElemGetFont(text, kHostByRun, runIndex);
  if (m_last.fontId == 0 || contentFont != m_last.font) {
    m_last.fontId = 0;
    m_last.fontId = GetFontId(contentFont);
    m_last.font = contentFont;
  }
  const uint32_t id = m_last.fontId;
  zqFontAttrsStruct* const font = m_session->m_doc.CheckFontCache(id);
  if (font == nullptr) return false;

  run->m_fixedPitch = (font->host.flags & kHostFontFixedPitch) != 0;
  run->m_fontId = id;
  run->m_fontIndex |= font->effectiveIndex | (font->isBoldWithoutName ? zqTextRun::kDrawnBold : 0);
  run->m_hSize = run->m_hScale * font->glyphScale;
  // Programs that have no italics slant letters, which makes them no larger.
  run->m_vSize = run->m_vScale * font->glyphScale * std::abs(std::cos(run->m_angleSum));
  return true;
}

bool zqPDFData::GetTextBuffer(zqTextRun* run, HostElem text, int32_t first, int32_t last) {
  const int32_t runIndex = HostTextElemGetRunForChar(text, first);
  if (text != m_last.text || runIndex != m_last.run) {
    m_last.text = nullptr;
    const int32_t size = HostTextElemGetNumChars(text, kHostByRun, runIndex);
    if (size < 0) return false;
    m_codes.resize(static_cast<size_t>(size));
    if (HostTextElemGetText(text, kHostByRun, runIndex, reinterpret_cast<char*>(m_codes.data())) != size)
      return false;
    m_last.text = text;
    m_last.run = runIndex;
  }
  zqFontAttrsStruct* const font = m_session->m_doc.CheckFontCache(run->m_fontId);
  if (font == nullptr) return false;

  const int32_t start = HostTextElemGetCharOffset(text, runIndex);
  int64_t from = 0, length = 0;
  if (font->codes != nullptr) {
    from = int64_t{first} - start;
    length = int64_t{last} - first + 1;
  } else {
    for (int32_t i = start; i <= last; ++i)
      (i < first ? from : length) += HostTextElemGetNumChars(text, kHostByChar, i);
  }
  if (from < 0 || length < 0 || from + length > static_cast<int64_t>(m_codes.size())) return false;
  const uint8_t* const codes = m_codes.data() + from;

  zqTmpStr<char>& narrow = run->m_text;
  if (font->codes != nullptr) {
    m_texts.Clear();
    for (int64_t i = 0; i < length; ++i) {
      m_texts.Add(1, font->codes->wide[codes[i]], font->codes->narrow[codes[i]]);
    }
    Store(m_texts.wide, &run->m_unicode);
    Store(m_texts.narrow, &narrow);
    Store(m_texts.wideCounts, &run->m_codeUnicodeCounts);
    Store(m_texts.narrowCounts, &run->m_codeTextCounts);
    Store(m_texts.byteCounts, &run->m_codeByteCounts);
  } else if (!Translate(*font, codes, static_cast<int32_t>(length), run->m_unicode, narrow,
                        &run->m_codeUnicodeCounts, &run->m_codeTextCounts, &run->m_codeByteCounts)) {
    return false;
  }
  run->SetModified(true);

  run->DeleteBytes();
  std::copy_n(codes, length, run->AllocateBytes(static_cast<int32_t>(length)));
  // Of a shape that is only stroked, the outline shows.
  if (!run->m_fillColor.IsSet() && run->m_strokeColor.IsSet()) {
    narrow.Replace('\x7F', '\x8F');
    narrow.Replace('\x95', '\x81');
  }
  const int32_t size = narrow.length();
  const auto blanks = [&](bool fromEnd) {
    int32_t n = 0;
    while (n < size && narrow[fromEnd ? size - 1 - n : n] == ' ') ++n;
    return n;
  };
  run->m_trailBlanks = blanks(true);
  run->m_leadBlanks = run->m_trailBlanks < size ? blanks(false) : 0;
  run->m_contentChars = size - run->m_leadBlanks - run->m_trailBlanks;
  return true;
}

bool zqPDFData::Translate(zqFontAttrsStruct& font, const uint8_t* codes, int32_t length,
                          zqTmpStr<wchar_t>& wide, zqTmpStr<char>& narrow, zqTmpStr<char>* unicodeCounts,
                          zqTmpStr<char>* narrowCounts, zqTmpStr<char>* byteCounts) {
  m_texts.Clear();
  bool read = true;
  const auto translate = [&] {
    const bool pictures = IsWingdings(font);
    const zqRecognitionMode mode = m_session != nullptr ? m_session->m_process.m_mode : zqModeTag;
    const bool wantsFields = mode == zqModeFindFields || mode == zqModeOrderFields;
    while (length > 0) {
      uint16_t code = 0, values[8] = {};
      int32_t numCodes = 0, count = 0;
      const int32_t used = StringToCharCode(font.program, m_fontData, codes, length, &code, 1, &numCodes);
      read = used > 0 && numCodes > 0 &&
             CharCodeToUnicode(font.program, m_fontData, &code, numCodes, values, 8, &count) == numCodes;
      if (!read) return;
      if (count == 1 && (pictures || IsStandInForWingdings(font, values[0]) ||
                         (wantsFields && IsBoxWithoutName(font, values[0])))) {
        // Their blanks part words like any others, and programs write their arrow for a typed "-->".
        if (std::iswspace(values[0]) == 0 && values[0] != 0x2192)
          values[0] = wantsFields ? BoxOfWingdings(font, code, used, values[0]) : 0x2022;
      } else if (count == 1) {
        for (int32_t i = 0; i < zqSpecialCount; ++i) {
          uint16_t special = 0;
          GetGlyphCodeAndName(i, special);
          auto& known = font.specialCodes[static_cast<size_t>(i)];
          if (known != 0 || special != values[0]) continue;
          // Subsets keep the codes of characters that they left out, without a width; written, they would
          // show the font's sign for a missing glyph.
          HostFixed advance[2] = {};
          CharCodeToDisplacement(font.program, m_fontData, &code, 1, advance);
          if (advance[0] == 0 && advance[1] == 0) continue;
          known = code;
          font.specialCreated[static_cast<size_t>(i)] = false;
        }
      }

      uint32_t narrowCount = 0;
      wchar_t characters[std::size(values) + 1] = {};
      char pieces[4 * std::size(values) + 1] = {};
      for (int32_t i = 0; i < count; ++i) {
        characters[i] = values[i] != 0 ? values[i] : 0xFFFD;
        unsigned int piece = 0;
        UnicodeCharToWinAnsiStr(characters[i], pieces + narrowCount, piece);
        narrowCount += piece;
      }
      pieces[std::min(narrowCount, kMostNarrow)] = '\0';
      m_texts.Add(used, characters, pieces);
      codes += used;
      length -= used;
    }
  };
  if (!HostGuarded(translate)) {
    m_fontError = 53 - kFontHostError;
    m_fontErrorName.clear();
    read = false;
  }
  Store(m_texts.wide, &wide);
  Store(m_texts.narrow, &narrow);
  Store(m_texts.wideCounts, unicodeCounts);
  Store(m_texts.narrowCounts, narrowCounts);
  Store(m_texts.byteCounts, byteCounts);
  return read;
}

bool zqPDFData::IsMostlyUnread(zqCSO& page) {
  int64_t known = 0, unread = 0;
  const zqFontAttrsStruct* odd = nullptr;
  zqObjBag_It<zqCSO> runs(page, zqTypeTextRun);
  while (const auto* run = static_cast<const zqTextRun*>(runs++)) {
    const zqFontAttrsStruct* const font = m_session->m_doc.CheckFontCache(run->m_fontId);
    const bool isOdd = font != nullptr && FontedTextErrorOf(font->program) != kFontOk;
    (isOdd ? unread : known) += run->m_contentChars;
    if (isOdd) odd = font;
  }
  if (unread <= known) return false;
  m_fontError = 53 - FontedTextErrorOf(odd->program);
  m_fontErrorName = HostAtomGetString(odd->host.name);
  return true;
}

void zqPDFData::CodeTexts::Clear() {
  wide.clear();
  for (auto* texts : {&narrow, &wideCounts, &narrowCounts, &byteCounts}) texts->clear();
}

void zqPDFData::CodeTexts::Add(int32_t bytes, const wchar_t* wideText, const char* narrowText) {
  const auto append = [](auto& text, auto* characters) {
    char count = '0';
    for (; *characters != 0; ++characters, ++count) text.push_back(*characters);
    return count;
  };
  wideCounts.push_back(append(wide, wideText));
  narrowCounts.push_back(append(narrow, narrowText));
  byteCounts.push_back(static_cast<char>('0' + bytes));
}

const char* zqPDFData::GetGlyphCodeAndName(int32_t special, uint16_t& value) {
  static constexpr std::pair<uint16_t, const char*> kSpecials[] = {
      {0x20, "space"}, {0xAD, "hyphen"}, {0x0A, "space"}, {0x09, "space"}};
  static_assert(std::size(kSpecials) == zqSpecialCount);
  if (special < 0 || special >= zqSpecialCount) return nullptr;
  value = kSpecials[special].first;
  return kSpecials[special].second;
}

bool zqPDFData::GetTextWritingMode(zqTextRun* run, HostElem text, int32_t runIndex) {
  const uint32_t kinds = run->CalculateGlyphTypes();
  const zqFontAttrsStruct* const font = m_session->m_doc.CheckFontCache(run->m_fontId);
  if (font == nullptr) return false;
  const bool vertical = font->host.vertical != 0;
  HostPoint advance{};
  HostTextElemGetWritingMode(text, kHostByRun, runIndex, &advance);
  const bool right = !vertical && advance.h > 0, left = !vertical && advance.h < 0;
  run->m_advance = ((m_mirrored ? left : right) ? zqAdvanceRight : 0u) |
                   ((m_mirrored ? right : left) ? zqAdvanceLeft : 0u) |
                   (vertical && advance.v < 0 ? zqAdvanceDown : 0u) |
                   (vertical && advance.v > 0 ? zqAdvanceUp : 0u);

  const auto has = [kinds](uint32_t mask) { return (kinds & mask) != 0; };
  zqWritingMode mode = zqWriteHorz;
  if (has(zqGlyphRightToLeft) + has(zqGlyphsFarEast) + has(zqGlyphMongolian) >= 2) {
    mode = zqWriteMixed;
  } else if (has(zqGlyphLetter | zqGlyphIndic | zqGlyphEthiopic)) {
    mode = zqWriteLrTb;
  } else if (has(zqGlyphRightToLeft)) {
    mode = zqWriteRlTb;
    if (right) run->m_reversedChars = true;
  } else if (left) {
    mode = zqWriteRlTb;
  } else if (right) {
    mode = zqWriteLrTb;
  } else if (has(zqGlyphsFarEast)) {
    mode = zqWriteTbRl;
  } else if (has(zqGlyphMongolian)) {
    mode = zqWriteTbLr;
  } else if (vertical) {
    mode = advance.v < 0 ? zqWriteVert : zqWriteOther;
  }
  run->SetWritingMode(mode, true);
  return true;
}

/// The brackets and sums of mathematics stand on no line: they hang, and their middle is that of the line.
void zqPDFData::HangSigns(zqTextRun& run, int32_t origin) const {
  constexpr int32_t kMiddle = 250;  // of a line, over it, in thousandths of the text size
  const zqFontAttrsStruct* const font = m_session->m_doc.CheckFontCache(run.m_fontId);
  if (font == nullptr || font->program == nullptr || run.m_numBytes != run.m_text.length()) return;
  const auto down = [&](int32_t thousandths) {
    return zqClampCoord(origin + double{run.m_vScale} * kUnitsPerPoint * thousandths / 1000);
  };
  for (int32_t i = 0; i < run.m_numBytes; ++i) {
    const int32_t depth = HangingDepth(*font->program, run.m_bytes[static_cast<size_t>(i)]);
    zqRect& r = run.m_charRects[static_cast<size_t>(i)];
    // Where all signs of a font hang, its box has no height over the line.
    if (depth == 0 || r.left >= r.right) continue;
    r.top = origin;
    r.bottom = down(depth);
    run.m_baseline.y = down(depth / 2 + kMiddle);
  }
}

/// How high a character stands in its box is a guess. The clip knows better where it lies in the box and
/// beside the guess: some programs cut one to the ink of every hyphen.
bool IsClippedToInk(const zqTextRun& run, const zqRect& box, const zqRect& characters) {
  const auto* const clip = zqClipOf(run);
  return clip != nullptr && characters.CommonArea(clip->rect) == 0 &&
         2 * box.CommonArea(clip->rect) > clip->rect.Area();
}

/// Where most letters end. Some, as "g", reach below their line, and blanks are a unit high at most.
int32_t CommonEnd(const std::vector<zqRect>& letters, int32_t otherwise) {
  std::vector<int32_t> ends;
  for (const zqRect& letter : letters)
    if (letter.Height() > 1) ends.push_back(letter.bottom);
  if (ends.empty()) return otherwise;
  const auto middle = ends.begin() + static_cast<std::ptrdiff_t>(ends.size() / 2);
  std::nth_element(ends.begin(), middle, ends.end());
  return *middle;
}

bool zqPDFData::GetTextRects(zqTextRun* run, HostElem text, int32_t runIndex, int32_t first, int32_t last) {
  const int32_t length = run->m_text.length();
  zqRect* const rects = run->AllocateRects(length);
  const zqOrientation orientation = run->Orientation(false);
  const zqWritingMode mode = run->EffectiveWritingMode();
  // Spacing belongs to the text space, which a font of drawings does not change.
  const int32_t spacing = Rounded(run->m_hScale * kUnitsPerPoint * run->m_charSpacing);
  // The boxes are those of the page as it lies in the file.
  const bool alongH = (orientation + m_rotation / 90) % 2 == 0;

  // In the mirror the characters follow each other against the orientation.
  const auto follows =
      m_mirrored && IsQuarterTurn(orientation) ? zqOrientation((orientation + 2) % 4) : orientation;

  GetClip(run, text);
  zqRect all;
  HostMatrix matrix{};
  bool matrixKnown = false;
  int32_t stored = 0;
  for (int32_t i = first; i <= last; ++i) {
    HostQuad quad{};
    HostTextElemGetBBox(text, kHostByChar, i, &quad);
    if (IsQuarterTurn(orientation)) Straighten(quad, text, runIndex, alongH, matrix, matrixKnown);
    zqRect r = PDFtoCSC(quad);
    TakeSpacing(r, follows, run->m_charSpacing, spacing);
    KeepVisible(r);
    const int32_t code = i - first;
    if (rects != nullptr && code < run->m_codeTextCounts.length()) {
      const int32_t parts = std::min(run->m_codeTextCounts[code] - '0', length - stored);
      for (int32_t k = 0; k < parts; ++k) rects[stored++] = Part(r, follows, k, parts);
    }
    all.Enclose(r);
  }

  if (rects != nullptr) {
    if (run->m_leadBlanks > 0) {
      const zqRect &begin = rects[0], &letter = rects[run->m_leadBlanks];
      const auto move = [&](int32_t& coord, int32_t zqRect::*side) {
        coord = zqClampCoord(int64_t{coord} + letter.*side - begin.*side);
      };
      switch (mode) {
        case zqWriteLrTb:
        case zqWriteLrBt:
          move(run->m_baseline.x, &zqRect::left);
          break;
        case zqWriteRlBt:
        case zqWriteRlTb:
          move(run->m_baseline.x, &zqRect::right);
          break;
        case zqWriteTbRl:
        case zqWriteTbLr:
          move(run->m_baseline.y, &zqRect::top);
          break;
        case zqWriteBtLr:
        case zqWriteBtRl:
          move(run->m_baseline.y, &zqRect::bottom);
          break;
        default:
          move(run->m_baseline.x, &zqRect::left);
          move(run->m_baseline.y, &zqRect::top);
      }
    }
    run->CheckForInvalidCharRects();
    const std::vector<zqRect> boxes(rects, rects + stored);
    // Fitting the boxes to the letters would put those of mirrored text on the wrong side of their line.
    const zqFontAttrsStruct* const font = m_session->m_doc.CheckFontCache(run->m_fontId);
    const int32_t origin = run->m_baseline.y;
    if (!IsMirrored(text, runIndex, font)) {
      run->GetCharacterExtents(nullptr, nullptr, true);
    } else if (font->host.type == SL_Atoms::Type3_K && orientation == zqOrientUpright) {
      run->m_baseline.y = CommonEnd(boxes, all.bottom);  // its drawings may begin anywhere
    }
    if (orientation == zqOrientUpright) HangSigns(*run, origin);
    zqRect characters;
    for (int32_t i = 0; i < stored; ++i) characters.Enclose(rects[i]);
    if (characters.IsValid() && IsClippedToInk(*run, all, characters)) {
      std::copy(boxes.begin(), boxes.end(), rects);
    } else if (characters.IsValid()) {
      all = characters;
    }
  }
  KeepVisible(all);
  run->SetRect(all, zqPathBothClipped);
  run->SetOutline(all, zqPathBothClipped);
  return true;
}

bool zqPDFData::GetTextSpaceWidth(zqTextRun* run) {
  if (m_session == nullptr) return false;
  float width = 0;
  if (!run->m_loaded) {
    const zqFontAttrsStruct* const font = m_session->m_doc.CheckFontCache(run->m_fontId);
    if (font != nullptr && font->spaceWidth != 0) {
      width = run->m_hSize * kUnitsPerPoint * static_cast<float>(font->spaceWidth) / 1000;
    } else if (const int32_t length = run->m_text.length(); length > 0) {
      // The average letter has to do.
      width = (std::abs(std::cos(run->m_angle)) * static_cast<float>(run->m_visRect.Width()) +
               std::abs(std::sin(run->m_angle)) * static_cast<float>(run->m_visRect.Height())) /
              static_cast<float>(length);
    }
  }
  run->m_spaceWidth = Rounded(width);
  return true;
}
