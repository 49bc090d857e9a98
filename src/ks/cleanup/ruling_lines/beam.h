#pragma once
#include <cstdint>

#include "foundation/rect.h"
#include "foundation/subclass.h"

class zqCSO;

/// What a ruling line is; a set of bits.
enum zqBeamType : int32_t {
  zqBeamRuling = 0x1,
  zqBeamBackground = 0x2,  ///< with the first bit: a side of a background block
  zqBeamDouble = 0x4,
  zqBeamVirtual = 0x8,     ///< nothing is drawn there; a table finder added it
  zqBeamUnderline = 0x10,  ///< with the first bit, as the next two
  zqBeamOverline = 0x20,
  zqBeamLineThrough = 0x40,
};

/// A ruling line: one straight horizontal or vertical line of the page, as a thin rectangle. The clean-up of
/// the page finds them and keeps them under "OrthogonalLines"; region and table finding work on copies.
class zqBeam : public zqSubClass {
 public:
  virtual uint16_t GetConfidence() const { return confidence; }
  /// Takes over what the line is, not what a table finder has found out about it.
  virtual void Set(const zqBeam& other);
  virtual void Init() { *this = zqBeam(); }

  zqBeam() = default;
  zqBeam(const zqBeam&) = default;
  zqBeam& operator=(const zqBeam&) = default;

  int32_t isolation = 0;  ///< 1 isolated, -1 when another line lies near
  bool fromObject = false;
  bool visible = false;
  bool frameSide = false;  ///< a side of a frame or block
  bool combined = false;   ///< made of two parallel lines
  bool joinsNext = true;   ///< may be one double rule with the next parallel line
  bool joinsPrevious = true;
  zqCSO* source = nullptr;  ///< the object that it was made from
  zqRect rect;
  zqRect auxRect;  ///< of a line at a text: the line together with that text
  bool disabled = false;
  bool usable = true;  ///< as a line of a table
  int32_t type = zqBeamRuling;
  int32_t firstTable = -1;
  int32_t lastTable = -1;
  uint16_t confidence = 100;
  bool horizontal = false;  ///< at most one of the two
  bool vertical = false;
  int32_t group = -1;
  zqBeam* original = nullptr;  ///< the line that a table finder copied it from
  bool modified = false;
  uint32_t ocIndex = 0;  ///< the layer loop in which it was found
};
