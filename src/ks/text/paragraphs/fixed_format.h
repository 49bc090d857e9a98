#pragma once
#include "engine/ks.h"

/// Marks the paragraphs whose line breaks belong to the content: text in a fixed-pitch font, lists with dot
/// leaders, and blocks such as addresses, whose lines break although the next word would fit. It also settles
/// the margins of text that is not justified.
class zqFixedFormat : public zqKS {
 public:
  zqFixedFormat(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Fixed Format"; }
  bool ShouldProcess(zqCSO* object) override;
  bool Process(zqCSO* paragraph) override;
};
