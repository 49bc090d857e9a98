/*
 * Serves a file to the PDF library from blocks kept in memory. Reads, the search for line ends and
 * the scans of the whole file get their bytes through here(), which fetches the block around at_
 * when its slot holds another one. They share at_ and leave it moved, so a caller that needs the
 * old place must seek back.
 */
#include "headless/document/opened_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <stdexcept>

namespace headless {

namespace {

[[noreturn]] void fail(const std::string& path) {
  throw std::runtime_error(path + ": " + std::strerror(errno));
}

bool endsLine(char c) { return c == '\r' || c == '\n'; }

}  // namespace

OpenedFile::OpenedFile(const std::string& path) : path_(path) {
  descriptor_ = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (descriptor_ < 0) fail(path);
  size_ = ::lseek(descriptor_, 0, SEEK_END);
  if (size_ >= 0) return;
  // A constructor that throws gets no destructor call, so the descriptor is closed here; close may
  // change errno, which fail still has to report.
  const int error = errno;
  ::close(descriptor_);
  errno = error;
  fail(path);
}

OpenedFile::~OpenedFile() { ::close(descriptor_); }

// Block n lives in slot n % 16, so blocks 0 and 16 push each other out. The pointer holds until
// another block takes the slot.
std::pair<const char*, std::size_t> OpenedFile::here() {
  if (at_ >= size_) return {nullptr, 0};
  const qpdf_offset_t number = at_ / kBlockSize;
  Block& block = blocks_[static_cast<std::size_t>(number) % blocks_.size()];
  if (block.number != number) {
    // The slot claims no number while it is being filled, so a read that throws midway leaves no
    // half block to be found later.
    block.number = -1;
    block.bytes.resize(kBlockSize);
    std::size_t filled = 0;
    while (filled < block.bytes.size()) {
      const ssize_t got = ::pread(descriptor_, block.bytes.data() + filled, block.bytes.size() - filled,
                                  number * kBlockSize + static_cast<qpdf_offset_t>(filled));
      if (got < 0 && errno == EINTR) continue;
      if (got < 0) fail(path_);
      if (got == 0) break;
      filled += static_cast<std::size_t>(got);
    }
    block.bytes.resize(filled);
    block.number = number;
  }
  const auto within = std::min(static_cast<std::size_t>(at_ % kBlockSize), block.bytes.size());
  return {block.bytes.data() + within, block.bytes.size() - within};
}

void OpenedFile::seek(qpdf_offset_t offset, int whence) {
  const qpdf_offset_t from = whence == SEEK_END ? size_ : whence == SEEK_CUR ? at_ : 0;
  // From place 10, -10 leads to 0 and -11 throws. Places behind the end are accepted; a read there
  // finds nothing.
  if (offset < -from) throw std::runtime_error(path_ + ": a place before the start of the file");
  at_ = from + offset;
}

std::size_t OpenedFile::read(char* buffer, std::size_t length) {
  last_offset = at_;
  std::size_t done = 0;
  while (done < length) {
    const auto [bytes, count] = here();
    if (count == 0) break;
    const std::size_t taken = std::min(count, length - done);
    std::memcpy(buffer + done, bytes, taken);
    done += taken;
    at_ += static_cast<qpdf_offset_t>(taken);
  }
  // The library takes the place of a read that found nothing for the end of the file.
  if (done == 0 && length > 0) last_offset = at_ = size_;
  return done;
}

// Returns where the line ends and moves behind the whole run of line ends: with "ab\r\n\ncd" it
// returns 2 and leaves at_ at 5.
qpdf_offset_t OpenedFile::findAndSkipNextEOL() {
  for (;;) {
    const auto [bytes, count] = here();
    if (count == 0) return at_ = size_;
    const char* const end = std::find_if(bytes, bytes + count, endsLine);
    at_ += end - bytes;
    if (end != bytes + count) break;
  }
  const qpdf_offset_t found = at_;
  const auto atEnd = [this] {
    const auto [bytes, count] = here();
    return count > 0 && endsLine(*bytes);
  };
  while (atEnd()) ++at_;
  return found;
}

std::string OpenedFile::all() {
  std::string bytes(static_cast<std::size_t>(size_), '\0');
  rewind();
  bytes.resize(read(bytes.data(), bytes.size()));
  return bytes;
}

bool OpenedFile::contains(std::string_view text) {
  // Each part reaches text.size() bytes into the next block, so a match across the border, say
  // from 16383 to 16387, is found too.
  std::vector<char> part(kBlockSize + text.size());
  for (qpdf_offset_t from = 0; from < size_; from += kBlockSize) {
    at_ = from;
    if (std::string_view(part.data(), read(part.data(), part.size())).find(text) != std::string_view::npos)
      return true;
  }
  return false;
}

}  // namespace headless
