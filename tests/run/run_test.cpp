/*
 * Tests the state behind a run: nested sessions, the parameters, kept objects and page windows
 * that a session holds, and the callbacks that report progress or cancel. The session tests share
 * a fixture that opens a session before the body and frees it afterwards, so a test that opens
 * more must make the fixture's session current again before it ends. The progress and message
 * tests connect a listener that notes what it is told, then compare its notes.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "foundation/ping.h"
#include "run/callbacks.h"
#include "run/session.h"
#include "tests/host/small_host.h"

namespace {

// NewSession fills in both the new id and the one that was current before; TearDown passes that
// earlier id back, so the tests leave no session of their own current.
class RunState : public testing::Test {
 protected:
  void SetUp() override { session = zqSession::NewSession(id, previous); }
  void TearDown() override { zqSession::FreeSession(id, previous); }
  std::uint32_t id = 0, previous = 0;
  zqSessionData* session = nullptr;
};

TEST_F(RunState, SessionsTakeTheSmallestFreeIdAndRestoreTheOneBefore) {
  std::uint32_t two, three, next, before;
  ASSERT_TRUE(zqSession::NewSession(two, before));
  ASSERT_TRUE(zqSession::NewSession(three, before));
  EXPECT_EQ(before, two);
  // With three current, a switch to two is refused and three stays current.
  EXPECT_FALSE(zqSession::SetSession(two));
  EXPECT_EQ(zqSession::GetSessionData()->m_id, three);
  // Two is not current, so freeing it leaves three in place and gives its id back, which the next
  // session then takes.
  EXPECT_TRUE(zqSession::FreeSession(two, 0));
  ASSERT_TRUE(zqSession::NewSession(next, before));
  EXPECT_EQ(next, two);
  EXPECT_TRUE(zqSession::FreeSession(next, before));
  EXPECT_EQ(zqSession::GetSessionData()->m_id, three);
  EXPECT_FALSE(zqSession::FreeSession(77, 0));
  // Makes the fixture's session current again, since TearDown is about to free it.
  EXPECT_TRUE(zqSession::FreeSession(three, id));
}

TEST_F(RunState, ParametersComeFromOverridesThenTheScriptWhateverTheCase) {
  // Static, because the session holds pointers to these arrays until TearDown, which runs after
  // the locals of the body are gone.
  static const char* const names[] = {"Page Window Size", "No Font Editing"};
  static const std::int32_t values[] = {0, -1};
  session->m_process.m_paramCount = 2;
  session->m_process.m_paramNames = names;
  session->m_process.m_paramValues = values;
  // Both start with something the script does not say, so the 0 and the false prove a write. A
  // script value of 0 counts as found, and -1 read as a flag is false.
  std::int32_t value = 5;
  bool flag = true;
  EXPECT_TRUE(session->m_process.GetParameter("page window size", value));
  EXPECT_EQ(value, 0);
  EXPECT_TRUE(session->m_process.GetParameter("No Font Editing", flag));
  EXPECT_FALSE(flag);
  EXPECT_FALSE(session->m_process.GetParameter("Unknown", value));
  // The second override replaces the first instead of stacking on it, so one removal uncovers the
  // script's 0 again.
  session->m_process.SetParameterOverride("Page Window Size", 3);
  session->m_process.SetParameterOverride("Page Window Size", 4);
  EXPECT_TRUE(session->m_process.GetParameter("Page Window Size", value));
  EXPECT_EQ(value, 4);
  session->m_process.RemoveParameterOverride("Page Window Size");
  EXPECT_TRUE(session->m_process.GetParameter("Page Window Size", value));
  EXPECT_EQ(value, 0);
}

TEST_F(RunState, KeepersOfALoopAreItsOwn) {
  zqKeeper& keeper = session->m_process.m_keeper;
  // Asks for an index as code inside the given loop would, then sets the loop back to 0 and
  // releases the list, so calls do not affect each other.
  auto index = [](zqKeeperType type, std::uint32_t loop) {
    zqProcessSession::AcquireOCList(3);
    zqProcessSession::SetOCIndex(loop);
    const std::uint32_t made = zqProcessSession::KeeperIndex(type, zqProcessEachLayer);
    zqProcessSession::SetOCIndex(0);
    zqProcessSession::ReleaseOCList();
    return made;
  };
  // At loop 2 the page index ends in 2, while the document index is the same as without a loop.
  EXPECT_EQ(index(zqKeeperPage, 2), 0x22000002u);
  EXPECT_EQ(index(zqKeeperDoc, 2), 0x11000000u);
  int one = 1, three = 3, other = 0;
  // The values are locals of this test, so the keeper must not own them.
  EXPECT_TRUE(keeper.Set(index(zqKeeperPage, 3), "Lines", &three, zqNotOwned));
  EXPECT_EQ(keeper.Get(index(zqKeeperPage, 1), "Lines"), nullptr);
  EXPECT_EQ(keeper.Get(index(zqKeeperPage, 0), "Lines"), nullptr);
  EXPECT_TRUE(keeper.Set(index(zqKeeperPage, 1), "Lines", &one, zqNotOwned));
  // Setting a name twice succeeds but keeps the first value.
  EXPECT_TRUE(keeper.Set(index(zqKeeperPage, 1), "Lines", &other, zqNotOwned));
  EXPECT_EQ(keeper.Get(index(zqKeeperPage, 1), "Lines"), &one);
  // A bare type names no loop and still finds an entry, here the one of loop 3, which was set
  // first.
  EXPECT_EQ(keeper.Get(zqKeeperPage, "Lines"), &three);
  // An index must name exactly one type: two together or none are refused.
  EXPECT_FALSE(keeper.Set(zqKeeperPage | zqKeeperDoc, "Both", &one, zqNotOwned));
  EXPECT_FALSE(keeper.Set(zqProcessOnce, "None", &one, zqNotOwned));
  zqList* list = nullptr;
  EXPECT_FALSE(keeper.NewList(zqProcessOnce, "None", list));
  EXPECT_TRUE(keeper.NewList(zqProcessSession::GlobalKeeperIndex(zqKeeperDoc), "Kept", list));
  EXPECT_TRUE(keeper.FreeAll(zqKeeperPage));
  EXPECT_EQ(keeper.Get(zqKeeperPage, "Lines"), nullptr);
  EXPECT_EQ(keeper.Get(zqKeeperDoc, "Kept"), list);
  // Nothing is left to free here. The last argument decides whether a missing name is a failure.
  EXPECT_TRUE(keeper.Free(zqKeeperPage, "Lines", false));
  EXPECT_FALSE(keeper.Free(zqKeeperPage, "Lines", true));
}

TEST_F(RunState, PagesInMemoryAreNeighbours) {
  zqPageSession& pages = session->m_page;
  // One page fits until the window size is raised, so page 6 is refused at first.
  EXPECT_TRUE(pages.AcquireWindow(5, "v"));
  EXPECT_FALSE(pages.AcquireWindow(6, "vi"));
  pages.SetPageWindowSize(3);
  EXPECT_TRUE(pages.AcquireWindow(6, "vi"));
  // There is room for a third page, but 8 does not touch the held 5 and 6; page 4 does.
  EXPECT_FALSE(pages.AcquireWindow(8, "viii"));
  EXPECT_TRUE(pages.AcquireWindow(4, "iv"));
  EXPECT_EQ(pages.GetFirstPage(), 4);
  EXPECT_STREQ(zqSession::GetPageWindow()->m_name, "iv");
  // Only a page at either end can go, as releasing 5 would leave a gap between 4 and 6.
  EXPECT_FALSE(pages.ReleaseWindow(5));
  EXPECT_EQ(pages.GetPageWindow(7), nullptr);
  // Page 4 was acquired last and so was current; without it no page is, though 5 and 6 are still
  // held.
  EXPECT_TRUE(pages.ReleaseWindow(4));
  EXPECT_EQ(zqSession::GetPageWindow(), nullptr);
  EXPECT_EQ(pages.GetPageWindow(6)->m_pageIndex, 6);
  EXPECT_TRUE(pages.ReleaseWindow(6));
  EXPECT_TRUE(pages.ReleaseWindow(5));
  EXPECT_EQ(pages.GetFirstPage(), -1);
}

struct Listener {
  int asked = 0;
  bool cancel = false;
  std::string text;
  std::int32_t bars[3]{};
};

// Stores the listener's address in the callbacks, so it must outlive their use. The mode is the
// number of progress bars.
void connect(zqStructDataCB& cb, Listener& listener, std::int32_t mode) {
  cb.SetCancelCB(
      [](void* d) {
        ++static_cast<Listener*>(d)->asked;
        return std::uint16_t{static_cast<Listener*>(d)->cancel};
      },
      &listener);
  cb.SetFeedbackCB([](void* d, std::int32_t, char* text) { static_cast<Listener*>(d)->text = text; },
                   &listener, 1);
  cb.SetResourceCB(
      "", [](void*, std::int32_t i, char* b) { std::strcpy(b, i == 259 ? "page %ld of %ld" : "x"); },
      nullptr);
  cb.SetProgressCB(
      [](void* d, std::int32_t a, std::int32_t b, std::int32_t c) {
        auto& bars = static_cast<Listener*>(d)->bars;
        bars[0] = a, bars[1] = b, bars[2] = c;
      },
      mode, &listener);
}

TEST(Callbacks, ProgressFoldsIntoTheBarsThatThereAre) {
  const SmallHost host;
  // The pairs are 1 of 2, 1 of 4 and 1 of 2. Three bars show 50, 25, 50. Two bars fold the last
  // into the second: (1 + 0.5) / 4 is 37.5, cut to 37. One bar folds again: (1 + 0.375) / 2 is
  // 68.75, cut to 68.
  for (const auto& [mode, a, b, c] : {std::tuple{1, 68, 0, 0}, {2, 50, 37, 0}, {3, 50, 25, 50}}) {
    zqStructDataCB cb;
    Listener heard;
    connect(cb, heard, mode);
    cb.ShowProgress(1, 2, 1, 4, 1, 2);
    EXPECT_EQ(heard.bars[0], a);
    EXPECT_EQ(heard.bars[1], b);
    EXPECT_EQ(heard.bars[2], c);
  }
}

TEST(Callbacks, ACancelledRunStaysCancelled) {
  const SmallHost host;
  zqStructDataCB cb;
  Listener heard;
  connect(cb, heard, 1);
  EXPECT_TRUE(cb.ShowMessage(1, progCode("IDS_PROG_PAGE_PASS"), 3, 8));
  EXPECT_EQ(heard.text, "page 3 of 8");
  cb.IterMessage();
  EXPECT_EQ(heard.text, "page 3 of 8 .       ");
  heard.cancel = true;
  EXPECT_FALSE(cb.ShowMessage(1, progCode("IDS_PROG_PAGE_PASS"), 4, 8));
  heard.cancel = false;
  // The listener would now let the run go on, but the cancel is remembered and it is not even
  // asked.
  const int asked = heard.asked;
  EXPECT_FALSE(cb.ShowMessage(1, progCode("IDS_PROG_PAGE_PASS"), 5, 8));
  EXPECT_EQ(heard.asked, asked);
}

TEST(Callbacks, TicksCancelAndGuardAgainstReentry) {
  struct State {
    std::uint32_t id = 0;
    bool refused = false;
  } state;
  // An id of 0 means that the callback was refused.
  EXPECT_EQ(zqIterCB::AddCallback(nullptr, nullptr, nullptr, 99, true), 0u);
  state.id = zqIterCB::AddCallback([](void*, std::uint32_t) {},
                                   [](void* d) {
                                     auto* s = static_cast<State*>(d);
                                     // Tries to remove the callback from within its own call,
                                     // which has to fail.
                                     s->refused = !zqIterCB::RemoveCallback(s->id);
                                     return true;
                                   },
                                   &state, 250, true);
  zqIterCB::Ping(false);
  EXPECT_FALSE(zqIterCB::NeedToCancel());
  zqIterCB::Ping(true);
  EXPECT_TRUE(state.refused);
  EXPECT_TRUE(zqIterCB::NeedToCancel());
  // Asking clears the request, so a second question gets no.
  EXPECT_FALSE(zqIterCB::NeedToCancel());
  EXPECT_TRUE(zqIterCB::RemoveCallback(state.id));
}

TEST(Messages, FormatsKnowOnlyTextsAndNumbers) {
  char out[32];
  const struct {
    // The argument decides how it is written, so %ld takes a text. Unknown forms such as %5d stay
    // as they are and use up no argument, and a %s with none left writes nothing.
    const char *format, *result;
  } cases[] = {
      {"%ld of %ld", "7 of a"}, {"%2$s, %1$ld%%", "a, 7%"}, {"%n %5d %s %s %s", "%n %5d 7 a "}, {"%", "%"}};
  for (const auto& c : cases) {
    formatMessage(out, sizeof out, c.format, 7, "a");
    EXPECT_STREQ(out, c.result) << c.format;
  }
  // Three bytes fit before the final null, but the third would be half of a two-byte UTF-8
  // character, so the cut comes before it.
  formatMessage(out, 4, "ab\xC3\xA9x");
  EXPECT_STREQ(out, "ab");
}

}  // namespace
