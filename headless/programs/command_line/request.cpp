/*
 * Turns the words of the command line into a Request. Options are taken out first, wherever they
 * stand; then the first word left over is the command, unless --menu or --batch stands in for it,
 * and the rest are files. A table supplies what a command implies, such as the ending of the
 * result's name. Finding files named twice and inputs that are also results needs that ending, and
 * so comes after the command. What cannot be understood is thrown as WrongCommandLine.
 */
#include "headless/programs/command_line/request.h"

#include <strings.h>

#include <algorithm>
#include <map>
#include <set>

namespace fs = std::filesystem;

const char* const kUsage =
    "usage: tagwright COMMAND FILE.pdf [-o OUT.pdf] [--force]\n"
    "       tagwright COMMAND FILE.pdf FILE.pdf... [--force]\n"
    "\n"
    "  tag           adds tags, so that screen readers can read the document\n"
    "  find-fields   finds the fields of a form that has none and adds them\n"
    "  tag-fields    adds a form's fields to the tags, and has the tab key follow the tags\n"
    "  order-fields  puts a form's fields in the order of reading, and into the tags if there are any\n"
    "\n"
    "Without -o the result stands beside the file, as FILE-tagged.pdf, and with it a report of what "
    "deserves\n"
    "a second look, FILE-tagged.htm. What find-fields makes is called FILE-fields.pdf, and what "
    "order-fields\n"
    "makes FILE-ordered.pdf. A file that exists is only replaced with --force.\n"
    "\n"
    "A printed form first gets its fields, and then its tags: find-fields FORM.pdf, tag FORM-fields.pdf.\n"
    "\n"
    "Exit code: 0 done; 3 written, but there are pages that nobody hears; 1 a file failed; 2 wrong command "
    "line.\n"
    "\n"
    "In place of COMMAND, --menu ITEM or --batch NAME runs any menu item or batch command of the plug-in by\n"
    "its own name, and --plugin FILE loads another plug-in.\n";

namespace {

struct Command {
  const char* name;
  const char* item;
  /// Of the result's name. Only what surely has tags is called so: the others keep those that a file has, and
  /// would take the place of a tagged one.
  const char* ending;
  bool reports, readsWords;
};
constexpr Command kCommands[] = {
    {"tag", "Vantor:Tagwright", "-tagged", true, true},
    {"find-fields", "Vantor:FindsFormFields", "-fields", true, false},
    {"tag-fields", "Vantor:AddFormFieldsToTags", "-tagged", false, false},
    {"order-fields", "Vantor:OrderFormFields", "-ordered", false, false},
};

/// Takes the options out; the other words become the inputs.
void readOptions(const std::vector<std::string>& words, Request& request) {
  // These point into the request, so an option given twice keeps the last value.
  const std::map<std::string, std::string*> withValue = {{"-o", &request.output},
                                                         {"--plugin", &request.plugin},
                                                         {"--menu", &request.item},
                                                         {"--batch", &request.batch}};
  // Set by "--": each later word is a name, even one such as "-x.pdf".
  bool onlyNames = false;
  for (std::size_t i = 0; i < words.size() && !request.help; ++i) {
    const std::string& word = words[i];
    if (onlyNames || !word.starts_with('-') || word == "-") {
      request.inputs.push_back(word);
    } else if (word == "--") {
      onlyNames = true;
    } else if (word == "--help" || word == "-h") {
      request.help = true;
    } else if (word == "--force" || word == "-f") {
      request.existing = headless::Existing::replace;
    } else if (const auto option = withValue.find(word); option == withValue.end()) {
      throw WrongCommandLine("there is no option " + word);
    } else if (i + 1 == words.size() || words[i + 1].empty()) {
      // An empty value is refused because an empty field means that the option was not given.
      throw WrongCommandLine(word + " needs a name behind it");
    } else {
      *option->second = words[++i];
    }
  }
}

void readCommand(Request& request) {
  if (!request.item.empty() && !request.batch.empty())
    throw WrongCommandLine("--menu and --batch exclude each other");
  // At most one of the two is filled here, so joining them gives that one. All words then stay
  // files, and the ending keeps its default.
  request.command = request.item + request.batch;
  if (!request.command.empty()) return;
  if (request.inputs.empty()) throw WrongCommandLine("no command is named");
  request.command = request.inputs.front();
  request.inputs.erase(request.inputs.begin());
  const auto known = std::find_if(std::begin(kCommands), std::end(kCommands),
                                  [&](const Command& command) { return request.command == command.name; });
  if (known == std::end(kCommands)) throw WrongCommandLine("there is no command " + request.command);
  request.item = known->item;
  request.ending = known->ending;
  request.reports = known->reports;
  request.readsWords = known->readsWords;
}

}  // namespace

// A ".pdf" in any case gives way to the ending, and another extension stays: with "-tagged",
// "in/a.PDF" becomes "in/a-tagged.pdf", and "a.txt" becomes "a.txt-tagged.pdf".
std::string Request::outputFor(const std::string& input) const {
  if (!output.empty()) return output;
  fs::path beside = input;
  const bool pdf = ::strcasecmp(beside.extension().c_str(), ".pdf") == 0;
  return beside.replace_filename((pdf ? beside.stem() : beside.filename()).string() + ending + ".pdf");
}

fs::path placeOf(const std::string& name) {
  std::error_code error;
  // The part of the path that exists is resolved with its links, the rest only tidied, so that a
  // result can be compared before it is written.
  const fs::path place = fs::weakly_canonical(fs::absolute(name, error), error);
  return error ? fs::path(name) : place;
}

Request readRequest(const std::vector<std::string>& words) {
  Request request;
  readOptions(words, request);
  if (request.help) return request;
  readCommand(request);
  if (!request.batch.empty()) request.reports = false;
  if (request.inputs.empty()) throw WrongCommandLine("no file is named");
  if (std::count(request.inputs.begin(), request.inputs.end(), "") != 0)
    throw WrongCommandLine("the name of a file is empty");
  // "*.pdf a.pdf" names a file twice.
  std::set<std::pair<fs::path, fs::path>> named;
  // A file is dropped only if both its place and its result are known already: a link with a name
  // of its own leads to another result and stays. With -o the results are all the same, so "a.pdf
  // ./a.pdf" shrinks to one file before the check for several below.
  std::erase_if(request.inputs, [&](const std::string& input) {
    return !named.emplace(placeOf(input), placeOf(request.outputFor(input))).second;
  });
  // Gathered in full first, as a result may be named before or after its source. For "tag a.pdf
  // a-tagged.pdf" the result of the first is the place of the second and is noted; a file that is
  // its own result is not.
  std::set<fs::path> places;
  for (const auto& [place, output] : named) places.insert(place);
  for (const auto& [place, output] : named)
    if (output != place && places.contains(output)) request.results.insert(output);
  if (request.inputs.size() > 1 && !request.output.empty())
    throw WrongCommandLine("-o names one result, but there are several files");
  if (request.plugin.empty()) {
    std::error_code none;
    // A program at /opt/t/bin/tagwright finds /opt/t/lib/tagwright.so.
    const fs::path program = fs::read_symlink("/proc/self/exe", none);
    request.plugin = program.parent_path().parent_path() / "lib" / "tagwright.so";
  }
  return request;
}
