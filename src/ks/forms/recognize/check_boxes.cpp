#include <algorithm>

#include "ks/common/geometry.h"
#include "ks/forms/recognize/toggles.h"
#include "model/forms/form_iter.h"

namespace {

/// Whether a text stands close beside the box, at its height, and is neither much smaller nor much larger: a
/// point between figures can be square, too.
bool IsLabelOf(const zqRecFormField& rec, const zqRect& text, const zqRect& box) {
  const int32_t slack = rec.Inch(64);
  const bool level =
      text.bottom >= 2 * (box.top / 3) + box.bottom / 3 && text.top <= box.top / 3 + 2 * (box.bottom / 3);
  const bool beside = text.left + slack >= box.right || text.right - slack <= box.left;
  const int32_t gap = text.Center().x > box.Center().x ? text.left - box.right : box.left - text.right;
  const bool alike = 2 * box.Height() <= 5 * text.Height() && text.Height() <= 2 * box.Height();
  return level && beside && alike && 2 * gap < 3 * box.Height();
}

/// A box that is wider than high is rather one for a letter or two, unless an answer follows it.
bool HasLabel(zqRecFormField& rec, const zqRect& box) {
  if (10 * box.Height() < 9 * box.Width()) return HasAnswerBehind(rec, box);
  return std::ranges::any_of(
      rec.LinesAndTexts().Near(Inflated(box, 2 * box.Height(), 2)), [&](const zqFormObject* object) {
        return object->IsOfType(zqFormStaticText) && IsLabelOf(rec, object->m_rect, box);
      });
}

bool IsEmptyCheckBox(const zqRecFormField& rec, const zqFormObject& box, const zqFormIndex& objects,
                     const std::vector<zqFormObject*>& made) {
  const zqRect inside = Inflated(box.m_rect, -rec.Inch(64), -rec.Inch(64));
  const auto isInside = [&](const zqFormObject* object) {
    return object != &box && RectsOverlap(object->m_rect, inside);
  };
  return std::ranges::none_of(objects.Near(inside), isInside) && std::ranges::none_of(made, isInside);
}

/// Whether a box is all that there is in a cell of a table.
bool HasCellToItself(const zqFormObject& box, const zqFormIndex& cells) {
  return std::ranges::any_of(cells.Near(box.m_rect), [&](const zqFormObject* object) {
    const auto& cell = *static_cast<const zqFormCell*>(object);
    return &cell != &box && cell.m_text.length() == 0 && cell.StandsBetweenLines() &&
           cell.m_rect.Area() > box.m_rect.Area() && cell.m_rect.Contains(box.m_rect, 100);
  });
}

}  // namespace

bool HasAnswerBehind(zqRecFormField& rec, const zqRect& box) {
  return std::ranges::any_of(
      rec.LinesAndTexts().Near(Inflated(box, 2 * box.Height(), 2)), [&](const zqFormObject* object) {
        return object->IsOfType(zqFormStaticText) && object->m_rect.Center().x > box.right &&
               static_cast<const zqStaticText*>(object)->m_wtext.length() > 1 &&
               IsLabelOf(rec, object->m_rect, box);
      });
}

void CreateCheckBoxes(zqRecFormField& rec) {
  const zqFormIndex objects(rec, zqFormFields | zqFormMarks);
  const zqFormIndex cells(rec, zqFormFormCell);
  std::vector<zqFormObject*> made;
  const auto isDrawnLikeOne = [&](const zqRect& box) {
    const int32_t slack = rec.Inch(64);
    return std::ranges::any_of(made, [&](const zqFormObject* other) {
      return std::abs(other->m_rect.Width() - box.Width()) <= slack &&
             std::abs(other->m_rect.Height() - box.Height()) <= slack;
    });
  };
  // Where boxes stand in the columns of a table, the answers stand above these, and only their look tells
  // what they are.
  for (const bool labelled : {true, false}) {
    for (zqFormObject* box : zqFormObjects(rec.page, zqFormBoxes)) {
      const auto* const cell = dynamic_cast<const zqFormCell*>(box);
      const auto* const drawn = dynamic_cast<const zqEnclosure*>(box);
      const bool free =
          cell != nullptr ? cell->m_boxBorder != 0 && cell->m_owner == nullptr : drawn->m_field == nullptr;
      if (!free || FieldGroupOf(*box) != nullptr) continue;

      zqFormField* field = LocateObject(rec, *box);
      if (field == nullptr) {
        const int32_t border = cell != nullptr ? cell->m_boxBorder : drawn->m_thickness;
        const zqRect outside = cell != nullptr ? Inflated(box->m_rect, border, border) : box->m_rect;
        if (!rec.createFields || !IsEmptyCheckBox(rec, *box, objects, made) ||
            !(labelled ? HasLabel(rec, box->m_rect)
                       : isDrawnLikeOne(outside) || HasCellToItself(*box, cells)))
          continue;
        auto& toggle = SetFormField<zqToggleField>(rec, zqFormToggleBtn, zqRecToggle, outside);
        toggle.m_shape = cell != nullptr ? zqBoxSquare : drawn->m_shape;
        toggle.m_border = border;
        made.push_back(field = &toggle);
      }
      if (field->IsOfType(zqFormToggles)) AddLogicalGroup(*field, *box);
    }
  }
}
