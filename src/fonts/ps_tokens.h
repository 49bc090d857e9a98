#pragma once
#include <cstdint>
#include <memory>
#include <string>

// The lexer for text in PostScript syntax: CMaps, ToUnicode streams and the clear text of Type 1 programs.

/// Where a tokenizer gets its bytes: answers how many it put into the buffer, 0 at the end.
using StmReadProc = std::int32_t (*)(void* context, void* buffer, std::int32_t count);

enum StmTokenKind : std::uint8_t {
  kStmEnd = 0,
  kStmInteger = 1,
  kStmReal = 2,
  kStmBoolean = 3,  ///< The tokenizer never makes one: "true" is an operator to it.
  kStmOperator = 4,
  kStmName = 5,     ///< The text keeps its "/".
  kStmComment = 6,  ///< Only from a tokenizer that wants comments.
  kStmString = 7,   ///< The decoded bytes; zero bytes may be among them.
  kStmDictOpen = 10,
  kStmDictClose = 11,
  kStmArrayOpen = 14,
  kStmArrayClose = 15,
  kStmInlineImage = 18,
  kStmCharstring = 21,
};

/// What NextStmToken answers.
enum StmStatus : std::int32_t {
  kStmOk = 0,
  kStmAtEnd = 1,
  kStmTooLong = -4,       ///< The token outgrew its limit and holds what fit.
  kStmUnterminated = -5,  ///< The source ended inside a string or a charstring.
};

/// One token of PostScript or PDF text, and where it stood.
struct _t_StmToken {
  std::uint8_t kind = kStmEnd;
  std::int32_t value = 0;  ///< The integer, the real as 16.16, else the length of the text.
  std::int32_t start = 0;  ///< Byte positions in the source: of the first character, and after the last.
  std::int32_t end = 0;
  std::string text;  ///< Reuse the token and its room is reused.
};

/// One pass over one source. Made by CreateStmTokenizer.
struct _t_StmTokenizer {
  bool wantComments = false;  ///< Set it to get comments as tokens instead of having them skipped.

  std::int32_t eexecLeft = 0;
  std::uint16_t eexecKey = 0;
  std::int32_t charstringLeft = 0;
  std::uint16_t charstringKey = 0;

  StmReadProc read = nullptr;
  void* context = nullptr;
  std::int32_t position = 0;
  std::int32_t pushedBack = -1;
  std::int32_t filled = 0;
  std::int32_t next = 0;
  std::uint8_t buffer[600];
};

std::unique_ptr<_t_StmTokenizer> CreateStmTokenizer(StmReadProc, void* context);

/// Reads the next token. Stop at any answer but kStmOk.
std::int32_t NextStmToken(_t_StmTokenizer*, _t_StmToken*);

/// The next count bytes are encrypted as the private part of a Type 1 program is. Passes over the first skip
/// bytes (4 when skip is negative), which belong to the count.
void SetEExecDecrypt(_t_StmTokenizer*, std::int32_t count, std::int32_t skip);
/// The same for one charstring; what is left after the skipped bytes is the next token.
void SetCharstringDecrypt(_t_StmTokenizer*, std::int32_t count, std::int32_t skip);

/// The value of a number token; false for other kinds. Integers beyond 16.16 become its smallest or largest
/// value.
bool GetFixedFromStmToken(const _t_StmToken&, std::int32_t* out);
bool GetFloatFromStmToken(const _t_StmToken&, float* out);

/// Bytes in memory as a source: pass StmMemoryRead and a StmMemory, which moves on as it is read.
struct StmMemory {
  const std::uint8_t* data;
  std::int32_t left;
};
std::int32_t StmMemoryRead(void* memory, void* buffer, std::int32_t count);

/// An opened stream of the host as a source: pass the HostStream as the context.
std::int32_t StmHostStreamRead(void* hostStream, void* buffer, std::int32_t count);
