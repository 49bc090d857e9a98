#include "ks/structure/mirror/mirror_structure.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <unordered_map>
#include <vector>

#include "foundation/complex.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/mirror/matching.h"
#include "model/annot.h"
#include "model/artifact.h"
#include "model/obj_iter.h"
#include "model/quark.h"

namespace {

constexpr uint32_t kContent = (zqAnyLeaf & ~zqTypeTextRun) | zqTypeTextLine;  // what is matched

// An object and its quark know each other by their scratch words.
zqCSQ* PartnerOf(const zqCSO& object) { return static_cast<zqCSQ*>(object.TempPtr()); }
zqCSO* PartnerOf(const zqCSQ& quark) { return static_cast<zqCSO*>(quark.TempPtr()); }
void Link(zqCSO& object, zqCSQ& quark) {
  object.SetTempPtr(&quark);
  quark.SetTempPtr(&object);
}
void Unlink(zqCSO& object) {
  if (zqCSQ* quark = PartnerOf(object)) quark->SetTempPtr(nullptr);
  object.SetTempPtr(nullptr);
}

/// The content of a page, or of its master, that has no place yet, from top to bottom. It is looked up by
/// bands.
template <class T>
class Unplaced {
 public:
  struct Item {
    T* object;
    std::string text;
  };

  Unplaced(T& root, int32_t height) : m_bands((std::max(height, 1) - 1) / kBandHeight + 1) {
    zqObjBag_It<T> content(root, kContent);
    while (T* object = content++)
      m_places[object] = m_items.emplace(GetLookup(*object), Item{object, GetTemplateString(*object)});
  }

  const std::multimap<int32_t, Item>& Items() const { return m_items; }
  std::vector<T*> Objects() const {
    std::vector<T*> objects;
    for (const auto& [key, item] : m_items) objects.push_back(item.object);
    return objects;
  }
  void Remove(const T* object) {
    if (auto place = m_places.extract(object)) m_items.erase(place.mapped());
  }

  int32_t Band(int64_t y) const {
    return static_cast<int32_t>(std::clamp<int64_t>(y / kBandHeight, 0, m_bands));
  }
  /// What lies in the bands from first up to end; when those are empty, the first thing below them.
  std::vector<const Item*> InBands(int32_t first, int32_t end) const {
    std::vector<const Item*> found;
    auto at = StartOf(first);
    for (const auto stop = StartOf(end); at != m_items.end() && at != stop; ++at)
      found.push_back(&at->second);
    if (found.empty() && at != m_items.end()) found.push_back(&at->second);
    return found;
  }

 private:
  static constexpr int32_t kBandHeight = 75;
  using Position = typename std::multimap<int32_t, Item>::const_iterator;

  Position StartOf(int32_t band) const {
    if (band <= 0) return m_items.begin();
    return band < m_bands ? m_items.lower_bound(band * kBandHeight) : m_items.end();
  }

  const int32_t m_bands;
  std::multimap<int32_t, Item> m_items;
  std::unordered_map<const T*, Position> m_places;
};

// --- Offsets

zqPoint Delta(zqCSO& object, const zqCSQ& quark) {
  return zqPoint(GetLookup(object), object.m_visRect.Center().x) -
         zqPoint(GetLookup(quark), quark.m_rect.Center().x);
}

/// A text of another length keeps its left edge, its centre or its right edge: the least of the three shifts.
zqPoint MinDelta(zqCSO& object, const zqCSQ& quark) {
  zqPoint delta = Delta(object, quark);
  const int64_t left = int64_t{object.m_visRect.left} - quark.m_rect.left;
  const int64_t right = int64_t{object.m_visRect.right} - quark.m_rect.right;
  if (std::abs(left) < std::abs(int64_t{delta.x})) delta.x = zqClampCoord(left);
  if (std::abs(right) <= std::abs(int64_t{delta.x})) delta.x = zqClampCoord(right);
  return delta;
}

bool IsWithin(const zqPoint& a, const zqPoint& b, int32_t distance) {
  return std::abs(int64_t{a.x} - b.x) <= distance && std::abs(int64_t{a.y} - b.y) <= distance;
}

/// How many pairs have each horizontal offset.
using Counts = std::map<int32_t, int32_t>;
int32_t Total(int32_t count) { return count; }
int32_t Total(const Counts& counts) {
  int32_t total = 0;
  for (const auto& [offset, count] : counts) total += count;
  return total;
}
void Absorb(int32_t& into, int32_t from) { into += from; }
void Absorb(Counts& into, const Counts& from);

/// Offsets near each other become one, at their weighted mean.
template <class Value>
void MergeCountList(std::map<int32_t, Value>& list) {
  constexpr int32_t kNear = 9;
  std::map<int32_t, Value> merged;
  for (auto at = list.begin(); at != list.end();) {
    int32_t offset = at->first;
    Value value = at->second;
    for (++at; at != list.end() && int64_t{at->first} - offset <= kNear; ++at) {
      const double own = Total(value), other = Total(at->second);
      offset = zqClampCoord((own * offset + other * at->first) / (own + other) + 0.5);
      Absorb(value, at->second);
    }
    merged.emplace(offset, value);
  }
  list.swap(merged);
}

void Absorb(Counts& into, const Counts& from) {
  for (const auto& [offset, count] : from) into[offset] += count;
  MergeCountList(into);
}

// --- The page and its master

bool CopyStructure(zqCSO& object, zqCSQ& quark) {
  Link(object, quark);
  for (zqCSQ* kid = quark.m_lastKid; kid != nullptr; kid = kid->m_prev) {
    if ((kid->m_type & zqAnyContainer) == 0) continue;
    std::unique_ptr<zqCSO> made = kid->Copy();
    zqCSO* const copy = made != nullptr ? zqPlace(std::move(made), object, &zqCSO::Prepend) : nullptr;
    if (copy == nullptr || !CopyStructure(*copy, *kid)) return false;
  }
  return true;
}

class Mirror {
 public:
  Mirror(zqCSO& page, zqCSQ& master)
      : m_page(page), m_objects(page, page.m_visRect.Height()), m_quarks(master, master.m_rect.Height()) {}

