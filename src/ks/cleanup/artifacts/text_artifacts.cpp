#include "ks/cleanup/artifacts/text_artifacts.h"

#include <algorithm>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/list.h"
#include "ks/cleanup/page_records.h"
#include "ks/cleanup/prepare/drawn_letters.h"
#include "ks/common/geometry.h"
#include "ks/common/payloads.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/artifact.h"
#include "model/object.h"
#include "model/text_run.h"
#include "run/keeper_names.h"
#include "run/session.h"

namespace {

/// What the runs of a line tell about whether it is an ornament.
class Ornament {
 public:
  /// Raises the counts of the font, if there is one.
  void Add(const zqTextRun& run, zqFontAttrsStruct* font) {
    zqTmpStr<wchar_t> text = Trimmed(WideTextOf(run));
    const int32_t withPunctuation = text.length();
    text.StripLeadingPuncs();
    text.StripTrailingPuncs();
    m_punctuated |= text.length() < withPunctuation;

    const int32_t unknown = text.NumOf(kUnknownCharacter);
    m_unknown += unknown;
    m_readable |= unknown < text.length() || font == nullptr || (font->host.flags & kHostFontSymbolic) == 0;
    if (!m_readable) m_codes.insert(m_codes.end(), run.m_bytes.get(), run.m_bytes.get() + run.m_numBytes);
    if (font == nullptr) return;
    font->pageGlyphs += static_cast<uint32_t>(text.length());
    font->pageUnknown += static_cast<uint32_t>(unknown);
  }

  bool IsOne() const {
    constexpr int32_t kFew = 4;
    if (m_readable || m_unknown == 0) return false;
    // One code again and again, or two by turns.
    const bool repeats =
        m_codes.size() <= 2 || std::equal(m_codes.begin() + 2, m_codes.end(), m_codes.begin());
    return m_unknown <= kFew || (repeats && !m_punctuated);
  }

 private:
  bool m_readable = false;
  bool m_punctuated = false;
  int32_t m_unknown = 0;
  std::vector<uint8_t> m_codes;
};

/// What the document says in place of the signs that the page draws.
const zqList* SpokenTexts(const zqSessionData& session) {
  return static_cast<const zqList*>(session.m_process.m_keeper.Get(
      zqProcessSession::KeeperIndex(zqKeeperPage, zqProcessOnce), kDirectKeysKeeper));
}

bool HasSpokenText(const zqSessionData& session, const zqCSO& line) {
  return std::ranges::any_of(PayloadsOf<zqDirectKeyData>(SpokenTexts(session)), [&](const auto& data) {
    return data.key == zqKeyActualText && data.letters > 0 && RectsOverlap(data.rect, line.m_visRect);
  });
}

/// "//////////" parts a text as a rule does, and so does "* * *". "***" may be the class of a hotel, and
/// underscores and dots have room for what is to be written.
bool IsRowOfOneSign(const zqCSO& object) {
  constexpr std::wstring_view kSigns = L"/\\*=~#+<>^|:\u2022\u25A0\u25CF";
  constexpr ptrdiff_t kFewest = 10, kFewestApart = 3;
  const zqTmpStr<wchar_t> whole = Trimmed(WideTextOf(object));
  const std::wstring_view text = View(whole);
  const wchar_t sign = text.empty() ? L' ' : text.front();
  if (!IsOneOf(sign, kSigns) && !IsWideDash(sign)) return false;
  if (std::ranges::any_of(text, [sign](wchar_t c) { return c != sign && !IsWideBlank(c); })) return false;
  const bool areApart = text.find(std::wstring(2, sign)) == text.npos;
  if (std::ranges::count(text, sign) >= (sign == L'*' && areApart ? kFewestApart : kFewest)) return true;
  // The end of a row that goes over the line.
  const zqCSO* const paragraph = object.GetMy(zqTypeParagraph);
  return paragraph != nullptr && paragraph != &object && IsRowOfOneSign(*paragraph);
}

/// Blanks of one unit each, so that they stay in their cell and reach into no other.
void Squeeze(zqTextRun& run) {
  const zqEdges edges = run.Edges();
  const int32_t start = edges.Start(run.m_visRect);
  for (int32_t i = 0; i < run.m_numCharRects; ++i) {
    edges.SetStart(start + i, run.m_charRects[static_cast<size_t>(i)]);
    edges.SetEnd(start + i + 1, run.m_charRects[static_cast<size_t>(i)]);
  }
  edges.SetEnd(start + run.m_numCharRects, run.m_visRect);
}

}  // namespace

zqDecorativeText::zqDecorativeText(uint32_t onMask, uint32_t exceptMask)
    : zqRemoveGraphics(onMask, exceptMask) {
  m_process = zqProcessOnce;
}

bool zqDecorativeText::Process(zqCSO* line) {
  if (m_session == nullptr) return SetError(zqStatusNoObject);
  Ornament ornament;
  for (const zqTextRun* run : zqRunsOf(*line))
    ornament.Add(*run, m_session->m_doc.CheckFontCache(run->m_fontId));
  const bool isOrnament = ornament.IsOne() && !HasSpokenText(*m_session, *line);
  if (!isOrnament && !IsRowOfOneSign(*line)) return true;
  zqArtifact* const artifact = CreateArtifact(*line, zqArtLayout, false);
  if (artifact == nullptr) return false;
  artifact->CalculateRect(false);
  SetConfidence(*artifact, 100);
  return true;
}

