#include "ks/text/lines/textline_merger.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/initials_over_lines.h"
#include "ks/common/texts.h"
#include "ks/common/texts_below_pictures.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/form_rows.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/lines/margin_words.h"
#include "model/obj_iter.h"
#include "model/struct_data_records.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// For the region of a document that is tagged: any two pieces that may be joined are.
constexpr int32_t kAnyCost = 0x3FFFFFFF;

float FontSize(zqTextLine& line) {
  zqFontData font;
  return line.GetDominantFont(&font) ? font.vSize : 0;
}

/// On slides with tight lines the bullets keep the height that they would have in wide ones.
bool IsBulletAlone(const zqTextLine& line) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  return text.length() == 1 && FindListSign(text[0]) != nullptr;
}

/// Whether the words of a line are bold and begin with a capital, as those of a title. Codes of parts have no
/// small letters.
bool IsSetAsTitle(zqTextLine& line) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  return HasLongWord(View(text)) && CaseOf(text[0]) == zqLetterCase::kCapital && IsSmallLetter(text[1]) &&
         std::ranges::all_of(zqRunsOf(line), IsBoldRun);
}

/// One word at the end of a title names a column below it, such as "Page". What is turned in the margin names
/// parts of a form.
bool AreTitlesSideBySide(zqTextLine& first, zqTextLine& second) {
  return IsLevel(first.Orientation(false)) &&
         View(Trimmed(WideTextOf(second))).find(L' ') != std::wstring_view::npos && IsSetAsTitle(first) &&
         IsSetAsTitle(second);
}

/// What it costs to join two lines that overlap: how much their runs do. Negative when they cannot be sorted
/// into each other.
int64_t OverlapCost(zqCSO& measure, zqTextLine& first, zqTextLine& second) {
  const auto start = [&](const zqTextRun* run) { return measure.Start(&run->m_visRect); };
  const auto end = [&](const zqTextRun* run) { return measure.End(&run->m_visRect); };
  const std::vector<zqTextRun*> runs = zqRunsOf(first, zqTypeArtifact);
  int64_t cost = 0;
  const auto fits = [&](zqTextRun* left, zqTextRun* right) {
    const int64_t overlap = int64_t{end(left)} - start(right);
    if (overlap <= 0) return true;
    const bool farEast = left->HasGlyphType(zqGlyphsFarEast) || right->HasGlyphType(zqGlyphsFarEast);
    cost += overlap;
    return static_cast<double>(overlap / (farEast ? 4 : 3)) <= double{left->m_hSize} + right->m_hSize;
  };
  for (zqTextRun* run : zqRunsOf(second, zqTypeArtifact)) {
    const auto next =
        std::find_if(runs.begin(), runs.end(), [&](const zqTextRun* r) { return start(r) >= start(run); });
    if (next == runs.begin() || !fits(*(next - 1), run) || (next != runs.end() && !fits(run, *next)))
      return -1;
  }
  return cost;
}

}  // namespace

zqTextlineMergerKS::zqTextlineMergerKS(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeTextLine;
  m_changes[zqModifyMoved] = zqTypeTextRun;
}

bool zqTextlineMergerKS::Initialize(zqCSO* page) {
  m_obstacles.Find(*page);
  return true;
}

bool zqTextlineMergerKS::Finalize(zqCSO* page) {
  m_obstacles.Clear();
  zqObjBag_It<zqCSO> lines(*page, zqTypeTextLine);
  while (zqCSO* line = lines++) line->GlyphTypes(true);
  return true;
}

bool zqTextlineMergerKS::Process(zqCSO* region) {
  constexpr int32_t kOnPage = 25, kInForm = 100;  // units of cost
  const bool isPage = region->IsOfType(zqTypePage), document = RecognitionMode() < zqModeForm;
  m_threshold = isPage ? kOnPage : document ? kAnyCost : kInForm;
  Groups groups;
  zqObjBag_It<zqCSO> lines(*region, zqTypeTextLine, zqTypeArtifact);
  while (zqCSO* object = lines++) {
    auto& line = *static_cast<zqTextLine*>(object);
    groups.emplace_back(line).isWhole = document && zqIsFormRow(line);
  }
  if (!isPage && document) {
    const std::vector<zqTextLine*> all = zqLinesOf(*region, zqTypeArtifact),
                                   notes = MarginWordsAmidSentences(all), behind = WordsBehindSentences(all);
    const std::vector<zqInitialOverLines> initials = FindInitialsOverLines(all);
    for (zqTextLineGroup& group : groups) {
      group.isInMargin = std::ranges::find(notes, group.line) != notes.end() ||
                         std::ranges::count(initials, group.line, &zqInitialOverLines::initial) > 0;
      group.isBehindText = std::ranges::find(behind, group.line) != behind.end();
    }
  }
  FindCandidates(groups);
  while (MergeCandidates(groups)) {
    if (!Ping()) return SetError(zqStatusCancelled);
  }
  return true;
}

