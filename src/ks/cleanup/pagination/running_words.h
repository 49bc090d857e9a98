#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "model/struct_data_records.h"

/// What a text says, to be compared with others: the letters in lower case, and the first numbers.
struct zqRunningWords {
  explicit zqRunningWords(const zqPGData& record);

  std::wstring letters;
  std::vector<int64_t> numbers;
  /// As a text at the edge of a page may with that of the page. "3." and "3)" at the start count items.
  bool beginsWithNumber = false, endsWithNumber = false;
};

/// The same for each piece of a line that wide blanks part.
std::vector<zqRunningWords> zqRunningPieces(const zqPGData& record);

/// How far the number of a part reaches in its title: "2.3", "Chapter 2:" or "Part IV". 0 without one.
size_t zqLengthOfPartNumber(std::wstring_view title);

/// What a document says apart from its running texts, as far as it may hold names: how its paragraphs begin,
/// and how short ones end, such as "Appendix A. Tides".
class zqSaidNames {
 public:
  explicit zqSaidNames(const std::vector<const zqPGData*>& texts);
  /// Whether a head is said, or has two titles that are, such as those of the section and of the chapter.
  bool Hold(std::wstring_view head) const;

 private:
  bool Begins(const std::wstring& name) const;
  /// Whether a short text says the same, but for what stands before.
  bool Ends(const std::wstring& name) const;
  bool AreTwoTitles(std::wstring_view text) const;

  std::vector<std::wstring> m_beginnings;
  std::vector<std::wstring> m_titles;  ///< short texts
};
