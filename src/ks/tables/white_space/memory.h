#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "foundation/subclass.h"
#include "ks/tables/white_space/table_page.h"

struct zqPageLayoutInfo;

// What the finders remember: of the page, and of the tables on the pages before.
namespace wst {

/// Null before "Find White Space Table" has seen the page.
const zqPageLayoutInfo* GetPLInfo(const zqWSTPage& page);
void SetPLInfo(zqWSTPage& page, bool tocPage, bool indexPage);
/// Whether a region was noted as a block of contents entries.
bool GetTocRegionInfo(const zqWSTPage& page, const zqCSO& region);
void SetTocRegionInfo(zqWSTPage& page, zqCSO& region);

/// A table that "Group White Space Table" has made, in the document's keeper "WSTableData". By it a table
/// that goes on over pages is told from a page of contents.
struct zqWStableData : zqSubClass {
  int32_t pageIndex = 0;
  zqRect tableRect;
  OneDSet columns;
  /// Of one that ends its page, and is noted once more, as the next may go on with it: its last line, by
  /// columns.
  std::vector<std::wstring> lastLine{};
};
void AddWSTableData(zqWSTPage& page, const zqRect& table, const OneDSet& columns,
                    std::vector<std::wstring> lastLine = {});
/// Null when the page ends with none.
const zqWStableData* TableAtEndOf(int32_t pageIndex);
/// Whether a table of about this width and number of columns stood on that page; below 1, on any.
bool VerifyWithPrevPages(int32_t width, int32_t columnCount, int32_t pageIndex);

}  // namespace wst
