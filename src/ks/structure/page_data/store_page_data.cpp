// The records that a page leaves.

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <memory>
#include <optional>

#include "foundation/article_labels.h"
#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "foundation/word_count.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/object_kinds.h"
#include "ks/common/payloads.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/headings/font_stats.h"
#include "ks/structure/headings/label_series.h"
#include "ks/structure/page_data/page_data.h"
#include "ks/tables/heads/cell_looks.h"
#include "model/artifact.h"
#include "model/form_xobj.h"
#include "model/graphic.h"
#include "model/image.h"
#include "model/paragraph.h"
#include "model/table.h"
#include "model/table_cell.h"
#include "model/text_run.h"
#include "run/font_attrs.h"
#include "run/keeper_names.h"

namespace {

/// Runs over a table or a form have no use for records.
bool KeepsRecords(const zqKS& source) { return source.RecognitionMode() < zqModeForm; }

template <class Record>
zqRecordStore<Record>* DocumentStore(zqKS& source, const char* name) {
  if (void* const store = source.GetKeeper(zqKeeperDoc, name))
    return static_cast<zqRecordStore<Record>*>(store);
  auto* const store = new zqRecordStore<Record>;
  Record* const none = nullptr;
  return source.SetKeeper(zqKeeperDoc, name, store, zqOwnedToo) && store->Add(none) ? store : nullptr;
}

template <class Record>
bool Keep(zqRecordStore<Record>& store, std::unique_ptr<Record> record) {
  const bool kept = store.Add(record.get());
  if (kept) record.release();
  return kept;
}

/// Those that become structure elements, and so come back with the document.
std::vector<zqCSO*> ElementsOf(zqCSO& page, uint32_t types) {
  std::vector<zqCSO*> objects = zqCollect(page, types);
  std::erase_if(objects, [](const zqCSO* object) { return object->m_nodeKind != VylNodeStruct; });
  return objects;
}

struct Initials {
  float size;
  bool onLine;  ///< the letters behind them: an index, as in a formula, stands lower
};

/// The initials of a text in small capitals. Those are capitals of a smaller size in the word of a larger
/// one. None for other text.
std::optional<Initials> InitialsOf(zqParagraph& paragraph) {
  constexpr float kLeast = 0.65f, kMost = 0.95f;  // of the full size
  constexpr int32_t kLowered = zqUnitsPerInch / 200;
  if (std::ranges::any_of(View(WideTextOf(paragraph)), IsNoCapital)) return {};
  zqTextRun* before = nullptr;
  for (auto* run : zqCollect<zqTextRun>(paragraph, zqTypeTextRun)) {
    record->m_title = WrapRunInTitle(paragraph, *record);
    if (record->m_title != nullptr && !Keep<zqPGData>(*paragraphs, nullptr))
      return SetError(zqStatusNoMemory);
    if (!Keep(*paragraphs, std::move(record))) return SetError(zqStatusNoMemory);
    if (paragraph.Type() != zqTextListItem) continue;
    auto item = std::make_unique<zqLIData>();
    GetListItemData(paragraph, *item);
    if (!Keep(*items, std::move(item))) return SetError(zqStatusNoMemory);
  }
  return true;
}

void zqStoreParagraphData::GetParagraphData(zqParagraph& paragraph, zqPGData& record) {
  GetPlace(paragraph, record);
  record.m_type = paragraph.Type();
  record.m_orientation = paragraph.Orientation(false);
  record.m_writingMode = paragraph.WritingMode();
  zqCSO *const region = paragraph.GetMy(zqTypeRegion), *const page = paragraph.GetMy(zqTypePage);
  if (region != nullptr && page != nullptr && region->WritingMode() == zqWriteRlTb)
    record.m_startSide = page->m_visRect.right;
  record.m_firstLine = paragraph.m_firstLine;
  record.m_baseline = paragraph.BaseLine(false);
  record.m_formatted = paragraph.m_fixedFormat != 0;
  record.m_artifactLocation = paragraph.m_artifactLocation;
  record.m_glyphTypes = paragraph.GlyphTypes(true);
  const std::vector<zqCSO*> diagrams = zqCollect(paragraph, zqAnyDiagram);
  record.m_inlineDiagrams = std::all_of(diagrams.begin(), diagrams.end(), [](zqCSO* diagram) {
    return PlacementDataOf(diagram)->m_placement == zqPlaceInline;
  });
  record.m_lastLineOpen = !paragraph.m_lastLineDone;
  record.m_lastLineFull = paragraph.m_lastLineFull;
  record.m_isSetApart = paragraph.m_isSetApart;
  paragraph.GetLangStr(record.m_lang);
  record.m_placement = paragraph;
  paragraph.GetTextString(record.m_text);
  record.m_text.ShrinkToFit();  // those of all pages are kept
  zqTmpStr<wchar_t> unicode;
  paragraph.GetUnicodeString(unicode);
  record.m_unicode = unicode;
  record.m_lineCount = paragraph.m_lineCount;
  record.m_pieces = PiecesOf(paragraph);
  paragraph.GetDominantFont(&record.m_font);
  if (const std::optional<Initials> initials = InitialsOf(paragraph)) {
    record.m_font.vSize = initials->size;
    record.m_font.smallCapitals = initials->onLine;
  }
  const Lead lead = LeadOf(paragraph);
  record.m_hasLead = lead.isOne;
  if (lead.title != nullptr) record.m_font = FontOf(*lead.title);
  if (IsBoldFont(record.m_font) && SeriesLabelOf(record).count.empty()) {
    if (const zqTextRun* const plain = PlainBeginning(paragraph);
        plain != nullptr && plain->m_vSize == record.m_font.vSize) {
      const uint32_t count = record.m_font.count, faceCount = record.m_font.faceCount;
      record.m_font = FontOf(*plain);
      record.m_font.count = count;  // as mixed as it was
      record.m_font.faceCount = faceCount;
    }
  }
  if (const zqTextRun* const label = OpeningRun(paragraph)) {
    const zqFontData font = FontOf(*label);
    record.m_labelSize = font.vSize;
    record.m_labelHeavy = IsBoldFont(font) || IsBlackFont(font);
  }
  record.m_colour = ColourOf(paragraph);
  record.m_underlined = IsUnderlined(paragraph);
}

void zqStoreParagraphData::GetListItemData(zqParagraph& item, zqLIData& record) {
  for (zqCSO* part : zqCollect(item, zqTypeContainer)) {
    if (zqIsTagged(*part, "LI_Label")) {
      record.m_labelStart = part->Start();
      record.m_foreignCount = FindForeignCount(View(WideTextOf(*part))).label;
      record.m_hasDrawnLabel = !part->HasDescendentsOfType(zqTypeTextRun);
    }
    if (zqIsTagged(*part, "LI_Title")) record.m_bodyStart = part->Start();
  }
}

// --- Figures and tables

zqStoreDiagramData::zqStoreDiagramData(uint32_t onMask, uint32_t exceptMask) : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyContainer] = zqAnyDiagram;
  SetProcessingOption(zqRunOnUserProperties | zqRunOnDifficult);
}

