#pragma once
#include <cstdint>

#include "foundation/tmpstr.h"

/// A linked node that is no content object, and yet can be shown in the trace of a run: zqKS::CallSpy takes
/// nodes that have this as a second base. The forms analysis has such nodes.
class zqSpied {
 public:
  /// Replaces text by a description of the node and all below it, limited to what the mask names; -1 is
  /// everything.
  virtual void GetInfo(zqTmpStr<char>& text, uint32_t mask) = 0;

 protected:
  ~zqSpied() = default;
};
