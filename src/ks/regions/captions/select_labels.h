#pragma once
#include "ks/cleanup/pagination/doc_data.h"

/// "Select Labels": which of the paragraphs beside figures and tables are captions. Those that do not say so
/// themselves have a number as their second word, do not look like headings, and either many of them begin
/// with the same word, or they are set in a font that the document seldom uses.
class zqSelectLabelKS : public zqDocData {
 public:
  zqSelectLabelKS(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Select Labels"; }
  bool Process(zqCSO* document) override;

  /// Whether the two words read as a label, such as "Figure 3.2:", and not as a date or a sentence.
  static bool IsLabel(const zqTmpStr<char>& captionWord, const zqTmpStr<char>& labelNumber);
};

/// "Modify Labels": moves each selected paragraph into a "Caption" of its figure or table.
class zqModifyLabelKS : public zqDocData {
 public:
  zqModifyLabelKS(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Modify Labels"; }
  bool Process(zqCSO* document) override;
};
