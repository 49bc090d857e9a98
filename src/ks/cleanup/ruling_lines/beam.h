#pragma once
#include <cstdint>

#include "foundation/list.h"
#include "foundation/rect.h"
#include "foundation/subclass.h"
#include "ks/cleanup/ruling_lines/rect_relations.h"
#include "ks/common/payloads.h"
#include "model/cso_types.h"

class OneDSet;
class zqCSO;

/// What a ruling line is; a set of bits. Some rules ask for a bit and others for the whole value, and the
/// difference is meant: an underline has the bit zqBeamRuling, but is no plain line.
enum zqBeamType : int32_t {
  zqBeamRuling = 0x1,
  zqBeamBackground = 0x2,
  zqBeamDouble = 0x4,   ///< two parallel lines that were made one
  zqBeamVirtual = 0x8,  ///< nothing is drawn there; a table finder added it
  zqBeamUnderline = 0x10,
  zqBeamOverline = 0x20,
  zqBeamLineThrough = 0x40,
  zqBeamBuilt = 0x1000,      ///< made by table finding from drawn lines: a union, a closed edge, a border
  zqBeamTableMark = 0x2000,  ///< no line: the centre of a table that the picker has built
  zqBeamBarcodeVert = 0x4000000,  ///< all bars of a barcode in one rectangle, which has no direction
  zqBeamBarcodeHorz = 0x8000000,

  // Whole values.
  zqBeamBlockSide = zqBeamRuling | zqBeamBackground,  ///< an edge of a shaded block; no line is drawn there
  zqBeamUnderText = zqBeamRuling | zqBeamUnderline,
  zqBeamOverText = zqBeamRuling | zqBeamOverline,
  zqBeamThroughText = zqBeamRuling | zqBeamLineThrough,

  zqBeamsOfTables = zqBeamRuling | zqBeamDouble,  ///< the mask of what may rule a table
};

/// The values of zqBeam::finderWord.
enum zqBeamIsolation : int32_t {
  zqBeamTouched = -1,  ///< another ruling line comes within a hair of it
  zqBeamUnexamined = 0,
  zqBeamIsolated = 1,
};

/// A beam is a ruling line: one straight horizontal or vertical line of the page, as a thin rectangle. It is
/// what the eye sees, however many strokes and fills the page drew it with, and it is no object of the tree.
///
/// "Get Orthogonal Lines" makes the beams of a page and leaves them in a page keeper (PageBeams), which owns
/// them until the page ends. Region finding and the tables work on copies made with Set; the table finders
/// also add virtual beams to the keeper's list. Last, "Find Underlines" turns those that decorate text into
/// attributes of that text. A beam that is merged or dropped stays in its list, disabled.
class zqBeam : public zqSubClass {
 public:
  virtual uint16_t GetConfidence() const { return confidence; }
  /// Takes over what the line is, and forgets what a table finder has found out; active and ocIndex stay.
  /// Assignment, in contrast, copies everything.
  virtual void Set(const zqBeam& other);
  virtual void Init() { *this = zqBeam(); }

  /// For other callers.
  void GetParentTableNmbs(int32_t* first, int32_t* last) const { *first = firstTable, *last = lastTable; }
  bool IsUsable() const { return !disabled && active; }
  /// Runs under, over or through a text, and belongs to that.
  bool DecoratesText() const {
    return type == zqBeamUnderText || type == zqBeamOverText || type == zqBeamThroughText;
  }
  /// A table finder has put it there.
  bool IsMadeUp() const { return type == zqBeamVirtual || type == zqBeamBuilt; }
  bool Runs(bool horizontally) const { return horizontally ? horizontal : vertical; }
  /// Enabled, and with one of these bits.
  bool Matches(int32_t mask) const { return !disabled && (type & mask) != 0; }

  /// Sets the direction by the rectangle's shape (IsRectALine); leaves it when that is no line.
  void Classify(int32_t ratio);
  /// The longer and the shorter side. False, and both 0, when disabled or without direction.
  bool LineLengthAndWidth(int32_t* length, int32_t* width) const;
  /// The gap across two parallel lines, at least 0, and their overlap along. False, and both 0, unless both
  /// are enabled and parallel.
  static bool DistBetweenLines(const zqBeam* a, const zqBeam* b, int32_t* gap, int32_t* overlap);

  // How close parallel lines must be to count as one double rule: twice the thickest line, or stack of
  // touching lines, within the bounds given. 0 without lines, unless the bounds are equal.
  static int32_t ParallelBeamsTolerance(const int32_t* lower, const int32_t* upper, const OneDSet* extents);
  static int32_t ParallelBeamsTolerance(bool horizontal, const int32_t* lower, const int32_t* upper,
                                        const zqList* beams);

  // --- What the line is

  zqRect rect;
  int32_t type = zqBeamRuling;  ///< zqBeamType
  bool horizontal = false;      ///< at most one of the two
  bool vertical = false;
  bool disabled = false;  ///< takes no part any more
  bool active = true;     ///< may serve a table: it is no stray line, and does not run along the page's edge
  uint16_t confidence = 100;
  uint32_t ocIndex = 0;  ///< the loop over layers in which it was found

  // --- How it was found

  /// The object that it, or its first piece, was made from; null for a virtual beam. Later steps may delete
  /// that object: follow the pointer only after finding it in the tree.
  zqCSO* owner = nullptr;
  zqLineStyle lineStyle = zqLineNone;  ///< of that object, if it was a line
  bool fromObject = false;
  bool visible = false;
  bool frameSide = false;                 ///< a side of a frame or block
  bool combined = false;                  ///< made of two parallel lines
  bool mergeFirst = true;                 ///< false when text parts it from the next parallel line
  bool mergeSecond = true;                ///< the same for the line before
  int32_t finderWord = zqBeamUnexamined;  ///< zqBeamIsolation
  zqRect extraRect;                       ///< of a line that decorates text: the line up to that text's top

  // --- What table finding notes

  int32_t firstTable = -1;  ///< the lowest and the highest number of the tables that it meets
  int32_t lastTable = -1;
  int32_t group = -1;        ///< shared by the beams of a depot that lie on one line
  zqBeam* source = nullptr;  ///< the beam that this one was copied from, where that was asked for
  bool modified = false;     ///< extended or closed
};

/// The name of the global page keeper with the page's beams: a zqList that owns a zqBeam in each element.
inline constexpr char kOrthogonalLinesKeeper[] = "OrthogonalLines";
/// That list, with the beams of all layers, disabled ones too; null when the page has none.
zqList* PageBeams();

/// The beams of a list, which may be null, for a loop: `for (zqBeam& beam : BeamsOf(list))`.
using BeamsOf = PayloadsOf<zqBeam>;
