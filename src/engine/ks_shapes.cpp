/*
 * Measures page content: it derives a grid resolution from how densely text and drawings cover an
 * area, trims the box of a text run, and cuts text into words with their boxes. FindGrid turns to
 * CalculateGridRes when neither the caller nor the parameter names a resolution, and keeps the
 * grid in a page keeper. BuildWordsList carries one PendingWord from run to run and hands it to
 * AddWordListData where a word ends.
 */
#include <algorithm>
#include <cmath>

#include "engine/ks.h"
#include "engine/sub_grid.h"
#include "foundation/subrect.h"
#include "model/container.h"
#include "model/obj_iter.h"
#include "model/text_run.h"

zqSubGrid* zqKS::FindGrid(zqCSO* object, uint32_t modes, int32_t resolution) {
  // The first resolution other than 0 wins: the caller's, then the parameter, then the computed
  // one, which may itself be 0.
  if (resolution == 0) GetParameter("Graphics Grid Resolution", resolution);
  if (resolution == 0) resolution = CalculateGridRes(object);
  zqList* list = nullptr;
  if (!NewKeeperList(zqKeeperPage, "GraphicsGrids", list)) return nullptr;
  auto* grid = new zqSubGrid(resolution, *object->GetRect(zqPathVisible), modes);
  // The list in the keeper owns the grid, so the caller must not delete it.
  return list->Add(list->GetCount(), nullptr, grid, zqOwnedToo) ? grid : nullptr;
}

int32_t zqKS::CalculateGridRes(zqCSO* root) {
  constexpr int32_t kCell = 75;
  const zqRect& area = *root->GetRect(zqPathVisible);
  zqGrid grid(kCell, area, zqGridHist);
  int64_t total = 0;
  zqObjBag_It<zqCSO> objects(*root, zqTypeTextRun | zqAnyDrawing, zqTypeArtifact);
  while (zqCSO* object = objects++) {
    if (!object->IsVisible()) continue;
    const int32_t parts = object->GetComplex(zqPathVisible)->GetNumberOfEntries();
    grid.AddHist(*object->GetRect(zqPathVisible), parts);
    total += parts;
  }
  // Below 200 parts no resolution is computed, which also keeps the division below from meeting a
  // total of 0.
  if (total < 200) return 0;
  // The side of the square that a part covers on average, and larger the less there is to look up.
  const double cells = grid.GetHist(area, false) / static_cast<double>(total);
  const int32_t resolution = zqClampCoord(std::sqrt(cells) * kCell + 0.5);
  // With 500 parts and a histogram sum of 2000 a part covers 4 cells, so the side is 2 * 75 = 150;
  // 500 is below 800, so the factor is 8 and the result 1200. The product is formed in 64 bits so
  // that it is clamped before it can overflow.
  const int32_t factor = total < 400 ? 16 : total < 800 ? 8 : total < 1600 ? 4 : total < 3200 ? 2 : 1;
  return zqClampCoord(int64_t{resolution} * factor);
}

zqOutline* zqKS::GetEffectiveOutline(zqCSO* object, zqOutline& outline) {
  // Other objects answer with their own outline and leave the argument untouched. For a text run
  // the result points to the caller's outline and lives no longer than that.
  if (!object->IsOfType(zqTypeTextRun)) return object->GetOutline(zqPathVisible);
  auto& run = static_cast<zqTextRun&>(*object);
  zqRect rect = *object->GetRect(zqPathVisible);
  if ((run.m_advance & zqAdvanceVertical) != 0 && run.WritingMode() == zqWriteLrTb) {
    // Latin letters of a vertical font stand below each other, on no common baseline.
    rect.Inflate(-4, -4);
  } else {
    const int32_t before = object->Before(&rect), after = object->After(&rect);
    const int32_t start = object->Start(&rect), end = object->End(&rect);
    const int32_t baseline = run.BaseLine(true);
    // A quarter of the part above the baseline and half of the part below it are cut off, but no
    // less than 4: before 100, baseline 140 and after 152 become 110 and 146.
    object->SetBefore(before + std::max(4, (baseline - before) / 4), &rect);
    object->SetAfter(after - std::max(4, (after - baseline) / 2), &rect);
    object->SetStart(start + 4, &rect);
    object->SetEnd(end - 4, &rect);
  }
  // A small run may have nothing left after the trimming, and then it has no outline.
  if (!rect.IsValid()) return nullptr;
  outline = rect;
  return &outline;
}

bool zqKS::GetAvgSD(int32_t count, double sum, double sumOfSquares, double& mean, double& spread) {
  return zqContainer::GetAvgSD(count, sum, sumOfSquares, mean, spread);
}

/// A word that may go on in the next run.
struct zqKS::PendingWord {
  zqRect rect;
  // 0 means that no word is open.
  int32_t length = 0;
};

bool zqKS::BuildWordsList(zqList& list, zqCSO* root, int32_t minLength) {
  PendingWord word;
  const zqCSO* parent = nullptr;  // of the run in which the word began; null when it must not end with it
  zqObjBag_It<zqCSO> runs(*root, zqTypeTextRun);
  while (zqCSO* object = runs++) {
    auto& run = static_cast<zqTextRun&>(*object);
    zqTmpStr<char> text;
    run.GetTextString(text);
    // Characters of such a run are listed one by one with length 1, whatever minLength says.
    if (run.HasGlyphType(0x5F0)) {
      for (int32_t i = 0; i < text.length(); ++i) {
        zqRect box;
        if (run.CalculateTextBBox(box, i, 1, false) &&
            !list.Append(1, nullptr, new zqSubRect(box), zqOwnedToo)) {
          return SetError(zqStatusNoMemory);
        }
      }
      parent = nullptr;
      continue;
    }
    // A word may go on across runs of one parent; a change of parent ends it here.
    if (parent != nullptr && parent != run.Parent() && !AddWordListData(list, word, minLength)) return false;
    int32_t from = 0;
    // In "ab cd" the blank at 2 closes a word of 2 characters and moves from to 3. The end of the
    // text then adds 2 more, which stay pending for the next run.
    const auto extend = [&](int32_t to) {
      if (to > from) run.CalculateTextBBox(word.rect, from, to - from, false);
      word.length += to - from;
      from = to + 1;
    };
    for (int32_t i = 0; i < text.length(); ++i) {
      if (text[i] != ' ') continue;
      extend(i);
      if (!AddWordListData(list, word, minLength)) return false;
    }
    if (from < text.length()) extend(text.length());
    parent = word.length != 0 ? run.Parent() : nullptr;
  }
  // The word still open after the last run has met no blank and no new parent to end it.
  return AddWordListData(list, word, minLength);
}

bool zqKS::AddWordListData(zqList& list, PendingWord& word, int32_t minLength) {
  // The word is reset even when it is too short to be listed, so the caller can start the next one
  // at once. A length of 0, as between two blanks, is never listed.
  const PendingWord done = std::exchange(word, {});
  if (done.length == 0 || done.length < minLength) return true;
  return list.Append(static_cast<uint32_t>(done.length), nullptr, new zqSubRect(done.rect), zqOwnedToo) ||
         SetError(zqStatusNoMemory);
}
