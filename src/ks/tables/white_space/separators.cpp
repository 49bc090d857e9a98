/*
 * Carries vertical separators through a table band by band: one starts in the middle of a gap
 * between texts, is led on while it stands in a gap, and closes when text is in its way. An end
 * that is led on is copied from the band, and later steps find it by exact equality, so moving it
 * in between would break the match. The stretching steps then draw the ends out to the middle of
 * row gaps or the table's edge, and the results are added to the page's rules. Short horizontal
 * rules are completed apart from this.
 */
#include "ks/tables/white_space/separators.h"

#include "ks/tables/white_space/segments.h"

namespace wst {
namespace {

bool StandsIn(const zqRect& separator, const zqSegm& gap) {
  return gap.start < separator.left && separator.right < gap.end;
}

bool Reaches(const zqRect& separator, const zqRect& band, bool upward) {
  return upward ? separator.top == band.top : separator.bottom == band.bottom;
}

zqRect LedThrough(zqRect separator, const zqRect& band, bool upward) {
  (upward ? separator.top : separator.bottom) = upward ? band.top : band.bottom;
  return separator;
}

/// Whether it stands beside the text of a row, with no other one in between.
bool IsClosestBeam(const zqSeparators& separators, const zqRect& own, const zqSegm& text) {
  if (text.start == own.right || text.end == own.left) return true;
  int32_t least = kUnmeasured;
  if (own.right < text.start) {
    // The break relies on separators ordered from left to right. For a text that begins at 300,
    // separators ending at 200 and 280 are 100 and 20 away, and only the second is closest.
    for (const zqWSTBeamRect& other : separators) {
      if (other.rect.right > text.start) break;
      least = std::min(least, text.start - other.rect.right);
    }
    return least == text.start - own.right;
  }
  for (const zqWSTBeamRect& other : separators)
    if (other.rect.left >= text.end) least = std::min(least, other.rect.left - text.end);
  return text.end < own.left && least == own.left - text.end;
}

/// Whether the rows above and below a gap both have text there. The last row may be a note, and does not
/// count.
bool IsValidSeparator(const zqLineMatrix& matrix, int32_t gap, const zqRect& rule) {
  // With five rows only the gaps 0 to 2 can pass; gap 3 lies above the last row.
  if (gap + 2 >= RowCount(matrix)) return false;
  const auto meets = [&](int32_t row, bool upward) {
    return std::ranges::any_of(matrix[row].lines, [&](const zqWSTText& line) {
      return Overlap(LedThrough(line.rect, rule, upward), rule);
    });
  };
  return meets(gap, false) && meets(gap + 1, true);
}

}  // namespace

void AccumulateFormTableBeams(const zqRect& band, const OneDSet& gaps, zqSeparators& separators) {
  for (const zqSegm& gap : gaps)
    if (IsRealGap(gap)) separators.push_back({ColumnSeparator(Middle(gap), band)});
}

// Separators in a gap are led on first. Of the others still open, one closes when text lies in its
// way, and one beside all the text stays open without growing.
bool ExpandFormTableBeams(zqSeparators& separators, const zqRect& band, const OneDSet& xSegs, bool upward) {
  bool grown = false;
  for (const zqSegm& gap : Gaps(xSegs)) {
    const auto found = std::ranges::find_if(separators, [&](const zqWSTBeamRect& separator) {
      return separator.open && StandsIn(separator.rect, gap);
    });
    if (found == separators.end()) continue;
    found->rect = LedThrough(found->rect, band, upward);
    grown = true;
  }
  for (zqWSTBeamRect& separator : separators) {
    if (!separator.open || Reaches(separator.rect, band, upward)) continue;
    separator.open = std::ranges::none_of(xSegs, [&](const zqSegm& text) {
      return Overlap(LedThrough(separator.rect, band, upward), RectOver(band.YProj(), text));
    });
  }
  return grown;
}

void AddNewFormTableVertBeams(zqSeparators& separators, const zqRect& band, const OneDSet& xSegs,
                              bool upward) {
  for (const zqSegm& gap : Gaps(xSegs)) {
    // A separator serves a gap only when it already reaches this band, so ExpandFormTableBeams has
    // to run first for the same band, or the gap gets a second one.
    const auto serves = [&](const zqWSTBeamRect& separator) {
      return separator.open && StandsIn(separator.rect, gap) && Reaches(separator.rect, band, upward);
    };
    if (IsRealGap(gap) && std::ranges::none_of(separators, serves))
      separators.push_back({ColumnSeparator(Middle(gap), band)});
  }
}

void ResetBeamEndFlag(zqSeparators& separators, int32_t y, bool atTop) {
  for (zqWSTBeamRect& separator : separators)
    if ((atTop ? separator.rect.top : separator.rect.bottom) == y) separator.open = true;
}

bool IntersectVertBeams(const zqSeparators& separators, const zqRect& area) {
  return std::ranges::any_of(separators, [&](const zqWSTBeamRect& one) { return Overlap(one.rect, area); });
}

void StretchVertBeamTops(const zqLineMatrix& matrix, zqSeparators& separators, const OneDSet& rows,
                         const zqRect& table) {
  for (zqWSTBeamRect& separator : separators) {
    zqRect& rect = separator.rect;
    const auto row = static_cast<int32_t>(std::ranges::find(rows, rect.top, &zqSegm::start) - rows.begin());
    if (row >= rows.Count() || row >= RowCount(matrix)) continue;
    const OneDSet text = GetOneLineXSeg(matrix[row]);
    // Where one row ends at 100 and the next begins at 120, the top moves to 110, the same place
    // to which StretchVertBeamBottoms takes the bottoms from above.
    if (std::ranges::any_of(Gaps(text), [&](const zqSegm& gap) { return StandsIn(rect, gap); }) ||
        IsClosestBeam(separators, rect, Extent(text)))
      rect.top = row == 0 ? table.top : Middle(GapAfter(rows, row - 1));
  }
}

void StretchVertBeamBottoms(zqSeparators& separators, const OneDSet& rows, const zqRect& table) {
  for (zqWSTBeamRect& separator : separators) {
    int32_t& bottom = separator.rect.bottom;
    const auto row = static_cast<int32_t>(std::ranges::find(rows, bottom, &zqSegm::end) - rows.begin());
    if (row < rows.Count()) bottom = row + 1 == rows.Count() ? table.bottom : Middle(GapAfter(rows, row));
  }
}

void ConvertFormTableVertBeams(zqPageRules& rules, const zqSeparators& separators) {
  for (const zqWSTBeamRect& separator : separators) rules.Add(separator.rect);
}

void DoShortHorzLines(zqPageRules& rules, const zqLineMatrix& matrix, const zqRect& table,
                      const OneDSet& columns, const OneDSet& rows) {
  const int32_t fifth = columns.Size() / 5;
  std::vector<zqRect> missing;
  for (int32_t gap = 0; gap + 1 < rows.Count(); ++gap) {
    for (const zqBeam* beam : rules.Touching(GapAfter(rows, gap), true)) {
      const zqRect rule = PlaceOf(*beam);
      // Columns from 0 to 1000 make a fifth of 200, so a rule from 350 to 1000 starts late and is
      // continued from the table's left edge to 350. One short at both ends is continued at its
      // left.
      const bool startsLate = rule.left - columns.Start() > fifth,
                 endsEarly = columns.End() - rule.right > fifth;
      if (!Holds(GapAfter(rows, gap), rule.YProj()) || !(startsLate || endsEarly)) continue;
      const zqRect rest = RectOver(
          rule.YProj(), startsLate ? zqSegm(table.left, rule.left) : zqSegm(rule.right, table.right));
      if (IsValidSeparator(matrix, gap, rest)) missing.push_back(rest);
    }
  }
  // Added after the loop, so that rules does not change while its beams are walked.
  for (const zqRect& rest : missing) rules.Add(rest);
}

}  // namespace wst
