#include "ks/regions/results/steps.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "bridge/form_text.h"
#include "engine/ks.h"
#include "foundation/placed.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/object_kinds.h"
#include "ks/common/payloads.h"
#include "ks/common/tree_tools.h"
#include "ks/regions/candidates.h"
#include "ks/regions/figures/figure_outline.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/graphics/collecting.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/confidence.h"
#include "model/artifact.h"
#include "model/diagram.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "model/region.h"
#include "run/keeper_names.h"

// Results become objects of the page: containers from the top level down, so that each finds its parent, then
// their content from the deepest level up, so that what belongs into an inner container is not taken by the
// outer one.

namespace {

uint16_t Percent(int32_t value) { return static_cast<uint16_t>(std::clamp(value, 0, 100)); }

/// Adds the objects below a container that match, first copied out of the tree, which will change.
std::vector<zqCSO*> Below(zqCSO* root, uint32_t include, uint32_t exclude = 0, int32_t depth = 0) {
  std::vector<zqCSO*> found;
  zqObjBag_It<zqCSO> objects(*root, include, exclude, true, depth);
  while (zqCSO* object = objects++) found.push_back(object);
  return found;
}

int16_t CreateFigure(zqRegionPage& page, zqGraphicElem& element) {
  if (element.hierLevel > 0) element.columnNumber = -1;
  EvalConfidenceFig(element);
  auto made = std::make_unique<zqFigure>();
  page.source.SetConfidence(*made, Percent(element.figureConfidence));
  if (element.regionConfidence > 0)
    made->SetConfidence(Percent(element.regionConfidence), page.source.Name(), zqTypeRegion);
  if (element.tableConfidence > 0)
    made->SetConfidence(Percent(element.tableConfidence), page.source.Name(), zqTypeTable);
  made->SetFormConfidence(Percent(element.formConfidence));
  const zqRegCandidate* outer = element.hierParentType != zqTypePage ? element.parentRegion : nullptr;
  zqFigure* figure = zqPlace(
      std::move(made), outer != nullptr && outer->cso != nullptr ? *outer->cso : *page.cso, &zqCSO::Append);
  if (figure == nullptr) return zqStatusNoMemory;
  element.figureCso = figure;
  zqOutline& outline = *figure->GetOutline(zqPathVisible);
  const int16_t status = element.grType == zqGrBullet ? outline += element.rect : outline += element.outline;
  figure->SetRect(outline.GetRect(), zqPathVisible);
  return status;
}

/// Where a figure has taken lines of a region, that ends with those which are left.
void ShrinkBesideFigures(const zqRegionPage& page) {
  const std::vector<zqCSO*> figures = Below(page.cso, zqTypeFigure);
  for (zqCSO* region : Below(page.cso, zqTypeRegion)) {
    zqRect lines;
    for (const zqCSO* line : Below(region, zqTypeTextLine)) lines.Enclose(line->m_visRect);
    const auto hasTaken = [&](const zqCSO* figure) {
      return figure->Parent() == region->Parent() && RectsOverlap(region->m_visRect, figure->m_visRect) &&
             !RectsOverlap(lines, figure->m_visRect);
    };
    if (!lines.IsValid() || std::ranges::none_of(figures, hasTaken)) continue;
    region->SetRect(lines, zqPathVisible);
    region->SetOutline(lines, zqPathVisible);
  }
}

/// Regions and figures reach round all that they hold.
int16_t GrowContainers(zqRegionPage& page) {
  for (zqCSO* container : Below(page.cso, zqTypeRegion | zqTypeFigure)) {
    const uint32_t held =
        container->IsOfType(zqTypeRegion) ? zqAnyDiagram : zqTypeRegion | zqTypeTable | zqTypeTextLine;
    for (zqCSO* object : Below(container, held)) {
      const int16_t status = *container->GetOutline(zqPathVisible) += *object->GetOutline(zqPathVisible);
      if (status != zqStatusOK) return status;
      zqRect rect = container->m_visRect;
      if (rect.Contains(object->m_visRect, 100)) continue;
      rect.Enclose(object->m_visRect);
      container->SetRect(rect, zqPathBoth);
    }
  }
  return page.status;
}

/// A region without text of its own. Figures and tables move up, loose drawings were decoration.
bool DissolveRegion(zqRegionPage& page, zqRegCandidate& candidate) {
  zqCSO* region = candidate.cso;
  for (zqGraphicElem& figure : zqPrincipals(page.graphicList.get())) {
    if (figure.figureCso == nullptr || figure.figureCso->Parent() != region) continue;
    if (!region->Parent()->Append(figure.figureCso)) return false;
    --figure.hierLevel;
  }
  for (zqRegCandidate& table : zqCandidates(page.tableList.get())) {
    if (table.cso == nullptr || table.cso->Parent() != region) continue;
    if (!region->Parent()->Append(table.cso)) return false;
    --table.hierLevel;
  }
  zqObjList<zqCSO> rest;
  for (zqCSO* object : Below(region, zqAnyDrawing)) rest.add(*object);
  if (!rest.isEmpty()) {
    zqArtifact* artifact = page.source.CreateArtifacts(&rest, zqArtLayout, 100);
    if (artifact == nullptr || !page.cso->Prepend(artifact)) return false;
  }
  candidate.state = zqRegDisabled;
  candidate.lineCount = 0;
  return true;
}

/// What still lies directly on the page while regions and figures are filled, by place.
class LooseObjects {
 public:
  explicit LooseObjects(const zqRegionPage& page) : m_page(page.cso) {
    for (zqCSO* kid : Below(page.cso, zqLinesAndAnnots | zqTypeTable, 0, 1))
      m_kids.Add(kid, kid->GetOutline(zqPathVisible)->GetRect());
    for (const zqGraphicElem& element : PayloadsOf<zqGraphicElem>(page.graphicList.get())) {
      if (element.grType == zqGrBox && element.figureCso == nullptr) m_boxes.Add(&element, element.rect);
    }
  }

