#include "ks/forms/tagging/place_fields.h"

#include <algorithm>
#include <unordered_map>

#include "ks/common/tree_tools.h"
#include "model/annot.h"
#include "model/forms/form_object.h"

namespace {

/// How a field lies to an object, in the direction in which that is read.
struct Relation {
  bool follows = true;
  uint32_t distance = 0;  ///< an overlap of one axis alone counts as very far
};

Relation FieldFollows(const zqRect& object, const zqEdges& edges, const zqRect& field) {
  struct Axis {
    bool follows, shared;
    int64_t gap;
  };
  const auto compare = [](int64_t objectFrom, int64_t objectTo, int64_t from, int64_t to) {
    const int64_t past = objectTo - from, shortOf = to - objectFrom, overlap = std::min(past, shortOf);
    const bool follows = objectFrom < from;
    return Axis{follows, overlap > 0 && 100 * overlap > 95 * std::min(objectTo - objectFrom, to - from),
                follows ? -past : -shortOf};
  };
  const Axis lines =
      compare(edges.Before(object), edges.After(object), edges.Before(field), edges.After(field));
  const Axis along = compare(edges.Start(object), edges.End(object), edges.Start(field), edges.End(field));
  if (lines.shared && along.shared) return {};
  const Axis& axis = lines.shared || (!along.shared && lines.gap < along.gap) ? along : lines;
  return {axis.follows, static_cast<uint32_t>(axis.gap)};
}

/// Where a container goes.
struct Place {
  zqCSO* at = nullptr;
  bool (zqCSO::*how)(zqCSO*) = nullptr;
};

Place Beside(zqCSO* anchor, const Relation& relation) {
  return {anchor, relation.follows ? &zqCSO::InsertAfter : &zqCSO::InsertBefore};
}

/// The text runs that a container may stand beside.
using Anchors = std::vector<std::pair<zqCSO*, zqEdges>>;

Anchors AnchorsBelow(zqCSO& root) {
  Anchors anchors;
  for (zqCSO* run : zqCollect(root, zqTypeTextRun)) {
    if (!IsInMarkedContent(*run)) anchors.emplace_back(run, run->Edges());
  }
  return anchors;
}

Place FindByClosestObj(const zqRect& field, const Anchors& anchors) {
  Place best;
  uint32_t least = 0;
  for (const auto& [run, edges] : anchors) {
    const Relation relation = FieldFollows(run->m_visRect, edges, field);
    if (best.at == nullptr || relation.distance < least)
      best = Beside(run, relation), least = relation.distance;
    if (least == 0) break;
  }
  return best;
}

Place FindByClosestCell(const zqRect& field, const std::vector<zqCSO*>& cells) {
  constexpr int32_t kInField = 75;  // percent of the cell
  const auto cell =
      std::ranges::find_if(cells, [&](const zqCSO* c) { return field.Contains(c->m_visRect, kInField); });
  if (cell == cells.end()) return {};
  const Place inside = FindByClosestObj(field, AnchorsBelow(**cell));
  return inside.at != nullptr ? inside : Place{*cell, &zqCSO::Append};
}

using ByNumber = std::unordered_map<uint32_t, zqCSO*>;

Place FindByDescription(const zqFormField& field, const ByNumber& lines) {
  const auto* const label = static_cast<const zqFormObject*>(field.SibNodeOfType(zqFormStaticText));
  const auto line = label != nullptr ? lines.find(label->m_source) : lines.end();
  if (line == lines.end()) return {};
  return Beside(line->second, FieldFollows(line->second->m_visRect, line->second->Edges(), field.m_rect));
}

}  // namespace

bool IsInMarkedContent(const zqCSO& object) {
  const zqCSO* above = object.Parent();
  while (above != nullptr && above->m_nodeKind != VylNodeInline) above = above->Parent();
  return above != nullptr;
}

bool AddStructure(zqCSO& page, const std::vector<zqFormField*>& fields) {
  ByNumber lines, widgets;
  for (zqCSO* line : zqCollect(page, zqTypeTextLine)) lines.emplace(line->m_serial, line);
  for (zqCSO* annot : zqCollect(page, zqTypeAnnot))
    widgets.emplace(static_cast<zqAnnot*>(annot)->m_objectNumber, annot);
  lines.erase(0);
  widgets.erase(0);
  const std::vector<zqCSO*> cells = zqCollect(page, zqTypeTableCell);
  const Anchors anchors = AnchorsBelow(page);

  for (const zqFormField* field : fields) {
    Place place = field->IsOfType(zqFormFillInTbl) ? FindByClosestCell(field->m_rect, cells)
                                                   : FindByDescription(*field, lines);
    if (place.at == nullptr) place = FindByClosestObj(field->m_rect, anchors);
    if (place.at == nullptr) place = {&page, &zqCSO::Append};  // a page without text
    zqContainer* const form = zqPlace(zqNewContainer("Form"), *place.at, place.how);
    if (form == nullptr) return false;
    form->SetRect(field->m_rect, zqPathBoth);
    const auto widget = widgets.find(field->m_source);
    if (widget != widgets.end() && !form->Append(widget->second)) return false;
  }
  return true;
}
