/*
 * Joins the blocks of a page into chains in reading order, by linking pairs of chain heads until
 * no pair can be joined. A chain is known by its first element, whose rectangle grows to enclose
 * what is joined to it, so later comparisons see the chain as one block. A pair gets its direction
 * from zones, levels or geometry; in the geometric case another head lying between the two, or an
 * open side, keeps them apart. The separators have to be gathered before pairs are judged, and
 * m_chains is rebuilt after joining, because links make the old list stale.
 */
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/structure/order/order_regions.h"
#include "model/cso.h"
#include "model/obj_iter.h"
#include "model/region.h"

namespace {

/// Above this many blocks a page is a drawing full of labels, and searching pairs takes too long: corners
/// decide.
constexpr size_t kMaxSearched = 1000;

// The division drops fractions: a shorter side of 500 gives 10, and one below 50 gives 0 and
// leaves the rectangle as it is.
zqRect Shrunken(const zqRect& rect) {
  constexpr int32_t kMarginsPerSide = 50;
  return Inflated(rect, -(ShorterSide(rect) / kMarginsPerSide));
}

}  // namespace

// Starts from an empty list at each call. SealedPair reads these rectangles.
void zqOrderRegions::MakeSeparList(zqCSO* page) {
  m_separators.clear();
  zqObjBag_It<zqCSO> drawings(*page, zqAnyDrawing, zqTypeArtifact, true, 1);
  while (zqCSO* drawing = drawings++) m_separators.push_back(drawing->m_visRect);
}

// Both indices must be heads of different chains, since the previous link of the second is
// overwritten. A negative direction puts i first, any other value j.
void zqOrderRegions::ConnectChains(int32_t i, int32_t j, int32_t direction) {
  const int32_t first = direction < 0 ? i : j, second = direction < 0 ? j : i;
  int32_t last = first;
  while (Elem(last).next >= 0) last = Elem(last).next;
  // The link goes to the tail of the first chain, not to its head, which may already have
  // followers.
  Elem(last).next = second;
  Elem(second).previous = last;
  zqOrderElem& head = Elem(first);
  // A header followed by text counts as text from here on, which lets a footer join it in
  // StronglyConnectedPair.
  if (head.zone == zqZoneHeader) head.zone = Elem(second).zone;
  head.rect.Enclose(Elem(second).rect);
}

// Lists the elements in ascending order of index; the pair search relies on that order.
void zqOrderRegions::MakeFactorList(int32_t group) {
  m_chains.clear();
  for (int32_t i = 0; i < ElemCount(); ++i) {
    if (IsInCycle(Elem(i), group)) m_chains.push_back(i);
  }
}

// False means that Ping stopped the work; links made until then stay, and m_chains is not renewed.
// Having too many blocks is no failure.
bool zqOrderRegions::MakeStrongConnections(zqCSO* page, int32_t group) {
  MakeFactorList(group);
  std::vector<int32_t> heads;
  for (const int32_t i : m_chains) {
    if (Elem(i).IsInside()) heads.push_back(i);
  }
  if (heads.size() > kMaxSearched) return true;
  // What kept two blocks apart will mostly do so the next time.
  const size_t width = heads.size();
  // A head keeps its slot in the table even when others are erased from heads. With heads 3, 7 and
  // 9 the pair 7 and 9 has entry 1 * 3 + 2 = 5, also after 3 is gone.
  std::vector<int32_t> slots(m_elements.size()), between(width * width, -1);
  for (size_t n = 0; n < width; ++n) slots[static_cast<size_t>(heads[n])] = static_cast<int32_t>(n);

  // Joins the first pair that fits and then starts over, since the grown rectangle of the joined
  // head can change the answer for pairs already tried.
  const auto joinOne = [&] {
    for (size_t a = 0; a < heads.size(); ++a) {
      for (size_t b = a + 1; b < heads.size(); ++b) {
        const int32_t i = heads[a], j = heads[b];
        const auto slot = static_cast<size_t>(slots[static_cast<size_t>(i)]) * width +
                          static_cast<size_t>(slots[static_cast<size_t>(j)]);
        const int32_t direction = StronglyConnectedPair(page, group, i, j, between[slot]);
        if (direction == 0) continue;
        ConnectChains(i, j, direction);
        // Only the head that now follows the other is dropped: j at position b when i comes first,
        // otherwise i at position a.
        heads.erase(heads.begin() + static_cast<std::ptrdiff_t>(direction < 0 ? b : a));
        return true;
      }
    }
    return false;
  };
  while (joinOne()) {
    if (!Ping()) return false;
  }
  MakeFactorList(group);
  return true;
}

