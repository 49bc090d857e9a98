#include "ks/tables/white_space/grouping/steps.h"

#include <algorithm>

#include "foundation/letter_case.h"
#include "ks/cleanup/pagination/earlier_edges.h"
#include "ks/cleanup/pagination/page_words.h"
#include "ks/common/texts.h"
#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/regions.h"
#include "model/region.h"
#include "model/text_line.h"

namespace wst {
namespace {

constexpr int32_t kPartOfPage = 5;  // that a head or foot keeps to
constexpr size_t kMostRows = 3;     // of one; more are those of a copy

/// How many of the rows, from the edge inwards, are a running head or foot. One of them has the number of the
/// page: without it they may be the titles of texts that all begin alike, as recipes do.
template <class Row>
size_t CountRunning(Row row, Row end, const zqSegm& band, const zqEarlierEdges& earlier) {
  size_t count = 0;
  bool haveNumber = false;
  for (; row != end; ++row) {
    const bool runs = std::ranges::all_of(row->lines, [&](const zqWSTText& text) {
      const zqTmpStr<wchar_t> words = WideTextOf(*text.line);
      bool countsOn = false;
      if (!earlier.Have(View(words), text.rect, countsOn)) return false;
      haveNumber |= countsOn && (!HasLetter(View(words)) || zqNamesPage(View(words)));
      return true;
    });
    if (!runs || !Holds(band, row->bounds.YProj())) break;
    ++count;
  }
  return haveNumber && count <= kMostRows ? count : 0;
}

}  // namespace

void SeparateRunningRows(zqWSTPage& page) {
  const zqEarlierEdges earlier;
  const zqSegm whole = page.pageRect.YProj();
  const int32_t depth = segm::Length(whole) / kPartOfPage;
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    const zqLineMatrix rows = CollectTextLines(UprightLines(*region));
    const size_t head = CountRunning(rows.begin(), rows.end(), {whole.start, whole.start + depth}, earlier);
    const size_t foot = CountRunning(rows.rbegin(), rows.rend(), {whole.end - depth, whole.end}, earlier);
    const auto setApart = [&](size_t below, bool upper) {
      const int32_t y = Middle({rows[below - 1].bounds.bottom, rows[below].bounds.top});
      if (const zqCSO* made = SplitOffText(page, *region, y, upper)) page.noTables.insert(made->m_serial);
    };
    if (head > 0 && head < rows.size()) setApart(head, true);
    if (foot > 0 && head + foot < rows.size()) setApart(rows.size() - foot, false);
    if (!rows.empty() && head + foot >= rows.size()) page.noTables.insert(region->m_serial);  // what is left
  }
}

}  // namespace wst
