/*
 * Turns time records into text and PDF date strings back into records. On the way out, InKind
 * either fills a picture, whose runs of letters miTimePrintf expands through Field, or asks the
 * host for its own display form; the exported functions wrap the result as a buffer, a host text,
 * an encoded string or a dictionary entry. On the way in, the text is eaten from the front, number
 * by number, with the zone last. Zone offsets in a record count half hours in both directions.
 */
#include "shell/support/encoded/time_text.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "host/doc_model.h"
#include "host/frame.h"
#include "host/object_read.h"
#include "host/tools.h"
#include "host/viewer.h"
#include "shell/support/encoded/contents.h"
#include "shell/support/encoded/encoded_string_ops.h"
#include "shell/support/host_text.h"
#include "shell/support/memory.h"

namespace {

constexpr int kZoneMinutes = 30;  // the unit of a record's offset

using HostBytes = std::unique_ptr<char, void (*)(void*)>;
HostBytes Owned(char* bytes) { return {bytes, QXIfNotNullFree}; }

std::int16_t Narrow(long value) { return static_cast<std::int16_t>(value); }
// An offset of 330 minutes gives 11. The division drops what is not a full half hour, so 345
// minutes give 11 too.
std::int16_t LocalZone() { return Narrow(miTimeGMTOffset() / kZoneMinutes); }

std::string Padded(int value, std::size_t width, char fill) {
  char text[16];
  // The width is a minimum: a longer number is printed whole.
  std::snprintf(text, sizeof text, fill == '0' ? "%0*d" : "%*d", static_cast<int>(width), value);
  return text;
}

std::string Zone(int offset, const char* apostrophe) {
  if (offset == 0) return "Z";
  // The sign is written separately, so hours and minutes are taken from the absolute value: -11 is
  // 330 minutes and gives -05'30'.
  const int minutes = std::abs(offset) * kZoneMinutes;
  return std::string(offset < 0 ? "-" : "+")
      .append(Padded(minutes / 60, 2, '0'))
      .append(apostrophe)
      .append(Padded(minutes % 60, 2, '0'))
      .append(apostrophe);
}

/// What a run of one letter stands for.
std::string Field(const QXTimeRec& time, char16_t letter, std::size_t run) {
  const auto number = [&](int value, std::size_t singleWidth) {
    // A single letter pads with spaces, a double one with zeros, and a longer run prints nothing.
    // At 7 o'clock H gives " 7", HH gives "07" and h gives "7".
    return run == 1 ? Padded(value, singleWidth, ' ') : run == 2 ? Padded(value, 2, '0') : "";
  };
  switch (letter) {
    case 'y':
      return run == 2 ? Padded(time.year % 100, 2, '0') : run == 4 ? Padded(time.year, 4, '0') : "";
    case 'm':
      return number(time.month, 1);
    case 'd':
      return number(time.day, 1);
    case 'H':
      return number(time.hour, 2);
    case 'h':
      return number(time.hour > 12 ? time.hour - 12 : time.hour, 1);
    case 'M':
      return number(time.minute, 2);
    case 's':
      return number(time.second, 2);
    case 't':
      // The run is also the number of letters taken, so t gives "a" or "p" and tt the whole word.
      return run <= 2 ? std::string(time.hour < 12 ? "am" : "pm", run) : "";
    case 'Z':
      // ZZ prints the zone in any case; a single Z leaves it out when it is the local one, which
      // is also what ReadZone assumes for a missing zone.
      return run == 2 || time.utcOffset != LocalZone() ? Zone(time.utcOffset, "'") : "";
    case 'z':
      return run == 1 ? Zone(time.utcOffset, "") : "";
    default:
      return "";
  }
}

OwnedEStr Printed(const QXTimeRec* time, const char* picture) {
  OwnedEStr out(EStrNewImpl(nullptr, kESEHost));
  miTimePrintf(out.get(), time, OwnedEStr(EStrNewImpl(picture, kESEHost)).get());
  return out;
}

OwnedEStr AsHostShows(const QXTimeRec* time, bool unicode) {
  if (!unicode) return OwnedEStr(EStrNewImpl(Owned(HostTimeRecGetDisplayString(time)).get(), kESEHost));
  const CQXText text;
  HostTimeRecGetDisplayText(time, text.text());
  OwnedEStr shown(EStrNewFromQXText(text.text()));
  // The new string may have come out as PDFDocEncoding, so the promised form is set explicitly.
  EStrSetEncoding(shown.get(), kESEUnicode);
  return shown;
}

QXTimeRec InLocalZone(QXTimeRec time) {
  if (time.utcOffset == LocalZone()) return time;
  const HostTime point = HostTimeNew();
  // Errors are caught so that the time object is destroyed first; they are raised again below.
  const std::int32_t error = hostTry([&] {
    HostTimeSetFromRec(point, &time);
    HostTimeMakeLocal(point);
    HostTimeGetRec(point, &time);
  });
  HostTimeDestroy(point);
  if (error != 0) hostRaise(error);
  return time;
}

OwnedEStr InKind(const QXTimeRec* time, miTimeStringKind kind, bool unicode) {
  switch (kind) {
    case kTimePDFLocal:
      return Printed(time, "D:yyyymmddHHMMssZ");
    case kTimeNumeric:
      return Printed(time, "yyyy.mm.dd HH:MM:ss Z");
    case kTimeHostWithZone: {
      OwnedEStr text = AsHostShows(time, unicode);
      // The typed null ends the argument list. The space before Z also keeps the tail from being
      // empty when no zone is printed.
      EStrCatEStr(text.get(), Printed(time, " Z").get(), EStr{});
      return text;
    }
    case kTimeHostLocal: {
      const QXTimeRec local = InLocalZone(*time);
      return AsHostShows(&local, unicode);
    }
    default:
      return Printed(time, "D:yyyymmddHHMMssZZ");
  }
}

/// Takes so many digits from the start; -1 when they are not there.
int TakeNumber(std::string_view& text, std::size_t digits) {
  if (text.size() < digits) return -1;
  int value = 0;
  for (const char c : text.substr(0, digits)) {
    if (c < '0' || c > '9') return -1;
    value = value * 10 + (c - '0');
  }
  // Digits are removed only once all of them were read, so a failure leaves the text as it was.
  text.remove_prefix(digits);
  return value;
}

bool TakeApostrophe(std::string_view& text) {
  if (!text.starts_with('\'')) return false;
  text.remove_prefix(1);
  return true;
}

/// "Z", "+05'" or "+05'30'". What is too short to be either leaves the local zone.
bool ReadZone(std::string_view text, QXTimeRec& time) {
  time.utcOffset = text.starts_with('Z') ? 0 : LocalZone();
  if (text.starts_with('Z') || text.size() < 4) return true;
  if (text[0] != '+' && text[0] != '-') return false;
  const int sign = text[0] == '-' ? -1 : 1;
  text.remove_prefix(1);
  const int hours = TakeNumber(text, 2);
  if (hours < 0 || hours > 24 || !TakeApostrophe(text)) return false;
  // For -05'30' the hours give -10 and the minutes below add -1, together -11. The sign must be
  // applied to both parts.
  time.utcOffset = Narrow(sign * hours * 60 / kZoneMinutes);
  if (text.size() < 3) return true;
  const int minutes = TakeNumber(text, 2);
  if (minutes < 0) return false;
  time.utcOffset = Narrow(time.utcOffset + sign * (minutes / kZoneMinutes));
  return TakeApostrophe(text);
}

}  // namespace

