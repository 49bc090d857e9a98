#pragma once
#include <cstdint>

#include "host/content.h"

/// How much there is on a page, to tell drawings that would keep the analysis busy for hours from documents.
struct VylContentCount {
  std::int64_t text = 0;
  std::int64_t pathPieces = 0;
  std::int64_t curvedPieces = 0;
  std::int64_t images = 0;
  std::int64_t forms = 0;

  bool IsComplex() const {
    return pathPieces > 5000 || curvedPieces > 1000 || images > 2500 || (text == 0 && pathPieces + forms > 0);
  }
};

/// Path data of which only the first words are given: the rest counts as being like them.
void CountPathPieces(const std::int32_t* words, std::int32_t given, std::int32_t all, VylContentCount& count);

/// Counts the content and what its containers hold, but not what form XObjects draw. Host errors pass to the
/// caller's frame; what was counted until then stays.
void CountContents(HostContent content, VylContentCount& count);
