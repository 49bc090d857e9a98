#include "headless/programs/command_line/terminal.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>

#include "headless/files.h"

namespace {

volatile sig_atomic_t interrupted = 0;
std::vector<pid_t> workerIds;      ///< Changes only while interruptions wait.
constexpr unsigned kPatience = 5;  // seconds
constexpr std::size_t kProgressWidth = 76;

// A key at the terminal reaches the worker by itself. It is passed on under another signal, which does not
// count as a second interruption.
constexpr int kPassedOn = SIGUSR1;
constexpr int kSignals[] = {SIGINT, SIGTERM, SIGHUP, SIGALRM, kPassedOn};

void interrupt(int signal) {
  static volatile sig_atomic_t times = 0;
  if (signal != kPassedOn) times = times + 1;
  if (interrupted == 0) interrupted = signal == kPassedOn ? SIGTERM : signal;
  for (const pid_t worker : workerIds) ::kill(worker, kPassedOn);
  if (!workerIds.empty()) return;
  if (signal == SIGALRM || times > 1) {
    headless::dropTemporaries();
    ::_exit(128 + interrupted);
  }
  ::alarm(kPatience);
}

/// Names of files, fonts and pages come from anywhere; they do not steer the terminal or forge a line.
std::string harmless(std::string text) {
  for (std::size_t i = 0; i < text.size(); ++i) {
    const auto c = static_cast<unsigned char>(text[i]);
    if (c < ' ' || c == 0x7F) text[i] = ' ';
    // The other half of the control characters takes two bytes.
    if (i > 0 && text[i - 1] == '\xC2' && c >= 0x80 && c < 0xA0) text[i - 1] = text[i] = ' ';
  }
  return text;
}

}  // namespace

Terminal::Terminal() : watches_(::isatty(STDERR_FILENO) != 0) { headless::setUser(this); }

Terminal::~Terminal() {
  clearProgress();
  headless::setUser(nullptr);
}

void Terminal::say(const std::string& line) {
  clearProgress();
  std::fprintf(stderr, "%s\n", harmless(line).c_str());
}

std::int32_t Terminal::answer(const Message& message) {
  if (message.icon == kHostAlertError)
    heard_.errors.push_back(message.text);
  else if (holds_)
    heard_.remarks.push_back(message.text);
  else
    say(message.text);
  return 1;
}

void Terminal::progress(std::int32_t percent, const std::string& text) {
  show(std::to_string(percent) + " % " + text);
}

void Terminal::show(std::string line) {
  if (!watches_) return;
  line = harmless(line.substr(0, line.find_first_of("\r\n")));
  if (line.size() > kProgressWidth) {
    std::size_t end = kProgressWidth;
    while ((line[end] & 0xC0) == 0x80) --end;  // between two characters
    line.resize(end);
  }
  if (line == progress_) return;
  progress_ = line;
  std::fprintf(stderr, "\r\033[K%s", line.c_str());
}

bool Terminal::canceled() { return interrupted != 0; }

void Terminal::clearProgress() {
  if (!progress_.empty()) std::fputs("\r\033[K", stderr);
  progress_.clear();
}

void catchInterruptions() {
  struct sigaction action {};
  action.sa_handler = interrupt;
  action.sa_flags = SA_RESTART;
  sigfillset(&action.sa_mask);
  for (const int one : kSignals) ::sigaction(one, &action, nullptr);
}

int interruption() { return interrupted; }

void passInterruptionsTo(std::vector<pid_t> workers) {
  const Undisturbed whileItChanges;
  workerIds.swap(workers);
}

Undisturbed::Undisturbed() {
  sigset_t all;
  sigemptyset(&all);
  for (const int one : kSignals) sigaddset(&all, one);
  ::sigprocmask(SIG_BLOCK, &all, &before_);
}

Undisturbed::~Undisturbed() { ::sigprocmask(SIG_SETMASK, &before_, nullptr); }
