#include "ks/common/texts.h"

#include <algorithm>
#include <iterator>

#include "model/cso.h"

zqTmpStr<char> NarrowTextOf(const zqCSO& object) {
  zqTmpStr<char> text;
  object.GetTextString(text);
  return text;
}

zqTmpStr<wchar_t> WideTextOf(const zqCSO& object) {
  zqTmpStr<wchar_t> text;
  object.GetUnicodeString(text);
  return text;
}

zqTmpStr<char> ToUTF8(const zqTmpStr<wchar_t>& text) {
  zqTmpStr<char> out;
  UnicodeToUTF8Str(text, out);
  return out;
}

zqTmpStr<wchar_t> FromUTF8(const zqTmpStr<char>& text) {
  zqTmpStr<wchar_t> out;
  UTF8ToUnicodeStr(text, out);
  return out;
}

bool IsEquation(const zqTmpStr<wchar_t>& text) {
  constexpr std::wstring_view kSigns[] = {L" = ", L" + ", L"++", L"-+", L"+-", L"\u00D7"};
  return std::any_of(std::begin(kSigns), std::end(kSigns),
                     [&text](std::wstring_view sign) { return View(text).find(sign) != sign.npos; });
}
