// "Clean Up Objects": the order of its steps, and those for tables, artifacts and bounds.

#include "ks/cleanup/finish/clean_up_objects.h"

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/cleanup/finish/what_figures_say.h"
#include "ks/common/dictionaries.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/diagram.h"
#include "model/obj_list.h"
#include "model/text_run.h"
#include "run/session.h"

/// The artifacts of a page that become one.
struct zqCleanUpObjects::ArtifactGroup {
  zqArtType kind = zqArtNone;
  bool trailing = false;  ///< running feet, which are read last
  std::vector<zqArtifact*> members;

  // Rounds to the nearest whole number, as half the count is added before the division: 90 and 95
  // give (185 + 1) / 2 = 93. The group must have members, or this divides by zero;
  // CleanUpArtifacts skips empty groups before it gets here.
  uint16_t MeanConfidence() const {
    size_t sum = 0;
    for (const zqArtifact* member : members) sum += member->GetConfidence(false, zqTypeOwn);
    return static_cast<uint16_t>((sum + members.size() / 2) / members.size());
  }
  // Gathers the kids of all members before the first one moves, since a move would change the
  // lists being walked. They arrive in the order of the members. Only the content goes over; edges
  // and confidence are left for the caller to set.
  bool MoveContentUnder(zqCSO& parent) const {
    zqObjList<zqCSO> content;
    for (const zqArtifact* member : members) {
      for (zqCSO* kid : zqAllKids(*member)) content.add(*kid);
    }
    return content.MoveUnder(&parent, false, true);
  }
};

namespace {

bool IsPictorial(zqArtType kind) { return kind == zqArtLayout || kind == zqArtBackground; }

bool IsOnlyArtifacts(const zqCSO& page) {
  // Stays false for an empty page, and for one with nothing but running heads and feet: without a
  // layout or background artifact there is nothing to make a picture of.
  bool pictorial = false;
  for (const zqCSO* kid = page.FirstKid(); kid != nullptr; kid = kid->Next()) {
    if (!kid->IsOfType(zqTypeArtifact)) return false;
    pictorial |= IsPictorial(static_cast<const zqArtifact*>(kid)->m_kind);
  }
  return pictorial;
}

/// Whether all text lies below a picture that was painted over it. Recognised text of a scan does, too, but
/// takes up the page; a title or a running foot alone does not say what the picture shows.
bool CoversText(zqCSO& page) {
  constexpr int32_t kMostOfPage = 5;  // one part in so many
  const std::vector<zqTextRun*> runs = zqRunsOf(page, zqTypeArtifact);
  zqRect text;
  for (const zqTextRun* run : runs) text.Enclose(run->m_visRect);
  // Measures the height of the one rectangle around all runs, not the sum of the lines. On a page
  // 1000 high, text that spans 200 still passes and 201 does not. A title at the top together with
  // a foot at the bottom spans nearly the whole page, and so fails.
  if (runs.empty() || int64_t{kMostOfPage} * text.Height() > page.m_visRect.Height()) return false;
  for (const zqCSO* kid = page.FirstKid(); kid != nullptr; kid = kid->Next()) {
    if (!kid->IsOfType(zqTypeArtifact) || static_cast<const zqArtifact*>(kid)->m_kind != zqArtBackground)
      continue;
    // A single image has to contain every run and come after each of them in painting order. Two
    // images that cover half of the text each do not count.
    const auto covers = [&](const zqCSO* image) {
      return image->IsCoveringObject() && std::ranges::all_of(runs, [image](const zqTextRun* run) {
               return image->m_visRect.Contains(run->m_visRect, 100) && image->SerialNumberCompare(*run) > 0;
             });
    };
    if (std::ranges::any_of(zqCollectAll(*kid, zqTypeImage), covers)) return true;
  }
  return false;
}

bool IsTrailing(const zqArtifact& artifact) {
  // The right edge counts only when it is the sole one, while the bottom counts in any
  // combination: top and right together is not trailing, bottom and left is.
  return artifact.m_kind == zqArtPagination &&
         (artifact.m_edges == zqDirRight || (artifact.m_edges & zqDirBottom) != 0);
}

zqAlign AlignmentOnPage(zqFigure& figure, const zqRect& page) {
  const int64_t tolerance = figure.Inline(&page) / 20;
  // A gap below a twentieth of the page counts as none, and so does a negative one, where the
  // figure reaches over the edge of the page.
  const auto margin = [tolerance](int64_t gap) { return gap < tolerance ? 0 : gap; };
  const int64_t start = margin(int64_t{figure.Start()} - figure.Start(&page));
  const int64_t end = margin(int64_t{figure.End(&page)} - figure.End());
  // With a page 1000 wide the tolerance is 50. A figure from 500 to 980 has gaps of 500 and 0 and
  // is aligned to the end. One from 300 to 700 has 300 on both sides, 600 in all, which is over
  // 250, so it is centred. One from 100 to 900 has only 200 in all: it nearly fills the page and
  // goes to the start.
  if (start > 2 * end) return zqAlignEnd;
  if (end > 2 * start) return zqAlignStart;
  return start + end > 5 * tolerance ? zqAlignCenter : zqAlignStart;
}

/// Whether a capital is a word like "I" or "A", and not the first letter of one. The room behind it is always
/// the same, so only the dictionaries tell.
bool IsWordOfItsOwn(const zqTextRun& capital, const zqTextRun& text) {
  constexpr std::string_view kVowels = "AEIOUY\xC0\xC8\xC9\xD3";
  if (capital.m_text.length() == 0 || !IsOneOf(*capital.m_text.LastChar(), kVowels)) return false;
  const std::string_view rest = View(text.m_text);
  const auto isSmall = [](char c) { return IsOfCharClass(c, zqCharLower); };
  // Takes the small letters up to the first other character. "I" before "saw it" gives "saw", a
  // word by itself while "Isaw" is none, so the capital stands alone. "A" before "way" does not,
  // since "Away" is a word too. If no small letter follows directly, the answer is false.
  const std::string word(rest.begin(), std::ranges::find_if_not(rest, isSmall));
  const csoLanguage language = zqLanguageOf(text);
  return !word.empty() && zqIsKnownWord(word, language) &&
         !zqIsKnownWord(*capital.m_text.LastChar() + word, language);
}

}  // namespace

