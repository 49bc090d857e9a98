/*
 * Finds homes for loose objects at the end of a page and then gives up the page's working data.
 * PageCleanUp asks FindBestParent for the region or figure that suits each object best, and
 * PutInto moves it there. Lines without a home become a region of their own or a layout artifact,
 * depending on whether the page has regions; annotations without one stay where they are.
 * ReleasePage hands regions, tables and figures to page keepers while m_status is good, and clears
 * the other lists in any case.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "ks/regions/find_regions.h"
#include "ks/regions/graphic_element.h"
#include "ks/regions/region_candidate.h"
#include "model/artifact.h"
#include "model/cso.h"
#include "model/obj_list.h"
#include "run/session.h"

// The end of a page: everything that still lies loose on it finds a home, and the results go to "Order
// Regions".

namespace {

/// Moves a stray object into a container. Lines go where the order in which the page painted them puts them.
bool PutInto(zqCSO* home, zqCSO* object) {
  zqCSO* before = nullptr;
  // Stops at the first kid whose first line was painted later. Among kids that begin with the
  // serials 4, 9 and 12, a line with serial 7 goes before the second. Drawings, and objects
  // painted after all of these, are appended.
  for (zqCSO* kid = home->FirstKid(); kid != nullptr && before == nullptr; kid = kid->Next()) {
    const zqCSO* line = kid->IsOfType(zqTypeTextLine) ? kid : kid->FirstDescendentOfType(zqTypeTextLine);
    if (!object->IsOfType(zqAnyDrawing) && line != nullptr && line->m_serial > object->m_serial) before = kid;
  }
  if (!(before != nullptr ? before->InsertBefore(object) : home->Append(object))) return false;
  *home->GetOutline(zqPathVisible) += *object->GetOutline(zqPathVisible);
  // The container grows with what it takes in, so FindBestParent measures the next stray against
  // the larger rectangle.
  home->GetRect(zqPathVisible)->Enclose(*object->GetRect(zqPathVisible));
  return true;
}

// Collects the kids first, because PutInto moves them away from the page, and a walk along Next()
// would then go on in the new container.
std::vector<zqCSO*> KidsOf(zqCSO* page, uint32_t types) {
  std::vector<zqCSO*> kids;
  for (zqCSO* kid = page->FirstKid(); kid != nullptr; kid = kid->Next()) {
    if (kid->IsOfType(types)) kids.push_back(kid);
  }
  return kids;
}

}  // namespace

int16_t zqFindRegions::PageCleanUp(zqCSO* page) {
  auto regions = static_cast<int32_t>(page->NumKidsOfType(zqTypeRegion));
  const auto figures = static_cast<int32_t>(page->NumKidsOfType(zqTypeFigure));
  const auto homeFor = [&](zqCSO* object) {
    zqCSO *region = nullptr, *figure = nullptr;
    int32_t regionScore = 0, figureScore = 0;
    if (regions > 0) FindBestParent(page, object, zqTypeRegion, regions, &region, &regionScore);
    if (figures > 0) FindBestParent(page, object, zqTypeFigure, figures, &figure, &figureScore);
    // A figure wins a tie. A kind that the page lacks scores 0, so without regions a figure must
    // reach at least 0: a line at -10 from the only figure gets the null region and is homeless.
    return figures == 0 || figureScore < regionScore ? region : figure;
  };

  zqObjList<zqCSO> homeless;
  for (zqCSO* line : KidsOf(page, zqTypeTextLine)) {
    zqCSO* home = homeFor(line);
    if (home == nullptr) {
      homeless.add(*line);
    } else if (!PutInto(home, line)) {
      return zqStatusNoMemory;
    }
  }
  if (!homeless.isEmpty()) {
    if (regions == 0) {
      // Text is never decoration for want of a region: a title that runs off the page, or all the text of a
      // page whose lines nobody could divide.
      m_status = MakeRegionOfStrays(page, homeless);
      if (m_status != zqStatusOK) return m_status;
      // Lets the annotations below find the region just made.
      regions = 1;
    } else {
      // Where there are regions, a line is homeless when, for example, its own rectangle is not
      // valid and FindBestParent compares nothing.
      zqArtifact* artifact = CreateArtifacts(&homeless, zqArtLayout, 100);
      if (artifact == nullptr || !page->Prepend(artifact)) return zqStatusNoMemory;
    }
  }
  for (zqCSO* annotation : KidsOf(page, zqTypeAnnot)) {
    zqCSO* home = homeFor(annotation);
    if (home != nullptr && !PutInto(home, annotation)) return zqStatusNoMemory;
  }

  // While nobody tells pictures from decoration, drawings stay where they are.
  if (!Has("CertifyFigures")) return m_status;
  zqObjList<zqCSO> decoration;
  for (zqCSO* drawing : KidsOf(page, zqAnyDrawing)) {
    zqCSO* home = nullptr;
    int32_t score;
    // FindBestParent has no lower limit, so even a distant drawing joins a figure once the page
    // has one with a valid rectangle. Only figures are asked for; a drawing over a region does not
    // move into it.
    FindBestParent(page, drawing, zqTypeFigure, figures, &home, &score);
    if (home == nullptr) {
      decoration.add(*drawing);
    } else if (!PutInto(home, drawing)) {
      return zqStatusNoMemory;
    }
  }
  if (decoration.isEmpty()) return m_status;
  zqArtifact* artifact = CreateArtifacts(&decoration, zqArtLayout, 100);
  return artifact != nullptr && page->Prepend(artifact) ? m_status : zqStatusNoMemory;
}

int16_t zqFindRegions::MakeRegionOfStrays(zqCSO* page, zqObjList<zqCSO>& lines) {
  zqRect bounds;
  int32_t orientation = -1;
  for (auto it = lines.initIterator(); zqCSO* line = it++;) {
    bounds.Enclose(*line->GetRect(zqPathVisible));
    const int32_t own = line->Orientation(false);
    // The first line sets the orientation and any line that differs makes it mixed for good: 0, 0,
    // 1, 0 ends as zqOrientMixed.
    orientation = orientation == -1 || orientation == own ? own : int32_t{zqOrientMixed};
  }
  std::unique_ptr<zqRegCandidate> made;
  if (MakeNewRegion(bounds, orientation, made) != zqStatusOK) return m_status;
  zqRegCandidate& candidate = *made;
  candidate.state = zqRegFinal;
  candidate.lineCount = lines.Count();
  candidate.confidence = 50;
  candidate.hierParentType = zqTypePage;
  candidate.hierLevel = 0;
  // Only the ownership passes to m_regionList; the candidate itself stays in place, so the
  // reference remains good below.
  if (AddRegToList(m_regionList.get(), std::move(made)) != zqStatusOK) return m_status;
  // The region must be created first, as the lines move under the object that candidate.cso refers
  // to.
  return CreateRegion(page, candidate) && lines.MoveUnder(candidate.cso, false, false) ? m_status
                                                                                       : zqStatusNoMemory;
}

// Scores the kids of the page of one type and answers the best, or null with -100 when nothing can
// be compared. The count tells how many of this type there are and serves to end the search early.
void zqFindRegions::FindBestParent(zqCSO* page, zqCSO* object, zqCSOType type, int32_t count, zqCSO** parent,
                                   int32_t* score) const {
  *parent = nullptr;
  *score = -100;
  // Gaps are measured against the longer side of the page, which must not be 0 as it is a divisor.
  const int32_t side = std::max(m_pageRect.Width(), m_pageRect.Height());
  const zqRect rect = *object->GetRect(zqPathVisible);
  if (count <= 0 || side <= 0 || !rect.IsValid()) return;
  const int32_t orientation = object->Orientation(false);

  // Positive for what they share, negative for how far they are apart.
  const auto term = [side](const zqSegm& own, const zqSegm& other) {
    const int64_t shared = int64_t{std::min(own.end, other.end)} - std::max(own.start, other.start);
    // From 1 to 10 by the share of the object's own length: 60 of 100 units give 6. The division
    // is sound, since an object that shares something has a length.
    if (shared > 0) return static_cast<int32_t>(std::ceil(10.0 * double(shared) / (own.end - own.start)));
    // A gap of 100 on a page whose longer side is 1000 gives -5; touching gives 0.
    return -static_cast<int32_t>(std::ceil(-50.0 * double(shared) / side));
  };
  for (zqCSO* home = page->FirstKid(); home != nullptr; home = home->Next()) {
    const zqRect place = *home->GetRect(zqPathVisible);
    if (!home->IsOfType(type) || !place.IsValid()) continue;
    int32_t v = term(rect.YProj(), place.YProj()), h = term(rect.XProj(), place.XProj());
    const int32_t other = home->Orientation(false);
    const bool horizontal = (orientation == 0 || orientation == 2) && (other == 0 || other == 2);
    const bool vertical = (orientation == 1 || orientation == 3) && (other == 1 || other == 3);
    int32_t now;
    if (v > 0 && h > 0) {
      // Being beside the same lines counts more than being in the same column.
      if (horizontal) h /= 2, v *= 2;
      if (vertical) v /= 2, h *= 2;
      now = std::min(100, v * h);
    } else {
      // For horizontal text a gap to the side weighs far more than one above or below. A sideways
      // -5 becomes -30, while a vertical -5 becomes -2, so a stray line rather joins the region
      // over it than the column beside it. For vertical text the axes change places.
      if (horizontal) h -= h < 0 ? 25 : 0, v = v < 0 ? v / 2 : v;
      if (vertical) h = h < 0 ? h / 2 : h, v -= v < 0 ? 25 : 0;
      // Where the two overlap in one direction, only the gap in the other counts; where they are
      // apart in both, the gaps add up.
      now = h <= 0 && v >= 0 ? h : v <= 0 && h >= 0 ? v : v + h;
    }
    // On equal scores the earlier kid stays.
    if (*parent != nullptr && now <= *score) continue;
    *parent = home;
    *score = now;
    // Takes the only one of its type whatever its score, and otherwise the first that reaches 65,
    // even if a later one would score higher.
    if (count == 1 || now >= 65) return;
  }
}

void zqFindRegions::RemoveDependentsFromList(zqList* list) {
  // Only tables are thinned out; the region and figure lists go to their keepers whole.
  if (list != m_tableList.get()) return;
  for (zqListElement *e = list->Head(), *next; e != nullptr; e = next) {
    // Read before the element may be deleted.
    next = e->Next();
    const auto& candidate = *static_cast<const zqRegCandidate*>(e->Private());
    // Goes for disabled candidates and for those nested in others, whose level is not 0.
    if (candidate.IsDisabled() || candidate.hierLevel != 0) list->Delete(e);
  }
}

void zqFindRegions::ReleasePage() {
  // The keepers own the lists from now on: who has read them frees the keepers.
  const struct {
    const char* keeper;
    Candidates& list;
  } results[] = {
      {"InternRegList", m_regionList}, {"InternTblList", m_tableList}, {"InternFigList", m_figureList}};
  for (const auto& result : results) {
    // Done even after a failure, so that readers never meet the results of an earlier page under
    // this name.
    FreeKeeper(zqKeeperPage, result.keeper, false);
    if (m_status == zqStatusOK && result.list != nullptr) {
      RemoveDependentsFromList(result.list.get());
      if (result.list->GetCount() > 0 &&
          !SetKeeper(zqKeeperPage, result.keeper, result.list.release(), zqOwned))
        m_status = zqStatusNoObject;
    }
    // Frees a list that was not handed over, because it was empty or the page failed; after
    // release() there is nothing left to free.
    result.list.reset();
  }
  for (Candidates* list : {&m_complexList, &m_layerList, &m_framedList, &m_flowList, &m_backgroundList,
                           &m_graphicList, &m_tablePrototypes, &m_rulingLines})
    list->reset();
  m_lines.clear();

  // What "Find Frames" left serves all layers of the page.
  m_frameList = m_lowConfTables = m_highConfTables = nullptr;
  // The shared keepers are freed only when the index of the optional content has reached the
  // window's count. The members were set to null before, so they cannot point to freed lists.
  const zqPageWindow* window = zqSession::GetPageWindow();
  if (m_session == nullptr || window == nullptr ||
      zqProcessSession::GetOCIndex() != window->OptionalContentCount())
    return;
  for (const char* name : {"FrameList", "LowConfTablesList", "HighConfTablesList"})
    m_session->m_process.m_keeper.Free(zqProcessSession::GlobalKeeperIndex(zqKeeperPage), name, false);
}
