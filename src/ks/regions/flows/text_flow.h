#pragma once
#include <cstdint>
#include <memory>

#include "foundation/arrlist.h"
#include "foundation/complex.h"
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

 private:
  bool Has(const zqFlow& flow, const zqTxtLn& line) const;

  zqRegCandidate* m_candidate = nullptr;
  zqTxtLn* m_lines = nullptr;
  int32_t m_lineCount = 0;
};
