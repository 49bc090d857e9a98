/*
 * Turns a page with a single main candidate into a sidebar and a main column. Tests on the
 * separators' counts come first, then the candidate's own histogram is checked as a set of
 * columns. Only after that are candidates made, in a fixed order: the line across the gutter, the
 * sidebar, the main column. The old candidate is retired last, because it takes its lines back
 * when a column cannot be made.
 */
#include "ks/regions/columns/sidebars.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/column_regions.h"
#include "ks/regions/columns/column_set.h"
#include "ks/regions/columns/region_columns.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/region_candidate.h"
#include "ks/regions/results/hierarchy.h"

using namespace segm;

namespace {

/// A sidebar is looked for where the lines begin.
bool SidebarComesFirst(const zqRegionPage& page) { return LinesRunWithAxis(page.pageOrientation); }

/// The outermost separator of a well filled page, when it is its cleanest and has few lines outside and many
/// inside.
const zqColSepar* PossibleSidebarPageSeparator(const zqRegionPage& page) {
  if (page.pageSeparators.empty() || !IsQuarterTurn(page.pageOrientation)) return nullptr;
  const zqAxes axes = AxesOf(page.pageOrientation);
  const int32_t text = axes.ColumnSize(page.orientationRects[static_cast<size_t>(page.pageOrientation)]);
  if (text < zqScaled(axes.ColumnSize(page.pageRect), 5, 6)) return nullptr;

  const bool first = SidebarComesFirst(page);
  const zqColSepar& s = first ? page.pageSeparators.front() : page.pageSeparators.back();
  // With text 600 wide the gutter must be 20 to 75 wide. A valley of 1 means one line across it,
  // which PageSidebarFound handles apart.
  if (s.valley > 1 || Length(s.position) < text / 30 || Length(s.position) > text / 8) return nullptr;
  // Lines across the gutter count in the peaks on both sides, so they are taken off. With 5 lines
  // outside, 25 are needed inside; with 10 it takes 40.
  const int32_t outside = (first ? s.peakBefore : s.peakAfter) - s.valley;
  const int32_t inside = (first ? s.peakAfter : s.peakBefore) - s.valley;
  constexpr int32_t kFewestMainLines = 25;
  if (outside < 2 || inside < std::max(kFewestMainLines, 4 * outside)) return nullptr;
  const auto asClean = [&](const zqColSepar& other) { return &other != &s && other.valley <= s.valley; };
  return std::ranges::any_of(page.pageSeparators, asClean) ? nullptr : &s;
}

// Null when no candidate qualifies and also when a second one does. Running heads and feet and
// text of another direction do not count.
zqRegCandidate* OnlyMainCandidate(const zqRegionPage& page) {
  zqRegCandidate* main = nullptr;
  for (zqRegCandidate& candidate : zqEnabledCandidates(page.complexList.get())) {
    if (candidate.headerFooter != 0 || candidate.commonOrientation != page.pageOrientation) continue;
    if (main != nullptr) return nullptr;
    main = &candidate;
  }
  return main;
}

/// Null unless exactly one line crosses the separator.
const zqTxtLn* OnlyCrossingLine(const zqRegionPage& page, const zqRegCandidate& candidate,
                                const zqColSepar& s) {
  const zqTxtLn* crossing = nullptr;
  for (int32_t i = candidate.firstLine; i >= 0 && i <= candidate.lastLine; ++i) {
    const zqTxtLn& line = page.lines[static_cast<size_t>(i)];
    if (!line.IsTxtLine() || line.orientation != page.pageOrientation ||
        !RectsOverlap(line.CombinedFrame(), s.Rect()))
      continue;
    if (crossing != nullptr) return nullptr;
    crossing = &line;
  }
  return crossing;
}

/// The place just beyond a crossing line, on its side towards the middle of the separator.
int32_t SidebarSeparLimit(const zqTxtLn& line, const zqColSepar& s) {
  constexpr int32_t kHair = 2;  // engine units
  const zqSegm row = zqAxes{s.vertical}.Flow(line.CombinedFrame());
  // On a separator from 100 to 700 the middle is 400: a line at 120 to 132 gives 134, one at 600
  // to 612 gives 598.
  return Middle(row) >= LowMiddle(s.extent) ? row.start - kHair : row.end + kHair;
}

}  // namespace

bool PageSidebarFound(zqRegionPage& page) {
  const zqColSepar* separator = PossibleSidebarPageSeparator(page);
  zqRegCandidate* whole = separator != nullptr ? OnlyMainCandidate(page) : nullptr;
  zqHistogram profile;
  if (whole == nullptr || MakeRegXHistogram(page, *whole, profile) != zqStatusOK) return false;
  const zqAxes axes = AxesOf(page.pageOrientation);
  const zqRect bounds = whole->complex.BoundRect();
  columnSet columns(std::move(profile), bounds, axes, separator->valley);
  if (SidebarColumnInsideRegion(page, *whole, columns) == 0) return false;

  zqRegCandidate* across = nullptr;
  // A higher valley was refused before, so one line should cross here. If none or several are
  // found, the split is given up before anything is made.
  if (separator->valley != 0) {
    const zqTxtLn* line = OnlyCrossingLine(page, *whole, *separator);
    if (line == nullptr) return false;
    const int32_t limit = SidebarSeparLimit(*line, *separator);
    if (axes.Flow(bounds).start < limit && limit < axes.Flow(bounds).end) {
      zqTxtLnSelector selector;
      selector.firstLine = selector.lastLine = line->index;
      if (MakeRegAndPutInList(page, page.complexList.get(), selector, &across, true) != zqStatusOK ||
          across == nullptr)
        return false;
      across->parentNumb = whole->number;
      across->origin = zqRegSidebar;
      MarkHeaderFooter(page, *across);
    }
  }

  const int32_t middle = LowMiddle(separator->position);
  // Both columns share the middle of the gutter as their edge: with a gutter from 200 to 230 one
  // ends at 215 and the other begins there.
  const auto columnOn = [&](bool firstSide) {
    const zqSegm width = axes.Column(bounds);
    return MakeOneColumn(
        page, *whole,
        axes.Rect(firstSide ? zqSegm(width.start, middle) : zqSegm(middle, width.end), axes.Flow(bounds)),
        true);
  };
  zqRegCandidate* sidebar = columnOn(SidebarComesFirst(page));
  // Not tried without a sidebar, so a null main column stands for either failure.
  zqRegCandidate* main = sidebar != nullptr ? columnOn(!SidebarComesFirst(page)) : nullptr;
  if (main == nullptr) {
    for (zqRegCandidate* made : {across, sidebar}) {
      if (made == nullptr) continue;
      AttachTextLinesToReg(page, whole->number, SelectorFor(*made));
      made->state = zqRegDisabled;
    }
    return false;
  }
  sidebar->origin = zqRegSeparated;
  sidebar->columnNumb = 0;
  // CutAtPagewideElems knows the sidebar by this state together with its origin and passes over
  // it.
  sidebar->state = zqRegFinal;
  main->origin = zqRegSidebar;
  main->columnNumb = 1;
  // Not earlier, since a failure above gives the lines back to this candidate.
  RetireCandidate(page, *whole);
  return true;
}