  /// Matches and places as long as something finds its place. Each round takes the offset that most pairs
  /// agree on.
  void MatchStructure() {
    constexpr size_t kReliablePercent =
        3;  // of the page's objects; an offset that matches more can be built on
    constexpr int32_t kInPlace = 37;
    const size_t total = m_objects.Items().size();
    zqPoint offset, base;
    for (size_t before = total + 1; m_objects.Items().size() < before;) {
      before = m_objects.Items().size();
      if (100 * MatchElements(offset) > kReliablePercent * total) base = offset;
      GetNextOffsets(offset, base);
      for (zqCSO* object : m_objects.Objects()) {
        zqCSQ* const quark = PartnerOf(*object);
        if (quark != nullptr &&
            !(IsWithin(Delta(*object, *quark), offset, kInPlace) && PlaceElement(*object, *quark)))
          Unlink(*object);
      }
    }
  }

  /// Drawings that the master does not know are decoration.
  bool PlaceGraphics() {
    zqCSO* artifact = nullptr;
    uint32_t most = 0;
    for (zqCSO* kid = m_page.FirstKid(); kid != nullptr; kid = kid->Next()) {
      if (kid->m_type != zqTypeArtifact || static_cast<zqArtifact*>(kid)->m_kind != zqArtLayout) continue;
      if (const uint32_t count = kid->NumDescendentsOfType(zqAnyDrawing); count > most) {
        artifact = kid;
        most = count;
      }
    }
    if (artifact == nullptr) {
      zqArtifact* const made = zqPlace(std::make_unique<zqArtifact>(), m_page, &zqCSO::Prepend);
      if (made == nullptr) return false;
      made->m_kind = zqArtLayout;
      made->SetModified(true);
      artifact = made;
    }
    for (zqCSO* object : m_objects.Objects()) {
      if (!object->IsOfType(zqAnyDrawing)) continue;
      if (!artifact->Append(object)) return false;
      m_objects.Remove(object);
    }
    return true;
  }

  /// The small parts first; their content is then kept out of the larger ones around them.
  void EnvelopElements() {
    uint32_t done = 0;
    for (const zqCSOType kind :
         {zqTypeID, zqTypeName, zqTypeInstruction, zqTypeField, zqTypeFieldGroup, zqTypeParagraph}) {
      for (const zqCSO* container : zqCollect(m_page, kind)) {
        if (zqCSQ* quark = PartnerOf(*container)) Envelop(*quark, done);
      }
      done |= kind;
    }
  }

 private:
  /// Links each object with the quark that fits it best, unless another fits as well. Answers how many.
  size_t MatchElements(const zqPoint& offset) {
    size_t count = 0;
    for (const auto& [y, item] : m_objects.Items()) {
      int32_t best = 0;
      zqCSQ* chosen = nullptr;
      for (const auto* candidate : m_quarks.InBands(m_quarks.Band(int64_t{y} - zqMatchReach),
                                                    m_quarks.Band(int64_t{y} + zqMatchReach))) {
        const int32_t score =
            MatchScore(*item.object, item.text, *candidate->object, candidate->text, offset);
        if (score >= best) chosen = score > best ? candidate->object : nullptr;
        best = std::max(best, score);
      }
      if (chosen == nullptr || PartnerOf(*chosen) != nullptr) continue;
      Link(*item.object, *chosen);
      ++count;
    }
    return count;
  }

