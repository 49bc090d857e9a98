/*
 * Builds the root objects of a page and of a document, and makes a page's text by letting its kids
 * append theirs in order to one buffer, which the Get methods clear first and the Append methods
 * leave as it is.
 */
#include "model/page.h"

#include "model/describe.h"

zqPage::zqPage(bool created) : zqCSO(zqTypePage, created) {}

zqPage::zqPage(const zqPage& other) : zqPage(false) { *this = other; }

bool zqPage::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  // With textOnly the page adds nothing of its own, yet still reports success.
  if (!textOnly) zqDescribe(text, wide, "\r\n");
  return true;
}

void zqPage::GetTextString(zqTmpStr<char>& text) const {
  text.Clear();
  AppendTextString(text);
}

void zqPage::AppendTextString(zqTmpStr<char>& text) const {
  for (const zqCSO* kid = FirstKid(); kid; kid = kid->Next()) kid->AppendTextString(text);
}

void zqPage::GetUnicodeString(zqTmpStr<wchar_t>& text) const {
  text.Clear();
  AppendUnicodeString(text);
}

void zqPage::AppendUnicodeString(zqTmpStr<wchar_t>& text) const {
  for (const zqCSO* kid = FirstKid(); kid; kid = kid->Next()) kid->AppendUnicodeString(text);
}

zqDoc::zqDoc(bool created) : zqCSO(zqTypeDocument, created) {}

zqDoc::zqDoc(const zqDoc& other) : zqDoc(false) { *this = other; }
