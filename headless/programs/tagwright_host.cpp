#include <signal.h>
#include <unistd.h>

#include <cstdio>
#include <cstring>
#include <exception>
#include <filesystem>
#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

#include "headless/plugin.h"
#include "headless/store.h"
#include "headless/viewer/run.h"
#include "headless/viewer/viewer.h"

// Runs a command of the plug-in on a PDF file and saves the result.

namespace fs = std::filesystem;

namespace {

constexpr const char* kUsage =
    "usage: tagwright COMMAND FILE.pdf [-o OUT.pdf] [--force]\n"
    "\n"
    "  tag           adds tags, so that screen readers can read the document\n"
    "  find-fields   finds the fields of a form that has none and adds them\n"
    "  tag-fields    adds a form's fields to the tags\n"
    "  order-fields  the same, with the tab order of the pages left alone\n"
    "\n"
    "Without -o the result stands beside the file, as FILE-tagged.pdf. A file that exists is only\n"
    "replaced with --force. In place of COMMAND, --menu ITEM or --batch NAME runs any menu item or batch\n"
    "command of the plug-in by its own name, and --plugin FILE loads another plug-in.\n";

struct Command {
  const char* name;
  const char* item;
};
constexpr Command kCommands[] = {
    {"tag", "Vantor:Tagwright"},
    {"find-fields", "Vantor:FindsFormFields"},
    {"tag-fields", "Vantor:AddFormFieldsToTags"},
    {"order-fields", "Vantor:OrderFormFields"},
};

// While a command runs, interrupting asks the plug-in to stop. When it does not within some seconds, the
// process ends. Nothing is half written then: the signals wait while the result is being saved.
volatile sig_atomic_t interrupted = 0;
constexpr unsigned kPatience = 5;

void interrupt(int signal) {
  if (signal == SIGALRM || interrupted != 0) ::_exit(128 + (signal == SIGALRM ? interrupted : signal));
  interrupted = signal;
  ::alarm(kPatience);
}

void catchInterruptions() {
  struct sigaction action {};
  action.sa_handler = interrupt;
  action.sa_flags = SA_RESTART;
  for (const int one : {SIGINT, SIGTERM, SIGHUP, SIGALRM}) ::sigaction(one, &action, nullptr);
}

sigset_t interruptions() {
  sigset_t all;
  sigemptyset(&all);
  for (const int one : {SIGINT, SIGTERM, SIGHUP, SIGALRM}) sigaddset(&all, one);
  return all;
}

/// The person at the terminal.
class Person : public headless::User {
 public:
  ~Person() override { clearLine(); }

  std::int32_t answer(const Message& message) override {
    clearLine();
    told_ |= message.icon == kHostAlertError;
    std::fprintf(stderr, "%s\n", message.text.c_str());
    return 1;
  }
  void progress(std::int32_t percent, const std::string& text) override {
    if (!watches_) return;
    std::string line = std::to_string(percent) + " % " + text.substr(0, text.find('\n'));
    if (line.size() > 76) {
      std::size_t end = 76;
      while ((line[end] & 0xC0) == 0x80) --end;  // between two characters
      line.resize(end);
    }
    if (line == line_) return;
    line_ = line;
    std::fprintf(stderr, "\r\033[K%s", line.c_str());
  }
  void report(const std::string& path) override {
    clearLine();
    std::fprintf(stderr, "Report: %s\n", path.c_str());
  }
  bool canceled() override { return interrupted != 0; }
  bool wasToldAnError() const { return told_; }

