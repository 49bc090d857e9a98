#pragma once
#include "engine/ks.h"

/// "Order Annotations" moves each widget and each note of a region to where it is read: a field after the
/// text above it or on its left, a button before the text below it or on its right, a note before the line
/// at which it stands. Underlines and strike-outs leave the tree: the text carries them by now.
class zqOrderAnnotations : public zqKS {
 public:
  zqOrderAnnotations(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Order Annotations"; }
  bool Process(zqCSO* region) override;
};
