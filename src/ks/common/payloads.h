#pragma once
#include <cstddef>
#include <utility>

#include "foundation/list.h"

// The lists of the analysis hold records of one type each. These read them as what they are.

template <class T>
T& PayloadOf(const zqListElement* element) {
  return *static_cast<T*>(element->Private());
}

/// The records of a list, which may be null, for a loop: `for (zqBeam& beam : PayloadsOf<zqBeam>(list))`.
/// Those that are appended on the way are met too; the one in hand must stay in the list. With a test, a
/// member function of the record, only those that pass it when their turn comes. The standard's algorithms
/// take them, too.
template <class T, auto... kTest>
class PayloadsOf {
 public:
  struct Iterator {
    using value_type = T;
    using difference_type = std::ptrdiff_t;
    const zqListElement* at;
    T& operator*() const { return PayloadOf<T>(at); }
    Iterator& operator++() { return *this = From(at->Next()); }
    Iterator operator++(int) { return std::exchange(*this, From(at->Next())); }
    bool operator==(const Iterator&) const = default;
  };

  explicit PayloadsOf(const zqList* list) : m_list(list) {}
  Iterator begin() const { return From(m_list != nullptr ? m_list->Head() : nullptr); }
  Iterator end() const { return {nullptr}; }

 private:
  static Iterator From(const zqListElement* element) {
    while (element != nullptr && !((PayloadOf<T>(element).*kTest)() && ...)) element = element->Next();
    return {element};
  }

  const zqList* m_list;
};
