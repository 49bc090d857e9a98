/*
 * Checks how a knowledge source is run: which objects it meets and in what order, what ends a run
 * early, and when it is wanted at all. A Recorder logs each call it gets, so most tests compare
 * one short string, such as "<ab>" for a start, two objects and an end. They set mode, options and
 * permissions in the session of the page beforehand and look there afterwards at the layers. The
 * last test goes one level higher and runs the source through the passes of zqPassRun.
 */
#include "engine/ks.h"

#include <gtest/gtest.h>

#include <functional>
#include <stdexcept>

#include "engine/pass_run.h"
#include "engine/script.h"
#include "host/frame.h"
#include "model/obj_list.h"
#include "run/session.h"
#include "tests/model/page_text.h"

namespace {

/// Writes down what is asked of it.
class Recorder : public zqKS {
 public:
  explicit Recorder(zqProcessType process = zqProcessOnce, uint32_t options = 0) : zqKS(0, 0) {
    m_process = process;
    m_runOptions = options;
  }
  const char* Name() override { return "Recorder"; }
  // The comma adds to the log first and then gives true as the result.
  bool Initialize(zqCSO*) override { return log += "<", true; }
  bool Process(zqCSO* object) override {
    zqTmpStr<char> text;
    object->GetTextString(text);
    // Logged before the function is called, so that the function finds its own object at the end
    // of the log.
    log += text;
    return !process || process(object);
  }
  // Any object is accepted. The flag matters only when the source is asked without one, which is
  // how a test can decline the whole run.
  bool ShouldProcess(zqCSO* object) override { return object != nullptr || willing; }
  bool Finalize(zqCSO*) override { return log += ">", true; }

