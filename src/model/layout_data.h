#pragma once
#include "foundation/tmpstr.h"
#include "model/cso_types.h"

// How an object is laid out, in the terms of the document's layout attributes: "start" and "end" along its
// lines, "before" and "after" from line to line. Distances are engine units. Paragraphs, figures and tables
// are a zqPlacementData, table cells a zqAlignData.

/// The mark that the page must be told of a change to this object. An object that is a container and a layout
/// record at once has one mark for both, so this is a virtual base.
class zqModifiableData {
 public:
  zqModifiableData() = default;
  zqModifiableData(const zqModifiableData&) = default;
  zqModifiableData& operator=(const zqModifiableData&) = default;
  virtual ~zqModifiableData() = default;
  /// Only ever turns the mark on. Containers also report the change to the run, even when modified is false.
  virtual void SetModified(bool modified);
  bool WasModified() const { return m_modified; }

 private:
  bool m_modified = false;
};

/// Distances closer than this to each other are the same, and to 0 are none.
inline constexpr float zqDistTolerance = 18.75f;     // 1/32 inch
inline constexpr float zqLeadingTolerance = 9.375f;  // 1/64 inch

/// How distances of a layout are rounded and compared; the base of the records that hold some.
class zqDistData {
 public:
  zqDistData() = default;
  zqDistData(const zqDistData&) = default;
  zqDistData& operator=(const zqDistData&) = default;
  virtual ~zqDistData() = default;
  /// To the nearest eighth of a unit; 0 below the threshold.
  static float Approx(float value, float threshold);
  static bool Close(float a, float b, float tolerance);
};

/// How the lines of a paragraph or table cell are aligned.
class zqAlignData : public virtual zqModifiableData {
 public:
  zqAlignData(zqAlign vertical, zqAlign horizontal);

  void SetVertAlign(zqAlign align, bool modified);
  void SetHorzAlign(zqAlign align, bool modified);
  bool IsDefaultVertAlign(zqAlign align) const;
  bool IsDefaultHorzAlign(zqAlign align) const;
  bool IsDefault() const;
  void VertAlignName(zqTmpStr<char>& out, zqAlign align) const;
  void HorzAlignName(zqTmpStr<char>& out, zqAlign align) const;
  bool operator==(const zqAlignData& other) const;

  zqAlign m_vertAlign = zqAlignNone;
  zqAlign m_horzAlign = zqAlignNone;
  bool m_linesCentred = false;  ///< the lines share a centre, whatever alignment was settled on
};

/// How far a paragraph or diagram stands in from the sides of its region.
class zqMarginData : public zqDistData, public virtual zqModifiableData {
 public:
  zqMarginData(float left, float right);

  void SetLeftMargin(float value, bool modified);
  void SetRightMargin(float value, bool modified);
  bool IsDefaultLeftMargin(float value) const { return Close(value, 0, zqDistTolerance); }
  bool IsDefaultRightMargin(float value) const { return Close(value, 0, zqDistTolerance); }
  bool IsDefault() const;
  bool operator==(const zqMarginData& other) const;

  float m_leftMargin = 0;
  float m_rightMargin = 0;
};

/// The room above and below a paragraph or diagram.
class zqSpaceData : public zqDistData, public virtual zqModifiableData {
 public:
  zqSpaceData(float before, float after);

  void SetSpaceBefore(float value, bool modified);
  void SetSpaceAfter(float value, bool modified);
  bool IsDefaultSpaceBefore(float value) const { return Close(value, 0, zqDistTolerance); }
  bool IsDefaultSpaceAfter(float value) const { return Close(value, 0, zqDistTolerance); }
  bool IsDefault() const;
  bool operator==(const zqSpaceData& other) const;

  float m_spaceBefore = 0;
  float m_spaceAfter = 0;
};

/// The layout of a paragraph's lines: alignment, margins, first indent and leading.
class zqLayoutData : public zqMarginData, public zqAlignData {
 public:
  zqLayoutData(zqAlign vertical, zqAlign horizontal, float left, float right, float indent, float leading);

  void SetIndent(float value, bool modified);
  void SetLeading(float value, bool modified);
  bool IsDefaultIndent(float value) const { return Close(value, 0, zqDistTolerance); }
  bool IsDefaultLeading(float value) const { return Close(value, 0, zqLeadingTolerance); }
  bool IsDefault() const;
  bool operator==(const zqLayoutData& other) const;

  float m_indent = 0;   ///< of the first line
  float m_leading = 0;  ///< from line to line
};

/// All of it, and where the object stands: what its structure element gets as layout attributes.
class zqPlacementData : public zqLayoutData, public zqSpaceData {
 public:
  /// The distances are margins and spaces; indent and leading start at 0.
  zqPlacementData(zqAlign vertical, zqAlign horizontal, float left, float right, float before, float after,
                  zqPlacement placement);

  void SetPlacement(zqPlacement placement, bool modified);
  bool IsDefaultPlacement(zqPlacement placement) const;
  bool IsDefault() const;
  const char* PlacementName() const;
  /// Alignment, margins, indent and leading; neither spaces nor placement.
  bool operator==(const zqPlacementData& other) const { return zqLayoutData::operator==(other); }

  zqPlacement m_placement = zqPlaceNone;
};
