#pragma once
#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/cleanup/ruling_lines/neighbours.h"
#include "ks/common/object_cache.h"
#include "run/run_types.h"

inline constexpr int32_t kTouchTolerance = 4;      // units; lines so close touch
inline constexpr int32_t kMaxDoubleLineDist = 32;  // units
inline constexpr int32_t kLineRatio = 3;           // a line is more than so many times as long as thick

/// A ruling line while it is being put together: at first one stroke or one side of a frame, then what that
/// is glued and combined with. Those that are left become the page's beams.
struct zqRawLine : zqBeam {
  /// The lines that continue this one on a side.
  struct Neighbours {
    int32_t count = 0;
    int32_t first = -1;  ///< the place of the first that comes after this line in the array
  };
  Neighbours onLeft, onRight;
};

enum zqOrthLineCacheType {
  kTextCache,        ///< text lines and runs with a colour
  kAnnotCache,       ///< widgets and notes; none while fields are being found or ordered
  kRasterCache,      ///< images, form XObjects and compressed groups
  kVectorCache,      ///< filled paths; as the next three, outside artifacts
  kGraphicCache,     ///< all that is neither text nor a line
  kLineCache,        ///< visible lines and rectangles that are no part of a widget
  kFilledLineCache,  ///< the filled ones of those
  kCacheCount,
};

/// What "Get Orthogonal Lines" knows of the page, or the layer, that it is working on. It lasts for one call
/// of Process, during which the tree does not change.
struct zqRulingPage {
  /// Measures the page and its text.
  zqRulingPage(zqCSO& page, zqRecognitionMode mode, zqKSPassType pass);

  /// Made when it is first asked for.
  const zqObjectCache& Cache(zqOrthLineCacheType type);
  /// For every step of a long loop: true once the user has cancelled.
  bool PingExit();
  /// White on white paper. The white rules of a shaded table can be seen.
  bool IsBlank(const zqCSO& object);
  /// A cell of a table that nobody has ruled: the cells lie on a coloured ground, and of that only thin lines
  /// are seen between them.
  bool IsCellOnGround(const zqCSO& fill);
  /// Web pages rule their tables in the palest gray. A line of that colour along a tint is a piece of the
  /// tint, unless the rules between the columns lead away from it: there the rows begin below a tinted head.
  bool IsPaleRule(const zqCSO& object);
  /// Whether it is the tint of a row, or of a cell in it, where the rows are tinted in turn.
  bool IsStripe(const zqRect& tint);
  /// Whether it draws the box of a widget. Straight lines never do.
  bool IsPartOfAnnot(const zqCSO& object);

  /// Drops the disabled raw lines, sorts the others from the top, and finds their directions.
  void SortRects();
  int32_t LineCount() const { return static_cast<int32_t>(lines.size()); }
  zqLineIndex IndexOfLines();

  zqCSO& cso;
  const zqRecognitionMode mode;
  const zqKSPassType pass;
  /// Forms need every line as it is drawn: none is combined with another, or taken for a check box's side.
  const bool forForms;
  const zqRect pageRect;
  bool whitePage = true;
  bool cancelled = false;

  zqObjectCache textElems;  ///< text lines, runs that are in none, and annotations
  bool mostlyHorizontalText = true;
  int32_t textCount = 0;  ///< of texts and one-line widgets
  // Without any of those, as of very small text.
  int32_t minTextHeight = kMaxDoubleLineDist;
  int32_t avgTextHeight = kMaxDoubleLineDist;
  int32_t maxTextHeight = kMaxDoubleLineDist;
  int32_t doubleLineDist = kMaxDoubleLineDist;  ///< parallel lines so close are one

  std::vector<zqRawLine> lines;
  int32_t horzCount = 0;  ///< of the raw lines, when they were last sorted
  int32_t vertCount = 0;

  std::unique_ptr<zqList> beams = std::make_unique<zqList>();  ///< the result: barcodes, then lines
  // The beams that may rule a table, sorted across their direction.
  std::vector<zqBeam*> horzRefs, vertRefs;

 private:
  /// Whether a good part of a line runs over other colours.
  bool StandsOutFromBelow(const zqCSO& object) const;
  /// Whether tints touch a white rule on both sides, or above it alone where it closes the columns of a
  /// table. They need not meet below it, so the paper may show there.
  bool PartsTints(const zqCSO& rule);
  /// Whether a tint of its colour lies under a rule, or right beside it.
  bool RunsAlongItsTint(const zqCSO& rule);
  bool IsCoveredWithCells(const zqCSO& ground);
  void MakeTextElemArray();
  void EvalTextElemArray();
  std::vector<zqCSO*> ObjectsOfCache(zqOrthLineCacheType type);

  std::array<std::optional<zqObjectCache>, kCacheCount> m_caches;
  std::optional<std::vector<zqRect>> m_stripes;
  std::map<const zqCSO*, bool> m_coveredWithCells;  ///< the grounds that were asked for
  uint32_t m_pingCount = 0;
};

/// The gap up to which two parallel lines are one, beside text of this height.
int32_t DoubleLinesMergeDist(int32_t textHeight);
/// As 0xRRGGBB: the fill colour, or with strokeFirst the stroke colour if there is one.
std::optional<uint32_t> GetColor(const zqCSO& object, bool strokeFirst);
