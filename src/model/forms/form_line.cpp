#include "model/forms/form_line.h"

bool zqOrthLine::AddCrossPoint(zqOrthLine& other) {
  if (other.IsHorizontal() == IsHorizontal()) return false;
  const int32_t position = other.Position();
  const auto place = std::partition_point(m_crosses.begin(), m_crosses.end(),
                                          [=](const Cross& c) { return c.position <= position; });
  m_crosses.insert(place, {position, &other});
  return true;
}

std::ptrdiff_t zqOrthLine::IndexAt(int32_t position) const {
  const auto found = std::partition_point(m_crosses.begin(), m_crosses.end(),
                                          [=](const Cross& c) { return c.position < position; });
  return found != m_crosses.end() && found->position == position ? found - m_crosses.begin() : -1;
}

zqOrthLine* zqOrthLine::CurrCrossPoint(int32_t position) const {
  const std::ptrdiff_t index = IndexAt(position);
  return index < 0 ? nullptr : GetCrossPoint(static_cast<uint32_t>(index));
}

zqOrthLine* zqOrthLine::ExtCrossPoint(Walk walk, zqCrossType side) const {
  return FirstReaching(walk == kForward ? 0 : std::ssize(m_crosses) - 1, walk, side);
}

zqOrthLine* zqOrthLine::SibCrossPoint(Walk walk, int32_t position, zqCrossType side) const {
  const std::ptrdiff_t index = IndexAt(position);
  return index < 0 ? nullptr : FirstReaching(index + (walk == kForward ? 1 : -1), walk, side);
}

zqOrthLine* zqOrthLine::FirstReaching(std::ptrdiff_t from, Walk walk, zqCrossType side) const {
  if (side == zqCrossNone) return nullptr;
  const bool horizontal = IsHorizontal();
  const zqSegm across = horizontal ? m_rect.YProj() : m_rect.XProj();
  const int64_t arm = int64_t{3} * Thickness(), tolerance = Tolerance();
  const int64_t probe = side == zqCrossBefore ? across.start - arm : across.end + arm;
  for (std::ptrdiff_t i = from; i >= 0 && i < std::ssize(m_crosses); i += walk == kForward ? 1 : -1) {
    zqOrthLine* const line = GetCrossPoint(static_cast<uint32_t>(i));
    const zqSegm along = horizontal ? line->m_rect.YProj() : line->m_rect.XProj();
    if (along.start - tolerance <= probe && probe <= along.end + tolerance) return line;
  }
  return nullptr;
}
