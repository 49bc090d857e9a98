#include "headless/programs/command_line/worker.h"

#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>

#include "headless/files.h"
#include "headless/programs/command_line/allocator.h"

namespace fs = std::filesystem;

namespace {

std::size_t mostMemory() {
  rusage usage{};
  ::getrusage(RUSAGE_SELF, &usage);
  return static_cast<std::size_t>(usage.ru_maxrss) * 1024;
}

}  // namespace

Worker::Folder::Folder() {
  try {
    name_ = headless::temporaryName();
    fs::create_directory(name_);
  } catch (const std::runtime_error&) {  // whoever needs a temporary file says so
    name_.clear();
  }
}

Worker::Folder::~Folder() {
  std::error_code none;
  if (!name_.empty()) fs::remove_all(name_, none);
}

void Worker::Folder::take() const {
  if (!name_.empty()) headless::keepTemporariesIn(name_);
}

Worker::Worker() : messages_(::memfd_create("messages", MFD_CLOEXEC)) {}

Worker::~Worker() {
  dismiss();
  if (messages_ >= 0) ::close(messages_);
}

bool Worker::begin() {
  int ends[2];
  if (::socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, ends) != 0) return false;
  process_ = ::fork();
  const bool inIt = process_ == 0;
  ::close(ends[inIt ? 0 : 1]);
  line_ = ends[inIt ? 1 : 0];
  process_ = std::max(process_, 0);
  return inIt;
}

void Worker::serve(const std::function<Outcome(std::size_t, Terminal&)>& work) const {
  leaveSharedMemory();
  ::dup2(messages_, STDERR_FILENO);
  folder_.take();
  Terminal terminal;
  terminal.holdRemarks();
  for (std::size_t number; ::recv(line_, &number, sizeof number, 0) == sizeof number;) {
    const Outcome outcome = work(number, terminal);
    terminal.heard();  // what came after the file's lines is not said of the next one
    // A file that failed may have been left in the middle, and a large one leaves much memory behind.
    const Answer answer{outcome, outcome == Outcome::failed || mostMemory() > kMemoryOfWorker / 2};
    if (::send(line_, &answer, sizeof answer, 0) != sizeof answer || answer.leaves) break;
  }
  ::_exit(0);
}

void Worker::give(std::size_t number) {
  file_ = number;
  ++given_;
  ::send(line_, &number, sizeof number, 0);  // one that is no more will not answer
}

std::optional<Worker::Answer> Worker::answer() {
  file_.reset();
  Answer given{};
  if (::recv(line_, &given, sizeof given, 0) != sizeof given) return {};
  return given;
}

std::string Worker::messages() {
  std::string text;
  char part[4096];
  for (ssize_t got; (got = ::pread(messages_, part, sizeof part, static_cast<off_t>(text.size()))) > 0;)
    text.append(part, static_cast<std::size_t>(got));
  // Both processes write at one place.
  if (::ftruncate(messages_, 0) == 0) ::lseek(messages_, 0, SEEK_SET);
  return text;
}

void Worker::hangUp() {
  if (line_ >= 0) ::close(std::exchange(line_, -1));
}

int Worker::dismiss() {
  hangUp();
  int status = 0;
  if (process_ > 0) ::waitpid(std::exchange(process_, 0), &status, 0);
  return status;
}