// Returns -1 when i is read before j, 1 when after, and 0 when they are not to be joined now. The
// tests run from the surest to the weakest, and the first that applies decides.
int32_t zqOrderRegions::StronglyConnectedPair(zqCSO* page, int32_t group, int32_t i, int32_t j,
                                              int32_t& between) const {
  const zqOrderElem &a = Elem(i), &b = Elem(j);
  const bool all = IsAllGroups(group);
  if (all && m_groupCount <= 3 && m_headerGroups <= 1 && m_footerGroups <= 1 &&
      m_headerGroups + m_footerGroups > 0 && m_groupCount - m_headerGroups - m_footerGroups <= 1) {
    // Head, text and foot. The head waits for the text.
    const bool three = m_groupCount == 3;
    // With three groups, head and foot get 0 so that the text can come between them. With two
    // there may be no text to wait for, and they are joined at once.
    if (a.zone == zqZoneHeader) return three && b.zone == zqZoneFooter ? 0 : -1;
    if (b.zone == zqZoneHeader) return three && a.zone == zqZoneFooter ? 0 : 1;
    return a.zone == zqZoneFooter ? 1 : b.zone == zqZoneFooter ? -1 : 0;
  }
  if (all && m_levelCount > 1 && a.stackingLevel != b.stackingLevel)
    return a.stackingLevel < b.stackingLevel ? -1 : 1;

  // The object's type is asked before the cast, which is valid for a region only. The numbers must
  // match, so that words are not tied to another figure.
  const auto isTextOf = [](const zqOrderElem& region, const zqOrderElem& figure) {
    // What stands in for a panel has the type of a text, whatever its object is.
    return region.object->IsOfType(zqTypeRegion) && figure.type == zqTypeFigure &&
           static_cast<zqRegion*>(region.object)->m_figureText && region.figureText == figure.number;
  };
  const bool textFirst = isTextOf(a, b);
  if (textFirst || isTextOf(b, a)) {
    // In reading coordinates a smaller top comes earlier in every writing mode, so the tests below
    // need no cases for direction.
    const zqRect text = m_pageFrame.AsRead((textFirst ? a : b).rect),
                 figure = m_pageFrame.AsRead((textFirst ? b : a).rect),
                 sheet = m_pageFrame.AsRead(page->m_visRect);
    constexpr int32_t kLeastPicture = 8;  // lines; what is smaller lies behind a label
    // A map that fills the sheet has its title on it, and a frame may hold a picture below its caption.
    const zqSegm shown = segm::Common(figure.YProj(), sheet.YProj());
    const int32_t middle = segm::Middle(text.YProj());
    // With 800 units of the figure on the sheet and a font height of 40, the figure is high enough
    // (320), and the middle of the text must lie in the first 200.
    const bool isAtTop = figure.Contains(text, 100) && middle < shown.start + segm::Length(shown) / 4 &&
                         segm::Length(shown) >= kLeastPicture * (textFirst ? a : b).fontHeight;
    const bool above = middle <= figure.top || isAtTop;
    // i comes first if it is the text and stands above, or if it is the figure and the text does
    // not.
    return above == textFirst ? -1 : 1;
  }

  int32_t inlineOverlap = 0, blockOverlap = 0, direction = 0;
  regOverlapType relation;
  if (all && a.zone == zqZoneColumn && b.zone == zqZoneColumn && a.column != b.column) {
    relation = m_frame.FrameRelation(a.rect, b.rect, inlineOverlap, blockOverlap, direction);
  } else {
    relation =
        m_frame.FrameRelation(Shrunken(a.rect), Shrunken(b.rect), inlineOverlap, blockOverlap, direction);
    // Stacked blocks must share half of the shorter line extent, and blocks side by side half of
    // the shorter block extent. Sharing 40 of 100 units is too little.
    if (relation == regApart || (relation == regStacked && inlineOverlap < 50) ||
        (relation == regBeside && blockOverlap < 50))
      return 0;
  }
  if (direction == 0 || ExtraneousRegion(i, j, group, between)) return 0;
  // SealedPair takes the pair in reading order, as it looks at the zone of the first.
  return SealedPair(relation, group, direction < 0 ? i : j, direction < 0 ? j : i) ? direction : 0;
}

