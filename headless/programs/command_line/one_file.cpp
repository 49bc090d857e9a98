/*
 * Takes one file from its name to its written result, or to a line that says why there is none.
 * The job checks both paths, opens the document, chooses the menu item, has the command run,
 * judges what came of it, and only then saves. Whatever speaks against the result is thrown as a
 * FileError in words for the user, and workOnFile turns it into the failure line. What the command
 * said is kept in the job, later steps add their remarks to it, and at the end it decides the
 * outcome together with the gaps in the tags.
 */
#include "headless/programs/command_line/one_file.h"

#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <optional>

#include "headless/programs/command_line/allocator.h"
#include "headless/programs/command_line/inspection.h"
#include "headless/programs/command_line/report_file.h"
#include "headless/viewer/run.h"

namespace fs = std::filesystem;
using headless::FileError;

namespace {

// The access test comes first because it leaves the system's own reason in errno. The folder is
// asked for before the ordinary file, which it is not either, so that the message is the more
// exact one.
void checkInput(const std::string& path) {
  std::error_code none;
  if (::access(path.c_str(), R_OK) != 0)
    throw FileError(std::string("it cannot be read: ") + std::strerror(errno));
  if (fs::is_directory(path, none)) throw FileError("it is a folder");
  if (!fs::is_regular_file(path, none)) throw FileError("it is no ordinary file");
}

/// A document in the viewer.
class ShownDocument {
 public:
  // Holds the document open together with its view for as long as it lives.
  explicit ShownDocument(const std::string& path) : doc(open(path)) { headless::openView(doc); }
  ~ShownDocument() {
    // The view is found through the document, so it has to be closed while that is still open.
    headless::closeView(headless::viewOf(doc));
    headless::closeDocument(doc);
  }
  ShownDocument(const ShownDocument&) = delete;
  ShownDocument& operator=(const ShownDocument&) = delete;

  const HostDoc doc;