// --- Lines and their candidates

zqTextlineMergerKS::zqTextLineGroup::zqTextLineGroup(zqTextLine& ofLine)
    : line(&ofLine), size(FontSize(ofLine)), edges(ofLine.Edges()) {
  Measure();
}

void zqTextlineMergerKS::zqTextLineGroup::Measure() {
  rect = line->m_visRect;
  edges = line->Edges();
  baseline = line->BaseLine(true);
  glyphTypes = line->GlyphTypes();
  mode = line->EffectiveWritingMode();
  parent = line->Parent();
  asShortAsASign.reset();
  caption.reset();
  lettersBaseline.reset();
  const std::vector<zqTextRun*> runs = zqRunsOf(*line, zqTypeArtifact);
  modeOfRuns = runs.empty() ? zqWriteMixed : runs.front()->WritingMode();
  largest = 0;
  bool areLetters = false;
  for (zqTextRun* run : runs) {
    if (run->WritingMode() != modeOfRuns) modeOfRuns = zqWriteMixed;
    if (run->m_vSize < largest) continue;
    const bool isLarger = run->m_vSize > largest;
    const int32_t own = run->BaseLine(true);
    lettersBaseline = isLarger || lettersBaseline == own ? std::optional(own) : std::nullopt;
    areLetters = (areLetters && !isLarger) || HasLetter(View(run->m_unicode));
    largest = run->m_vSize;
  }
  if (!areLetters) lettersBaseline.reset();
}

bool zqTextlineMergerKS::zqTextLineGroup::IsAsShortAsASign() {
  if (!asShortAsASign) {
    const int32_t length = Trimmed(NarrowTextOf(*line)).length();
    asShortAsASign = length >= 1 && length <= 4;
  }
  return *asShortAsASign;
}

bool zqTextlineMergerKS::zqTextLineGroup::IsCaption() {
  if (!caption) caption = BeginsCaption(*line);
  return *caption;
}

bool zqTextlineMergerKS::zqTextLineGroup::IsTitleOrLabelOf(const zqTextLineGroup& other) const {
  constexpr float kSmaller = 0.8f;
  const auto hasWord = [](const zqTextLine& text) { return HasLongWord(View(WideTextOf(text))); };
  return std::min(largest, other.largest) < kSmaller * std::max(largest, other.largest) &&
         line->ColorDiffersFrom(other.line) && hasWord(*line) && hasWord(*other.line);
}

bool zqTextlineMergerKS::zqTextLineGroup::CanCombine(const zqTextLineGroup& other) const {
  // Text that all runs one way need not be asked run by run.
  const bool alike = parent == other.parent && mode == other.mode && modeOfRuns == other.modeOfRuns &&
                     modeOfRuns != zqWriteMixed && modeOfRuns != zqWriteOther;
  return alike || line->CanCombine(*other.line);
}

namespace {
constexpr auto kComesLater = [](const auto& a, const auto& b) {
  return std::tie(a.cost, a.serial) > std::tie(b.cost, b.serial);
};
}  // namespace

bool zqTextlineMergerKS::Candidates::HasLapsed(const Entry& entry) {
  return entry.partnerJoins != entry.partner->joins;
}

void zqTextlineMergerKS::Candidates::DropLapsed() {
  if (std::erase_if(m_heap, HasLapsed) > 0) std::ranges::make_heap(m_heap, kComesLater);
}

