#include "ks/structure/order/steps.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <map>
#include <utility>

#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "foundation/onedset.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/structure/order/block_parts.h"
#include "model/region.h"
#include "model/text_line.h"

namespace {

using Objects = std::vector<zqCSO*>;

/// Lines that stand in a row, or what is no text.
struct Row {
  zqRect place;
  Objects pieces;
};

/// The rows that one name stands beside: the first, and the one behind the last.
struct Entry {
  size_t first, end;
};
using Entries = std::vector<Entry>;

zqRect PlaceOfAll(const Objects& objects, const zqOrderFrame& frame) {
  zqRect place;
  for (const zqCSO* object : objects) place.Enclose(frame.AsRead(object->m_visRect));
  return place;
}

bool EndsWithColon(const Objects& lines) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*lines.back()));
  return View(text).ends_with(L':') || View(text).ends_with(L'\uFF1A');
}

/// Whether a text has but a few words or a number, and no sentence in it runs on.
bool IsFewWords(const Objects& text) {
  constexpr size_t kMostLines = 3;
  const auto says = [](wchar_t c) { return IsLetter(c) || IsWideDigit(c); };
  std::vector<zqTextLine*> lines;
  for (zqCSO* line : text) lines.push_back(static_cast<zqTextLine*>(line));
  return lines.size() <= kMostLines && std::ranges::any_of(View(WideTextOf(*lines.front())), says) &&
         !IsRunningText(lines);
}

/// Whether each line of a drawing has a box or an arrow of its own there.
bool HaveOwnGrounds(zqCSO& figure, const Objects& lines) {
  constexpr int32_t kInside = 90;  // percent
  const Objects paths = zqCollect(figure, zqAnyPath);
  return std::ranges::all_of(lines, [&](const zqCSO* line) {
    const auto isGround = [&](const zqCSO* path) {
      return IsFilled(path) && path->m_visRect.Contains(line->m_visRect, kInside);
    };
    const auto ground = std::ranges::find_if(paths, isGround);
    return ground != paths.end() && std::ranges::count_if(lines, [&](const zqCSO* other) {
                                      return (*ground)->m_visRect.Contains(other->m_visRect, kInside);
                                    }) == 1;
  });
}

/// The lines of a region from the top, parted where more than a line would fit between them, or each of those
/// on the arrows of a drawing. Nothing when there is else.
std::vector<Objects> NamesIn(zqCSO& block, const zqOrderFrame& frame) {
  Objects lines = zqKids(block, zqTypeTextLine);
  if (block.IsOfType(zqTypeFigure) ? !HaveOwnGrounds(block, lines)
                                   : !block.IsOfType(zqTypeRegion) || lines.size() != zqAllKids(block).size())
    return {};
  std::ranges::stable_sort(lines, {}, [&](const zqCSO* line) { return frame.AsRead(line->m_visRect).top; });
  std::vector<Objects> parts;
  zqRect last;  // part of them
  for (zqCSO* line : lines) {
    const zqRect place = frame.AsRead(line->m_visRect);
    if (parts.empty() || block.IsOfType(zqTypeFigure) || place.top - last.bottom > place.Height()) {
      parts.emplace_back();
      last = {};
    }
    parts.back().push_back(line);
    last.Enclose(place);
  }
  return parts;
}

/// Short texts of one make in a column that are read one after the other, from the top, and the place in the
/// order behind them. The first may be the last ones of its region, below a title.
struct Names {
  std::vector<Objects> texts;
  size_t end = 0;
};
Names NamesFrom(const Objects& order, size_t at, const zqOrderFrame& frame) {
  Names names;
  const auto goesOn = [&](const Objects& text) {
    return IsFewWords(text) &&
           (names.texts.empty() ||
            (segm::Overlap(PlaceOfAll(names.texts.back(), frame).XProj(), PlaceOfAll(text, frame).XProj()) &&
             LookAlike(*names.texts.front().front(), *text.front())));
  };
  for (names.end = at; names.end < order.size(); ++names.end) {
    const std::vector<Objects> parts = NamesIn(*order[names.end], frame);
    if (names.end > at && (parts.empty() || !std::ranges::all_of(parts, goesOn))) break;
    for (const Objects& part : parts) {
      if (!goesOn(part)) names.texts.clear();
      if (IsFewWords(part)) names.texts.push_back(part);
    }
    if (names.texts.empty()) break;
  }
  const auto height = [&](const Objects& text) { return PlaceOfAll(text, frame).YProj(); };
  std::ranges::stable_sort(names.texts, {}, [&](const Objects& text) { return height(text).start; });
  const auto overlap = [&](const Objects& text, const Objects& next) {
    return height(text).end > height(next).start;
  };
  if (std::ranges::adjacent_find(names.texts, overlap) != names.texts.end()) names.texts.clear();
  return names;
}