 private:
  // The first two handlers must stand before the last one: std::bad_alloc is a std::exception too,
  // and a lack of memory would be told as damage.
  static HostDoc open(const std::string& path) try {
    return headless::openDocument(path);
  } catch (const FileError&) {
    throw;
  } catch (const std::bad_alloc&) {
    throw;
  } catch (const std::exception&) {
    throw FileError("it is no PDF document, or too damaged to be opened");
  }
};

enum class Tags { none, some, unknown };

// Opens the file just for this question; the temporary lives until the answer is there. Any
// failure gives "unknown", which matches neither case in checkOutput, so that its first error
// stands.
Tags tagsOf(const std::string& path) {
  try {
    return headless::isTagged(ShownDocument(path).doc) ? Tags::some : Tags::none;
  } catch (const std::exception&) {
    return Tags::unknown;
  }
}

/// An error of the plug-in, without what only helps those who mend it.
std::string inPlainWords(const std::string& error) {
  // With "Bad PDF. <no stream>[7]" behind the opening, this gives "its pages cannot be read: no
  // stream". "Out of range (exception caught). [7]" becomes "Out of range". An error without the
  // opening is returned as it is.
  constexpr std::string_view kFailed = "The document could not be processed. ", kNote = " (exception caught)";
  if (!error.starts_with(kFailed)) return error;
  // Behind the text stand the host's own words, "<...>", and the page, "[7]".
  const std::size_t behind = error.find_first_of("<["), start = error.find('<'), end = error.rfind('>');
  // Without "<" or "[" the position is npos, and the length is still large enough to take all the
  // rest.
  std::string text = error.substr(kFailed.size(), behind - kFailed.size()), cause;
  if (start != std::string::npos && end != std::string::npos && start < end)
    cause = ": " + error.substr(start + 1, end - start - 1);
  if (text.starts_with("Bad PDF")) return "its pages cannot be read" + cause;
  if (const std::size_t note = text.find(kNote); note != std::string::npos) text.erase(note, kNote.size());
  while (text.ends_with('.') || text.ends_with(' ')) text.pop_back();
  return text + cause;
}

// Is asked only after the item was found disabled, and goes from the general reason to that of the
// command. For "tag-fields", itemFor sends a tagged document here only if no page has a field, so
// the answer about missing fields holds.
std::string whyDisabled(const Request& request, HostDoc doc) {
  if (const std::string reason = headless::refusal(doc); !reason.empty()) return reason;
  const bool tagged = headless::isTagged(doc);
  if (request.command == "tag" && tagged) return "it is tagged already";
  if (request.command == "tag-fields")
    return tagged ? "it has no form fields to add" : "it has no tags yet: tag it first";
  if (request.command == "find-fields") return "no page has fonts; text in pictures is not read";
  return "the command does not apply to it";
}

/// The menu offers to add fields to the tags only where one has its name in no group, as in many official
/// forms none has. This hidden item takes them all, but leaves the tab order.
constexpr const char* kAddsGroupedFields = "Vantor:OrderFormFields";

/// The plug-in's item that does the work. Throws why the document is not to be worked on.
std::string itemFor(const Request& request, HostDoc doc, Signing signing) {
  if (doc->pages.empty()) throw FileError("it has no pages that can be read");
  std::string item = request.item;
  // An empty item is not looked up in the menu and is returned as it is.
  if (!item.empty() && !headless::isEnabled(headless::menuItem(item))) {
    if (request.command != "tag-fields" || !headless::refusal(doc).empty() || !headless::isTagged(doc) ||
        !hasFields(doc))
      throw FileError(whyDisabled(request, doc));
    // The caller sees from the changed item that this way was taken, and then sets the tab order
    // itself.
    item = kAddsGroupedFields;
  }
  // Comes after the menu's reasons, so a certified file that is tagged already is told to be
  // tagged.
  if (signing == Signing::certification)
    throw FileError("it is certified, and its certification allows no such change");
  return item;
}

/// Such as "pages 2, 5-7", and what is said of them.
std::string pageList(const std::vector<int>& pages, const char* ofOne = "", const char* ofSeveral = "") {
  std::string list = pages.size() == 1 ? "page " : "pages ";
  // Expects ascending numbers. With 2, 5, 6, 7 the second round begins at index 1, goes on to
  // index 3 and adds ", 5-7"; the next would begin at 4, which ends the loop.
  for (std::size_t first = 0, last = 0; first < pages.size(); first = ++last) {
    while (last + 1 < pages.size() && pages[last + 1] == pages[last] + 1) ++last;
    list += (first > 0 ? ", " : "") + std::to_string(pages[first]);
    if (last > first) list.append("-").append(std::to_string(pages[last]));
  }
  return list + (pages.size() == 1 ? ofOne : ofSeveral);
}

std::string withoutText(const std::vector<int>& pictures) {
  return pageList(pictures, " is a picture", " are pictures") + " without text; run text recognition first";
}

/// What a freshly tagged document lacks; empty when it is whole.
std::string gapsIn(const Coverage& coverage) {
  // Silent pages and pictures explain why nothing was tagged, so they are named instead. Pages
  // left out explain nothing more and are covered by this sentence.
  if (!coverage.anything && coverage.silent.empty() && coverage.pictures.empty())
    return "nothing at all was tagged";
  std::string gaps;
  // Joins the parts into one sentence, such as "page 3 was left without tags, and no text is read
  // on page 5".
  const auto add = [&](const std::string& gap) { gaps += (gaps.empty() ? "" : ", and ") + gap; };
  if (!coverage.leftOut.empty()) add(pageList(coverage.leftOut, " was", " were") + " left without tags");
  if (!coverage.silent.empty()) add("no text is read on " + pageList(coverage.silent));
  if (!coverage.pictures.empty()) add(withoutText(coverage.pictures));
  return gaps;
}

/// The way of one file, from its name to its result.
class FileJob {
 public:
  FileJob(const Request& request, const std::string& input, Terminal& terminal)
      : request_(request), input_(input), output_(request.outputFor(input)), terminal_(terminal) {}

