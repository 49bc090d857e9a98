// Marked changes of texts go into the page; characters that a font lacks are added, or told beside the text.

#include <algorithm>
#include <cstdlib>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "fonts/font_lib.h"
#include "fonts/streams.h"
#include "host/atoms.h"
#include "model/container.h"
#include "model/page.h"
#include "model/page_element.h"
#include "model/text_run.h"
#include "pdfio/pdf_data.h"
#include "run/quor_utils.h"
#include "run/session.h"

namespace {

// The same conversion as in CreateDefaultFont, 53 minus the font library's error number, done here
// in advance for a host call that was broken off.
constexpr int32_t kHostErrorMessage = 53 - kFontHostError;

/// The page text that a run covers, and the first of its runs there; null without one.
HostElem TextOf(const zqTextRun& run, int32_t& index) {
  if (run.m_element == nullptr) return nullptr;
  // A negative first run counts as the first run of the text, so the index can be handed to the
  // host as it is.
  index = std::max(run.m_element->m_first, 0);
  return run.m_element->m_element;
}

/// How many codes at the start, or the end, of what the page still has give this many characters.
int32_t CodesOf(const zqTextRun& run, int32_t characters, bool fromEnd = false) {
  // Each digit in m_codeTextCounts tells how many characters one code stands for. With "121" and
  // two characters, the sum goes 1, 3 and the answer is 2: a code that is needed in part counts
  // whole. From the end, the same digits are read backwards. Zero or fewer characters give 0, and
  // a string that is too short gives all its codes.
  const zqTmpStr<char>& counts = run.m_codeTextCounts;
  int32_t codes = 0;
  for (int32_t sum = 0; sum < characters && codes < counts.length(); ++codes)
    sum += counts[fromEnd ? counts.length() - 1 - codes : codes] - '0';
  return codes;
}

// Sums of many 32-bit steps, kept in 64 bits so that a long run of blanks cannot overflow them.
struct Distance {
  int64_t h = 0, v = 0;
};

/// How far the first characters of a page run carry the text on.
Distance AdvanceOf(HostElem text, int32_t run, int32_t characters) {
  Distance sum;
  if (characters <= 0) return sum;
  // The host counts characters through the whole text, not from the start of the run, so the run's
  // offset has to be added.
  const int32_t first = HostTextElemGetCharOffset(text, run);
  for (int32_t i = first; i < first + characters; ++i) {
    HostPoint step{};
    HostTextElemGetWritingMode(text, kHostByCharOnPage, i, &step);
    sum.h += step.h;
    sum.v += step.v;
  }
  return sum;
}

/// The width of one character; otherwise for one that the font cannot tell.
std::int16_t Width(_t_FTFontData* program, _t_FTData* fonts, uint16_t code, int16_t otherwise) {
  int32_t advance[2] = {};
  if (CharCodeToDisplacement(program, fonts, &code, 1, advance) < 0) return otherwise;
  // Horizontal and vertical advance are added, so the result serves both ways of writing, and the
  // sign is dropped. The sum is formed in 64 bits and capped, so the cast to 16 bits cannot wrap.
  return static_cast<int16_t>(std::min<int64_t>(std::abs(int64_t{advance[0]} + advance[1]), INT16_MAX));
}

/// Whether the last character before the blanks is a code by itself, with nothing but blanks behind it.
bool EndsInOwnCode(const zqTextRun& run) {
  const zqTmpStr<char>& counts = run.m_codeTextCounts;
  // Looks at the codes of the trailing blanks and one more. With "1211" and one blank it reads 1
  // and 1 and agrees; with two blanks it meets the 2, a code that holds two characters, and
  // refuses.
  for (int32_t i = 0; i <= run.m_trailBlanks && i < counts.length(); ++i) {
    if (counts[counts.length() - 1 - i] != '1') return false;
  }
  return true;
}

bool HasUnknownText(const zqTextRun& run) {
  // U+FFFD is the replacement character of Unicode; it stands where the real character is not
  // known.
  return std::wstring_view(run.m_unicode, static_cast<size_t>(run.m_unicode.length())).find(L'\uFFFD') !=
         std::wstring_view::npos;
}

/// A font whose one glyph is an empty drawing a quarter of the text size wide: it needs no font program.
ObxObj NewFontOfBlanks(HostObjDoc document) {
  const auto name = [&](const char* text) { return HostObjNewName(document, 0, HostAtomFromString(text)); };
  const auto put = [](ObxObj dict, const char* key, ObxObj value) {
    HostDictPut(dict, HostAtomFromString(key), value);
  };
  const auto numbers = [&](std::initializer_list<HostFixed> values) {
    const ObxObj list = HostObjNewArray(document, 0, static_cast<int32_t>(values.size()));
    for (const HostFixed value : values)
      HostArrayInsert(list, kHostArrayEnd, HostObjNewFixed(document, 0, value));
    return list;
  };
  // FontMatrix below is the identity, so widths are in whole text sizes and not in thousandths,
  // hence the division. The 0.25 in the glyph's stream states the same width once more: change one
  // and the other has to follow.
  constexpr HostFixed kOne = kHostFixedOne, kWide = kOne * kNewBlankWidth / 1000;
  const ObxObj font = HostObjNewDict(document, 1, 10), glyphs = HostObjNewDict(document, 0, 1),
               encoding = HostObjNewDict(document, 0, 2), codes = HostObjNewArray(document, 0, 2);
  constexpr std::string_view kNothing = "0.25 0 d0";
  put(glyphs, "space",
      CharToStream(document, reinterpret_cast<const uint8_t*>(kNothing.data()),
                   static_cast<int32_t>(kNothing.size()), false));
  // Differences maps code 32 to the glyph "space". FirstChar and LastChar are both 32, so Widths
  // must hold exactly one number.
  HostArrayInsert(codes, kHostArrayEnd, HostObjNewInteger(document, 0, ' '));
  HostArrayInsert(codes, kHostArrayEnd, name("space"));
  put(encoding, "Type", name("Encoding"));
  put(encoding, "Differences", codes);
  put(font, "Type", name("Font"));
  put(font, "Subtype", name("Type3"));
  put(font, "FontBBox", numbers({0, 0, kWide, kOne}));
  put(font, "FontMatrix", numbers({kOne, 0, 0, kOne, 0, 0}));
  put(font, "CharProcs", glyphs);
  put(font, "Encoding", encoding);
  put(font, "FirstChar", HostObjNewInteger(document, 0, ' '));
  put(font, "LastChar", HostObjNewInteger(document, 0, ' '));
  put(font, "Widths", numbers({kWide}));
  put(font, "Resources", HostObjNewDict(document, 0, 1));
  return font;
}

bool IsInRuby(const zqTextRun& run) {
  // Climbs through all enclosing containers, as the annotated text may lie several levels above
  // the run.
  for (const zqCSO* at = run.GetMy(zqTypeContainer); at != nullptr; at = at->GetMy(zqTypeContainer)) {
    const auto& tag = static_cast<const zqContainer*>(at)->m_tag;
    if (tag == "Ruby" || tag == "Warichu") return true;
  }
  return false;
}

}  // namespace

