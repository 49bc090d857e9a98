/*
 * Composes the messages that failing steps leave in the caller's buffer. The resource text comes
 * first and replaces what the buffer held, then a cause in angle brackets if there is one, then
 * the detail in square brackets. Errors also mark the run's state, even without a buffer; warnings
 * don't.
 */
#include "engine/struct_data.h"
#include "run/session.h"

namespace {

void AppendDetail(char* message, const char* detail) {
  if (detail == nullptr || *detail == 0) return;
  SL_SafeStrCat(message, " [");
  SL_SafeStrCat(message, detail);
  SL_SafeStrCat(message, "]");
}

}  // namespace

/// The last font failure, which page import has left as the number of its message, and the font's name.
void zqStructData::AppendFontError(char* message) {
  if (m_fontError <= 0) return;
  // Serves both lookups, so the first text must be appended before the second overwrites it.
  char text[kMessageSize];
  SL_SafeStrCat(message, " <");
  SL_SafeStrCat(message, GetResourceStr(zqErrFontError, text));
  SL_SafeStrCat(message, ": ");
  SL_SafeStrCat(message, GetResourceStr(zqErrCode(m_fontError), text));
  if (!m_fontErrorName.empty()) SL_SafeStrCat(message, (" (" + m_fontErrorName + ")").c_str());
  SL_SafeStrCat(message, ">");
}

bool zqStructData::SetError(char* error, zqErrCode code, const char* detail) {
  // A cancelled run gets its message but isn't marked as failed.
  if (code != zqErrUserCancel) SetStatus(zqStateError, true);
  if (error != nullptr) {
    GetResourceStr(code, error);
    SL_SafeStrCat(error, ".");
    int32_t hostCode = 0;
    const char* const hostText = QuorUtils::GetQuorvelErrorString(&hostCode);
    // A host error takes precedence over a font failure; one without text adds neither.
    if (hostCode == 0) {
      AppendFontError(error);
    } else if (*hostText != 0) {
      SL_SafeStrCat(error, " <");
      SL_SafeStrCat(error, hostText);
      SL_SafeStrCat(error, ">");
    }
    AppendDetail(error, detail);
  }
  // Also done without a buffer, or a later failure would report this cause.
  QuorUtils::ClearQuorvelError();
  return false;
}

bool zqStructData::SetError(char* warning, zqWarnCode code, const char* detail) {
  if (warning == nullptr) return false;
  GetResourceStr(code, warning);
  SL_SafeStrCat(warning, ".");
  AppendFontError(warning);
  AppendDetail(warning, detail);
  return false;
}

bool zqStructData::SetKSError(char* error, const char* source, const char* text, const char* detail) {
  SetStatus(zqStateError, true);
  if (error == nullptr) return false;
  GetResourceStr(errCode("IDS_ERR_KS_FAIL"), error);
  SL_SafeStrCat(error, ".  <");
  SL_SafeStrCat(error, source);
  // Source "A", text "b" and detail "c" end the message with "<A: b> [c]".
  if (text != nullptr && *text != 0) {
    SL_SafeStrCat(error, ": ");
    SL_SafeStrCat(error, text);
  }
  SL_SafeStrCat(error, ">");
  AppendDetail(error, detail);
  return false;
}
