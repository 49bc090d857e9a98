#pragma once
#include <qpdf/QPDFObjectHandle.hh>

#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>

namespace headless {

/// Keeps the data of a document's new streams until it is saved. Every page gets new content, some more than
/// once: the newest are not packed yet, for their next reader may come soon, and beyond the first few
/// megabytes the packed ones wait in a temporary file without a name. The streams share the store with the
/// document.
class StreamStore : public QPDFObjectHandle::StreamDataProvider,
                    public std::enable_shared_from_this<StreamStore> {
 public:
  static constexpr std::size_t kUsualRoom = std::size_t{2} << 20;

  /// So many bytes of packed data stay in memory, and whatever the file cannot take; and as many that are not
  /// packed.
  explicit StreamStore(std::size_t room) : room_(room), plainRoom_(std::min(room, kUsualRoom)) {}
  ~StreamStore() override;

  /// Gives an indirect stream its data, which FlateDecode unpacks.
  void keep(QPDFObjectHandle stream, std::string_view data);
  /// The data of the stream with that number, while they are not packed; else null.
  const std::string* plain(int number) const;
  bool has(int number) const { return plain(number) != nullptr || packed_.contains(number); }
  void provideStreamData(const QPDFObjGen&, Pipeline*) override;

 private:
  struct Plain {
    int number;
    std::string data;
  };
  /// In memory, or from there to there in the file.
  struct Packed {
    std::string data;
    off_t start = 0;
    std::size_t size = 0;
  };
  void pack(std::list<Plain>::iterator);
  bool write(const std::string& data);

  std::size_t room_;
  const std::size_t plainRoom_;
  std::size_t plainSize_ = 0;
  std::list<Plain> plain_;  ///< The newest last.
  std::unordered_map<int, std::list<Plain>::iterator> plainByNumber_;
  std::unordered_map<int, Packed> packed_;  ///< By the stream's number.
  int descriptor_ = -1;
  off_t end_ = 0;
};

}  // namespace headless
