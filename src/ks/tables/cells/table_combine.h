#pragma once
#include <map>
#include <vector>

#include "ks/cleanup/pagination/doc_data.h"

class zqTable;
class zqTableRow;

/// "Combine Tables" joins, in the document pass, a ruled table with the piece that goes on with it on the
/// next page: below it when their columns line up, else beside it when their rows do and have no names of
/// their own. No figure and no text but running heads, feet and notes may stand between the two. Pieces that
/// do not fit, or have a caption or heads of their own, stay tables of their own. A row that the page has cut
/// becomes whole, and one caption says what those of all pieces say. What was found by the columns of the
/// table before needs no rules.
class zqTableCombine : public zqDocData {
 public:
  zqTableCombine(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Combine Tables"; }
  bool Process(zqCSO* document) override;

 private:
  /// Whether its page has found it by the columns of the table that ended the page before.
  bool GoesOn(const zqTable& piece) const;
  /// Whether a table repeats its heads on the next page, and only the foot of a letter, which its first page
  /// alone has, parts the two.
  bool GoesOnBehindFoot(const zqTable& first, const std::vector<const zqPGData*>& texts,
                        const zqTable& second) const;
  /// Answers the table that the next piece may continue: the first after a join, else the second; null when
  /// they were joined but make no grid.
  zqTable* CombineTables(zqTable& first, zqTable& second);

  /// The rests of rows that pages have cut, by the table that they are in now.
  std::map<zqTable*, std::vector<zqTableRow*>> m_cutRows;
};
