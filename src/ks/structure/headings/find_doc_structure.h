#pragma once
#include "engine/ks.h"

/// "Find Doc Structure": what only all pages together show. From the records that the pages have left it
/// finds which list items form lists, which paragraphs are headings and of which rank, and how the entries of
/// a table of contents belong together.
///
/// Lists and contents get their containers here. The headings leave as an outline in the keeper
/// "DocStructData", of which "Resolve Document Structure" makes the sections.
class zqFindDocStructKS : public zqKS {
 public:
  zqFindDocStructKS(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Doc Structure"; }
  bool Process(zqCSO* document) override;
};
