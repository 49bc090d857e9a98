#pragma once
#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "foundation/rect.h"
#include "foundation/subclass.h"
#include "foundation/tmpstr.h"
#include "model/quad_points.h"
#include "model/scratch_word.h"
#include "model/table_cell.h"

class zqList;
class zqListElement;
class zqQuarkReader;
class zqQuarkWriter;

/// A quark: a small copy of a content object, with copies of its kids below it.
///
/// A page that serves as a master for others is kept as quarks, in memory or in a file; "Mirror Structure"
/// compares a later page with them and builds its containers after them. Quarks hold neither host objects nor
/// content objects. A quark owns its kids, and leaves its parent when it goes.
class zqCSQ : public zqSubClass, public zqScratchMarks<zqCSQ> {
 public:
  explicit zqCSQ(zqCSOType type);
  /// Copies have no kids and no place in a tree.
  zqCSQ(const zqCSQ& other);
  ~zqCSQ() override;
  zqCSQ& operator=(const zqCSQ& other);

  // Quarks without text leave the string alone.
  virtual void GetTextString(zqTmpStr<char>& text) const {}
  virtual void AppendTextString(zqTmpStr<char>& text) const {}
  virtual void GetUnicodeString(zqTmpStr<wchar_t>& text) const {}
  virtual void AppendUnicodeString(zqTmpStr<wchar_t>& text) const {}
  virtual bool IsVisible() const { return true; }
  // The quark's own data, without its kids. What a file holds, and in which order, stands in quark_file.cpp.
  virtual bool Read(zqQuarkReader& file);
  virtual bool Write(zqQuarkWriter& file) const;

  /// The quark with all below it.
  bool Export(zqQuarkWriter& file) const;
  /// Null when the record is not complete and sound.
  static std::unique_ptr<zqCSQ> Import(zqQuarkReader& file);

  // A quark that hangs elsewhere is taken from there first.
  void Prepend(zqCSQ* quark);
  void Append(zqCSQ* quark);
  void InsertBefore(zqCSQ* quark);
  void InsertAfter(zqCSQ* quark);
  void Remove();
  /// Forgets the neighbours without telling them.
  void InitRelatives();

  void ForEachBelow(const std::function<void(zqCSQ&)>& act);
  zqCSQ* GetMy(uint32_t typeMask) const;
  // depth counts levels, below 0 is no limit. Aspects belong to the object and are not asked here.
  bool HasDescendentsOfType(uint32_t typeMask, int32_t depth, const char* aspect = nullptr) const;
  uint32_t NumDescendentsOfType(uint32_t typeMask, int32_t depth, const char* aspect = nullptr) const;
  zqCSQ* FirstDescendentOfType(uint32_t typeMask, int32_t depth, const char* aspect = nullptr) const;
  zqCSQ* LastDescendentOfType(uint32_t typeMask, int32_t depth, const char* aspect = nullptr) const;

  /// Copies an object, with deep also all below it.
  static std::unique_ptr<zqCSQ> CopyCSO(zqCSO* object, bool deep);
  /// A new object after a container's quark, without bounds and kids; null for other quarks.
  std::unique_ptr<zqCSO> Copy() const;

  // The masters of the run, by number. With a name the master goes to a file, and is read when it is first
  // asked for.
  static bool ExportObject(const char* name, zqCSO* object, uint32_t id);
  static zqCSQ* ImportObject(uint32_t id);
  /// Deletes the master and its file; true when there is none.
  static bool RemoveObject(uint32_t id);
  static bool ExistObject(uint32_t id);
  static bool RemoveAllObjects();
  static bool RemoveObject(zqListElement* element);
  static zqList* GetMasterList(bool create);
  static std::unique_ptr<zqCSQ> ImportFile(const char* path);
  bool ExportFile(const char* path) const;
  static bool RemoveFile(const char* path);

  zqCSOType m_type;
  zqRect m_rect;  ///< visible bounds
  zqCSQ* m_parent = nullptr;
  zqCSQ* m_prev = nullptr;
  zqCSQ* m_next = nullptr;
  zqCSQ* m_firstKid = nullptr;
  zqCSQ* m_lastKid = nullptr;
  uint32_t m_numKids = 0;
  zqColor m_fillColor;
  zqColor m_strokeColor;
  zqOrientation m_orientation = zqOrientUnknown;
  zqWritingMode m_writingMode = zqWriteUnknown;
  uint32_t m_glyphTypes = 0;
};

/// A text line. Its text is that of the runs below it.
class zqTextLineQ : public zqCSQ {
 public:
  zqTextLineQ() : zqCSQ(zqTypeTextLine) {}
  void GetTextString(zqTmpStr<char>& text) const override;
  void AppendTextString(zqTmpStr<char>& text) const override;
  void GetUnicodeString(zqTmpStr<wchar_t>& text) const override;
  void AppendUnicodeString(zqTmpStr<wchar_t>& text) const override;
  bool Read(zqQuarkReader& file) override;
  bool Write(zqQuarkWriter& file) const override;

  float m_baseline = 0;  ///< a whole number in files
};

