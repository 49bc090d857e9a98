#pragma once
#include "foundation/list.h"

/// How long a keeper item lives: the run's document, one page, or one pass.
enum zqKeeperType : std::uint32_t {
  zqKeeperDoc = 0x1000000,
  zqKeeperPage = 0x2000000,
  zqKeeperPass = 0x4000000,
};

/// How a knowledge source meets the layers of a page: in one loop, or once for each. Part of a keeper's
/// index, so that each loop keeps its own page and pass items.
enum zqProcessType : std::uint32_t {
  zqProcessOnce = 0x10000000,
  zqProcessEachLayer = 0x20000000,
  zqProcessLayerAndBase = 0x40000000,
  zqProcessPageStates = 0x80000000,
};

/// The store of named items ("keepers") through which knowledge sources pass results to each other, to later
/// pages and to the document pass. An item's index word is its scope, the process type of who stored it and
/// the number of the layer loop; zqProcessSession computes it.
class zqKeeper {
 public:
  virtual ~zqKeeper() = default;

  /// Refused unless the index names exactly one scope. Never replaces: a second item of a name stays
  /// invisible behind the first.
  bool Set(std::uint32_t index, const char* name, zqPayload payload, zqOwnerType owner);
  /// The first item of that name whose index holds the given bits. With a process type in the index the loop
  /// number must be the same; a scope alone finds the items of every loop.
  void* Get(std::uint32_t index, const char* name) const;
  /// Stores an empty list that the keeper owns.
  bool NewList(std::uint32_t index, const char* name, zqList*& list);
  /// Answers true for a missing item unless it must exist.
  bool Free(std::uint32_t index, const char* name, bool mustExist);
  /// Frees every item whose index shares a bit with the mask, except those named.
  bool FreeAll(std::uint32_t mask, const char* except = nullptr);

 private:
  zqListElement* Find(std::uint32_t index, const char* name) const;
  zqList m_items;
};
