#include "bridge/page_content.h"

#include "bridge/page_marks.h"
#include "bridge/struct_state.h"
#include "host/object_read.h"
#include "tests/bridge/tagged_pdf.h"

namespace {

CSmartPDPage pageOf(const OpenDocument& pdf, std::int32_t index = 0) {
  return CSmartPDPage(HostDocAcquirePage(pdf.doc, index));
}

std::string contentsOf(const OpenDocument& pdf, int page = 3) {
  return headless::decodedData(headless::toLibrary(entry(pdf.object(page), "Contents")));
}

/// The page's own content as elements, and a new content that is written in its place.
struct Rewriting {
  explicit Rewriting(const OpenDocument& pdf, std::int32_t index = 0) : page(pageOf(pdf, index)) {
    EXPECT_TRUE(PDPageAcquirePDEPage(page.page, &before, false, nullptr));
    EXPECT_TRUE(PDPageAcquirePDEPage(page.page, &after, true, nullptr));
  }
  ~Rewriting() {
    PDPageFreePDEContent(page.page, before.content);
    PDPageFreePDEContent(page.page, after.content);
  }
  CSmartPDPage page;
  _t_VylPDEPage before, after;
};

TEST(PageContent, ElementsUnderOneClipShareItsMarkedSequence) {
  const TaggedPdf pdf(
      {{5, TaggedPdf::stream("q 0 0 50 50 re W n 1 w 0 0 m 9 9 l S 0 5 m 9 5 l S 5 0 m 5 9 l S Q "
                             "q 0 0 60 60 re W n 2 w 1 1 m 8 8 l S Q 3 w 2 2 m 7 7 l S")}});
  Rewriting page(pdf);
  const std::int32_t count = HostContentGetNumElems(page.before.content);
  ASSERT_EQ(count, 5);
  HostClip last = nullptr, marked = nullptr;
  std::vector<HostClip> made;
  for (std::int32_t i = 0; i < count; ++i) {
    const HostElem element = HostContentGetElem(page.before.content, i);
    const HostElem added = PDEContentAddElemAndClip(page.after.content, element, true,
                                                    HostElemGetClip(element), last, marked, true);
    EXPECT_EQ(added, HostContentGetElem(page.after.content, i));
    made.push_back(HostElemGetClip(added));
  }
  EXPECT_EQ(marked, nullptr);  // the last one has no clip
  EXPECT_EQ(made[0], made[1]);
  EXPECT_EQ(made[0], made[2]);
  EXPECT_NE(made[0], made[3]);
  EXPECT_EQ(made[4], nullptr);
  ASSERT_EQ(HostClipGetNumElems(made[0]), 1);
  EXPECT_EQ(HostContainerGetTag(HostClipGetElem(made[0], 0)), name("Clip"));

  ASSERT_TRUE(PDPageSetFromPDEPage(page.page.page, page.after));
  const std::string text = contentsOf(pdf);
  EXPECT_NE(text.find("50 50 re"), std::string::npos) << text;
  EXPECT_NE(text.find("60 60 re"), std::string::npos) << text;
}

TEST(PageContent, AClipThatWasPlainBeforeIsMarkedWhenAsked) {
  const TaggedPdf pdf({{5, TaggedPdf::stream("q 0 0 50 50 re W n 0 0 m 9 9 l S 0 5 m 9 5 l S Q")}});
  Rewriting page(pdf);
  HostClip last = nullptr, marked = nullptr;
  HostElem added = nullptr;
  for (std::int32_t i = 0; i < 2; ++i) {
    const HostElem element = HostContentGetElem(page.before.content, i);
    added = PDEContentAddElemAndClip(page.after.content, element, true, HostElemGetClip(element), last,
                                     marked, i == 1);
    EXPECT_NE(HostElemGetClip(added), nullptr);
  }
  ASSERT_NE(marked, nullptr);
  EXPECT_EQ(HostElemGetClip(added), marked);
  HostElemRelease(marked);
}

TEST(PageContent, AFailedWriteLeavesThePage) {
  const TaggedPdf pdf;
  const std::string before = contentsOf(pdf);
  Rewriting page(pdf);
  HostTableImpl<ContentWriteTable> failing(hostSlots<ContentWriteTable>);
  failing.provide(HostContentToObj, [](HostContent, std::uint32_t, std::int32_t, std::int32_t, HostObjDoc,
                                       const HostFilters*, ObxObj*, ObxObj*) { HostErrorRaise(7); });
  {
    const HostTableSwap<ContentWriteTable> swap(failing.slots());
    EXPECT_FALSE(PDPageSetFromPDEPage(page.page.page, page.after));
  }
  EXPECT_EQ(contentsOf(pdf), before);
  EXPECT_FALSE(HostDictKnown(pdf.object(3), name("Resources")));
  EXPECT_TRUE(PDPageSetFromPDEPage(page.page.page, page.after));
  EXPECT_EQ(contentsOf(pdf).find("Tj"), std::string::npos);
}

TEST(PageContent, AnUnreadablePageIsNotAcquired) {
  const TaggedPdf pdf({{5, "<< /Length 3 /Filter /NoSuchFilter >> stream\nabc\nendstream"}});
  _t_VylPDEPage page;
  EXPECT_FALSE(PDPageAcquirePDEPage(pageOf(pdf).page, &page, false, nullptr));
  EXPECT_EQ(page.content, nullptr);
  EXPECT_TRUE(isNull(page.page));
}

TEST(PageContent, FiltersOfTheFirstStream) {
  struct Case {
    const char* filter;
    std::vector<const char*> names;
  };
  for (const Case& test :
       {Case{"/FlateDecode", {"FlateDecode"}}, Case{"[/ASCIIHexDecode]", {"ASCIIHexDecode"}},
        Case{"[/ASCIIHexDecode /FlateDecode /LZWDecode]", {"ASCIIHexDecode", "FlateDecode"}}, Case{"5", {}},
        Case{"null", {}}}) {
    SCOPED_TRACE(test.filter);
    const TaggedPdf pdf(
        {{3, "<< /Type /Page /Parent 2 0 R /Contents [16 0 R 5 0 R] >>"},
         {16, std::string("<< /Length 0 /Filter ") + test.filter + " >> stream\n\nendstream"}});
    _t_VylPDEPage page;
    const CSmartPDPage held = pageOf(pdf);
    ASSERT_TRUE(PDPageAcquirePDEPage(held.page, &page, true, nullptr));
    ASSERT_EQ(page.filterCount, static_cast<std::int32_t>(test.names.size()));
    for (std::size_t i = 0; i < test.names.size(); ++i) EXPECT_EQ(page.filters[i], name(test.names[i]));
    PDPageFreePDEContent(held.page, page.content);
  }
}

TEST(PageContent, ACallersContentStaysTheCallers) {
  const TaggedPdf pdf;
  static HostContent own;
  own = HostContentNew();
  zqStructLibProcessCallbacks callbacks{};
  callbacks.pageContent = [](HostPage, void*) { return own; };
  _t_VylPDEPage page;
  const CSmartPDPage held = pageOf(pdf);
  ASSERT_TRUE(PDPageAcquirePDEPage(held.page, &page, false, &callbacks));
  ASSERT_EQ(page.content, own);
  PDPageFreePDEContent(held.page, page.content);
  EXPECT_EQ(HostContentGetNumElems(own), 0);  // still there
  HostElemRelease(own);
}

TEST(PageContent, ContainersByTheirNumber) {
  const TaggedPdf pdf(
      {{5, TaggedPdf::stream("/Sect BMC /P <</MCID 4>> BDC 0 0 m 9 9 l S EMC EMC "
                             "/P <</MCID 2>> BDC 0 0 m 9 9 l S EMC /P <</MCID 2>> BDC EMC")}});
  Rewriting page(pdf);
  const HostContent content = page.before.content;
  EXPECT_EQ(PDEContentFindPDSMCPos(content, 2), 1);
  EXPECT_EQ(PDEContentFindPDSMCPos(content, 4), -1);  // inside another
  EXPECT_EQ(PDEContentFindPDSMCPos(content, -1), -1);
  const HostElem inner = PDEContentFindMCIDContainer(content, HostObjNewInteger(pdf.store(), 0, 4));
  EXPECT_EQ(PDSMCGetMCID(inner), 4);

  PDEStructState state;
  EXPECT_FALSE(state.AddPDSMC(HostContentGetElem(content, 0)));
  EXPECT_TRUE(state.AddPDSMC(HostContentGetElem(content, 1)));
  EXPECT_TRUE(state.AddPDSMC(HostContentGetElem(content, 2)));
  EXPECT_EQ(state.GetPDSMC(2), HostContentGetElem(content, 1));  // the first stays
  EXPECT_EQ(state.GetPDSMC(4), nullptr);
  EXPECT_TRUE(PDEContentClear(content));
  EXPECT_EQ(HostContentGetNumElems(content), 0);
}

TEST(PageMarks, TellWhetherEveryPageWasWritten) {
  const TaggedPdf pdf({{4, "<< /Type /Page /Parent 2 0 R /PieceInfo << /Other << /Private 1 >> >> >>"}});
  const HostAtom key = SL_Atoms::Tagwright_K;
  const auto mark = [&](std::int32_t page, ObxObj revision) {
    const CSmartPDPage held = pageOf(pdf, page);
    PDPageUpdatePieceInfoLastModified(held.page, key);
    PDPageUpdatePieceInfoPrivate(held.page, key, revision);
  };
  const auto integer = [&](std::int32_t value) { return HostObjNewInteger(pdf.store(), 0, value); };
  ObxObj roles;
  HostStructTreeRootCreateRoleMap(pdf.object(10), &roles);

  std::uint32_t revision = 1;
  mark(0, integer(7000));
  EXPECT_FALSE(PDDocPreviouslyProcessed(pdf.doc, revision));  // one page is missing
  EXPECT_EQ(revision, 0u);
  for (const ObxObj other : {integer(0), HostObjNewFixed(pdf.store(), 0, 7000 * kHostFixedOne)}) {
    mark(1, other);
    EXPECT_FALSE(PDDocPreviouslyProcessed(pdf.doc, revision));
  }
  mark(1, integer(7000));
  EXPECT_TRUE(PDDocPreviouslyProcessed(pdf.doc, revision));
  EXPECT_EQ(revision, 7000u);

  const ObxObj info = PDPageGetPieceInfo(pageOf(pdf).page, key, false);
  EXPECT_TRUE(hostString(entry(info, "LastModified")).value_or("").starts_with("D:2"));
  EXPECT_TRUE(HostObjEqual(PDPageRemovePieceInfo(pageOf(pdf, 0).page, key), info));
  EXPECT_FALSE(HostDictKnown(pdf.object(3), name("PieceInfo")));
  PDPageRemovePieceInfo(pageOf(pdf, 1).page, key);
  EXPECT_TRUE(HostDictKnown(entry(pdf.object(4), "PieceInfo"), name("Other")));  // not ours
  EXPECT_TRUE(isNull(PDPageRemovePieceInfo(pageOf(pdf, 1).page, key)));
}

}  // namespace
