#include "ks/forms/recognize/labels.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <string>
#include <utility>

#include "ks/common/geometry.h"
#include "ks/forms/naming/field_names.h"
#include "ks/forms/order/obstruction.h"
#include "model/forms/form_iter.h"

namespace {

/// How far a label may stand from its field, in per cent of its own size; by zqHeading.
constexpr int32_t kReach[] = {200, 100, 400, 150};

struct Candidates {
  std::array<zqStaticText*, 4> texts{};
  std::array<int32_t, 4> distances{};
  zqHeading nearest = zqHeadingAny;  ///< stays so when there is none
};

/// For each direction, 255 for a text that touches, down to 0 for one an inch away or none.
using Closeness = std::array<uint32_t, 4>;

/// The text from its first letter or digit to the last.
zqTmpStr<wchar_t> WordsOf(zqTmpStr<wchar_t> text) {
  constexpr uint8_t kWordy = zqCharDigit | zqCharUpper | zqCharLower;
  for (int32_t i = 0; i < text.length(); ++i) {
    if (text.CharIsOfType(i, zqCharControl | zqCharSpace)) text.Replace(i, L' ');
  }
  while (text.length() > 0 && !text.CharIsOfType(text.length() - 1, kWordy))
    text.DeleteChar(text.length() - 1);
  while (text.length() > 0 && !text.CharIsOfType(0, kWordy)) text.DeleteChar(0);
  return text;
}

/// Finds the labels of one stage.
class LabelFinder {
 public:
  explicit LabelFinder(zqRecFormField& rec)
      : m_rec(rec),
        m_cells(rec, zqFormFormCell),
        m_obstacles(rec, zqFormFields | zqFormToggleGroups | zqFormStaticText) {
    for (const zqStaticText* text : zqFormObjects<zqStaticText>(rec.page, zqFormStaticText))
      m_largestText = std::max(m_largestText, rec.TextSize(*text));
  }

  Closeness GetTextProximity(const zqFormObject& object) const {
    const Candidates found = GrabFormTextCandidates(object, zqHeadingAny);
    const int32_t inch = m_rec.Inch(1);
    Closeness closeness{};
    for (const zqHeading side : zqHeadings) {
      if (found.texts[side] != nullptr && found.distances[side] <= inch)
        closeness[side] = static_cast<uint32_t>(((inch - found.distances[side]) * 255 + inch / 2) / inch);
    }
    return closeness;
  }

  void GetTextLabel(zqNamedFormObject& object, zqHeading direction) const {
    const Candidates found = GrabFormTextCandidates(object, direction);
    if (found.nearest == zqHeadingAny) return;
    zqStaticText& text = *found.texts[found.nearest];
    zqTmpStr<wchar_t> label = WordsOf(text.m_wtext);
    object.SetDescription(label);
    if (object.IsOfType(zqFormStrings) && label.ToLower().ContainsStr(L"signature"))
      object.m_type = zqFormDigSig;
    AddLogicalGroup(object, text);
  }

 private:
  /// A label lies in the same box: the smallest cell around the object that is not its own, or the page.
  zqRect BoxAround(const zqFormObject& object) const {
    zqRect box = m_rec.page.m_rect;
    for (const zqFormObject* cell : m_cells.Near(object.m_rect)) {
      const zqRect& r = cell->m_rect;
      if (!object.HasSibling(*cell) && object.m_rect.Area() < r.Area() && r.Area() < box.Area() &&
          r.Contains(object.m_rect, 100))
        box = r;
    }
    return box;
  }

