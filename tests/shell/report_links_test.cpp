/*
 * Shows a report in the panel and follows links in it as a reader would, checking which ones are
 * handled and what they change in the viewer. Links can choose a tool, run a menu item, call a
 * registered procedure, or open a document and highlight part of a page. The fixture sets up the
 * panel and its notifications before it opens a document of two pages, and then shows a report.
 * Because panel, views and wrappers refer to one another, several tests close them in unusual
 * orders.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include "headless/files.h"
#include "shell/commands/processed_docs.h"
#include "shell/report/host_views.h"
#include "shell/report/link_url.h"
#include "shell/report/report_panel.h"
#include "shell/shell_atoms.h"
#include "shell/support/platform.h"
#include "tests/shell/shown_documents.h"

// The report panel and what its links do, and do not do.

namespace {

class ReportLinks : public testing::Test {
 protected:
  void SetUp() override {
    headless::installTables();
    RegisterShellAtoms();
    gHandle = ::dlopen(BINARY_DIR "/lib/tagwright.so", RTLD_NOW);
    mdInit();
    AccLogViewerPanelInit(TGW_Atoms::RecognitionReport_K, nullptr, nullptr);
    FormFieldsRegisterNotifications();
    // Opened after the panel and the notifications are set up, so that the new document's view
    // gets the panel.
    file_.emplace(folder_.file("d.pdf"), pagesWith({kWords, kWords}));
    std::ofstream(report_) << "<html>";
    AccLogViewerPanelShow(report_.c_str());
    ASSERT_EQ(user_.reports.size(), 1u);
  }
  void TearDown() override {
    // Undone roughly in reverse: documents and views go before the notifications and the panel
    // that watch them, and the library is closed near the end.
    file_.reset();
    headless::closeAllViews();
    FormFieldsUnregisterNotifications();
    AccLogViewerPanelDestroy();
    headless::forgetPanels();
    headless::forgetStrings();
    ::dlclose(std::exchange(gHandle, nullptr));
    mdSetLocaleDependentResourceHandle(nullptr);
  }

  HostPanelViewRec& panel() { return file_->view->panels.front(); }
  bool follow(const std::string& link) { return headless::follow(panel().content, link); }
  /// Such as "1: 10 100 20 360": the page, and the rectangles from its top left corner.
  static std::string shown(HostViewDoc view) {
    // The viewer counts pages from 0 while the links count from 1, so "page=2" is shown as "1:".
    std::string text = std::to_string(view->pages.page) + ":";
    for (const HostDeviceRect& one : view->pages.highlights)
      for (const std::int32_t edge : {one.left, one.top, one.right, one.bottom})
        text += " " + std::to_string(edge);
    return text;
  }

  const ScratchFolder folder_;
  // Built from the folder, which therefore has to be declared before it.
  const std::string report_ = folder_.file("r.htm");
  NotingUser user_;
  // Optional because the document can be opened only once SetUp has prepared the host.
  std::optional<ShownFile> file_;
};

TEST_F(ReportLinks, StartOnlyWhatAReportNames) {
  const HostMenuItem close = HostMenuItemNew("Close", "Close", nullptr, 0, 0, 0, nullptr, nullptr);
  // Fails the test if a link runs it. The plus sign turns the lambda into a plain function
  // pointer, which the cast needs.
  HostMenuItemSetExecuteProc(close, reinterpret_cast<HostCallback>(+[](void*) { ADD_FAILURE() << "closed"; }),
                             nullptr);
  HostMenuAddItem(HostMenubarFindMenu(HostAppGetMenubar(), "Accessibility"), close, 0);
  HostMenuItemRelease(close);
  // The count may have begun in an earlier test, so differences are compared.
  const int before = headless::editorOpenings();
  // The rows build on each other, since tool and count carry over from the row before. "Hand" and
  // "Close" are accepted as links but start nothing. With an address before the "#", or with the
  // item not in first place, the link is not handled here.
  const struct {
    const char* link;
    bool handled;
    int openings;
    const char* tool;
  } cases[] = {
      {"#toolItem=Sig", true, 0, "Sig"},
      {"#toolItem=Hand", true, 0, "Sig"},
      {"http://a/r.htm#toolItem=Tx", false, 0, "Sig"},
      {"#toolItem=CheckBox", true, 0, "CheckBox"},
      {"#menuItem=VSEditor", true, 1, "CheckBox"},
      {"#menuItem=Close", true, 1, "CheckBox"},
      {"#menuItem=", true, 1, "CheckBox"},
      {"http://a/r.htm#menuItem=VSEditor", false, 1, "CheckBox"},
      {"#a&menuItem=VSEditor", false, 1, "CheckBox"},
      {"#badPage", false, 1, "CheckBox"},
      {"FILE:///d.pdf#page=1&highlight=1,2,3,4", false, 1, "CheckBox"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(follow(c.link), c.handled) << c.link;
    EXPECT_EQ(headless::editorOpenings() - before, c.openings) << c.link;
    EXPECT_STREQ(headless::activeTool()->name, c.tool) << c.link;
  }
  headless::forgetMenus();
}

TEST_F(ReportLinks, CallRegisteredProcedures) {
  std::string calls;
  // Writes through its first argument, the data given at registration.
  const AccLogCallback note = [](void* log, char* instance) {
    *static_cast<std::string*>(log) += instance != nullptr ? instance : "(none)";
  };
  // A name that nobody registered still counts as handled.
  EXPECT_TRUE(follow("#callback=tgwAlert"));
  EXPECT_FALSE(AccLogViewerPanelRegisterCallback("tgwAlert", nullptr, nullptr));
  // Registered without data, then again with it. The second must replace the first, as calling the
  // first would write through null.
  AccLogViewerPanelRegisterCallback("tgwAlert", note, nullptr);
  AccLogViewerPanelRegisterCallback("tgwAlert", note, &calls);
  // The instance runs from the first "=" to the end, so "a=b" arrives whole. "tgw" is merely the
  // beginning of a registered name and must not match.
  for (const char* const link : {"#callback=tgwAlert&instance=a=b", "#callback=tgwAlert", "#callback=tgw"})
    EXPECT_TRUE(follow(link));
  EXPECT_TRUE(AccLogViewerPanelUnregisterCallback("tgwAlert"));
  follow("#callback=tgwAlert");
  EXPECT_EQ(calls, "a=b(none)");
}

TEST_F(ReportLinks, APageLinkSwitchesItsHighlightOnAndOff) {
  // The steps share one view. The first five lack a usable page or highlight and change nothing.
  // The numbers are left, right, top, bottom measured from below; on a page 400 high, 300 and 40
  // become 100 and 360. Following the same link again removes the highlight, a third time restores
  // it, and a different one replaces it.
  const std::pair<const char*, const char*> steps[] = {
      {"d.pdf", "0:"},
      {"d.pdf#page=2", "0:"},
      {"d.pdf#&highlight=1,2,3,4page=2", "0:"},
      {"d.pdf#page=-99999999999&highlight=1,2,3,4", "0:"},
      {"d.pdf#page=3&highlight=1,2,3,4", "0:"},
      {"d.PDF#page=2&highlight=10,20,300,40", "1: 10 100 20 360"},
      {"d.pdf#page=2&highlight=10,20,300,40", "1:"},
      {"d.pdf#page=2&highlight=10,20,300,40", "1: 10 100 20 360"},
      {"d.pdf#page=2&highlight=1,2,400,399", "1: 1 0 2 1"},
  };
  for (const auto& [link, expected] : steps) {
    EXPECT_TRUE(follow(link)) << link;
    EXPECT_EQ(shown(file_->view), expected) << link;
  }
  AccLogViewerPanelShow(report_.c_str());
  EXPECT_EQ(shown(file_->view), "1:") << "a new report begins without a highlight";
  // Pages taken for highlighting have been given back.
  EXPECT_EQ(file_->doc->pages[1]->references, 0);
}

TEST_F(ReportLinks, AReflowedDocumentIsHighlightedAtTheNextClick) {
  file_->view->pages.zoom = kHostZoomReflowed;
  follow("d.pdf#page=1&highlight=1,2,400,399");
  // The refused click must not count as switching on; otherwise the same link would switch off at
  // the next click instead of highlighting.
  EXPECT_EQ(user_.told, std::vector<std::string>{"To highlight area, reflow must be turned off."});
  EXPECT_EQ(shown(file_->view), "0:");
  file_->view->pages.zoom = 0;
  follow("d.pdf#page=1&highlight=1,2,400,399");
  EXPECT_EQ(shown(file_->view), "0: 1 0 2 1");
}

TEST_F(ReportLinks, ALinkOpensItsDocumentWhichMayCloseAgain) {
  // A "#" in a file name has to be written as "%23" in a link, or the name would end there.
  std::ofstream(folder_.file("a#b.pdf")) << pagesWith({kWords});
  const ShownFile other(folder_.file("other.pdf"), pagesWith({kWords}));
  EXPECT_TRUE(follow("missing.pdf#page=1&highlight=0,9,9,0"));
  // A document that cannot be found leaves the active view as it was, though the link counts as
  // handled.
  EXPECT_EQ(headless::activeView(), other.view);
  EXPECT_TRUE(follow("file://LocalHost" + folder_.file("a%23b.pdf#page=1&highlight=0,9,9,0")));
  EXPECT_EQ(headless::activeView()->doc->path, folder_.file("a#b.pdf"));
  // Top 9 and bottom 0 from below become 391 and 400 from above.
  EXPECT_EQ(shown(headless::activeView()), "0: 0 391 9 400");

  // The view that holds the highlight goes away while the panel may still remember it.
  headless::closeView(headless::activeView());
  headless::openView(file_->doc);
  AccLogViewerPanelShow(report_.c_str());  // has no highlight to clear in what is gone
  follow("d.pdf#page=1&highlight=0,9,9,0");
  EXPECT_EQ(shown(file_->view), "0: 0 391 9 400");
}

TEST_F(ReportLinks, ThePanelEndsWithItsViewInEitherOrder) {
  const auto offered = [&] {
    // The handler stores its procedures under a general type, so this one is cast back to its real
    // signature before the call.
    return reinterpret_cast<HostBool (*)(HostViewDoc)>(panel().handler->canShowForDoc)(file_->view);
  };
  // A missing report brings a warning, but the panel stays visible and available.
  AccLogViewerPanelShow(folder_.file("none.htm").c_str());
  EXPECT_EQ(user_.icons, std::vector<std::int32_t>{kHostAlertWarning});
  EXPECT_TRUE(panel().content->visible);
  EXPECT_TRUE(offered());

  CQVHTMLView wrapper;
  wrapper.Attach(panel().content);
  wrapper.Select(true);
  EXPECT_TRUE(wrapper.IsSelected());
  // The panel and the wrapper both wait for the view's end. Turning the list round lets them hear
  // of it in the opposite order.
  std::reverse(panel().content->whenDestroyed.begin(), panel().content->whenDestroyed.end());
  // The pointer is cleared along with the view, so nothing here can reach the destroyed content.
  headless::destroyView(std::exchange(panel().content, nullptr));
  EXPECT_FALSE(offered());
  EXPECT_FALSE(wrapper.IsSelected());
  EXPECT_EQ(wrapper.GetParent(), nullptr);
  AccLogViewerPanelShow(report_.c_str());
  // Still the single report from SetUp: without a view nothing more is shown.
  EXPECT_EQ(user_.reports.size(), 1u);
}

TEST_F(ReportLinks, EdgesBeyondTheFixedPointRangeSaturate) {
  CHighlightInfo target;
  // The order is left, right, top, bottom. 32768 no longer fits the fixed-point type and is held
  // at INT32_MAX, while 32767 and -32767 are converted exactly.
  target.SetHighlightRect("-32768,32768,-32767,32767");
  EXPECT_EQ(std::tie(target.rect.left, target.rect.right, target.rect.top, target.rect.bottom),
            std::tuple(INT32_MIN, INT32_MAX, -32767 * kHostFixedOne, 32767 * kHostFixedOne));
}

}  // namespace