  void GetNextOffsets(zqPoint& offset, const zqPoint& base) const {
    constexpr int32_t kFromBase = 150;
    std::map<int32_t, Counts> rows;
    for (const auto& [y, item] : m_objects.Items()) {
      const zqCSQ* const quark = PartnerOf(*item.object);
      if (quark == nullptr) continue;
      if (const zqPoint delta = Delta(*item.object, *quark); IsWithin(delta, base, kFromBase))
        ++rows[delta.y][delta.x];
    }
    for (auto& [y, counts] : rows) MergeCountList(counts);
    MergeCountList(rows);
    int32_t most = 0;
    for (const auto& [y, counts] : rows) {
      for (const auto& [x, count] : counts) {
        if (count > most) offset = {y, x};
        most = std::max(most, count);
      }
    }
  }

  /// Into the copy of the quark's container, in the master's order. False, and the object stays, when that
  /// has no copy, as a figure inside a text line.
  bool PlaceElement(zqCSO& object, zqCSQ& quark) {
    zqCSO* const parent = PartnerOf(*quark.m_parent);
    if (parent == nullptr) return false;
    zqCSO* before = nullptr;
    for (const zqCSQ* sibling = quark.m_prev; sibling != nullptr && before == nullptr;
         sibling = sibling->m_prev) {
      if (zqCSO* other = PartnerOf(*sibling); other != nullptr && other->Parent() == parent) before = other;
    }
    if (!(before != nullptr ? before->InsertAfter(&object) : parent->Prepend(&object))) return false;
    m_objects.Remove(&object);
    m_quarks.Remove(&quark);
    return true;
  }

  /// Where part of a container's content was found again, objects inside its area stand in for the rest.
  void Envelop(zqCSQ& container, uint32_t done) {
    constexpr int32_t kInsidePercent = 90;
    zqComplex area;
    zqPoint sum;
    int32_t matched = 0;
    for (zqObjBag_It<zqCSQ> content(container, kContent); const zqCSQ* quark = content++;) {
      if (quark->GetMy(done) == nullptr) area += quark->m_rect;
      if (zqCSO* object = PartnerOf(*quark)) {
        sum += MinDelta(*object, *quark);
        ++matched;
      }
    }
    if (matched == 0) return;
    for (zqObjBag_It<zqCSQ> content(container, kContent, done); zqCSQ* quark = content++;) {
      if (PartnerOf(*quark) != nullptr) continue;
      const zqPoint shift = sum / matched;
      zqRect expected = quark->m_rect;
      expected.Offset(shift.x, shift.y);
      for (const auto* item :
           m_objects.InBands(m_objects.Band(expected.top) - 1, m_objects.Band(expected.bottom) + 1)) {
        zqCSO& object = *item->object;
        zqRect inMaster = object.m_visRect;
        inMaster.Offset(-shift.x, -shift.y);
        if (object.m_type != quark->m_type || !area.Contains(inMaster, kInsidePercent)) continue;
        if (PlaceElement(object, *quark)) {
          Link(object, *quark);
          sum += MinDelta(object, *quark);
          ++matched;
        }
        break;
      }
    }
  }

  zqCSO& m_page;
  Unplaced<zqCSO> m_objects;
  Unplaced<zqCSQ> m_quarks;
};

/// What the document itself says of a field stays.
void CopyAnnotData(zqCSO& page) {
  for (zqCSO* object : zqCollect(page, zqTypeAnnot)) {
    auto& annot = static_cast<zqAnnot&>(*object);
    const auto* const model = static_cast<const zqAnnotQ*>(PartnerOf(annot));
    if (model == nullptr) continue;
    if (!annot.m_shortDesc->fromDocument && !(annot.m_shortDesc->text == model->m_shortDesc)) {
      annot.m_shortDesc->text = model->m_shortDesc;
      annot.SetModified(true);
    }
    if (!annot.m_hasExportValue && !(annot.m_exportValue == model->m_exportValue)) {
      annot.m_exportValue = model->m_exportValue;
      annot.m_exportValueChanged = true;
      annot.SetModified(true);
    }
  }
}

bool Assimilate(zqCSO& page, zqCSQ& master) {
  page.SetTempPtr(nullptr, true);
  master.SetTempPtr(nullptr, true);
  Mirror mirror(page, master);
  if (!CopyStructure(page, master)) return false;
  mirror.MatchStructure();
  if (!mirror.PlaceGraphics()) return false;
  mirror.EnvelopElements();
  CopyAnnotData(page);
  page.CalculateBounds(true, zqDefaultShift);
  return true;
}

}  // namespace

zqAssimilate::zqAssimilate(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqAnyContainer | zqTypeTextLine;
}

bool zqAssimilate::Process(zqCSO* page) {
  const auto id = static_cast<uint32_t>(PageIndex());
  zqCSQ* const master = zqCSQ::ImportObject(id);
  const bool applied = master != nullptr && Assimilate(*page, *master);
  zqCSQ::RemoveObject(id);
  return applied;
}
