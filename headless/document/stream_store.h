#pragma once
#include <qpdf/QPDFObjectHandle.hh>

#include <memory>
#include <string>
#include <unordered_map>

namespace headless {

/// Keeps the data of a document's new streams until it is saved. Every page gets new content, some more than
/// once: beyond the first few megabytes the data wait in a temporary file without a name. The document and
/// these streams share the store.
class StreamStore : public QPDFObjectHandle::StreamDataProvider,
                    public std::enable_shared_from_this<StreamStore> {
 public:
  static constexpr std::size_t kUsualRoom = std::size_t{2} << 20;

  /// So many bytes stay in memory, and whatever the file cannot take.
  explicit StreamStore(std::size_t room) : room_(room) {}
  ~StreamStore() override;

  /// Gives an indirect stream its data, which FlateDecode unpacks.
  void keep(QPDFObjectHandle stream, const std::string& data);
  void provideStreamData(const QPDFObjGen&, Pipeline*) override;

 private:
  struct Stretch {
    off_t start;
    std::size_t size;
  };
  bool write(const std::string& data);

  std::size_t room_;
  int descriptor_ = -1;
  off_t end_ = 0;
  std::unordered_map<int, Stretch> stretches_;  ///< By the stream's number.
};

}  // namespace headless
