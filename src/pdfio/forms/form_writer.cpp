/*
 * Writes the permitted fields of a form page into a PDF page, as one step that succeeds or is
 * undone. Both ProcessList functions set m_page and lead to ProcessListInternal, which measures
 * the page, finds or makes the form's containers, generates fields and widgets, and then puts the
 * widgets in order. Each new object is recorded in m_newFields or m_newWidgets, from which
 * TakeBack undoes a failure and SendNotifications reports a success. Host calls run inside
 * HostGuarded, so their errors end there.
 */
#include "pdfio/forms/form_writer.h"

#include <algorithm>

#include "host/object_read.h"
#include "host/page_holder.h"
#include "model/forms/form_iter.h"
#include "pdfio/forms/widget_order.h"
#include "pdfio/pdf_base.h"
#include "run/quor_utils.h"

namespace {

/// Those that may be written.
std::vector<zqFormObject*> Permitted(const zqFormObject& root, uint32_t kinds) {
  std::vector<zqFormObject*> objects = zqFormObjects(root, kinds);
  std::erase_if(objects, [](const zqFormObject* object) { return !object->m_permitted; });
  return objects;
}

constexpr uint32_t kWritten = zqFormRadioGroups | zqFormStrings | zqFormToggles;

}  // namespace

bool zqAddFormPDF::ProcessList(zqFormPage& page, zqFormProcessMode mode, HostPage hostPage) {
  m_page = &page;
  HostDoc document = nullptr;
  int32_t pageNumber = 0;
  return HostGuarded([&] {
           document = HostPageGetDoc(hostPage);
           pageNumber = HostPageGetNumber(hostPage);
         }) &&
         document != nullptr && ProcessListInternal(document, pageNumber, mode);
}

bool zqAddFormPDF::ProcessList(zqFormPage& page, const char* pdfPath, int32_t pageNumber) {
  QuorUtils::ClearQuorvelError();
  int32_t error = 0;
  HostDoc document = QuorUtils::Open(pdfPath, &error);
  if (document == nullptr) return false;
  m_page = &page;
  // A failed run is not saved, so the file on disk stays as it was.
  const bool saved = ProcessListInternal(document, pageNumber, zqFormProcessFields) &&
                     QuorUtils::Save(document, pdfPath, nullptr, nullptr, nullptr, nullptr);
  // Close comes first in the condition so that the document is closed even when writing or saving
  // failed.
  return QuorUtils::Close(document) && saved;
}

bool zqAddFormPDF::ProcessListInternal(HostDoc document, int32_t pageNumber, zqFormProcessMode mode) {
  // With nothing to write the page is left untouched, its order included, and that is a success.
  if (Permitted(*m_page, kWritten).empty()) return true;
  // The type is an index into the font array, which has zqFieldFontCount places.
  if (m_fontType < 0 || m_fontType >= zqFieldFontCount) return false;
  // Fonts and handles of an earlier run may belong to another document.
  m_fonts = {};
  m_newFields.clear();
  m_newWidgets.clear();
  // Stays false if a host error or a missing page ends the block early.
  bool written = false;
  HostGuarded([&] {
    const CSmartPDPage page(HostDocAcquirePage(document, pageNumber));
    if (page.page == nullptr) return;
    m_objDoc = HostDocGetObjDoc(document);
    m_make = zqObjectMaker(m_objDoc);
    m_pageDict = HostPageGetObj(page.page);
    if (mode == zqFormProcessFields) {
      ProcessPageCoords(document, pageNumber);
      ProcessStaticRefs();
    }
    written = mode == zqFormProcessOrder || ProcessAnnotRefs(page.page);
  });
  // The ordering comes after the writing because only then do the new fields have their m_source.
  // In order mode both lists are empty, and TakeBack changes nothing.
  if (!written || !OrderAnnotsRefs(*m_page, m_pageDict)) {
    TakeBack();
    return false;
  }
  // Told last, so that nobody hears of a widget that is then taken back.
  SendNotifications();
  return true;
}

