#include "ks/forms/tagging/find_line_items.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "foundation/histogram.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "model/artifact.h"
#include "model/form_containers.h"
#include "model/text_line.h"

namespace {

/// A text line, the artifact around one, or a widget.
struct Item {
  zqCSO* object;
  std::optional<zqItemID> id{};  ///< when the text is nothing else
  int32_t baseline = 0;

  const zqRect& Rect() const { return object->m_visRect; }
  bool IsWidget() const { return object->IsOfType(zqTypeAnnot); }
};
using Items = std::vector<Item>;

/// The texts from the top, and the column in which most IDs stand; that is empty without any.
Items BuildTextList(zqCSO& section, zqSegm& idRange) {
  Items texts;
  zqHistogram ids;
  for (zqCSO* line : zqCollect(section, zqTypeTextLine, zqTypeTable)) {
    Item& text = texts.emplace_back(Item{line->Parent()->IsOfType(zqTypeArtifact) ? line->Parent() : line,
                                         zqAnalyzeForm::IsValidID(*line),
                                         zqClampCoord(static_cast<zqTextLine*>(line)->BaseLine(true) + 0.5)});
    if (text.id && !text.id->whole) text.id.reset();
    if (text.id) ids += line->m_visRect.XProj();
  }
  std::ranges::stable_sort(texts, {}, &Item::baseline);
  idRange = ids.RangeOfMax(&idRange) > 0 ? zqSegm(idRange.start - kRowTolerance, idRange.end + kRowTolerance)
                                         : zqSegm();
  return texts;
}

/// Pulls the baselines onto a grid that is counted from the nearest ID of the column.
void MakeGridOfTextList(Items& texts, const zqSegm& idRange) {
  constexpr int32_t kPitch = 2 * kRowTolerance + 1;
  const auto steps = [](int32_t distance) { return kPitch * ((distance + kRowTolerance) / kPitch); };
  const auto isAnchor = [&](const Item& text) {
    return text.id && segm::Overlap(idRange, text.Rect().XProj());
  };
  const Item* above = nullptr;
  auto below = std::ranges::find_if(texts, isAnchor);
  for (auto text = texts.begin(); text != texts.end(); ++text) {
    if (text == below) {
      above = &*text;
      below = std::find_if(text + 1, texts.end(), isAnchor);
      continue;
    }
    const int32_t down = above != nullptr ? steps(text->baseline - above->baseline) : INT32_MAX;
    const int32_t up = below != texts.end() ? steps(below->baseline - text->baseline) : INT32_MAX;
    if (up < down)
      text->baseline = below->baseline - up;
    else if (above != nullptr)
      text->baseline = above->baseline + down;
  }
}

/// Each reaches into the middle third of the other.
bool IsInRow(const zqRect& widget, const zqRect& row) {
  const auto reaches = [](const zqRect& a, const zqRect& b) {
    return a.top < b.bottom - b.Height() / 3 && b.top + b.Height() / 3 < a.bottom;
  };
  return reaches(widget, row) && reaches(row, widget);
}

bool MakeArtifactOf(Item& repeated) {
  zqArtifact* const artifact =
      zqPlace(std::make_unique<zqArtifact>("Artifact", true), *repeated.object, &zqCSO::InsertBefore);
  if (artifact == nullptr || !artifact->Append(repeated.object)) return false;
  artifact->m_kind = zqArtLayout;
  artifact->SetModified(true);
  artifact->CalculateBounds(false, zqDefaultShift);
  repeated.object = artifact;
  return true;
}

bool CreateLineItems(Items& row) {
  const auto isID = [](const Item& item) { return item.id.has_value(); };
  for (auto first = std::ranges::find_if(row, isID), end = first; first != row.end();
       first = std::find_if(end, row.end(), isID)) {
    end = std::find_if(first + 1, row.end(), [](const Item& item) { return item.id || item.IsWidget(); });
    if (end == first + 1 || end == row.end() || !end->id || !zqAnalyzeForm::IDsMatch(*first->id, *end->id))
      continue;
    if (!MakeArtifactOf(*end)) return false;
    const auto widgets = end + 1;
    end = std::find_if(widgets, row.end(), [](const Item& item) { return !item.IsWidget(); });
    if (end == widgets) continue;
    zqField* const field = zqPlace(std::make_unique<zqField>(), *first->object, &zqCSO::InsertBefore);
    if (field == nullptr ||
        !std::all_of(first, end, [&](const Item& item) { return field->Append(item.object); }))
      return false;
    field->CalculateBounds(false, zqDefaultShift);
    field->SetTempBool(true, kFieldIsNew);
  }
  return true;
}

bool FindInRow(Items row, const std::vector<zqCSO*>& widgets) {
  zqRect extent;
  for (const Item& text : row) extent.Enclose(text.Rect());
  const auto ids = std::ranges::count_if(row, [](const Item& text) { return text.id.has_value(); });
  const auto texts = std::ssize(row);
  for (zqCSO* widget : widgets) {
    if (IsInRow(widget->m_visRect, extent)) row.push_back({widget});
  }
  std::ranges::stable_sort(row, {}, [](const Item& item) { return item.Rect().left; });
  return ids < 2 || ids == texts || std::ssize(row) == texts || CreateLineItems(row);
}

bool ComesAfter(const zqRect& a, const zqRect& b) {
  const int64_t down = int64_t{a.Center().y} - b.Center().y, right = int64_t{a.left} - b.left;
  if (std::abs(down) > kRowTolerance) return down > 0;
  return std::abs(right) > kRowTolerance || down == 0 ? right > 0 : down > 0;
}

/// What stands left of all line items comes first, and what stands right of them last.
bool OrderLineItems(zqCSO& section) {
  zqRect items;
  for (const zqCSO* field : zqCollect(section, zqTypeField)) {
    if (field->TempBool(kFieldIsNew)) items.Enclose(field->m_visRect);
  }
  std::array<std::vector<zqCSO*>, 3> columns;
  for (zqCSO* kid = section.FirstKid(); kid != nullptr; kid = kid->Next()) {
    const zqRect& r = kid->m_visRect;
    columns[!items.IsValid() ? 1 : r.right < items.left ? 0 : r.left > items.right ? 2 : 1].push_back(kid);
  }
  for (std::vector<zqCSO*>& kids : columns) {
    // No true order, so the result depends on this very scan.
    for (auto kid = kids.begin(); kid != kids.end(); ++kid) {
      for (auto other = kid + 1; other != kids.end(); ++other) {
        if (ComesAfter((*kid)->m_visRect, (*other)->m_visRect)) std::iter_swap(kid, other);
      }
      if (!section.Append(*kid)) return false;
    }
  }
  return true;
}

}  // namespace

zqFindLineItems::zqFindLineItems(uint32_t on, uint32_t except) : zqAnalyzeForm(on, except) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeField;
}

bool zqFindLineItems::Initialize(zqCSO* root) {
  ForgetNewFields(*root);
  return true;
}

bool zqFindLineItems::Process(zqCSO* section) {
  zqSegm idRange;
  Items texts = BuildTextList(*section, idRange);
  if (idRange.start == idRange.end) return true;
  MakeGridOfTextList(texts, idRange);
  const std::vector<zqCSO*> widgets = zqCollect(*section, zqTypeAnnot, zqTypeTable);
  for (auto first = texts.begin(), end = first; first != texts.end(); first = end) {
    end =
        std::find_if(first, texts.end(), [&](const Item& text) { return text.baseline != first->baseline; });
    if (!FindInRow({first, end}, widgets)) return SetError(zqStatusNoMemory);
  }
  return OrderLineItems(*section) || SetError(zqStatusNoMemory);
}
