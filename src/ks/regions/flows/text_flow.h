#pragma once
#include <cstdint>
#include <memory>

#include "foundation/arrlist.h"
#include "foundation/complex.h"
#include "foundation/onedset.h"
#include "foundation/rect.h"

class zqRegCandidate;
struct zqTxtLn;

/// Lines of one candidate that are read one after the other: a column, a caption, a side note. The rectangle
/// is their bounds, all 0 without lines. The lines are not listed: they carry the flow's number.
struct zqFlow : zqRect {
  zqFlow() : zqRect(0, 0, 0, 0) {}
  void AddLine(zqTxtLn& line, int32_t at);

  std::shared_ptr<zqComplex> complex;  ///< outline, where flows overlap
  int32_t orientation = 0;             ///< of the first line
  int32_t number = -1;
  int32_t firstLine = -1;
  int32_t lastLine = -1;
  int32_t lineCount = 0;
  bool splittable = true;
};

/// The flows of one candidate, while they are looked for.
class flowSet : public ArrList<zqFlow> {
 public:
  void Set(zqTxtLn* lines, int32_t count, zqRegCandidate* candidate);
  void ClearFlows();
  /// Takes over the lines that already know their final region; the others stay behind without a flow, and
  /// the steps that weigh the flows count on it.
  void Merge(zqFlow* from, zqFlow* into);
  /// Merges flows that overlap by more than the margin on both sides.
  int16_t Validate(bool* changed, int32_t margin);

  // For other callers.
  /// Cuts flows where another one beside them begins or ends, and the rows change their rhythm.
  int16_t SplitAll(bool* split);
  int16_t SplitOneFlow(zqFlow* flow, bool* split);
  int16_t FindSplitPoints(const zqFlow* flow, bool* before, bool* after, int32_t* x, int32_t* y);
  static void ValidateSplitPoints(const OneDSet& rows, bool* before, bool* after, int32_t x, int32_t y);
  /// The rows of a flow.
  int16_t GetFlowTextProjs(const zqFlow* flow, OneDSet* out);

 private:
  bool Has(const zqFlow& flow, const zqTxtLn& line) const;
  int32_t PositionOf(const zqFlow* flow) const;
  /// Moves the lines that the test picks into a new flow; answers how many.
  template <class Test>
  int32_t SplitOff(const zqFlow& flow, Test test);

  int32_t m_nextNumber = 0;
  zqRegCandidate* m_candidate = nullptr;
  zqTxtLn* m_lines = nullptr;
  int32_t m_lineCount = 0;
};
