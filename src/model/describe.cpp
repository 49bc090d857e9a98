#include "model/describe.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>

void zqDescribe(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, const char* format, ...) {
  std::va_list arguments, again;
  va_start(arguments, format);
  va_copy(again, arguments);
  std::string line(static_cast<size_t>(std::max(std::vsnprintf(nullptr, 0, format, arguments), 0)), '\0');
  std::vsnprintf(line.data(), line.size() + 1, format, again);
  va_end(again);
  va_end(arguments);

  const zqTmpStr<char> narrow(line.c_str());
  zqTmpStr<wchar_t> converted;
  UTF8ToUnicodeStr(narrow, converted);
  text += narrow;
  if (converted.length())
    wide += converted;
  else if (narrow.length())
    wide.GenerateError();
}

std::string zqMarginText(zqAlign alignment, float left, float right) {
  std::string text = alignment == zqAlignStart || alignment == zqAlignJustify ? "* " : "";
  text += std::to_string(zqWhole(left));
  text += alignment == zqAlignCenter ? " * " : " ";
  text += std::to_string(zqWhole(right));
  if (alignment == zqAlignEnd || alignment == zqAlignJustify) text += " *";
  return text;
}
