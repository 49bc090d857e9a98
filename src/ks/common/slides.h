#pragma once
#include <cstddef>

/// Letters. A page with more is read on paper.
constexpr size_t kMostOnSlide = 1000;
