#pragma once
#include <cstdint>
#include <string_view>

/// What a text names that begins like a caption: "Figure 2. The harbour", "Table 3: Members by town".
/// A listing is a program, which is told as text.
enum class zqCaptionOf : std::uint8_t { kNothing, kFigure, kTable, kListing };

struct zqCaptionLabel {
  zqCaptionOf names = zqCaptionOf::kNothing;
  std::wstring_view number;  ///< "2", part of the text
};

/// Knows the words of many languages. A sentence about the figure is no caption: "Table 1 shows that ...".
zqCaptionLabel CaptionLabelOf(std::wstring_view text);
inline zqCaptionOf CaptionOf(std::wstring_view text) { return CaptionLabelOf(text).names; }
