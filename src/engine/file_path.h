#pragma once
#include <string>
#include <string_view>

// Paths as the caller's system writes them, with backslashes or slashes.

/// Where the file's name begins.
inline size_t zqNameInPath(std::string_view path) {
  const size_t backslash = path.rfind('\\');
  const size_t at = backslash != path.npos ? backslash : path.rfind('/');
  return at == path.npos ? 0 : at + 1;
}

/// The folder without its last separator, and a name in it; joined by the separator that the folder uses.
inline std::string zqJoinPath(std::string_view folder, std::string_view name) {
  std::string path(folder);
  path += folder.find('\\') != folder.npos ? '\\' : '/';
  return path.append(name);
}
