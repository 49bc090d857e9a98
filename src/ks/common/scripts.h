#pragma once
#include <cstdint>
#include <string_view>

/// What letters are written in.
enum class zqWritingSystem : uint8_t {
  // Each of these is written by one language only.
  kGreek,
  kHebrew,
  kThai,
  kKana,
  kHangul,
  // And these by several.
  kChinese,
  kArabic,
  kCyrillic,
  kOther,
  kLatin,
  kNone,  ///< no letters
};

/// That of most letters. Japanese and Korean texts have Chinese letters too, most of them even.
zqWritingSystem ScriptOf(std::wstring_view text);

/// The language that alone writes a script, or that most texts in it are in. Empty where only words can tell.
std::string_view LanguageOfScript(zqWritingSystem script);
inline bool IsOfOneLanguage(zqWritingSystem script) { return script <= zqWritingSystem::kHangul; }

/// The only language that has all the Cyrillic letters of a text; empty where several have them, or none.
std::string_view LanguageOfAlphabet(std::wstring_view text);

/// The language whose commonest words a text has, for texts that no dictionary knows; empty when there are
/// too few. One that is likely needs less proof.
std::string_view LanguageOfCommonWords(std::wstring_view text, std::string_view likely = {});

/// Whether a text that was taken for one language is in it, though the text around it is in another. A short
/// one that has words of both, or words that are in any dictionary, is in that of the text around it.
bool IsChangeOfLanguage(std::wstring_view text, std::string_view language, std::string_view around);

/// Whether a text ends with one of the commonest words of a language, as "of the" and "in" are. They lead to
/// others: a sentence that ends with one of them has its full stop.
bool EndsWithCommonWord(std::wstring_view text);

/// Whether a text in this language, such as "pt-BR", would be known as such by its words or its script.
bool IsKnownLanguage(std::string_view code);
/// Whether a language is written in these letters. One that is not known may be.
bool IsWrittenIn(std::string_view code, zqWritingSystem script);
