#include "shell/support/url/url_parts.h"

#include <algorithm>
#include <cstring>
#include <new>

#include "shell/support/url/percent.h"

namespace {

using std::string_view;
constexpr std::size_t npos = string_view::npos;

struct Scheme {
  string_view name;
  miUrlKind kind;
  std::int32_t port;
};
constexpr Scheme kSchemes[] = {{"http", kUrlHttp, 80},
                               {"https", kUrlHttps, 443},
                               {"ftp", kUrlFtp, 21},
                               {"file", kUrlFile, 0},
                               {"smb", kUrlSmb, 0}};

std::int32_t DefaultPort(miUrlKind kind) {
  for (const Scheme& scheme : kSchemes)
    if (scheme.kind == kind) return scheme.port;
  return 0;
}

/// Cuts the text at the first such character, and answers the end that begins with it.
string_view CutAt(string_view& text, char mark) {
  const std::size_t at = text.find(mark);
  if (at == npos) return {};
  const string_view tail = text.substr(at);
  text = text.substr(0, at);
  return tail;
}

string_view WithoutMark(string_view part) { return part.empty() ? part : part.substr(1); }

void CrackScheme(string_view& rest, miUrlParts& parts) {
  const std::size_t end =
      rest.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+.-");
  if (end == 0 || end == npos || rest[end] != ':') return;
  parts.scheme = rest.substr(0, end);
  rest.remove_prefix(end + 1);
  parts.kind = kUrlOther;
  for (const Scheme& scheme : kSchemes)
    if (UrlLowerCase(parts.scheme) == scheme.name) parts.kind = scheme.kind;
}

/// Programs have written files as "file:/a", "file:///a", "file://localhost/a", "file://c|/a", and those on
/// a server with two, four or five slashes.
string_view FilePath(string_view rest) {
  const std::size_t slashes = std::min(rest.find_first_not_of('/'), rest.size());
  if (slashes < 2) return rest;
  if (slashes != 2 && slashes != 5) return rest.substr(2);
  rest.remove_prefix(slashes - 2);
  const string_view behind = rest.substr(2);
  const std::size_t slash = behind.find('/');
  if (slash == npos) return behind;
  if (behind[slash - 1] == '|') return rest.substr(1);
  return UrlLowerCase(behind).starts_with("localhost") ? behind.substr(slash) : rest;
}

/// "user:password@host:port"; false when that makes no sense.
bool CrackAuthority(string_view authority, miUrlParts& parts) {
  parts.host = authority;
  if (authority.find('@') != npos) {
    parts.user = authority;
    parts.host = WithoutMark(CutAt(parts.user, '@'));
    parts.password = WithoutMark(CutAt(parts.user, ':'));
  }
  const string_view portText = WithoutMark(CutAt(parts.host, ':'));
  std::int64_t port = portText.empty() ? DefaultPort(parts.kind) : 0;
  for (const char digit : portText) {
    if (digit < '0' || digit > '9') break;
    port = port * 10 + (digit - '0');
    if (port > INT32_MAX) return false;
  }
  parts.port = static_cast<std::int32_t>(port);
  return !parts.host.empty() || parts.kind == kUrlOther;
}

bool HasAuthority(const miUrlParts& parts) {
  const std::int32_t usual = DefaultPort(parts.kind);
  return !parts.user.empty() || !parts.password.empty() || !parts.host.empty() ||
         (usual != 0 && parts.port != usual);
}

std::string Compose(const miUrlParts& parts) {
  std::string url = parts.scheme.empty() ? "" : UrlLowerCase(parts.scheme) + ":";
  if (HasAuthority(parts)) {
    url.append("//").append(parts.user);
    if (!parts.password.empty()) url.append(":").append(parts.password);
    if (!parts.user.empty() || !parts.password.empty()) url += '@';
    url += UrlLowerCase(parts.host);
    if (parts.port != DefaultPort(parts.kind)) url.append(":").append(std::to_string(parts.port));
    if (!parts.path.starts_with('/')) url += '/';
  } else if (parts.kind == kUrlFile) {
    url += "//";
  }
  return url.append(parts.path).append(parts.query).append(parts.fragment);
}

std::string NormalPath(string_view given, bool lowerEscapes = false) {
  std::string path(given);
  for (std::size_t at = 0; lowerEscapes && at + 2 < path.size(); ++at)
    if (path[at] == '%' && HexDigitValue(path[at + 1]) >= 0 && HexDigitValue(path[at + 2]) >= 0)
      path.replace(at + 1, 2, UrlLowerCase(path.substr(at + 1, 2)));

  // Segment by segment. Nothing lies above the root, or before the start of a relative path.
  std::string out = path.starts_with('/') ? "/" : "";
  const std::size_t root = out.size();
  for (string_view rest = string_view(path).substr(root); !rest.empty();) {
    const std::size_t end = std::min(rest.find('/'), rest.size() - 1) + 1;
    const string_view segment = rest.substr(0, end);
    const bool alone = segment.size() == path.size() && !segment.ends_with('/');
    rest.remove_prefix(end);
    if (alone || (segment != "./" && segment != "." && segment != "../" && segment != "..")) {
      out += segment;
    } else if (segment.starts_with("..") && out.size() > root) {
      out.pop_back();
      out.resize(out.rfind('/') + 1);
    }
  }
  return out;
}

/// Makes "file://c:\a" a URL.
std::string FixedUp(std::string url) {
  constexpr string_view kFile = "file://";
  if (UrlLowerCase(string_view(url).substr(0, kFile.size())) != kFile) return url;
  if (url.size() > kFile.size() + 1 && url[kFile.size() + 1] == ':') url[kFile.size() + 1] = '|';
  std::replace(url.begin(), url.end(), '\\', '/');
  return url;
}

string_view FolderOf(string_view path) { return path.substr(0, path.rfind('/') + 1); }

std::string Combine(const miUrlParts& base, miUrlParts link) {
  if (link.kind != kUrlNoScheme && link.kind != base.kind) return Compose(link);
  // Schemes that are not known by name share a kind.
  if (link.kind == kUrlOther && UrlLowerCase(link.scheme) != UrlLowerCase(base.scheme)) return Compose(link);
  const bool elsewhere = HasAuthority(link);
  link.kind = base.kind;
  link.scheme = base.scheme;
  std::string path;
  if (elsewhere) {
    if (link.port == 0) link.port = DefaultPort(link.kind);
    return Compose(link);
  }
  link.user = base.user;
  link.password = base.password;
  link.host = base.host;
  link.port = base.port;
  if (link.path.empty()) {
    link.path = base.path;
    if (link.query.empty()) link.query = base.query;
  } else if (!link.path.starts_with('/')) {
    path = NormalPath(std::string(FolderOf(base.path)).append(link.path));
    link.path = path;
  }
  return Compose(link);
}

/// Runs what answers an error, and tells it the way the callers want it.
template <class Work>
bool Succeeds(std::int32_t* error, Work work) {
  miUrlError result = kUrlNoMemory;
  try {
    result = work();
  } catch (const std::bad_alloc&) {
  }
  if (error != nullptr) *error = result;
  return result == kUrlOK;
}

miUrlError Deliver(const std::string& url, char* buffer, std::int32_t* ioLength) {
  const auto length = static_cast<std::int32_t>(url.size());
  const bool fits = buffer != nullptr && length < *ioLength;
  *ioLength = fits ? length : length + 1;
  if (fits) std::memcpy(buffer, url.c_str(), url.size() + 1);
  return fits ? kUrlOK : kUrlNoRoom;
}

miUrlRelation ComparePaths(string_view a, string_view b, std::uint32_t flags) {
  const auto normal = [&](string_view path) {
    const std::string made = NormalPath(path, (flags & kUrlEscapesAnyCase) != 0);
    return (flags & kUrlPathAnyCase) != 0 ? UrlLowerCase(made) : made;
  };
  const std::string first = normal(a), second = normal(b);
  if (first == second) return kUrlsEqual;
  const string_view firstFolder = FolderOf(first), secondFolder = FolderOf(second);
  if (firstFolder == secondFolder) return kUrlsSameFolder;
  if (secondFolder.starts_with(firstFolder)) return kUrlFirstAbove;
  return firstFolder.starts_with(secondFolder) ? kUrlSecondAbove : kUrlsDiffer;
}

miUrlRelation Compare(const miUrlParts& a, const miUrlParts& b, std::uint32_t flags) {
  const auto asked = [&](std::uint32_t flag) { return (flags & flag) != 0; };
  const auto differ = [](string_view x, string_view y, bool anyCase) {
    return anyCase ? UrlLowerCase(x) != UrlLowerCase(y) : x != y;
  };
  if ((asked(kUrlCompareKind) && a.kind != b.kind) ||
      (asked(kUrlCompareHost) && differ(a.host, b.host, true)) ||
      (asked(kUrlComparePort) && a.port != b.port) ||
      (asked(kUrlCompareUser) && differ(a.user, b.user, asked(kUrlUserAnyCase))) ||
      (asked(kUrlComparePassword) && differ(a.password, b.password, asked(kUrlPasswordAnyCase))) ||
      (asked(kUrlCompareQuery) && differ(a.query, b.query, asked(kUrlQueryAnyCase)))) {
    return kUrlsDiffer;
  }
  return asked(kUrlComparePath) ? ComparePaths(a.path, b.path, flags) : kUrlsEqual;
}

}  // namespace

