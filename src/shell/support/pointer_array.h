#pragma once
#include <cstdint>

// A small growable array of pointers in the host's memory. It owns its slots, not what they point to.

struct ArrayRec;
/// Where a new item goes.
using ArrayPositionProc = std::int16_t (*)(ArrayRec*, void* item);
/// -1 when a must come after b: the opposite of strcmp.
using ArrayCompareProc = std::int16_t (*)(void* data, void* a, void* b);

struct ArrayRec {
  std::int16_t count, capacity;
  ArrayPositionProc position;  ///< Null: at the end.
  void** items;
};

ArrayRec* ArrayNew(ArrayPositionProc);
void ArrayDelete(ArrayRec*);
inline std::int16_t ArrayGetCount(const ArrayRec* array) { return array->count; }
/// Here and in ArrayDeleteItem the index is that of an item.
inline void* ArrayGetItem(const ArrayRec* array, std::int16_t index) { return array->items[index]; }
/// Raises host error 2 when there is no memory, or the count would outgrow its 16 bits.
void ArrayAddItem(ArrayRec*, void* item);
void ArrayDeleteItem(ArrayRec*, std::int16_t index);
/// -1 when it is not there.
std::int16_t ArrayGetItemIndex(const ArrayRec*, const void* item);
void ArraySort(ArrayRec*, ArrayCompareProc, void* data);

// For ascending order.
std::int16_t ArrayCompareStrings(void*, void* a, void* b);
/// The items are numbers themselves.
std::int16_t ArrayCompareUnsignedLongs(void*, void* a, void* b);
