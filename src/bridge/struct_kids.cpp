/*
 * Reads the kids of structure elements from "K" and finds where a given kid stands. RawKids gives
 * one view of an array, a lone kid or nothing, and kindOf sorts what stands there; the readers and
 * searches build on these two. A single question walks the kids through placeOf, while KidIndex
 * keeps a table for a long parent and brings it up to date at the next Find.
 */
#include "bridge/struct_kids.h"

#include <utility>

#include "bridge/parent_tree.h"
#include "host/atoms.h"
#include "host/content_walk.h"
#include "host/doc_model.h"
#include "host/object_read.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

namespace {

ObxObj pageUnder(ObxObj dict) {
  ObxObj page;
  return ObxDictGetIfKnown(dict, PDSPage_K, &page) && hostIs(page, kHostDict) ? page : HostObjNewNull();
}

/// The page of marked content, or the null object.
ObxObj pageOfMark(ObxObj kid, ObxObj element) {
  // The kid's own page goes before that of the element, which may have content on several pages.
  const ObxObj own = pageUnder(kid);
  return hostIs(own, kHostDict) ? own : pageUnder(element);
}

/// As the host counts kinds: whatever is neither marked content nor a reference is an element.
HostAtom kindOf(ObxObj kid) {
  // A bare number is the short form of marked content. Anything else that is no dictionary answers
  // kHostNoAtom, which no search accepts.
  if (hostIs(kid, kHostInteger)) return MC_K;
  if (!hostIs(kid, kHostDict)) return kHostNoAtom;
  const HostAtom type = ObxDictGetTypeEntry(kid);
  return type == MCR_K ? MC_K : type == OBJR_K ? OBJR_K : StructElem_K;
}

/// What is written under "K", and how many kids that makes.
struct RawKids {
  // An array of three gives 3, a lone dictionary or number 1, and a missing "K" or a value of
  // another type 0.
  explicit RawKids(ObxObj element) {
    if (!ObxDictGetIfKnown(element, PDSKids_K, &value)) return;
    isArray = hostIs(value, kHostArray);
    count = isArray ? HostArrayGetLength(value) : hostIs(value, kHostDict) || hostIs(value, kHostInteger);
  }
  ObxObj operator[](int32_t i) const {
    if (i < 0 || i >= count) return HostObjNewNull();
    return isArray ? HostArrayGet(value, i) : value;
  }

  ObxObj value{};
  bool isArray = false;
  int32_t count = 0;
};

}  // namespace

int32_t StructElemCountKids(ObxObj element) { return RawKids(element).count; }

int32_t StructElemGetNumKids(ObxObj element) {
  int32_t count = 0;
  return HostGuarded([&] { count = StructElemCountKids(element); }) ? count : 0;
}

ObxObj PDSElementGetKidPrivate(ObxObj element, int32_t index) { return RawKids(element)[index]; }

ObxObj StructElemGetNthKid(ObxObj element, int32_t index) {
  ObxObj kid{};
  return HostGuarded([&] { kid = RawKids(element)[index]; }) ? kid : HostObjNewNull();
}

VylKid PDSElementReadKid(ObxObj element, int32_t index) {
  VylKid kid;
  kid.kind = HostStructElemGetKid(element, index, &kid.object, &kid.container, &kid.page);
  return kid;
}

HostAtom PDSElementGetStructKid(ObxObj element, int32_t index, ObxObj* kid, ObxObj* page) {
  const ObxObj raw = PDSElementGetKidPrivate(element, index);
  const HostAtom kind = kindOf(raw);
  // The null object, as from an index out of range, passes as no kid; a string or another stray
  // value raises.
  if (kind == kHostNoAtom && !hostIs(raw, kHostNull)) hostRaise(kBadStructureError);
  ObxObj onPage = HostObjNewNull();
  if (kind == MC_K) {
    onPage = PDSMCRGetPage(raw, element);
  } else if (kind == OBJR_K) {
    // The page is looked for in three places: the reference, the element that holds the object,
    // and then this element.
    onPage = OBJRGetPage(raw);
    if (!hostIs(onPage, kHostDict)) onPage = pageUnder(element);
    if (!hostIs(onPage, kHostDict)) hostRaise(kBadStructureError);
  }
  if (kid != nullptr) *kid = raw;
  if (page != nullptr) *page = onPage;
  return kind;
}

// The place of a kid.

namespace {

template <class Picks>
int32_t placeOf(ObxObj parent, Picks&& picks) {
  const RawKids kids(parent);
  for (int32_t i = 0; i < kids.count; ++i)
    if (picks(kids[i])) return i;
  return -1;
}

int32_t placeOfMark(ObxObj element, ObxObj page, int32_t mcid) {
  if (mcid < 0) return -1;
  return placeOf(element, [&](ObxObj kid) {
    // A number within a form XObject may equal one of the page, so such a kid is no match.
    if (kindOf(kid) != MC_K || PDSMCRGetMCID(kid) != mcid || PDSMCRIsOfStream(kid)) return false;
    // Without a page the first kid with the number is taken, whatever its page.
    return !hostIs(page, kHostDict) || HostObjEqual(pageOfMark(kid, element), page);
  });
}

}  // namespace

