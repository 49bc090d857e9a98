#include "ks/cleanup/pagination/running_heads.h"

#include <cstdlib>
#include <optional>

#include "ks/common/directions.h"
#include "ks/common/edge_rows.h"
#include "ks/common/geometry.h"
#include "ks/regions/columns/page_environment.h"

using namespace segm;

namespace {

constexpr int32_t kPatternScore = 75;

/// Where on a page a head or foot may be. The head is at the start of the flow axis, however the text is
/// turned.
struct Zone {
  zqAxes axes;
  zqSegm range;    ///< on the flow axis
  bool fromStart;  ///< the outermost band is its first
  int32_t centre;  ///< of the page, on the column axis
};

Zone GetPotentialHeaderFooterLocation(const pageEnvGroup& page, bool header) {
  constexpr int32_t kDepth = 15;  // percent of the page
  const zqAxes axes = AxesOf(page.dominantOrientation);
  const zqSegm whole = axes.Flow(page.pageRect);
  const int32_t depth = zqScaled(Length(whole), kDepth, 100);
  const zqPoint centre = page.pageRect.Center();
  return {.axes = axes,
          .range = header ? zqSegm(whole.start, whole.start + depth) : zqSegm(whole.end - depth, whole.end),
          .fromStart = header,
          .centre = axes.horizontal ? centre.x : centre.y};
}

/// The outermost band of text, if it lies in the zone and keeps away from the text further in.
std::optional<zqSegm> FindLoneBand(const pageEnvGroup& page, const Zone& zone) {
  std::vector<zqSegm> bands;
  for (const zqSegm& band : page.lineBands) bands.push_back(band);
  if (!zone.fromStart) std::reverse(bands.begin(), bands.end());
  bands.erase(bands.begin(),
              std::ranges::find_if(bands, [&](const zqSegm& band) { return Overlap(band, zone.range); }));
  std::vector<zqEdgeRow> rows;
  for (size_t i = 0; i < bands.size(); ++i)
    rows.push_back({.size = Length(bands[i]),
                    .white = i + 1 < bands.size() ? zqClampCoord(GapBetween(bands[i], bands[i + 1])) : 0});
  return zqKeepsAway(rows, page.avgLineSize) ? std::optional(bands[0]) : std::nullopt;
}

/// How alike the lone bands of two pages are: 0, or 50 to 100.
int32_t HeadersFootersYConsistency(const zqSegm& a, const zqSegm& b) {
  constexpr int32_t kSpeck = 8;                               // engine units
  constexpr int32_t kMostDifference = 30, kLeastShared = 80;  // percent
  const int32_t lower = std::min(Length(a), Length(b)), higher = std::max(Length(a), Length(b));
  const int32_t difference = zqScaled(higher - lower, 100, higher),
                shared = zqScaled(a.OverlapSize(b), 100, lower);
  if (lower <= kSpeck || difference > kMostDifference || shared < kLeastShared) return 0;
  return (zqRamp(difference, {kMostDifference, 50}, {0, 100}) +
          zqRamp(shared, {kLeastShared, 50}, {100, 100})) /
         2;
}

/// Whether two pages differ by more than so much in height or in width.
bool SizesDiffer(const zqRect& a, const zqRect& b, int32_t heightBy, int32_t widthBy) {
  return std::abs(a.Height() - b.Height()) > heightBy || std::abs(a.Width() - b.Width()) > widthBy;
}

/// The pages of the window, and how each agrees with each.
class Relations {
 public:
  Relations(std::span<pageEnvGroup* const> pages, bool header) : m_header(header) {
    for (pageEnvGroup* group : pages)
      m_pages.push_back({.group = group, .scores = std::vector<int32_t>(pages.size())});
  }

  /// Answers the best score of a pair.
  int32_t HeadersFootersRelations() {
    for (size_t i = 0; i < m_pages.size() && CompareWithLaterPages(i);) ++i;
    const auto pagesOn = [&](int32_t side) { return std::ranges::count(m_pages, side, &Page::side); };
    if (m_best >= kPatternScore && pagesOn(-1) > 1 && pagesOn(1) > 1) PartLeftAndRightPages();
    return m_best;
  }