void zqAddFormPDF::ProcessPageCoords(HostDoc document, int32_t pageNumber) {
  // The very box, turn and scale with which the page was read.
  zqPDFBase read;
  read.m_doc = document;
  read.SetPageAspects(pageNumber, false);
  const auto points = [](HostFixed value) { return static_cast<float>(value) / kHostFixedOne; };
  m_left = points(read.m_pageBox.left);
  m_bottom = points(read.m_pageBox.bottom);
  m_width = points(read.m_pageBox.right) - m_left;
  m_height = points(read.m_pageBox.top) - m_bottom;
  m_factor = points(read.m_factor);
  // A turn of 270 gives 3. Other values count as upright, which keeps the index for RectObj and
  // XObject within 0 to 3.
  m_quarterTurns =
      read.m_rotation == 90 || read.m_rotation == 180 || read.m_rotation == 270 ? read.m_rotation / 90 : 0;
  // Form coordinates grow downward, so y is measured upward from the bottom edge of the page.
  PushTransformCoord(m_page->m_rect.left, m_page->m_rect.bottom);
}

void zqAddFormPDF::ProcessStaticRefs() {
  // The order matters, as Fields is looked up in the form found here. Entries that are missing are
  // made, so later steps can add to them without asking.
  m_form = m_make.Ensure(HostObjDocGetRoot(m_objDoc), "AcroForm", kHostDict);
  m_fields = m_make.Ensure(m_form, "Fields", kHostArray);
  m_annots = m_make.Ensure(m_pageDict, "Annots", kHostArray);
}

bool zqAddFormPDF::ProcessAnnotRefs(HostPage page) {
  // A list from the caller is taken as filled. Only the writer's own has to be filled here, before
  // the first new name is made.
  if (&m_names == &m_ownNames &&
      !(EnterWidgetNames(m_names, m_annots) && EnterTopFieldNames(m_names, m_objDoc)))
    return false;
  std::optional<RadioGroup> radio;
  for (zqFormObject* object : Permitted(*m_page, kWritten)) {
    if (object->IsOfType(zqFormRadioGroups)) {
      if (Permitted(*object, zqFormRadioButtons).empty()) continue;  // it only gathers old buttons
      radio = GenerateRadioGroup(static_cast<zqFormGroup&>(*object));
      AddField(radio->field);
    } else if (object->IsOfType(zqFormRadioButtons)) {
      // A button must follow the group it belongs to. Otherwise the whole page fails and is taken
      // back.
      if (!radio || radio->group != object->AscNodeOfType(zqFormRadioGroups)) return false;
      const ObxObj widget = GenerateToggleAnnot(static_cast<zqToggleField&>(*object), &*radio);
      // Added only now, because GenerateToggleAnnot counts the kids to name the button's state.
      m_make.AddArrayObj(radio->kids, widget);
      AddWidget(page, widget, *object);
    } else {
      const ObxObj widget = object->IsOfType(zqFormStrings)
                                ? GenerateTextAnnot(static_cast<zqStringField&>(*object))
                                : GenerateToggleAnnot(static_cast<zqToggleField&>(*object), nullptr);
      AddField(widget);
      AddWidget(page, widget, *object);
    }
  }
  return true;
}

void zqAddFormPDF::AddField(ObxObj field) {
  // Recorded before it is added, so that TakeBack knows of it even if the host fails in between.
  // AddWidget keeps the same order.
  m_newFields.push_back(field);
  m_make.AddArrayObj(m_fields, field);
}

void zqAddFormPDF::AddWidget(HostPage page, ObxObj widget, zqFormObject& field) {
  m_newWidgets.emplace_back(widget, &field);
  HostPageAddAnnot(page, kHostAnnotLast, HostAnnotFromObj(widget));
  field.m_source = static_cast<uint32_t>(HostObjGetID(widget));
}

void zqAddFormPDF::TakeBack() {
  // One guard for each removal, so that an error in one does not keep the others from being
  // undone.
  for (const ObxObj field : m_newFields) HostGuarded([&] { HostArrayRemove(m_fields, field); });
  for (const auto& made : m_newWidgets) {
    // Annots is read from the page again, so the removal works on the array that the page has now.
    HostGuarded([&] { HostArrayRemove(m_make.GetDictObj(m_pageDict, "Annots"), made.first); });
    made.second->m_source = 0;
  }
}

void zqAddFormPDF::SendNotifications() const {
  if (m_made == nullptr) return;
  for (const auto& made : m_newWidgets) {
    // An error from one call does not keep the rest from being told. The pointer leads to a local
    // handle and is good only during the call.
    HostGuarded([&] {
      ObxObj annot = HostAnnotFromObj(made.first);
      m_made(m_data, &annot);
    });
  }
}