// Carries out the changes noted in the run, in an order that matters. TellRetold counts codes from
// the old start of the run, so it comes before any blank is removed. Removal comes before adding,
// so that new characters land behind the final text. False means that a change failed; true is
// also the answer when there is nothing to do, for a document with zqStateTagged or a run without
// a cached font.
bool zqPDFData::SetTextRunData(zqTextRun* run) {
  if (m_session == nullptr) return false;
  if ((m_session->m_process.m_status & zqStateTagged) != 0) return true;
  zqFontAttrsStruct* const font = m_session->m_doc.CheckFontCache(run->m_fontId);
  if (font == nullptr) return true;
  if (run->m_retold && !TellRetold(*run, *font)) return false;

  if (run->m_modCharSpacing || run->m_modWordSpacing || run->m_removedLead > 0) {
    int32_t index = 0;
    const HostElem text = TextOf(*run, index);
    if (text == nullptr) return false;
    // The letters stay where they are, whatever happens to the blanks before them.
    const int32_t blanks = CodesOf(*run, run->m_removedLead + run->m_leadBlanks);
    // Both counts are taken before RemovePrecedingSpaces, so that they describe the same state of
    // the run. Afterwards, blanks - removed codes are left in front of the letters.
    const int32_t removed = CodesOf(*run, run->m_removedLead);
    const Distance before = AdvanceOf(text, index, blanks);
    if (run->m_modCharSpacing || run->m_modWordSpacing) {
      HostTextState state{};
      // The whole state is read first, so that writing it back changes nothing but the two
      // spacings.
      HostTextElemGetTextState(text, kHostByRun, index, &state, sizeof state);
      if (run->m_modCharSpacing) {
        state.flags |= kHostCharSpacing;
        state.charSpacing = 0;
      }
      if (run->m_modWordSpacing) {
        state.flags |= kHostWordSpacing;
        state.wordSpacing = 0;
      }
      HostTextElemSetTextState(text, index, &state);
    }
    if (!run->RemovePrecedingSpaces()) return false;
    const Distance after = AdvanceOf(text, index, blanks - removed);
    // What the blanks lost in width is added to the position of the run. If three blanks took 1200
    // and the one that stays takes 300 without its spacing, the run moves on by 900 and its first
    // letter keeps its place.
    if (before.h != after.h || before.v != after.v) {
      HostMatrix matrix{};
      HostTextElemGetMatrix(text, kHostByRun, index, &matrix);
      matrix.h = zqClampCoord(matrix.h + before.h - after.h);
      matrix.v = zqClampCoord(matrix.v + before.v - after.v);
      HostTextElemSetTextMatrix(text, index, &matrix);
    }
  }
  if (run->m_removedTrail > 0 && !run->RemoveTrailingSpaces()) return false;

  // Has to come before the flags are read: when it tells words beside the text, it takes a pending
  // line feed, tab and space into them and clears their flags.
  if (!TellDrawn(*run)) return false;

  const bool softHyphen = run->m_softHyphen;
  bool lineFeed = run->m_appendLineFeed, tab = run->m_appendTab, space = run->m_appendSpace;
  if (!softHyphen && !lineFeed && !tab && !space) return true;
  // Cleared before the work, so that a second call for this run does not add the same characters
  // again.
  run->m_softHyphen = run->m_appendLineFeed = run->m_appendTab = run->m_appendSpace = false;
  if (space) run->m_trailBlanks = 0;  // that one was never on the page
  const bool hasText = run->m_contentChars > 0;

  // Each path in here returns, so with this flag set, only a run without content characters gets
  // to the code below.
  if (softHyphen && hasText) {
    if (!EndsInOwnCode(*run)) return true;  // the glyph is more than a hyphen
    bool raisedCaps = (m_session->m_process.m_options & zqOptionRaisedCapitals) != 0;
    if (!raisedCaps) m_session->m_process.GetParameter("Use Raised Caps", raisedCaps);
    // The hyphen goes away altogether when another run follows: the codes of the trailing blanks,
    // and one more for the hyphen itself.
    if (raisedCaps && run->Next() != nullptr)
      return run->RemoveChars(true, CodesOf(*run, run->m_trailBlanks, true) + 1);
    uint16_t code = 0;
    // No run is passed to CreateNewChar, which rules out the default font: the code replaces one
    // inside this run and must belong to the run's own font.
    if (CanEditTheFont(*font, zqSpecialSoftHyphen) && CreateNewChar(*font, zqSpecialSoftHyphen, code))
      return ModifyHyphenCode(run, code);
    return AddExtraCharSpan(run, zqSpecialSoftHyphen, false);
  }

  // What nobody listens to stays as it was.
  if (IsInRuby(*run) || run->GetMy(zqTypeArtifact) != nullptr) lineFeed = tab = space = false;
  // Passing the run allows CreateNewChar its substitutes, up to the default font. Without content
  // characters this fails at once, and the callers turn to AddExtraCharSpan.
  const auto codeOf = [&](int32_t special, uint16_t& code) {
    return hasText && CanEditTheFont(*font, special) && CreateNewChar(*font, special, code, run);
  };
  // A reference and not a copy, because codeOf may settle only later whether the space comes from
  // the default font.
  const bool& elsewhere = font->specialCreated[zqSpecialSpace];
  uint16_t code = 0, spaceCode = 0;
  if (lineFeed || tab) {
    const int32_t special = lineFeed ? zqSpecialLineFeed : zqSpecialTab;
    // A line feed goes before a tab when both are asked for. The span takes the space into its own
    // text, so nothing is left to add after it.
    if (!codeOf(special, code)) return AddExtraCharSpan(run, special, space);
    const bool inDefaultFont = font->specialCreated[static_cast<size_t>(special)];
    // The font's own blank stands in for the line feed or tab here. One blank does for both: if
    // the page has a trailing one already, nothing is added, and otherwise the separate space is
    // dropped.
    if (!inDefaultFont && code == font->specialCodes[zqSpecialSpace]) {
      if (run->m_trailBlanks > 0) return true;
      space = false;
    }
    // After a character of the default font, a space of the run's own would be taken for one of that font
    // too.
    if (inDefaultFont && space && codeOf(zqSpecialSpace, spaceCode) && !elsewhere) {
      if (!AddTextRun(run, false, spaceCode)) return false;
      space = false;
    }
    if (!AddTextRun(run, inDefaultFont, code)) return false;
  }
  if (!space) return true;
  if (!codeOf(zqSpecialSpace, spaceCode)) return AddExtraCharSpan(run, zqSpecialSpace, false);
  return AddTextRun(run, elsewhere, spaceCode);
}

