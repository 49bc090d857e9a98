#pragma once
#include <string>
#include <vector>

#include "fonts/font_lib.h"
#include "model/page.h"
#include "model/page_element.h"
#include "model/text_run.h"
#include "tests/pdfio/import_page.h"

/// The text of a document's pages, read page by page: each run of the page becomes a text run of its own.
class TextImport : public OpenRun<zqPDFData> {
 public:
  template <class Source>
  explicit TextImport(const Source& source)
      : OpenRun<zqPDFData>(source), page((zqProcessSession::AcquireAreas(), new zqPage(true))) {
    FontedTextDocInitEx(m_doc, &m_fontData, nullptr);
    m_fontError = 0;
  }
  ~TextImport() override {
    Leave();
    zqCSO::Delete(page, true);
    m_session->m_doc.ClearPDEFonts();
    m_session->m_doc.ClearFontCache(false);
    FontedTextDocFinish(m_doc, m_fontData);
    zqProcessSession::ReleaseAreas();
  }

  /// Answers whether all text could be read.
  bool Load(int32_t number = 0) {
    Leave();
    SetPageAspects(number, false);
    m_session->m_page.AcquireWindow(number, "");
    m_window = m_session->m_page.SetCurrentWindow(number);
    ForgetHandles();
    m_hostPage = HostDocAcquirePage(m_doc, number);
    bool sound = Read(HostPageAcquireContent(m_hostPage, hostExtension)) && InitializeFontSpaceWidths();
    for (zqTextRun* run : runs) sound &= GetTextSpaceWidth(run);
    return sound;
  }

  /// Writes the page from its elements, with the fonts that were made for it.
  void Write() {
    EXPECT_TRUE(WriteToUnicodeStreams());
    ObxObj stream{}, resources{};
    HostContentToObj(HostPageAcquireContent(m_hostPage, hostExtension), 0, 0, 0, m_objDoc, nullptr, &stream,
                     &resources);
    const ObxObj dict = HostPageGetObj(m_hostPage);
    HostDictPut(dict, SL_Atoms::Contents_K, stream);
    HostDictPut(dict, SL_Atoms::Resources_K, resources);
    std::vector<HostAtom> names;
    const ObxObj fonts = entry(resources, "Font");
    HostObjEnum(
        fonts,
        [](ObxObj key, ObxObj, void* data) -> HostBool {
          static_cast<std::vector<HostAtom>*>(data)->push_back(HostObjGetName(key));
          return 1;
        },
        &names);
    for (const HostAtom font : names) {
      zqFontAttrsStruct sought;
      sought.fontDict = HostDictGet(fonts, font);
      if (const auto* known = m_session->m_doc.CheckFontCache(m_session->m_doc.CheckFontCache(&sought)))
        HostDictPut(fonts, font, known->editDict);
    }
    HostPageReleaseContent(m_hostPage, hostExtension);
  }

  std::wstring Text() const {
    zqTmpStr<wchar_t> text;
    page->GetUnicodeString(text);
    return std::wstring(text, static_cast<size_t>(text.length()));
  }
  /// Where the characters stand that can be seen.
  std::vector<zqRect> Letters() const {
    std::vector<zqRect> letters;
    for (const zqTextRun* run : runs)
      for (int32_t i = 0; i < run->m_contentChars; ++i)
        letters.push_back(run->m_charRects[run->m_leadBlanks + i]);
    return letters;
  }

  zqPage* const page;
  std::vector<zqTextRun*> runs;

 private:
  void Leave() {
    if (m_hostPage == nullptr) return;
    while (zqCSO* kid = page->FirstKid(true)) zqCSO::Delete(kid, true);
    runs.clear();
    m_session->m_page.ReleaseWindow(m_page);
    HostPageRelease(m_hostPage);
    m_hostPage = nullptr;
  }
  bool Read(HostContent content) {
    bool sound = true;
    for (int32_t i = 0; i < HostContentGetNumElems(content); ++i) {
      const HostElem element = HostContentGetElem(content, i);
      const int32_t kind = HostElemGetType(element);
      if (kind == kHostElemContainer && HostContainerGetContent(element) != nullptr)
        sound &= Read(HostContainerGetContent(element));
      if (kind != kHostElemText) continue;
      for (int32_t k = 0, count = HostTextElemGetNumRuns(element); k < count; ++k) {
        auto* run = new zqTextRun(false);
        run->m_contentKind = VylCntText;
        // An edit that adds or empties a run renumbers the others of its element.
        auto* const covered = new VylPDEObj(element, k, k, VylPDERuns);
        if (k == 0) {
          HostElemSetClientData(element, hostExtension, SL_Atoms::PDETextRef_K,
                                reinterpret_cast<std::uintptr_t>(covered));
        } else {
          runs.back()->m_element->SetPageSibling(covered);
        }
        run->AttachPDEObject(covered, false);
        page->AddToBack(run);
        runs.push_back(run);
        const int32_t first = HostTextElemGetCharOffset(element, k);
        sound &= GetTextRunData(run, element, k, first, first + HostTextElemGetRunNumChars(element, k) - 1);
      }
    }
    return sound;
  }

  HostPage m_hostPage = nullptr;
};
