/*
 * Gathers texts near the page edges into overlapping groups by place, merges groups whose places
 * nearly agree, and then hands out the largest group again and again. AddDataToLists files each
 * candidate by index, ReduceCandidates merges within each family and builds the queue, and
 * TakeLargest empties it. The calls must come in that order, because the filing map is given up in
 * reducing and the queue is filled only at its end. Counts fall as members are taken, while the
 * member lists stay as they are.
 */
#include "ks/cleanup/pagination/candidate_groups.h"

#include <algorithm>
#include <numeric>
#include <set>
#include <tuple>
#include <utility>

#include "ks/cleanup/pagination/find_doc_artifacts.h"
#include "ks/common/geometry.h"

/// A number of any length counts as one sign, and every other character as another.
int32_t zqCandidateGroups::ShapeOf(const zqTmpStr<wchar_t>& text) {
  std::string shape;
  for (int32_t i = 0; i < text.length(); ++i) {
    const bool digit = text.CharIsOfType(i, zqCharDigit);
    // A digit directly after a digit adds nothing, so "Page 12" and "Page 3" both become "xxxxx0".
    if (!digit || !shape.ends_with('0')) shape += digit ? '0' : 'x';
  }
  // A new shape gets the number of shapes known before it; a known one keeps its own.
  return m_shapes.try_emplace(std::move(shape), static_cast<int32_t>(m_shapes.size())).first->second;
}

void zqCandidateGroups::AddDataToLists(uint32_t edges, const zqPGData& record) {
  const zqArtCandidate candidate{&record, zqDocData::EffectiveRect(record), ShapeOf(record.m_unicode.Get())};
  const int32_t shape = zqArtTemplate::IsMultiLine(record.m_lineCount) ? candidate.shape : -1;
  for (const zqDirection edge : {zqDirTop, zqDirBottom, zqDirLeft, zqDirRight}) {
    if ((edges & edge) == 0) continue;
    for (const zqMatchDir kind : {zqMatchLeft, zqMatchCenter, zqMatchRight, zqMatchTop, zqMatchMiddle}) {
      const uint32_t location = zqDocData::GetLocationIndex(kind, candidate.rect);
      const auto [filed, isNew] = m_filed[{edge, kind, shape}].try_emplace(location, m_groups.size());
      if (isNew) m_groups.push_back({edge, kind, location, {}, {}, 0});
      Group& group = m_groups[filed->second];
      group.rect.Enclose(candidate.rect);
      // This is the index that the candidate gets when it is appended after the loops, so the
      // append must stay last and happen once. A text near both top and left enters ten groups,
      // five for each edge.
      group.members.push_back(m_candidates.size());
    }
  }
  m_candidates.push_back(candidate);
}

bool zqCandidateGroups::CanMerge(const Group& a, const Group& b, bool exact) const {
  const auto close = [&](uint32_t x, uint32_t y) { return zqDocData::LocationsClose(x, y, a.edge, exact); };
  // A group without members was merged into another and must not take part again.
  if (a.members.empty() || b.members.empty() || !close(a.location, b.location)) return false;
  const auto oneLine = [this](const Group& group) {
    return m_candidates[group.members.front()].record->m_lineCount == 1;
  };
  if (exact && oneLine(a) != oneLine(b)) return false;
  // Else a group could creep over the page, one neighbour at a time.
  const uint32_t merged = zqDocData::GetLocationIndex(a.kind, Enclosing(a.rect, b.rect));
  return close(merged, a.location) && close(merged, b.location);
}

void zqCandidateGroups::MergeMatches(Group& a, Group& b) const {
  a.rect.Enclose(b.rect);
  a.location = zqDocData::GetLocationIndex(a.kind, a.rect);
  const auto added = a.members.insert(a.members.end(), b.members.begin(), b.members.end());
  // Both halves must already be in page order, which ReduceCandidates sees to before any merging.
  std::inplace_merge(a.members.begin(), added, a.members.end(),
                     [this](size_t x, size_t y) { return IsOnEarlierPage(x, y); });
  b.members = {};
}

