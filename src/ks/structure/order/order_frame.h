#pragma once
#include "foundation/rect.h"
#include "ks/common/directions.h"
#include "model/cso_types.h"

/// How two rectangles lie to each other, for text of some direction.
enum regOverlapType : int32_t {
  regApart = 0,
  regStacked = 1,  ///< one below the other
  regBeside = 2,
  regOverlap = 3,
};

/// The directions in which text runs on the page: along which axis its lines do, and whether lines and blocks
/// go with the coordinates or against them. Rectangles are given as they lie on the page.
class zqOrderFrame {
 public:
  zqOrderFrame() = default;
  /// For text of this mode that stands on the page in this orientation.
  zqOrderFrame(int32_t writingMode, int32_t orientation);

  int32_t WritingMode() const { return m_mode; }
  zqSegm Inline(const zqRect& r) const { return ExtentAlong(r, HasLevelLines()); }
  zqSegm Block(const zqRect& r) const { return ExtentAcross(r, HasLevelLines()); }
  bool InlineInverted() const;
  bool BlockInverted() const;

  // The sides where a line starts and ends and where a block begins and ends, as coordinates of the page: in
  // an inverted direction the start is the larger.
  int32_t EffectLft(const zqRect& r) const { return InlineInverted() ? Inline(r).end : Inline(r).start; }
  int32_t EffectRgt(const zqRect& r) const { return InlineInverted() ? Inline(r).start : Inline(r).end; }
  int32_t EffectTop(const zqRect& r) const { return BlockInverted() ? Block(r).end : Block(r).start; }
  int32_t EffectBot(const zqRect& r) const { return BlockInverted() ? Block(r).start : Block(r).end; }
  int32_t EffectXCenter(const zqRect& r) const { return HasLevelLines() ? r.Center().x : r.Center().y; }
  int32_t EffectYCenter(const zqRect& r) const { return HasLevelLines() ? r.Center().y : r.Center().x; }

  /// A rectangle turned and mirrored so that left is where a line starts and top where a block begins;
  /// coordinates that run against the page's are negative.
  zqRect AsRead(const zqRect& rect) const;

  /// -1 when a is read before b, else 1; never 0. Blocks that lie beside each other are read from the start
  /// of the line on, when one begins no more than the tolerance before the other. Sorts must bear that it is
  /// no true order.
  int Compare(const zqRect& a, const zqRect& b, int32_t tolerance) const;

  /// The overlap along the lines and across them, each in percent of the shorter extent. direction is -1 when
  /// a is read first, 1 when b is, 0 when that is open.
  regOverlapType FrameRelation(const zqRect& a, const zqRect& b, int32_t& inlineOverlap,
                               int32_t& blockOverlap, int32_t& direction) const;

 private:
  bool HasLevelLines() const { return m_mode % 2 != 1 || m_mode > zqWriteBtRl; }

  int32_t m_mode = zqWriteLrTb;  ///< as the page shows it
};

/// For other callers: the name of a writing mode for traces, in seven columns; blank for the usual one.
const char* WrMode2Str(int32_t mode);
