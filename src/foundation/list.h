#pragma once
#include <concepts>
#include <cstdint>
#include <memory>

#include "foundation/payload.h"

class zqList;

/// One record of a zqList: a numeric key, an optional name, and a payload that it may own.
class zqListElement {
 public:
  zqListElement() = default;
  zqListElement(std::uint32_t key, const char* name, zqPayload payload, zqOwnerType owner);
  zqListElement(const zqListElement&) = delete;
  zqListElement& operator=(const zqListElement&) = delete;
  virtual ~zqListElement();

  std::uint32_t Numeric() const { return m_key; }
  bool Numeric(std::uint32_t key);
  const char* String() const { return m_name ? m_name.get() : ""; }  ///< never null
  bool String(const char* name);
  void* Private() const { return m_payload.Get(); }
  bool Private(zqPayload payload, zqOwnerType owner);  ///< does not destroy the old payload

  zqListElement* Next() const { return m_next; }
  zqListElement* Prev() const { return m_prev; }
  zqListElement* Previous() const { return m_prev; }
  // These set a link only; the list does not hear of it.
  bool Next(zqListElement* e) { return m_next = e, true; }
  bool Prev(zqListElement* e) { return m_prev = e, true; }
  bool Previous(zqListElement* e) { return m_prev = e, true; }

 private:
  friend class zqList;
  zqListElement* m_next = nullptr;
  zqListElement* m_prev = nullptr;
  zqList* m_list = nullptr;  // the list it is in
  std::unique_ptr<char[]> m_name;
  zqPayload m_payload;
  std::uint32_t m_key = 0;
  zqOwnerType m_owner = zqNotOwned;
};

enum zqListFlags : std::uint16_t {
  zqListByName = 0x01,  ///< ascending names, each once
  zqListById = 0x02,    ///< ascending keys, each once; names win when both are set
  zqListRecentFirst =
      0x0C,  ///< either bit: inserts at the head, moves what Find finds there, drops the last when full
  zqListDuplicates = 0x10,  ///< a keyed list takes equal keys; the newest comes last
};

/// The engine's general list of keyed elements: in order of insertion, or sorted by key or name.
///
/// Only Add keeps a keyed list sorted; Append on it breaks the order, and Find then stops at the first
/// greater key. Finding and adding in a sorted list take logarithmic time. The list destroys its elements,
/// and they their owned payloads.
class zqList {
 public:
  explicit zqList(std::uint16_t flags = 0, std::int32_t maxCount = -1);
  zqList(const zqList&) = delete;
  zqList& operator=(const zqList&) = delete;
  virtual ~zqList();

  std::uint32_t GetCount() const { return m_count; }
  zqListElement* Head() const { return m_head; }
  zqListElement* Tail() const { return m_tail; }
  zqListElement* GetNth(std::int32_t n) const;

  // These answer whether the element was linked; a refused one stays the caller's.
  bool Insert(zqListElement* e, zqListElement* after);
  bool Append(zqListElement* e) { return Insert(e, m_tail); }
  bool Prepend(zqListElement* e) { return Insert(e, nullptr); }
  bool Push(zqListElement* e) { return Insert(e, nullptr); }
  bool Add(zqListElement* e);

  // These make the element. When it is refused, it is destroyed together with an owned payload.
  bool Append(std::uint32_t key, const char* name, zqPayload payload, zqOwnerType owner);
  bool Prepend(std::uint32_t key, const char* name, zqPayload payload, zqOwnerType owner);
  bool Push(std::uint32_t key, const char* name, zqPayload payload, zqOwnerType owner);
  bool Add(std::uint32_t key, const char* name, zqPayload payload, zqOwnerType owner);

  // These move every element of another list here, and stop with false at one that is refused.
  bool Append(zqList* other);
  bool Prepend(zqList* other);
  bool Add(zqList* other);

  bool Remove(zqListElement* e, bool destroy);
  bool Delete(zqListElement* e) { return Remove(e, true); }
  bool Detach(zqListElement* e) { return Remove(e, false); }
  zqListElement* Pop();
  void Purge();
  void DetachAll();

  /// The next match after the search cursor, which moves there. Any insertion into a keyed list moves it too.
  zqListElement* Search(std::uint32_t key, const char* name, bool byName);
  zqListElement* Find(std::uint32_t key);
  zqListElement* Find(const char* name);
  zqListElement* FindNext(std::uint32_t key);
  zqListElement* FindNext(const char* name);
  // A plain 0 is a key, not a missing name.
  template <std::integral Key>
  zqListElement* Find(Key key) {
    return Find(static_cast<std::uint32_t>(key));
  }
  template <std::integral Key>
  zqListElement* FindNext(Key key) {
    return FindNext(static_cast<std::uint32_t>(key));
  }

  void Swap(zqListElement* a, zqListElement* b);
  /// Swaps the references too, so that each names the element now at its old place.
  void SwapIncRefs(zqListElement*& a, zqListElement*& b);

 private:
  friend class zqListElement;
  struct Index;
  enum class Order { kNone, kName, kKey };

  Order Sorting() const;
  int Compare(const zqListElement* a, std::uint32_t key, const char* name) const;
  int Compare(const zqListElement* a, const zqListElement* b) const {
    return Compare(a, b->m_key, b->String());
  }
  bool IsInPlace(const zqListElement* e, const zqListElement* prev, const zqListElement* next) const;
  bool Twins(const zqListElement* a, const zqListElement* b) const;
  void KeyChanged(const zqListElement* e);
  void Join(zqListElement* before, zqListElement* after);
  void Link(zqListElement* e, zqListElement* after);
  void Splice(zqListElement* e, zqListElement* prev, zqListElement* next);
  Index* GetIndex();
  zqListElement* Raise(zqListElement* found);

  zqListElement* m_tail = nullptr;
  zqListElement* m_head = nullptr;
  zqListElement* m_cursor = nullptr;
  std::uint32_t m_count = 0;
  std::int32_t m_maxCount;
  std::uint16_t m_flags;
  bool m_sorted = true;            // the keys of a keyed list ascend from head to tail
  std::unique_ptr<Index> m_index;  // the first element of each key; only while sorted
};
