#pragma once
#include "model/obj_list.h"

/// Many small drawings held as one: the dots of a halftone, the strokes of a map.
///
/// "Compress Graphics" gathers them, so that the analysis need not look at each, and they are put back before
/// the page is written. Members stay in the tree until the group closes; from then on, and until they are put
/// back, the group owns them.
class zqCmprCSO : public zqCSO {
 public:
  explicit zqCmprCSO(bool created);
  zqCmprCSO(zqCompressType kind, bool created);
  /// A copy has no members.
  zqCmprCSO(const zqCmprCSO& other);
  ~zqCmprCSO() override;
  zqCmprCSO& operator=(const zqCmprCSO& other);

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  const char* Nickname() const override { return "CompressedGraphic"; }
  bool IsCoveringObject() const override { return m_covering; }
  bool AllowedKids(uint32_t) const override { return false; }
  bool IsWhite(uint8_t threshold, bool) const override { return m_whiteness >= threshold; }
  void MarkCompressedKidsAsDeleted(bool quiet) override;

  /// Takes an object into the group: its area, and its partners in the drawing order.
  bool AddCSO(zqCSO& object);
  /// The highest level at which the object is still white.
  static uint8_t Whiteness(const zqCSO& object);
  /// Closes the group: the members leave the tree.
  bool Compress();
  /// Puts the members back, right after the group; the caller deletes it.
  bool Expand();

  uint8_t m_whiteness = 0;
  bool m_filled = true;
  bool m_covering = true;
  zqObjList<zqCSO> m_members;
  uint32_t m_typeSet = 0;  ///< the kinds of the members
  zqCompressType m_compressKind = zqCompressDefault;

 private:
  bool m_closed = false;
};
