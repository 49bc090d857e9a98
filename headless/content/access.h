#pragma once
#include "headless/content/content.h"

// From the handles that callers pass to the objects behind them. Wrong ones raise.

namespace headless {

/// Apart from the checks, which so stay small enough to vanish in their callers.
[[noreturn, gnu::cold, gnu::noinline]] inline void refuse(const char* why) { raise(kErrorArgument, why); }

template <class T>
T& checked(T* object) {
  if (object == nullptr) refuse("no page-content object was given");
  return *object;
}
inline std::size_t checkedIndex(std::int32_t index, std::size_t count) {
  if (index < 0 || static_cast<std::size_t>(index) >= count) refuse("no such element");
  return static_cast<std::size_t>(index);
}
inline void checkSize(std::int32_t given, std::size_t needed) {
  if (given != static_cast<std::int32_t>(needed)) refuse("a record of another size");
}

template <class T>
T& elemOf(HostElem element, std::int32_t kind) {
  if (checked(element).kind != kind) refuse("an element of another kind");
  return static_cast<T&>(*element);
}
inline TextElem& textOf(HostElem element) { return elemOf<TextElem>(element, kHostElemText); }
inline PathElem& pathOf(HostElem element) { return elemOf<PathElem>(element, kHostElemPath); }
inline ContainerElem& containerOf(HostElem element) {
  return elemOf<ContainerElem>(element, kHostElemContainer);
}
inline ObjectElem& objectOf(HostElem element) {
  const std::int32_t kind = checked(element).kind;
  if (kind != kHostElemShading && (kind < kHostElemImage || kind > kHostElemXObject))
    refuse("an element of another kind");
  return static_cast<ObjectElem&>(*element);
}

inline Run& runOf(HostElem text, std::int32_t run) {
  auto& runs = textOf(text).runs;
  return runs[checkedIndex(run, runs.size())];
}
inline Run& runBy(HostElem text, std::int32_t by, std::int32_t index) {
  if (by != kHostByChar) return runOf(text, index);
  if (!textOf(text).has(index)) raise(kErrorArgument, "no such character");
  return textOf(text).runs[textOf(text).runOf(index)];
}

/// Elements that a caller made belong to no document before they are written.
inline HostDoc documentOf(const HostElemRec& element) {
  return element.doc != nullptr ? element.doc : OpenDocuments::latest();
}

}  // namespace headless
