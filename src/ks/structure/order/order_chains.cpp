#include "ks/structure/order/order_regions.h"
#include "model/cso.h"
#include "model/obj_iter.h"
#include "model/region.h"

namespace {

/// Above this many blocks a page is a drawing full of labels, and searching pairs takes too long: corners
/// decide.
constexpr size_t kMaxSearched = 1000;

zqRect Union(const zqRect& a, const zqRect& b) {
  zqRect all = a;
  all.Enclose(b);
  return all;
}

zqRect Shrunken(zqRect rect) {
  const int32_t by = std::min(rect.Height(), rect.Width()) / 50;
  rect.Inflate(-by, -by);
  return rect;
}

}  // namespace

void zqOrderRegions::MakeSeparList(zqCSO* page) {
  m_separators.clear();
  zqObjBag_It<zqCSO> drawings(*page, zqAnyDrawing, zqTypeArtifact, true, 1);
  while (zqCSO* drawing = drawings++) m_separators.push_back(*drawing->GetRect(zqPathVisible));
}

void zqOrderRegions::ConnectChains(int32_t i, int32_t j, int32_t direction) {
  const int32_t first = direction < 0 ? i : j, second = direction < 0 ? j : i;
  int32_t last = first;
  while (Elem(last).next >= 0) last = Elem(last).next;
  Elem(last).next = second;
  Elem(second).previous = last;
  zqOrderElem& head = Elem(first);
  if (head.zone == zqZoneHeader) head.zone = Elem(second).zone;
  head.rect.Enclose(Elem(second).rect);
}

void zqOrderRegions::MakeFactorList(int32_t group) {
  m_chains.clear();
  for (int32_t i = 0; i < ElemCount(); ++i) {
    if (IsInCycle(Elem(i), group)) m_chains.push_back(i);
  }
}

