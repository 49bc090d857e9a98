/*
 * Checks three kinds of contact data in plain text: phone numbers and addresses of mail or web,
 * phrases that point to a web page, and postal addresses with a town. Each test sets true forms
 * against near misses made of the same digits and signs, so a looser pattern shows up at once.
 */
#include "ks/common/contacts.h"

#include <gtest/gtest.h>

namespace {

TEST(Contacts, AreKnownByNumberOrAddress) {
  // Dates, sums and runs of years are grouped by dots, dashes and brackets as phone numbers are,
  // and must still fail. "0001234567" has ten digits but nothing that marks it as a phone number.
  const struct {
    std::wstring_view text;
    bool tells;
  } cases[] = {
      {L"Tel: 1.902.555.0185", true},
      {L"Fax 519.555.0174", true},
      {L"Harbour Boats, t\u00E9l. 04 72 68 08 08", true},
      {L"(095) 941-53-93, 940-29-78", true},
      {L"+49 (0)40 / 123 45-67", true},
      {L"More of this at www.harbour.example", true},
      {L"Anna Lee, lee@harbour.example", true},
      {L"Boats 01.08.11-31.10.11", false},
      {L"From 01/08/2026 to 31/10/2026", false},
      {L"Open 01/08/2026 - 31/10/2026", false},
      {L"2.1.10 Boats of 2,246,521.35", false},
      {L"Boats 2019 2020 2021", false},
      {L"Boats (1990-2000-2010)", false},
      {L"Meeting (2026-07-14 10:30)", false},
      {L"Meeting 09-07-2026 10:30", false},
      {L"Invoice 0001234567", false},
      {L"The V@R limit", false},
      {L"", false},
  };
  for (const auto& [text, tells] : cases)
    EXPECT_EQ(TellsContact(text), tells) << testing::PrintToString(text);
}

TEST(Contacts, PhrasesLeadToPagesOfTheWeb) {
  // The web address alone is not enough, nor is a name before it; a mail address or a phone number
  // in the phrase also rules it out.
  const struct {
    std::wstring_view text;
    bool leads;
  } cases[] = {
      {L"Accessibility statement for https://harbour.example/ ", true},
      {L"Rules for the use of www.harbour.example", true},
      {L"Harbour Trust www.harbour.example", false},
      {L"Write a letter to lee@harbour.example", false},
      {L"Call 0800 123 4567 or look at www.harbour.example", false},
      {L"https://harbour.example", false},
      {L" ", false},
  };
  for (const auto& [text, leads] : cases)
    EXPECT_EQ(LeadsToPageOfWeb(text), leads) << testing::PrintToString(text);
}

TEST(Contacts, TownsHaveCodesOfManyForms) {
  for (const wchar_t* town : {L"80100 Abbeville", L"Old Town 94114", L"586 01 Jihlava", L"SE-820 64 Mora",
                              L"L-1840 Remich", L"30-002 Krak\u00F3w", L"8860 AC Harlingen",
                              L"Exeter EX2 4AB", L"Ottawa K1A 0B1", L"Old Town, PA 10204"}) {
    EXPECT_TRUE(NamesTown(town)) << testing::PrintToString(town);
    // "Pier Road 4 " supplies the street, so a town known above must complete the address.
    EXPECT_TRUE(HoldsAddress(L"Pier Road 4 " + std::wstring(town))) << testing::PrintToString(town);
  }
  for (const wchar_t* text : {L"Boats 2019", L"Boats 12", L"12 50 Boats", L"80100", L"Pier Road 4"}) {
    EXPECT_FALSE(NamesTown(text)) << testing::PrintToString(text);
    // The street is there again, so these fail for want of a town; the last one is just the street
    // twice.
    EXPECT_FALSE(HoldsAddress(L"Pier Road 4 " + std::wstring(text))) << testing::PrintToString(text);
  }
  EXPECT_TRUE(HoldsAddress(L"P. O. Box 10203  -  Old Town, PA 10204"));
  EXPECT_TRUE(HoldsAddress(L"P. O. Box 10203 \u00B7 Old Town, PA 10204"));
  // "IN 1000" and "ISO 9001" look like the "PA 10204" above: capitals and then a number.
  for (const wchar_t* text :
       {L"1 IN 1000 CHILDREN IN THE UK", L"The 7 Principles of ISO 9001 Quality Management"})
    EXPECT_FALSE(HoldsAddress(text)) << testing::PrintToString(text);
}

}  // namespace
