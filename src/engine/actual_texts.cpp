#include "engine/actual_texts.h"

#include <algorithm>
#include <cwctype>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "fonts/to_unicode.h"
#include "foundation/letter_parts.h"
#include "host/atoms.h"
#include "model/artifact.h"
#include "model/container.h"
#include "model/page.h"
#include "model/text_run.h"
#include "model/walk.h"
#include "pdfio/pdf_base.h"
#include "pdfio/pdf_data.h"
#include "pdfio/silent_texts.h"
#include "run/session.h"

namespace {

bool HasOwnText(const zqCSO& object) {
  return object.m_nodeKind == VylNodeInline && object.IsOfType(zqAnyContainer) &&
         (static_cast<const zqContainer&>(object).HasDirectKey(zqKeyActualText) || SaysNothing(object));
}

zqPage::ActualText* TextOf(zqPage& page, const zqCSO* object) {
  if (object == nullptr || !object->IsOfType(zqTypeTextRun)) return nullptr;
  const auto found = page.m_actualTexts.lower_bound(object->m_origSerial);
  return found != page.m_actualTexts.end() && found->second.firstRun <= object->m_origSerial ? &found->second
                                                                                             : nullptr;
}

/// Signs that join or part the letters beside them, and are not seen.
bool IsJoiner(std::wstring_view text) {
  return !text.empty() && std::ranges::all_of(text, [](wchar_t c) { return c == 0x200C || c == 0x200D; });
}

/// A joiner may be drawn as a blank, over which the next letter lies: it stands where that begins.
void TakeNoRoom(zqTextRun& run) {
  zqRect place = run.m_visRect;
  if (run.m_contentChars > 0 || !place.IsValid() || run.Orientation(true) != zqOrientUpright) return;
  const int32_t origin = (run.m_advance & zqAdvanceLeft) != 0 ? place.right : place.left;
  place.left = origin - 1;
  place.right = origin;
  for (int32_t i = 0; i < run.m_numCharRects; ++i) run.m_charRects[i] = place;
  run.SetRect(place, zqPathBothClipped);
  run.SetOutline(place, zqPathBothClipped);
}

/// Those that have lost their marked content, in reading order.
std::vector<zqTextRun*> BareRuns(zqPage& page) {
  std::vector<zqTextRun*> runs;
  if (page.m_actualTexts.empty()) return runs;
  zqTreeWalk walk(&page, zqAnyDepth, true);
  for (bool enter = true; zqCSO* object = walk.Next(enter); enter = !HasOwnText(*object)) {
    if (TextOf(page, object) != nullptr) runs.push_back(static_cast<zqTextRun*>(object));
  }
  return runs;
}

/// An element that was made only to give the runs their text is no longer needed. It may hold the blank
/// behind them too.
bool LeaveElement(const std::vector<zqTextRun*>& runs) {
  zqCSO* const parent = runs.front()->Parent();
  if (!parent->IsOfType(zqTypeContainer)) return true;
  auto* const span = static_cast<zqContainer*>(parent);
  const std::string_view tag = span->GetTag();
  // Round one run it has the first of these tags, round several the second.
  if ((tag != "DirectEntrySpan" && tag != "Span") || !span->HasDirectKey(zqKeyActualText)) return true;
  for (zqCSO* kid = span->FirstKid(true); kid != nullptr; kid = kid->Next(true)) {
    const bool blank = kid->IsOfType(zqTypeTextRun) && static_cast<zqTextRun*>(kid)->m_contentChars == 0;
    if (!blank && std::find(runs.begin(), runs.end(), kid) == runs.end()) return true;
  }
  while (zqCSO* kid = span->FirstKid(true)) {
    if (!span->InsertBefore(kid)) return false;
  }
  return zqCSO::Delete(span, true);
}

/// A glyph may read as several characters, as the blank and the accent over it.
int32_t GlyphsOf(const zqTextRun& run) { return run.m_codeByteCounts.length(); }

/// Accents may be drawn behind their letter with glyphs of their own, while marked content says one letter
/// that has them. Takes them out of the runs, which keep the letter.
std::vector<zqTextRun*> TakeAccents(std::vector<zqTextRun*>& runs, std::wstring_view text) {
  int32_t glyphs = 0;
  for (const zqTextRun* run : runs) glyphs += GlyphsOf(*run);
  if (text.size() != 1 || glyphs < 2 || static_cast<size_t>(glyphs) > 1 + AccentsOf(text[0]) ||
      runs[0]->m_contentChars == 0 || runs[0]->m_reversedChars)
    return {};
  zqTextRun *letter = runs[0], *rest = nullptr;
  if (GlyphsOf(*letter) > 1) {
    if (!zqTextRun::SplitRun(1, letter, rest)) return {};
    runs.insert(runs.begin() + 1, rest);
  }
  if (runs.back()->m_appendSpace && runs.back()->AppendSpace(false)) letter->AppendSpace(true);
  const std::vector<zqTextRun*> accents(runs.begin() + 1, runs.end());
  runs.resize(1);
  return accents;
}

/// The letter says its accents already. Amid the word they would part it for some readers.
bool OnlyDraw(const std::vector<zqTextRun*>& accents, zqPage& page, zqPDFData& writer) {
  if (accents.empty()) return true;
  std::unique_ptr<zqArtifact> made = zqNewArtifact(zqArtLayout);
  if (!page.Append(made.get())) return false;
  zqArtifact* const drawn = made.release();
  for (zqTextRun* accent : accents) {
    const std::wstring blanks(static_cast<size_t>(GlyphsOf(*accent)), L'\u00A0');
    writer.TellByGlyphs({accent}, blanks.c_str(), true);
    if (!drawn->Append(accent)) return false;
  }
  drawn->CalculateBounds(false, zqDefaultShift);
  return true;
}

/// Some programs write a letter of a formula twice for one glyph, and that of another glyph: the first one of
/// its word.
void SayLetterOnce(zqContainer& span, zqDocSession& fonts) {
  const zqTmpStr<wchar_t> text = span.GetDirectKey(zqKeyActualText);
  zqCSO* const kid = span.FirstKid(true);
  if (text.length() != 4 || (text[0] & 0xFC00) != 0xD800 || text[0] != text[2] || text[1] != text[3] ||
      kid == nullptr || kid->Next(true) != nullptr || !kid->IsOfType(zqTypeTextRun))
    return;
  const auto& run = static_cast<const zqTextRun&>(*kid);
  const zqFontAttrsStruct* const font = fonts.CheckFontCache(run.m_fontId);
  if (GlyphsOf(run) != 1 || run.m_numBytes != 2 || font == nullptr || font->program == nullptr) return;
  const auto code = static_cast<uint16_t>(run.m_bytes[0] << 8 | run.m_bytes[1]);
  const char16_t letter[] = {static_cast<char16_t>(text[0]), static_cast<char16_t>(text[1])};
  const bool isOfAnother = IsToldByAnother(*font->program, code, {letter, 2});
  span.SetDirectKey(zqKeyActualText, isOfAnother ? run.m_unicode : zqTmpStr<wchar_t>(text + 0, 2), false);
}

}  // namespace

