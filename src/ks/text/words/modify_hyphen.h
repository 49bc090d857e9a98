#pragma once
#include <string>
#include <unordered_set>

#include "engine/ks.h"

/// Marks the hyphens that only break a word at the end of a line. They become soft hyphens, so that a reader
/// says the word as one.
///
/// What the document writes with a hyphen amid a line keeps it at the end of one, too. Else the host's
/// dictionaries tell "har-/bour" from "well-/known". Without any, a hyphen before a small letter passes for
/// soft, as most of them are.
class zqModifyHyphen : public zqKS {
 public:
  zqModifyHyphen(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Modify Hyphen"; }
  bool Process(zqCSO* page) override;

 private:
  /// Whether a line's last hyphen is soft. next is null for the page's last line.
  bool IsSoft(const zqCSO& line, const zqCSO* next) const;

  std::unordered_set<std::wstring> m_compounds;  ///< of this page and those before, in small letters
};
