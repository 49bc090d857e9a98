/*
 * Moves notes and form widgets within the tree to stand beside a text line or an annotation placed
 * earlier. Process gathers the lines as candidates, then takes the annotations one at a time; a
 * placed one can join the candidates, so the order affects later ones. Notes are matched by a
 * weighted score, widgets by the gap on the sides where a label is expected. False means failure
 * or cancelling, while finding no neighbour counts as success.
 */
#include "ks/cleanup/finish/order_annotations.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "model/annot.h"

namespace {

/// On which sides the label of a widget usually stands; none for what keeps its place.
uint32_t LabelSides(zqAnnotKind kind) {
  switch (kind) {
    case zqAnnotPushButton:
    case zqAnnotCheckBox:
    case zqAnnotRadioButton:
      return zqDirBottom | zqDirRight;
    case zqAnnotTextField:
    case zqAnnotUnknown:
      return zqDirTop | zqDirLeft;
    default:
      // Notes get none here too, but PlaceNearClosestObject handles them before it asks for sides.
      return zqDirNone;
  }
}

/// What an annotation may stand beside: a line, or an annotation that has its place.
struct Candidate {
  zqCSO* object;
  zqEdges edges;
};
using Candidates = std::vector<Candidate>;  // in the order of reading

/// For a note: the last of the candidates that it reaches down to, and of those side by side the nearest.
zqCSO* GetClosestObject(const zqRect& note, const Candidates& candidates) {
  // One unit of reach outweighs 99 units sideways. For a note that ends at 500, a line with its
  // middle at 480 scores 2000 plus the sideways distance, one at 300 scores 20000 plus it, and one
  // at 520 has a reach of -20 and is passed over.
  constexpr int64_t kLineWeight = 100;
  zqCSO* best = nullptr;
  int64_t least = 0;
  for (const auto& [candidate, edges] : candidates) {
    const int64_t reach = int64_t{edges.After(note)} - edges.Middle(candidate->m_visRect);
    const int64_t score =
        std::abs(int64_t{edges.Center(note)} - edges.Center(candidate->m_visRect)) + kLineWeight * reach;
    if (reach < 0 || (best != nullptr && score >= least)) continue;
    best = candidate;
    least = score;
  }
  return best;
}

/// Below 0 when the candidate does not lie wholly on that side; none when it is not on the widget's line.
std::optional<int64_t> GetObjectDist(const zqRect& widget, const Candidate& candidate, zqDirection side) {
  // The candidate's own edges measure both rectangles, so its direction counts, not the widget's.
  const zqEdges& edges = candidate.edges;
  const zqRect& other = candidate.object->m_visRect;
  const int64_t above = int64_t{edges.Before(widget)} - edges.After(other);
  const int64_t below = int64_t{edges.Before(other)} - edges.After(widget);
  if (side == zqDirTop) return above;
  if (side == zqDirBottom) return below;
  // With a widget from 100 to 120, a line from 115 to 135 gives -35 and -5 and passes; one that
  // begins at 121 gives 1 below and does not.
  if (above > 0 || below > 0) return {};
  return side == zqDirLeft ? int64_t{edges.Start(widget)} - edges.End(other)
                           : int64_t{edges.Start(other)} - edges.End(widget);
}

/// Any gap is better than an overlap.
bool IsCloser(int64_t a, int64_t b) { return (a < 0) != (b < 0) ? b < 0 : std::abs(a) < std::abs(b); }

struct Neighbour {
  zqCSO* object = nullptr;
  zqDirection side = zqDirNone;
  int64_t distance = 0;
};

Neighbour GetClosestObject(const zqRect& widget, const Candidates& candidates, zqDirection side) {
  Neighbour best;
  for (const Candidate& candidate : candidates) {
    const std::optional<int64_t> distance = GetObjectDist(widget, candidate, side);
    // A gap of 30 beats -2, and -2 beats -8; on a tie the earlier candidate stays.
    if (distance && (best.object == nullptr || IsCloser(*distance, best.distance)))
      best = {candidate.object, side, *distance};
  }
  return best;
}

Neighbour LabelOf(const zqAnnot& widget, const Candidates& candidates) {
  Neighbour best;
  for (const zqDirection side : {zqDirTop, zqDirBottom, zqDirLeft, zqDirRight}) {
    if ((LabelSides(widget.m_kind) & side) == 0) continue;
    const Neighbour found = GetClosestObject(widget.m_visRect, candidates, side);
    // A side without candidates reports 0, so asking for more than 0 keeps it from displacing a
    // find.
    if (best.object == nullptr || (found.distance > 0 && found.distance < best.distance)) best = found;
  }
  return best;
}

bool PlaceNearClosestObject(zqAnnot* annot, const Candidates& candidates) {
  const zqRect& place = annot->m_visRect;
  Neighbour near;
  if (annot->m_kind == zqAnnotText) {
    near.object = GetClosestObject(place, candidates);
  } else if (LabelSides(annot->m_kind) != zqDirNone) {
    near = LabelOf(*annot, candidates);
  }
  if (near.object == nullptr) return true;
  // A note has no side, so it goes before its object.
  const bool follows = near.side == zqDirTop || near.side == zqDirLeft;
  if (!(follows ? near.object->InsertAfter(annot) : near.object->InsertBefore(annot))) return false;
  // The new ancestors may not reach round what moved in, so their boxes grow, up to the root that
  // ends the walk.
  for (zqCSO* up = annot->Parent(); !up->IsOfType(zqAnyRoot); up = up->Parent()) {
    up->m_visRect.Enclose(place);
    up->VisOutline() += place;
  }
  return true;
}

}  // namespace

zqOrderAnnotations::zqOrderAnnotations(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeContainer;
  SetProcessingOption(zqOptionNoAnnotOrder);
}

bool zqOrderAnnotations::Process(zqCSO* region) {
  Candidates candidates;
  for (zqCSO* line : zqCollect(*region, zqTypeTextLine, zqBesideText))
    candidates.push_back({line, line->Edges()});
  for (zqCSO* object : zqCollect(*region, zqTypeAnnot, zqTypeArtifact | zqTypeTable)) {
    if (!Ping()) return SetError(zqStatusCancelled);
    auto* const annot = static_cast<zqAnnot*>(object);
    if (annot->m_kind == zqAnnotUnderline || annot->m_kind == zqAnnotStrikeOut) {
      if (!zqCSO::Delete(annot, true)) return false;
    } else {
      if (!PlaceNearClosestObject(annot, candidates)) return false;
      // Asked after the move, which may have changed its ancestors.
      if (annot->GetMy(zqBesideText) != nullptr) continue;
      const auto stands = [annot](const Candidate& other) { return other.object->Compare(*annot) < 0; };
      // The binary search needs candidates in tree order, and inserting here keeps it: lines A and
      // B with a field put after A become A, field, B.
      candidates.insert(std::partition_point(candidates.begin(), candidates.end(), stands),
                        {annot, annot->Edges()});
    }
  }
  return true;
}