int32_t PDSElementGetKidID(ObxObj parent, ObxObj element) {
  return placeOf(parent,
                 [&](ObxObj kid) { return kindOf(kid) == StructElem_K && HostObjEqual(kid, element); });
}

int32_t PDSTreeRootGetKidID(ObxObj root, ObxObj element) { return PDSElementGetKidID(root, element); }

int32_t OBJRGetKidID(ObxObj parent, ObxObj object) {
  return placeOf(parent, [&](ObxObj kid) {
    return kindOf(kid) == OBJR_K && HostObjEqual(HostDictGet(kid, Object_K), object);
  });
}

int32_t PDSMCGetKidID(ObxObj element, HostElem container, ObxObj page) {
  return placeOfMark(element, page, PDSMCGetMCID(container));
}

// What was read of one parent. The object map holds elements and, for object references, the
// objects they refer to; the mark map goes by number and page. The count and the last kid let Read
// tell whether the table still fits.
struct KidIndex::Kids {
  struct Mark {
    ObxObj page;
    int32_t mcid;
    bool operator<(const Mark& other) const {
      return mcid != other.mcid ? mcid < other.mcid : ObxObjLess()(page, other.page);
    }
  };
  std::map<ObxObj, int32_t, ObxObjLess> objects;
  std::map<Mark, int32_t> marks;
  int32_t count = 0;
  ObxObj last{};
};

KidIndex::KidIndex() = default;
KidIndex::~KidIndex() = default;
void KidIndex::Forget(ObxObj parent) { m_parents.erase(parent); }
void KidIndex::Clear() { m_parents.clear(); }

void KidIndex::Exchange(ObxObj parent, ObxObj old, ObxObj kid) {
  const auto held = m_parents.find(parent);
  if (held == m_parents.end()) return;
  // The place is kept under the new key. When the old element is not in the table, the parent is
  // dropped and read anew when next needed.
  auto place = held->second->objects.extract(old);
  if (place.empty()) return Forget(parent);
  // Read compares the last kid, so it has to change along with the table; otherwise the parent
  // would be read again in full.
  if (place.mapped() == held->second->count - 1) held->second->last = kid;
  place.key() = kid;
  held->second->objects.insert(std::move(place));
}

KidIndex::Kids* KidIndex::Read(ObxObj parent) {
  constexpr int32_t few = 16;  // these are searched as fast
  const RawKids now(parent);
  if (now.count <= few || !HostObjIsIndirect(parent)) {
    m_parents.erase(parent);
    return nullptr;
  }
  auto& held = m_parents[parent];
  // The table fits when the kid at its last place is still the same and there are no fewer kids.
  // After 20 were read and 3 added, only places 20 to 22 are read. An exchange further up goes
  // unnoticed, hence Forget and Exchange.
  const auto stands = [&] {
    return held != nullptr && held->count <= now.count && HostObjEqual(now[held->count - 1], held->last);
  };
  if (!stands()) held = std::make_unique<Kids>();
  Kids& kids = *held;
  const ObxObj page = pageUnder(parent);
  for (; kids.count < now.count; ++kids.count) {
    const ObxObj kid = kids.last = now[kids.count];
    const HostAtom kind = kindOf(kid);
    if (kind == StructElem_K) {
      // A kid that stands there twice keeps its first place, as emplace does not overwrite; a
      // search from the front gives the same answer.
      kids.objects.emplace(kid, kids.count);
    } else if (kind == OBJR_K) {
      kids.objects.emplace(HostDictGet(kid, Object_K), kids.count);
    } else if (kind == MC_K && !PDSMCRIsOfStream(kid)) {
      const ObxObj own = pageUnder(kid);
      kids.marks.emplace(Kids::Mark{hostIs(own, kHostDict) ? own : page, PDSMCRGetMCID(kid)}, kids.count);
    }
  }
  return &kids;
}

int32_t KidIndex::Find(ObxObj parent, ObxObj kid) {
  // The table is asked for indirect objects; for a direct one, or under a short parent, the kids
  // are walked.
  if (const Kids* const kids = HostObjIsIndirect(kid) ? Read(parent) : nullptr) {
    const auto found = kids->objects.find(kid);
    return found != kids->objects.end() ? found->second : -1;
  }
  return placeOf(parent, [&](ObxObj each) {
    const HostAtom kind = kindOf(each);
    return (kind == StructElem_K && HostObjEqual(each, kid)) ||
           (kind == OBJR_K && HostObjEqual(HostDictGet(each, Object_K), kid));
  });
}

int32_t KidIndex::Find(ObxObj parent, ObxObj page, int32_t mcid) {
  // A null page fits any page in placeOfMark, which a key of the table cannot express, so that
  // case is searched.
  const Kids* const kids = mcid >= 0 && hostIs(page, kHostDict) ? Read(parent) : nullptr;
  if (kids == nullptr) return placeOfMark(parent, page, mcid);
  const auto found = kids->marks.find({page, mcid});
  return found != kids->marks.end() ? found->second : -1;
}

