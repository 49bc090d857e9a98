#pragma once
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "fonts/font_lib.h"
#include "fonts/ft_records.h"
#include "headless/install.h"
#include "headless/store.h"

/// A PDF file made of the objects that a test writes down. Streams are written as they stand: "<</Length n>>"
/// may be left out with stream().
class FontFile {
 public:
  /// Objects are numbered from 2.
  explicit FontFile(const std::vector<std::string>& objects, const char* cmapFolder = nullptr) {
    headless::installTables();
    std::string text = "%PDF-1.7\n1 0 obj <</Type/Catalog /Pages<</Type/Pages /Count 0 /Kids[]>> >> endobj\n";
    std::vector<std::size_t> places{text.find("1 0 obj")};
    for (std::size_t i = 0; i < objects.size(); ++i) {
      places.push_back(text.size());
      text += std::to_string(i + 2) + " 0 obj\n" + objects[i] + "\nendobj\n";
    }
    const std::size_t table = text.size();
    text += "xref\n0 " + std::to_string(places.size() + 1) + "\n0000000000 65535 f \n";
    for (const std::size_t place : places) {
      char line[24];
      std::snprintf(line, sizeof line, "%010zu 00000 n \n", place);
      text += line;
    }
    text += "trailer <</Root 1 0 R /Size " + std::to_string(places.size() + 1) + ">>\nstartxref\n" +
            std::to_string(table) + "\n%%EOF\n";
    document = headless::openMemory(text);
    FontedTextDocInitEx(document, &library, cmapFolder);
  }
  /// A file of tests/data/fonts.
  enum Source { kInData };
  FontFile(Source, const char* name) {
    headless::installTables();
    document = headless::openDocument(std::string(TEST_DATA "/fonts/") + name);
    FontedTextDocInitEx(document, &library, nullptr);
  }
  ~FontFile() {
    FontedTextDocFinish(document, library);
    headless::closeDocument(document);
  }
  FontFile(const FontFile&) = delete;
  FontFile& operator=(const FontFile&) = delete;

  static std::string stream(const std::string& data, const std::string& entries = "") {
    return "<<" + entries + "/Length " + std::to_string(data.size()) + ">>\nstream\n" + data + "\nendstream";
  }

  ObxObj object(int number) { return headless::toHost(document, document->pdf->getObjectByID(number, 0)); }
  /// The font of object 2; null with err set when it is refused.
  _t_FTFontData* font(int number = 2) {
    return FontedTextSetFontEx(document, library, object(number), headless::atom("Fallback"), &err, nullptr);
  }
  /// The PDF text of an entry of the font dictionary.
  std::string entry(const char* key, int number = 2) {
    return document->pdf->getObjectByID(number, 0).getKey(key).unparseResolved();
  }

  /// What the bytes read as in the current font: UTF-16 values in hexadecimal, codes apart by blanks.
  std::string read(const std::string& bytes) {
    std::vector<std::uint16_t> codes(bytes.size() + 1);
    std::int32_t count = 0;
    StringToCharCode(nullptr, library, reinterpret_cast<const std::uint8_t*>(bytes.data()),
                     static_cast<std::int32_t>(bytes.size()), codes.data(),
                     static_cast<std::int32_t>(codes.size()), &count);
    std::string text;
    for (std::int32_t i = 0; i < count; ++i) {
      std::uint16_t values[7];
      std::int32_t length = 0;
      CharCodeToUnicode(nullptr, library, &codes[static_cast<std::size_t>(i)], 1, values, 7, &length);
      if (i) text += ' ';
      for (std::int32_t k = 0; k < length; ++k) {
        char digits[8];
        std::snprintf(digits, sizeof digits, "%04X", unsigned{values[k]});
        text += digits;
      }
    }
    return text;
  }
  /// The advance of one code, horizontal and vertical.
  std::pair<std::int32_t, std::int32_t> advance(std::uint16_t code) {
    std::int32_t pair[2];
    CharCodeToDisplacement(nullptr, library, &code, 1, pair);
    return {pair[0], pair[1]};
  }

  HostDoc document = nullptr;
  _t_FTData* library = nullptr;
  std::int32_t err = 0;
};
