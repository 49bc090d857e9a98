#include "foundation/kept_text.h"

#include <cstdint>

namespace {

constexpr int kBits = 7;
constexpr std::uint32_t kMore = 1u << kBits;

}  // namespace

zqKeptText& zqKeptText::operator=(const wchar_t* text) {
  m_bytes.clear();
  for (; text != nullptr && *text != 0; ++text) {
    auto rest = static_cast<std::uint32_t>(*text);
    for (; rest >= kMore; rest >>= kBits) m_bytes += static_cast<char>(rest | kMore);
    m_bytes += static_cast<char>(rest);
  }
  m_bytes.shrink_to_fit();
  return *this;
}

zqTmpStr<wchar_t> zqKeptText::Get() const {
  std::wstring text;
  text.reserve(m_bytes.size());
  std::uint32_t element = 0;
  int shift = 0;
  for (const unsigned char byte : m_bytes) {
    element |= (byte & (kMore - 1)) << shift;
    shift += kBits;
    if (byte >= kMore) continue;
    text += static_cast<wchar_t>(element);
    element = 0;
    shift = 0;
  }
  return {text.c_str(), static_cast<std::int32_t>(text.size())};
}
