/*
 * Reads annotation dictionaries to tell what kind of annotation they hold, whether it prints with
 * the page and where a link leads. A destination passes through three steps: PDAnnotGetDestination
 * takes it from the link, PDDocFindNamedDest resolves it if it is a name, and NamedDestGetDestInfo
 * turns the resulting array into a page index and a rectangle. Nothing is kept between calls.
 */
#include "bridge/annot_helpers.h"

#include <cstring>

#include "host/atoms.h"
#include "host/doc_model.h"
#include "host/object_read.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

namespace {

constexpr std::int32_t kPrinted = 4;

// A missing key and a value of another kind both give the null object, so that lookups can be
// nested without a test at each level.
ObxObj dictUnder(ObxObj dict, HostAtom key) {
  ObxObj value;
  return ObxDictGetIfKnown(dict, key, &value) && hostIs(value, kHostDict) ? value : HostObjNewNull();
}

/// The normal appearance: a stream, or a dictionary of them by state.
ObxObj normalAppearance(ObxObj annot) {
  ObxObj normal;
  return ObxDictGetIfKnown(dictUnder(HostAnnotGetObj(annot), Appearance_K), Normal_K, &normal)
             ? normal
             : HostObjNewNull();
}

}  // namespace

bool ObxObjIsValidAnnot(ObxObj object) {
  // Stays false when a host error cuts the block short. It is read only after HostGuarded has
  // returned, so the operands of the && must keep their order.
  bool valid = false;
  return HostGuarded(
             [&] { valid = hostIs(object, kHostDict) && HostAnnotIsValid(HostAnnotFromObj(object)); }) &&
         valid;
}

HostAtom ObxAnnotGetType(ObxObj annot) {
  ObxObj subtype;
  return ObxDictGetIfKnown(annot, Subtype_K, &subtype) ? hostName(subtype) : kHostNoAtom;
}

bool ObxObjRefdInStructure(ObxObj object) {
  // The keys of a stream lie in its dictionary. PDF uses StructParent for an object that is itself
  // an item of the structure and StructParents for one whose marked content is.
  const ObxObj dict = hostIs(object, kHostStreamObj) ? HostStreamGetDict(object) : object;
  return ObxDictGetIfKnown(dict, StructParent_K, nullptr) ||
         ObxDictGetIfKnown(dict, StructParents_K, nullptr);
}

bool PDAnnotIsPageContentAnnotation(ObxObj annot) {
  const ObxObj normal = normalAppearance(annot);
  if (!hostIs(normal, kHostDict) && !hostIs(normal, kHostStreamObj)) return false;
  // Flags of 4 or 68 (64 + 4) pass, 2 does not, and missing flags count as 0.
  return (hostInteger(HostDictGet(HostAnnotGetObj(annot), Flag_K)).value_or(0) & kPrinted) != 0;
}

bool PDAnnotIsPageContentAnnotWithTextFace(ObxObj annot) {
  if (!PDAnnotIsPageContentAnnotation(annot)) return false;
  const ObxObj normal = normalAppearance(annot);
  const ObxObj dict = hostIs(normal, kHostStreamObj) ? HostStreamGetDict(normal) : normal;
  // A Font entry in the resources is enough; whether the appearance draws any text is not
  // examined.
  return ObxDictGetIfKnown(dictUnder(dict, Resources_K), Font_K, nullptr);
}

bool PDAnnotGetDestination(ObxObj annot, ObxObj* destination) {
  *destination = HostObjNewNull();
  if (HostAnnotGetSubtype(annot) != Link_K) return false;
  const ObxObj dict = HostAnnotGetObj(annot);
  // Dest comes before the action, and of the actions only GoTo counts, as it stays within the
  // document.
  if (!ObxDictGetIfKnown(dict, Dest_K, destination)) {
    const ObxObj action = dictUnder(dict, Action_K);
    if (GetAtomValue(action, SubType_K, 0) == GoTo_K) ObxDictGetIfKnown(action, D_K, destination);
  }
  if (const HostAtom known = hostName(*destination); known != kHostNoAtom)
    return PDDocFindNamedDest(HostObjDocGetDoc(HostObjGetDoc(dict)), known, destination);
  // On false the caller must not use *destination, which may still hold something that is not an
  // array.
  return hostIs(*destination, kHostArray);
}

bool PDDocFindNamedDest(HostDoc document, HostAtom name, ObxObj* destination) {
  const ObxObj catalog = HostObjDocGetRoot(HostDocGetObjDoc(document));
  if (ObxDictGetIfKnown(dictUnder(catalog, Dests_K), name, destination)) return true;
  // PDF keeps named destinations in two places: a dictionary in the catalog, tried first, and a
  // name tree, whose keys are strings and therefore need the atom's text and length.
  const ObxObj tree = HostNumTreeFromObj(dictUnder(dictUnder(catalog, Names_K), Dests_K));
  const char* const text = hostAtomText(name);
  if (HostNumTreeIsValid(tree) &&
      HostNameTreeGet(tree, text, static_cast<std::int32_t>(std::strlen(text)), destination))
    return true;
  *destination = HostObjNewNull();
  return false;
}

void NamedDestGetDestInfo(ObxObj destination, std::int32_t* page, HostRect* view) {
  const ObxObj onPage = HostArrayGet(destination, 0);
  *page = hostIs(onPage, kHostDict) ? HostPageIndexOfObj(onPage) : -1;
  // The whole page comes first and the sides given below replace its own. Fit types without a
  // branch, such as Fit, keep the whole page.
  ObxGetRect(onPage, MediaBox_K, view);

  const HostAtom fit = hostName(HostArrayGet(destination, 1));
  const auto take = [&](std::int32_t index, HostFixed& side) {
    const ObxObj number = HostArrayGet(destination, index);
    // A null entry leaves its side alone: XYZ with null and 700 moves only the top, to 700.
    if (hostIs(number, kHostInteger) || hostIs(number, kHostReal)) side = HostObjGetFixed(number);
  };
  if (fit == XYZ_K) {
    take(2, view->left);
    take(3, view->top);
  } else if (fit == FitH_K || fit == FitBH_K) {
    take(2, view->top);
  } else if (fit == FitV_K || fit == FitBV_K) {
    take(2, view->left);
  } else if (fit == FitR_K) {
    take(2, view->left);
    take(3, view->bottom);
    take(4, view->right);
    take(5, view->top);
  }
}
