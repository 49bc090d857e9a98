#include "ks/regions/find_regions.h"

#include "ks/regions/candidates.h"
#include "ks/regions/columns/page_bands.h"
#include "ks/regions/complex_list.h"
#include "ks/regions/cuts/decomposition.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/page_setup.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/hierarchy.h"
#include "ks/regions/results/page_clean_up.h"
#include "ks/regions/results/page_objects.h"
#include "ks/regions/tables_and_frames.h"
#include "model/cso.h"

namespace {

// When a step runs. After a failure only steps without kWhileOK do; they must bear half-made lists.
enum : uint32_t {
  kAlways = 0,
  kWhileOK = 1,
  kWithLines = 2,
  kWithFreeLines = 4,  ///< lines outside tables
  kWithGraphics = 8,
};

/// One step of the page. A step without a procedure is not built yet: nobody looks for what it would find.
struct Step {
  const char* name;
  uint32_t when;
  int16_t (*run)(zqRegionPage& page) = nullptr;
};

bool Wanted(const zqRegionPage& page, const Step& step) {
  const auto when = [&](uint32_t bit) { return (step.when & bit) != 0; };
  return !(when(kWhileOK) && page.status != zqStatusOK) && !(when(kWithLines) && page.lines.empty()) &&
         !(when(kWithFreeLines) && page.LineCount() <= page.tableLineCount) &&
         !(when(kWithGraphics) && page.graphicList->GetCount() == 0);
}

/// A page without anything to divide is done. Lines that stand partly off the page are in no record, but need
/// a home all the same; and tables need their place in the hierarchy, or nobody puts them in order.
int16_t EndEmptyPage(zqRegionPage& page) {
  const bool empty = page.lines.empty() && page.tableList->GetCount() == 0 &&
                     page.graphicList->GetCount() == 0 && !page.cso->HasKidsOfType(zqTypeTextLine);
  page.done = page.status != zqStatusOK || empty;
  return page.status;
}

int16_t FinishLayers(zqRegionPage& page) {
  if (MoveLayersToFinalList(page, page.layerList.get()) > 0) page.resultsChanged = true;
  return page.status;
}

int16_t RenewHierarchy(zqRegionPage& page) {
  return page.resultsChanged ? CreateHierarchy(page) : page.status;
}

// In the order in which they run. An indented name is called from within the step above it.
const Step kSteps[] = {
    // What the page is like
    {"InitPage", kAlways, &InitPage},
    {"MakeTextLineArray", kWhileOK, &MakeTextLineArray},
    {"GetPageInfo", kWhileOK, &GetPageInfo},
    {"ExtractTables", kWhileOK, &ExtractTables},
    {"  ConvertLowConfTables", kWhileOK},
    {"MakeDominantTextXHist", kWhileOK | kWithLines},
    {"MakePageSeparators", kWhileOK | kWithLines},
    {"EvaluateMinBasedSepars", kWhileOK | kWithLines},

    // Graphics and frames
    {"CollectAllGraphics", kWhileOK},
    {"InitFrames", kWhileOK, &InitFrames},
    {"  ReclassifyEnclosedFrames, EvalGraphicsInsideFrame, ConvertFrameIntoFigure", kWhileOK},
    {"  ProcessUncoveredFrameBeam, GraphicsToTextRelation", kWhileOK},
    {"ProcessFramesAroundImages", kWhileOK},
    {"ConvertDenseIrregularStructsToFigures", kWhileOK},
    {"ProcessGraphics", kWhileOK | kWithGraphics},
    {"UpdateFigureLocations", kWhileOK | kWithGraphics},
    {"EndEmptyPage", kAlways, &EndEmptyPage},

    // Bullets, what earlier pages tell, text in figures
    {"DetectCharBullets", kWithFreeLines},
    {"DetectGraphBullets", kWithFreeLines},
    {"GetDocEnvironment", kAlways},
    {"AttachTextLinesToAllFigures", kWithFreeLines},
    {"ReevaluateTables", kWhileOK},
    {"DetectSparseFigures, on the page", kWhileOK | kWithLines | kWithGraphics},
    {"RenewPageParts", kWithFreeLines, &RenewPageParts},

    // The first candidates
    {"InitializeComplexList", kWhileOK, &InitializeComplexList},
    {"  PageSidebarFound", kWhileOK},
    {"  MakePageTextFlows, ConvertGrBlockSupportedFlowsIntoRegions", kWhileOK},
    {"  CalcPagewideYProjs, SeparateByPagewideElems", kWhileOK},
    {"  CheckAboveAndBelow", kWhileOK},
    {"ProcessFramedRegs", kWhileOK},
    {"ExtractBackgroundedFigures", kWhileOK | kWithLines},
    {"ExtractObstructingBigFigures", kWhileOK},
    {"EvaluateInlineGraphics", kAlways},
    {"AttachNonDominantRegsToFigures", kWithLines},
    {"MakePageTextFlows", kWhileOK | kWithFreeLines},
    {"ConvertEmbeddedSeparableFlowsIntoRegions", kWhileOK | kWithLines},
    {"CombineTwinFigures", kWhileOK | kWithLines},
    {"AttachCaptions", kWhileOK | kWithLines},

    // Columns and cuts
    {"MakePageSeparators, again when lines have left the text", kWhileOK | kWithFreeLines},
    {"EvaluateMinBasedSepars, again", kWhileOK | kWithFreeLines},
    {"SeparatePageHeaderFooter", kWhileOK | kWithFreeLines, &SeparatePageHeaderFooter},
    {"  FindYSlicePtCandidates, SelectYSlicePtFromCandidates, MakeAllCuts", kWhileOK},
    {"ConvertSeparableFlowColumnsIntoRegions", kWhileOK | kWithLines},
    {"AttachCaptions, again", kWithGraphics},
    {"FindFiguresAcrossColumns", kAlways},
    {"FindPageSizeColumns", kWhileOK | kWithLines},
    {"DetectSparseFigures, in regions", kWithGraphics},
    {"ProcessComplexList", kWhileOK | kWithLines, &ProcessComplexList},
    {"CreateFinalList", kWhileOK | kWithLines, &CreateFinalList},
    {"CatchFugitiveLines", kWhileOK | kWithLines},
    {"ExtendWhtTxtFigures", kWhileOK | kWithLines},
    {"CertifyFigures", kWhileOK},
    {"SeparateAllByRegionwideElems", kWhileOK | kWithLines},

    // Regions, tables and figures in each other
    {"ReconnectRectangularRegions", kWhileOK},
    {"CreateHierarchy", kWhileOK, &CreateHierarchy},
    {"  FindFigureParent", kWhileOK},
    {"  ReconcileRegsAndFigures", kWhileOK},
    {"CountAllColumns, ExtendUsedSeparators, AttachRegionsToColumns, AttachFiguresToColumns", kAlways},
    {"PostProcessFigures", kWhileOK},
    {"AttachTextLinesToAllFigures, again when figures changed", kWithLines},
    {"CountPrincipalElems, MergeGrElems, for drawings in figures", kAlways},
    {"SeparateAllByRegionwideElems, again", kWhileOK | kWithLines},
    {"ConvertTableTypeFiguresIntoRegions", kWhileOK | kWithGraphics},
    {"FinishLayers", kAlways, &FinishLayers},
    {"MakeRegAndPutInList, for text in figures", kAlways},
    {"RenewHierarchy", kWhileOK, &RenewHierarchy},
    {"  AttachFiguresToColumns", kWithGraphics},
    {"UpdateEnclosedFigures", kAlways},
    {"EvalColumnsContents, CorrectColumnsNumbers", kWhileOK},

    // Into the page's tree
    {"CreateEmptyCSOs", kWhileOK, &CreateEmptyCSOs},
    {"FillUpCSOs", kWhileOK, &FillUpCSOs},
    {"  FillUpFigure", kWhileOK},
    {"ConvertToArtifacts", kWhileOK},
    {"RemoveEmptyRegs", kWhileOK, &RemoveEmptyRegs},
    {"MakeFiguresList", kWhileOK, &MakeFiguresList},
    {"PageCleanUp", kWhileOK, &PageCleanUp},
};

}  // namespace

zqFindRegions::zqFindRegions(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeRegion | zqTypeFigure;
}

bool zqFindRegions::Process(zqCSO* page) {
  return ProcessPage(page) && StructureConformsToSpec(*page, zqAnyDepth);
}

bool zqFindRegions::ProcessPage(zqCSO* cso) {
  zqRegionPage page(*this, cso);
  for (const Step& step : kSteps) {
    if (step.run == nullptr || !Wanted(page, step)) continue;
    page.status = step.run(page);
    if (page.done) break;
  }
  const int16_t found = page.status;
  ReleasePage(page);
  return page.status == zqStatusOK ||
         SetError(page.status, found == zqStatusOK ? "Cannot set region keeper" : nullptr);
}
