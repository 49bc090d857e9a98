/*
 * Formats a line once and appends it to a narrow and a wide text, and builds the small pieces that
 * such lines are made of.
 */
#include "model/describe.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

void zqDescribe(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, const char* format, ...) {
  std::va_list arguments, again;
  va_start(arguments, format);
  // Measuring uses up the first list, so writing needs its own copy.
  va_copy(again, arguments);
  // A failed measurement is negative and counts as an empty line.
  std::string line(static_cast<size_t>(std::max(std::vsnprintf(nullptr, 0, format, arguments), 0)), '\0');
  std::vsnprintf(line.data(), line.size() + 1, format, again);
  va_end(again);
  va_end(arguments);

  const zqTmpStr<char> narrow(line.c_str());
  zqTmpStr<wchar_t> converted;
  UTF8ToUnicodeStr(narrow, converted);
  text += narrow;
  wide += converted;
}

std::string zqMarginText(zqAlign alignment, float left, float right) {
  std::string text = alignment == zqAlignStart || alignment == zqAlignJustify ? "* " : "";
  text += std::to_string(zqWhole(left));
  text += alignment == zqAlignCenter ? " * " : " ";
  text += std::to_string(zqWhole(right));
  if (alignment == zqAlignEnd || alignment == zqAlignJustify) text += " *";
  return text;
}

std::string zqEdgeLetters(uint32_t edges) {
  std::string letters;
  if (edges & zqDirTop) letters += 'T';
  if (edges & zqDirBottom) letters += 'B';
  if (edges & zqDirLeft) letters += 'L';
  if (edges & zqDirRight) letters += 'R';
  return letters;
}

// For width 20, a text of 12 leaves 8, while one of 18 still gets 5.
int32_t zqRoomAfter(const zqTmpStr<char>& text, int32_t width) {
  return width > 0 ? std::max(width - text.length(), 5) : width;
}
