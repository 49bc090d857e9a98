#pragma once
#include "ks/links/find_link_std.h"
#include "ks/links/words.h"

/// "Find URL and Email Links": the web and mail addresses in the text of a page, for "URLEmailDef". "Find SL
/// and DE Containers" drops those that have a link already and makes containers for the others; the
/// annotations are made when the page is written.
class zqFindUrlEmailKS : public zqFindLinkStdKS {
 public:
  zqFindUrlEmailKS(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find URL and Email Links"; }

  /// Whether a word without punctuation at its ends is an address. uri is the word with a scheme.
  static bool CheckForURL(const links::Text& word, bool farEast, zqLinkType& type, links::Text& uri);
  /// Whether an address at the end of a line goes on with the first word of the next one. In doubt it does
  /// not.
  static bool GoesOnWith(const links::Text& address, const links::Text& next);

 private:
  bool MayHaveLinks(zqCSO&) override { return true; }
  void GetLinks(zqCSO& paragraph) override;
  /// piece is what the line has of the address.
  void AddAddress(const links::Text& address, zqMyString piece, zqTextLine& line);
};
