#include "ks/cleanup/finish/dot_leaders.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/win_ansi.h"
#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/cleanup/finish/rows_to_write_on.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/artifact.h"
#include "model/paragraph.h"
#include "model/struct_data_records.h"
#include "model/text_run.h"
#include "run/keeper_names.h"
#include "run/text_edits.h"

namespace {

bool IsDotted(const zqCSO& object) { return ConsistsOf(View(NarrowTextOf(object)), zqLeaderSigns); }

/// "Find SL and DE Containers" has let the row read as a blank.
bool IsLeader(zqContainer& container) {
  return View(container.GetDirectKey(zqKeyAlternateText)) == L" " && IsDotted(container);
}

bool IsSaid(const zqTextRun* run) { return !ConsistsOf(View(run->m_text), zqLeaderSigns); }

/// Whether dots are there to write on: nothing stands behind them in their row, or the name of the next such
/// place, as in "Date ........ Place ........". Else they lead on to a value.
bool AreToWriteOn(const zqTextRun& dots, const std::vector<zqTextRun*>& page) {
  std::vector<const zqTextRun*> behind;
  const int32_t start = dots.m_visRect.right - EmOf(dots) / 4;  // the last dot may touch the value
  std::ranges::copy_if(page, std::back_inserter(behind), [&](const zqTextRun* run) {
    return run->m_visRect.left >= start && !ConsistsOf(View(run->m_text), " ,;\xA0") &&
           4 * std::abs(run->m_baseline.y - dots.m_baseline.y) <= EmOf(dots);
  });
  std::ranges::stable_sort(behind, {}, [](const zqTextRun* run) { return run->m_visRect.left; });
  const auto next = std::ranges::find_if(behind, IsSaid);
  if (next == behind.end()) return true;
  const std::wstring_view name = View((*next)->m_unicode);
  const size_t end = name.find_last_not_of(L" \u00A0");
  return (!IsSaid(behind.back()) && HasLetter(name)) || (end != name.npos && name[end] == L':');
}

/// A field tells by itself what it is.
bool HasField(const zqTextRun& dots, const std::vector<zqCSO*>& fields) {
  zqRect place = dots.m_visRect;
  place.top = dots.m_baseline.y - EmOf(dots);
  return std::ranges::any_of(fields,
                             [&](const zqCSO* field) { return RectsOverlap(field->m_visRect, place); });
}

/// Whether the dots take the place of words in a sentence: it goes on behind them, to its full stop. What
/// they lead on to is a number or a name, and those of a pause leave no room for a word.
bool AreGapInSentence(const zqCSO& dots, const std::vector<zqTextRun*>& block,
                      std::vector<zqTextRun*>::const_iterator behind) {
  constexpr int32_t kWidestPause = 5;  // half em
  const auto next = std::find_if(behind, block.end(), IsSaid);
  if (next == block.end() || 2 * dots.m_visRect.Width() <= kWidestPause * EmOf(**next)) return false;
  const std::wstring_view words = View((*next)->m_unicode);
  const auto first = std::ranges::find_if(words, [](wchar_t c) { return IsLetter(c) || IsWideDigit(c); });
  if (first != words.end() && (IsWideDigit(*first) || CaseOf(*first) == zqLetterCase::kCapital)) return false;
  const std::wstring_view end = View(block.back()->m_unicode);
  const size_t last = end.find_last_not_of(L" \u00A0");
  return last != end.npos && IsOneOf(end[last], L".!?\u2026\u3002");
}

/// Lets the words beside the dots tell of a place to write on. Those on both sides stay apart.
void TellOf(zqCSO& leader, zqCSO& block, const std::vector<zqTextRun*>& page,
            const std::vector<zqCSO*>& fields) {
  const std::vector<zqTextRun*> runs = zqRunsOf(block, zqTypeArtifact);
  const auto isInside = [&leader](const zqTextRun* run) { return run->IsInTree(&leader); };
  const auto first = std::find_if(runs.begin(), runs.end(), isInside);
  if (first == runs.end()) return;
  const auto last = std::find_if_not(first, runs.end(), isInside);
  // A blank may be a run of its own.
  const auto word = std::find_if(std::reverse_iterator(first), runs.rend(), [](const zqTextRun* run) {
    return !ConsistsOf(View(run->m_text), " \xA0");
  });
  zqTextRun* const before = word == runs.rend() ? nullptr : *word;
  const bool isEntry = !block.IsOfType(zqTypeParagraph) ||
                       static_cast<zqParagraph&>(block).Type() == zqTextTocItem;  // of the contents
  // A series of numbers goes on behind its dots.
  const bool isNamed = before != nullptr && std::ranges::any_of(View(before->m_unicode), [](wchar_t c) {
                         return IsLetter(c) || c == L':';
                       });
  const bool isInSentence = AreGapInSentence(leader, runs, last);
  // In text from the right the letters of a word may be runs that are no neighbours.
  const bool isGap =
      (isInSentence || (isNamed && AreToWriteOn(**(last - 1), page))) && !isEntry &&
      !(before != nullptr ? before : *last)->HasGlyphType(zqGlyphRightToLeft) && IsUpright(**first) &&
      std::none_of(first, last, [&](const zqTextRun* dots) { return HasField(*dots, fields); });
  // The number of an item says nothing else.
  if (isGap) (isNamed ? before : *last)->AddGap(!isNamed);
  if (before == nullptr || last == runs.end()) return;
  // Letters from the right stand as they were drawn: the first of them is read last.
  auto end = first - 1;
  while (end != runs.begin() && GoesOnAsDrawn(*end[-1], **end)) --end;
  if (isGap || !View((*end)->m_text).ends_with(' ')) (*end)->m_appendSpace = true;
  ++zqTextEdits;
}

/// Whether a text is a paragraph of nothing but dots.
bool IsRowOfDots(zqCSO& object) {
  if (!object.IsOfType(zqTypeParagraph) || object.GetMy(zqTypeTableCell) != nullptr) return false;
  const zqTextType type = static_cast<zqParagraph&>(object).Type();
  return (type == zqTextPlain || type == zqTextBody) && IsDotted(object) &&
         std::ranges::all_of(zqCollectAll(object, zqAllTypes), [](const zqCSO* part) {
           return part->IsOfType(zqTypeTextRun) || part->FirstKid(true) != nullptr;
         });
}

/// Paragraphs of nothing but dots right below a place to write on that the words before them tell.
std::vector<zqCSO*> RowsThatGoOn(zqCSO& page, const std::vector<zqCSO*>& fields) {
  constexpr int32_t kReach = 4;  // em
  std::vector<zqCSO*> found;
  const zqCSO* words = nullptr;      // that tell of the place
  const zqTextRun* above = nullptr;  // its last row
  for (zqCSO* object : zqCollect(page, zqTypeParagraph | zqTypeTableCell, zqTypeArtifact)) {
    std::vector<zqTextRun*> runs = zqRunsOf(*object, zqTypeArtifact);
    std::erase_if(runs, [](const zqTextRun* run) { return ConsistsOf(View(run->m_text), " \xA0"); });
    if (runs.empty()) continue;
    const auto goesOn = [&](zqTextRun* run) {
      const int32_t distance = run->m_baseline.y - std::exchange(above, run)->m_baseline.y;
      return IsUpright(*run) && distance >= 0 && distance <= kReach * EmOf(*run) && !HasField(*run, fields);
    };
    // Beside it begins another one.
    if (above != nullptr && IsRowOfDots(*object) && runs.front()->m_baseline.y > above->m_baseline.y &&
        segm::Overlap(object->m_visRect.XProj(), words->m_visRect.XProj()) &&
        std::ranges::all_of(runs, goesOn)) {
      found.push_back(object);
      continue;
    }
    words = object;
    above = runs.back()->m_appendGap ? runs.back() : nullptr;
  }
  return found;
}

/// The records of the paragraphs of a page, in their order; none where these are not kept.
std::vector<uint32_t> RecordsOf(const zqPgPtrArray* records, int32_t page) {
  std::vector<uint32_t> numbers;
  for (uint32_t i = records != nullptr ? records->Num() : 0; i-- > 1;) {
    const zqPGData* const record = records->Get(i);
    if (record != nullptr && record->m_page != page) break;
    if (record != nullptr) numbers.push_back(i);
  }
  std::ranges::reverse(numbers);
  return numbers;
}

}  // namespace

