#include "ks/regions/results/steps.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <vector>

#include "engine/ks.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/regions/candidates.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"
#include "model/artifact.h"
#include "model/cso.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "run/keeper_names.h"

// The end of a page: everything that still lies loose on it finds a home, and the results go to "Order
// Regions".

namespace {

/// Moves stray objects into containers. Lines go where the order in which the page painted them puts them.
class Placing {
 public:
  bool Put(zqCSO* home, zqCSO* object) {
    const auto [known, isNew] = m_highest.try_emplace(home, 0);
    if (isNew) {
      zqObjBag_It<zqCSO> lines(*home, zqTypeTextLine);
      while (const zqCSO* line = lines++) known->second = std::max(known->second, line->m_serial);
    }
    zqCSO* before = nullptr;
    if (!object->IsOfType(zqAnyDrawing) && object->m_serial < known->second)
      before = FirstAfter(home, object);
    if (!(before != nullptr ? before->InsertBefore(object) : home->Append(object))) return false;
    if (object->IsOfType(zqTypeTextLine)) known->second = std::max(known->second, object->m_serial);
    *home->GetOutline(zqPathVisible) += *object->GetOutline(zqPathVisible);
    home->m_visRect.Enclose(object->m_visRect);
    return true;
  }

 private:
  /// The kid that is, or holds, a line painted later.
  static zqCSO* FirstAfter(zqCSO* home, const zqCSO* object) {
    zqObjBag_It<zqCSO> lines(*home, zqTypeTextLine);
    zqCSO* line = lines++;
    while (line != nullptr && line->m_serial < object->m_serial) line = lines++;
    while (line != nullptr && line->Parent() != home) line = line->Parent();
    return line;
  }

  std::unordered_map<zqCSO*, uint32_t> m_highest;  ///< serial number of the last line in a container
};

int16_t MakeRegionOfStrays(zqRegionPage& page, zqObjList<zqCSO>& lines) {
  constexpr int32_t kUndecided = 50;  // percent
  zqRect bounds;
  int32_t orientation = -1;
  for (auto it = lines.initIterator(); zqCSO* line = it++;) {
    bounds.Enclose(line->m_visRect);
    const int32_t own = line->Orientation(false);
    orientation = orientation == zqOrientUnknown || orientation == own ? own : int32_t{zqOrientMixed};
  }
  std::unique_ptr<zqRegCandidate> made;
  if (MakeNewRegion(page, bounds, orientation, made) != zqStatusOK) return page.status;
  zqRegCandidate& candidate = *made;
  candidate.state = zqRegFinal;
  candidate.lineCount = lines.Count();
  candidate.confidence = kUndecided;
  candidate.hierParentType = zqTypePage;
  candidate.hierLevel = 0;
  if (AddRegToList(page, page.regionList.get(), std::move(made)) != zqStatusOK) return page.status;
  return CreateRegion(page, candidate) && lines.MoveUnder(candidate.cso, false, false) ? page.status
                                                                                       : zqStatusNoMemory;
}

}  // namespace

int16_t PageCleanUp(zqRegionPage& page) {
  std::vector<zqCSO*> regions = zqKids(*page.cso, zqTypeRegion);
  const std::vector<zqCSO*> figures = zqKids(*page.cso, zqTypeFigure);
  Placing placing;
  const auto homeFor = [&](zqCSO* object) {
    int32_t regionScore = 0, figureScore = 0;
    zqCSO* region = FindBestParent(page, regions, object, &regionScore);
    zqCSO* figure = FindBestParent(page, figures, object, &figureScore);
    if (regions.empty()) return figureScore >= 0 ? figure : nullptr;
    // Text that only stands near a drawing is no part of it.
    if (figure != nullptr && object->IsOfType(zqTypeTextLine) &&
        !RectsOverlap(object->m_visRect, figure->m_visRect))
      return region;
    return figure != nullptr && figureScore >= regionScore ? figure : region;
  };

  zqObjList<zqCSO> homeless;
  for (zqCSO* stray : zqKids(*page.cso, zqLinesAndAnnots)) {
    if (zqCSO* home = homeFor(stray)) {
      if (!placing.Put(home, stray)) return zqStatusNoMemory;
    } else if (stray->IsOfType(zqTypeTextLine)) {
      homeless.add(*stray);
    }
  }
  if (!homeless.isEmpty()) {
    if (regions.empty()) {
      // Text is never decoration for want of a region: a title that runs off the page, or all the text of a
      // page whose lines nobody could divide.
      page.status = MakeRegionOfStrays(page, homeless);
      if (page.status != zqStatusOK) return page.status;
      regions = zqKids(*page.cso, zqTypeRegion);
    } else {
      zqArtifact* artifact = page.source.CreateArtifacts(&homeless, zqArtLayout, 100);
      if (artifact == nullptr || !page.cso->Prepend(artifact)) return zqStatusNoMemory;
    }
  }
  // A link or field in an artifact could not be reached. What has no home even now stays on the page.
  for (zqCSO* annotation : zqKids(*page.cso, zqTypeAnnot)) {
    zqCSO* home = homeFor(annotation);
    if (home != nullptr && !placing.Put(home, annotation)) return zqStatusNoMemory;
  }

  zqObjList<zqCSO> decoration;
  for (zqCSO* drawing : zqKids(*page.cso, zqAnyDrawing)) {
    int32_t score;
    zqCSO* home = FindBestParent(page, figures, drawing, &score);
    if (home == nullptr) {
      decoration.add(*drawing);
    } else if (!placing.Put(home, drawing)) {
      return zqStatusNoMemory;
    }
  }
  if (decoration.isEmpty()) return page.status;
  zqArtifact* artifact = page.source.CreateArtifacts(&decoration, zqArtLayout, 100);
  return artifact != nullptr && page.cso->Prepend(artifact) ? page.status : zqStatusNoMemory;
}

