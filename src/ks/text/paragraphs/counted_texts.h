#pragma once
#include <cstdint>
#include <set>
#include <string>
#include <utility>

class zqCSO;
class zqTextLine;

/// The lines of a page that count, such as "Step 2" and "Article 13". Each begins a text of its own, also
/// right below the title of a chapter that looks like it.
class zqCountedTexts {
 public:
  void Collect(zqCSO& page);
  /// Whether a line counts on from another one of the page, or is counted on from, and the text before it
  /// ends.
  bool BeginsWith(zqTextLine& before, zqTextLine& line) const;

 private:
  std::set<std::pair<std::wstring, int32_t>> m_counts;
};
