#include "ks/tables/cells/table_combine.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <optional>
#include <string>

#include "foundation/letter_case.h"
#include "foundation/word_count.h"
#include "ks/common/sentences.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/page_data/letter_foot.h"
#include "ks/tables/table_content.h"
#include "model/paragraph.h"
#include "model/table.h"
#include "model/table_cell.h"

namespace {

constexpr int64_t kMostShift = 299;     // units: left and right pages differ in their margins
constexpr int64_t kMostDeviation = 74;  // units, of each grid line after that shift

/// Of the grid: the table's own rectangle may take in a caption by now, which only one of two pieces has.
int64_t MiddleOf(const zqGridCoords& lines) {
  return (int64_t{lines.Coord(0)} + lines.Coord(lines.Count())) / 2;
}

bool LinesAgree(const zqGridCoords& a, const zqGridCoords& b, int64_t mostShift = kMostShift) {
  const int64_t shift = MiddleOf(a) - MiddleOf(b);
  if (a.Count() != b.Count() || std::abs(shift) > mostShift) return false;
  for (uint32_t i = 0; i <= a.Count(); ++i)
    if (std::abs(int64_t{a.Coord(i)} - b.Coord(i) - shift) > kMostDeviation) return false;
  return true;
}

/// Null unless the table has a grid, and its rows are its own kids.
zqCSO* FirstRow(const zqTable& table) {
  zqCSO* row = table.FirstDescendentOfType(zqTypeTableRow);
  return table.NumRows() > 0 && table.NumCols() > 0 && row && row->Parent() == &table ? row : nullptr;
}

/// In the document's tree only paragraphs know how they are turned, so a piece without a caption may not. The
/// first may have grown long by now.
bool AreTurnedApart(zqTable& first, zqTable& second) {
  const zqOrientation own = second.Orientation(false);
  if (own == zqOrientUnknown) return false;
  const zqOrientation before = first.Orientation(false);
  return before != own && before != zqOrientUnknown;
}

/// Whether the second has a caption of its own. One that goes on may repeat its number, and the caption may
/// stand below the last piece alone.
bool HasOwnCaption(const zqTblData& second, const zqTblData& first) {
  const bool ofBoth = first.m_captionNumber.empty() && !second.m_captionAbove;
  return !second.m_captionNumber.empty() && second.m_captionNumber != first.m_captionNumber && !ofBoth;
}

/// The caption among the kids of a table; null when it has none.
zqCSO* CaptionUnder(const zqTable& table) {
  const std::vector<zqCSO*> kids = zqAllKids(table);
  const auto caption = std::ranges::find_if(kids, [](zqCSO* kid) { return zqIsTagged(*kid, "Caption"); });
  return caption != kids.end() ? *caption : nullptr;
}

/// The words and signs of a caption in small letters, each between blanks, without those that only tell that
/// it goes on.
std::wstring WordsOfCaption(std::wstring_view caption) {
  constexpr std::wstring_view kGoesOn[] = {L"continued",   L"contd",       L"cont",         L"continues",
                                           L"fortsetzung", L"fortgesetzt", L"continuación", L"continuação",
                                           L"continuació", L"continua",    L"vervolg",      L"fortsättning",
                                           L"fortsat",     L"pokračování", L"продолжение",  L"продовження"};
  constexpr std::wstring_view kBetween = L" \t\u00A0\u3000.,:;()[]|-\u2010\u2011\u2013\u2014\u2026";
  constexpr std::wstring_view kApostrophes = L"'\u2019";
  std::wstring words = L" ", word;
  const auto endWord = [&] {
    if (!word.empty() && std::ranges::count(kGoesOn, word) == 0) words += word + L' ';
    word.clear();
  };
  for (const wchar_t c : caption) {
    if (kBetween.find(c) != kBetween.npos)
      endWord();
    else if (kApostrophes.find(c) == kApostrophes.npos)
      word += SmallLetterOf(c);
  }
  endWord();
  return words;
}

/// Puts all that the captions of two pieces say into that of the first, as a table has only one. What this
/// has said already is as silent as a running head.
bool JoinCaptions(zqTable& first, zqTable& second, zqTblData& firstRecord, const zqTblData& secondRecord) {
  zqCSO *const caption = CaptionUnder(first), *const more = CaptionUnder(second);
  if (caption == nullptr || more == nullptr) return true;
  const std::wstring words = WordsOfCaption(secondRecord.m_caption);
  const bool isRepeated = words.size() > 1 && zqCollectAll(*more, zqTypeAnnot).empty() &&
                          WordsOfCaption(firstRecord.m_caption).find(words) != words.npos;
  if (!isRepeated) firstRecord.m_caption += L' ' + secondRecord.m_caption;
  std::vector<zqParagraph*> repeated;
  if (isRepeated) repeated = zqCollect<zqParagraph>(*more, zqTypeParagraph);
  for (zqParagraph* text : repeated) {  // it is silent only outside of the table
    if (!first.InsertBefore(text)) return false;
    text->m_convertArtifact = std::make_unique<zqConvertArtifact>(
        zqConvertArtifact{zqArtPagination, 0, text->m_visRect, text->Orientation(false), text->WritingMode(),
                          secondRecord.m_page});
    text->SetModified(true);
  }
  return zqMoveKids(*more, *caption) && zqCSO::Delete(more, true);
}

/// Whether the second begins with heads that look like those of the first, and have other words. A row of
/// sums may look like them, too.
bool HasOwnHeads(const zqTblData& second, const zqTblData& first) {
  const auto isNoHead = [](const std::wstring& text) { return !HasLetter(text); };
  return second.m_lookOfHeads != 0 && second.m_lookOfHeads == first.m_lookOfHeads &&
         second.m_firstRow.size() > 1 && second.m_firstRow != first.m_firstRow &&
         std::ranges::none_of(second.m_firstRow, isNoHead);
}

bool HaveSameHeads(const zqTblData& first, const zqTblData& second) {
  return first.m_lookOfHeads != 0 && first.m_lookOfHeads == second.m_lookOfHeads &&
         first.m_firstRow == second.m_firstRow;
}

/// Whether the rows of the first go on in those of the second, as on the sheets of a wide table. Rows that
/// are named once more, or count below the same head, are those of another table, however much alike both
/// are.
bool HasRestOfRows(const zqTblData& second, const zqTblData& first) {
  return !second.m_hasRowNames && !second.m_firstRow.empty() && !first.m_firstRow.empty() &&
         (second.m_firstRow.front().empty() || second.m_firstRow.front() != first.m_firstRow.front());
}

/// Which cell names a row of values. Before it there may be the row's number.
std::optional<size_t> NameInRow(zqTableRow& row) {
  const std::vector<zqTableCell*> cells = CellsUnder(row);
  const auto name = std::ranges::find_if(cells, &zqTableCell::m_header);
  if (name == cells.end() || std::next(name) == cells.end() || (*std::next(name))->m_header)
    return std::nullopt;
  return static_cast<size_t>(name - cells.begin());
}

/// Makes the first row of a piece that goes on data, but for the name of the row. Only some of its words made
/// it a head.
void ContinueWithData(zqTable& piece) {
  const std::vector<zqTableRow*> rows = RowsUnder(piece);
  const std::vector<zqTableCell*> cells = CellsUnder(*rows.front());
  if (cells.size() < 2 || !std::ranges::all_of(cells, &zqTableCell::m_header)) return;
  std::optional<size_t> name;
  for (size_t i = 1; i < rows.size() && !name; ++i) name = NameInRow(*rows[i]);
  for (size_t i = 0; i < cells.size(); ++i) cells[i]->SetHeader(name == i);
}

/// Makes a cell of a piece that is a single row its name, as in the rows before it. One row alone does not
/// show that it has a name.
void NameSingleRow(zqTable& first, zqTable& piece) {
  const std::vector<zqTableRow*> rows = RowsUnder(piece);
  if (rows.size() != 1) return;
  const std::vector<zqTableRow*> before = RowsUnder(first);
  if (before.empty()) return;
  const std::optional<size_t> name = NameInRow(*before.back());
  const auto isNamedSo = [&](zqTableRow* row) { return NameInRow(*row) == name; };
  if (!name || std::ranges::count_if(before, isNamedSo) < 2) return;
  if (const std::vector<zqTableCell*> cells = CellsUnder(*rows.front()); cells.size() > *name + 1)
    cells[*name]->SetHeader(true);
}

/// Whether the page has cut a row, whose rest begins the next one: a sentence goes on in one of its cells, or
/// it has no name and is the only one. Where both parts have numbers they are two rows.
bool IsRowCut(const zqTblData& table, const zqTblData& rest) {
  constexpr int kFewestWords = 3;  // of a sentence
  const std::vector<std::wstring>&last = table.m_lastRow, &first = rest.m_firstRow;
  if (last.size() != first.size() || last.empty()) return false;
  const auto isValue = [](const std::wstring& text) { return !HasLetter(text); };
  bool goesOn = first.front().empty() && table.m_isNamed && !last.front().empty();
  for (size_t i = 0; i < first.size(); ++i) {
    if (first[i].empty()) continue;
    if (last[i].empty() || (isValue(last[i]) && isValue(first[i]))) return false;
    const auto letter = std::ranges::find_if(last[i], IsLetter);
    goesOn |= letter != last[i].end() && !IsSmallLetter(*letter) && CountWords(last[i]) >= kFewestWords &&
              GoesOnWithSmallLetter(last[i], first[i]);
  }
  return goesOn;
}

/// Whether the text or figure parts what stands before and behind it. Cells do not. Running heads and feet
/// stay in the tree until the document is saved, those that are pictures in a paragraph. Notes stand below
/// all text of their page.
bool IsBody(zqCSO& object) {
  if (object.GetMy(zqTypeTable) != nullptr) return false;
  const zqCSO* const text = object.IsOfType(zqTypeParagraph) ? &object : object.GetMy(zqTypeParagraph);
  return text == nullptr || (!static_cast<const zqParagraph*>(text)->IsRunning() && !IsFootnote(*text));
}

}  // namespace

