/*
 * Exchanges a placeholder in a structure element for an annotation, or dissolves the element when
 * there is none. Both public functions start from linkAround, which finds the placeholder's
 * element and accepts it if it still reaches the root.
 */
#include "bridge/link_places.h"

#include <algorithm>
#include <vector>

#include "bridge/parent_tree.h"
#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "host/object_read.h"

using namespace SL_Atoms;

namespace {

/// Whether the element says something of its content that would be lost without it.
bool describesContent(ObxObj element) {
  return std::ranges::any_of(
      std::initializer_list<const char*>{"A", "C", "Lang", "Alt", "ActualText", "E"},
      [&](const char* key) { return HostDictKnown(element, HostAtomFromString(key)); });
}

/// A kid as any element can hold it: a bare number of marked content counts on its element for the page.
ObxObj standingAlone(ObxObj kid, ObxObj element) {
  if (!ObxObjIsPDSMCR(kid)) return kid;
  // A bare 7 becomes a dictionary with MCID 7 and the page found through the old element. Under a
  // new parent, the number alone could be taken for another page's.
  const HostObjDoc document = HostObjGetDoc(element);
  const ObxObj reference = HostObjNewDict(document, 0, 4);
  HostDictPut(reference, Type_K, HostObjNewName(document, 0, MCR_K));
  HostDictPut(reference, MCID_K, HostObjNewInteger(document, 0, PDSMCRGetMCID(kid)));
  HostDictPut(reference, PDSPage_K, PDSMCRGetPage(kid, element));
  return reference;
}

void unlink(ObxObj link) {
  std::vector<ObxObj> kids;
  for (int32_t i = 0, count = StructElemGetNumKids(link); i < count; ++i)
    kids.push_back(PDSElementGetKidPrivate(link, i));
  if (std::ranges::any_of(kids, ObxObjIsPDSOBJR)) return;  // the same text is another link too

  const ObxObj parent = HostDictGet(link, Parent_K);
  const auto inForm = [](ObxObj kid) { return ObxObjIsPDSMCR(kid) && PDSMCRIsOfStream(kid); };
  // The element stays, as a span, if it describes its content or hangs directly under the tree
  // root. It also stays if a kid lies in a stream of its own, because standingAlone carries over
  // just number and page. An element without kids is removed below.
  if (!kids.empty() &&
      (describesContent(link) || ObxObjIsPDSTreeRoot(parent) || std::ranges::any_of(kids, inForm))) {
    HostStructElemSetType(link, HostAtomFromString("Span"));
    return;
  }
  int32_t at = PDSElementGetKidID(parent, link);
  if (at < 0) return;
  // With the link at place 2, two kids go to 3 and 4, and move up to 2 and 3 when the link is
  // removed.
  for (const ObxObj kid : kids) StructElementAddKidAt(parent, standingAlone(kid, link), ++at);
  StructElementRemoveKid(parent, link);
}

ObxObj linkAround(ObxObj place) {
  ObxObj link = HostObjNewNull();
  HostStructElemGetParent(place, &link);
  return hostIs(link, kHostDict) && PDSElementReachesRoot(link) ? link : HostObjNewNull();
}

}  // namespace

bool StandsInStructure(ObxObj place) { return hostIs(linkAround(place), kHostDict); }

void SettleLinkPlace(ObxObj place, ObxObj annot) {
  const ObxObj link = linkAround(place);
  if (!hostIs(link, kHostDict)) return;
  const int32_t at = OBJRGetKidID(link, place);
  if (at < 0) return;
  const bool leads = hostIs(annot, kHostDict);
  // The annotation is added while the placeholder still stands, so the place read above is valid.
  if (leads) HostStructElemAddKidObj(link, HostDictGet(place, Page_K), annot, at);
  // Must come before unlink, which would take the remaining placeholder for another link's object
  // and leave the element as it is.
  StructElementRemoveOBJ(link, place);
  if (!leads) unlink(link);
}
