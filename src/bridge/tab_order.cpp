/*
 * Sorts the widgets in the annotation arrays by the place where the structure tree first refers to
 * them. RanksByTags walks the tree once and numbers the widgets, and OrderPage then sorts those of
 * one page by these numbers. Without a tree, or with fewer than two numbered widgets, nothing is
 * touched.
 */
#include "bridge/tab_order.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "bridge/annot_helpers.h"
#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "host/doc_model.h"
#include "host/object_read.h"
#include "host/page_holder.h"
#include "run/quor_utils.h"

using namespace SL_Atoms;

namespace {

using Ranks = std::map<ObxObj, size_t, ObxObjLess>;

/// The widgets that the tags refer to, in the order of reading.
Ranks RanksByTags(ObxObj root) {
  Ranks ranks;
  // Keeps an element that is its own descendant, or is listed twice, from being walked again.
  std::set<ObxObj, ObxObjLess> seen{root};
  std::vector<std::pair<ObxObj, int32_t>> open{{root, 0}};
  while (!open.empty()) {
    auto& [element, next] = open.back();
    if (next >= StructElemGetNumKids(element)) {
      open.pop_back();
      continue;
    }
    // next moves on before anything is pushed: emplace_back may move the stack, after which
    // element and next are no longer valid.
    const ObxObj kid = PDSElementGetKidPrivate(element, next++);
    ObxObj object;
    if (ObxObjIsPDSOBJR(kid)) {
      if (ObxDictGetIfKnown(kid, Object_K, &object) && ObxObjIsValidAnnot(object) &&
          ObxAnnotGetType(object) == Widget_K)
        ranks.emplace(object, ranks.size());
    } else if (ObxObjIsPDSElement(kid) && seen.insert(kid).second) {
      open.emplace_back(kid, 0);
    }
  }
  return ranks;
}

void OrderPage(ObxObj page, const Ranks& ranks, bool always) {
  if (!always && hostName(HostDictGet(page, TabOrder_K)) != DocStructOrder_K) return;
  const ObxObj annots = HostDictGet(page, Annots_K);
  std::vector<int32_t> places;
  std::vector<ObxObj> widgets;
  for (int32_t i = 0, length = hostArrayLength(annots); i < length; ++i) {
    const ObxObj annot = HostArrayGet(annots, i);
    if (!ranks.contains(annot)) continue;
    places.push_back(i);
    widgets.push_back(annot);
  }
  std::ranges::stable_sort(widgets, {}, [&](ObxObj widget) { return ranks.at(widget); });
  // The sorted widgets fill only the slots that widgets held: with B before A in the tags, [A,
  // link, B] becomes [B, link, A]. Slots that already fit are not written.
  for (size_t i = 0; i < places.size(); ++i) {
    if (!HostObjEqual(HostArrayGet(annots, places[i]), widgets[i]))
      HostArrayPut(annots, places[i], widgets[i]);
  }
}

}  // namespace

void OrderWidgetsByTags(HostDoc document, bool everywhere) {
  HostGuarded([&] {
    ObxObj root;
    if (HostStructTreeGetRoot(document, &root) == 0) return;
    const Ranks ranks = RanksByTags(root);
    if (ranks.size() < 2) return;
    for (int32_t index = 0, count = HostDocGetPageCount(document); index < count; ++index) {
      const CSmartPDPage held(HostDocAcquirePage(document, index));
      OrderPage(HostPageGetObj(held.page), ranks, everywhere);
    }
  });
}
