#include "foundation/tolerant_sort.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/structure/order/order_regions.h"
#include "model/artifact.h"
#include "model/graphic.h"
#include "model/obj_iter.h"

void zqOrderRegions::MakeGroups(zqCSO* page) {
  m_headerGroups = m_footerGroups = 0;
  if (!m_columnsAssigned) {
    int32_t atStart = 0, atEnd = 0, next = 0;
    zqRect start, end;
    FindSideBlocks(page, atStart, atEnd, start, end);
    const auto isPart = [this](int32_t count) { return count > 0 && count < ElemCount(); };
    if (isPart(atStart) || isPart(atEnd)) {
      if (atStart > 0) SetColNumbers(next++, &start);
      if (atStart + atEnd < ElemCount()) SetColNumbers(next++, nullptr);
      if (atEnd > 0) SetColNumbers(next, &end);
    }
  }
  SortIntoGroups();
  if (ExtendColumns() > 0) {
    SortIntoGroups();
    ExtendColumns();
  }

  int32_t columns = 0, bodies = 0;
  for (int32_t i = 0; i < ElemCount(); ++i) {
    const zqOrderElem& element = Elem(i);
    const bool first = i == 0 || Elem(i - 1).group != element.group;
    if (element.zone == zqZoneHeader) {
      m_headerGroups += first;
    } else if (element.zone == zqZoneFooter) {
      m_footerGroups += first;
    } else if (element.combination == 1) {
      columns += element.column >= 0;
      bodies += element.column < 0 && element.zone == zqZoneBody;
    }
  }
  if (columns == 0 || bodies < 2) return;
  // Beside columns, each block outside them finds its own place among them.
  bool first = true;
  for (zqOrderElem& element : m_elements) {
    if (element.combination != 1 || element.zone != zqZoneBody) continue;
    if (!first) element.group = m_groupCount++;
    first = false;
  }
}

void zqOrderRegions::SortIntoGroups() {
  zqTolerantSort(m_elements, [this](const auto& a, const auto& b) { return CompareGroupElems(a, b) < 0; });
  m_groupCount = 0;
  for (int32_t i = 0; i < ElemCount(); ++i) {
    if (i == 0 || OrderVal(Elem(i - 1)) != OrderVal(Elem(i))) ++m_groupCount;
    Elem(i).group = m_groupCount - 1;
  }
}

int64_t zqOrderRegions::OrderVal(const zqOrderElem& element) const {
  const int64_t level = m_levelCount > 1 ? m_levelCount + element.stackingLevel : 0;
  // The column has as much room as there may be columns; the other parts are small.
  return ((level * 100 + element.zone) * 100 + element.combination) * 0x10000 + element.column + 1;
}

int zqOrderRegions::CompareGroupElems(const zqOrderElem& a, const zqOrderElem& b) const {
  const int64_t keyA = OrderVal(a), keyB = OrderVal(b);
  if (keyA != keyB) return keyA < keyB ? -1 : 1;
  return m_pageFrame.Compare(a.rect, b.rect, m_yTolerance);
}

void zqOrderRegions::FindSideBlocks(zqCSO* page, int32_t& startCount, int32_t& endCount, zqRect& start,
                                    zqRect& end) const {
  constexpr int32_t kPureWhite = 255;  // gray
  zqObjBag_It<zqCSO> artifacts(*page, zqTypeArtifact);
  while (zqCSO* object = artifacts++) {
    const zqArtType kind = static_cast<zqArtifact*>(object)->m_kind;
    zqCSO* kid = object->FirstKid();
    if (object->NumKids() != 1 || !kid->IsOfType(zqTypeRect) ||
        (kind != zqArtLayout && kind != zqArtBackground) || !static_cast<zqGraphic*>(kid)->m_filled ||
        !kid->IsVisible() || kid->IsWhite(kPureWhite, false))
      continue;
    const zqRect& block = kid->m_visRect;
    bool atStart = false, atEnd = false;
    const int32_t count = TestForEdgeBackgroundBlock(block, atStart, atEnd);
    if (atStart && startCount == 0) {
      startCount = count;
      start = block;
    } else if (atEnd && endCount == 0) {
      endCount = count;
      end = block;
    }
    if (startCount > 0 && endCount > 0) return;
  }
}

