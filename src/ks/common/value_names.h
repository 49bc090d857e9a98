#pragma once

/// Whether letters are so much smaller than those of a value that their text may be its name, as on a form
/// "Postcode" stands above or below "LS7 4QT".
inline bool IsSetAsNameOf(float valueSize, float size) {
  constexpr float kSmall = 0.8f;
  return size < kSmall * valueSize;
}
