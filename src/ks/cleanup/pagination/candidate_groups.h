#pragma once
#include <cstdint>
#include <map>
#include <queue>
#include <string>
#include <unordered_map>
#include <vector>

#include "ks/cleanup/pagination/doc_data.h"

/// A text near the edge of a page, which may be a running head.
struct zqArtCandidate {
  const zqPGData* record = nullptr;
  zqRect rect;        ///< the effective one
  int32_t shape = 0;  ///< the same for texts that look alike: "Page 12" and "Page 3", not "Chapter 3"
};

/// Sorts the candidates of a document into groups by where they stand. Each is filed under every edge that it
/// is near, and there once for each way in which places can agree; so it belongs to many groups, until the
/// largest of them takes it.
///
/// "Find Pagination Artifacts" adds all, reduces once, and then takes group after group.
class zqCandidateGroups {
 public:
  struct Taken {
    zqDirection edge = zqDirNone;
    zqMatchDir kind = zqMatchNone;
    std::vector<zqArtCandidate> members;  ///< in the order of their pages; none when all are taken
  };

  /// The record must outlive the groups.
  void AddDataToLists(uint32_t edges, const zqPGData& record);
  /// Merges the groups whose places are close.
  void ReduceCandidates();
  /// Its members leave all other groups. Of equal ones the first by edge, kind and place.
  Taken TakeLargest();

 private:
  struct Group {
    zqDirection edge = zqDirNone;
    zqMatchDir kind = zqMatchNone;
    uint32_t location = 0;
    zqRect rect;
    std::vector<size_t> members;  ///< none when it was merged into another
    size_t count = 0;             ///< those of them that are not taken
  };
  /// Only groups of one family can merge: edge, kind, and the shape of texts of many lines, else -1.
  using Family = std::tuple<zqDirection, zqMatchDir, int32_t>;

  int32_t ShapeOf(const zqTmpStr<wchar_t>& text);
  void Reduce(const std::vector<Group*>& family);
  bool CanMerge(const Group& a, const Group& b, bool exact) const;
  void MergeMatches(Group& a, Group& b) const;
  bool IsOnEarlierPage(size_t a, size_t b) const {
    return m_candidates[a].record->m_page < m_candidates[b].record->m_page;
  }

  std::vector<zqArtCandidate> m_candidates;
  std::unordered_map<std::string, int32_t> m_shapes;
  std::vector<Group> m_groups;                             ///< after reducing, by edge, kind and first place
  std::map<Family, std::map<uint32_t, size_t>> m_filed;    ///< before: their numbers, by location
  std::vector<std::vector<size_t>> m_groupsOf;             ///< by candidate; none when it is taken
  std::priority_queue<std::pair<size_t, size_t>> m_sizes;  ///< count as last seen, and place from the end
};
