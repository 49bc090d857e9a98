#pragma once
#include <string>
#include <string_view>

/// Puts a file name behind a folder with the separator that the folder itself uses: "\" when it has one, else "/".
/// Without a folder the name stands alone.
inline std::string zqJoinPath(std::string_view folder, std::string_view name) {
  std::string path(folder);
  const char separator = folder.find('\\') != folder.npos ? '\\' : '/';
  if (!path.empty() && path.back() != separator) path += separator;
  return path += name;
}
