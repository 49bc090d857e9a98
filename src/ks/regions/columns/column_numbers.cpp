#include "ks/regions/columns/column_numbers.h"

#include "engine/ks.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/region_candidate.h"
#include "model/text_line.h"

using namespace segm;

namespace {

// --- Column numbers

/// A region, table or figure that can stand in a column.
struct Member {
  zqRect rect;
  int32_t* column;
};

std::vector<Member> MembersOf(const zqRegionPage& page) {
  std::vector<Member> members;
  for (const zqList* list : {page.regionList.get(), page.tableList.get()}) {
    for (zqRegCandidate& c : zqEnabledCandidates(list)) {
      if (c.hierLevel <= 0) members.push_back({c.complex.BoundRect(), &c.columnNumb});
    }
  }
  for (zqGraphicElem& element : Principals(page)) {
    if (element.IsGrFigure() || element.grType == zqGrBackground)
      members.push_back({element.rect, &element.columnNumber});
  }
  return members;
}

/// What each column holds: first what has no column, then column 0 and on.
class ColumnsContents {
 public:
  /// Only so many columns are looked at.
  static constexpr int32_t kMostColumns = 128;

  ColumnsContents(const zqRegionPage& page, const std::vector<Member>& members)
      : m_contents(static_cast<size_t>(std::min(page.nextColumnNumber, kMostColumns) + 1)) {
    const bool horizontal = AxesOf(page.pageOrientation).horizontal;
    for (const Member& member : members) {
      const auto place = static_cast<size_t>(std::max(*member.column, -1) + 1);
      if (place < m_contents.size()) m_contents[place].AddElem(horizontal, member.rect);
    }
  }
  int32_t Count() const { return static_cast<int32_t>(m_contents.size()) - 1; }
  const zqColContent& Of(int32_t column) const { return m_contents[static_cast<size_t>(column + 1)]; }

