/*
 * Cuts a region candidate into strips across its columns, finds the columns of each strip and
 * turns the gaps between them into the page's internal separators. The number of strips comes
 * first, from the size of the page's text and the candidate's length. RegionStrips then creates
 * the strips, joins successive ones whose gaps agree, and makes separators of the groups. Each
 * step works on the list of strips that the step before it left, so their order is fixed. If no
 * strips could be joined, the page is left without internal separators.
 */
#include "ks/regions/columns/separators/region_strips.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/candidates.h"
#include "ks/regions/columns/column_set.h"
#include "ks/regions/cuts/cutting.h"
#include "ks/regions/page_setup.h"
#include "ks/regions/region_candidate.h"
#include "model/cso.h"

using namespace segm;

namespace {

constexpr int32_t kMostStrips = 16;

struct zqRegnStrip {
  bool valid = true;  ///< not when it was joined to an earlier one, or is of no use
  zqRect rect;
  columnSet columns;
};

/// Whether the columns of one strip leave each gap of another open by at least `width`, and stand in none.
bool LeavesGapsOpen(const columnSet& columns, const columnSet& other, int32_t width) {
  for (size_t i = 0; i < other.GapCount(); ++i) {
    const zqSegm gap = other.Gap(i);
    for (const columnCand& column : columns.Columns()) {
      if (!Overlap(column.range, gap)) continue;
      // Equal flags mean that the column covers the whole gap or stands inside it, and both
      // refuse. Otherwise it reaches in from one side: in a gap from 100 to 140 with a width of
      // 12, a column from 20 to 125 takes 25 and leaves 15, which is enough.
      const bool fromBefore = column.range.start <= gap.start, fromAfter = column.range.end >= gap.end;
      if (fromBefore == fromAfter || Length(gap) - gap.OverlapSize(column.range) < width) return false;
    }
  }
  return true;
}

/// The strips of one candidate.
class RegionStrips {
 public:
  RegionStrips(const zqRegionPage& page, const zqRegCandidate& candidate)
      : m_page(page),
        m_candidate(candidate),
        m_bounds(candidate.complex.BoundRect()),
        m_axes{AreLinesHorizontal(page, candidate)} {}

  // Divides by stripCount, which must be at least 1, and appends to m_strips, so it is to be
  // called once.
  void CreateRegStrips() {
    const zqSegm whole = m_axes.Flow(m_bounds);
    const int32_t count = m_candidate.stripCount, length = Length(whole) / count;
    for (int32_t i = 0; i < count; ++i) {
      // Read before emplace_back, after which back() would be the new strip. Strips ahead of the
      // first one with columns are invalid; behind it even an empty strip is valid and can be
      // joined.
      const bool afterValid = i > 0 && m_strips.back().valid;
      const int32_t start = whole.start + i * length;
      zqRegnStrip& strip = m_strips.emplace_back();
      // The last strip takes the remainder: a length of 1000 in 3 strips gives 333, 333 and 334.
      strip.rect = m_axes.Rect(m_axes.Column(m_bounds), {start, i + 1 < count ? start + length : whole.end});
      UpdateStripColumns(strip, ProfileOf(strip.rect));
      strip.valid = afterValid || !strip.columns.Columns().empty();
    }
  }

  /// Answers whether any were joined.
  bool CombineStrips() {
    if (!SumHasValley()) return false;
    bool combined = false;
    for (size_t first = 0, next; first < m_strips.size(); first = next) {
      zqRegnStrip& strip = m_strips[first];
      // A strip without a gap cannot begin a group, but it can still be joined to an earlier strip
      // whose gaps it leaves open.
      strip.valid = strip.valid && strip.columns.GapCount() > 0;
      for (next = first + 1; strip.valid && next < m_strips.size(); ++next) {
        if (!m_strips[next].valid) continue;
        if (!CompatibleStrips(strip, m_strips[next])) break;
        // The columns are found anew after each joining, so the next strip is compared with the
        // whole group and not just with its neighbour.
        Merge2Strips(strip, m_strips[next]);
        combined = true;
      }
    }
    return combined;
  }

  void MakeInternalSeparatorsFromStrips(std::vector<zqColSepar>& separators) const {
    const int32_t usefulWidth = zqScaled(m_axes.ColumnSize(m_bounds) / 6, 75, 100);
    for (size_t i = 0; i < m_strips.size(); ++i) {
      const zqRegnStrip& strip = m_strips[i];
      if (!strip.valid || !strip.rect.IsValid()) continue;
      size_t last = i;  // of the strips that were joined to it
      // Joined strips are invalid but keep their own rect, which starts inside the enlarged rect
      // of the group. An invalid strip behind the group starts no earlier than the group's end and
      // stops the search.
      while (last + 1 < m_strips.size() && !m_strips[last + 1].valid &&
             m_axes.Flow(m_strips[last + 1].rect).start < m_axes.Flow(strip.rect).end)
        ++last;
      const std::vector<columnCand>& columns = strip.columns.Columns();
      for (size_t gap = 0; gap < strip.columns.GapCount() && separators.size() < zqColSepar::kMostInner;
           ++gap) {
        zqColSepar& separator = separators.emplace_back(strip.columns.SeparatorIn(gap));
        separator.firstStrip = static_cast<int32_t>(i);
        separator.lastStrip = static_cast<int32_t>(last);
        // The gap lies between the columns of the same and the next index, and one wide neighbour
        // is enough.
        separator.valid = std::max(columns[gap].Width(), columns[gap + 1].Width()) >= usefulWidth;
      }
    }
  }

