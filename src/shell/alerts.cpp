/*
 * Shows messages through two routes of the host and turns the button pressed into a fixed answer
 * that does not depend on the button's position. The miQVAlert functions end in miQVAlertEx, which
 * fills an alert record and lets the host supply the buttons of a numbered set. mdAlertText
 * instead names each button itself, with titles from titleOf. The two number their sets and
 * answers differently, so a value of one must not be compared with the other's.
 */
#include "shell/alerts.h"

#include <array>
#include <string>

#include "host/frame.h"
#include "host/tools.h"
#include "shell/support/host_text.h"
#include "shell/support/platform.h"

namespace {

// The order matters: titleOf and kAnswers in mdAlertText use these values as indexes.
enum Button { kOK, kCancel, kYes, kNo };

/// The title of a common button: the host's own once there is a window of ours that its alerts belong to.
const char* titleOf(Button button) {
  static constexpr std::array<const char*, 4> kTitles = {"OK", "Cancel", "Yes", "No"};
  static std::array<std::string, 4> hostTitles;
  if (gParentWindow == nullptr) return kTitles[button];
  // A title is fetched on first need and kept. If the host has none, the English word is kept in
  // its place.
  if (hostTitles[button].empty()) {
    const char* const title = HostButtonGetTitle(kTitles[button], kTitles[button]);
    hostTitles[button] = title != nullptr ? title : kTitles[button];
  }
  return hostTitles[button].c_str();
}

}  // namespace

std::int16_t miQVAlertEx(HostViewDoc window, std::int32_t icon, std::int16_t buttons, HostText message,
                         HostText button1, HostText button2, HostText button3, std::int16_t flag) {
  HostAlertRecord record{};
  record.size = sizeof record;
  record.owner = window;
  record.icon = icon;
  record.message = message;
  record.unknown20 = flag;
  record.button1 = button1;
  record.button2 = button2;
  record.button3 = button3;
  record.buttons = buttons;
  std::int32_t pressed = 0;
  if (hostTry([&] { pressed = HostAlertWithParams(&record); }) != 0) return 0;

  // One row for each button set, one column for each position. Set 4 with the third button gives
  // row 3, column 2, which is 2 for Cancel; set 2 with the third button gives 0, as it has no such
  // button.
  static constexpr std::int16_t kAnswers[4][3] = {{1, 0, 0}, {1, 2, 0}, {3, 4, 0}, {3, 4, 2}};
  if (buttons < 1 || buttons > 4 || pressed < 1 || pressed > 3) return 0;
  return kAnswers[buttons - 1][pressed - 1];
}

std::int16_t miQVAlert(HostViewDoc window, std::int32_t icon, std::int16_t buttons, HostText message,
                       std::int16_t flag) {
  return miQVAlertEx(window, icon, buttons, message, nullptr, nullptr, nullptr, flag);
}

std::int16_t miQVAlertChar(HostViewDoc window, std::int32_t icon, std::int16_t buttons, const char* message,
                           std::int16_t flag) {
  const CQXText text = CQXText::ofUser(message != nullptr ? message : "");
  return miQVAlert(window, icon, buttons, text.text(), flag);
}

std::int16_t miQVAlertCode(HostViewDoc window, std::int32_t icon, std::int16_t buttons, StrIDS id,
                           HostText insert, std::int16_t flag) {
  std::int16_t answer = 0;
  // The text is also built under hostTry, so a host error in looking up or filling the string
  // answers 0 just as one in the alert does.
  hostTry([&] {
    CQXText text;
    text.set(id);
    if (insert != nullptr) HostTextReplaceASCII(text.text(), "%s", insert);
    answer = miQVAlert(window, icon, buttons, text.text(), flag);
  });
  return answer;
}

std::int16_t miQVAlertCodeEx(HostViewDoc window, std::int32_t icon, std::int16_t buttons, StrIDS id,
                             const char* insert, std::int16_t flag) {
  const CQXText text = CQXText::ofUser(insert);
  return miQVAlertCode(window, icon, buttons, id, text.text(), flag);
}

std::int32_t mdAlertText(void*, std::int32_t icon, std::int32_t buttons, const char* text) {
  struct Set {
    std::int32_t count;
    Button buttons[3];
  };
  static constexpr Set kSets[] = {
      {1, {kOK}}, {2, {kOK, kCancel}}, {2, {kYes, kNo}}, {3, {kYes, kNo, kCancel}}};
  static constexpr std::int32_t kIcons[] = {kHostAlertError, kHostAlertNotice, kHostAlertWarning,
                                            kHostAlertNotice};
  static constexpr std::int32_t kAnswers[] = {1, 2, 4, 3};  // by Button

  // An unknown set has no titles; the alert is still shown, but the answer is 0.
  const Set set = buttons >= 0 && buttons < 4 ? kSets[buttons] : Set{};
  const char* titles[3] = {};
  for (int i = 0; i < set.count; ++i) titles[i] = titleOf(set.buttons[i]);
  const std::int32_t pressed =
      HostAlert(text, icon >= 0 && icon < 4 ? kIcons[icon] : 0, titles[0], titles[1], titles[2], 1);
  if (set.count == 0) return 0;
  if (set.count == 1) return 1;
  // The position leads to the button and the button to its answer. In set 3 the third position is
  // kCancel, index 1, so the answer is 2; the first is kYes, index 2, so it is 4.
  return pressed >= 1 && pressed <= set.count ? kAnswers[set.buttons[pressed - 1]] : 0;
}
