#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "host/texts.h"

/// A Unicode text.
struct HostTextRec {
  std::u16string units;
  // What callers were given a look at. A change of the text ends it.
  std::vector<std::uint16_t> shown;
  std::map<HostEncoding, std::string> encoded;

  void set(std::u16string text) {
    units = std::move(text);
    shown.clear();
    encoded.clear();
  }
};

/// A property store: values under names. It owns its texts and stores, not what its pointers lead to.
struct HostCabRec {
  struct Pointer {
    std::string type;
    void* value;
  };
  using Value = std::variant<bool, Pointer, std::u16string, std::unique_ptr<HostCabRec>>;
  std::map<std::string, Value> entries;

  std::unique_ptr<HostCabRec> copy() const;
};

namespace headless {

// Malformed bytes become U+FFFD, characters that an encoding lacks "?"; neither raises.
std::u16string fromUtf8(std::string_view);
std::string toUtf8(std::u16string_view);
std::string toUtf16Big(std::u16string_view);
/// Raises for an encoding that nobody knows.
std::u16string fromEncoded(std::string_view, HostEncoding);
std::string toEncoded(std::u16string_view, HostEncoding, bool* loss = nullptr);
std::u16string fromPdfText(std::string_view);
/// PDFDocEncoding when every character fits, else UTF-16 behind FE FF.
std::string toPdfText(std::u16string_view);
/// The encoding of paths and of user texts.
HostEncoding hostEncoding();

/// The text in UTF-8; empty for null.
std::string shownText(HostText);
/// The date and time now, in local time.
HostDateTime now();
/// As a person reads it, such as "2024-05-01 13:45".
std::string displayTime(const HostDateTime&);

}  // namespace headless
