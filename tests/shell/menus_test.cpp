/*
 * Checks when three menu commands are enabled, how marks of finished work are kept and lost, and
 * where the report goes. Most documents are written as lists of PDF objects and opened in a view,
 * and enabled condenses the answers into three letters such as ynn. Marks are taken away by
 * notifications from the host, so the tests about them register the handlers first and unregister
 * them at the end.
 */
#include "shell/commands/menus.h"

#include <gtest/gtest.h>

#include "headless/viewer/viewer.h"
#include "host/tools.h"
#include "shell/commands/processed_docs.h"
#include "shell/commands/subscribers.h"
#include "shell/shell_atoms.h"
#include "tests/headless/written_pdf.h"

// When the commands are enabled: by what the document holds, and by what was done to it.

namespace {

/// The answers for tagging, finding fields and adding fields to the tags.
std::string enabled() {
  std::string answers;
  for (const char* const text : {"TGW", "FF", "AF"}) answers += ComputeMenuItemEnabled(text) != 0 ? 'y' : 'n';
  return answers;
}

class Menus : public testing::Test {
 protected:
  void SetUp() override {
    headless::installTables();
    RegisterShellAtoms();
  }
};

/// A document in the viewer.
struct Shown {
  explicit Shown(const std::vector<std::string>& objects) : document(objects) {
    headless::openView(document.doc);
  }
  // Runs before document is destroyed, so the view closes while its document still exists.
  ~Shown() { headless::closeView(headless::viewOf(document.doc)); }
  OpenDocument document;
};

const std::string kTagged = "/MarkInfo << /Marked true >> /StructTreeRoot << /K << /S /P /K 0 >> >> ";
const std::string kFonts = "/Resources << /Font << >> >>";

std::vector<std::string> withForm(const std::string& fields, std::vector<std::string> more) {
  // onePage takes the numbers 1 to 3, so the objects in more start at 4, as the references in the
  // tests expect.
  auto objects = onePage(kTagged + "/AcroForm << /Fields [" + fields + "] >>", kFonts);
  objects.insert(objects.end(), more.begin(), more.end());
  return objects;
}

/// Pages without fonts, in one list.
std::vector<std::string> longDocument(int pages) {
  std::vector<std::string> objects = {"<< /Type /Catalog /Pages 2 0 R >>", ""};
  std::string kids;
  for (int i = 0; i < pages; ++i) {
    kids += std::to_string(i + 3) + " 0 R ";
    objects.push_back("<< /Type /Page /Parent 2 0 R /MediaBox [0 0 9 9] >>");
  }
  // Filled in last, when the list of kids is complete: page i is object i + 3.
  objects[1] = "<< /Type /Pages /Kids [" + kids + "] /Count " + std::to_string(pages) + " >>";
  return objects;
}

TEST_F(Menus, AreEnabledByWhatTheDocumentHolds) {
  const std::string twoKids = "<< /T (a) /Kids [5 0 R 6 0 R] >>", kid = "<< /Parent 4 0 R >>";
  auto inherited = onePage();
  inherited[1] = "<< /Type /Pages /Kids [3 0 R] /Count 1 " + kFonts + " >>";
  // The first letter is y where there is no tag tree, the second where fonts are found. The search
  // for fonts gives up in a long document and answers yes: 50 pages without fonts give n, 150 give
  // y. Fields that are their own kids must not keep the search going for ever.
  const struct {
    const char* what;
    std::vector<std::string> objects;
    const char* answers;
  } cases[] = {
      {"no fonts", onePage(), "ynn"},
      {"fonts of the page tree", inherited, "yyn"},
      {"marked without tags", onePage("/MarkInfo << /Marked true >>", kFonts), "yyn"},
      {"marked by a name", onePage("/MarkInfo << /Marked /true >>", kFonts), "yyn"},
      {"one field with two kids", withForm("4 0 R", {twoKids, kid, kid}), "nyn"},
      {"a field that stands alone", withForm("4 0 R 7 0 R", {twoKids, kid, kid, "<< /T (b) >>"}), "nyy"},
      {"a field that is its own kid", withForm("4 0 R", {"<< /Kids [4 0 R] >>"}), "nyn"},
      {"a field that is its own kid twice", withForm("4 0 R", {"<< /Kids [4 0 R 4 0 R] >>"}), "nyn"},
      {"fields that are none", withForm("null 4 (x)", {}), "nyn"},
      {"50 pages without fonts", longDocument(50), "ynn"},
      {"150 pages without fonts", longDocument(150), "yyn"},
  };
  EXPECT_EQ(enabled(), "nnn") << "without a document";
  for (const auto& c : cases) {
    const Shown shown(c.objects);
    EXPECT_EQ(enabled(), c.answers) << c.what;
  }
}

TEST_F(Menus, AreDisabledWhileTheViewIsReflowed) {
  const Shown shown(onePage({}, kFonts));
  // The fonts alone would enable finding fields; an active reflow turns all three commands off.
  HostTableImpl<ReflowTable> table;
  table.provide(HostReflowIsActive, []() -> std::int32_t { return 1; });
  const HostTableSwap<ReflowTable> swap(table.slots());
  EXPECT_EQ(enabled(), "nnn");
}

TEST_F(Menus, RememberWhatWasDoneUntilTheDocumentChanges) {
  FormFieldsRegisterNotifications();
  {
    const Shown shown(withForm("4 0 R", {"<< /T (a) >>"}));
    const HostDoc doc = shown.document.doc;
    // Declared after shown, so the page is released before the document closes.
    const CSmartPDPage page(HostDocAcquirePage(doc, 0));
    ASSERT_EQ(enabled(), "nyy");
    NotifyClientsOfUpdate(doc, kFieldsFound, kFocusPage);
    EXPECT_EQ(enabled(), "nyy") << "one page is not the document";
    NotifyClientsOfUpdate(doc, kFieldsFound, kFocusDocument);
    EXPECT_EQ(enabled(), "nnn");
    // A changed page brings back finding fields, but not adding them to the tags: that takes a
    // change to the fields.
    headless::notify(kHostPageChanged, page.page);
    EXPECT_EQ(enabled(), "nyn");
    headless::notify(kHostPageFieldsChanged, page.page);
    EXPECT_EQ(enabled(), "nyy");
    NotifyClientsOfUpdate(doc, kTaggingSucceeded, kFocusDocument);
    EXPECT_EQ(enabled(), "nyn");
    headless::notify(kHostPageFieldChanged, nullptr, page.page);
    EXPECT_EQ(enabled(), "nyy");
    // Marked just before the document closes, while the handlers are still registered. The mark
    // must go with the document, so that the question about no document below gets no.
    AddDetectToTGWDocList(doc);
  }
  EXPECT_FALSE(IsDetectInTGWDocList(nullptr));
  FormFieldsUnregisterNotifications();
}

TEST_F(Menus, TellTheReportWhereTheDocumentLies) {
  const HostDoc letter = headless::openDocument(TEST_DATA "/letter.pdf");
  StructLibCallerOptions options{};
  char report[kMessageSize];
  EXPECT_TRUE(PrepareReportPath(letter, &options, report));
  EXPECT_STREQ(options.documentName, "letter.pdf");
  EXPECT_EQ(std::string(options.documentPath), "file://" TEST_DATA "/letter.pdf");
  // The page and the base of its links share a name and differ in the last three letters.
  const std::string place = report, base = options.reportPath;
  EXPECT_EQ(place.substr(place.size() - 4), ".htm");
  EXPECT_EQ(base.substr(0, base.size() - 3), place.substr(0, place.size() - 3));
  headless::closeDocument(letter);

  const OpenDocument unsaved(onePage());
  // options still holds the paths of the letter, so the call must clear reportPath even though it
  // fails.
  EXPECT_FALSE(PrepareReportPath(unsaved.doc, &options, report));
  EXPECT_STREQ(options.reportPath, "") << "its links would lead nowhere";
}

TEST_F(Menus, EditingMakesTheHostTakeTheMarksAway) {
  const Shown shown(longDocument(3));
  const HostDoc doc = shown.document.doc;
  const CSmartPDPage page(HostDocAcquirePage(doc, 0)), second(HostDocAcquirePage(doc, 1));
  ObxObj field{}, later{};
  // The edits must run in this order: field and later are captured by reference and get their
  // widgets before other edits use them. A new link costs no mark, changes to widgets cost the
  // order mark, and changes to contents or pages cost the detect mark.
  const std::pair<std::function<void()>, const char*> edits[] = {
      {[&] { HostPageCreateAnnot(page.page, -1, name("Link"), nullptr); }, "detect order"},
      {[&] { field = HostPageCreateAnnot(page.page, -1, name("Widget"), nullptr); }, "detect "},
      {[&] { later = HostPageCreateAnnot(second.page, -1, name("Widget"), nullptr); }, "detect "},
      {[&] { HostAnnotNotifyChanged(later, name("Rect"), 0); }, "detect "},
      {[&] { HostAnnotNotifyChanged(field, name("Rect"), 0); }, "detect "},
      {[&] { HostPageRemoveAnnot(page.page, field); }, "detect "},
      {[&] { HostPageNotifyContentsChanged(page.page, 0); }, "order"},
      {[&] { HostDocDeletePages(doc, 2, 2, nullptr, nullptr); }, "order"},
  };
  FormFieldsRegisterNotifications();
  for (const auto& [edit, left] : edits) {
    // Both marks are set anew in each round, since the edit before may have taken one away.
    AddDetectAndOrderToTGWDocList(doc);
    edit();
    EXPECT_EQ(
        std::string(IsDetectInTGWDocList(doc) ? "detect " : "") + (IsOrderInTGWDocList(doc) ? "order" : ""),
        left);
  }
  FormFieldsUnregisterNotifications();
}

}  // namespace
