#include "foundation/list.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <vector>

// ---- Elements -----------------------------------------------------------------------------------------

static std::unique_ptr<char[]> CopyOf(const char* name) {
  if (!name || !*name) return nullptr;
  const std::size_t size = std::strlen(name) + 1;
  std::unique_ptr<char[]> copy(new char[size]);
  std::memcpy(copy.get(), name, size);
  return copy;
}

zqListElement::zqListElement(std::uint32_t key, const char* name, zqPayload payload, zqOwnerType owner)
    : m_name(CopyOf(name)), m_payload(payload), m_key(key), m_owner(owner) {}

zqListElement::~zqListElement() {
  if (m_owner == zqOwned || m_owner == zqOwnedToo) m_payload.Destroy();
}

bool zqListElement::Numeric(std::uint32_t key) {
  m_key = key;
  if (m_list) m_list->KeyChanged(this);
  return true;
}

bool zqListElement::String(const char* name) {
  m_name = CopyOf(name);
  if (m_list) m_list->KeyChanged(this);
  return true;
}

bool zqListElement::Private(zqPayload payload, zqOwnerType owner) {
  m_payload = payload;
  m_owner = owner;
  return true;
}

// ---- Order --------------------------------------------------------------------------------------------

/// The first element of every key, in order, in short blocks: a search touches little memory.
struct zqList::Index {
  /// A key as a number, or the first eight bytes of a name as one; longer names need a look at the rest.
  struct Key {
    std::uint64_t rank;
    const char* name;
  };
  struct Entry {
    std::uint64_t rank;
    zqListElement* first;
  };
  struct Place {
    std::size_t block, at;
  };
  static constexpr std::size_t kBlock = 64;

  explicit Index(bool byName) : byName(byName) {}

  Key KeyOf(std::uint32_t key, const char* name) const {
    if (!byName) return {key, nullptr};
    std::uint64_t rank = 0;
    for (int i = 0, shift = 56; i < 8 && name[i]; ++i, shift -= 8)
      rank |= std::uint64_t{static_cast<unsigned char>(name[i])} << shift;
    return {rank, name};
  }
  Key KeyOf(const zqListElement* e) const { return KeyOf(e->Numeric(), e->String()); }
  static bool Less(const Entry& e, const Key& key) {
    if (e.rank != key.rank || !key.name || !(key.rank & 0xFF)) return e.rank < key.rank;
    return std::strcmp(e.first->String(), key.name) < 0;
  }

  /// The first entry whose key is not less.
  Place Find(const Key& key) const {
    const auto less = [&](const Entry& e) { return Less(e, key); };
    const auto last = std::partition_point(lasts.begin(), lasts.end(), less);
    if (last == lasts.end()) return End();
    const auto number = static_cast<std::size_t>(last - lasts.begin());
    const std::vector<Entry>& block = blocks[number];
    const auto entry = std::partition_point(block.begin(), block.end(), less);
    return {number, static_cast<std::size_t>(entry - block.begin())};
  }
  /// The first element that has the key.
  zqListElement* Match(const Key& key) const {
    const Place p = Find(key);
    if (p.block == blocks.size()) return nullptr;
    const Entry& e = blocks[p.block][p.at];
    const bool same = e.rank == key.rank &&
                      (!key.name || !(key.rank & 0xFF) || std::strcmp(e.first->String(), key.name) == 0);
    return same ? e.first : nullptr;
  }
  Place End() const { return {blocks.size(), 0}; }
  Place Next(Place p) const {
    return p.at + 1 < blocks[p.block].size() ? Place{p.block, p.at + 1} : Place{p.block + 1, 0};
  }
  zqListElement* At(Place p) const { return p.block < blocks.size() ? blocks[p.block][p.at].first : nullptr; }
  /// Makes e the first element of its key: in the place of old, or as a new entry. False without memory, and
  /// then the index is of no more use.
  bool SetFirst(Place p, zqListElement* e, const zqListElement* old) {
    if (byName && !*e->String()) return true;  // elements without a name are never looked for
    if (old) {
      blocks[p.block][p.at].first = e;
      lasts[p.block] = blocks[p.block].back();
      return true;
    }
    try {
      Insert(p, {KeyOf(e).rank, e});
      return true;
    } catch (const std::bad_alloc&) {
      return false;
    }
  }
  /// Takes out the first element of its key; next, if there is one, is the first now.
  void Remove(const zqListElement* e, zqListElement* next) {
    if (byName && !*e->String()) return;
    const Place p = Find(KeyOf(e));
    std::vector<Entry>& block = blocks[p.block];
    if (next)
      block[p.at].first = next;
    else
      block.erase(block.begin() + static_cast<std::ptrdiff_t>(p.at));
    if (!block.empty()) {
      lasts[p.block] = block.back();
      return;
    }
    blocks.erase(blocks.begin() + static_cast<std::ptrdiff_t>(p.block));
    lasts.erase(lasts.begin() + static_cast<std::ptrdiff_t>(p.block));
  }

