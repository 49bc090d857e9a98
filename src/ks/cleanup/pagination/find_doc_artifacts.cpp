#include "ks/cleanup/pagination/find_doc_artifacts.h"

#include <algorithm>
#include <array>
#include <deque>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "ks/cleanup/pagination/running_texts.h"
#include "ks/cleanup/pagination/running_words.h"
#include "ks/cleanup/pagination/signs_before_texts.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/link_util.h"
#include "ks/structure/page_data/page_data.h"
#include "run/keeper_names.h"

namespace {

/// What the pages have made artifacts already counts as paragraphs of one line, which are kept in made.
void AddPageArtifacts(const zqList* artifacts, std::deque<zqPGData>& made, zqRunningTexts& texts) {
  for (const zqPageArt& artifact : PayloadsOf<zqPageArt>(artifacts)) {
    for (const zqPageArtData& item : artifact.m_items) {
      zqPGData& record = made.emplace_back();
      record.m_lineCount = 1;
      record.m_orientation = artifact.m_orientation;
      record.m_writingMode = artifact.m_writingMode;
      record.m_page = item.m_page;
      record.m_text = item.m_text;
      record.m_unicode = item.m_unicode;
      record.m_rect = artifact.m_rect;
      texts.Add(record, zqRunningTexts::kArtifact);
    }
  }
}

/// The numbers by which each page refers to notes.
std::set<std::pair<int32_t, int64_t>> NumbersReferredTo(const void* references) {
  std::set<std::pair<int32_t, int64_t>> numbers;
  for (const zqLink* mark : zqLinksOf(references))
    numbers.emplace(mark->sourcePage - 1, static_cast<int>(mark->label));
  return numbers;
}

/// Whether the text has the mark of a note, which stands on that page or on the next one.
bool IsReferredTo(const zqPGData& note, const std::set<std::pair<int32_t, int64_t>>& marks) {
  const std::vector<int64_t> numbers = zqRunningWords(note).numbers;
  return numbers.empty() || marks.contains({note.m_page, numbers.front()}) ||
         marks.contains({note.m_page - 1, numbers.front()});
}

constexpr int32_t kEdgeOfPage = 5;                       // the part that a head or foot keeps to
constexpr size_t kFewestRunning = 3, kOneInRunning = 3;  // pages
constexpr int16_t kRunsAtHead = 1, kRunsAtFoot = 6;      // of zqPageLocations

/// A logo or an ornament that many pages have at their head or foot is decoration, as the words beside it
/// are. It may stand a little elsewhere on each, and touch another. What they have in common behind all their
/// text, such as a letterhead, may hold words, and is heard on the first of them.
void FindRunningFigures(const zqDgmPtrArray& diagrams, const std::map<int32_t, int32_t>& linesOn, int32_t end,
                        int32_t pages) {
  constexpr int16_t kBehindText = -1;
  constexpr int32_t kFewestLines = 5;  // else the drawing is the page
  const int32_t band = end / kEdgeOfPage;
  std::map<std::pair<int16_t, size_t>, std::set<int32_t>> pagesOf;  // by place and looks
  std::vector<std::pair<zqDgmData*, int16_t>> atEdge;
  for (uint32_t i = 1; i < diagrams.Num(); ++i) {
    zqDgmData* const record = diagrams.Get(i);
    if (record == nullptr || record->m_parts.empty()) continue;
    const zqRect& place = record->m_rect;
    const auto lines = linesOn.find(record->m_page);
    const bool isBehind = place.top <= band && place.bottom >= end - band && lines != linesOn.end() &&
                          lines->second >= kFewestLines;
    const bool isAtHead = place.bottom <= band, isAtFoot = place.top >= end - band && place.Height() <= band;
    if (!isBehind && !isAtHead && !isAtFoot) continue;
    atEdge.emplace_back(record, isBehind ? kBehindText : isAtHead ? kRunsAtHead : kRunsAtFoot);
    for (const size_t part : record->m_parts) pagesOf[{atEdge.back().second, part}].insert(record->m_page);
  }
  for (const auto& [figure, location] : atEdge) {
    const bool runs =
        std::ranges::all_of(figure->m_parts, [&, at = location, page = figure->m_page](size_t part) {
          const std::set<int32_t>& on = pagesOf.at({at, part});
          return on.size() >= kFewestRunning &&
                 (at == kBehindText ? page != *on.begin()
                                    : kOneInRunning * on.size() >= static_cast<size_t>(pages));
        });
    if (runs) figure->m_artifactLocation = location == kBehindText ? kRunsAtFoot : location;
  }
}

/// The text in the largest type of each page.
using Titles = std::map<int32_t, const zqPGData*>;

/// The edge at which something stands, of zqPageLocations; 0 for none.
int16_t EdgeOf(const zqRect& place, int32_t end) {
  const int32_t band = end / kEdgeOfPage;
  return place.bottom <= band ? kRunsAtHead : place.top >= end - band ? kRunsAtFoot : int16_t{0};
}

/// A picture that many pages have at the very same place belongs to their design, wherever that is. It is
/// heard on the first of them. At the head or foot two pages are enough, where there are no more. Slides that
/// are built up may all have a large one to look at, but then they have one title.
void FindDesign(const zqDgmPtrArray& diagrams, const Titles& titles, int32_t end, int32_t pages) {
  constexpr int32_t kPartOfPage = 8;         // as high or as wide as a small picture
  constexpr size_t kFewest = 4, kOneIn = 4;  // pages
  using Place = std::array<int32_t, 4>;
  std::map<std::pair<Place, std::vector<size_t>>, std::vector<zqDgmData*>> copies;
  for (uint32_t i = 1; i < diagrams.Num(); ++i) {
    zqDgmData* const figure = diagrams.Get(i);
    if (figure == nullptr || figure->m_parts.empty() || figure->m_isNamed) continue;
    const zqRect& place = figure->m_rect;
    copies[{{place.top, place.bottom, place.left, place.right}, figure->m_parts}].push_back(figure);
  }
  for (const auto& [looks, figures] : copies) {
    std::set<std::wstring> subjects;
    for (const zqDgmData* figure : figures) {
      const auto title = titles.find(figure->m_page);
      if (title != titles.end()) subjects.insert(zqRunningWords(*title->second).letters);
    }
    const bool isSmall = ShorterSide(figures.front()->m_rect) <= end / kPartOfPage;
    const size_t count = isSmall ? figures.size() : subjects.size();
    const bool isOnBoth = pages == 2 && figures.size() == 2 && EdgeOf(figures.front()->m_rect, end) != 0;
    if (!isOnBoth && (count < kFewest || kOneIn * count < static_cast<size_t>(pages))) continue;
    for (zqDgmData* const figure : figures) figure->m_isOrnament |= figure != figures.front();
  }
}

/// Whether a text names a place on a form, as "Signature" does beside "Date" with its field: at one height,
/// and set alike. Forms in one file may all end so, and none of them runs. What holds numbers may be those of
/// the pages.
bool IsNameBesideField(const zqPGData& text,
                       const std::map<int32_t, std::vector<const zqPGData*>>& withFields) {
  const auto ofPage = withFields.find(text.m_page);
  if (ofPage == withFields.end()) return false;
  const zqTmpStr<wchar_t> words = text.m_unicode.Get();
  return std::ranges::none_of(View(words), IsWideDigit) &&
         std::ranges::any_of(ofPage->second, [&](const zqPGData* other) {
           return other != &text && other->m_baseline == text.m_baseline &&
                  other->m_firstFace == text.m_firstFace && other->m_font.vSize == text.m_font.vSize;
         });
}

/// The head or foot of the pages may be set as a table, with the title, the date and the number of the page.
/// Its rows are asked like other lines with parts at the sides of the page; they are kept in made.
std::vector<zqPGData*> RowsOf(const zqTblData& table, std::deque<zqPGData>& made) {
  std::vector<zqPGData*> rows;
  for (const zqCellText& cell : table.m_cells) {
    const float size = static_cast<float>(cell.place.Height()) * zqPointsPerInch / zqUnitsPerInch;
    if (rows.empty() || !segm::Overlap(rows.back()->m_rect.YProj(), cell.place.YProj())) {
      zqPGData& row = *rows.emplace_back(&made.emplace_back());
      row.m_lineCount = 1;
      row.m_writingMode = table.m_writingMode;
      row.m_page = table.m_page;
      row.m_font.vSize = size;
    }
    zqPGData& row = *rows.back();
    row.m_font.vSize = std::min(row.m_font.vSize, size);
    row.m_rect.Enclose(cell.place);
    row.m_pieces.push_back(cell.text);
    const zqTmpStr<wchar_t> words = row.m_unicode.Get(), more = cell.text.Get();
    row.m_unicode = std::wstring(View(words)).append(L" ").append(View(more)).c_str();
  }
  return rows;
}

}  // namespace

