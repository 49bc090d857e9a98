#pragma once
#include <cstdint>
#include <vector>

#include "engine/ks.h"

/// Measures the room after each object of some kinds, up to the next one in reading order. The structure gets
/// it as a layout attribute.
///
/// Objects that do not stand below one another, such as the last of a column and the first of the next one,
/// have no room to measure. They get what is usual on the page.
class zqGetObjSpacing : public zqKS {
 public:
  zqGetObjSpacing(uint32_t onMask, uint32_t exceptMask, uint32_t typeMask);
  bool Process(zqCSO* page) override;

 private:
  struct Entry;

  void SetSimpleSpacing(std::vector<Entry>& entries);
  void SetOffsetSpacing(const std::vector<Entry>& entries) const;
  static float GetSpacing(const Entry& a, const Entry& b);

  uint32_t m_typeMask;
  // Between paragraphs the room goes with the size of their letters.
  double m_paraGapSum = 0, m_paraSizeSum = 0;
  double m_mixedGapSum = 0;
  int32_t m_mixedCount = 0;
};

/// Of paragraphs alone, for the sources that tell what they are.
class zqGetPgSpacing : public zqGetObjSpacing {
 public:
  zqGetPgSpacing(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Get Paragraph Spacing"; }
};

/// Of paragraphs, figures and tables, as the document gets it.
class zqGetAllSpacing : public zqGetObjSpacing {
 public:
  zqGetAllSpacing(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Get Object Spacing"; }
};
