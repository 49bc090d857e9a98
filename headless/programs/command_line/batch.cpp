#include "headless/programs/command_line/batch.h"

#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <map>
#include <memory>
#include <optional>
#include <sstream>

#include "headless/files.h"
#include "headless/programs/command_line/allocator.h"
#include "headless/programs/command_line/machine.h"
#include "headless/speller.h"

namespace fs = std::filesystem;

namespace {

/// A worker ends with this plus its outcome, which no accident does.
constexpr int kWorkerEnd = 100;

/// What a document of 2,000 pages takes.
constexpr std::size_t kMemoryOfWorker = std::size_t{256} << 20;

/// What a process has to say, for another to read once it has ended.
class Messages {
 public:
  Messages() : descriptor_(::memfd_create("messages", MFD_CLOEXEC)) {}
  ~Messages() {
    if (descriptor_ >= 0) ::close(descriptor_);
  }
  Messages(const Messages&) = delete;
  Messages& operator=(const Messages&) = delete;

  /// From now on this process speaks here.
  void take() const { ::dup2(descriptor_, STDERR_FILENO); }
  std::string all() const {
    std::string text;
    char part[4096];
    for (ssize_t got; (got = ::pread(descriptor_, part, sizeof part, static_cast<off_t>(text.size()))) > 0;)
      text.append(part, static_cast<std::size_t>(got));
    return text;
  }

 private:
  const int descriptor_;
};

/// A folder for the temporary files of a process, which may end without removing them.
class Scratch {
 public:
  Scratch() {
    try {
      name_ = headless::temporaryName();
      fs::create_directory(name_);
    } catch (const std::runtime_error&) {  // whoever needs a temporary file says so
      name_.clear();
    }
  }
  ~Scratch() {
    std::error_code none;
    if (!name_.empty()) fs::remove_all(name_, none);
  }
  Scratch(const Scratch&) = delete;
  Scratch& operator=(const Scratch&) = delete;

  void take() const {
    if (!name_.empty()) headless::keepTemporariesIn(name_);
  }

 private:
  std::string name_;
};

/// A file on its way: not begun, worked on by a process of its own, or ended with an outcome. One that brings
/// the program down or eats all memory so stops no other, and leaves nothing behind.
struct File {
  std::string input, output;
  fs::path place;      ///< Of the output.
  bool alone = false;  ///< No other is to be worked on meanwhile.

  struct Work {
    pid_t process = 0;
    Messages messages;
    Scratch scratch;
  };
  std::unique_ptr<Work> work = nullptr;

  std::optional<Outcome> outcome = {};
  std::string said = {};
  void end(Outcome how, std::string saying) {
    outcome = how;
    said = std::move(saying);
    work.reset();
  }
};

class Batch {
 public:
  Batch(const Request& request, headless::BatchSequence* sequence, Terminal& terminal)
      : request_(request), sequence_(sequence), terminal_(terminal) {
    for (const std::string& input : request.inputs) {
      const std::string output = request.outputFor(input);
      files_.push_back({input, output, placeOf(output).string()});
    }
  }

  Outcome run() {
    for (;;) {
      while (File* const next = nextFile()) begin(*next);
      tell();
      if (workers().empty()) return sum();
      awaitOne();
    }
  }

 private:
  std::vector<pid_t> workers() const {
    std::vector<pid_t> all;
    for (const File& file : files_)
      if (file.work != nullptr && file.work->process > 0) all.push_back(file.work->process);
    return all;
  }

  /// The first file that is left, if it can be begun now.
  File* nextFile() {
    if (interruption() != 0) return nullptr;
    const auto next = std::find_if(files_.begin(), files_.end(),
                                   [](const File& file) { return file.work == nullptr && !file.outcome; });
    if (next == files_.end()) return nullptr;
    const std::size_t running = workers().size();
    if (running == 0) return &*next;
    const auto inTheWay = [&](const File& file) {
      return file.work != nullptr && (file.alone || file.place == next->place);
    };
    if (next->alone || std::any_of(files_.begin(), files_.end(), inTheWay)) return nullptr;
    // Those that run may still need all that is theirs.
    return running < mostWorkers_ && running < freeMemory() / kMemoryOfWorker ? &*next : nullptr;
  }

  void begin(File& file) {
    // "a.pdf", "a.PDF" and "a" have one result, and --force is not meant for what this very call wrote.
    for (const File& other : files_)
      if (other.outcome.value_or(Outcome::failed) != Outcome::failed && other.place == file.place)
        return file.end(Outcome::failed,
                        failureLine(file.input, file.output + " is the result of " + other.input));

    file.work = std::make_unique<File::Work>();
    {
      const Undisturbed untilKnown;
      file.work->process = ::fork();
      passInterruptionsTo(file.work->process != 0 ? workers() : std::vector<pid_t>());
    }
    if (file.work->process == 0) {
      leaveSharedMemory();
      file.work->messages.take();
      file.work->scratch.take();
      Terminal terminal;
      terminal.holdRemarks();
      ::_exit(kWorkerEnd + static_cast<int>(workOnFile(request_, file.input, sequence_, terminal)));
    }
    if (file.work->process > 0) return;
    // There is no room for another process.
    file.work.reset();
    mostWorkers_ = workers().size();
    if (mostWorkers_ > 0) return;
    tell();
    terminal_.holdRemarks();
    file.end(workOnFile(request_, file.input, sequence_, terminal_), {});
  }

  void awaitOne() {
    siginfo_t ended{};
    if (::waitid(P_ALL, 0, &ended, WEXITED | WNOWAIT) != 0) throw std::runtime_error("the workers are lost");
    const auto file = std::find_if(files_.begin(), files_.end(), [&](const File& one) {
      return one.work != nullptr && one.work->process == ended.si_pid;
    });
    int status = 0;
    {
      const Undisturbed untilForgotten;  // its number may soon be another's
      ::waitpid(ended.si_pid, &status, 0);
      if (file == files_.end()) return;  // a process that was there before the program
      file->work->process = 0;
      passInterruptionsTo(workers());
    }
    const int outcome = WIFEXITED(status) ? WEXITSTATUS(status) - kWorkerEnd : -1;
    if (outcome >= 0 && outcome <= static_cast<int>(Outcome::failed)) {
      file->end(static_cast<Outcome>(outcome), file->work->messages.all());
    } else if (interruption() != 0) {
      file->end(Outcome::failed, failureLine(file->input, "interrupted"));
    } else if (!file->alone && WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL) {
      // So the system ends who takes the most, when there is too little memory for all.
      file->alone = true;
      file->work.reset();
    } else {
      file->end(Outcome::failed, failureLine(file->input, "the program broke down over it"));
    }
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
    std::string sum =
        std::to_string(files_.size()) + " files: " + std::to_string(count[Outcome::done]) + " done";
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