// Gives single characters a new code where the font tells another character for them than
// m_unicode now has. A code that the font library will not make is passed over, and that character
// stays as it was; only a failed replacement ends in false.
bool zqPDFData::TellRetold(zqTextRun& run, zqFontAttrsStruct& font) {
  int32_t index = 0;
  const HostElem text = TextOf(run, index);
  if (text == nullptr || font.codes == nullptr || !font.modifiable || !CanEditFonts()) return true;
  // m_unicode no longer holds the removed leading characters, but the counts still do. With one
  // removed and counts "111", the first code gives position 0 and is skipped, and the second gives
  // 1 and is compared with m_unicode[0].
  int32_t at = -run.m_removedLead;
  for (int32_t i = 0; i < std::min(run.m_codeUnicodeCounts.length(), run.m_numBytes); ++i) {
    const int32_t count = run.m_codeUnicodeCounts[i] - '0';
    at += count;
    const uint8_t shown = run.m_bytes[static_cast<size_t>(i)];
    // A code for several characters, or for none, cannot be compared with one character, and
    // positions outside m_unicode have nothing to compare with.
    if (count != 1 || at < 1 || at > run.m_unicode.length() ||
        font.codes->wide[shown][0] == run.m_unicode[at - 1])
      continue;
    int16_t existed = 0;
    uint16_t code = 0;
    HostGuarded([&] {
      code = InsertTwinCode(font.program, shown, static_cast<uint16_t>(run.m_unicode[at - 1]), &existed);
    });
    if (code == 0) continue;
    font.charactersAdded |= existed == 0;
    if (!ModifyChar(&run, text, index, i, code)) return false;
  }
  return true;
}

