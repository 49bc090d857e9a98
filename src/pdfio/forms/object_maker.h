#pragma once
#include <initializer_list>
#include <string_view>

#include "foundation/tmpstr.h"
#include "host/objects.h"

/// Makes the PDF objects of form fields in one document. Values are direct. Host errors pass to the caller's
/// frame.
class zqObjectMaker {
 public:
  struct Entry {
    const char* key;
    ObxObj value;
  };

  explicit zqObjectMaker(HostObjDoc document = nullptr) : m_document(document) {}

  ObxObj Name(const char* name) const;
  ObxObj Long(int32_t value) const;
  /// An integer when it is whole.
  ObxObj Number(float value) const;
  ObxObj String(std::string_view bytes) const;
  /// A text string: PDFDocEncoding where that has all its characters, else UTF-16.
  ObxObj Text(const zqTmpStr<wchar_t>& text) const;
  ObxObj Array(std::initializer_list<ObxObj> elements, bool indirect = false) const;
  ObxObj Longs(std::initializer_list<int32_t> values) const;
  ObxObj Dict(std::initializer_list<Entry> entries, bool indirect = false) const;
  ObxObj IndirectDict(std::initializer_list<Entry> entries) const { return Dict(entries, true); }
  ObxObj Stream(std::string_view content, std::initializer_list<Entry> entries) const;

  static ObxObj GetDictObj(ObxObj dict, const char* key);
  static void AddDictObj(ObxObj dict, const char* key, ObxObj value);
  static void AddDictObjs(ObxObj dict, std::initializer_list<Entry> entries);
  static void AddArrayObj(ObxObj array, ObxObj value) { HostArrayInsert(array, kHostArrayEnd, value); }
  /// The dictionary or array under a key; a new, indirect one is put there when it has no such.
  ObxObj Ensure(ObxObj dict, const char* key, HostObjKind kind) const;

  /// False when a character has no byte of its own in PDFDocEncoding.
  static bool ToPDFDocEnc(const zqTmpStr<wchar_t>& text, zqTmpStr<char>& bytes);
  /// What has no counterpart becomes 0x01.
  static void WinAnsiToPDFDocEnc(zqTmpStr<char>& text);
  static void PDFDocToWinAnsiEnc(zqTmpStr<char>& text);

 private:
  HostObjDoc m_document;
};