/// What is read next, as long as it stands at the right of all names. It may begin above them.
Objects TextsAfterNames(const zqRect& names, const Objects& order, size_t at, const zqOrderFrame& frame) {
  Objects texts;
  for (; at < order.size(); ++at) {
    const zqRect place = frame.AsRead(order[at]->m_visRect);
    if (place.left < names.right || place.top >= names.bottom) break;
    texts.push_back(order[at]);
  }
  return texts;
}

/// The rows of these texts, from the top.
std::vector<Row> RowsOf(const Objects& texts, const zqOrderFrame& frame) {
  std::vector<Row> pieces, rows;
  for (zqCSO* text : texts) {
    const Objects lines = text->IsOfType(zqTypeRegion) ? zqAllKids(*text) : Objects{text};
    for (zqCSO* line : lines) pieces.push_back({frame.AsRead(line->m_visRect), {line}});
  }
  std::ranges::stable_sort(pieces, {}, [](const Row& piece) { return piece.place.top; });
  for (const Row& piece : pieces) {
    if (rows.empty() || segm::Middle(piece.place.YProj()) >= rows.back().place.bottom) rows.emplace_back();
    rows.back().place.Enclose(piece.place);
    rows.back().pieces.push_back(piece.pieces.front());
  }
  return rows;
}

int32_t HeightOfLetters(const std::vector<Objects>& names, const zqOrderFrame& frame) {
  return frame.AsRead(names.front().front()->m_visRect).Height();
}

/// The box to tick or the bullet with which a line begins, or 0.
wchar_t BulletOf(const zqCSO& line) {
  if (!line.IsOfType(zqTypeTextLine)) return 0;
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  return text.length() > 0 && IsBulletShape(text[0]) ? text[0] : L'\0';
}

/// Whether each name stands beside the first line of its entry, or beside its middle. The items of one list,
/// which stands in several columns, name nothing.
bool NameThese(const std::vector<Objects>& names, const Entries& entries, const std::vector<Row>& rows,
               const zqOrderFrame& frame) {
  for (size_t i = 0; i < names.size(); ++i) {
    const zqSegm name = PlaceOfAll(names[i], frame).YProj(), first = rows[entries[i].first].place.YProj();
    const zqSegm entry(first.start, rows[entries[i].end - 1].place.bottom);
    const wchar_t bullet = BulletOf(*names[i].front());
    if (bullet != 0 && bullet == BulletOf(*rows[entries[i].first].pieces.front())) return false;
    if (!segm::Overlap(name, first) &&
        std::abs(segm::Middle(name) - segm::Middle(entry)) > HeightOfLetters(names, frame))
      return false;
  }
  return true;
}

/// Entries that begin at these rows.
Entries EntriesFrom(std::vector<size_t> firsts, size_t end) {
  std::ranges::sort(firsts);
  Entries entries;
  for (size_t i = 0; i < firsts.size(); ++i)
    entries.push_back({firsts[i], i + 1 < firsts.size() ? firsts[i + 1] : end});
  return entries;
}

/// The rows below the widest whites, so many that these part. Nothing when others are as wide.
std::vector<size_t> BelowWhites(const std::vector<Row>& rows, size_t count, int32_t height) {
  std::vector<size_t> below;
  for (size_t i = 1; i < rows.size(); ++i) below.push_back(i);
  const auto white = [&](size_t row) { return rows[row].place.top - rows[row - 1].place.bottom; };
  std::ranges::stable_sort(below, std::greater(), white);
  if (below.size() < count) return {};
  const int32_t next = below.size() > count ? white(below[count]) : 0;
  below.resize(count);
  return white(below.back()) - std::max(next, 0) > height / 4 ? below : std::vector<size_t>();
}

