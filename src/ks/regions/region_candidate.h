#pragma once
#include <cstdint>

#include "foundation/complex.h"
#include "foundation/histogram.h"
#include "foundation/list.h"
#include "foundation/onedset.h"
#include "foundation/subclass.h"
#include "ks/common/payloads.h"

class zqCSO;
class zqGraphicElem;
class zqList;

/// What is still to be done with a candidate.
enum zqRegState : int32_t {
  zqRegFinal = 0x1,
  zqRegTryCuts = 0x2,  ///< between its rows
  zqRegClassifyAgain = 0x4,
  zqRegTryColumns = 0x8,
  zqRegTryFlows = 0x10,
  zqRegSplitOff = 0x20,
  zqRegDisabled = 0x10000000,  ///< the whole word: replaced by others, or without lines
};

/// The step that made a candidate. Reading order lets some of them stand alone.
enum zqRegOrigin : int32_t {
  zqRegPlain = 0,
  zqRegCutAlong = 2,
  zqRegCutAcross = 3,
  zqRegColumn = 4,
  zqRegColumnPart = 5,
  zqRegAroundFlow = 9,  ///< what was left when a flow was lifted out
  zqRegSeparated = 10,
  zqRegSidebar = 11,
  zqRegLiftedFlow = 13,
  zqRegFigureText = 14,
  zqRegFramed = 16,
};

/// A piece of the page that may become a region: its outline, what its lines have in common, what is still to
/// be done with it, and its place among regions, tables and figures.
///
/// "Find Regions" makes one from text lines, cuts and joins it, and makes a region object of what is left;
/// candidates also stand for ruled tables and for flows of text. The lists of "Find Regions" own them. The
/// lines are not listed here: they carry the candidate's number.
class zqRegCandidate : public zqSubClass {
 public:
  bool IsDisabled() const { return state == zqRegDisabled; }
  bool IsEnabled() const { return !IsDisabled(); }
  /// Maps a rectangle of a page into the coordinates in which its text runs from left to right and top to
  /// bottom.
  static void EffRect(const zqRect& rect, const zqRect& frame, int32_t writingMode, zqRect& out);
  /// How sure it is that the candidate is a ruled form, from the prototypes of a list that lie in it.
  uint16_t CalculateTableFormConfidence(const zqList* tables) const;

  int32_t state = zqRegTryCuts | zqRegClassifyAgain | zqRegTryColumns | zqRegTryFlows;
  int32_t number = 0;
  int32_t parentNumb = -1;  ///< the candidate that it was cut from
  int32_t origin = zqRegPlain;
  zqCSO* cso = nullptr;  ///< the table, or the region made in the end
  zqComplex complex;     ///< outline

  // Directions: what all lines have, 5 and 11 when they differ; and what most of them have.
  int32_t commonOrientation = -1;
  int32_t commonWritingMode = -1;
  int32_t domOrientation = -1;
  int32_t domWritingMode = -1;

  int32_t stampLayer = 0;  ///< -1: lies over the page like a rubber stamp
  int32_t stripCount = 0;
  int32_t lineBands = 0;  ///< rows of lines
  int32_t lineCount = 0;
  int32_t firstLine = -1;  ///< lowest and highest record of its lines
  int32_t lastLine = -1;
  // Across the lines.
  int32_t minThickness = INT32_MAX;
  int32_t maxThickness = 0;
  int32_t avgThickness = 0;
  int32_t minFontHeight = INT32_MAX;
  int32_t maxFontHeight = 0;
  int32_t avgFontHeight = 0;
  // Whether there is something before and after it.
  bool textAbove = false;
  bool textBelow = false;
  bool graphicsAbove = false;
  bool graphicsBelow = false;

  zqHistogram hist;    ///< how many lines there are at each place along them
  OneDSet alongProjs;  ///< where there are any
  OneDSet crossProjs;  ///< the rows
  OneDSet alongGaps;
  OneDSet crossGaps;       ///< gap i lies after row i
  int32_t startAlign = 0;  ///< 100: all lines start at one place
  int32_t endAlign = 0;

  int32_t headerFooter = 0;  ///< -1 at the head of the page, 1 at its foot
  int32_t columnNumb = -1;
  bool tableLike = false;
  bool boxed = false;  ///< a flow that has a frame or a tinted block for itself

  uint32_t hierParentType = 0;  ///< zqCSOType of the parent; 0 not known yet
  zqGraphicElem* hierParentFig = nullptr;
  zqRegCandidate* hierParentReg = nullptr;
  int32_t hierLevel = -1;  ///< 0 directly on the page

  int32_t confidence = -1;
  int32_t tableConf = 0;
  int32_t figureConf = 0;
  int32_t formConf = 0;
  bool fromFigure = false;  ///< made of the text in a figure
  int32_t sourceFigure = -1;
};

/// The candidates of a list: `for (zqRegCandidate& c : zqCandidates(list))`.
using zqCandidates = PayloadsOf<zqRegCandidate>;
using zqEnabledCandidates = PayloadsOf<zqRegCandidate, &zqRegCandidate::IsEnabled>;
inline zqRegCandidate& CandidateOf(const zqListElement* element) {
  return PayloadOf<zqRegCandidate>(element);
}