zqCleanUpObjects::zqCleanUpObjects(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] =
      zqTypeContainer | zqAnyDiagram | zqTypeTableRow | zqTypeTableCell | zqTypeArtifact;
  SetProcessingOption(zqRunOnUserProperties | zqRunOnDifficult);
}

bool zqCleanUpObjects::Process(zqCSO* page) {
  const zqPageWindow* const window = zqSession::GetPageWindow();
  // Such pages get these four steps only; their tables, artifacts and figures stay as they are.
  // Without a page window the full sequence runs.
  if (window != nullptr && (window->m_properties & (zqPageUserProperties | zqPageDifficult)) != 0)
    return PutSignsBack(page) && PutTypedTextsBack(page) && KeepWordPictures(*page) && CleanUpBounds(page);

  // The chain stops at the first step that fails. Tables and initial capitals come before
  // CleanUpArtifacts because both create layout artifacts, which it then gathers with the others.
  if (!DoListItems(page) || !CleanUpTables(page) || !CleanUpInitialCapitals(page) || !PutBlanksBack(page) ||
      !PutSignsBack(page) || !CleanUpArtifacts(page) || !CleanUpFigures(page) || !CleanUpCaptions(page) ||
      !EnsureZOrder(page))
    return false;
  NameFormulas(*page);  // now that each drawing is in its figure
  const bool good = CleanUpBounds(page) && CleanUpAnnotations(page) && CleanUpLinkAnnots(page) &&
                    CleanUpTextLines(page) && PutTypedTextsBack(page) && CleanUpImages(page) &&
                    CleanUpScanletIpT(page) && CleanUpScanletNormal(page) && ReadBulletsAsText(page) &&
                    KeepWordPictures(*page) && ExpandGraphicGroups(page);
  // Comes last, and only after success, because the steps before it still move and replace
  // objects.
  if (good) NoteZOrder(*page);
  return good;
}

bool zqCleanUpObjects::IsTableRun() const {
  return RecognitionMode() == zqModeTable || RecognitionMode() == zqModeTableCells;
}

bool zqCleanUpObjects::IsTableOrFormRun() const { return IsTableRun() || RecognitionMode() == zqModeForm; }

zqContainer* zqCleanUpObjects::WrapSurely(zqCSO& object, const char* tag) {
  // Null when the wrapping fails, so the caller has to check before using it.
  zqContainer* const container = zqWrap(object, tag);
  if (container != nullptr) SetConfidence(*container, 100);
  return container;
}

