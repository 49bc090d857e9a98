/*
 * Walks a page's tree from the top and works out which memberships must hold together for an
 * object: its own and those of the objects around it. SpreadLayers keeps the combined layer of
 * each level above the current object, Nesting joins two layers and remembers the result by pair,
 * and Conjunction writes the joined membership into the document as a new dictionary. Leaves are
 * given the result; other objects just pass theirs down.
 */
#include "engine/nested_layers.h"

#include <map>
#include <utility>
#include <vector>

#include "host/doc_model.h"
#include "host/object_read.h"
#include "model/cso.h"
#include "model/walk.h"

namespace {

/// Writes memberships that hold while two others do.
class Conjunction {
 public:
  explicit Conjunction(HostObjDoc document) : m_document(document) {}

  // If outer needs both A and B and inner is the single group C, this writes OCGs [A B C] with P
  // AllOn. If outer is content with either A or B, it writes VE [And [Or A B] [Or C]].
  ObxObj Of(ObxObj outer, ObxObj inner) const {
    const ObxObj made = HostObjNewDict(m_document, 1, 3);
    Put(made, "Type", Name("OCMD"));
    std::vector<ObxObj> groups;
    // When either test fails, groups may be incomplete or hold too much, but the expression below
    // does not use it.
    if (NeedsAll(outer, groups) && NeedsAll(inner, groups)) {
      // More viewers understand this than an expression.
      Put(made, "OCGs", Array(groups));
      Put(made, "P", Name("AllOn"));
    } else {
      Put(made, "VE", Array({Name("And"), Expression(outer), Expression(inner)}));
    }
    return made;
  }

 private:
  static ObxObj Get(ObxObj dict, const char* key) { return HostDictGet(dict, HostAtomFromString(key)); }
  static void Put(ObxObj dict, const char* key, ObxObj value) {
    HostDictPut(dict, HostAtomFromString(key), value);
  }
  static bool Says(ObxObj dict, const char* key, const char* name) {
    return hostName(Get(dict, key)) == HostAtomFromString(name);
  }
  ObxObj Name(const char* name) const { return HostObjNewName(m_document, 0, HostAtomFromString(name)); }
  ObxObj Array(const std::vector<ObxObj>& members) const {
    const ObxObj array = HostObjNewArray(m_document, 0, static_cast<int32_t>(members.size()));
    for (const ObxObj member : members) HostArrayInsert(array, hostArrayLength(array), member);
    return array;
  }

  /// A group is its own only member.
  static std::vector<ObxObj> Groups(ObxObj membership) {
    const ObxObj named = Says(membership, "Type", "OCG") ? membership : Get(membership, "OCGs");
    if (hostIs(named, kHostDict)) return {named};
    std::vector<ObxObj> groups;
    for (int32_t i = 0; i < hostArrayLength(named); ++i) {
      if (const ObxObj group = HostArrayGet(named, i); hostIs(group, kHostDict)) groups.push_back(group);
    }
    return groups;
  }

  /// Whether the membership holds just while all its groups are on. Adds them.
  static bool NeedsAll(ObxObj membership, std::vector<ObxObj>& groups) {
    const std::vector<ObxObj> own = Groups(membership);
    groups.insert(groups.end(), own.begin(), own.end());
    if (hostIs(Get(membership, "VE"), kHostArray)) return false;
    // A single group that must be on means the same under any policy, so it can join the plain
    // list. A membership without groups adds no condition.
    return Says(membership, "P", "AllOn") || own.empty() || (own.size() == 1 && !CountsOff(membership));
  }

  static bool CountsOff(ObxObj membership) {
    return Says(membership, "P", "AnyOff") || Says(membership, "P", "AllOff");
  }

  ObxObj Expression(ObxObj membership) const {
    if (const ObxObj own = Get(membership, "VE"); hostIs(own, kHostArray))
      return HostObjCopy(own, m_document, 0);
    std::vector<ObxObj> terms = Groups(membership);
    if (CountsOff(membership)) {
      // AnyOff over A and B becomes [Or [Not A] [Not B]]; AllOff puts the same terms under And.
      for (ObxObj& term : terms) term = Array({Name("Not"), term});
    }
    // One without groups always holds.
    const bool all = Says(membership, "P", "AllOn") || Says(membership, "P", "AllOff") || terms.empty();
    terms.insert(terms.begin(), Name(all ? "And" : "Or"));
    return Array(terms);
  }

  const HostObjDoc m_document;
};

struct Layer {
  HostOCMD membership = nullptr;
  bool on = true;
};

class Nesting {
 public:
  Layer Within(const Layer& outer, const Layer& inner) {
    if (outer.membership == nullptr) return inner;
    if (inner.membership == nullptr || inner.membership == outer.membership) return outer;
    HostOCMD& both = m_made[{outer.membership, inner.membership}];
    if (both == nullptr) {
      const ObxObj around = HostOCMDGetObj(outer.membership);
      both = HostOCMDOfObj(Conjunction(HostObjGetDoc(around)).Of(around, HostOCMDGetObj(inner.membership)));
      // Nesting the result once more in either of its parts gives the result itself, not a further
      // membership. The reference stays valid meanwhile, as std::map does not move its entries
      // when others are added.
      m_made[{both, outer.membership}] = m_made[{both, inner.membership}] = both;
    }
    return {both, outer.on && inner.on};
  }

 private:
  std::map<std::pair<HostOCMD, HostOCMD>, HostOCMD> m_made;
};

Layer OwnLayer(const zqCSO& object) {
  return object.m_ocId != 0 ? Layer{object.OptionalContentOCMD(), object.m_ocOn} : Layer{};
}

}  // namespace

void SpreadLayers(zqCSO& page) {
  Nesting nesting;
  std::vector<Layer> layers{OwnLayer(page)};  // by level
  zqTreeWalk walk(&page, zqAnyDepth, true);
  while (zqCSO* object = walk.Next()) {
    // Drops the levels that the walk has left, so that the last entry is the parent's: at level 2,
    // entries 0 and 1 remain.
    layers.resize(walk.Level());
    const Layer layer = nesting.Within(layers.back(), OwnLayer(*object));
    if (object->IsOfType(zqAnyLeaf) && layer.membership != object->OptionalContentOCMD()) {
      object->SetOptionalContent(layer.membership, layer.on);
      object->m_ocFromObject = false;  // what an image or form says of itself is no longer all
    }
    layers.push_back(layer);
  }
}
