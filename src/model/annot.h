#pragma once
#include <cstdint>
#include <memory>

#include "model/container.h"
#include "model/quad_points.h"

class zqTableCell;

enum zqAnnotKind : int32_t {
  zqAnnotUnderline = 0,  ///< also highlights and squiggles
  zqAnnotStrikeOut = 1,
  zqAnnotLink = 2,
  zqAnnotNote = 3,
  zqAnnotText = 4,
  zqAnnotCaret = 5,
  zqAnnotCircle = 6,
  zqAnnotPushButton = 7,  ///< from here to the combo box: the widgets of form fields
  zqAnnotCheckBox = 8,
  zqAnnotRadioButton = 9,
  zqAnnotTextField = 10,
  zqAnnotSignature = 11,
  zqAnnotListBox = 12,
  zqAnnotComboBox = 13,
  zqAnnotUnknown = 14,
};

/// An annotation of the page: a link, a note, a markup of text, or a widget of a form field.
///
/// Page import reads it and writes its changes back. Links and notes find their text in the course of the
/// analysis; widgets get a short description, the name that a screen reader speaks, from the labels around
/// them.
class zqAnnot : public zqCSO, public virtual zqModifiableData, public zqQuadPoints {
 public:
  explicit zqAnnot(bool created);
  /// A copy has a description of its own.
  zqAnnot(const zqAnnot& other);
  ~zqAnnot() override;
  zqAnnot& operator=(const zqAnnot& other);

  bool GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) override;
  bool NeedToSynchronize() const override { return WasModified(); }
  const char* Nickname() const override { return "Annot"; }
  bool NeedsOBJR() const override { return true; }
  bool AllowedKids(uint32_t) const override { return false; }
  void SetModified(bool modified) override;

  const char* SubTypeName() const;
  bool IsWidget() const { return m_kind >= zqAnnotPushButton && m_kind <= zqAnnotComboBox; }
  /// The widgets of one field share the short description of the first.
  void SetHierarchy(zqAnnot* first) { m_shortDesc = first->m_shortDesc; }

  /// Whether one of the quadrilaterals holds the point.
  bool ContainsPoint(const zqPoint& point) const;

  /// Describes the fields of the table cell or form field around this widget; true when there is none. depth
  /// is how many enclosing containers may add their titles. False when the cell has no place in its table.
  bool GenerateShortDesc(int32_t depth);
  bool GenerateTableCellSD(zqTmpStr<wchar_t>& text, int32_t depth);
  bool GenerateFieldSD(zqTmpStr<wchar_t>& text, int32_t depth);
  static void AppendHeaderDesc(zqTmpStr<wchar_t>& text, zqTableCell* cell, const wchar_t* label,
                               int32_t index);
  static void SetParentShortDesc(zqCSO* object, zqTmpStr<wchar_t>& text, int32_t depth);
  static void SetAnnotsShortDesc(zqContainer* container, const zqTmpStr<wchar_t>& text);

  struct ShortDesc {
    zqTmpStr<wchar_t> text;
    bool fromDocument = false;  ///< the author gave it; it stays
  };
  static constexpr int32_t kMultiLine = 0x7FFFFFFF;

  zqAnnotKind m_kind = zqAnnotUnknown;
  int32_t m_objectNumber = 0;
  int32_t m_maxLength = 0;  ///< of a text field: kMultiLine, or below 0 for so many cells of a comb
  zqTmpStr<char> m_fullName;
  int32_t m_fieldGroup = 0;  ///< the same for all widgets of a field, 0 none
  zqTmpStr<char> m_exportValue;
  std::shared_ptr<ShortDesc> m_shortDesc;  ///< never null
  bool m_exportValueChanged = false;
  bool m_hasExportValue = false;
  bool m_hidden = false;
};
