#include "ks/cleanup/finish/panel_text.h"

#include <algorithm>
#include <functional>
#include <map>
#include <utility>

#include "ks/common/directions.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/sentences.h"
#include "ks/regions/graphics/shapes.h"
#include "model/graphic.h"

namespace {

using Texts = std::vector<zqCSO*>;

/// The rows of the texts, each from the left; nothing when they overlap, as those of a chart or a map may.
std::vector<Texts> RowsOf(Texts texts) {
  std::ranges::stable_sort(texts, {}, [](const zqCSO* text) { return text->m_visRect.top; });
  std::vector<Texts> rows;
  zqSegm row;
  for (zqCSO* text : texts) {
    const zqSegm place = text->m_visRect.YProj();
    if (rows.empty() || !row.IsValInside(segm::Middle(place))) {
      if (!rows.empty() && place.start < row.end) return {};
      rows.emplace_back();
      row = place;
    }
    row.end = std::max(row.end, place.end);
    rows.back().push_back(text);
  }
  for (Texts& line : rows)
    std::ranges::stable_sort(line, {}, [](const zqCSO* text) { return text->m_visRect.left; });
  return rows;
}

/// Whether a box is drawn close round the rows. Round a chart or a part of a map there is more room.
bool IsCloseRound(const zqRect& box, const std::vector<Texts>& rows) {
  constexpr int32_t kMostRoom = 2;  // lines above, between and below the rows
  int32_t end = box.top;
  for (const Texts& row : rows) {
    const zqRect& place = row.front()->m_visRect;
    if (place.top - end > kMostRoom * place.Height()) return false;
    end = place.bottom;
  }
  return box.bottom - end <= kMostRoom * rows.back().front()->m_visRect.Height();
}

/// Whether a box is one of several alike and holds nothing but text, as that of a post and who has it. In a
/// chart or a part of a map more is drawn.
bool IsOneOfSeveral(const zqRect& box, const Texts& boxes, const zqObjectCache& drawings) {
  constexpr int32_t kInside = 90, kSameSize = 90;  // percent
  const auto isTwin = [&](const zqCSO* other) {
    const zqRect& own = other->m_visRect;
    return !RectsOverlap(own, box) &&
           100 * std::min(own.Width(), box.Width()) >= kSameSize * std::max(own.Width(), box.Width()) &&
           100 * std::min(own.Height(), box.Height()) >= kSameSize * std::max(own.Height(), box.Height());
  };
  // Its own shadow or edge is as large.
  const auto isWithin = [&](const zqCSO* drawing) { return 2 * drawing->m_visRect.Area() < box.Area(); };
  return std::ranges::any_of(boxes, isTwin) && std::ranges::none_of(drawings.In(box, kInside), isWithin);
}

/// Whether texts that stand side by side are but words or numbers. Others may go on in the next row.
bool AreReadAcross(const std::vector<Texts>& rows) {
  const auto partsPhrases = [](const zqCSO* text, const zqCSO* next) {
    return 2 * (next->m_visRect.left - text->m_visRect.right) > text->m_visRect.Height() &&
           (IsPhrase(*text) || IsPhrase(*next));
  };
  return std::ranges::all_of(
      rows, [&](const Texts& row) { return std::ranges::adjacent_find(row, partsPhrases) == row.end(); });
}

/// The texts in the order in which they were drawn, unless that goes back from one to the one above or before
/// it, and they can be read row by row.
Texts ReadingOrderOf(const Texts& drawn, const std::vector<Texts>& rows) {
  const auto goesBack = [](const zqCSO* text, const zqCSO* next) {
    const zqRect &from = text->m_visRect, &to = next->m_visRect;
    return to.bottom <= from.top || (to.right <= from.left && to.top < from.bottom);
  };
  if (std::ranges::adjacent_find(drawn, goesBack) == drawn.end() || !AreReadAcross(rows)) return drawn;
  Texts texts;
  for (const Texts& row : rows) texts.insert(texts.end(), row.begin(), row.end());
  return texts;
}

}  // namespace

void PutPanelsTogether(std::vector<zqCSO*>& content) {
  Texts texts, boxes, drawings;
  std::map<const zqCSO*, std::pair<size_t, size_t>> places;  // that of its panel, and within that
  for (size_t i = 0; i < content.size(); ++i) {
    zqCSO* const object = content[i];
    places[object] = {i, 0};
    if (object->IsOfType(zqTypeTextRun) && CountsAsLevel(object->Orientation(false)))
      texts.push_back(object);
    else if (IsShading(object) ||
             (object->IsOfType(zqAnyPath) && GoesRoundItsBox(static_cast<const zqGraphic&>(*object))))
      boxes.push_back(object);
    if (!object->IsOfType(zqTypeTextRun)) drawings.push_back(object);
  }
  std::ranges::stable_sort(boxes, std::greater(), [](const zqCSO* box) { return box->m_visRect.Area(); });
  const zqObjectCache index(texts), drawn(drawings);
  for (const zqCSO* box : boxes) {
    const Texts inside = index.In(box->m_visRect, 90);
    const std::vector<Texts> rows = RowsOf(inside);
    if (inside.size() < 2 || inside.size() == texts.size() || rows.empty() ||
        !(IsCloseRound(box->m_visRect, rows) || IsOneOfSeveral(box->m_visRect, boxes, drawn)) ||
        places[inside.front()].second > 0)  // in a larger panel
      continue;
    const size_t first = places[inside.front()].first;
    size_t rank = 0;
    for (const zqCSO* text : ReadingOrderOf(inside, rows)) places[text] = {first, ++rank};
  }
  std::ranges::stable_sort(content, {}, [&](const zqCSO* object) { return places[object]; });
}