 private:
  std::vector<zqColContent> m_contents;
};

/// Whether a rectangle is read wholly after a place on the flow axis.
bool LiesBeyond(const zqRect& rect, int32_t place, int32_t orientation) {
  const zqSegm extent = AxesOf(orientation).Flow(rect);
  return ReadsBackwards(orientation) ? extent.end < place : extent.start > place;
}

/// Looks for a member of the other column in a gap of this one, which is `width` wide, and acts on it.
int32_t SeparateColumns(zqRegionPage& page, const std::vector<Member>& members, int32_t column, int32_t other,
                        const zqSegm& width, const zqSegm& gap) {
  constexpr int32_t kInColumn = 60;  // percent
  const zqAxes axes = AxesOf(page.pageOrientation);
  const auto intruder = std::ranges::find_if(members, [&](const Member& m) {
    return std::max(*m.column, -1) == other && Covers(gap, axes.Flow(m.rect)) &&
           width.Contains(axes.Column(m.rect), kInColumn);
  });
  if (intruder == members.end()) return 0;
  if (other < 0) {
    *intruder->column = column;
    return 1;
  }
  int32_t renumbered = 0;
  for (const Member& member : members) {
    if (*member.column != column || !LiesBeyond(member.rect, Middle(gap), page.pageOrientation)) continue;
    *member.column = page.nextColumnNumber;
    ++renumbered;
  }
  if (renumbered > 0) ++page.nextColumnNumber;
  return renumbered;
}

/// Makes the first correction that there is to make.
int32_t CorrectOneColumn(zqRegionPage& page, const std::vector<Member>& members) {
  constexpr int32_t kInGap = 80;  // percent
  const ColumnsContents contents(page, members);
  const auto coreOf = [&](const zqColContent& content) {
    return Inflated(content.bounds, -page.minLineSize);
  };
  for (int32_t column = 0; column < contents.Count(); ++column) {
    const zqColContent& own = contents.Of(column);
    if (own.projections.Count() < 2) continue;
    const zqSegm width = AxesOf(page.pageOrientation).Column(own.bounds);
    const int32_t widestGap = own.projections.MaxGapSize();
    for (int32_t other = -1; other < contents.Count(); ++other) {
      const zqColContent& foreign = contents.Of(other);
      if (other == column || !RectsOverlap(coreOf(own), coreOf(foreign)) || foreign.minExtent >= widestGap)
        continue;
      for (const zqSegm& extent : foreign.projections) {
        zqSegm gap;
        if (!own.projections.GetParentGap(Middle(extent), &gap) || !gap.Contains(extent, kInGap)) continue;
        if (const int32_t renumbered = SeparateColumns(page, members, column, other, width, gap))
          return renumbered;
      }
    }
  }
  return 0;
}

// --- Regions that continue each other

bool MayBeReconnected(const zqRegCandidate& c) {
  return !c.IsDisabled() && IsQuarterTurn(c.commonOrientation) && c.headerFooter == 0 &&
         c.complex.GetNumberOfEntries() == 1;
}

/// Within five percent of each other.
bool AllAlike(std::initializer_list<int32_t> sizes) {
  const auto [least, most] = std::minmax(sizes);
  return most > 1 && (int64_t{most} - least) * 20 < most;
}

/// Whether the last two lines of one region and the next two of the page, with which the other begins, have
/// one font size and one leading.
bool TextRunsOn(const zqRegionPage& page, const zqRegCandidate& earlier, const zqRegCandidate& later) {
  const int32_t last = earlier.lastLine;
  if (last < 2 || last + 1 != later.firstLine || last + 2 >= page.LineCount()) return false;
  const zqTxtLn* lines = &page.lines[static_cast<size_t>(last - 1)];
  if (lines[0].regionNumb != earlier.number || lines[2].regionNumb != later.number ||
      !std::all_of(lines, lines + 4, [](const zqTxtLn& line) { return line.IsTxtLine(); }) ||
      !AllAlike({lines[0].fontHeight, lines[1].fontHeight, lines[2].fontHeight, lines[3].fontHeight}))
    return false;
  const auto baseline = [&](int i) {
    return zqClampCoord(static_cast<zqTextLine*>(lines[i].cso)->BaseLine(false) + 0.5);
  };
  const bool rising = baseline(1) < baseline(0);
  const auto leading = [&](int i) {
    return Length(rising ? zqSegm(baseline(i + 1), baseline(i)) : zqSegm(baseline(i), baseline(i + 1)));
  };
  return AllAlike({leading(0), leading(1), leading(2)});
}

/// Whether a rule that is clearly longer than the two rectangles are wide runs between them.
bool RuleSeparates(const zqRegionPage& page, const zqRect& a, const zqRect& b) {
  const zqAxes axes = AxesOf(page.pageOrientation);
  const zqSegm gap = Between(axes.Flow(a), axes.Flow(b));
  zqSegm both = axes.Column(a);
  both.Enclose(axes.Column(b));
  const int64_t width = Length(both);
  for (const zqGraphicElem& rule : Principals(page)) {
    if (rule.grType != (axes.horizontal ? zqGrHorzLine : zqGrVertLine) || !Covers(gap, axes.Flow(rule.rect)))
      continue;
    const zqSegm length = axes.Column(rule.rect);
    const int32_t shared = length.OverlapSize(both);
    if (shared > width / 16 &&
        ((Covers(length, both) && Length(length) > 8 * width / 7) || Length(length) - shared >= width / 4))
      return true;
  }
  return false;
}

bool ThirdRegionIn(const zqRegionPage& page, const zqRect& area, const zqRegCandidate& a,
                   const zqRegCandidate& b) {
  constexpr int32_t kReachesIn = 25;  // percent
  for (const zqRegCandidate& other : zqEnabledCandidates(page.regionList.get())) {
    if (&other != &a && &other != &b && area.Contains(other.complex.BoundRect(), kReachesIn)) return true;
  }
  return false;
}

/// Whether the first rectangle is read wholly before the second.
bool Precedes(const zqRect& a, const zqRect& b, int32_t orientation) {
  const zqAxes axes = AxesOf(orientation);
  return ReadsBackwards(orientation) ? axes.Flow(b).end <= axes.Flow(a).start
                                     : axes.Flow(a).end <= axes.Flow(b).start;
}

/// Joins two regions, or puts them into one column; answers whether it did the latter.
bool Reconnect(zqRegionPage& page, zqRegCandidate& a, zqRegCandidate& b) {
  if (!MayBeReconnected(a) || !MayBeReconnected(b) || a.commonOrientation != b.commonOrientation ||
      a.commonWritingMode != b.commonWritingMode)
    return false;
  zqRegCandidate &earlier = a.lastLine + 1 == b.firstLine ? a : b, &later = &earlier == &a ? b : a;
  if (!TextRunsOn(page, earlier, later)) return false;
  const zqRect first = a.complex.BoundRect(), second = b.complex.BoundRect();
  const zqRect both = Enclosing(first, second);
  if (ThirdRegionIn(page, both, a, b)) return false;

  int32_t distance = 0, offset = 0;
  if (!RectsOverlap(first, second)) {
    const zqAxes axes{!Overlap(first.YProj(), second.YProj())};  // they follow each other on its flow axis
    distance = axes.Flow(first).DistFrom(axes.Flow(second));
    offset = axes.ColumnSize(both) - axes.Column(first).OverlapSize(axes.Column(second));
  }
  const int64_t twoLines = int64_t{2} * page.minLineSize;
  const bool near = distance < twoLines, aligned = offset < twoLines;
  if (aligned && !RuleSeparates(page, first, second)) {
    if (CombineRegns(page, earlier, later, near) == zqStatusOK && earlier.columnNumb == 0 &&
        later.columnNumb >= 0)
      earlier.columnNumb = later.columnNumb;
    return false;
  }
  if (!near || a.columnNumb < 0 || b.columnNumb < 0 || a.columnNumb == b.columnNumb) return false;
  a.columnNumb = b.columnNumb = Precedes(first, second, a.domOrientation) ? a.columnNumb : b.columnNumb;
  return true;
}

/// One pass over the pairs of regions in list order. Only those of which one begins with the line after the
/// other's last can be joined, so a region's partners are looked up by line.
bool ReconnectPairs(zqRegionPage& page) {
  std::vector<zqRegCandidate*> regions;
  std::unordered_multimap<int32_t, size_t> byFirstLine, byLastLine;
  for (zqRegCandidate& region : zqEnabledCandidates(page.regionList.get())) {
    byFirstLine.emplace(region.firstLine, regions.size());
    byLastLine.emplace(region.lastLine, regions.size());
    regions.push_back(&region);
  }
  const auto nextPartner = [&](const zqRegCandidate& region, size_t after) {
    size_t partner = regions.size();
    for (auto [from, to] :
         {byFirstLine.equal_range(region.lastLine + 1), byLastLine.equal_range(region.firstLine - 1)}) {
      for (; from != to; ++from) {
        if (from->second > after) partner = std::min(partner, from->second);
      }
    }
    return partner;
  };
  bool renumbered = false;
  for (size_t i = 0; i < regions.size() && page.status == zqStatusOK; ++i) {
    for (size_t j = nextPartner(*regions[i], i); j < regions.size() && page.status == zqStatusOK;
         j = nextPartner(*regions[i], j)) {
      const int32_t lastLine = regions[j]->lastLine;
      if (Reconnect(page, *regions[i], *regions[j])) renumbered = true;
      if (regions[j]->lastLine != lastLine) byLastLine.emplace(regions[j]->lastLine, j);
    }
  }
  return renumbered;
}

}  // namespace

int16_t ReconnectRectangularRegions(zqRegionPage& page) {
  // A number travels at least one region further in each pass, unless regions hand numbers round in a circle.
  for (uint32_t pass = 0; pass <= page.regionList->GetCount() && ReconnectPairs(page); ++pass) {
    if (!zqKS::Ping()) return page.status = zqStatusCancelled;
  }
  return page.status;
}

std::vector<zqColContent> EvalColumnsContents(const zqRegionPage& page) {
  const ColumnsContents contents(page, MembersOf(page));
  std::vector<zqColContent> columns;
  for (int32_t column = 0; column < contents.Count(); ++column) columns.push_back(contents.Of(column));
  return columns;
}

int32_t CorrectColumnsNumbers(zqRegionPage& page) {
  const std::vector<Member> members = MembersOf(page);
  int32_t total = 0;
  // Each member can join a column once, and begin a new one once.
  for (size_t round = 0; round < 2 * members.size(); ++round) {
    const int32_t renumbered = CorrectOneColumn(page, members);
    if (renumbered == 0) break;
    total += renumbered;
    if (zqKS::Ping()) continue;
    page.status = zqStatusCancelled;
    break;
  }
  return total;
}
