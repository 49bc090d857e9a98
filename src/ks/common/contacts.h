#pragma once
#include <string_view>

// What tells where somebody is reached. It may be set as large as a title, but heads nothing.

/// Whether a text has a telephone number, with its code: "Tel. 0800 123 4567".
bool HasTelephoneNumber(std::wstring_view text);
/// Whether it has an address of mail or the web, wherever that stands.
bool HasNetAddress(std::wstring_view text);
/// Such a number or address, or "@lee".
bool TellsContact(std::wstring_view text);
/// Whether a phrase leads to the address of a page that it ends with, as in the title "Accessibility
/// statement for www.harbour.example". That of a letter has only the name of who writes it before.
bool LeadsToPageOfWeb(std::wstring_view text);
/// "3 Pier Road" and "LYON 69003" have the number of a house or place. That of a year is none, nor "24-hour".
bool HasPlaceNumber(std::wstring_view text);
/// "EX2 4AB", and not a mere number.
bool IsPlaceCode(std::wstring_view text);
/// "80100 ABBEVILLE" and "Old Town, CA 94114": a place with its code, and nothing else.
bool NamesTown(std::wstring_view text);
/// "Pier Road 4 80100 Abbeville": such a place behind the number of a house, whatever follows.
bool HoldsAddress(std::wstring_view text);
