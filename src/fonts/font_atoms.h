#pragma once
#include "host/types.h"

// The keys and names of font dictionaries, as atoms of the host: FT_BaseFont_K and so on.
#define FONT_ATOMS(atom)                                                                                    \
  atom(BaseEncoding) atom(BaseFont) atom(CharProcs) atom(CIDFontType0) atom(CIDFontType0C)                  \
      atom(CIDFontType2) atom(CIDSet) atom(CIDSystemInfo) atom(CIDToGIDMap) atom(DescendantFonts)           \
          atom(Differences) atom(DW) atom(DW2) atom(Encoding) atom(Filter) atom(FirstChar) atom(Flags)      \
              atom(FlateDecode) atom(FontBBox) atom(FontDescriptor) atom(FontFile) atom(FontFile2)          \
                  atom(FontFile3) atom(FontMatrix) atom(LastChar) atom(MissingWidth) atom(MMType1)          \
                      atom(Name) atom(OpenType) atom(Ordering) atom(Registry) atom(Subtype) atom(ToUnicode) \
                          atom(TrueType) atom(Type) atom(Type0) atom(Type1) atom(Type1C) atom(Type3)        \
                              atom(UseCMap) atom(W) atom(W2) atom(Widths) atom(WMode)

#define FONT_ATOM(name) inline HostAtom FT_##name##_K = kHostNoAtom;
FONT_ATOMS(FONT_ATOM)
#undef FONT_ATOM

/// Asks the host for all of them.
void FontedTextAtomsInit();
