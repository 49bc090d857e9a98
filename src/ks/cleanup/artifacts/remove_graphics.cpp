/*
 * Moves graphics out of the content of a page into an artifact at its head. CreatePageArtifacts
 * does the move: on request AddWhatLiesUnder first widens the list, through a grid of outlines or
 * through the partners that objects note, and the parents left behind are then measured anew or
 * deleted. GetImagesRect joins adjoining tiles into one run while it steps the caller's iterator,
 * and LinesPartlySeen finds the text runs whose line is not wholly gone. RemoveDefinedGraphics
 * collects by type and takes text lines only when they are large and slanted.
 */
#include "ks/cleanup/artifacts/remove_graphics.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <unordered_set>

#include "engine/sub_grid.h"
#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "model/artifact.h"
#include "model/graphic.h"
#include "model/image.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "model/text_run.h"

namespace {

/// Text that shows stays to be read, whatever tint is painted over it.
bool MayGoAlong(const zqCSO& object) {
  return object.IsOfType(zqAnyLeaf) && !object.IsOfType(zqTypeAnnot) &&
         !(object.IsOfType(zqTypeTextRun) && object.IsVisible());
}

/// A drawing of its own that is painted over text hides nothing, though it may be as large as the page: a
/// stamp with the foot, say. What lies under it belongs to the page.
bool IsSeenThrough(const zqCSO& object, const std::vector<zqTextRun*>& runs) {
  return object.IsOfType(zqTypeFormXObj) && std::ranges::any_of(runs, [&object](const zqTextRun* run) {
           return run->IsVisible() && object.SerialNumberCompare(*run) > 0 &&
                  object.m_visRect.Contains(run->m_visRect, 100);
         });
}

/// Whether a rule ends where a shape begins, as those of a table do at the next box. They have no more in
/// common than the rounding of its edge.
bool EndsAt(const zqCSO& rule, const zqCSO& shape) {
  constexpr int32_t kRounding = 2;  // units
  const zqRect &own = rule.m_visRect, &its = shape.m_visRect;
  // A rule that ends at 500 and a box that begins at 499 share one unit, so the rule ends there.
  return (rule.IsOfType(zqTypeHorizontalLine) && zqXProjOverlap(own, its) <= kRounding) ||
         (rule.IsOfType(zqTypeVerticalLine) && zqYProjOverlap(own, its) <= kRounding);
}

/// The sides of a run against which the next tile lies, told by where the run would then begin.
uint32_t Continues(const zqRect& run, const zqRect& next) {
  const bool column = next.left == run.left && next.right == run.right;
  const bool row = next.top == run.top && next.bottom == run.bottom;
  uint32_t sides = zqDirNone;
  // The edges must agree to the unit: a run from 0 to 40 and a tile from 40 to 80, equally wide,
  // give zqDirTop, as the run begins at the top.
  if (column && next.top == run.bottom) sides |= zqDirTop;
  if (column && next.bottom == run.top) sides |= zqDirBottom;
  if (row && next.left == run.right) sides |= zqDirLeft;
  if (row && next.right == run.left) sides |= zqDirRight;
  return sides;
}

// Only the measure across the run has to agree: strips one below the other share their width but
// may differ in height, and strips side by side the reverse.
bool AreStripsOfOnePicture(const zqImage& a, const zqImage& b, uint32_t sides) {
  return a.m_rotation == b.m_rotation && a.m_skew == b.m_skew && a.m_shading == b.m_shading &&
         a.m_transparent == b.m_transparent && a.m_mask == b.m_mask &&
         ((sides & (zqDirTop | zqDirBottom)) == 0 || a.m_width == b.m_width) &&
         ((sides & (zqDirLeft | zqDirRight)) == 0 || a.m_height == b.m_height);
}

/// Whether a line goes on from one run to the next, with a space between at most.
bool ContinuesLine(zqTextRun* run, zqTextRun* next) {
  const int32_t size = EmOf(*run);
  const zqEdges edges = run->Edges();
  const int64_t gap = int64_t{edges.Start(next->m_visRect)} - edges.End(run->m_visRect);
  // With a size of 30 the base lines may lie up to 9 units apart, and the next run may begin from
  // 14 units before the end of this one to 29 after it.
  return run->m_angle == next->m_angle &&
         3 * std::abs(int64_t{run->BaseLine(true)} - next->BaseLine(true)) < size && gap < size &&
         2 * gap > -size;
}

// Tells large slanted text by the first run of the line alone; a line without runs is none. The
// angle is in radians and its sign does not matter, so about 0.785 either way is 45 degrees and
// passes.
bool IsStamp(const zqCSO& line) {
  constexpr float kSmallestSize = 24;                  // points
  constexpr double kLeastSlant = 10, kMostSlant = 80;  // degrees
  const zqTextRun* run = FirstRunOf(line);
  if (run == nullptr || run->m_hSize < kSmallestSize || run->m_vSize < kSmallestSize) return false;
  const double slant = std::abs(run->m_angle * 180 / std::numbers::pi);
  return slant >= kLeastSlant && slant <= kMostSlant;
}

}  // namespace

