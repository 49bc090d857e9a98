#pragma once
#include <array>
#include <cstdint>

#include "engine/ks.h"
#include "foundation/rect.h"
#include "model/struct_data_records.h"

/// In what two rectangles agree. Running heads keep their height and one of left, centre and right, whatever
/// their text; those at the side of the page keep their width.
enum zqMatchDir : int32_t {
  zqMatchNone = 0,
  zqMatchLeft = 1,  ///< and top and bottom, as the next two
  zqMatchCenter = 2,
  zqMatchRight = 3,
  zqMatchTop = 4,  ///< and left and right, as the next two
  zqMatchMiddle = 5,
  zqMatchBottom = 6,
  zqMatchAll = 7,
};

/// The edges and corners of a page as masks of zqDirection, by a paragraph's artifact location.
inline constexpr std::array<uint32_t, 8> zqPageLocations = {
    zqDirTop | zqDirLeft,    zqDirTop,    zqDirTop | zqDirRight,   zqDirLeft, zqDirRight,
    zqDirBottom | zqDirLeft, zqDirBottom, zqDirBottom | zqDirRight};
inline bool zqIsPageLocation(int16_t location) {
  return location >= 0 && location < std::ssize(zqPageLocations);
}

/// The base of the knowledge sources that work with what the pages have left for the document pass
/// (ks/structure/page_data/page_data.h), and that compare places from page to page.
///
/// Edges are masks of zqDirection: one edge of the page, or two that make a corner.
class zqDocData : public zqKS {
 public:
  using zqKS::zqKS;

  /// How two rectangles at these edges of their pages agree: to an eighth of an inch, or strictly to a
  /// quarter of that.
  static zqMatchDir GetMatchDir(const zqRect& a, const zqRect& b, uint32_t edges);
  /// How well a rectangle sits at an edge or in a corner of an area, 0 to 100.
  static int32_t GetDistGivenDir(const zqRect& area, const zqRect& rect, uint32_t edges);
  /// Of the two edges of a corner the one along which the rectangle lies; none for other masks.
  static zqDirection GetBestDirection(uint32_t edges, const zqRect& rect);
  /// Two pieces of evidence together. It grows beyond 100.
  static uint16_t GetConfidence(uint16_t a, uint16_t b);
  /// Ends the rectangle at the baseline of the paragraph's last line, so that descenders make no difference.
  static void MakeEffectiveRect(const zqPGData* record, zqRect& rect);
  static zqRect EffectiveRect(const zqPGData& record);
  /// In an artifact a field would lose its tag, and whoever cannot see the page could not find it.
  static bool HoldsField(zqCSO& object);

 protected:
  /// Looks up the first three keepers below; one that does not exist is null.
  void FindDocKeepers();
  /// What was stored of a paragraph, figure or table of the document's tree; null when there is nothing.
  zqDgmData* RecordOf(const zqCSO& object) const;

  zqPgPtrArray* m_paragraphData = nullptr;  ///< "ParagraphData"
  zqDgmPtrArray* m_diagramData = nullptr;   ///< "DiagramData"
  zqList* m_artifactData = nullptr;         ///< "ArtifactData", see find_doc_artifacts.h
  zqList* m_classMapLayoutData = nullptr;   ///< "ClassMapLayoutData"
  zqList* m_classMapSpaceData = nullptr;    ///< "ClassMapSpaceData"
};