zqMarginArtifacts::zqMarginArtifacts(uint32_t onMask, uint32_t exceptMask)
    : zqRemoveGraphics(onMask, exceptMask) {
  m_process = zqProcessOnce;
}

bool zqMarginArtifacts::Process(zqCSO* page) {
  const auto margin = [this](const char* parameter) {
    constexpr int32_t kUsual = 9;  // about a point
    int32_t width = 0;
    GetParameter(parameter, width);
    return width != 0 ? width : kUsual;
  };
  zqRect inner = Inflated(page->m_visRect, -margin("Artifact Margin X"), -margin("Artifact Margin Y"));

  zqArtifact* artifact = nullptr;
  std::vector<zqCSO*> outside;
  for (zqCSO* object : zqCollect(*page, kPainted | zqTypeOther, zqTypeArtifact)) {
    if (object->IsOfType(zqTypeOther)) {
      if (object->m_contentKind == VylCntMarkedPoint && !RemoveKidFromPage(false, artifact, page, object))
        return false;
    } else if (!(object->VisOutline() & inner)) {
      outside.push_back(object);
    }
  }
  const auto partlySeen = LinesPartlySeen(*page, outside);
  for (zqCSO* object : outside) {
    if (partlySeen.contains(object)) continue;
    const uint32_t flags = object->m_flags;
    if (!RemoveKidFromPage(true, artifact, page, object)) return false;
    // Text is painted as before: its ink may reach onto the page, even where its outline does not.
    if (artifact != nullptr) object->m_flags = flags;
  }
  if (artifact == nullptr) return true;
  artifact->m_kind = zqArtPrint;
  artifact->SetModified(true);
  artifact->CalculateRect(false);
  return true;
}

bool zqFixFontChanges::Process(zqCSO* page) {
  // A blank that has an actual text for itself, such as a soft hyphen, is part of its word.
  std::set<zqRect> spoken;
  for (const zqDirectKeyData& data : PayloadsOf<zqDirectKeyData>(SpokenTexts(*m_session))) {
    if (data.key == zqKeyActualText && data.letters == 0) spoken.insert(data.rect);
  }

  zqArtifact* artifact = nullptr;
  zqTextRun* word = nullptr;  // the last run that stays
  for (zqCSO* object : zqCollect(*page, zqTypeTextRun, zqTypeArtifact)) {
    auto& run = static_cast<zqTextRun&>(*object);
    if (run.m_trailBlanks < run.Length(false) || spoken.contains(run.m_visRect)) {
      word = &run;
      continue;
    }
    if (RecognitionMode() == zqModeTableCells) {
      Squeeze(run);
      continue;
    }
    if (word != nullptr) word->m_blankFollows = true;
    const uint32_t flags = run.m_flags;
    if (!RemoveKidFromPage(false, artifact, page, &run)) return false;
    // It is painted as before: a font may call a glyph a blank that leaves ink.
    if (artifact != nullptr) run.m_flags = flags;
  }
  if (artifact != nullptr) artifact->CalculateRect(false);
  return true;
}

zqRestoreBlanks::zqRestoreBlanks(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyChanged] = zqTypeTextRun;
}

bool zqRestoreBlanks::Process(zqCSO* page) {
  // Not before each letter is a run of its own again.
  if (!SetDrawnLettersAside(*page)) return SetError(zqStatusNoMemory);
  // By their numbers, which follow the page's content. The halves of a run share one.
  std::unordered_map<uint32_t, std::vector<zqTextRun*>> blanks;
  for (zqCSO* artifact : zqKids(*page, zqTypeArtifact)) {
    for (zqTextRun* run : zqRunsOf(*artifact))
      if (run->m_trailBlanks >= run->Length(false)) blanks[run->m_serial].push_back(run);
  }
  if (blanks.empty()) return true;
  for (zqTextRun* word : zqRunsOf(*page, zqTypeArtifact)) {
    if (word->m_trailBlanks == 0) continue;
    zqTextRun* last = word;  // a sentence may end in two
    for (auto next = blanks.find(word->m_serial + 1); next != blanks.end();
         next = blanks.find(last->m_serial + 1)) {
      const std::vector<zqTextRun*> found = std::move(next->second);
      blanks.erase(next);
      for (zqTextRun* blank : found) {
        const zqRect near = Inflated(last->m_visRect, LongerSide(blank->m_visRect));
        if (blank->m_fontId != word->m_fontId || !RectsOverlap(near, blank->m_visRect)) break;
        zqCSO* const artifact = blank->Parent();
        if (!last->InsertAfter(blank)) return SetError(zqStatusNoMemory);
        blank->m_visible = true;
        if (artifact->NumKids() == 0 && !zqCSO::Delete(artifact, true)) return false;
        last = blank;
      }
    }
    if (last != word && word->m_appendSpace) word->AppendSpace(false);
  }
  return true;
}
