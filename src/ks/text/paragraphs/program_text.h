#pragma once
#include "ks/text/paragraphs/paragraph_ks.h"

/// Of no type of its own: neither an item of a list nor a heading, and no later step cuts it.
inline constexpr auto kTextAsItStands = static_cast<zqTextType>(2);

/// Joins the lines of a program, or of what one prints.
///
/// They end where they like, stand in, and begin with signs that label items elsewhere, so the splitters make
/// paragraphs, items and titles of them. A listener follows them as one text, a line a line.
class zqJoinProgramLines : public zqParagraphKS {
 public:
  zqJoinProgramLines(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Join Program Lines"; }
  bool Process(zqCSO* region) override;
};
