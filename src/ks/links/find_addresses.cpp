#include "ks/links/find_addresses.h"

#include "foundation/win_ansi.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/words.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_line.h"
#include "run/keeper_names.h"

using namespace links;

namespace {

constexpr uint8_t kLetter = zqCharUpper | zqCharLower, kLetterOrDigit = kLetter | zqCharDigit;

struct Prefix {
  const char* text;
  const char* scheme = "";  ///< to put before it; null when no link is made
};
constexpr Prefix zqUrlTypeList[] = {{"www.", "http://"},
                                    {"file:"},
                                    {"ftp:"},
                                    {"ftp.", "ftp://"},
                                    {"gopher:"},
                                    {"http:"},
                                    {"https:"},
                                    {"javascript:", nullptr},  // a click would run text of the page
                                    {"mailto:"},
                                    {"news:"},
                                    {"telnet:"},
                                    {"wais:"}};
constexpr const char* zqUrlDomainList[] = {".com", ".edu", ".gov", ".mil", ".net",
                                           ".org", ".jp",  ".cn",  ".kr"};

const Prefix* IsURL(const Text& word) {
  for (const Prefix& prefix : zqUrlTypeList) {
    const int32_t length = Text::Strlen(prefix.text);
    if (word.Strnicmp(prefix.text, length) == 0 && Part(word, length).HasCharsOfType(kLetterOrDigit))
      return &prefix;
  }
  return nullptr;
}

/// Where the first known ending ends that is a whole part of the name, as ".net" in ".network" is not. -1
/// when there is none.
int32_t FindEnding(const Text& name) {
  for (const char* ending : zqUrlDomainList) {
    for (int32_t at = Find(name, ending); at >= 0; at = Find(name, ending, at + 1)) {
      const int32_t end = at + Text::Strlen(ending);
      if (!name.CharIsOfType(end, kLetterOrDigit, "-")) return end;
    }
  }
  return -1;
}

bool ContainsAtMarkCJK(const WideText& word) {
  return View(word).find_first_of(L"@\uFF20", 2) != std::wstring_view::npos;
}

bool IsEmail(const Text& word, bool farEast) {
  const int32_t at = word.Find('@');
  // "{ann,lee}@harbour.com" is short for several. An accent or a broken bar is a letter that the font
  // misreads.
  if (at < 1 || (!farEast && word.HasUpperBits()) || word.Strcspn("{},") < at ||
      (farEast && !ContainsAtMarkCJK(FromUTF8(word))))
    return false;
  const Text domain = Part(word, at + 1);
  return domain.Find('.') > 0 && domain.AllCharsOfType(kLetterOrDigit, ".-");
}

/// Without a prefix the name of the host must speak for itself: it ends in a known ending, or in the two
/// letters of a country. Those alone could be any short word after a full stop; they need a path after them,
/// or an ending or two more letters before them, as in "co.uk".
bool IsHttp(const Text& word) {
  const Text host = Part(word, 0, word.Strcspn("/"));
  if (Contains(word, "@") || Contains(host, "..") || host.HasUpperBits() ||
      !host.AllCharsOfType(kLetterOrDigit, ".-"))
    return false;
  const int32_t length = host.length(), ending = FindEnding(host);
  const auto countryBefore = [&host](int32_t end) {
    return end > 3 && host[end - 3] == '.' && Part(host, end - 2, end).AllCharsOfType(kLetter);
  };
  const bool hasPath = length < word.length();
  return ending == length ||
         (countryBefore(length) && (hasPath || ending == length - 3 || countryBefore(length - 3)));
}

}  // namespace

zqFindUrlEmailKS::zqFindUrlEmailKS(uint32_t onMask, uint32_t exceptMask)
    : zqFindLinkStdKS(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoLinks);
  m_changes[zqModifyCreated] = zqTypeAnnot;
  m_keeperType = zqKeeperPage;
  m_keeperName = kURLEmailDefKeeper;
  m_globalKeeper = true;
}

bool zqFindUrlEmailKS::CheckForURL(const Text& word, bool farEast, zqLinkType& type, Text& uri) {
  constexpr int32_t kShortest = 8;
  // Letters that the narrow text has lost would lead elsewhere.
  if (word.length() < kShortest || word.Find(zqNoNarrowForm) >= 0) return false;
  if (const Prefix* prefix = IsURL(word)) {
    if (prefix->scheme == nullptr) return false;
    type = zqLinkUrl;
    uri = prefix->scheme;
  } else if (IsEmail(word, farEast)) {
    type = zqLinkEmail;
    uri = "mailto:";
  } else if (IsHttp(word)) {
    type = zqLinkWebAddress;
    uri = "http://";
  } else {
    return false;
  }
  uri += word;
  // The end of a line may have cut the name of the host.
  return Find(uri, "://www") != uri.length() - 6;
}

void zqFindUrlEmailKS::GetLinks(zqCSO& paragraph) {
  for (zqTextLine* line : zqLinesOf(paragraph)) {
    if (!ContainsAny(NarrowTextOf(*line), {".", ":"})) continue;
    for (auto& [word, position] : WordsOf(*line, m_farEastPage)) {
      const auto characters = [this](const Text& text) {
        return m_farEastPage ? FromUTF8(text).length() : text.length();
      };
      const int32_t end = position + characters(word);
      word.StripLeadingPuncs();
      const int32_t start = end - characters(word);
      word.StripTrailingPuncs();
      zqLinkType type = zqLinkUrl;
      Text uri;
      if (!CheckForURL(word, m_farEastPage, type, uri)) continue;
      const zqRect box = TextBox(*line, start, characters(word), m_farEastPage);
      if (box.IsValid()) AddLink(NewLink(type, uri, box));
    }
  }
}
