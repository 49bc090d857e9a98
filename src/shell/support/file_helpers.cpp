/*
 * Reads lines and delimited values from files, and checks, splits and rebuilds path names with "/"
 * between the parts. Line reading goes through a block buffer that counts the bytes handed out, so
 * a caller can pass each answered position back in for the next line. The value search works on a
 * C stream and leaves it where reading stopped. Splitting writes into the caller's path, so
 * rebuilding works on a copy.
 */
#include "shell/support/file_helpers.h"

#include <cstring>
#include <string>

#include "host/frame.h"
#include "host/support.h"
#include "shell/support/memory.h"
#include "shell/support/strings.h"

namespace {

/// A host file, byte by byte.
class QXLineBuffer {
 public:
  QXLineBuffer(HostFile file, std::int32_t position) : m_file(file), m_position(position) {
    HostFileSetPos(file, static_cast<std::uint32_t>(position));
  }

  int GetChar() {
    if (m_next == m_count) {
      m_count = HostFileRead(m_bytes, 1, sizeof m_bytes, m_file);
      m_next = 0;
    }
    // A failed or empty read leaves nothing to hand out and counts as the end. The second test
    // keeps the position from overflowing.
    if (m_next >= m_count || m_position == INT32_MAX) return EOF;
    ++m_position;
    return m_bytes[m_next++];
  }
  std::int32_t Position() const { return m_position; }

 private:
  const HostFile m_file;
  std::int32_t m_position, m_count = 0, m_next = 0;
  unsigned char m_bytes[4096];
};

/// Looks for a key in characters that come one by one.
struct KeyMatch {
  const char* key;
  std::size_t matched = 0;

  bool Complete() const { return key[matched] == 0; }
  void Take(int c) {
    if (static_cast<char>(c) == key[matched])
      ++matched;
    else if (!miIsspace(c))
      matched = 0;
  }
};

constexpr int kDriveLength = 2, kNameLength = 8, kExtensionLength = 3;

// room is what the current part may still take; "/" restarts it at 8 and "." at 3. With room 2 at
// the start, "C:/REPORT.TXT" passes, while "REPORT.TXT" fails at its third character.
bool FitsDOS(const char* path, int room) {
  for (; *path != 0; ++path) {
    if (*path == '/' || *path == '.')
      room = *path == '/' ? kNameLength : kExtensionLength;
    else if (!miIsValidDOSChar(*path) || --room < 0)
      return false;
  }
  return true;
}

}  // namespace

std::int32_t QXFileGetLine(HostFile file, EStr line, std::int32_t position) {
  EStrSetBytes(line, nullptr, kESEHost);
  std::int32_t next = -1;
  if (position < 0) return next;
  hostTry([&] {
    QXLineBuffer input(file, position);
    std::string text;
    for (int c; (c = input.GetChar()) != EOF;) {
      // Line ends before any text are skipped, so the "\n" of a "\r\n" falls to the next call.
      // "ab\r\ncd" from 0 gives "ab" and 3, then "cd" and 6, then -1.
      if (c != '\r' && c != '\n')
        text += static_cast<char>(c);
      else if (!text.empty())
        break;
    }
    EStrSetBytesWithSize(line, text.data(), kESEHost, static_cast<std::int32_t>(text.size()));
    if (!text.empty()) next = input.Position();
  });
  return next;
}

bool miFfind(std::FILE* stream, const char* key, const char* endKey, char* buffer, std::int32_t size) {
  if (size <= 0) return false;
  *buffer = 0;
  for (KeyMatch start{key}; !start.Complete();) {
    const int c = std::fgetc(stream);
    if (c == EOF) return false;
    start.Take(c);
  }
  std::int32_t stored = 0, endBegins = 0;
  for (KeyMatch end{endKey}; !end.Complete();) {
    const int c = std::fgetc(stream);
    if (c == EOF) return false;
    // Characters of a possible end key are stored too, since the match may still fail; this
    // remembers where to cut. For "abc>>" and the end key ">>" it stops at 3.
    if (end.matched == 0) endBegins = stored;
    end.Take(c);
    if (end.Complete()) break;
    if (stored == size - 1) return true;
    buffer[stored++] = static_cast<char>(c);
    buffer[stored] = 0;
  }
  buffer[endBegins] = 0;
  return true;
}

bool miIsValidDOSChar(char c) {
  return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') ||
         (c != 0 && std::strchr(":\\.$%'-_@{}~`!#()&", c) != nullptr);
}

bool miIsValidDOSPath(const char* path) { return FitsDOS(path, kDriveLength); }

bool miIsValidDOSDIPath(const char* path) { return *path != '/' && FitsDOS(path, kNameLength); }

char* miFNBreak(char* path, char** folder, char** name, char** extension) {
  const auto cutAtLast = [](char* text, char mark) -> char* {
    char* const at = std::strrchr(text, mark);
    if (at == nullptr) return nullptr;
    *at = 0;
    return at + 1;
  };
  // The slash goes first, so that a point in a folder is not taken for an extension: "A.B/C" has
  // none.
  char* const behindSlash = cutAtLast(path, '/');
  *folder = behindSlash != nullptr ? path : nullptr;
  *name = behindSlash != nullptr ? behindSlash : path;
  *extension = cutAtLast(*name, '.');
  return path;
}

void miFNDerive(const char* path, const char* folder, const char* name, const char* extension, char* out) {
  std::string copy = path;
  char *ownFolder, *ownName, *ownExtension;
  miFNBreak(copy.data(), &ownFolder, &ownName, &ownExtension);
  if (folder == nullptr) folder = ownFolder;
  if (extension == nullptr) extension = ownExtension;
  // The result is complete before out is written, so out may be one of the inputs.
  std::string derived = folder != nullptr ? std::string(folder) + "/" : "";
  derived += name != nullptr ? name : ownName;
  if (extension != nullptr) derived.append(".").append(extension);
  std::strcpy(out, derived.c_str());
}

void miQXPathNameToString(HostPath path, HostFileSys fileSys, EStr out) {
  HostSupportOp124(fileSys);
  const std::unique_ptr<char, void (*)(void*)> text(HostPathToDIPath(fileSys, path, nullptr),
                                                    QXIfNotNullFree);
  EStrSetBytes(out, text.get(), kESEHost);
}