  // The order counts: what is asked of the document before the command can no longer be learned
  // after it, and everything that can refuse the result comes before the save.
  Outcome run(headless::BatchSequence* batch) {
    // What would stop the result from being written is told before the work, not after it.
    checkInput(input_);
    checkOutput();

    const std::size_t size = fs::file_size(input_);
    // The number of pages is known only once the file is open, so the bound is set by size first
    // and again with the pages.
    boundMemory(0, size);
    const ShownDocument shown(input_);
    boundMemory(shown.doc->pages.size(), size);
    fitAllocatorTo(shown.doc->pages.size());
    // A tagged file in a place where this request puts a result is passed over without a word.
    // This has to come before itemFor, which would refuse it as tagged already.
    if (request_.command == "tag" && headless::isTagged(shown.doc) &&
        request_.results.contains(placeOf(input_)))
      return Outcome::leftAlone;
    const Signing signing = signingOf(shown.doc);
    const std::string item = itemFor(request_, shown.doc, signing);
    const bool wasTagged = headless::isTagged(shown.doc), saidSo = headless::saysTagged(shown.doc),
               hadTags = headless::hasTags(shown.doc);
    Damage damage = damageOf(shown.doc);
    command(shown.doc, item, batch);
    if (item != request_.item) followTags(shown.doc);

    // The command has more of the file read, which can bring up new warnings. Those from before
    // are not told twice, so the worse of both answers counts.
    damage = std::max(damage, damageOf(shown.doc));
    if (damage == Damage::guessed)
      throw FileError("it is so damaged that readers show it differently; repair it, and look at it first");
    // Only tags that are new are judged. A file that was tagged before would otherwise have gaps
    // reported that it came with.
    if (!wasTagged && (request_.command == "tag" || headless::isTagged(shown.doc) ||
                       (!saidSo && headless::saysTagged(shown.doc)))) {
      inspectTags(shown.doc, damage);
      if (hadTags) heard_.remarks.push_back("The tags that the file had were replaced.");
    }
    if (damage == Damage::repaired)
      heard_.remarks.push_back(
          "The file is damaged and was mended on the way; look whether all of it is there.");
    if (request_.command == "order-fields" && !hasFields(shown.doc))
      heard_.remarks.push_back("There are no form fields in it.");
    if (signing == Signing::signature)
      heard_.remarks.push_back("The file is signed; in the result the signature is no longer valid.");

    // Lasts to the end of the job. The check below is the last one for an interruption, so that
    // the result, its report and the message about them belong together.
    const Undisturbed toTheEnd;
    if (interruption() != 0) throw FileError("interrupted");
    write(shown.doc);
    return tell();
  }

 private:
  // When the output is refused, looks for a reason that helps more than the first one: it is the
  // input itself, or its tags do not fit the command. The input is opened for its tags only if the
  // existing result has some.
  void checkOutput() const {
    try {
      headless::checkWritable(output_, request_.existing);
    } catch (const FileError&) {
      std::error_code none;
      // Compares the files and not their names, so a link to the input is noticed too. If one of
      // them does not exist, the answer is false.
      if (fs::equivalent(input_, output_, none))
        throw FileError("its result would take its place; name another with -o, or allow it with --force");
      const Tags there = tagsOf(output_);
      if (request_.command == "tag" && there == Tags::none)
        throw FileError(output_ +
                        " exists already, but has no tags; tag that one, or name a new one with -o");
      if (request_.command != "tag" && there == Tags::some && tagsOf(input_) == Tags::none)
        throw FileError(output_ + " exists already and has tags, which its new version would not have; " +
                        "name another with -o, or replace it with --force");
      throw;
    }
    // The report is written last, but a place that is refused has to be known before the work.
    if (request_.reports) headless::checkWritable(reportPathFor(output_), request_.existing);
  }

