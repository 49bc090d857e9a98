#pragma once
#include <deque>
#include <map>
#include <unordered_map>

#include "host/types.h"

class VylNode;

/// A node, and the structure element that it was made for.
struct VylElementPair {
  VylNode* node;
  ObxObj element;
};

/// The nodes that one load made for structure elements, so that each element gets one. Nodes are not owned.
class VylElementMap {
 public:
  void AddElement(VylNode* node, ObxObj element);
  /// The first node that was added for the element; null when there is none.
  VylNode* ElementIsKnown(ObxObj element) const;
  /// Null when there is none.
  const ObxObj* ElementIsKnown(const VylNode* node) const;

 private:
  std::deque<VylElementPair> m_pairs;
  std::map<ObxObj, VylNode*, ObxObjLess> m_nodes;
  std::unordered_map<const VylNode*, const ObxObj*> m_elements;
};
