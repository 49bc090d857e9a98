#pragma once
#include <map>
#include <set>
#include <string>
#include <tuple>
#include <utility>

#include "ks/common/texts.h"
#include "ks/structure/headings/font_stats.h"

/// In bold type it is said with emphasis, but heads nothing; no more does its beginning, up to a comma.
/// "Fees: (see Art. 5)." is none.
bool IsSentence(const zqTmpStr<char>& text);

/// What a paragraph begins with when it counts, in two parts: "2." and "3" of "2.3", "Annex" and "B", "§" and
/// "12", "第" and "3". Of "B. Models", "IV. Results" and "3 旅行" it is the second alone.
struct zqSeriesLabel {
  enum Form { kPlain, kOfParts, kWithWord };
  Form FormOf() const { return stem.empty() ? kPlain : stem.back() == L'.' ? kOfParts : kWithWord; }
  bool IsLetter() const { return !count.empty() && !IsAsciiDigit(count[0]); }

  std::wstring stem;
  std::string count;   ///< empty without a label
  bool alone = false;  ///< nothing stands behind it
  bool inPhrase = false;  ///< "Line 21 minus line 22" is about what it counts, and names nothing
};
zqSeriesLabel SeriesLabelOf(const zqPGData& paragraph);
/// Also that of "4. Fees", which might count an item, and of "2.1Fees", where a gap stands for the blank.
zqSeriesLabel CountingLabelOf(const zqPGData& paragraph);
/// "2. Fees" and the like: a few words on a line or two, without a full stop.
bool ReadsAsCountedTitle(const zqPGData& paragraph);
/// "GENERAL" in the middle below "PART II": the name of what the number counts.
bool IsNameBelowNumber(const zqPGData& number, const zqPGData& name);

/// The labels that count on. Such a label may count sections, or the clauses of a contract; one that stands
/// alone is an amount, as in "1.5 cups of milk", or a word of the text. Where no text stands below them,
/// plain numbers count the items of a list.
class zqLabelSeries {
 public:
  void Collect(const zqPGData& paragraph, const zqPGData* next);
  /// Whether the document has the one before or the one after. Plain ones count in one type, and letters from
  /// the first on: names begin with any, and some with neighbours.
  bool GoesOn(const zqPGData& paragraph) const;
  /// Whether the paragraph begins with one that counts on, and most such in its type are titles.
  bool CountSection(const zqPGData& paragraph) const;
  /// The same of "§ 12 Fees" alone. In the type of the text it might as well be a line of that.
  bool CountTitle(const zqPGData& paragraph) const;
  /// Whether most labels with its word come again, as "Sentence A" and "Sentence B" of each example do.
  bool CountAnew(const zqPGData& paragraph) const;

 private:
  struct Uses {
    int32_t titles = 0, texts = 0;
    std::map<std::string, int32_t> counts;  ///< how often each stands there
  };

  /// The labels that count together.
  using Series = std::pair<std::wstring, zqFontKey>;
  static Series SeriesOf(const zqSeriesLabel& label, const zqPGData& paragraph) {
    return {label.stem, label.FormOf() == zqSeriesLabel::kPlain ? FontKey(paragraph.m_font) : 0};
  }

  /// Labels with one word are used alike, and so are all numbers of a type: "§ 12" says nothing of "Annex B".
  using Use = std::tuple<zqFontKey, zqSeriesLabel::Form, std::wstring>;
  static Use UseOf(const zqSeriesLabel& label, const zqPGData& paragraph) {
    const zqSeriesLabel::Form form = label.FormOf();
    return {FontKey(paragraph.m_font), form, form == zqSeriesLabel::kWithWord ? label.stem : L""};
  }

  std::map<Series, std::set<std::string>> m_counts;
  std::map<Use, Uses> m_uses;
};
