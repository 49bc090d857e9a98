#include <cstdlib>

#include "model/quark.h"
#include "model/quark_file.h"

namespace {
std::vector<std::uint8_t> Rewritten(const std::uint8_t* data, std::size_t size) {
  zqQuarkReader reader(data, size);
  zqQuarkWriter writer;
  if (const auto quark = zqCSQ::Import(reader)) quark->Export(writer);
  return writer.Bytes();
}
}  // namespace

// Whatever tree is read must come back whole from the bytes that it is written as.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  const auto written = Rewritten(data, size);
  if (Rewritten(written.data(), written.size()) != written) std::abort();
  return 0;
}
