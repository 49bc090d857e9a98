#include <gtest/gtest.h>

#include "fonts/cff_tokens.h"
#include "fonts/ps_tokens.h"

namespace {

std::unique_ptr<_t_StmTokenizer> over(StmMemory& memory) {
  return CreateStmTokenizer(StmMemoryRead, &memory);
}

StmMemory memoryOf(std::string_view text) {
  return {reinterpret_cast<const std::uint8_t*>(text.data()), static_cast<std::int32_t>(text.size())};
}

/// Every token as its kind and text, then the status that ended the reading unless it was the end of the
/// source.
std::string tokensOf(std::string_view source, bool wantComments = false) {
  StmMemory memory = memoryOf(source);
  const auto tokenizer = over(memory);
  tokenizer->wantComments = wantComments;
  std::string out;
  _t_StmToken token;
  std::int32_t status;
  while ((status = NextStmToken(tokenizer.get(), &token)) == kStmOk) {
    out += std::to_string(token.kind) + ":" + token.text + " ";
  }
  return status == kStmAtEnd ? out : out + std::to_string(status);
}

TEST(Tokenizer, SplitsText) {
  using namespace std::string_literals;
  const struct {
    std::string source, tokens;
  } cases[] = {
      {"", ""},
      {"/WMode 12 -1.5 1e5 def", "5:/WMode 1:12 2:-1.5 4:1e5 4:def "},
      {"//x", "5:/ 5:/x "},
      {"<</A[1]>>", "10:<< 5:/A 14:[ 1:1 15:] 11:>> "},
      {"> } ) {a", "4:> 4:} 4:) 4:{ 4:a "},
      {"begin%comment (\r%another\n12", "4:begin 1:12 "},
      {"(a\\(b\\)c)(a(b)c)(a\\101\\0612)", "7:a(b)c 7:a(b)c 7:aA12 "},
      {"(a\\\r\nb\r\nc\\\nd\re\\q\\n)", "7:ab\ncd\neq\n "},
      {"<41 4>a<>", "7:A@ 4:a 7: "},
      {"(a\0b)"s, "7:a\0b "s},
      {"BI /W 1 ID \xff EI\xfe EI Q", "18:BI /W 1 ID \xff EI\xfe EI 4:Q "},
      {"a (b", "4:a -5"},
      {"<41", "-5"},
      {"(\\", "-5"},
  };
  for (const auto& [source, tokens] : cases) EXPECT_EQ(tokensOf(source), tokens) << source;
  EXPECT_EQ(tokensOf("a%b c\nd", true), "4:a 6:%b c 4:d ");
}

TEST(Tokenizer, GoesOnAcrossItsBuffer) {
  const std::string text(5000, 'x');
  const std::string source = "abc (" + text + ") " + text + " 7";
  EXPECT_EQ(tokensOf(source), "4:abc 7:" + text + " 4:" + text + " 1:7 ");

  StmMemory memory = memoryOf(source);
  const auto tokenizer = over(memory);
  _t_StmToken token;
  NextStmToken(tokenizer.get(), &token);
  EXPECT_EQ(std::pair(token.start, token.end), std::pair(0, 3));
  NextStmToken(tokenizer.get(), &token);
  EXPECT_EQ(std::pair(token.start, token.end), std::pair(4, 5006));
}

TEST(Tokenizer, ReadsNumbersAsFixed) {
  const struct {
    const char* text;
    std::int32_t fixed;
  } cases[] = {{"-0.25", -16384}, {"1.999999", 131072}, {".5", 32768}, {"99999999999.5", INT32_MAX},
               {"0.0000049", 0},  {"+1.5", 98304}};
  for (const auto& [text, fixed] : cases) {
    StmMemory memory = memoryOf(text);
    _t_StmToken token;
    ASSERT_EQ(NextStmToken(over(memory).get(), &token), kStmOk);
    EXPECT_EQ(token.value, fixed) << text;
  }
}

std::string packedTokens(std::string_view bytes) {
  _t_CFFTokenizer tokenizer = CreateCFFTokenizer(reinterpret_cast<const std::uint8_t*>(bytes.data()),
                                                 static_cast<std::int32_t>(bytes.size()));
  std::string out;
  _t_CFFToken token;
  std::int32_t status;
  while ((status = NextCFFToken(&tokenizer, &token)) == kCFFOk) {
    out += token.kind == kCFFNumber ? std::to_string(token.value)
           : token.kind == kCFFReal ? "real" + std::to_string(token.value)
                                    : std::string(token.text);
    out += ' ';
  }
  return status == kCFFAtEnd ? out : out + std::to_string(status);
}

TEST(PackedTokens, AreThoseOfDicts) {
  using namespace std::string_literals;
  const struct {
    std::string bytes, tokens;
  } cases[] = {
      {"\x1c\xff\xfe", "-2 "},
      {"\x20\xf6\xf7\x00\xfa\xff\xfb\x00\xfe\xff"s, "-107 107 108 1131 -108 -1131 "},
      {"\x1d\xff\xff\xff\xff\x11"s, "-1 CharStrings "},
      {"\x1e\xe2\xa2\x5f\x0c\x07"s, "real3 FontMatrix "},
      {"\x1e" + std::string(20, '\x11'), "-5"},
      {"\x0c\x28", "-4"},
      {"\x0c", "-5"},
      {"\xff\x00\x01", "-5"},
  };
  for (const auto& [bytes, tokens] : cases) EXPECT_EQ(packedTokens(bytes), tokens);
}

}  // namespace
