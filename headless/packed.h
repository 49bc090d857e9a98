#pragma once
#include <qpdf/QPDFObjectHandle.hh>

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <span>

#include "host/types.h"

namespace headless {

/// An array or dictionary that was made through the tables, as the second words of its values' handles.
///
/// Tagging makes some hundred of them for a page, their handles stay good until the document closes, and in
/// the PDF library each would take twenty times the room. So they begin packed, and the object table works on
/// them as they are. One is unpacked, for good, when it is put into an object of the library or somebody
/// asks for it as one (peek); what it holds is unpacked with it. That stops at the dictionaries of the
/// structure tree, which are sealed: the library gets an empty shell in their place. They reach the file
/// through document/packed_structure.h, or are unpacked by `settle`.
class PackedObject {
 public:
  enum class Kind : std::uint8_t { array, dictionary };
  enum class Form : std::uint8_t { direct, indirect, sealed };  ///< What is sealed is indirect too.

  PackedObject(Kind kind, Form form) : kind(kind), form(form) {}

  /// The items of an array; of a dictionary, the atom of each key and its value in turn. 0 is null.
  std::span<std::uint32_t> words() const { return {words_.get(), size_}; }
  void insert(std::size_t at, std::initializer_list<std::uint32_t> words);
  void erase(std::size_t at, std::size_t count);
  void assign(std::span<const std::uint32_t> words);
  /// Where the key stands among the words of a dictionary; behind the last when it has no such key.
  std::size_t find(HostAtom key) const;

 private:
  static constexpr int kSizeBits = 28;
  std::unique_ptr<std::uint32_t[]> words_;
  std::uint32_t size_ : kSizeBits = 0;

 public:
  Kind kind : 1;
  Form form : 2;
  bool unpacked : 1 = false;
  std::uint32_t shell = 0;  ///< The place of its library object, empty until it is unpacked; 0 for none.
};

/// Set in the second word of the handles of these objects, also once they are unpacked.
inline constexpr std::uint32_t kPackedBit = 0x80000000;

ObxObj newPacked(HostDoc, PackedObject::Kind, PackedObject::Form);
/// The value as a packed object of the document holds it; one of another document is copied.
std::uint32_t wordOf(HostDoc, ObxObj value);
/// The value that such a word stands for.
ObxObj fromWord(HostDoc, std::uint32_t word);

/// For a handle with kPackedBit: the place of the library object that it is from now on.
std::uint32_t unpack(ObxObj);
/// What other objects of the library are to hold of it: that object, but only the shell of a sealed one.
QPDFObjectHandle& shellOf(ObxObj);
/// Unpacks all that objects of the library may lead to.
void unpackShells(HostDoc);
/// Any object in the library's form, to be read at once: of a packed one it is a copy.
QPDFObjectHandle viewOf(ObxObj);

}  // namespace headless
