#pragma once
#include <signal.h>
#include <sys/types.h>

#include <string>
#include <vector>

#include "headless/viewer/viewer.h"

/// The person at the terminal, who is the host's user for as long as this lives.
class Terminal : public headless::User {
 public:
  /// What the plug-in had to say of one file.
  struct Heard {
    std::vector<std::string> errors, remarks;
    std::string report;  ///< Its temporary place; empty when there is none.
  };

  Terminal();
  ~Terminal() override;

  /// One line on standard error.
  void say(const std::string& line);
  /// A line that the next one takes the place of, for somebody who watches.
  void show(std::string line);
  /// From now on remarks wait for `heard`, like errors: among many files they need the name of theirs.
  void holdRemarks() { holds_ = true; }
  Heard heard() { return std::exchange(heard_, {}); }

  std::int32_t answer(const Message&) override;
  void progress(std::int32_t percent, const std::string& text) override;
  void report(const std::string& path) override { heard_.report = path; }
  bool canceled() override;

 private:
  void clearProgress();

  const bool watches_;
  bool holds_ = false;
  std::string progress_;
  Heard heard_;
};

/// From now on, interrupting asks the plug-in to stop. When it does not within some seconds, or at a second
/// interruption, the process ends.
void catchInterruptions();
/// The signal that interrupted, or 0.
int interruption();
/// While there are such processes, interruptions are their matter.
void passInterruptionsTo(std::vector<pid_t> workers);

/// Interruptions wait while this lives, so that nothing is left half done.
class Undisturbed {
 public:
  Undisturbed();
  ~Undisturbed();
  Undisturbed(const Undisturbed&) = delete;
  Undisturbed& operator=(const Undisturbed&) = delete;

 private:
  sigset_t before_;
};
