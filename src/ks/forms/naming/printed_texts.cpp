#include "ks/forms/naming/printed_texts.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <functional>
#include <utility>

#include "foundation/letter_case.h"
#include "ks/common/scripts.h"
#include "ks/common/sentences.h"

namespace naming {
namespace {

/// A bullet, an arrow, a tick: nothing that is read out.
bool IsSymbol(const std::wstring& word) {
  return std::ranges::all_of(word, [](wchar_t c) {
    return (c >= 0x2022 && c <= 0x2024) || (c >= 0x2190 && c < 0x2460) || (c >= 0x2500 && c < 0x2E00) ||
           (c >= 0xE000 && c < 0xF900);
  });
}
bool IsLeaderDot(wchar_t c) { return c == L'.' || c == L'\u2026' || c == L'_' || c == L'\u00B7'; }

/// The words with the lines that are typed within them, as in "Total.......17", for words of their own.
std::vector<zqPrintedWord> PartedAtLeaders(std::vector<zqPrintedWord> words) {
  const auto widthOf = [](std::wstring_view text) {  // in quarters of a letter
    int64_t width = 0;
    for (const wchar_t c : text) width += c == L'\u2026' ? 8 : IsLeaderDot(c) || c == L',' ? 2 : 4;
    return width;
  };
  std::vector<zqPrintedWord> parted;
  for (zqPrintedWord& word : words) {
    const std::wstring_view whole = word.text;
    size_t from = 0;
    const auto add = [&](size_t to) {
      if (from == to) return;
      zqPrintedWord& part = parted.emplace_back(word);
      part.text = whole.substr(from, to - from);
      const auto edge = [&](size_t at) {
        return word.rect.left + zqScaled(word.rect.Width(), widthOf(whole.substr(0, at)), widthOf(whole));
      };
      // In squeezed letters, too, each has a width: two without one would each stand before the other.
      part.rect.left = std::min(edge(from), word.rect.right - 1);
      part.rect.right = std::max(edge(to), part.rect.left + 1);
      from = to;
    };
    for (size_t at = 0; at < whole.size();) {
      const auto end = static_cast<size_t>(
          std::find_if_not(whole.begin() + static_cast<ptrdiff_t>(at), whole.end(), IsLeaderDot) -
          whole.begin());
      if (end - at >= 3 || whole.substr(at, end - at).find(L'\u2026') != whole.npos) add(at), add(end);
      at = std::max(end, at + 1);
    }
    add(whole.size());
  }
  return parted;
}

}  // namespace

bool HasWord(const std::wstring& text) {
  const auto areLetters = [](wchar_t a, wchar_t b) { return IsLetter(a) && IsLetter(b); };
  return std::ranges::adjacent_find(text, areLetters) != text.end();
}

bool IsAmount(const std::wstring& text) {
  constexpr size_t kLongest = 20;
  const bool hasDigit = text.find_first_of(L"0123456789") != std::wstring::npos;
  const bool begins = text.front() >= L'0' && text.front() <= L'9';
  return text.size() <= kLongest && hasDigit &&
         (begins || text.find_first_of(L"$\u20AC\u00A3") != std::wstring::npos);
}

bool IsSentenceEnd(wchar_t c) { return c == L'.' || c == L':' || c == L';' || c == L'?' || c == L'!'; }

bool InRow(const zqRect& a, const zqRect& b) {
  return 2 * zqYProjOverlap(a, b) >= std::min(a.Height(), b.Height());
}

bool OnOneLine(const Phrase& a, const Phrase& b) {
  return 3 * std::abs(a.baseline - b.baseline) < std::max(a.size, b.size);
}

PrintedTexts::PrintedTexts(std::vector<zqPrintedWord> words, const std::vector<zqRect>& lines,
                           const std::vector<zqFieldToName>& fields)
    : m_fields(fields) {
  for (const zqRect& line : lines) (line.Width() > line.Height() ? m_level : m_upright).Add(line);
  for (const zqRect& line : lines) {
    if (line.Width() > line.Height() && MeetsUpright(line)) m_cellEnds.Add(line);
  }
  for (const zqFieldToName& field : fields) {
    m_fieldRows.Add(static_cast<int32_t>(&field - fields.data()), {field.rect.top, field.rect.bottom, 0, 0});
    m_places.Add(field.rect);
    if (!field.IsBox()) m_textFields.Add(field.rect);
  }
  MakePhrases(std::move(words));
  Judge();
}

// --- What stands at some heights

std::vector<const Phrase*> PrintedTexts::PhrasesAt(int32_t top, int32_t bottom) const {
  std::vector<const Phrase*> phrases;
  for (const int32_t i : m_phraseRows.Near({top, bottom, 0, 0}))
    phrases.push_back(&m_phrases[static_cast<size_t>(i)]);
  return phrases;
}

std::vector<const Phrase*> PrintedTexts::PhrasesInRow(const zqRect& rect) const {
  std::vector<const Phrase*> phrases = PhrasesAt(rect.top, rect.bottom);
  std::erase_if(phrases, [&](const Phrase* phrase) { return !InRow(phrase->rect, rect); });
  return phrases;
}

std::vector<size_t> PrintedTexts::FieldsAt(int32_t top, int32_t bottom) const {
  const std::vector<int32_t> near = m_fieldRows.Near({top, bottom, 0, 0});
  return {near.begin(), near.end()};
}

std::vector<size_t> PrintedTexts::FieldsInRow(const zqRect& rect) const {
  std::vector<size_t> fields = FieldsAt(rect.top, rect.bottom);
  std::erase_if(fields, [&](size_t i) { return !InRow(m_fields[i].rect, rect); });
  return fields;
}

// --- What lies between two places

bool PrintedTexts::HasFieldBetween(int32_t left, int32_t right, const zqRect& row, bool boxesToo) const {
  return (boxesToo ? m_places : m_textFields).Any({left, right}, row.YProj(), [&](const zqRect& field) {
    const int32_t x = field.Center().x;
    return x > left && x < right && InRow(field, row);
  });
}

bool PrintedTexts::HasLineBetween(int32_t left, int32_t right, const zqRect& row) const {
  const int32_t y = row.Center().y;
  return m_upright.Any({left, right}, {y, y}, [&](const zqRect& line) {
    const int32_t x = line.Center().x;
    return x > left && x < right && line.top <= y && y <= line.bottom;
  });
}

bool PrintedTexts::MeetsUpright(const zqRect& line, int32_t top) const {
  const zqRect near = Inflated(line, kOwnBorder / 2);
  return m_upright.Any(near.XProj(), near.YProj(), [&](const zqRect& upright) {
    return RectsOverlap(upright, near) && (upright.top <= top || upright.bottom > near.bottom);
  });
}

// --- Texts

void PrintedTexts::MakePhrases(std::vector<zqPrintedWord> words) {
  // The sign of a box is often a letter of some font, with the field on it.
  std::erase_if(words, [&](const zqPrintedWord& word) {
    if (!word.rect.IsValid() || IsSymbol(word.text)) return true;
    const zqPoint centre = word.rect.Center();
    return std::ranges::any_of(FieldsAt(centre.y, centre.y), [&](size_t i) {
      return m_fields[i].IsBox() && m_fields[i].rect.IsPointIn(centre);
    });
  });
  words = PartedAtLeaders(std::move(words));
  std::ranges::stable_sort(words, {}, &zqPrintedWord::baseline);
  for (auto from = words.begin(); from != words.end();) {
    const int32_t slack = from->size / 3;
    const auto to = std::find_if(
        from, words.end(), [&](const zqPrintedWord& word) { return word.baseline - from->baseline > slack; });
    std::stable_sort(from, to, [](const auto& a, const auto& b) { return a.rect.left < b.rect.left; });
    const zqPrintedWord* word = nullptr;
    for (Phrase* last = nullptr; from != to; ++from) {
      // Some texts are painted twice, to look bold.
      const bool isAgain = word != nullptr && 2 * zqXProjOverlap(word->rect, from->rect) > from->rect.Width();
      if (isAgain) continue;
      word = &*from;
      const int32_t em = std::max(from->size, 1), end = last != nullptr ? last->reach : 0,
                    gap = from->rect.left - end;
      const auto dots = std::find_if_not(from->text.rbegin(), from->text.rend(), IsLeaderDot).base();
      const bool onlyDots = dots == from->text.begin();
      const bool leads = from->text.end() - dots > 1 || (onlyDots && 5 * gap > em);
      const bool near = last != nullptr && std::abs(gap) < (leads && onlyDots ? 4 : 1) * em &&
                        !HasFieldBetween(end - em / 4, from->rect.left + em / 4, from->rect) &&
                        !HasLineBetween(end - em / 4, from->rect.left + em / 4, from->rect);
      const std::wstring text(from->text.begin(), leads ? dots : from->text.end());
      if (text.empty()) {
        if (near) last->leads = true, last->reach = from->rect.right;
        continue;
      }
      if (!near || last->leads) {
        last = &m_phrases.emplace_back(Phrase{from->rect, from->baseline, from->size, {}});
      } else if (10 * gap > em) {
        last->marked |= last->text.size() <= 4 && !HasWord(last->text) && 5 * gap > 2 * em;
        last->text += L' ';
      }
      last->text += text;
      last->rect.Enclose(from->rect);
      last->reach = from->rect.right;
      last->leads = leads;
    }
  }
}

/// Tells what each phrase is beside the others.
void PrintedTexts::Judge() {
  std::vector<int32_t> sizes;
  for (Phrase& phrase : m_phrases) {
    m_phraseRows.Add(static_cast<int32_t>(sizes.size()), {phrase.rect.top, phrase.rect.bottom, 0, 0});
    m_largest = std::max(m_largest, phrase.size);
    m_highest = std::max(m_highest, phrase.rect.Height());
    sizes.push_back(phrase.size);
    // A comma behind a field ends what was said before it.
    const size_t start = phrase.text.find_first_not_of(L" ,.;:");
    if (start != std::wstring::npos) phrase.text.erase(0, start);
    // "Phone ( [   ] ) [      ]"
    const size_t end = phrase.text.find_last_not_of(L" (");
    if (end != std::wstring::npos) phrase.text.resize(end + 1);
  }
  std::ranges::sort(sizes);
  // A title names no field.
  const int32_t largest = sizes.empty() ? 0 : 3 * sizes[sizes.size() / 2] / 2;
  for (Phrase& phrase : m_phrases) phrase.hasWord = HasWord(phrase.text) && phrase.size <= largest;
  TakeOutNotes();
  // A sentence may end in a line without a word, as with 'enter "0" ......'.
  for (Phrase& phrase : m_phrases) {
    const Phrase* const line = phrase.leads && !phrase.hasWord ? NextLine(phrase, true) : nullptr;
    phrase.endsSentence =
        line != nullptr && line->hasWord && std::abs(line->rect.left - phrase.rect.left) < phrase.size;
    if (!phrase.hasWord) continue;
    phrase.cell = CellOf(phrase);
    phrase.ruled = phrase.cell.start < phrase.rect.left - phrase.size ||
                   phrase.cell.end > phrase.rect.right + phrase.size;
    m_upwards.push_back(&phrase);
  }
  std::ranges::stable_sort(m_upwards, std::greater(),
                           [](const Phrase* phrase) { return phrase->rect.bottom; });
}

/// The nearest field behind a text that is no box; null for none.
const zqRect* PrintedTexts::FieldBehind(const Phrase& phrase) const {
  const zqRect* nearest = nullptr;
  for (const size_t i : FieldsInRow(phrase.rect)) {
    const zqRect& field = m_fields[i].rect;
    if (!m_fields[i].IsBox() && field.left >= phrase.rect.right &&
        (nearest == nullptr || field.left < nearest->left))
      nearest = &field;
  }
  return nearest;
}

/// A note that runs on beside a column of fields speaks of all of them: none of its lines names the one that
/// it happens to stand level with. Labels begin anew for each field.
void PrintedTexts::TakeOutNotes() {
  constexpr size_t kFewest = 3;  // fields; two may be there for one answer
  if (m_fields.size() < kFewest) return;
  std::vector<bool> seen(m_phrases.size());
  for (size_t first = 0; first < m_phrases.size(); ++first) {
    std::vector<size_t> lines;
    size_t fields = 0, beside = 0, runningOn = 0;
    const zqRect* last = nullptr;
    bool goesOn = true;  // the sentence, since the last line beside a field
    for (size_t at = first; !seen[at] && m_phrases[at].hasWord;) {
      const Phrase& line = m_phrases[at];
      if (!lines.empty()) {
        const Phrase& above = m_phrases[lines.back()];
        if (above.size != line.size || 3 * std::abs(above.rect.left - line.rect.left) > line.size) break;
        goesOn &= GoesOnWithSmallLetter(above.text, line.text) || EndsWithCommonWord(above.text);
      }
      seen[at] = true;
      lines.push_back(at);
      if (const zqRect* const field = FieldBehind(line)) {
        runningOn += last != nullptr && field != last && goesOn;
        fields += field != last;
        beside = lines.size();
        last = field;
        goesOn = true;
      }
      const Phrase* const next = line.leads ? nullptr : NextLine(line, false);
      if (next == nullptr) break;
      at = static_cast<size_t>(next - m_phrases.data());
    }
    if (fields < kFewest || beside == fields || 2 * runningOn < fields) continue;
    std::wstring& note = m_notes.emplace_back();
    for (const size_t at : lines) {
      Phrase& line = m_phrases[at];
      line.hasWord = false;
      line.note = m_notes.size() - 1;
      note += (note.empty() ? L"" : L" ") + line.text;
    }
  }
}

/// How far the cell of a text goes to both sides; no further than the text where it has none.
zqSegm PrintedTexts::CellOf(const Phrase& phrase) const {
  const zqRect& t = phrase.rect;
  const zqSegm text(t.left - phrase.size, t.right + phrase.size);
  zqSegm cell(INT32_MIN, INT32_MAX);
  for (const zqRect& line : m_upright.At(t.Center().y)) {
    const int32_t x = line.Center().x;
    if (x <= t.left + phrase.size) cell.start = std::max(cell.start, x);
    if (x >= t.right - phrase.size) cell.end = std::min(cell.end, x);
  }
  return cell.start == INT32_MIN || cell.end == INT32_MAX
             ? text
             : zqSegm(std::min(text.start, cell.start), std::max(text.end, cell.end));
}

/// Those on its line, and on the next ones above and below.
std::vector<const Phrase*> PrintedTexts::PhrasesNear(const Phrase& phrase) const {
  const int32_t reach = 3 * m_largest;
  return PhrasesAt(phrase.rect.top - reach, phrase.rect.bottom + reach);
}

const Phrase* PrintedTexts::Before(const Phrase& phrase) const {
  // "(maximum 500)" or "Claim $75", however far behind its text
  const bool isRemark =
      phrase.text.front() == L'(' ||
      (IsAmount(phrase.text) && phrase.text.find_first_of(L"$\u20AC\u00A3") != std::wstring::npos);
  const Phrase* nearest = nullptr;
  for (const Phrase* other : PhrasesNear(phrase)) {
    if (other == &phrase || !OnOneLine(*other, phrase) || other->rect.right > phrase.rect.left ||
        (2 * (phrase.rect.left - other->reach) > 3 * phrase.size && !(isRemark && other->hasWord)) ||
        (nearest != nullptr && other->rect.left < nearest->rect.left))
      continue;
    nearest = other;
  }
  if (nearest == nullptr || HasLineBetween(nearest->rect.right, phrase.rect.left, phrase.rect))
    return nullptr;
  // A sentence may go on behind a box.
  const bool goesOn = IsSmallLetter(phrase.text.front()) && nearest->hasWord;
  return HasFieldBetween(nearest->rect.right, phrase.rect.left, phrase.rect, !goesOn) ? nullptr : nearest;
}

std::wstring PrintedTexts::ToEnd(const Phrase& phrase) const {
  for (const Phrase* next : PhrasesNear(phrase)) {
    const int32_t gap = next->rect.left - phrase.rect.right;
    if (next != &phrase && next->hasWord && !next->marked && OnOneLine(*next, phrase) && gap >= 0 &&
        gap < 2 * phrase.size && !phrase.leads &&
        !HasFieldBetween(phrase.rect.right, next->rect.left, phrase.rect) &&
        !HasLineBetween(phrase.rect.right, next->rect.left, phrase.rect))
      return phrase.text + L' ' + ToEnd(*next);
  }
  return phrase.text;
}

bool PrintedTexts::IsMarked(const Phrase& phrase) const {
  constexpr size_t kLongestMark = 4;
  if (phrase.marked) {
    // A line may begin with a number by chance, in the middle of a sentence.
    const Phrase* const line = NextLine(phrase, true);
    const bool goesOn = line != nullptr && line->hasWord && !line->marked && !line->leads &&
                        std::abs(line->rect.left - phrase.rect.left) < phrase.size / 3 &&
                        !IsSentenceEnd(line->text.back());
    if (!goesOn) return true;
  }
  return std::ranges::any_of(PhrasesNear(phrase), [&](const Phrase* mark) {
    return !mark->hasWord && mark->text.size() <= kLongestMark && OnOneLine(*mark, phrase) &&
           mark->rect.right <= phrase.rect.left && phrase.rect.left - mark->rect.right < 3 * phrase.size;
  });
}

const Phrase* PrintedTexts::NextLine(const Phrase& phrase, bool up) const {
  const Phrase* nearest = nullptr;
  int32_t least = INT32_MAX;
  for (const Phrase* other : PhrasesNear(phrase)) {
    const int32_t step = up ? phrase.baseline - other->baseline : other->baseline - phrase.baseline;
    if (step <= phrase.size / 2 || 5 * step > 9 * std::max(phrase.size, other->size) ||
        zqXProjOverlap(other->rect, phrase.rect) <= 0)
      continue;
    const int32_t away = 4 * step + std::abs(other->rect.left - phrase.rect.left);
    if (away < least) nearest = other, least = away;
  }
  if (nearest == nullptr) return nullptr;
  const zqSegm common = segm::Common(nearest->rect.XProj(), phrase.rect.XProj());
  const zqSegm gap = up ? zqSegm(nearest->rect.Center().y, phrase.rect.Center().y)
                        : zqSegm(phrase.rect.Center().y, nearest->rect.Center().y);
  const bool parted = m_level.Any(common, gap, [&](const zqRect& line) {
    return gap.IsValInside(line.Center().y) &&
           2 * segm::Length(segm::Common(line.XProj(), common)) > segm::Length(common);
  });
  return parted ? nullptr : nearest;
}

bool PrintedTexts::HasOwnField(const Phrase& line, const zqRect& field) const {
  return std::ranges::any_of(FieldsInRow(line.rect), [&](size_t i) {
    const zqRect& other = m_fields[i].rect;
    const int32_t left = std::min(line.rect.right, other.right), right = std::max(line.rect.left, other.left);
    // In a list of entries the fields stand below each other.
    const bool isNext = std::abs(other.left - field.left) < kOwnBorder && left < right;
    return !(other == field) &&
           (isNext || right - left < 2 * line.size || !HasLineBetween(left, right, line.rect));
  });
}

}  // namespace naming