bool zqPDFData::CanEditTheFont(const zqFontAttrsStruct& font, int32_t special) const {
  if (special < 0 || special >= zqSpecialCount) return false;
  const auto i = static_cast<size_t>(special);
  // A code in the font itself is enough, even if the font may not be changed. When specialCreated
  // is set, the code belongs to the default font and says nothing about this one.
  if (font.specialCodes[i] != 0 && !font.specialCreated[i]) return true;
  return font.modifiable && CanEditFonts();
}

uint16_t zqPDFData::FirstLetterOf(const zqTextRun& run) {
  std::vector<uint16_t> codes;
  // Skips all leading blanks, removed or not. A run of nothing but blanks, or one whose codes
  // cannot be read, gives 0.
  const auto blanks = static_cast<size_t>(CodesOf(run, run.m_removedLead + run.m_leadBlanks));
  return ReadCodes(run, codes) && blanks < codes.size() ? codes[blanks] : uint16_t{0};
}

// Finds the code of a special character once per font and keeps it in specialCodes, where 0 means
// none so far. A new code in the font is tried first. Only with blankBehind do the substitutes
// follow: a blank made with the run's first letter, the font's own space, and last the default
// font. A failure stores nothing, so a later call with a run can still succeed.
bool zqPDFData::CreateNewChar(zqFontAttrsStruct& font, int32_t special, uint16_t& code,
                              const zqTextRun* blankBehind) {
  const bool useDefault = blankBehind != nullptr;
  uint16_t value = 0;
  const char* const glyph = GetGlyphCodeAndName(special, value);
  if (glyph == nullptr) return false;
  const auto i = static_cast<size_t>(special);
  if (font.specialCodes[i] == 0) {
    int16_t existed = 0;
    int32_t error = 0;
    uint16_t made = 0;
    HostGuarded([&] {
      made = InsertCharCodeEx(font.program, m_fontData, &value, 1, glyph, &existed, &error);
      if (made == 0 && useDefault)
        made = InsertBlankCode(font.program, m_fontData, value, FirstLetterOf(*blankBehind));
    });
    // Where the font takes no new code, its own blank parts lines as well. Another font would part the text
    // for those who listen. The lines of a program are parted, and must not run on.
    const bool isTyped = special == zqSpecialLineFeed && useDefault && blankBehind->m_fixedPitch;
    if (made == 0 && useDefault && !isTyped && special != zqSpecialSpace &&
        !font.specialCreated[zqSpecialSpace]) {
      // This is 0 when no space has been found for the font yet, and then the default font is
      // next. The value for existed is taken over from the space, so that an inserted space also
      // marks the font as changed when it serves as a line feed.
      made = font.specialCodes[zqSpecialSpace];
      existed = !font.specialInserted[zqSpecialSpace];
    }
    zqFontAttrsStruct* standIn = nullptr;
    if (made == 0 && (!useDefault || !CreateDefaultFont(standIn))) return false;
    // standIn is set whenever made is 0, because the line above has returned otherwise.
    font.specialCodes[i] = made != 0 ? made : standIn->specialCodes[i];
    font.specialCreated[i] = made == 0;
    font.specialInserted[i] = made != 0 && existed == 0;
  }
  // The stored code may come from an earlier call that allowed the default font. A caller without
  // a run cannot use it.
  if (font.specialCreated[i] && !useDefault) return false;
  code = font.specialCodes[i];
  // Set at each use and not just when the code is made: InitializeFontSpaceWidths takes the mark
  // back after measuring, and the first real use has to set it again.
  font.charactersAdded |= font.specialInserted[i];
  return code != 0;
}

