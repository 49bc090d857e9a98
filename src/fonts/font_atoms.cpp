#include "fonts/font_atoms.h"

#include "host/core.h"

void FontedTextAtomsInit() {
#define FONT_ATOM(name) FT_##name##_K = HostAtomFromString(#name);
  FONT_ATOMS(FONT_ATOM)
#undef FONT_ATOM
}
