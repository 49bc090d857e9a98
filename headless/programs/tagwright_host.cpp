#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <map>
#include <optional>

#include "headless/files.h"
#include "headless/plugin.h"
#include "headless/programs/command_line/one_file.h"

// Runs a command of the plug-in on PDF files and saves the results.

namespace fs = std::filesystem;

namespace {

enum ExitCode { kDone = 0, kFailed = 1, kWrongCommandLine = 2, kIncomplete = 3, kInterrupted = 128 };

/// A worker ends with this plus its outcome, which no accident does.
constexpr int kWorkerEnd = 100;

/// Works on the file in a process of its own: one that brings the program down or eats all memory stops no
/// other, and leaves nothing behind.
Outcome workApart(const Request& request, const std::string& input, headless::BatchSequence* batch,
                  Terminal& terminal) {
  const std::string scratch = headless::temporaryName();
  fs::create_directory(scratch);
  pid_t worker = -1;
  {
    const Undisturbed untilKnown;
    worker = ::fork();
    passInterruptionsTo(std::max(worker, 0));
  }
  if (worker < 0) return workOnFile(request, input, batch, terminal);
  if (worker == 0) {
    headless::keepTemporariesIn(scratch);
    ::_exit(kWorkerEnd + static_cast<int>(workOnFile(request, input, batch, terminal)));
  }
  int status = 0;
  const bool ended = ::waitpid(worker, &status, 0) == worker && WIFEXITED(status);
  passInterruptionsTo(0);
  std::error_code none;
  fs::remove_all(scratch, none);

  const int outcome = ended ? WEXITSTATUS(status) - kWorkerEnd : -1;
  if (outcome >= 0 && outcome <= static_cast<int>(Outcome::failed)) return static_cast<Outcome>(outcome);
  terminal.say(failureLine(input, interruption() != 0 ? "interrupted" : "the program broke down over it"));
  return Outcome::failed;
}

/// The same for all names of a file, whether it exists or not.
fs::path placeOf(const std::string& name) {
  std::error_code error;
  const fs::path place = fs::weakly_canonical(fs::absolute(name, error), error);
  return error ? fs::path(name) : place;
}

int workOnAll(const Request& request, headless::BatchSequence* batch, Terminal& terminal) {
  terminal.holdRemarks();
  std::map<Outcome, std::size_t> count;
  std::size_t left = request.inputs.size();
  // "a.pdf", "a.PDF" and "a" have one result, and --force is not meant for what this very call wrote.
  std::map<fs::path, std::string> writtenFor;
  for (const std::string& input : request.inputs) {
    if (interruption() != 0) break;
    --left;
    const std::string output = request.outputFor(input);
    if (const auto taken = writtenFor.find(placeOf(output)); taken != writtenFor.end()) {
      terminal.say(failureLine(input, output + " is the result of " + taken->second));
      ++count[Outcome::failed];
      continue;
    }
    const Outcome outcome = workApart(request, input, batch, terminal);
    if (outcome != Outcome::failed) writtenFor.emplace(placeOf(output), input);
    ++count[outcome];
  }
  std::string sum =
      std::to_string(request.inputs.size()) + " files: " + std::to_string(count[Outcome::done]) + " done";
  for (const auto& [number, words] : {std::pair{count[Outcome::remarked], " done with remarks"},
                                      {count[Outcome::incomplete], " written but not whole"},
                                      {count[Outcome::failed], " not written"},
                                      {left, " not begun"}})
    if (number > 0) sum += ", " + std::to_string(number) + words;
  terminal.say(sum);
  if (count[Outcome::failed] + left > 0) return kFailed;
  return count[Outcome::incomplete] > 0 ? kIncomplete : kDone;
}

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
  if (request.inputs.size() > 1) return workOnAll(request, batch, terminal);
  const Outcome outcome = workOnFile(request, request.inputs.front(), batch, terminal);
  return outcome == Outcome::failed ? kFailed : outcome == Outcome::incomplete ? kIncomplete : kDone;
}

}  // namespace

int main(int count, char** arguments) {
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