/// Always merges the first pair that agrees exactly, or when there is none the first that agrees loosely. A
/// merge changes the pairs of its own group only.
void zqCandidateGroups::Reduce(const std::vector<Group*>& family) {
  // False sorts before true, so exact pairs come first, and then those with the lowest group
  // numbers.
  std::set<std::tuple<bool, size_t, size_t>> pairs;  // loose, and the two groups
  const auto consider = [&](size_t a, size_t b) {
    if (!CanMerge(*family[a], *family[b], false)) return;
    pairs.emplace(true, a, b);
    if (CanMerge(*family[a], *family[b], true)) pairs.emplace(false, a, b);
  };
  for (size_t a = 0; a < family.size(); ++a) {
    for (size_t b = a + 1; b < family.size(); ++b) consider(a, b);
  }
  while (!pairs.empty()) {
    const auto [loose, a, b] = pairs.extract(pairs.begin()).value();
    // An earlier merge may have moved or emptied either group since the pair was noted, so it is
    // tested again.
    if (!CanMerge(*family[a], *family[b], !loose)) continue;
    MergeMatches(*family[a], *family[b]);
    // The merged group has a new rectangle and location, so its pairs with all others are judged
    // anew. Old pairs with the emptied group fail the test above.
    for (size_t other = 0; other < family.size(); ++other) {
      if (other != a) consider(std::min(a, other), std::max(a, other));
    }
  }
}

void zqCandidateGroups::ReduceCandidates() {
  // The order among the groups is that of the places where they began.
  std::vector<size_t> order(m_groups.size());
  std::iota(order.begin(), order.end(), 0);
  const auto place = [this](size_t i) {
    return std::tuple(m_groups[i].edge, m_groups[i].kind, m_groups[i].location, i);
  };
  // Sorted before the merging, since that changes the locations.
  std::sort(order.begin(), order.end(), [&](size_t a, size_t b) { return place(a) < place(b); });

  for (Group& group : m_groups)
    std::stable_sort(group.members.begin(), group.members.end(),
                     [this](size_t a, size_t b) { return IsOnEarlierPage(a, b); });
  for (const auto& filed : std::exchange(m_filed, {})) {
    std::vector<Group*> family;
    // The pointers hold because m_groups neither grows nor shrinks until all families are reduced.
    for (const auto& [location, number] : filed.second) family.push_back(&m_groups[number]);
    Reduce(family);
  }

  std::vector<Group> left;
  for (const size_t number : order) {
    if (!m_groups[number].members.empty()) left.push_back(std::move(m_groups[number]));
  }
  m_groups = std::move(left);
  m_groupsOf.assign(m_candidates.size(), {});
  for (size_t i = 0; i < m_groups.size(); ++i) {
    for (const size_t member : m_groups[i].members) m_groupsOf[member].push_back(i);
    m_groups[i].count = m_groups[i].members.size();
    // The place is counted from the end so that of equal counts the earlier group comes out on
    // top: among three groups, number 0 is stored as 3 and number 2 as 1.
    m_sizes.emplace(m_groups[i].count, m_groups.size() - i);
  }
}

zqCandidateGroups::Taken zqCandidateGroups::TakeLargest() {
  while (!m_sizes.empty()) {
    const auto [count, fromEnd] = m_sizes.top();
    m_sizes.pop();
    const Group& group = m_groups[m_groups.size() - fromEnd];
    // The count was noted before other groups took some of these members. Counts only fall, so an
    // entry that is still right is the largest; an outdated one goes back with its present count,
    // or is dropped at zero.
    if (group.count != count) {
      if (group.count > 0) m_sizes.emplace(group.count, fromEnd);
      continue;
    }
    Taken taken{group.edge, group.kind, {}};
    for (const size_t member : group.members) {
      if (m_groupsOf[member].empty()) continue;
      taken.members.push_back(m_candidates[member]);
      // Clearing the list marks the candidate as taken, and each group that held it, this one
      // included, counts one less.
      for (const size_t other : std::exchange(m_groupsOf[member], {})) --m_groups[other].count;
    }
    return taken;
  }
  return {};
}
