/*
 * Runs the engine over small generated documents and reads the HTML report that it leaves in a
 * scratch folder. A test sets Worker::work to give paragraphs and figures chosen confidence
 * values, makes an EngineRun over an open document, converts, and calls SaveDoc before it looks at
 * the report. The options hold a pointer to the fixture's path buffer, which serves in both
 * directions: it names the wanted report beforehand, and its first character tells afterwards
 * whether there is one.
 */
#include <map>
#include <set>

#include "ks/common/tree_tools.h"
#include "model/diagram.h"
#include "tests/engine/engine_run.h"

namespace {

/// The texts that users see, in the order of the string table.
const std::vector<std::string>& Texts() {
  static const std::vector<std::string> texts = [] {
    std::map<std::string, std::string> byKey;
    std::ifstream file(SOURCE_DIR "/src/resources/texts.txt");
    for (std::string line; std::getline(file, line);) {
      // A line is a key, blanks and a text: KEY, two blanks and Some text give end 3 and text 5.
      // Without a blank, end is npos and the second search finds nothing either.
      const size_t end = line.find(' '), text = line.find_first_not_of(' ', end);
      if (end == line.npos || text == line.npos) continue;
      if (line.ends_with("\\n")) line.replace(line.size() - 2, 2, "\n");
      byKey[line.substr(0, end)] = line.substr(text);
    }
    std::vector<std::string> all;
    // Follows kStringKeys, so that an index from the engine picks the right text. A key without a
    // line in the file yields an empty text and shifts nothing.
    for (const char* key : kStringKeys) all.push_back(byKey[key]);
    return all;
  }();
  return texts;
}

class Report : public Engine {
 protected:
  void SetUp() override {
    Engine::SetUp();
    EngineRun::options.resourceProc = [](void*, int32_t index, char* text) {
      SL_SafeStrCpy(text, Texts()[static_cast<size_t>(index)].c_str());
    };
    // The path is percent-encoded already and must reach the links as it stands, while the name is
    // raw and has to be escaped for HTML.
    EngineRun::options.documentPath = "file:///docs/R%26D%20%3C1%3E.pdf";
    EngineRun::options.documentName = "R&D <1>.pdf";
    // Only the address is handed over; SetPath may fill the buffer later, also anew, without
    // touching the options.
    EngineRun::options.reportPath = path.data();
    SetPath("report.pro");
  }
  void SetPath(const std::string& name) { SL_SafeStrCpy(path.data(), folder.file(name).c_str()); }
  // The report is asked for as report.pro, yet written beside it with the ending htm.
  std::string Html() const { return bytesOf(folder.file("report.htm")); }