zqRemoveDotLeaders::zqRemoveDotLeaders(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeArtifact;
}

bool zqRemoveDotLeaders::Process(zqCSO* page) {
  const std::vector<zqTextRun*> runs = zqRunsOf(*page);
  const std::vector<zqCSO*> fields = zqCollect(*page, zqTypeAnnot);
  for (zqContainer* span : zqCollect<zqContainer>(*page, zqTypeContainer, zqTypeArtifact)) {
    if (!IsLeader(*span)) continue;
    // A paragraph of nothing but dots keeps them, unless it goes as a whole.
    zqCSO* const block = span->GetMy(zqTypeParagraph | zqTypeTableCell);
    if (block == nullptr || IsDotted(*block)) continue;
    TellOf(*span, *block, runs, fields);
    zqArtifact* const artifact = zqPlace(zqNewArtifact(zqArtLayout), *span, &zqCSO::InsertBefore);
    if (artifact == nullptr || !zqMoveKids(*span, *artifact) || !zqCSO::Delete(span, true))
      return SetError(zqStatusNoMemory);
  }
  zqTellRowsToWriteOn(*page);
  return SilenceRowsThatGoOn(*page, fields);
}

bool zqRemoveDotLeaders::SilenceRowsThatGoOn(zqCSO& page, const std::vector<zqCSO*>& fields) {
  const std::vector<zqCSO*> rows = RowsThatGoOn(page, fields);
  if (rows.empty()) return true;
  // Paragraphs find their records again by their order, so that both go.
  auto* const records = static_cast<zqPgPtrArray*>(GetKeeper(zqKeeperDoc, kParagraphDataKeeper));
  const std::vector<uint32_t> numbers = RecordsOf(records, PageIndex());
  std::vector<zqCSO*> paragraphs = zqCollect(page, zqTypeParagraph);
  std::erase_if(paragraphs, [](const zqCSO* object) { return object->m_nodeKind != VylNodeStruct; });
  if (records != nullptr && numbers.size() != paragraphs.size()) return true;
  for (zqCSO* row : rows) {
    const auto at = std::ranges::find(paragraphs, row);
    if (at == paragraphs.end()) continue;
    if (records != nullptr) records->Delete(numbers[static_cast<size_t>(at - paragraphs.begin())], 1);
    zqArtifact* const artifact = zqPlace(zqNewArtifact(zqArtLayout), *row, &zqCSO::InsertBefore);
    if (artifact == nullptr ||
        !std::ranges::all_of(zqRunsOf(*row), [&](zqTextRun* run) { return artifact->Append(run); }) ||
        !zqCSO::Delete(row, true))
      return SetError(zqStatusNoMemory);
  }
  return true;
}
