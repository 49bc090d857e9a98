#include "ks/tables/white_space/lists_beside.h"

#include <optional>

#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "ks/common/texts.h"
#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/grouping/form_rows.h"
#include "ks/tables/white_space/line_matrix.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/segments.h"
#include "model/region.h"
#include "model/text_line.h"

namespace wst {
namespace {

struct SideList {
  zqRect heading;  ///< empty when there is none
  zqRect body;

  zqSegm Width() const { return Enclosing(heading, body).XProj(); }
};

/// What stands in the columns below one of several titles.
struct TitledRows {
  zqRect title, body;
  int32_t second = INT32_MAX;    ///< where its second column begins
  size_t columns = 0, last = 0;  ///< the last row with several cells
  ptrdiff_t rows = 0, withCells = 0, priced = 0;

  void Add(std::span<const zqWSTText* const> row, size_t at) {
    const auto isValue = [](const zqWSTText& text) { return KindOf(text.text, false) != zqTextKind::kWords; };
    for (const zqWSTText* text : row) Grow(body, text->rect);
    ++rows;
    if (row.size() < 2) return;
    columns = std::max(columns, row.size());
    last = at;
    ++withCells;
    second = std::min(second, row[1]->rect.left);
    priced += !isValue(*row.front()) && isValue(*row.back());
  }
  /// A dish may have a line of description, too. A title over the second column is the head of that.
  bool IsList() const { return withCells >= 2 && 2 * withCells >= rows && title.left < second; }
  bool HasPrices() const { return 2 * priced >= rows; }
};

/// A text of a row, with the sign or number that makes it an item.
struct Piece {
  bool IsItem() const { return hasText && !label.empty(); }

  zqRect place;
  std::string label;  ///< empty without one
  bool hasText;       ///< behind the label
  bool hasWords;      ///< in that text
  bool beginsSmall;   ///< as more of a sentence does
};
using PieceRows = std::span<const std::vector<Piece>>;

/// What a text begins with, when that can begin an item. A dash or a number could be the value of a cell, and
/// an arrow without a blank part of a formula.
std::string LabelOf(const zqWSTText& text) {
  const std::string_view all = TrimStart(text.text, zqCharSpace), word = all.substr(0, all.find(' '));
  if (all.empty() || !IsBulletShape(all[0]))
    return std::string(CountOfLabel(word).empty() ? std::string_view() : word);
  return IsPointer(all[0]) && word.size() > 1 ? std::string() : std::string{zqNarrowBullet};
}

/// A label and what stands behind it may be two texts.
std::vector<Piece> PiecesOf(const zqWSTLine& row, const std::vector<zqCSO*>& figures) {
  std::vector<Piece> pieces;
  for (const zqWSTText* text : InReadingOrder(row)) {
    const zqTmpStr<wchar_t> words = Trimmed(WideTextOf(*text->line));
    Piece piece{text->rect, LabelOf(*text), false, false, HasLongWord(View(words)) && IsNoCapital(words[0])};
    const std::string_view behind = TrimStart(text->text, zqCharSpace).substr(piece.label.size());
    piece.hasText = words.length() > static_cast<int32_t>(piece.label.size());
    piece.hasWords = piece.hasText && KindOf(behind, false) == zqTextKind::kWords;
    if (!pieces.empty() && !pieces.back().hasText) {
      piece.place.Enclose(pieces.back().place);
      piece.label = pieces.back().label;
      pieces.pop_back();
    }
    if (piece.label.empty() && zqKS::HasDrawnBullet(text->line, figures)) {
      piece.label = zqNarrowBullet;
      for (zqCSO* figure : figures)
        if (zqKS::HasDrawnBullet(text->line, {figure})) piece.place.Enclose(PlaceOf(*figure));
    }
    pieces.push_back(std::move(piece));
  }
  return pieces;
}

/// A list that grows row by row: first its heading, then its items.
struct OpenList {
  explicit OpenList(const Piece& first) { Add(first); }

