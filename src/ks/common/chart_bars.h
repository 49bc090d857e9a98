#pragma once
#include <cstddef>
#include <cstdint>
#include <vector>

#include "foundation/rect.h"

/// A text that may be the name or the value of a bar.
struct zqBarText {
  zqRect rect;
  int32_t size = 0;        ///< of its type
  bool isLevel = true;     ///< runs from left to right
  bool isRunning = false;  ///< looks like a line of a paragraph
  bool isValue = true;     ///< may be one: has a digit
};

/// Bars of a chart: boxes that stand on one line, and are as wide as each other but not as long. "Find
/// Regions" finds their names among the texts of the page, and "Clean Up Objects" has each name read with its
/// values.
///
/// Names may be as long as sentences, and stand as close as the lines of a paragraph. What tells them from
/// text is that they keep step with the bars.
class zqChartBars {
 public:
  /// `same` is how far their feet may be apart.
  static std::vector<zqChartBars> Find(const std::vector<zqRect>& boxes, int32_t same);

  /// The texts beyond the foot that name the bars; nothing when they do not keep step.
  std::vector<size_t> NamesAmong(const std::vector<zqBarText>& texts) const;
  /// Each name with the values that stand on or behind its bars; nothing where there are no such pairs.
  std::vector<size_t> NamesWithValues(const std::vector<zqBarText>& texts, const std::vector<zqRect>& boxes,
                                      int32_t same) const;

  const zqRect& Bounds() const { return m_bounds; }
  /// With the boxes that go on where the bars end, as in some charts.
  zqRect RowsAmong(const std::vector<zqRect>& boxes, int32_t same) const;
  const std::vector<size_t>& Boxes() const { return m_boxes; }
  /// Whether this is the line that they stand on.
  bool IsAxis(const zqRect& rule, int32_t same) const;

 private:
  zqChartBars(bool horizontal, bool atStart) : m_horizontal(horizontal), m_atStart(atStart) {}

  zqSegm Along(const zqRect& rect) const;
  zqSegm Across(const zqRect& rect) const;
  int32_t FootOf(const zqRect& bar) const;
  /// From the foot; negative for a text that reaches over it.
  int32_t DistanceOf(const zqRect& text) const;
  std::vector<size_t> TextsAtFoot(const std::vector<zqBarText>& texts) const;

  bool m_horizontal, m_atStart;  ///< how they grow, and whether they stand on their start
  zqRect m_bounds;
  std::vector<size_t> m_boxes;  ///< in order across
  std::vector<zqSegm> m_steps;  ///< across; several bars that touch are one
};
