/*
 * Lets a page be rewritten in the order of its node tree without losing the order in which it was
 * painted. The constructor numbers the elements of the loaded content, gives the nodes with
 * content a place in m_paintPlace, and splits inline nodes whose content does not lie in one run.
 * During writing, Continues compares a node with m_last and Wrote moves m_last on, so both have to
 * be called in the order of writing. Wrote also notes which element got which place, and Restore
 * sorts the finished content by these notes.
 */
#include "bridge/paint_order.h"

#include <algorithm>
#include <utility>

#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "host/dict_access.h"
#include "host/object_read.h"
#include "model/node.h"
#include "model/page_element.h"

using namespace SL_Atoms;

VylNode* firstKid(const VylNode* node) { return static_cast<VylNode*>(node->m_kids.Head()); }
VylNode* nextKid(const VylNode* node) { return static_cast<VylNode*>(node->Next()); }

namespace {

bool hasContent(const VylNode* node) {
  return node->m_element != nullptr && (node->m_element->m_flags & VylPDEEmptied) == 0 &&
         HostElemGetType(node->m_element->m_element) != kHostElemContainer;
}

/// The node behind this one in a walk through the tree below the root.
VylNode* following(const VylNode* node, const VylNode* root) {
  // Kids come before siblings. Without kids the walk climbs until some parent has a next sibling,
  // and it ends at the root, so the root's own siblings are not visited.
  if (VylNode* const kid = firstKid(node)) return kid;
  while (node != root && nextKid(node) == nullptr) node = node->m_parent;
  return node == root ? nullptr : nextKid(node);
}

struct Found {
  int32_t number;
  HostElem mark;
};

std::unordered_map<HostElem, Found> findElements(HostContent content) {
  std::unordered_map<HostElem, Found> elements;
  struct Level {
    HostContent content;
    int32_t next;
    HostElem mark;
  };
  std::vector<Level> open{{content, 0, nullptr}};
  while (!open.empty()) {
    const Level now = open.back();
    if (now.next >= HostContentGetNumElems(now.content)) {
      open.pop_back();
      continue;
    }
    // The level moves on before a nested one is pushed, so that it resumes behind this element
    // later.
    ++open.back().next;
    const HostElem element = HostContentGetElem(now.content, now.next);
    elements.emplace(element, Found{static_cast<int32_t>(elements.size()), now.mark});
    if (HostElemGetType(element) != kHostElemContainer) continue;
    // Content in a container without a number keeps the mark of the nearest numbered container
    // around it.
    if (const HostContent nested = HostContainerGetContent(element))
      open.push_back({nested, 0, PDSMCGetMCID(element) >= 0 ? element : now.mark});
  }
  return elements;
}

/// A node for the rest of a marked-content node. A text that replaces the content stays with the first part.
VylNode* makeRest(const VylNode* node) {
  auto* const rest = new VylNode;
  *rest = *node;
  rest->m_window = node->m_window;
  rest->m_session = node->m_session;
  for (int32_t i = 0; i < node->AttrObjs().GetCount(); ++i) {
    ObxObj attributes = *node->AttrObjs().Value(i);
    // The dictionary is copied before its ActualText is overwritten, because the first part still
    // refers to the original and has to keep its text.
    if (ObxDictGetIfKnown(attributes, ActualText_K, nullptr)) {
      const HostObjDoc document = HostObjGetDoc(attributes);
      attributes = HostObjCopy(attributes, document, 0);
      HostDictPut(attributes, ActualText_K, HostObjNewString(document, 0, "", 0));
    }
    rest->AddAttrObj(*node->AttrObjs().Key(i), attributes);
  }
  if (node->m_element != nullptr) rest->m_element = new VylPDEObj(node->m_element->m_element);
  return rest;
}

}  // namespace

PaintOrder::PaintOrder(HostContent loaded, VylNode* root) {
  const auto elements = findElements(loaded);
  struct Leaf {
    int32_t element, run;
    VylNode* node;
    HostElem mark;
  };
  std::vector<Leaf> leaves;
  for (VylNode* node = root; node != nullptr; node = following(node, root)) {
    node->m_paintPlace = -1;
    if (!hasContent(node)) continue;
    const auto found = elements.find(node->m_element->m_element);
    // New content goes with what stands before it in the tree.
    Leaf leaf = leaves.empty() ? Leaf{-1, 0, nullptr, nullptr} : leaves.back();
    if (found != elements.end())
      leaf = {found->second.number, node->m_element->m_first, nullptr, found->second.mark};
    leaf.node = node;
    leaves.push_back(leaf);
  }
  // New content shares both values with its predecessor, so the sort must be stable: behind a node
  // with element 4 and run 2 it is also 4 and 2, and stays behind it. New content at the very
  // start has element -1 and comes first.
  std::stable_sort(leaves.begin(), leaves.end(), [](const Leaf& a, const Leaf& b) {
    return a.element != b.element ? a.element < b.element : a.run < b.run;
  });
  // Places run from 0 without gaps, which is why "last + 1" can stand for "painted next" in Split
  // and Continues.
  for (const Leaf& leaf : leaves) {
    leaf.node->m_paintPlace = static_cast<int32_t>(m_marks.size());
    m_marks.push_back(leaf.mark);
  }
  std::vector<Part> parts;
  Split(root, parts);
}

