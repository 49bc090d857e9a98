/*
 * Indexes nodes and elements both ways; when an element is added twice, its first node stays the
 * answer.
 */
#include "bridge/element_map.h"

void VylElementMap::AddElement(VylNode* node, ObxObj element) {
  m_pairs.push_back({node, element});
  m_nodes.emplace(element, node);
  // push_back on a deque moves no existing pair, so these pointers stay valid.
  m_elements.emplace(node, &m_pairs.back().element);
}

VylNode* VylElementMap::ElementIsKnown(ObxObj element) const {
  const auto found = m_nodes.find(element);
  return found == m_nodes.end() ? nullptr : found->second;
}

const ObxObj* VylElementMap::ElementIsKnown(const VylNode* node) const {
  const auto found = m_elements.find(node);
  return found == m_elements.end() ? nullptr : found->second;
}
