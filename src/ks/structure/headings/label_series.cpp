#include "ks/structure/headings/label_series.h"

#include <algorithm>

#include "foundation/caption_labels.h"
#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "ks/common/line_count.h"
#include "ks/common/texts.h"
#include "ks/structure/headings/numbering.h"

namespace {

/// The narrow text says nothing of it.
bool IsInFarEastText(const zqPGData& paragraph) { return (paragraph.m_glyphTypes & zqGlyphsFarEast) != 0; }

/// "2." and "3" of "2.3", with or without a full stop at the end.
zqSeriesLabel SplitNumber(std::string_view word) {
  if (word.ends_with('.')) word.remove_suffix(1);
  const size_t last = word.rfind('.') + 1;
  return {{word.begin(), word.begin() + static_cast<ptrdiff_t>(last)}, std::string(word.substr(last)), false};
}

/// "Art. 12", "§ 12", "Annex B", "Part IV", and in far-east text "第3章". Figures and tables are counted
/// apart.
zqSeriesLabel WordWithCount(std::wstring_view text) {
  constexpr size_t kLongestWord = 12, kMostDigits = 3;
  constexpr std::wstring_view kSigns = L"\u00A7\u2116#";
  const auto skip = [text](size_t from, auto test) {
    while (from < text.size() && test(text[from])) ++from;
    return from;
  };
  const size_t start = skip(0, IsWideBlank);
  size_t end = skip(start, IsLetter);
  if (end == start) end = skip(start, [&](wchar_t c) { return IsOneOf(c, kSigns); });
  const size_t count = skip(end, [](wchar_t c) { return IsWideBlank(c) || IsWideStop(c); });
  size_t last = skip(count, [](wchar_t c) { return c >= L'0' && c <= L'9'; });
  if (last == count && count > end) {
    last = skip(count, [](wchar_t c) { return c >= L'A' && c <= L'Z'; });
    if (last < text.size() && IsLetter(text[last])) return {};
  }
  if (last + 1 < text.size() && IsWideStop(text[last]) && text[last + 1] >= L'0' && text[last + 1] <= L'9')
    return {};
  if (end == start || end - start > kLongestWord || last == count || last - count > kMostDigits ||
      CaptionOf(text.substr(0, last)) != zqCaptionOf::kNothing)
    return {};
  return {
      std::wstring(text.substr(start, end - start)),
      std::string(text.begin() + static_cast<ptrdiff_t>(count), text.begin() + static_cast<ptrdiff_t>(last)),
      skip(last, [](wchar_t c) { return IsWideBlank(c) || IsOneOf(c, L".:"); }) == text.size()};
}

bool IsTitle(const zqPGData& paragraph, const zqSeriesLabel& label) {
  constexpr int32_t kMostTitleLines = 2;
  if (LineCount(paragraph) > kMostTitleLines) return false;
  if (!label.HasWord()) return !IsSentence(paragraph.m_text);
  return label.alone || !IsOneOf(*Trimmed(paragraph.m_unicode.Get()).LastChar(),
                                 L".,:;\u3001\u3002\uFF0C\uFF0E\uFF1A\uFF1B");
}

}  // namespace

bool IsSentence(const zqTmpStr<char>& text) {
  constexpr int32_t kMostWordsOfTitle = 10;
  return IsOneOf(*Trimmed(text).LastChar(), ".,;:!") && CountWords(text) > kMostWordsOfTitle;
}

zqSeriesLabel SeriesLabelOf(const zqPGData& paragraph) {
  const std::string_view word = GetFirstWord(paragraph.m_text);
  if (!IsInFarEastText(paragraph) && IsSubSecNum(word)) return SplitNumber(word);
  const zqSeriesLabel label = WordWithCount(View(paragraph.m_unicode.Get()));
  // "A Tables" has one without a full stop.
  const std::string letter = std::string(word) + (word.ends_with('.') ? "" : ".");
  if (IsInFarEastText(paragraph) || !IsLetteredNumber(letter) || (!label.count.empty() && letter != word))
    return label;
  return {{}, letter.substr(0, letter.size() - 1), false};
}

void zqLabelSeries::Collect(const zqPGData& paragraph) {
  const zqSeriesLabel label = SeriesLabelOf(paragraph);
  if (label.count.empty()) return;
  m_counts[SeriesOf(label, paragraph)].insert(label.count + '.');
  if (label.IsLetter()) return;
  Uses& uses = m_uses[{FontKey(paragraph.m_font), label.HasWord()}];
  ++(IsTitle(paragraph, label) ? uses.titles : uses.texts);
}

bool zqLabelSeries::GoesOn(const zqPGData& paragraph) const {
  const zqSeriesLabel label = SeriesLabelOf(paragraph);
  const auto counts = m_counts.find(SeriesOf(label, paragraph));
  if (label.count.empty() || counts == m_counts.end() ||
      (label.IsLetter() && !counts->second.contains("A.") && !counts->second.contains("I.")))
    return false;
  const std::string own = label.count + '.';
  return std::ranges::any_of(counts->second, [&own](const std::string& other) {
    return IsNextLabel(own, other) || IsNextLabel(other, own);
  });
}

bool zqLabelSeries::CountSection(const zqPGData& paragraph) const {
  const zqSeriesLabel label = SeriesLabelOf(paragraph);
  const auto uses = m_uses.find({FontKey(paragraph.m_font), label.HasWord()});
  if (label.count.empty() || label.IsLetter() || uses == m_uses.end() || uses->second.texts > uses->second.titles) return false;
  if (label.HasWord())
    return (label.alone || (IsInFarEastText(paragraph) && IsTitle(paragraph, label))) && GoesOn(paragraph);
  return NumberOf(label.count) <= 1 || GoesOn(paragraph);
}
