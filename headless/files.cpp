/*
 * Answers requests for paths, files, folders and temporary names with plain system calls on the
 * local disk. A path is a heap record, made by newPath and deleted by releasePath; openFile turns
 * one into a file record, whose destructor closes the descriptor. The table at the end hands these
 * functions out. Temporary names share one folder, whose name is kept twice: as a string for the
 * normal end, and as a plain character array that a signal handler can read. Both have to change
 * together, as in temporaryName and keepTemporariesIn.
 */
#include "headless/files.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <stdexcept>

#include "headless/calls.h"
#include "headless/texts.h"

// Paths, files and folders.

namespace fs = std::filesystem;

HostFileRec::~HostFileRec() {
  if (descriptor >= 0) ::close(descriptor);
}

namespace headless {

namespace {

const std::string& textOf(HostPath path) {
  // Stops a null path here, so that a caller may use path->text afterwards, as openFile does.
  if (path == nullptr) raise(kErrorArgument, "no path");
  return path->text;
}

HostBool isSamePath(void*, HostPath a, HostPath b) {
  // Null equals only null. Otherwise links and ".." are resolved as far as the items exist, so
  // "/a/../b" is the same as "/b" where "/a" is a plain folder.
  if (a == nullptr || b == nullptr) return a == b;
  std::error_code none;
  return fs::weakly_canonical(a->text, none) == fs::weakly_canonical(b->text, none);
}

/// The folder for temporary files. It appears with the first name asked for.
struct Temporary {
  std::string folder;
  int count = 0;
  pid_t owner = 0;

