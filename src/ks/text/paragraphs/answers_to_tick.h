#pragma once
#include <map>

class zqCSO;
class zqTextLine;

/// The answers of a form that have fields to be ticked, in rows or below each other.
class zqAnswersToTick {
 public:
  zqAnswersToTick() = default;
  explicit zqAnswersToTick(zqCSO& page);

  /// Whether an answer ends between two lines: at the next box, or with its row, unless its sentence goes on
  /// below. The first line is that of the text which the two would belong to.
  bool Part(zqTextLine& first, zqTextLine& previous, zqTextLine& line) const;

 private:
  enum class Box { kNone, kBefore, kBehind };
  Box BoxOf(const zqTextLine& line) const;

  std::map<const zqTextLine*, Box> m_boxes;  ///< by the lines that they stand beside
};
