#pragma once
#include <unordered_map>

#include "engine/ks.h"
#include "foundation/rect.h"

struct zqRubyWarichuStruct;

/// Turns the records of "Find Ruby Warichu" into structure: "Ruby" with "RB" for the base text and "RT" for
/// the ruby, and "Warichu" with "WT" for the note and "WP" for each bracket.
///
/// Every ruby's line comes back into the tree here, as a plain line when its base text is gone.
class zqSaveRubyWarichu : public zqKS {
 public:
  zqSaveRubyWarichu(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Store Ruby Warichu Data"; }
  bool ShouldProcess(zqCSO* page) override;
  bool Process(zqCSO* page) override;

 private:
  std::vector<zqRubyWarichuStruct*> RecordsOf(const char* keeper) const;
  /// Null for a run that is no longer in the tree.
  zqTextRun* FindRun(uint32_t serial) const;

  bool SaveRuby(zqCSO& page, zqRubyWarichuStruct& ruby);
  /// Cuts the base text out of its line; null when it is gone, or in no line.
  zqTextLine* MakeRubyBaseTLine(const zqRubyWarichuStruct& ruby);
  /// Answers the second part, or null.
  zqTextLine* Cut(zqTextLine& line, int32_t at);
  /// Hands the runs of a note that goes on in the next lines to its first record.
  void CombineWarichus(const std::vector<zqRubyWarichuStruct*>& notes) const;
  bool SaveWarichu(const zqRubyWarichuStruct& note);
  bool IsWhole(const zqRubyWarichuStruct& note) const;
  static void CleanUpEmptyKids(zqCSO& page);

  zqRect m_pageRect;
  std::unordered_map<uint32_t, zqTextRun*> m_runs;  ///< by serial number
};
