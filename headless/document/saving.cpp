#include "headless/document/saving.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <utility>

namespace headless {

namespace fs = std::filesystem;

namespace {

FileError existsAlready(const std::string& path) {
  return FileError(path + " exists already; --force replaces it");
}

mode_t usualMode() {
  const mode_t mask = ::umask(0);
  ::umask(mask);
  return 0666 & ~mask;
}

/// The rights that a new file may have at most, so that nobody reads it who cannot read its source.
mode_t mostRights(int descriptor, const std::string& source) {
  struct stat from {
  }, made{};
  if (source.empty() || ::stat(source.c_str(), &from) != 0 || ::fstat(descriptor, &made) != 0) return 07777;
  bool group = (from.st_mode & S_IRGRP) != 0, others = (from.st_mode & S_IROTH) != 0;
  if (made.st_gid != from.st_gid) group = others = group && others;  // the groups mean different people
  return S_IRWXU | (group ? S_IRWXG : 0) | (others ? S_IRWXO : 0);
}

std::string hiddenNameIn(const fs::path& folder) { return (folder / ".saving-XXXXXX").string(); }

/// Gives a file without a name one, which nothing may have yet.
bool name(int descriptor, const std::string& name) {
  const std::string itself = "/proc/self/fd/" + std::to_string(descriptor);
  return ::linkat(AT_FDCWD, itself.c_str(), AT_FDCWD, name.c_str(), AT_SYMLINK_FOLLOW) == 0;
}

/// The same under a hidden name; empty when it cannot be had.
std::string nameHidden(int descriptor, const fs::path& folder) {
  // The system makes up the name by a file, whose place this one takes.
  for (int tries = 0; tries < 9; ++tries) {
    std::string hidden = hiddenNameIn(folder);
    const int placeholder = ::mkstemp(hidden.data());
    if (placeholder < 0) break;
    ::close(placeholder);
    ::unlink(hidden.c_str());
    if (name(descriptor, hidden)) return hidden;
    if (errno != EEXIST) break;
  }
  return {};
}

}  // namespace

NewFile::NewFile(const std::string& path, Existing existing, const std::string& madeFrom)
    : path_(path), existing_(existing), target_(path), buffer_(1 << 17) {
  std::error_code none;
  const fs::path folder = target_.has_parent_path() ? target_.parent_path() : fs::path(".");
  if (!fs::is_directory(folder, none)) throw FileError(folder.string() + ": no such folder");

  struct stat before {};
  const bool taken = ::lstat(path.c_str(), &before) == 0;
  if (!taken && errno != ENOENT) fail();
  const bool replaces = ::stat(path.c_str(), &before) == 0;
  if (replaces && S_ISDIR(before.st_mode)) throw FileError(path + " is a folder");
  if (replaces && !S_ISREG(before.st_mode)) throw FileError(path + " is no file that can be replaced");
  if (taken && existing == Existing::keep) throw existsAlready(path);
  if (replaces) {
    if (::access(path.c_str(), W_OK) != 0) fail();
    // A link stays one; what it leads to is replaced.
    if (const fs::path real = fs::canonical(target_, none); !none) target_ = real;
  }

  std::string hidden;
  int descriptor = openNameless();
  if (descriptor < 0) {
    hidden = hiddenNameIn(target_.parent_path());
    descriptor = ::mkstemp(hidden.data());
  }
  if (descriptor < 0) fail();
  ::fchmod(descriptor, (replaces ? before.st_mode : usualMode()) & mostRights(descriptor, madeFrom));
  stream_ = ::fdopen(descriptor, "wb");
  if (stream_ == nullptr) {
    ::close(descriptor);
    if (!hidden.empty()) ::unlink(hidden.c_str());
    if (nameless_ >= 0) ::close(nameless_);
    throw std::bad_alloc();
  }
  hidden_ = std::move(hidden);
  std::setvbuf(stream_, buffer_.data(), _IOFBF, buffer_.size());
}

NewFile::~NewFile() {
  if (stream_ != nullptr) std::fclose(stream_);
  if (nameless_ >= 0) ::close(nameless_);
  if (!hidden_.empty()) ::unlink(hidden_.c_str());
}

void NewFile::fail() const { throw FileError(path_ + " cannot be written: " + std::strerror(errno)); }

/// Below 0 where it would not get a name later.
int NewFile::openNameless() {
  const fs::path folder = target_.has_parent_path() ? target_.parent_path() : fs::path(".");
  const auto open = [&] { return ::open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, S_IRUSR | S_IWUSR); };
  // One that had a name and lost it gets no other, so the trial is made with a file of its own.
  const int trial = open();
  if (trial < 0) return -1;
  const std::string name = nameHidden(trial, folder);
  if (!name.empty()) ::unlink(name.c_str());
  ::close(trial);
  const int descriptor = name.empty() ? -1 : open();
  if (descriptor >= 0) nameless_ = ::fcntl(descriptor, F_DUPFD_CLOEXEC, 0);
  if (descriptor < 0 || nameless_ >= 0) return descriptor;
  ::close(descriptor);
  return -1;
}

/// Somebody else may have made the file since it was looked for: the system itself has to refuse.
bool NewFile::takePlace() {
  if (nameless_ >= 0) {
    if (name(nameless_, target_)) return true;
    if (errno != EEXIST || existing_ == Existing::keep) return false;
    // Only a name can take the place of another.
    hidden_ = nameHidden(nameless_, target_.parent_path());
    if (hidden_.empty()) return false;
  }
  const char *const from = hidden_.c_str(), *const to = target_.c_str();
  if (existing_ == Existing::replace) return ::rename(from, to) == 0;
  if (::renameat2(AT_FDCWD, from, AT_FDCWD, to, RENAME_NOREPLACE) == 0) return true;
  // Some file systems cannot rename so; a second name does the same.
  if ((errno != EINVAL && errno != ENOSYS) || ::link(from, to) != 0) return false;
  ::unlink(from);
  return true;
}

void NewFile::finish() {
  // Bytes that were lost on the way leave nothing behind but the mark of an error.
  const bool lost = std::ferror(stream_) != 0;
  if (std::fflush(stream_) != 0 || ::fsync(::fileno(stream_)) != 0) fail();
  if (std::fclose(std::exchange(stream_, nullptr)) != 0) fail();
  if (lost) throw FileError(path_ + " cannot be written to its end; the disk may be full");
  if (!takePlace()) {
    if (errno == EEXIST) throw existsAlready(path_);
    fail();
  }
  hidden_.clear();
}

void checkWritable(const std::string& path, Existing existing) { const NewFile trial(path, existing); }

}  // namespace headless