void NoteActualTexts(zqPage& page, zqDocSession& fonts) {
  constexpr const wchar_t* kNothing = L"\u00AD";  // a character that readers skip
  const zqCSO* before = nullptr;                  // the last that had a text
  int32_t lastBefore = -1;
  zqTreeWalk walk(&page, zqAnyDepth, true);
  for (bool enter = true; zqCSO* object = walk.Next(enter); enter = !HasOwnText(*object)) {
    if (!HasOwnText(*object)) continue;
    SayLetterOnce(static_cast<zqContainer&>(*object), fonts);
    zqTmpStr<wchar_t> text = static_cast<zqContainer*>(object)->GetDirectKey(zqKeyActualText);
    const bool isJoiner = IsJoiner({text + 0, static_cast<size_t>(text.length())});
    int32_t first = INT32_MAX, last = -1;
    zqTreeWalk inside(object, zqAnyDepth, true);
    while (zqCSO* run = inside.Next()) {
      if (!run->IsOfType(zqTypeTextRun)) continue;
      first = std::min(first, run->m_origSerial);
      last = std::max(last, run->m_origSerial);
      if (isJoiner) TakeNoRoom(static_cast<zqTextRun&>(*run));
    }
    if (isJoiner) object->CalculateBounds(false, zqDefaultShift);
    if (last < 0) continue;
    if (text.length() == 0 && before != nullptr && object->Prev(true) == before && lastBefore < first) {
      const auto known = page.m_actualTexts.extract(lastBefore);
      first = known.mapped().firstRun;
      text = known.mapped().text;
    } else if (text.length() == 0) {
      text = kNothing;
    }
    page.m_actualTexts[last] = {first, text};
    before = object;
    lastBefore = last;
  }
}

