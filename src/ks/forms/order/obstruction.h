#pragma once
#include <functional>

#include "ks/forms/order/form_layout.h"

/// What counts as standing between two objects.
struct zqFormObstacles {
  std::function<bool(const zqOrthLine&)> orths;  ///< the ruling lines that pass; none without a test
  bool lines = false;                            ///< ruling lines that meet no other
  int32_t spaces = INT32_MAX;                    ///< from which length on empty bands count
  const zqFormIndex* objects = nullptr;
};

enum zqObstruction : int32_t {
  zqUnobstructed = 0,
  zqPartedInRows = 1,     ///< something runs between the upper and the lower object
  zqPartedInColumns = 2,  ///< between the left and the right one
};

/// Of objects that lie diagonally, an obstacle must run past both; one between their columns counts first.
zqObstruction Obstruction(const zqOrderFormField& layout, const zqFormObject& a, const zqFormObject& b,
                          const zqFormObstacles& obstacles);
/// Only that first question.
bool ArePartedInColumns(const zqOrderFormField& layout, const zqFormObject& a, const zqFormObject& b,
                        const zqFormObstacles& obstacles);
