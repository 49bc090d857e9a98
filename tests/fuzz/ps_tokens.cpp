#include "fonts/ps_tokens.h"

#include "fonts/token_text.h"

// Text in PostScript syntax, with the switches to encrypted parts where a Type 1 program has them.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  StmMemory memory{data, static_cast<std::int32_t>(size)};
  const auto tokenizer = CreateStmTokenizer(StmMemoryRead, &memory);
  std::int32_t number = 0;
  for (_t_StmToken token; NextStmToken(tokenizer.get(), &token) == kStmOk;) {
    OutputToken(token);
    if (token.kind == kStmInteger) number = token.value;
    if (token.text == "eexec") SetEExecDecrypt(tokenizer.get(), INT32_MAX, 4);
    if (token.text == "RD" || token.text == "-|") SetCharstringDecrypt(tokenizer.get(), number, 4);
  }
  return 0;
}
