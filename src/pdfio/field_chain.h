#pragma once
#include <vector>

#include "host/types.h"

/// A widget, the field it belongs to, the field around that, up to the top one. What a widget lacks, it has
/// from the next of them that has it.
std::vector<ObxObj> FieldChain(ObxObj widget);
