/*
 * Settles, in three passes over a page, whether boxes with text are tables or figures. One pass
 * sorts the low-confidence prototypes into those kept as possible forms and those reduced to
 * frames, whose ruling lines it disables. Another rates the finished table candidates again and
 * dissolves the weak ones into figures with their drawings and lines. The last goes the other way
 * and makes regions of figures whose text stands in gutters between ruling lines. Figures marked
 * zqFigFromRuledStructure are exempt from it, so a dissolved table does not turn back into a
 * region. Failures are kept in page.status, which each pass returns.
 */
#include "ks/regions/figures/figure_tables.h"

#include <optional>

#include "engine/ks.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/payloads.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/separators/profile_separators.h"
#include "ks/regions/columns/separators/separator_evaluation.h"
#include "ks/regions/figures/figure_text.h"
#include "ks/regions/figures/figure_tools.h"
#include "ks/regions/graphics/collecting.h"
#include "ks/regions/graphics/text_relation.h"
#include "ks/regions/line_geometry.h"
#include "ks/regions/results/confidence.h"
#include "ks/regions/results/figure_lines.h"
#include "ks/regions/results/hierarchy.h"
#include "ks/regions/tables_and_frames.h"
#include "ks/tables/grid/prototype.h"
#include "ks/tables/ruled/rating.h"
#include "ks/tables/ruled/steps.h"
#include "ks/text/listings/program_text.h"
#include "model/obj_list.h"
#include "run/keeper_names.h"