zqTableCombine::zqTableCombine(uint32_t onMask, uint32_t exceptMask) : zqDocData(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  SetProcessingOption(zqOptionNoDocStructure);
  m_changes[zqModifyDeleted] = m_changes[zqModifyContainer] = zqTypeTable;
  m_changes[zqModifyMoved] = zqTypeTableRow;
}

bool zqTableCombine::Process(zqCSO* document) {
  if (RecognitionMode() != zqModeTag) return true;
  FindDocKeepers();
  if (!m_diagramData) return true;

  // Joining deletes tables, so all is noted first.
  struct Piece {
    zqTable* table;
    int32_t page;
    std::vector<const zqPGData*> texts;  // since the table before
    int32_t figureOn;                    // the page of the first figure there
  };
  std::vector<Piece> pieces;
  std::vector<const zqPGData*> texts;
  constexpr int32_t kNone = INT32_MAX;
  int32_t figureOn = kNone;
  for (zqCSO* object : zqCollect(*document, zqTypeParagraph | zqAnyDiagram)) {
    const zqDgmData* const record = RecordOf(*object);
    if (object->IsOfType(zqTypeTable)) {
      if (record != nullptr)
        pieces.push_back({static_cast<zqTable*>(object), record->m_page, std::exchange(texts, {}),
                          std::exchange(figureOn, kNone)});
    } else if (IsBody(*object)) {
      if (object->IsOfType(zqTypeParagraph))
        texts.push_back(static_cast<const zqPGData*>(record));
      else
        figureOn = std::min(figureOn, record != nullptr ? record->m_page : 0);
    }
  }
  for (size_t i = 1; i < pieces.size(); ++i) {
    const Piece& before = pieces[i - 1];
    Piece& piece = pieces[i];
    // What goes on with known columns may stand below a logo that too few pages have.
    const bool isNext = piece.texts.empty() &&
                        (piece.figureOn == kNone || (piece.figureOn == piece.page && GoesOn(*piece.table)));
    if (before.table && piece.page == before.page + 1 &&
        (isNext ||
         (piece.figureOn != piece.page && GoesOnBehindFoot(*before.table, piece.texts, *piece.table))))
      piece.table = CombineTables(*before.table, *piece.table);
  }
  for (const auto& [table, rows] : std::exchange(m_cutRows, {})) table->JoinWithRowsAbove(rows);
  return true;
}

