#pragma once
#include <cstdint>
#include <string>

#include "foundation/rect.h"

class zqCSO;
class zqCSQ;

// How well an object of a page fits a quark of its master. offset is by how much the page's content is
// shifted.

/// Beyond this distance, half an inch, two places have nothing in common.
inline constexpr int32_t zqMatchReach = 300;

/// The height at which an object is looked up: the baseline of a text line, else the middle.
int32_t GetLookup(zqCSO& object);
int32_t GetLookup(const zqCSQ& quark);

/// The text of a line with "#" for each number, for those change from document to document. Empty for others.
std::string GetTemplateString(const zqCSO& object);
std::string GetTemplateString(const zqCSQ& quark);

/// How far two texts agree; each bit is a point for the match.
enum zqMatchType : uint32_t {
  zqTextsDiffer = 0,
  zqLettersContained = 0x04,  ///< without blanks and punctuation one holds the other
  zqTextContained = 0x0C,
  zqLettersEqual = 0x14,
  zqTextsEqual = 0x3C,
};
zqMatchType MatchText(const std::string& a, const std::string& b);

/// Up to 100: half for attributes and text, half for size and place. 0 when the two cannot be the same.
int32_t MatchScore(zqCSO& object, const std::string& text, const zqCSQ& quark, const std::string& quarkText,
                   const zqPoint& offset);