zqCSO* FindBestParent(const zqRegionPage& page, const std::vector<zqCSO*>& homes, zqCSO* object,
                      int32_t* score) {
  // Points on each axis: for lying wholly beside the container, and off for a whole page of distance.
  constexpr double kShared = 10.0, kApart = 50.0;
  constexpr int32_t kOtherColumn = 25;  // off for being apart along the lines
  constexpr int32_t kGoodEnough = 65;
  zqCSO* best = nullptr;
  *score = -100;
  const int32_t side = LongerSide(page.pageRect);
  const zqRect rect = object->m_visRect;
  if (side <= 0 || !rect.IsValid()) return nullptr;
  const int32_t orientation = object->Orientation(false);

  // Positive for what they share, negative for how far they are apart.
  const auto term = [side](const zqSegm& own, const zqSegm& other) {
    const int64_t shared = int64_t{std::min(own.end, other.end)} - std::max(own.start, other.start);
    if (shared > 0) return static_cast<int32_t>(std::ceil(kShared * double(shared) / (own.end - own.start)));
    return -static_cast<int32_t>(std::ceil(-kApart * double(shared) / side));
  };
  for (zqCSO* home : homes) {
    const zqRect place = home->m_visRect;
    if (!place.IsValid()) continue;
    int32_t v = term(rect.YProj(), place.YProj()), h = term(rect.XProj(), place.XProj());
    const int32_t other = home->Orientation(false);
    const bool horizontal = IsLevel(orientation) && IsLevel(other);
    const bool vertical = IsSideways(orientation) && IsSideways(other);
    int32_t now;
    if (v > 0 && h > 0) {
      // Being beside the same lines counts more than being in the same column.
      if (horizontal) h /= 2, v *= 2;
      if (vertical) v /= 2, h *= 2;
      now = std::min(100, v * h);
    } else {
      if (horizontal) h -= h < 0 ? kOtherColumn : 0, v = v < 0 ? v / 2 : v;
      if (vertical) h = h < 0 ? h / 2 : h, v -= v < 0 ? kOtherColumn : 0;
      now = h <= 0 && v >= 0 ? h : v <= 0 && h >= 0 ? v : v + h;
    }
    if (best != nullptr && now <= *score) continue;
    best = home;
    *score = now;
    if (now >= kGoodEnough) break;
  }
  return best;
}

void RemoveDependentsFromList(zqRegionPage& page, zqList* list) {
  if (list != page.tableList.get()) return;
  for (zqListElement *e = list->Head(), *next; e != nullptr; e = next) {
    next = e->Next();
    const zqRegCandidate& candidate = CandidateOf(e);
    if (candidate.IsDisabled() || candidate.hierLevel != 0) list->Delete(e);
  }
}

void ReleasePage(zqRegionPage& page) {
  // The keepers own the lists from now on: who has read them frees the keepers.
  const struct {
    const char* keeper;
    std::unique_ptr<zqList>& list;
  } results[] = {{kInternRegListKeeper, page.regionList},
                 {kInternTblListKeeper, page.tableList},
                 {kInternFigListKeeper, page.figureList}};
  for (const auto& result : results) {
    page.source.FreeKeeper(zqKeeperPage, result.keeper, false);
    if (page.status == zqStatusOK && result.list != nullptr) {
      RemoveDependentsFromList(page, result.list.get());
      if (result.list->GetCount() > 0 &&
          !page.source.SetKeeper(zqKeeperPage, result.keeper, result.list.release(), zqOwned))
        page.status = zqStatusNoObject;
    }
    result.list.reset();
  }
  for (std::unique_ptr<zqList>* list :
       {&page.complexList, &page.layerList, &page.framedList, &page.flowList, &page.backgroundList,
        &page.graphicList, &page.tablePrototypes, &page.rulingLines})
    list->reset();
  page.lines.clear();
  page.frameList = page.lowConfTables = page.highConfTables = nullptr;
}
