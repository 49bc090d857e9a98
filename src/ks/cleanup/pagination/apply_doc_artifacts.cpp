#include "ks/cleanup/pagination/apply_doc_artifacts.h"

#include <algorithm>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "ks/cleanup/pagination/find_doc_artifacts.h"
#include "ks/cleanup/pagination/running_words.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/lists/item_groups.h"
#include "model/paragraph.h"
#include "run/keeper_names.h"

namespace {

/// A running text whose link is the author's needs its element, and so it is heard, as is what only the feet
/// say: at the end of its page, where it comes between no sentence and the next. Entries of contents lead
/// somewhere, too. A field is filled in where it stands.
bool IsAside(const zqPGData& record) {
  return record.m_runs && !zqIsPageLocation(record.m_artifactLocation) && record.m_type != zqTextTocItem;
}

/// Whether an annotation has its element there.
bool LeadsSomewhere(const zqCSO& part) { return !zqCollectAll(part, zqTypeAnnot).empty(); }

/// The words of a running text beside its links.
void AddUnlinked(const zqCSO& text, std::vector<zqCSO*>& words) {
  for (zqCSO* part : zqAllKids(text)) {
    if (!LeadsSomewhere(*part)) {
      words.push_back(part);
    } else if (!zqIsTagged(*part, {"Link", "Annot", "Form"})) {
      AddUnlinked(*part, words);
    }
  }
}

/// One level of an outline.
struct Level {
  std::vector<zqRunningHeads::Head> starts;  ///< where the text changes
  uint32_t score = 0;  ///< ten times the pages over which it stays the same; 0 for no outline
};

Level LooksLikeStructure(const std::vector<zqRunningHeads::Head>& texts) {
  constexpr size_t kLeastSections = 3;
  Level level;
  size_t sections = 0, pages = 0;
  for (size_t begin = 0, end = 0; begin < texts.size(); begin = end) {
    while (end < texts.size() && texts[end].text == texts[begin].text) ++end;
    level.starts.push_back(texts[begin]);
    if (end - begin < 2) continue;
    ++sections;
    pages += end - begin;
  }
  if (sections < kLeastSections) return {};
  level.score = static_cast<uint32_t>((20 * pages + sections) / (2 * sections));
  return level;
}

zqDocStructData* NewEntry(const zqRunningHeads::Head& start) {
  auto* const entry = new zqDocStructData;
  entry->m_page = start.page;
  entry->m_title = start.text;
  return entry;
}

/// Each lower entry goes under the upper one whose pages hold it.
std::unique_ptr<zqDblList> AnalyzeStructureLists(const Level& upper, const Level& lower) {
  std::unique_ptr<zqDblList> outline = std::make_unique<zqSubDblList>();
  if (!lower.starts.empty() && lower.starts.front().page < upper.starts.front().page) {
    auto* const preface = new zqDocStructData;
    preface->m_page = -1;
    outline->Append(preface);
  }
  for (const zqRunningHeads::Head& start : upper.starts) outline->Append(NewEntry(start));
  const auto entry = [](zqDblListNode* node) { return static_cast<zqDocStructData*>(node); };
  zqDblListNode* at = outline->Head();
  for (const zqRunningHeads::Head& start : lower.starts) {
    while (at->Next() != nullptr && start.page >= entry(at->Next())->m_page) at = at->Next();
    entry(at)->Append(NewEntry(start));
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
  if (m_paragraphData == nullptr) return true;

  int32_t page = -1;
  zqSpaceData* lastKept = nullptr;
  bool afterArtifact = false;
  bool hasBegun = false;           // A head above all of the document is no aside.
  std::map<int32_t, zqCSO*> ends;  // of the pages
  std::vector<std::pair<int32_t, zqParagraph*>> asides;
  std::set<std::wstring> said;  // by these, but for their numbers
  std::vector<zqCSO*> emptied;  // whose parts are still to come
  for (zqCSO* object : zqCollect(*document, zqTypeParagraph | zqAnyDiagram, zqTypeArtifact)) {
    const zqDgmData* const record = RecordOf(*object);
    if (record == nullptr) continue;
    if (std::exchange(page, record->m_page) != record->m_page) {
      lastKept = nullptr;
      afterArtifact = false;
    }
    auto* const paragraph = object->IsOfType(zqTypeParagraph) ? static_cast<zqParagraph*>(object) : nullptr;
    if (object->Parent() == document) ends[page] = object;
    if (paragraph != nullptr && CreateTheArtifacts(*paragraph, static_cast<const zqPGData&>(*record))) {
      m_paragraphData->Delete(static_cast<uint32_t>(std::exchange(paragraph->m_pgDataIndex, 0)), 1);
      if (lastKept != nullptr) lastKept->SetSpaceAfter(0, true);
      afterArtifact = true;
    } else if (paragraph != nullptr && paragraph->Parent() == document &&
               (hasBegun || LeadsSomewhere(*paragraph)) && IsAside(static_cast<const zqPGData&>(*record)) &&
               !HoldsField(*paragraph)) {
      const auto& text = static_cast<const zqPGData&>(*record);
      // A number at its start, as that of a house, is no mark of a note.
      if (IsFootnote(*paragraph) && !zqDissolve(paragraph->FirstKid(), true)) return false;
      MakePlainParagraph(paragraph);  // nor is that of a chapter a list
      const bool isFirst = said.insert(zqRunningWords(text).letters).second;
      if (!isFirst && !SilenceAroundLinks(*paragraph, text)) return false;
      m_paragraphData->Delete(static_cast<uint32_t>(std::exchange(paragraph->m_pgDataIndex, 0)), 1);
      paragraph->m_isAside = true;
      asides.emplace_back(page, paragraph);
    } else if (paragraph == nullptr &&
               (record->m_isOrnament || zqIsPageLocation(record->m_artifactLocation)) &&
               !HoldsField(*object)) {
      zqCSO* const made = CreateTheArtifact(*object, *record);
      if (made == nullptr) return false;
      zqCSO*& end = ends[page];
      if (end == object) end = made;
      if (object->Parent() != made) emptied.push_back(object);
    } else {
      hasBegun |= paragraph == nullptr || !IsAside(static_cast<const zqPGData&>(*record));
      lastKept = SpaceDataOf(object);
      if (std::exchange(afterArtifact, false)) lastKept->SetSpaceBefore(0, true);
    }
  }
  for (zqCSO* object : emptied) {
    if (!zqCSO::Delete(object, true)) return false;
  }
  // All of a page are one paragraph, which is soon passed over.
  std::map<int32_t, zqParagraph*> asideOf;
  for (const auto& [number, aside] : asides) {
    zqCSO* const end = ends[number];
    const auto [first, isFirst] = asideOf.try_emplace(number, aside);
    if (!isFirst) {
      if (!zqMoveKids(*aside, *first->second) || !zqCSO::Delete(aside, true)) return false;
    } else if (end != aside && !end->InsertAfter(aside)) {
      return false;
    }
  }
  return true;
}

bool zqCreateDocArtifacts::CreateTheArtifacts(zqParagraph& paragraph, const zqPGData& record) {
  if (!zqIsPageLocation(record.m_artifactLocation) || HoldsField(paragraph)) return false;
  // What somebody has put on it, such as a stamp or a remark, is still told.
  for (zqCSO* container : zqCollectAll(paragraph, zqTypeContainer)) {
    if (zqIsTagged(*container, "Annot") && !paragraph.InsertBefore(container)) return false;
  }
  const uint32_t edges = zqPageLocations[static_cast<size_t>(record.m_artifactLocation)];
  const zqRect rect = EffectiveRect(record);
  paragraph.m_convertArtifact = std::make_unique<zqConvertArtifact>(
      zqConvertArtifact{zqArtPagination, GetBestDirection(edges, rect), rect, paragraph.Orientation(false),
                        paragraph.WritingMode(), record.m_page});
  paragraph.SetModified(true);
  return true;
}

bool zqCreateDocArtifacts::SilenceAroundLinks(zqParagraph& aside, const zqPGData& record) {
  std::vector<zqCSO*> words;
  if (LeadsSomewhere(aside)) AddUnlinked(aside, words);
  if (words.empty()) return true;
  // Behind it, as a heading before it is looked for later.
  zqParagraph* const made = zqPlace(std::make_unique<zqParagraph>("P", true), aside, &zqCSO::InsertAfter);
  if (made == nullptr || !std::ranges::all_of(words, [&](zqCSO* part) { return made->Append(part); }))
    return false;
  const zqRect rect = EffectiveRect(record);
  made->m_convertArtifact = std::make_unique<zqConvertArtifact>(zqConvertArtifact{
      zqArtPagination, 0, rect, aside.Orientation(false), aside.WritingMode(), record.m_page});
  return true;
}

zqCSO* zqCreateDocArtifacts::CreateTheArtifact(zqCSO& figure, const zqDgmData& record) {
  zqParagraph* const made = zqPlace(std::make_unique<zqParagraph>("P", true), figure, &zqCSO::InsertBefore);
  if (made == nullptr) return nullptr;
  if (figure.IsOfType(zqTypeTable)) {  // whose rows and cells say nothing there
    for (zqCSO* part : zqCollectAll(figure, zqAllTypes)) {
      if (part->FirstKid(true) == nullptr && !made->Append(part)) return nullptr;
    }
  } else if (!made->Append(&figure)) {
    return nullptr;
  }
  made->m_artifactLocation = record.m_artifactLocation;
  const bool runs = zqIsPageLocation(record.m_artifactLocation);
  const uint32_t edges = runs ? zqPageLocations[static_cast<size_t>(record.m_artifactLocation)] : 0;
  made->m_convertArtifact = std::make_unique<zqConvertArtifact>(
      zqConvertArtifact{runs ? zqArtPagination : zqArtLayout, edges, record.m_rect, zqOrientUpright,
                        zqWriteLrTb, record.m_page});
  return made;
}

zqStructFromArtifacts::zqStructFromArtifacts(uint32_t onMask, uint32_t exceptMask)
    : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeContainer;
  SetProcessingOption(zqOptionNoDocStructure);
}

bool zqStructFromArtifacts::Process(zqCSO*) {
  constexpr uint32_t kFromRunningHeads = 2;
  FindDocKeepers();
  if (m_artifactData == nullptr) return true;
  Level best, second;
  for (const zqRunningHeads& heads : PayloadsOf<zqRunningHeads>(m_artifactData)) {
    std::vector<zqRunningHeads::Head> names = heads.m_heads;
    std::erase_if(names,
                  [](const auto& head) { return IsDateString(head.text) || IsPageNumberString(head.text); });
    Level level = LooksLikeStructure(names);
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
