#pragma once
#include "foundation/list.h"
#include "model/link_records.h"

// An outline is a list of entries, each of which is the list of the entries below it.

/// What speaks for a heading: itself, all that look like it, its place above all the text of the document, or
/// the table of contents.
enum zqHeadingConfidence : int32_t {
  zqHeadingAlone = 1,
  zqHeadingByLook = 50,
  zqHeadingByPlace = 60,
  zqHeadingInContents = 100
};

template <class Entry = zqDocStructData>
Entry* FirstEntry(const zqDblList& list) {
  return static_cast<Entry*>(list.Head());
}
template <class Entry = zqDocStructData>
Entry* LastEntry(const zqDblList& list) {
  return static_cast<Entry*>(list.Tail());
}
template <class Entry>
Entry* NextEntry(const Entry* entry) {
  return static_cast<Entry*>(entry->Next());
}
template <class Entry>
Entry* PrevEntry(const Entry* entry) {
  return static_cast<Entry*>(entry->Prev());
}

/// One of the outlines in the keeper "DocStructData"; null without the keeper, or without such an outline.
inline zqSubDblList* OutlineOf(void* keeper, zqOutlineKey key) {
  const zqListElement* const found =
      keeper != nullptr ? static_cast<zqList*>(keeper)->Find(static_cast<uint32_t>(key)) : nullptr;
  return found != nullptr ? static_cast<zqSubDblList*>(found->Private()) : nullptr;
}
