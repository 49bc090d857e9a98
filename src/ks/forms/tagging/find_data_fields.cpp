/*
 * Joins form widgets and their labels in fields, section by section. PairWithLabel first gives a
 * widget the nearest fitting text, in a new field or in one made during this run. Only when the
 * whole section is paired does GrowField take loose texts and widgets into the new fields, since
 * it could otherwise take the label of a widget still to come. The flag kFieldIsNew tells both
 * steps which fields they may change, so Initialize has to clear it beforehand.
 */
#include "ks/forms/tagging/find_data_fields.h"

#include <algorithm>
#include <cstdlib>
#include <map>

#include "foundation/onedset.h"
#include "ks/cleanup/ruling_lines/rect_relations.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "ks/forms/order/form_layout.h"
#include "ks/forms/tagging/analyze_form.h"
#include "model/annot.h"
#include "model/form_containers.h"

namespace {

bool ComesFirst(zqDirection side) { return side == zqDirTop || side == zqDirLeft; }

/// The place of the rule in an area on this side of a field that is nearest to the field, and crosses more
/// than so many per cent of the area.
std::optional<int32_t> FindLine(zqCSO& page, const zqRect& area, zqDirection side, int64_t percent) {
  const bool horizontal = IsTopOrBottom(side);
  // Pieces at the same position are added up, so that a broken rule can count like a whole one.
  // Only the part inside the area is measured.
  std::map<int32_t, OneDSet> rules;
  for (const zqCSO* line :
       zqCollect(page, horizontal ? zqTypeHorizontalLine : zqTypeVerticalLine, zqTypeTable)) {
    zqRect r;
    if (zqRect::Intersection(line->m_visRect, area, r))
      rules[horizontal ? r.Center().y : r.Center().x] += ExtentAlong(r, horizontal);
  }
  std::optional<int32_t> found;
  // Positions come in ascending order: above or to the left of the field the last one that
  // qualifies is the nearest, otherwise the first.
  for (const auto& [position, pieces] : rules) {
    if (int64_t{100} * pieces.SumLength() > percent * LengthAlong(area, horizontal) &&
        (!found || ComesFirst(side)))
      found = position;
  }
  return found;
}

/// The nearest upright text on a side, if the gap is under a quarter of that text's extent.
zqCSO* FindClosestText(zqCSO& section, zqDirection side, const zqRect& widget) {
  const bool stacked = IsTopOrBottom(side);
  zqCSO* closest = nullptr;
  int64_t least = 0;
  for (zqCSO* line : zqCollect(section, zqTypeTextLine, zqTypeTable | zqTypeArtifact)) {
    if (line->Orientation(false) != zqOrientUpright || OverlapAlong(line->m_visRect, widget, stacked) < 0)
      continue;
    const zqSegm w = ExtentAcross(widget, stacked), text = ExtentAcross(line->m_visRect, stacked);
    const int64_t distance =
        std::abs(ComesFirst(side) ? int64_t{w.start} - text.end : int64_t{w.end} - text.start);
    if (closest == nullptr || distance < least) closest = line, least = distance;
  }
  // A label 400 wide must thus be less than 100 from a widget beside it, and one 120 high less
  // than 30 from a widget below it.
  return closest != nullptr && 4 * least < LengthAcross(closest->m_visRect, stacked) ? closest : nullptr;
}

/// False only when the tree refuses.
bool PairWithLabel(zqCSO& section, zqCSO& page, zqAnnot& widget) {
  constexpr int64_t kParting = 10;  // percent that a rule must cross to part the two
  const bool button = widget.m_kind >= zqAnnotPushButton && widget.m_kind <= zqAnnotRadioButton;
  // Buttons look for their label on the right, text fields above and then on the left. Other kinds
  // have no side to search and start no field.
  const uint32_t sides = button                              ? zqDirRight
                         : widget.m_kind == zqAnnotTextField ? zqDirTop | zqDirLeft
                                                             : zqDirNone;
  for (const zqDirection side : {zqDirTop, zqDirBottom, zqDirLeft, zqDirRight}) {
    zqCSO* const label = (sides & side) != 0 ? FindClosestText(section, side, widget.m_visRect) : nullptr;
    if (label == nullptr) continue;
    // The common area is shrunk by the tolerance, so that rules along its edge do not part the
    // two. If nothing valid remains, this side gives no pair.
    const zqRect both = Inflated(Enclosing(widget.m_visRect, label->m_visRect), 0, -kRowTolerance);
    if (!both.IsValid() || (!button && FindLine(page, both, side, kParting))) continue;

    auto* field = dynamic_cast<zqField*>(label->Parent());
    if (field != nullptr) {
      // Several widgets can share a label if it is on the same side of each. A field from before
      // this run is left alone, and the next side is tried.
      if (field->m_labelSide != side || !field->TempBool(kFieldIsNew)) continue;
      if (!field->Append(&widget)) return false;
    } else {
      // The field is placed while the widget still marks the spot, and only then takes it in.
      field = zqPlace(std::make_unique<zqField>(), widget, &zqCSO::InsertBefore);
      if (field == nullptr || !field->Append(&widget) ||
          !(ComesFirst(side) ? field->Prepend(label) : field->Append(label)))
        return false;
      field->m_labelSide = side;
      field->SetTempBool(true, kFieldIsNew);
    }
    field->CalculateBounds(false, zqDefaultShift);
    break;
  }
  return true;
}

/// How far a field may grow to the left or the right: to a rule; and in a row of labels and widgets to the
/// next widget on its label's side, and the next text on the other.
int32_t AdjustRectLimits(zqCSO& section, zqCSO& page, const zqField& field, zqDirection side) {
  const zqRect& r = field.m_visRect;
  const bool left = side == zqDirLeft;
  zqRect area(r.top + kRowTolerance, r.bottom - kRowTolerance, left ? page.m_visRect.left : r.right,
              left ? r.left : page.m_visRect.right);
  int32_t& limit = left ? area.left : area.right;
  if (!IsTopOrBottom(field.m_labelSide)) {
    for (const zqCSO* object :
         zqCollect(section, field.m_labelSide == side ? zqTypeAnnot : zqTypeTextLine, zqTypeTable)) {
      // The limit is a side of the area itself, so each hit narrows the area and the nearest
      // object decides in the end.
      if (RectsOverlap(object->m_visRect, area))
        limit = left ? object->m_visRect.right : object->m_visRect.left;
    }
  }
  // A fuller rule wins over a nearer one: one across 95 percent of the height is taken even if one
  // across 60 percent lies closer to the field.
  for (const int64_t percent : {90, 70, 50}) {
    if (const std::optional<int32_t> rule = FindLine(page, area, side, percent)) return *rule;
  }
  return limit;
}

/// The field's texts, or its widgets, stand together; they are put in order from the left.
bool SortKidsOfType(zqField& field, uint32_t kind) {
  for (zqCSO* place = field.FirstDescendentOfType(kind); place != nullptr && place->IsOfType(kind);) {
    zqCSO* leftmost = place;
    for (zqCSO* other = place->Next(); other != nullptr && other->IsOfType(kind); other = other->Next()) {
      if (other->m_visRect.Center().x < leftmost->m_visRect.Center().x) leftmost = other;
    }
    // The place stays until it is itself the leftmost of what is left: centres 30, 10, 20 become
    // 10, 30, 20 and then 10, 20, 30 before it moves on.
    if (leftmost == place) {
      place = place->Next();
    } else if (!place->InsertBefore(leftmost)) {
      return false;
    }
  }
  return true;
}

bool GrowField(zqCSO& section, zqCSO& page, zqField& field) {
  const zqRect band(field.m_visRect.top - kRowTolerance, field.m_visRect.bottom + kRowTolerance,
                    AdjustRectLimits(section, page, field, zqDirLeft),
                    AdjustRectLimits(section, page, field, zqDirRight));
  bool grown = false;
  for (const uint32_t kind : {zqTypeTextLine, zqTypeAnnot}) {
    for (zqCSO* object : zqCollect(page, kind, zqTypeTable | zqTypeArtifact)) {
      // Only what hangs directly in a section is free, so an object that one field has taken is
      // passed over by the next.
      if (!object->Parent()->IsOfType(zqTypeSection) || !band.Contains(object->m_visRect, 100)) continue;
      // New members go behind the last of their kind, because SortKidsOfType stops at the first
      // kid of another kind.
      zqCSO* const last = field.LastDescendentOfType(kind);
      if (!(last != nullptr ? last->InsertAfter(object) : field.Append(object))) return false;
      grown = true;
    }
  }
  if (!grown) return true;
  field.CalculateBounds(false, zqDefaultShift);
  return SortKidsOfType(field, zqTypeTextLine) && SortKidsOfType(field, zqTypeAnnot);
}

}  // namespace

zqFindDataFields::zqFindDataFields(uint32_t on, uint32_t except) : zqKS(on, except) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeField;
}

bool zqFindDataFields::Initialize(zqCSO* root) {
  ForgetNewFields(*root);
  return true;
}

bool zqFindDataFields::Process(zqCSO* section) {
  zqCSO* const page = section->GetMy(zqTypePage);
  if (page == nullptr) return SetError(zqStatusNoObject);
  // The list is complete before the tree changes, so moving widgets into fields does not disturb
  // the loop.
  for (zqCSO* widget : zqCollect(*section, zqTypeAnnot, zqTypeTable)) {
    if (!PairWithLabel(*section, *page, static_cast<zqAnnot&>(*widget))) return SetError(zqStatusNoMemory);
  }
  for (zqCSO* field : zqCollect(*section, zqTypeField)) {
    if (field->TempBool(kFieldIsNew) && !GrowField(*section, *page, static_cast<zqField&>(*field)))
      return SetError(zqStatusNoMemory);
  }
  return true;
}
