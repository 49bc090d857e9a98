#pragma once
#include "ks/cleanup/pagination/doc_data.h"

class zqParagraph;

/// "Check Pagination Artifacts" finds running heads and feet in a run that has no document pass to compare
/// its pages: a paragraph is one when it stands where earlier pages had one, or when it is small and at the
/// edge of all small paragraphs so far. In a run that tags a document it does nothing.
class zqCheckPageArtifacts : public zqDocData {
 public:
  zqCheckPageArtifacts(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Check Pagination Artifacts"; }
  bool Initialize(zqCSO* page) override;
  bool Process(zqCSO* region) override;

 private:
  bool QualifiesAlone(zqParagraph& paragraph) const;
  /// The edges that the rectangle is attached to; none when it is near to none.
  uint32_t BestLocation(const zqRect& rect, uint16_t known) const;

  zqRect m_area;  ///< round the small paragraphs of all pages so far
  int32_t m_widthTenth = 0;
  int32_t m_heightTenth = 0;
};
