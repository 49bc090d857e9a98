#pragma once
#include <vector>

#include "engine/ks.h"
#include "ks/regions/columns/page_environment.h"

class zqXmlStore;

/// "Evaluate Environment" learns the layout that repeats from page to page: running heads and feet, and the
/// gutters between columns.
///
/// It measures each page when it enters the window of pages in memory, and again when its turn has come and
/// it has lines. From the current page and those ahead it writes the layout record (layout_record.h) for
/// "Find Frames" and "Find Regions". The measurements stay in a ring of groups, which "Find Regions" reads
/// too; they last as long as this source.
class zqDocEnvironment : public zqKS {
 public:
  zqDocEnvironment(uint32_t onMask, uint32_t exceptMask);
  ~zqDocEnvironment() override;

  const char* Name() override { return "Evaluate Environment"; }
  bool Process(zqCSO* page) override;

  /// What is known of a page of the window, by its CyclicIndex; an empty spare for other numbers.
  static pageEnvGroup& PageGrpArr(int32_t n);
  static int32_t CyclicIndex(int32_t page) { return page % kGroupCount; }

 private:
  static constexpr int32_t kGroupCount = 10;

  static void ForgetPages();
  /// The group of a page, emptied when it held another one.
  static pageEnvGroup& GroupOf(int32_t page);
  void MeasurePages(const std::vector<zqCSO*>& window, int32_t firstPage);
  void StoreSeparatorSets(zqXmlStore& record, const std::vector<pageEnvGroup*>& groups);
  void UpdateDocSeparators(const std::vector<zqColSepar>& ofPage);

  // The set of separators that the latest pages share. Only a page without any ends it.
  std::vector<zqColSepar> m_docSepars;
  int32_t m_setFirstPage = -1;
  int32_t m_setLastPage = -1;
};