  std::vector<zqPagePattern> Patterns(int32_t firstPage) {
    std::vector<zqPagePattern> patterns;
    for (size_t first = 0; first < m_pages.size(); ++first) {
      if (!IsFree(first)) continue;
      const size_t period = !Continues(first, first + 1) && Continues(first, first + 2) ? 2 : 1;
      zqPagePattern& pattern = patterns.emplace_back();
      pattern.firstPage = firstPage + static_cast<int32_t>(first);
      pattern.period = static_cast<int32_t>(period);
      pattern.pageSide = m_pages[first].side;
      for (size_t i = first; i == first || Continues(first, i); i += period) {
        m_pages[i].usedInChain = true;
        pattern.lastPage = firstPage + static_cast<int32_t>(i);
        pattern.confidence = std::max(pattern.confidence, ScoreOf(*m_pages[i].group));
        pattern.rect.Enclose(RectOf(*m_pages[i].group));
      }
    }
    return patterns;
  }

 private:
  struct Page {
    pageEnvGroup* group;
    std::vector<int32_t> scores;  ///< with the later pages, by their places
    int32_t best = 0;
    int32_t side = 0;  ///< known only when its text is first found
    bool usedInChain = false;
  };

  int32_t& ScoreOf(pageEnvGroup& group) const { return m_header ? group.headerScore : group.footerScore; }
  zqRect& RectOf(pageEnvGroup& group) const { return m_header ? group.headerRect : group.footerRect; }

  /// False at a page of another size, where another part of the document begins.
  bool CompareWithLaterPages(size_t i) {
    constexpr int32_t kSameSize = 8;  // engine units
    constexpr int32_t kPartOfSide = 128;
    const pageEnvGroup* own = m_pages[i].group;
    if (own == nullptr || own->lineBands.Count() == 0) return true;
    const Zone zone = GetPotentialHeaderFooterLocation(*own, m_header);
    const std::optional<zqSegm> band = FindLoneBand(*own, zone);
    for (size_t j = i + 1; j < m_pages.size(); ++j) {
      const pageEnvGroup* other = m_pages[j].group;
      if (other == nullptr) continue;
      const zqRect& sheet = own->pageRect;
      if (SizesDiffer(sheet, other->pageRect, sheet.Height() / kPartOfSide, sheet.Width() / kPartOfSide))
        return false;
      if (other->dominantOrientation != own->dominantOrientation ||
          other->dominantWritingMode != own->dominantWritingMode ||
          SizesDiffer(sheet, other->pageRect, kSameSize, kSameSize))
        continue;
      const std::optional<zqSegm> otherBand = FindLoneBand(*other, zone);
      const int32_t score = band && otherBand ? HeadersFootersYConsistency(*band, *otherBand) : 0;
      m_pages[i].scores[j] = score;
      if (score == 0) continue;
      zqSegm both = *band;
      both.Enclose(*otherBand);
      NoteRelation(m_pages[i], score, zone, both);
      NoteRelation(m_pages[j], score, zone, both);
    }
    return true;
  }

  void NoteRelation(Page& page, int32_t score, const Zone& zone, const zqSegm& band) {
    pageEnvGroup& group = *page.group;
    for (int32_t* best : {&m_best, &page.best, &ScoreOf(group)}) *best = std::max(*best, score);
    zqRect& rect = RectOf(group);
    if (rect.IsValid()) return;
    const zqRect area = zone.axes.Rect(zone.axes.Column(group.pageRect), band);
    if (zqPageEnvironment::TextElemsInsideRect(group.lines, area, &rect) == 0) return;
    const zqSegm width = zone.axes.Column(rect);
    page.side = width.end < zone.centre ? -1 : width.start > zone.centre ? 1 : 0;
  }

  /// Heads that change sides make two patterns, and a centred one ends where they begin.
  void PartLeftAndRightPages() {
    for (size_t i = 0; i < m_pages.size(); ++i) {
      Page& page = m_pages[i];
      bool sidesBegun = false;
      for (size_t j = i + 1; j < m_pages.size() && page.best > 0; ++j) {
        if (m_pages[j].best == 0) continue;
        sidesBegun = sidesBegun || m_pages[j].side != 0;
        if (page.side != 0) {
          page.scores[j] = m_pages[j].side == page.side ? (m_best + 100) / 2 : 0;
        } else if (sidesBegun) {
          page.scores[j] = 0;
        }
      }
    }
  }

  bool IsFree(size_t i) const {
    return i < m_pages.size() && !m_pages[i].usedInChain && m_pages[i].best >= kPatternScore;
  }
  bool Continues(size_t first, size_t i) const {
    return IsFree(i) && m_pages[first].scores[i] >= kPatternScore;
  }

  std::vector<Page> m_pages;
  bool m_header;
  int32_t m_best = 0;
};

}  // namespace

std::vector<zqPagePattern> FindRunningHeads(std::span<pageEnvGroup* const> pages, int32_t firstPage,
                                            bool header) {
  Relations relations(pages, header);
  if (relations.HeadersFootersRelations() < kPatternScore) return {};
  return relations.Patterns(firstPage);
}