bool zqOrderRegions::MakeStrongConnections(zqCSO* page, int32_t group) {
  MakeFactorList(group);
  std::vector<int32_t> heads;
  for (const int32_t i : m_chains) {
    if (Elem(i).IsInside()) heads.push_back(i);
  }
  if (heads.size() > kMaxSearched) return true;
  // What kept two blocks apart will mostly do so the next time.
  const size_t width = heads.size();
  std::vector<int32_t> slots(m_elements.size()), between(width * width, -1);
  for (size_t n = 0; n < width; ++n) slots[static_cast<size_t>(heads[n])] = static_cast<int32_t>(n);

  const auto joinOne = [&] {
    for (size_t a = 0; a < heads.size(); ++a) {
      for (size_t b = a + 1; b < heads.size(); ++b) {
        const int32_t i = heads[a], j = heads[b];
        const auto slot = static_cast<size_t>(slots[static_cast<size_t>(i)]) * width +
                          static_cast<size_t>(slots[static_cast<size_t>(j)]);
        const int32_t direction = StronglyConnectedPair(page, group, i, j, between[slot]);
        if (direction == 0) continue;
        ConnectChains(i, j, direction);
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

int32_t zqOrderRegions::StronglyConnectedPair(zqCSO* page, int32_t group, int32_t i, int32_t j,
                                              int32_t& between) const {
  const zqOrderElem &a = Elem(i), &b = Elem(j);
  const bool all = IsAllGroups(group);
  if (all && m_groupCount <= 3 && m_headerGroups <= 1 && m_footerGroups <= 1 &&
      m_headerGroups + m_footerGroups > 0 && m_groupCount - m_headerGroups - m_footerGroups <= 1) {
    // Head, text and foot. The head waits for the text.
    const bool three = m_groupCount == 3;
    if (a.zone == zqZoneHeader) return three && b.zone == zqZoneFooter ? 0 : -1;
    if (b.zone == zqZoneHeader) return three && a.zone == zqZoneFooter ? 0 : 1;
    return a.zone == zqZoneFooter ? 1 : b.zone == zqZoneFooter ? -1 : 0;
  }
  if (all && m_levelCount > 1 && a.stackingLevel != b.stackingLevel)
    return a.stackingLevel < b.stackingLevel ? -1 : 1;

  const auto isTextOf = [](const zqOrderElem& region, const zqOrderElem& figure) {
    return region.type == zqTypeRegion && figure.type == zqTypeFigure &&
           static_cast<zqRegion*>(region.object)->m_figureText && region.figureText == figure.number;
  };
  const bool textFirst = isTextOf(a, b);
  if (textFirst || isTextOf(b, a)) {
    const zqOrderFrame frame(zqWriteLrTb, page->Orientation(false));
    const zqRect text = frame((textFirst ? a : b).rect), figure = frame((textFirst ? b : a).rect);
    const bool above = page->Orientation(false) <= zqOrientCW && text.Center().y <= figure.top;
    return above == textFirst ? -1 : 1;
  }

  int32_t inlineOverlap = 0, blockOverlap = 0, direction = 0;
  regOverlapType relation;
  if (all && a.zone == zqZoneColumn && b.zone == zqZoneColumn && a.column != b.column) {
    relation = FrameRelation(View(a), View(b), inlineOverlap, blockOverlap, direction);
  } else {
    relation = FrameRelation(Shrunken(View(a)), Shrunken(View(b)), inlineOverlap, blockOverlap, direction);
    if (relation == regApart || (relation == regStacked && inlineOverlap < 50) ||
        (relation == regBeside && blockOverlap < 50))
      return 0;
  }
  if (direction == 0 || ExtraneousRegion(i, j, group, between)) return 0;
  return SealedPair(relation, group, direction < 0 ? i : j, direction < 0 ? j : i) ? direction : 0;
}

bool zqOrderRegions::ExtraneousRegion(int32_t i, int32_t j, int32_t group, int32_t& between) const {
  const zqOrderElem &a = Elem(i), &b = Elem(j);
  const zqRect viewA = View(a), viewB = View(b), both = Union(viewA, viewB);
  const bool all = IsAllGroups(group);
  // Between two columns only the gap counts.
  zqRect gap = both;
  gap.left = std::min(viewA.right, viewB.right);
  gap.right = std::max(viewA.left, viewB.left);
  const bool columns = all && a.column >= 0 && b.column >= 0 && a.column != b.column && gap.IsValid();

  const auto liesBetween = [&](int32_t k) {
    const zqOrderElem& other = Elem(k);
    if (k == i || k == j || !other.IsHead() || !other.IsInside() ||
        (a.group == b.group && other.group != a.group))
      return false;
    const zqRect view = View(other);
    if (view.MinOverlap(both) == 0) return false;
    if (columns) return other.column != a.column && other.column != b.column && view.MinOverlap(gap) > 0;
    const bool inColumns = all && a.zone == zqZoneColumn && b.zone == zqZoneColumn;
    return !inColumns || (!other.standAlone && !view.Contains(both, 90));
  };
  if (between >= 0 && liesBetween(between)) return true;
  for (between = 0; between < ElemCount(); ++between) {
    if (liesBetween(between)) return true;
  }
  between = -1;
  return false;
}

bool zqOrderRegions::SealedPair(regOverlapType relation, int32_t group, int32_t i, int32_t j) const {
  if (relation == regApart) return false;
  // Seen so that the second block always lies to the right of the first: stacked blocks are laid on their
  // side.
  const auto view = [this, relation](const zqRect& rect) {
    const zqRect r = m_frame(rect);
    return relation == regBeside ? r : zqRect(r.left, r.right, r.top, r.bottom);
  };
  const zqOrderElem& first = Elem(i);
  const zqRect a = view(first.rect), b = view(Elem(j).rect);
  const auto tolerance = [](const zqRect& r) { return std::max(r.Width() / 32, 8); };
  const bool inText = first.zone != zqZoneHeader && first.zone != zqZoneFooter;

  // The nearest neighbour on either side, and whether it stands beside one of the two only.
  struct Side {
    zqRect rect;
    bool found = false;
    bool open = false;
  } before, after;
  const auto keep = [&](Side& side, const zqRect& rect, bool nearer, bool besideBoth) {
    if (side.found && relation != regOverlap && !nearer) return;
    side = {rect, true, !besideBoth};
  };
  for (int32_t k = 0; k < ElemCount(); ++k) {
    const zqOrderElem& other = Elem(k);
    if (k == i || k == j || !other.IsHead() || (!IsAllGroups(group) && other.group != first.group)) continue;
    const zqRect r = view(other.rect);
    const bool besideA = r.XProj().OverlapSize(a.XProj()) >= tolerance(a);
    const bool besideB = r.XProj().OverlapSize(b.XProj()) >= tolerance(b);
    if (!besideA && !besideB) continue;
    const bool runningHead = IsAllGroups(group) && relation == regBeside && inText &&
                             (other.zone == zqZoneHeader || other.zone == zqZoneFooter);
    const bool besideBoth = (besideA && besideB) || runningHead;
    if (r.bottom <= std::min(a.top, b.top)) {
      keep(before, r, r.bottom >= before.rect.bottom, besideBoth);
    } else if (r.top >= std::max(a.bottom, b.bottom)) {
      keep(after, r, r.top <= after.rect.top, besideBoth);
    }
  }

  // A drawing between the pair and its neighbour closes that side.
  for (const zqRect& separator : m_separators) {
    if (!before.open && !after.open) return true;
    const zqRect s = view(separator);
    if (s.left >= a.Center().x || s.right <= b.Center().x) continue;
    if (before.open && s.top >= before.rect.bottom && s.bottom <= a.top) before.open = false;
    if (after.open && s.bottom <= after.rect.top && s.top >= b.bottom) after.open = false;
  }
  return !before.open && !after.open;
}

/// A figure and a region that are a group by themselves follow each other.
void zqOrderRegions::OrderSpecialCases(int32_t group) {
  if (m_chains.size() != 2 || CountGroupEntries(group) != 2) return;
  const int32_t i = m_chains[0], j = m_chains[1];
  if ((Elem(i).type | Elem(j).type) != (zqTypeFigure | zqTypeRegion)) return;
  const zqRect a = View(Elem(i)), b = View(Elem(j));
  int32_t inlineOverlap = 0, blockOverlap = 0, direction = 0;
  FrameRelation(a, b, inlineOverlap, blockOverlap, direction);
  if (direction == 0) direction = zqMiddle(a.YProj()) < zqMiddle(b.YProj()) ? -1 : 1;
  ConnectChains(i, j, direction);
  MakeFactorList(group);
}
