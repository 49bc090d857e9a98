#pragma once
#include <cstdint>
#include <unordered_map>
#include <vector>

#include "engine/ks.h"
#include "foundation/rect.h"

class zqContainer;
class zqLink;
class zqList;
class zqTextRun;
struct zqRectData;

/// "Find SL and DE Containers" gives a page back what "Remove Structure" took out of it: links, notes, and
/// the texts that old containers carried, such as the actual text of marked content.
///
/// Each has a rectangle, and goes to the object that this covers best. Text runs are cut where a rectangle
/// begins and ends; runs that belong together get a "Span". Links come into "Link" containers, notes into
/// "Annot" ones, the texts into the object itself or a "DirectEntrySpan" around it.
///
/// It also lets rows of dots be read as a space, and makes "Link" containers for the addresses in
/// "URLEmailDef" that no link covers; the links themselves are made when the page is written. The same
/// for entries of contents and index and for the marks of notes, which it lists in the global page keeper
/// "LinkSources"; whether they lead anywhere is known only at the end of the document.
class zqFindSLandDEContainers : public zqKS {
 public:
  zqFindSLandDEContainers(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find SL and DE Containers"; }
  bool Process(zqCSO* page) override;

 private:
  enum class Kind { kNote, kLink, kText, kSource };
  class Lookup;
  /// The containers made for objects.
  using Made = std::unordered_map<const zqCSO*, zqContainer*>;

  // The steps. False is a failure.
  bool SilenceDotLeaders(zqCSO& page);
  bool PrepLinkData();
  bool SplitRuns(const zqList& list, zqCSO& page);
  bool IterateList(const zqList& list, zqCSO& page, Kind kind);
  bool SetAnnots(const zqList& list, zqCSO& page, bool links);
  bool KeepLooseLinks(const zqList& links, zqCSO& page);
  bool SetDirectEntries(const zqList& list);
  bool CheckFigureLinks(zqCSO& page);
  bool SetLinkSources(zqCSO& page);
  bool RemoveUnnecessarySpans(zqCSO& page);

  /// What on this page may become a link within the document, and is no link yet.
  std::vector<const zqLink*> LinkSources() const;
  bool SilenceDotLeaders(std::vector<zqTextRun*>& line, const zqCSO& block);
  static bool PlaceAnnotUnderElement(zqCSO& node);
  // Null when it cannot be placed.
  static zqContainer* WrapInLink(zqCSO& node);
  zqContainer* MakeLink(zqCSO& node, bool links, bool after);
  zqList* PageList(const char* name) const;
};
