/*
 * Reorders a page's annotation array in place so that widgets of permitted fields follow the form
 * page's order. The array is first read into a list of entries with their old index and field
 * rank. Entries that may move are then taken out, sorted by rank and inserted one by one among
 * those that stay. Only then is the array written, between two rounds of notifications, and the
 * list read at first serves to restore it after an error.
 */
#include "pdfio/forms/widget_order.h"

#include <algorithm>
#include <unordered_map>
#include <vector>

#include "host/doc_model.h"
#include "host/object_read.h"
#include "model/forms/form_iter.h"
#include "model/forms/form_page.h"
#include "pdfio/forms/object_maker.h"
#include "run/quor_utils.h"

namespace {

/// An entry of the page's annotations.
struct Annotation {
  static constexpr int32_t kNoField = -1;

  ObxObj object;
  int32_t index;            ///< where it stood
  int32_t rank = kNoField;  ///< the place of its field among those of the form page
  bool moves = false;
};

std::vector<Annotation> ReadAnnots(const zqFormPage& page, ObxObj annots) {
  const std::vector<zqFormObject*> fields = zqFormObjects(page, zqFormFields);
  std::unordered_map<uint32_t, size_t> ranks;
  for (size_t i = 0; i < fields.size(); ++i) {
    // Fields without a source object are left out, so an ID of 0 finds no rank. If two fields
    // share a source, the first keeps it.
    if (fields[i]->m_source != 0) ranks.emplace(fields[i]->m_source, i);
  }
  std::vector<Annotation> entries;
  for (int32_t i = 0, count = hostArrayLength(annots); i < count; ++i) {
    Annotation& entry = entries.emplace_back(Annotation{HostArrayGet(annots, i), i});
    // Such an entry stays in the list, since every slot must be written back.
    if (!hostIs(entry.object, kHostDict)) continue;
    const auto rank = ranks.find(static_cast<uint32_t>(HostObjGetID(entry.object)));
    if (rank == ranks.end()) continue;
    // Fields that may not move get a rank too, as AddAnnot places others around them.
    entry.rank = static_cast<int32_t>(rank->second);
    entry.moves = fields[rank->second]->m_permitted;
  }
  return entries;
}

/// Where the widget has most of what belongs before it behind it, and least of what belongs after it. What is
/// no field belongs before.
void AddAnnot(std::vector<Annotation>& order, const Annotation& widget) {
  int32_t score = 0, bestScore = 0;
  auto best = order.begin();
  for (auto other = order.begin(); other != order.end(); ++other) {
    score += other->rank < widget.rank ? 1 : other->rank > widget.rank ? -1 : 0;
    // With ranks 0, 3, -1 and a widget of rank 2 the score runs 1, 0, 1: the first best wins, so
    // it goes between 0 and 3.
    if (score > bestScore) bestScore = score, best = other + 1;
  }
  order.insert(best, widget);
}

void NotifyAnnots(const std::vector<Annotation>& widgets, bool after) {
  const HostAtom key = HostAtomFromString("F");
  for (const Annotation& widget : widgets) {
    const ObxObj annot = HostAnnotFromObj(widget.object);
    if (after) {
      HostAnnotNotifyChanged(annot, key, 0);
    } else {
      HostAnnotNotifyWillChange(annot, key);
    }
  }
}

}  // namespace

bool OrderAnnotsRefs(const zqFormPage& page, ObxObj pageDict) {
  ObxObj annots{};
  std::vector<Annotation> old;
  const bool good = HostGuarded([&] {
    annots = zqObjectMaker::GetDictObj(pageDict, "Annots");
    old = ReadAnnots(page, annots);
    std::vector<Annotation> order, widgets;
    for (const Annotation& entry : old) (entry.moves ? widgets : order).push_back(entry);
    std::ranges::stable_sort(widgets, {}, &Annotation::rank);
    for (const Annotation& widget : widgets) AddAnnot(order, widget);

    // Into the same array, which the host may hold.
    NotifyAnnots(widgets, false);
    int32_t place = 0;
    for (const Annotation& entry : order) {
      if (entry.index != place) HostArrayPut(annots, place, entry.object);
      ++place;
    }
    NotifyAnnots(widgets, true);
  });
  if (!good) {
    HostGuarded([&] {
      // Empty if reading failed, and then nothing is put back.
      for (const Annotation& entry : old) HostArrayPut(annots, entry.index, entry.object);
    });
  }
  return good;
}
