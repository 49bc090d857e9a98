#pragma once
#include "headless/programs/command_line/request.h"
#include "headless/programs/command_line/terminal.h"

/// What became of a file.
enum class Outcome {
  leftAlone,  ///< It is the result of another one, as the second time that somebody asks for "*.pdf".
  done,
  remarked,
  incomplete,
  failed
};

/// Opens the file, has the plug-in work on it, writes the result and tells the user, whatever happens. The
/// sequence is that of the request's batch command; null when it has none.
Outcome workOnFile(const Request&, const std::string& input, headless::BatchSequence*, Terminal&);

/// The line for a file without a result.
std::string failureLine(const std::string& input, const std::string& reason);
