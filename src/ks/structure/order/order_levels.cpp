#include <set>
#include <unordered_map>

#include "foundation/complex.h"
#include "foundation/tolerant_sort.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/structure/order/order_regions.h"
#include "model/cso.h"
#include "model/obj_iter.h"

void zqOrderRegions::CalcYTolerance() {
  // A block that starts further left, and somewhat lower, should still be read first. Left and lower are the
  // reader's: measured on the sheet, the second column of a turned or vertical page would slip before the
  // first.
  std::vector<zqRect> heads;
  for (const zqOrderElem& element : m_elements) {
    if (element.IsHead()) heads.push_back(m_pageFrame.AsRead(element.rect));
  }
  int64_t smallest = 0, pairs = 0;
  for (size_t i = 0; i < heads.size(); ++i) {
    for (size_t j = i + 1; j < heads.size(); ++j) {
      const bool first = heads[i].top < heads[j].top;
      const zqRect &upper = heads[first ? i : j], &lower = heads[first ? j : i];
      if (upper.top == lower.top || lower.left >= upper.left ||
          upper.YProj().OverlapSize(lower.YProj()) == 0 || lower.top >= segm::LowMiddle(upper.YProj()))
        continue;
      const int64_t value = int64_t{upper.bottom} - lower.top - 1;
      smallest = pairs++ == 0 ? value : std::min(smallest, value);
    }
  }
  const int64_t shares = std::min(pairs, static_cast<int64_t>(heads.size()));
  m_yTolerance = smallest <= 0 ? 0 : static_cast<int32_t>(smallest / std::max<int64_t>(shares, 1));
}

void zqOrderRegions::EmergencyOrdering(bool rebuild) {
  if (rebuild) {
    m_chains.clear();
    for (int32_t i = 0; i < ElemCount(); ++i) {
      if (Elem(i).IsHead()) m_chains.push_back(i);
    }
  }
  if (m_chains.size() < 2) return;
  CalcYTolerance();
  m_orientation = m_dominantOrientation;
  m_mode = m_dominantMode;
  m_frame = m_pageFrame;
  zqTolerantSort(m_chains,
                 [this](int32_t a, int32_t b) { return CompareFramesCorners(Elem(a), Elem(b)) < 0; });
  ConnectOrderedFactors();
}

/// From the last pair to the first, so that each head gets the rectangle of all that follows it.
void zqOrderRegions::ConnectOrderedFactors() {
  for (size_t k = m_chains.size() - 1; k > 0; --k) ConnectChains(m_chains[k - 1], m_chains[k], -1);
}

int zqOrderRegions::CompareFramesCorners(const zqOrderElem& a, const zqOrderElem& b) const {
  constexpr int32_t kSlack = 8;  // units
  if (a.group != b.group) {
    const auto place = [](int32_t zone) {
      return zone == zqZoneLeading || zone == zqZoneHeader ? zone
             : zone < zqZoneFooter                         ? int32_t{zqZoneBody}
                                                           : zone;
    };
    if (place(a.zone) != place(b.zone)) return place(a.zone) - place(b.zone);

    if (!m_spread && m_frame.WritingMode() == zqWriteLrTb && a.zone == zqZoneColumn &&
        b.zone == zqZoneColumn && a.column >= 0 && b.column >= 0 && a.column != b.column) {
      // The column numbers hold unless the blocks plainly stand otherwise.
      const zqSegm xa = a.rect.XProj(), xb = b.rect.XProj(), ya = a.rect.YProj(), yb = b.rect.YProj();
      const auto shareMuch = [](const zqSegm& p, const zqSegm& q) {
        return p.OverlapSize(q) > std::min(segm::WideLength(p), segm::WideLength(q)) / 4;
      };
      const auto isTopLeft = [](const zqRect& p, const zqRect& q) {
        return p.left < q.left - kSlack && p.top < q.top - kSlack;
      };
      bool contradicted = false;
      if (CountsAsLevel(m_orientation)) {
        contradicted = ya.DistFrom(yb) > 1 && shareMuch(xa, xb);
        if (std::min({a.rect.left, a.rect.top, b.rect.left, b.rect.top}) >= 0)
          contradicted |= a.column > b.column ? isTopLeft(a.rect, b.rect) : isTopLeft(b.rect, a.rect);
      } else {
        contradicted = xa.DistFrom(xb) > 1 && shareMuch(ya, yb);
      }
      if (!contradicted) return a.column - b.column;
    }
  }
  return m_frame.Compare(a.rect, b.rect, m_yTolerance);
}

void zqOrderRegions::CalcZOrderLevels(zqCSO*) {
  const Relations relations = MakeRelationList();
  m_levelCount = relations.empty() ? 1 : MarkGenerations(relations);
  if (m_levelCount > 1) RaiseTitles();
}

