#pragma once
#include <cstddef>
#include <cstdint>
#include <type_traits>

/// Whether a list element or keeper item destroys its payload: 0 no, 1 and 2 yes.
enum zqOwnerType : std::int32_t { zqNotOwned = 0, zqOwned = 1, zqOwnedToo = 2 };

/// An untyped pointer that remembers how its object is destroyed. Any pointer converts to it at the call, so
/// the payload must be read back as the very type it was stored as.
///
/// An untyped pointer (void*), also one that carries a number, can only be borrowed.
class zqPayload {
 public:
  zqPayload() = default;
  zqPayload(std::nullptr_t) {}
  template <class T>
  zqPayload(T* object) : m_object(const_cast<std::remove_cv_t<T>*>(object)) {
    if constexpr (!std::is_void_v<T>) {
      static_assert(sizeof(T) > 0, "include the payload's header, or cast a borrowed one to void*");
      if constexpr (std::is_destructible_v<T>) m_destroy = [](void* p) { delete static_cast<T*>(p); };
    }
  }
  void* Get() const { return m_object; }
  void Destroy() const {
    if (m_object && m_destroy) m_destroy(m_object);
  }

 private:
  void* m_object = nullptr;
  void (*m_destroy)(void*) = nullptr;
};