void zqTextlineMergerKS::Candidates::Add(int32_t cost, zqTextLineGroup& partner) {
  if (m_heap.size() == m_heap.capacity()) {
    DropLapsed();
    m_heap.reserve(m_heap.size() * 3 / 2);  // or the next entry would have to look at all again
  }
  m_heap.push_back({cost, m_added++, &partner, partner.joins});
  std::ranges::push_heap(m_heap, kComesLater);
}

void zqTextlineMergerKS::Candidates::Remove(const zqTextLineGroup& partner) {
  std::erase_if(m_heap, [&partner](const Entry& entry) { return entry.partner == &partner; });
  std::ranges::make_heap(m_heap, kComesLater);
}

const zqTextlineMergerKS::Candidates::Entry* zqTextlineMergerKS::Candidates::Best() {
  while (!m_heap.empty() && HasLapsed(m_heap.front())) {
    std::ranges::pop_heap(m_heap, kComesLater);
    m_heap.pop_back();
  }
  return m_heap.empty() ? nullptr : &m_heap.front();
}

std::vector<zqTextlineMergerKS::Candidates::Entry> zqTextlineMergerKS::Candidates::Take() {
  std::erase_if(m_heap, HasLapsed);
  std::sort(m_heap.rbegin(), m_heap.rend(), kComesLater);
  return std::exchange(m_heap, {});
}

// --- Merging

void zqTextlineMergerKS::FindCandidates(Groups& groups) {
  float reach = 0;  // lines farther apart than this are never one
  std::vector<zqTextLineGroup*> byBaseline;
  for (zqTextLineGroup& group : groups) {
    byBaseline.push_back(&group);
    reach =
        std::max({reach, 2.0f * static_cast<float>(group.edges.Block(group.rect)), 12.0f * group.size + 2});
  }
  std::ranges::sort(byBaseline, {}, &zqTextLineGroup::baseline);
  m_texts.clear();
  for (const zqTextLineGroup* group : byBaseline) m_texts.push_back({group->baseline, group->rect});
  std::vector<std::pair<zqTextLineGroup*, int32_t>> partners;
  for (zqTextLineGroup& group : groups) {
    partners.clear();
    auto near = std::ranges::lower_bound(byBaseline, group.baseline - reach, {}, &zqTextLineGroup::baseline);
    for (; near != byBaseline.end() && (*near)->baseline <= group.baseline + reach; ++near) {
      if (*near <= &group) continue;  // each pair once
      if (const int32_t cost = MergeTest(group, **near, true); cost < m_threshold)
        partners.emplace_back(*near, cost);
    }
    std::ranges::sort(partners);  // into the order of the lines
    for (const auto& [partner, cost] : partners) {
      group.candidates.Add(cost, *partner);
      partner->candidates.Add(cost, group);
    }
  }
}

/// One walk over the lines; answers whether any were joined. The nearest pieces come first, so that raised
/// and lowered signs go to their letters: joined to each other, they would be too long for signs.
bool zqTextlineMergerKS::MergeCandidates(Groups& groups) const {
  bool any = false;
  for (zqTextLineGroup& group : groups) {
    zqTextLineGroup* kept = &group;
    while (const Candidates::Entry* const best = kept->candidates.Best()) {
      if (best->cost >= m_threshold) break;
      zqTextLineGroup* const partner = best->partner;
      // The partner may have a better one of its own. It is the one to go on from: on the way to the right a
      // letter comes before its sign, and keeps its baseline.
      if (partner->candidates.Best()->cost < best->cost) {
        kept = partner;
        continue;
      }
      if (Combine(*kept, *partner)) {
        any = true;
      } else {
        kept->candidates.Remove(*partner);
        partner->candidates.Remove(*kept);
      }
    }
  }
  return any;
}

