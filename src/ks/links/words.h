#pragma once
#include <cstdint>
#include <vector>

#include "ks/links/link_text.h"

// The words of a line, and what a single word looks like: a date, the mark of a note, a row of dots.

/// A word, and where it begins in the text that it was cut from.
struct zqMyString {
  links::Text text;
  int32_t position = 0;
};

namespace links {

using Words = std::vector<zqMyString>;

/// Cuts at blanks, and between a row of dots and the page number that clings to it. A lone full stop is no
/// word.
Words ExtractWords(const Text& text);
/// Cuts at blanks, wide ones too. The words are UTF-8; their positions count the characters of the text.
Words ExtractWordsCJK(const WideText& text);
/// The one or the other, of a line.
Words WordsOf(const zqCSO& line, bool farEast);
/// The runs of characters that are no separators.
Words Tokens(const Text& text, std::string_view separators);
/// Empty when there is none. The text first loses the punctuation at its end.
Text GetTheFirstWord(Text text);

// These are true for an empty text.
bool IsAllSpaceCh(const Text& text);
bool IsAllDigits(const Text& text);
bool IsAllDot(const Text& text);  ///< or blanks, as the next
bool IsAllDotSpaceCJK(const WideText& text);

bool BeginWithDot(const Text& word);
/// Of UTF-8 text: nothing but dots, bullets, asterisks and wide blanks.
bool IsAllBulletDotsUnicode(const Text& word);
/// Whether the text has a row of dots that leads from a title to its page number.
bool HasDotLeader(const Text& text);
bool HasDashCJK(const WideText& text, int32_t& position);

// What the neighbours of a word tell about it.
/// Whether a page number follows, or nothing.
bool CheckNextWords(const Words& words, size_t i);
/// Whether one of the two words before it names a month.
bool IsDate(const Words& words, size_t i);
/// Whether it follows an area code such as (555).
bool IsPhoneNumber(const Words& words, size_t i);

/// Such as 12/31/2004 or 1-2-03.
bool IsFormattedDate(const Text& word);
/// Whether it ends in punctuation, other than the comma or dash after which a list of numbers goes on.
bool FollowPunc(const Text& word);

/// Asterisks and daggers, or up to two digits and a full stop. Only the latter sets numeric.
bool IsFootNoteSymbol(const Text& word, bool& numeric);
/// [12], or without bracketsOnly also 12. with a full stop.
bool IsEndNoteSymbol(const Text& word, bool bracketsOnly);
/// Leaves the number of such a mark; false when there is none.
bool StripBrackets(Text& word);

}  // namespace links
