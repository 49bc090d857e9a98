#include "ks/tables/white_space/lists_beside.h"

#include "foundation/list_labels.h"
#include "ks/common/texts.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/regions.h"
#include "model/region.h"
#include "model/text_line.h"

namespace wst {
namespace {

using Texts = std::vector<const zqWSTText*>;

struct SideList {
  zqRect heading;  ///< empty when there is none
  zqRect body;

  zqSegm Width() const { return Enclosing(heading, body).XProj(); }
};

OneDSet ColumnsOf(std::span<const zqWSTLine> rows) {
  OneDSet columns;
  for (const zqWSTLine& row : rows)
    for (const zqWSTText& text : row.lines) columns += text.rect.XProj();
  return columns;
}

/// What stands in a column of the page, row by row and from left to right.
std::vector<Texts> RowsIn(std::span<const zqWSTLine> rows, const zqSegm& column) {
  std::vector<Texts> found;
  for (const zqWSTLine& row : rows) {
    Texts texts;
    for (const zqWSTText& text : row.lines)
      if (InColumn(text.rect, column)) texts.push_back(&text);
    std::ranges::sort(texts, {}, [](const zqWSTText* text) { return text->rect.left; });
    if (!texts.empty()) found.push_back(std::move(texts));
  }
  return found;
}

bool IsPrice(const zqWSTText& text) { return KindOf(text.text, false) != zqTextKind::kWords; }

/// A dish may have a line of description, too.
template <class Test>
bool AreTrueOfHalf(const std::vector<Texts>& rows, Test test) {
  return 2 * std::ranges::count_if(rows, test) >= std::ssize(rows);
}
bool EndsWithPrices(const std::vector<Texts>& rows) {
  return AreTrueOfHalf(rows, [](const Texts& row) { return IsPrice(*row.back()); });
}
bool BeginsWithNames(const std::vector<Texts>& rows) {
  return AreTrueOfHalf(rows, [](const Texts& row) { return !IsPrice(*row.front()); });
}

/// The columns of the page between which names follow prices.
std::vector<zqSegm> FindListColumns(std::span<const zqWSTLine> rows) {
  std::vector<zqSegm> lists;
  bool ended = true;
  for (const zqSegm& column : ColumnsOf(rows)) {
    const std::vector<Texts> inside = RowsIn(rows, column);
    if (ended && BeginsWithNames(inside))
      lists.push_back(column);
    else if (!lists.empty())
      lists.back().end = column.end;
    else
      return {};
    ended = EndsWithPrices(inside);
  }
  return lists;
}

/// Whether the list has names with prices, and the heading stands over the names. Where one stands over the
/// prices, the rows are those of a table.
bool IsPricedList(std::span<const zqWSTLine> rows, const zqSegm& column, const zqRect& heading) {
  const std::vector<Texts> inside = RowsIn(rows, column);
  int32_t firstPrice = column.end;
  int64_t pairs = 0;
  for (const Texts& row : inside) {
    if (row.size() < 2 || IsPrice(*row.front()) || !IsPrice(*row.back())) continue;
    firstPrice = std::min(firstPrice, row.back()->rect.left);
    ++pairs;
  }
  return pairs >= 2 && 2 * pairs >= std::ssize(inside) && heading.left < firstPrice &&
         Overlap(heading.XProj(), column);
}

/// A dash or a number could be the value of a cell.
bool HasBullet(const zqWSTText& text) {
  const zqTmpStr<wchar_t> characters = Trimmed(WideTextOf(*text.line));
  return characters.length() > 1 && IsBulletShape(characters[0]);
}

/// The items of a column, below a heading or none. Empty when other text stands among them.
SideList BulletedListIn(std::span<const zqWSTLine> rows, const zqSegm& column, bool& wraps) {
  SideList list;
  for (const Texts& row : RowsIn(rows, column)) {
    if (row.size() > 1) return {};
    const zqWSTText& text = *row.front();
    if (HasBullet(text)) {
      Grow(list.body, text.rect);
    } else if (!list.body.IsValid()) {
      Grow(list.heading, text.rect);
    } else if (text.rect.left > list.body.left) {
      Grow(list.body, text.rect);
      wraps = true;
    } else {
      return {};
    }
  }
  return list;
}

/// Every column is a list with bullets. Read row by row, an item that wraps would be torn.
std::vector<SideList> BulletedListsIn(const zqLineMatrix& matrix) {
  std::vector<SideList> lists;
  bool wraps = false;
  for (const zqSegm& column : ColumnsOf(matrix)) {
    lists.push_back(BulletedListIn(matrix, column, wraps));
    if (!lists.back().body.IsValid()) return {};
  }
  return wraps && lists.size() > 1 ? lists : std::vector<SideList>();
}

/// The lists of a menu.
std::vector<SideList> PricedListsIn(zqLineMatrix& matrix) {
  if (matrix.size() < 3 || matrix.front().lines.size() < 2) return {};
  std::vector<zqWSTText>& headings = matrix.front().lines;
  std::ranges::sort(headings, {}, [](const zqWSTText& text) { return text.rect.left; });
  const std::span<const zqWSTLine> rows(matrix.begin() + 1, matrix.end());
  const std::vector<zqSegm> columns = FindListColumns(rows);
  if (columns.size() != headings.size()) return {};

  std::vector<SideList> lists;
  for (size_t i = 0; i < columns.size(); ++i) {
    if (IsPrice(headings[i]) || !IsPricedList(rows, columns[i], headings[i].rect)) return {};
    SideList& list = lists.emplace_back(headings[i].rect, zqRect());
    for (const Texts& row : RowsIn(rows, columns[i]))
      for (const zqWSTText* text : row) Grow(list.body, text->rect);
    if (i > 0 && lists[i - 1].Width().end >= list.Width().start) return {};
  }
  return lists;
}

/// The lists from left to right, or nothing when the text is something else.
std::vector<SideList> ListsIn(std::span<zqTextLine* const> lines) {
  zqLineMatrix matrix = CollectTextLines(lines);
  std::vector<SideList> lists = BulletedListsIn(matrix);
  return lists.empty() ? PricedListsIn(matrix) : lists;
}

}  // namespace

bool AreListsSideBySide(std::span<zqCSO* const> regions) {
  std::vector<zqTextLine*> lines;
  for (zqCSO* region : regions) {
    const std::vector<zqTextLine*> own = UprightLines(*region);
    lines.insert(lines.end(), own.begin(), own.end());
  }
  return !ListsIn(lines).empty();
}

void SeparateListsSideBySide(zqWSTPage& page) {
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    std::vector<zqCSO*> heirs;
    for (const SideList& list : ListsIn(UprightLines(*region))) {
      // A heading that filled its region would seem to go on in the next one.
      for (const zqRect& part : {list.heading, list.body}) {
        if (!part.IsValid()) continue;
        zqRegion* made =
            NewRegion(page, heirs.empty() ? *region : *heirs.back(), RectOver(part.YProj(), list.Width()));
        if (!made) return;
        heirs.push_back(made);
      }
    }
    if (!heirs.empty()) Dissolve(page, *region, heirs);
  }
}

}  // namespace wst
