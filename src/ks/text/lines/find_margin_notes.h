#pragma once
#include "engine/ks.h"

/// "Find Margin Notes" makes a paragraph of each note in the margin beside the text of a page, such as the
/// name of what a paragraph explains, and sets it aside. So the notes are neither columns of a table whose
/// rows are the lines of the text, nor words of its sentences. "Order Margin Notes" brings them back, each to
/// the paragraph that it stands beside.
class zqFindMarginNotes : public zqKS {
 public:
  zqFindMarginNotes(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Margin Notes"; }
  bool ShouldProcess(zqCSO* page) override;
  bool Process(zqCSO* page) override;
};