// Whether another chain head is in the way of the pair. The index of the one found is left in
// between for the next call, or -1 if there is none.
bool zqOrderRegions::ExtraneousRegion(int32_t i, int32_t j, int32_t group, int32_t& between) const {
  constexpr int32_t kHolds = 90;  // percent
  const zqOrderElem &a = Elem(i), &b = Elem(j);
  const zqRect both = Enclosing(a.rect, b.rect);
  const bool all = IsAllGroups(group);
  // Between two columns only the gap counts.
  const zqAxes axes = PageAxes();
  const zqRect gap = axes.Rect(segm::Between(axes.Column(a.rect), axes.Column(b.rect)), axes.Flow(both));
  const bool columns = all && a.column >= 0 && b.column >= 0 && a.column != b.column && gap.IsValid();

  // If both blocks are of one group, only blocks of that group can be in the way.
  const auto liesBetween = [&](int32_t k) {
    const zqOrderElem& other = Elem(k);
    if (k == i || k == j || !other.IsHead() || !other.IsInside() ||
        (a.group == b.group && other.group != a.group))
      return false;
    const zqRect& rect = other.rect;
    if (rect.MinOverlap(both) == 0) return false;
    if (columns) return other.column != a.column && other.column != b.column && rect.MinOverlap(gap) > 0;
    const bool inColumns = all && a.zone == zqZoneColumn && b.zone == zqZoneColumn;
    // In the column zone a block that stands alone, or that holds nearly the whole pair, does not
    // part it; elsewhere any overlap does.
    return !inColumns || (!other.standAlone && !rect.Contains(both, kHolds));
  };
  // The remembered block is tested again, for it may have been joined to a chain since.
  if (between >= 0 && liesBetween(between)) return true;
  for (between = 0; between < ElemCount(); ++between) {
    if (liesBetween(between)) return true;
  }
  // The loop leaves the index one past the last element, which the next call must not look up.
  between = -1;
  return false;
}

