#pragma once
#include "ks/links/link_util.h"

/// What the finders of notes and of the marks that refer to them have in common.
class zqNoteKS : public zqLinkUtilKS {
 protected:
  static constexpr int32_t kMostDigits = 2;  ///< of a mark

  zqNoteKS(uint32_t onMask, uint32_t exceptMask) : zqLinkUtilKS(onMask, exceptMask) {
    SetProcessingOption(zqOptionNoNotes);
    m_process = zqProcessEachLayer;
    m_changes[zqModifyCreated] = zqTypeAnnot;
  }

  /// On a page that looks like contents or an index, numbers are no marks.
  bool IsContentsPage() const {
    const zqColumnInfo* const info = GetColumnInfo();
    return info != nullptr && info->layoutOk;
  }

  bool m_farEastPage = false;
};
