#include "foundation/letter_case.h"

#include <algorithm>
#include <iterator>

namespace {

enum Kind : std::uint8_t {
  kOther,
  kCapitals,
  kSmall,
  kCapitalFirst,  ///< a capital and its small letter take turns
  kSmallFirst,
  kUncased,
};

/// Characters from one on, up to the next stretch. Marks and digits of a script without cases count as its
/// letters.
struct Stretch {
  std::uint32_t first;
  Kind kind;
};

constexpr Stretch kStretches[] = {
    // Latin
    {0, kOther},
    {'A', kCapitals},
    {'Z' + 1, kOther},
    {'a', kSmall},
    {'z' + 1, kOther},
    {0xC0, kCapitals},
    {0xD7, kOther},
    {0xD8, kCapitals},
    {0xDF, kSmall},
    {0xF7, kOther},
    {0xF8, kSmall},
    {0x100, kCapitalFirst},
    {0x138, kSmallFirst},
    {0x149, kSmallFirst},
    {0x178, kCapitals},
    {0x179, kCapitalFirst},
    {0x17F, kSmall},
    {0x1A0, kCapitalFirst},
    {0x1A6, kSmall},
    {0x1AF, kCapitalFirst},
    {0x1B1, kSmall},
    {0x1CD, kCapitalFirst},
    {0x1DD, kSmallFirst},
    {0x1F0, kSmall},
    {0x1F4, kCapitalFirst},
    {0x234, kSmall},
    {0x2B0, kOther},
    // Greek
    {0x386, kCapitals},
    {0x387, kOther},
    {0x388, kCapitals},
    {0x390, kSmall},
    {0x391, kCapitals},
    {0x3AC, kSmall},
    // Cyrillic
    {0x400, kCapitals},
    {0x430, kSmall},
    {0x460, kCapitalFirst},
    {0x482, kOther},
    {0x48A, kCapitalFirst},
    {0x4C0, kCapitals},
    {0x4C1, kCapitalFirst},
    {0x4CF, kSmall},
    {0x4D0, kCapitalFirst},
    {0x530, kOther},
    // Armenian
    {0x531, kCapitals},
    {0x557, kOther},
    {0x561, kSmall},
    {0x589, kOther},
    // Hebrew, Arabic, the scripts of India and of their neighbours, Georgian, Korean, Ethiopic
    {0x5D0, kUncased},
    {0x1D00, kOther},
    // Latin and Greek with more accents
    {0x1E00, kCapitalFirst},
    {0x1E96, kSmall},
    {0x1E9E, kCapitalFirst},
    {0x1F00, kSmall},
    {0x2000, kOther},
    // The far east
    {0x3041, kUncased},
    {0x3190, kOther},
    {0x3400, kUncased},
    {0x4DC0, kOther},
    {0x4E00, kUncased},
    {0xA4D0, kOther},
    {0xAC00, kUncased},
    {0xD800, kOther},
    {0xF900, kUncased},
    // Ligatures and other forms
    {0xFB00, kSmall},
    {0xFB18, kOther},
    {0xFB1D, kUncased},
    {0xFD3E, kOther},
    {0xFD50, kUncased},
    {0xFDFC, kOther},
    {0xFE70, kUncased},
    {0xFEFF, kOther},
    {0xFF21, kCapitals},
    {0xFF3B, kOther},
    {0xFF41, kSmall},
    {0xFF5B, kOther},
    {0xFF66, kUncased},
    {0xFFDD, kOther},
    {0x20000, kUncased},
    {0x32000, kOther},
};

}  // namespace

zqLetterCase CaseOf(wchar_t c) {
  const auto code = static_cast<std::uint32_t>(c);
  const Stretch& stretch =
      *std::prev(std::upper_bound(std::begin(kStretches), std::end(kStretches), code,
                                  [](std::uint32_t value, const Stretch& s) { return value < s.first; }));
  const bool second = (code - stretch.first) % 2 != 0;
  switch (stretch.kind) {
    case kCapitals:
      return zqLetterCase::kCapital;
    case kSmall:
      return zqLetterCase::kSmall;
    case kCapitalFirst:
      return second ? zqLetterCase::kSmall : zqLetterCase::kCapital;
    case kSmallFirst:
      return second ? zqLetterCase::kCapital : zqLetterCase::kSmall;
    case kUncased:
      return zqLetterCase::kWithoutCase;
    case kOther:
      break;
  }
  return zqLetterCase::kNoLetter;
}
