#pragma once
#include "engine/ks.h"

/// "Resolve Document Structure": turns the outline of headings into the structure that a reader moves
/// through.
///
/// It holds the outline against the table of contents, gives each heading its level and a section with all
/// that follows it, marks text in columns, and joins the paragraphs that a column or page end has cut.
/// Footnotes stay where their page is read to the foot.
class zqResolveDocStruct : public zqKS {
 public:
  zqResolveDocStruct(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Resolve Document Structure"; }
  bool Process(zqCSO* document) override;
};