// Kids are split first, and every part comes back with the lowest and highest place below it. An
// inline node whose kids have the places 3, 4 and 7 keeps 3 and 4; a new node behind it takes 7.
void PaintOrder::Split(VylNode* node, std::vector<Part>& parts) {
  std::vector<Part> kids;
  for (VylNode *kid = firstKid(node), *next; kid != nullptr; kid = next) {
    next = nextKid(kid);  // the parts of a kid come in between
    Split(kid, kids);
  }
  const int32_t place = node->m_paintPlace;
  Part part{node, place, place};
  // A node with content of its own stays whole, and so does one without a parent, since the rest
  // has to be inserted there.
  const bool splits = node->m_nodeKind == VylNodeInline && place == -1 && node->m_parent != nullptr;
  for (const Part& kid : kids) {
    if (splits && part.last != -1 && kid.first != -1 && kid.first != part.last + 1) {
      VylNode* const rest = makeRest(node);
      node->m_parent->InsertAfterKid(part.node, rest);
      parts.push_back(part);
      part = {rest, -1, -1};
    }
    // After a split, later kids go to the newest part, also those without content, so their order
    // stays.
    if (part.node != node) part.node->AddToBack(kid.node);
    if (kid.first == -1) continue;
    part.first = part.first == -1 ? kid.first : std::min(part.first, kid.first);
    part.last = std::max(part.last, kid.last);
  }
  parts.push_back(part);
}

int32_t PaintOrder::FirstPlace(const VylNode* node) {
  for (const VylNode* each = node; each != nullptr; each = following(each, node))
    if (each->m_paintPlace != -1) return each->m_paintPlace;
  return -1;
}

bool PaintOrder::Continues(const VylNode* node) const {
  const int32_t place = FirstPlace(node);
  // A node without content cannot break the run.
  if (place == -1) return true;
  const auto mark = [&](int32_t at) { return m_marks[static_cast<std::size_t>(at)]; };
  // Before anything is written m_last is -1, so only place 0 outside numbered containers
  // continues.
  return place == m_last + 1 && mark(place) == (m_last == -1 ? nullptr : mark(m_last));
}

void PaintOrder::Wrote(const VylNode* node, HostElem element) {
  if (node->m_paintPlace == -1) return;
  m_last = node->m_paintPlace;
  if (element != nullptr) m_written.emplace(element, m_last);
}

void PaintOrder::Restore(HostContent written) const {
  struct Placed {
    int32_t place;
    HostElem element;
  };
  const int32_t count = HostContentGetNumElems(written);
  std::vector<Placed> elements;
  elements.reserve(static_cast<std::size_t>(count));
  for (int32_t i = 0; i < count; ++i) {
    const HostElem element = HostContentGetElem(written, i);
    // An element takes the place of the first known element in it, itself included. Nested ones
    // are pushed backwards so that they are tried in their order.
    int32_t place = -1;
    std::vector<HostElem> open{element};
    while (place == -1 && !open.empty()) {
      const HostElem next = open.back();
      open.pop_back();
      if (const auto found = m_written.find(next); found != m_written.end()) place = found->second;
      if (place != -1 || HostElemGetType(next) != kHostElemContainer) continue;
      const HostContent inside = HostContainerGetContent(next);
      for (int32_t k = HostContentGetNumElems(inside) - 1; k >= 0; --k)
        open.push_back(HostContentGetElem(inside, k));
    }
    // An unknown element stays with the one before it; at the start it keeps -1 and sorts to the
    // front.
    if (place == -1 && !elements.empty()) place = elements.back().place;
    elements.push_back({place, element});
  }
  const auto earlier = [](const Placed& a, const Placed& b) { return a.place < b.place; };
  if (std::is_sorted(elements.begin(), elements.end(), earlier)) return;
  std::stable_sort(elements.begin(), elements.end(), earlier);
  // Each element is held while it is in no content, and let go once it has been added again.
  // Removal runs from the back so that the remaining indices stay right.
  for (const Placed& each : elements) HostElemAcquire(each.element);
  for (int32_t i = count - 1; i >= 0; --i) HostContentRemoveElem(written, i);
  for (int32_t i = 0; i < count; ++i) {
    HostContentAddElem(written, i - 1, elements[static_cast<std::size_t>(i)].element);
    HostElemRelease(elements[static_cast<std::size_t>(i)].element);
  }
}
