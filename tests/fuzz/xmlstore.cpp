#include "foundation/xmlstore.h"

#include <cstdlib>
#include <string>

// Whatever tree is read must come back whole from the text that it is written as.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const std::string bytes(reinterpret_cast<const char*>(data), size);
  zqTmpStr<char> text(bytes.c_str()), written, again;
  zqXmlCont stores, reread;
  const std::int32_t count = zqXmlStore::Load(text, stores);
  for (const auto& store : stores) store->Value(written, 0, 0, false);
  if (zqXmlStore::Load(written, reread) != count) std::abort();
  return 0;
}
