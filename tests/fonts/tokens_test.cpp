/*
 * Checks two tokenizers, one for PostScript-like text and one for the packed bytes of CFF dicts
 * and charstrings, by flattening what they yield into a string and holding it against the expected
 * one. Text passes from a literal through StmMemory and a read callback; packed bytes are handed
 * over as pointer and size. Reading stops at the first status that is not OK, and unless that is
 * the end of the source it is appended, so a case can expect -5.
 */
#include <gtest/gtest.h>

#include "fonts/cff_tokens.h"
#include "fonts/ps_tokens.h"
#include "fonts/token_text.h"

namespace {

// The tokenizer gets the address of memory, which therefore has to outlive it.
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

// Octal escapes take at most three digits, so \0612 is the character 1 and then a plain 2. A lone
// last hex digit is filled up with 0, which turns 4 into 0x40. A line break after a backslash
// vanishes, while a bare CR or CRLF becomes one \n. The first EI of the image is followed by 0xFE
// and so does not end it.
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
  // The range takes in the parentheses: the opening one is at 4, the letters fill 5 to 5004, the
  // closing one is at 5005, and the end is one past it.
  EXPECT_EQ(std::pair(token.start, token.end), std::pair(4, 5006));
}

// Values count in units of 1/65536 and are rounded: 1.999999 comes to 131071.93 and so to 131072.
// What does not fit sticks to the end of the 32-bit range.
TEST(Tokenizer, ReadsNumbersAsFixed) {
  const struct {
    const char* text;
    std::int32_t fixed;
  } cases[] = {{"1", 65536},         {"40000", INT32_MAX}, {"-40000", INT32_MIN},        {"-0.25", -16384},
               {"1.999999", 131072}, {".5", 32768},        {"99999999999.5", INT32_MAX}, {"0.0000049", 0},
               {"+1.5", 98304}};
  for (const auto& [text, fixed] : cases) {
    StmMemory memory = memoryOf(text);
    _t_StmToken token;
    // Starts at 1 so that the case expecting 0 shows that the value was really written.
    std::int32_t value = 1;
    ASSERT_EQ(NextStmToken(over(memory).get(), &token), kStmOk);
    EXPECT_TRUE(GetFixedFromStmToken(token, &value));
    EXPECT_EQ(value, fixed) << text;
  }
}

TEST(TokenText, FixedNumbersReadBackAsTheyWere) {
  _t_StmToken token;
  token.kind = kStmReal;
  for (std::int32_t size = 0; size <= 65536 + 10; ++size) {
    const std::int32_t value = size % 3 == 0 ? -size : size;
    token.value = value;
    // Whole numbers are printed without a fraction, so the added .0 is what makes them read back
    // as reals in fixed form.
    const std::string text = OutputToken(token) + (value % 65536 == 0 ? ".0" : "");
    StmMemory memory = memoryOf(text);
    _t_StmToken back;
    NextStmToken(over(memory).get(), &back);
    ASSERT_EQ(back.value, value) << text;
  }
  token.value = 3 * 65536;
  EXPECT_EQ(OutputToken(token), "3");
  EXPECT_EQ(FormatPSString("(\r"), "(\\(\\r)");
}

// Type 1 encryption: the high byte of the key masks a character, and the key moves on with the
// cipher byte, which the reader has too, cut to 16 bits.
std::string encrypt(std::string_view plain, std::uint16_t key) {
  std::string out;
  for (const char c : plain) {
    const auto cipher = static_cast<std::uint8_t>(static_cast<std::uint8_t>(c) ^ (key >> 8));
    key = static_cast<std::uint16_t>((cipher + key) * 52845u + 22719u);
    out += static_cast<char>(cipher);
  }
  return out;
}

