#pragma once
#include "engine/ks.h"

/// "Find Data Fields" puts each widget of a section into a field with its label: the text right of a button,
/// or above or left of a text field. Then each field takes in the texts and widgets on its band, up to the
/// next obstacle.
class zqFindDataFields : public zqKS {
 public:
  zqFindDataFields(uint32_t on, uint32_t except);
  const char* Name() override { return "Find Data Fields"; }
  bool Initialize(zqCSO* root) override;
  bool Process(zqCSO* section) override;
};
