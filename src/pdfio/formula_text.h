#pragma once
#include <string>
#include <string_view>
#include <vector>

/// A piece of a tall bracket that is read with another one.
inline constexpr std::wstring_view kSilentPiece = L"\u2060";

/// A character of a formula, or a line that is drawn in it. Places are in any unit, v up.
struct zqFormulaSign {
  std::wstring text;  ///< empty for a line
  float left = 0, right = 0, bottom = 0, top = 0;
  float baseline = 0;
  float size = 0;  ///< of the type
};

/// A formula as it is read aloud: from left to right, a fraction from top to bottom with "/" for its bar, a
/// matrix row by row. Files give its characters in any order.
std::wstring zqReadFormula(std::vector<zqFormulaSign> signs);
