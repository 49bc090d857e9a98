#pragma once
#include "ks/forms/tagging/analyze_form.h"

/// "Separate Item Info" wraps the first texts of a field into its number and its name, and cuts a line that
/// holds both.
class zqSeparateItemInfo : public zqAnalyzeForm {
 public:
  zqSeparateItemInfo(uint32_t on, uint32_t except);
  const char* Name() override { return "Separate Item Info"; }
  bool Process(zqCSO* field) override;
};

/// "Create Short Descriptions" has every widget in the selected fields and table cells describe itself by the
/// texts around it: once, and after all of them have been seen.
class zqCreateShortDesc : public zqKS {
 public:
  zqCreateShortDesc(uint32_t on, uint32_t except);
  const char* Name() override { return "Create Short Descriptions"; }
  bool Initialize(zqCSO* root) override;
  bool Process(zqCSO* container) override;
  bool Finalize(zqCSO* root) override;
};
