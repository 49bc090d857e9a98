#include "foundation/letter_parts.h"

#include <glib.h>

size_t AccentsOf(wchar_t letter) {
  size_t count = 0;
  gunichar accent = 0;
  for (auto rest = static_cast<gunichar>(letter);
       g_unichar_decompose(rest, &rest, &accent) && g_unichar_ismark(accent);)
    ++count;
  return count;
}
