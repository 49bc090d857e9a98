/*
 * Keeps the links between the objects of one form page sound while the recognition stages change
 * it. Construction unlinks the cells from their neighbours; in between, the helpers find old
 * fields by their place, gather objects into field groups and take objects off the page. What is
 * taken off moves to a list in the shared state, so pointers to it hold until the destructor has
 * cleared the page's links to it.
 */
#include "ks/forms/recognize/rec_form_field.h"

#include <algorithm>

#include "model/forms/form_iter.h"

zqRecFormField::zqRecFormField(zqFormPage& page, bool matchFields, bool createFields)
    : zqOrderFormField(page), matchFields(matchFields), createFields(createFields) {
  // Walks from neighbour to neighbour must end, whatever a page file has said.
  for (zqFormCell* cell : zqFormObjects<zqFormCell>(page, zqFormFormCell)) {
    for (const zqHeading side : zqHeadings) cell->SetCellID(side, nullptr, zqBorderNone);
  }
}

// The discarded objects are members and die only after this body, so a link to one can still be
// followed here to ask whether it is on the page.
zqRecFormField::~zqRecFormField() {
  const auto isGone = [this](const zqFormObject* object) {
    return object != nullptr && !page.HasDesc(*object, zqFormNode::kAnyDepth);
  };
  for (zqEnclosure* box : zqFormObjects<zqEnclosure>(page, zqFormEnclosure)) {
    if (isGone(box->m_field)) box->m_field = nullptr;
  }
  for (zqFormCell* cell : zqFormObjects<zqFormCell>(page, zqFormFormCell)) {
    if (isGone(cell->m_owner)) cell->m_owner = nullptr;
    for (const zqHeading side : zqHeadings) {
      if (isGone(cell->CellID(side))) cell->SetCellID(side, nullptr, zqBorderNone);
    }
  }
}

const zqFormIndex& zqRecFormField::LinesAndTexts() {
  if (!stageCache.linesAndTexts) stageCache.linesAndTexts.emplace(*this, zqFormOrthLine | zqFormStaticText);
  return *stageCache.linesAndTexts;
}

zqFormGroup* FieldGroupOf(const zqFormObject& object) {
  return static_cast<zqFormGroup*>(object.ParNodeOfType(zqFormFieldGrp));
}

void AddLogicalGroup(zqFormObject& first, zqFormObject& second) {
  if (first.Parent() == nullptr) return;
  zqFormGroup* group = FieldGroupOf(first);
  if (group == nullptr) {
    group = new zqFormGroup(zqFormFieldGrp);
    // The new group takes its place while first still marks it; only then does first move inside.
    first.InsertBefore(*group);
    group->Append(first);
  }
  group->Append(second);
  // First is enclosed even in an existing group, as its rectangle may have changed since it
  // joined.
  group->m_rect.Enclose(first.m_rect);
  group->m_rect.Enclose(second.m_rect);
}

zqFormObject* GetDescendentOfType(zqFormObject& object, uint32_t kinds) {
  return object.IsOfType(kinds) ? &object : static_cast<zqFormObject*>(object.FirstNodeOfType(kinds));
}

zqFormField* LocateObject(zqRecFormField& rec, const zqRect& area, bool areaCovers, int32_t percent) {
  auto& oldFields = rec.stageCache.oldFields;
  if (!oldFields) {
    oldFields = zqFormObjects<zqFormField>(rec.page, zqFormFields);
    std::erase_if(*oldFields, [](const zqFormField* field) { return field->m_permitted; });
  }
  zqFormField* best = nullptr;
  int32_t most = 0;
  for (zqFormField* field : *oldFields) {
    int32_t share = 0;
    const bool there = areaCovers ? area.Contains(field->m_rect, percent, &share)
                                  : field->m_rect.Contains(area, percent, &share);
    // On a tie the earlier field stays, and a share of 0 never wins.
    if (there && share > most) best = field, most = share;
  }
  return best;
}

zqFormField* LocateObject(zqRecFormField& rec, const zqFormObject& box) {
  if (!rec.matchFields) return nullptr;
  const auto* const cell = dynamic_cast<const zqFormCell*>(&box);
  if (cell == nullptr || !cell->IsFillInLine()) return LocateObject(rec, box.m_rect, true);
  // Nothing says how high a field on a line is.
  zqRect area = box.m_rect;
  area.top -= rec.Inch(8);
  // The field need cover only 2 * 75 / 3 = 50 per cent of the raised area, so a low one still
  // matches.
  return LocateObject(rec, area, false, 2 * kSamePlace / 3);
}

void DeleteCell(zqRecFormField& rec, zqFormCell& cell) {
  for (const zqOrthLine* line : cell.m_lines) {
    const auto cells = rec.lineCells.find(line);
    if (cells == rec.lineCells.end()) continue;
    // The cell leaves the line's list first, so the loop below meets only the others.
    std::erase(cells->second, &cell);
    for (zqFormCell* other : cells->second) {
      for (const zqHeading side : zqHeadings) {
        if (other->CellID(side) == &cell) other->SetCellID(side, nullptr, zqBorderNone);
      }
    }
  }
  cell.Remove();
  rec.discarded.emplace_back(&cell);
}

void Discard(zqRecFormField& rec, zqFormObject& object) {
  for (zqFormObject* mark : zqFormObjects(object, zqFormMarks)) rec.page.Append(*mark);
  // Cells go one by one, since lineCells and their neighbours would otherwise still point to them.
  // What then remains inside leaves with the object.
  for (zqFormCell* cell : zqFormObjects<zqFormCell>(object, zqFormFormCell)) DeleteCell(rec, *cell);
  object.Remove();
  rec.discarded.emplace_back(&object);
}
