#pragma once
#include <qpdf/QPDFWriter.hh>

#include <cstdio>
#include <string>
#include <unordered_set>
#include <vector>

#include "headless/store.h"

namespace headless {

/// Brings a structure tree that is packed (packed.h) into the file without unpacking it: in the library's
/// form it would be the largest thing that a long document ever has in memory.
///
/// It lives while the document is saved. The library writes all else, with an empty shell where the tree
/// begins; `append` then puts the tree behind that, and ends the file anew with one table of all objects.
class PackedStructure {
 public:
  /// Whether the document's tree can be written so. Only the library knows how to encrypt.
  static bool applies(HostDoc);

  /// Before the library writes: sees to it that it will write all that the tree refers to.
  explicit PackedStructure(HostDoc);
  ~PackedStructure();
  PackedStructure(const PackedStructure&) = delete;
  PackedStructure& operator=(const PackedStructure&) = delete;

  /// The file is the writer's, and can be read too. False when it cannot be made whole: the library's objects
  /// lead to packed ones that the tree does not. The document must then be settled and written again.
  bool append(QPDFWriter&, std::FILE*);

 private:
  /// A line of the table of all objects, with the three fields that it has in a cross-reference stream.
  struct Entry {
    int type = 0;
    qpdf_offset_t place = 0;
    int index = 0;
  };

  void collect(ObxObj container, int depth);
  std::uint32_t& numberOf(ObxObj packed) { return numbers_[packed.b & ~kPackedBit]; }
  bool takeNumbers(qpdf_offset_t tableStart);
  void writeValue(ObxObj);
  void writeContainer(ObxObj);
  void writeTrailerEntries(const std::string& id);
  void writeTable(const std::string& id);
  void writeTableStream(const std::string& id);
  qpdf_offset_t position() const { return written_ + static_cast<qpdf_offset_t>(text_.size()); }
  void flush();

  const HostDoc doc_;
  const ObxObj root_;
  std::vector<ObxObj> objects_;         ///< The indirect packed ones that the root leads to, itself first.
  std::vector<std::uint32_t> numbers_;  ///< Of all packed objects; 0 for those that are not among these.
  std::unordered_set<std::uint32_t> needed_;  ///< The places of the library's objects that they refer to.
  QPDFObjectHandle neededList_ = QPDFObjectHandle::newArray();

  QPDFWriter* writer_ = nullptr;
  std::FILE* file_ = nullptr;
  std::vector<Entry> table_;   ///< By the number in the file.
  std::string text_;           ///< What is not yet in the file,
  qpdf_offset_t written_ = 0;  ///< and how much is.
};

/// Ends a file at this place; writing goes on there. Throws QPDFSystemError.
void cutFile(std::FILE*, qpdf_offset_t length);

}  // namespace headless