/// A text run: its characters, and what they look like. The font is not kept.
class zqTextRunQ : public zqCSQ {
 public:
  zqTextRunQ() : zqCSQ(zqTypeTextRun) {}
  void GetTextString(zqTmpStr<char>& text) const override;
  void AppendTextString(zqTmpStr<char>& text) const override;
  void GetUnicodeString(zqTmpStr<wchar_t>& text) const override;
  void AppendUnicodeString(zqTmpStr<wchar_t>& text) const override;
  bool IsVisible() const override { return m_visible; }
  bool Read(zqQuarkReader& file) override;
  bool Write(zqQuarkWriter& file) const override;
  /// Null when there are bytes already.
  uint8_t* AllocateBytes(int32_t n);

  std::vector<uint8_t> m_bytes;  ///< the codes as the page has them; not in files
  zqTmpStr<char> m_text;
  zqTmpStr<wchar_t> m_unicode;
  bool m_visible = false;
  float m_hSize = 0;
  float m_vSize = 0;
  float m_angle = 0;
  float m_angleSum = 0;
  int32_t m_spaceWidth = 0;
  zqPoint m_baseline;
  uint32_t m_advance = 0;
  zqDecoration m_decoration = zqDecorNone;
  int32_t m_glyphOrient = -1;
  bool m_reversedChars = false;
};

/// A path, line or rectangle: what is drawn, and how it is painted.
class zqGraphicQ : public zqCSQ {
 public:
  using zqCSQ::zqCSQ;
  bool IsVisible() const override { return m_filled || m_stroked; }
  bool Read(zqQuarkReader& file) override;
  bool Write(zqQuarkWriter& file) const override;
  /// Without values: count zeros.
  void SetData(uint32_t count, const int32_t* values);
  void ReleaseData() { m_data.clear(); }

  bool m_filled = false;
  bool m_stroked = false;
  bool m_evenOdd = false;
  bool m_buttCap = true;
  float m_lineWidth = 0;
  zqLineStyle m_dashStyle = zqLineNone;
  std::vector<int32_t> m_data;
};

/// An annotation or a form field's widget, with what ties the field together. The quadrilaterals are not in
/// files.
class zqAnnotQ : public zqCSQ, public zqQuadPoints {
 public:
  zqAnnotQ() : zqCSQ(zqTypeAnnot) {}
  bool Read(zqQuarkReader& file) override;
  bool Write(zqQuarkWriter& file) const override;

  int32_t m_kind = 0;  ///< a zqAnnotKind
  int32_t m_objectNumber = 0;
  bool m_hidden = false;
  int32_t m_maxLength = 0;
  zqTmpStr<char> m_fullName;
  int32_t m_fieldGroup = 0;
  zqTmpStr<char> m_exportValue;
  zqTmpStr<wchar_t> m_shortDesc;
};

/// Any container. Its tag and keys are what a page built after this master gets.
class zqContainQ : public zqCSQ {
 public:
  zqContainQ(const char* tag, zqCSOType type) : zqCSQ(type), m_tag(tag) {}
  void GetTextString(zqTmpStr<char>& text) const override;
  void AppendTextString(zqTmpStr<char>& text) const override;
  void GetUnicodeString(zqTmpStr<wchar_t>& text) const override;
  void AppendUnicodeString(zqTmpStr<wchar_t>& text) const override;
  bool Read(zqQuarkReader& file) override;
  bool Write(zqQuarkWriter& file) const override;

  zqTmpStr<char> m_tag;
  uint16_t m_area = 0;
  std::array<zqTmpStr<wchar_t>, zqNumDirectKeys> m_directKeys;
};

/// An artifact: which kind it is, and the page edges it belongs to.
class zqArtifactQ : public zqContainQ {
 public:
  explicit zqArtifactQ(const char* tag) : zqContainQ(tag, zqTypeArtifact) {}
  bool Read(zqQuarkReader& file) override;
  bool Write(zqQuarkWriter& file) const override;

  zqArtType m_kind = zqArtNone;
  uint32_t m_edges = 0;
};

/// A paragraph, figure or table, with its layout.
class zqPlacementQ : public zqContainQ {
 public:
  using zqContainQ::zqContainQ;
  bool Read(zqQuarkReader& file) override;
  bool Write(zqQuarkWriter& file) const override;

  zqAlign m_vertAlign = zqAlignNone;
  zqAlign m_horzAlign = zqAlignNone;
  zqPlacement m_placement = zqPlaceNone;
  float m_leftMargin = 0;
  float m_rightMargin = 0;
  float m_spaceBefore = 0;
  float m_spaceAfter = 0;
  float m_indent = 0;
  float m_leading = 0;
  zqPoint m_point;  ///< only kept and written
};

/// A table cell: its spans, its borders, and whether it is a header.
class zqTableCellQ : public zqContainQ {
 public:
  explicit zqTableCellQ(const char* tag) : zqContainQ(tag, zqTypeTableCell) {}
  bool Read(zqQuarkReader& file) override;
  bool Write(zqQuarkWriter& file) const override;
  /// The place of a page side in m_borders, -1 for any other direction.
  static int32_t DirectionIndex(zqDirection side);

  bool m_header = false;
  int32_t m_rowSpan = 1;
  int32_t m_colSpan = 1;
  int32_t m_width = 0;
  int32_t m_height = 0;
  zqAlign m_vertAlign = zqAlignNone;
  zqAlign m_horzAlign = zqAlignNone;
  std::array<zqTableCell::Border, 4> m_borders;  ///< top, bottom, left, right
  zqColor m_background;
};
