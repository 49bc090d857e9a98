#pragma once
#include <cstdint>
#include <string_view>

/// What a text names that begins like a caption: "Figure 2. The harbour", "Table 3: Members by town".
enum class zqCaptionOf : std::uint8_t { kNothing, kFigure, kTable };

/// Knows the words of many languages. A sentence about the figure is no caption: "Table 1 shows that ...".
zqCaptionOf CaptionOf(std::wstring_view text);