int32_t zqTextlineMergerKS::MergeTest(zqTextLineGroup& a, zqTextLineGroup& b, bool ordered) const {
  constexpr int32_t kUnitsPerPoint = 6;  // of the height of letters
  constexpr int32_t kSignSize = 67;      // percent of the other line
  constexpr float kSmallerMark = 1;      // points
  zqTextLine &first = *a.line, &second = *b.line;
  const zqTextLineGroup& measure = b.mode == zqWriteLrTb ? a : b;
  zqTextLine& m = *measure.line;
  const zqRect &r1 = a.rect, &r2 = b.rect;
  const zqEdges& edges = measure.edges;
  const int32_t before1 = edges.Before(r1), before2 = edges.Before(r2);
  const int32_t after1 = edges.After(r1), after2 = edges.After(r2);
  const int32_t start1 = edges.Start(r1), start2 = edges.Start(r2), end1 = edges.End(r1),
                end2 = edges.End(r2);
  if (ordered && std::tie(start2, before2, after2, end2) < std::tie(start1, before1, after1, end1))
    return MergeTest(b, a, false);

  // Two lines of one size, or a small sign beside a line.
  int32_t size1 = edges.Block(r1), size2 = edges.Block(r2);
  int32_t tolerance = (size1 + size2) / 3;
  bool sizesMatch = std::abs(size1 - size2) < tolerance;
  if (!sizesMatch && a.size > 0 && b.size > 0) {
    size1 = zqClampCoord(double{a.size} * kUnitsPerPoint + 0.5);
    size2 = zqClampCoord(double{b.size} * kUnitsPerPoint + 0.5);
    const auto onlySigns = [](const zqTextLineGroup& group) {
      return group.glyphTypes == zqGlyphPunct || group.glyphTypes == zqGlyphSymbol;
    };
    tolerance = (size1 + size2) / (onlySigns(a) || onlySigns(b) ? 2 : 3);
    sizesMatch = std::abs(size1 - size2) < tolerance;
  }
  const int32_t larger = std::max(size1, size2);
  const bool areLevel = a.lettersBaseline && a.lettersBaseline == b.lettersBaseline;
  const float apart = areLevel ? 0 : std::abs(a.baseline - b.baseline);
  const bool baselinesAgree = apart < static_cast<float>(tolerance);
  // The mark of a footnote and an exponent are numbers, or one letter. These are signs at any size below that
  // of the text.
  const auto isSmallMark = [](const zqTextLineGroup& group, const zqTextLineGroup& other) {
    return group.size + kSmallerMark <= other.size &&
           (group.glyphTypes == zqGlyphDigit ||
            (group.glyphTypes != zqGlyphPunct && Trimmed(WideTextOf(*group.line)).length() == 1));
  };
  // A footnote's mark stands as high as tall letters, also behind a line that has none.
  const auto top = [&](zqTextLineGroup& group, const zqTextLineGroup& other, int32_t before) {
    return isSmallMark(other, group) && !group.IsAsShortAsASign()
               ? std::min(before, zqClampCoord(double{group.baseline} - double{group.size} * kUnitsPerPoint))
               : before;
  };
  const bool topsAgree = std::abs(int64_t{top(a, b, before1)} - top(b, a, before2)) < tolerance;
  if (!sizesMatch && !baselinesAgree && !topsAgree) return kNever;

  const bool farEast1 = (a.glyphTypes & zqGlyphsFarEast) != 0,
             farEast2 = (b.glyphTypes & zqGlyphsFarEast) != 0;
  const bool small1 = int64_t{100} * size1 < int64_t{kSignSize} * size2 || isSmallMark(a, b),
             small2 = int64_t{100} * size2 < int64_t{kSignSize} * size1 || isSmallMark(b, a);
  const bool sign1 = !farEast1 && small1 && a.IsAsShortAsASign(),
             sign2 = !farEast2 && small2 && b.IsAsShortAsASign();
  const bool isAmidLetters =
      (sign2 && before1 <= before2 && after2 <= after1) || (sign1 && before2 <= before1 && after1 <= after2);
  // A bullet may be a small sign of its font, at half the height of the text right behind it.
  const bool isBullet = isAmidLetters && sign1 && int64_t{start2} - end1 <= 2 * larger &&
                        zqIsOneSign(View(Trimmed(WideTextOf(first))));
  if ((sign1 || sign2) && apart > static_cast<float>(larger / 4)) {
    // Raised signs reach from a little above the line's letters, lowered ones to a little below them.
    const auto raised = [](int32_t top, int32_t signBefore, int32_t signAfter) {
      return top >= (int64_t{125} * signBefore - int64_t{25} * signAfter + 50) / 100;
    };
    const auto lowered = [&](int32_t foot, int32_t signBefore, int32_t signAfter) {
      return signBefore <= foot && foot <= (int64_t{125} * signAfter - int64_t{25} * signBefore + 50) / 100;
    };
    const bool fits =
        isAmidLetters || (topsAgree ? (sign2 && raised(before1, before2, after2)) ||
                                          (sign1 && raised(before2, before1, after1))
                                    : baselinesAgree && ((sign2 && lowered(after1, before2, after2)) ||
                                                         (sign1 && lowered(after2, before1, after1))));
    if (!fits) return kNever;
  } else if ((!sizesMatch && !isBullet) ||
             (apart > static_cast<float>(farEast1 || farEast2 ? larger : larger / 4) &&
              (apart > static_cast<float>(larger / 2) || !IsBulletAlone(first) || b.IsAsShortAsASign()))) {
    return kNever;
  }

  if (a.isWhole || b.isWhole || a.isInMargin != b.isInMargin || a.isBehindText != b.isBehindText ||
      !a.CanCombine(b))
    return kNever;

  const int64_t gap = int64_t{start2} - end1;
  int64_t cost = static_cast<int64_t>(std::abs(a.baseline - b.baseline) + 0.5f);
  if (gap >= 0) {
    // Captions may stand side by side, each under its picture, and titles, each over its text.
    constexpr int32_t kWideGap = 8;  // heights
    const bool isApart =
        gap > larger &&
        ((a.IsCaption() && b.IsCaption()) || (a.isInMargin && b.isInMargin) || a.IsTitleOrLabelOf(b) ||
         (gap > int64_t{kWideGap} * larger && AreTitlesSideBySide(first, second)));
    if (isApart || m_obstacles.StandsBetween(m, r1, r2) ||
        (gap > int64_t{kWideGap} * larger && AnotherStandsBetween(a, b)))
      return kNever;
    cost += gap;
  } else {
    const int64_t overlap = OverlapCost(m, first, second);
    if (overlap < 0) return kNever;
    cost += overlap;
  }
  return static_cast<int32_t>(std::min<int64_t>(cost, kNever));
}

