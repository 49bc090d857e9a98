#include <cstring>

#include "ks/regions/find_regions.h"
#include "ks/regions/graphics/graphic_element.h"
#include "ks/regions/region_candidate.h"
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

}  // namespace

/// One step of the page. A step without a procedure is not built yet: nobody looks for what it would find.
struct zqFindRegions::Step {
  const char* name;
  uint32_t when;
  int16_t (zqFindRegions::*run)(zqCSO* page) = nullptr;
};

// In the order in which they run. An indented name is called from within the step above it.
const zqFindRegions::Step zqFindRegions::kSteps[] = {
    // What the page is like
    {"InitPage", kAlways, &zqFindRegions::InitPage},
    {"MakeTextLineArray", kWhileOK, &zqFindRegions::MakeTextLineArray},
    {"GetPageInfo", kWhileOK, &zqFindRegions::GetPageInfo},
    {"ExtractTables", kWhileOK, &zqFindRegions::ExtractTables},
    {"  ConvertLowConfTables", kWhileOK},
    {"MakeDominantTextXHist", kWhileOK | kWithLines},
    {"MakePageSeparators", kWhileOK | kWithLines},
    {"EvaluateMinBasedSepars", kWhileOK | kWithLines},

    // Graphics and frames
    {"CollectAllGraphics", kWhileOK},
    {"InitFrames", kWhileOK, &zqFindRegions::InitFrames},
    {"  ReclassifyEnclosedFrames, EvalGraphicsInsideFrame, ConvertFrameIntoFigure", kWhileOK},
    {"  ProcessUncoveredFrameBeam, GraphicsToTextRelation", kWhileOK},
    {"ProcessFramesAroundImages", kWhileOK},
    {"ConvertDenseIrregularStructsToFigures", kWhileOK},
    {"ProcessGraphics", kWhileOK | kWithGraphics},
    {"UpdateFigureLocations", kWhileOK | kWithGraphics},
    {"EndEmptyPage", kAlways, &zqFindRegions::EndEmptyPage},

    // Bullets, what earlier pages tell, text in figures
    {"DetectCharBullets", kWithFreeLines},
    {"DetectGraphBullets", kWithFreeLines},
    {"GetDocEnvironment", kAlways},
    {"AttachTextLinesToAllFigures", kWithFreeLines},
    {"ReevaluateTables", kWhileOK},
    {"DetectSparseFigures, on the page", kWhileOK | kWithLines | kWithGraphics},
    {"RenewPageParts", kWithFreeLines, &zqFindRegions::RenewPageParts},

    // The first candidates
    {"InitializeComplexList", kWhileOK, &zqFindRegions::InitializeComplexList},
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
    {"SeparatePageHeaderFooter", kWhileOK | kWithFreeLines, &zqFindRegions::SeparatePageHeaderFooter},
    {"  FindYSlicePtCandidates, SelectYSlicePtFromCandidates, MakeAllCuts", kWhileOK},
    {"ConvertSeparableFlowColumnsIntoRegions", kWhileOK | kWithLines},
    {"AttachCaptions, again", kWithGraphics},
    {"FindFiguresAcrossColumns", kAlways},
    {"FindPageSizeColumns", kWhileOK | kWithLines},
    {"DetectSparseFigures, in regions", kWithGraphics},
    {"ProcessComplexList", kWhileOK | kWithLines},
    {"TakeCandidatesAsTheyAre", kWhileOK | kWithLines, &zqFindRegions::TakeCandidatesAsTheyAre},
    {"CreateFinalList", kWhileOK | kWithLines, &zqFindRegions::CreateFinalList},
    {"CatchFugitiveLines", kWhileOK | kWithLines},
    {"ExtendWhtTxtFigures", kWhileOK | kWithLines},
    {"CertifyFigures", kWhileOK},
    {"SeparateAllByRegionwideElems", kWhileOK | kWithLines},

    // Regions, tables and figures in each other
    {"ReconnectRectangularRegions", kWhileOK},
    {"CreateHierarchy", kWhileOK, &zqFindRegions::CreateHierarchy},
    {"  FindFigureParent", kWhileOK},
    {"  ReconcileRegsAndFigures", kWhileOK},
    {"CountAllColumns, ExtendUsedSeparators, AttachRegionsToColumns, AttachFiguresToColumns", kAlways},
    {"PostProcessFigures", kWhileOK},
    {"AttachTextLinesToAllFigures, again when figures changed", kWithLines},
    {"CountPrincipalElems, MergeGrElems, for drawings in figures", kAlways},
    {"SeparateAllByRegionwideElems, again", kWhileOK | kWithLines},
    {"ConvertTableTypeFiguresIntoRegions", kWhileOK | kWithGraphics},
    {"FinishLayers", kAlways, &zqFindRegions::FinishLayers},
    {"MakeRegAndPutInList, for text in figures", kAlways},
    {"RenewHierarchy", kWhileOK, &zqFindRegions::RenewHierarchy},
    {"  AttachFiguresToColumns", kWithGraphics},
    {"UpdateEnclosedFigures", kAlways},
    {"EvalColumnsContents, CorrectColumnsNumbers", kWhileOK},

    // Into the page's tree
    {"CreateEmptyCSOs", kWhileOK, &zqFindRegions::CreateEmptyCSOs},
    {"FillUpCSOs", kWhileOK, &zqFindRegions::FillUpCSOs},
    {"  FillUpFigure", kWhileOK},
    {"ConvertToArtifacts", kWhileOK},
    {"RemoveEmptyRegs", kWhileOK, &zqFindRegions::RemoveEmptyRegs},
    {"MakeFiguresList", kWhileOK, &zqFindRegions::MakeFiguresList},
    {"PageCleanUp", kWhileOK, &zqFindRegions::PageCleanUp},
};

