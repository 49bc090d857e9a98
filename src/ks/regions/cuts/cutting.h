#pragma once
#include "ks/regions/region_page.h"

// A candidate is cut into slices, each a candidate of its own.
//
// A step calls InitCutPoints, records cuts, and hands the candidate to MakeAllCuts. isY chooses the cuts
// between rows of lines, else those between columns, whichever way the lines run.

/// A line belongs to the slice that has this share of it, in percent.
constexpr int32_t kHalfInside = 50;

/// Where in its gap a cut is noted.
enum zqCutPlace : int32_t { zqCutAtStart = -1, zqCutInMiddle = 0, zqCutAtEnd = 1 };

/// Valid ones first, then by position: -1, 0 or 1.
int CompareCutPts(const zqCutPoint& a, const zqCutPoint& b);
void InitCutPoints(zqRegionPage& page, bool isY);
/// False when there is no room for more.
bool SetNextCutPoint(zqRegionPage& page, bool isY, int32_t position, int32_t weight, int32_t gapIndex,
                     bool endsSlice, bool startsSlice);
/// A cut in a gap of the candidate; a second one in the same gap adds its weight to the first.
void AddCutPoint(zqRegionPage& page, bool isY, const zqRegCandidate& candidate, int32_t gapIndex,
                 int32_t weight, zqCutPlace place);
/// Sorts the cuts and drops those that repeat or undo their neighbour; tells whether there were any.
bool CleanCutPoint(zqRegionPage& page, bool isY);
int32_t ActualNumbOfCutPoints(const zqRegionPage& page, bool isY);
/// Appends a slice for each piece between the cuts to the complex list, and retires the candidate.
int16_t MakeAllCuts(zqRegionPage& page, bool isY, zqRegCandidate& candidate, int32_t kidState, bool* made);

/// Replaces a candidate whose outline falls into a few pieces with text by one candidate for each.
int16_t SplitDisconnectedReg(zqRegionPage& page, zqList* list, zqRegCandidate& candidate);
/// The connected pieces of an area, the one with its first rectangle last. None when it is in one piece, or
/// in too many to mean anything.
std::vector<zqComplex> FewPiecesOf(const zqComplex& area);

/// Picks the lines that the candidate holds.
zqTxtLnSelector SelectorFor(const zqRegCandidate& candidate);
/// Gives the lines that carry the candidate's number another one; -1 frees them.
void HandOverLines(zqRegionPage& page, const zqRegCandidate& candidate, int32_t number);
/// Disables a candidate that others have replaced. Lines that none of them took become free, so that
/// CatchFugitiveLines finds them a home.
void RetireCandidate(zqRegionPage& page, zqRegCandidate& candidate);

// For other callers: who has which line while a candidate is cut.
void StampRegTextlines(zqRegionPage& page, const zqRegCandidate& candidate, const zqTxtLnSelector& selector);
bool AllLinesReassignedToKids(const zqRegionPage& page, const zqRegCandidate& candidate,
                              const zqTxtLnSelector& selector);
/// Hands the candidate's lines to the kids that have claimed them; false when some stay behind.
bool ValidateKidLinesAssignment(zqRegionPage& page, const zqRegCandidate& candidate);

struct zqLineCensus {
  int32_t elsewhere = 0;  ///< in tables and finished objects
  int32_t inCandidates = 0;
  int32_t inFigures = 0;
  int32_t free = 0;
  int32_t firstFree = -1;
  int32_t lastFree = -1;
};
zqLineCensus CheckAllLinesAssignments(const zqRegionPage& page);
