#include "ks/structure/headings/section_numbers.h"

#include "ks/common/line_count.h"
#include "ks/common/texts.h"
#include "ks/structure/headings/numbering.h"

namespace {

/// "2." and 3 of "2.3", with or without a full stop at the end.
std::pair<std::string_view, int64_t> SplitNumber(std::string_view word) {
  if (word.ends_with('.')) word.remove_suffix(1);
  const size_t last = word.rfind('.') + 1;
  return {word.substr(0, last), NumberOf(word.substr(last))};
}

}  // namespace

bool IsSentence(const zqTmpStr<char>& text) {
  constexpr int32_t kMostWordsOfTitle = 10;
  const char last = *Trimmed(text).LastChar();
  return (last == '.' || last == ',') && CountWords(text) > kMostWordsOfTitle;
}

void zqSectionNumbers::Collect(const zqPGData& paragraph) {
  constexpr int32_t kMostTitleLines = 2;
  const std::string_view word = GetFirstWord(paragraph.m_text);
  if (!IsSubSecNum(word)) return;
  const auto [stem, number] = SplitNumber(word);
  m_numbers[std::string(stem)].insert(number);
  Uses& uses = m_uses[FontKey(paragraph.m_font)];
  ++(LineCount(paragraph) > kMostTitleLines || IsSentence(paragraph.m_text) ? uses.texts : uses.titles);
}

bool zqSectionNumbers::CountSection(const zqPGData& paragraph) const {
  const std::string_view word = GetFirstWord(paragraph.m_text);
  const auto uses = m_uses.find(FontKey(paragraph.m_font));
  if (!IsSubSecNum(word) || uses == m_uses.end() || uses->second.texts > uses->second.titles) return false;
  const auto [stem, number] = SplitNumber(word);
  const auto numbers = m_numbers.find(stem);
  return number <= 1 || (numbers != m_numbers.end() &&
                         (numbers->second.contains(number - 1) || numbers->second.contains(number + 1)));
}