  /// Adds those of these types that lie in the outline, or with byRect in its rectangle, by half; of text
  /// lines only those of this orientation, unless that is -1. The rules that decorate text come when they
  /// touch it.
  void SelectKidCSOs(const zqOutline& outline, int32_t orientation, uint32_t types, bool byRect,
                     zqObjList<zqCSO>& objects) const {
    const zqRect area = outline.GetRect();
    if (!area.IsValid()) return;
    const auto add = [&objects](zqCSO* object) {
      if (objects.search(*object) == nullptr) objects.add(*object);
    };
    for (zqCSO* kid : m_kids.Near(area)) {
      if (kid->Parent() != m_page || !kid->IsOfType(types) ||
          (orientation != zqOrientUnknown && kid->IsOfType(zqTypeTextLine) &&
           kid->Orientation(false) != orientation))
        continue;
      const zqOutline& shape = *kid->GetOutline(zqPathVisible);
      if (byRect ? area.Contains(shape.GetRect(), 50)
                 : (shape & outline) && outline.Contains(shape.GetRect(), 50))
        add(kid);
    }
    for (const zqGraphicElem* box : m_boxes.Near(area)) {
      if (box->cso->Parent() != m_page || !(outline & box->rect)) continue;
      add(box->cso);
      for (const zqGraphicElem* component : box->components) add(component->cso);
    }
  }