std::time_t miTimeSecs() { return std::time(nullptr); }

std::int16_t miTimeGMTOffset() {
  const std::time_t now = miTimeSecs();
  std::tm local{};
  // The system counts seconds, the answer minutes. It is the offset in force now, and 0 if the
  // local time cannot be found.
  return ::localtime_r(&now, &local) != nullptr ? Narrow(local.tm_gmtoff / 60) : 0;
}

void miTimeGetTime(QXTimeRec* time, std::time_t seconds) {
  // Zero means the present moment here, not the start of 1970.
  if (seconds == 0) return HostTimeGetLocal(time);
  // The system counts months from 0, the record from 1.
  std::tm local{};
  ::localtime_r(&seconds, &local);
  *time = {Narrow(local.tm_year <= 999 ? local.tm_year + 1900 : local.tm_year),
           Narrow(local.tm_mon + 1),
           Narrow(local.tm_mday),
           Narrow(local.tm_hour),
           Narrow(local.tm_min),
           Narrow(local.tm_sec),
           0,
           Narrow(local.tm_wday),
           Narrow(local.tm_gmtoff / 60 / kZoneMinutes)};  // of that moment: summer time may have ended since
}

std::int16_t miTimeDayOfWeek(const QXTimeRec* time) {
  // The year begins in March here, so that the leap day is its last.
  const bool early = time->month <= 2;
  // January and February count as months 13 and 14 of the year before: February 2024 becomes month
  // 14 of 2023.
  const int month = time->month + (early ? 12 : 0), year = time->year - (early ? 1 : 0);
  return Narrow((time->day + 2 * month + 3 * (month + 1) / 5 + year + year / 4 - year / 100 + year / 400) %
                7);
}

