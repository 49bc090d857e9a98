#include "ks/common/texts.h"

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
