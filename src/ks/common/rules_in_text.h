#pragma once
#include <vector>

#include "foundation/placed.h"
#include "foundation/rect.h"

class zqCSO;
class zqTextRun;

/// What a short level line is to the text around it.
enum class zqRuleInText {
  kOther,       ///< of a table or a drawing, or it parts what stands above from what stands below
  kUnderline,   ///< words stand on it
  kGap,         ///< nothing stands on it, and the words beside it go on there: it is to be filled in
  kUnderscore,  ///< it is as short as a letter and touches the word before it, of which it is one
};

/// Whether a text runs on over an upright line, as in a cell over several columns. Texts of two cells may be
/// one line, but then with more between them than between words.
bool RunsOver(zqCSO& text, const zqRect& line);

/// Whether a short rule may part notes from the text above them: it stands right over their first line, and
/// begins with that or with the text.
bool MayPartNotes(const zqRect& rule, const zqRect& line, const zqRect& text);

/// Tells them apart by what stands on a line, and beside it on the level of words.
class zqRulesInText {
 public:
  explicit zqRulesInText(zqCSO& page);

  struct Answer {
    zqRuleInText rule = zqRuleInText::kOther;
    zqTextRun* before = nullptr;  ///< the words that a gap stands behind
    zqTextRun* behind = nullptr;  ///< and those before which it stands; one of the two may be missing
  };
  Answer WhatIs(const zqRect& rule) const;
  /// Whether no word stands right before a run in its row.
  bool BeginsRow(const zqTextRun& run) const;

 private:
  /// Whether another line stands right above or below it.
  bool IsInColumn(const zqTextRun& run) const;
  bool HasTextBefore(const zqTextRun& run, int32_t reach) const;
  /// Whether a blank was typed where the line is drawn, which underlines it.
  bool IsUnderBlank(const zqRect& rule) const;

  zqPlaced<zqTextRun*> m_runs;
  zqPlaced<zqTextRun*> m_withBlanks;  ///< also those of nothing else
};
