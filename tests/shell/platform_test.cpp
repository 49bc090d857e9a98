/*
 * Tries the services that the plug-in takes from its surroundings: alerts, number formatting,
 * folder listings, network connections, icons and the desktop's display. Most checks replace one
 * host procedure or set up a small real counterpart, such as a listening socket or a virtual X
 * server, and then call the shell function on top of it. The desktop checks run in child processes
 * and report through their exit code, because the desktop library keeps its state until the
 * process ends.
 */
#include <arpa/inet.h>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "headless/install.h"
#include "headless/viewer/viewer.h"
#include "shell/alerts.h"
#include "shell/support/icons.h"
#include "shell/support/platform.h"

#include "shell/support/desktop.h"

namespace {

class Platform : public testing::Test {
 protected:
  Platform() { headless::installTables(); }
};

/// Presses one button of every message.
class Pressing : public headless::User {
 public:
  Pressing() { headless::setUser(this); }
  ~Pressing() override { headless::setUser(nullptr); }
  std::int32_t answer(const Message& message) override {
    // The whole message is kept so that a test can look at text and icon after the call has
    // returned.
    last = message;
    return button;
  }
  std::int32_t button = 1;
  Message last;
};

TEST_F(Platform, AnswersOfAlertsFollowTheirButtons) {
  Pressing user;
  // Rows are sets of buttons, columns the button pressed. The two functions number their answers
  // differently: in the third set the first button gives 3 from one and 4 from the other. With a
  // single button, one answers 0 to presses of buttons 2 and 3, the other 1.
  const std::int16_t byParams[4][3] = {{1, 0, 0}, {1, 2, 0}, {3, 4, 0}, {3, 4, 2}};
  const std::int32_t plain[4][3] = {{1, 1, 1}, {1, 2, 0}, {4, 3, 0}, {4, 3, 2}};
  // The loop counts in the user's own field, so the current value is what the next message is
  // answered with.
  for (user.button = 1; user.button <= 3; ++user.button) {
    for (std::int16_t set = 0; set < 4; ++set) {
      const int pressed = user.button - 1;
      // This function counts the sets from 1, the other from 0.
      EXPECT_EQ(miQVAlertChar(nullptr, 2, static_cast<std::int16_t>(set + 1), "Sure?", 1),
                byParams[set][pressed]);
      EXPECT_EQ(mdAlertStr(nullptr, 1, set, "%s of %ld", "one", 2), plain[set][pressed]);
    }
  }
  // The formatting alert runs second in the loop, so the last message seen is its own.
  EXPECT_EQ(user.last.text, "one of 2");
  EXPECT_EQ(user.last.icon, kHostAlertNotice);
  // There are four sets, and a number beyond them is answered with 0.
  EXPECT_EQ(miQVAlertChar(nullptr, 2, 5, "", 1), 0);

  HostTableImpl<ViewerTable> table(hostSlots<ViewerTable>);
  // The replacement raises a host error before it can return 1, so the answer has to come from the
  // caller's handling of the error.
  table.provide(HostAlertWithParams, [](const HostAlertRecord*) -> std::int32_t {
    HostErrorRaise(7);
    return 1;
  });
  const HostTableSwap<ViewerTable> swap(table.slots());
  EXPECT_EQ(miQVAlertChar(nullptr, 2, 1, "", 1), 0) << "a host error";
}

TEST_F(Platform, NumbersAreWrittenWithAPoint) {
  HostTableImpl<ViewerUITable> table(hostSlots<ViewerUITable>);
  table.provide(HostUIGetDecimalSeparator, [] { return ","; });
  const HostTableSwap<ViewerUITable> swap(table.slots());
  char buffer[16];
  // The replacement works on the finished text, not on the number alone: the literal comma in the
  // format becomes a point as well.
  FloatToCString(buffer, sizeof buffer, "%.2f,5", 1.5);
  EXPECT_STREQ(buffer, "1.50.5");
}

TEST_F(Platform, FoldersAreRead) {
  const std::filesystem::path folder = testing::TempDir() + "tagwright_listing";
  std::filesystem::create_directories(folder);
  // Makes 69 names ending in ".PDF" and one in ".txt". The search uses a lower case pattern, so
  // the count also shows that case does not matter.
  for (int i = 0; i < 70; ++i) std::ofstream(folder / (std::to_string(i) + (i == 3 ? ".txt" : ".PDF")));
  DirectoryListing listing;
  int count = 0;
  // The first call opens the listing and gives the first match, later ones continue it until null.
  // Counting those that exist demands full paths, since a bare name would not be found from the
  // working directory.
  for (const char* at = mdReadDir(folder.c_str(), "*.pdf", &listing); at != nullptr;
       at = mdReadNext(&listing))
    count += std::filesystem::exists(at);
  EXPECT_EQ(count, 69);
  mdCloseDir(&listing);
  // The listing can be used again once it is closed, and a folder that is not there gives null at
  // once.
  EXPECT_EQ(mdReadDir("/nowhere", "*", &listing), nullptr);
  std::filesystem::remove_all(folder);
}

TEST_F(Platform, ConnectionsAreTried) {
  const int server = ::socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in place{};
  place.sin_family = AF_INET;
  // The port stays 0, which lets the system choose a free one; getsockname then tells which.
  place.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  socklen_t size = sizeof place;
  ASSERT_EQ(::bind(server, reinterpret_cast<sockaddr*>(&place), size), 0);
  ASSERT_EQ(::getsockname(server, reinterpret_cast<sockaddr*>(&place), &size), 0);
  const std::uint16_t port = ntohs(place.sin_port);
  // The socket is bound but does not listen yet, so the port is certainly known and still refuses
  // connections.
  EXPECT_FALSE(mdNetworkCanConnect("127.0.0.1", port, 1000)) << "nobody listens yet";
  ASSERT_EQ(::listen(server, 1), 0);
  EXPECT_TRUE(mdNetworkCanConnect("127.0.0.1", port, 1000));
  EXPECT_FALSE(mdNetworkCanConnect("no address", port, 1000));
  ::close(server);
  char address[INET_ADDRSTRLEN];
  EXPECT_TRUE(mdNetworkResolveHostname("127.0.0.1", address, 0)) << "without a limit";
  EXPECT_STREQ(address, "127.0.0.1");
}

TEST_F(Platform, IconLayersAreReadOneAfterTheOther) {
  // Derives from the host's record so that the procedure can cast the bundle it receives back and
  // reach the bytes.
  struct Picture : HostIconBundleRec {
    const char* normal;
  };
  constexpr HostIconBundleProcs procs = {[](HostIconBundle bundle, std::int32_t state) -> HostStream {
                                           const char* const bytes = static_cast<Picture*>(bundle)->normal;
                                           // Three bytes without the terminating zero, so two
                                           // pictures together hold six. A picture exists for
                                           // state 0 alone.
                                           return state == 0 ? HostStreamOpenMemory(bytes, 3) : nullptr;
                                         },
                                         nullptr};
  Picture bottom{{kHostIconBundleMark, kHostIconBundleVersion, &procs}, "abc"};
  Picture top{{kHostIconBundleMark, kHostIconBundleVersion, &procs}, "def"};
  const HostIconBundle both = IconLayer(&bottom, &top);
  const HostStream stream = both->procs->openPicture(both, 0);
  char bytes[8] = "";
  // One read has to cross from the first picture into the second: "abc" and then "de". The next
  // read also asks for five but gets the single byte that is left.
  EXPECT_EQ(HostStreamRead(bytes, 1, 5, stream), 5);
  EXPECT_STREQ(bytes, "abcde");
  EXPECT_EQ(HostStreamRead(bytes, 1, 5, stream), 1);
  HostStreamClose(stream);
  // Neither layer has a picture for state 1, so the combined bundle has none either.
  EXPECT_EQ(both->procs->openPicture(both, 1), nullptr);
  both->procs->destroy(both);
}

TEST_F(Platform, IconsAreFoundByNameInAllTheirStates) {
  void* const library = ::dlopen(BINARY_DIR "/lib/Tagwright.DEU", RTLD_NOW);
  ASSERT_NE(library, nullptr) << ::dlerror();
  mdSetLocaleDependentResourceHandle(library);
  // Static because the replacement procedure is a plain function pointer and can reach nothing
  // local.
  static std::vector<HostIconEntry> entries;
  static HostIconBundleRec bundle;
  HostTableImpl<ViewerTable> table(hostSlots<ViewerTable>);
  table.provide(HostIconBundleNew, [](std::int32_t, const HostIconEntry* first, std::int32_t count) {
    entries.assign(first, first + count);
    return &bundle;
  });
  const HostTableSwap<ViewerTable> swap(table.slots());
  // The extension is part of the name, so asking for a GIF does not find the PNG.
  EXPECT_EQ(miGetIconBundle6FromName("A_Sm_D.gif"), nullptr);
  EXPECT_EQ(miGetIconBundle6FromName("A_Sm_D.png"), &bundle);
  // One bundle is built from three pictures, in the order of their states. The streams come to the
  // replacement open, and the test has to close them.
  ASSERT_EQ(entries.size(), 3u);
  for (std::int32_t state = 0; state < 3; ++state) {
    const auto& entry = entries[static_cast<std::size_t>(state)];
    char bytes[16] = "";
    EXPECT_EQ(entry.state, state);
    HostStreamRead(bytes, 1, sizeof bytes, entry.picture);
    EXPECT_STREQ(bytes, "picture");
    HostStreamClose(entry.picture);
  }
  // Emptying the list shows whether a bundle is built again; the second request must return the
  // same one without doing so.
  entries.clear();
  EXPECT_EQ(miGetIconBundle6FromName("A_Sm_D.png"), &bundle);
  EXPECT_TRUE(entries.empty()) << "kept from the first call";
  // The resource library is set for the whole process, so it is taken back for later tests.
  mdSetLocaleDependentResourceHandle(nullptr);
}

// The desktop's library keeps what it allocates until the process ends, so each of these has one of its own.

int withoutDisplay() {
  ::unsetenv("DISPLAY");
  // Gives 0 when every desktop call answers null or 0, so that the result can serve as an exit
  // code.
  return mdInitUtils() == nullptr && gtk_widget_get_xdisplay(nullptr) == nullptr &&
                 gtk_widget_get_xwindow(nullptr) == 0 && gtk_widget_get_xscreen(nullptr) == nullptr
             ? 0
             : 1;
}

// Starts a virtual X server and returns 0 on success, otherwise a number that tells how far it
// got: 1 without a pipe, 2 without a display, 3 without the window, 4 without its X window, 5 with
// the wrong screen.
int withDisplay() {
  int ends[2];
  if (::pipe(ends) != 0) return 1;
  const pid_t server = ::fork();
  if (server == 0) {
    // The server inherits the writing end of the pipe and is told its descriptor as text. If it
    // cannot be started, the child leaves at once and does not run on as a second copy of the
    // test.
    const std::string number = std::to_string(ends[1]);
    ::close(ends[0]);
    ::execlp("Xvfb", "Xvfb", "-displayfd", number.c_str(), "-screen", "0", "640x480x24", nullptr);
    ::_exit(1);
  }
  ::close(ends[1]);
  std::string display = ":";  // the server tells its number once it is ready
  // Reads up to the line's end. The parent has closed its own writing end, so a server that dies
  // ends the loop instead of blocking it, and the display stays ":".
  for (char c; ::read(ends[0], &c, 1) == 1 && c != '\n';) display += c;
  int step = 2;
  if (display.size() > 1) {
    ::setenv("DISPLAY", display.c_str(), 1);
    GtkWidget* const window = mdInitUtils();
    ++step;
    if (window != nullptr && window == gParentWindow && gtk_widget_get_xdisplay(window) != nullptr) ++step;
    if (step == 4 && gtk_widget_get_xwindow(window) != 0) ++step;
    if (step == 5 &&
        gtk_widget_get_xscreen(window) == DefaultScreenOfDisplay(gtk_widget_get_xdisplay(window)))
      step = 0;
  }
  ::kill(server, SIGKILL);
  ::waitpid(server, nullptr, 0);
  // The server has been killed and waited for by now, so it does not outlive the check.
  return step;
}

TEST_F(Platform, DesktopIsAskedForWindows) {
  // In this style the child starts the test program anew instead of continuing a fork, so it
  // begins without desktop state.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  EXPECT_EXIT(::_exit(withoutDisplay()), testing::ExitedWithCode(0), "");
  EXPECT_EXIT(::_exit(withDisplay()), testing::ExitedWithCode(0), "");
}

}  // namespace
