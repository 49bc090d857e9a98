#pragma once
#include <cstdint>

// The lexer for the packed DICTs of CFF font programs.

enum CFFTokenKind : std::uint8_t {
  kCFFNumber = 1,
  kCFFOperator = 2,
  kCFFReal = 4,  ///< The text holds the packed bytes, the value their number.
};

enum CFFTokenStatus : std::int32_t {
  kCFFOk = 0,
  kCFFAtEnd = 1,
  kCFFUnknownOperator = -4,
  kCFFUnterminated = -5,  ///< Also when asked again without having moved on, so that no caller spins.
};

struct _t_CFFToken {
  std::uint8_t kind = 0;
  std::int32_t value = 0;
  char text[32] = {};  ///< An operator's name, or the packed bytes of a real.
};

/// One pass over a DICT; the bytes stay the caller's.
struct _t_CFFTokenizer {
  const std::uint8_t* data = nullptr;
  std::int32_t left = 0;
  std::int32_t position = 0;
  std::int32_t lastPosition = -1;
};

_t_CFFTokenizer CreateCFFTokenizer(const std::uint8_t* data, std::int32_t length);

std::int32_t NextCFFToken(_t_CFFTokenizer*, _t_CFFToken*);