// A pair is sealed if, before and after it, the neighbour kept stands beside both blocks, is cut
// off by a drawing, or does not exist.
bool zqOrderRegions::SealedPair(regOverlapType relation, int32_t group, int32_t i, int32_t j) const {
  if (relation == regApart) return false;
  // Seen so that the second block always lies to the right of the first: stacked blocks are laid on their
  // side. The sides keep the page's coordinates, so where the pair follows against them no extents overlap
  // and no neighbour counts.
  struct Sides {
    int32_t top, bottom, left, right, middle;
  };
  const auto view = [&frame = m_frame, relation](const zqRect& r) {
    const int32_t top = frame.EffectTop(r), bottom = frame.EffectBot(r), left = frame.EffectLft(r),
                  right = frame.EffectRgt(r);
    return relation == regBeside ? Sides{top, bottom, left, right, frame.EffectXCenter(r)}
                                 : Sides{left, right, top, bottom, frame.EffectYCenter(r)};
  };
  const zqOrderElem& first = Elem(i);
  const Sides a = view(first.rect), b = view(Elem(j).rect);
  const auto standsBeside = [](const Sides& other, const Sides& own) {
    constexpr int64_t kLeast = 8;  // engine units
    // At least 8 units and a 32nd of the block's own width must be shared: 20 for a width of 640,
    // but 8 for a width of 100. Extents that are apart give a negative number and fail.
    return int64_t{std::min(other.right, own.right)} - std::max(other.left, own.left) >=
           std::max((int64_t{own.right} - own.left) / 32, kLeast);
  };
  const bool inText = first.zone != zqZoneHeader && first.zone != zqZoneFooter;

  // The nearest neighbour on either side, and whether it stands beside one of the two only.
  struct Side {
    Sides rect{};
    bool found = false;
    bool open = false;
  } before, after;
  const auto keep = [&](Side& side, const Sides& rect, bool nearer, bool besideBoth) {
    // The first neighbour is taken whatever nearer says, as that was measured against an empty
    // rectangle.
    if (side.found && relation != regOverlap && !nearer) return;
    side = {rect, true, !besideBoth};
  };
  for (int32_t k = 0; k < ElemCount(); ++k) {
    const zqOrderElem& other = Elem(k);
    if (k == i || k == j || !other.IsHead() || (!IsAllGroups(group) && other.group != first.group)) continue;
    const Sides r = view(other.rect);
    const bool besideA = standsBeside(r, a), besideB = standsBeside(r, b);
    if (!besideA && !besideB) continue;
    // A running head above only one of two columns does not keep them from being joined.
    const bool runningHead = IsAllGroups(group) && relation == regBeside && inText &&
                             (other.zone == zqZoneHeader || other.zone == zqZoneFooter);
    const bool besideBoth = (besideA && besideB) || runningHead;
    // With tops at 100 and 120, a neighbour before the pair must end at 100 or less. What reaches
    // in between the outer edges belongs to neither side.
    if (r.bottom <= std::min(a.top, b.top)) {
      keep(before, r, r.bottom >= before.rect.bottom, besideBoth);
    } else if (r.top >= std::max(a.bottom, b.bottom)) {
      keep(after, r, r.top <= after.rect.top, besideBoth);
    }
  }

  // A drawing between the pair and its neighbour closes that side.
  for (const zqRect& separator : m_separators) {
    if (!before.open && !after.open) return true;
    const Sides s = view(separator);
    // The drawing must reach over the middles of both blocks; a short rule above one of them
    // closes nothing.
    if (s.left >= a.middle || s.right <= b.middle) continue;
    if (before.open && s.top >= before.rect.bottom && s.bottom <= a.top) before.open = false;
    if (after.open && s.bottom <= after.rect.top && s.top >= b.bottom) after.open = false;
  }
  return !before.open && !after.open;
}

/// A figure and a region that are a group by themselves follow each other.
void zqOrderRegions::OrderSpecialCases(int32_t group) {
  // Relies on m_chains being up to date for this group.
  if (m_chains.size() != 2 || CountGroupEntries(group) != 2) return;
  const int32_t i = m_chains[0], j = m_chains[1];
  // Two figures or two regions would lack one of the type bits.
  if ((Elem(i).type | Elem(j).type) != (zqTypeFigure | zqTypeRegion)) return;
  const zqRect a = Elem(i).rect, b = Elem(j).rect;
  int32_t inlineOverlap = 0, blockOverlap = 0, direction = 0;
  m_frame.FrameRelation(a, b, inlineOverlap, blockOverlap, direction);
  // Overlapping blocks may have no direction, but this pair is joined anyway. Middles at 100 and
  // 300 put the first block in front, or the second where blocks run towards the origin.
  if (direction == 0) {
    const bool nearerOrigin = segm::Middle(m_frame.Block(a)) < segm::Middle(m_frame.Block(b));
    direction = nearerOrigin != m_frame.BlockInverted() ? -1 : 1;
  }
  ConnectChains(i, j, direction);
  MakeFactorList(group);
}
