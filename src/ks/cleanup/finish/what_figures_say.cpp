#include "ks/cleanup/finish/what_figures_say.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "ks/common/drawn_signs.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/diagram.h"
#include "model/form_xobj.h"
#include "model/graphic.h"
#include "model/text_run.h"
#include "pdfio/formula_text.h"

namespace {

constexpr int32_t kLetter = zqUnitsPerInch / 5;  // the largest sign that is drawn like one

/// Whether a shape encloses something.
bool IsClosed(const zqCSO& shape) {
  if (!shape.IsOfType(zqAnyPath) || shape.IsOfType(zqAnyRule | zqTypeRect)) return false;
  const auto& path = static_cast<const zqGraphic&>(shape);
  zqPathProfile edge;
  return GoesRoundItsBox(path) ||
         (!path.m_filled &&
          MakePathProfile(static_cast<int32_t>(path.m_data.size()), path.m_data.data(), false, edge) &&
          edge.subpaths == 1);
}

/// The head of an arrow, or a whole one: a triangle, with or without a shaft.
bool IsArrowhead(const zqGraphic& path, const zqPathProfile& edge) {
  const int32_t straight = edge.horizontal + edge.vertical;
  return path.m_filled && edge.curves == 0 && ShorterSide(path.m_visRect) <= kLetter &&
         (straight + edge.slanted == 3 || (straight == 5 && edge.slanted == 2));
}

/// Whether all that is drawn leads from one text to another: these are read in their order, and a picture
/// without a name tells no more. In a table an arrow is a value, and a triangle in a line of text may be a
/// key to press.
bool IsArrow(zqCSO& figure, const std::vector<const zqCSO*>& drawn) {
  std::vector<zqRect> heads, shafts;
  for (const zqCSO* leaf : drawn) {
    if (!leaf->IsOfType(zqAnyPath)) return false;
    const auto& path = static_cast<const zqGraphic&>(*leaf);
    zqPathProfile edge;
    if (MakePathProfile(static_cast<int32_t>(path.m_data.size()), path.m_data.data(), path.m_filled, edge) &&
        IsArrowhead(path, edge)) {
      heads.push_back(leaf->m_visRect);
    } else if (leaf->IsOfType(zqAnyRule) || (!path.m_filled && edge.subpaths == 0)) {
      shafts.push_back(leaf->m_visRect);
    } else {
      return false;
    }
  }
  const auto hasHead = [&](const zqRect& shaft) {
    return std::ranges::any_of(heads,
                               [&](const zqRect& head) { return RectsOverlap(Inflated(shaft, 2), head); });
  };
  const auto isLong = [](const zqRect& head) { return LongerSide(head) > 2 * ShorterSide(head); };
  return !heads.empty() && figure.GetMy(zqTypeTableCell) == nullptr &&
         2 * std::ranges::count_if(shafts, hasHead) >= std::ssize(shafts) &&
         (!shafts.empty() || std::ranges::any_of(heads, isLong) || figure.GetMy(zqTypeParagraph) == nullptr);
}

}  // namespace

