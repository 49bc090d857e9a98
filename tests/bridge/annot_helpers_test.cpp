#include "bridge/annot_helpers.h"

#include "host/object_read.h"
#include "tests/bridge/tagged_pdf.h"

namespace {

TEST(Annotations, ThatDrawPageContent) {
  struct Case {
    const char* annot;
    bool content, text;
  };
  for (const Case& test :
       {Case{"/AP << /N 8 0 R >> /F 4", true, true}, Case{"/AP << /N 8 0 R >> /F 2", false, false},
        Case{"/AP << /N 8 0 R >>", false, false}, Case{"/AP << /N << /On 8 0 R >> >> /F 4", true, false},
        Case{"/AP << /D 8 0 R >> /F 4", false, false}, Case{"/AP 5 /F 4", false, false}}) {
    SCOPED_TRACE(test.annot);
    const TaggedPdf pdf(
        {{7, std::string("<< /Type /Annot /Subtype /Widget /Rect [0 0 9 9] ") + test.annot + " >>"},
         {8,
          "<< /Subtype /Form /BBox [0 0 9 9] /Resources << /Font << >> >> /Length 0 >> "
          "stream\n\nendstream"}});
    EXPECT_EQ(PDAnnotIsPageContentAnnotation(pdf.object(7)), test.content);
    EXPECT_EQ(PDAnnotIsPageContentAnnotWithTextFace(pdf.object(7)), test.text);
  }
}

TEST(Annotations, LeadToDestinations) {
  struct Case {
    const char* link;
    std::int32_t top;  ///< of the view, 0 for no destination
  };
  for (const Case& test :
       {Case{"/Subtype /Link /Dest [4 0 R /FitH 70]", 70},
        Case{"/Subtype /Link /A << /S /GoTo /D [4 0 R /XYZ 5 60 0] >>", 60},
        Case{"/Subtype /Link /A << /S /URI /URI (x) >>", 0}, Case{"/Subtype /Text /Dest [4 0 R /FitH 70]", 0},
        Case{"/Subtype /Link /Dest /Old", 50}, Case{"/Subtype /Link /Dest /New", 40},
        Case{"/Subtype /Link /Dest /None", 0}, Case{"/Subtype /Link /Dest [4 0 R /FitR 10 20 30 45]", 45},
        Case{"/Subtype /Link /Dest [4 0 R /Fit]", 100}}) {
    SCOPED_TRACE(test.link);
    const TaggedPdf pdf({{1,
                          "<< /Type /Catalog /Pages 2 0 R /Dests << /Old [4 0 R /FitBH 50] >> "
                          "/Names << /Dests << /Names [(New) [4 0 R /FitH 40]] >> >> >>"},
                         {4, "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 200 100] >>"},
                         {7, std::string("<< /Type /Annot /Rect [0 0 9 9] ") + test.link + " >>"}});
    ObxObj destination;
    ASSERT_EQ(PDAnnotGetDestination(pdf.object(7), &destination), test.top != 0);
    if (test.top == 0) {
      EXPECT_TRUE(isNull(destination));
      continue;
    }
    std::int32_t page = 0;
    HostRect view;
    NamedDestGetDestInfo(destination, &page, &view);
    EXPECT_EQ(page, 1);
    EXPECT_EQ(view.top, test.top * kHostFixedOne);
  }
}

TEST(Annotations, AreToldFromOtherObjects) {
  const TaggedPdf pdf({{8, "<< /Subtype (Link) >>"}});
  EXPECT_TRUE(ObxObjIsValidAnnot(pdf.object(7)));
  EXPECT_FALSE(ObxObjIsValidAnnot(pdf.object(5)));
  EXPECT_FALSE(ObxObjIsValidAnnot(HostObjNewNull()));
  EXPECT_EQ(ObxAnnotGetType(pdf.object(7)), name("Link"));
  EXPECT_EQ(ObxAnnotGetType(pdf.object(8)), kHostNoAtom);
  EXPECT_TRUE(ObxObjRefdInStructure(pdf.object(7)));
  EXPECT_FALSE(ObxObjRefdInStructure(pdf.object(8)));
}

}  // namespace
