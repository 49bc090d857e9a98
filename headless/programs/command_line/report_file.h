#pragma once
#include <string>

#include "headless/document/saving.h"

// The plug-in writes its report to a temporary place, for a panel. The program has none; the user gets the
// report as a file beside the result.

/// The result's name with ".htm"; never the input or the result itself.
std::string reportPathFor(const std::string& input, const std::string& output);

/// What keeps the plug-in from making a report on the file, which it would not say; empty when nothing does.
/// Without a word the user would take it that there is nothing to look at.
std::string whyNoReportOn(const std::string& input);

/// Writes the report anew for a browser, with page links that open the result wherever the two are moved
/// together.
void writeReport(const std::string& temporary, const std::string& output, headless::NewFile& to);

/// Removes the file if it is a report: it would speak of a result that is no more.
void removeOldReport(const std::string& path);
