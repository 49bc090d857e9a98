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

Text WithoutPuncs(Text word) {
  word.StripLeadingPuncs();
  word.StripTrailingPuncs();
  return word;
}

/// The part between the scheme and the path.
Text HostOf(const Text& address) {
  const int32_t scheme = Find(address, "://");
  const Text rest = scheme < 0 ? address : Part(address, scheme + 3);
  return Part(rest, 0, rest.Strcspn("/?#"));
}

/// Whether the name of the host goes on after a hyphen at the end of a line. Nobody can tell whether the
/// hyphen belongs to it.
bool IsHostCutAtHyphen(const Text& address) {
  return View(HostOf(address)).ends_with('-') && !IsHttp(HostOf(WithoutPuncs(address)));
}

/// Whether a word with letters has signs that hardly any has outside addresses: "index.htm", "a/b", "?id=7".
bool LooksLikePartOfAddress(const Text& word) {
  if (!word.HasCharsOfType(kLetter)) return false;
  if (word.Strcspn("/_=%#&") < word.length()) return true;
  for (int32_t at = word.Find('.'); at >= 0; at = Find(word, ".", at + 1)) {
    if (word.CharIsOfType(at + 1, kLetter) && word.CharIsOfType(at + 2, kLetterOrDigit)) return true;
  }
  return false;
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

bool zqFindUrlEmailKS::GoesOnWith(const Text& address, const Text& next) {
  Text begin = address;
  begin.StripLeadingPuncs();
  if (IsEmpty(next) || IsURL(begin) == nullptr || IsURL(WithoutPuncs(next)) != nullptr || Contains(next, "@"))
    return false;
  const char last = View(address).back();
  const Text whole = WithoutPuncs(address);
  if (IsOneOf(last, "-_=&%")) {
    const bool isDash =
        last == '-' && HostOf(address).length() > HostOf(whole).length() && IsHttp(HostOf(whole));
    return !isDash && next.CharIsOfType(0, kLetterOrDigit);
  }
  if (!IsOneOf(last, "/.?"))
    return next.length() > 1 && IsOneOf(View(next).front(), "/?&=#%_") &&
           next.CharIsOfType(1, kLetterOrDigit) && !IsOneOf(last, ",;:)]>");
  // The address may end here, and so may the sentence.
  if (IsHttp(HostOf(whole)) && IsHttp(WithoutPuncs(next))) return false;
  const bool closesBracket = View(address).starts_with('(') && !Contains(address, ")") &&
                             Contains(next, ")") && !Contains(next, "(");
  return closesBracket || LooksLikePartOfAddress(WithoutPuncs(next));
}

void zqFindUrlEmailKS::GetLinks(zqCSO& paragraph) {
  const std::vector<zqTextLine*> lines = zqLinesOf(paragraph);
  size_t end = 0;  // the line in which the last address ends that began above it
  for (size_t i = 0; i < lines.size(); ++i) {
    if (!ContainsAny(NarrowTextOf(*lines[i]), {".", ":"})) continue;
    const Words words = WordsOf(*lines[i], m_farEastPage);
    for (size_t n = end > 0 && end == i ? 1 : 0; n < words.size(); ++n) {
      // The longest piece gets the link: one is enough to be heard, and this is the easiest to hit.
      Text address = words[n].text;
      zqMyString piece = words[n];
      zqTextLine* line = lines[i];
      bool isSure = true;
      for (size_t below = i + 1; n + 1 == words.size() && below < lines.size(); ++below) {
        const Words following = WordsOf(*lines[below], m_farEastPage);
        if (following.empty() || !GoesOnWith(address, following.front().text)) break;
        isSure = isSure && !IsHostCutAtHyphen(address);
        address += following.front().text;
        end = below;
        if (following.front().text.length() > piece.text.length()) {
          piece = following.front();
          line = lines[below];
        }
        if (following.size() > 1) break;
      }
      if (isSure) AddAddress(WithoutPuncs(address), piece, *line);
    }
  }
}

void zqFindUrlEmailKS::AddAddress(const Text& address, zqMyString piece, zqTextLine& line) {
  zqLinkType type = zqLinkUrl;
  Text uri;
  if (!CheckForURL(address, m_farEastPage, type, uri)) return;
  const auto characters = [this](const Text& text) {
    return m_farEastPage ? FromUTF8(text).length() : text.length();
  };
  const int32_t end = piece.position + characters(piece.text);
  piece.text.StripLeadingPuncs();
  const int32_t start = end - characters(piece.text);
  piece.text.StripTrailingPuncs();
  const zqRect box = TextBox(line, start, characters(piece.text), m_farEastPage);
  if (box.IsValid()) AddLink(NewLink(type, uri, box));
}
