/*
 * Joins separators that are pieces of one gutter and invalidates those with too little evidence.
 * Joining narrows the first of a pair to the shared white, lengthens it over both extents and
 * marks the other invalid. The three joining functions differ in how much overlap they ask for and
 * whether they start again after a join. The two validating functions work on the page's table,
 * spare separators whose confidence is beyond doubt from their first test, and ask the flows about
 * weak ones. Nothing is erased here, so indices hold throughout.
 */
#include "ks/regions/columns/separators/merge_separators.h"

#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/regions/columns/separators/separator_evidence.h"
#include "ks/regions/page_setup.h"
#include "ks/regions/region_candidate.h"

using namespace segm;

namespace {

using Separators = std::vector<zqColSepar>;

/// What remains is the white that both have, as long as both together.
void MergeSeparators(zqColSepar& kept, zqColSepar& other) {
  // The callers test with Touch first, since two positions that do not overlap have no white in
  // common. Positions 100 to 120 and 110 to 130 leave 110 to 120.
  kept.position = Common(kept.position, other.position);
  kept.extent.Enclose(other.extent);
  kept.correctedEnds = kept.extent;
  kept.correctedEnds.Enclose(other.correctedEnds);
  kept.endsCorrected = true;
  const auto mergeSide = [](int32_t& peak, int32_t& steepness, int32_t otherPeak, int32_t otherSteepness) {
    peak = std::max(peak, otherPeak);
    steepness =
        zqScaled(int64_t{steepness} * peak + int64_t{otherSteepness} * otherPeak, 1, peak + otherPeak);
  };
  mergeSide(kept.peakBefore, kept.steepBefore, other.peakBefore, other.steepBefore);
  mergeSide(kept.peakAfter, kept.steepAfter, other.peakAfter, other.steepAfter);
  kept.rulingLine = kept.rulingLine || other.rulingLine;
  kept.firstStrip = std::min(kept.firstStrip, other.firstStrip);
  kept.lastStrip = std::max(kept.lastStrip, other.lastStrip);
  // The other stays in the table, so the callers' iterators and indices remain good while they go
  // on looping.
  other.valid = false;
}

/// Two inner ones that may be joined: end to end or side by side.
bool InLine(const zqColSepar& a, const zqColSepar& b) {
  return a.IsInner() && b.IsInner() && a.vertical == b.vertical && Meet(a.extent, b.extent);
}

bool Touch(const zqColSepar& a, const zqColSepar& b) {
  return InLine(a, b) && Overlap(a.position, b.position);
}

int32_t NarrowerOf(const zqColSepar& a, const zqColSepar& b) {
  return std::min(Length(a.position), Length(b.position));
}

// Stops after one join, because the kept separator is now narrower and longer and may fit
// neighbours that were turned down before. With widths of 20 and 40 the overlap must be at least
// 15, three quarters of the narrower.
bool MergeFirstAdjacentPair(Separators& separators) {
  for (auto a = separators.begin(); a != separators.end(); ++a) {
    for (auto b = a + 1; b != separators.end(); ++b) {
      if (!InLine(*a, *b)) continue;
      if (b->position.end <= a->position.start) break;
      if (!Touch(*a, *b) ||
          int64_t{4} * a->position.OverlapSize(b->position) < int64_t{3} * NarrowerOf(*a, *b))
        continue;
      MergeSeparators(*a, *b);
      return true;
    }
  }
  return false;
}

/// Narrower than this, a column is a margin.
int32_t MarginWidth(const zqRegionPage& page, const zqRect& text) {
  // On a portrait page a text 1500 wide gives 300; otherwise, a square page included, a text 1400
  // high gives 200.
  return page.pageRect.Height() > page.pageRect.Width() ? text.Width() / 5 : text.Height() / 7;
}

bool IsDoubtful(const zqColSepar& s) { return s.IsInner() && s.confidence <= zqColSepar::kBeyondDoubt; }

// Adds the highest line count on each side, which is less than the number of lines when a side
// holds several columns or staggered lines.
int32_t LinesBeside(const zqColSepar& s) { return s.peakBefore + s.peakAfter; }

// innerCount and index refer to the page's table as it stands, so the caller must count the inner
// ones in that same table.
zqFlowVerdict AskFlows(const zqRegionPage& page, const zqRegCandidate& candidate, size_t innerCount,
                       size_t index) {
  const zqColSepar& s = page.internalSeparators[index];
  const zqSegm whole = zqAxes{s.vertical}.Column(candidate.complex.BoundRect());
  return SeparatorAgreesWithFlows(page, &candidate, s,
                                  SpanBetweenNeighbors(page.internalSeparators, innerCount, index, whole));
}

}  // namespace