zqRemoveGraphics::zqRemoveGraphics(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeArtifact;
}

// A parameter that GetParameter leaves untouched counts as not set.
bool zqRemoveGraphics::IsSet(const char* parameter) const {
  bool set = false;
  GetParameter(parameter, set);
  return set;
}

// Calls Ping only when the count is a multiple of 100, so a loop that counts from one asks at 100,
// 200 and so on. The error status is set here, and callers just have to stop.
bool zqRemoveGraphics::IsCancelled(uint32_t count) {
  return count % 100 == 0 && !Ping() && SetError(zqStatusCancelled);
}

// Splits the runs into lines wherever ContinuesLine fails between neighbours, and returns the runs
// of those lines that have at least one run outside the unseen ones. The unseen runs of such a
// line are returned too.
std::unordered_set<const zqCSO*> zqRemoveGraphics::LinesPartlySeen(zqCSO& page,
                                                                   const std::vector<zqCSO*>& unseen) {
  const std::unordered_set<const zqCSO*> gone(unseen.begin(), unseen.end());
  std::unordered_set<const zqCSO*> found;
  std::vector<zqTextRun*> runs = zqRunsOf(page, zqTypeArtifact);
  // ContinuesLine measures gaps by these rectangles, so runs without a valid one would split a
  // line.
  std::erase_if(runs, [](const zqTextRun* run) { return !run->m_visRect.IsValid(); });
  for (auto first = runs.begin(), end = first; first != runs.end(); first = end) {
    end = std::ranges::adjacent_find(first, runs.end(), std::not_fn(ContinuesLine));
    // adjacent_find stops at the last run of the line, not behind it: for A, B, C with a break
    // after B it gives B, and the step makes the range A, B.
    if (end != runs.end()) ++end;
    if (!std::all_of(first, end, [&](const zqTextRun* run) { return gone.contains(run); }))
      found.insert(first, end);
  }
  return found;
}

bool zqRemoveGraphics::AddWhatLiesUnder(zqCSO& page, zqObjList<zqCSO>& objects) {
  // A copy, since add puts more into the list during the loop; what is added is not searched under
  // in its turn.
  std::vector<zqCSO*> listed;
  for (auto it = objects.initIterator(); zqCSO* object = it++;) listed.push_back(object);
  const auto add = [&](zqCSO& under) {
    if (MayGoAlong(under) && objects.search(under) == nullptr) objects.add(under);
  };

  zqSubGrid* grid = nullptr;
  if (GetZOrderMode() == zqZOrderByGrid && (grid = FindGrid(&page, zqGridOutline, 0)) == nullptr)
    return false;
  zqObjBag_It<zqCSO> leaves(page, zqAnyLeaf, zqBesideText);
  const zqCSO* previous = nullptr;
  uint32_t count = 0;
  const std::vector<zqTextRun*> runs = zqRunsOf(page, zqTypeArtifact);
  for (zqCSO* object : listed) {
    // A skipped object does not become the previous one, so the search for the next object reaches
    // back past it.
    if (IsSeenThrough(*object, runs)) continue;
    if (grid != nullptr) {
      if (IsCancelled(++count)) return true;
      // One grid serves the whole loop, so the outline of the object before has to go or its
      // overlaps would count again.
      grid->ResetOutline();
      grid->AddOutline(object->VisOutline());
      leaves.reset(object);
      // Looks only at the stretch back to the previous object: with the 4th and 9th leaf listed,
      // the 9th is tested against the 8th down to the 5th. This relies on the list being in the
      // order of the tree.
      for (zqCSO* under = --leaves; under != nullptr && under != previous; under = --leaves) {
        if (grid->CheckOutlineOverlap(under->VisOutline())) add(*under);
      }
    } else {
      for (zqCSO* under : zqPartners(*object, zqLowerPartners)) {
        // Partners are not bound to the stretch that the iterator of the other branch walks, so
        // its limits are tested here.
        const bool between =
            (previous == nullptr || previous->Compare(*under) <= 0) && under->Compare(*object) <= 0;
        if (under->IsInTree(&page) && between && !EndsAt(*under, *object) &&
            under->GetMy(zqBesideText) == nullptr)
          add(*under);
      }
    }
    previous = object;
  }
  return true;
}

