#pragma once
#include <ctime>

#include "host/texts.h"
#include "shell/support/encoded/encoded_string.h"

// Times as text, and the dates of PDF: "D:20040315140509+01'00'". Zones count in half hours.

using QXTimeRec = HostDateTime;

enum miTimeStringKind : std::uint16_t {
  kTimePDFLocal = 0,  ///< A PDF date; with its zone only when that is not the local one.
  kTimeNumeric = 1,   ///< "2004.03.15 14:05:09 ", and the zone likewise.
  kTimeHostWithZone = 2,
  kTimePDF = 3,        ///< A PDF date, always with its zone.
  kTimeHostLocal = 4,  ///< As the host shows times, in the local zone.
};

std::time_t miTimeSecs();
/// Minutes east of UTC, now.
std::int16_t miTimeGMTOffset();
/// In local time; 0 is now.
void miTimeGetTime(QXTimeRec*, std::time_t);
/// 0 is Monday, as in the records of miTimeStringToTimeRec; those of miTimeGetTime count from Sunday.
std::int16_t miTimeDayOfWeek(const QXTimeRec*);

/// The picture's letters: yy yyyy year, m mm month, d dd day, H HH hour, h hh hour of 12, M MM minute, s ss
/// second, t tt "a" or "pm", Z the zone unless it is the local one, ZZ the zone, z the same without
/// apostrophes. A backslash keeps the next character plain.
void miTimePrintf(EStr out, const QXTimeRec*, EStr picture);
/// For the caller to free. unicode: the host's forms come as marked strings.
char* miTimeRecToStringHostOrUTF16(const QXTimeRec*, miTimeStringKind, bool unicode);
char* miTimeRecToString(const QXTimeRec*, miTimeStringKind);
void QXTextFromTimeRec(const QXTimeRec*, miTimeStringKind, HostText out);
EStr EStrNewFromTimeRec(const QXTimeRec*, miTimeStringKind);

/// Reads a PDF date, which may end after any field. On failure the fields before the fault are filled.
bool miTimeStringToTimeRec(const char*, QXTimeRec*);
/// A null time removes the key.
void miTimeObxDictSetDate(ObxObj dict, HostAtom key, const QXTimeRec*);
bool miTimeObxDictGetDate(ObxObj dict, HostAtom key, QXTimeRec*);
