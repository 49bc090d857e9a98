// The objects of the document's tree get their records back.

#include <map>
#include <string>

#include "ks/common/keeper_lists.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/page_data/page_data.h"
#include "model/paragraph.h"
#include "model/table.h"
#include "run/keeper_names.h"

namespace {

/// Without records nothing on the page can become a heading, a list item or a running head. The user is told.
void NotePageWithoutRecords(int32_t page) {
  zqList* const pages = OpenGlobalKeeperList(zqKeeperDoc, kDifficultPagesKeeper);
  const auto key = static_cast<uint32_t>(page);
  if (pages != nullptr && pages->Find(key) == nullptr)
    pages->Append(key, std::to_string(page + 1).c_str(), nullptr, zqNotOwned);
}

/// Calls restore with each object of these kinds and the number of its record.
template <class Record, class Restore>
void MatchByPage(zqCSO& document, uint32_t types, const zqRecordStore<Record>& records, Restore restore) {
  struct Page {
    std::vector<zqCSO*> objects;
    std::vector<uint32_t> records;
  };
  std::map<int32_t, Page> pages;
  for (zqCSO* object : zqCollect(document, types)) pages[object->TempLong() - 1].objects.push_back(object);
  for (uint32_t i = 1; i < records.Num(); ++i) {
    if (const Record* record = records.Get(i)) pages[record->m_page].records.push_back(i);
  }
  for (const auto& [index, page] : pages) {
    if (page.objects.size() != page.records.size()) {
      NotePageWithoutRecords(index);
      continue;
    }
    for (size_t i = 0; i < page.objects.size(); ++i) restore(*page.objects[i], page.records[i]);
  }
}

void RestorePlace(zqContainer& object, const zqDgmData& record) {
  object.SetRect(record.m_rect, zqPathBoth);
  object.m_area = record.m_area;
}

void RestoreParagraph(zqParagraph& paragraph, const zqPGData& record) {
  RestorePlace(paragraph, record);
  paragraph.SetType(record.m_type, false);
  paragraph.SetOrientation(record.m_orientation, false);
  paragraph.SetWritingMode(record.m_writingMode, false);
  paragraph.m_firstLine = record.m_firstLine;
  paragraph.m_baseline = record.m_baseline;
  paragraph.m_artifactLocation = record.m_artifactLocation;
  paragraph.SetGlyphTypes(record.m_glyphTypes);
  paragraph.SetLangStr(record.m_lang, false);
  paragraph.m_lineCount = record.m_lineCount;
}

void RestoreTable(zqTable& table, const zqTblData& record) {
  table.m_regular = record.m_regular;
  table.m_noVertJoin = record.m_noVertJoin;
  table.m_noHorzJoin = record.m_noHorzJoin;
  // The structure has no line styles, by which the table would tell this itself.
  table.m_whiteSpaceKnown = true;
  table.m_horzWhiteSpace = record.m_horzWhiteSpace;
  table.m_vertWhiteSpace = record.m_vertWhiteSpace;
  table.SetWritingMode(record.m_writingMode, false);
  static_cast<zqTableGrid&>(table) = record;
}

}  // namespace

zqRetrieveParagraphData::zqRetrieveParagraphData(uint32_t onMask, uint32_t exceptMask)
    : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyContainer] = zqTypeParagraph;
}

bool zqRetrieveParagraphData::Process(zqCSO* document) {
  FindDocKeepers();
  if (m_paragraphData == nullptr) return true;
  if (GetKeeper(zqKeeperDoc, kListItemDataKeeper) == nullptr) return SetError(zqStatusNoObject);

  // Counted over the records, so that a page that is left out shifts nothing.
  std::vector<int32_t> itemNumbers(m_paragraphData->Num());
  int32_t items = 0;
  for (uint32_t i = 1; i < itemNumbers.size(); ++i) {
    const zqPGData* const record = m_paragraphData->Get(i);
    if (record != nullptr && record->m_type == zqTextListItem) itemNumbers[i] = ++items;
  }
  MatchByPage(*document, zqTypeParagraph, *m_paragraphData, [&](zqCSO& object, uint32_t number) {
    auto& paragraph = static_cast<zqParagraph&>(object);
    paragraph.m_pgDataIndex = static_cast<int32_t>(number);
    paragraph.m_liDataIndex = itemNumbers[number];
    RestoreParagraph(paragraph, *m_paragraphData->Get(number));
  });
  return true;
}

zqRetrieveDiagramData::zqRetrieveDiagramData(uint32_t onMask, uint32_t exceptMask)
    : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyContainer] = zqAnyDiagram;
}

bool zqRetrieveDiagramData::Process(zqCSO* document) {
  FindDocKeepers();
  if (m_diagramData == nullptr) return true;
  MatchByPage(*document, zqAnyDiagram, *m_diagramData, [&](zqCSO& object, uint32_t number) {
    const zqDgmData* const record = m_diagramData->Get(number);
    const auto* const table = dynamic_cast<const zqTblData*>(record);
    if (object.IsOfType(zqTypeTable) != (table != nullptr)) return;
    auto& diagram = static_cast<zqDiagram&>(object);
    diagram.m_dgmDataIndex = static_cast<int32_t>(number);
    RestorePlace(diagram, *record);
    if (table != nullptr) RestoreTable(static_cast<zqTable&>(object), *table);
  });
  return true;
}
