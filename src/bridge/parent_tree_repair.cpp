/*
 * Makes the parent tree agree with what the structure tree lists, and clears keys that lead to no
 * entry. Repair first walks the structure and gathers marked content by page and references to
 * objects, then compares both with the parent tree and changes only what disagrees. New keys for
 * pages and objects come from one counter, m_nextKey, which is written back to the root at the
 * end. The removal of dead keys is separate and goes page by page, through annotations and nested
 * XObjects.
 */
#include <algorithm>
#include <map>
#include <set>
#include <vector>

#include "bridge/page_content.h"
#include "bridge/parent_tree.h"
#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "host/doc_model.h"
#include "host/object_read.h"

using namespace SL_Atoms;

namespace {

/// More marked content than any page has. A larger number is a mistake, and must not fill an array up to
/// there.
constexpr int32_t kMostMarks = 100'000;

class Repair {
 public:
  explicit Repair(ObxObj root) : m_root(root) {}

  void Run() {
    ReadElements();
    // A structure without marked content or objects does not get a parent tree.
    if (m_marks.empty() && m_objects.empty()) return;
    ObxObj tree;
    // An entry that is not a dictionary is replaced by an empty tree, so that GetParentTree finds
    // one.
    if (!ObxDictGetIfKnown(m_root, ParentTree_K, &tree) || !hostIs(tree, kHostDict))
      HostDictPut(m_root, ParentTree_K, HostObjNewDict(HostObjGetDoc(m_root), 1, 1));
    m_tree = GetParentTree(m_root, &m_nextKey);
    const int32_t before = m_nextKey;
    for (auto& [page, marks] : m_marks) RepairPage(page, marks);
    for (const auto& [object, element] : m_objects) RepairObject(object, element);
    if (m_nextKey != before)
      HostDictPut(m_root, ParentTreeNextKey_K, HostObjNewInteger(HostObjGetDoc(m_root), 0, m_nextKey));
  }

 private:
  struct Mark {
    int32_t mcid;
    ObxObj element;
  };

  void ReadElements() {
    std::set<ObxObj, ObxObjLess> seen;
    std::vector<ObxObj> open{m_root};
    while (!open.empty()) {
      const ObxObj element = open.back();
      open.pop_back();
      const ObxObj ownPage = HostDictGet(element, PDSPage_K);
      // Kids are pushed from the last to the first, so the first one's subtree is read first. The
      // set keeps an element that is listed twice, or lies in a circle, from being read again.
      for (int32_t i = StructElemGetNumKids(element) - 1; i >= 0; --i) {
        const ObxObj kid = PDSElementGetKidPrivate(element, i);
        if (ObxObjIsPDSMCR(kid)) {
          const ObxObj named = hostIs(kid, kHostDict) ? HostDictGet(kid, PDSPage_K) : HostObjNewNull();
          const ObxObj page = hostIs(named, kHostDict) ? named : ownPage;
          const int32_t mcid = PDSMCRGetMCID(kid);
          // Numbers inside a stream count apart from those of the page and would mix with them
          // here.
          if (hostIs(page, kHostDict) && mcid >= 0 && mcid < kMostMarks && !PDSMCRIsOfStream(kid))
            m_marks[page].push_back({mcid, element});
        } else if (ObxObjIsPDSOBJR(kid)) {
          const ObxObj object = HostDictGet(kid, Object_K);
          if (hostIs(object, kHostDict)) m_objects.emplace_back(object, element);
        } else if (ObxObjIsPDSElement(kid) && seen.insert(kid).second) {
          open.push_back(kid);
        }
      }
    }
  }

