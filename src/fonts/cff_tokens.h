#pragma once
#include <cstdint>

// Lexers for the two packed notations of CFF font programs: DICTs and charstrings.

enum CFFTokenKind : std::uint8_t {
  kCFFNumber = 1,
  kCFFOperator = 2,
  kCFFMask = 3,  ///< "hintmask" or "cntrmask"; the value holds the first four mask bytes.
  kCFFReal = 4,  ///< The text holds the packed bytes, the value their number.
};

enum CFFTokenStatus : std::int32_t {
  kCFFOk = 0,
  kCFFAtEnd = 1,
  kCFFUnknownOperator = -4,
  kCFFUnterminated = -5,  ///< Also when asked again without having moved on, so that no caller spins.
};

/// One token of either notation.
struct _t_CFFToken {
  std::uint8_t kind = 0;
  std::int32_t value = 0;
  char text[32] = {};  ///< An operator's name, or the packed bytes of a real.
};
using _t_CSToken = _t_CFFToken;

/// The state that both lexers share; the bytes stay the caller's.
struct OperandBytes {
  const std::uint8_t* data = nullptr;
  std::int32_t left = 0;
  std::int32_t position = 0;
  std::int32_t lastPosition = -1;
  std::int32_t lastOperand = 0;
  std::int32_t operands = 0;  ///< Since the last operator.
};
struct _t_CFFTokenizer : OperandBytes {};
struct _t_CSTokenizer : OperandBytes {
  std::int32_t stems = 0;  ///< Stem hints seen; they decide the length of the masks.
};

_t_CFFTokenizer CreateCFFTokenizer(const std::uint8_t* data, std::int32_t length);
_t_CSTokenizer CreateCSTokenizer(const std::uint8_t* data, std::int32_t length);

std::int32_t NextCFFToken(_t_CFFTokenizer*, _t_CFFToken*);
std::int32_t NextCSToken(_t_CSTokenizer*, _t_CSToken*);
