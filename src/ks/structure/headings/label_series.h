#pragma once
#include <map>
#include <set>
#include <string>

#include "ks/structure/headings/font_stats.h"

/// In bold type it is said with emphasis, but heads nothing; no more does its beginning, up to a comma.
bool IsSentence(const zqTmpStr<char>& text);

/// What a paragraph begins with when it counts, in two parts: "2." and "3" of "2.3", "Annex" and "B", "§" and
/// "12", "第" and "3".
struct zqSeriesLabel {
  bool HasWord() const { return !stem.empty() && stem.back() != L'.'; }

  std::wstring stem;
  std::string count;   ///< empty without a label
  bool alone = false;  ///< nothing stands behind it
};
zqSeriesLabel SeriesLabelOf(const zqPGData& paragraph);

/// The labels that count on. Such a label may count sections, or the clauses of a contract; one that stands
/// alone is an amount, as in "1.5 cups of milk", or a word of the text.
class zqLabelSeries {
 public:
  void Collect(const zqPGData& paragraph);
  /// Whether the document has the one before or the one after.
  bool GoesOn(const zqSeriesLabel& label) const;
  /// Whether the paragraph begins with one that counts on, and most such in its type are titles.
  bool CountSection(const zqPGData& paragraph) const;

 private:
  struct Uses {
    int32_t titles = 0, texts = 0;
  };

  std::map<std::wstring, std::set<std::string>> m_counts;  ///< by stem
  std::map<std::pair<zqFontKey, bool>, Uses> m_uses;       ///< whether with a word
};
