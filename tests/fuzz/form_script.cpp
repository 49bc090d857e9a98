// The recogniser's script: its stages must do no harm in any order and number.
#include <cstdlib>

#include "../ks/forms/small_form.h"
#include "ks/forms/recognize/rec_form_field.h"
#include "ks/forms/recognize/stages.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const std::optional<zqFormStages> stages = ReadScript({reinterpret_cast<const char*>(data), size});
  if (!stages) return 0;
  WriteScript(*stages);
  SmallForm page([](zqFormObject*, void*) { return true; });
  {
    zqRecFormField rec(page, true, true);
    ExecuteScript(rec, *stages);
  }
  std::string text;
  if (!page.IsValid(true) || !page.SaveText(text)) std::abort();
  return 0;
}