  Candidates GrabFormTextCandidates(const zqFormObject& object, zqHeading direction) const {
    const zqRect box = BoxAround(object);
    // The lines of the object itself, and those of the box around it, keep no label away.
    const int32_t margin = m_rec.Inch(32);
    const zqRect own = Inflated(object.m_rect, margin, margin), inside = Inflated(box, -margin, -margin);
    const auto counts = [&](const zqOrthLine& line) {
      return RectsOverlap(line.m_rect, inside) && !RectsOverlap(line.m_rect, own);
    };
    const zqFormObstacles obstacles{counts, false, 0, &m_obstacles};

    std::array<zqRect, 4> areas;
    for (const zqHeading side : zqHeadings) {
      if (direction == zqHeadingAny || direction == side)
        zqRect::Intersection(LabelArea(m_rec, object, side), box, areas[side]);
    }
    Candidates found;
    const zqRect reach =
        Inflated(object.m_rect, Reach(zqHeadingLeft, m_largestText), Reach(zqHeadingTop, m_largestText));
    for (zqFormObject* near : m_obstacles.Near(reach)) {
      if (!IsFreeText(*near)) continue;
      auto& text = static_cast<zqStaticText&>(*near);
      if (WordsOf(text.m_wtext).length() == 0) continue;  // a sign between two fields
      for (const zqHeading side : zqHeadings) {
        const zqRect &t = text.m_rect, &area = areas[side];
        if (!RectsOverlap(t, area)) continue;
        const int32_t gaps[] = {area.bottom - t.bottom, t.top - area.top, area.right - t.right,
                                t.left - area.left};
        const int32_t distance = std::max(gaps[side], 0);
        if (distance > Reach(side, m_rec.TextSize(text)) ||
            (found.texts[side] != nullptr && distance >= found.distances[side]) ||
            Obstruction(m_rec, object, text, obstacles) != zqUnobstructed)
          continue;
        if (found.nearest == zqHeadingAny || distance < found.distances[found.nearest]) found.nearest = side;
        found.texts[side] = &text;
        found.distances[side] = distance;
      }
    }
    return found;
  }

  static int32_t Reach(zqHeading side, int32_t textSize) { return (kReach[side] * textSize + 50) / 100; }

  zqRecFormField& m_rec;
  zqFormIndex m_cells, m_obstacles;
  int32_t m_largestText = 0;
};

bool NeedsLabel(const zqNamedFormObject& object) {
  const zqFormNode* const group = object.AscNodeOfType(zqFormFieldGrp);
  return object.m_wdesc.length() == 0 && (group == nullptr || !group->HasKidsOfType(zqFormStaticText));
}

struct Labelled {
  zqNamedFormObject* object;
  Closeness closeness{};
};

/// Of these kinds the one whose texts stand most clearly on one side, and that side; zqFormNone without any.
std::pair<uint32_t, zqHeading> ClearestHabit(const std::vector<Labelled>& objects, uint32_t kinds) {
  std::pair<uint32_t, zqHeading> best{zqFormNone, zqHeadingAny};
  uint32_t most = 0;
  for (uint32_t kind = 1; kind != 0; kind <<= 1) {
    if ((kinds & kind) == 0) continue;
    Closeness shares{};
    uint32_t count = 0;
    for (const auto& [object, closeness] : objects) {
      if (!object->IsOfType(kind)) continue;
      ++count;
      const uint32_t sum = std::accumulate(closeness.begin(), closeness.end(), 0u);
      for (const zqHeading side : zqHeadings) shares[side] += sum != 0 ? closeness[side] * 255 / sum : 0;
    }
    for (const zqHeading side : zqHeadings) {
      if (count != 0 && shares[side] / count > most) most = shares[side] / count, best = {kind, side};
    }
  }
  return best;
}

void GetFormDesc(zqRecFormField& rec, uint32_t kinds) {
  const LabelFinder finder(rec);
  std::vector<Labelled> objects;
  uint32_t open = zqFormNone;
  for (zqNamedFormObject* object : zqFormObjects<zqNamedFormObject>(rec.page, kinds)) {
    objects.push_back({object, NeedsLabel(*object) ? finder.GetTextProximity(*object) : Closeness{}});
    if (objects.back().closeness != Closeness{}) open |= object->m_type;
  }
  while (open != zqFormNone) {
    const auto [kind, side] = ClearestHabit(objects, open);
    if (kind == zqFormNone) break;
    for (const Labelled& entry : objects) {
      if (entry.object->IsOfType(kind)) finder.GetTextLabel(*entry.object, side);
    }
    open &= ~kind;
  }
  for (const Labelled& entry : objects) {
    if (NeedsLabel(*entry.object)) finder.GetTextLabel(*entry.object, zqHeadingAny);
  }
}

/// Where a text stands to the boxes of a question, the likeliest to ask it first.
enum Bearing { kInFront, kOver, kBehind, kUnder };

/// With the distance; none for a text that is neither in their row nor in their column.
std::optional<std::pair<Bearing, int64_t>> BearingOf(const zqRect& text, const zqRect& field) {
  constexpr int32_t kFarthestBehind = zqUnitsPerInch / 2;
  const int64_t left = int64_t{field.left} - text.right, above = int64_t{field.top} - text.bottom,
                right = int64_t{text.left} - field.right, below = int64_t{text.top} - field.bottom;
  if (-2 * std::max(above, below) > std::min(text.Height(), field.Height()))
    return left > right               ? std::optional(std::pair(kInFront, left))
           : right <= kFarthestBehind ? std::optional(std::pair(kBehind, right))
                                      : std::nullopt;
  if (left >= 0 || right >= 0) return {};
  return above > below              ? std::optional(std::pair(kOver, above))
         : below <= kFarthestBehind ? std::optional(std::pair(kUnder, below))
                                    : std::nullopt;
}

zqFieldKind KindOf(const zqNamedFormObject& object) {
  return object.IsOfType(zqFormToggles)        ? zqFieldKind::kBox
         : object.IsOfType(zqFormToggleGroups) ? zqFieldKind::kChoice
         : object.IsOfType(zqFormDigSig)       ? zqFieldKind::kSignature
                                               : zqFieldKind::kText;
}

}  // namespace

