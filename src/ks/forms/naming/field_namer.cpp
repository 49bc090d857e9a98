// The rules by which texts and ruling lines around a field give it a name.

#include "ks/forms/naming/field_names.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <utility>

#include "foundation/letter_case.h"
#include "foundation/rect_index.h"
#include "ks/common/geometry.h"

namespace {

/// Ruling lines within this distance of a field are its own border.
constexpr int32_t kOwnBorder = zqUnitsPerInch / 18;

bool HasWord(const std::wstring& text) {
  const auto areLetters = [](wchar_t a, wchar_t b) { return IsLetter(a) && IsLetter(b); };
  return std::ranges::adjacent_find(text, areLetters) != text.end();
}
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
      part.rect.left = edge(from), part.rect.right = edge(to);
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

/// Two texts as one name.
std::wstring Joined(const std::wstring& first, const std::wstring& second) {
  const bool open =
      !first.empty() &&
      (IsLetter(first.back()) || (first.back() >= L'0' && first.back() <= L'9') || first.back() == L')');
  return first + (open ? L", " : L" ") + second;
}

/// Whether two things stand in one row.
bool InRow(const zqRect& a, const zqRect& b) {
  return 2 * zqYProjOverlap(a, b) >= std::min(a.Height(), b.Height());
}

/// Whether two fields stand in one column. A sign before them, "+" or "$", can make them differ a little.
bool InColumn(const zqRect& a, const zqRect& b) {
  return std::max(std::abs(a.left - b.left), std::abs(a.right - b.right)) <= 2 * kOwnBorder;
}

/// "70 EUR" or "Claim $75"
bool IsAmount(const std::wstring& text) {
  constexpr size_t kLongest = 20;
  const bool hasDigit = text.find_first_of(L"0123456789") != std::wstring::npos;
  const bool begins = text.front() >= L'0' && text.front() <= L'9';
  return text.size() <= kLongest && hasDigit &&
         (begins || text.find_first_of(L"$\u20AC\u00A3") != std::wstring::npos);
}
/// "n.", "N\u00B0" or "No."
bool IsNumberSign(const std::wstring& text) {
  return (text.size() == 2 || text.size() == 3) && (text.front() == L'n' || text.front() == L'N') &&
         (text.back() == L'.' || text.back() == L'\u00B0' || text.back() == L'\u00BA');
}
bool IsSentenceEnd(wchar_t c) { return c == L'.' || c == L':' || c == L';' || c == L'?' || c == L'!'; }

/// Words of one line that are read in one go.
struct Phrase {
  zqRect rect;
  int32_t baseline = 0;
  int32_t size = 0;
  std::wstring text;
  bool hasWord = false;
  bool endsSentence = false;  ///< without a word of its own
  bool marked = false;        ///< begins with the number or letter of an item
  bool leads = false;         ///< dots lead on from it
  int32_t reach = 0;          ///< where these end
  zqSegm cell = {};           ///< from side to side
  bool ruled = false;         ///< whether ruling lines bound it there
};

bool OnOneLine(const Phrase& a, const Phrase& b) {
  return 3 * std::abs(a.baseline - b.baseline) < std::max(a.size, b.size);
}

enum Side { kBefore, kBehind, kOver, kUnder };
constexpr Side kOpposite[] = {kBehind, kBefore, kUnder, kOver};

/// A text that may be the label of a field.
struct Offer {
  int64_t distance = 0;  ///< weighed by how likely a label on this side is
  size_t field = 0;
  const Phrase* text = nullptr;
  Side side = kBefore;
};

/// Rectangles by their places: a page can have thousands.
class Places {
 public:
  void Add(const zqRect& rect) {
    m_index.Add(static_cast<int32_t>(m_rects.size()), rect);
    m_rects.push_back(rect);
  }
  /// Whether one that touches the stretch between these ends passes the test.
  template <class Test>
  bool Any(const zqSegm& x, const zqSegm& y, Test test) const {
    return x.start <= x.end && y.start <= y.end &&
           m_index.Any({y.start, y.end, x.start, x.end},
                       [&](int32_t i) { return test(m_rects[static_cast<size_t>(i)]); });
  }

 private:
  std::vector<zqRect> m_rects;
  zqRectIndex m_index;
};

class FieldNamer {
 public:
  FieldNamer(std::vector<zqPrintedWord> words, const std::vector<zqRect>& lines,
             const std::vector<zqFieldToName>& fields)
      : m_fields(fields),
        m_names(fields.size()),
        m_asked(fields.size()),
        m_labels(fields.size()),
        m_gaps(fields.size()) {
    for (const zqRect& line : lines) (line.Width() > line.Height() ? m_level : m_upright).Add(line);
    for (const zqFieldToName& field : fields) {
      m_places.Add(field.rect);
      if (!field.IsBox()) m_textFields.Add(field.rect);
    }
    MakePhrases(std::move(words));
  }
  std::vector<std::wstring> Names(zqQuestions questions);

 private:
  // --- What lies between two places
  bool HasFieldBetween(int32_t left, int32_t right, const zqRect& row, bool boxesToo = true) const;
  bool HasLineBetween(int32_t left, int32_t right, const zqRect& row) const;
  bool HasFieldOnDots(const Phrase& phrase) const {
    return phrase.leads && HasFieldBetween(phrase.rect.right, phrase.reach, phrase.rect);
  }
  /// Whether an upright meets it that reaches up to top, or goes on below. Ticks at the ends of a line do
  /// not.
  bool MeetsUpright(const zqRect& line, int32_t top = INT32_MAX) const {
    const zqRect near = Inflated(line, kOwnBorder / 2);
    return m_upright.Any(near.XProj(), near.YProj(), [&](const zqRect& upright) {
      return RectsOverlap(upright, near) && (upright.top <= top || upright.bottom > near.bottom);
    });
  }
  bool IsParted(const zqRect& field, const zqRect& text, Side side) const;

