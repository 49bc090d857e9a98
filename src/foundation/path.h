#pragma once
#include <string>
#include <string_view>

// Paths as the caller's system writes them, with backslashes or slashes.

/// Where the file's name begins.
inline std::size_t zqNameInPath(std::string_view path) {
  const std::size_t backslash = path.rfind('\\');
  const std::size_t at = backslash != path.npos ? backslash : path.rfind('/');
  return at == path.npos ? 0 : at + 1;
}

/// Puts a file name behind a folder with the separator that the folder itself uses: "\" when it has one, else
/// "/". Without a folder the name stands alone.
inline std::string zqJoinPath(std::string_view folder, std::string_view name) {
  std::string path(folder);
  const char separator = folder.find('\\') != folder.npos ? '\\' : '/';
  if (!path.empty() && path.back() != separator) path += separator;
  return path += name;
}
