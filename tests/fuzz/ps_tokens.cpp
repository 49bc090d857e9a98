#include "fonts/ps_tokens.h"

// Text in PostScript syntax.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  StmMemory memory{data, static_cast<std::int32_t>(size)};
  const auto tokenizer = CreateStmTokenizer(StmMemoryRead, &memory);
  for (_t_StmToken token; NextStmToken(tokenizer.get(), &token) == kStmOk;) {
  }
  return 0;
}
