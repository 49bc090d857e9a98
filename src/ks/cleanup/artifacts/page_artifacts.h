#pragma once
#include <cstdint>

#include "ks/text/lines/line_tools.h"
#include "model/artifact.h"

// What those who make artifacts, and those who keep the drawing order, agree on.

/// Values of the script's "Z Order Processing Mode".
enum zqZOrderMode : int32_t {
  zqZOrderByGrid = 1,    ///< no partners are noted; what lies on what is looked up in a grid of outlines
  zqZOrderPartners = 2,  ///< objects know their partners
  zqZOrderEnsured = 3,   ///< and at the end the tree is sorted by them
};

/// Whether objects get their partners in a run of this kind. Runs over one table, or one form, go without.
inline bool zqHasPartners(int32_t zOrderMode, zqRecognitionMode mode) {
  return zOrderMode != zqZOrderByGrid && mode != zqModeForm && mode != zqModeTable &&
         mode != zqModeTableCells;
}

/// The artifact of that kind among those that the page begins with; a new one behind them when there is none.
zqArtifact* zqLeadingArtifact(zqCSO& page, zqArtType kind);

/// The edges of the page that a background comes close to, a mask of zqDirection.
uint32_t zqEdgesReached(const zqRect& background, const zqRect& page);
