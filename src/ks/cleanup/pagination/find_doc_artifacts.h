#pragma once
#include <vector>

#include "ks/cleanup/pagination/doc_data.h"

/// What the running heads or feet at one edge say, in the order of their pages. "Find Pagination Artifacts"
/// makes it; the document keeper "ArtifactData" owns it, under its edge.
struct zqRunningHeads : zqSubClass {
  struct Head {
    int32_t page;
    zqTmpStr<char> text;
  };
  std::vector<Head> m_heads;
};

/// "Find Pagination Artifacts" decides which texts are running heads, running feet and page numbers
/// (running_texts.h), and which figures are as much decoration. Only their records keep an artifact location.
class zqFindDocArtifacts : public zqDocData {
 public:
  zqFindDocArtifacts(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Pagination Artifacts"; }
  bool Process(zqCSO* document) override;
};
