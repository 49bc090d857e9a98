#pragma once
#include "engine/ks.h"
#include "foundation/rect.h"

/// Breaks up a line that holds two texts at the two sides of the page, as a running head does with its title
/// and its page number. Each becomes a paragraph of its own, before and after the one that held the line.
///
/// It works only on lines of short paragraphs, so it finds nothing to do before "Sort Lines".
class zqBreakLines : public zqKS {
 public:
  zqBreakLines(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Break Up Textlines"; }
  bool Initialize(zqCSO* page) override;
  bool Process(zqCSO* line) override;

  /// How far the line stands from the nearer end of the area, in percent; 5 for all of the outermost tenth.
  static int32_t PctDistanceFromEdge(zqTextLine* line, const zqRect& area);
  /// Whether the smaller run is set above or below the other's line, as a note's number or an index is.
  static bool CheckSubOrSuper(zqTextRun* previous, zqTextRun* current);

 private:
  using Runs = std::vector<zqTextRun*>;

  /// Empties the group into the runs of the side at which it lies, if it lies at exactly one.
  static void CheckAreas(zqTextLine* line, const zqRect& area, Runs& group, Runs& atStart, Runs& atEnd);
  bool MoveOut(const Runs& runs, zqTextLine& line, zqCSO& paragraph, bool before);

  zqRect m_textArea;
};
