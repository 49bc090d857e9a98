#pragma once
#include "headless/programs/command_line/one_file.h"

/// Works on several files, as many at once as there are processors and memory for, and tells of each in their
/// order, as if one had come after another. Answers the worst that became of one.
Outcome workOnAll(const Request&, headless::BatchSequence*, Terminal&);
