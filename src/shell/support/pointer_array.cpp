#include "shell/support/pointer_array.h"

#include <algorithm>

#include "host/frame.h"
#include "host/support.h"
#include "shell/support/memory.h"
#include "shell/support/strings.h"

namespace {

void ArrayResize(ArrayRec* array, int count) {
  constexpr int kStep = 8;
  const int wanted = count / kStep * kStep + kStep;
  if (wanted > INT16_MAX) hostRaise(kHostErrorNoMemory);
  if (wanted <= array->capacity && wanted > array->capacity / 2) return;
  array->items =
      static_cast<void**>(QXSureRealloc(array->items, static_cast<std::uint32_t>(wanted * sizeof(void*))));
  array->capacity = static_cast<std::int16_t>(wanted);
}

}  // namespace

ArrayRec* ArrayNew(ArrayPositionProc position) {
  auto* const array = static_cast<ArrayRec*>(QXSureCalloc(1, sizeof(ArrayRec)));
  array->position = position;
  return array;
}

void ArrayDelete(ArrayRec* array) {
  if (array == nullptr) return;
  QXIfNotNullFree(array->items);
  HostMemFree(array);
}

void ArrayAddItem(ArrayRec* array, void* item) {
  const int count = array->count;
  const int index =
      array->position != nullptr ? std::clamp<int>(array->position(array, item), 0, count) : count;
  ArrayResize(array, count + 1);
  std::copy_backward(array->items + index, array->items + count, array->items + count + 1);
  array->items[index] = item;
  ++array->count;
}

void ArrayDeleteItem(ArrayRec* array, std::int16_t index) {
  std::copy(array->items + index + 1, array->items + array->count, array->items + index);
  ArrayResize(array, --array->count);
}

std::int16_t ArrayGetItemIndex(const ArrayRec* array, const void* item) {
  const auto index =
      static_cast<std::int16_t>(std::find(array->items, array->items + array->count, item) - array->items);
  return index < array->count ? index : -1;
}

/// A shell sort: it bears comparisons that are no true order.
void ArraySort(ArrayRec* array, ArrayCompareProc compare, void* data) {
  void** const items = array->items;
  const int count = array->count;
  for (int gap = count; gap > 1;) {
    gap = gap <= 4 ? 1 : (5 * gap - 1) / 11;
    for (int i = count - gap - 1; i >= 0; --i) {
      void* const moving = items[i];
      int next = i + gap;
      for (; next < count && compare(data, moving, items[next]) == -1; next += gap)
        items[next - gap] = items[next];
      items[next - gap] = moving;
    }
  }
}

std::int16_t ArrayCompareStrings(void*, void* a, void* b) {
  const std::int32_t order = miStrcmp(static_cast<const char*>(a), static_cast<const char*>(b));
  return order > 0 ? -1 : order < 0 ? 1 : 0;
}

std::int16_t ArrayCompareUnsignedLongs(void*, void* a, void* b) {
  const auto first = reinterpret_cast<std::uintptr_t>(a), second = reinterpret_cast<std::uintptr_t>(b);
  return first > second ? -1 : first < second ? 1 : 0;
}
