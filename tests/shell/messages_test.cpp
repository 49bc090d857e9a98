/*
 * Checks how the outcome and the progress of a job reach whoever started it: as worded message
 * boxes, through a caller's own report procedure, through a progress monitor, or as resource texts
 * copied into a buffer. The tests build the option and callback records by hand and call the job
 * procedures directly. What comes out is collected either in a Recorder, which stands for the
 * user, or in one global list that the callbacks write to. The fixture installs the host tables
 * first, then opens the plug-in's library and sets the language before it initialises.
 */
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <ctime>

#include "headless/install.h"
#include "headless/texts.h"
#include "headless/viewer/viewer.h"
#include "shell/commands/job_callbacks.h"
#include "shell/support/platform.h"

// What a user hears of a job: messages in the words that fit, and what it is doing.

namespace {

// Stands for the user during its own lifetime and answers messages with 1. A message becomes one
// line of icon number and text, so an empty string means that nothing was shown.
struct Recorder : headless::User {
  Recorder() { headless::setUser(this); }
  ~Recorder() override { headless::setUser(nullptr); }
  std::int32_t answer(const Message& message) override {
    told += std::to_string(message.icon) + " " + message.text + "\n";
    return 1;
  }
  std::string told;
};

/// What a caller's own procedures got.
std::vector<std::string> got;

class JobMessages : public testing::Test {
 protected:
  void SetUp() override {
    headless::installTables();
    gHandle = ::dlopen(BINARY_DIR "/lib/tagwright.so", RTLD_NOW);
    ASSERT_NE(gHandle, nullptr) << ::dlerror();
    headless::setPreference("QVPrivate", "UnixLanguageStartup", "0");
    mdInit();
    // The list is global because the procedures are plain function pointers and cannot capture, so
    // it has to be emptied between tests.
    got.clear();
  }
};

TEST_F(JobMessages, AreWordedByWhatHappened) {
  const std::string refused = "The document was left as it is. ",
                    failed = "The document could not be processed. ";
  // An empty expectation means silence. The first flag mutes errors, the second mutes warnings and
  // notices, yet the notice of a cancellation still comes through. "100 %s" must arrive unchanged,
  // so the text may not be used as a format.
  const struct {
    const char* text;
    HostReportKind kind;
    bool noErrors, noWarnings;
    std::string shown;
  } cases[] = {
      {"Bad page.", kHostReportError, false, true, "1 " + failed + "Bad page.\n"},
      {"100 %s", kHostReportError, false, false, "1 " + failed + "100 %s\n"},
      {"", kHostReportError, false, false, "1 " + failed + "An unknown error occurred\n"},
      {"Bad page.", kHostReportError, true, false, ""},
      {"File has already been tagged by another application.", kHostReportError, false, false,
       "1 " + refused + "File has already been tagged by another application.\n"},
      {"Some fonts", kHostReportWarning, true, false,
       "2 The document was processed, but there is something to check. Some fonts\n"},
      {"Some fonts", kHostReportWarning, false, true, ""},
      {"Process canceled by user.", kHostReportNotice, false, true, "3 The command was canceled.\n"},
      {"No new form field annotations were detected.", kHostReportNotice, true, false,
       "3 No new form field annotations were detected.\n"},
      {"No new form field annotations were detected.", kHostReportNotice, false, true, ""},
  };
  StructLibCallerOptions options{};
  for (const auto& c : cases) {
    Recorder user;
    JobTalk talk;
    talk.options = &options;
    talk.noErrors = c.noErrors;
    talk.noWarnings = c.noWarnings;
    ShowJobMessage(talk, c.text, c.kind);
    EXPECT_EQ(user.told, c.shown) << c.text;
  }
}

TEST_F(JobMessages, GoToTheReportProcedureOfCallersThatHaveOne) {
  StructLibCallbacks own{};
  // The kind passed here for an error is 2, whereas a message box shows the same error with icon
  // 1.
  own.report = [](std::int16_t kind, std::int32_t, HostText text, void*, void*, void*) {
    got.push_back(std::to_string(kind) + " " + headless::toUtf8(text->units));
  };
  StructLibCallerOptions options{};
  options.callerKind = kCallerReports;
  options.callerData = &own;
  Recorder user;
  // Three rounds give two reports: the text flag brings one with or without the silent flag, and
  // flags of 0 bring none, neither here nor to the user.
  for (const std::uint32_t flags : {kCallerWantsTexts, kCallerSilent | kCallerWantsTexts, 0u}) {
    options.flags = flags;
    JobTalk talk;
    talk.options = &options;
    talk.toReportProc = true;
    InitJobCallbacks(&talk);
    ShowJobMessage(talk, "Bad page.", kHostReportError);
  }
  EXPECT_EQ(got, (std::vector<std::string>{"2 Bad page.", "2 Bad page."}));
  EXPECT_EQ(user.told, "");
  // A caller that claims procedures but hands over no record gets no cancel callback.
  options.callerData = nullptr;
  JobTalk talk;
  talk.options = &options;
  InitJobCallbacks(&talk);
  EXPECT_EQ(talk.callbacks.cancel, nullptr);
}

TEST_F(JobMessages, StatusTextsOfTheSecondLevelComeOnceASecond) {
  HostProgressMonitor monitor{};
  monitor.setText = [](HostText text, void*) { got.push_back(headless::toUtf8(text->units)); };
  monitor.setValue = [](std::int32_t value, void*) { got.push_back(std::to_string(value)); };
  StructLibCallbacks callbacks{};
  callbacks.monitor = &monitor;
  // The text is taken by value because the procedure wants a writable buffer.
  const auto tell = [&](std::int32_t level, std::string text) {
    JobFeedbackProc(&callbacks, level, text.data());
  };
  // Of these six calls just the first gets through: the second repeats it, "Reading" comes too
  // soon after it, 0 and 3 are not levels that are shown, and the last text is as long as a whole
  // message buffer.
  tell(1, "Page 1");
  tell(1, "Page 1");
  tell(2, "Reading");
  tell(0, "nothing");
  tell(3, "nothing");
  tell(1, std::string(kMessageSize, 'x'));
  EXPECT_EQ(got, std::vector<std::string>{"Page 1"});
  // Spins instead of sleeping, because std::clock counts processor time and would hardly move
  // during a sleep.
  for (const std::clock_t start = std::clock(); std::clock() - start <= 1.01 * CLOCKS_PER_SEC;) {
  }
  // "Writing" is joined to the first level's text that is still current, and "Done" follows within
  // the same second and is dropped.
  tell(2, "Writing");
  tell(2, "Done");
  EXPECT_EQ(got.back(), "Page 1; Writing");
  EXPECT_EQ(got.size(), 2u);

  // Values outside 0 to 100 are held to the nearer end, so -5 arrives as 0 and 101 as 100.
  for (const std::int32_t value : {-5, 50, 101}) JobProgressProc(&callbacks, value, 0, 0);
  EXPECT_EQ(std::vector<std::string>(got.end() - 3, got.end()), (std::vector<std::string>{"0", "50", "100"}));
  // Missing callbacks and a missing monitor have to be survived; there is no output to compare.
  JobProgressProc(nullptr, 1, 0, 0);
  callbacks.monitor = nullptr;
  tell(1, "nobody");
}

TEST_F(JobMessages, ReportTextsAreUtf8AndOthersTheUsersOwn) {
  char buffer[kMessageSize] = "old";
  JobResourceTextProc(nullptr, stringIndex("IDS_ERR_USER_CANCEL"), buffer);
  EXPECT_STREQ(buffer, "Process canceled by user");
  JobResourceTextProc(nullptr, stringIndex("IDS_CONF_GO_TO_TOP"), buffer);
  EXPECT_STREQ(buffer, "Back to the Top");
  // Numbers without a text must empty the buffer, which still holds the previous text when the
  // loop begins. 70000 does not fit 16 bits and would turn into 4464 if it were cut short.
  for (const int none : {-1, kStringCount, 70000, stringIndex("IDS_CONF_OFFSET")}) {
    JobResourceTextProc(nullptr, none, buffer);
    EXPECT_STREQ(buffer, "") << none;
  }
}

}  // namespace
