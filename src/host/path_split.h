#pragma once
#include "host/content.h"

/// Cuts a path of the content in two before the word index, which must be the start of an operator. Answers
/// the second part, which stands right behind the first in the content and belongs to it; the path itself
/// when the index is not inside its data. Host errors pass to the caller's frame and leave the path whole.
HostElem PDEPathSplit(HostContent content, HostElem path, std::int32_t word);
