#include "ks/structure/order/headed_columns.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <set>

#include "foundation/letter_case.h"
#include "foundation/onedset.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "ks/structure/order/texts_at_pictures.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

using Objects = std::vector<zqCSO*>;

/// A line of text, or what else is read as a whole, such as a picture.
struct Piece {
  bool IsLine() const { return object->IsOfType(zqTypeTextLine); }

  zqCSO* object;
  zqCSO* block;  ///< the region that holds it, or itself
  zqRect place;  ///< as it is read
};
using Pieces = std::vector<Piece>;

bool IsAmong(const Pieces& pieces, const Piece& piece) {
  return std::ranges::any_of(pieces, [&](const Piece& one) { return one.object == piece.object; });
}

/// From the top down.
Pieces PiecesOf(const Objects& order, const zqOrderFrame& frame) {
  Pieces pieces;
  for (zqCSO* block : order) {
    const Objects kids = IsOwnText(*block) ? zqAllKids(*block) : Objects();
    for (zqCSO* object : kids.empty() ? Objects{block} : kids)
      pieces.push_back({object, block, frame.AsRead(object->m_visRect)});
  }
  std::ranges::stable_sort(pieces, {}, [](const Piece& piece) { return piece.place.top; });
  return pieces;
}

/// Some lines of one look right below each other, and what stands below them, when they are a head.
struct HeadedColumn {
  bool HasLookOf(const Piece& line) const {
    const zqCSO& own = *head.front().object;
    return LookAlike(own, *line.object) &&
           FirstRunOf(own)->m_fillColor == FirstRunOf(*line.object)->m_fillColor;
  }

  Pieces head, below;
  zqRect title;  ///< the place of the head
  zqRect place;  ///< of all
};
using Columns = std::vector<HeadedColumn>;

/// All that may be heads, from the top down.
Columns TitlesOf(const Pieces& pieces) {
  Columns titles;
  size_t open = 0;  // those before it end far above
  int32_t highest = 0;
  for (const Piece& line : pieces) {
    if (!line.IsLine() || FirstRunOf(*line.object) == nullptr) continue;
    highest = std::max(highest, line.place.Height());
    while (open < titles.size() && titles[open].title.bottom + highest < line.place.top) ++open;
    const auto goesOn = [&](const HeadedColumn& one) {
      return segm::Overlap(one.title.XProj(), line.place.XProj()) &&
             line.place.top > one.head.back().place.top &&
             line.place.top - one.title.bottom <= line.place.Height() && one.HasLookOf(line);
    };
    auto own = std::find_if(titles.begin() + static_cast<ptrdiff_t>(open), titles.end(), goesOn);
    if (own == titles.end()) own = titles.insert(own, HeadedColumn());
    own->head.push_back(line);
    own->title.Enclose(line.place);
    own->place = own->title;
  }
  return titles;
}

/// Heads side by side, with what stands below each.
class HeadedColumns {
 public:
  /// Those with this head and others at its height. None when these are no heads, or columns that were found
  /// before hold them.
  HeadedColumns(const Pieces& pieces, const Columns& titles, const HeadedColumn& first,
                const std::set<zqCSO*>& found) {
    for (const HeadedColumn& one : titles)
      if (segm::Overlap(one.title.YProj(), first.title.YProj()) && one.HasLookOf(first.head.front()))
        m_columns.push_back(one);
    std::ranges::stable_sort(m_columns, {}, [](const HeadedColumn& column) { return column.title.left; });
    if (AreHeads(pieces) && !BeginAbove(pieces, found) && !StandInRows(titles)) {
      TakeBelow(pieces, titles);
      LeaveFoot();
      if (AreColumns()) return;
    }
    m_columns.clear();
  }

  const Columns& Get() const { return m_columns; }

