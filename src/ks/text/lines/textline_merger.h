#pragma once
#include <list>
#include <map>
#include <vector>

#include "engine/ks.h"
#include "ks/text/lines/line_obstacles.h"
#include "model/cso_types.h"

class zqTextLine;

/// "Merge Textlines" joins the lines of a region that a reader sees as one: pieces between which the page
/// drew something else, wide gaps after bullets and section numbers, raised and lowered signs.
///
/// On the way it recognises lone page numbers in the corners and at the sides, and lines at an odd angle, and
/// takes them out of the text.
class zqTextlineMergerKS : public zqKS {
 public:
  zqTextlineMergerKS(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Merge Textlines"; }
  bool Initialize(zqCSO* page) override;
  bool Process(zqCSO* region) override;
  bool Finalize(zqCSO* page) override;

 private:
  /// Where a line that is no part of the text stands.
  enum Place : int32_t {
    kTopStart,
    kTopEnd,
    kMiddleStart,
    kMiddleEnd,
    kBottomStart,
    kBottomEnd,
    kOddAngle,
    kPlaces,
    kInText = kPlaces,
  };
  /// A line while its region is merged, and those that it could be joined with, the cheapest first.
  struct zqTextLineGroup {
    zqTextLine* line;
    float size;  ///< of most of its text
    Place place = kInText;
    std::multimap<int32_t, zqTextLineGroup*> candidates;

    bool AtStart() const { return place == kTopStart || place == kMiddleStart || place == kBottomStart; }
    bool AtEnd() const { return place == kTopEnd || place == kMiddleEnd || place == kBottomEnd; }
  };
  using Groups = std::list<zqTextLineGroup>;

  bool ProcessGroups(zqCSO& region, bool& classify, Groups& groups);
  /// Whether there is something to take out of the text.
  bool Classify(zqCSO& region, Groups& groups) const;
  Place Classify(zqTextLine& line, const zqRect& text, const zqRect& page, bool& atEdge) const;
  bool IsLabel(zqTextLine& line) const;
  bool StandsAlone(zqTextLine& line) const;
  void FindCandidates(Groups& groups) const;
  bool MergeCandidates(Groups& groups) const;
  /// What it costs to join two lines; kNever when they must not be.
  int32_t MergeTest(zqTextLineGroup& a, zqTextLineGroup& b, bool ordered) const;
  bool Combine(zqTextLineGroup& kept, zqTextLineGroup& merged) const;
  bool MakeArtifacts(zqCSO& region, const Groups& groups, bool& left);

  static constexpr int32_t kNever = 0x7FFFFFFF;

  int32_t m_threshold = 0;
  zqLineObstacles m_obstacles;
  std::vector<zqRect> m_lineRects;  ///< of all lines of the page
};
