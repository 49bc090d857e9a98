#pragma once
#include <cstdint>
#include <vector>

#include "foundation/complex.h"
#include "foundation/list.h"
#include "foundation/outline.h"
#include "foundation/subclass.h"
#include "ks/common/payloads.h"
#include "model/cso_types.h"

class zqCSO;
class zqRegCandidate;

/// What a graphic element has been taken for. Mostly tested as a set of bits, here and there as a whole.
enum zqGrType : int32_t {
  zqGrUnknown = 1,
  zqGrVertLine = 2,
  zqGrHorzLine = 4,
  zqGrBox = 8,       ///< a rule under, over or through a text line
  zqGrTextBox = 16,  ///< a filled rectangle that is large enough to have text on it
  zqGrImage = 64,
  zqGrOther = 128,
  zqGrHorzArrow = 256,
  zqGrVertArrow = 512,
  zqGrCheckBox = 1024,
  zqGrAnnotFrame = 2048,  ///< drawn round an annotation
  zqGrFigure = 4096,
  zqGrBackground = 8192,  ///< a block with text on it
  zqGrFrame = 0x8000,
  zqGrBullet = 0x10000,
  zqGrArtifact = 0x20000,
  zqGrDifficult = 0x80000,  ///< no figure after all
};

/// The step that made an element a figure, or unmade it. Reading order lets some of them stand alone.
enum zqFigureOrigin : int32_t {
  zqFigPlain = 1,
  zqFigSparse = 8,
  zqFigCaptioned = 9,
  zqFigDense = 12,
  zqFigTextTakenOut = 15,  ///< its lines became a region
  zqFigLargeFrame = 16,    ///< an artifact: a frame round much of the page or of its text
  zqFigFromTable = 18,
  zqFigFromRuledStructure = 19,
  zqFigFromFrame = 21,
  zqFigPostProcessed = 22,
};

/// A drawing or picture that lies directly on the page, or several that belong together: then one of them is
/// the principal element and stands for all, and the others are its components. Some principal elements
/// become figures.
///
/// The elements belong to a list of "Find Regions"; those of the page's figures go on to "Order Regions".
class zqGraphicElem : public zqSubClass {
 public:
  bool IsPrincipal() const { return componentCount > 0; }
  bool ContainsSubType(int32_t types) const { return (grType & types) != 0; }
  bool IsGrFigure() const { return ContainsSubType(zqGrFigure); }
  /// Becomes a figure object: a figure, a block with text on it, or a bullet.
  bool MakesFigure() const { return IsGrFigure() || grType == zqGrBackground || grType == zqGrBullet; }
  /// Has an outline that is kept up to date: a figure, or a block with text on it.
  bool IsFigureOrBlock() const { return IsGrFigure() || grType == zqGrBackground; }
  bool IsHorzArrow() const { return ContainsSubType(zqGrHorzArrow); }
  bool IsVertArrow() const { return ContainsSubType(zqGrVertArrow); }
  bool IsCheckbox() const { return ContainsSubType(zqGrCheckBox); }
  bool IsAnnotFrame() const { return ContainsSubType(zqGrAnnotFrame); }
  bool IsArtifact() const { return grType == zqGrArtifact; }
  /// A line that was once taken for an arrow is none.
  bool IsLine() const { return grType == zqGrHorzLine || grType == zqGrVertLine; }
  /// Fills its rectangle.
  bool IsSolid() const { return area == rectArea; }
  /// Whether text lies on it, not just at its edge.
  bool SignifTextOverlapping() const;

  /// The gap to a rectangle on one side of the page's sides; negative when that does not lie clear of it.
  int32_t DistFromEdgeToRect(zqDirection side, const zqRect& other) const;
  /// The same for a side as text of this orientation sees it; the largest number for odd orientations.
  int32_t EffectiveDistFromEdgeToRect(int32_t orientation, zqDirection side, const zqRect& other) const;
  zqRect FreeSpace() const { return {freeTop, freeBottom, freeLeft, freeRight}; }
  /// Makes a rectangle the outline.
  int16_t SetOutlineRect(const zqRect& shape);

  /// The area that it stands for. It may be the very outline of the page object: copy it before changing it.
  zqComplex* GetLocationPtr();

  // Walks over the principal elements of a list, which may be null.
  static zqListElement* FirstPrincipal(const zqList* list);
  static zqListElement* NextPrincipal(const zqListElement* element);
  static zqGraphicElem* Of(const zqListElement* element) {
    return static_cast<zqGraphicElem*>(element->Private());
  }

  int32_t id = 0;        ///< grows along the list
  uint32_t csoType = 0;  ///< zqCSOType of the object
  int32_t grType = zqGrUnknown;
  zqRect rect;  ///< with all components
  zqComplex location;
  int64_t area = 0;
  int64_t rectArea = 0;
  zqOutline outline;  ///< of a figure
  bool outlineSet = false;
  int32_t figureOrigin = zqFigPlain;
  zqCSO* cso = nullptr;  ///< the object that it was made from
  // The room around it, up to the next text.
  int32_t freeTop = 0;
  int32_t freeBottom = 0;
  int32_t freeLeft = 0;
  int32_t freeRight = 0;
  int32_t overlappedLineCount = 0;
  int32_t crossedLineCount = 0;        ///< lies in it by more than 95 %
  int32_t partlyCoveredLineCount = 0;  ///< by 5 % to 95 %
  int32_t enclosedLineCount = 0;       ///< in its holes
  int32_t captionLineCount = 0;        ///< moved into it
  int64_t crossedLineArea = 0;
  int64_t textOverlapArea = 0;
  int32_t firstLine = -1;  ///< the records of lines that belong to it lie between these
  int32_t lastLine = -1;
  int32_t splitFrom = -1;      ///< number of the piece, when its object was taken apart
  int32_t componentCount = 0;  ///< 0: a component itself
  int32_t mergedInto = -1;     ///< id of its principal element
  /// The elements that were merged into it, in list order. Not to be read once the page is released.
  std::vector<zqGraphicElem*> components;
  zqCSO* figureCso = nullptr;   ///< the figure object made for it
  uint32_t hierParentType = 0;  ///< zqCSOType of the parent; 0 not known yet
  zqRegCandidate* parentRegion = nullptr;
  int32_t hierLevel = -1;
  int32_t headerFooterSide = 0;       ///< -1 at the head of the page, 1 at its foot
  int32_t obstructedSeparators = -1;  ///< gutters between columns that it lies across
  bool spansColumns = false;
  int32_t figureConfidence = -1;
  int32_t tableConfidence = 0;
  int32_t regionConfidence = 0;
  int32_t bulletLine = -1;    ///< the line that it is the bullet of; -1 it may be one, -2 it is none
  bool ground = false;        ///< lies behind running text or round it
  bool hasLabels = false;     ///< stand round it: a chart that is whole
  bool hasNamedBars = false;  ///< a bar chart, whose names may read like text
  bool connected = false;     ///< its shapes, by lines that lead from one to another
  bool filled = false;
  bool stroked = false;
  int32_t columnNumber = -1;
  int32_t inlineScore = 0;  ///< 100: stands in a line like a character
  int32_t formConfidence = 0;
};

/// The principal elements of a list, which may be null: `for (zqGraphicElem& e : zqPrincipals(list))`.
/// Elements may be merged and appended on the way, but the one in hand must stay in the list.
using zqPrincipals = PayloadsOf<zqGraphicElem, &zqGraphicElem::IsPrincipal>;
