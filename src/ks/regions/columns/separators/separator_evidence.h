#pragma once
#include "ks/regions/region_page.h"

// What speaks for or against one separator: the rows on its two sides, ruling lines in it, flows across it.

/// Whether the rows on the two sides are out of step, as those of one text would not be.
bool LinesAtDifferentLevels(const zqRegionPage& page, const zqRegCandidate* candidate,
                            const zqColSepar& separator);
/// 10 when the rows of the lines that the two selectors pick are out of step, else 100.
int32_t JuxtaposeNeighborColumnsProjections(const zqRegionPage& page, const zqRegCandidate& candidate,
                                            const zqTxtLnSelector& first, const zqTxtLnSelector& second);

/// Marks the inner separators in which enough of a ruling line runs, and makes them sure. Answers how many
/// have the mark. Without a candidate they are those of the page.
int32_t CheckVertLinesInsideSeparators(const zqRegionPage& page, const zqRegCandidate* candidate,
                                       std::vector<zqColSepar>& separators);

struct zqFlowVerdict {
  int32_t answer = 0;     ///< 1: the flows confirm the separator; -1: they contradict it
  int32_t agreement = 0;  ///< percent, as the next
  int32_t disagreement = 0;
  int32_t flowCount = 0;  ///< flows that were asked
  OneDSet flowExtents;    ///< where these are, along the separator
};
/// Counts the rows of the flows that keep to one side against those that cross. Only flows that reach into
/// span, on the axis of the columns, are asked.
zqFlowVerdict SeparatorAgreesWithFlows(const zqRegionPage& page, const zqRegCandidate* candidate,
                                       const zqColSepar& separator, const zqSegm& span);
/// The part of an extent on the axis of the columns that lies between the neighbours of a separator, of which
/// the first count are looked at.
zqSegm SpanBetweenNeighbors(const std::vector<zqColSepar>& separators, size_t count, size_t index,
                            zqSegm extent);
