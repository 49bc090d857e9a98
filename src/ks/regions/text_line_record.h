#pragma once
#include <cstdint>

#include "foundation/complex.h"
#include "foundation/rect.h"

class zqCSO;
class zqGraphicElem;
class zqRegCandidate;
struct zqTxtLnSelector;

/// What region finding knows of one text line, or of another object with text, such as a form field.
///
/// "Find Regions" makes an array of them for each page and lets it go with the page. The steps tell by
/// running numbers what a line belongs to: a region candidate, a figure, a ruled table, a frame, a flow; -1
/// is none. Region and figure exclude each other, and so do region and table. Nothing here is owned.
struct zqTxtLn {
  bool IsTxtLine() const;
  /// Remembers the figure that covers most of the line; answers the share known before.
  int32_t UpdateIntersFigure(int32_t figure, int32_t overlap);
  /// Whether the bodies of the glyphs, not their descenders, reach into the rectangle, with at least this
  /// share of the line's height.
  bool SignificantOverlap(const zqRect& rect, int32_t percent) const;
  bool OwnsGraphBullet() const;
  /// A text annotation counts as one line of this size, however high its box is.
  void SetCombinedFrameForTxtAnnot(int32_t size);
  /// The line with its bullet and the rule that decorates it.
  zqRect CombinedFrame() const;
  void InitCombinedFrame();
  void AddCharBullet(zqTxtLn& bulletRecord);
  /// The sides of the frame as the line sees them. Without combined, that of the text alone.
  void OrientedFrame(int32_t* before, int32_t* after, int32_t* start, int32_t* end, bool combined) const;
  /// At most one comes out true; neither for a line whose direction is odd.
  void GetDirection(bool* horizontal, bool* vertical) const;
  /// The frame's extent along the line and across it; false without a direction.
  bool EffSizes(zqSegm& along, zqSegm& cross) const;
  bool SelectIt(const zqTxtLnSelector& selector) const;
  /// Belongs to no table, so regions may have it.
  bool IsFree() const { return containerCSO == nullptr && tableNumb < 0; }

  /// No label, so no drawing takes it.
  bool IsRunningText() const { return runningRow >= 0; }
  /// A word that a table has turned to save room. It counts as upright, as the rest of its row.
  bool IsTurnedCell() const;

  int32_t index = 0;
  zqCSO* cso = nullptr;
  zqRegCandidate* regCandidate = nullptr;  ///< the final region; set late, when all flows are done
  zqGraphicElem* frameElem = nullptr;      ///< the rule under, over or through the line
  zqGraphicElem* graphBullet = nullptr;
  int32_t charBulletLine = -1;  ///< its bullet's record; the line itself when that is its first run
  int32_t bulletOwner = -1;  ///< of a bullet: the line that it introduces
  zqRect charBulletRect;
  int32_t overlapCount = 0;  ///< other lines that overlap this one
  int32_t flowNumb = -1;
  int32_t fontHeight = 0;  ///< of the font of most characters, in engine units
  int32_t figureNumb = -1;
  int32_t regionNumb = -1;
  int32_t tableNumb = -1;
  int32_t frameNumb = -1;
  zqCSO* containerCSO = nullptr;  ///< the table, figure or artifact that has the line
  bool stampLayer = false;        ///< lies over the page like a rubber stamp
  int32_t stampedRegion = -1;     ///< scratch number while a candidate is cut
  int32_t mark = -1;              ///< scratch word of single steps
  int32_t savedRegion = -1;       ///< the part that claims the line while a candidate is cut
  int32_t orientation = -1;
  int32_t frameOrientation = -1;  ///< what the frame around the line says instead
  int32_t writingMode = -1;
  int32_t frameWritingMode = -1;
  int32_t intersFigure = -1;
  int32_t intersFigureOverlap = 0;
  int32_t runningRow = -1;      ///< the row of running text that it stands in
  bool isLabel = false;         ///< of the drawing that it stands beside
  bool flowBreak = false;       ///< a flow ends here
  bool isTextInFigure = false;  ///< no label: its flow went into the figure with it, or it leaves again
  zqRect combinedFrame;         ///< of text annotations only; ask CombinedFrame()
};

/// Which lines a step wants. Each condition can be off: -1, 0 for parentType. A new selector takes every line
/// that no figure, table or stamp has.
struct zqTxtLnSelector {
  void Init() { *this = zqTxtLnSelector(); }
  void SetComplexToCheck(const zqComplex* complex, int32_t mode);

  bool skipFigureLines = true;  ///< counts while figureNumb is off, as the next one with its number
  bool skipRegionLines = false;
  bool skipTableLines = true;
  bool ownRecordOnly = false;  ///< else a bullet is judged by its line
  bool includeStampLines = false;
  int32_t firstLine = -1;
  int32_t lastLine = -1;
  bool figTextOnly = false;
  int32_t regionNumb = -1;
  int32_t figureNumb = -1;
  int32_t frameNumb = -1;
  int32_t flowNumb = -1;
  int32_t mark = -1;
  int32_t orientation = -1;
  int32_t writingMode = -1;
  uint32_t parentType = 0;
  /// How much of a line must lie in the rectangle, and in the complex, where these are set: 0 any part, -1 no
  /// test.
  int32_t checkMode = -1;
  zqRect rectToCheck;
  zqComplex complexToCheck;
};

/// A line among others that are sorted by position.
struct tlRef {
  int32_t index = 0;
  zqCSO* cso = nullptr;
  int32_t orientation = -1;
  int32_t writingMode = -1;
};

/// Whether text of this direction runs along the x axis.
bool IsHorizontalText(int32_t orientation, int32_t writingMode);