 private:
  const zqCSO* m_page;
  zqPlaced<zqCSO*> m_kids;
  zqPlaced<const zqGraphicElem*> m_boxes;
};

void MoveRegTextlinesIntoCSO(const zqRegionPage& page, const zqRegCandidate& candidate,
                             zqObjList<zqCSO>& objects) {
  zqTxtLnSelector selector;
  selector.regionNumb = candidate.number;
  selector.includeStampLines = candidate.stampLayer != 0;
  for (int32_t i = std::max(0, candidate.firstLine); i <= candidate.lastLine && i < page.LineCount(); ++i) {
    zqCSO* object = page.lines[static_cast<size_t>(i)].cso;
    if (object != nullptr && SelectTextlineFromArray(page, i, selector)) objects.add(*object);
  }
}

bool FillUpRegion(const zqRegionPage& page, const zqRegCandidate& candidate, const LooseObjects& loose) {
  auto& region = static_cast<zqContainer&>(*candidate.cso);
  if (candidate.columnNumb >= 0) region.m_area = static_cast<uint16_t>(candidate.columnNumb + 1);
  // Its own lines may stand further out than the outline says.
  zqObjList<zqCSO> content;
  MoveRegTextlinesIntoCSO(page, candidate, content);
  loose.SelectKidCSOs(*region.GetOutline(zqPathVisible), candidate.commonOrientation, zqLinesAndAnnots, false,
                      content);
  return content.MoveUnder(&region, true, false);
}

/// A figure gets its drawings and lines, and the annotations that lie in it. Its tables it has already.
int16_t FillUpFigure(zqRegionPage& page, zqGraphicElem& figure, const LooseObjects& loose) {
  if (figure.IsFigureOrBlock() && figure.outline.IsEmpty()) CalcFigureOutline(page, figure);
  zqObjList<zqCSO> content;
  if (ExtractGrElemWithComponents(page, figure, content, false) != zqStatusOK) return page.status;
  for (const zqTxtLn& line : LinesBetween(page, figure.firstLine, figure.lastLine)) {
    if (line.figureNumb == figure.id && line.containerCSO == nullptr) content.add(*line.cso);
  }
  loose.SelectKidCSOs(figure.IsFigureOrBlock() ? figure.outline : zqOutline(*figure.GetLocationPtr()), -1,
                      zqTypeAnnot, true, content);
  return content.MoveUnder(figure.figureCso, true, false) ? zqStatusOK : zqStatusRefused;
}

/// A figure of one object, directly on the page.
int16_t MakeFigureOf(zqRegionPage& page, zqCSO& object) {
  zqGraphicElem* figure = nullptr;
  if (MakeGraphicElem(page, object, &figure) != zqStatusOK) return page.status;
  figure->grType = zqGrFigure;
  figure->hierParentType = zqTypePage;
  figure->hierLevel = 0;
  if (!Succeeded(page, figure->SetOutlineRect(figure->rect)) || !Succeeded(page, CreateFigure(page, *figure)))
    return page.status;
  return figure->figureCso->Append(&object) ? zqStatusOK : zqStatusRefused;
}

/// Whether a region has nothing but words that name parts of a drawing.
bool AreLabels(const zqRegionPage& page, const zqRegCandidate& region) {
  const auto isOther = [&](const zqTxtLn& line) { return line.regionNumb == region.number && !line.isLabel; };
  return std::ranges::none_of(page.lines, isOther);
}

}  // namespace

bool CreateRegion(zqRegionPage& page, zqRegCandidate& candidate) {
  auto made = std::make_unique<zqRegion>(true);
  page.source.SetConfidence(*made, Percent(candidate.confidence));
  made->m_figureText = candidate.fromFigure && candidate.origin == zqRegFigureText;
  made->m_isStep = candidate.fromFigure && AreLabels(page, candidate);
  made->m_tableLike = candidate.tableLike;
  if (candidate.figureConf > 0)
    made->SetConfidence(Percent(candidate.figureConf), page.source.Name(), zqTypeFigure);
  if (candidate.tableConf > 0)
    made->SetConfidence(Percent(candidate.tableConf), page.source.Name(), zqTypeTable);
  made->SetFormConfidence(Percent(candidate.formConf));
  const zqRegCandidate* outer = candidate.hierParentType != zqTypePage ? candidate.hierParentReg : nullptr;
  zqRegion* region = zqPlace(
      std::move(made), outer != nullptr && outer->cso != nullptr ? *outer->cso : *page.cso, &zqCSO::Append);
  if (region == nullptr) return false;
  candidate.cso = region;
  region->SetOutline(candidate.complex, zqPathVisible);
  region->SetRect(candidate.complex.BoundRect(), zqPathVisible);
  return true;
}

