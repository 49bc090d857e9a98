#pragma once
#include "engine/ks.h"

/// "Parse Labels": keeps a zqLabelInfo of each paragraph of a page that may be a caption.
class zqParseLabelKS : public zqKS {
 public:
  zqParseLabelKS(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Parse Labels"; }
  bool Process(zqCSO* page) override;

  /// The first two words. False when there are fewer.
  static bool GetCaptionWords(const zqTmpStr<char>& text, zqTmpStr<char>& captionWord,
                              zqTmpStr<char>& labelNumber);
  /// The character for figure or table and the number after it, in UTF-8; or the two words of an English
  /// label.
  static bool GetCaptionWordsCJK(zqTmpStr<wchar_t> text, zqTmpStr<char>& captionWord,
                                 zqTmpStr<char>& labelNumber);
};
