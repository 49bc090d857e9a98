#pragma once
#include <vector>

#include "ks/cleanup/pagination/doc_data.h"
#include "model/link_records.h"

/// "Combine Links": brings together what the link finders have left of each page (link_util.h). Entries of
/// contents and index are bound to the pages that have their numbers printed on them, marks to their notes
/// ("LinkPairData"); footnotes become "Note" elements; the printed numbers become "PageLabelData"; and the
/// entries of the contents become an outline in "DocStructData". Links and labels are written with the
/// document.
class zqLinkBinderKS : public zqDocData {
 public:
  zqLinkBinderKS(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Combine Links"; }
  bool Process(zqCSO* document) override;

 private:
  using Links = std::vector<zqLink*>;

  Links Kept(const char* name) const;
  /// Without those that were refused, such as the number of an issue in its running heads.
  Links PageNumbers() const;
  /// Null, and the error set, when there is none and none can be made.
  zqList* DocumentList(const char* name);

  bool DoLinks(zqCSO& document);
  bool CheckPageDefinitions();
  bool MarkFootnotes(zqCSO& document);
  bool ResolveDocLinks(zqList& pairs);
  bool ResolveNoteLinks(zqList& pairs);
  bool StoreDocLink(zqList& pairs, const zqLink& source, const zqLink& target);
  bool ResolvePageLabels();
  bool DoStructure(const char* rawName);

  int32_t m_pageCount = 0;
  bool m_farEastDocument = false;  ///< whose contents may cite page 3-12 as 12
};