std::string UrlLowerCase(string_view text) {
  std::string lower(text);
  for (char& c : lower)
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
  return lower;
}

miUrlError miCrackUrl(const char* url, miUrlParts* parts) {
  if (url == nullptr || parts == nullptr) return kUrlArgumentMissing;
  *parts = {};
  string_view rest = url;
  parts->fragment = CutAt(rest, '#');
  CrackScheme(rest, *parts);
  if (parts->kind == kUrlFile) {
    rest = FilePath(rest);
    if (rest.empty()) return kUrlMalformed;
  } else if (rest.starts_with("//")) {
    string_view authority = rest.substr(2);
    rest = CutAt(authority, '/');
    if (!CrackAuthority(authority, *parts)) return kUrlMalformed;
  } else if (parts->kind != kUrlOther) {  // "http:a" is a relative path
    parts->kind = kUrlNoScheme;
    parts->scheme = {};
  }
  parts->query = CutAt(rest, '?');
  parts->path = rest;
  return kUrlOK;
}

bool miCanonicalizeUrl(const char* url, char* buffer, std::int32_t* ioLength, std::int32_t* error) {
  return Succeeds(error, [&] {
    if (ioLength == nullptr) return kUrlArgumentMissing;
    miUrlParts parts;
    if (const miUrlError failure = miCrackUrl(url, &parts)) return failure;
    const std::string path = NormalPath(parts.path);
    parts.path = path;
    return Deliver(FixedUp(Compose(parts)), buffer, ioLength);
  });
}