bool zqCleanUpObjects::CleanUpTables(zqCSO* page) {
  if (RecognitionMode() == zqModeForm) return true;
  for (zqCSO* table : zqCollect(*page, zqTypeTable)) {
    // The artifact made below becomes the first kid, so a table that already has one in front is
    // not treated again.
    if (table->FirstKid() == nullptr || table->FirstKid()->IsOfType(zqTypeArtifact)) continue;
    zqObjList<zqCSO> drawn;
    for (zqCSO* kid = table->FirstKid(); kid != nullptr; kid = kid->Next()) {
      if (!kid->IsOfType(zqTypeTableRow)) drawn.add(*kid);
    }
    // Without rows all of its text lies in it bare.
    if (drawn.isEmpty() || zqKids(*table, zqTypeTableRow).empty()) continue;
    zqArtifact* const artifact = zqPlace(zqNewArtifact(zqArtLayout), *table, &zqCSO::Prepend);
    if (artifact == nullptr || !drawn.MoveUnder(artifact, true, true)) return false;
    SetConfidence(*artifact, 100);
    // The rectangle follows from the content, so it is calculated after the move and before the
    // outline that is taken from it.
    artifact->CalculateRect(true);
    artifact->SetOutline(artifact->m_visRect, zqPathBoth);
  }
  return true;
}

bool zqCleanUpObjects::CleanUpInitialCapitals(zqCSO* page) {
  // Collected in full before any work, because the loop below deletes figures from the tree.
  std::vector<zqFigure*> capitals;
  for (zqCSO* object : zqCollect(*page, zqTypeFigure)) {
    auto* const figure = static_cast<zqFigure*>(object);
    // The box below a letter can be a figure in its figure.
    if (figure->m_initialCapital && (capitals.empty() || !figure->IsInTree(capitals.back())))
      capitals.push_back(figure);
  }
  for (zqFigure* capital : capitals) {
    zqFigure& figure = *capital;
    const std::vector<zqTextRun*> letters = zqAllRunsOf(figure);
    zqCSO* const paragraph = figure.GetMy(zqTypeParagraph);
    // Leaves out runs within figures, so that the first one found is the rest of the word and not
    // the capital itself. Without letters, or without such a run, the figure stays untouched.
    const std::vector<zqTextRun*> words =
        paragraph != nullptr ? zqRunsOf(*paragraph, zqTypeFigure) : std::vector<zqTextRun*>();
    if (letters.empty() || words.empty()) continue;
    zqTextRun* const word = words.front();
    // A line feed behind the capital would part it from its word.
    if (letters.back()->m_appendLineFeed) letters.back()->AppendLineFeed(false);
    letters.back()->AppendSpace(IsWordOfItsOwn(*letters.back(), *word));
    for (zqTextRun* letter : letters) {
      // Each letter goes directly before the word, behind those inserted earlier, so several
      // letters keep their order.
      if (!word->InsertBefore(letter)) return false;
      letter->SetCheckLineHeight(true);
    }
    zqObjList<zqCSO> drawn;
    // The letters have left by now, so these leaves are what was drawn around them. Containers and
    // text lines are not collected and go with the figure, which may be deleted only after both
    // moves.
    for (zqCSO* leaf : zqCollectAll(figure, ~(zqAnyContainer | zqTypeTextLine))) drawn.add(*leaf);
    if (!drawn.isEmpty()) {
      zqArtifact* const artifact = zqPlace(zqNewArtifact(zqArtLayout), *page, &zqCSO::Prepend);
      if (artifact == nullptr || !drawn.MoveUnder(artifact, true, true)) return false;
      SetConfidence(*artifact, 100);
    }
    if (!zqCSO::Delete(&figure, true)) return false;
    word->Parent()->CalculateBounds(false, zqDefaultShift);
  }
  return true;
}