/// The rows right beside the names where these stand before the paragraphs of a running text.
std::vector<size_t> FirstsBeside(const std::vector<Objects>& names, const std::vector<Row>& rows,
                                 const zqOrderFrame& frame) {
  std::vector<size_t> firsts;
  std::vector<zqTextLine*> lines;
  for (size_t i = 0; i < rows.size(); ++i) {
    if (!rows[i].pieces.front()->IsOfType(zqTypeTextLine)) continue;
    lines.push_back(static_cast<zqTextLine*>(rows[i].pieces.front()));
    const auto isBeside = [&](const Objects& name) {
      const int32_t middle = segm::Middle(frame.AsRead(name.front()->m_visRect).YProj());
      return rows[i].place.top <= middle && middle < rows[i].place.bottom;
    };
    const zqTextPieces last = zqTextPieces(lines).last(std::min<size_t>(lines.size(), 2));
    if (std::ranges::any_of(names, isBeside) && !IsRunningText(last) && !MayGoOnFromAbove(*lines.back()))
      firsts.push_back(i);
  }
  return IsRunningText(lines) ? firsts : std::vector<size_t>();
}

/// What each of the names stands beside. Nothing when they name nothing there.
Entries NamedBy(const std::vector<Objects>& names, const std::vector<Row>& rows, const zqOrderFrame& frame) {
  const int32_t height = HeightOfLetters(names, frame);
  const auto left = [](const Row& row) { return row.place.left; };
  const int32_t outermost = left(*std::ranges::min_element(rows, {}, left));
  std::vector<size_t> items;  // of a list, which begin before their own lines
  for (size_t i = 0; i < rows.size(); ++i)
    if (left(rows[i]) <= outermost + height / 2) items.push_back(i);
  if (items.size() == names.size() + 1) items.erase(items.begin());  // a title may begin there, too
  std::vector<size_t> whole = BelowWhites(rows, names.size() - 1, height);
  if (!whole.empty()) whole.push_back(0);
  // Something may stand above the first that they name.
  for (const auto& firsts :
       {items, whole, BelowWhites(rows, names.size(), height), FirstsBeside(names, rows, frame)}) {
    if (firsts.size() != names.size()) continue;
    const Entries entries = EntriesFrom(firsts, rows.size());
    if (NameThese(names, entries, rows, frame)) return entries;
  }
  return {};
}

/// Takes what stands in some rows out of the order, text by text.
bool TakeRows(const std::vector<Row>& rows, Entry some, const Objects& texts, Objects& order,
              Objects& taken) {
  for (zqCSO* text : texts) {
    Objects lines;
    bool isWhole = false;
    for (size_t i = some.first; i < some.end; ++i) {
      for (zqCSO* piece : rows[i].pieces) {
        isWhole = isWhole || piece == text;
        if (piece->Parent() == text) lines.push_back(piece);
      }
    }
    if (isWhole) {
      std::erase(order, text);
      taken.push_back(text);
    } else if (!lines.empty()) {
      taken.push_back(TakeOut(lines, order));
      if (taken.back() == nullptr) return false;
    }
  }
  return true;
}

/// Whether most rows begin with a box to tick or a bullet.
bool AreChoices(const std::vector<Row>& rows) {
  const auto isChoice = [](const Row& row) { return BulletOf(*row.pieces.front()) != 0; };
  return 2 * std::ranges::count_if(rows, isChoice) > std::ssize(rows);
}

/// Whether these rows make one column.
bool AreOneColumn(const std::vector<Row>& rows, int32_t height, const zqOrderFrame& frame) {
  std::vector<OneDSet> taken;  // by the pieces of each row
  for (const Row& row : rows) {
    for (OneDSet& pieces = taken.emplace_back(); const zqCSO* piece : row.pieces)
      pieces += frame.AsRead(piece->m_visRect).XProj();
    taken.back().CloseSmallGaps(2 * height);
  }
  // Words may be as far apart in a line that fills its column, but most others run on there.
  const auto partsColumns = [&](const zqSegm& blank) {
    const auto runsOn = [&](const OneDSet& row) { return row.Contains(blank); };
    return 2 * std::ranges::count_if(taken, runsOn) <= std::ssize(taken);
  };
  return std::ranges::none_of(taken, [&](const OneDSet& row) {
    OneDSet blanks;
    row.GetAllGaps(&blanks);
    return std::ranges::any_of(blanks, partsColumns);
  });
}

