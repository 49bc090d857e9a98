/*
 * Finds the standard structure type that a document's own type leads to, and keeps the answer for
 * later questions. Refresh empties the table, takes the role map from the structure tree root and
 * fills the table in two steps: the standard types first, then the types named in the map, whose
 * chains end at an entry already there. MapToStdElement reads the finished table and follows
 * nothing itself.
 */
#include "bridge/role_map.h"

#include <set>
#include <vector>

#include "host/object_read.h"
#include "host/structure.h"
#include "run/quor_utils.h"

namespace {

/// "Document" and "Private" are left out, "StructureRoot" is not; whatever is not here counts as a type of
/// the document's own.
constexpr const char* kStandardTypes[] = {
    "Art",     "BibEntry", "BlockQuote", "Caption", "Code",      "Div",  "Figure", "Form",
    "Formula", "Group",    "H",          "H1",      "H2",        "H3",   "H4",     "H5",
    "H6",      "Index",    "L",          "Lbl",     "LBody",     "LI",   "Link",   "NonStruct",
    "Note",    "P",        "Part",       "Quote",   "Reference", "Sect", "Span",   "StructureRoot",
    "Table",   "TD",       "TH",         "TOC",     "TOCI",      "TR"};

}  // namespace

VylRoleMap::VylRoleMap() : m_object(HostObjNewNull()) {}

VylRoleMap::VylRoleMap(const char* name, HostDoc document) : m_name(name) { Refresh(document); }

void VylRoleMap::Refresh(HostDoc document) {
  m_direct.clear();
  m_object = HostObjNewNull();
  ObxObj root;
  if (HostStructTreeGetRoot(document, &root) && HostStructTreeRootGetRoleMap(root, &m_object))
    BuildStdElementsRoleMap();
}

void VylRoleMap::BuildStdElementsRoleMap() {
  if (!hostIs(m_object, kHostDict)) return;
  std::set<HostAtom> types;
  const auto collect = [](ObxObj key, ObxObj value, void* data) -> HostBool {
    for (const ObxObj each : {key, value})
      if (const HostAtom type = hostName(each); type != kHostNoAtom)
        static_cast<std::set<HostAtom>*>(data)->insert(type);
    return 1;
  };
  HostObjEnum(m_object, collect, &types);
  // These go in before the chains are followed, since a chain ends at the first type that has an
  // entry. A standard type that the document maps elsewhere thus still stands for itself.
  for (const char* const name : kStandardTypes) {
    const HostAtom type = HostAtomFromString(name);
    AddToMap(type, type);
  }
  HostGuarded([&] {
    for (const HostAtom type : types) FollowTypes(type);
  });
}

void VylRoleMap::FollowTypes(HostAtom type) {
  std::vector<HostAtom> chain;
  HostAtom standard = kHostNoAtom;
  for (HostAtom next = type; next != kHostNoAtom; next = HostRoleMapGetDirect(m_object, next)) {
    // The entry is made before the next type is asked for, so a circle runs into itself and ends.
    // With A to B to P, both A and B get P; with A to B to A, both keep kHostNoAtom.
    const auto [known, isNew] = m_direct.try_emplace(next, kHostNoAtom);
    if (!isNew) {
      standard = known->second;
      break;
    }
    chain.push_back(next);
  }
  for (const HostAtom each : chain) m_direct[each] = standard;
}

void VylRoleMap::AddToMap(HostAtom type, HostAtom standardType) {
  // An entry with kHostNoAtom counts as no mapping, so it can still be filled in here.
  HostAtom& known = m_direct.try_emplace(type, kHostNoAtom).first->second;
  if (known == kHostNoAtom) known = standardType;
}

bool VylRoleMap::MapToStdElement(HostAtom type, HostAtom* standardType) const {
  *standardType = kHostNoAtom;
  if (!hostIs(m_object, kHostDict)) return false;
  if (const auto found = m_direct.find(type); found != m_direct.end()) *standardType = found->second;
  return *standardType != kHostNoAtom;
}
