#pragma once
#include <optional>

#include "ks/links/words.h"
#include "model/link_records.h"

// An entry of a table of contents reads: an identifier such as "2.3" or "Chapter 7", if it has one; a title;
// perhaps a leader of dots; a page number. These functions find the first two in the text of a row.

namespace links {

template <class T>
struct Identifier {
  zqTmpStr<T> text;
  zqDocStructDataIdType kind = zqIdNone;
};

/// The identifier of an 8-bit row, whose first line and page number, or an empty text, are given.
std::optional<Identifier<char>> GetID(const Words& words, zqTextLine& line, const Text& pageText);
std::optional<Identifier<wchar_t>> GetIDWordCJK(const WideText& row);

/// The title: what is left of a row without identifier, leader and page number.
Text GetTocLabel(zqTextLine& line, const Text& row, const Text& id, const Text& pageText);
WideText GetTocLabelCJK(const WideText& row, const WideText& id, const Text& pageText);

/// Such as 2.1 or A.3.
bool IsIDFormat(const Text& word);
/// Up to six characters, all but the last of which are I, V or X.
bool IsRomanIdNumber(const Text& word, bool needFullStop);
/// Of two identifiers, by their text: 10 comes before 9.
bool IsLessThan(const Text& a, const Text& b);
/// Whether the word occurs in the text, and no dot leader after it.
bool CheckDots(const Text& text, const Text& word);
/// Of the line's first run.
bool IsBoldFont(const zqTextLine& line);
/// Such as "PART IV", without a leader.
bool IsSection(Text text);
/// Small letters and a full stop.
bool IsAllLowerCase(const Text& text);

}  // namespace links