/// What each of the names stands beside, if it may be what they stand for: one column of wider texts. The
/// choices of a question may stand in several, and those beside "Name:" may be any.
Entries EntriesIn(const std::vector<Row>& rows, const std::vector<Objects>& names,
                  const zqOrderFrame& frame) {
  if (rows.size() < names.size()) return {};
  const bool mayBeAny = std::ranges::all_of(names, EndsWithColon) || AreChoices(rows);
  if (!mayBeAny && !AreOneColumn(rows, HeightOfLetters(names, frame), frame)) return {};
  Entries entries = NamedBy(names, rows, frame);
  if (mayBeAny || entries.empty()) return entries;
  // A title above them may be wide, whatever they are.
  int32_t width = 0;
  for (size_t i = entries.front().first; i < rows.size(); ++i) width = std::max(width, rows[i].place.Width());
  const auto isNarrow = [&](const Objects& name) { return 2 * PlaceOfAll(name, frame).Width() <= width; };
  return std::ranges::all_of(names, isNarrow) ? entries : Entries();
}

/// Names, what stands at their right and is read after them, and which of it belongs to each.
struct NamedTexts {
  std::vector<Objects> names;
  Objects texts;
  std::vector<Row> rows;
  Entries entries;  ///< none when the names name nothing
};
NamedTexts NamedTextsFrom(const Objects& order, size_t at, const zqOrderFrame& frame) {
  NamedTexts named;
  const Names found = NamesFrom(order, at, frame);
  named.names = found.texts;
  if (named.names.size() < 2) return named;
  zqRect place;
  for (const Objects& name : named.names) place.Enclose(PlaceOfAll(name, frame));
  named.texts = TextsAfterNames(place, order, found.end, frame);
  const auto find = [&] {
    named.rows = RowsOf(named.texts, frame);
    named.entries = EntriesIn(named.rows, named.names, frame);
  };
  find();
  if (!named.entries.empty()) return named;
  // In a list of literature they end before the names of the next column. That of the amounts in a table,
  // which name nothing, goes with its rows.
  for (size_t i = 1; i < named.texts.size(); ++i) {
    const std::vector<Objects> next = NamesFrom(named.texts, i, frame).texts;
    if (next.size() < 2 || !LookAlike(*named.names.front().front(), *next.front().front())) continue;
    if (NamedTextsFrom(named.texts, i, frame).entries.empty()) break;
    named.texts.resize(i);
    find();
    break;
  }
  return named;
}

/// Nothing for a block that holds more than text of its own.
std::vector<zqTextLine*> TextLinesOf(const zqCSO& block) {
  std::vector<zqTextLine*> lines;
  if (IsOwnText(block))
    for (zqCSO* line : zqKids(block, zqTypeTextLine)) lines.push_back(static_cast<zqTextLine*>(line));
  return lines.size() == zqAllKids(block).size() ? lines : std::vector<zqTextLine*>();
}

/// Whether most rows of a text fill its column, as the lines of a paragraph do.
bool AreMostlyFull(const std::vector<Row>& rows) {
  const auto width = [](const Row& row) { return int64_t{row.place.Width()}; };
  const int64_t widest = width(*std::ranges::max_element(rows, {}, width));
  return 2 * std::ranges::count_if(rows, [&](const Row& row) { return 4 * width(row) > 3 * widest; }) >
         std::ssize(rows);
}

using Lines = std::vector<zqTextLine*>;

/// Lines of one text that were written in one go.
struct WrittenPart {
  size_t block;
  Lines lines;
};
std::vector<WrittenPart> PartsAsWritten(const std::vector<zqOrderElem>& blocks) {
  std::vector<std::pair<zqTextLine*, size_t>> written;
  for (size_t i = 0; i < blocks.size(); ++i)
    for (zqTextLine* line : TextLinesOf(*blocks[i].object)) written.emplace_back(line, i);
  std::ranges::stable_sort(written, {}, [](const auto& line) { return line.first->m_serial; });
  std::vector<WrittenPart> parts;
  for (const auto& [line, block] : written) {
    if (parts.empty() || parts.back().block != block) parts.push_back({block, {}});
    parts.back().lines.push_back(line);
  }
  return parts;
}

/// What one text has behind the lines of another one, in their rows.
struct CellsBehind {
  void Add(const WrittenPart& names, const WrittenPart& cell, const zqOrderFrame& frame) {
    const auto isBefore = [&](zqTextLine* name) {
      return frame.AsRead(name->m_visRect).right <= frame.AsRead(cell.lines.front()->m_visRect).left;
    };
    if (std::ranges::none_of(names.lines, [&](zqTextLine* name) {
          return isBefore(name) && AreInRow(*name, *cell.lines.front());
        }))
      return;
    std::ranges::copy_if(names.lines, std::back_inserter(first), isBefore);
    behind.insert(behind.end(), cell.lines.begin(), cell.lines.end());
    cells.push_back({names.lines.back(), &cell});
  }

