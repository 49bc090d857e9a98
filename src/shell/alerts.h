#pragma once
#include "host/viewer.h"
#include "shell/support/texts.h"

// Messages to the user. Icons are HostAlertIcon. Button sets and answers: 1 OK (1); 2 OK, Cancel (1, 2);
// 3 Yes, No (3, 4); 4 Yes, No, Cancel (3, 4, 2). Any other button, set or a host error answers 0.

std::int16_t miQVAlertEx(HostViewDoc window, std::int32_t icon, std::int16_t buttons, HostText message,
                         HostText button1, HostText button2, HostText button3, std::int16_t flag);
std::int16_t miQVAlert(HostViewDoc window, std::int32_t icon, std::int16_t buttons, HostText message,
                       std::int16_t flag);
std::int16_t miQVAlertChar(HostViewDoc window, std::int32_t icon, std::int16_t buttons, const char* message,
                           std::int16_t flag);
/// The text of the string table; the insert, which may be null, takes the place of "%s" in it.
std::int16_t miQVAlertCode(HostViewDoc window, std::int32_t icon, std::int16_t buttons, StrIDS id,
                           HostText insert, std::int16_t flag);
std::int16_t miQVAlertCodeEx(HostViewDoc window, std::int32_t icon, std::int16_t buttons, StrIDS id,
                             const char* insert, std::int16_t flag);

// The platform's own alert, with sound. Icons: 0 error, 1 and 3 notice, 2 warning. Button sets: 0 OK;
// 1 OK, Cancel; 2 Yes, No; 3 Yes, No, Cancel. Answers 1 OK, 2 Cancel, 3 No, 4 Yes. The window is not used.
std::int32_t mdAlertText(void* window, std::int32_t icon, std::int32_t buttons, const char* text);
// The text of the string table filled by formatMessage (run/messages.h).
template <class... Args>
std::int32_t mdAlertEx(void* window, std::int32_t icon, std::int32_t buttons, StrIDS id, Args... args);
template <class... Args>
std::int32_t mdAlert(std::int32_t icon, std::int32_t buttons, StrIDS id, Args... args);
template <class... Args>
std::int32_t mdAlertStr(void* window, std::int32_t icon, std::int32_t buttons, const char* format,
                        Args... args);

template <class... Args>
std::int32_t mdAlertStr(void* window, std::int32_t icon, std::int32_t buttons, const char* format,
                        Args... args) {
  char text[2048];
  formatMessage(text, sizeof text, format, args...);
  return mdAlertText(window, icon, buttons, text);
}
template <class... Args>
std::int32_t mdAlertEx(void* window, std::int32_t icon, std::int32_t buttons, StrIDS id, Args... args) {
  char format[2050] = "";
  mdGetString(id, format, sizeof format);
  return mdAlertStr(window, icon, buttons, format, args...);
}
template <class... Args>
std::int32_t mdAlert(std::int32_t icon, std::int32_t buttons, StrIDS id, Args... args) {
  return mdAlertEx(nullptr, icon, buttons, id, args...);
}
