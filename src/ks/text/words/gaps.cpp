#include "ks/text/words/gaps.h"

#include <algorithm>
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

/// Something that a line may meet.
struct Piece {
  zqRect place;
  bool isField = false;
  bool isRule = false;
};

/// The dots or short strokes of one line: on one level, of one size and as far apart as the first two. Where
/// it begins or ends at a corner or the edge of a sheet, that dot may be longer or cut.
class DottedLine {
 public:
  explicit DottedLine(const zqRect& dot) : m_first(dot), m_last(dot) {}

  static bool MayHave(const zqCSO& drawing) {
    constexpr int32_t kLargest = zqUnitsPerInch / 12;
    return drawing.IsOfType(zqAnyPath) && LongerSide(drawing.m_visRect) <= kLargest;
  }
  bool Add(const zqRect& dot) {
    constexpr int32_t kWidestGap = 3, kLongestEnd = 2;  // dots
    const int32_t width = m_count > 1 ? m_width : dot.Width(), gap = dot.left - m_last.right;
    if (m_isEnded || !IsAbout(dot.top, m_last.top) || !IsAbout(dot.bottom, m_last.bottom) || gap <= 0 ||
        gap > kWidestGap * width || (m_count > 1 && !IsAbout(gap, m_gap)) ||
        std::max(dot.Width(), m_last.Width()) > kLongestEnd * width)
      return false;
    if (m_count++ == 1) {
      m_width = width;
      m_gap = gap;
    }
    m_isEnded = !IsAbout(dot.Width(), width);
    m_last = dot;
    return true;
  }
  bool IsLine() const {
    constexpr int kFewest = 8;
    return m_count >= kFewest;
  }
  zqRect Place() const { return {m_first.top, m_first.bottom, m_first.left, m_last.right}; }

 private:
  static bool IsAbout(int32_t a, int32_t b) {
    constexpr int32_t kRounding = 2;  // units
    return std::abs(a - b) <= kRounding;
  }

  zqRect m_first, m_last;
  int32_t m_width = 0, m_gap = 0;
  int m_count = 1;
  bool m_isEnded = false;
};

/// The drawings of a page, and its fields.
class Drawings {
 public:
  explicit Drawings(zqCSO& page) {
    std::vector<zqCSO*> dots;
    for (zqCSO* drawing : zqCollect(page, zqAnyDrawing | zqTypeAnnot)) {
      if (DottedLine::MayHave(*drawing))
        dots.push_back(drawing);
      else
        Add(*drawing);
    }
    AddDotted(std::move(dots));
    for (size_t i = 0; i < m_all.size(); ++i) m_index.Add(static_cast<int32_t>(i), m_all[i].place);
  }

  /// Level lines that meet nothing but what they lie on. One may be drawn in pieces.
  std::vector<zqRect> FreeRules() const {
    std::vector<bool> seen(m_all.size());
    std::vector<zqRect> rules;
    for (size_t i = 0; i < m_all.size(); ++i) {
      if (seen[i] || !m_all[i].isRule) continue;
      zqRect rule = m_all[i].place;
      if (Follow(rule, seen) && HasRoom(rule)) rules.push_back(rule);
    }
    return rules;
  }

 private:
  static constexpr int32_t kTouching = 4;  // units

  void Add(const zqCSO& drawing) {
    constexpr int32_t kThickest = zqUnitsPerInch / 36;
    const zqRect& place = drawing.m_visRect;
    m_all.push_back(
        {place, drawing.IsOfType(zqTypeAnnot),
         drawing.IsOfType(zqAnyPath) && place.Height() <= kThickest && place.Width() > 2 * place.Height()});
  }

  void AddDotted(std::vector<zqCSO*> dots) {
    std::ranges::stable_sort(
        dots, {}, [](const zqCSO* dot) { return std::pair(dot->m_visRect.top, dot->m_visRect.left); });
    for (size_t from = 0, to = 0; from < dots.size(); from = to) {
      DottedLine line(dots[from]->m_visRect);
      for (to = from + 1; to < dots.size() && line.Add(dots[to]->m_visRect);) ++to;
      if (line.IsLine())
        m_all.push_back({line.Place(), false, true});
      else
        for (size_t i = from; i < to; ++i) Add(*dots[i]);
    }
  }

  /// Whether a line is drawn on another drawing, as on a tint.
  static bool LiesBelow(const Piece& ground, const zqRect& rule) {
    return Inflated(ground.place, -kTouching).Contains(rule, 100);
  }

  /// Whether there is room to write on a line. A field tells by itself what it is, and the bar of a root may
  /// stand right below that of a fraction.
  bool HasRoom(const zqRect& rule) const {
    constexpr int32_t kRoom = zqUnitsPerInch / 8;
    const zqRect room(rule.top - kRoom, rule.top, rule.left, rule.right);
    return !m_index.Any(room, [&](int32_t i) {
      const Piece& other = m_all[static_cast<size_t>(i)];
      return RectsOverlap(other.place, room) && (other.isField || !LiesBelow(other, rule));
    });
  }

  /// Takes the next pieces in; false when it meets anything else.
  bool Follow(zqRect& rule, std::vector<bool>& seen) const {
    for (zqRect before; before != rule;) {
      before = rule;
      const zqRect around = Inflated(rule, kTouching);
      const zqRect further = Inflated(rule, std::max(kTouching, 2 * rule.Height()), kTouching);  // dashes
      for (const int32_t i : m_index.Near(further)) {
        const auto at = static_cast<size_t>(i);
        const Piece& other = m_all[at];
        if (seen[at] || other.isField || !RectsOverlap(other.place, other.isRule ? further : around))
          continue;
        if (other.isRule && std::abs(other.place.Center().y - rule.Center().y) <= kTouching) {
          seen[at] = true;
          rule.Enclose(other.place);
        } else if (!LiesBelow(other, rule)) {
          return false;
        }
      }
    }
    return true;
  }

  std::vector<Piece> m_all;
  zqRectIndex m_index;
};

struct Found {
  std::vector<zqGap> gaps;
  std::vector<zqUnderscore> underscores;
};

Found FindAt(const zqRulesInText& text, const std::vector<zqRect>& rules) {
  Found found;
  for (const zqRect& rule : rules) {
    const auto [kind, before, behind] = text.WhatIs(rule);
    if (kind == zqRuleInText::kGap && before != behind)
      found.gaps.push_back({before, behind});
    else if (kind == zqRuleInText::kUnderscore)
      found.underscores.push_back({rule, before});
  }
  return found;
}

}  // namespace

std::vector<zqGap> zqGapsOf(zqCSO& page) {
  const std::vector<zqRect> rules = zqFreeRules(page);
  return rules.empty() ? std::vector<zqGap>() : FindAt(zqRulesInText(page), rules).gaps;
}

std::vector<zqUnderscore> zqTellGaps(zqCSO& page) {
  const std::vector<zqRect> rules = zqFreeRules(page);
  if (rules.empty()) return {};
  const zqRulesInText text(page);
  const Found found = FindAt(text, rules);
  for (const auto& [before, behind] : found.gaps) {
    // A number alone may be the label of an item, which says nothing else.
    const bool isLabel =
        before != nullptr && !HasLongWord(View(before->m_unicode)) && text.BeginsRow(*before);
    const bool goesBefore = before == nullptr || (isLabel && behind != nullptr);
    (goesBefore ? behind : before)->AddGap(goesBefore);
  }
  return found.underscores;
}

std::vector<zqRect> zqFreeRules(zqCSO& page) { return Drawings(page).FreeRules(); }