  /// Whether hardly anything else of the text that they are of stands between them.
  bool AreAll(const zqCSO& text, const zqOrderFrame& frame) const {
    zqSegm height;
    for (const zqTextLine* line : behind) height.Enclose(frame.AsRead(line->m_visRect).YProj());
    const auto between = std::ranges::count_if(TextLinesOf(text), [&](const zqTextLine* line) {
      return segm::Overlap(frame.AsRead(line->m_visRect).YProj(), height);
    });
    return 8 * (between - std::ssize(behind)) <= between;
  }
  /// Whether they are the cells of rows, and no texts side by side that were written line by line, nor two
  /// addresses. A cell may have several lines, and each line several pieces, as a change of font begins one.
  /// Where others behind the first text are known to be its rows, one is enough, but two columns of sentences
  /// may follow below them. Several columns of values are left to those who look for tables.
  bool AreRows(zqCSO& text, zqCSO& other, bool areKnown, const zqOrderFrame& frame) const {
    const ptrdiff_t fewest = areKnown ? 1 : 5;
    if (std::ssize(cells) < fewest) return false;
    const std::vector<Row> rows = RowsOf({behind.begin(), behind.end()}, frame);
    const int32_t height = frame.AsRead(behind.front()->m_visRect).Height();
    if (!AreOneColumn(rows, height, frame) && !SaysMoreThanNames(behind)) return false;
    const Lines texts[] = {first, behind};
    const auto hasPhrases = [](const Lines& text) {  // beside the numbers of its lines, maybe
      return 4 * std::ranges::count_if(text, [](const zqTextLine* line) { return IsPhrase(*line); }) >=
             std::ssize(text);
    };
    const bool mayBeTexts = !areKnown && 4 * std::ssize(cells) > 3 * std::ssize(rows) &&
                            std::ranges::all_of(texts, hasPhrases) && !AreCommandsBesideTexts(texts);
    if (areKnown && AreColumnsOfText(frame)) return false;
    return 2 * std::ssize(cells) >= std::ssize(rows) &&
           !(mayBeTexts && AreMostlyFull(RowsOf({&text}, frame)) && AreMostlyFull(RowsOf({&other}, frame))) &&
           !AreTwins(texts) && !AreEntriesBesideText(texts) && !IsPostalAddress(first) &&
           !IsPostalAddress(behind);
  }

  /// Whether sentences go on from row to row on both sides, and fill their columns.
  bool AreColumnsOfText(const zqOrderFrame& frame) const {
    constexpr size_t kFewest = 3;
    Lines beside;
    for (const Cell& cell : cells) beside.push_back(cell.last);
    const Lines texts[] = {beside, behind};
    return cells.size() >= kFewest && !AreCommandsBesideTexts(texts) &&
           std::ranges::all_of(texts, [&](const Lines& text) {
             return IsRunningText(text) && AreMostlyFull(RowsOf({text.begin(), text.end()}, frame));
           });
  }

  struct Cell {
    zqTextLine* last;  ///< written before it
    const WrittenPart* part;
  };
  std::vector<Cell> cells;
  Lines first, behind;
};

/// What was joined to the rows of a text, and where it stood.
struct JoinedColumn {
  const zqCSO* text;
  zqSegm width;
};

/// Joins two texts that make rows, and says so; false when there is no memory left.
bool JoinTwoTexts(std::vector<zqOrderElem>& blocks, std::vector<JoinedColumn>& joined,
                  const zqOrderFrame& frame, bool& areFound) {
  const std::vector<WrittenPart> parts = PartsAsWritten(blocks);
  std::map<std::pair<size_t, size_t>, CellsBehind> found;
  for (size_t i = 1; i < parts.size(); ++i)
    found[{parts[i - 1].block, parts[i].block}].Add(parts[i - 1], parts[i], frame);
  for (const auto& [pair, behind] : found) {
    zqOrderElem &first = blocks[pair.first], &other = blocks[pair.second];
    const zqSegm width = frame.AsRead(other.rect).XProj();
    const bool areKnown = std::ranges::any_of(joined, [&](const JoinedColumn& column) {
      return column.text == first.object && segm::Overlap(column.width, width);
    });
    if (!behind.AreRows(*first.object, *other.object, areKnown, frame) ||
        !behind.AreAll(*other.object, frame))
      continue;
    areFound = true;
    for (const CellsBehind::Cell& cell : behind.cells) {
      zqTextLine* last = cell.last;
      for (zqTextLine* line : cell.part->lines) {
        if (!last->InsertAfter(line)) return false;
        last = line;
      }
    }
    if (!areKnown) joined.push_back({first.object, width});  // a single line may be longer
    PlaceRound(first, zqKids(*first.object, zqTypeTextLine));
    const std::vector<zqCSO*> rest = zqKids(*other.object, zqTypeTextLine);
    if (!rest.empty()) {
      PlaceRound(other, rest);
      return true;
    }
    if (!zqCSO::Delete(other.object, false)) return false;
    blocks.erase(blocks.begin() + static_cast<ptrdiff_t>(pair.second));
    return true;
  }
  return true;
}