// Makes the document's one font of blanks when it is first needed, and hands out the same record
// from then on. The record is built and measured here, goes to the session, and then gets codes
// for the special characters, which CreateNewChar copies into other fonts' specialCodes.
bool zqPDFData::CreateDefaultFont(zqFontAttrsStruct*& out) {
  if (m_session == nullptr) return false;
  zqDocSession& fonts = m_session->m_doc;
  out = fonts.GetDefault();
  if (out != nullptr) return true;

  zqFontAttrsStruct record;
  int32_t error = 0;
  bool edited = false;
  HostGuarded([&] {
    record.host.name = HostAtomFromString("Blanks");
    record.fontDict = NewFontOfBlanks(TargetDoc());
    record.contentFont = HostFontOfObj(record.fontDict);
    if (record.contentFont == nullptr) return;
    edited = ProcessPDEFont(record, false);
    if (edited) {
      record.program =
          FontedTextSetFontEx(m_doc, m_fontData, record.editDict, record.host.name, &error, nullptr);
    }
  });
  if (edited && record.program == nullptr && error >= kFontNoCMap && error <= kFontBadParameter) {
    m_fontError = 53 - error;
    m_fontErrorName = FontedTextRefusedFont(m_fontData);
  }
  if (record.program != nullptr) record.spaceWidth = Width(record.program, m_fontData, ' ', 0);
  // Without a program the width stays 0, and a blank that cannot be measured gives 0 too, so this
  // one test covers both. The content font is released here because the session has not taken the
  // record.
  if (record.spaceWidth == 0 || !fonts.SetDefault(&record)) {
    if (record.contentFont != nullptr) HostGuarded([&] { HostElemRelease(record.contentFont); });
    return false;
  }

  // From here on the session's record is changed and not the local one, since callers get a
  // pointer to the former.
  zqFontAttrsStruct& font = *fonts.GetDefault();
  bool added = false;
  for (int32_t i = 0; i < zqSpecialCount; ++i) {
    uint16_t value = 0, code = 0;
    int16_t existed = 0;
    const char* const glyph = GetGlyphCodeAndName(i, value);
    if (!HostGuarded(
            [&] { code = InsertCharCodeEx(font.program, m_fontData, &value, 1, glyph, &existed, &error); })) {
      m_fontError = kHostErrorMessage;
      m_fontErrorName.clear();
      return false;
    }
    if (code != 0) font.specialCodes[static_cast<size_t>(i)] = code;
    added |= code != 0 && existed == 0;
  }
  if (added && !WriteToUni(font.program, m_fontData)) return false;
  out = &font;
  return true;
}

