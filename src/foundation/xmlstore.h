#pragma once
#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <variant>
#include <vector>

#include "foundation/rect.h"
#include "foundation/tmpstr.h"

class zqList;
class zqXmlStore;

enum zqXmlType : std::int32_t { zqXmlNull, zqXmlBool, zqXmlInt, zqXmlReal, zqXmlString, zqXmlContainer };

using zqXmlCont = std::vector<std::unique_ptr<zqXmlStore>>;

/// A small tree of named, typed values: what the engine remembers of the layout from page to page. It travels
/// as text, one value a line:
///
///     <rect>
///         <top>10</top>
///     </rect>
///
/// The text has no escapes. A string that looks like a number or a truth value reads back as one, an empty
/// one as null, and blanks round a string are lost.
///
/// A container owns its children. Where an operation has an argument release, false lets the children go
/// without destroying them: somebody else has taken them over. Positions count from 0, ordinal numbers
/// from 1. Copies are deep.
class zqXmlStore {
 public:
  zqXmlStore() = default;
  explicit zqXmlStore(const char* tag) : m_tag(tag ? tag : "") {}
  zqXmlStore(const char* tag, bool v) : zqXmlStore(tag) { Set(v); }
  zqXmlStore(const char* tag, std::int32_t v) : zqXmlStore(tag) { Set(v); }
  zqXmlStore(const char* tag, double v) : zqXmlStore(tag) { Set(v); }
  zqXmlStore(const char* tag, const char* v) : zqXmlStore(tag) { Set(v); }
  zqXmlStore(const char* tag, const zqXmlCont& v) : zqXmlStore(tag) { Set(v); }
  /// The default value of a type.
  zqXmlStore(const char* tag, zqXmlType type);
  zqXmlStore(const zqXmlStore& other);
  zqXmlStore& operator=(const zqXmlStore& other);
  virtual ~zqXmlStore();

  zqXmlType Type() const { return static_cast<zqXmlType>(m_value.index()); }
  const char* Tag() const { return m_tag.c_str(); }
  // The default value when the store has another type.
  bool Boolean() const { return Read<bool>(); }
  std::int32_t Int() const { return Read<std::int32_t>(); }
  double Real() const { return Read<double>(); }
  const char* String() const;

  void SetNull() { Become(std::monostate()); }
  void SetBool(bool v) { Become(v); }
  void SetInt(std::int32_t v) { Become(v); }
  void SetReal(double v) { Become(v); }
  bool SetString(const char* v);
  bool SetContain(const zqXmlCont& v);
  void Set() { SetNull(); }
  void Set(bool v) { SetBool(v); }
  void Set(std::int32_t v) { SetInt(v); }
  void Set(double v) { SetReal(v); }
  void Set(const char* v) { SetString(v); }
  void Set(const zqXmlCont& v) { SetContain(v); }
  /// Empties a string or container, which keeps its type.
  void FreeData(bool release);

  // Children. A store that is no container has none and takes none.
  bool Add(std::unique_ptr<zqXmlStore> child);
  bool Add(zqXmlCont children);
  bool AddAfterIndx(std::uint32_t pos, std::unique_ptr<zqXmlStore> child);
  const zqXmlCont& Items() const;
  std::int32_t Size(const char* tag = nullptr) const;
  /// The n-th child, or the n-th with that tag; null when there is none.
  zqXmlStore* Item(std::uint32_t n, const char* tag = nullptr, std::uint32_t* pos = nullptr) const;
  /// The same, counted behind position after.
  zqXmlStore* NthItemAfter(std::uint32_t after, std::uint32_t n, const char* tag = nullptr,
                           std::uint32_t* pos = nullptr) const;
  zqXmlStore* LastItem(const char* tag = nullptr, std::uint32_t* pos = nullptr) const;
  bool RemoveItem(std::uint32_t n, const char* tag, bool release);
  bool RemoveNthItemAfter(std::uint32_t after, std::uint32_t n, const char* tag, bool release);
  bool RemoveLastItem(const char* tag, bool release);
  /// With a tag, answers how many other children stay; without one, how many were removed.
  std::int32_t RemoveItems(const char* tag, bool release);
  /// Removes the containers without children, and answers how many children stay.
  std::int32_t CompactIt(bool release);

