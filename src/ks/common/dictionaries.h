#pragma once
#include <string>

#include "run/speller.h"

class zqCSO;

// What the dictionaries of the host say of single words.

/// Of the paragraph that the object stands in; csoNoLanguage as long as nobody has told it.
csoLanguage zqLanguageOf(const zqCSO& object);

/// Whether any dictionary has the word. That of the text's own language is asked first, for mostly the others
/// need not even be read then.
bool zqIsKnownWord(const std::string& word, csoLanguage own);
/// The same for a word in Unicode; one without a narrow form is in none.
bool zqIsKnownWord(const std::wstring& word, csoLanguage own);
