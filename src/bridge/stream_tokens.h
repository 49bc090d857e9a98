#pragma once
#include <cstdint>

#include "foundation/dbllist.h"
#include "host/types.h"

// Where things stand in the decoded text of a page's content streams. Offsets count bytes from the start of
// the stream.

enum TokenKind : uint32_t {
  TokenBeginText = 0x1,
  TokenEndText = 0x2,
  TokenSequence = 0x20,      ///< marked content that has an "MCID" or an "ID"
  TokenEndSequence = 0x100,  ///< its EMC
};

class TokenObj : public zqDblListNode {
 public:
  explicit TokenObj(TokenKind kind) : TokenObj(kind, -1, 0, 0) {}
  TokenObj(TokenKind kind, int32_t stream, uint32_t offset, uint32_t length);
  /// Moves the token with the text.
  virtual void Update(int32_t delta) { m_offset += static_cast<uint32_t>(delta); }

  TokenKind m_kind;
  int32_t m_stream;  ///< index among the page's streams
  uint32_t m_offset;
  uint32_t m_length;
  uint32_t m_serial;
};

/// Marked content: from the slash of its tag to the end of its operator.
class MCCTokenObj : public TokenObj {
 public:
  MCCTokenObj() : TokenObj(TokenSequence) {}
  void Update(int32_t delta) override;

  uint32_t m_tagLength = 0;  ///< with its slash
  uint32_t m_dictOffset = 0;
  uint32_t m_dictLength = 0;
  uint32_t m_pairOffset = 0;  ///< the entry "MCID" or "ID", key and value; 0 for none
  uint32_t m_pairLength = 0;
  int32_t m_mcid = -1;
};

class StreamObj : public zqDblListNode {
 public:
  int32_t m_index = -1;
  ObxObj m_object{};
  uint32_t m_length = 0;  ///< decoded
};

/// Sorts by stream, then by offset.
void TokenSort(zqDblList& tokens);
