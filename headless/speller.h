#pragma once

namespace headless {

/// Reads all dictionaries at once, instead of each at its first word: processes that this one starts have
/// them then.
void readDictionaries();

}  // namespace headless