// Collects brackets, an underscore, a slash and gaps that belong beside the run, and hands them to
// AddUnseen as one text before and one behind. Two brackets behind and an underscore give "))_".
// The noted flags are taken out as they are read, so a second call finds nothing.
bool zqPDFData::TellDrawn(zqTextRun& run) {
  const bool gapBefore = std::exchange(run.m_prependGap, false), gap = std::exchange(run.m_appendGap, false);
  std::u16string before, words;
  if (auto* const page = static_cast<zqPage*>(run.GetMy(zqTypePage)); page != nullptr) {
    // Each is told once.
    if (const auto more = page->m_untyped.extract(run.m_serial); !more.empty()) {
      before.assign(static_cast<size_t>(more.mapped().bracketsBefore), u'(');
      words.assign(static_cast<size_t>(more.mapped().bracketsBehind), u')');
      if (more.mapped().underscore) words += u'_';
    }
  }
  if (std::exchange(run.m_appendSlash, false)) words += u'/';
  const bool canTell =
      CanEditFonts() && run.m_element != nullptr && (run.m_element->m_flags & VylPDERefuseEdits) == 0;
  // In a drawing, what looks like a gap is one of its lines.
  if (canTell && run.GetMy(zqTypeArtifact | zqTypeFigure) == nullptr) {
    if (gapBefore) before += u"___ ";
    // A blank on the page already parts the words from the gap. A blank counted for m_appendSpace
    // is not on the page yet, so the text then brings its own.
    if (gap) words += run.m_trailBlanks > 0 && !run.m_appendSpace ? u"___" : u" ___";
  }
  if (!before.empty() && !AddUnseen(run, before, true)) return false;
  // With nothing to tell, the line feed, tab and space keep their flags, and SetTextRunData deals
  // with them.
  if (words.empty()) return true;
  // What follows would be taken for a character of that font, too.
  if (std::exchange(run.m_appendLineFeed, false)) words += u'\n';
  if (std::exchange(run.m_appendTab, false)) words += u'\t';
  if (std::exchange(run.m_appendSpace, false)) {
    words += u' ';
    run.m_trailBlanks = 0;  // it was never on the page
  }
  return AddUnseen(run, words, false);
}

// Puts a single code with a blank glyph into the run and lets it stand for the whole text, for
// example " ___" and a line feed. The same words told again find their old code, and the font's
// text table is then not written anew. If writing it fails, the code is set to 0 and the run is
// left alone.
bool zqPDFData::AddUnseen(zqTextRun& run, std::u16string_view words, bool before) {
  zqFontAttrsStruct* font = nullptr;
  if (!CreateDefaultFont(font)) return false;
  const std::vector<uint16_t> values(words.begin(), words.end());
  uint16_t code = 0;
  const bool isKnown = HostGuarded([&] {
    int16_t existed = 0;
    code = InsertCharCodeEx(font->program, m_fontData, values.data(), static_cast<int32_t>(values.size()),
                            "space", &existed, nullptr);
    if (code != 0 && existed == 0 && !WriteToUni(font->program, m_fontData)) code = 0;
  });
  return isKnown && code != 0 && AddTextRun(&run, true, code, before);
}

bool zqPDFData::AddTextRun(zqTextRun* run, bool inDefaultFont, uint16_t code, bool before) {
  if (m_session == nullptr) return false;
  // The page holds a reversed run back to front, so what is read last goes to its start. Both
  // values false, or both true, mean the end; otherwise it is the start.
  const bool atEnd = run->m_reversedChars == before;
  if (!inDefaultFont) return run->AddChar(code, atEnd);
  // The new glyph advances by the run's own space width, so it fits the text around it whatever
  // the default font says.
  const HostFixed advance = CSCtoPDF(static_cast<float>(run->m_spaceWidth));
  const zqFontAttrsStruct* const font = m_session->m_doc.GetDefault();
  if (font == nullptr) return false;
  const auto size = [this](float points) { return zqClampCoord(double{points} * m_factor + 0.5); };
  // The default font is a Type3 font with codes of one byte. A larger value is added byte by byte,
  // the low one first: 0x4120 gives 0x20 and then 0x41.
  for (uint16_t rest = code; rest != 0; rest >>= 8) {
    if (!run->AddChar(font->editFont, rest & 0xFF, atEnd, advance, size(run->m_hSize), size(run->m_vSize)))
      return false;
  }
  return true;
}

bool zqPDFData::ModifyHyphenCode(zqTextRun* run, uint16_t code) {
  HostElem text = nullptr;
  int32_t index = 0, end = 0;
  return GetLastChar(run, text, index, end) && ModifyChar(run, text, index, end - 1, code);
}

