#pragma once
#include "ks/links/link_text.h"
#include "ks/links/link_util.h"

/// The base of the finders that look at one paragraph after the other, and keep what they find in one list.
class zqFindLinkStdKS : public zqLinkUtilKS {
 public:
  using zqLinkUtilKS::zqLinkUtilKS;

  /// For other callers: drops one full stop, comma or colon from the end.
  static void RemoveLastDot(links::Text& word);
  /// The number of the first key of which a word of three characters or more is a part; -1 for none.
  static int32_t HasKeyWord(const links::Text& word, std::initializer_list<const char*> keys);
  static bool HasHeader(const links::Text& word);
  static bool HasMonth(const links::Text& word);

 protected:
  /// What is read as a paragraph, in order.
  virtual std::vector<zqCSO*> Paragraphs(zqCSO& page);
  virtual bool MayHaveLinks(zqCSO& paragraph) = 0;
  virtual void GetLinks(zqCSO& paragraph) = 0;

  // Set by the constructor of a finder.
  zqKeeperType m_keeperType = zqKeeperDoc;
  const char* m_keeperName = "";
  bool m_globalKeeper = false;
  bool m_useColumnData = false;  ///< pages without a zqColumnInfo are passed over

  // Of the page in hand.
  zqCSO* m_page = nullptr;
  zqRect m_pageRect;  ///< of its text
  bool m_farEastPage = false;

 private:
  bool SearchPage(zqCSO& page) override;
  void FindTheLinks(zqCSO& page);
};
