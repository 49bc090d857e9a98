#pragma once
#include <cstddef>

namespace headless {

/// What may still be spent on something. A small file can ask for any amount of time and memory: its streams
/// unpack to a thousand times their size, and whatever they hold can be used as often as one likes. So each
/// thing is paid for by what it costs. A step is a tenth of a microsecond, or some 16 bytes that stay.
/// Pages can share what is costly, so a document pays for them together, too.
class Effort {
 public:
  /// Ordinary pages take some 300,000 steps, and the fullest map or poster a fifth of this.
  static constexpr std::size_t kPage = 20'000'000;
  /// What a document may take, several times what long documents with nothing but full pages do.
  static constexpr Effort ofDocument(std::size_t pages, std::size_t bytes) {
    constexpr std::size_t kAny = 5 * kPage, kEachPage = 2'000'000, kEachByte = 10;
    return Effort(kAny + kEachPage * pages + kEachByte * bytes);
  }

  constexpr explicit Effort(std::size_t steps) : left_(steps) {}
  /// False when there is not enough; from then on there is none.
  bool spend(std::size_t steps) {
    left_ = steps < left_ ? left_ - steps : 0;
    return left_ > 0;
  }
  /// On unpacking so many bytes and looking through them.
  bool spendOnBytes(std::size_t bytes) { return spend(bytes / 16); }
  std::size_t left() const { return left_; }

 private:
  std::size_t left_;
};

}  // namespace headless
