#pragma once
#include <map>
#include <set>
#include <string>

#include "ks/structure/headings/font_stats.h"

/// In bold type it is said with emphasis, but heads nothing; no more does its beginning, up to a comma.
bool IsSentence(const zqTmpStr<char>& text);

/// Numbers such as "2.3" that paragraphs begin with. One that counts on may count sections, or the clauses of
/// a contract; one that stands alone is an amount: "1.5 cups of milk".
class zqSectionNumbers {
 public:
  void Collect(const zqPGData& paragraph);
  /// Whether the paragraph begins with one that counts on, and most in its type are titles.
  bool CountSection(const zqPGData& paragraph) const;

 private:
  struct Uses {
    int32_t titles = 0, texts = 0;
  };

  std::map<std::string, std::set<int64_t>, std::less<>> m_numbers;  ///< by what stands before the last stop
  std::map<zqFontKey, Uses> m_uses;
};
