#include "headless/programs/command_line/batch.h"

#include <poll.h>
#include <sys/wait.h>

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <sstream>

#include "headless/programs/command_line/allocator.h"
#include "headless/programs/command_line/machine.h"
#include "headless/programs/command_line/worker.h"
#include "headless/speller.h"

namespace fs = std::filesystem;

namespace {

struct File {
  std::string input, output;
  fs::path source, place;  ///< Where these are.
  bool begun = false;
  /// What it needs at its next try, after a worker broke down over it.
  enum class Needs {
    anyWorker,
    newWorker,  ///< Others before it may have spoiled the last one.
    machine,    ///< No other is to be worked on meanwhile.
  } needs = Needs::anyWorker;
  std::optional<Outcome> outcome = {};
  std::string said = {};

  void end(Outcome how, std::string saying) {
    outcome = how;
    said = std::move(saying);
  }
  void tryAgain(Needs with) {
    needs = with;
    begun = false;
  }
  /// Whether one of the two writes what the other reads or writes.
  bool meets(const File& other) const {
    return place == other.place || place == other.source || source == other.place;
  }
};

class Batch {
 public:
  Batch(const Request& request, headless::BatchSequence* sequence, Terminal& terminal)
      : request_(request), sequence_(sequence), terminal_(terminal) {
    for (const std::string& input : request.inputs) {
      const std::string output = request.outputFor(input);
      files_.push_back({input, output, placeOf(input), placeOf(output)});
    }
  }

  Outcome run() {
    for (;;) {
      while (File* const next = nextFile()) begin(*next);
      tell();
      if (running() == 0) break;
      awaitOne();
    }
    dismissIdle();
    return sum();
  }

 private:
  std::size_t running() const {
    return static_cast<std::size_t>(
        std::count_if(workers_.begin(), workers_.end(), [](const auto& worker) { return worker->file(); }));
  }

  /// The first file that is left, if it can be begun now.
  File* nextFile() {
    if (interruption() != 0) return nullptr;
    const auto next =
        std::find_if(files_.begin(), files_.end(), [](const File& file) { return !file.begun; });
    if (next == files_.end()) return nullptr;
    const std::size_t now = running();
    if (now == 0) return &*next;
    const auto inTheWay = [&](const auto& worker) {
      if (!worker->file()) return false;
      const File& file = files_[*worker->file()];
      return file.needs == File::Needs::machine || file.meets(*next);
    };
    if (next->needs == File::Needs::machine || std::any_of(workers_.begin(), workers_.end(), inTheWay))
      return nullptr;
    // Those that run may still need all that is theirs.
    return now < mostWorkers_ && now < freeMemory() / kMemoryOfWorker ? &*next : nullptr;
  }

  void begin(File& file) {
    file.begun = true;
    // "a.pdf", "a.PDF" and "a" have one result, and --force is not meant for what this very call wrote.
    for (const File& other : files_)
      if (other.outcome.value_or(Outcome::failed) != Outcome::failed && other.place == file.place)
        return file.end(Outcome::failed,
                        failureLine(file.input, file.output + " is the result of " + other.input));

    if (file.needs != File::Needs::anyWorker) dismissIdle();
    if (Worker* const worker = idleWorker())
      return worker->give(static_cast<std::size_t>(&file - files_.data()));
    // There is no room for another process.
    mostWorkers_ = running();
    if (mostWorkers_ > 0) {
      file.begun = false;
      return;
    }
    tell();
    terminal_.holdRemarks();
    file.end(workOnFile(request_, file.input, sequence_, terminal_), {});
  }

  /// One that waits for a file, or a new one. Null when there is none.
  Worker* idleWorker() {
    for (const auto& worker : workers_)
      if (!worker->file()) return worker.get();
    auto worker = std::make_unique<Worker>();
    if (begin(*worker))
      worker->serve([this](std::size_t number, Terminal& terminal) {
        return workOnFile(request_, files_[number].input, sequence_, terminal);
      });
    if (worker->process() == 0) return nullptr;
    return workers_.emplace_back(std::move(worker)).get();
  }

  /// True in the new process, which has nothing to do with the others.
  bool begin(Worker& worker) {
    const Undisturbed untilKnown;
    const bool inIt = worker.begin();
    if (inIt)
      for (const auto& other : workers_) other->hangUp();
    passInterruptionsTo(inIt ? std::vector<pid_t>() : processes(worker.process()));
    return inIt;
  }