  // --- Texts
  void MakePhrases(std::vector<zqPrintedWord> words);
  const Phrase* Before(const Phrase& phrase) const;
  std::wstring ToEnd(const Phrase& phrase) const;
  bool IsMarked(const Phrase& phrase) const;
  const Phrase* NextLine(const Phrase& phrase, bool up) const;
  bool HasOwnField(const Phrase& line, const zqRect& field) const;
  std::wstring Read(const Phrase& label, Side side, size_t field) const;

  // --- Labels
  bool LooksLikeBox(const zqFieldToName& field) const {
    return field.IsBox() || field.rect.Width() <= 2 * field.rect.Height();
  }
  std::pair<int32_t, int32_t> GapsOf(size_t field) const;
  bool LabelsStandBefore(size_t field) const;
  void AddOffers(size_t field, std::vector<Offer>& offers) const;
  void SettleSides(std::vector<Offer>& offers) const;
  void GiveOwnLabels(bool buttons);
  void ReadOwnLabels();
  const Phrase* RowText(size_t field, int32_t slack = 0) const;
  zqSegm CellOf(const Phrase& phrase) const;
  const Phrase* ColumnText(size_t field) const;
  bool IsOfOtherField(const Phrase& phrase, size_t field) const;
  /// Whether a text leads to the field, with no other field between.
  bool HasRowText(size_t field) const {
    const zqFieldToName& f = m_fields[field];
    return m_row[field] != nullptr &&
           !HasFieldBetween(m_row[field]->rect.Center().x, f.rect.left, f.rect, f.IsBox());
  }
  bool HeadsColumn(size_t field) const;
  bool IsLoneBox(size_t field) const {
    return std::ranges::count_if(m_fields, [&](const zqFieldToName& other) {
             return other.IsBox() && InRow(other.rect, m_fields[field].rect);
           }) == 1;
  }
  size_t FieldBefore(size_t field) const;
  size_t FieldCarriedOn(size_t field) const;
  size_t LineCarriedOn(size_t field) const;
  const Phrase* TextBehind(size_t field) const;
  const Phrase* TextBeforeBreak(size_t field) const;
  void GiveTableNames();
  std::wstring BorrowedName(size_t field);
  const std::wstring& NameOf(size_t field);
  void AddQuestions();
  const Phrase* CaptionUnder(size_t field) const;
  void AddCaptions();