void miTimePrintf(EStr out, const QXTimeRec* time, EStr picture) {
  constexpr std::u16string_view kLetters = u"ymdHhMstZzj";
  const std::u16string form = estr::Characters(picture);
  std::u16string text;
  for (std::size_t at = 0; at < form.size();) {
    const char16_t c = form[at];
    if (kLetters.find(c) == std::u16string_view::npos) {
      // A backslash makes the next character plain text. As the last character of the picture it
      // adds nothing, since substr may start exactly at the end.
      if (c == '\\') ++at;
      text += form.substr(at++, 1);
      continue;
    }
    // At the end of the picture the search finds nothing, and the size takes its place. For 14:05,
    // HH:MM gives a run of 2, a copied colon and another run of 2: "14:05".
    const std::size_t run = std::min(form.find_first_not_of(c, at), form.size()) - at;
    const std::string field = Field(*time, c, run);
    text.append(field.begin(), field.end());
    at += run;
  }
  // The result has the encoding of the picture, whatever out had before.
  estr::SetCharacters(out, text, picture->encoding);
}

char* miTimeRecToStringHostOrUTF16(const QXTimeRec* time, miTimeStringKind kind, bool unicode) {
  // The string itself is gone when this returns, so the caller gets a copy of its bytes.
  return miCopyStrImpl(InKind(time, kind, unicode)->bytes);
}

char* miTimeRecToString(const QXTimeRec* time, miTimeStringKind kind) {
  return miTimeRecToStringHostOrUTF16(time, kind, false);
}

void QXTextFromTimeRec(const QXTimeRec* time, miTimeStringKind kind, HostText out) {
  HostTextMakeEmpty(out);
  CQXText text;
  text.set(InKind(time, kind, false)->bytes, CQXText::kHostEncoded, 0);
  HostTextAssign(out, text.text());
}

EStr EStrNewFromTimeRec(const QXTimeRec* time, miTimeStringKind kind) {
  OwnedEStr text = InKind(time, kind, true);
  // Requested as Unicode so that no character is lost, then narrowed to PDFDocEncoding if the
  // whole text fits.
  EStrSetEncoding(text.get(), kESEAutomatic);
  return text.release();
}

bool miTimeStringToTimeRec(const char* string, QXTimeRec* time) {
  // The rows stand in the order in which the parts follow the year in the string, so they must not
  // be rearranged.
  static constexpr struct {
    std::int16_t QXTimeRec::*field;
    int least, most;
  } kFields[] = {{&QXTimeRec::month, 1, 12},
                 {&QXTimeRec::day, 1, 31},
                 {&QXTimeRec::hour, 0, 23},
                 {&QXTimeRec::minute, 0, 59},
                 {&QXTimeRec::second, 0, 59}};

  *time = {};
  // Parts that are missing keep their first value: "D:2024" is midnight on 1 January. The record
  // is overwritten even when the answer is false.
  time->month = time->day = 1;
  std::string_view text = string != nullptr ? string : "";
  if (text.starts_with("D:")) text.remove_prefix(2);
  const int year = TakeNumber(text, 4);
  if (year < 0) return false;
  time->year = Narrow(year);
  for (const auto& [field, least, most] : kFields) {
    if (text.size() < 2) return true;
    const int value = TakeNumber(text, 2);
    // A failed TakeNumber answers -1, which is below each lower bound and so is rejected here too.
    if (value < least || value > most) return false;
    time->*field = Narrow(value);
    // By now year, month and day, which the weekday needs, are all in place.
    if (field == &QXTimeRec::day) time->weekday = miTimeDayOfWeek(time);
  }
  return ReadZone(text, *time);
}

void miTimeObxDictSetDate(ObxObj dict, HostAtom key, const QXTimeRec* time) {
  if (time == nullptr) return HostDictRemove(dict, key);
  const OwnedEStr date = InKind(time, kTimePDFLocal, false);
  HostDictPut(dict, key, HostObjNewString(HostObjGetDoc(dict), 0, date->bytes, date->length));
}

bool miTimeObxDictGetDate(ObxObj dict, HostAtom key, QXTimeRec* time) {
  // Stays 0 when no date text could be read at all, even if the host raised an error.
  time->year = 0;
  bool read = false;
  hostTry([&] {
    // Leaves only the lambda; the answer is then still false.
    if (!hostIs(dict, kHostDict) || key == kHostNoAtom) return;
    // A missing entry that comes as a null object becomes an empty text, which fails for want of a
    // year.
    const OwnedEStr date(EStrNewFromObxObjImpl(HostDictGet(dict, key)));
    EStrSetEncoding(date.get(), kESEPdfDoc);  // a date is a text string, and may be written in UTF-16
    read = miTimeStringToTimeRec(date->bytes, time);
  });
  return read;
}
