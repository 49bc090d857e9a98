/*
 * Starts the host program through bash in a scratch folder and judges it by its exit code, its
 * messages on standard error and the files it leaves there. The fixture writes one valid input,
 * and a helper spawns the program, collects its messages through a pipe and can send a signal
 * while it waits. Comparing the whole set of file names before and after a run also reveals
 * leftovers such as temporary files. Exit code 1 is expected when the work fails, 2 when the
 * command line is wrong, and 128 plus the signal number after an interruption.
 */
#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>
#include <qpdf/QPDFWriter.hh>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <set>

#include "headless/document/saving.h"
#include "tests/headless/whole_host.h"
#include "tests/headless/written_pdf.h"

// The program as a user runs it: what it writes, what it leaves alone, and what its exit code tells.

namespace fs = std::filesystem;

namespace {

// The code is the exit code, or the negated signal number if a signal killed the child, or -1 with
// "no pipe" if the run could not begin.
struct Ran {
  int code;
  std::string messages;
};

class Program : public WholeHost {
 protected:
  Program() { put("in.pdf", writtenPdf(onePage())); }

  // The temporary stream closes at the end of the statement, so the bytes are in the file before a
  // program is started on it.
  void put(const std::string& name, const std::string& bytes) { std::ofstream(folder_.file(name)) << bytes; }
  std::string get(const std::string& name) { return bytesOf(folder_.file(name)); }
  // Folders count as well as files, and a set makes the order of the directory listing irrelevant.
  std::set<std::string> files() {
    std::set<std::string> names;
    for (const auto& item : fs::directory_iterator(folder_.file("")))
      names.insert(item.path().filename().string());
    return names;
  }

  /// Runs the program in the folder. A signal is sent once the plug-in waits.
  Ran run(const std::string& words, int signal = 0) {
    // With exec the program replaces bash and keeps its process id, so the signal sent to the
    // child reaches the program itself. Without it, the words may hold further shell commands.
    const std::string line = "cd '" + folder_.file("") + "'; " + (signal != 0 ? "exec " : "") +
                             BINARY_DIR "/bin/tagwright_host --plugin " BINARY_DIR "/lib/test_plugin.so " +
                             words;
    int ends[2];
    if (::pipe(ends) != 0) return {-1, "no pipe"};
    posix_spawn_file_actions_t actions;
    // The actions run in the order they are added: standard error must become the pipe before the
    // pipe's own descriptors are closed in the child.
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, ends[1], STDERR_FILENO);
    posix_spawn_file_actions_addclose(&actions, ends[0]);
    posix_spawn_file_actions_addclose(&actions, ends[1]);
    const char* const arguments[] = {"bash", "-c", line.c_str(), nullptr};
    pid_t child = 0;
    ::posix_spawn(&child, "/bin/bash", &actions, nullptr, const_cast<char**>(arguments), environ);
    // The parent gives up its write end as well; while it stayed open, the reading loop would not
    // see the end of the pipe after the child had gone.
    posix_spawn_file_actions_destroy(&actions);
    ::close(ends[1]);
    Ran ran{};
    char buffer[256];
    // Counts as sent from the start if no signal is wanted. Otherwise the search goes over the
    // text gathered so far, because one read may end in the middle of "waiting".
    bool sent = signal == 0;
    for (ssize_t got; (got = ::read(ends[0], buffer, sizeof buffer)) > 0;) {
      ran.messages.append(buffer, static_cast<std::size_t>(got));
      if (!sent && ran.messages.find("waiting\n") != std::string::npos) {
        ::kill(child, signal);
        sent = true;
      }
    }
    ::close(ends[0]);
    // Waiting comes after reading to the end: a child with more messages than the pipe holds would
    // block, and waiting first would then hang.
    int status = 0;
    ::waitpid(child, &status, 0);
    // A death by signal 9 gives -9, which cannot be mistaken for an exit code, as those are 0 to
    // 255.
    ran.code = WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    return ran;
  }

  const ScratchFolder folder_;
};

TEST_F(Program, WritesTheResultBesideTheFile) {
  const std::string before = get("in.pdf");
  const Ran ran = run("tag in.pdf");
  EXPECT_EQ(ran.code, 0) << ran.messages;
  EXPECT_EQ(files(), (std::set<std::string>{"in.pdf", "in-tagged.pdf"}));
  EXPECT_EQ(get("in.pdf"), before);
  QPDF result;
  result.processFile(folder_.file("in-tagged.pdf").c_str());
  EXPECT_TRUE(result.getRoot().hasKey("/TestMark"));
}

