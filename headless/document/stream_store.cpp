/*
 * Holds new stream data in up to three stages: plain in a list, deflated in memory, and deflated
 * in a temporary file. `keep` enters data as plain and pushes the oldest on to `pack` when the
 * plain ones outgrow their room; `pack` chooses between memory and `write`. The library asks for
 * the bytes through `provideStreamData`, which packs first whatever is still plain.
 */
#include "headless/document/stream_store.h"

#include <fcntl.h>
#include <unistd.h>
#include <qpdf/Pipeline.hh>

#include <filesystem>
#include <stdexcept>

#include "headless/store.h"

namespace headless {

StreamStore::~StreamStore() {
  if (descriptor_ >= 0) ::close(descriptor_);
}

void StreamStore::keep(QPDFObjectHandle stream, std::string_view data) {
  plain_.push_back({stream.getObjectID(), std::string(data)});
  plainByNumber_[plain_.back().number] = std::prev(plain_.end());
  // The oldest go first. A stream that is larger than the whole room is packed at once, itself
  // included.
  plainSize_ += data.size();
  while (plainSize_ > plainRoom_) pack(plain_.begin());
  stream.replaceStreamData(shared_from_this(), QPDFObjectHandle::newName("/FlateDecode"),
                           QPDFObjectHandle::newNull());
}

const std::string* StreamStore::plain(int number) const {
  const auto found = plainByNumber_.find(number);
  return found != plainByNumber_.end() ? &found->second->data : nullptr;
}

void StreamStore::pack(std::list<Plain>::iterator stream) {
  const std::string data = deflated(stream->data);
  Packed packed;
  packed.size = data.size();
  packed.start = end_;
  // With 100 bytes of room, a stream of 60 stays and leaves 40; the next of 50 goes to the file.
  // The room is then 0, so later small ones follow it there.
  if (packed.size > room_ && write(data)) {
    room_ = 0;
  } else {
    packed.data = data;  // a copy: the string itself has room for all that was not packed
    room_ -= std::min(room_, packed.size);
  }
  packed_[stream->number] = std::move(packed);
  plainSize_ -= stream->data.size();
  plainByNumber_.erase(stream->number);
  plain_.erase(stream);
}

bool StreamStore::write(const std::string& data) {
  if (descriptor_ < 0) {
    std::error_code none;
    descriptor_ = ::open(std::filesystem::temp_directory_path(none).c_str(),
                         O_TMPFILE | O_EXCL | O_RDWR | O_CLOEXEC, 0600);
  }
  const auto size = static_cast<ssize_t>(data.size());
  // `end_` moves only after a full write, so the next stream overwrites what a failed one left.
  if (descriptor_ < 0 || ::pwrite(descriptor_, data.data(), data.size(), end_) != size) return false;
  end_ += size;
  return true;
}

void StreamStore::provideStreamData(const QPDFObjGen& stream, Pipeline* pipeline) {
  if (const auto plain = plainByNumber_.find(stream.getObj()); plain != plainByNumber_.end())
    pack(plain->second);
  const Packed& packed = packed_.at(stream.getObj());
  std::string data = packed.data;
  // In the file's case the string is empty while the size is above 0.
  if (data.size() != packed.size) {
    data.resize(packed.size);
    if (::pread(descriptor_, data.data(), data.size(), packed.start) != static_cast<ssize_t>(data.size()))
      throw std::runtime_error("a temporary file cannot be read again");
  }
  pipeline->write(reinterpret_cast<const unsigned char*>(data.data()), data.size());
  pipeline->finish();
}

}  // namespace headless
