#pragma once
#include <cstdint>
#include <optional>

class zqTextLine;

/// A number with its text set apart from it, such as "3" before a question, or the large "3." of a step.
struct zqHangingNumber {
  int32_t value = 0;
  int32_t length = 0;     ///< of the text up to its end, in characters, with its sign
  int32_t end = 0;        ///< along the line
  int32_t textStart = 0;  ///< of what follows in its row, which may be another line beside a large number
  bool alone = false;     ///< in its line
  bool isLetter = false;  ///< such as "B", which counts as well
};

/// None where the text follows as a word does.
std::optional<zqHangingNumber> zqHangingNumberOf(zqTextLine& line);

/// Whether a line begins with a number that is too large for a word of it.
bool zqBeginsWithLargeNumber(zqTextLine& line);
/// Whether two lines begin beside the number of a line, so that the text may go on below it.
bool zqIsSetRoundNumber(zqTextLine& line);

/// The lines above and below whose numbers a line counts on from, and is counted on in; null where there is none.
struct zqCountedLines {
  bool AreFound() const { return before != nullptr || after != nullptr; }

  zqTextLine* before = nullptr;
  zqTextLine* after = nullptr;
};
/// All lines between them hang with their text, unless that is set round the numbers. Below the numbers of
/// headings text begins at the margin.
zqCountedLines zqCountedBeside(zqTextLine& line);
/// Whether the number of a line counts items. Where the lines of a text are numbered, its sentences run over them.
bool zqIsCountedItem(zqTextLine& line);