  /// In which turn something is read: 0 is before the columns, then comes one for each, and last the rest.
  size_t TurnOf(const Piece& piece) const {
    const auto own = std::ranges::find_if(m_columns, [&](const HeadedColumn& column) {
      return IsAmong(column.head, piece) || IsAmong(column.below, piece);
    });
    const bool isAbove = piece.place.top < m_columns.front().title.top || IsAmong(m_shared, piece);
    return own == m_columns.end() && isAbove ? 0 : static_cast<size_t>(own - m_columns.begin()) + 1;
  }

 private:
  /// Whether nothing else stands in their row, as it does beside the first words of an entry.
  bool AreHeads(const Pieces& pieces) const {
    constexpr size_t kMostLines = 3;
    zqRect row;  // few of the page's lines are in it
    for (const HeadedColumn& column : m_columns) row.Enclose(column.head.front().place);
    const auto isBeside = [&](const Piece& piece) {
      return segm::Overlap(piece.place.YProj(), row.YProj()) && piece.IsLine() &&
             std::ranges::any_of(m_columns, [&](const HeadedColumn& column) {
               return piece.place.YProj().IsValInside(column.head.front().place.Center().y);
             });
    };
    const auto isHead = [&](const Piece& piece) {
      return std::ranges::any_of(m_columns,
                                 [&](const HeadedColumn& column) { return IsAmong(column.head, piece); });
    };
    const auto meet = [](const HeadedColumn& a, const HeadedColumn& b) {
      return a.title.right >= b.title.left;
    };
    const auto isTitle = [](const HeadedColumn& one) {
      return one.head.size() <= kMostLines && HasLetter(View(WideTextOf(*one.head.front().object)));
    };
    return m_columns.size() > 1 && std::ranges::all_of(m_columns, isTitle) &&
           std::ranges::adjacent_find(m_columns, meet) == m_columns.end() &&
           std::ranges::none_of(pieces,
                                [&](const Piece& piece) { return isBeside(piece) && !isHead(piece); });
  }

  /// Whether these are headings amid columns.
  bool BeginAbove(const Pieces& pieces, const std::set<zqCSO*>& found) const {
    const auto isOver = [](const Piece& piece) {
      return [&](const HeadedColumn& column) {
        return piece.place.top < column.title.top && segm::Overlap(piece.place.XProj(), column.title.XProj());
      };
    };
    const auto beginsAbove = [&](const HeadedColumn& column) {
      return std::ranges::any_of(pieces, [&](const Piece& piece) {
        return isOver(piece)(column) && piece.IsLine() && !IsAmong(column.head, piece) &&
               !found.contains(piece.object) && std::ranges::count_if(m_columns, isOver(piece)) == 1;
      });
    };
    return std::ranges::count_if(m_columns, beginsAbove) > 1;
  }

  /// Whether each column has a further head of this look at one height. These may be cards, which are read
  /// row by row, or headings that stand so by chance.
  bool StandInRows(const Columns& titles) const {
    constexpr int32_t kSameHeight = zqUnitsPerInch / 12;
    const auto top = [](const HeadedColumn& one) { return one.title.top; };
    return std::ranges::any_of(titles, [&](const HeadedColumn& next) {
      if (top(next) <= m_columns.front().title.bottom) return false;
      const auto first = std::ranges::upper_bound(titles, top(next) - kSameHeight, {}, top);
      const auto end = std::ranges::lower_bound(titles, top(next) + kSameHeight, {}, top);
      return std::ranges::all_of(m_columns, [&](const HeadedColumn& column) {
        return std::any_of(first, end, [&](const HeadedColumn& other) {
          return segm::Overlap(other.title.XProj(), column.title.XProj()) &&
                 other.HasLookOf(column.head.front());
        });
      });
    });
  }

  /// The column with room for something between the others.
  HeadedColumn* ColumnAt(const zqRect& place) {
    for (size_t i = 0; i < m_columns.size(); ++i)
      if ((i == 0 || place.left > m_columns[i - 1].place.right) &&
          (i + 1 == m_columns.size() || place.right < m_columns[i + 1].place.left))
        return &m_columns[i];
    return nullptr;
  }

