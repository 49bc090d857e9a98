#pragma once
#include <map>
#include <vector>

#include "ks/structure/lists/item_runs.h"

struct zqHeadingCandidates;

/// The paragraphs that count on from each other, such as "I." to "XII.", wherever they stand. Those of one
/// series have one role, whatever stands above or below the single one.
class zqItemSeries {
 public:
  enum Role {
    kAlone,     ///< of no series
    kTitles,    ///< of sections, however plain their type
    kSections,  ///< clauses with long texts below them
    kItems,
  };

  /// What the survey took for headings and is items is none from then on, and what it left out of a series
  /// of titles is one.
  zqItemSeries(zqDocSurvey& doc, zqHeadingCandidates& headings);

  Role RoleOf(uint32_t slot) const;
  /// Whether the first of an item's series stands on the line of another, as "i." does in "(a) i. Name it."
  bool BeginsInside(uint32_t slot) const;
  /// Whether most of an item's series stand in lists, by the slots of those that do.
  bool AreMostly(uint32_t slot, const std::set<uint32_t>& listed) const;

 private:
  struct Series {
    std::vector<uint32_t> slots{};
    Role role = kAlone;
    uint32_t beginsIn = 0;  ///< the slot of the item on whose line its first one stands
  };
  Role FindRole(const zqDocSurvey& doc, const std::vector<uint32_t>& slots) const;
  bool HeadTexts(const zqDocSurvey& doc, const std::vector<uint32_t>& slots) const;

  std::vector<Series> m_series;
  std::map<uint32_t, size_t> m_places;  ///< by slot
};