bool zqStoreDiagramData::Process(zqCSO* page) {
  if (!KeepsRecords(*this)) return true;
  zqDgmPtrArray* const diagrams = DocumentStore<zqDgmData>(*this, kDiagramDataKeeper);
  if (diagrams == nullptr) return SetError(zqStatusNoMemory);
  for (zqCSO* diagram : ElementsOf(*page, zqAnyDiagram)) {
    auto record = diagram->IsOfType(zqTypeTable) ? TableRecord(static_cast<zqTable&>(*diagram))
                                                 : std::make_unique<zqDgmData>();
    GetPlace(static_cast<zqContainer&>(*diagram), *record);
    if (diagram->IsOfType(zqTypeFigure)) {
      record->m_parts = LooksIn(*diagram);
      record->m_isNamed = static_cast<zqContainer*>(diagram)->HasDirectKey(zqKeyAny);
    }
    if (!Keep(*diagrams, std::move(record))) return SetError(zqStatusNoMemory);
  }
  return true;
}

// --- Artifacts

zqStoreArtifactData::zqStoreArtifactData(uint32_t onMask, uint32_t exceptMask)
    : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyContainer] = zqTypeArtifact;
}

bool zqStoreArtifactData::Process(zqCSO* page) {
  if (!KeepsRecords(*this)) return true;
  zqList* const groups = OpenKeeperList(*this, zqKeeperDoc, kDocArtifactDataKeeper);
  if (groups == nullptr) return SetError(zqStatusNoMemory);
  for (zqCSO* object : zqCollect(*page, zqTypeArtifact)) {
    auto& artifact = static_cast<zqArtifact&>(*object);
    zqCSO* const first =
        artifact.m_kind == zqArtPagination ? artifact.FirstDescendentOfType(zqTypeTextRun) : nullptr;
    if (first != nullptr && !Store(artifact, static_cast<zqTextRun&>(*first), *groups))
      return SetError(zqStatusNoMemory);
  }
  return true;
}

bool zqStoreArtifactData::Store(zqArtifact& artifact, zqTextRun& first, zqList& groups) {
  auto own = std::make_unique<zqPageArt>();
  own->m_confidence = artifact.GetConfidence(false, zqTypeOwn);
  own->m_baseline = first.BaseLine(false);
  own->m_writingMode = artifact.WritingMode();
  own->m_orientation = artifact.Orientation(false);
  own->m_edges = artifact.m_edges;
  own->m_rect = artifact.m_visRect;
  zqPageArtData& item = own->m_items.emplace_back();
  item.m_page = PageIndex();
  artifact.GetTextString(item.m_text);
  artifact.GetUnicodeString(item.m_unicode);

  const zqDirection edge = GetBestDirection(own->m_edges, own->m_rect);
  for (const zqListElement* e = groups.Head(); e != nullptr; e = e->Next()) {
    zqPageArt& group = PayloadOf<zqPageArt>(e);
    if (e->Numeric() != edge || group.m_orientation != own->m_orientation ||
        group.m_writingMode != own->m_writingMode ||
        GetMatchDir(own->m_rect, group.m_rect, group.m_edges | own->m_edges) == zqMatchNone)
      continue;
    group.m_edges |= own->m_edges;
    group.m_rect.Enclose(own->m_rect);
    group.m_confidence = GetConfidence(own->m_confidence, group.m_confidence);
    group.m_items.push_back(item);
    return true;
  }
  return groups.Append(edge, nullptr, own.release(), zqOwnedToo);
}
