// "Clean Up Objects": figures.

#include <algorithm>
#include <vector>

#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/cleanup/finish/chart_text.h"
#include "ks/cleanup/finish/clean_up_objects.h"
#include "ks/cleanup/finish/panel_text.h"
#include "ks/cleanup/finish/what_figures_say.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "ks/regions/captions/place_captions.h"
#include "model/annot.h"
#include "model/diagram.h"
#include "model/paragraph.h"

bool zqCleanUpObjects::OrderBySerialNum(zqCSO* figure) {
  constexpr uint32_t kGrouping = (zqAnyContainer & ~uint32_t{zqTypeFigure}) | zqTypeTextLine;
  std::vector<zqCSO*> content = zqCollectAll(*figure, ~kGrouping);
  std::stable_sort(content.begin(), content.end(),
                   [](const zqCSO* a, const zqCSO* b) { return a->SerialNumberCompare(*b) < 0; });
  PutPanelsTogether(content);
  PutValuesBehindNames(content);
  PutLabelsInOrder(content);
  for (zqCSO* object : content) {
    if (!figure->Append(object)) return false;
  }
  for (zqCSO* kid : zqAllKids(*figure)) {
    if (kid->IsOfType(kGrouping) && !zqCSO::Delete(kid, true)) return false;
  }
  return true;
}

/// Its drawings become decoration, and its fields stay on the page. What held nothing else goes with it.
bool zqCleanUpObjects::Silence(zqCSO& page, zqFigure& figure) {
  for (zqCSO* field : zqCollectAll(figure, zqTypeAnnot))
    if (!figure.InsertBefore(field)) return SetError(zqStatusNoMemory);
  zqArtifact* const artifact = zqLeadingArtifact(page, zqArtLayout);
  if (artifact == nullptr || !zqMoveKids(figure, *artifact)) return SetError(zqStatusNoMemory);
  zqCSO* empty = &figure;
  while (empty->Parent()->IsOfType(zqTypeContainer | zqTypeParagraph | zqTypeRegion) &&
         empty->Parent()->NumKids(true) == 1)
    empty = empty->Parent();
  artifact->CalculateRect(true);
  return zqCSO::Delete(empty, true);
}

namespace {

/// Whether a figure is but drawn, as a letter of a logo is.
bool IsDrawnOnly(const zqCSO& object) {
  return object.IsOfType(zqTypeFigure) && !static_cast<const zqFigure&>(object).HasDirectKey(zqKeyAny) &&
         std::ranges::all_of(zqCollectAll(object, ~uint32_t{zqAnyContainer}),
                             [](const zqCSO* leaf) { return leaf->IsOfType(zqAnyPath); });
}

/// The letters of a word that is drawn stand side by side, closer than half their height.
bool StandsBeside(const zqRect& left, const zqRect& right) {
  const int32_t height = std::min(left.Height(), right.Height());
  return 2 * height >= std::max(left.Height(), right.Height()) &&
         2 * int64_t{segm::Length(segm::Common(left.YProj(), right.YProj()))} >= height &&
         2 * (int64_t{right.left} - left.right) <= height;
}

/// One picture is announced once, though its parts touch nowhere.
bool JoinLetters(const std::vector<zqCSO*>& siblings) {
  constexpr int32_t kHighest = zqUnitsPerInch;
  for (auto first = siblings.begin(); first != siblings.end();) {
    const auto isLetter = [](zqCSO* o) { return o->m_visRect.Height() <= kHighest && IsDrawnOnly(*o); };
    first = std::find_if(first, siblings.end(), isLetter);
    const auto last = std::find_if_not(first, siblings.end(), isLetter);
    std::vector<zqCSO*> row(first, last);
    first = last;
    std::ranges::stable_sort(row, {}, [](const zqCSO* letter) { return letter->m_visRect.left; });
    zqCSO* word = nullptr;
    for (zqCSO* letter : row) {
      if (word == nullptr || !StandsBeside(word->m_visRect, letter->m_visRect)) {
        word = letter;
      } else if (!zqMoveKids(*letter, *word) || !zqCSO::Delete(letter, true)) {
        return false;
      } else {
        word->CalculateRect(true);
      }
    }
  }
  return true;
}

}  // namespace

bool zqCleanUpObjects::CleanUpFigures(zqCSO* page) {
  if (RecognitionMode() == zqModeTableCells) return true;
  // Those in the cells of a table, too. On a page without text they are all there is, and a form's lines may
  // be filled in later.
  const bool hasText = !zqRunsOf(*page, zqTypeArtifact).empty();
  std::vector<zqCSO*> fields = zqCollect(*page, zqTypeAnnot);
  std::erase_if(fields, [](const zqCSO* annot) { return !static_cast<const zqAnnot*>(annot)->IsWidget(); });
  std::vector<zqFigure*> silent;  // the keys to a chart are known by each other
  for (zqCSO* object : hasText ? zqCollectAll(*page, zqTypeFigure) : std::vector<zqCSO*>()) {
    auto& figure = static_cast<zqFigure&>(*object);
    if (!figure.HasDirectKey(zqKeyAny) && !NameSign(*page, figure) && !SaysSomething(*page, fields, figure))
      silent.push_back(&figure);
  }
  for (zqFigure* figure : silent)
    if (!Silence(*page, *figure)) return false;
  std::vector<zqCSO*> parents;
  for (const zqCSO* figure : zqCollect(*page, zqTypeFigure)) {
    if (parents.empty() || parents.back() != figure->Parent()) parents.push_back(figure->Parent());
  }
  for (const zqCSO* parent : parents) {
    if (!JoinLetters(zqAllKids(*parent))) return false;
  }
  std::vector<zqCSO*> textless;
  for (zqCSO* object : zqCollect(*page, zqTypeFigure)) {
    auto& figure = static_cast<zqFigure&>(*object);
    const uint32_t lines = figure.NumDescendentsOfType(zqTypeTextLine);
    if (!OrderBySerialNum(&figure)) return false;
    if (figure.m_placement == zqPlaceBlock) continue;
    // A figure stands in the line only where there is text around it.
    if (auto* const paragraph = static_cast<zqParagraph*>(figure.GetMy(zqTypeParagraph))) {
      paragraph->m_lineCount += static_cast<int32_t>(lines);
      if (paragraph->HasDescendentsOfType(zqTypeTextRun)) continue;
      if (std::find(textless.begin(), textless.end(), paragraph) == textless.end())
        textless.push_back(paragraph);
    }
    figure.SetPlacement(zqPlaceBlock, true);
  }
  return std::all_of(textless.begin(), textless.end(),
                     [](zqCSO* paragraph) { return zqDissolve(paragraph, true); });
}

bool zqCleanUpObjects::CleanUpCaptions(zqCSO* page) {
  int32_t extract = 0;
  GetParameter("Extract Captions From Figures", extract);
  return PlaceCaptions(*page, extract == 1);
}