bool miCombineUrl(const char* base, const char* relative, char* buffer, std::int32_t* ioLength,
                  std::int32_t* error) {
  return Succeeds(error, [&] {
    if (base == nullptr || relative == nullptr || ioLength == nullptr) return kUrlArgumentMissing;
    const std::string baseUrl = FixedUp(base), linkUrl = FixedUp(relative);
    miUrlParts from, link;
    if (const miUrlError failure = miCrackUrl(baseUrl.c_str(), &from)) return failure;
    if (const miUrlError failure = miCrackUrl(linkUrl.c_str(), &link)) return failure;
    return Deliver(baseUrl.empty()   ? Compose(link)
                   : linkUrl.empty() ? Compose(from)
                                     : Combine(from, link),
                   buffer, ioLength);
  });
}

miUrlRelation miCompareUrl(const char* a, const char* b, std::uint32_t flags, std::int32_t* error) {
  miUrlRelation relation = kUrlsNotCompared;
  Succeeds(error, [&] {
    if (a == nullptr || b == nullptr) return kUrlArgumentMissing;
    const std::string firstUrl = FixedUp(a), secondUrl = FixedUp(b);
    miUrlParts first, second;
    if (const miUrlError failure = miCrackUrl(firstUrl.c_str(), &first)) return failure;
    if (const miUrlError failure = miCrackUrl(secondUrl.c_str(), &second)) return failure;
    relation = Compare(first, second, flags);
    return kUrlOK;
  });
  return relation;
}
