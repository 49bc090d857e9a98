/*
 * Loads the test plug-in into the host and checks what its menu and batch commands do, how they
 * end and which faults are noted. A recorder registers as the host's user, so the plug-in's
 * messages and progress land in two lists that the tests compare. Most of the flow is the same:
 * load the plug-in for one scope, open a document in memory, run commands by name, then close the
 * document while the plug-in is still loaded.
 */
#include <gtest/gtest.h>

#include "headless/calls.h"
#include "headless/plugin.h"
#include "headless/store.h"
#include "headless/viewer/run.h"
#include "headless/viewer/viewer.h"
#include "tests/headless/whole_host.h"
#include "tests/headless/written_pdf.h"

// The host loads a plug-in, runs its commands and takes note of what it must not do.

using headless::Ending;

namespace {

// Declare it before the plug-in: locals are destroyed in reverse order, so it still hears the
// message sent on unloading.
class Recorder : public headless::User {
 public:
  Recorder() { headless::setUser(this); }
  ~Recorder() override { headless::setUser(nullptr); }
  std::int32_t answer(const Message& message) override {
    told.push_back(message.text);
    return 1;
  }
  void progress(std::int32_t percent, const std::string&) override { percents.push_back(percent); }
  std::vector<std::string> told;
  std::vector<std::int32_t> percents;
};

class Plugin : public WholeHost {};

constexpr const char* kPlugin = BINARY_DIR "/lib/test_plugin.so";

TEST_F(Plugin, IsStartedAndEndedInOrder) {
  Recorder user;
  {
    // The inner block ends the plug-in before the messages are compared; otherwise "unload" would
    // be missing from the list.
    const headless::Plugin plugin(kPlugin);
    EXPECT_EQ(plugin.name(), "Test plug-in");
    const HostMenuItem item = headless::menuItem("Vantor:Tagwright");
    ASSERT_NE(item, nullptr);
    EXPECT_EQ(item->title, "M\u00e9n") << "from its string table";
  }
  EXPECT_EQ(user.told, (std::vector<std::string>{"export", "import", "initialise", "unload"}));
  EXPECT_EQ(headless::menuItem("Vantor:Tagwright"), nullptr);
  EXPECT_THROW(headless::Plugin("/nowhere/plugin.so"), std::runtime_error);
  // A second load after an unload must register the menu items afresh.
  const headless::Plugin again(kPlugin);
  EXPECT_NE(headless::menuItem("Vantor:Tagwright"), nullptr);
}

TEST_F(Plugin, ItsMenuItemsEndAsTheyDo) {
  Recorder user;
  const headless::Plugin plugin(kPlugin);
  const HostDoc doc = headless::openMemory(writtenPdf(onePage()));
  EXPECT_EQ(headless::runMenuCommand("Vantor:Tagwright", doc), Ending::succeeded);
  EXPECT_EQ(doc->pdf->getRoot().getKey("/TestMark").getIntValue(), 7);
  EXPECT_EQ(user.percents, std::vector<std::int32_t>{50});
  EXPECT_EQ(headless::runMenuCommand("Vantor:FindsFormFields", doc), Ending::failed);
  EXPECT_EQ(user.told.back(), "no fields here");
  // A command that is there but cannot run now ends differently from a name nobody registered.
  EXPECT_EQ(headless::runMenuCommand("Vantor:AddFormFieldsToTags", doc), Ending::disabled);
  EXPECT_EQ(headless::runMenuCommand("Nothing", doc), Ending::missing);
  headless::closeView(headless::viewOf(doc));
  EXPECT_EQ(user.told.back(), "document closes");
  headless::closeDocument(doc);
}

TEST_F(Plugin, BatchCommandsGetTheirDocument) {
  Recorder user;
  const headless::Plugin plugin(kPlugin);
  const HostDoc doc = headless::openMemory(writtenPdf(onePage()));
  EXPECT_EQ(headless::runCommand("Test", doc), kHostCommandDone);
  EXPECT_EQ(user.told.back(), "batch");
  EXPECT_THROW(headless::runCommand("Another", doc), std::runtime_error);
  headless::closeDocument(doc);
}

TEST_F(Plugin, FaultsAreNotedAndDoNoHarm) {
  const headless::Plugin plugin(kPlugin);
  const HostDoc doc = headless::openMemory(writtenPdf(onePage()));
  // Taken before the faulty commands run, so a frame left behind by one of them shows up as a
  // greater depth.
  const std::size_t depth = headless::frameDepth();
  const struct {
    const char* item;
    std::size_t faults;
  } cases[] = {{"Test:LeaveError", 0}, {"Test:LeaveFrame", 1}, {"Test:ThrowOut", 1}};
  for (const auto& c : cases) {
    // Cleared in each round, so the count belongs to one item.
    headless::clearFaults();
    EXPECT_EQ(headless::runMenuCommand(c.item, doc), Ending::failed) << c.item;
    EXPECT_EQ(headless::faults().size(), c.faults) << c.item;
    EXPECT_EQ(headless::frameDepth(), depth) << c.item;
  }
  headless::clearFaults();
  // The same plug-in must still work after its faults.
  EXPECT_EQ(headless::runMenuCommand("Vantor:Tagwright", doc), Ending::succeeded);
  headless::closeView(headless::viewOf(doc));
  headless::closeDocument(doc);
}

}  // namespace
