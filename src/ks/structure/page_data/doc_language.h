#pragma once
#include "ks/cleanup/pagination/doc_data.h"

/// "Find Document Language": a document that names no language gets the one that most of its lines are in.
/// Paragraphs in the document's language then drop their own entry.
///
/// The language that a document names is often that of the program in which it was typed. Where most of the
/// text is in another, its outermost parts get that one, for the sake of titles and cells too short to tell.
class zqFindDocLanguage : public zqDocData {
 public:
  zqFindDocLanguage(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Document Language"; }
  bool Process(zqCSO* document) override;
};
