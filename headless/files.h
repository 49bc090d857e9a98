#pragma once
#include <string>

#include "host/support.h"

/// An absolute path. It need not lead anywhere, and may hold "..".
struct HostPathRec {
  std::string text;
};

/// A file that is open for reading, or a document's file, of which only the path is known.
struct HostFileRec {
  std::string path;
  int descriptor = -1;
  HostFileRec() = default;
  explicit HostFileRec(std::string p, int d = -1) : path(std::move(p)), descriptor(d) {}
  HostFileRec(const HostFileRec&) = delete;
  HostFileRec& operator=(const HostFileRec&) = delete;
  ~HostFileRec();
};

namespace headless {

/// The one file system: local files.
HostFileSys fileSystem();
/// Relative names start at the working folder. Null for an empty text.
HostPath newPath(const std::string& text);
/// The item as a file URL: "%", "#", "?", blanks, quotation marks and angle brackets are escaped.
std::string fileUrl(const std::string& path);
/// A new name for a temporary file, in a folder that only this process may write and that goes at its end.
std::string temporaryName();
/// Removes all temporary files. For a signal handler that ends the process: calls nothing but the system.
void dropTemporaries();
/// From now on temporary files lie in this folder, which somebody else removes.
void keepTemporariesIn(const std::string& folder);
/// A block that plug-in or host frees with HostMemFree, two zero bytes behind the text.
char* hostCopy(std::string_view text);

}  // namespace headless