// An empty list succeeds without making an artifact. False means that the page is null or a step
// failed.
bool zqRemoveGraphics::CreatePageArtifacts(zqCSO* page, zqObjList<zqCSO>& objects, zqArtType kind,
                                           bool followZOrder) {
  if (page == nullptr) return false;
  if (objects.isEmpty()) return true;
  if (followZOrder && !AddWhatLiesUnder(*page, objects)) return false;
  zqArtifact* const artifact = zqLeadingArtifact(*page, kind);
  if (artifact == nullptr) return false;

  // The parents must be noted before the move, after which Parent() no longer leads to them. Each
  // is kept once, so that none is deleted and then visited again.
  std::vector<zqCSO*> parents;
  std::unordered_set<const zqCSO*> seen;
  for (auto it = objects.initIterator(); zqCSO* object = it++;) {
    if (object->Parent() != nullptr && seen.insert(object->Parent()).second)
      parents.push_back(object->Parent());
  }
  if (!objects.MoveUnder(artifact, true, false)) return false;
  for (zqCSO* parent : parents) {
    if (parent->FirstKid(true) != nullptr) {
      parent->CalculateBounds(false, zqDefaultShift);
    } else if (!zqCSO::Delete(parent, true)) {
      return false;
    }
  }

  artifact->CalculateRect(false);
  // The edges are told from the artifact's rectangle, so they have to wait for CalculateRect.
  if (kind == zqArtBackground) {
    artifact->m_edges = zqEdgesReached(artifact->m_visRect, page->m_visRect);
    artifact->SetModified(true);
  }
  return true;
}

// Only rectangles and parallelograms can count as unfilled; other types pass without the cast,
// which would not be valid for them.
bool zqRemoveGraphics::IsFilledObject(zqCSO* object) {
  return !object->IsOfType(zqTypeRect | zqTypeParallelogram) || static_cast<zqGraphic*>(object)->m_filled;
}

// Takes the next run of adjoining tiles from the iterator, which is left at the object that ended
// the run, so the next call begins with it. A lone object is a run too, with zqDirNone as its
// direction. False means that no object that counts was left; rect and area are then untouched.
bool zqRemoveGraphics::GetImagesRect(zqObjBag_It<zqCSO>& objects, zqRect& rect, zqComplex& area,
                                     zqObjList<zqCSO>& run, zqDirection& direction, bool coveredOnly) {
  run.freeList(TShouldDelete::KeepElements);
  direction = zqDirNone;
  const auto counts = [coveredOnly](zqCSO* object) {
    return IsFilledObject(object) && (!coveredOnly || object->SizeZOrderList(false, zqUpperPartners) > 0);
  };
  zqCSO* last = objects++;
  while (last != nullptr && !counts(last)) last = objects++;
  if (last == nullptr) return false;
  rect = last->m_visRect;
  area = *last->GetComplex(zqPathVisible);
  run.add(*last);

  uint32_t runSides = zqDirNone;
  for (zqCSO* next = objects.current(); next != nullptr; next = ++objects) {
    // Not over an object of another layer: it would lie above the whole and below it.
    if (next != last->Next(true) || next->m_type != last->m_type || !counts(next)) break;
    const uint32_t sides = Continues(rect, next->m_visRect);
    // The second tile settles the direction, and later ones must lie on the same side. As rect
    // grows, they are compared with the whole run: after 0 to 40 and 40 to 80, the next has to
    // begin at 80.
    if (sides == zqDirNone || (runSides != zqDirNone && sides != runSides)) break;
    if (next->IsOfType(zqTypeImage) &&
        !AreStripsOfOnePicture(static_cast<zqImage&>(*last), static_cast<zqImage&>(*next), sides))
      break;
    runSides = sides;
    direction = static_cast<zqDirection>(sides & -sides);  // the first of them
    run.add(*next);
    rect.Enclose(next->m_visRect);
    area += *next->GetComplex(zqPathVisible);
    last = next;
  }
  return true;
}

zqRmvSpecificGraphics::zqRmvSpecificGraphics(uint32_t onMask, uint32_t exceptMask)
    : zqRemoveGraphics(onMask, exceptMask) {
  // Replaces the processing by layer that the base constructor has just set.
  m_process = zqProcessOnce;
}

// Gathers first and moves at the end, so cancelling in the loop returns before CreatePageArtifacts
// has moved anything. What lies under the objects is not taken along.
bool zqRmvSpecificGraphics::RemoveDefinedGraphics(zqCSO* page, uint32_t types) {
  zqObjList<zqCSO> taken;
  uint32_t count = 0;
  for (zqCSO* object : zqCollect(*page, types, zqTypeArtifact)) {
    if (IsCancelled(++count)) return true;
    if (!object->IsOfType(zqTypeTextLine) || IsStamp(*object)) taken.add(*object);
  }
  return CreatePageArtifacts(page, taken, zqArtLayout, false);
}