int32_t zqOrderRegions::TestForEdgeBackgroundBlock(const zqRect& block, bool& atStart, bool& atEnd) const {
  const zqAxes axes = PageAxes();
  const zqSegm height = axes.Flow(block), width = axes.Column(block);
  const int64_t margin = ShorterSide(block) / 32;
  int32_t inside = 0, regionsInside = 0, regionsOutside = 0, before = 0, after = 0;
  for (const zqOrderElem& element : m_elements) {
    const zqRect& r = element.rect;
    const bool isRegion = element.type == zqTypeRegion;
    if (block.Contains(r, 100)) {
      ++inside;
      regionsInside += isRegion;
      continue;
    }
    if (r.MinOverlap(block) > 0 || axes.Flow(r).start < height.start - margin ||
        axes.Flow(r).end > height.end + margin)
      return 0;
    before += axes.Column(r).end <= width.start;
    after += axes.Column(r).start >= width.end;
    regionsOutside += isRegion;
  }
  if (regionsInside < 2 || regionsOutside < 1 || (before > 0) == (after > 0)) return 0;
  if (m_dominantOrientation >= zqOrient180) std::swap(before, after);
  (after > 0 ? atStart : atEnd) = true;
  return inside;
}

int32_t zqOrderRegions::SetColNumbers(int32_t column, const zqRect* rect) {
  int32_t changed = 0;
  for (zqOrderElem& element : m_elements) {
    if (rect != nullptr ? !rect->Contains(element.rect, 100) : element.column >= 0) continue;
    element.column = column;
    ++changed;
  }
  m_columnsAssigned = true;
  return changed;
}

int32_t zqOrderRegions::ExtendColumns() {
  struct Slot {
    zqRect rect;
    int32_t column;
  };
  std::vector<Slot> slots;
  zqRect all;
  bool bodies = false;
  for (int32_t i = 0; i < ElemCount(); ++i) {
    const zqOrderElem& element = Elem(i);
    if (element.zone != zqZoneBody && element.zone != zqZoneColumn) continue;
    if (element.combination != 1) return 0;
    if (element.zone == zqZoneBody) {
      bodies = true;
      continue;
    }
    const zqRect& rect = element.rect;
    if (i == 0 || Elem(i - 1).column != element.column || slots.empty())
      slots.push_back({{}, element.column});
    slots.back().rect.Enclose(rect);
    all.Enclose(rect);
  }
  if (slots.size() < 2 || !bodies) return 0;

  // Columns side by side begin and end together.
  const zqAxes axes = PageAxes();
  for (size_t a = 0; a < slots.size(); ++a) {
    const zqSegm own = axes.Flow(slots[a].rect);
    for (size_t b = a + 1; b < slots.size(); ++b) {
      const zqSegm other = axes.Flow(slots[b].rect);
      if (!own.Contains(other, 50) && !other.Contains(own, 50)) continue;
      const zqSegm both(std::min(own.start, other.start), std::max(own.end, other.end));
      for (zqRect* rect : {&slots[a].rect, &slots[b].rect}) *rect = axes.Rect(axes.Column(*rect), both);
    }
  }

  int32_t moved = 0;
  auto newColumn = static_cast<int32_t>(slots.size());
  for (zqOrderElem& element : m_elements) {
    if (element.zone != zqZoneHeader && element.zone != zqZoneBody && element.zone != zqZoneFooter) continue;
    const zqRect& rect = element.rect;
    if (element.standAlone || rect.MinOverlap(all) == 0) continue;
    const auto slot =
        std::find_if(slots.begin(), slots.end(), [&](const Slot& s) { return s.rect.Contains(rect, 50); });
    if (slot == slots.end()) continue;
    const int32_t above = ClosestTopElem(slot->rect, element);
    element.column = above >= 0 && Elem(above).column != slot->column ? newColumn++ : slot->column;
    element.zone = zqZoneColumn;
    ++moved;
  }
  return moved;
}

int32_t zqOrderRegions::ClosestTopElem(const zqRect& rect, const zqOrderElem& element) const {
  constexpr int32_t kInside = 75;  // percent
  const int64_t top = m_pageFrame.EffectTop(element.rect);
  int64_t nearest = INT16_MAX;
  int32_t found = -1;
  for (int32_t i = 0; i < ElemCount(); ++i) {
    const zqOrderElem& other = Elem(i);
    if (&other == &element || other.zone != zqZoneColumn || other.column < 0) continue;
    const int64_t distance = top - m_pageFrame.EffectBot(other.rect);
    if (distance < -2 || distance >= nearest || !rect.Contains(other.rect, kInside)) continue;
    nearest = distance;
    found = i;
  }
  return found;
}