 private:
  void Insert(Place p, const Entry& entry) {
    if (p.block == blocks.size()) {  // behind all others
      if (blocks.empty() || blocks.back().size() >= kBlock) {
        blocks.emplace_back().reserve(kBlock + 1);
        lasts.push_back(entry);
      }
      blocks.back().push_back(entry);
      lasts.back() = entry;
      return;
    }
    std::vector<Entry>& block = blocks[p.block];
    block.insert(block.begin() + static_cast<std::ptrdiff_t>(p.at), entry);
    if (block.size() <= kBlock) return;
    std::vector<Entry> lower;
    lower.reserve(kBlock + 1);
    const auto middle = block.begin() + kBlock / 2;
    lower.assign(block.begin(), middle);
    block.erase(block.begin(), middle);
    lasts.insert(lasts.begin() + static_cast<std::ptrdiff_t>(p.block), lower.back());
    blocks.insert(blocks.begin() + static_cast<std::ptrdiff_t>(p.block), std::move(lower));
  }

  bool byName;
  std::vector<std::vector<Entry>> blocks;  // none is empty
  std::vector<Entry> lasts;                // the last entry of each
};

zqList::Order zqList::Sorting() const {
  return m_flags & zqListByName ? Order::kName : m_flags & zqListById ? Order::kKey : Order::kNone;
}

int zqList::Compare(const zqListElement* a, std::uint32_t key, const char* name) const {
  if (m_flags & zqListByName) return std::strcmp(a->String(), name);
  return a->m_key < key ? -1 : a->m_key > key;
}

bool zqList::IsInPlace(const zqListElement* e, const zqListElement* prev, const zqListElement* next) const {
  return Sorting() == Order::kNone || ((!prev || Compare(prev, e) <= 0) && (!next || Compare(e, next) <= 0));
}

// The same key. Elements without a name are like no other.
bool zqList::Twins(const zqListElement* a, const zqListElement* b) const {
  return a && b && Compare(a, b) == 0 && (Sorting() != Order::kName || *a->String());
}

void zqList::KeyChanged(const zqListElement* e) {
  m_index.reset();
  m_sorted = m_sorted && IsInPlace(e, e->m_prev, e->m_next);
}

// Short lists are faster to walk, and one out of order must be walked.
zqList::Index* zqList::GetIndex() {
  if (!m_index && m_sorted && m_count > 64 && Sorting() != Order::kNone) {
    m_index = std::make_unique<Index>(Sorting() == Order::kName);
    for (zqListElement* e = m_head; e && m_index; e = e->m_next)
      if (!Twins(e->m_prev, e) && !m_index->SetFirst(m_index->End(), e, nullptr)) m_index.reset();
  }
  return m_index.get();
}

// ---- Linking ------------------------------------------------------------------------------------------

zqList::zqList(std::uint16_t flags, std::int32_t maxCount) : m_maxCount(maxCount), m_flags(flags) {}

zqList::~zqList() { Purge(); }

