#pragma once
#include <cstdio>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

#include "host/types.h"

// How files come into being: whole or not at all, and never in place of one that is to stay.

namespace headless {

/// Why a file cannot be opened or written, in words for the user. What else is thrown there comes from a
/// library, and is worded for programmers.
struct FileError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

enum class Existing { keep, replace };

/// A file that is being written. It has no name until `finish` gives it its own; without that it vanishes,
/// whatever becomes of the process. Where the file system knows no files without a name, it grows under a
/// hidden one beside its place. Everything throws FileError.
class NewFile {
 public:
  /// The file is to be no more readable to others than the one that it is made from, if that is named.
  NewFile(const std::string& path, Existing, const std::string& madeFrom = {});
  ~NewFile();
  NewFile(const NewFile&) = delete;
  NewFile& operator=(const NewFile&) = delete;

  std::FILE* stream() const { return stream_; }
  void finish();

 private:
  [[noreturn]] void fail() const;
  int openNameless();
  bool takePlace();

  const std::string path_;  ///< As the user calls it.
  const Existing existing_;
  std::filesystem::path target_;
  std::string hidden_;        ///< Empty while it has no name.
  int nameless_ = -1;         ///< Leads to the file, too, so that it can get a name when it is closed.
  std::vector<char> buffer_;  ///< Of the stream, whose own would go to the system every 4 kB.
  std::FILE* stream_ = nullptr;
};

/// Throws what would stop a file from being written there, and leaves nothing behind.
void checkWritable(const std::string& path, Existing);

/// Like saveDocument of store.h, which replaces.
void saveDocument(HostDoc, const std::string& path, Existing);

}  // namespace headless