/// What is drawn over a text is read before it, but not before a title above both.
void zqOrderRegions::RaiseTitles() {
  const auto isText = [](const zqOrderElem& element) {  // a picture beside the title may be a logo
    return element.IsInside() && (element.type != zqTypeFigure || element.stackingLevel < 0);
  };
  const auto placeOf = [&](const zqOrderElem* element) { return m_pageFrame.AsRead(element->rect); };
  std::vector<zqOrderElem*> texts;
  for (zqOrderElem& element : m_elements) {
    if (isText(element)) texts.push_back(&element);
  }
  std::ranges::stable_sort(texts, {}, [&](const zqOrderElem* text) { return placeOf(text).top; });
  int32_t end = INT32_MIN;
  for (size_t i = 0; i + 1 < texts.size() && texts[i]->stackingLevel == 0; ++i) {
    const int32_t rim = texts[i]->fontHeight / 4;  // of its letters, which may reach into what stands below
    const int32_t foot = placeOf(texts[i]).bottom - rim;
    if (foot > placeOf(texts[i + 1]).top) break;
    end = foot;
  }
  if (end == INT32_MIN) return;
  for (zqOrderElem& element : m_elements) {
    if (element.IsInside() && segm::Middle(placeOf(&element).YProj()) < end)
      element.stackingLevel = -m_levelCount;
  }
  ++m_levelCount;
}

zqOrderRegions::Relations zqOrderRegions::MakeRelationList() const {
  constexpr int32_t kGrazing = 8;  // units
  constexpr int32_t kMostRects = 256;
  std::unordered_map<const zqCSO*, int32_t> places;
  for (int32_t i = 0; i < ElemCount(); ++i) places[Elem(i).object] = i;
  // The block that an object lies in, at most three levels up.
  const auto blockOf = [&](const zqCSO* object) {
    for (int level = 0; level < 3 && object->Parent() != nullptr; ++level) {
      object = object->Parent();
      if (!object->IsOfType(zqTypeRegion | zqAnyDiagram)) continue;
      const auto found = places.find(object);
      return found != places.end() ? found->second : -1;
    }
    return -1;
  };

  Relations relations;
  std::set<std::pair<int32_t, int32_t>> known;
  for (int32_t i = 0; i < ElemCount(); ++i) {
    const zqOrderElem& lower = Elem(i);
    if (!lower.IsInside()) continue;  // stamps have their place
    const zqComplex* area = lower.object->GetComplex(zqPathVisible);
    const auto overlaps = [&](const zqOrderElem& other) {
      if (lower.rect.MinOverlap(other.rect) <= kGrazing) return false;
      const zqComplex* otherArea = other.object->GetComplex(zqPathVisible);
      if (area == nullptr || otherArea == nullptr ||
          (area->GetNumberOfEntries() <= kMostRects && otherArea->GetNumberOfEntries() <= kMostRects))
        return true;
      return *area & *otherArea;
    };
    if (std::none_of(m_elements.begin() + i + 1, m_elements.end(), overlaps)) continue;
    zqObjBag_It<zqCSO> runs(*lower.object, zqTypeTextRun, zqTypeArtifact);
    while (zqCSO* run = runs++) {
      for (uint32_t n = 0; n < run->SizeZOrderList(false, false); ++n) {
        const int32_t upper = blockOf(run->GetZOrderObject(n, false));
        if (upper >= 0 && upper != i && Elem(upper).IsInside() && known.emplace(i, upper).second)
          relations.emplace_back(i, upper);
      }
    }
  }
  return relations;
}

/// Each block lies one level below all that it is drawn over.
int32_t zqOrderRegions::MarkGenerations(const Relations& relations) {
  std::vector<std::vector<int32_t>> above(m_elements.size());
  std::vector<int32_t> below(m_elements.size());
  for (const auto& [lower, upper] : relations) {
    above[static_cast<size_t>(lower)].push_back(upper);
    ++below[static_cast<size_t>(upper)];
    zqOrderElem& element = Elem(upper);
    if (element.zone != zqZoneColumn) continue;
    element.zone = zqZoneBody;
    element.column = -1;
    element.standAlone = true;
  }
  std::vector<int32_t> done;
  for (int32_t i = 0; i < ElemCount(); ++i) {
    if (below[static_cast<size_t>(i)] == 0) done.push_back(i);
  }
  int32_t lowest = 0;
  for (size_t n = 0; n < done.size(); ++n) {
    const int32_t level = Elem(done[n]).stackingLevel - 1;
    for (const int32_t upper : above[static_cast<size_t>(done[n])]) {
      zqOrderElem& element = Elem(upper);
      element.stackingLevel = std::min(element.stackingLevel, level);
      lowest = std::min(lowest, level);
      if (--below[static_cast<size_t>(upper)] == 0) done.push_back(upper);
    }
  }
  if (done.size() == m_elements.size()) return 1 - lowest;
  // Some are drawn over each other in a circle.
  for (zqOrderElem& element : m_elements) element.stackingLevel = 0;
  return 0;
}