  void RepairPage(ObxObj page, const std::vector<Mark>& marks) {
    ObxObj owners = GetParentTreeEntryForContainer(page, StructParents_K);
    const int32_t length = hostArrayLength(owners);
    const auto owner = [&](int32_t mcid) {
      return mcid < length ? HostArrayGet(owners, mcid) : HostObjNewNull();
    };
    // Numbers whose entry differs from the claiming element. Say A and B both list 3 and the tree
    // leads to B: the first loop notes A, the second takes 3 out again. If the tree leads to
    // neither, the first claim gathered stays.
    std::map<int32_t, ObxObj> wrong;
    for (const Mark& mark : marks)
      if (!HostObjEqual(owner(mark.mcid), mark.element)) wrong.emplace(mark.mcid, mark.element);
    for (const Mark& mark : marks)  // of several elements that claim it, the tree's own choice stays
      if (!wrong.empty() && HostObjEqual(owner(mark.mcid), mark.element)) wrong.erase(mark.mcid);
    if (wrong.empty()) return;

    // Where the entry serves another page too, as with copied pages, this one gets its own.
    const bool shared = std::any_of(wrong.begin(), wrong.end(), [&](const auto& each) {
      const ObxObj other = owner(each.first);
      return hostIs(other, kHostDict) && m_places.Find(other, HostObjNewNull(), each.first) >= 0;
    });
    if (length == 0 || shared) {
      // There is no key left to give out, so the page stays as it is.
      if (m_nextKey == INT32_MAX) return;
      const HostObjDoc document = HostObjGetDoc(page);
      owners = HostObjNewArray(document, 1, static_cast<int32_t>(marks.size()));
      // The new array is empty and needs all marks of the page, not only the wrong ones.
      wrong.clear();
      for (const Mark& mark : marks) wrong.emplace(mark.mcid, mark.element);
      HostNumTreePut(m_tree, m_nextKey, owners);
      // Entry and page get the same key, and the counter moves on after both: with 12 free, both
      // use 12 and 13 is next.
      HostDictPut(page, StructParents_K, HostObjNewInteger(document, 0, m_nextKey++));
    }
    for (const auto& [mcid, element] : wrong) HostArrayPut(owners, mcid, element);
  }

  void RepairObject(ObxObj object, ObxObj element) {
    const ObxObj known = GetParentTreeEntryForContainer(object, StructParent_K);
    // An object that two elements refer to stays with the one the tree names, as long as that one
    // still lists it. Otherwise it gets a new key; the old entry is not touched, as it may belong
    // to something else.
    if (HostObjEqual(known, element) || (hostIs(known, kHostDict) && m_places.Find(known, object) >= 0) ||
        m_nextKey == INT32_MAX)
      return;
    HostNumTreePut(m_tree, m_nextKey, element);
    HostDictPut(object, StructParent_K, HostObjNewInteger(HostObjGetDoc(object), 0, m_nextKey++));
  }

  const ObxObj m_root;
  ObxObj m_tree{};
  int32_t m_nextKey = 0;
  std::map<ObxObj, std::vector<Mark>, ObxObjLess> m_marks;  ///< by page, in the order of the structure
  std::vector<std::pair<ObxObj, ObxObj>> m_objects;
  KidIndex m_places;
};

// Only a key without any entry goes. One that leads to an array of nulls stays, unlike in
// RemoveEmptyNumTreeEntry.
void removeIfDead(ObxObj dict, HostAtom key) {
  if (HostDictKnown(dict, key) && hostIs(GetParentTreeEntryForContainer(dict, key), kHostNull))
    HostDictRemove(dict, key);
}

/// The XObjects that the resources name, and those inside these.
void ClearXObjectStructure(ObxObj pageResources, std::set<ObxObj, ObxObjLess>& seen) {
  std::vector<ObxObj> open{pageResources};
  while (!open.empty()) {
    const ObxObj resources = open.back();
    open.pop_back();
    ObxObj named;
    if (!ObxDictGetIfKnown(resources, XObject_K, &named) || !hostIs(named, kHostDict) ||
        !seen.insert(named).second)
      continue;
    std::vector<ObxObj> objects;
    HostObjEnum(
        named,
        [](ObxObj, ObxObj value, void* data) -> HostBool {
          static_cast<std::vector<ObxObj>*>(data)->push_back(value);
          return 1;
        },
        &objects);
    // The set holds the lists as well as the streams, so an XObject shared by pages is handled
    // once, and forms that contain each other come to an end.
    for (const ObxObj object : objects) {
      if (!hostIs(object, kHostStreamObj) || !seen.insert(object).second) continue;
      removeIfDead(object, StructParent_K);
      removeIfDead(object, StructParents_K);
      open.push_back(HostDictGet(object, Resources_K));
    }
  }
}

}  // namespace

void RemoveDeadKeys(ObxObj page, std::set<ObxObj, ObxObjLess>& seen) {
  removeIfDead(page, StructParents_K);
  const ObxObj annots = HostDictGet(page, Annots_K);
  for (int32_t i = 0, count = hostArrayLength(annots); i < count; ++i)
    if (const ObxObj annot = HostArrayGet(annots, i); hostIs(annot, kHostDict))
      removeIfDead(annot, StructParent_K);
  // Resources may be inherited from a parent of the page, so looking at the page's own dictionary
  // would not be enough.
  ClearXObjectStructure(GetInheritedResources(page), seen);
}

void RepairParentTree(ObxObj root) { Repair(root).Run(); }