  /// Whether it goes on with the next item, or with more of the last one, which stands no further below than
  /// another paragraph does. Numbers may be set flush at their end.
  bool Takes(const Piece& piece) const {
    constexpr int32_t kSameEdge = 6;  // units
    constexpr int32_t kFarthest = 2;  // line heights
    if (label.empty()) return true;
    if (piece.label.empty())
      return piece.place.top - list.body.bottom < kFarthest * piece.place.Height() &&
             (piece.place.left > left + kSameEdge ||
              (piece.beginsSmall && Apart(piece.place.left, left) <= kSameEdge));
    return Apart(piece.place.left, left) <= piece.place.Height() &&
           (piece.label == label ? IsBulletShape(label[0]) : IsNextLabel(label, piece.label));
  }
  void Add(const Piece& piece) {
    if (label.empty()) left = piece.place.left;
    if (!piece.label.empty()) {
      label = piece.label;
      ++items;
    }
    Grow(items == 0 ? list.heading : list.body, piece.place);
  }
  /// A number alone counts nothing.
  bool IsList() const { return items > 1 || (items == 1 && IsBulletShape(label[0])); }

  SideList list;
  int32_t left = 0;
  std::string label;  ///< of the last item
  int32_t items = 0;
};

/// Lists side by side, from the row in which the first of them begins.
class OpenLists {
 public:
  explicit OpenLists(const std::vector<Piece>& first) : m_lists(first.begin(), first.end()) {}

  /// False for a row that has other text, too, or items that reach into each other's lists.
  bool Take(const std::vector<Piece>& row) {
    std::vector<OpenList*> under;  // before any of them grows
    for (size_t i = 0; i < row.size(); ++i) {
      OpenList* const list = Over(row[i].place);
      const bool meets = i > 0 && list != under.back() && row[i].place.left <= row[i - 1].place.right;
      if (list == nullptr || meets || !list->Takes(row[i])) return false;
      under.push_back(list);
    }
    for (size_t i = 0; i < row.size(); ++i) under[i]->Add(row[i]);
    return true;
  }

  /// The last of these rows, when each list has its heading there; answers how many they are. Above all other
  /// text some lists may have none.
  size_t TakeHeadings(PieceRows above, bool fromTop) {
    const auto isOverOne = [this](const Piece& piece) { return Over(piece.place) != nullptr; };
    size_t count = 0;
    while (count < above.size() && std::ranges::all_of(above[above.size() - 1 - count], isOverOne)) ++count;
    if (!fromTop || count < above.size())
      while (count > 0 && above[above.size() - count].size() < m_lists.size()) --count;
    std::vector<std::pair<OpenList*, const zqRect*>> headings;
    for (const std::vector<Piece>& row : above.last(count))
      for (const Piece& piece : row) headings.emplace_back(Over(piece.place), &piece.place);
    for (const auto& [list, place] : headings) Grow(list->list.heading, *place);
    return count;
  }

  /// Whether a text stands beside a part of these lists, as a formula of several lines does.
  bool Reach(const Piece& piece) const {
    return std::ranges::any_of(m_lists,
                               [&](const OpenList& one) { return Overlap(one.list.body, piece.place); });
  }

  bool AreLists() const { return std::ranges::all_of(m_lists, &OpenList::IsList); }
  void MoveTo(std::vector<SideList>& lists) const {
    for (const OpenList& one : m_lists) lists.push_back(one.list);
  }

 private:
  /// The list in whose column a text stands.
  OpenList* Over(const zqRect& place) {
    for (size_t i = 0; i < m_lists.size(); ++i)
      if ((i == 0 || place.left > m_lists[i - 1].list.Width().end) &&
          (i + 1 == m_lists.size() || place.right < m_lists[i + 1].left))
        return &m_lists[i];
    return nullptr;
  }

