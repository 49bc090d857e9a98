#pragma once
#include <cstdint>

#include "engine/ks.h"
#include "ks/cleanup/ruling_lines/beam.h"

class zqHistogram;

/// The name of the global page keeper with the places of the page's check boxes: a zqList that owns a zqRect
/// in each element.
inline constexpr char kCheckboxLocationsKeeper[] = "CheckboxLocations";

/// What a set of beams is like.
struct zqOrtSetProperties {
  zqRect area;  ///< around them all; not valid without beams
  int32_t horzCount = 0;
  int32_t vertCount = 0;
  int32_t maxThickness = 0;
  int32_t tolerance = 0;  ///< parallel beams closer than this are one double rule
};

/// "Get Orthogonal Lines" finds the ruling lines of a page, and leaves them in a keeper as beams (beam.h). It
/// changes nothing in the tree.
///
/// Strokes, thin fills, frames and the edges of shaded blocks become raw lines; their pieces are glued and
/// their doubles combined; barcodes and check boxes are set apart; and what is left is examined for
/// underlines and double rules. The static functions are for those who work with the beams later.
class zqOrthogonalLines : public zqKS {
 public:
  zqOrthogonalLines(uint32_t on, uint32_t except);
  const char* Name() override { return "Get Orthogonal Lines"; }
  bool Process(zqCSO* page) override;

  // These append a copy to the page's beams, and begin that list when there is none. The copy is horizontal
  // when it is wider than high, else vertical. They answer a status.
  static int16_t AddBeam(const zqRect& rect, int32_t type);
  static int16_t AddBeam(const zqBeam& beam);
  /// Moves the first virtual beam of the page that lies in oldRect.
  static bool ResetBeam(const zqRect& oldRect, const zqRect& newRect);
  /// Deletes all virtual beams of the page that lie in rect; false when there was none.
  static bool DeleteBeam(const zqRect& rect);
  /// The first beam that matches the mask and lies in rect; with exact, one that has no area may equal it.
  static zqListElement* GetBeamElemFromList(const zqList* list, const zqRect& rect, bool exact, int32_t mask);

  /// Counts the beams that match the mask; with within, those of which it holds so many per cent. Either
  /// count may be null.
  static void CountBeams(const zqList* list, int32_t mask, int32_t* horzCount, int32_t* vertCount,
                         const zqRect* within = nullptr, int32_t percent = 100);
  static zqOrtSetProperties GetOrtSetProperties(zqCSO* page, const zqList* list, int32_t mask);

  // For other callers. The search keeps nothing from run to run and marks no page, so these three have
  // nothing to do.
  static int16_t StoreOrthLinesParams(int32_t*, int32_t*) { return zqStatusOK; }
  static int16_t RetrieveOrthLinesParams(int32_t*, int32_t*) { return zqStatusOK; }
  static void MarkThisPage(const char*, const char*) {}

  // Lists of rectangles, which they own; and, for other callers, of objects, which they do not.
  static bool AddRectToList(zqList& list, const zqRect& rect);
  static bool AddCsoToList(zqList& list, zqCSO* object);
  // These count what lies at least half in limit (null: all), and pass out the box around it and its
  // projections. Outputs may be null; for a null list they are left alone.
  static int32_t ExploreRectList(const zqList* list, const zqRect* limit, zqRect* bounds = nullptr,
                                 zqHistogram* xHist = nullptr, zqHistogram* yHist = nullptr);
  static int32_t ExploreCsoList(const zqList* list, const zqRect* limit, zqRect* bounds = nullptr,
                                zqHistogram* xHist = nullptr, zqHistogram* yHist = nullptr);
};