bool BeginsWithColon(const zqTextLine* line) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*line));
  return View(text).starts_with(L':') || View(text).starts_with(L'\uFF1A');
}

/// Whether most lines go on below, and also a sentence that begins within one. Names may all begin small.
bool AreLinesOfText(const Lines& lines) {
  ptrdiff_t goOn = 0, within = 0;
  for (size_t i = 1; i < lines.size(); ++i) {
    const zqTmpStr<wchar_t> line = WideTextOf(*lines[i - 1]);
    if (!GoesOnWithSmallLetter(View(line), View(WideTextOf(*lines[i])))) continue;
    ++goOn;
    within += HoldsTwoSentences(View(line));
  }
  return within > 0 && 2 * goOn > std::ssize(lines);
}

/// The names beside which these values stand, if each has one of its own. Nothing where one has none, or
/// beside a text: the words of a program may begin with a colon, too.
Lines NamesOfValues(const Lines& names, const Lines& values) {
  if (std::ranges::any_of(names, BeginsWithColon) || AreLinesOfText(names)) return {};
  Lines named;
  for (zqTextLine* value : values) {
    // A change of font parts a name in pieces.
    const auto name =
        std::find_if(names.rbegin(), names.rend(), [&](zqTextLine* one) { return AreInRow(*one, *value); });
    if (name == names.rend()) return {};
    named.push_back(*name);
  }
  return named;
}

/// Puts values that all say what stands before them, as in "Filing date  :NA", behind their names, whatever
/// was written between these.
bool JoinValuesWithColons(std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame) {
  constexpr size_t kFewest = 2;
  for (size_t k = 0; k < blocks.size(); ++k) {
    const Lines values = TextLinesOf(*blocks[k].object);
    if (values.size() < kFewest || !std::ranges::all_of(values, BeginsWithColon)) continue;
    const zqRect own = frame.AsRead(blocks[k].rect);
    for (zqOrderElem& block : blocks) {
      if (frame.AsRead(block.rect).right > own.left) continue;
      const Lines names = NamesOfValues(TextLinesOf(*block.object), values);
      if (names.empty()) continue;
      for (size_t i = 0; i < names.size(); ++i)
        if (!names[i]->InsertAfter(values[i])) return false;
      PlaceRound(block, zqKids(*block.object, zqTypeTextLine));
      if (!zqCSO::Delete(blocks[k].object, false)) return false;
      blocks.erase(blocks.begin() + static_cast<ptrdiff_t>(k--));
      break;
    }
  }
  return true;
}

}  // namespace

bool PutTextsToNames(Objects& order, const zqOrderFrame& frame) {
  for (size_t i = 0; i < order.size(); ++i) {
    const auto [names, texts, rows, entries] = NamedTextsFrom(order, i, frame);
    if (entries.empty()) continue;
    const zqCSO* const first = order[i];
    Objects read;
    if (!TakeRows(rows, {0, entries.front().first}, texts, order, read)) return false;
    for (size_t k = 0; k < names.size(); ++k) {
      read.push_back(TakeOut(names[k], order));
      if (read.back() == nullptr || !TakeRows(rows, entries[k], texts, order, read)) return false;
    }
    if (order.size() > i && order[i] == first && first->IsOfType(zqTypeRegion))
      ++i;  // the title that stands above them
    order.insert(order.begin() + static_cast<ptrdiff_t>(i), read.begin(), read.end());
    i += read.size() - 1;
  }
  return true;
}

bool JoinRows(std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame) {
  if (!JoinValuesWithColons(blocks, frame)) return false;
  std::vector<JoinedColumn> joined;
  bool areFound = true;
  // A text may go in several parts.
  for (size_t turns = 2 * blocks.size(); areFound && turns > 0; --turns) {
    areFound = false;
    if (!JoinTwoTexts(blocks, joined, frame, areFound)) return false;
  }
  return true;
}
