#pragma once
#include "foundation/dbllist.h"

/// Base of the records that lists and keepers own.
class zqSubClass {
 public:
  virtual ~zqSubClass() = default;
};

/// A linked list that a keeper can own.
class zqSubDblList : public zqSubClass, public zqDblList {};
