#pragma once
#include <vector>

#include "ks/cleanup/pagination/doc_data.h"

/// "Find Document Language": a document that names no language gets the one that most of its lines are in.
/// Paragraphs in the document's language then drop their own entry.
class zqFindDocLanguage : public zqDocData {
 public:
  zqFindDocLanguage(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Document Language"; }
  bool Process(zqCSO* document) override;

 private:
  /// Of equals the one met first; empty when most text has none.
  zqTmpStr<char> CommonestLanguage(const std::vector<zqCSO*>& paragraphs) const;
};
