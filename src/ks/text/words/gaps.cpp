#include "ks/text/words/gaps.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "foundation/rect_index.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/rules_in_text.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/text_run.h"

namespace {

/// The drawings of a page, and its fields, as a line may meet them.
class Drawings {
 public:
  explicit Drawings(zqCSO& page) : m_all(zqCollect(page, zqAnyDrawing | zqTypeAnnot)) {
    for (size_t i = 0; i < m_all.size(); ++i) m_index.Add(static_cast<int32_t>(i), m_all[i]->m_visRect);
  }

  /// Level lines that meet nothing but what they lie on. One may be drawn in pieces.
  std::vector<zqRect> FreeRules() const {
    std::vector<bool> seen(m_all.size());
    std::vector<zqRect> rules;
    for (size_t i = 0; i < m_all.size(); ++i) {
      if (seen[i] || !IsRule(*m_all[i])) continue;
      zqRect rule = m_all[i]->m_visRect;
      if (Follow(rule, seen) && HasRoom(rule)) rules.push_back(rule);
    }
    return rules;
  }

 private:
  static constexpr int32_t kTouching = 4;  // units

  static bool IsRule(const zqCSO& drawing) {
    constexpr int32_t kThickest = zqUnitsPerInch / 36;
    const zqRect& place = drawing.m_visRect;
    return drawing.IsOfType(zqAnyPath) && place.Height() <= kThickest && place.Width() > 2 * place.Height();
  }

  /// Whether a line is drawn on another drawing, as on a tint.
  static bool LiesBelow(const zqCSO& ground, const zqRect& rule) {
    return Inflated(ground.m_visRect, -kTouching).Contains(rule, 100);
  }

  /// Whether there is room to write on a line. A field tells by itself what it is, and the bar of a root may
  /// stand right below that of a fraction.
  bool HasRoom(const zqRect& rule) const {
    constexpr int32_t kRoom = zqUnitsPerInch / 8;
    const zqRect room(rule.top - kRoom, rule.top, rule.left, rule.right);
    return !m_index.Any(room, [&](int32_t i) {
      const zqCSO& other = *m_all[static_cast<size_t>(i)];
      return RectsOverlap(other.m_visRect, room) && (other.IsOfType(zqTypeAnnot) || !LiesBelow(other, rule));
    });
  }

  /// Takes the next pieces in; false when it meets anything else.
  bool Follow(zqRect& rule, std::vector<bool>& seen) const {
    for (zqRect before; before != rule;) {
      before = rule;
      const zqRect around = Inflated(rule, kTouching);
      for (const int32_t i : m_index.Near(around)) {
        const auto at = static_cast<size_t>(i);
        const zqCSO& other = *m_all[at];
        const zqRect& place = other.m_visRect;
        if (seen[at] || other.IsOfType(zqTypeAnnot) || !RectsOverlap(place, around)) continue;
        if (IsRule(other) && std::abs(place.Center().y - rule.Center().y) <= kTouching) {
          seen[at] = true;
          rule.Enclose(place);
        } else if (!LiesBelow(other, rule)) {
          return false;
        }
      }
    }
    return true;
  }

  std::vector<zqCSO*> m_all;
  zqRectIndex m_index;
};

/// The first letter of a run that stands behind a line; 0 when there is none.
int32_t FirstBehind(const zqTextRun& run, const zqRect& rule) {
  for (int32_t i = 1; i < run.m_text.length(); ++i)
    if (const zqRect* const letter = run.LetterBox(i);
        letter != nullptr && run.m_text[i] != ' ' && letter->Center().x > rule.Center().x)
      return i;
  return 0;
}

/// Cuts the runs whose blanks stand on gaps there, each from its end.
bool PartAtGaps(const zqRulesInText& text, const std::vector<zqRect>& rules) {
  std::map<uint32_t, std::pair<zqTextRun*, std::set<uint32_t, std::greater<>>>> cuts;  // by the run's serial
  for (const zqRect& rule : rules) {
    const auto [kind, before, behind] = text.WhatIs(rule);
    if (kind != zqRuleInText::kGap || before != behind) continue;
    const auto at = static_cast<uint32_t>(FirstBehind(*before, rule));
    if (at == 0 || !before->CanSplitRun(at)) continue;
    auto& [run, places] = cuts[before->m_serial];
    run = before;
    places.insert(at);
  }
  for (auto& [serial, cut] : cuts) {
    auto& [run, places] = cut;
    zqTextRun* rest = nullptr;
    for (const uint32_t at : places)
      if (!zqTextRun::SplitRun(at, run, rest)) return false;
  }
  return true;
}

}  // namespace

bool zqTellGaps(zqCSO& page) {
  const std::vector<zqRect> rules = Drawings(page).FreeRules();
  if (rules.empty()) return true;
  zqRulesInText text(page);
  if (!PartAtGaps(text, rules)) return false;
  text = zqRulesInText(page);
  for (const zqRect& rule : rules) {
    const auto [kind, before, behind] = text.WhatIs(rule);
    if (kind != zqRuleInText::kGap || before == behind) continue;
    // A number alone may be the label of an item, which says nothing else.
    const bool isLabel = before != nullptr && !HasLongWord(View(before->m_unicode));
    const bool goesBefore = before == nullptr || (isLabel && behind != nullptr);
    (goesBefore ? behind : before)->AddGap(goesBefore);
  }
  return true;
}
