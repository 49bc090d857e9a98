#pragma once
#include "engine/ks.h"

class zqTextLine;

/// Marks the hyphens that only break a word at the end of a line. They become soft hyphens, so that a reader
/// says the word as one.
///
/// The host's dictionaries tell "har-/bour" from "well-/known". Without any, a hyphen before a small letter
/// passes for soft, as most of them are.
class zqModifyHyphen : public zqKS {
 public:
  zqModifyHyphen(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Modify Hyphen"; }
  bool Process(zqCSO* page) override;

 private:
  /// Whether a line's last hyphen, after this text, is soft. next is null for the page's last line.
  static bool IsSoft(const zqTmpStr<char>& text, const zqTextLine* next);
};
