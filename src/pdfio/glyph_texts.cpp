// Marked content may say what its glyphs stand for. Letters of some scripts change their places and shapes
// when they are drawn, and one glyph may stand for several, so their fonts tell nonsense, and many readers
// heed only the fonts. A copy of the font, with the same glyphs and other texts, tells all readers the same.

#include <algorithm>
#include <cwctype>
#include <map>
#include <string>
#include <vector>

#include "fonts/font_lib.h"
#include "foundation/letter_case.h"
#include "model/page_element.h"
#include "model/text_run.h"
#include "pdfio/pdf_data.h"
#include "run/session.h"

namespace {

using Codes = std::vector<uint16_t>;
using Texts = std::map<uint16_t, std::u16string>;

/// A character that readers skip.
constexpr char16_t kNothing = 0xAD;

constexpr size_t kMostLetters = 7;  ///< that a code may stand for

/// The letters of the text, one for each code and the rest for the last. Empty where a code would need two
/// texts.
Texts Share(const Codes& codes, std::u16string_view text) {
  Texts shares;
  for (size_t i = 0; i < codes.size(); ++i) {
    std::u16string share(1, kNothing);
    if (!text.empty()) {
      const bool isPair = text.size() > 1 && (text[0] & 0xFC00) == 0xD800;  // one letter in two halves
      share = text.substr(0, i + 1 == codes.size() ? text.npos : isPair ? 2 : 1);
      text.remove_prefix(share.size());
    }
    if (share.size() > kMostLetters || shares.try_emplace(codes[i], share).first->second != share) return {};
  }
  return shares;
}

bool GoTogether(const Texts& known, const Texts& added) {
  return std::all_of(added.begin(), added.end(), [&](const auto& entry) {
    const auto at = known.find(entry.first);
    return at == known.end() || at->second == entry.second;
  });
}

/// To one with the same glyphs and codes.
void ChangeFont(const VylPDEObj& element, HostFont font) {
  const HostElem text = element.m_element;
  const bool whole = element.m_first == -1;
  const int32_t last = whole ? HostTextElemGetNumRuns(text) - 1 : element.m_last;
  for (int32_t run = whole ? 0 : element.m_first; run <= last; ++run) {
    HostGState state{};
    HostTextElemGetGState(text, kHostByRun, run, &state, sizeof state);
    HostTextState textState{};
    HostTextElemGetTextState(text, kHostByRun, run, &textState, sizeof textState);
    HostMatrix matrix{}, second{};
    HostTextElemGetMatrix(text, kHostByRun, run, &matrix);
    HostTextElemGetTextMatrix(text, kHostByRun, run, &second);
    std::string codes(static_cast<size_t>(HostTextElemGetText(text, kHostByRun, run, nullptr)), '\0');
    if (codes.empty()) continue;
    HostTextElemGetText(text, kHostByRun, run, codes.data());
    HostTextElemAdd(text, kHostByRun, run + 1, codes.data(), static_cast<int32_t>(codes.size()), font, &state,
                    sizeof state, &textState, sizeof textState, &matrix, &second);
    HostTextElemRemove(text, kHostByChar, HostTextElemGetCharOffset(text, run),
                       HostTextElemGetRunNumChars(text, run));
  }
}

}  // namespace

bool zqPDFData::ReadCodes(const zqTextRun& run, std::vector<uint16_t>& codes) {
  const zqFontAttrsStruct& font = *m_session->m_doc.CheckFontCache(run.m_fontId);
  const size_t before = codes.size();
  codes.resize(before + static_cast<size_t>(run.m_numBytes));
  int32_t count = 0;
  const int32_t used = StringToCharCode(font.program, m_fontData, run.m_bytes.get(), run.m_numBytes,
                                        codes.data() + before, run.m_numBytes, &count);
  codes.resize(before + static_cast<size_t>(std::max(count, 0)));
  return used == run.m_numBytes;
}