bool zqFindRegions::Has(const char* name) {
  for (const Step& step : kSteps) {
    if (std::strcmp(step.name, name) == 0) return step.run != nullptr;
  }
  return false;
}

zqFindRegions::zqFindRegions(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeRegion | zqTypeFigure;
}

zqFindRegions::~zqFindRegions() = default;

bool zqFindRegions::Process(zqCSO* page) {
  return ProcessPage(page) && StructureConformsToSpec(*page, zqAnyDepth);
}

bool zqFindRegions::ProcessPage(zqCSO* page) {
  for (const Step& step : kSteps) {
    if (step.run == nullptr || !Wanted(step)) continue;
    m_status = (this->*step.run)(page);
    if (m_done) break;
  }
  const int16_t found = m_status;
  ReleasePage();
  return m_status == zqStatusOK ||
         SetError(m_status, found == zqStatusOK ? "Cannot set region keeper" : nullptr);
}

bool zqFindRegions::Wanted(const Step& step) const {
  const auto when = [&](uint32_t bit) { return (step.when & bit) != 0; };
  return !(when(kWhileOK) && m_status != zqStatusOK) && !(when(kWithLines) && m_lines.empty()) &&
         !(when(kWithFreeLines) && LineCount() <= m_tableLineCount) &&
         !(when(kWithGraphics) && m_graphicList->GetCount() == 0);
}

/// A page without anything to divide is done. Lines that stand partly off the page are in no record, but need
/// a home all the same; and tables need their place in the hierarchy, or nobody puts them in order.
int16_t zqFindRegions::EndEmptyPage(zqCSO* page) {
  const bool empty = m_lines.empty() && m_tableList->GetCount() == 0 && m_graphicList->GetCount() == 0 &&
                     !page->HasKidsOfType(zqTypeTextLine);
  m_done = m_status != zqStatusOK || empty;
  return m_status;
}

/// Stands where "ProcessComplexList" will cut candidates and look for columns in them. Until then each
/// becomes a region as it is.
int16_t zqFindRegions::TakeCandidatesAsTheyAre(zqCSO*) {
  for (zqListElement* e = m_complexList->Head(); e != nullptr; e = e->Next()) {
    auto& candidate = *static_cast<zqRegCandidate*>(e->Private());
    if (!candidate.IsDisabled()) candidate.state = zqRegFinal;
  }
  return m_status;
}

int16_t zqFindRegions::FinishLayers(zqCSO*) {
  if (MoveLayersToFinalList(m_layerList.get()) > 0) m_resultsChanged = true;
  return m_status;
}

int16_t zqFindRegions::RenewHierarchy(zqCSO* page) {
  return m_resultsChanged ? CreateHierarchy(page) : m_status;
}
