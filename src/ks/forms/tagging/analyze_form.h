#pragma once
#include <optional>
#include <string_view>

#include "engine/ks.h"

/// The number in front of an item of a form: digits, a small letter, or both, as in "12a".
struct zqItemID {
  int32_t number = 0;     ///< 0 without digits
  int32_t index = 0;      ///< of the letter, from 0; 0 without one
  int32_t end = 0;        ///< where it ends in the text
  int32_t textStart = 0;  ///< behind the blanks after it
  bool whole = false;     ///< nothing else follows
};

/// The base of the sources that read such numbers.
class zqAnalyzeForm : public zqKS {
 public:
  using zqKS::zqKS;

  /// The ID with which a text begins. A text of blanks is one.
  static std::optional<zqItemID> IsValidID(std::string_view text);
  static std::optional<zqItemID> IsValidID(const zqCSO& object);
  /// Whether the one repeats the other, in full or by its letter alone.
  static bool IDsMatch(const zqItemID& a, const zqItemID& b);
};

/// The scratch flag of the fields that the running source has made.
inline constexpr uint16_t kFieldIsNew = 0;
/// Clears it on all fields below root.
void ForgetNewFields(zqCSO& root);

/// Half a line of small print: what differs by no more stands in one row, or one column. Units.
inline constexpr int32_t kRowTolerance = 37;
