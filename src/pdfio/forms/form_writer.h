#pragma once
#include <optional>
#include <vector>

#include "foundation/list.h"
#include "pdfio/forms/field_fonts.h"
#include "pdfio/forms/field_names.h"
#include "pdfio/forms/form_export.h"
#include "run/callbacks.h"

/// The form writer: turns the permitted fields of a form page into fields and widgets of the document, and
/// puts the page's widgets into the form's order. The engine makes one for each page, after the pass.
///
/// New widgets draw nothing until they are filled in. Each leaves its object number in its field's m_source.
/// A page is written completely or keeps the annotations that it had; host errors are recorded, not passed
/// on.
class zqAddFormPDF final : public zqExpFormPDF {
 public:
  /// made hears of each new widget, with a pointer to its handle. names are those that the document's fields
  /// have (field_names.h); without them only this page's widgets and the top of the field tree are looked at.
  explicit zqAddFormPDF(zqAnnotationProc made = nullptr, void* data = nullptr, zqList* names = nullptr,
                        zqTextFontType font = zqFieldFontHelvetica)
      : m_made(made), m_data(data), m_names(names != nullptr ? *names : m_ownNames), m_fontType(font) {}

  bool ProcessList(zqFormPage& page, zqFormProcessMode mode, HostPage hostPage) override;
  /// Opens the file, writes the fields and saves it.
  bool ProcessList(zqFormPage& page, const char* pdfPath, int32_t pageNumber) override;

 private:
  /// The radio group whose buttons are being written.
  struct RadioGroup {
    const zqFormObject* group;
    ObxObj field, kids;
  };

  bool ProcessListInternal(HostDoc document, int32_t pageNumber, zqFormProcessMode mode);
  void ProcessPageCoords(HostDoc document, int32_t pageNumber);
  void ProcessStaticRefs();
  bool ProcessAnnotRefs(HostPage page);
  void AddField(ObxObj field);
  void AddWidget(HostPage page, ObxObj widget, zqFormObject& field);
  void TakeBack();
  void SendNotifications() const;

  // The dictionaries, in form_widgets.cpp.
  ObxObj GenerateTextAnnot(zqStringField& field);
  RadioGroup GenerateRadioGroup(zqFormGroup& group);
  ObxObj GenerateToggleAnnot(zqToggleField& toggle, const RadioGroup* radio);
  ObxObj NewWidget(const zqRect& rect, ObxObj appearances) const;
  void NameField(ObxObj field, const char* type, zqNamedFormObject& object);
  void SetFieldFont(ObxObj field, zqTextFontType type);
  ObxObj ButtonAppearance(const zqToggleField& toggle, bool down, bool on);
  ObxObj XObject(const zqRect& box, std::string_view content) const;
  ObxObj RectObj(const zqRect& rect) const;

  zqAnnotationProc m_made;
  void* m_data;
  zqList m_ownNames{zqListByName | zqListDuplicates};
  zqList& m_names;
  zqFieldNamer m_namer{m_names};
  zqTextFontType m_fontType;
  zqFieldFonts m_fonts;

  HostObjDoc m_objDoc = nullptr;
  zqObjectMaker m_make;
  ObxObj m_pageDict{}, m_form{}, m_fields{}, m_annots{};
  // The page as it lies in the file, in points.
  float m_width = 0, m_height = 0, m_left = 0, m_bottom = 0;
  int32_t m_quarterTurns = 0;  // clockwise

  std::vector<ObxObj> m_newFields;
  std::vector<std::pair<ObxObj, zqFormObject*>> m_newWidgets;
};
