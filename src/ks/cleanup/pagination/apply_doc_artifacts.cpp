#include "ks/cleanup/pagination/apply_doc_artifacts.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "ks/cleanup/pagination/find_doc_artifacts.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "ks/common/tree_tools.h"
#include "model/paragraph.h"
#include "run/keeper_names.h"

namespace {

bool StandsAt(const zqListElement& element, const zqPGData& record, bool exact) {
  const uint32_t key = element.Numeric();
  return zqArtTemplate::IsOnPage(key, record.m_page) &&
         zqDocData::LocationsClose(static_cast<const zqArtTemplate*>(element.Private())->m_location,
                                   zqDocData::GetLocationIndex(zqMatchAll, zqDocData::EffectiveRect(record)),
                                   zqArtTemplate::EdgesOf(key), exact);
}

/// In an artifact a field would lose its tag, and whoever cannot see the page could not find it.
bool HoldsField(zqParagraph& paragraph) {
  return std::ranges::any_of(zqCollectAll(paragraph, zqTypeContainer),
                             [](zqCSO* container) { return zqIsTagged(*container, "Form"); });
}

/// One level of an outline.
struct Level {
  std::vector<const zqPGData*> starts;  ///< where the text changes
  uint32_t score = 0;  ///< ten times the pages over which it stays the same; 0 for no outline
};

Level LooksLikeStructure(const std::vector<const zqPGData*>& texts) {
  constexpr size_t kLeastSections = 3;
  Level level;
  size_t sections = 0, pages = 0;
  for (size_t begin = 0, end = 0; begin < texts.size(); begin = end) {
    while (end < texts.size() && texts[end]->m_text == texts[begin]->m_text) ++end;
    level.starts.push_back(texts[begin]);
    if (end - begin < 2) continue;
    ++sections;
    pages += end - begin;
  }
  if (sections < kLeastSections) return {};
  level.score = static_cast<uint32_t>((20 * pages + sections) / (2 * sections));
  return level;
}

zqDocStructData* NewEntry(const zqPGData& start) {
  auto* const entry = new zqDocStructData;
  entry->m_page = start.m_page;
  entry->m_title = start.m_text;
  return entry;
}

/// Each lower entry goes under the upper one whose pages hold it.
std::unique_ptr<zqDblList> AnalyzeStructureLists(const Level& upper, const Level& lower) {
  std::unique_ptr<zqDblList> outline = std::make_unique<zqSubDblList>();
  if (!lower.starts.empty() && lower.starts.front()->m_page < upper.starts.front()->m_page) {
    auto* const preface = new zqDocStructData;
    preface->m_page = -1;
    outline->Append(preface);
  }
  for (const zqPGData* start : upper.starts) outline->Append(NewEntry(*start));
  const auto entry = [](zqDblListNode* node) { return static_cast<zqDocStructData*>(node); };
  zqDblListNode* at = outline->Head();
  for (const zqPGData* start : lower.starts) {
    while (at->Next() != nullptr && start->m_page >= entry(at->Next())->m_page) at = at->Next();
    entry(at)->Append(NewEntry(*start));
  }
  return outline;
}

}  // namespace

zqCreateDocArtifacts::zqCreateDocArtifacts(uint32_t onMask, uint32_t exceptMask)
    : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyDeleted] = zqTypeParagraph;
  m_changes[zqModifyCreated] = zqTypeArtifact;
}

bool zqCreateDocArtifacts::Process(zqCSO* document) {
  if (RecognitionMode() != zqModeTag) return true;
  FindDocKeepers();
  if (m_paragraphData == nullptr || m_artifactData == nullptr) return true;

  int32_t page = -1;
  zqSpaceData* lastKept = nullptr;
  bool afterArtifact = false;
  for (zqCSO* object : zqCollect(*document, zqTypeParagraph | zqAnyDiagram, zqTypeArtifact)) {
    const zqDgmData* const record = RecordOf(*object);
    if (record == nullptr) continue;
    if (std::exchange(page, record->m_page) != record->m_page) {
      lastKept = nullptr;
      afterArtifact = false;
    }
    auto* const paragraph = object->IsOfType(zqTypeParagraph) ? static_cast<zqParagraph*>(object) : nullptr;
    if (paragraph != nullptr && CreateTheArtifacts(*paragraph, static_cast<const zqPGData&>(*record))) {
      m_paragraphData->Delete(static_cast<uint32_t>(std::exchange(paragraph->m_pgDataIndex, 0)), 1);
      if (lastKept != nullptr) lastKept->SetSpaceAfter(0, true);
      afterArtifact = true;
    } else {
      lastKept = SpaceDataOf(object);
      if (std::exchange(afterArtifact, false)) lastKept->SetSpaceBefore(0, true);
    }
  }
  return true;
}

bool zqCreateDocArtifacts::CreateTheArtifacts(zqParagraph& paragraph, const zqPGData& record) {
  if (!zqIsPageLocation(record.m_artifactLocation) || HoldsField(paragraph)) return false;
  for (const zqListElement* e = m_artifactData->Head(); e != nullptr; e = e->Next()) {
    zqArtTemplate& place = PayloadOf<zqArtTemplate>(e);
    if (place.m_writingMode != paragraph.WritingMode() ||
        place.m_orientation != paragraph.Orientation(false) ||
        !StandsAt(*e, record, zqArtTemplate::IsMultiLine(record.m_lineCount)))
      continue;
    const zqRect rect = EffectiveRect(record);
    place.m_rect.Enclose(rect);
    paragraph.m_convertArtifact = std::make_unique<zqConvertArtifact>(
        zqConvertArtifact{zqArtPagination, zqArtTemplate::EdgesOf(e->Numeric()), rect, place.m_orientation,
                          place.m_writingMode, record.m_page});
    paragraph.SetModified(true);
    return true;
  }
  return false;
}

zqStructFromArtifacts::zqStructFromArtifacts(uint32_t onMask, uint32_t exceptMask)
    : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeContainer;
  SetProcessingOption(zqOptionNoDocStructure);
}

std::vector<const zqPGData*> zqStructFromArtifacts::TextsAt(const zqListElement& element) const {
  const bool exact =
      zqArtTemplate::IsMultiLine(static_cast<const zqArtTemplate*>(element.Private())->m_maxLines);
  std::vector<const zqPGData*> texts;
  for (uint32_t i = 1; i < m_paragraphData->Num(); ++i) {
    const zqPGData* const record = m_paragraphData->Get(i);
    if (record != nullptr && StandsAt(element, *record, exact) && !IsDateString(record->m_text) &&
        !IsPageNumberString(record->m_text))
      texts.push_back(record);
  }
  return texts;
}

bool zqStructFromArtifacts::Process(zqCSO*) {
  constexpr uint32_t kFromRunningHeads = 2;
  FindDocKeepers();
  if (m_paragraphData == nullptr || m_artifactData == nullptr) return true;
  Level best, second;
  for (const zqListElement* e = m_artifactData->Head(); e != nullptr; e = e->Next()) {
    Level level = LooksLikeStructure(TextsAt(*e));
    if (level.score > second.score) second = std::move(level);
    if (second.score > best.score) std::swap(best, second);
  }
  if (best.score == 0) return true;
  zqList* const outlines = OpenKeeperList(*this, zqKeeperDoc, kDocStructDataKeeper);
  const bool stored =
      outlines != nullptr &&
      outlines->Append(kFromRunningHeads, nullptr, AnalyzeStructureLists(best, second).release(), zqOwnedToo);
  return stored || SetError(zqStatusNoMemory);
}