 private:
  void clearLine() {
    if (!line_.empty()) std::fputs("\r\033[K", stderr);
    line_.clear();
  }
  const bool watches_ = ::isatty(STDERR_FILENO) != 0;
  bool told_ = false;
  std::string line_;
};

struct Job {
  std::string command;      ///< As the user calls it.
  std::string item, batch;  ///< One of the two: the plug-in's name for it.
  std::string input, output, plugin;
  bool force = false;
};

/// Nothing when the line makes no sense.
std::optional<Job> read(const std::vector<std::string>& words) {
  Job job;
  const std::map<std::string, std::string*> options = {
      {"-o", &job.output}, {"--plugin", &job.plugin}, {"--menu", &job.item}, {"--batch", &job.batch}};
  bool onlyNames = false;
  std::vector<std::string> names;
  for (std::size_t i = 0; i < words.size(); ++i) {
    const std::string& word = words[i];
    if (onlyNames || word.empty() || word[0] != '-' || word == "-") {
      names.push_back(word);
    } else if (word == "--") {
      onlyNames = true;
    } else if (word == "--force" || word == "-f") {
      job.force = true;
    } else if (const auto option = options.find(word); option != options.end() && i + 1 < words.size()) {
      *option->second = words[++i];
    } else {
      return {};
    }
  }
  if (job.item.empty() && job.batch.empty() && !names.empty()) {
    job.command = names.front();
    names.erase(names.begin());
    for (const Command& command : kCommands)
      if (job.command == command.name) job.item = command.item;
  } else {
    job.command = job.item + job.batch;
  }
  if (names.size() != 1 || names[0].empty() || job.item.empty() == job.batch.empty()) return {};
  job.input = names[0];
  if (job.output.empty()) {
    fs::path beside = job.input;
    const std::string extension = beside.extension().string();
    const bool pdf = ::strcasecmp(extension.c_str(), ".pdf") == 0;
    beside.replace_filename((pdf ? beside.stem() : beside.filename()).string() + "-tagged.pdf");
    job.output = beside.string();
  }
  if (job.plugin.empty()) {
    const fs::path program = fs::read_symlink("/proc/self/exe");
    job.plugin = (program.parent_path().parent_path() / "lib" / "tagwright.so").string();
  }
  return job;
}

/// What would stop the result from being written is told before the work, not after it.
void checkOutput(const Job& job) {
  std::error_code error;
  const fs::path output = job.output;
  const fs::path folder = output.has_parent_path() ? output.parent_path() : fs::path(".");
  if (!fs::is_directory(folder, error)) throw std::runtime_error(folder.string() + ": no such folder");
  if (fs::is_directory(output, error)) throw std::runtime_error(job.output + " is a folder");
  if (fs::exists(output, error) && !fs::is_regular_file(output, error))
    throw std::runtime_error(job.output + " is no file that can be replaced");
  if (fs::exists(fs::symlink_status(output, error)) && !job.force)
    throw std::runtime_error(job.output + " exists already; --force replaces it");
  if (::access(folder.c_str(), W_OK | X_OK) != 0)
    throw std::runtime_error(folder.string() + ": " + std::strerror(errno));
}

std::string whyDisabled(const Job& job, HostDoc doc) {
  if (const std::string reason = headless::refusal(doc); !reason.empty()) return reason;
  const bool tagged = headless::isTagged(doc);
  if (job.command == "tag" && tagged) return "it is tagged already";
  if (job.command == "tag-fields")
    return tagged ? "it has no form fields to add" : "it has no tags yet: tag it first";
  if (job.command == "find-fields") return "it has no page with text";
  return "the command does not apply to it";
}

HostDoc opened(const std::string& path) {
  std::error_code none;
  if (fs::is_directory(path, none)) throw std::runtime_error(path + " is a folder");
  if (::access(path.c_str(), R_OK) != 0)
    throw std::runtime_error(path + " cannot be read: " + std::strerror(errno));
  try {
    return headless::openDocument(path);
  } catch (const QPDFExc&) {  // tells places in the file, which help nobody here
    throw std::runtime_error(path + " is no PDF document, or too damaged to be opened");
  } catch (const std::exception& error) {
    throw std::runtime_error(path + ": " + error.what());
  }
}

struct OpenDocument {
  explicit OpenDocument(const std::string& path) : doc(opened(path)) {}
  ~OpenDocument() { headless::closeDocument(doc); }
  OpenDocument(const OpenDocument&) = delete;
  OpenDocument& operator=(const OpenDocument&) = delete;
  HostDoc doc;
};

void run(const Job& job, const Person& person) {
  checkOutput(job);
  if (!fs::exists(job.plugin))
    throw std::runtime_error("the plug-in is missing: " + job.plugin + " has not been built");
  headless::Plugin plugin(job.plugin);
  const OpenDocument document(job.input);
  if (document.doc->pages.empty()) throw std::runtime_error(job.input + " has no pages that can be read");
  struct View {
    HostDoc doc;
    ~View() { headless::closeView(headless::viewOf(doc)); }
  } const view{document.doc};

  catchInterruptions();
  const auto ending = job.batch.empty() ? headless::runMenuCommand(job.item, document.doc)
                      : headless::runCommand(job.batch, document.doc) == kHostCommandDone
                          ? headless::Ending::succeeded
                          : headless::Ending::failed;
  const sigset_t waiting = interruptions();
  ::sigprocmask(SIG_BLOCK, &waiting, nullptr);
  if (interrupted != 0) throw std::runtime_error("interrupted; nothing was written");
  const std::string nothing = job.input + ": nothing was written";
  switch (ending) {
    case headless::Ending::succeeded:
      break;
    case headless::Ending::missing:
      throw std::runtime_error("the plug-in " + plugin.name() + " does not offer " + job.command);
    case headless::Ending::disabled:
      throw std::runtime_error(nothing + ", because " + whyDisabled(job, document.doc));
    case headless::Ending::failed:
      // The plug-in's own message says why, if there was one.
      throw std::runtime_error(person.wasToldAnError() ? nothing
                                                       : nothing + ", because the command did not succeed");
  }

  headless::saveDocument(document.doc, job.output);
}

}  // namespace

int main(int count, char** arguments) {
  const std::vector<std::string> words(arguments + (count > 0), arguments + count);
  if (!words.empty() && (words.back() == "--help" || words.back() == "-h")) {
    std::fputs(kUsage, stdout);
    return 0;
  }
  ::signal(SIGPIPE, SIG_IGN);
  ::signal(SIGXFSZ, SIG_IGN);  // an error of the write, like a full disk

  Person person;
  headless::setUser(&person);
  int result = 0;
  try {
    const auto job = read(words);
    if (!job) {
      std::fputs(kUsage, stderr);
      return 2;
    }
    run(*job, person);
  } catch (const std::exception& error) {
    person.answer({kHostAlertError, {}, std::string("tagwright: ") + error.what()});
    result = interrupted != 0 ? 128 + interrupted : 1;
  }
  headless::setUser(nullptr);
  return result;
}
