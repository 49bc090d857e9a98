/*
 * Drives the dialog classes and list helpers against an in-memory host, where the tests play the
 * user by sending events. The fixture opens a dialog on a shared desk; a test wraps it in a
 * NameDialog or adds items to it, then reads the desk, the items or the log. The callbacks of
 * NameDialog write to that log, so one string comparison shows both which ran and in what order.
 * After each test the desk must be empty, and it is reset for the next.
 */
#include "headless/viewer/dialogs.h"

#include <gtest/gtest.h>

#include "headless/install.h"
#include "headless/viewer/viewer.h"
#include "host/frame.h"
#include "shell/dialogs/dialog.h"
#include "shell/dialogs/wdg_utils.h"
#include "shell/support/host_text.h"

using namespace WdgUtils;
using headless::addItem;

namespace {

std::string edges(const WdgRect& r) {
  return std::to_string(r.left) + " " + std::to_string(r.top) + " " + std::to_string(r.right) + " " +
         std::to_string(r.bottom);
}

/// Asks for a name, and takes no empty one.
class NameDialog : public CQuorWdgDialog {
 public:
  static constexpr std::int32_t kName = 10;
  // Starting comes last, because the callbacks use log_ and preferred_, which must be set before
  // the host can call them. The object is made with new and not deleted by the tests: the end of
  // the dialog deletes it, which shows as "deleted " in the log.
  NameDialog(IWdgDialog dialog, std::string& log, WdgRect preferred = {})
      : CQuorWdgDialog(nullptr), log_(log), preferred_(preferred) {
    for (const std::int32_t id : {kWdgOKItem, kWdgHelpItem, kName})
      addItem(dialog, id, "Wdg Button Type", {});
    headless::startDialog(dialog, hostProc<InitProc>().entry, static_cast<BaseWdgDialog*>(this));
  }
  ~NameDialog() override { log_ += "deleted "; }

  void InitItems() override { SetContextHelpID("names"); }
  void DestroyItems() override { log_ += "destroyed "; }
  bool Validate() override { return !Item(kName)->text.empty(); }
  void Save() override { log_ += "saved "; }
  WdgRect GetPrefBounds() override { return preferred_; }
  void SetPrefBounds(const WdgRect& bounds) override { log_ += "at " + edges(bounds) + " "; }
  IWdgItem Item(std::int32_t id) { return WdgDialogGetItem(Handle(), id); }

 private:
  std::string& log_;
  const WdgRect preferred_;
};

class Dialogs : public testing::Test {
 protected:
  Dialogs() { headless::installTables(); }
  // A test that ended its dialog itself leaves the desk empty, and dialog_ must then not be
  // destroyed again. The desk outlives the fixture, so anything left on it would reach the next
  // test.
  void TearDown() override {
    if (!desk_.dialogs.empty()) wdg(WdgDialogDestroy)(dialog_);
    EXPECT_TRUE(desk_.dialogs.empty() && desk_.windows.empty());
    EXPECT_EQ(desk_.modalDialogs, 0);
    desk_ = {};
  }