namespace {

/// The confidence, in percent, at which a table and a figure are equally likely.
constexpr int32_t kUndecided = 50;

// --- Doubtful tables

/// Whether a doubtful table may be a form; of one with many cells less is asked.
bool EvaluateLowConfTable(const zqTblPrototype& table) {
  // The comparison is strict and the limit changes after the eighth cell: a table of 9 cells
  // passes with a confidence of 41, one of 8 cells needs 51.
  constexpr int32_t kFewCells = 8;
  constexpr int32_t kWithMany = 40;  // confidence
  return table.formConfidence > (table.GetNumbOfCells() > kFewCells ? kWithMany : kUndecided);
}

/// The list of frames serves all layers of the page, so it may have this one already.
int16_t AddFrame(zqRegionPage& page, const zqTblPrototype& table) {
  auto ring = std::make_unique<zqComplex>();
  ring->Set(table.outerRect);
  // Without a valid inner rectangle the frame is the solid outer one.
  if (table.innerRect.IsValid()) *ring -= table.innerRect;
  // An inner rectangle clear of all four sides leaves at least four rectangles round it. Fewer
  // mean that it reaches a side or covers everything, and then the whole outer rectangle serves as
  // the frame.
  if (ring->GetNumberOfEntries() < 4) ring->Set(table.outerRect);
  if (page.frameList == nullptr && !zqKS::NewGlobalKeeperList(zqKeeperPage, kFrameListKeeper, page.frameList))
    return zqStatusNoMemory;
  // An equal frame counts as success; the new ring is then freed with its unique_ptr.
  for (const zqComplex& frame : PayloadsOf<zqComplex>(page.frameList)) {
    if (zqComplex::EqualComplexes(frame, *ring)) return zqStatusOK;
  }
  return page.frameList->Append(0, nullptr, ring.release(), zqOwned) ? zqStatusOK : zqStatusNoMemory;
}

// --- Tables that are figures

/// A single row or column with hardly any text in it is a row of boxes.
int32_t StructureScore(const zqRegCandidate& table, int64_t rows, int64_t columns) {
  // Both cuts can hit the same table: a single cell with one line goes from 100 to 20 to 4, which
  // RecalcTableConfidence takes as hopeless.
  int32_t score = 100;
  const bool oneLineHigh =
      table.lineBands == 1 && table.crossProjs.Size() <= 2 * int64_t{table.minFontHeight};
  // A row of 5 columns needs at least 10 lines to escape the cut, and must also be more than one
  // line high.
  if (rows == 1 && (table.lineCount < 2 * columns || oneLineHigh)) score /= 5;
  if (columns == 1 && (table.lineCount < 2 * rows || table.alongProjs.Count() == 0)) score /= 5;
  return score;
}

/// A chart has drawings just above or below its grid, and turned labels at its sides, which are passed out.
int32_t VicinityScore(const zqRegionPage& page, const zqRegCandidate& table, const zqAxes& axes,
                      std::vector<int32_t>& labels) {
  // The sides multiply their effect, since each ramp starts from the score left by the one before:
  // drawings that touch the table above and below take 100 to 25 and then to 6.
  const zqVicinity around = CheckVicinity(page, table.complex.BoundRect());
  const int32_t reach = Times(table.avgThickness, 2);
  int32_t score = 100;
  for (const auto side : {zqVicinity::kAbove, zqVicinity::kLeft, zqVicinity::kRight, zqVicinity::kBelow}) {
    // For level text the line ends are at the left and right, for turned text above and below.
    // Text is looked for at the line ends, drawings at the other two sides.
    const bool atLineEnds = (side == zqVicinity::kLeft || side == zqVicinity::kRight) == axes.horizontal;
    const int32_t distance = atLineEnds ? around.lineDist[side] : around.graphicDist[side];
    // A negative distance means that nothing was found on that side.
    if (distance < 0 || distance > reach) continue;
    if (!atLineEnds) {
      score = zqRamp(distance, {0, score / 4}, {reach, score});
    } else if (page.lines[static_cast<size_t>(around.line[side])].orientation != table.domOrientation) {
      // Only a line turned against the table's own text counts here. When it touches the table,
      // 100 falls to 12; at full reach it costs nothing, but is still noted as a label.
      score = zqRamp(distance, {0, score / 8}, {reach, score});
      labels.push_back(around.line[side]);
    }
  }
  return score;
}

/// From the table's grid, its surroundings and its share of the text's width.
int32_t RecalcTableConfidence(zqRegionPage& page, const zqRegCandidate& table, std::vector<int32_t>& labels) {
  constexpr int32_t kInside = 90;  // percent
  constexpr int32_t kHopeless = 10;
  const zqRect bounds = table.complex.BoundRect();
  // A degenerate rectangle scores 0, which is below kUndecided, so the caller dissolves the table.
  if (bounds.Height() <= 1 || bounds.Width() <= 0) return 0;
  const zqAxes axes = AxesOf(table.domOrientation);
  // When no prototype lies in the table, these values stay: a perfect grid, but only one cell,
  // which StructureScore cuts unless the table has enough lines.
  int32_t rows = 1, columns = 1, grid = 100;
  for (const zqTblPrototype* prototype : TablePrototypesIn(page.highConfTables)) {
    if (!bounds.Contains(prototype->outerRect, kInside)) continue;
    // A scale or diagrams in the grid decide the case at once, whatever the other scores would be.
    if (HasScale(*prototype, *page.cso) || HoldsDiagrams(*prototype, *page.cso)) return 0;
    rows = prototype->GetNumbOfRows();
    columns = prototype->GetNumbOfCols();
    // Rows are counted along the text lines, so for turned text the prototype's rows and columns
    // change places.
    if (!axes.horizontal) std::swap(rows, columns);
    grid = prototype->confidence;
    break;
  }
  const int32_t structure = StructureScore(table, rows, columns);
  // This return comes before the surroundings are looked at, so labels stays empty.
  if (structure < kHopeless) return structure;
  const int32_t vicinity = VicinityScore(page, table, axes, labels);
  int32_t size = 100;
  if (page.textRect.IsValid()) {
    // The page's own text rectangle grows to hold the table, which keeps the share at 100 percent
    // or less. Tables rated later are measured against the larger rectangle.
    page.textRect.Enclose(bounds);
    size =
        zqRamp(zqScaled(axes.ColumnSize(bounds), 100, axes.ColumnSize(page.textRect)), {0, 50}, {100, 100});
  }
  // The grid counts double. A grid of 40 with structure 100, size 60 and vicinity 6 gives (80 +
  // 100 + 60 + 6) / 5 = 49, and the table is dissolved; with vicinity 25 it gets 53 and stays.
  return (2 * grid + structure + size + vicinity) / 5;
}

/// Makes one element of the drawings in a table object, and puts all that it holds back on the page. Null
/// when it has no drawings.
zqGraphicElem* UnpackTable(zqRegionPage& page, zqCSO& table) {
  const zqRect bounds = table.m_visRect;
  zqGraphicElem* figure = nullptr;
  // The children are only gathered during the loop and moved after it, because moving one at once
  // would break the walk over its siblings.
  zqObjList<zqCSO> text, drawings;
  for (zqCSO* kid = table.FirstKid(); kid != nullptr; kid = kid->Next()) {
    if (kid->IsOfType(zqLinesAndAnnots)) text.add(*kid);
    if (!kid->IsOfType(zqAnyDrawing)) continue;
    drawings.add(*kid);
    zqGraphicElem* element = nullptr;
    if (!Succeeded(page, MakeGraphicElem(page, *kid, &element)) || element == nullptr) return nullptr;
    // The first drawing becomes the figure and takes the table's rectangle; the others are merged
    // into it.
    if (figure != nullptr) {
      AddGrElem(page, *figure, *element);
    } else {
      figure = element;
      figure->grType = zqGrFigure;
      figure->rect = bounds;
    }
  }
  if (!text.MoveUnder(page.cso, true, false) || !drawings.MoveUnder(page.cso, true, false))
    page.status = zqStatusNoMemory;
  if (figure == nullptr) return nullptr;
  // The figure counts as filling the table's whole rectangle, not just the strokes of its
  // drawings.
  figure->area = figure->rectArea = static_cast<int64_t>(figure->rect.Area());
  Succeeded(page, figure->location.Set(figure->rect));
  Succeeded(page, figure->SetOutlineRect(figure->rect));
  return figure;
}

/// Dissolves a table. Its lines go to the figure that its drawings make, and are free again without one;
/// either way they are counted.
zqGraphicElem* ConvertTableCsoIntoFigurePrototype(zqRegionPage& page, zqRegCandidate& table, int32_t& lines) {
  zqGraphicElem* figure = UnpackTable(page, *table.cso);
  if (page.status != zqStatusOK) return nullptr;
  for (zqTxtLn& line : page.lines) {
    const bool held = line.containerCSO == table.cso;
    // A line that only bears the table's number, without being contained in its object, loses the
    // number but is neither attached nor counted.
    if (held || (line.containerCSO == nullptr && line.tableNumb == table.number)) line.tableNumb = -1;
    if (!held) continue;
    line.containerCSO = nullptr;
    if (figure != nullptr) {
      AttachOneTextLineToFigure(page, *figure, line.index, lines);
    } else {
      ++lines;
    }
  }
  if (figure != nullptr) {
    GraphicsToTextRelation(page, figure);
    figure->figureOrigin = zqFigFromTable;
  }
  // The object goes last, since the loop above compares each line's container with it. The
  // exchange leaves no dangling pointer in the candidate, and an object that still has children is
  // kept.
  if (table.cso->NumKids(true) == 0) zqCSO::Delete(std::exchange(table.cso, nullptr), false);
  return figure;
}

// --- Figures that are tables

/// What the table finder thought of the place: at most 25.
int32_t DoubtfulTableEvidence(const zqRegionPage& page, const zqRect& figure) {
  constexpr int32_t kInside = 90;  // percent
  for (const zqTblPrototype* table : TablePrototypesIn(page.lowConfTables)) {
    if (!RectsOverlap(table->innerRect, figure) || !table->outerRect.Contains(figure, kInside)) continue;
    const uint64_t whole = table->outerRect.Area();
    // The product is formed before the division, so small shares are not lost: a table of
    // confidence 80 and area 1000 over a figure of area 600 gives 20 * 600 / 1000 = 12.
    return static_cast<int32_t>(table->confidence / 4u * std::min(figure.Area(), whole) / whole);
  }
  return 0;
}

/// How sure it is that the figure's text stands in columns; nothing when it has too little, or no gutter.
std::optional<int32_t> ColumnEvidence(zqRegionPage& page, const zqGraphicElem& figure) {
  constexpr int32_t kTooFewLines = 3;
  // The text of a table stands between its rules, that of a chart round them.
  const zqRect drawn = DrawnPartOf(figure);
  const auto isInside = [&](const zqTxtLn* line) { return RectsOverlap(drawn, line->cso->m_visRect); };
  if (std::ranges::none_of(LinesOf(page, figure), isInside)) return std::nullopt;
  zqTxtLnSelector selector;
  selector.figureNumb = figure.id;
  selector.orientation = page.pageOrientation;
  zqHistogram profile;
  int32_t taken = 0, all = 0;
  // At least four lines must have gone into the profile, and clearly more than half: of 10 lines,
  // 6 are too few and 7 are enough.
  if (MakeDominantTextXHist(page, selector, profile, &taken, &all) != zqStatusOK || taken <= kTooFewLines ||
      taken <= all / 2 + 1)
    return std::nullopt;
  // This is a reference to the page's own list, so rating a figure changes page.regionSeparators.
  std::vector<zqColSepar>& gutters = page.regionSeparators;
  EvaluateHistogramMins(ProfileSettingOf(page), profile, figure.rect, AxesOf(page.pageOrientation).horizontal,
                        false, gutters);
  if (gutters.empty()) return std::nullopt;
  const int32_t asTable = EvaluateMinBasedSepars(page, profile, gutters, nullptr);
  int32_t sum = 0;
  for (const zqColSepar& gutter : gutters) sum += gutter.confidence;
  // The better of two views counts: gutters of 40, 60 and 80 average 60, which wins over a joint
  // rating of 45.
  return std::max(asTable, sum / static_cast<int32_t>(gutters.size()));
}

// The ruling lines found within a figure, joined into one area, and whether one of them spans
// nearly the full extent.
struct Ruling {
  zqComplex area;
  bool fullLine = false;  ///< one runs from side to side
};

// Gathers single and double rules that lie almost wholly in the figure. A beam that is marked as
// both horizontal and vertical, or as neither, has no clear direction and is left out.
Ruling RulingIn(const zqRegionPage& page, const zqRect& figure) {
  constexpr int32_t kInside = 95, kMostMissing = 10;  // percent
  Ruling ruling;
  for (const zqBeam& beam : BeamsOf(page.rulingLines.get())) {
    if ((beam.type != zqBeamRuling && beam.type != zqBeamDouble) || beam.horizontal == beam.vertical ||
        !figure.Contains(beam.rect, kInside))
      continue;
    const zqAxes axes{beam.horizontal};
    const int32_t room = axes.ColumnSize(figure);
    // The length is measured along the beam's own direction: in a figure 500 wide, a rule of 460
    // misses 8 percent and counts as a full line, one of 450 does not.
    ruling.fullLine |= zqScaled(room - axes.ColumnSize(beam.rect), 100, room) < kMostMissing;
    ruling.area += beam.rect;
  }
  return ruling;
}

/// Lowers a score by what the figure draws besides its ruling lines.
int32_t WeighOtherDrawings(const zqGraphicElem& figure, const zqComplex& rules, int32_t score,
                           bool foundAsTable) {
  constexpr int32_t kOnRules = 90;  // percent
  constexpr int32_t kFew = 3, kMost = 7;
  int32_t count = 0;
  zqComplex drawn;
  const auto add = [&](const zqGraphicElem& part) {
    // Parts that lie on the ruling lines are no extra drawing. Once more than kMost others are
    // counted the result is 0 anyway, so the rest need not be joined.
    if (count > kMost || rules.Contains(VisibleShape(part), kOnRules)) return;
    ++count;
    drawn += VisibleShape(part);
  };
  add(figure);
  for (const zqGraphicElem* component : figure.components) add(*component);
  // In a figure of area 64000, up to three parts of at most 1000 in all are ignored, while more
  // than 2000 rules a table out.
  if (drawn.IsEmpty() || (count <= kFew && drawn.Area() <= figure.rect.Area() / 64)) return score;
  if (count > kMost || drawn.Area() > figure.rect.Area() / 32) return 0;
  // In between, a figure the table finder had not noticed loses a quarter: 60 falls to 45 and
  // stays a figure, and 67 is the least that still reaches 50.
  return foundAsTable ? score : score * 3 / 4;
}

/// 0 to 100.
int32_t ThisFigureLooksLikeTable(zqRegionPage& page, const zqGraphicElem& figure) {
  constexpr int32_t kHopeless = 10, kWeak = 20, kRuled = 60;  // scores
  constexpr int32_t kOnRules = 90;                            // percent
  if (!figure.rect.IsValid() || page.rulingLines == nullptr || page.rulingLines->GetCount() == 0) return 0;
  const std::optional<int32_t> gutters = ColumnEvidence(page, figure);
  if (!gutters) return 0;
  const int32_t doubtful = DoubtfulTableEvidence(page, figure.rect);
  // The table finder's doubtful opinion closes part of the gap to 100: with 25, a score of 60
  // rises to 70. With 0 the score stays as it is.
  const auto raised = [doubtful](int32_t score) { return zqRamp(doubtful, {0, score}, {100, 100}); };
  const int32_t columns = raised(*gutters);
  if (columns < kHopeless) return 0;
  const Ruling ruling = RulingIn(page, figure.rect);
  // Without a rule from side to side the gutters must be convincing on their own.
  if (ruling.area.IsEmpty() || (!ruling.fullLine && columns < kWeak)) return 0;

  // Text in gutters together with ruling lines is worth at least 60, already above kUndecided;
  // only other drawings can bring it down again.
  const int32_t score = std::max(columns, kRuled);
  const zqComplex& outline = figure.outline.GetComplex();
  if (!outline.IsEmpty() && ruling.area.Contains(outline, kOnRules)) return score;
  // A figure ruled out with 0 is raised to 25 at most, so it still stays below kUndecided.
  return raised(WeighOtherDrawings(figure, ruling.area, score, doubtful > 0));
}

/// The figure's lines become a final region, and its drawings decoration. Null when it has no lines.
zqRegCandidate* ConvertFigureToRegionCandidate(zqRegionPage& page, zqGraphicElem& figure) {
  zqTxtLnSelector selector;
  selector.figureNumb = figure.id;
  zqRegCandidate* region = nullptr;
  if (MakeRegAndPutInList(page, page.regionList.get(), selector, &region, true) != zqStatusOK ||
      region == nullptr)
    return nullptr;
  const zqRect bounds = region->complex.BoundRect();
  // The region is widened to its full rectangle only if that does not reach out of the figure, so
  // it cannot claim ground beyond it.
  if (figure.rect.Contains(bounds, 100)) region->complex.Set(bounds);
  region->columnNumb = figure.columnNumber;
  region->hierLevel = figure.hierLevel;
  region->hierParentType = figure.hierParentType;
  region->state = zqRegFinal;
  // Only done once the region exists, so that a figure without lines keeps its type.
  figure.grType = zqGrArtifact;
  return region;
}

}  // namespace

