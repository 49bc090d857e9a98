#pragma once
#include <array>
#include <type_traits>

#include "host/types.h"

// A host table is an array of procedures. Each of its operations stands in one typed line of a header of this
// folder, such as
//
//   inline constexpr HostOp<ObxTable, 1, HostBool(ObxObj, ObxObj)> HostObjEqual{};
//
// The plug-in calls the line like a function; the host and the tests provide a function for it; the compiler
// holds both against the same line.

/// The table that the plug-in fetched; null while the host has not supplied one.
template <class Tag>
inline HostTable hostSlots = nullptr;

/// Thrown by a call of an operation that the host lacks. The frame guards catch it like a host error.
struct HostMissing {
  const char* table;
  unsigned selector;
};

template <class Tag, unsigned Selector, class Signature>
struct HostOp;

template <class Tag, unsigned Selector, class Result, class... Args>
struct HostOp<Tag, Selector, Result(Args...)> {
  static_assert(Selector <= Tag::top);
  using Procedure = Result (*)(Args...);

  /// Whether the host offers the operation.
  explicit operator bool() const { return hostSlots<Tag> != nullptr && hostSlots<Tag>[Selector] != nullptr; }

  Result operator()(Args... args) const {
    if (!*this) throw HostMissing{Tag::name, Selector};
    return reinterpret_cast<Procedure>(hostSlots<Tag>[Selector])(args...);
  }
};

/// A table under construction: what a host, or a test that stands in for one, provides.
template <class Tag>
class HostTableImpl {
 public:
  HostTableImpl() = default;
  /// Starts from a table that exists, to replace single operations of it.
  explicit HostTableImpl(HostTable from) {
    for (unsigned i = 0; from != nullptr && i < slots_.size(); ++i) slots_[i] = from[i];
  }

  template <unsigned Selector, class Result, class... Args>
  HostTableImpl& provide(const HostOp<Tag, Selector, Result(Args...)>&,
                         std::common_type_t<Result (*)(Args...)> procedure) {
    slots_[Selector] = reinterpret_cast<HostEntry>(procedure);
    return *this;
  }

  HostTable slots() const { return slots_.data(); }

 private:
  std::array<HostEntry, Tag::top + 1> slots_{};
};

/// Puts another table in place for as long as it lives.
template <class Tag>
class HostTableSwap {
 public:
  explicit HostTableSwap(HostTable table) : before_(hostSlots<Tag>) { hostSlots<Tag> = table; }
  ~HostTableSwap() { hostSlots<Tag> = before_; }
  HostTableSwap(const HostTableSwap&) = delete;
  HostTableSwap& operator=(const HostTableSwap&) = delete;

 private:
  HostTable before_;
};
