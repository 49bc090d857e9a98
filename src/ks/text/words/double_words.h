#pragma once
#include <cstdint>
#include <vector>

#include "ks/cleanup/artifacts/remove_graphics.h"

/// The page keeper that owns the copies while they are out of the tree. Only pages with double words have it.
inline constexpr const char* zqDoubleWordKeeper = "DoubleWordData";

/// Some programs make bold type by drawing a text several times at nearly the same place. Of each such double
/// word this leaves the top copy in the tree, so that the analysis reads it once, and sets the others aside.
///
/// While it works, the scratch word of a run is the number of its group of copies, 0 for none.
class zqCompressDoubleWords : public zqRemoveGraphics {
 public:
  zqCompressDoubleWords(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Compress Double Words"; }
  bool Process(zqCSO* page) override;

  /// Whether the texts are the same, or one is the other with every character repeated in place.
  static bool CheckMatchingStrings(const zqTmpStr<wchar_t>& a, const zqTmpStr<wchar_t>& b);

 private:
  /// For each square inch that has any, the runs that begin in or near it.
  using Grid = std::vector<std::vector<zqTextRun*>>;

  Grid BuildWordLists(zqCSO& page);
  /// False when the user has cancelled.
  bool MatchDoubleWords(const Grid& grid);
  bool CompressDoubleWords(zqCSO& page);

  int32_t NewGroup();
  int32_t GroupOf(const zqTextRun& run) const;

  std::vector<int32_t> m_groups{0};  ///< for each the one that it has become part of, or itself
  uint32_t m_excludeMask = 0;  ///< text in objects of these kinds is left alone
};

/// Puts the copies back as decoration, so that a listener hears the word once. They are real text only where
/// the word itself is gone.
class zqExpandDoubleWords : public zqRemoveGraphics {
 public:
  zqExpandDoubleWords(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Expand Double Words"; }
  bool Process(zqCSO* page) override;
};
