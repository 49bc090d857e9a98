#include "bridge/role_map.h"

#include <set>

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

VylRoleMap::VylRoleMap() : m_object(HostObjNewNull()) { BuildStdTypeSet(); }

VylRoleMap::VylRoleMap(const char* name, HostDoc document) : m_name(name) { Refresh(document); }

void VylRoleMap::BuildStdTypeSet() {
  for (const char* const type : kStandardTypes) m_standard.insert(HostAtomFromString(type));
}

void VylRoleMap::Refresh(HostDoc document) {
  m_standard.clear();
  m_direct.clear();
  BuildStdTypeSet();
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
  HostGuarded([&] {
    for (const HostAtom type : types)
      if (HostAtom standard; !m_standard.contains(type) && MapToStdElement(type, &standard))
        AddToMap(type, standard);
  });
  for (const HostAtom type : m_standard) AddToMap(type, type);
}

void VylRoleMap::AddToMap(HostAtom type, HostAtom standardType) { m_direct.emplace(type, standardType); }

bool VylRoleMap::FindDirectMap(HostAtom type, HostAtom* standardType) const {
  const auto found = m_direct.find(type);
  if (found == m_direct.end()) return false;
  *standardType = found->second;
  return true;
}

bool VylRoleMap::MapToStdElement(HostAtom type, HostAtom* standardType) const {
  *standardType = kHostNoAtom;
  if (!hostIs(m_object, kHostDict)) return false;
  if (FindDirectMap(type, standardType)) return true;
  std::set<HostAtom> visited;
  for (HostAtom next = type;;) {
    next = HostRoleMapGetDirect(m_object, next);
    if (next == kHostNoAtom || !visited.insert(next).second) return false;
    if (!m_standard.contains(next)) continue;
    *standardType = next;
    return true;
  }
}
