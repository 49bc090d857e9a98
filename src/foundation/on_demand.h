#pragma once
#include <memory>

/// A member that most objects never need: it takes the room of a pointer until somebody asks to change it.
/// Copies are deep. Once made, the value stays at its place for the life of the member.
template <class T>
class zqOnDemand {
 public:
  zqOnDemand() = default;
  zqOnDemand(const zqOnDemand& other) { *this = other; }
  zqOnDemand& operator=(const zqOnDemand& other) {
    if (this != &other && (IsMade() || other.IsMade())) Edit() = other.Get();
    return *this;
  }

  bool IsMade() const { return m_value != nullptr; }
  /// A T as new while it is not made.
  const T& Get() const { return IsMade() ? *m_value : Blank(); }
  T& Edit() {
    if (!IsMade()) m_value = std::make_unique<T>();
    return *m_value;
  }

 private:
  static const T& Blank() {
    static const T blank{};
    return blank;
  }

  std::unique_ptr<T> m_value;
};
