#pragma once
#include <array>
#include <cstdint>
#include <vector>

#include "ks/text/paragraphs/drawn_bullets.h"
#include "ks/text/paragraphs/paragraph_ks.h"

/// Makes the first paragraphs of a region out of its loose text lines. A line begins a new one where font,
/// colour or direction change, where a list item or footnote begins, where the distance from the line before
/// is not one of those that the region's lines usually keep, and where that line ends a sentence and leaves
/// room for another word. The splitting sources then look for finer signs.
class zqSortLines : public zqParagraphKS {
 public:
  zqSortLines(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Sort Lines"; }
  bool Initialize(zqCSO* page) override;
  bool Process(zqCSO* region) override;
  bool Finalize(zqCSO* page) override;
  /// Whether the name of the font tells of a title.
  static bool IsTitleFont(zqTextLine* line);

 private:
  static constexpr int32_t kSpacings = 12;
  /// How often the lines of one orientation keep which distance, in thirds of the font size; and which
  /// distances are accepted for that.
  struct Spacings {
    std::array<int32_t, kSpacings> counts{};
    zqTextLine* lastLine = nullptr;
    int32_t min = kSpacings;
    int32_t max = kSpacings - 1;
  };

  static bool RemoveLinesFromFigures(zqCSO* region);
  void SetBinData(const std::vector<zqTextLine*>& lines);
  void SetBinExtrema();
  bool IsAccepted(zqTextLine& previous, zqTextLine& line) const;
  /// Whether a line has the font of the one before, or goes on in its sentence, at an accepted distance.
  bool GoesWith(zqTextLine& previous, zqTextLine& line, bool farEast, int32_t flowEnd) const;
  std::vector<std::vector<zqTextLine*>> BuildLists(const std::vector<zqTextLine*>& lines, bool farEast) const;
  bool CreateParagraph(const std::vector<zqTextLine*>& lines);

  std::array<Spacings, 6> m_spacings;  ///< by orientation
  zqDrawnBullets m_bullets;            ///< of the page
};
