/*
 * Loads a page of a test document and turns its elements and annotations into objects. The
 * constructor acquires the areas of the session and turnTo puts a page in place; object() then
 * picks a class by the kind of element, fills it and looks up its optional content. If either step
 * fails the result is null and not a half-filled object. streamObject and pageShowing write the
 * PDF source for such pages.
 */
#pragma once
#include <memory>

#include "model/annot.h"
#include "model/container.h"
#include "model/form_xobj.h"
#include "model/graphic.h"
#include "model/image.h"
#include "model/object.h"
#include "tests/pdfio/open_run.h"

/// A page of a document while it is loaded: its elements and annotations become objects as in a run.
class ImportPage : public OpenRun<zqPDFData> {
 public:
  // A negative index acquires the areas but no page. Until turnTo is called content stays null, so
  // object() must not be asked for an index before that.
  template <class Source>
  explicit ImportPage(const Source& source, std::int32_t index = 0) : OpenRun<zqPDFData>(source) {
    zqProcessSession::AcquireAreas();
    if (index >= 0) turnTo(index);
  }
  ~ImportPage() override { zqProcessSession::ReleaseAreas(); }

  void turnTo(std::int32_t index) {
    if (m_window != nullptr) m_session->m_page.ReleaseWindow(m_window->m_pageIndex);
    m_session->m_page.AcquireWindow(index, "");
    m_window = m_session->m_page.SetCurrentWindow(index);
    SetPageAspects(index, true);
    // The content is taken from the page just acquired, so the page has to be assigned first. From
    // here on, indexes given to object() count the elements of this page.
    page = CSmartPDPage(HostDocAcquirePage(m_doc, index));
    content = HostPageAcquireContent(page.page, hostExtension);
  }

  /// A path, image, shading or form; null when it is refused or is something else.
  std::unique_ptr<zqCSO> object(HostElem element) {
    switch (HostElemGetType(element)) {
      case kHostElemPath: {
        // The types are tested as bits, so one mask covers several kinds of line. A path that fits
        // neither mask, such as a triangle, becomes a plain zqGraphic.
        const zqCSOType type = GetPathType(element, false);
        const bool line = (type & (zqTypeHorizontalLine | zqTypeVerticalLine | zqTypeGraphicLine)) != 0;
        const bool rect = (type & (zqTypeRect | zqTypeParallelogram)) != 0;
        std::unique_ptr<zqGraphic> made;
        if (line) made = std::make_unique<zqGraphicLine>(type, false);
        if (rect) made = std::make_unique<zqGraphicRect>(type, false);
        if (!made) made = std::make_unique<zqGraphic>(type, false);
        return kept(std::move(made), VylCntPath, element,
                    [&](zqGraphic* g) { return GetGraphicData(g, element); });
      }
      case kHostElemImage:
      case kHostElemShading: {
        const bool shading = HostElemGetType(element) == kHostElemShading;
        return kept(std::make_unique<zqImage>(false), shading ? VylCntShading : VylCntImage, element,
                    [&](zqImage* image) { return GetImageData(image, shading, element); });
      }
      case kHostElemForm:
        return kept(std::make_unique<zqFormXObj>(false), VylCntXObject, element,
                    [&](zqFormXObj* form) { return GetXFormData(form, element); });
      default:
        return nullptr;
    }
  }
  std::unique_ptr<zqCSO> object(std::int32_t index) { return object(HostContentGetElem(content, index)); }

  /// Null when it is refused.
  std::unique_ptr<zqAnnot> annot(ObxObj dict, VylCntType kind) {
    auto made = std::make_unique<zqAnnot>(false);
    made->AttachObxObject(dict, false);
    return GetAnnotData(made.get(), dict, kind) ? std::move(made) : nullptr;
  }

  CSmartPDPage page;
  HostContent content = nullptr;

 private:
  // Optional content is looked up only once fill has succeeded. The object is handed over after
  // both have worked; otherwise it is destroyed here.
  template <class T, class Fill>
  std::unique_ptr<zqCSO> kept(std::unique_ptr<T> made, VylCntType kind, HostElem element, Fill&& fill) {
    return fill(made.get()) && GetOptionalContent(made.get(), element, kind) ? std::move(made) : nullptr;
  }
};

// The length counts the data alone, without the line break before endstream: "ab" gives 2. Entries
// come without their surrounding brackets.
inline std::string streamObject(const std::string& data, const std::string& entries = {}) {
  return "<< " + entries + " /Length " + std::to_string(data.size()) + " >>\nstream\n" + data + "\nendstream";
}

/// One page with this content, which is object 4; more objects follow from 5 on.
inline std::vector<std::string> pageShowing(const std::string& content, const std::string& entries = {},
                                            const std::vector<std::string>& more = {}, int width = 612,
                                            int height = 792) {
  // The content must stay first because the page refers to it as 4 0 R; more[0] is then 5 0 R.
  std::vector<std::string> objects{streamObject(content)};
  objects.insert(objects.end(), more.begin(), more.end());
  return pageOf(width, height, objects, "/Contents 4 0 R " + entries);
}
