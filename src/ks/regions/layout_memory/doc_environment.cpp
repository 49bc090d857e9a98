#include "ks/regions/layout_memory/doc_environment.h"

#include "foundation/xmlstore.h"
#include "ks/cleanup/pagination/running_heads.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/regions/layout_memory/layout_record.h"
#include "model/cso.h"
#include "run/session.h"

namespace {

constexpr size_t kMostPagesAhead = 5;
constexpr size_t kMostSeparators = 32;

}  // namespace

zqDocEnvironment::zqDocEnvironment(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqAnyContainer;
  ForgetPages();
}

zqDocEnvironment::~zqDocEnvironment() {
  for (int32_t n = 0; n < kGroupCount; ++n) PageGrpArr(n).ReleaseMem();
}

pageEnvGroup& zqDocEnvironment::PageGrpArr(int32_t n) {
  static std::array<pageEnvGroup, kGroupCount + 1> groups;
  return groups[static_cast<size_t>(n >= 0 && n < kGroupCount ? n : kGroupCount)];
}

void zqDocEnvironment::ForgetPages() {
  for (int32_t n = 0; n < kGroupCount; ++n) PageGrpArr(n).Init();
}

pageEnvGroup& zqDocEnvironment::GroupOf(int32_t page) {
  pageEnvGroup& group = PageGrpArr(CyclicIndex(page));
  if (group.pageNumber != page) group.Init();
  return group;
}

bool zqDocEnvironment::Process(zqCSO* page) {
  const int32_t number = PageIndex();
  if (m_session == nullptr || number < 0) return SetError(zqStatusNoObject);
  if (number == 0 && page->Next() == nullptr) return true;  // a single page has nothing to repeat
  std::vector<zqCSO*> window;
  const size_t size = std::min<size_t>(m_session->m_page.GetPageWindowSize(), kMostPagesAhead);
  for (zqCSO* p = page; p != nullptr && window.size() < size; p = p->Next()) window.push_back(p);
  MeasurePages(window, number);

  std::vector<pageEnvGroup*> groups;
  for (int32_t i = 0; i < std::ssize(window); ++i) {
    pageEnvGroup& group = GroupOf(number + i);
    groups.push_back(group.pageNumber >= 0 ? &group : nullptr);
  }
  const auto record = StartXmlTree(number, page->m_visRect, GetXmlTreeFromKeeper().get());
  for (const bool header : {true, false}) {
    for (const zqPagePattern& pattern : FindRunningHeads(groups, number, header))
      Store_H_F_Pattern(*record, header ? zqHeaderPatternTag : zqFooterPatternTag, pattern);
  }
  StoreSeparatorSets(*record, groups);
  const int16_t status = StoreInDocKeeper(*record);
  return status == zqStatusOK || SetError(status);
}

/// The current page and the one that has just come in; at the beginning of the document all.
void zqDocEnvironment::MeasurePages(const std::vector<zqCSO*>& window, int32_t firstPage) {
  const bool inLayer = zqProcessSession::GetOCIndex() != 0;
  const zqList* rulingLines = FindGlobalKeeperList(zqKeeperPage, kOrthogonalLinesKeeper);
  zqPageEnvironment environment;
  for (size_t i = 0; i < window.size(); ++i) {
    const bool newest = i + 1 == m_session->m_page.GetPageWindowSize();
    if (i > 0 && firstPage > 0 && !newest) continue;
    const int32_t number = firstPage + static_cast<int32_t>(i);
    pageEnvGroup& group = GroupOf(number);
    // A layer speaks only for a page that has no text outside layers.
    if (inLayer && (i > 0 || !group.lines.empty())) return;
    group.pageNumber = number;
    environment.Init();
    if (i == 0) environment.m_rulingLines = rulingLines;
    if (environment.CollectPageInfo(window[i], group) != zqStatusOK) return;
    environment.ReleasePage();
  }
}

void zqDocEnvironment::StoreSeparatorSets(zqXmlStore& record, const std::vector<pageEnvGroup*>& groups) {
  for (const pageEnvGroup* group : groups) {
    if (group == nullptr) continue;
    const std::vector<zqColSepar> separators = zqPageEnvironment::GetPageSepars(*group, kMostSeparators);
    if (separators.empty()) continue;
    if (m_setLastPage > 0 && m_setLastPage < group->pageNumber - 1) {
      SaveSeparSetInXmlTree(record, m_setFirstPage, m_setLastPage, m_docSepars);
      m_docSepars.clear();
    }
    if (m_docSepars.empty()) m_setFirstPage = group->pageNumber;
    m_setLastPage = group->pageNumber;
    UpdateDocSeparators(separators);
  }
  SaveSeparSetInXmlTree(record, m_setFirstPage, m_setLastPage, m_docSepars);
}

/// One that the set has already becomes surer; a new one is added.
void zqDocEnvironment::UpdateDocSeparators(const std::vector<zqColSepar>& ofPage) {
  for (const zqColSepar& own : ofPage) {
    const auto known = std::ranges::find_if(m_docSepars, [&](const zqColSepar& s) {
      return s.vertical == own.vertical && int64_t{2} * s.position.OverlapSize(own.position) >=
                                               std::min(segm::Length(s.position), segm::Length(own.position));
    });
    if (known != m_docSepars.end()) {
      known->confidence = zqRamp(own.confidence, {zqColSepar::kStrong, known->confidence},
                                 {100, (known->confidence + 100) / 2});
    } else if (m_docSepars.size() < kMostSeparators) {
      m_docSepars.push_back(own);
    }
  }
}