  const std::vector<zqFieldToName>& m_fields;
  std::vector<std::wstring> m_names;
  std::vector<bool> m_asked;
  std::vector<Offer> m_labels;  ///< by field; without a text where it has none of its own
  Places m_level, m_upright;    ///< ruling lines
  Places m_places, m_textFields;
  std::vector<const Phrase*> m_upwards;  ///< those with a word, from the foot of the page
  mutable std::vector<std::optional<std::pair<int32_t, int32_t>>>
      m_gaps;  ///< of boxes, to the texts beside them
  std::vector<Phrase> m_phrases;
  std::vector<const Phrase*> m_row, m_column;  ///< by field
  std::map<const Phrase*, std::set<Side>> m_taken;
  std::set<const Phrase*> m_boxLabels;
};

// --- What lies between two places

bool FieldNamer::HasFieldBetween(int32_t left, int32_t right, const zqRect& row, bool boxesToo) const {
  return (boxesToo ? m_places : m_textFields).Any({left, right}, row.YProj(), [&](const zqRect& field) {
    const int32_t x = field.Center().x;
    return x > left && x < right && InRow(field, row);
  });
}

bool FieldNamer::HasLineBetween(int32_t left, int32_t right, const zqRect& row) const {
  const int32_t y = row.Center().y;
  return m_upright.Any({left, right}, {y, y}, [&](const zqRect& line) {
    const int32_t x = line.Center().x;
    return x > left && x < right && line.top <= y && y <= line.bottom;
  });
}

/// Whether a ruling line keeps the text away from the field.
bool FieldNamer::IsParted(const zqRect& f, const zqRect& t, Side side) const {
  const zqRect own = Inflated(f, kOwnBorder);
  const auto isOwn = [&](const zqRect& line) { return own.Contains(line, 100); };
  if (side == kBefore || side == kBehind) {
    const zqSegm gap(std::min(f.Center().x, t.Center().x), std::max(f.Center().x, t.Center().x));
    const int32_t y = std::clamp(t.Center().y, f.top, f.bottom);
    return m_upright.Any(gap, {y, y}, [&](const zqRect& line) {
      return !isOwn(line) && gap.IsValInside(line.Center().x) && line.top <= y && y <= line.bottom;
    });
  }
  const zqSegm common = segm::Common(f.XProj(), t.XProj());
  const zqSegm gap = side == kOver ? zqSegm(t.Center().y, f.top + std::min(f.Height() / 2, 2 * kOwnBorder))
                                   : zqSegm(f.Center().y, t.Center().y);
  return m_level.Any(common, gap, [&](const zqRect& line) {
    // The line that one writes on stands alone, and its label may stand under it.
    const bool writtenOn =
        side == kUnder && line.Center().y <= f.bottom + kOwnBorder && !MeetsUpright(line, f.top);
    return gap.IsValInside(line.Center().y) && segm::Overlap(line.XProj(), common) && !isOwn(line) &&
           !writtenOn;
  });
}

// --- Texts

void FieldNamer::MakePhrases(std::vector<zqPrintedWord> words) {
  // The sign of a box is often a letter of some font, with the field on it.
  std::erase_if(words, [&](const zqPrintedWord& word) {
    return !word.rect.IsValid() || IsSymbol(word.text) ||
           std::ranges::any_of(m_fields, [&](const zqFieldToName& field) {
             return field.IsBox() && field.rect.IsPointIn(word.rect.Center());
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
      const auto count = from->text.end() - dots;
      const bool leads = dots == from->text.begin() ? count > 1 || 5 * gap > em : count > 1;
      const bool near = last != nullptr &&
                        std::abs(gap) < (leads && dots == from->text.begin() ? 4 : 1) * em &&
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
  std::vector<int32_t> sizes;
  for (Phrase& phrase : m_phrases) {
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

/// What is read before it in its row.
const Phrase* FieldNamer::Before(const Phrase& phrase) const {
  // "(maximum 500)" or "Claim $75", however far behind its text
  const bool isRemark =
      phrase.text.front() == L'(' ||
      (IsAmount(phrase.text) && phrase.text.find_first_of(L"$\u20AC\u00A3") != std::wstring::npos);
  const Phrase* nearest = nullptr;
  for (const Phrase& other : m_phrases) {
    if (&other == &phrase || !OnOneLine(other, phrase) || other.rect.right > phrase.rect.left ||
        (2 * (phrase.rect.left - other.reach) > 3 * phrase.size && !(isRemark && other.hasWord)) ||
        (nearest != nullptr && other.rect.left < nearest->rect.left))
      continue;
    nearest = &other;
  }
  if (nearest == nullptr || HasLineBetween(nearest->rect.right, phrase.rect.left, phrase.rect))
    return nullptr;
  // A sentence may go on behind a box.
  const bool goesOn = IsSmallLetter(phrase.text.front()) && nearest->hasWord;
  return HasFieldBetween(nearest->rect.right, phrase.rect.left, phrase.rect, !goesOn) ? nullptr : nearest;
}

/// The text with what follows it in its line.
std::wstring FieldNamer::ToEnd(const Phrase& phrase) const {
  for (const Phrase& next : m_phrases) {
    const int32_t gap = next.rect.left - phrase.rect.right;
    if (&next != &phrase && next.hasWord && !next.marked && OnOneLine(next, phrase) && gap >= 0 &&
        gap < 2 * phrase.size && !phrase.leads &&
        !HasFieldBetween(phrase.rect.right, next.rect.left, phrase.rect) &&
        !HasLineBetween(phrase.rect.right, next.rect.left, phrase.rect))
      return phrase.text + L' ' + ToEnd(next);
  }
  return phrase.text;
}

/// Whether it begins an item with a number or letter, be that in a cell of its own.
bool FieldNamer::IsMarked(const Phrase& phrase) const {
  constexpr size_t kLongestMark = 4;
  if (phrase.marked) {
    // A line may begin with a number by chance, in the middle of a sentence.
    const Phrase* const line = NextLine(phrase, true);
    const bool goesOn = line != nullptr && line->hasWord && !line->marked && !line->leads &&
                        std::abs(line->rect.left - phrase.rect.left) < phrase.size / 3 &&
                        !IsSentenceEnd(line->text.back());
    if (!goesOn) return true;
  }
  return std::ranges::any_of(m_phrases, [&](const Phrase& mark) {
    return !mark.hasWord && mark.text.size() <= kLongestMark && OnOneLine(mark, phrase) &&
           mark.rect.right <= phrase.rect.left && phrase.rect.left - mark.rect.right < 3 * phrase.size;
  });
}

/// The line of the same text above or below; null where it ends.
const Phrase* FieldNamer::NextLine(const Phrase& phrase, bool up) const {
  const Phrase* nearest = nullptr;
  int32_t least = INT32_MAX;
  for (const Phrase& other : m_phrases) {
    const int32_t step = up ? phrase.baseline - other.baseline : other.baseline - phrase.baseline;
    if (step <= phrase.size / 2 || 5 * step > 9 * std::max(phrase.size, other.size) ||
        zqXProjOverlap(other.rect, phrase.rect) <= 0)
      continue;
    const int32_t away = 4 * step + std::abs(other.rect.left - phrase.rect.left);
    if (away < least) nearest = &other, least = away;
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

/// Whether another field stands in the row of a line, which then tells of that one.
bool FieldNamer::HasOwnField(const Phrase& line, const zqRect& field) const {
  return std::ranges::any_of(m_fields, [&](const zqFieldToName& other) {
    const int32_t left = std::min(line.rect.right, other.rect.right),
                  right = std::max(line.rect.left, other.rect.left);
    // In a list of entries the fields stand below each other.
    const bool isNext = std::abs(other.rect.left - field.left) < kOwnBorder && left < right;
    return !(other.rect == field) && InRow(other.rect, line.rect) &&
           (isNext || right - left < 2 * line.size || !HasLineBetween(left, right, line.rect));
  });
}

/// The label with all its lines.
std::wstring FieldNamer::Read(const Phrase& label, Side side, size_t n) const {
  const zqRect& field = m_fields[n].rect;
  std::wstring text = label.text;
  const Phrase* first = &label;
  const bool answer = m_fields[n].IsBox();
  bool item = IsMarked(label);
  for (const Phrase* at = &label; side == kBefore && !answer && !item && (at = Before(*at)) != nullptr;) {
    if (m_boxLabels.contains(at) && !IsSmallLetter(label.text.front())) break;  // "No" before "If so, since:"
    text = at->text + L' ' + text;
    item = IsMarked(*at) || !at->hasWord;
    if (at->hasWord) first = at;
  }
  constexpr int32_t kMostLines = 6;
  const auto isTaken = [&](const Phrase& line) {
    const auto sides = m_taken.find(&line);
    return sides != m_taken.end() && !sides->second.contains(side);
  };
  const Phrase* at = first;
  for (int32_t i = 0; i < kMostLines && side != kUnder && !item; ++i) {
    const Phrase* const line = NextLine(*at, true);
    // A box may stand level with the middle of its text, or with the last line.
    // A heading is larger and keeps a distance.
    const bool isHeading =
        line != nullptr && line->hasWord && label.text.front() != L'(' &&
        (2 * line->size >= 3 * at->size ||
         (10 * line->size > 11 * at->size && 5 * (at->baseline - line->baseline) > 7 * line->size));
    if (line == nullptr || isHeading ||
        ((side == kBehind || m_boxLabels.contains(&label)) &&
         (IsSentenceEnd(line->text.back()) || 3 * std::abs(line->rect.left - at->rect.left) > at->size ||
          line->size != at->size)) ||
        (!line->hasWord && side == kBefore) || line->leads || isTaken(*line) || HasOwnField(*line, field) ||
        (side != kOver && std::abs(line->rect.left - at->rect.left) > (line->marked ? 5 : 2) * at->size))
      break;
    text = (side == kBefore ? ToEnd(*line) : line->text) + L' ' + text;
    item = IsMarked(*line);
    at = line;
  }
  at = first;
  // What goes on below the first box of a row belongs to the last one, unless it stands below the text.
  const int32_t indent = side == kBehind && HasFieldBetween(label.rect.right, INT32_MAX, label.rect)
                             ? label.size / 3
                             : 2 * label.size;
  for (int32_t i = 0; i < kMostLines && side != kOver && !at->leads; ++i) {
    const Phrase* const line = NextLine(*at, false);
    if (line == nullptr || IsMarked(*line) || !line->hasWord || isTaken(*line) || HasOwnField(*line, field) ||
        Before(*line) != nullptr || std::abs(line->rect.left - at->rect.left) > indent ||
        (side == kBefore && line->rect.right > field.left))
      break;
    text += L' ' + line->text;
    at = line;
  }
  // The number of an item often stands at its end again.
  const size_t start = text.find(L' '), end = text.rfind(L' ');
  if (start != end && !HasWord(text.substr(end)) && text.compare(0, start, text, end + 1) == 0)
    text.resize(end);
  return text;
}

// --- Labels

/// How far the texts in front of a box and behind it are.
std::pair<int32_t, int32_t> FieldNamer::GapsOf(size_t n) const {
  if (m_gaps[n]) return *m_gaps[n];
  const zqRect& box = m_fields[n].rect;
  int32_t before = 6 * box.Height(), behind = before;
  for (const Phrase& phrase : m_phrases) {
    const bool isLetter = phrase.text.size() == 1 && IsLetter(phrase.text.front());  // "Sex: [ ] F [ ] M"
    if ((!phrase.hasWord && !isLetter) || !InRow(phrase.rect, box)) continue;
    const int32_t left = box.left - phrase.rect.right, right = phrase.rect.left - box.right;
    if (phrase.rect.Center().x < box.left && left < before &&
        !HasFieldBetween(phrase.rect.right, box.left, box))
      before = std::max(left, 0);
    if (phrase.rect.Center().x > box.right && right < behind &&
        !HasFieldBetween(box.right, phrase.rect.left, box))
      behind = std::max(right, 0);
  }
  return m_gaps[n].emplace(before, behind);
}

/// Whether the boxes of this row have their texts in front of them: which side stands closer tells.
bool FieldNamer::LabelsStandBefore(size_t n) const {
  int64_t before = 0, behind = 0;
  for (size_t i = 0; i < m_fields.size(); ++i) {
    if (!LooksLikeBox(m_fields[i]) || !InRow(m_fields[i].rect, m_fields[n].rect)) continue;
    const auto [left, right] = GapsOf(i);
    before += left, behind += right;
  }
  return 3 * before < 2 * behind;
}

void FieldNamer::AddOffers(size_t n, std::vector<Offer>& offers) const {
  const zqRect& f = m_fields[n].rect;
  const bool button = m_fields[n].IsBox(), box = LooksLikeBox(m_fields[n]),
             before = button && LabelsStandBefore(n);
  // The end of a line with blanks to fill in leads to the first of the next line.
  const Phrase* const end = button ? nullptr : TextBeforeBreak(n);
  const bool isOfSentence = end != nullptr && HasFieldBetween(f.left, end->rect.left, end->rect);
  const size_t previous = button ? n : FieldBefore(n);
  for (const Phrase& phrase : m_phrases) {
    const zqRect& t = phrase.rect;
    // "M.I." is no name by itself, but tells which part of a name is meant.
    const bool isPart =
        std::ranges::all_of(phrase.text, [](wchar_t c) { return IsLetter(c) || c == L'.'; }) &&
        (t.Center().y < f.top || t.Center().y > f.bottom) && f.XProj().IsValInside(t.Center().x);
    if (zqXProjOverlap(t, f) <= 0 && !InRow(t, f)) continue;
    // So does "No." between a street and the field of its number.
    const bool isNumber = previous != n && IsNumberSign(phrase.text) && t.Center().x < f.left &&
                          m_fields[previous].rect.right < t.Center().x;
    if (!phrase.hasWord && !phrase.endsSentence && !isPart && !isNumber &&
        !(button && t.Center().x > f.right))
      continue;
    const int32_t em = std::max(phrase.size, 1);
    const int64_t room = box ? 2 * em : 0;
    Offer offer{0, n, &phrase, kBefore};
    // What starts elsewhere and runs over the field heads more than that.
    const bool isLabel = f.XProj().IsValInside(t.Center().x) || std::abs(t.left - f.left) < 2 * em ||
                         std::abs(t.Center().x - f.Center().x) < 2 * em;
    if (InRow(t, f) && t.Center().x < f.left) {
      if (button && (!before || f.left - phrase.reach > 6 * em)) continue;
      offer.distance = std::max(f.left - phrase.reach, 0);
      if (!button && m_boxLabels.contains(&phrase) && offer.distance > 3 * em) continue;
    } else if (InRow(t, f) && t.Center().x > f.right) {
      const int32_t gap = std::max(t.left - f.right, 0);
      if (gap > (button ? 6 : 2) * em || before ||
          (!button && HasRowText(n) && (!box || m_row[n]->leads || LabelsStandBefore(n))) || end != nullptr)
        continue;
      offer.side = kBehind, offer.distance = button ? gap : 3 * gap + (box ? 1 : 2) * em;
    } else if (zqXProjOverlap(t, f) <= 0) {
      continue;
    } else if (t.Center().y <= f.Center().y) {
      const int32_t gap = std::max(f.top - t.bottom, 0);
      if (2 * gap > 5 * em || !isLabel || isOfSentence || HasFieldOnDots(phrase) ||
          (button && t.bottom > f.top + em / 2))
        continue;
      offer.side = kOver, offer.distance = 2 * gap + room + (std::abs(t.left - f.left) < em ? 0 : 2 * em) +
                                           (m_boxLabels.contains(&phrase) ? 3 * em : 0);
    } else {
      const int32_t gap = std::max(t.top - f.bottom, 0);
      if (gap > em || button) continue;
      const Phrase* const line = NextLine(phrase, false);
      const bool isParagraph =
          line != nullptr && std::abs(line->rect.left - t.left) < em && NextLine(*line, false) != nullptr;
      if (isParagraph || !isLabel || isOfSentence || HasRowText(n) || IsMarked(phrase) ||
          m_boxLabels.contains(&phrase))
        continue;
      offer.side = kUnder, offer.distance = 3 * gap + em + room;
    }
    if (IsParted(f, t, offer.side)) {
      // One line may underline all the labels of a row of cells.
      const bool inTable =
          HasRowText(n) && (m_row[n]->leads || HasLineBetween(m_row[n]->rect.right, f.left, f));
      if (offer.side != kOver || inTable || std::abs(f.left - t.left) > em || f.top - t.bottom > em) continue;
      offer.distance += 3 * em;
    }
    const zqRect way(std::min(f.Center().y, t.Center().y), std::max(f.Center().y, t.Center().y), f.left,
                     f.right);
    const bool blocked =
        offer.side == kBefore || offer.side == kBehind
            ? HasFieldBetween(std::min(f.right, t.right), std::max(f.left, t.left), f)
            : std::ranges::any_of(m_fields, [&](const zqFieldToName& other) {
                return !(other.rect == f) &&
                       way.IsPointIn({other.rect.Center().y,
                                      std::clamp(f.Center().x, other.rect.left, other.rect.right)}) &&
                       !InRow(other.rect, f);
              });
    if (!blocked) offers.push_back(offer);
  }
}

/// Where fields and texts take turns down the page, each text could name the field over or under it. Which it
/// is tells the end of the row that has a text more.
void FieldNamer::SettleSides(std::vector<Offer>& offers) const {
  std::vector<size_t> group(m_fields.size());
  for (size_t i = 0; i < group.size(); ++i) group[i] = i;
  const auto root = [&](size_t i) {
    while (group[i] != i) i = group[i] = group[group[i]];
    return i;
  };
  std::map<const Phrase*, size_t> firstOf;
  std::map<size_t, std::array<std::set<size_t>, 2>> having;
  const auto isCaption = [&](const Offer& offer) {
    return (offer.side == kOver || offer.side == kUnder) &&
           m_fields[offer.field].rect.XProj().IsValInside(offer.text->rect.Center().x);
  };
  for (const Offer& offer : offers) {
    if (isCaption(offer))
      group[root(offer.field)] = root(firstOf.emplace(offer.text, offer.field).first->second);
  }
  // The fields of a row have their texts on the same side.
  for (size_t i = 0; i < m_fields.size(); ++i) {
    for (size_t k = 0; k < i; ++k) {
      if (InRow(m_fields[i].rect, m_fields[k].rect)) group[root(i)] = root(k);
    }
  }
  for (const Offer& offer : offers) {
    if (isCaption(offer)) having[root(offer.field)][offer.side == kUnder].insert(offer.field);
  }
  // Below each other in a column, they have them on the same side, too.
  std::map<size_t, std::set<Side>> sides;
  for (const Offer& offer : offers) sides[offer.field].insert(offer.side);
  const auto standsInRows = [&](size_t n) {
    const zqRect& f = m_fields[n].rect;
    return sides[n].contains(kBefore) && std::ranges::count_if(sides, [&](const auto& other) {
                                           const zqRect& r = m_fields[other.first].rect;
                                           return InColumn(r, f) && other.second == std::set{kBefore};
                                         }) > 1;
  };
  for (Offer& offer : offers) {
    if (offer.side == kOver && standsInRows(offer.field)) offer.distance += 2 * zqUnitsPerInch;
    const auto& [over, under] = having[root(offer.field)];
    if (offer.side == kOver && under.size() > over.size()) offer.distance += zqUnitsPerInch;
  }
}

void FieldNamer::GiveOwnLabels(bool buttons) {
  std::vector<Offer> offers;
  for (size_t i = 0; i < m_fields.size(); ++i) {
    if (m_names[i].empty() && m_fields[i].kind != zqFieldKind::kPushButton && m_fields[i].IsBox() == buttons)
      AddOffers(i, offers);
  }
  if (!buttons) SettleSides(offers);
  std::ranges::stable_sort(offers, {}, &Offer::distance);
  for (const Offer& offer : offers) {
    // A text between two fields belongs to the nearer one. But what stands behind a box may go on to a line.
    const auto sides = m_taken.find(offer.text);
    const bool taken = !buttons && sides != m_taken.end() && sides->second.contains(kOpposite[offer.side]) &&
                       !m_boxLabels.contains(offer.text);
    if (m_labels[offer.field].text != nullptr || taken) continue;
    m_labels[offer.field] = offer;
    m_taken[offer.text].insert(offer.side);
    if (buttons) m_boxLabels.insert(offer.text);
  }
}

void FieldNamer::ReadOwnLabels() {
  for (const Offer& label : m_labels) {
    if (label.text == nullptr) continue;
    std::wstring& name = m_names[label.field];
    name = Read(*label.text, label.side, label.field);
    // A sentence may go on behind a box: "For more room, tick here [ ] and go to page 4."
    const bool goesOn = label.side == kBehind && m_fields[label.field].IsBox() &&
                        IsSmallLetter(label.text->text.front()) && IsLoneBox(label.field);
    const Phrase* const start = goesOn ? RowText(label.field) : nullptr;
    if (start != nullptr && !start->leads &&
        2 * (m_fields[label.field].rect.left - start->rect.right) < 5 * start->size)
      name = Read(*start, kBefore, label.field) + L' ' + name;
  }
}

// --- Tables

/// The first text with a word in front of the field, wherever in its row.
const Phrase* FieldNamer::RowText(size_t n, int32_t slack) const {
  const zqRect f = Inflated(m_fields[n].rect, 0, slack);
  const Phrase* nearest = nullptr;
  for (const Phrase& phrase : m_phrases) {
    if ((phrase.hasWord || phrase.endsSentence) && phrase.rect.Center().x < f.left && InRow(phrase.rect, f) &&
        !(m_boxLabels.contains(&phrase) && !m_fields[n].IsBox()) &&
        (nearest == nullptr || phrase.rect.right > nearest->rect.right))
      nearest = &phrase;
  }
  return nearest;
}

/// Whether the text speaks of another field than one further down: it shares a ruled cell with that, or
/// stands right before it.
bool FieldNamer::IsOfOtherField(const Phrase& phrase, size_t n) const {
  const zqRect &f = m_fields[n].rect, &t = phrase.rect;
  const auto isWalled = [&](const zqRect& upper, const zqRect& lower) {
    const zqSegm gap(upper.Center().y, lower.Center().y), common = segm::Common(f.XProj(), upper.XProj());
    return m_level.Any(common, gap, [&](const zqRect& line) {
      return gap.IsValInside(line.Center().y) && segm::Overlap(line.XProj(), common) && MeetsUpright(line);
    });
  };
  const bool leadsOn =
      m_textFields.Any({t.Center().x, t.right + 2 * phrase.size}, t.YProj(), [&](const zqRect& r) {
        return InRow(r, t) && r.Center().x > t.Center().x && r.left - t.right < 2 * phrase.size;
      });
  return leadsOn || m_places.Any(f.XProj(), {INT32_MIN, f.top}, [&](const zqRect& r) {
    return r.Center().y < f.top && zqXProjOverlap(r, f) > 0 && isWalled(r, f) &&
           !(r.Center().y < t.Center().y ? isWalled(r, t) : isWalled(t, r));
  });
}

/// How far the cell of a text goes to both sides; no further than the text where it has none.
zqSegm FieldNamer::CellOf(const Phrase& phrase) const {
  const zqRect& t = phrase.rect;
  const zqSegm text(t.left - phrase.size, t.right + phrase.size);
  zqSegm cell(INT32_MIN, INT32_MAX);
  m_upright.Any({INT32_MIN, INT32_MAX}, {t.Center().y, t.Center().y}, [&](const zqRect& line) {
    const int32_t x = line.Center().x;
    if (x <= t.left + phrase.size) cell.start = std::max(cell.start, x);
    if (x >= t.right - phrase.size) cell.end = std::min(cell.end, x);
    return false;
  });
  return cell.start == INT32_MIN || cell.end == INT32_MAX
             ? text
             : zqSegm(std::min(text.start, cell.start), std::max(text.end, cell.end));
}

/// The first text with a word above the field, with none but fields of its column between.
const Phrase* FieldNamer::ColumnText(size_t n) const {
  constexpr int32_t kFarthestHead = 10;  // lines
  const zqRect& f = m_fields[n].rect;
  const int32_t y = f.Center().y;
  const auto hasWall = [&](int32_t x) {  // so that it stands in the same table
    return m_upright.Any({x - 2 * kOwnBorder, x + 2 * kOwnBorder}, {y, y},
                         [](const zqRect&) { return true; });
  };
  const auto heads = [&](const Phrase* phrase) {
    return phrase->rect.Center().y <= f.top && phrase->cell.IsValInside(f.Center().x) &&
           (!phrase->ruled || hasWall(phrase->cell.start) || hasWall(phrase->cell.end)) &&
           !IsOfOtherField(*phrase, n);
  };
  const auto found = std::ranges::find_if(m_upwards, heads);
  const Phrase* const nearest = found != m_upwards.end() ? *found : nullptr;
  const bool isOther = nearest != nullptr && std::ranges::any_of(m_fields, [&](const zqFieldToName& field) {
                         const zqRect& r = field.rect;
                         return r.Center().y > nearest->rect.bottom && r.Center().y < f.top &&
                                zqXProjOverlap(r, f) > 0 && !InColumn(r, f);
                       });
  if (nearest == nullptr || isOther) return nullptr;
  // Without a cell, a head stands close to the first field of its column. The head of the page does not.
  if (nearest->ruled) return nearest;
  int32_t first = f.top;
  for (const zqFieldToName& field : m_fields) {
    if (field.rect.Center().y > nearest->rect.bottom && InColumn(field.rect, f))
      first = std::min(first, field.rect.top);
  }
  return first - nearest->rect.bottom > kFarthestHead * nearest->size ? nullptr : nearest;
}

/// Whether the text over the field is the head of its column, and not of all that follows.
bool FieldNamer::HeadsColumn(size_t n) const {
  const Phrase* const head = m_column[n];
  if (head == nullptr) return false;
  bool alone = true, differs = false;
  for (size_t i = 0; i < m_fields.size(); ++i) {
    if (i == n || !InRow(m_fields[i].rect, m_fields[n].rect)) continue;
    alone = false;
    differs |= m_column[i] != head;
  }
  return (alone || differs) && head->rect.Width() <= 2 * m_fields[n].rect.Width() + 2 * head->size;
}

/// The field in front of this one; its own number when there is none.
size_t FieldNamer::FieldBefore(size_t n) const {
  const zqRect& f = m_fields[n].rect;
  size_t nearest = n;
  for (size_t i = 0; i < m_fields.size(); ++i) {
    const zqRect& r = m_fields[i].rect;
    if (!m_fields[i].IsBox() && InRow(r, f) && r.left < f.left &&
        (nearest == n || r.left > m_fields[nearest].rect.left))
      nearest = i;
  }
  return nearest;
}

/// The same when this one is another piece of it, as of a date.
size_t FieldNamer::FieldCarriedOn(size_t n) const {
  const zqRect& f = m_fields[n].rect;
  const size_t nearest = FieldBefore(n);
  if (nearest == n || m_fields[n].IsBox()) return n;
  int32_t gap = f.left - m_fields[nearest].rect.right;
  for (const Phrase& phrase : m_phrases) {
    if (InRow(phrase.rect, f) && (!phrase.hasWord || phrase.rect.right > f.left))
      gap -= std::max(segm::Length(segm::Common(phrase.rect.XProj(), {m_fields[nearest].rect.right, f.left})),
                      0);
  }
  return gap <= 2 * f.Height() ? nearest : n;
}

/// The field over this one when this is another line of it; its own number when there is none.
size_t FieldNamer::LineCarriedOn(size_t n) const {
  const zqRect& f = m_fields[n].rect;
  size_t nearest = n;
  for (size_t i = 0; i < m_fields.size(); ++i) {
    const zqRect& r = m_fields[i].rect;
    if (i != n && !m_fields[i].IsBox() && r.Center().y < f.top && f.top - r.bottom < f.Height() &&
        std::abs(r.left - f.left) < kOwnBorder && r.Width() > 5 * f.Height() && f.Width() > 5 * f.Height())
      nearest = i;
  }
  return m_fields[n].IsBox() ? n : nearest;
}

const Phrase* FieldNamer::TextBehind(size_t n) const {
  const zqRect& f = m_fields[n].rect;
  for (const Phrase& phrase : m_phrases) {
    const int32_t gap = phrase.rect.left - f.right;
    if (phrase.hasWord && InRow(phrase.rect, f) && phrase.rect.Center().x > f.right &&
        gap < 2 * phrase.size && !HasFieldBetween(f.right, phrase.rect.left, f))
      return &phrase;
  }
  return nullptr;
}

/// The end of the line above, where a sentence breaks off that goes on behind the field.
const Phrase* FieldNamer::TextBeforeBreak(size_t n) const {
  const zqRect& f = m_fields[n].rect;
  const Phrase *last = nullptr, *next = nullptr;
  for (const Phrase& phrase : m_phrases) {
    if (InRow(phrase.rect, f)) {
      if (phrase.rect.Center().x < f.left) return nullptr;
      if (next == nullptr || phrase.rect.left < next->rect.left) next = &phrase;
    } else if (phrase.baseline < f.Center().y && f.bottom - phrase.baseline < 3 * phrase.size &&
               (last == nullptr || phrase.rect.right > last->rect.right)) {
      last = &phrase;
    }
  }
  const bool goesOn = next != nullptr   ? IsSmallLetter(next->text.front())
                      : last != nullptr ? last->text.back() == L':'
                                        : false;
  return goesOn && last != nullptr && last->hasWord && !last->leads && !m_boxLabels.contains(last) &&
                 last->rect.left > f.right && !HasFieldBetween(last->rect.right, INT32_MAX, last->rect) &&
                 !HasLineBetween(f.left, last->rect.left, last->rect)
             ? last
             : nullptr;
}

void FieldNamer::GiveTableNames() {
  std::map<const Phrase*, std::set<const Phrase*>> columns, rows;
  for (size_t i = 0; i < m_fields.size(); ++i) {
    if (m_row[i] == nullptr || !HeadsColumn(i)) continue;
    columns[m_row[i]].insert(m_column[i]);
    rows[m_column[i]].insert(m_row[i]);
  }
  // A text may only name the field that follows it.
  for (size_t i = 0; i < m_fields.size(); ++i) {
    if (m_row[i] != nullptr && !HeadsColumn(i) &&
        !HasFieldBetween(m_row[i]->rect.Center().x, m_fields[i].rect.left, m_fields[i].rect))
      columns.erase(m_row[i]);
  }
  for (size_t i = 0; i < m_fields.size(); ++i) {
    if (m_row[i] != nullptr && HeadsColumn(i) && columns[m_row[i]].size() > 1 && rows[m_column[i]].size() > 1)
      m_names[i] = Joined(Read(*m_row[i], kBefore, i), Read(*m_column[i], kOver, i));
  }
}

/// Boxes with the same answer are told apart by what is asked.
void FieldNamer::AddQuestions() {
  std::map<std::wstring, int32_t> count;
  for (size_t i = 0; i < m_fields.size(); ++i) count[m_names[i]] += m_fields[i].IsBox();
  const std::vector<std::wstring> answers = m_names;
  for (size_t i = 0; i < m_fields.size(); ++i) {
    // "Family   70 EUR [ ]"
    const Phrase* const label = m_labels[i].side == kBefore ? m_labels[i].text : nullptr;
    const bool isAmount = label != nullptr && IsAmount(label->text);
    if (!m_fields[i].IsBox() || (count[answers[i]] < 2 && HasWord(answers[i]) && !isAmount)) continue;
    const Phrase* question = nullptr;
    for (const Phrase& phrase : m_phrases) {
      if (phrase.hasWord && phrase.rect.Center().x < m_fields[i].rect.left &&
          InRow(phrase.rect, m_fields[i].rect) && !m_taken.contains(&phrase) &&
          (question == nullptr || phrase.rect.right > question->rect.right))
        question = &phrase;
    }
    if (question != nullptr && !answers[i].empty())
      m_names[i] = Joined(Read(*question, kBefore, i), answers[i]);
  }
}

/// A text of its own under a field whose name comes from elsewhere.
const Phrase* FieldNamer::CaptionUnder(size_t n) const {
  const zqRect& f = m_fields[n].rect;
  const auto found = std::ranges::find_if(m_phrases, [&](const Phrase& phrase) {
    const zqRect& t = phrase.rect;
    return phrase.hasWord && !phrase.leads && t.Center().y > f.bottom &&
           2 * (t.top - f.bottom) < 3 * phrase.size && t.left > f.left - phrase.size &&
           t.right < f.right + phrase.size && NextLine(phrase, false) == nullptr && !IsParted(f, t, kUnder) &&
           phrase.text.find_first_of(L"0123456789") == std::wstring::npos;  // as the foot of the page has
  });
  return found != m_phrases.end() && (m_labels[n].text == &*found || !m_taken.contains(&*found)) ? &*found
                                                                                                 : nullptr;
}

/// The parts of a date or an address that have one name: "Born on" with "Day", "Month" and "Year" below.
void FieldNamer::AddCaptions() {
  std::vector<const Phrase*> captions;
  for (size_t i = 0; i < m_fields.size(); ++i)
    captions.push_back(m_fields[i].IsBox() ? nullptr : CaptionUnder(i));
  for (size_t i = 0; i < m_fields.size(); ++i) {
    if (captions[i] == nullptr || m_labels[i].text == captions[i] || m_names[i].empty()) continue;
    bool isPart = false;
    for (size_t k = 0; k < m_fields.size(); ++k) {
      const bool hasOther = m_labels[k].text != nullptr && m_labels[k].side != kUnder;
      isPart =
          isPart || (k != i && captions[k] != nullptr && !hasOther && OnOneLine(*captions[k], *captions[i]));
    }
    if (isPart) m_names[i] = Joined(m_names[i], captions[i]->text);
  }
}

/// What a field without a label of its own is called.
std::wstring FieldNamer::BorrowedName(size_t n) {
  const Phrase *const row = m_row[n], *const column = m_column[n];
  if (HasRowText(n)) return Read(*row, kBefore, n);
  if (const Phrase* const start = m_fields[n].IsBox() ? nullptr : TextBeforeBreak(n)) return start->text;
  if (const Phrase* const behind = LooksLikeBox(m_fields[n]) ? TextBehind(n) : nullptr)
    return Read(*behind, kBehind, n);
  // The amount of an entry whose text goes on in a second line.
  if (const size_t before = FieldBefore(n); before != n) {
    const auto& [distance, field, text, side] = m_labels[before];
    if (text != nullptr && side == kOver && m_taken[text].contains(kBefore)) return NameOf(before);
  }
  // Further lines to write on, below one with its label in front.
  size_t first = n;
  while (m_labels[first].text == nullptr && LineCarriedOn(first) != first) first = LineCarriedOn(first);
  if (first != n && m_labels[first].text != nullptr && m_labels[first].side == kBefore) return NameOf(first);
  if (HeadsColumn(n)) return Read(*column, kOver, n);
  for (const size_t whole : {FieldCarriedOn(n), LineCarriedOn(n)}) {
    if (whole != n) return NameOf(whole);
  }
  if (column != nullptr) return Read(*column, kOver, n);
  // Some fields lie a little higher or lower than their text.
  const Phrase* const near = RowText(n, m_fields[n].rect.Height() / 2);
  return near != nullptr ? Read(*near, kBefore, n) : std::wstring();
}

const std::wstring& FieldNamer::NameOf(size_t n) {
  if (m_names[n].empty() && !m_asked[n]) {
    m_asked[n] = true;
    m_names[n] = BorrowedName(n);
  }
  return m_names[n];
}

std::vector<std::wstring> FieldNamer::Names(zqQuestions questions) {
  for (size_t i = 0; i < m_fields.size(); ++i) m_row.push_back(RowText(i)), m_column.push_back(ColumnText(i));
  GiveTableNames();
  GiveOwnLabels(true);
  GiveOwnLabels(false);
  ReadOwnLabels();
  for (size_t i = 0; i < m_fields.size(); ++i) m_row[i] = RowText(i);
  for (size_t i = 0; i < m_fields.size(); ++i) {
    if (m_fields[i].kind != zqFieldKind::kPushButton) NameOf(i);
  }
  AddCaptions();
  if (questions == zqQuestions::kReadFirst) AddQuestions();
  for (size_t i = 0; i < m_fields.size(); ++i) {
    if (!m_names[i].empty() && !HasWord(m_names[i]) && FieldBefore(i) != i &&
        HasWord(m_names[FieldBefore(i)]))
      m_names[i] = Joined(m_names[FieldBefore(i)], m_names[i]);
  }
  return std::move(m_names);
}

}  // namespace

std::vector<std::wstring> NamesOfFields(std::vector<zqPrintedWord> words, const std::vector<zqRect>& lines,
                                        const std::vector<zqFieldToName>& fields, zqQuestions questions) {
  return FieldNamer(std::move(words), lines, fields).Names(questions);
}