void NameTheRest(zqRecFormField& rec) {
  std::vector<std::pair<const zqStaticText*, zqTmpStr<wchar_t>>> texts;
  for (const zqStaticText* text : zqFormObjects<zqStaticText>(rec.page, zqFormStaticText)) {
    if (zqTmpStr<wchar_t> words = WordsOf(text->m_wtext); words.length() > 0) texts.emplace_back(text, words);
  }
  for (zqNamedFormObject* object :
       zqFormObjects<zqNamedFormObject>(rec.page, zqFormFields | zqFormToggleGroups)) {
    if (WordsOf(object->m_wdesc).length() > 0) continue;
    object->SetDescription(L"");
    std::optional<std::pair<Bearing, int64_t>> best;
    for (const auto& [text, words] : texts) {
      if (!object->IsOfType(zqFormToggleGroups)) break;
      const auto bearing = BearingOf(text->m_rect, object->m_rect);
      if (!bearing || (best && *bearing >= *best) || object->HasDesc(*text, zqFormNode::kAnyDepth)) continue;
      best = bearing;
      object->SetDescription(words);
    }
    if (object->m_wdesc.length() > 0) continue;
    const std::wstring name(object->m_wname);
    object->SetDescription(KindAndNumber(KindOf(*object), name.substr(name.find_last_of(L'_') + 1)).c_str());
  }
}

zqRect LabelArea(const zqRecFormField& rec, const zqFormObject& object, zqHeading side) {
  const zqRect &r = object.m_rect, &page = rec.page.m_rect;
  // The room above a fill-in line is generous; its label stands on the level of the line.
  const int32_t top =
      object.IsOfType(zqFormFillInUL) ? std::max(r.bottom - rec.Inch(4), (r.top + 2 * r.bottom) / 3) : r.top;
  const zqRect areas[] = {{page.top, top, r.left, r.right},
                          {r.bottom, page.bottom, r.left, r.right},
                          {top, r.bottom, page.left, r.left},
                          {top, r.bottom, r.right, page.right}};
  return areas[side];
}

void GetFieldDesc(zqRecFormField& rec) { GetFormDesc(rec, zqFormFields); }
void GetToggleDesc(zqRecFormField& rec) { GetFormDesc(rec, zqFormToggleGroups); }
