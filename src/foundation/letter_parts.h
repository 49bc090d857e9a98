#pragma once

#include <cstddef>

/// How many accents Unicode can part from a letter: two of "ộ".
size_t AccentsOf(wchar_t letter);
