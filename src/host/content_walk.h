#pragma once
#include <cstdint>
#include <utility>
#include <vector>

#include "host/content.h"

/// Calls visit(element, type) for the elements of a page's content in the order they are painted, a container
/// before what it holds; form XObjects are not opened. The first element for which it answers true ends the
/// walk and is the result; null when there is none.
template <class Visit>
HostElem hostFindElement(HostContent content, Visit&& visit) {
  std::vector<std::pair<HostContent, std::int32_t>> open{{content, 0}};
  while (!open.empty()) {
    auto& [inside, next] = open.back();
    if (next >= HostContentGetNumElems(inside)) {
      open.pop_back();
      continue;
    }
    const HostElem element = HostContentGetElem(inside, next++);
    const auto type = HostElemGetType(element);
    if (visit(element, type)) return element;
    if (type != kHostElemContainer) continue;
    if (const HostContent nested = HostContainerGetContent(element)) open.emplace_back(nested, 0);
  }
  return nullptr;
}