int16_t ConvertLowConfTables(zqRegionPage& page, int32_t& framesMade, int32_t& keptCount) {
  framesMade = keptCount = 0;
  if (page.lowConfTables == nullptr) return page.status;
  for (zqListElement *e = page.lowConfTables->Head(), *next; e != nullptr; e = next) {
    // Fetched beforehand, because the element may move to another list below.
    next = e->Next();
    const zqTblPrototype& table = PayloadOf<zqTblPrototype>(e);
    if (EvaluateLowConfTable(table) || AreBoxesApart(table, *page.cso)) {
      if (page.tablePrototypes == nullptr) page.tablePrototypes = std::make_unique<zqList>();
      // The element itself changes lists, with its prototype. One that becomes a frame stays in
      // lowConfTables, where DoubtfulTableEvidence can still find it.
      page.lowConfTables->Detach(e);
      page.tablePrototypes->Append(e);
      ++keptCount;
    } else {
      // An equal frame already in the list is a success too, so framesMade counts tables rather
      // than new entries.
      if (!Succeeded(page, AddFrame(page, table))) break;
      for (const zqBeam& beam : table.depot.beams) DisableFrameTableBeam(page, beam.rect);
      ++framesMade;
    }
  }
  return page.status;
}

int32_t DisableFrameTableBeam(zqRegionPage& page, const zqRect& rect) {
  constexpr int32_t kInside = 50;  // percent
  int32_t count = 0;
  for (zqBeam& beam : BeamsOf(page.rulingLines.get())) {
    // Beams disabled earlier are passed over, so overlapping rectangles do not count a beam twice.
    if (beam.disabled || !rect.Contains(beam.rect, kInside)) continue;
    beam.disabled = true;
    ++count;
  }
  return count;
}

