#pragma once
#include "foundation/rect.h"
#include "model/cso_types.h"

/// The page as its reader sees it: rectangles are turned and mirrored so that text runs from left to right
/// and down the page, whatever its writing mode. Left is where a line starts, top where a block begins.
///
/// Coordinates that run against the page's are negative, so only rectangles of one frame can be compared.
class zqOrderFrame {
 public:
  zqOrderFrame() = default;
  /// For text of this mode that stands on the page in this orientation.
  zqOrderFrame(int32_t writingMode, int32_t orientation);

  zqRect operator()(const zqRect& rect) const;
  int32_t WritingMode() const { return m_mode; }

  /// -1 when a is read before b, else 1; never 0. Blocks that lie beside each other are read from the start
  /// of the line on, when one begins no more than the tolerance before the other. Sorts must bear that it is
  /// no true order.
  static int Compare(const zqRect& a, const zqRect& b, int32_t tolerance);

 private:
  int32_t m_mode = zqWriteLrTb;  ///< as the page shows it
};

/// How two rectangles of a frame lie to each other.
enum regOverlapType : int32_t {
  regApart = 0,
  regStacked = 1,  ///< one below the other
  regBeside = 2,
  regOverlap = 3,
};

/// The overlap along the lines and across them, each in percent of the shorter extent. direction is -1 when a
/// is read first, 1 when b is, 0 when that is open.
regOverlapType FrameRelation(const zqRect& a, const zqRect& b, int32_t& inlineOverlap, int32_t& blockOverlap,
                             int32_t& direction);

/// The name of a writing mode for traces, in seven columns; blank for the usual one.
const char* WrMode2Str(int32_t mode);

/// The middle of a projection, rounded up.
int64_t zqMiddle(const zqSegm& s);