  ~Temporary() {
    // A forked child inherits this object, but must not remove its parent's folder when it exits.
    if (folder.empty() || owner != ::getpid()) return;
    std::error_code none;
    fs::remove_all(folder, none);
  }
};
Temporary& temporary() {
  // Made at the first call and destroyed at a normal exit, which removes the folder. A program
  // that ends by _exit skips this and needs dropTemporaries.
  static Temporary all;
  return all;
}

/// The folder's name for a signal handler, which may come while a string is changed. Its first letter is set
/// last.
char folderToDrop[PATH_MAX];

void noteFolderToDrop(const std::string& folder) {
  folderToDrop[0] = '\0';
  // A name that does not fit with its closing zero is not noted, and dropTemporaries then does
  // nothing.
  if (folder.empty() || folder.size() >= sizeof folderToDrop) return;
  // The fences keep the compiler from moving the copy across the two writes of the first letter,
  // so a handler finds either no name or a whole one.
  std::atomic_signal_fence(std::memory_order_seq_cst);
  // For "/tmp/x", of six letters, this copies six bytes from the second letter on: five letters
  // and the closing zero.
  std::memcpy(folderToDrop + 1, folder.c_str() + 1, folder.size());
  std::atomic_signal_fence(std::memory_order_seq_cst);
  folderToDrop[0] = folder[0];
}

}  // namespace

HostFileSys fileSystem() {
  static HostFileSysRec local{{}, isSamePath, {}, nullptr};
  return &local;
}

HostPath newPath(const std::string& text) {
  if (text.empty()) return nullptr;
  // The text is joined but not tidied: "../a" in "/work" becomes "/work/../a". The caller owns the
  // record.
  if (text.front() == '/') return new HostPathRec{text};
  std::error_code none;
  return new HostPathRec{fs::current_path(none).string() + "/" + text};
}

std::string fileUrl(const std::string& path) {
  std::string url = "file://";
  for (const char c : path) {
    // strchr also finds the zero that closes its list, hence the second test. The listed
    // characters are all below 128, so the shift cannot give a negative index: a blank, 0x20,
    // becomes "%20". Other bytes pass unchanged.
    if (std::strchr("%#? \"<>", c) != nullptr && c != '\0') {
      const char* const digits = "0123456789ABCDEF";
      url += {'%', digits[c >> 4], digits[c & 15]};
    } else {
      url += c;
    }
  }
  return url;
}

std::string temporaryName() {
  auto& all = temporary();
  if (all.folder.empty()) {
    std::error_code none;
    fs::path base = fs::temp_directory_path(none);
    if (none) base = "/tmp";
    std::string name = (base / "tagwright-XXXXXX").string();
    // No signal may end the program between the folder and the note of its name.
    sigset_t every, before;
    sigfillset(&every);
    ::pthread_sigmask(SIG_SETMASK, &every, &before);
    // mkdtemp writes the real name over the six X. Its error is taken at once, before another call
    // can change errno.
    const int failure = ::mkdtemp(name.data()) == nullptr ? errno : 0;
    if (failure == 0) noteFolderToDrop(name);
    ::pthread_sigmask(SIG_SETMASK, &before, nullptr);
    if (failure != 0)
      throw std::runtime_error("no temporary files can be made in " + base.string() + ": " +
                               std::strerror(failure));
    // Set only after success, so after a failure the next call tries again.
    all.folder = name;
    all.owner = ::getpid();
  }
  // The count never goes back, so no name is given twice in one folder: "/1", then "/2".
  return all.folder + "/" + std::to_string(++all.count);
}

void dropTemporaries() {
  // Reads the folder by raw system calls, since opendir may allocate memory, and the signal may
  // have interrupted an allocation.
  const int folder = folderToDrop[0] != '\0' ? ::open(folderToDrop, O_RDONLY | O_DIRECTORY | O_CLOEXEC) : -1;
  if (folder < 0) return;
  alignas(dirent64) char entries[4096];
  for (long got; (got = ::syscall(SYS_getdents64, folder, entries, sizeof entries)) > 0;) {
    // Entries differ in length, and each tells how far away the next one is. "." and ".." are
    // among them; unlinkat refuses these as it does other folders.
    for (long at = 0; at < got;) {
      const auto* const entry = reinterpret_cast<const dirent64*>(entries + at);
      ::unlinkat(folder, entry->d_name, 0);
      at += entry->d_reclen;
    }
  }
  ::rmdir(folderToDrop);
}

void keepTemporariesIn(const std::string& folder) {
  // With the note cleared, a signal handler leaves the new folder alone. Owner 0 matches no
  // process, so the destructor of Temporary does too.
  noteFolderToDrop({});
  temporary().folder = folder;
  temporary().owner = 0;
}

char* hostCopy(std::string_view text) {
  // The limit keeps the size with its two zero bytes within 32 bits. A longer text ends in
  // bad_alloc, like a block that is refused.
  auto* const block = static_cast<char*>(text.size() < UINT32_MAX - 2
                                             ? own(HostMemAlloc)(static_cast<std::uint32_t>(text.size() + 2))
                                             : nullptr);
  if (block == nullptr) throw std::bad_alloc();
  std::memcpy(block, text.data(), text.size());
  block[text.size()] = block[text.size() + 1] = '\0';
  return block;
}

namespace {

HostFileSys noFileSystem() { return nullptr; }

char* pathText(HostFileSys, HostPath path) { return hostCopy(textOf(path)); }
char* diPath(HostFileSys, HostPath path, HostPath) { return hostCopy(textOf(path)); }
char* pathUrl(HostFileSys, HostPath path) { return hostCopy(fileUrl(textOf(path))); }
HostPath pathFrom(HostFileSys, const char* text, HostPath) {
  return text != nullptr ? newPath(text) : nullptr;
}
HostPath copyPath(HostFileSys, HostPath path) { return path != nullptr ? new HostPathRec(*path) : nullptr; }
void releasePath(HostFileSys, HostPath path) { delete path; }

HostPath inside(const void* folder, const std::string& name) {
  if (folder == nullptr || name.empty()) return nullptr;
  // newPath makes no empty path, so back() has a letter to look at. "/" and "a" give "/a"; "/x"
  // and "a" give "/x/a".
  const std::string& text = static_cast<const HostPathRec*>(folder)->text;
  return newPath(text.back() == '/' ? text + name : text + "/" + name);
}

// The text of the atom decides what the pointers are: plain characters, a text object, or for the
// folder kinds a path and a name inside it. An unknown kind gives null, and so does an empty name.
HostPath pathFromSpec(HostFileSys, HostAtom kind, const void* spec, const void* relative) {
  const std::string& name = atomText(kind);
  const auto bytes = [](const void* text) {
    return std::string(text != nullptr ? static_cast<const char*>(text) : "");
  };
  const auto unicode = [](const void* text) {
    return shownText(static_cast<HostText>(const_cast<void*>(text)));
  };
  if (name == "Cstring" || name == "DIPath") return newPath(bytes(spec));
  if (name == "DIPathWithQXText") return newPath(unicode(spec));
  if (name == "FolderPathName") return inside(spec, bytes(relative));
  if (name == "FolderPathNameWithQXText") return inside(spec, unicode(relative));
  return nullptr;
}

std::int32_t openFile(HostFileSys, HostPath path, std::int32_t mode, HostFile* out) {
  *out = nullptr;
  // Failures come back as errno values while *out stays null; a null path raises instead.
  if (mode != kHostFileReadMode) return EINVAL;
  // Without O_NONBLOCK, opening a named pipe that has no writer would wait. The test for a regular
  // file below then turns it away.
  const int descriptor = ::open(textOf(path).c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  if (descriptor < 0) return errno;
  // From here on the record owns the descriptor, so each early return closes it.
  auto file = std::make_unique<HostFileRec>(path->text, descriptor);
  struct stat status {};
  if (::fstat(descriptor, &status) != 0) return errno;
  if (!S_ISREG(status.st_mode)) return EISDIR;
  *out = file.release();
  return 0;
}

void closeFile(HostFile file) { delete file; }

void setPosition(HostFile file, std::uint32_t position) {
  // A position behind the end is accepted, and the next read gets 0 bytes. A file of which only
  // the path is known has descriptor -1, which lseek refuses.
  if (file == nullptr || ::lseek(file->descriptor, position, SEEK_SET) < 0)
    raise(kErrorArgument, "the position of a file cannot be set");
}

std::int32_t readFile(void* buffer, std::int32_t itemSize, std::int32_t count, HostFile file) {
  // The division keeps the product within INT32_MAX, as the result is returned in 32 bits: with
  // items of 4 bytes, count may be at most 536,870,911.
  if (file == nullptr || itemSize <= 0 || count < 0 || count > INT32_MAX / itemSize)
    raise(kErrorArgument, "a file cannot be read so");
  std::size_t left = static_cast<std::size_t>(itemSize) * static_cast<std::size_t>(count);
  auto* at = static_cast<char*>(buffer);
  while (left > 0) {
    // One read may deliver less than asked, so this goes on until all is there or the file ends.
    // The result counts bytes, not items: 10 items of 4 bytes with 25 bytes left give 25.
    const ssize_t got = ::read(file->descriptor, at, left);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) raise(kErrorDamaged, file->path + ": " + std::strerror(errno));
    if (got == 0) break;
    at += got;
    left -= static_cast<std::size_t>(got);
  }
  return static_cast<std::int32_t>(at - static_cast<char*>(buffer));
}

void removeFile(HostFileSys, HostPath path) { ::unlink(textOf(path).c_str()); }

HostPath pathOfFile(HostFile file) { return file != nullptr ? newPath(file->path) : nullptr; }
HostFileSys systemOfFile(HostFile) { return fileSystem(); }

std::int32_t properties(HostFileSys, HostPath path, HostItemProps* out) {
  struct stat status {};
  const bool there = ::stat(textOf(path).c_str(), &status) == 0;
  // A missing item is an answer, not an error, also when a part of its path is no folder. After
  // other errors *out is untouched.
  if (!there && errno != ENOENT && errno != ENOTDIR) return errno;
  out->exists = there;
  out->isFolder = there && S_ISDIR(status.st_mode);
  return 0;
}

/// Without the slashes at its end.
std::string trimmed(std::string path) {
  while (path.size() > 1 && path.back() == '/') path.pop_back();
  return path;
}

HostPath parentOf(HostFileSys, HostPath path) {
  const std::string text = trimmed(textOf(path));
  const auto slash = text.rfind('/');
  // "/a/b/" gives "/a", "/a" gives "/", and "/" has no parent. ".." is not resolved: the parent of
  // "/a/.." is "/a".
  if (text == "/" || slash == std::string::npos) return nullptr;
  return newPath(slash == 0 ? "/" : text.substr(0, slash));
}

std::string lastPart(HostPath path) {
  const std::string text = trimmed(textOf(path));
  // "/a/b/" gives "b"; "/" gives an empty text.
  return text.substr(text.rfind('/') + 1);
}

std::int32_t fileName(HostFileSys, HostPath path, char* buffer, std::int32_t size) {
  const std::string name = lastPart(path);
  // The closing zero needs room as well: a name of 8 bytes takes a buffer of 9.
  if (size <= 0 || name.size() >= static_cast<std::size_t>(size)) return ENAMETOOLONG;
  std::memcpy(buffer, name.c_str(), name.size() + 1);
  return 0;
}

std::int32_t fill(HostText out, const std::string& text) {
  if (out == nullptr) return EINVAL;
  out->set(fromUtf8(text));
  return 0;
}
std::int32_t nameText(HostFileSys, HostPath path, HostText out) { return fill(out, lastPart(path)); }
std::int32_t wholeText(HostFileSys, HostPath path, HostText out) { return fill(out, textOf(path)); }

HostPath newTemporary(HostFileSys, HostPath folder) {
  if (folder == nullptr) return newPath(temporaryName());
  // The process number keeps programs that share the folder apart. Nothing is created, so a second
  // call gives the same name until the item exists. With all 9,999 names taken the result is null.
  for (int i = 1; i < 10000; ++i) {
    const std::string name =
        trimmed(folder->text) + "/tagwright-" + std::to_string(::getpid()) + "-" + std::to_string(i);
    if (::access(name.c_str(), F_OK) != 0) return newPath(name);
  }
  return nullptr;
}

std::int32_t createFolder(HostFileSys, HostPath path, HostBool recursive) {
  // A folder that exists already is no error and gives 0. Without recursive its parent must exist.
  std::error_code error;
  if (recursive != 0)
    fs::create_directories(trimmed(textOf(path)), error);
  else
    fs::create_directory(textOf(path), error);
  return error.value();
}

// Only an empty folder goes, and the outcome is not reported.
void removeFolder(HostFileSys, HostPath path) { ::rmdir(textOf(path).c_str()); }

void setType(HostFileSys, HostPath, std::uint32_t, std::uint32_t) {}
void getType(HostFileSys, HostPath, std::uint32_t* type, std::uint32_t* creator) { *type = *creator = 0; }

// Temporary files use the same file system as all others, and there is no alternate one. No spec
// is ever made from a path, so freeing one has nothing to do.
const TablePart<SupportTable> filesAndFolders(0x60000, [](auto& table) {
  table.provide(HostFileSysGetDefault, fileSystem)
      .provide(HostPathToDIPath, guarded<diPath>)
      .provide(HostPathFromDIPath, guarded<pathFrom>)
      .provide(HostPathCopy, guarded<copyPath>)
      .provide(HostPathRelease, releasePath)
      .provide(HostFileOpen, guarded<openFile>)
      .provide(HostFileRemove, removeFile)
      .provide(HostFileClose, closeFile)
      .provide(HostFileSetPos, setPosition)
      .provide(HostFileRead, readFile)
      .provide(HostFileAcquirePath, guarded<pathOfFile>)
      .provide(HostFileGetFileSys, systemOfFile)
      .provide(HostPathFromSpec, guarded<pathFromSpec>)
      .provide(HostPathGetProps, properties)
      .provide(HostPathGetParent, guarded<parentOf>)
      .provide(HostPathGetFileName, guarded<fileName>)
      .provide(HostPathNewTemp, guarded<newTemporary>)
      .provide(HostPathGetPlatformPath, guarded<pathText>)
      .provide(HostPathGetURL, guarded<pathUrl>)
      .provide(HostFolderCreate, guarded<createFolder>)
      .provide(HostFolderRemove, removeFolder)
      .provide(HostPathSetFileTypeCreator, setType)
      .provide(HostPathGetFileTypeCreator, getType)
      .provide(HostPathGetSpec, [](HostFileSys, HostPath, HostAtom) -> void* { return nullptr; })
      .provide(HostPathFreeSpec, [](void*) {})
      .provide(HostPathGetNameText, guarded<nameText>)
      .provide(HostPathGetDisplayText, guarded<wholeText>)
      .provide(HostPathGetDIPathText, guarded<wholeText>)
      .provide(HostFileSysGetForTemp, fileSystem)
      .provide(HostFileSysGetAlternate, noFileSystem)
      .provide(HostSupportOp124, [](HostFileSys) {});
});

}  // namespace

}  // namespace headless
