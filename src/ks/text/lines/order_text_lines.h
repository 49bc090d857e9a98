#pragma once
#include "engine/ks.h"

/// Puts the text lines of a region or a paragraph into reading order: row by row, and along the line within a
/// row. Baselines up to a thirtieth of an inch apart make one row.
///
/// The lines of a table cell stay in the order in which they were drawn, which keeps texts whole that stand
/// beside each other in it. A line that was drawn after one below it is read before that, and text that was
/// drawn against its reading is put along its row.
///
/// A paragraph also learns how many lines come before it.
class zqOrderTextLines : public zqKS {
 public:
  zqOrderTextLines(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Order Textlines"; }
  bool Initialize(zqCSO*) override;
  bool Process(zqCSO* container) override;

  bool SetBaseLines(zqCSO* paragraph);
  bool OrderTextLines(zqCSO* container);
  static bool OrderCell(zqCSO& cell);
  /// The baseline that an object is ordered by: that of its first line.
  static int32_t BaseLine(zqCSO* object);
  /// What is moved in an object's place: in forms its field.
  zqCSO* GetOrderObject(zqCSO* object) const;

 private:
  int32_t m_lineCount = 0;  ///< of the paragraphs processed so far
};
