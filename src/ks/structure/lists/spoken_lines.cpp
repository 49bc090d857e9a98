#include "ks/structure/lists/spoken_lines.h"

#include <algorithm>
#include <map>

#include "foundation/letter_case.h"
#include "ks/common/line_count.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/structure/lists/item_groups.h"
#include "ks/structure/lists/item_runs.h"

namespace {

/// All lines of the document that begin with the same dash.
struct Dashed {
  /// A reply may be short, and many are no questions. A list that is nothing but questions has no answers. A
  /// question may be among the points of a slide, too, so something has to stand as paragraphs do.
  bool IsTalk(const zqParagraphIndex& index) const {
    constexpr size_t kLinesPerSign = 10;
    return kLinesPerSign * (answers + speakers) >= slots.size() && 4 * sentences >= 3 * slots.size() &&
           2 * hanging <= longer &&
           (longer + speakers > 0 ||
            std::ranges::any_of(slots, [&](uint32_t slot) { return BeginsAsParagraphs(index, slot); }));
  }

  std::set<uint32_t> slots{};
  size_t sentences = 0, answers = 0, speakers = 0;
  size_t longer = 0, hanging = 0;  ///< of several lines, and those that go on behind the dash
  bool asked = false;              ///< the last line is a question
};

/// Whether a teller breaks in, behind a dash of his own.
bool NamesSpeaker(std::wstring_view text) {
  constexpr std::wstring_view kEndsOfSpeech = L",.!?\u2026\"\u201D\u00BB", kBlanks = L" \u00A0";
  for (size_t i = 1; i + 1 < text.size(); ++i) {
    if (!IsWideDash(text[i]) || !IsOneOf(text[i - 1], kBlanks)) continue;
    const size_t before = text.find_last_not_of(kBlanks, i - 1),
                 next = text.find_first_not_of(kBlanks, i + 1);
    if (before != text.npos && next != text.npos && IsOneOf(text[before], kEndsOfSpeech) &&
        IsSmallLetter(text[next]))
      return true;
  }
  return false;
}

}  // namespace

std::set<uint32_t> FindSpokenLines(const zqDocSurvey& doc) {
  std::map<wchar_t, Dashed> kinds;
  for (uint32_t slot = 1; slot < doc.index.NumSlots(); ++slot) {
    const zqPGData* const record = doc.index.CurrPGData(slot);
    if (record == nullptr || record->m_type != zqTextListItem) continue;
    const zqTmpStr<wchar_t> trimmed = Trimmed(record->m_unicode.Get());
    const std::wstring_view text = View(trimmed);
    if (text.size() < 2 || !IsWideDash(text[0])) continue;
    Dashed& kind = kinds[text[0]];
    kind.slots.insert(slot);
    const bool asks = text.ends_with(L'?');
    kind.answers += kind.asked && !asks;
    kind.asked = asks;
    kind.sentences += EndsWithStop(text);
    kind.speakers += NamesSpeaker(text);
    const zqLIData* const place = FindItemPlace(doc, doc.index.ParagraphOf(slot));
    if (place == nullptr || LineCount(*record) < 2) continue;
    ++kind.longer;
    kind.hanging += place->m_bodyStart > place->m_labelStart;
  }
  std::set<uint32_t> spoken;
  for (const auto& [dash, kind] : kinds) {
    if (kind.IsTalk(doc.index)) spoken.insert(kind.slots.begin(), kind.slots.end());
  }
  return spoken;
}
