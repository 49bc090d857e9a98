#pragma once
#include "headless/store.h"

namespace headless {

/// The numbers of a tree's dictionary, in order, read at the first call. Raises for anything but a
/// dictionary.
std::map<std::int32_t, ObxObj>& numbersOf(ObxObj dict);
/// The same, to be changed: the tree is written anew when the document is saved.
std::map<std::int32_t, ObxObj>& changeNumbers(ObxObj dict);
std::map<std::string, ObxObj>& namesOf(ObxObj dict);
std::map<std::string, ObxObj>& changeNames(ObxObj dict);

}  // namespace headless
