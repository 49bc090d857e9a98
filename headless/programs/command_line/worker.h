#pragma once
#include <functional>
#include <optional>
#include <string>

#include "headless/programs/command_line/one_file.h"

/// What a process may take: a document of 2,000 pages needs so much.
constexpr std::size_t kMemoryOfWorker = std::size_t{256} << 20;

/// A process that works on one file of a batch after the other. What it read and made ready for the first
/// serves the others, too, which halves their time. The batch begins it, gives it files by their number, and
/// dismisses it. A file that brings it down or eats all memory stops no other, and leaves nothing behind.
class Worker {
 public:
  Worker();
  ~Worker();
  Worker(const Worker&) = delete;
  Worker& operator=(const Worker&) = delete;

  /// Begins the process, which knows all that this one knows. True in the new one, which is to call `serve`.
  bool begin();
  /// Works on what is given, until nothing more can come.
  [[noreturn]] void serve(const std::function<Outcome(std::size_t number, Terminal&)>& work) const;

  /// 0 when there was no room for another process.
  pid_t process() const { return process_; }

  void give(std::size_t number);
  /// The file that it works on.
  std::optional<std::size_t> file() const { return file_; }
  /// Whether it had no other before.
  bool isNew() const { return given_ < 2; }

  /// Can be read from when it has ended the file, or broken down.
  int line() const { return line_; }
  struct Answer {
    Outcome outcome;
    bool leaves;  ///< It takes no other file.
  };
  /// Waits for the end of the file. Empty when the worker broke down.
  std::optional<Answer> answer();
  /// What it said since the last call.
  std::string messages();

  /// It ends when it has no file any more.
  void hangUp();
  /// Waits for its end, and answers how that came, as waitpid() does.
  int dismiss();

 private:
  /// For the temporary files of the process, which may end without removing them.
  class Folder {
   public:
    Folder();
    ~Folder();
    Folder(const Folder&) = delete;
    Folder& operator=(const Folder&) = delete;
    void take() const;

   private:
    std::string name_;
  };

  const Folder folder_;
  const int messages_;
  int line_ = -1;
  pid_t process_ = 0;
  std::optional<std::size_t> file_;
  std::size_t given_ = 0;
};