bool zqPDFData::GetLastChar(zqTextRun* run, HostElem& text, int32_t& runIndex, int32_t& end) {
  text = TextOf(*run, runIndex);
  if (text == nullptr) return false;
  end = HostTextElemGetRunNumChars(text, runIndex);
  // With ten codes and one trailing blank, end is 9, and ModifyHyphenCode changes position 8. A
  // space still to be appended is no code on the page and must not be subtracted.
  if (!run->m_appendSpace) end -= CodesOf(*run, run->m_trailBlanks, true);
  return true;
}

bool zqPDFData::ModifyChar(zqTextRun*, HostElem text, int32_t runIndex, int32_t position, uint16_t code) {
  if (position < 0 || position >= HostTextElemGetRunNumChars(text, runIndex)) return false;
  const int32_t first = HostTextElemGetCharOffset(text, runIndex);
  std::string bytes;
  // The first character of the run shows whether its codes take two bytes. If so, the high byte is
  // written first, and the replacement is as long as what it replaces.
  if (HostTextElemGetNumChars(text, kHostByChar, first) == 2) bytes += static_cast<char>(code >> 8);
  bytes += static_cast<char>(code);
  HostTextElemReplaceChars(text, kHostByChar, first + position, bytes.data(),
                           static_cast<int32_t>(bytes.size()));
  return true;
}

// Wraps the last letter in a span whose ActualText gives that letter and the special character
// behind it, for fonts that take no new code. ActualText replaces what the content says, so the
// letter has to be repeated in it; for a soft hyphen, that character alone is the text. In
// artifacts and figures nothing is done, and that counts as success.
bool zqPDFData::AddExtraCharSpan(zqTextRun*& run, int32_t special, bool withSpace) {
  uint16_t value = 0;
  if (GetGlyphCodeAndName(special, value) == nullptr) return false;
  if (run->GetMy(zqTypeArtifact | zqTypeFigure) != nullptr) return true;

  // A text for the span would tell nothing where readers may know more, and bytes that are no characters have
  // no width to cut the run by.
  if (special != zqSpecialSoftHyphen && HasUnknownText(*run)) {
    zqFontAttrsStruct* standIn = nullptr;
    if (!CanEditFonts() || !CreateDefaultFont(standIn)) return true;
    return AddTextRun(run, true, standIn->specialCodes[static_cast<size_t>(special)]) &&
           (!withSpace || AddTextRun(run, true, standIn->specialCodes[zqSpecialSpace]));
  }

  // The letter that is read last stands alone in the span. Some letters cannot be cut off.
  const bool reversed = run->m_reversedChars;
  const int32_t length = run->m_text.length();
  zqTextRun* rest = nullptr;
  bool cut = false;
  // With one leading blank and five content characters, the first cut is tried at 5, then at 4 and
  // so on. If no cut succeeds, the whole run goes into the span. In a reversed run the letter read
  // last stands first, so the search starts at 1 and goes up.
  for (int32_t at = reversed ? 1 : run->m_leadBlanks + run->m_contentChars - 1; !cut && at > 0 && at < length;
       at += reversed ? 1 : -1) {
    cut = zqTextRun::SplitRun(static_cast<uint32_t>(at), run, rest);
  }
  zqTextRun* const letter = cut && !reversed ? rest : run;

  const bool hyphen = special == zqSpecialSoftHyphen;
  auto made = std::make_unique<zqContainer>(hyphen ? "HyphenSpan" : "ExtraCharSpan", zqTypeContainer, true);
  // The tree owns the span once it is inserted, so it is released just then; on failure the
  // unique_ptr deletes it.
  if (!run->InsertAfter(made.get())) return false;
  zqContainer& span = *made.release();
  if (!span.Append(letter)) return false;
  span.m_storedRole = hyphen ? SL_Atoms::HyphenSpan_K : SL_Atoms::ExtraCharSpan_K;
  span.m_mappedRole = SL_Atoms::Span_K;

  std::wstring parts[] = {std::wstring(letter->m_unicode, static_cast<size_t>(letter->m_unicode.length())),
                          withSpace ? L" " : L"", std::wstring(1, value)};
  if (hyphen) parts[0] = parts[1] = L"";
  // The text follows the order of the reversed run: the special character, the space, then the
  // letter.
  if (reversed) std::swap(parts[0], parts[2]);
  const std::wstring all = parts[0] + parts[1] + parts[2];
  const zqTmpStr<wchar_t> text(all.data(), static_cast<int32_t>(all.size()));
  span.SetDirectKey(zqKeyActualText, text, true);
  ObxObj string{};
  return UniStringToObj(text, string) && span.SetAttribute(SL_Atoms::ActualText_K, string, kHostNoAtom);
}