void zqList::Join(zqListElement* before, zqListElement* after) {
  (before ? before->m_next : m_head) = after;
  (after ? after->m_prev : m_tail) = before;
}

void zqList::Link(zqListElement* e, zqListElement* after) {
  zqListElement* next = after ? after->m_next : m_head;
  m_sorted = m_sorted && IsInPlace(e, after, next);
  if (m_index && !Twins(after, e) &&
      !(m_sorted && m_index->SetFirst(m_index->Find(m_index->KeyOf(e)), e, Twins(e, next) ? next : nullptr)))
    m_index.reset();
  Splice(e, after, next);
}

void zqList::Splice(zqListElement* e, zqListElement* prev, zqListElement* next) {
  Join(prev, e);
  Join(e, next);
  e->m_list = this;
  ++m_count;
}

bool zqList::Insert(zqListElement* e, zqListElement* after) {
  if (!e || e->m_list) return false;
  if (const Order order = Sorting(); order != Order::kNone) {
    const bool found = order == Order::kName ? Find(e->String()) : Find(e->m_key);
    if (found && !(m_flags & zqListDuplicates)) return false;
  } else {
    const bool recentFirst = m_flags & zqListRecentFirst;
    if (m_maxCount != -1 && std::int64_t{m_count} + 1 > m_maxCount) {
      if (!recentFirst) return false;
      Delete(m_tail);
    }
    if (recentFirst) after = nullptr;
  }
  Link(e, after);
  return true;
}

bool zqList::Add(zqListElement* e) {
  if (!e || e->m_list) return false;
  if (Sorting() == Order::kNone || !m_tail) return Insert(e, m_tail);
  const bool duplicates = m_flags & zqListDuplicates;
  if (Index* index = GetIndex()) {
    Index::Place place = index->End();
    zqListElement *next = nullptr, *equal = nullptr;
    if (Compare(m_tail, e) >= 0) {  // most come in order
      place = index->Find(index->KeyOf(e));
      next = index->At(place);
      if (Twins(next, e)) {
        if (!duplicates) return false;
        equal = next;
        next = index->At(index->Next(place));
      }
    }
    if (!equal && !index->SetFirst(place, e, nullptr)) m_index.reset();
    m_cursor = equal;
    Splice(e, next ? next->m_prev : m_tail, next);
    return true;
  }
  zqListElement* next = m_head;
  for (; next && Compare(next, e) <= 0; next = next->m_next)
    if (!duplicates && Twins(next, e)) return false;
  return Insert(e, next ? next->m_prev : m_tail);
}

static bool Keep(std::unique_ptr<zqListElement>& e, bool linked) {
  if (linked) e.release();
  return linked;
}

bool zqList::Append(std::uint32_t key, const char* name, zqPayload payload, zqOwnerType owner) {
  auto e = std::make_unique<zqListElement>(key, name, payload, owner);
  return Keep(e, Append(e.get()));
}

bool zqList::Prepend(std::uint32_t key, const char* name, zqPayload payload, zqOwnerType owner) {
  auto e = std::make_unique<zqListElement>(key, name, payload, owner);
  return Keep(e, Prepend(e.get()));
}

bool zqList::Push(std::uint32_t key, const char* name, zqPayload payload, zqOwnerType owner) {
  return Prepend(key, name, payload, owner);
}

bool zqList::Add(std::uint32_t key, const char* name, zqPayload payload, zqOwnerType owner) {
  auto e = std::make_unique<zqListElement>(key, name, payload, owner);
  return Keep(e, Add(e.get()));
}

bool zqList::Append(zqList* other) {
  if (!other) return false;
  while (zqListElement* e = other == this ? nullptr : other->Pop()) {
    if (Append(e)) continue;
    other->Link(e, nullptr);
    return false;
  }
  return true;
}

bool zqList::Prepend(zqList* other) {
  if (!other) return false;
  while (zqListElement* e = other == this ? nullptr : other->m_tail) {
    other->Detach(e);
    if (Prepend(e)) continue;
    other->Link(e, other->m_tail);
    return false;
  }
  return true;
}