  /// Up to a text of which a line reaches across. Only the lines tell how wide the columns are.
  void TakeBelow(const Pieces& pieces, const Columns& titles) {
    int32_t end = INT32_MAX;
    for (const bool lines : {true, false}) {
      for (const Piece& piece : pieces) {
        if (piece.place.top >= end) break;
        const auto isBelow = [&](const HeadedColumn& column) {
          return segm::Middle(piece.place.YProj()) > column.title.bottom;
        };
        const auto isHead = [&](const HeadedColumn& column) { return IsAmong(column.head, piece); };
        if (piece.IsLine() != lines || std::ranges::none_of(m_columns, isBelow) ||
            std::ranges::any_of(m_columns, isHead))
          continue;
        HeadedColumn* const own = ColumnAt(piece.place);
        if (own != nullptr && isBelow(*own)) {
          own->below.push_back(piece);
          own->place.Enclose(piece.place);
        } else if (!piece.object->IsOfType(zqTypeFigure)) {
          const auto text = std::ranges::find_if(
              titles, [&](const HeadedColumn& title) { return IsAmong(title.head, piece); });
          end = text != titles.end() ? text->title.top : piece.place.top;
        } else if (std::ranges::all_of(m_columns, [&](const HeadedColumn& column) {
                     return piece.place.top >= column.title.bottom;
                   })) {
          m_shared.push_back(piece);
        }
      }
    }
    for (HeadedColumn& column : m_columns)
      std::erase_if(column.below, [&](const Piece& piece) { return piece.place.top >= end; });
  }

  /// What was written after all columns, and stands below the others, belongs to none.
  void LeaveFoot() {
    for (HeadedColumn& column : m_columns) {
      const auto isBefore = [&](const HeadedColumn& other) {
        const Piece& last = column.below.back();
        return &other == &column || (other.place.bottom <= last.place.top &&
                                     std::ranges::all_of(other.below, [&](const Piece& piece) {
                                       return piece.object->m_serial < last.object->m_serial;
                                     }));
      };
      while (!column.below.empty() && column.below.back().IsLine() &&
             std::ranges::all_of(m_columns, isBefore))
        column.below.pop_back();
    }
  }

  /// Whether a head stands over the beginning or the middle of its text, and is no smaller. The parts of a
  /// running head stand at the edges of the page.
  static bool Heads(const HeadedColumn& column) {
    const zqTextRun& head = *FirstRunOf(*column.head.front().object);
    zqRect text;
    float size = 0;
    for (const Piece& piece : column.below) {
      if (piece.object == piece.block) continue;
      text.Enclose(piece.place);
      if (piece.IsLine() && size == 0) size = FirstRunOf(*piece.object)->m_hSize;
    }
    const int32_t room = 2 * EmOf(head);  // for the signs of a list
    return head.m_hSize >= size && (std::abs(column.title.left - text.left) <= room ||
                                    std::abs(column.title.Center().x - text.Center().x) <= room);
  }

  /// Whether each head has one text of another look below it, and these are no rows of a table.
  bool AreColumns() const {
    constexpr int32_t kLeastGutter = zqUnitsPerInch / 6;
    std::vector<std::vector<zqTextLine*>> texts;
    for (const HeadedColumn& column : m_columns) {
      std::vector<zqTextLine*>& text = texts.emplace_back();
      OneDSet width = column.title.XProj();
      for (const Piece& piece : column.below) {
        width += piece.place.XProj();
        if (!piece.IsLine()) continue;
        if (text.empty() && column.HasLookOf(piece)) return false;
        text.push_back(static_cast<zqTextLine*>(piece.object));
      }
      width.CloseSmallGaps(kLeastGutter);
      if (text.empty() || width.Count() > 1 || !Heads(column)) return false;
    }
    const auto hasLines = [](const std::vector<zqTextLine*>& text) { return text.size() > 1; };
    const auto isRunning = [](const std::vector<zqTextLine*>& text) { return IsRunningText(text); };
    return std::ranges::any_of(texts, hasLines) && AreWrittenInTurn(texts) &&
           (2 * std::ranges::count_if(texts, isRunning) > std::ssize(texts) || !AreLeftTogether());
  }

