#pragma once
#include <string>

#include "run/run_types.h"

/// What to run, a page, and what becomes of it. Every file below tests/pages/ is one, and a test:
///
///     // A first letter over two lines joins them.   what the page shows
///     run Find Drop Caps on new Paragraph            lines of the script
///     === before
///     Page ...                                       see tests/model/page_text.h
///     === after
///     Page ...                                       written by test_ks --update
///
/// The lines are those of one pass, and "do" finds every group of the recognition script. Before them may
/// stand:
///  - "pass Standard Final": the pass that the lines are in; without it, Standard Interactive. A file that
///    has no lines runs the pass as the script has it.
///  - "mode table": what the run is for: table, cells, fields or order; without it, tagging.
///  - "pages 3": how many the document has, where that matters; without it, nobody knows.
///  - "show places": the tree afterwards is printed with the places of its objects.
///
/// "run Spy" between two lines prints the tree as it is there.
struct PageFile {
  std::string head;    ///< all up to the tree afterwards
  std::string before;  ///< the page
  std::string after;
  std::string pass = "Standard Interactive";
  std::string lines;
  zqRecognitionMode mode = zqModeTag;
  int32_t pages = 0;
  bool places = false;

  /// Throws std::runtime_error for what it does not understand, as the others do.
  explicit PageFile(const std::string& text);

  struct Result {
    std::string page;      ///< above the tree stand the name of a source that has failed, and its reason
    bool sameText = true;  ///< every letter is still there, once: what is lost vanishes from the user's page
  };
  Result Run() const;
};

/// A whole file.
std::string ReadFile(const std::string& path);
