// The form page file: what is read must be written and read again, and bear recognition when it is plausible.
#include <cstdlib>

#include "ks/forms/recognize/rec_form_field.h"
#include "ks/forms/recognize/stages.h"
#include "model/forms/form_iter.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  zqFormPage page, again;
  if (size > 1 << 16 || !page.LoadText({reinterpret_cast<const char*>(data), size})) return 0;
  std::string text;
  if (!page.SaveText(text) || !again.LoadText(text)) std::abort();
  if (!page.IsPlausible()) return 0;
  for (zqFormIter it(page); it; ++it) it.current()->m_permitted = false;
  {
    zqRecFormField rec(page, true, true);
    if (!ExecuteScript(rec, BuiltInStages())) std::abort();
  }
  if (!page.IsValid(true) || !page.SaveText(text)) std::abort();
  return 0;
}
