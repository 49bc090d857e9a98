/*
 * Loads the built plug-in into the headless host and uses it as the host and other plug-ins would:
 * through its menu commands and through its table of functions. A recording user collects messages
 * and progress, and Subscriber objects collect the news that the plug-in sends about jobs. The
 * fixture loads the plug-in before a test, fetches its table again after each load, and unloads it
 * before it looks for faults the host has noted. News is compared as pairs of action and focus:
 * action 2 comes when a job starts, then 1 after success or 3 after failure.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <memory>

#include "headless/calls.h"
#include "headless/plugin.h"
#include "headless/viewer/run.h"
#include "headless/viewer/viewer.h"
#include "host/object_read.h"
#include "shell/commands/struct_lib_table.h"
#include "shell/commands/subscribers.h"
#include "tests/headless/written_pdf.h"

// The plug-in from outside: how it starts, what its commands and its table do, and whom they tell.

namespace {

constexpr const char* kPlugin = BINARY_DIR "/lib/tagwright.so";
constexpr const char* kLetter = TEST_DATA "/letter.pdf";
constexpr const char* kLocked = TEST_DATA "/locked.pdf";

// Is the current user while it exists, which here means for the whole test, loading and unloading
// included.
class ProgressRecorder : public headless::User {
 public:
  ProgressRecorder() { headless::setUser(this); }
  ~ProgressRecorder() override { headless::setUser(nullptr); }
  std::int32_t answer(const Message& message) override {
    told.push_back(message);
    return 1;
  }
  void progress(std::int32_t percent, const std::string& text) override {
    percents.push_back(percent);
    // Drops a text that repeats the one before it, while the percentages are kept without
    // exception. A text that returns after another is listed again.
    if (!text.empty() && (texts.empty() || texts.back() != text)) texts.push_back(text);
  }
  void report(const std::string& path) override { reports.push_back(path); }
  bool canceled() override { return cancels; }

  std::vector<Message> told;
  std::vector<std::int32_t> percents;
  std::vector<std::string> texts, reports;
  bool cancels = false;
};

/// Hears of jobs, as another plug-in does.
struct Subscriber {
  // Registers its own address as the data, so the object must stay where it is until its
  // destructor unregisters the owner.
  explicit Subscriber(const char* name) : owner(HostAtomFromString(name)) {
    StructLibHFTRegisterForNotificationsEx(owner, reinterpret_cast<HostCallback>(&hear), this);
  }
  ~Subscriber() { StructLibHFTUnregisterForNotifications(owner); }
  static void hear(HostDoc document, std::int32_t action, std::int32_t focus, void* data) {
    auto& self = *static_cast<Subscriber*>(data);
    // The news is written down before the test's own reaction runs, so a reaction that unregisters
    // or closes something still leaves its trace.
    self.heard += std::to_string(action) + "/" + std::to_string(focus) + " ";
    if (self.then) self.then(document, action);
  }
  HostAtom owner;
  std::string heard;
  std::function<void(HostDoc, std::int32_t)> then;
};

class TagwrightPlugin : public testing::Test {
 protected:
  void SetUp() override {
    headless::installTables();
    headless::clearFaults();
    load();
  }
  void TearDown() override {
    // The table belongs to the plug-in, so the pointer is dropped before unloading. The faults are
    // compared last in order to include those from unloading.
    hostSlots<StructLibTable> = nullptr;
    plugin_.reset();
    EXPECT_EQ(headless::faults(), std::vector<std::string>{});
  }
  void load() {
    // Ends the running plug-in first; the assignment alone would start the new one while the old
    // one still lives.
    plugin_.reset();
    plugin_ = std::make_unique<headless::Plugin>(kPlugin);
    hostSlots<StructLibTable> = HostTableGet(HostAtomFromString(StructLibTable::name), kStructLibVersion);
    ASSERT_NE(hostSlots<StructLibTable>, nullptr);
  }

  ProgressRecorder user_;
  std::unique_ptr<headless::Plugin> plugin_;
};

// Owns an open document and closes the view before it. Copying is forbidden because two owners
// would close the same document twice.
struct Opened {
  explicit Opened(const char* path) : doc(headless::openDocument(path)) {}
  ~Opened() {
    headless::closeView(headless::viewOf(doc));
    headless::closeDocument(doc);
  }
  Opened(const Opened&) = delete;
  Opened& operator=(const Opened&) = delete;
  HostDoc doc;
};

StructLibCallerOptions options(std::uint32_t flags) {
  StructLibCallerOptions made{};
  // The length tells the plug-in how much of the record it may write.
  made.length = sizeof made;
  made.flags = flags;
  return made;
}

constexpr std::uint32_t kFlags = 0x69;

void addItem(const char* name) {
  const HostMenuItem item = HostMenuItemNew(name, name, nullptr, 0, 0, 0, nullptr, nullptr);
  // The position lies far beyond the end, which appends the item. The menu then has the item, and
  // the test lets go of its own reference.
  HostMenuAddItem(HostMenubarFindMenu(HostAppGetMenubar(), "Accessibility"), item, 10000);
  HostMenuItemRelease(item);
}

std::string menuNames() {
  std::string names;
  const HostMenu menu = HostMenubarFindMenu(HostAppGetMenubar(), "Accessibility");
  // A hidden item is marked by "-" after its name.
  for (const HostMenuItem item : menu->items) names += item->name + (headless::isShown(item) ? " " : "- ");
  return names;
}

TEST_F(TagwrightPlugin, PutsItsItemsIntoTheMenuForAccessibility) {
  EXPECT_EQ(plugin_->name(), "Tagwright");
  const std::string own =
      "Vantor:Tagwright Vantor:FindsFormFields Vantor:AddFormFieldsToTags Vantor:OrderFormFields- ";
  EXPECT_EQ(menuNames(), own);
  EXPECT_EQ(headless::menuItem("Vantor:Tagwright")->title, "&Add Tags to Document");

  // Without the plug-in its items are gone from the menu. Loaded again among foreign items, it
  // places its own right behind the item that ends the checking group, not at the end.
  plugin_.reset();
  EXPECT_EQ(menuNames(), "");
  for (const char* const name : {"Quick", "Full", "endAccCheckGroup", "Setup"}) addItem(name);
  load();
  EXPECT_EQ(menuNames(), "Quick Full endAccCheckGroup " + own + "Setup ");
}

TEST_F(TagwrightPlugin, SpeaksTheUsersLanguageWhereItCan) {
  // The language is chosen while the plug-in starts, so the preference has to be set before it is
  // loaded again.
  headless::setPreference("QVPrivate", "UnixLanguageStartup", "4474197");
  load();
  EXPECT_EQ(headless::menuItem("Vantor:Tagwright")->title, "Einf\u00fcgen");
  // A title without a translation falls back to English instead of staying empty.
  EXPECT_EQ(headless::menuItem("Vantor:FindsFormFields")->title, "R&un Form Field Recognition");
  // Put back because other tests compare English texts.
  headless::setPreference("QVPrivate", "UnixLanguageStartup", "0");
}

TEST_F(TagwrightPlugin, TagsTheActiveDocument) {
  const Opened letter(kLetter);
  Subscriber other("Other");
  EXPECT_EQ(headless::runMenuCommand("Vantor:Tagwright", letter.doc), headless::Ending::succeeded);
  EXPECT_TRUE(headless::isTagged(letter.doc));
  EXPECT_EQ(other.heard, "2/1 1/1 ");
  // No message is expected; one that does appear fails the test and shows its words.
  for (const auto& message : user_.told) ADD_FAILURE() << message.text;
  ASSERT_FALSE(user_.percents.empty());
  EXPECT_EQ(user_.percents.front(), 0);
  EXPECT_EQ(user_.percents.back(), 100);
  ASSERT_FALSE(user_.texts.empty());
  EXPECT_EQ(user_.texts.front().substr(0, 23), "Initialize the document");
  // The document is tagged by now, so the same command is no longer offered.
  EXPECT_EQ(headless::runMenuCommand("Vantor:Tagwright", letter.doc), headless::Ending::disabled);
}

TEST_F(TagwrightPlugin, StopsWhenTheUserCancels) {
  const Opened letter(kLetter);
  Subscriber other("Other");
  // The user cancels from the first time the job asks.
  user_.cancels = true;
  EXPECT_EQ(headless::runMenuCommand("Vantor:Tagwright", letter.doc), headless::Ending::failed);
  EXPECT_FALSE(headless::isTagged(letter.doc));
  EXPECT_EQ(other.heard, "2/1 3/1 ");
  ASSERT_EQ(user_.told.size(), 1u);
  EXPECT_EQ(user_.told[0].icon, kHostAlertNotice);
  EXPECT_EQ(user_.told[0].text, "The command was canceled.");

  // The silent entry puts the reason into the caller's record instead of a message, and the count
  // of messages above was taken before it.
  StructLibCallerOptions record = options(kFlags);
  const CSmartPDPage page(HostDocAcquirePage(letter.doc, 0));
  EXPECT_FALSE(StructLibHFTTagwrightPageSilent(page.page, &record));
  EXPECT_EQ(record.canceled, 1);
  EXPECT_EQ(std::string(record.error).substr(0, 24), "Process canceled by user");
  EXPECT_EQ(other.heard, "2/1 3/1 ") << "the silent entry tells nobody";
}

TEST_F(TagwrightPlugin, LeavesADocumentAloneThatMayNotBeChanged) {
  const Opened locked(kLocked);
  Subscriber other("Other");
  StructLibCallerOptions record = options(kFlags);
  EXPECT_FALSE(StructLibHFTTagwrightDoc(locked.doc, &record));
  // Start and failure are told even though the job is refused before it shows progress.
  EXPECT_EQ(other.heard, "2/1 3/1 ");
  ASSERT_EQ(user_.told.size(), 1u);
  EXPECT_EQ(user_.told[0].icon, kHostAlertError);
  EXPECT_EQ(user_.told[0].text,
            "The document was left as it is. Document permission does not allow modification");
  EXPECT_TRUE(user_.percents.empty() && user_.texts.empty());
  EXPECT_EQ(record.error[0], 0) << "this entry works on a copy";
}

TEST_F(TagwrightPlugin, WritesNoFurtherThanTheCallersRecord) {
  const Opened locked(kLocked);
  const CSmartPDPage page(HostDocAcquirePage(locked.doc, 0));
  for (const std::uint32_t length : {64u, 30u, 10u, 4u}) {
    // The record lies in a larger block filled with 0xA5, and just the first bytes, as many as the
    // length says, are cleared. Whatever is written beyond that length shows up as a changed byte.
    alignas(StructLibCallerOptions) unsigned char memory[3064];
    std::memset(memory, 0xA5, sizeof memory);
    std::memset(memory, 0, length);
    std::memcpy(memory, &length, sizeof length);
    EXPECT_FALSE(
        StructLibHFTTagwrightPageSilent(page.page, reinterpret_cast<StructLibCallerOptions*>(memory)));
    for (std::size_t i = length; i < sizeof memory; ++i) ASSERT_EQ(memory[i], 0xA5) << length << " " << i;
    const std::string error = "Document permission does not allow modification";
    // The error text begins at offset 10, so shorter records have no room for it. Going on would
    // also make the unsigned subtraction below wrap around.
    if (length <= 10) continue;
    // One byte goes to the terminating zero: a length of 30 leaves 20 bytes and thus 19
    // characters, "Document permission". With 64 the whole text fits.
    EXPECT_EQ(reinterpret_cast<char*>(memory + 10), error.substr(0, length - 11));
  }
  EXPECT_FALSE(StructLibHFTTagwrightPageSilent(page.page, nullptr));
}

TEST_F(TagwrightPlugin, LabelsPagesByTheirPrintedNumbersForACallerWhoAsks) {
  constexpr std::uint32_t kNoPageLabels = 0x200;
  const Opened book(TEST_DATA "/book.pdf");
  const auto entry = [](ObxObj dict, const char* key) { return HostDictGet(dict, HostAtomFromString(key)); };
  const ObxObj catalogue = HostObjDocGetRoot(HostDocGetObjDoc(book.doc));
  // Labels already in the book are removed first, so those found later must come from the job.
  HostDictRemove(catalogue, HostAtomFromString("PageLabels"));
  StructLibCallerOptions record = options((kFlags | kCallerSilent) & ~kNoPageLabels);
  ASSERT_TRUE(StructLibHFTTagwrightDoc(book.doc, &record));

  const ObxObj ranges = entry(entry(catalogue, "PageLabels"), "Nums");
  std::string found;
  // The array alternates between the index of a first page and the dictionary for its range, hence
  // steps of two. Expected are lower case Roman numerals from index 0 and decimal numbers from
  // index 2.
  for (std::int32_t i = 0; i < HostArrayGetLength(ranges); i += 2) {
    const ObxObj range = HostArrayGet(ranges, i + 1);
    found += std::to_string(HostObjGetInteger(HostArrayGet(ranges, i))) +
             hostAtomText(hostName(entry(range, "S"))) + " ";
    EXPECT_FALSE(HostDictKnown(range, HostAtomFromString("St"))) << "both begin with 1";
  }
  EXPECT_EQ(found, "0r 2D ");
}

TEST_F(TagwrightPlugin, TellsItsSubscribersWhateverTheyDo) {
  Subscriber a("A"), b("B"), c("C");
  // Unregisters in the middle of being told. It must hear nothing after the start, and the others
  // must still get their news.
  b.then = [&](HostDoc, std::int32_t) { StructLibHFTUnregisterForNotifications(b.owner); };
  StructLibCallerOptions record = options(kFlags | kCallerSilent);
  {
    const Opened letter(kLetter);
    // A job started by the news of another: it runs, and nobody hears of it.
    c.then = [&](HostDoc document, std::int32_t action) {
      if (action == kTaggingStarts) StructLibHFTFindFormFieldsDoc(document, &record);
    };
    StructLibHFTTagwrightDoc(letter.doc, &record);
  }
  EXPECT_EQ(a.heard, "2/1 1/1 ");
  EXPECT_EQ(b.heard, "2/1 ");
  EXPECT_EQ(c.heard, "2/1 1/1 ");

  // Ends the nested jobs before the next part.
  c.then = nullptr;
  a.heard.clear();
  // Opened and closed by hand, because the subscriber closes the view during the job and Opened
  // would try to close it once more.
  HostDoc doc = headless::openDocument(kLetter);
  headless::openView(doc);
  a.then = [&](HostDoc document, std::int32_t action) {
    if (action == kTaggingSucceeded) headless::closeView(headless::viewOf(document));
  };
  StructLibHFTTagwrightDoc(doc, &record);
  headless::closeDocument(doc);
  EXPECT_EQ(a.heard, "2/1 1/1 ");

  a.then = nullptr;
  const Opened again(kLetter);
  StructLibHFTTagwrightDoc(again.doc, &record);
  // The earlier news is still in the string, so this shows the job with the closed view followed
  // by a normal one.
  EXPECT_EQ(a.heard, "2/1 1/1 2/1 1/1 ");
  EXPECT_EQ(b.heard, "2/1 ");
}

TEST_F(TagwrightPlugin, TagsAPageInTheBackground) {
  const Opened letter(kLetter);
  const CSmartPDPage page(HostDocAcquirePage(letter.doc, 0));
  StructLibCallerOptions record = options(kFlags);
  bool completed = false;
  const zqBackgroundProc complete = [](void* data) -> std::uint16_t {
    return *static_cast<bool*>(data) = true;
  };
  // Without a completion procedure or without a record there is no cookie, so nothing has to be
  // ended.
  EXPECT_EQ(StructLibHFTTagwrightPageBkgInit(page.page, &record, nullptr, nullptr), nullptr);
  EXPECT_EQ(StructLibHFTTagwrightPageBkgInit(page.page, nullptr, complete, &completed), nullptr);

  _StructLibCookie* cookie = StructLibHFTTagwrightPageBkgInit(page.page, &record, complete, &completed);
  ASSERT_NE(cookie, nullptr) << record.error;
  void* engine = nullptr;
  // Yields the function that does a piece of the work and, through the last argument, the engine
  // to pass to it.
  const StructLibCycleProc cycle = StructLibHFTGetResultPair(nullptr, cookie, &engine);
  ASSERT_NE(cycle, nullptr);
  // The test plays the host's idle loop. The bound on the steps keeps a job that does not finish
  // from hanging it.
  for (int step = 0; step < 100000 && !completed && cycle(engine); ++step) {
  }
  EXPECT_TRUE(completed);
  char error[kMessageSize] = "";
  // Takes the address of the cookie and sets it to null, so ending twice is noticed: the second
  // call answers no, and the null cookie gives no function either.
  EXPECT_TRUE(StructLibHFTTagwrightPageBkgTerm(nullptr, &cookie, error)) << error;
  EXPECT_EQ(cookie, nullptr);
  EXPECT_FALSE(StructLibHFTTagwrightPageBkgTerm(nullptr, &cookie, error));
  EXPECT_EQ(StructLibHFTGetResultPair(nullptr, cookie, &engine), nullptr);
}

TEST_F(TagwrightPlugin, OffersNoTableOfALaterVersion) {
  const HostAtom name = HostAtomFromString(StructLibTable::name);
  EXPECT_EQ(HostTableGet(name, kStructLibVersion + 1), nullptr);
  // The table is shared: asking again for the version in use gives the same pointer and not a
  // copy.
  EXPECT_EQ(HostTableGet(name, kStructLibVersion), hostSlots<StructLibTable>);
}

}  // namespace
