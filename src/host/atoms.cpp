/*
 * Looks up the host's atom for each chained name on the first call; later calls return.
 */
#include "host/atoms.h"

NameAtom*& NameAtom::last() {
  static NameAtom* newest = nullptr;
  return newest;
}

void VylQXAtomsInit() {
  static bool filled = false;
  if (filled) return;
  for (NameAtom* name = NameAtom::last(); name != nullptr; name = name->next_)
    name->value_ = HostAtomFromString(name->text_);
  filled = true;
}
