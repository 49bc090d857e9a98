#include "ks/forms/tagging/place_fields.h"

#include <algorithm>
#include <map>
#include <optional>
#include <utility>

#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/forms/recognize/gather_form_data.h"
#include "ks/forms/tagging/cell_areas.h"
#include "model/annot.h"
#include "model/forms/form_object.h"
#include "model/text_run.h"
#include "run/session.h"

namespace {

/// Where an element goes.
struct Place {
  zqCSO* at = nullptr;
  bool (zqCSO::*how)(zqCSO*) = nullptr;
};

/// Marked content can hold no element, and one inside an element that is read by its own text would not be
/// heard.
bool HidesElements(zqCSO& object) {
  if (object.m_nodeKind == VylNodeInline) return true;
  if (!object.IsOfType(zqAnyContainer)) return false;
  const auto& container = static_cast<const zqContainer&>(object);
  return container.HasDirectKey(zqKeyActualText) || container.HasDirectKey(zqKeyAlternateText) ||
         zqIsTagged(object, "Form") || zqIsTagged(object, "Link") || zqIsTagged(object, "Formula");
}

bool IsBlank(const zqCSO& run) { return Trimmed(WideTextOf(run)).length() == 0; }

/// The run with the blanks behind it, or the outermost object around it that can hold no field.
zqCSO* PlaceableAt(zqCSO& run, bool end) {
  zqCSO* at = &run;
  while (end && at->Next() != nullptr && at->Next()->IsOfType(zqTypeTextRun) && IsBlank(*at->Next()))
    at = at->Next();
  for (zqCSO* up = run.Parent(); up != nullptr && !up->IsOfType(zqAnyRoot); up = up->Parent()) {
    if (HidesElements(*up)) at = up;
  }
  return at;
}

/// Whether a listener is told of it.
bool IsRead(const zqCSO& run) {
  bool tagged = false;
  for (const zqCSO* up = run.Parent(); up != nullptr; up = up->Parent()) {
    if (up->IsOfType(zqTypeArtifact) || up->m_nodeKind == VylNodePlaceholder) return false;
    tagged |= up->m_nodeKind == VylNodeStruct && !up->IsOfType(zqAnyRoot);
  }
  return tagged;
}

using Runs = std::vector<zqTextRun*>;

Runs ReadRuns(zqCSO& root) {
  Runs runs = zqRunsOf(root);
  std::erase_if(runs, [](const zqTextRun* run) { return IsBlank(*run) || !IsRead(*run); });
  return runs;
}

/// The first or the last run of a label, or the one that it is a part of.
zqTextRun* RunOf(const zqRect& label, const Runs& runs, bool last) {
  constexpr int32_t kInLabel = 65;  // percent
  zqTextRun *found = nullptr, *around = nullptr;
  for (zqTextRun* run : runs) {
    if (label.Contains(run->m_visRect, kInLabel)) {
      if (found == nullptr || last) found = run;
    } else if (run->m_visRect.Contains(label, kInLabel)) {
      around = run;
    }
  }
  return found != nullptr ? found : around;
}

/// How a text stands to a field, as the text is read.
struct Relation {
  enum Side {
    kLeft,
    kRight,
    kAbove,
    kBelow,
    kBefore,
    kBehind
  } side;  ///< the last two: neither in its row nor column
  int64_t distance;

