/*
 * Takes a page through the steps that the finders share. SearchPage has FindTheLinks record the
 * page's text area and pass each paragraph that MayHaveLinks accepts to GetLinks, then stores the
 * collected m_links under the finder's keeper.
 */
#include "ks/links/find_link_std.h"

#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/page_rows.h"

using namespace links;

bool zqFindLinkStdKS::SearchPage(zqCSO& page) {
  if (!m_useColumnData || GetColumnInfo() != nullptr) FindTheLinks(page);
  if (m_links.empty()) return SetError(zqStatusNothingToDo);
  return AddLinkData(m_keeperType, m_keeperName, m_links, m_globalKeeper);
}

void zqFindLinkStdKS::FindTheLinks(zqCSO& page) {
  const zqPageRows text(page);
  if (!text.pageRect.IsValid()) return;
  m_page = &page;
  m_pageRect = text.pageRect;
  m_farEastPage = text.farEastPage;
  // Paragraphs is called after m_pageRect is set, since an override may enlarge that area, and
  // before MayHaveLinks measures by it.
  for (zqCSO* paragraph : Paragraphs(page)) {
    if (MayHaveLinks(*paragraph)) GetLinks(*paragraph);
  }
  m_page = nullptr;
}

std::vector<zqCSO*> zqFindLinkStdKS::Paragraphs(zqCSO& page) {
  return zqCollect(page, zqTypeParagraph, zqTypeTextLine);
}

void zqFindLinkStdKS::RemoveLastDot(Text& word) {
  if (!IsEmpty(word) && IsOneOf(View(word).back(), ".,:")) word.StripTrailingCharacters(1);
}

int32_t zqFindLinkStdKS::HasKeyWord(const Text& word, std::initializer_list<const char*> keys) {
  if (word.length() <= 2) return -1;
  // The word is sought in the key, not the reverse: "figs." lies in the second key of HasOther,
  // which gives 1.
  const auto found =
      std::find_if(keys.begin(), keys.end(), [&](const char* key) { return Contains(Text(key), word); });
  return found == keys.end() ? -1 : static_cast<int32_t>(found - keys.begin());
}

bool zqFindLinkStdKS::HasHeader(const Text& word) { return HasKeyWord(word, {"chapter", "section"}) >= 0; }

bool zqFindLinkStdKS::HasMonth(const Text& word) {
  return HasKeyWord(
             word, {"jan", "feb", "mar", "apr", "may", "jun", "jul", "aug", "sep", "oct", "nov", "dec"}) >= 0;
}
