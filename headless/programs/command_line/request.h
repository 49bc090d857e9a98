#pragma once
#include <filesystem>
#include <set>
#include <stdexcept>
#include <string>
#include <vector>

#include "headless/document/saving.h"

/// What the command line asks for.
struct Request {
  std::string command;  ///< As the user calls it.
  std::string item;     ///< The plug-in's menu item that does the work, or
  std::string batch;    ///< its batch command; the other is empty.
  std::vector<std::string> inputs;
  std::string output;  ///< Empty: beside the input.
  std::string plugin;
  headless::Existing existing = headless::Existing::keep;
  bool reports = true;      ///< Whether the command can make a report; no batch command does.
  bool readsWords = false;  ///< The command asks for the language of what it finds.
  bool help = false;
  std::string ending = "-tagged";           ///< Of the result's name, where -o gives none.
  std::set<std::filesystem::path> results;  ///< The places of inputs that are results of others.

  std::string outputFor(const std::string& input) const;
};

/// The same for all names of a file, whether it exists or not.
std::filesystem::path placeOf(const std::string& name);

struct WrongCommandLine : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// Throws WrongCommandLine with the reason.
Request readRequest(const std::vector<std::string>& words);

extern const char* const kUsage;
