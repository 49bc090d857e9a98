#pragma once
#include <array>
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "engine/ks.h"
#include "foundation/rect.h"

/// "Find Program Text" takes each listing out of the page's text before anybody divides that into columns,
/// tables and paragraphs. Until "Make Listings" it goes as a table does: a block that is read as a whole in
/// its place. No source that works on new tables gets to see it.
class zqFindListings : public zqKS {
 public:
  zqFindListings(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Program Text"; }
  bool ShouldProcess(zqCSO*) override;
  bool Process(zqCSO* page) override;

 private:
  /// The first or the last row of a page, if it stands clear of the others.
  struct EdgeRow {
    zqRect place;
    std::wstring letters;  ///< none when others stand close
    std::vector<std::pair<zqRect, int32_t>> numbers;
  };
  static EdgeRow FindEdgeRow(zqCSO& page, bool isHead);
  std::vector<zqRect> FindHeadAndFoot(zqCSO& page);

  std::map<int32_t, std::array<EdgeRow, 2>> m_edges;  ///< by pages, of those around this one
  int32_t m_pageOfAnswer = -1;                        ///< the page on which the answer of a program goes on
};

/// "Make Listings" turns each into one paragraph, which keeps its lines.
class zqMakeListings : public zqKS {
 public:
  zqMakeListings(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Make Listings"; }
  bool Process(zqCSO* page) override;
};