bool zqTextlineMergerKS::AnotherStandsBetween(const zqTextLineGroup& before,
                                              const zqTextLineGroup& after) const {
  const zqEdges& edges = before.edges;
  const int32_t height = std::min(edges.Block(before.rect), edges.Block(after.rect));
  const auto reach = static_cast<float>(height), level = reach / 4;
  const auto stands = [&](const Text& text) {
    const int64_t own = edges.Block(text.rect);
    const int64_t shared = int64_t{std::min(edges.After(text.rect), edges.After(before.rect))} -
                           std::max(edges.Before(text.rect), edges.Before(before.rect));
    return 3 * own > 2 * height && 2 * own < 3 * height && 2 * shared > own &&
           edges.Start(text.rect) > edges.End(before.rect) &&
           edges.End(text.rect) < edges.Start(after.rect) &&
           std::abs(text.baseline - before.baseline) > level &&
           std::abs(text.baseline - after.baseline) > level;
  };
  auto at = std::ranges::lower_bound(m_texts, before.baseline - reach, {}, &Text::baseline);
  for (; at != m_texts.end() && at->baseline <= before.baseline + reach; ++at)
    if (stands(*at)) return true;
  return false;
}

bool zqTextlineMergerKS::Combine(zqTextLineGroup& kept, zqTextLineGroup& merged) const {
  if (!kept.line->Combine(*merged.line, true)) return false;
  zqCSO::Delete(merged.line, false);
  merged.line = nullptr;
  kept.line->CalculateBounds(false, zqDefaultShift);
  if (kept.size != merged.size) kept.size = FontSize(*kept.line);
  kept.Measure();

  // The line takes over the partners of both, and what it costs to join them is another now.
  ++kept.joins;
  ++merged.joins;
  std::vector<Candidates::Entry> former = kept.candidates.Take();
  std::ranges::copy(merged.candidates.Take(), std::back_inserter(former));
  for (const Candidates::Entry& entry : former) {
    zqTextLineGroup& partner = *entry.partner;
    if (std::exchange(partner.handedOverBy, &merged) == &merged) continue;  // a partner of both
    const int32_t cost = MergeTest(kept, partner, true);  // may be too high now, and fall again
    kept.candidates.Add(cost, partner);
    partner.candidates.Add(cost, kept);
  }
  return true;
}