bool zqTableCombine::GoesOn(const zqTable& piece) const {
  const auto* const record = dynamic_cast<zqTblData*>(RecordOf(piece));
  return record != nullptr && record->m_goesOn;
}

bool zqTableCombine::GoesOnBehindFoot(const zqTable& first, const std::vector<const zqPGData*>& texts,
                                      const zqTable& second) const {
  const auto *const own = dynamic_cast<zqTblData*>(RecordOf(first)), *const next = dynamic_cast<zqTblData*>(
                                                                         RecordOf(second));
  const auto isOnPage = [own](const zqPGData* text) {
    return text != nullptr && text->m_page == own->m_page;
  };
  return own != nullptr && next != nullptr && HaveSameHeads(*own, *next) &&
         std::ranges::all_of(texts, isOnPage) && zqIsLetterFoot(texts, own->m_font.vSize);
}

zqTable* zqTableCombine::CombineTables(zqTable& first, zqTable& second) {
  zqCSO *firstRow = FirstRow(first), *secondRow = FirstRow(second);
  auto* const firstRecord = dynamic_cast<zqTblData*>(RecordOf(first));
  const auto* const secondRecord = dynamic_cast<zqTblData*>(RecordOf(second));
  if (!firstRecord || !secondRecord || HasOwnCaption(*secondRecord, *firstRecord) ||
      HasOwnHeads(*secondRecord, *firstRecord))
    return &second;
  if (!firstRow || !secondRow || first.WritingMode() != second.WritingMode() || AreTurnedApart(first, second))
    return &second;
  const auto ruled = [&](bool rows) {
    return !first.IsWhiteSpace(rows, false) && !second.IsWhiteSpace(rows, false);
  };
  const bool isKnown = GoesOn(second) && first.m_cols.Count() == second.m_cols.Count();
  // A table at the foot of the last column goes on at the head of the first, and repeats its heads.
  const int64_t mostShift = HaveSameHeads(*firstRecord, *secondRecord) ? INT32_MAX : kMostShift;
  const bool below =
      isKnown || (!second.m_noVertJoin && ruled(false) && LinesAgree(first.m_cols, second.m_cols, mostShift));
  const bool beside = !second.m_noHorzJoin && ruled(true) && LinesAgree(first.m_rows, second.m_rows) &&
                      HasRestOfRows(*secondRecord, *firstRecord);
  if (!below && !beside) return &second;

  if (below && !secondRecord->m_firstRowStandsOut && secondRecord->m_firstRow != firstRecord->m_firstRow)
    ContinueWithData(second);
  if (below && !secondRecord->m_firstRow.empty() && !secondRecord->m_firstRow.front().empty())
    NameSingleRow(first, second);
  // What is first on a sheet names its rows no more.
  for (zqTableRow* row : below ? std::vector<zqTableRow*>() : RowsUnder(second))
    if (std::vector<zqTableCell*> cells = CellsUnder(*row); row != secondRow && !cells.empty())
      cells.front()->SetHeader(false);
  if (!JoinCaptions(first, second, *firstRecord, *secondRecord)) return &second;
  // Such as a caption.
  while (second.FirstKid(true) != secondRow)
    if (!firstRow->InsertBefore(second.FirstKid(true))) return &second;
  if (firstRecord->m_captionNumber.empty()) firstRecord->m_captionNumber = secondRecord->m_captionNumber;
  const bool isCut = below && IsRowCut(*firstRecord, *secondRecord);
  firstRecord->m_lastRow = secondRecord->m_lastRow;
  m_diagramData->Delete(static_cast<uint32_t>(second.m_dgmDataIndex), 1);
  zqCSO* const caption = CaptionUnder(first);
  const bool isAtEnd = caption != nullptr && first.LastKid(true) == caption;
  if (!(below ? first.CombineVert(second) : first.CombineHorz(second))) return nullptr;
  if (isAtEnd && !first.Append(caption)) return nullptr;
  if (isCut) m_cutRows[&first].push_back(static_cast<zqTableRow*>(secondRow));
  return &first;
}
