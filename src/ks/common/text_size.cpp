#include "ks/common/text_size.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "ks/common/texts.h"
#include "model/text_line.h"

float SizeOfText(std::span<zqTextLine* const> lines) {
  std::vector<std::pair<float, size_t>> sizes;
  size_t left = 0;
  for (zqTextLine* line : lines) {
    sizes.emplace_back(line->AverageScaleY(), View(WideTextOf(*line)).size());
    left += sizes.back().second;
  }
  std::ranges::sort(sizes);
  left /= 2;
  for (const auto& [size, length] : sizes) {
    if (length > left) return size;
    left -= length;
  }
  return 0;
}
