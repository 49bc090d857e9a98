#include "ks/structure/page_data/class_maps.h"

#include <cmath>
#include <map>
#include <set>
#include <string>

#include "ks/common/keeper_lists.h"
#include "ks/common/object_kinds.h"
#include "ks/common/payloads.h"
#include "ks/common/tree_tools.h"
#include "model/paragraph.h"
#include "run/session.h"

namespace {

constexpr const char* kLayoutKeeper = "ClassMapLayoutData";
constexpr const char* kSpaceKeeper = "ClassMapSpaceData";
constexpr int32_t kLayoutName = 0, kSpaceName = 1;  // of a paragraph's two class names

/// Two distances in steps of their tolerance. Values that match lie in the same cell or in neighbours.
using Cell = std::pair<int64_t, int64_t>;
Cell CellAt(float a, float b) {
  return {zqClampCoord(std::floor(a / zqDistTolerance)), zqClampCoord(std::floor(b / zqDistTolerance))};
}
Cell CellOf(const zqLayoutData& values) { return CellAt(values.m_leftMargin, values.m_rightMargin); }
Cell CellOf(const zqSpaceData& values) { return CellAt(values.m_spaceBefore, values.m_spaceAfter); }

/// Sets each distance of the first to what mix makes of it and the second's.
template <class Mix>
void Blend(zqLayoutData& to, const zqLayoutData& from, Mix mix) {
  to.SetLeftMargin(mix(to.m_leftMargin, from.m_leftMargin), true);
  to.SetRightMargin(mix(to.m_rightMargin, from.m_rightMargin), true);
  to.SetIndent(mix(to.m_indent, from.m_indent), true);
  to.SetLeading(mix(to.m_leading, from.m_leading), true);
}
template <class Mix>
void Blend(zqSpaceData& to, const zqSpaceData& from, Mix mix) {
  to.SetSpaceBefore(mix(to.m_spaceBefore, from.m_spaceBefore), true);
  to.SetSpaceAfter(mix(to.m_spaceAfter, from.m_spaceAfter), true);
}

/// The classes of one kind, in the order in which they were first met.
template <class Values, class Kept>
class Classes {
 public:
  Classes() = default;
  explicit Classes(const zqList& kept) {
    for (const zqListElement* e = kept.Head(); e != nullptr; e = e->Next())
      Open(PayloadOf<Kept>(e), e->String());
  }

  void Count(const Values& values) {
    if (values.IsDefault()) return;
    const size_t index = Find(values);
    if (index == m_classes.size()) return Open(values, "");
    Class& found = m_classes[index];
    const auto members = static_cast<float>(found.members++);
    m_cells[CellOf(found.values)].erase(index);
    Blend(found.values, values,
          [members](float mean, float value) { return (members * mean + value) / (members + 1); });
    m_cells[CellOf(found.values)].insert(index);
  }

  /// Lists those with several members, numbered after number.
  bool Keep(zqList& list, uint32_t& number) const {
    for (const Class& c : m_classes) {
      if (c.members < 2) continue;
      ++number;
      if (!list.Append(number, zqDocSession::ClassMapName(number), new Kept(c.values), zqOwnedToo))
        return false;
    }
    return true;
  }

  /// place is which of the paragraph's two class names is meant.
  void Apply(zqParagraph& paragraph, int32_t place) const {
    Values& own = paragraph;
    const size_t index = Find(own);
    if (index == m_classes.size()) return;
    Blend(own, m_classes[index].values, [](float, float value) { return value; });
    paragraph.SetClassMapName(place, m_classes[index].name);
  }

 private:
  struct Class {
    Values values;
    const char* name;
    uint32_t members = 1;
  };

  void Open(const Values& values, const char* name) {
    m_cells[CellOf(values)].insert(m_classes.size());
    m_classes.push_back({values, name});
  }

  /// The first that matches; the number of classes when none does.
  size_t Find(const Values& values) const {
    size_t first = m_classes.size();
    const auto [x, y] = CellOf(values);
    for (int64_t column = x - 1; column <= x + 1; ++column) {
      const auto end = m_cells.upper_bound({column, y + 1});
      for (auto cell = m_cells.lower_bound({column, y - 1}); cell != end; ++cell) {
        for (const size_t index : cell->second) {
          if (index >= first) break;
          if (m_classes[index].values == values) first = index;
        }
      }
    }
    return first;
  }

  std::vector<Class> m_classes;
  std::map<Cell, std::set<size_t>> m_cells;
};
using LayoutClasses = Classes<zqLayoutData, zqSubLayoutData>;
using SpaceClasses = Classes<zqSpaceData, zqSubSpaceData>;

}  // namespace

zqFindClassMaps::zqFindClassMaps(uint32_t onMask, uint32_t exceptMask) : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyContainer] = zqTypeParagraph;
  SetProcessingOption(zqOptionNoClassMaps);
}

bool zqFindClassMaps::NewClassList(const char* name, zqList*& list) {
  if (GetGlobalKeeper(zqKeeperDoc, name) != nullptr)
    return SetError(zqStatusNoObject, (std::string(name) + " already exists").c_str());
  return NewGlobalKeeperList(zqKeeperDoc, name, list) || SetError(zqStatusNoMemory);
}

bool zqFindClassMaps::Process(zqCSO*) {
  FindDocKeepers();
  if (m_paragraphData == nullptr) return true;
  if (m_session == nullptr) return SetError(zqStatusNoObject);
  if (!NewClassList(kLayoutKeeper, m_classMapLayoutData) || !NewClassList(kSpaceKeeper, m_classMapSpaceData))
    return false;
  LayoutClasses layouts;
  SpaceClasses spacings;
  for (uint32_t slot = 1; slot < m_paragraphData->Num(); ++slot) {
    if (const zqPGData* record = m_paragraphData->Get(slot)) {
      layouts.Count(record->m_placement);
      spacings.Count(record->m_placement);
    }
  }
  auto number = static_cast<uint32_t>(m_session->m_doc.m_nextClassMap);
  return (layouts.Keep(*m_classMapLayoutData, number) && spacings.Keep(*m_classMapSpaceData, number)) ||
         SetError(zqStatusNoMemory);
}

zqCreateClassMaps::zqCreateClassMaps(uint32_t onMask, uint32_t exceptMask) : zqDocData(onMask, exceptMask) {
  m_changes[zqModifyContainer] = zqTypeParagraph;
  SetProcessingOption(zqOptionNoClassMaps);
}

bool zqCreateClassMaps::Process(zqCSO* document) {
  m_classMapLayoutData = FindGlobalKeeperList(zqKeeperDoc, kLayoutKeeper);
  m_classMapSpaceData = FindGlobalKeeperList(zqKeeperDoc, kSpaceKeeper);
  if (m_classMapLayoutData == nullptr || m_classMapSpaceData == nullptr) return true;
  const LayoutClasses layouts(*m_classMapLayoutData);
  const SpaceClasses spacings(*m_classMapSpaceData);
  for (zqCSO* paragraph : zqCollect(*document, zqTypeParagraph, zqBesideText)) {
    layouts.Apply(static_cast<zqParagraph&>(*paragraph), kLayoutName);
    spacings.Apply(static_cast<zqParagraph&>(*paragraph), kSpaceName);
  }
  return true;
}
