/*
 * Writes the run's type mappings and attribute classes into the maps of the structure tree.
 * UpdateRoleMap fetches the root anew and stores it in m_treeRoot, which UpdateClassMap takes as
 * it finds it. Both answer true only if there is a tree and no host call failed.
 */
#include "bridge/kvl_server.h"
#include "bridge/role_map.h"
#include "host/atoms.h"
#include "host/dict_access.h"
#include "host/object_read.h"
#include "host/structure.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

bool VylKvlSrv::UpdateRoleMap(const VylRoleEntries& entries, bool removePageRootMapping) {
  constexpr const char* label = "Update RoleMaps (vylarium)";
  StartTiming(label);
  bool hasTree = false;
  const bool done = HostGuarded([&] {
    hasTree = HostStructTreeGetRoot(m_document, &m_treeRoot) != 0;
    if (!hasTree) {
      m_treeRoot = HostObjNewNull();
      return;
    }
    ObxObj roleMap;
    bool exists = HostStructTreeRootGetRoleMap(m_treeRoot, &roleMap) != 0;
    if (m_roleMap != nullptr && !m_roleMap->IsEmpty() && !entries.empty()) {
      if (!exists) HostStructTreeRootCreateRoleMap(m_treeRoot, &roleMap);
      exists = true;
      for (const auto& [type, standardType] : entries) {
        // A pair that is there already is left alone. Otherwise the type's old mapping goes first,
        // so a type that stood for P and now stands for H1 does not keep both.
        if (HostRoleMapHasRole(roleMap, type, standardType)) continue;
        HostRoleMapUnmap(roleMap, type, 1);
        HostRoleMapMap(roleMap, type, standardType);
      }
    }
    if (!removePageRootMapping || !exists) return;
    HostRoleMapUnmap(roleMap, PageRoot_K, 0);
    // A map that held nothing but the page root's entry is removed and not left empty.
    if (ObxDictIsEmpty(roleMap)) HostStructTreeRootRemoveRoleMap(m_treeRoot);
  });
  if (!done) m_status |= VylInternalFailure;
  FinishTiming(label);
  return done && hasTree;
}

bool VylKvlSrv::UpdateClassMap(const VylClassSet&) {
  constexpr const char* label = "Update ClassMaps (vylarium)";
  StartTiming(label);
  bool hasTree = false;
  const bool done = HostGuarded([&] {
    hasTree = hostIs(m_treeRoot, kHostDict);
    if (!hasTree || m_classes.empty()) return;
    ObxObj classMap;
    if (!HostStructTreeRootGetClassMap(m_treeRoot, &classMap)) {
      HostStructTreeRootCreateClassMap(m_treeRoot, &classMap);
      // A map made just now lacks the older classes too, so all count as new: with five classes,
      // one of them new, five are written.
      for (const auto& [name, attributes] : m_classes) m_newClasses.insert(name);
    }
    for (const HostAtom name : m_newClasses) {
      // Attributes are added to a class, not exchanged, so an older entry of that name is removed
      // first.
      if (HostClassMapCountAttrs(classMap, name) > 0) HostClassMapRemoveClass(classMap, name);
      HostClassMapAddAttr(classMap, name, m_classes.at(name));
    }
    // Reached only when all are written. After a failure the names remain for the next call, which
    // replaces those already in the map.
    m_newClasses.clear();
  });
  if (!done) m_status |= VylInternalFailure;
  FinishTiming(label);
  return done && hasTree;
}