bool TellActualTextsByGlyphs(zqPage& page, zqPDFData& writer) {
  std::map<const zqPage::ActualText*, std::vector<zqTextRun*>> runsOf;
  for (zqTextRun* run : BareRuns(page)) runsOf[TextOf(page, run)].push_back(run);
  std::erase_if(page.m_actualTexts, [&](auto& entry) {
    const auto found = runsOf.find(&entry.second);
    if (found == runsOf.end()) return false;
    std::vector<zqTextRun*>& runs = found->second;
    const bool together =
        std::adjacent_find(runs.begin(), runs.end(), [](const zqTextRun* a, const zqTextRun* b) {
          return a->Next(true) != b;
        }) == runs.end();
    const bool hasMore = std::ranges::any_of(
        runs, [&](const zqTextRun* run) { return page.m_untyped.contains(run->m_serial); });
    if (!together || hasMore) return false;
    const zqTmpStr<wchar_t>& text = entry.second.text;
    const std::vector<zqTextRun*> accents = TakeAccents(runs, {text + 0, static_cast<size_t>(text.length())});
    if (!writer.TellByGlyphs(runs, text, entry.second.isRead)) return false;
    runs.insert(runs.end(), accents.begin(), accents.end());
    return LeaveElement(runs) && OnlyDraw(accents, page, writer);
  });
  return true;
}

void AddBlanksToActualTexts(zqPage& page) {
  for (const zqTextRun* run : BareRuns(page)) {
    zqTmpStr<wchar_t>& text = TextOf(page, run)->text;
    const bool first = TextOf(page, run->Prev(true)) != TextOf(page, run);
    const bool last = TextOf(page, run->Next(true)) != TextOf(page, run);
    if (const auto more = page.m_untyped.find(run->m_serial); more != page.m_untyped.end()) {
      const std::wstring before(first ? static_cast<size_t>(more->second.bracketsBefore) : 0, L'(');
      text = (before + static_cast<const wchar_t*>(text)).c_str();
      for (int32_t i = 0; last && i < more->second.bracketsBehind; ++i) text += L')';
      if (last && more->second.underscore) text += L'_';
    }
    if (last && run->m_appendSlash) text += L'/';
    if (last && run->m_appendGap) text += L" ___";
    if (last && run->m_appendSpace && text.length() > 0 && !std::iswspace(text[text.length() - 1]))
      text += L' ';
  }
}

bool RestoreActualTexts(zqPage& page, const zqPDFBase& writer) {
  zqContainer* span = nullptr;
  const zqPage::ActualText* open = nullptr;
  for (zqTextRun* run : BareRuns(page)) {
    zqPage::ActualText* const text = TextOf(page, run);
    if (text != open || run->Prev(true) != span) {
      auto made = std::make_unique<zqContainer>("Span", zqTypeContainer, true);
      made->m_nodeKind = VylNodeInline;
      made->m_storedRole = SL_Atoms::Span_K;
      if (!run->InsertBefore(made.get())) return false;
      span = made.release();
      open = text;
      ObxObj string{};
      if (!writer.UniStringToObj(text->text, string) ||
          !span->SetAttribute(SL_Atoms::ActualText_K, string, kHostNoAtom))
        return false;
      text->text.Clear();  // where the glyphs have been parted, the first of them say it all
    }
    if (!span->Append(run)) return false;
  }
  return true;
}
