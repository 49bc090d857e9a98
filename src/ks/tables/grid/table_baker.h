#pragma once
#include "ks/tables/grid/depot.h"

/// Finds the ruled tables among the lines of a page, or of a picked area. Its user sets the depot's area and
/// tolerances, adds beams, bakes, and extracts the components that are left.
class zqTableBaker {
 public:
  void Clear() { depot.Clear(); }
  /// A virtual beam.
  void AddBeam(const zqRect& rect, uint16_t weight) { depot.AddBeam(rect, weight, zqBeamVirtual); }
  void AddBeam(zqBeam& beam, bool keepSource) { depot.AddBeam(beam, keepSource); }
  void MakeAllTables(zqList* frames = nullptr, zqList* tables = nullptr, int32_t maxWidth = 0) {
    depot.MakeAllComponents(frames, tables, maxWidth);
  }

  zqTblDepot depot;
};