  std::vector<OpenList> m_lists;
};

/// Some rows of a text, and the lists or items side by side that they hold.
struct ListedRows {
  size_t first = 0, end = 0;
  std::vector<SideList> lists;
};

/// Lists with signs or numbers, from a row on; none when that is no first one. The rows up to "done" belong
/// to earlier lists, so no heading stands there.
ListedRows ListsFrom(PieceRows rows, size_t first, size_t done) {
  const std::vector<Piece>& top = rows[first];
  if (top.size() < 2 || !std::ranges::all_of(top, &Piece::hasWords) ||
      std::ranges::none_of(top, &Piece::IsItem))
    return {};
  OpenLists lists(top);
  size_t end = first + 1;
  while (end < rows.size() && lists.Take(rows[end])) ++end;
  if (end == first + 1 || !lists.AreLists()) return {};
  ListedRows found{first - lists.TakeHeadings(rows.subspan(done, first - done), done == 0), end, {}};
  lists.MoveTo(found.lists);
  return found;
}

/// Without labels of their own, texts go on with the one before them.
std::vector<Piece> ItemsOf(std::vector<Piece> row) {
  std::vector<Piece> items;
  for (Piece& piece : row) {
    if (items.empty() || !piece.label.empty())
      items.push_back(std::move(piece));
    else
      items.back().place.Enclose(piece.place);
  }
  return items;
}

/// The items of one list that stand side by side, as the choices of an exam: they have one sign, or count on
/// along the row and in the next one. The heads of a table may do so as well, but then its rows follow.
ListedRows ItemsFrom(PieceRows rows, size_t first) {
  std::string last;
  const auto countsOn = [&last](const Piece& piece) {
    const bool next = last.empty()
                          ? !piece.label.empty()
                          : IsNextLabel(last, piece.label) || (last == piece.label && IsBulletShape(last[0]));
    last = piece.label;
    return next && piece.hasText;
  };
  ListedRows found{first, first, {}};
  std::optional<OpenLists> row;
  for (; found.end < rows.size(); ++found.end) {
    if (row && rows[found.end].front().label.empty() && row->Take(rows[found.end])) continue;
    const std::vector<Piece> next = ItemsOf(rows[found.end]);
    const auto meet = [](const Piece& a, const Piece& b) { return a.place.right >= b.place.left; };
    const auto isReached = [&row](const Piece& piece) { return row && row->Reach(piece); };
    if ((!row && next.size() < 2) || std::ranges::adjacent_find(next, meet) != next.end() ||
        std::ranges::any_of(next, isReached) || !std::ranges::all_of(next, countsOn))
      break;
    if (row) row->MoveTo(found.lists);
    row.emplace(next);
  }
  if (!row || (found.end < rows.size() && rows[found.end].size() > 1)) return {};
  row->MoveTo(found.lists);
  return found;
}

/// Read row by row, two items would be one.
std::vector<ListedRows> ListedRowsOf(const zqLineMatrix& matrix, const std::vector<zqCSO*>& figures) {
  std::vector<std::vector<Piece>> rows;
  for (const zqWSTLine& row : matrix) rows.push_back(PiecesOf(row, figures));
  std::vector<ListedRows> all;
  for (size_t row = 0, done = 0; row < rows.size();) {
    ListedRows found = ListsFrom(rows, row, done);
    if (found.lists.empty()) found = ItemsFrom(rows, row);
    if (found.lists.empty()) {
      ++row;
    } else {
      row = done = found.end;
      all.push_back(std::move(found));
    }
  }
  return all;
}

/// Lists of several columns, each under a title of its own: those of a menu, or others that do not end in one
/// row. The columns of a table may have such names as well, but then its rows go on in all of them.
std::vector<SideList> ListsUnder(const zqWSTLine& titles, std::span<const zqWSTLine> rows,
                                 const OneDSet& columns) {
  if (titles.lines.size() < 2) return {};
  std::vector<TitledRows> lists;
  for (const zqWSTText* title : InReadingOrder(titles)) lists.emplace_back().title = title->rect;
  const auto listOf = [&](const zqWSTText& text) {
    zqSegm column;
    columns.GetParentSegm(Middle(text.rect.XProj()), &column);
    return std::ranges::count_if(lists, [&](const TitledRows& list) { return list.title.left < column.end; });
  };
  for (size_t row = 0; row < rows.size(); ++row) {
    std::vector<std::vector<const zqWSTText*>> texts(lists.size() + 1);
    for (const zqWSTText* text : InReadingOrder(rows[row])) texts[listOf(*text)].push_back(text);
    if (!texts[0].empty()) return {};
    for (size_t i = 0; i < lists.size(); ++i)
      if (!texts[i + 1].empty()) lists[i].Add(texts[i + 1], row);
  }
  const auto isShorter = [](const TitledRows& a, const TitledRows& b) {
    return a.last != b.last && a.columns == b.columns;
  };
  if (!std::ranges::all_of(lists, &TitledRows::IsList) ||
      (!std::ranges::all_of(lists, &TitledRows::HasPrices) &&
       std::ranges::adjacent_find(lists, isShorter) == lists.end()))
    return {};
  std::vector<SideList> found;
  for (const TitledRows& list : lists) {
    found.push_back({list.title, list.body});
    if (found.size() > 1 && found[found.size() - 2].Width().end >= found.back().Width().start) return {};
  }
  return found;
}

/// Such lists in a text, and how many rows stand before their titles. Below other text, titles are known by
/// their letters.
std::pair<std::vector<SideList>, size_t> TitledListsIn(const zqLineMatrix& matrix) {
  std::vector<OneDSet> columns(matrix.size() + 1);  // of the rows from each on
  for (size_t row = matrix.size(); row-- > 0;) (columns[row] = columns[row + 1]) += GetLineSegs(matrix[row]);
  for (size_t row = 0; row + 2 < matrix.size(); ++row) {
    if (row > 0 && LookAlike(FirstOf(matrix[row]), FirstOf(matrix[row + 1]))) continue;
    std::vector<SideList> lists =
        ListsUnder(matrix[row], std::span(matrix).subspan(row + 1), columns[row + 1]);
    if (!lists.empty()) return {std::move(lists), row};
  }
  return {};
}

struct Part {
  zqRect place;
  bool isList = false;  ///< with signs or numbers
};

/// A heading that filled its region would seem to go on in the next one, so it is a part of its own.
void AddParts(const std::vector<SideList>& lists, bool areListed, std::vector<Part>& parts) {
  for (const SideList& list : lists) {
    if (list.heading.IsValid()) parts.push_back({RectOver(list.heading.YProj(), list.Width())});
    parts.push_back({RectOver(list.body.YProj(), list.Width()), areListed});
  }
}

/// The parts in which a text is to be read; none when it holds no such lists.
std::vector<Part> PartsOf(zqLineMatrix& matrix, const std::vector<zqCSO*>& figures) {
  std::vector<Part> parts;
  size_t done = 0;
  const auto addTextUpTo = [&](size_t end) {
    zqRect text;
    for (; done < end; ++done) Grow(text, matrix[done].bounds);
    if (text.IsValid()) parts.push_back({text});
  };
  for (const ListedRows& rows : ListedRowsOf(matrix, figures)) {
    addTextUpTo(rows.first);
    AddParts(rows.lists, true, parts);
    done = rows.end;
  }
  if (!parts.empty()) {
    addTextUpTo(matrix.size());
  } else if (const auto [lists, titles] = TitledListsIn(matrix); !lists.empty()) {
    addTextUpTo(titles);
    AddParts(lists, false, parts);
  }
  return parts;
}

}  // namespace

bool AreListsSideBySide(std::span<zqCSO* const> regions) {
  std::vector<zqTextLine*> lines;
  std::vector<zqCSO*> figures;
  for (zqCSO* region : regions) {
    const std::vector<zqTextLine*> own = UprightLines(*region);
    if (own.empty()) continue;
    lines.insert(lines.end(), own.begin(), own.end());
    const std::vector<zqCSO*> drawn = zqKS::FiguresAround(*own.front());
    figures.insert(figures.end(), drawn.begin(), drawn.end());
  }
  zqLineMatrix matrix = CollectTextLines(lines);
  const std::vector<ListedRows> listed = ListedRowsOf(matrix, figures);
  return (listed.size() == 1 && listed[0].first == 0 && listed[0].end == matrix.size()) ||
         !TitledListsIn(matrix).first.empty();
}

void SeparateListsSideBySide(zqWSTPage& page) {
  for (zqCSO* region : page.objects.Blocks(zqTypeRegion)) {
    const std::vector<zqTextLine*> lines = UprightLines(*region);
    if (lines.empty() || !FormFields(*region).empty()) continue;
    zqLineMatrix matrix = CollectTextLines(lines);
    const std::vector<Part> parts = PartsOf(matrix, zqKS::FiguresAround(*lines.front()));
    std::vector<zqRect> places;
    for (const Part& part : parts) places.push_back(part.place);
    const std::vector<zqCSO*> heirs = CutUp(page, *region, places);
    for (size_t i = 0; i < heirs.size(); ++i)
      if (parts[i].isList) page.noTables.insert(heirs[i]->m_serial);
  }
}

}  // namespace wst