  ScratchFolder folder;
  std::array<char, kMessageSize> path{};
};

/// What stands in quotes behind each occurrence of the key.
std::vector<std::string> Quoted(const std::string& html, const std::string& key) {
  std::vector<std::string> values;
  for (size_t at = html.find(key); at != html.npos; at = html.find(key, at)) {
    at += key.size();
    values.push_back(html.substr(at, html.find('"', at) - at));
  }
  return values;
}

/// Every link within the report leads somewhere, and no place is named twice.
void ExpectSoundLinks(const std::string& html) {
  std::set<std::string> places;
  for (const std::string& place : Quoted(html, "name=\"")) EXPECT_TRUE(places.insert(place).second) << place;
  // Targets with Item= in them, such as #toolItem=Tx, are let off: no place of that name is asked
  // of the report.
  for (const std::string& to : Quoted(html, "HREF=\"#"))
    EXPECT_TRUE(to.find("Item=") != to.npos || places.contains(to)) << to;
}

void ExpectText(const std::string& html, const std::string& part) {
  EXPECT_NE(html.find(part), html.npos) << part << "\nis not in\n" << html;
}

TEST_F(Report, TellsWhatToCheckAndHowToMendIt) {
  // The second page, index 1, gets a stream that claims to be JBIG2 but holds just abc; the report
  // lists that page under Bad PDF.
  const OpenDocument document(Pages(5, 1, "<< /Length 3 /Filter /JBIG2Decode >> stream\nabc\nendstream"));
  Worker::work = [](Worker& worker, zqCSO* root) {
    if (!MakeParagraph(worker, root)) return false;
    if (worker.PassType() != zqPassStandardInitial) return true;
    auto& paragraph = static_cast<zqParagraph&>(*root->FirstKid());
    paragraph.CalculateBounds(true, -1);
    if (zqKS::PageIndex() == 0) worker.SetConfidence(paragraph, 60);
    if (zqKS::PageIndex() == 3) {
      // Two figures with confidence 90, high enough not to be listed. Only the one with empty text
      // counts as lacking it, hence the count of 1 and no advice on figures below.
      for (const wchar_t* text : {L"", L"a dog"}) {
        auto* const figure = new zqFigure();
        if (!paragraph.InsertAfter(figure)) return false;
        worker.SetConfidence(*figure, 90);
        figure->SetRect(*paragraph.GetRect(zqPathVisible), zqPathBoth);
        figure->SetDirectKey(zqKeyActualText, text, false);
        figure->AttachObxObject(ObxObj{}, false);
        figure->m_flags |= VylNodeKeepEmpty;
      }
    }
    return true;
  };
  EngineRun run(document.doc);
  ASSERT_TRUE(run.ConvertDoc(run.error, run.warning)) << run.error;
  ASSERT_TRUE(run.SaveDoc(run.error)) << run.error;
  EXPECT_EQ(folder.count(), 1u) << "only the report stays";
  EXPECT_NE(path[0], 0);
  const std::string html = Html();
  ExpectSoundLinks(html);
  ExpectText(html, "<A name=\"reportTop\">Add Tags Report for R&amp;D &lt;1&gt;.pdf</A>");
  ExpectText(
      html,
      "<A name=\"page0\">Page 1: </A><A HREF=\"#page1\">Next Page</A></P>\n<UL>\n<LI>Paragraphs to check.");
  ExpectText(html, "<LI><A HREF=\"file:///docs/R%26D%20%3C1%3E.pdf#page=1&amp;highlight=9,");
  ExpectText(html, "\">Medium confidence</A></LI>");
  ExpectText(html,
             "<A name=\"page1\">Page 2: </A><A HREF=\"#page0\">Previous Page</A></P>\n<UL>\n<LI>Bad PDF;");
  ExpectText(html, "#page=4&amp;highlight=");
  ExpectText(html, "Figures without it: 1.");
  ExpectText(html, "<H4>How To Fix Paragraph Tagging</H4>");
  EXPECT_EQ(html.find("How To Fix Figure"), html.npos);
}

TEST_F(Report, NamesAPageThatTheDocumentPassCannotMatch) {
  const OpenDocument document(Pages(3));
  Worker::work = [](Worker& worker, zqCSO* page) {
    if (!MakeParagraph(worker, page)) return false;
    if (worker.PassType() == zqPassStandardInitial)
      worker.SetConfidence(static_cast<zqParagraph&>(*page->FirstKid()), 60);
    // Store Paragraph Data runs ahead of Worker in the final pass, so the paragraph of page index
    // 1 is on record when it is dissolved. The document pass then retrieves a record without its
    // paragraph, and the warning names the page counted from one: [2].
    if (worker.PassType() != zqPassStandardFinal || zqKS::PageIndex() != 1) return true;
    return zqDissolve(page->FirstKid(), true);  // after the page has left a record of it
  };
  const std::string script =
      "start Standard Initial pass\n run Worker\nstart Standard Interactive pass\n run Worker\n"
      "start Standard Final pass\n run Store Paragraph Data\n run Worker\n"
      "start Standard Document pass\n run Remove Structure\n run Retrieve Paragraph Data\n";
  EngineRun run(document.doc, zqModeTag, 0x209, script.c_str());
  ASSERT_TRUE(run.ConvertDoc(run.error, run.warning) && run.SaveDoc(run.error)) << run.error;
  EXPECT_STREQ(
      run.warning,
      "Some pages were too difficult to be recognized in full. Check their figures, headings and lists. [2]");
  const std::string html = Html();
  ExpectSoundLinks(html);
  ExpectText(html.substr(0, html.find("</UL>")), std::string("<LI>") + run.warning + "</LI>");
}

TEST_F(Report, IsThereOnlyWhenThereIsSomethingToTell) {
  const struct {
    const char* name;
    uint16_t confidence;
    const char* path;
    int cancelAt;
    size_t files;
  } cases[] = {
      {"all is well", 85, "report.pro", -1, 0},         {"something to check", 84, "report.pro", -1, 1},
      {"the caller names it", 84, "report.htm", -1, 1}, {"stopped between pages", 84, "report.pro", 14, 0},
      {"no such folder", 84, "none/report.pro", -1, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const ScratchFolder own;
    SL_SafeStrCpy(path.data(), own.file(c.path).c_str());
    const OpenDocument document(Pages(3));
    Worker::work = [&](Worker& worker, zqCSO* root) {
      if (!MakeParagraph(worker, root)) return false;
      worker.SetConfidence(static_cast<zqParagraph&>(*root->FirstKid()), c.confidence);
      return true;
    };
    {
      EngineRun run(document.doc);
      run.cancelAt = c.cancelAt;
      // A missing folder does not fail the run: only the cancelled case may return false. The
      // report is then merely absent and the path emptied.
      EXPECT_EQ(run.ConvertPage(-1, run.error, run.warning) && run.SaveDoc(run.error), c.cancelAt < 0)
          << run.error;
    }
    EXPECT_EQ(own.count(), c.files);
    EXPECT_EQ(path[0] != 0, c.files > 0);
    if (c.files > 0) ExpectSoundLinks(bytesOf(own.file("report.htm")));
  }
}

TEST_F(Report, TakesOnePageForAWholeRun) {
  const OpenDocument document(Pages(3));
  Worker::work = [](Worker& worker, zqCSO* root) {
    if (!MakeParagraph(worker, root)) return false;
    worker.SetConfidence(static_cast<zqParagraph&>(*root->FirstKid()), 10);
    return true;
  };
  EngineRun run(document.doc);
  ASSERT_TRUE(run.ConvertPage(1, run.error, run.warning)) << run.error;
  ASSERT_TRUE(run.SaveDoc(run.error)) << run.error;
  // The heading carries the page's number in the document, index 1 as Page 2, but the place is
  // counted within the report and so is page0. With no neighbours there are no links.
  ExpectText(Html(), "<P><A name=\"page0\">Page 2: </A></P>");
}

TEST_F(Report, LinksItsPagesBothWaysAndListsTheLeastSureFirst) {
  const OpenDocument document(Pages(3));
  Worker::work = [](Worker& worker, zqCSO* root) {
    if (!MakeParagraph(worker, root)) return false;
    if (worker.PassType() != zqPassStandardInitial) return true;
    auto& paragraph = static_cast<zqParagraph&>(*root->FirstKid());
    // A source in brackets asks for a look, however sure it is.
    paragraph.SetConfidence(95, "[Guess]");
    // The middle page alone gets a second paragraph. It stands after the surer one, 20 behind 95,
    // so the report must sort to list it first.
    if (zqKS::PageIndex() != 1) return true;
    auto* const other = new zqParagraph("P", true);
    other->SetConfidence(20, "Worker");
    return paragraph.InsertAfter(other);
  };
  EngineRun run(document.doc);
  ASSERT_TRUE(run.ConvertDoc(run.error, run.warning) && run.SaveDoc(run.error)) << run.error;
  const std::string html = Html();
  ExpectSoundLinks(html);
  const size_t middle =
      html.find("Page 2: </A><A HREF=\"#page0\">Previous Page</A> | <A HREF=\"#page2\">Next Page</A></P>");
  const size_t last = html.find("Page 3: </A><A HREF=\"#page1\">Previous Page</A></P>");
  ASSERT_NE(middle, html.npos) << html;
  ASSERT_NE(last, html.npos) << html;
  // Both searches start at the second page's heading, and high must come before the third's, so
  // the two entries are known to be of one page. A missing entry gives npos and fails the
  // comparison.
  const size_t low = html.find(">Low confidence<", middle), high = html.find(">High confidence<", middle);
  EXPECT_TRUE(low < high && high < last) << html;
}

}  // namespace
