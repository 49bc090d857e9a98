#include "ks/structure/order/panels_on_drawings.h"

#include <algorithm>
#include <functional>
#include <memory>
#include <set>
#include <vector>

#include "ks/common/drawn_signs.h"
#include "ks/common/object_cache.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/structure/order/panels.h"
#include "model/region.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

struct Panel {
  zqCSO* box = nullptr;
  std::vector<zqTextLine*> lines;  ///< from the top
};

bool IsPaintedOver(const zqCSO& upper, const zqCSO& lower) { return upper.SerialNumberCompare(lower) > 0; }

/// The boxes with a title and text, the larger first. What was painted over is on none. Words that have boxes
/// of their own there name parts of a drawing; numbers on badges may be bus lines.
std::vector<Panel> TitledBoxesOn(zqCSO& figure) {
  constexpr int32_t kInside = 90;  // percent
  std::vector<zqCSO*> boxes = zqCollect(figure, zqAnyPath);
  std::erase_if(boxes, [](const zqCSO* path) {
    return !IsFilled(path) || !(path->IsOfType(zqTypeRect) || GoesRoundItsBox(*PathOf(path)));
  });
  std::ranges::stable_sort(boxes, std::greater(), [](const zqCSO* box) { return box->m_visRect.Area(); });
  const zqObjectCache texts(zqCollect(figure, zqTypeTextLine)), covers(boxes);
  std::vector<Panel> panels;
  for (zqCSO* box : boxes) {
    std::vector<zqTextLine*> lines;
    for (zqCSO* line : texts.In(box->m_visRect, kInside)) {
      const zqTextRun* const text = FirstRunOf(*line);
      const auto isHidden = [&](const zqCSO* cover) {
        return IsPaintedOver(*cover, *text) && cover->m_visRect.Contains(line->m_visRect, kInside);
      };
      if (text != nullptr && IsPaintedOver(*text, *box) &&
          std::ranges::none_of(covers.Near(line->m_visRect), isHidden))
        lines.push_back(static_cast<zqTextLine*>(line));
    }
    const auto namesPart = [&](const zqTextLine* line) {
      return HasLongWord(View(WideTextOf(*line))) &&
             std::ranges::any_of(covers.Near(line->m_visRect), [&](const zqCSO* part) {
               const zqRect& place = part->m_visRect;
               return IsPaintedOver(*part, *box) && place.Contains(line->m_visRect, kInside) &&
                      box->m_visRect.Contains(place, kInside) && 2 * place.Area() < box->m_visRect.Area();
             });
    };
    std::ranges::stable_sort(lines, {}, [](const zqTextLine* line) { return line->m_visRect.top; });
    if (lines.size() > 1 && HasTitle(lines) && std::ranges::none_of(lines, namesPart))
      panels.push_back({box, std::move(lines)});
  }
  return panels;
}

/// Those of a map look alike, and it has labels beside them. Without these, as in an organisation chart, the
/// boxes are what is drawn.
std::vector<Panel> PanelsOn(zqCSO& figure) {
  constexpr ptrdiff_t kFewest = 3;
  const std::vector<Panel> boxes = TitledBoxesOn(figure);
  std::vector<Panel> panels;
  std::set<const zqTextLine*> taken;
  for (const Panel& panel : boxes) {
    const auto isLikeIt = [&](const Panel& other) { return panel.box->SameColor(*other.box, true, true); };
    if (std::ranges::count_if(boxes, isLikeIt) < kFewest ||
        std::ranges::any_of(panel.lines, [&](const zqTextLine* line) { return taken.contains(line); }))
      continue;
    taken.insert(panel.lines.begin(), panel.lines.end());
    panels.push_back(panel);
  }
  if (zqLinesOf(figure).size() < taken.size() + panels.size()) return {};
  std::ranges::stable_sort(panels, {}, [](const Panel& panel) { return panel.box->m_visRect.top; });
  return panels;
}

}  // namespace

zqFreePanels::zqFreePanels(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeRegion;
}

bool zqFreePanels::ShouldProcess(zqCSO*) { return RecognitionMode() == zqModeTag; }

bool zqFreePanels::Process(zqCSO* page) {
  for (zqCSO* figure : zqCollect(*page, zqTypeFigure, zqTypeTable | zqTypeArtifact)) {
    zqCSO* before = figure;
    while (before->Parent() != page) before = before->Parent();
    for (const Panel& panel : PanelsOn(*figure)) {
      zqRegion* const region = zqPlace(std::make_unique<zqRegion>(true), *before, &zqCSO::InsertAfter);
      if (region == nullptr ||
          !std::ranges::all_of(panel.lines, [&](zqTextLine* line) { return region->Append(line); }))
        return SetError(zqStatusNoMemory);
      PlaceContainer(*region, panel.box->m_visRect);
      SetConfidence(*region, 100);
      before = region;
    }
  }
  return true;
}
