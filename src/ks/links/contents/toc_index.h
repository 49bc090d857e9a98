#pragma once
#include "ks/links/link_util.h"

/// The base of the finders of contents and of indexes: pages whose lines end in page numbers.
class zqTOCIndexKS : public zqLinkUtilKS {
 protected:
  zqTOCIndexKS(uint32_t onMask, uint32_t exceptMask);

  /// Paragraphs in which one line of five has a link keep their line breaks. The links forget their lines.
  void MarkParagraphsAsFormatted();
};