  std::vector<pid_t> processes(pid_t another = 0) const {
    std::vector<pid_t> all;
    if (another != 0) all.push_back(another);
    for (const auto& worker : workers_) all.push_back(worker->process());
    return all;
  }

  int dismiss(Worker& worker) {
    const Undisturbed untilForgotten;  // its number may soon be another's
    const int status = worker.dismiss();
    std::erase_if(workers_, [&](const auto& one) { return one.get() == &worker; });
    passInterruptionsTo(processes());
    return status;
  }

  void dismissIdle() {
    const Undisturbed untilForgotten;
    std::erase_if(workers_, [](const auto& worker) { return !worker->file(); });
    passInterruptionsTo(processes());
  }

  void awaitOne() {
    std::vector<pollfd> lines;
    for (const auto& worker : workers_) lines.push_back({worker->file() ? worker->line() : -1, POLLIN, 0});
    if (::poll(lines.data(), lines.size(), -1) < 0) return;  // interrupted
    for (std::size_t i = lines.size(); i-- > 0;)
      if (lines[i].revents != 0) end(*workers_[i]);
  }

  /// Of the file that the worker has ended, or broken down over.
  void end(Worker& worker) {
    File& file = files_[*worker.file()];
    if (const auto answer = worker.answer()) {
      file.end(answer->outcome, worker.messages());
      if (answer->leaves) dismiss(worker);
      return;
    }
    const bool wasNew = worker.isNew();
    const int status = dismiss(worker);
    if (interruption() != 0)
      file.end(Outcome::failed, failureLine(file.input, "interrupted"));
    else if (!wasNew)
      file.tryAgain(File::Needs::newWorker);
    else if (file.needs != File::Needs::machine && WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL)
      // So the system ends who takes the most, when there is too little memory for all.
      file.tryAgain(File::Needs::machine);
    else
      file.end(Outcome::failed,
               failureLine(file.input, WIFEXITED(status) && WEXITSTATUS(status) == kEndedWithoutMemory
                                           ? "there is not enough memory for it"
                                           : "the program broke down over it"));
  }

  void tell() {
    for (; told_ < files_.size() && files_[told_].outcome; ++told_) {
      std::istringstream lines(files_[told_].said);
      for (std::string line; std::getline(lines, line);) terminal_.say(line);
    }
    const auto ended = std::count_if(files_.begin(), files_.end(),
                                     [](const File& file) { return file.outcome.has_value(); });
    if (told_ < files_.size())
      terminal_.show(std::to_string(ended) + " of " + std::to_string(files_.size()) + " files");
  }

  Outcome sum() {
    std::map<Outcome, std::size_t> count;
    std::size_t left = 0;
    for (const File& file : files_) ++(file.outcome ? count[*file.outcome] : left);
    const std::size_t all = files_.size() - count[Outcome::leftAlone];
    std::string sum = std::to_string(all) + (all == 1 ? " file: " : " files: ") +
                      std::to_string(count[Outcome::done]) + " done";
    for (const auto& [number, words] : {std::pair{count[Outcome::remarked], " done with remarks"},
                                        {count[Outcome::incomplete], " written but not whole"},
                                        {count[Outcome::failed], " not written"},
                                        {left, " not begun"}})
      if (number > 0) sum += ", " + std::to_string(number) + words;
    terminal_.say(sum);
    if (left > 0) return Outcome::failed;
    return std::max_element(files_.begin(), files_.end(),
                            [](const File& a, const File& b) { return a.outcome < b.outcome; })
        ->outcome.value();
  }

  const Request& request_;
  headless::BatchSequence* const sequence_;
  Terminal& terminal_;
  std::vector<File> files_;
  std::vector<std::unique_ptr<Worker>> workers_;
  std::size_t mostWorkers_ = usableProcessors();
  std::size_t told_ = 0;  ///< So many of the first files.
};

}  // namespace

Outcome workOnAll(const Request& request, headless::BatchSequence* sequence, Terminal& terminal) {
  if (request.readsWords) {
    const SharedMemory forAllWorkers;
    headless::readDictionaries();
  }
  return Batch(request, sequence, terminal).run();
}