  using zqKS::m_changes;
  std::string log;
  std::function<bool(zqCSO*)> process;
  bool willing = true;
};

// The root is the only candidate; the runs below it are found by the selection.
bool RunOn(zqKS& source, TestPage& page, const zqScriptQual_tag& selection) {
  zqObjList<zqCSO> candidates;
  candidates.add(*page.root);
  return source.Run(page.root.get(), candidates, &selection);
}

constexpr zqScriptQual_tag kRuns{.on = zqTypeTextRun};

TEST(KnowledgeSource, MeetsLayersAsItWishes) {
  // What a reader sees at once is one page; a hidden layer is met apart from it.
  const std::string text =
      "Page\n TextRun \"a\"\n TextRun \"b\" layer=1\n TextRun \"c\" layeroff=2\n TextRun \"d\"";
  // With these, each loop over the page has its own start and end: "<abd><c>" where the plain
  // options give "<abdc>".
  const uint32_t eachLoop = zqInitializeEachLoop | zqFinalizeEachLoop;
  const struct {
    zqProcessType process;
    uint32_t options;
    zqRecognitionMode mode;
    const char* log;
  } cases[] = {
      {zqProcessOnce, 0, zqModeTag, "<abcd>"},
      {zqProcessEachLayer, 0, zqModeTag, "<abdc>"},
      {zqProcessEachLayer, eachLoop, zqModeTag, "<abd><c>"},
      {zqProcessLayerAndBase, eachLoop, zqModeTag, "<abd><abcd>"},
      {zqProcessPageStates, 0, zqModeTag, "<abd>"},
      {zqProcessOnce, 0, zqModeTable, "<abd>"},
      {zqProcessEachLayer, 0, zqModeTable, "<abd>"},
  };
  // In zqModeTag the run c on the hidden layer is met too: in its place by zqProcessOnce, after
  // the others by zqProcessEachLayer, and in a second round over everything by
  // zqProcessLayerAndBase. In zqModeTable it is left out.
  for (const auto& [process, options, mode, log] : cases) {
    TestPage page(text);
    page.session->m_process.m_mode = mode;
    Recorder source(process, options);
    EXPECT_TRUE(RunOn(source, page, kRuns));
    EXPECT_EQ(source.log, log);
    EXPECT_TRUE(zqProcessSession::GetOCViz(1));
    EXPECT_EQ(zqProcessSession::GetOCViz(2), mode == zqModeTag) << "the next source finds what it expects";
  }
}

TEST(KnowledgeSource, AFailureEndsTheRun) {
  // One function reports a failure, and the others leave by three different kinds of exception.
  // Run has to turn each of them into a false result and let none escape.
  const struct {
    std::function<bool(zqCSO*)> process;
    const char* text;
  } cases[] = {
      {[](zqCSO*) { return false; }, ""},
      {[](zqCSO*) -> bool { throw std::runtime_error("out of luck"); }, "exception caught"},
      {[](zqCSO*) -> bool { hostRaise(7); }, "exception caught"},
      {[](zqCSO*) -> bool {
         throw HostMissing{"table", 1};
       },
       "exception caught"},
  };
  for (const auto& [process, text] : cases) {
    TestPage page("Page\n TextRun \"a\"\n TextRun \"b\" layeroff=1\n TextRun \"c\"");
    Recorder source(zqProcessEachLayer);
    // The log already names the current object, so the bad function is first called at c, the
    // second object of the first loop. The run b lies on a hidden layer and would only come after
    // that.
    source.process = [&, bad = process](zqCSO* object) { return source.log != "<ac" || bad(object); };
    EXPECT_FALSE(RunOn(source, page, kRuns));
    EXPECT_EQ(source.log, *text != '\0' ? "<ac" : "<ac>")
        << "the last one is told of a failure, not of an exception";
    const char* reason = nullptr;
    source.GetError(&reason);
    EXPECT_STREQ(reason, text);
    // Also holds when an exception leaves the loop half way, so the visibility must be put right
    // on that path as well.
    EXPECT_TRUE(zqProcessSession::GetOCViz(0) && zqProcessSession::GetOCViz(1));
  }
}

// A page without a matching object and a source that declines both count as success. The log stays
// empty, so not even Initialize was called.
TEST(KnowledgeSource, WithoutObjectsNothingIsCalled) {
  TestPage page("Page\n TextRun \"a\"");
  Recorder source;
  EXPECT_TRUE(RunOn(source, page, {.on = zqTypeImage}));
  source.willing = false;
  EXPECT_TRUE(RunOn(source, page, kRuns));
  EXPECT_EQ(source.log, "");
}

// The object no longer exists when Process returns, so the run must not need it to find the next
// one. The region is a candidate of its own and also lies below the root, yet its two runs are met
// once each.
TEST(KnowledgeSource, MayDeleteTheObjectInItsHand) {
  TestPage page("Page\n Region\n  TextRun \"a\"\n  TextRun \"b\"");
  Recorder source;
  source.process = [](zqCSO* object) { return zqCSO::Delete(object, false); };
  zqObjList<zqCSO> candidates;
  candidates.add(*page.root);
  candidates.add(*page.root->FirstKid());
  EXPECT_TRUE(source.Run(page.root.get(), candidates, &kRuns));
  EXPECT_EQ(source.log, "<ab>") << "also where one candidate lies within another";
  EXPECT_EQ(page.Text(), "Page\n  Region\n");
}

TEST(KnowledgeSource, RunsWhereItIsWanted) {
  const struct {
    uint32_t options;  // of the source
    uint32_t changes;
    uint32_t page;
    uint32_t caller;
    bool runs;
  } cases[] = {
      {0, zqTypeRegion, 0, 0, true},
      {0, zqTypeTable, 0, 0, false},
      {0, zqTypeRegion, zqPageDifficult, 0, false},
      {zqRunOnDifficult, zqTypeRegion, zqPageDifficult, 0, true},
      {zqNotWithoutGraphics, zqTypeRegion, zqPageGraphicsMoved, 0, false},
      {0x600, zqTypeRegion, 0, 0x400, true},
      {0x600, zqTypeRegion, 0, 0x600, false},
  };
  for (const auto& c : cases) {
    TestPage page;
    // A source is wanted if it changes a type that the pass permits. Regions are among the
    // permitted ones and tables are not, which decides the first two rows.
    page.session->m_process.m_permissions = {0, zqTypeRegion | zqTypeTextLine, 0, 0, 0, 0};
    page.session->m_process.m_options = c.caller;
    page.window->m_properties = c.page;
    Recorder source(zqProcessOnce, c.options);
    source.m_changes[zqModifyCreated] = c.changes;
    EXPECT_EQ(source.NeedToRun(), c.runs) << &c - cases;
  }
}

// SetError returns whether work can go on: true for a cancelled run or one with nothing to do,
// false for lack of memory. In the last case a fixed text takes the place of the given one.
TEST(KnowledgeSource, ACancelledOneIsNoFailure) {
  TestPage page;
  Recorder source;
  EXPECT_TRUE(source.SetError(zqStatusCancelled));
  EXPECT_TRUE(source.SetError(zqStatusNothingToDo, "no tables"));
  EXPECT_FALSE(source.SetError(zqStatusNoMemory, "ignored"));
  const char* reason = nullptr;
  EXPECT_EQ(source.GetError(&reason), zqStatusNoMemory);
  EXPECT_STREQ(reason, "Out of memory");
}

TEST(Pass, NewObjectsLastUntilTheInteractivePassEnds) {
  TestPage page("Page\n Region @made\n Region");
  zqSessionData& session = *page.session;
  // The mark of being new is first cleared from the root and then set on one region. The other
  // order could wipe it out again.
  page.root->SetCreate(false, true, zqAllTypes);
  page["made"]->SetCreate(true, false, zqAllTypes);
  Recorder source;
  // One common bit in changes and permissions is enough to have the source wanted.
  source.m_changes[0] = session.m_process.m_permissions[0] = 1;
  int32_t seen = 0;
  source.process = [&](zqCSO*) { return ++seen > 0; };
  zqScriptKSD_tag descriptor{"Recorder", &source};
  zqScriptRef_tag ref{false, &descriptor, {.on = zqTypeRegion, .onAspect = "NEW"}};
  zqScriptFGD_tag group{"Pass", 1, &ref}, empty{"Nothing", 0, nullptr};
  zqPassRun run;
  // The count goes 1, 2, 2: the initial and the interactive pass each meet the new region once.
  // After the interactive pass it is no longer new, so the final one finds nothing and still
  // succeeds.
  for (const auto& [pass, want] :
       {std::pair{zqPassStandardInitial, 1}, {zqPassStandardInteractive, 2}, {zqPassStandardFinal, 2}}) {
    // The keeper lives on the stack for one turn of the loop and is registered as not owned.
    // RunPass has to drop the entry at its end, or the session would keep a pointer to a variable
    // that is gone.
    int keeper = 0;
    session.m_process.m_keeper.Set(zqProcessSession::GlobalKeeperIndex(zqKeeperPass), "K", &keeper,
                                   zqNotOwned);
    EXPECT_TRUE(run.RunPass(group, pass, *page.root));
    EXPECT_EQ(seen, want) << pass;
    EXPECT_EQ(source.PassType(), pass);
    EXPECT_EQ(source.GetGlobalKeeper(zqKeeperPass, "K"), nullptr);
  }
  // A group without any source is a failure, unlike one whose source finds no object.
  EXPECT_FALSE(run.RunPass(empty, zqPassStandardFinal, *page.root));
}

}  // namespace