  // A rectangle is a container "rect" of the integers "top", "bottom", "left" and "right".
  zqXmlStore* AddRect(const zqRect& r);
  bool IsRect() const { return Type() == zqXmlContainer && m_tag == "rect"; }
  bool GetRect(zqRect& r) const;
  bool UpdateRect(const zqRect& r) { return UpdateRectTBLR(&r.top, &r.bottom, &r.left, &r.right); }
  /// Writes the sides that are given.
  bool UpdateRectTBLR(const std::int32_t* top, const std::int32_t* bottom, const std::int32_t* left,
                      const std::int32_t* right);

  /// The child "layout", where the patterns of headers, footers and separators are kept; null for other tags.
  zqXmlStore* LocateTagInXmlTree(const char* tag, bool create);

  // Text form: step blanks a level, beginning at depth. compactRect writes a rectangle on one line, for
  // reading only.
  void Value(zqTmpStr<char>& out, std::uint32_t step, std::uint32_t depth, bool compactRect) const;
  static bool Save(zqTmpStr<char>& out, std::uint32_t n, const zqXmlStore* const* stores, std::uint32_t step,
                   std::uint32_t depth, bool compactRect);
  static bool Save(const zqTmpStr<char>& path, const zqXmlStore& store, std::uint32_t step,
                   std::uint32_t depth) {
    return SaveToFile(path, store, step, depth);
  }
  static bool SaveToFile(std::FILE* f, std::uint32_t n, const zqXmlStore* const* stores, std::uint32_t step,
                         std::uint32_t depth);
  static bool SaveToFile(const char* path, std::uint32_t n, const zqXmlStore* const* stores,
                         std::uint32_t step, std::uint32_t depth);
  static bool SaveToFile(const char* path, const zqXmlStore& store, std::uint32_t step, std::uint32_t depth) {
    const zqXmlStore* one = &store;
    return SaveToFile(path, 1, &one, step, depth);
  }
  static bool SaveTreeAsXmlFile(zqXmlStore*, const char*, const char*, const char*, bool) { return false; }

  /// Reads the values on the top level and answers their number; 0, and nothing read, for malformed text. The
  /// lines read are taken out of the text. A last line without its end, or a line beyond 1021 characters,
  /// ends the reading.
  static std::int32_t Load(zqTmpStr<char>& text, zqXmlCont& stores);
  static std::int32_t LoadFromFile(std::FILE* f, zqXmlCont& stores);
  static std::int32_t LoadFromFile(const char* path, zqXmlCont& stores);
  /// Reads children into a container up to its closing line or the end.
  static bool LoadCont(zqTmpStr<char>& text, zqXmlStore& parent);
  static bool LoadCont(std::FILE* f, zqXmlStore& parent);
  /// Reads the tree that a keeper list holds as text in its first element (a zqTmpStr<char>). False without a
  /// list and for more than one tree; malformed text gives true and no tree.
  static bool GetXmlTreeFromKeeperList(const zqList* list, std::unique_ptr<zqXmlStore>* tree,
                                       zqTmpStr<char>** text);

 private:
  using Data = std::variant<std::monostate, bool, std::int32_t, double, std::string, zqXmlCont>;

  template <class T>
  T Read() const {
    const T* v = std::get_if<T>(&m_value);
    return v ? *v : T();
  }
  void Become(Data value);
  zqXmlCont* Kids() { return std::get_if<zqXmlCont>(&m_value); }
  bool RemoveAt(const zqXmlStore* found, std::uint32_t pos, bool release);
  template <class NextLine>
  static bool LoadLines(NextLine next, zqXmlStore& parent);
  template <class Source>
  static std::int32_t LoadAll(Source& source, zqXmlCont& stores);

  std::string m_tag;
  Data m_value;
};