// The loop ends because each join takes one separator out of play; this relies on IsInner turning
// down an invalid one, or the same pair would match again.
bool MergeAdjacentSeparators(Separators& separators) {
  bool merged = false;
  while (MergeFirstAdjacentPair(separators)) merged = true;
  return merged;
}

bool MergeWithOverlappingSeparators(Separators& separators, size_t index) {
  bool merged = false;
  for (size_t i = index + 1; i < separators.size(); ++i) {
    // Any overlap is enough here. The position shrinks with each join, so a later separator may no
    // longer touch what is left.
    if (!separators[i].valid || !Touch(separators[index], separators[i])) continue;
    MergeSeparators(separators[index], separators[i]);
    merged = true;
  }
  return merged;
}

void ConnectSeparatorChains(Separators& separators, int32_t tolerance) {
  // The more separators there are, the better two of them must agree.
  const auto shares = static_cast<int32_t>(separators.size()) + 2;
  // A joined separator reaches further and can meet one that was out of its reach, so passes go on
  // until one joins nothing.
  for (bool connected = true; connected;) {
    connected = false;
    for (auto a = separators.begin(); a != separators.end(); ++a) {
      for (auto b = a + 1; b != separators.end(); ++b) {
        if (!Touch(*a, *b)) continue;
        const int32_t shared = a->position.OverlapSize(b->position), narrower = NarrowerOf(*a, *b);
        // With two inner separators and two borders, shares is 6: a narrower width of 12 may have
        // 2 outside the shared part. With more outside, the pair is joined only if the shared part
        // reaches the tolerance.
        if (narrower - shared > narrower / shares && shared < tolerance) continue;
        MergeSeparators(*a, *b);
        connected = true;
      }
    }
  }
}

void ValidateSeparatorsAtMargins(zqRegionPage& page, const zqRegCandidate& candidate) {
  Separators& separators = page.internalSeparators;
  const zqRect& text = GetPagePart(page, candidate)->frame;
  for (size_t i = 0; i < separators.size(); ++i) {
    zqColSepar& s = separators[i];
    const zqSegm sides = zqAxes{s.vertical}.Column(text);
    const int32_t toSide =
        std::min(Length({sides.start, s.position.start}), Length({s.position.end, sides.end}));
    // The flows are asked last, and only about a doubtful separator near a side. The table size
    // serves as the inner count, so the borders must not be in it yet.
    if (IsDoubtful(s) && toSide < MarginWidth(page, text) &&
        AskFlows(page, candidate, separators.size(), i).answer < 0)
      s.valid = false;
  }
}

void ValidateSeparators(zqRegionPage& page, const zqRegCandidate& candidate) {
  constexpr int32_t kMinLines = zqRegionPage::kMinLinesInColumn;
  Separators& separators = page.internalSeparators;
  // Counted once, before the loop makes any invalid, so each question to the flows is put with the
  // same count.
  const auto innerCount = static_cast<size_t>(std::ranges::count_if(separators, &zqColSepar::IsInner));
  const int32_t margin = MarginWidth(page, GetPagePart(page, candidate)->frame);
  // Starts at 1 because the sorted table has a border at its head.
  for (size_t i = 1; i < separators.size(); ++i) {
    zqColSepar& s = separators[i];
    if (!IsDoubtful(s)) continue;
    if (LinesBeside(s) < 2 * kMinLines) {
      // Few lines can still do if both sides have some, nothing crosses the gap, there are more
      // than kMinLines together and the flows agree strongly.
      s.valid = s.peakBefore > 0 && s.peakAfter > 0 && s.valley == 0 && LinesBeside(s) > kMinLines &&
                AskFlows(page, candidate, innerCount, i).agreement > zqColSepar::kBeyondDoubt;
      continue;
    }
    // Of two with only a margin's width between them, one with less than half the other's lines goes.
    for (size_t j = i; j-- > 0 && s.valid;) {
      zqColSepar& earlier = separators[j];
      if (!earlier.IsInner() || earlier.vertical != s.vertical || !Overlap(earlier.extent, s.extent) ||
          Length({earlier.position.end, s.position.start}) > margin)
        continue;
      // Against 40 lines, one with 15 goes, as 30 is less than 40, while one with 20 stays. The
      // two tests cannot both fail, so a pair does not vanish together.
      s.valid = 2 * LinesBeside(s) >= LinesBeside(earlier);
      earlier.valid = 2 * LinesBeside(earlier) >= LinesBeside(s);
    }
  }
}
