#pragma once
#include <cstdint>

/// A place where a candidate is to be cut. The page holds those of one candidate at a time, from the step
/// that chooses them to the step that cuts; see cutting.h.
struct zqCutPoint {
  int32_t position = -1;
  int32_t weight = 0;     ///< sum of all that spoke for it
  int32_t gapIndex = -1;  ///< the candidate's gap that it lies in, if it says so
  bool valid = false;
  // A plain cut has both. Two cuts with one each leave out what lies between them.
  bool endsSlice = false;
  bool startsSlice = false;
};