TEST(Tokenizer, DecryptsPrivatePartAndCharstrings) {
  // Four lead-in bytes to be dropped, then 0x8B for 139 - 139 = 0 and 0x0E for endchar: six bytes,
  // the number that stands before RD.
  const std::string charstring = encrypt("skip\x8b\x0e", 4330);
  const std::string source = "eexec " + encrypt("skip/CS 6 RD " + charstring + " ND", 55665);
  StmMemory memory = memoryOf(source);
  const auto tokenizer = over(memory);
  _t_StmToken token;
  NextStmToken(tokenizer.get(), &token);
  // Has to come after eexec has been taken and before the next token, since cipher text begins
  // there.
  SetEExecDecrypt(tokenizer.get(), INT32_MAX, -1);
  for (const char* text : {"/CS", "6", "RD"}) {
    ASSERT_EQ(NextStmToken(tokenizer.get(), &token), kStmOk);
    EXPECT_EQ(token.text, text);
  }
  SetCharstringDecrypt(tokenizer.get(), 6, 4);
  ASSERT_EQ(NextStmToken(tokenizer.get(), &token), kStmOk);
  EXPECT_EQ(token.kind, kStmCharstring);
  EXPECT_EQ(OutputToken(token), "0 endchar ");
  NextStmToken(tokenizer.get(), &token);
  EXPECT_EQ(token.text, "ND");
}

template <class Tokenizer, class Next>
std::string packedTokens(Tokenizer tokenizer, Next next) {
  std::string out;
  _t_CFFToken token;
  std::int32_t status;
  while ((status = next(&tokenizer, &token)) == kCFFOk) {
    if (token.kind == kCFFNumber) {
      out += std::to_string(token.value) + " ";
    } else if (token.kind == kCFFReal) {
      out += "real" + std::to_string(token.value) + " ";
    } else {
      out +=
          std::string(token.text) + (token.kind == kCFFMask ? "=" + std::to_string(token.value) : "") + " ";
    }
  }
  return status == kCFFAtEnd ? out : out + std::to_string(status);
}

TEST(PackedTokens, DictsAndCharstrings) {
  using namespace std::string_literals;
  // One byte string can mean two things: 0x1D starts a 32-bit number in a dict but is callgsubr in
  // a charstring, where 0xFF then takes FF FF FF 11 as -239.
  const struct {
    std::string bytes, dict, charstring;
  } cases[] = {
      {"\x1c\xff\xfe", "-2 ", "-2 "},
      {"\x20\xf6\xf7\x00\xfa\xff\xfb\x00\xfe\xff"s, "-107 107 108 1131 -108 -1131 ",
       "-107 107 108 1131 -108 -1131 "},
      {"\x1d\xff\xff\xff\xff\x11"s, "-1 CharStrings ", "callgsubr -239 "},
      {"\x1e\xe2\xa2\x5f\x0c\x07"s, "real3 FontMatrix ", "vhcurveto 87 23 -44 sbw "},
      {"\x1e" + std::string(20, '\x11'), "-5", ""},
      {"\x0c\x28", "-4", "-4"},
      {"\x0c", "-5", "-5"},
      {"\xff\x00\x01", "-5", "-5"},
      // Two stems, one more that "hintmask" brings itself: one byte of mask.
      {"\x8b\x8b\x01\x8b\x8b\x01\x8b\x8b\x8b\x13\xa0\x0e", "",
       "0 0 hstem 0 0 hstem 0 0 0 hintmask=160 endchar "},
      // 34 stems take five bytes of mask, all of which are passed over.
      {std::string(68, '\x8b') + "\x13\x01\x02\x03\x04\x05\x0e", "", ""},
  };
  for (const auto& [bytes, dict, charstring] : cases) {
    const auto* data = reinterpret_cast<const std::uint8_t*>(bytes.data());
    const auto size = static_cast<std::int32_t>(bytes.size());
    const std::string seen = packedTokens(CreateCSTokenizer(data, size), NextCSToken);
    // An empty column leaves that reading unchecked; it does not mean that no tokens are expected.
    if (!dict.empty()) {
      EXPECT_EQ(packedTokens(CreateCFFTokenizer(data, size), NextCFFToken), dict);
    }
    if (!charstring.empty()) {
      EXPECT_EQ(seen, charstring);
    }
    // Holds just for the case of 34 stems. The value is made of the first four mask bytes,
    // 0x01020304 = 16909060, and endchar right after it shows that the fifth was consumed.
    if (size > 68) {
      EXPECT_TRUE(seen.ends_with("hintmask=16909060 endchar ")) << seen;
    }
  }
}

}  // namespace