  headless::DialogDesk& desk_ = headless::dialogDesk();
  const IWdgDialog dialog_ = headless::newDialog(0, {0, 0, 200, 100});
  std::string log_;
};

TEST_F(Dialogs, StayOpenUntilWhatIsEnteredIsValid) {
  NameDialog& names = *new NameDialog(dialog_, log_);
  ASSERT_EQ(desk_.windows.size(), 1u);
  EXPECT_EQ(desk_.windows[0]->flags, 0x8A000000);
  // The item is looked up when the step runs. The id is captured by value because the parameter of
  // press is gone by then.
  const auto press = [&](std::int32_t id) {
    return [&, id] { headless::sendNotify(names.Item(id), kWdgUserChanged); };
  };
  // The first OK meets an empty name, so Validate keeps the dialog open and nothing is saved. The
  // help button and the help key each ask for "names", and the drag logs the bounds. With a name
  // entered, the second OK ends the modal loop, so the last step must not be reached.
  dialog_->script = {press(kWdgOKItem),
                     press(kWdgHelpItem),
                     [&] {
                       headless::sendTrack(dialog_, {kWdgKeyAction, kWdgHelpKey});
                     },
                     [&] {
                       headless::sendTrack(dialog_, {kWdgKeyAction, 1});
                     },
                     [&] { headless::sendNotify(dialog_, kWdgMovedByDrag); },
                     [&] { names.Item(NameDialog::kName)->text = u"Ann"; },
                     press(kWdgOKItem),
                     [] { ADD_FAILURE() << "the dialog is still open"; }};
  EXPECT_EQ(names.DisplayAsModal(), kWdgOKItem);
  EXPECT_EQ(desk_.help, (std::vector<std::string>{"names", "names"}));
  WdgItemDestroy(names.Item(kWdgHelpItem));  // a button may go before its dialog
  WdgDialogDestroy(dialog_);
  EXPECT_EQ(log_, "at 0 0 200 100 saved destroyed deleted ");
}

TEST_F(Dialogs, GoWhereTheyStoodAndCanEndThemselves) {
  NameDialog& names = *new NameDialog(dialog_, log_, {30, 40, 0, 0});
  // The dialog moves to the preferred corner but keeps its size of 200 by 100: 30 + 200 and 40 +
  // 100 give 230 and 140.
  EXPECT_EQ(edges(dialog_->bounds), "30 40 230 140");
  names.Show(true);
  EXPECT_TRUE(dialog_->visible && desk_.windows[0]->visible);
  names.RegisterForDestruction();
  // The dialog is hidden at once but deleted by the idle call; names must not be used after that.
  EXPECT_FALSE(dialog_->visible);
  headless::runIdleCalls();
  EXPECT_EQ(log_, "deleted ");
  EXPECT_TRUE(desk_.dialogs.empty());
}

TEST_F(Dialogs, LongWorkLetsTheHostHandleEventsNowAndThen) {
  NameDialog& names = *new NameDialog(dialog_, log_);
  bool cancelled = false;
  int calls = 0;
  // The call that gives the host its turn is counted too, so more than 2 means that at least the
  // first two gave none.
  for (; desk_.eventTurns == 0; ++calls) names.ProcessEventOrCancelKeystroke(cancelled);
  EXPECT_GT(calls, 2);
  EXPECT_FALSE(cancelled);
}

TEST_F(Dialogs, AnImageItemDrawsOffTheScreenAtItsSize) {
  struct Picture : BaseWdgImageItem {
    Picture() : BaseWdgImageItem(nullptr, nullptr, 0) {}
    void Draw(IWdgDrawer drawer) override { drawnWith = drawer; }
    std::int32_t Track(IWdgTracker) override { hostRaise(7); }
    IWdgDrawer drawnWith = nullptr;
  };
  Picture& picture = *new Picture;
  const IWdgItem item = picture.Create(dialog_, {}, "Wdg User Type", 9);
  WdgDrawerRec screen;
  // Widths 20 and 30 are drawn into an image first, so Draw gets another drawer and the screen
  // receives one image for each. With no width Draw gets the screen itself.
  for (const std::int32_t width : {20, 30, 0}) {
    screen.bounds = {0, 0, width, 10};
    headless::sendDraw(item, screen);
    EXPECT_EQ(picture.drawnWith == &screen, width == 0) << "only without an image";
  }
  ASSERT_EQ(screen.images.size(), 2u);
  EXPECT_EQ(screen.images[1].x, 30);
  EXPECT_EQ(headless::sendTrack(item, {}), 0) << "the error ends the event";
}

TEST_F(Dialogs, EntriesAndTheirWrappersEndTogether) {
  const IWdgList list = &addItem(dialog_, 5, "Wdg List Box Type", {})->list;
  BaseWdgEntry *const first = new BaseWdgEntry(nullptr, nullptr), *const second =
                                                                      new BaseWdgEntry(nullptr, nullptr);
  first->Create(list, nullptr);
  const IWdgEntry entry = second->Create(list, nullptr);
  headless::sendNotify(entry, kWdgUserChanged);
  EXPECT_EQ(entry->defaultEvents, 1);
  // Deleting a wrapper takes its entry out of the list, so the second entry moves from index 1 to
  // 0.
  delete first;
  EXPECT_EQ(WdgEntryGetIndex(entry), 0);
  RemoveAllEntries(list->item);
  EXPECT_TRUE(list->entries.empty());
}

TEST_F(Dialogs, ListsOfEveryKindKeepOrderAndSelection) {
  for (const char* const type : {"Wdg List Box Type", "Wdg Popup List Type", "Wdg Text Edit Popup Type"}) {
    const IWdgItem item = addItem(dialog_, 5, type, {});
    const CQXText out = CQXText::ofUser("untouched");
    item->text = u"typed";
    // Nothing is selected yet: the text edit popup gives its typed text, and the others must leave
    // out as it was.
    GetTextOfSelectedEntry(item, out.text());
    EXPECT_EQ(out.utf8(), GetItemListKind(item) == kTextEditPopup ? "typed" : "untouched");
    EXPECT_EQ(GetIndexOfSelectedEntry(item), -1);
    std::int32_t id = 0;
    // The ids 1 to 4 go to c, a, b, a. Sorting puts both a first, and equal texts keep the order
    // they came in, hence 2, 4, 3, 1.
    for (const char* const text : {"c", "a", "b", "a"})
      InsertStringToItemList(item, CQXText::ofUser(text).text(), true, ++id);
    std::string ids;
    for (const auto& entry : item->list.entries) ids += std::to_string(entry->id);
    EXPECT_EQ(ids, "2431");
    SetSelectedEntryByText(item, CQXText::ofUser("c").text());
    EXPECT_EQ(GetIndexOfSelectedEntry(item), 3) << type;
    item->allowsSeveral = true;
    SmartSelect(item->list.entries[0].get(), true);
    EXPECT_EQ(WdgListCountSelected(&item->list), 2);
  }

  const IWdgHierarchyList top = &addItem(dialog_, 6, "Wdg Hierarchy List Box Type", {})->hierarchy;
  const IWdgListEntry parent = AddStringToItemHierarchyList(top, nullptr, true, 1);
  const IWdgListEntry child =
      AddStringToItemHierarchyList(&parent->below, CQXText::ofUser("\u4e2d").text(), true, 2);
  EXPECT_TRUE(child->selected && !parent->selected);
  EXPECT_EQ(child->text, u"\u4e2d");
}

TEST_F(Dialogs, AStaticTextMovesWhatLiesBelowIt) {
  const IWdgItem text = addItem(dialog_, 10, "Wdg Text Static Type", {}),
                 frame = addItem(dialog_, 11, "Wdg Frame Type", {});
  const IWdgItem inner = addItem(dialog_, 12, "Wdg Button Type", {}),
                 fixed = addItem(dialog_, 13, "Wdg Button Type", {});
  inner->parent = frame;
  const std::int32_t ignored[] = {13, 0};
  // A line is 16 high and a width of 80 holds ten places, so the first text takes three lines, 48
  // against 32, and pushes the rest down by 16. One line needs 16 and lifts the rest only if
  // moveUp is set. An empty text hides the item, and the frame may rise from 50 to the top of the
  // text at 0.
  const std::tuple<const char*, bool, int> cases[] = {{"three lines of ten places", false, 16},
                                                      {"one line", false, 0},
                                                      {"one line", true, -16},
                                                      {"", true, -50},
                                                      {"", false, 0}};
  for (const bool onToolkit : {false, true}) {
    for (const auto& [words, moveUp, delta] : cases) {
      dialog_->onToolkit = onToolkit;
      dialog_->bounds = {0, 0, 200, 100};
      text->bounds = {0, 0, 80, 32};
      fixed->bounds = {0, 40, 9, 45};
      frame->bounds = {0, 50, 9, 32767};
      inner->bounds = {0, 60, 9, 70};
      SetTextAndResize(text, CQXText::ofUser(words).text(), ignored, moveUp, true);
      // A bottom of 32767 must stay as it is. inner lies in frame, so moving it both with its
      // parent and by itself would show as twice the delta. fixed is among the ignored items and
      // stays at 40.
      EXPECT_EQ(std::tuple(frame->bounds.top, frame->bounds.bottom, inner->bounds.bottom, fixed->bounds.top,
                           dialog_->bounds.bottom),
                std::tuple(50 + delta, 32767, 70 + delta, 40, 100 + delta))
          << words << onToolkit;
      EXPECT_EQ(text->visible, *words != 0);
    }
  }
  EXPECT_TRUE(dialog_->updating);
}

TEST_F(Dialogs, SuitesAreReleasedForGood) {
  EXPECT_NE(getWdgItem(), nullptr);
  EXPECT_EQ(getGuxSliderSuite(), nullptr);
  // Runs in the child process of the exit test, because the suites stay away after shutdown and
  // later tests in the same process would find none.
  const auto afterShutdown = [] {
    headless::notify(kHostShutdown, nullptr);
    std::_Exit(getWdgItem() == nullptr && getWdgDialog() == nullptr ? 0 : 1);
  };
  EXPECT_EXIT(afterShutdown(), testing::ExitedWithCode(0), "");
}

}  // namespace
