#pragma once
#include "headless/store.h"

namespace headless {

/// The numbers of a tree's dictionary, in order, read at the first call. Raises for anything but a
/// dictionary.
std::map<std::int32_t, QPDFObjectHandle>& numbersOf(ObxObj dict);
/// The same, to be changed: the tree is written anew when the document is saved.
std::map<std::int32_t, QPDFObjectHandle>& changeNumbers(ObxObj dict);
std::map<std::string, QPDFObjectHandle>& namesOf(ObxObj dict);
std::map<std::string, QPDFObjectHandle>& changeNames(ObxObj dict);

}  // namespace headless