  bool Follows() const { return side == kLeft || side == kAbove || side == kBefore; }
};

Relation RelationOf(const zqEdges& edges, const zqRect& text, const zqRect& field) {
  const int64_t above = int64_t{edges.Before(field)} - edges.After(text),
                below = int64_t{edges.Before(text)} - edges.After(field),
                left = int64_t{edges.Start(field)} - edges.End(text),
                right = int64_t{edges.Start(text)} - edges.End(field);
  const int64_t lower = std::min(edges.Block(text), edges.Block(field));
  if (-2 * std::max(above, below) > lower) {
    const bool begins = edges.Center(text) < edges.Center(field);
    return {begins ? Relation::kLeft : Relation::kRight, std::max<int64_t>(begins ? left : right, 0)};
  }
  const bool begins = edges.Middle(text) < edges.Middle(field), inColumn = left < 0 && right < 0;
  return {begins ? (inColumn ? Relation::kAbove : Relation::kBefore)
                 : (inColumn ? Relation::kBelow : Relation::kBehind),
          std::max<int64_t>(begins ? above : below, 0)};
}

/// Who is likelier to be read with a field comes first: the text in front of it, or the word behind a box;
/// then what stands over it.
auto RankOf(const Relation& relation, bool button) {
  constexpr int32_t kRanks[2][6] = {{0, 2, 1, 3, 4, 5}, {1, 0, 2, 3, 4, 5}};  // by side
  return std::pair(kRanks[button][relation.side], relation.distance);
}

/// Finds the places of a page's fields, one after the other in their order.
class Places {
 public:
  explicit Places(zqCSO& page) : m_page(page), m_runs(ReadRuns(page)), m_cells(CellAreas(page)) {}

  /// Hangs the element of the field into the page.
  bool Add(const zqFormField& field, zqCSO& element) {
    const zqPoint middle = field.m_rect.Center();
    const auto cell =
        std::ranges::find_if(m_cells, [&](const zqCellArea& c) { return c.area.IsPointIn(middle); });
    if (cell == m_cells.end()) return AddBeside(field, m_runs, element) || m_page.Append(&element);
    return AddBeside(field, ReadRuns(*cell->cell), element) || cell->cell->Append(&element);
  }

 private:
  bool AddBeside(const zqFormField& field, const Runs& runs, zqCSO& element) {
    const auto* const label = static_cast<const zqStaticText*>(field.SibNodeOfType(zqFormStaticText));
    zqTextRun* run = nullptr;
    bool follows = true;
    if (label != nullptr) {
      const zqRect& r = label->m_fullRect;
      follows = RelationOf(m_page.Edges(), r, field.m_rect).Follows();
      run = RunOf(r, runs, follows);
    }
    const bool button = field.IsOfType(zqFormToggles);
    std::optional<Relation> nearest;
    for (zqTextRun* other : run != nullptr ? Runs() : runs) {
      const Relation relation = RelationOf(other->Edges(), other->m_visRect, field.m_rect);
      if (!nearest || RankOf(relation, button) < RankOf(*nearest, button)) nearest = relation, run = other;
    }
    if (nearest) follows = nearest->Follows();
    if (run == nullptr) return false;
    zqCSO* at = PlaceableAt(*run, follows);
    if (!follows) return at->InsertBefore(&element);
    zqCSO*& last = m_last[at];  // behind the fields that came before
    if (last == nullptr) last = at;
    if (!last->InsertAfter(&element)) return false;
    last = &element;
    return true;
  }

  zqCSO& m_page;
  const Runs m_runs;
  const std::vector<zqCellArea> m_cells;
  std::map<const zqCSO*, zqCSO*> m_last;  ///< of the fields that follow an object
};

}  // namespace

bool zqTagFormFields::Process(zqCSO* page) {
  const zqFormPage* const formPage = zqGatherFormData::FormPage();
  if (m_session == nullptr || formPage == nullptr || (m_session->m_process.m_status & zqStateTagged) == 0)
    return true;
  std::map<uint32_t, zqCSO*> widgets;
  for (zqCSO* annot : zqCollect(*page, zqTypeAnnot))
    widgets.emplace(static_cast<zqAnnot*>(annot)->m_objectNumber, annot);
  Places places(*page);
  for (zqFormField* field : FieldsToTag(*formPage)) {
    std::unique_ptr<zqContainer> form = zqNewContainer("Form");
    if (!places.Add(*field, *form)) return false;
    field->m_element = form.release();
    field->m_element->SetRect(field->m_rect, zqPathBoth);
    field->m_element->SetDirectKey(zqKeyAlternateText, field->m_wdesc, true);
    const auto widget = widgets.find(field->m_source);
    if (field->m_source != 0 && widget != widgets.end() && !field->m_element->Append(widget->second))
      return false;
  }
  return true;
}