bool zqList::Add(zqList* other) {
  if (!other) return false;
  while (zqListElement* e = other == this ? nullptr : other->Pop()) {
    if (Add(e)) continue;
    other->Link(e, nullptr);
    return false;
  }
  return true;
}

bool zqList::Remove(zqListElement* e, bool destroy) {
  if (!e || e->m_list != this) return false;
  if (m_index && !Twins(e->m_prev, e)) m_index->Remove(e, Twins(e, e->m_next) ? e->m_next : nullptr);
  Join(e->m_prev, e->m_next);
  e->m_next = e->m_prev = nullptr;
  e->m_list = nullptr;
  if (m_cursor == e) m_cursor = nullptr;
  if (--m_count == 0) m_sorted = true;
  if (destroy) delete e;
  return true;
}

zqListElement* zqList::Pop() {
  zqListElement* e = m_head;
  Detach(e);
  return e;
}

void zqList::Purge() {
  m_index.reset();
  while (m_head) Delete(m_head);
}

void zqList::DetachAll() {
  m_index.reset();
  while (m_head) Detach(m_head);
}

// ---- Finding ------------------------------------------------------------------------------------------

zqListElement* zqList::GetNth(std::int32_t n) const {
  if (n < 0 || static_cast<std::uint32_t>(n) >= m_count) return nullptr;
  auto left = static_cast<std::uint32_t>(n);
  if (left < m_count / 2) {
    zqListElement* e = m_head;
    while (left--) e = e->m_next;
    return e;
  }
  zqListElement* e = m_tail;
  for (left = m_count - 1 - left; left--;) e = e->m_prev;
  return e;
}

zqListElement* zqList::Search(std::uint32_t key, const char* name, bool byName) {
  if (!name) name = "";
  zqListElement* e = m_cursor ? m_cursor->m_next : m_head;
  const auto compare = [&](const zqListElement* x) {
    return byName ? std::strcmp(x->String(), name) : x->m_key < key ? -1 : x->m_key > key;
  };
  // In a sorted list the first match lies behind e whenever e comes before it.
  if (e && Sorting() == (byName ? Order::kName : Order::kKey) && compare(e) < 0)
    if (const Index* index = GetIndex()) return m_cursor = index->Match(index->KeyOf(key, name));
  const bool stops = m_flags & (byName ? zqListByName : zqListById);
  for (; e; e = e->m_next) {
    const int order = compare(e);
    if (order == 0 && (!byName || *name)) break;
    if (order > 0 && stops) {
      e = nullptr;
      break;
    }
  }
  return m_cursor = e;
}

zqListElement* zqList::Raise(zqListElement* found) {
  if (found && Sorting() == Order::kNone && (m_flags & zqListRecentFirst)) {
    Detach(found);
    Push(found);
  }
  return found;
}

zqListElement* zqList::Find(std::uint32_t key) {
  m_cursor = nullptr;
  return Raise(Search(key, "", false));
}

zqListElement* zqList::Find(const char* name) {
  if (!name || !*name) return nullptr;
  m_cursor = nullptr;
  return Raise(Search(0, name, true));
}

zqListElement* zqList::FindNext(std::uint32_t key) { return Raise(Search(key, "", false)); }

zqListElement* zqList::FindNext(const char* name) {
  return name && *name ? Raise(Search(0, name, true)) : nullptr;
}

void zqList::Swap(zqListElement* a, zqListElement* b) {
  if (!a || !b || a == b) return;
  if (b->m_next == a) std::swap(a, b);
  zqListElement *prevA = a->m_prev, *nextA = a->m_next, *prevB = b->m_prev, *nextB = b->m_next;
  Join(prevA, b);
  Join(b, nextA == b ? a : nextA);
  if (nextA != b) Join(prevB, a);
  Join(a, nextB);
  KeyChanged(a);
  KeyChanged(b);
}

void zqList::SwapIncRefs(zqListElement*& a, zqListElement*& b) {
  Swap(a, b);
  std::swap(a, b);
}