TEST_F(Program, RunsAnythingByThePluginsOwnName) {
  EXPECT_EQ(run("--menu Vantor:Tagwright in.pdf -o menu.pdf").code, 0);
  const Ran batch = run("--batch Test in.pdf -o batch.pdf");
  EXPECT_EQ(batch.code, 0);
  EXPECT_NE(batch.messages.find("batch\n"), std::string::npos) << batch.messages;
  EXPECT_EQ(files(), (std::set<std::string>{"in.pdf", "menu.pdf", "batch.pdf"}));
  // An unknown menu command fails with 1, but two commands at once are a wrong command line and
  // give 2.
  EXPECT_EQ(run("--menu Nothing in.pdf").code, 1);
  EXPECT_EQ(run("--menu Nothing --batch Test in.pdf").code, 2);
}

TEST_F(Program, ReplacesOnlyWhenTold) {
  put("out.pdf", "mine");
  EXPECT_EQ(run("tag in.pdf -o out.pdf").code, 1);
  EXPECT_EQ(get("out.pdf"), "mine");
  EXPECT_EQ(run("tag in.pdf -o out.pdf --force").code, 0);
  EXPECT_EQ(get("out.pdf").substr(0, 5), "%PDF-");
  // Input and output may be the same file if replacing is allowed.
  EXPECT_EQ(run("tag in.pdf -o in.pdf --force").code, 0);
  EXPECT_EQ(get("in.pdf").substr(0, 5), "%PDF-");
}

TEST_F(Program, RefusesWithAReasonAndWritesNothing) {
  put("broken.pdf", "no document at all");
  put("empty.pdf",
      "%PDF-1.4\n1 0 obj <</Type/Catalog /Pages<</Type/Pages /Count 0 /Kids[]>> >> endobj\n"
      "trailer <</Root 1 0 R>>\n");
  // The permissions entry marks the document as certified, which the tag command must respect.
  put("certified.pdf", writtenPdf(onePage("/Perms << /DocMDP << /Type /Sig >> >>")));
  put("notes.htm", "mine");
  fs::create_directory(folder_.file("sub"));
  const auto before = files();
  // The reason is a part of the messages, not the whole. The helper already passes a plug-in, so
  // the cases with their own --plugin give that option twice. In the case with printf, bash
  // expands the words to a name of 300 zeros, more than the 255 bytes common file systems on Linux
  // allow.
  const struct {
    const char* words;
    int code;
    const char* reason;
  } cases[] = {
      {"tag missing.pdf", 1, "missing.pdf: not written: it cannot be read: No such file"},
      {"tag broken.pdf", 1, "broken.pdf: not written: it is no PDF document"},
      {"tag empty.pdf", 1, "empty.pdf: not written: it has no pages"},
      {"tag sub", 1, "sub: not written: it is a folder"},
      {"tag /dev/zero -o out.pdf", 1, "no ordinary file"},
      {"tag certified.pdf", 1, "its certification allows no such change"},
      {"order-fields in.pdf -o $(printf %0300d 0)", 1, "cannot be written: File name too long"},
      {"order-fields in.pdf -o /proc/out.pdf", 1, "cannot be written"},
      {"tag in.pdf -o notes.pdf", 1, "notes.htm exists already"},
      {"--plugin in.pdf tag in.pdf", 1, "not a plug-in"},
      {"--batch Nothing in.pdf", 1, "no plug-in offers the batch command Nothing"},
      {"tag in.pdf -o nowhere/out.pdf", 1, "no such folder"},
      {"tag in.pdf -o sub", 1, "is a folder"},
      {"tag in.pdf -o /dev/null --force", 1, "no file that can be replaced"},
      {"find-fields in.pdf", 1, "no fields here"},
      {"tag-fields in.pdf", 1, "it has no tags yet"},
      {"--plugin /nowhere.so tag in.pdf", 1, "the plug-in is missing"},
      {"polish in.pdf", 2, "there is no command polish\n\nusage"},
      {"tag", 2, "no file is named"},
      {"tag in.pdf -o", 2, "-o needs a name"},
      {"tag in.pdf --fast", 2, "there is no option --fast"},
      {"tag in.pdf broken.pdf -o out.pdf", 2, "there are several files"},
  };
  for (const auto& c : cases) {
    const Ran ran = run(c.words);
    EXPECT_EQ(ran.code, c.code) << c.words;
    EXPECT_NE(ran.messages.find(c.reason), std::string::npos) << c.words << ": " << ran.messages;
    // Compared in each round, so a stray file is blamed on the words that made it.
    EXPECT_EQ(files(), before) << c.words;
  }
}

