#include "ks/tables/white_space/contents_beside.h"

#include <algorithm>

#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/finder/contents_page.h"
#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/memory.h"
#include "ks/tables/white_space/regions.h"
#include "model/region.h"
#include "model/text_line.h"

namespace wst {
namespace {

/// What stands in a row from a first word to the number of its page. An entry that goes on in the next row
/// has none yet.
struct NumberedText {
  zqRect place;
  std::string page;
};

/// None for a row that has other numbers, as that of a table.
std::vector<NumberedText> EntriesOf(const zqWSTLine& row) {
  std::vector<NumberedText> entries;
  bool hasWords = true;
  for (const zqWSTText* text : InReadingOrder(row)) {
    const bool isNumber = KindOf(text->text, false) == zqTextKind::kValue;
    const bool isLeader = TrimStart(text->text, zqCharSpace).starts_with("...");
    if (entries.empty() || !entries.back().page.empty() || (hasWords && !isNumber && !isLeader)) {
      entries.emplace_back();
      hasWords = false;
    }
    entries.back().place.Enclose(text->rect);
    std::string page;
    if ((isNumber ? hasWords : HasDotLeader(text->text)) && HasPageNumber(text->text, page)) {
      if (isNumber && !isLeader && page != TrimEnd(TrimStart(text->text, zqCharSpace), zqCharSpace))
        return {};
      entries.back().page = std::move(page);
    }
    hasWords |= !isNumber;
  }
  return hasWords ? entries : std::vector<NumberedText>();
}

struct Column {
  zqRect place;
  std::vector<int> pages;
};

/// The columns of contents that begin in a row; end is moved behind the last of their rows.
std::vector<Column> ColumnsFrom(std::span<const zqWSTLine> rows, size_t first, size_t& end) {
  std::vector<Column> columns;
  for (size_t row = first; row < rows.size(); ++row) {
    std::vector<Column> grown = columns;
    const std::vector<NumberedText> entries = EntriesOf(rows[row]);
    if (entries.empty()) return columns;
    for (const NumberedText& entry : entries) {
      const auto meets = [&](const Column& column) {
        return Overlap(column.place.XProj(), entry.place.XProj());
      };
      if (std::ranges::count_if(grown, meets) > 1) return columns;
      auto column = std::ranges::find_if(grown, meets);
      if (column == grown.end()) column = grown.insert(grown.end(), Column());
      column->place.Enclose(entry.place);
      if (entry.page.empty()) continue;
      column->pages.push_back(static_cast<int>(zqTmpStr<char>(entry.page.c_str())));
      end = row + 1;
    }
    if (end == first) return {};
    if (end == row + 1) columns = std::move(grown);
  }
  return columns;
}

bool AreContents(std::vector<Column>& columns) {
  constexpr size_t kFewest = 3;  // entries of a column
  std::ranges::sort(columns, {}, [](const Column& column) { return column.place.left; });
  std::vector<int> pages;
  for (const Column& column : columns) {
    if (column.pages.size() < kFewest || (!pages.empty() && pages.back() > column.pages.front()))
      return false;
    pages.insert(pages.end(), column.pages.begin(), column.pages.end());
  }
  return columns.size() > 1 && pages.front() < pages.back() && std::ranges::is_sorted(pages);
}

struct ReadPart {
  zqRect place;
  bool isColumn = false;  ///< of contents
};

/// The parts in which a text is to be read; none when it holds no such columns.
std::vector<ReadPart> PartsWithContents(std::span<const zqWSTLine> rows) {
  std::vector<ReadPart> parts;
  bool found = false, open = false;  // the last part takes in more
  for (size_t row = 0; row < rows.size();) {
    size_t end = row;
    if (std::vector<Column> columns = ColumnsFrom(rows, row, end); AreContents(columns)) {
      for (const Column& column : columns) parts.push_back({column.place, true});
      row = end;
      found = true;
      open = false;
      continue;
    }
    if (!std::exchange(open, true)) parts.emplace_back();
    parts.back().place.Enclose(rows[row++].bounds);
  }
  return found ? parts : std::vector<ReadPart>();
}

}  // namespace

void SeparateContentsSideBySide(zqWSTPage& page) {
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    const std::vector<zqTextLine*> lines = UprightLines(*region);
    if (lines.empty()) continue;
    const std::vector<ReadPart> parts = PartsWithContents(CollectTextLines(lines));
    std::vector<zqRect> places;
    for (const ReadPart& part : parts) places.push_back(part.place);
    const std::vector<zqCSO*> heirs = CutUp(page, *region, places);
    for (size_t i = 0; i < heirs.size(); ++i)
      if (parts[i].isColumn) SetTocRegionInfo(page, *heirs[i]);
  }
}

}  // namespace wst
