#include "shell/support/match_name.h"

namespace {
char folded(char c, bool ignoreCase) {
  return ignoreCase && c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
}
}  // namespace

bool MatchName(const char* name, const char* pattern, bool ignoreCase) {
  // Only the last "*" ever needs another try: whatever an earlier one could take, the last can take too.
  const char* star = nullptr;
  const char* tried = name;
  while (*name != 0) {
    if (*pattern == '*') {
      star = ++pattern;
      tried = name;
    } else if (*pattern != 0 && folded(*pattern, ignoreCase) == folded(*name, ignoreCase)) {
      ++pattern;
      ++name;
    } else if (star != nullptr) {
      pattern = star;
      name = ++tried;
    } else {
      return false;
    }
  }
  while (*pattern == '*') ++pattern;
  return *pattern == 0;
}
