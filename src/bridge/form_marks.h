#pragma once
#include <vector>

#include "host/types.h"

/// Takes the numbers off marked content that no element owns, in the form XObjects that these pages draw. A
/// form is tagged as a whole, so such numbers are left from an old structure, or from the document that the
/// form was a page of. A form that cannot be read stays as it is.
void RemoveDeadFormMarks(const std::vector<ObxObj>& pages);
