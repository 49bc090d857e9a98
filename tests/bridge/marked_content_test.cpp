#include "bridge/marked_content_manager.h"
#include "bridge/stream_parser.h"
#include "host/object_read.h"
#include "tests/bridge/tagged_pdf.h"

namespace {

/// Each marked content with a number: tag, entry and what it holds, "..." when it does not end.
std::string marksOf(const StreamObj& stream) {
  std::string all;
  const std::string& text = stream.Text();
  for (const MCCTokenObj& mark : stream.MarkedContent()) {
    all += text.substr(mark.offset, mark.tagEnd - mark.offset) + " " +
           text.substr(mark.pairOffset, mark.pairEnd - mark.pairOffset) + "[" +
           (mark.closing == 0 ? "..." : text.substr(mark.end, mark.closing - mark.end)) + "]";
  }
  return all;
}

TEST(MarkedContent, IsFoundInTheTextOfAStream) {
  struct Case {
    const char *text, *marks;
  };
  for (const Case& test : {
           Case{"/P <</MCID 3>> BDC (Hi) Tj EMC", "/P /MCID 3[ (Hi) Tj ]"},
           Case{"/P<</Lang(en)/MCID  12>>BDC((a) EMC)Tj EMC", "/P /MCID  12[((a) EMC)Tj ]"},
           Case{"/P <</MCID 1>> BDC (\\) EMC) Tj % EMC\n<45> Tj EMC",
                "/P /MCID 1[ (\\) EMC) Tj % EMC\n<45> Tj ]"},
           Case{"/Artifact <</ID 3 /Type /Page>> BDC EMC /Span <</Lang (en)>> BDC EMC", "/Artifact /ID 3[ ]"},
           Case{"/OC /oc1 BDC /P <</MCID 0>> BDC /Artifact BMC EMC n EMC EMC EMC",
                "/P /MCID 0[ /Artifact BMC EMC n ]"},
           Case{"/P <</A <</MCID 5>> /B [/MCID 6] /MCID 1 /ID 7>> BDC n", "/P /MCID 1[...]"},
           Case{"/P <</MCID 99999999999>> BDC EMC /P <</MCID -1>> BDC EMC /P <</MCID (1)>> BDC EMC", ""},
           Case{"/P <</MCID 1>> DP /P <</MCID 2>> n BDC EMC <</MCID 3>> BDC EMC", ""},
           Case{"BI /W 9 ID \x01 EI \x80( /P <</MCID 1>> BDC \x02\nEI /P <</MCID 2>> BDC BT (\x90) Tj EMC",
                "/P /MCID 2[ BT (\x90) Tj ]"},
           Case{"/P <</MCID 1>> BDC BI ID x EI (\x80\x81) Tj EMC", "/P /MCID 1[ BI ID x EI (\x80\x81) Tj ]"},
       })
    EXPECT_EQ(marksOf(StreamObj(test.text)), test.marks) << test.text;
}

TEST(MarkedContent, JoinsOnlyWhatFollowsAtOnce) {
  struct Case {
    const char *before, *after;  ///< null: refused
  };
  for (const Case& test : {
           Case{"/P <</MCID 1>> BDC a EMC /P <</MCID 2>> BDC b EMC n", "/P <</MCID 1>> BDC a b EMC n"},
           Case{"/P <</MCID 1>> BDC (a)EMC/P<</MCID 2>>BDC(b)' EMC", "/P <</MCID 1>> BDC (a) (b)' EMC"},
           Case{"/P <</MCID 1>> BDC a EMC 1 0 0 rg /P <</MCID 2>> BDC b EMC", nullptr},
           Case{"/P <</MCID 2>> BDC b EMC /P <</MCID 1>> BDC a EMC", nullptr},
           Case{"/P <</MCID 1>> BDC a /P <</MCID 2>> BDC b EMC EMC", nullptr},
           Case{"/P <</MCID 1>> BDC a EMC /P <</MCID 2>> BDC b", nullptr},
       }) {
    StreamObj stream(test.before);
    EXPECT_EQ(stream.Combine(*stream.Find(1), *stream.Find(2)), test.after != nullptr);
    EXPECT_EQ(stream.Text(), test.after != nullptr ? test.after : test.before);
    EXPECT_EQ(marksOf(stream), marksOf(StreamObj(stream.Text())));
  }
}

TEST(MarkedContent, OfArtifactsLosesItsNumbersInPlace) {
  StreamObj stream(
      "/Artifact <</ID 3 /Type /Page>> BDC EMC /Artifactx <</ID 3>> BDC EMC /P <</MCID 3>> BDC EMC");
  stream.RemoveArtifactIDs();
  EXPECT_EQ(stream.Text(),
            "/Artifact <<      /Type /Page>> BDC EMC /Artifactx <</ID 3>> BDC EMC /P <</MCID 3>> BDC EMC");
  stream.m_changed = false;
  stream.RemoveArtifactIDs();
  EXPECT_FALSE(stream.m_changed);
}

TEST(MarkedContent, NamesAreWrittenAsNames) {
  EXPECT_EQ(StreamName("Body Text/1#\xE4"), "/Body#20Text#2F1#23#E4");
}

struct ThreeStreams : TaggedPdf {
  ThreeStreams()
      : TaggedPdf({{3, "<< /Type /Page /Parent 2 0 R /Contents [16 0 R 17 0 R 18 0 R] >>"},
                   {16, stream("/P <</MCID 0>> BDC EMC ")},
                   {17, stream("/P <</MCID 5>> BDC n EMC /P <</MCID 6>> BDC n EMC ")},
                   {18, stream("/P <</MCID 7>> BDC EMC ")}}) {}
  std::string text(int index) const {
    return headless::decodedData(headless::toLibrary(HostArrayGet(entry(object(3), "Contents"), index)));
  }
};

TEST(MarkedContentManager, ReplacesOnlyTheStreamThatChanged) {
  const ThreeStreams pdf;
  MarkedContentManager content(pdf.doc);
  content.ProcessPageStreams(0);
  content.RenamePDSMC(5, "/Note");
  content.RenamePDSMC(5, "/Span");
  content.RenamePDSMC(99, "/Lost");
  EXPECT_EQ(content.GetPCOrderForMCID(6), 28);
  EXPECT_EQ(content.GetPCOrderForMCID(99), -1);
  EXPECT_FALSE(content.CombinePDSMCs(6, 7));  // neighbours, but of two streams
  content.ProcessPageStreams(1);              // writes the page that it leaves
  const ObxObj contents = entry(pdf.object(3), "Contents");
  ASSERT_EQ(HostArrayGetLength(contents), 3);
  EXPECT_TRUE(HostObjEqual(HostArrayGet(contents, 0), pdf.object(16)));
  EXPECT_TRUE(HostObjEqual(HostArrayGet(contents, 2), pdf.object(18)));
  EXPECT_EQ(pdf.text(1), "/Span <</MCID 5>> BDC n EMC /P <</MCID 6>> BDC n EMC ");
}

TEST(MarkedContentManager, KeepsTrackThroughOneEditAfterAnother) {
  const TaggedPdf pdf(
      {{3, "<< /Type /Page /Parent 2 0 R /Contents 16 0 R >>"},
       {16, TaggedPdf::stream("/P <</MCID 3>> BDC BT a ET EMC /P <</MCID 4>> BDC BT b ET EMC "
                              "/P <</Lang (en) /MCID  12>> BDC c EMC /P <</MCID 5>> BDC d EMC")}});
  MarkedContentManager content(pdf.doc);
  content.ProcessPageStreams(0);
  content.RenamePDSMC(3, "/Span");
  EXPECT_EQ(content.GetPCOrderForMCID(4), 34);
  EXPECT_FALSE(content.CombinePDSMCs(3, 3));
  EXPECT_FALSE(content.CombinePDSMCs(3, 99));
  EXPECT_FALSE(content.JoinPDSMCs(4, 12));  // whose language is its own
  EXPECT_TRUE(content.JoinPDSMCs(3, 4));
  EXPECT_TRUE(content.CombinePDSMCs(12, 5));  // whose end is that of the text
  content.ReplacePDSMC(12, "/Artifact", "/Type /Pagination");
  content.RenamePDSMC(3, "/H");
  for (const int32_t gone : {4, 5, 12, 0, -1}) EXPECT_EQ(content.GetPCOrderForMCID(gone), -1) << gone;
  content.Write();
  EXPECT_EQ(headless::decodedData(headless::toLibrary(entry(pdf.object(3), "Contents"))),
            "/H <</MCID 3>> BDC BT a ET BT b ET EMC /Artifact <</Lang (en) /Type /Pagination>> BDC c d EMC");
}

TEST(MarkedContentManager, LeavesContentThatSomebodyElseWrote) {
  const ThreeStreams pdf;
  MarkedContentManager content(pdf.doc);
  content.ProcessPageStreams(0);
  content.RenamePDSMC(5, "/Note");
  HostDictPut(pdf.object(3), name("Contents"), pdf.object(18));
  content.ProcessPageStreams(0);
  EXPECT_EQ(content.GetPCOrderForMCID(5), -1);
  EXPECT_EQ(content.GetPCOrderForMCID(7), 0);
  EXPECT_TRUE(HostObjEqual(entry(pdf.object(3), "Contents"), pdf.object(18)));
  content.RenamePDSMC(7, "/Note");
  content.Write();
  EXPECT_EQ(headless::decodedData(headless::toLibrary(entry(pdf.object(3), "Contents"))),
            "/Note <</MCID 7>> BDC EMC ");
}

}  // namespace
