#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <optional>

#include "headless/plugin.h"
#include "headless/programs/command_line/batch.h"

// Runs a command of the plug-in on PDF files and saves the results.

namespace fs = std::filesystem;

namespace {

enum ExitCode { kDone = 0, kFailed = 1, kWrongCommandLine = 2, kIncomplete = 3, kInterrupted = 128 };

int run(const Request& request, Terminal& terminal) {
  std::error_code none;
  if (!fs::exists(request.plugin, none))
    throw std::runtime_error("the plug-in is missing: " + request.plugin + " has not been built");
  const headless::Plugin plugin(fs::absolute(request.plugin));
  if (!request.item.empty() && headless::menuItem(request.item) == nullptr)
    throw std::runtime_error("the plug-in " + plugin.name() + " does not offer " + request.command);
  std::optional<headless::BatchSequence> sequence;
  headless::BatchSequence* const batch = request.batch.empty() ? nullptr : &sequence.emplace(request.batch);

  catchInterruptions();
  const Outcome outcome = request.inputs.size() > 1
                              ? workOnAll(request, batch, terminal)
                              : workOnFile(request, request.inputs.front(), batch, terminal);
  return outcome == Outcome::failed ? kFailed : outcome == Outcome::incomplete ? kIncomplete : kDone;
}

/// Whoever starts the program may have closed the standard channels. Other files would get their numbers
/// then, and messages would be written into these.
void openStandardChannels() {
  int channel = 0;
  while (channel >= 0 && channel <= STDERR_FILENO) channel = ::open("/dev/null", O_RDWR);
  if (channel >= 0) ::close(channel);
}

}  // namespace

int main(int count, char** arguments) {
  openStandardChannels();
  ::signal(SIGPIPE, SIG_IGN);
  ::signal(SIGXFSZ, SIG_IGN);  // an error of the write, like a full disk
  ::signal(SIGCHLD, SIG_DFL);  // whoever started the program may ignore it; workers could not be waited for

  Terminal terminal;
  try {
    const Request request = readRequest({arguments + (count > 0), arguments + count});
    if (request.help) {
      std::fputs(kUsage, stdout);
      return kDone;
    }
    const int code = run(request, terminal);
    return code == kFailed && interruption() != 0 ? kInterrupted + interruption() : code;
  } catch (const WrongCommandLine& error) {
    terminal.say(std::string("tagwright: ") + error.what());
    std::fprintf(stderr, "\n%s", kUsage);
    return kWrongCommandLine;
  } catch (const std::exception& error) {
    terminal.say(std::string("tagwright: ") + error.what());
    return kFailed;
  }
}
