#pragma once
#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/rect.h"

class zqXmlStore;
struct zqColSepar;

// The layout record: what is known of the layout of the current page and the pages ahead. "Evaluate
// Environment" writes it anew on every page, "Find Frames" adds its tables, "Find Regions" reads it. Between
// them it lies as text in the document's keeper "DocXmlTree".
//
//     document
//       layout
//         pageFirst, pageLast, rect                 the current page
//         headerPattern ..., footerPattern ...      pageFirst, pageLast, period, confidence, pageSide, rect
//         separatorSet ...                          pageNumb, or pageFirst and pageLast; numbOfSepars,
//         vertical
//           separator ...                           confidence, rect
//       tables
//         table ...                                 pageNumb, and what "Find Frames" needs to continue it
//
// A lookup that meets a missing or malformed element finds nothing.

inline constexpr const char* zqHeaderPatternTag = "headerPattern";
inline constexpr const char* zqFooterPatternTag = "footerPattern";

/// Pages that have their running head, or foot, in one place.
struct zqPagePattern {
  int32_t firstPage = 0;
  int32_t lastPage = -1;
  int32_t period = 0;  ///< 2: every other page
  int32_t confidence = 0;
  int32_t pageSide = 0;  ///< -1 and 1: wholly before and after the middle of the page
  zqRect rect;           ///< of its text on all of them
};

// --- Writing

/// A record of a page with nothing learned yet. From the one before, which may be null, it takes over the
/// tables of the last few pages.
std::unique_ptr<zqXmlStore> StartXmlTree(int32_t page, const zqRect& pageRect, const zqXmlStore* before);
void Store_H_F_Pattern(zqXmlStore& record, const char* tag, const zqPagePattern& pattern);
void SaveSeparSetInXmlTree(zqXmlStore& record, int32_t firstPage, int32_t lastPage,
                           const std::vector<zqColSepar>& separators);
int16_t StoreInDocKeeper(const zqXmlStore& record);

// --- Reading

/// Null when there is none.
std::unique_ptr<zqXmlStore> GetXmlTreeFromKeeper();
/// The separator set that begins at a page. The first page, which may be a title, also takes one that begins
/// up to two pages later; allowPrevious takes one that has lasted at least to the page before.
zqXmlStore* FindXmlSeparSet(const zqXmlStore& record, int32_t page, bool allowPrevious);
/// The rectangles of a set's separators; none when it is null or runs the other way.
std::vector<zqRect> GetDocSeparsFromXmlTree(const zqXmlStore* set, bool wantVertical);
/// The first pattern with this tag that a page belongs to, or null.
zqXmlStore* FindPageContainerInXmlPattern(const zqXmlStore& record, int32_t page, const char* tag);

// For other callers.
/// As GetDocSeparsFromXmlTree, of separators that stand directly in a layout, of which only the first can be
/// horizontal.
std::vector<zqRect> GetLayoutSeparsFromXmlTree(const zqXmlStore& layout, bool wantVertical);
