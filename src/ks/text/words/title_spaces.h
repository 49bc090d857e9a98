#pragma once
#include "engine/ks.h"

class zqTextLine;

/// Takes the spaces out of the words of a line whose letters stand as far apart as words.
void JoinSpacedLetters(zqCSO& line);

/// Joins the letters of titles that are set widely apart, "C H A P T E R  O N E": within a stretch of one
/// font it takes back the appended spaces that are as narrow as the gaps between letters.
class zqTitleSpaceRemover : public zqKS {
 public:
  zqTitleSpaceRemover(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Remove Title Spaces"; }
  bool Process(zqCSO* line) override;
};
