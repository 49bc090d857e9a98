#pragma once
#include <map>

#include "foundation/tmpstr.h"
#include "host/types.h"

/// Which standard structure type a document's own type stands for. One for each run; refreshed from the
/// document when its structure is loaded, and added to by the page write-back. Host errors pass to the
/// caller's frame, but for a chain of types that cannot be followed: it is recorded.
class VylRoleMap {
 public:
  /// Resolves nothing but what AddToMap adds.
  VylRoleMap();
  VylRoleMap(const char* name, HostDoc document);

  void Refresh(HostDoc document);
  /// A type that has a mapping keeps it.
  void AddToMap(HostAtom type, HostAtom standardType);
  /// Sets kHostNoAtom, and answers false, for a type that leads to no standard one.
  bool MapToStdElement(HostAtom type, HostAtom* standardType) const;
  bool IsEmpty() const { return m_direct.empty(); }
  const zqTmpStr<char>& Name() const { return m_name; }

 private:
  void BuildStdElementsRoleMap();
  /// Each type of a chain stands for what the chain ends in, so none is followed twice.
  void FollowTypes(HostAtom type);

  std::map<HostAtom, HostAtom> m_direct;  ///< kHostNoAtom for what leads to no standard type
  zqTmpStr<char> m_name;
  ObxObj m_object{};  ///< the document's role map
};