bool zqCleanUpObjects::CleanUpArtifacts(zqCSO* page) {
  if (IsTableOrFormRun()) return true;
  zqFigure* pageFigure = nullptr;
  // Asked before anything is regrouped, while the artifacts and the text still stand as they were
  // found. The figure stays null on an ordinary page.
  if ((IsOnlyArtifacts(*page) || CoversText(*page)) &&
      (pageFigure = zqPlace(std::make_unique<zqFigure>(), *page, &zqCSO::Append)) == nullptr)
    return false;

  // Indexed by the kind itself, so zqArtBackground has to remain the highest kind; the extra last
  // slot holds the trailing group. A higher kind would make at() throw.
  std::array<ArtifactGroup, zqArtBackground + 2> groups;  // by kind, and the trailing ones
  for (zqCSO* object : zqCollectAll(*page, zqTypeArtifact)) {
    auto* artifact = static_cast<zqArtifact*>(object);
    // One within another goes with its own kind, and must outlive the merging of the outer one.
    zqCSO* const outer = artifact->GetMy(zqTypeArtifact);
    if (outer != nullptr && !outer->InsertAfter(artifact)) return false;
    ArtifactGroup& group =
        IsTrailing(*artifact) ? groups.back() : groups.at(static_cast<size_t>(artifact->m_kind));
    group.kind = artifact->m_kind;
    group.trailing = IsTrailing(*artifact);
    group.members.push_back(artifact);
  }
  // Groups placed at the front are each prepended, so a later kind ends up before an earlier one.
  // The trailing group is appended.
  for (ArtifactGroup& group : groups) {
    if (group.members.empty()) continue;
    const bool done = pageFigure != nullptr && IsPictorial(group.kind)
                          ? MakePageFigure(*page, *pageFigure, group)
                          : MergeArtifacts(*page, group);
    if (!done) return false;
  }
  return zqCSO::CleanUpTree(page, RecognitionMode() != zqModePageByPage, true);
}

// Runs twice for the same figure when the page has both layout and background artifacts. The
// second call adds to the content, aligns the figure anew and leaves its own confidence. The
// content has to be in before the alignment, which is measured from the figure's bounds.
bool zqCleanUpObjects::MakePageFigure(zqCSO& page, zqFigure& figure, ArtifactGroup& group) {
  if (!group.MoveContentUnder(figure)) return false;
  SetConfidence(figure, group.MeanConfidence());
  figure.SetHorzAlign(AlignmentOnPage(figure, page.m_visRect), true);
  figure.SetPlacement(zqPlaceBlock, true);
  return true;
}

bool zqCleanUpObjects::MergeArtifacts(zqCSO& page, ArtifactGroup& group) {
  const auto place = group.trailing ? &zqCSO::Append : &zqCSO::Prepend;
  // A lone artifact is moved as it is and keeps its edges, confidence and inner containers.
  if (group.members.size() == 1) return (page.*place)(group.members.front());

  zqArtifact* const merged = zqPlace(zqNewArtifact(group.kind), page, place);
  if (merged == nullptr || !group.MoveContentUnder(*merged)) return false;
  SetConfidence(*merged, group.MeanConfidence());
  if (group.kind == zqArtPagination) {
    zqRect all;
    uint32_t common = zqDirTop | zqDirBottom | zqDirLeft | zqDirRight;
    for (const zqArtifact* member : group.members) {
      all.Enclose(member->m_visRect);
      // Only edges that all members share survive: top with left and top alone give top. If
      // nothing is left, as with top and left, the group's place on the page decides.
      common &= member->m_edges;
    }
    merged->m_edges = common != zqDirNone ? common : group.trailing ? zqDirBottom : zqDirTop;
    merged->SetRect(all, zqPathBoth);
  } else if (group.kind == zqArtBackground) {
    merged->m_edges = zqEdgesReached(merged->m_visRect, page.m_visRect);
  }
  // Dissolving the containers leaves their content in the merged artifact without the structure it
  // had before.
  for (zqCSO* container : zqCollectAll(*merged, zqAnyContainer)) {
    if (!zqDissolve(container, true)) return SetError(zqStatusNoMemory);
  }
  return true;
}

bool zqCleanUpObjects::CleanUpBounds(zqCSO* page) {
  if (RecognitionMode() == zqModeTableCells) return true;
  for (zqCSO* object : zqCollect(*page, zqBesideText)) {
    // Printer's marks lie outside the page.
    if (object->IsOfType(zqTypeArtifact) && static_cast<zqArtifact*>(object)->m_kind == zqArtPrint) continue;
    // Changes the rectangle in place, cutting it down to the part that lies on the page.
    object->m_visRect.Intersection(page->m_visRect);
  }
  return true;
}
