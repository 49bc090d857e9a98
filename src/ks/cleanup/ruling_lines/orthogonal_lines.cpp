/*
 * Runs the search for ruling lines as a chain of steps on one shared page state. Raw lines are
 * gathered from the page's objects, joined and sorted out, then turned into beams, which are
 * analysed and handed to the page keeper. The order matters, since each step works on what the
 * earlier ones left in that state.
 */
#include "ks/cleanup/ruling_lines/orthogonal_lines.h"

#include "ks/cleanup/ruling_lines/barcodes.h"
#include "ks/cleanup/ruling_lines/beam_analysis.h"
#include "ks/cleanup/ruling_lines/check_boxes.h"
#include "ks/cleanup/ruling_lines/line_sources.h"
#include "ks/cleanup/ruling_lines/pieces_of_rules.h"
#include "ks/cleanup/ruling_lines/ruling_page.h"
#include "ks/cleanup/ruling_lines/underline_marks.h"
#include "ks/cleanup/ruling_lines/whole_lines.h"
#include "ks/common/keeper_lists.h"
#include "run/process_session.h"

namespace {

void ConvertRectsIntoFinalList(zqRulingPage& page) {
  for (const zqRawLine& line : page.lines) {
    if (line.disabled) continue;
    auto beam = std::make_unique<zqBeam>();
    beam->Set(line);
    page.beams->Append(0, nullptr, beam.release(), zqOwned);
  }
  // From here on the steps work on beams alone; disabled raw lines are gone for good.
  page.lines = {};
}

/// Underlines come first: one must not become half of a double rule.
void AnalyzeBeams(zqRulingPage& page) {
  MakeBeamRefArrays(page);
  if (page.textCount > 0) MarkUnderlines(page);
  // Counted before the background beams are reclassified, so the area and counts below describe
  // the beams as they stood here.
  const zqOrtSetProperties set =
      zqOrthogonalLines::GetOrtSetProperties(&page.cso, page.beams.get(), zqBeamsOfTables);
  ReclassifyBckgrBeams(page, true);
  ReclassifyBckgrBeams(page, false);
  // A double rule needs two parallel lines, so one horizontal and one vertical beam skip the
  // merge. With 3 and 4 the default spacing serves; a fourth horizontal or fifth vertical beam
  // makes IsHTMLType decide it.
  if (!page.forForms && (set.horzCount > 1 || set.vertCount > 1)) {
    const bool manyCells = set.horzCount > 3 || set.vertCount > 4;
    MergeDoubleBeams(page, set.area, manyCells ? IsHTMLType(page, set.tolerance) : zqCellSpacing());
  }
  MarkIsolatedBeams(page);
  CheckUsabilityForTables(page);
}

/// The beams of what belongs to no layer replace those of an earlier pass; each layer adds its own.
bool PutIntoPageKeeper(std::unique_ptr<zqList> beams) {
  // Finding nothing is a success, and the keeper is then neither opened nor purged.
  if (beams->GetCount() == 0) return true;
  const uint32_t layer = zqProcessSession::GetOCIndex();
  for (zqBeam& beam : BeamsOf(beams.get())) beam.ocIndex = layer;

  zqList* kept = OpenGlobalKeeperList(zqKeeperPage, kOrthogonalLinesKeeper);
  if (kept == nullptr) return false;
  if (layer == 0) kept->Purge();
  return kept->Append(beams.get());
}

}  // namespace

zqOrthogonalLines::zqOrthogonalLines(uint32_t on, uint32_t except) : zqKS(on, except) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeArtifact;
}

bool zqOrthogonalLines::Process(zqCSO* object) {
  zqRulingPage page(*object, RecognitionMode(), PassType());
  // Barcodes go first because the conversion of lines in MakeRectArray leaves out those that
  // BarcodeLine claims.
  FindBarcodes(page, true);
  FindBarcodes(page, false);
  MakeRectArray(page);
  if (!page.forForms) AddEdgesBetweenPieces(page);
  ConvertRectsIntoLines(page);
  ExtractCheckboxFrames(page);

  if (!page.lines.empty()) {
    ReclassifyCombinedLines(page);
    MarkIsolatedLines(page);
    ConvertRectsIntoFinalList(page);
    AnalyzeBeams(page);
    int32_t printedFields = 0;
    GetParameter("Find Print Field Annots", printedFields);
    if (printedFields == 1) ExtractCheckboxSymbols(page);
  }
  // Gathering stops early on cancellation, so the beams may be incomplete; leaving here keeps them
  // from replacing those in the keeper.
  if (page.cancelled) return SetError(zqStatusCancelled);
  return PutIntoPageKeeper(std::move(page.beams)) || SetError(zqStatusNoObject);
}
