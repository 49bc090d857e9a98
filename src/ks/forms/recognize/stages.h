#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct zqRecFormField;

// The recogniser is a list of named stages. For work on it, a file "FormScript.zqs" in the program's folder
// takes the place of the built-in list while it is newer than the program: a stage on each line, comments
// behind "//". The stage "Spy" shows the page as it is there.

using zqFormStages = std::vector<std::string>;

zqFormStages BuiltInStages();
/// None for more than 64 stages. A last line without its line feed does not count.
std::optional<zqFormStages> ReadScript(std::string_view text);
/// The list as the source of an array.
std::string WriteScript(const zqFormStages& stages);
/// The list that holds. A script that is read is also written out as "FormScript.zqc", unless that is newer.
std::optional<zqFormStages> AcquireScript(std::string_view folder, std::string_view programName);

/// False at a name that is no stage's; the page keeps what the stages before have made.
bool ExecuteScript(zqRecFormField& rec, const zqFormStages& stages);
