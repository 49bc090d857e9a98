/*
 * Counts words piece by piece between blanks, and lets letters of scripts without blanks add
 * tenths of a word.
 */
#include "foundation/word_count.h"

#include <glib.h>

#include <algorithm>
#include <numeric>

int ShareOfWord(wchar_t c) {
  switch (g_unichar_get_script(static_cast<gunichar>(c))) {
    case G_UNICODE_SCRIPT_HAN:
    case G_UNICODE_SCRIPT_HIRAGANA:
    case G_UNICODE_SCRIPT_KATAKANA:
      return 5;
    case G_UNICODE_SCRIPT_THAI:
    case G_UNICODE_SCRIPT_LAO:
    case G_UNICODE_SCRIPT_KHMER:
    case G_UNICODE_SCRIPT_MYANMAR:
      return 2;
    default:
      return 0;
  }
}

int CountWords(std::wstring_view text) {
  int words = 0;
  for (size_t from = text.find_first_not_of(L' '), to; from < text.size();
       from = text.find_first_not_of(L' ', to)) {
    to = std::min(text.find(L' ', from), text.size());
    const std::wstring_view piece = text.substr(from, to - from);
    const int shares = std::transform_reduce(piece.begin(), piece.end(), 0, std::plus(), ShareOfWord);
    // Six Han letters give 30 tenths, so 3 words; seven Thai letters give 14, so 1. Latin letters
    // add nothing, and the minimum makes their piece one word.
    words += std::max(1, shares / 10);
  }
  return words;
}
