#include "headless/document/stream_store.h"

#include <fcntl.h>
#include <unistd.h>
#include <qpdf/Pipeline.hh>

#include <filesystem>
#include <stdexcept>

namespace headless {

StreamStore::~StreamStore() {
  if (descriptor_ >= 0) ::close(descriptor_);
}

void StreamStore::keep(QPDFObjectHandle stream, const std::string& data) {
  const auto filter = QPDFObjectHandle::newName("/FlateDecode");
  const off_t start = end_;
  if (data.size() > room_ && write(data)) {
    room_ = 0;
    stretches_[stream.getObjectID()] = {start, data.size()};
    stream.replaceStreamData(shared_from_this(), filter, QPDFObjectHandle::newNull());
    return;
  }
  room_ -= std::min(room_, data.size());
  stream.replaceStreamData(data, filter, QPDFObjectHandle::newNull());
}

bool StreamStore::write(const std::string& data) {
  if (descriptor_ < 0) {
    std::error_code none;
    descriptor_ = ::open(std::filesystem::temp_directory_path(none).c_str(),
                         O_TMPFILE | O_EXCL | O_RDWR | O_CLOEXEC, 0600);
  }
  const auto size = static_cast<ssize_t>(data.size());
  if (descriptor_ < 0 || ::pwrite(descriptor_, data.data(), data.size(), end_) != size) return false;
  end_ += size;
  return true;
}

void StreamStore::provideStreamData(const QPDFObjGen& stream, Pipeline* pipeline) {
  const Stretch stretch = stretches_.at(stream.getObj());
  std::string data(stretch.size, '\0');
  if (::pread(descriptor_, data.data(), data.size(), stretch.start) != static_cast<ssize_t>(data.size()))
    throw std::runtime_error("a temporary file cannot be read again");
  pipeline->write(reinterpret_cast<const unsigned char*>(data.data()), data.size());
  pipeline->finish();
}

}  // namespace headless