TEST_F(Program, LeavesNothingWhenThereIsNoRoom) {
  QPDF large;
  large.processFile(folder_.file("in.pdf").c_str());
  // Noise hardly compresses, so the output stays near 200000 bytes; blanks would shrink below the
  // limit set further down. The unsigned state wraps around, which is well defined.
  std::string noise(200000, ' ');
  unsigned state = 1;
  for (char& c : noise) c = static_cast<char>((state = state * 1103515245 + 12345) >> 16);
  large.getRoot().replaceKey("/Noise", large.newStream(noise));
  const std::string path = folder_.file("large.pdf");
  QPDFWriter writer(large, path.c_str());
  writer.write();
  const auto before = files();
  // The first run has no limit and shows that the input can be tagged. Then bash limits files to
  // 100 blocks of 1024 bytes, 102400 in all, so the second write must fail. A program killed by
  // the limit's signal would give a code above 128 instead of 1.
  const Ran ran = run("tag large.pdf; ulimit -f 100; " BINARY_DIR "/bin/tagwright_host --plugin " BINARY_DIR
                      "/lib/test_plugin.so tag large.pdf -o small.pdf; exit $?");
  EXPECT_EQ(ran.code, 1) << ran.messages;
  auto after = before;
  after.insert("large-tagged.pdf");
  EXPECT_EQ(files(), after) << ran.messages;
}

TEST_F(Program, StopsWhenInterrupted) {
  const auto before = files();
  const Ran ran = run("order-fields in.pdf", SIGINT);
  // The program has to catch the signal and exit by itself with 130; dying from it would give -2
  // here.
  EXPECT_EQ(ran.code, 128 + SIGINT) << ran.messages;
  EXPECT_NE(ran.messages.find("interrupted"), std::string::npos) << ran.messages;
  EXPECT_EQ(files(), before);
}

TEST_F(Program, NoFileOfABatchStopsAnother) {
  put("broken.pdf", "no document at all");
  put("crash.pdf", writtenPdf(onePage("/TestCrash true")));
  put("last.pdf", get("in.pdf"));
  auto expected = files();
  // The files before and after the damaged and the crashing one are both written.
  expected.insert({"in-tagged.pdf", "last-tagged.pdf"});
  const Ran ran = run("--batch Test in.pdf broken.pdf crash.pdf last.pdf");
  EXPECT_EQ(ran.code, 1);
  // One search for the whole block also checks the order of the files and that each remark stands
  // under its own file. The plug-in's "batch" message turns a success into one with remarks, so
  // the sum is 0 + 2 + 2 = 4.
  EXPECT_NE(ran.messages.find("in.pdf: written to in-tagged.pdf\n  batch\n"
                              "broken.pdf: not written: it is no PDF document, or too damaged to be opened\n"
                              "crash.pdf: not written: the program broke down over it\n"
                              "last.pdf: written to last-tagged.pdf\n  batch\n"
                              "4 files: 0 done, 2 done with remarks, 2 not written\n"),
            std::string::npos)
      << ran.messages;
  EXPECT_EQ(files(), expected);
}

TEST_F(Program, AnInterruptedBatchKeepsWhatIsDone) {
  put("slow.pdf", writtenPdf(onePage("/TestWait true")));
  put("last.pdf", get("in.pdf"));
  auto expected = files();
  expected.insert("in-tagged.pdf");
  // The signal comes while slow.pdf waits: in.pdf is finished by then, slow.pdf is given up and
  // last.pdf is not begun.
  const Ran ran = run("--batch Test in.pdf slow.pdf last.pdf", SIGTERM);
  EXPECT_EQ(ran.code, 128 + SIGTERM) << ran.messages;
  EXPECT_NE(ran.messages.find("1 not written, 1 not begun"), std::string::npos) << ran.messages;
  EXPECT_EQ(files(), expected);
}

TEST_F(Program, AFileThatAppearsMeanwhileIsNotReplaced) {
  // The name is free when the object is made, so the refusal has to come from finish, which must
  // not rely on that earlier look.
  headless::NewFile file(folder_.file("out.pdf"), headless::Existing::keep);
  put("out.pdf", "the other run's");
  EXPECT_THROW(file.finish(), headless::FileError);
  EXPECT_EQ(get("out.pdf"), "the other run's");
}

}  // namespace