// Marked content and object references.

int32_t PDSMCRGetMCID(ObxObj kid) {
  return hostInteger(hostIs(kid, kHostDict) ? HostDictGet(kid, MCID_K) : kid).value_or(-1);
}

ObxObj PDSMCRGetPage(ObxObj kid, ObxObj element) {
  const ObxObj page = pageOfMark(kid, element);
  if (!hostIs(page, kHostDict)) hostRaise(kBadStructureError);
  return page;
}

int32_t PDSMCRGetPageNum(ObxObj kid, ObxObj element) {
  const ObxObj page = pageOfMark(kid, element);
  return hostIs(page, kHostDict) ? HostPageIndexOfObj(page) : -1;
}

bool PDSMCRToMCIDRef(ObxObj element, ObxObj kid, _t_MCID_Ref* out) {
  if (!ObxObjIsPDSMCR(kid)) return false;
  *out = {PDSMCRGetMCID(kid), HostPageIndexOfObj(PDSMCRGetPage(kid, element))};
  return true;
}

ObxObj PDSMCRGetStream(ObxObj kid) {
  static const HostAtom key = HostAtomFromString("Stm");
  ObxObj stream;
  return ObxDictGetIfKnown(kid, key, &stream) ? stream : HostObjNewNull();
}

bool PDSMCRIsOfStream(ObxObj kid) { return !hostIs(PDSMCRGetStream(kid), kHostNull); }

bool PDSMCRIsOfPage(ObxObj kid, ObxObj element, ObxObj page) {
  ObxObj own;
  return !PDSMCRIsOfStream(kid) &&
         (ObxDictGetIfKnown(kid, PDSPage_K, &own) || ObxDictGetIfKnown(element, PDSPage_K, &own)) &&
         HostObjEqual(own, page) != 0;
}

ObxObj PDSMCGetMCIDObj(HostElem container) {
  ObxObj properties, mcid;
  if (container != nullptr && HostContainerGetDict(container, &properties, nullptr) &&
      ObxDictGetIfKnown(properties, MCID_K, &mcid))
    return mcid;
  return HostObjNewNull();
}

int32_t PDSMCGetMCID(HostElem container) { return hostInteger(PDSMCGetMCIDObj(container)).value_or(-1); }

int32_t PDEArtifactGetID(HostElem container) {
  ObxObj properties, id;
  if (!HostContainerGetDict(container, &properties, nullptr) || !ObxDictGetIfKnown(properties, ID_K, &id))
    return -1;
  return hostInteger(id).value_or(-1);
}

HostElem PDEContentFindMCIDContainer(HostContent content, ObxObj mcid) {
  // Containers without a number give the null object as well, so a null number would match the
  // first of them.
  if (content == nullptr || hostIs(mcid, kHostNull)) return nullptr;
  return hostFindElement(content, [&](HostElem element, int32_t type) {
    return type == kHostElemContainer && HostObjEqual(PDSMCGetMCIDObj(element), mcid);
  });
}

HostAtom _PDSElementGetKidIfPDSMC(ObxObj element, int32_t index, HostElem* container, HostContent content) {
  const ObxObj kid = PDSElementGetKidPrivate(element, index);
  // Other kids leave the container alone and answer with the type entry read from them, not with
  // what kindOf says.
  if (kindOf(kid) != MC_K) return GetAtomValue(kid, Type_K, 0);
  *container = PDEContentFindMCIDContainer(content, hostIs(kid, kHostDict) ? HostDictGet(kid, MCID_K) : kid);
  return MC_K;
}

bool PDSElementGetLastKid(ObxObj element, HostElem* container, HostContent content) {
  *container = nullptr;
  const int32_t count = RawKids(element).count;
  // The container stays null when the last kid is no marked content or the content does not hold
  // it; the answer is true even then.
  if (count > 0) _PDSElementGetKidIfPDSMC(element, count - 1, container, content);
  return count > 0;
}

ObxObj OBJRGetObjParent(ObxObj reference) {
  const ObxObj object = HostDictGet(reference, Object_K);
  if (!hostIs(object, kHostDict) && !hostIs(object, kHostStreamObj)) hostRaise(kBadStructureError);
  ObxObj element;
  HostStructElemGetParent(object, &element);
  return element;
}

ObxObj OBJRGetPage(ObxObj reference) {
  const ObxObj own = HostDictGet(reference, PDSPage_K);
  if (hostIs(own, kHostDict)) return own;
  const ObxObj element = OBJRGetObjParent(reference);
  // With no element to ask, the reference's own value comes back although it is no page, and the
  // caller has to test for it. An element without a page raises instead.
  if (hostIs(element, kHostNull)) return own;
  const ObxObj page = pageUnder(element);
  if (!hostIs(page, kHostDict)) hostRaise(kBadStructureError);
  return page;
}

ObxObj OBJGetOBJR(ObxObj element, ObxObj object) {
  // A missing reference gives index -1, which reads as the null object.
  return PDSElementGetKidPrivate(element, OBJRGetKidID(element, object));
}