zqFindDocArtifacts::zqFindDocArtifacts(uint32_t onMask, uint32_t exceptMask) : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeArtifact;
  SetProcessingOption(zqOptionNoPageData);
}

bool zqFindDocArtifacts::Process(zqCSO* document) {
  if (RecognitionMode() != zqModeTag) return true;
  FindDocKeepers();
  if (m_paragraphData == nullptr) return true;
  if (m_artifactData != nullptr) return SetError(zqStatusNoObject, "ArtifactData already exists");
  if (!NewKeeperList(zqKeeperDoc, kArtifactDataKeeper, m_artifactData)) return SetError(zqStatusNoObject);

  std::set<const zqDgmData*> notes;
  std::map<int32_t, std::vector<const zqPGData*>> withFields;  // by pages
  for (zqCSO* object : zqCollect(*document, zqTypeParagraph)) {
    const auto* const record = static_cast<const zqPGData*>(RecordOf(*object));
    if (IsFootnote(*object)) notes.insert(record);
    if (record != nullptr && HoldsField(*object)) withFields[record->m_page].push_back(record);
  }
  const auto marks = NumbersReferredTo(GetKeeper(zqKeeperDoc, kFootNoteRefDataKeeper));
  std::deque<zqPGData> made;
  std::map<zqTblData*, std::vector<zqPGData*>> tables;  // at the heads and feet
  zqRunningTexts texts(std::max(PageIndex(), 0), *document->GetRect(zqPathOwn));
  AddPageArtifacts(FindKeeperList(*this, zqKeeperDoc, kDocArtifactDataKeeper), made, texts);
  int32_t end = 0;  // of the lowest text
  std::map<const zqPGData*, int16_t> locations;
  std::map<int32_t, int32_t> linesOn;  // the pages
  Titles titles;
  for (uint32_t i = 1; i < m_paragraphData->Num(); ++i) {
    zqPGData* const record = m_paragraphData->Get(i);
    if (record == nullptr) continue;
    const bool isNote = notes.contains(record);
    texts.Add(*record, (isNote && IsReferredTo(*record, marks)) || IsNameBesideField(*record, withFields)
                           ? zqRunningTexts::kNote
                       : isNote ? zqRunningTexts::kLikeNote
                                : zqRunningTexts::kPlain);
    end = std::max(end, record->m_rect.bottom);
    linesOn[record->m_page] += record->m_lineCount;
    const zqPGData*& title = titles.try_emplace(record->m_page, record).first->second;
    if (record->m_font.vSize > title->m_font.vSize) title = record;
    locations[record] = std::exchange(record->m_artifactLocation, -1);
  }
  if (m_diagramData != nullptr) {
    FindRunningFigures(*m_diagramData, linesOn, end, PageIndex());
    FindDesign(*m_diagramData, titles, end, PageIndex());
    FindSignsBeforeTexts(*m_diagramData, *m_paragraphData);
    for (uint32_t i = 1; i < m_diagramData->Num(); ++i) {
      zqDgmData* const diagram = m_diagramData->Get(i);
      if (diagram == nullptr || zqIsPageLocation(diagram->m_artifactLocation)) continue;
      auto* const table = dynamic_cast<zqTblData*>(diagram);
      if (table == nullptr) {
        texts.AddFigure(*diagram);
      } else if (table->m_cells.empty() || EdgeOf(table->m_rect, end) == 0) {
        texts.AddTable(*table);
      } else {
        for (zqPGData* row : tables[table] = RowsOf(*table, made)) texts.Add(*row, zqRunningTexts::kRow);
      }
    }
  }
  const std::vector<zqPGData*> found = texts.Find();
  const std::set<const zqPGData*> running(found.begin(), found.end());
  for (const auto& [table, rows] : tables) {
    if (std::ranges::all_of(rows, [&](const zqPGData* row) { return running.contains(row); }))
      table->m_artifactLocation = EdgeOf(table->m_rect, end);
  }
  std::map<uint32_t, std::unique_ptr<zqRunningHeads>> heads;
  for (zqPGData* record : found) {
    if (!locations.contains(record)) continue;  // the row of a table
    record->m_artifactLocation = locations[record];
    record->m_runs = true;
    if (!zqIsPageLocation(record->m_artifactLocation)) continue;
    const uint32_t edge =
        GetBestDirection(zqPageLocations[static_cast<size_t>(record->m_artifactLocation)], record->m_rect);
    auto& group = heads[edge];
    if (group == nullptr) group = std::make_unique<zqRunningHeads>();
    group->m_heads.push_back({record->m_page, record->m_text});
  }
  for (auto& [edge, group] : heads) {
    if (!m_artifactData->Append(edge, nullptr, group.release(), zqOwnedToo))
      return SetError(zqStatusNoMemory);
  }
  return true;
}