  /// Whether region finding has seen no columns, and no picture stands in them. Short texts may then be
  /// cells.
  bool AreLeftTogether() const {
    std::set<const zqCSO*> regions;
    size_t count = 0;
    for (const HeadedColumn& column : m_columns) {
      std::set<const zqCSO*> own;
      for (const Piece& piece : column.below) {
        if (piece.block == piece.object) return false;
        own.insert(piece.block);
      }
      count += own.size();
      regions.merge(own);
    }
    return regions.size() < count && m_shared.empty();
  }

  Columns m_columns;
  Pieces m_shared;  ///< pictures below several heads
};

/// A block, or the part of it that is read in one turn.
struct Part {
  size_t turn;
  zqCSO* block;
  Objects objects;
  size_t headLines;

  bool IsHead() const { return headLines == objects.size(); }
};

std::vector<Part> PartsOf(zqCSO* block, const HeadedColumns& columns, const Pieces& pieces) {
  std::vector<Part> parts;
  for (const Piece& piece : pieces) {
    if (piece.block != block) continue;
    const size_t turn = columns.TurnOf(piece);
    auto part = std::ranges::find(parts, turn, &Part::turn);
    if (part == parts.end()) part = parts.insert(part, {turn, block, {}, 0});
    part->objects.push_back(piece.object);
    part->headLines +=
        turn > 0 && turn <= columns.Get().size() && IsAmong(columns.Get()[turn - 1].head, piece);
  }
  std::ranges::sort(parts, {}, &Part::turn);
  return parts;
}

/// The order with each column below its head. It is new when region finding has left several columns
/// together, or something else follows a head.
class TurnedOrder {
 public:
  TurnedOrder(const HeadedColumns& columns, const Pieces& pieces, const Objects& order) {
    const auto isInColumn = [&](const Part& part) {
      return part.turn > 0 && part.turn <= columns.Get().size();
    };
    for (zqCSO* block : order) {
      std::vector<Part> own = PartsOf(block, columns, pieces);
      m_isNew |= std::ranges::count_if(own, isInColumn) > 1 ||
                 (!m_parts.empty() && m_parts.back().IsHead() && m_parts.back().turn != own.front().turn);
      std::ranges::move(own, std::back_inserter(m_parts));
    }
    std::stable_sort(std::ranges::find_if(m_parts, isInColumn),
                     std::find_if(m_parts.rbegin(), m_parts.rend(), isInColumn).base(),
                     [](const Part& a, const Part& b) {
                       return a.turn != b.turn ? a.turn < b.turn : a.headLines > 0 && b.headLines == 0;
                     });
  }

  bool IsNew() const { return m_isNew; }

  /// False when there is no memory left.
  bool MakeOrder(Objects& order) const {
    Objects read;
    for (const Part& part : m_parts) {
      read.push_back(part.objects.front() == part.block ? part.block : TakeOut(part.objects, order));
      if (read.back() == nullptr) return false;
    }
    order = std::move(read);
    return true;
  }

 private:
  std::vector<Part> m_parts;
  bool m_isNew = false;
};

}  // namespace

bool ReadColumnsBelowHeads(Objects& order, const zqOrderFrame& frame) {
  Pieces pieces = PiecesOf(order, frame);
  const Columns titles = TitlesOf(pieces);
  std::set<zqCSO*> found;
  for (const HeadedColumn& title : titles) {
    if (found.contains(title.head.front().object)) continue;
    const HeadedColumns columns(pieces, titles, title, found);
    if (columns.Get().empty()) continue;
    for (const HeadedColumn& column : columns.Get())
      for (const Pieces* some : {&column.head, &column.below})
        for (const Piece& piece : *some) found.insert(piece.object);
    const TurnedOrder turned(columns, pieces, order);
    if (!turned.IsNew()) continue;
    if (!turned.MakeOrder(order)) return false;
    pieces = PiecesOf(order, frame);
  }
  return true;
}