zqPDFData::FontWithTexts* zqPDFData::FontThatTells(uint32_t fontId, const Texts& texts) {
  constexpr size_t kMostCopies = 100;
  const zqFontAttrsStruct& font = *m_session->m_doc.CheckFontCache(fontId);
  const bool hasBlank = font.specialInserted[zqSpecialSpace];
  std::vector<FontWithTexts>& copies = m_fontsWithTexts[fontId];
  // A copy made before the font got its blank cannot show it.
  const auto known = std::ranges::find_if(copies, [&](const FontWithTexts& copy) {
    return copy.hasBlank == hasBlank && GoTogether(copy.texts, texts);
  });
  if (known != copies.end()) return &*known;
  if (copies.size() == kMostCopies) return nullptr;

  zqFontAttrsStruct record;
  record.host = font.host;
  record.fontDict = record.editDict = FontCopy(font.editDict);
  record.editFont = HostFontOfObj(record.editDict);
  int32_t error = 0;
  record.program = FontedTextSetFontEx(m_doc, m_fontData, record.editDict, record.host.name, &error, nullptr);
  record.charactersAdded = true;
  if (record.program == nullptr) {
    HostElemRelease(record.editFont);
    return nullptr;
  }
  // A blank that the font has got was not written yet.
  constexpr uint16_t kBlank = ' ';
  if (hasBlank) SetCodeText(record.program, font.specialCodes[zqSpecialSpace], &kBlank, 1);
  m_session->m_doc.AddToFontCache(&record);
  return &copies.emplace_back(FontWithTexts{record.editFont, record.program, hasBlank, {}});
}

bool zqPDFData::TellByGlyphs(const std::vector<zqTextRun*>& runs, const zqTmpStr<wchar_t>& text,
                             bool isRead) {
  if (runs.empty() || text.length() == 0 || m_session == nullptr || !CanEditFonts()) return false;
  const uint32_t fontId = runs.front()->m_fontId;
  zqFontAttrsStruct* const font = m_session->m_doc.CheckFontCache(fontId);
  if (font == nullptr || font->program == nullptr || !font->modifiable) return false;
  const bool reversed = runs.front()->m_reversedChars;
  Codes codes;
  std::wstring told;
  for (const zqTextRun* run : runs) {
    // Codes that the font gets for these are not known yet. Of its blank the copy must know.
    uint16_t blank = 0;
    if (run->m_appendLineFeed || run->m_appendTab || run->m_appendSlash || run->m_appendGap ||
        run->m_prependGap || run->m_softHyphen ||
        (run->m_appendSpace && !CreateNewChar(*font, zqSpecialSpace, blank, run)))
      return false;
    // A blank that goes must not take a letter along.
    if (run->m_removedLead + run->m_removedTrail + run->m_leadBlanks > 0 ||
        (run->m_trailBlanks > 0 && !run->m_appendSpace))
      return false;
    if (run->m_fontId != fontId || run->m_reversedChars != reversed || run->m_element == nullptr ||
        (run->m_element->m_flags & VylPDERefuseEdits) != 0 || !ReadCodes(*run, codes))
      return false;
    told.append(run->m_unicode, static_cast<size_t>(run->m_unicode.length()));
  }
  if (reversed && codes.size() > 1) {
    std::reverse(codes.begin(), codes.end());
    std::reverse(told.begin(), told.end());
  }
  const std::wstring_view wanted(text, static_cast<size_t>(text.length()));
  if (told == wanted && !isRead) return true;
  // A file may give the blank beside a letter the letter's text, and the letter that of the blank. Readers
  // that heed only the fonts would lose it.
  if (HasLetter(told) && std::ranges::all_of(wanted, std::iswspace)) return false;
  const Texts texts = Share(codes, std::u16string(wanted.begin(), wanted.end()));
  FontWithTexts* const copy = texts.empty() ? nullptr : FontThatTells(fontId, texts);
  if (copy == nullptr) return false;
  for (const auto& [code, share] : texts) {
    if (copy->texts.try_emplace(code, share).second)
      SetCodeText(copy->program, code, reinterpret_cast<const uint16_t*>(share.data()),
                  static_cast<int32_t>(share.size()));
  }
  for (const zqTextRun* run : runs) ChangeFont(*run->m_element, copy->font);
  return true;
}
