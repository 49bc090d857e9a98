#pragma once
#include <string_view>
#include <unordered_set>
#include <vector>

#include "engine/ks.h"

class zqEdges;
class zqTextRun;

/// Whether the eye sees a gap between two texts of a line, as between words. A blank that the page has there,
/// at the end of one or between them, may take no room, when the next letter was set back upon it.
bool ShowsGap(zqTextRun& run, zqTextRun& next, bool blankBetween = false);

/// Whether a line begins with a number that is wider than the room for it, as in "VII.Music": then the first
/// word of the item stands right behind it.
bool EndsWideLabel(std::string_view label, const zqTextRun* next, const zqTextRun* afterNext);

/// The texts that end with a whole number before a fraction: in "1 1/2" nothing but the small, raised first
/// digit tells where the fraction begins.
std::unordered_set<const zqTextRun*> WholeNumbers(const zqEdges& page, const std::vector<zqTextRun*>& runs);

/// Decides after each run whether a word ends there, and appends a space if so: many producers draw every
/// word as a run of its own, without blanks.
class zqAddWordBreaks : public zqKS {
 public:
  zqAddWordBreaks(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Add Word Breaks"; }
  bool Process(zqCSO* page) override;
};

/// Takes away the blanks between two runs that say nothing: all within a word, all but one between words.
class zqRemoveExtraSpaces : public zqKS {
 public:
  zqRemoveExtraSpaces(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Remove Extra Spaces"; }
  bool Process(zqCSO* page) override;
};