 private:
  /// A line counts in every strip that it reaches into.
  zqHistogram ProfileOf(const zqRect& rect) const {
    zqTxtLnSelector selector = SelectorFor(m_candidate);
    selector.rectToCheck = rect;
    selector.checkMode = 0;
    selector.parentType = zqTypePage;
    zqHistogram profile;
    // A negative firstLine ends the loop at once and leaves the profile empty.
    for (int32_t i = m_candidate.firstLine; i >= 0 && i <= m_candidate.lastLine; ++i) {
      if (SelectTextlineFromArray(m_page, i, selector))
        profile += m_axes.Column(m_page.lines[static_cast<size_t>(i)].cso->m_visRect);
    }
    return profile;
  }

  void UpdateStripColumns(zqRegnStrip& strip, zqHistogram profile) const {
    strip.columns = columnSet(std::move(profile), strip.rect, m_axes);
    strip.columns.ValidateColumns(m_bounds, m_page.rulingLines.get());
  }

  /// Whether all strips together look like anything but one body of text.
  bool SumHasValley() const {
    zqHistogram sum;
    for (const zqRegnStrip& strip : m_strips) sum += strip.columns.Profile();
    const int32_t peak = sum.GetMax();
    int32_t valleys, lowest;
    sum.GetLocalMins(valleys, nullptr, nullptr, &lowest, nullptr, nullptr, nullptr);
    if (peak < zqRegionPage::kMinLinesInColumn || valleys == 0) return false;
    // All three must hold: a lowest value of 2 is never shallow, and with a peak of 40 neither is
    // 4, as 40 / 8 is 5.
    const bool shallow =
        lowest >= 3 && lowest >= peak / 8 && peak - lowest <= 2 * zqRegionPage::kMinLinesInColumn;
    return !shallow;
  }

  // Each call tests only the gaps of its second argument, hence both directions.
  bool CompatibleStrips(const zqRegnStrip& a, const zqRegnStrip& b) const {
    return LeavesGapsOpen(a.columns, b.columns, m_page.minLineSize) &&
           LeavesGapsOpen(b.columns, a.columns, m_page.minLineSize);
  }

  // The rect has to grow first, because UpdateStripColumns finds the columns within it.
  void Merge2Strips(zqRegnStrip& first, zqRegnStrip& second) const {
    first.rect.Enclose(second.rect);
    second.valid = false;
    zqHistogram both = first.columns.Profile();
    both += second.columns.Profile();
    UpdateStripColumns(first, std::move(both));
  }

  const zqRegionPage& m_page;
  const zqRegCandidate& m_candidate;
  zqRect m_bounds;
  zqAxes m_axes;
  std::vector<zqRegnStrip> m_strips;
};

}  // namespace

zqStripSize CalcStripSize(zqRegionPage& page) {
  constexpr int64_t kInch = zqUnitsPerInch;
  const zqRect& text = GetPagePart(page, -1, -1)->frame;
  const int32_t extent = LongerSide(text);
  if (extent <= 1 || page.avgLineSize <= 0) return {};
  const int64_t byLines = std::clamp<int64_t>(
      extent / (int64_t{page.avgLineSize} * zqRegionPage::kMinLinesInColumn), 1, kMostStrips);
  const int64_t byInches = std::min<int64_t>((extent + kInch - 1) / kInch, kMostStrips);
  // The mean of both counts, rounded up: 5 by lines and 10 by inches give 8. Neither is below 1
  // here, so the division that follows is sound.
  const auto count = static_cast<int32_t>((byLines + byInches + 1) / 2);
  return {count, extent / count};
}

void MakeStripBasedInternalSeparators(zqRegionPage& page, zqRegCandidate& candidate) {
  page.internalSeparators.clear();
  const int32_t length = zqAxes{AreLinesHorizontal(page, candidate)}.FlowSize(candidate.complex.BoundRect());
  candidate.stripCount = std::min(zqScaled(length, 1, CalcStripSize(page).size), kMostStrips);
  if (candidate.stripCount < 2) {
    candidate.state &= ~zqRegTryColumns;
    return;
  }
  // Where a flow was lifted out, thin strips would find a column missing.
  if (candidate.origin == zqRegAroundFlow) candidate.stripCount = candidate.stripCount / 2 + 1;
  // Even after the halving at least 2 strips remain: 2 stays 2, 3 becomes 2 and 10 becomes 6.
  RegionStrips strips(page, candidate);
  strips.CreateRegStrips();
  if (strips.CombineStrips()) strips.MakeInternalSeparatorsFromStrips(page.internalSeparators);
}
