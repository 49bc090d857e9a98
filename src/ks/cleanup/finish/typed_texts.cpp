// "Clean Up Objects": what somebody has typed onto the page.

#include <algorithm>
#include <map>
#include <vector>

#include "foundation/list.h"
#include "foundation/placed.h"
#include "foundation/tolerant_sort.h"
#include "ks/cleanup/finish/clean_up_objects.h"
#include "ks/cleanup/page_records.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/payloads.h"
#include "ks/common/tree_tools.h"
#include "model/annot.h"
#include "model/text_run.h"

namespace {

bool IsReadBefore(const zqRect& a, const zqRect& b) {
  return segm::Overlap(a.YProj(), b.YProj()) ? a.left < b.left : a.top < b.top;
}

/// From the middle of a typed text to a place. Its line counts first.
int64_t DistanceTo(const zqRect& place, const zqRect& typed) {
  constexpr int64_t kLineWeight = 4;
  const auto off = [](const zqSegm& extent, int32_t middle) {
    return std::max({int64_t{extent.start} - middle, int64_t{middle} - extent.end, int64_t{0}});
  };
  return off(place.XProj(), segm::LowMiddle(typed.XProj())) +
         kLineWeight * off(place.YProj(), segm::LowMiddle(typed.YProj()));
}

/// Whether a run goes on with the word at the end of the one before it.
bool GoesOnWithWord(zqCSO* run) {
  zqCSO* const before = run != nullptr ? run->Prev() : nullptr;
  if (before == nullptr || !run->IsOfType(zqTypeTextRun) || !before->IsOfType(zqTypeTextRun)) return false;
  auto &first = static_cast<zqTextRun&>(*before), &second = static_cast<zqTextRun&>(*run);
  return first.m_trailBlanks == 0 && !first.m_blankFollows && second.m_leadBlanks == 0 &&
         second.m_contentChars > 0 && !first.ShouldNeedSpace(second, 1);
}

/// The paragraph, table or figure that an object belongs to, with all that it stands in.
zqCSO& BlockOf(zqCSO& object) {
  zqCSO* block = &object;
  while (!block->Parent()->IsOfType(zqAnyRoot | zqTypeRegion)) block = block->Parent();
  return *block;
}

/// What holds the text of a paragraph; of an item without its label.
zqCSO& TextOfParagraph(zqCSO& paragraph) {
  for (zqCSO* part : zqKids(paragraph, zqTypeContainer))
    if (zqIsTagged(*part, "LI_Title")) return *part;
  return paragraph;
}

/// Where typed texts go back to.
class Places {
 public:
  explicit Places(zqCSO& page) : m_page(page) {
    for (zqCSO* cell : zqCollect(page, zqTypeTableCell)) m_cells.Add(cell, cell->m_visRect);
    for (zqTextRun* run : zqRunsOf(page, zqTypeArtifact))
      if (run->m_contentChars > 0) m_runs.Add(run, run->m_visRect);
  }

  bool Put(zqCSO& element, const zqRect& typed, bool isEmpty) {
    const auto distance = [&](const zqCSO* place) { return DistanceTo(place->m_visRect, typed); };
    zqCSO* const* const cell = m_cells.Nearest(typed, distance);
    const bool inCell = cell != nullptr && distance(*cell) == 0;
    zqCSO* run = nullptr;
    if (inCell) {
      const std::vector<zqTextRun*> runs = zqRunsOf(**cell, zqTypeArtifact);
      const auto nearest = std::ranges::min_element(runs, {}, distance);
      if (nearest == runs.end()) return (*cell)->Append(&element);
      run = *nearest;
    } else if (zqCSO* const* const nearest = m_runs.Nearest(typed, distance)) {
      run = *nearest;
    } else {
      return m_page.Append(&element);
    }

    const zqRect& text = run->m_visRect;
    zqCSO* const paragraph = run->GetMy(zqTypeParagraph);
    if (!inCell && !segm::Overlap(text.YProj(), typed.YProj())) {
      const bool below = typed.top > text.top;
      // In the margin, or at a picture, it stands by itself. Between the items of a list nothing can.
      zqCSO* const outer = below ? m_runs.All().back() : m_runs.All().front();
      if (paragraph == nullptr || outer->GetMy(zqTypeParagraph) == paragraph)
        return PutBeside(BlockOf(*run), below, element);
      zqCSO& holder = TextOfParagraph(*paragraph);
      return below ? holder.Append(&element) : PutBeside(*holder.FirstKid(), false, element);
    }
    // Programs leave texts behind that nobody has typed anything into. They cut no sentence.
    if (isEmpty && paragraph != nullptr) return TextOfParagraph(*paragraph).Append(&element);
    const bool behind =
        segm::LowMiddle(typed.XProj()) > segm::LowMiddle(text.XProj()) && !GoesOnWithWord(run->Next());
    while (!behind && GoesOnWithWord(run)) run = run->Prev();
    return PutBeside(*run, behind, element);
  }

 private:
  /// Several at one place keep their order.
  bool PutBeside(zqCSO& object, bool behind, zqCSO& element) {
    if (!behind) return object.InsertBefore(&element);
    zqCSO*& last = m_lastBehind.try_emplace(&object, &object).first->second;
    zqCSO* const before = last;
    last = &element;
    return before->InsertAfter(&element);
  }

  zqCSO& m_page;
  zqPlaced<zqCSO*> m_cells, m_runs;
  std::map<zqCSO*, zqCSO*> m_lastBehind;
};

}  // namespace

bool zqCleanUpObjects::PutTypedTextsBack(zqCSO* page) {
  std::vector<zqAnnotData*> texts;
  for (zqAnnotData& text : PayloadsOf<zqAnnotData>(FindKeeperList(*this, zqKeeperPage, kTypedTextsKeeper)))
    texts.push_back(&text);
  if (texts.empty()) return true;
  zqTolerantSort(texts,
                 [](const zqAnnotData* a, const zqAnnotData* b) { return IsReadBefore(a->rect, b->rect); });
  Places places(*page);
  for (zqAnnotData* text : texts) {
    zqAnnot* const annot = text->annot->Get();
    auto element = zqNewContainer("Annot");
    if (!places.Put(*element, text->rect, annot->m_shortDesc->text.length() == 0)) return false;
    zqContainer* const placed = element.release();
    if (!placed->Append(annot)) return false;
    text->annot->SetReturned();
    PlaceContainer(*placed, text->rect);
    SetConfidence(*placed, 100);
  }
  return true;
}