bool SaysSomething(zqCSO& page, const std::vector<zqCSO*>& fields, zqCSO& figure) {
  constexpr int32_t kThinnest = zqUnitsPerInch / 18;  // four points, which are no letter
  constexpr int64_t kFlat = 16;                       // times as long as wide
  constexpr size_t kFewRules = 8;
  std::vector<zqRect> boxes, frames, leads;
  size_t rules = 0;
  bool isPicture = false;
  std::vector<const zqCSO*> drawn;
  std::optional<std::vector<zqTextRun*>> texts;
  const auto isBehindText = [&](const zqRect& shape) {
    if (!texts) texts = zqRunsOf(page, zqBesideText);
    return std::ranges::any_of(*texts,
                               [&](const zqTextRun* run) { return shape.Contains(run->m_visRect, 90); });
  };
  // Fields may stand on the parts of a map, too.
  const auto isFrameOfField = [&](const zqCSO& shape) {
    if (!shape.IsOfType(zqAnyPath) || std::ranges::none_of(fields, [&](const zqCSO* field) {
          return shape.m_visRect.Contains(field->m_visRect, 90);
        }))
      return false;
    const auto& path = static_cast<const zqGraphic&>(shape);
    return path.IsOfType(zqTypeRect) || IsFrame(path) || GoesRoundItsBox(path);
  };
  for (zqCSO* leaf : zqCollectAll(figure, ~(zqAnyContainer | zqTypeTextLine))) {
    if (leaf->IsOfType(zqTypeTextRun)) {
      if (Trimmed(WideTextOf(*leaf)).length() > 0) return true;
    } else if (std::ranges::find(fields, leaf) != fields.end()) {
      continue;  // it tells by itself what it is
    } else if (!leaf->IsOfType(zqAnyDrawing)) {
      return true;
    } else if (isFrameOfField(*leaf)) {
      frames.push_back(leaf->m_visRect);
    } else if (IsClosed(*leaf) && isBehindText(leaf->m_visRect)) {
      ++rules;  // the frame or the ground of a text that is read
      frames.push_back(leaf->m_visRect);
    } else if (drawn.push_back(leaf); !leaf->IsOfType(zqAnyPath)) {
      isPicture = true;
    } else if (leaf->IsOfType(zqAnyRule) || ShorterSide(leaf->m_visRect) < kThinnest ||
               IsFrame(static_cast<const zqGraphic&>(*leaf))) {
      ++rules;
    } else if (leaf->IsOfType(zqTypeGraphicLine)) {
      leads.push_back(leaf->m_visRect);
    } else if (leaf->IsOfType(zqTypeRect) || GoesRoundItsBox(static_cast<const zqGraphic&>(*leaf))) {
      boxes.push_back(leaf->m_visRect);
    } else {
      isPicture = true;
    }
  }
  // One line to the frame of a remark leads there from what the remark is on.
  isPicture |= leads.size() > frames.size() || std::ranges::any_of(leads, [&](const zqRect& line) {
                 return std::ranges::none_of(
                     frames, [&](const zqRect& frame) { return RectsOverlap(Inflated(frame, 2), line); });
               });
  const zqRect& place = figure.m_visRect;
  if (ShorterSide(place) < kThinnest) return false;
  if (isPicture) return !IsArrow(figure, drawn);
  if (LongerSide(place) > kFlat * ShorterSide(place)) return false;
  if (!boxes.empty() && LongerSide(place) < kLetter) return true;
  std::ranges::sort(boxes, {}, [](const zqRect& box) { return box.Area(); });
  const auto isApart = [](const zqRect& box, const zqRect& next) {
    return 2 * box.CommonArea(next) < box.Area();
  };
  if (std::ranges::adjacent_find(boxes, isApart) != boxes.end()) return true;
  // Many rules are frames where text stands in them, and else a drawing.
  return rules > kFewRules && std::ranges::none_of(zqRunsOf(page, zqBesideText), [&](const zqTextRun* run) {
           return place.Contains(run->m_visRect, 50);
         });
}

std::wstring FormulaIn(const zqCSO& figure) {
  constexpr float kAlike = 1;  // they are no indexes to each other
  constexpr size_t kMostParts = 100;
  const std::vector<zqCSO*> parts = zqCollectAll(figure, ~(zqAnyContainer | zqTypeTextLine));
  const auto formulaOf = [](const zqCSO* part) {
    return part->IsOfType(zqTypeFormXObj) ? static_cast<const zqFormXObj*>(part)->m_formula : std::wstring();
  };
  const auto isFormula = [&](const zqCSO* part) { return !formulaOf(part).empty(); };
  const auto isRead = [&](const zqCSO* part) { return part->IsOfType(zqTypeTextRun) || isFormula(part); };
  if (parts.size() > kMostParts || std::ranges::none_of(parts, isFormula) ||
      !std::ranges::all_of(parts, isRead))
    return {};
  std::vector<zqFormulaSign> signs;
  for (const zqCSO* part : parts) {
    const std::wstring text =
        isFormula(part) ? formulaOf(part) : std::wstring(View(Trimmed(WideTextOf(*part))));
    const auto at = [](int32_t coordinate) { return static_cast<float>(coordinate); };
    const zqRect& place = part->m_visRect;
    if (!text.empty())
      signs.push_back({text, at(place.left), at(place.right), -at(place.bottom), -at(place.top),
                       -at(place.bottom), kAlike});
  }
  return zqReadFormula(std::move(signs));
}

void NameFormulas(const zqCSO& page) {
  for (zqCSO* object : zqCollectAll(page, zqTypeFigure)) {
    auto& figure = static_cast<zqFigure&>(*object);
    const std::wstring formula = figure.HasDirectKey(zqKeyAny) ? std::wstring() : FormulaIn(figure);
    if (!formula.empty()) figure.SetDirectKey(zqKeyAlternateText, formula.c_str(), true);
  }
}