// Works in three passes: each new font gets a width for its blank, fixed-pitch fonts then take
// that of their letters, and last, fonts with the same effectiveIndex share the widest. Fonts
// measured by an earlier call are not measured again.
bool zqPDFData::InitializeFontSpaceWidths() {
  if (m_session == nullptr) return false;
  zqDocSession& fonts = m_session->m_doc;
  if (fonts.FontCount() > 0 && m_fontData == nullptr) return false;
  uint32_t firstNew = fonts.FontCount() + 1;
  for (uint32_t id = 1; id <= fonts.FontCount(); ++id) {
    zqFontAttrsStruct* const font = fonts.CheckFontCache(id);
    if (font == nullptr) return false;
    if (font->spaceWidth != 0 || font->spaceMeasured) continue;
    firstNew = std::min(firstNew, id);
    font->spaceMeasured = true;
    // A first guess, a quarter of host.right. It stays when the font has no space and cannot be
    // given one, or when Width gets no answer.
    font->spaceWidth = static_cast<int16_t>(std::clamp(font->host.right / 4, INT16_MIN, INT16_MAX));
    if (font->specialCodes[zqSpecialSpace] == 0) {
      // Only its width is asked for here: a font whose new space no page uses is written as it was.
      if (!CanEditTheFont(*font, zqSpecialSpace)) continue;
      const bool added = font->charactersAdded;
      uint16_t code = 0;
      const bool made = CreateNewChar(*font, zqSpecialSpace, code);
      font->charactersAdded = added;
      if (!made) {
        font->spaceWidth = kNewBlankWidth;
        continue;
      }
    }
    HostGuarded([&] {
      font->spaceWidth =
          Width(font->program, m_fontData, font->specialCodes[zqSpecialSpace], font->spaceWidth);
    });
  }
  // The blank of a typewriter is as wide as its letters. Typesetters leave it out of the font, and may put
  // the quotation marks into one of their own.
  std::map<uint32_t, int16_t> typewriters;
  for (uint32_t id = 1; id <= fonts.FontCount(); ++id) {
    zqFontAttrsStruct* const font = fonts.CheckFontCache(id);
    if ((font->host.flags & kHostFontFixedPitch) == 0) continue;
    // Fonts before firstNew were done in an earlier call. They keep their width and just take part
    // in finding the widest.
    const float letter =
        id < firstNew ? 0 : static_cast<float>(WidthOfLetters(*font->program)) / font->glyphScale;
    if (letter > 0) font->spaceWidth = static_cast<int16_t>(std::min<float>(letter + 0.5f, INT16_MAX));
    int16_t& blank = typewriters[font->effectiveIndex];
    blank = std::max(blank, font->spaceWidth);
  }
  for (uint32_t id = 1; id <= fonts.FontCount(); ++id) {
    zqFontAttrsStruct* const font = fonts.CheckFontCache(id);
    // This also reaches fonts without the fixed-pitch flag: if font 3 has it with a blank of 600,
    // font 7 with the same effectiveIndex gets 600 too.
    if (const auto face = typewriters.find(font->effectiveIndex); face != typewriters.end())
      font->spaceWidth = face->second;
  }
  return true;
}

// Belongs after the text changes, which set charactersAdded. A font that got no characters and has
// a table already is left as it is; the others get a new one. Fonts without a program are skipped,
// and the first failure ends the loop.
bool zqPDFData::WriteToUnicodeStreams() {
  if (m_session == nullptr) return false;
  zqDocSession& fonts = m_session->m_doc;
  if (fonts.FontCount() > 0 && m_fontData == nullptr) return false;
  for (uint32_t id = 1; id <= fonts.FontCount(); ++id) {
    zqFontAttrsStruct* const font = fonts.CheckFontCache(id);
    if (font == nullptr || font->program == nullptr) continue;
    bool written = false;
    if (!HostGuarded([&] {
          written = (!font->charactersAdded && HasToUni(font->program, m_fontData)) ||
                    WriteToUni(font->program, m_fontData);
        })) {
      m_fontError = kHostErrorMessage;
      m_fontErrorName.clear();
    }
    if (!written) return false;
  }
  return true;
}