int16_t CreateEmptyCSOs(zqRegionPage& page) {
  for (int32_t level = 0; level <= std::max(0, page.highestLevel); ++level) {
    for (zqRegCandidate& candidate : zqCandidates(page.regionList.get())) {
      if (candidate.lineCount == 0) candidate.state = zqRegDisabled;
      if (candidate.IsDisabled() || candidate.hierLevel != level) continue;
      if (level > 0) candidate.columnNumb = -1;
      if (!CreateRegion(page, candidate)) return zqStatusNoMemory;
    }
    for (zqListElement* e = page.tableList->Head(); e != nullptr && level > 0; e = e->Next()) {
      zqRegCandidate& table = CandidateOf(e);
      if (table.IsDisabled() || table.hierLevel != level) continue;
      table.columnNumb = -1;
      zqCSO* parent = table.hierParentType == zqTypeRegion   ? table.hierParentReg->cso
                      : table.hierParentType == zqTypeFigure ? table.hierParentFig->figureCso
                                                             : nullptr;
      if (parent == nullptr) {  // nothing came of it, and the table stays on the page
        table.hierParentType = zqTypePage;
        table.hierLevel = 0;
      } else if (!parent->Append(table.cso)) {
        return zqStatusRefused;
      }
    }
    for (zqGraphicElem& element : zqPrincipals(page.graphicList.get())) {
      if (element.hierLevel != level || !element.MakesFigure()) continue;
      const int16_t status = CreateFigure(page, element);
      if (status != zqStatusOK) return status;
    }
  }
  return page.status;
}

int16_t FillUpCSOs(zqRegionPage& page) {
  const LooseObjects loose(page);
  for (int32_t level = std::max(0, page.highestLevel); level >= 0; --level) {
    for (const zqRegCandidate& candidate : zqEnabledCandidates(page.regionList.get())) {
      if (candidate.hierLevel != level || candidate.cso == nullptr) continue;
      if (!FillUpRegion(page, candidate, loose)) return zqStatusRefused;
    }
    for (zqGraphicElem& figure : Principals(page)) {
      if (figure.hierLevel != level || figure.figureCso == nullptr || !figure.MakesFigure()) continue;
      if (!Succeeded(page, FillUpFigure(page, figure, loose))) return page.status;
    }
  }
  ShrinkBesideFigures(page);
  return GrowContainers(page);
}

int16_t KeepFormsWithText(zqRegionPage& page) {
  // What the clean-up took for the page's background has its serial number there.
  zqList* backgrounds = FindGlobalKeeperList(zqKeeperPage, kBackgroundObjectsKeeper);
  for (zqCSO* artifact : Below(page.cso, zqTypeArtifact, 0, 1)) {
    const char* maker = static_cast<zqContainer*>(artifact)->GetConfidKS(zqTypeOwn);
    const bool madeHere = maker != nullptr && std::string_view(maker) == page.source.Name();
    for (zqCSO* form : Below(artifact, zqTypeFormXObj, 0, 1)) {
      if (!madeHere && (backgrounds == nullptr || backgrounds->Find(form->m_serial) == nullptr)) continue;
      if (!RectsOverlap(form->m_visRect, page.pageRect) || !IsFormWithText(*form)) continue;
      if (!Succeeded(page, MakeFigureOf(page, *form))) return page.status;
      if (artifact->NumKids(true) > 0) {
        artifact->CalculateBounds(false, zqDefaultShift);
      } else {
        zqCSO::Delete(artifact, false);
      }
    }
  }
  return page.status;
}

int16_t RemoveEmptyRegs(zqRegionPage& page) {
  for (bool changed = true; changed;) {
    changed = false;
    for (zqGraphicElem& element : zqPrincipals(page.graphicList.get())) {
      if (element.figureCso == nullptr || element.figureCso->NumKids(true) > 0) continue;
      zqCSO::Delete(element.figureCso, false);
      element.figureCso = nullptr;
      element.grType = zqGrArtifact;
      changed = true;
    }
    for (zqListElement *e = page.regionList->Head(), *next; e != nullptr; e = next) {
      next = e->Next();
      zqRegCandidate& candidate = CandidateOf(e);
      if (!candidate.IsDisabled() && candidate.lineCount > 0) continue;
      if (candidate.cso != nullptr && candidate.cso->NumKids(true) > 0) continue;
      if (candidate.cso != nullptr) zqCSO::Delete(candidate.cso, false);
      candidate.cso = nullptr;
      page.regionList->Detach(e);
      page.complexList->Append(e);
      changed = true;
    }
    for (zqRegCandidate& candidate : zqEnabledCandidates(page.regionList.get())) {
      if (candidate.cso == nullptr || candidate.cso->HasKidsOfType(zqLinesAndAnnots)) continue;
      if (!DissolveRegion(page, candidate)) return zqStatusNoMemory;
      changed = true;
    }
  }
  return page.status;
}
