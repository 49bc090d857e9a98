#pragma once
#include <qpdf/InputSource.hh>

#include <array>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace headless {

/// A file as the PDF library reads it: some hundred bytes at a time, with a jump before nearly each. Jumps
/// cost nothing here, and the system is asked for whole blocks.
class OpenedFile : public InputSource {
 public:
  /// Throws std::exception when the file cannot be opened.
  explicit OpenedFile(const std::string& path);
  ~OpenedFile() override;
  OpenedFile(const OpenedFile&) = delete;
  OpenedFile& operator=(const OpenedFile&) = delete;

  qpdf_offset_t findAndSkipNextEOL() override;
  std::string const& getName() const override { return path_; }
  qpdf_offset_t tell() override { return at_; }
  void seek(qpdf_offset_t offset, int whence) override;
  void rewind() override { at_ = 0; }
  std::size_t read(char* buffer, std::size_t length) override;
  void unreadCh(char) override { --at_; }

  std::size_t size() const { return static_cast<std::size_t>(size_); }
  std::string all();
  bool contains(std::string_view text);

 private:
  static constexpr qpdf_offset_t kBlockSize = 16384;
  struct Block {
    qpdf_offset_t number = -1;
    std::vector<char> bytes;
  };
  /// What the file has from here to the end of the block; empty behind its last byte.
  std::pair<const char*, std::size_t> here();

  const std::string path_;
  int descriptor_ = -1;
  qpdf_offset_t size_ = 0, at_ = 0;
  std::array<Block, 16> blocks_;  ///< Those read last, each at its number's remainder.
};

}  // namespace headless