int16_t ReevaluateTables(zqRegionPage& page, int32_t& convertedCount, int32_t& attachedLines) {
  convertedCount = attachedLines = 0;
  for (zqListElement *e = page.tableList->Head(), *next; e != nullptr; e = next) {
    next = e->Next();
    zqRegCandidate& table = CandidateOf(e);
    // Nested tables, candidates without an object and program listings are not judged.
    if (table.hierParentType != 0 || table.cso == nullptr || IsListing(*table.cso)) continue;
    std::vector<int32_t> labels;
    const int32_t confidence = RecalcTableConfidence(page, table, labels);
    // A confidence of exactly 50 still dissolves the table.
    if (confidence > kUndecided) continue;
    zqGraphicElem* figure = ConvertTableCsoIntoFigurePrototype(page, table, attachedLines);
    if (page.status != zqStatusOK) break;
    if (figure != nullptr) {
      // These turned labels stand outside the table, so the conversion did not take them along.
      // Without a figure they stay as they are.
      for (int32_t line : labels) AttachOneTextLineToFigure(page, *figure, line, attachedLines);
      // Replaces the origin set by the conversion and keeps ConvertTableTypeFiguresIntoRegions
      // away from this figure.
      figure->figureOrigin = zqFigFromRuledStructure;
      figure->tableConfidence = confidence;
      figure->formConfidence = table.formConf;
    }
    ++convertedCount;
    // The candidate is deleted last, since its form confidence is still read above.
    page.tableList->Delete(e);
  }
  return page.status;
}

int16_t ConvertTableTypeFiguresIntoRegions(zqRegionPage& page, int32_t& count) {
  count = 0;
  for (zqGraphicElem& figure : Principals(page)) {
    // A figure with a caption, or one nested in something else, stays a figure without being
    // rated.
    if (!figure.IsGrFigure() || figure.figureOrigin == zqFigFromRuledStructure || figure.hierLevel != 0 ||
        figure.captionLineCount != 0)
      continue;
    const int32_t score = ThisFigureLooksLikeTable(page, figure);
    if (score < kUndecided) continue;
    zqRegCandidate* region = ConvertFigureToRegionCandidate(page, figure);
    if (page.status != zqStatusOK) break;
    if (region == nullptr) continue;
    EvalConfidenceReg(page, *region, CountValidRegions(page.regionList.get(), false));
    // The score is taken as a percentage of the region's own confidence: 70 on a region of 80
    // gives 56.
    region->tableConf = zqRamp(score, {0, 0}, {100, region->confidence});
    ++count;
  }
  return page.status;
}
