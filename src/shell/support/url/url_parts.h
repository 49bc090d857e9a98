#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// What a URL consists of, and what follows from that: its usual form, relative URLs, comparisons.

enum miUrlKind : std::int32_t {
  kUrlOther = 0,
  kUrlHttp = 1,
  kUrlHttps = 2,
  kUrlFtp = 3,
  kUrlFile = 4,
  kUrlNoScheme = 5,
  kUrlSmb = 6,
};

enum miUrlError : std::int32_t {
  kUrlOK = 0,
  kUrlArgumentMissing = -2,
  kUrlNoRoom = -3,  ///< The size needed is passed back.
  kUrlMalformed = -5,
  kUrlNoMemory = -7,
};

/// A cracked URL. The parts point into its text.
struct miUrlParts {
  miUrlKind kind = kUrlNoScheme;
  std::string_view scheme;  ///< Without its ":".
  std::string_view user, password, host;
  std::int32_t port = 0;  ///< The kind's own when the URL names none.
  /// With the "/", "?" and "#" that they begin with.
  std::string_view path, query, fragment;
};

miUrlError miCrackUrl(const char* url, miUrlParts* parts);

// *ioLength is the size of the buffer, and afterwards the length of the result. error may be null.
/// Scheme and host in small letters, no default port, no "." and ".." in the path.
bool miCanonicalizeUrl(const char* url, char* buffer, std::int32_t* ioLength, std::int32_t* error);
/// Where a link leads from a page at the base.
bool miCombineUrl(const char* base, const char* relative, char* buffer, std::int32_t* ioLength,
                  std::int32_t* error);

/// What miCompareUrl looks at.
enum miUrlCompareFlag : std::uint32_t {
  kUrlCompareKind = 0x1,
  kUrlCompareHost = 0x2,
  kUrlComparePort = 0x4,
  kUrlCompareUser = 0x8,
  kUrlComparePassword = 0x10,
  kUrlComparePath = 0x20,
  kUrlCompareQuery = 0x80,
  kUrlUserAnyCase = 0x100,
  kUrlPasswordAnyCase = 0x200,
  kUrlPathAnyCase = 0x400,
  kUrlQueryAnyCase = 0x1000,
  kUrlEscapesAnyCase = 0x2000,
};
enum miUrlRelation : std::int32_t {
  kUrlsDiffer = 0,
  kUrlsEqual = 1,
  kUrlFirstAbove = 3,  ///< The second lies somewhere below the folder of the first.
  kUrlSecondAbove = 5,
  kUrlsSameFolder = 7,
  kUrlsNotCompared = 0x80000,  ///< The error tells why.
};
miUrlRelation miCompareUrl(const char* a, const char* b, std::uint32_t flags, std::int32_t* error);

/// A to Z as a to z, whatever the locale.
std::string UrlLowerCase(std::string_view);