  void command(HostDoc doc, const std::string& item, headless::BatchSequence* batch) {
    // In a batch the sequence does the work, and the item is not used.
    const bool done = batch != nullptr ? batch->run(doc) == kHostCommandDone
                                       : headless::runMenuCommand(item, doc) == headless::Ending::succeeded;
    heard_ = terminal_.heard();
    // Asked before the success, so that an interrupted command is told as interrupted and not by
    // an error it left behind.
    if (interruption() != 0) throw FileError("interrupted");
    for (std::string& error : heard_.errors) error = inPlainWords(error);
    if (!done) throw FileError(heard_.errors.empty() ? "the command did not succeed" : heard_.errors.front());
    // The command succeeded in spite of these errors, so they do not stop the result but are told
    // with it.
    heard_.remarks.insert(heard_.remarks.end(), heard_.errors.begin(), heard_.errors.end());
  }

  void inspectTags(HostDoc doc, Damage damage) {
    const Coverage coverage = coverageOf(doc);
    // Such a result would gain nothing, and might lose what another reader still finds in the file.
    if (damage != Damage::none && !coverage.anything)
      throw FileError("it is damaged, and nothing in it could be tagged");
    // Gaps do not keep the result from being written; they make its outcome incomplete.
    gaps_ = gapsIn(coverage);
  }

  void write(HostDoc doc) {
    // A step that only adds to a result leaves true what its report says.
    std::error_code none;
    // True when the file is written over itself and no report is asked for. It is asked before the
    // save, which may put another file in that place.
    const bool reportHolds = !request_.reports && fs::equivalent(input_, output_, none);
    headless::saveDocument(doc, output_, request_.existing);
    report_ = reportPathFor(output_);
    if (heard_.report.empty()) {
      // An older report would tell of a result that is gone. It is removed only where replacing
      // was allowed.
      if (request_.existing == headless::Existing::replace && !reportHolds) removeReport(report_);
      if (const std::string reason = request_.reports ? whyNoReportOn(input_) : ""; !reason.empty())
        heard_.remarks.push_back("There is no report: " + reason);
      return;
    }
    try {
      headless::NewFile file(report_, request_.existing, output_);
      toCheck_ = writeReport(heard_.report, output_, file);
      file.finish();
    } catch (const FileError& error) {  // the result stands all the same
      // Without this, tell would name a report that was not written.
      heard_.report.clear();
      heard_.remarks.push_back(std::string("There is no report: ") + error.what());
    }
  }

  // Gaps weigh more than remarks. A report alone is enough for "remarked", even if there is
  // nothing else to say.
  Outcome tell() {
    terminal_.say(input_ + ": written to " + output_ + (gaps_.empty() ? "" : ", but " + gaps_));
    for (const std::string& remark : heard_.remarks) terminal_.say("  " + remark);
    if (!heard_.report.empty())
      terminal_.say("  Report: " + report_ + (toCheck_.empty() ? "" : " (" + toCheck_ + ")"));
    if (!gaps_.empty()) return Outcome::incomplete;
    return heard_.remarks.empty() && heard_.report.empty() ? Outcome::done : Outcome::remarked;
  }

  const Request& request_;
  const std::string input_, output_;
  Terminal& terminal_;
  // The command overwrites all of this, so remarks may be added only after it has run.
  Terminal::Heard heard_;
  std::string gaps_, report_, toCheck_;
};

}  // namespace

// The batch uses this as well, so that a file whose worker broke down is told in the same form.
std::string failureLine(const std::string& input, const std::string& reason) {
  return input + ": not written: " + reason;
}

// Every std::exception of the job ends here as one line and a failure, so that the next file can
// follow. The document is closed by then, as it belongs to the job's run.
Outcome workOnFile(const Request& request, const std::string& input, headless::BatchSequence* batch,
                   Terminal& terminal) {
  std::string reason;
  try {
    return FileJob(request, input, terminal).run(batch);
  } catch (const FileError& error) {
    reason = error.what();
  } catch (const std::bad_alloc&) {
    reason = "there is not enough memory for it";
  } catch (const std::exception&) {  // a library's, with places in the file that help nobody here
    reason = "it is too damaged";
  }
  terminal.say(failureLine(input, reason));
  return Outcome::failed;
}
