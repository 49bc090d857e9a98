#pragma once
#include "foundation/tmpstr.h"

/// What a text line says and how large it is: found when a rule first asks, and the same for all that ask
/// later.
///
/// A line makes its record at the first question, and another one as soon as it says something else
/// (run/text_edits.h tells when to look), so nobody is given a stale one. Who still needs the old one
/// afterwards keeps it: it never changes. Whoever writes into the text of a run past its own operations
/// counts it in zqTextEdits; builds with checks compare every answer with the line.
struct zqLineRecord {
  zqTmpStr<char> text;  ///< as Windows-1252
  zqTmpStr<wchar_t> unicode;
  float size;  ///< of the letters, in engine units; for capitals only, that of the largest ones
};
