#pragma once
#include "ks/regions/region_page.h"

// The rows of a candidate and the gaps between them, as records in page.yGapProps. Record i is row i and the
// gap before it.

/// A candidate with more rows is not described, and so not cut between them.
inline constexpr int32_t zqMaxDescribedRows = 1023;
/// The share of the page's height, in percent, in which running heads and feet are expected.
inline constexpr int32_t TOP_PRCNT = 15;
inline constexpr int32_t BOT_PRCNT = 15;

/// The page's extent on the flow axis without these two zones.
zqSegm BodyOf(const zqSegm& sheet);

/// Where the ruling lines of a candidate lie across its lines.
struct zqGapRules {
  OneDSet along;          ///< those that run with the lines
  OneDSet perpendicular;  ///< those that run through the rows
  bool atSide = false;    ///< one of the latter is a border or parts columns, and makes no block of its rows
};

bool CanDescribeRows(const zqRegCandidate& candidate);
/// Builds the records with all evidence for a cut. useColumns: the page's columns matter.
int16_t CalcYGapsProperties(zqRegionPage& page, const zqRegCandidate& candidate, const zqGapRules& rules,
                            bool useColumns);
/// Gives the records 0 to lastRow, which know their rows, the extent and the line size of the picked lines.
/// Passes out the number of these lines.
int16_t SetYPropTxtLinesInfo(zqRegionPage& page, const zqTxtLnSelector& selector, bool crossIsY,
                             int32_t lastRow, int32_t* lineCount);

/// What the alignment of a row is measured against.
struct zqRowMeasure {
  /// 100 for a row with equal margins, in steps of 4.
  int32_t Centring(int32_t disbalance) const;

  zqSegm extent;  ///< of the candidate, along the lines
  int32_t rowHeight = 0;
  int32_t edgeTolerance = 0;    ///< a row that begins or ends so far in is not flush at all
  int32_t centreTolerance = 0;  ///< one whose margins differ by so much is not centred at all
};
zqRowMeasure CalcDisbalanceEvalParams(const zqRegionPage& page, const zqRegCandidate& candidate);
/// By how much the two margins of a row differ.
int32_t TextlineDisbalance(const zqSegm& extent, const txtProjProp& row);

/// Finds the gutters that the candidate's own lines leave, in page.regionSeparators.
int16_t FindGutters(zqRegionPage& page, const zqRegCandidate& candidate, bool smoothed);
/// From where to where a separator runs: between its corrected ends, when it has some that are apart.
zqSegm SpanOf(const zqColSepar& separator);
