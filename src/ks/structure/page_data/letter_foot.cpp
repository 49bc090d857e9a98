#include "ks/structure/page_data/letter_foot.h"

#include <algorithm>
#include <string>

#include "ks/cleanup/pagination/page_words.h"
#include "ks/common/contacts.h"
#include "ks/common/texts.h"

namespace {

bool IsNamedInAddress(const zqPGData& name, std::wstring_view text) {
  constexpr size_t kShortest = 4;  // letters
  constexpr std::wstring_view kBlanks = L" \u00A0\t\n";
  const std::wstring own = zqInSmallLetters(View(name.m_unicode.Get())), below = zqInSmallLetters(text);
  const auto anyWord = [&](std::wstring_view of, auto holds) {
    for (size_t at = of.find_first_not_of(kBlanks); at != of.npos;) {
      const size_t end = std::min(of.find_first_of(kBlanks, at), of.size());
      if (holds(of.substr(at, end - at))) return true;
      at = of.find_first_not_of(kBlanks, end);
    }
    return false;
  };
  return anyWord(below, [&](std::wstring_view address) {
    if (!HasNetAddress(address)) return false;
    address.remove_prefix(address.find(L'@') + 1);  // whoever reads it may be called as the line above
    return anyWord(own, [&](std::wstring_view word) {
      return word.size() >= kShortest && address.find(word) != address.npos;
    });
  });
}

}  // namespace

bool zqNamesHouse(const zqPGData& line, std::span<const zqPGData* const> texts) {
  return std::ranges::any_of(
      texts, [&](const zqPGData* text) { return IsNamedInAddress(line, View(text->m_unicode.Get())); });
}

bool zqIsLetterFoot(std::span<const zqPGData* const> texts, float textSize) {
  constexpr float kSmall = 0.85f;  // of the text above
  const auto isSmall = [textSize](const zqPGData* text) { return text->m_font.vSize < kSmall * textSize; };
  if (texts.size() > 1 && !isSmall(texts.front())) {
    const zqPGData& name = *texts.front();
    texts = texts.subspan(1);
    if (!zqNamesHouse(name, texts)) return false;
  }
  return !texts.empty() && std::ranges::all_of(texts, isSmall) &&
         std::ranges::any_of(texts,
                             [](const zqPGData* text) { return TellsContact(View(text->m_unicode.Get())); });
}
