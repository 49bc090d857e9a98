/*
 * Checks that IsTitleOfContents knows the heading of a contents list in several languages, despite
 * capitals, spaced letters or a closing colon, and that a longer title or word which merely begins
 * like one is refused.
 */
#include "foundation/contents_titles.h"

#include <gtest/gtest.h>

TEST(ContentsTitles, AreKnownInManyLanguagesHoweverTheyAreSpaced) {
  for (const wchar_t* title : {L"Contents", L"C O N T E N T S", L"Table of Contents", L"INDEX",
                               L"In this issue:", L"Inhalt ", L"\u00CDndice", L"\u76EE\u3000\u6B21",
                               L"\u0421\u043E\u0434\u0435\u0440\u0436\u0430\u043D\u0438\u0435"})
    EXPECT_TRUE(IsTitleOfContents(title)) << std::wstring(title).size() << " letters";
  for (const wchar_t* other : {L"", L"2", L"Contents of the box", L"Inhaltsstoffe", L"Members"})
    EXPECT_FALSE(IsTitleOfContents(other)) << std::wstring(other).size() << " letters";
}
