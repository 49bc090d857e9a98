#pragma once
#include <string>

#include "headless/document/saving.h"

// The plug-in writes its report to a temporary place, for a panel. The program has none; the user gets the
// report as a file beside the result.

/// The result's name with ".htm". A file of the user's own that is called so stays, and the report gets a
/// longer name.
std::string reportPathFor(const std::string& output);

/// What keeps the plug-in from making a report on the file, which it would not say; empty when nothing does.
/// Without a word the user would take it that there is nothing to look at.
std::string whyNoReportOn(const std::string& input);

/// Writes the report anew for a browser, with page links that open the result wherever the two are moved
/// together. Answers what it lists, such as "5 pages to check, 1 picture without alternate text".
std::string writeReport(const std::string& temporary, const std::string& output, headless::NewFile& to);

/// Removes the file if it is a report: it speaks of a result that is no more.
void removeReport(const std::string& path);
