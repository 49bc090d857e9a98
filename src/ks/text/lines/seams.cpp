#include "ks/text/lines/seams.h"

#include <algorithm>
#include <span>
#include <string>

#include "foundation/letter_case.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "model/text_run.h"

namespace {

constexpr int32_t kSameEdge = 2;  // units
constexpr int32_t kFarthest = 4;  // lines between two rows

/// A gap that may be one between two cells, with the texts before and behind it.
struct Joint {
  size_t row;
  zqSegm gap;
  int32_t start, end;  ///< of the two texts
  std::wstring before;
  bool mayBeLabel;  ///< that text: a number at the beginning of its row
};

bool HoldsBlank(const zqTextRun& run) { return View(run.m_text).find(' ') != std::string_view::npos; }

/// Whether the page itself has a blank between two texts, and not only a gap.
bool IsBlankWritten(const zqTextRun& before, const zqTextRun& behind) {
  return before.m_blankFollows || (!before.m_appendSpace && View(before.m_text).ends_with(' ')) ||
         View(behind.m_text).starts_with(' ');
}

/// Whether a gap as wide as a part of a blank, at least, has none.
bool IsUnwritten(const RunsOfRow& row, size_t i) {
  constexpr int32_t kLeast = 4;  // letters stand closer
  return kLeast * GapBefore(row, i) >= row[i]->m_spaceWidth && !IsBlankWritten(*row[i - 1], *row[i]);
}

/// "3." and "(b)" are nothing else, but "3" may be a number as well.
bool IsSurelyLabel(std::wstring_view text) {
  const size_t last = text.find_last_not_of(L' ');
  return last == text.npos || std::ranges::none_of(text, IsPlainDigit) || IsOneOf(text[last], L".):]");
}

/// "12 345" may have a gap in place of a blank.
bool AreThousands(std::wstring_view before, std::wstring_view behind) {
  constexpr size_t kDigits = 3;
  const size_t digits = std::min(behind.find_first_not_of(L"0123456789"), behind.size());
  return digits == kDigits && (behind.size() == digits || IsOneOf(behind[digits], L" ,.")) &&
         !before.empty() && IsPlainDigit(before.back());
}

std::vector<Joint> JointsOf(const std::vector<RunsOfRow>& rows, const zqLeaps& leaps) {
  std::vector<Joint> joints;
  for (size_t number = 0; number < rows.size(); ++number) {
    const RunsOfRow& row = rows[number];
    std::wstring text(View(row.front()->m_unicode));  // up to the gap
    int32_t start = row.front()->m_visRect.left;
    bool open = false;  // the text behind the last joint
    for (size_t i = 1; i < row.size(); ++i) {
      const zqRect& own = row[i]->m_visRect;
      const std::wstring_view behind = View(row[i]->m_unicode);
      const int32_t gap = GapBefore(row, i);
      const bool leapt = leaps.IsOne(row, i);
      if (leapt || IsWide(row, i)) {
        const bool mayBeLabel = start == row.front()->m_visRect.left && MayBeLabel(text);
        open = (leapt || HoldsValue(text)) && !(mayBeLabel && IsSurelyLabel(text)) && SaysSomething(text) &&
               !behind.starts_with(L'.');
        if (open) joints.push_back({number, {own.left - gap, own.left}, start, own.right, text, mayBeLabel});
        text.clear();
        start = own.left;
      } else if (open) {
        joints.back().end = std::max(joints.back().end, own.right);
      }
      text += behind;
    }
  }
  return joints;
}

bool AreNear(const std::vector<RunsOfRow>& rows, size_t above, size_t below) {
  const zqRect &upper = rows[above].front()->m_visRect, &lower = rows[below].front()->m_visRect;
  return lower.bottom - upper.bottom <= kFarthest * lower.Height();
}

/// Some joints below each other that have the same gap.
class Seam {
 public:
  Seam(const std::vector<RunsOfRow>& rows, const Joint& first) : m_rows(rows), m_joints{&first} {}

  bool IsAlike(const Joint& joint) const {
    return std::abs(joint.gap.start - m_joints.front()->gap.start) <= kSameEdge;
  }
  /// Takes a joint in that stands not far below the last one, with no text across in the rows between.
  bool GoesOnIn(const Joint& joint) {
    const size_t last = m_joints.back()->row;
    if (!AreNear(m_rows, last, joint.row)) return false;
    for (size_t row = last + 1; row < joint.row; ++row)
      for (const zqTextRun* run : m_rows[row])
        if (segm::Covers(run->m_visRect.XProj(), joint.gap)) return false;
    m_joints.push_back(&joint);
    return true;
  }
  /// Labels count on, and begin at one place; the same words may stand below each other in any text.
  bool PartsCells() const {
    constexpr size_t kFewestRows = 4;
    const Joint& first = *m_joints.front();
    return m_joints.size() >= kFewestRows && std::ranges::any_of(m_joints, [&](const Joint* joint) {
             return std::abs(joint->start - first.start) > kSameEdge ||
                    (std::abs(joint->end - first.end) > kSameEdge &&
                     first.mayBeLabel == (joint->before == first.before));
           });
  }
  /// With the rows above and below whose cells part there as well, though they begin and end elsewhere.
  zqRect Place(const std::vector<std::vector<zqSegm>>& gaps) const {
    const int32_t middle = segm::Middle(m_joints.front()->gap);
    const auto [first, last] = LeadOnAt(middle, {m_joints.front()->row, m_joints.back()->row}, m_rows, gaps);
    return {PlaceOf(first).top, PlaceOf(last).bottom, middle, middle + 1};
  }

 private:
  const zqRect& PlaceOf(size_t row) const { return m_rows[row].front()->m_visRect; }

  const std::vector<RunsOfRow>& m_rows;
  std::vector<const Joint*> m_joints;
};

}  // namespace

zqLeaps::zqLeaps(const std::vector<RunsOfRow>& rows) {
  constexpr int32_t kFewest = 3;
  int32_t written = 0, unwritten = 0;
  const auto count = [&](const zqTextRun& run) { written += run.m_blankFollows || HoldsBlank(run); };
  for (const RunsOfRow& row : rows) {
    for (size_t i = 0; i < row.size(); ++i) {
      const uint32_t parts = row[i]->NumCompressed();
      if (parts == 0) count(*row[i]);
      for (uint32_t part = 0; part < parts; ++part) count(*row[i]->GetCompressedRun(part));
      unwritten += i > 0 && !IsWide(row, i) && IsUnwritten(row, i);
    }
  }
  m_writesBlanks = written >= kFewest;
  m_areFew = written >= unwritten;
}

bool zqLeaps::IsOne(const RunsOfRow& row, size_t i) const {
  return m_writesBlanks && IsUnwritten(row, i) &&
         (IsWide(row, i) || !AreThousands(View(row[i - 1]->m_unicode), View(row[i]->m_unicode)));
}

int32_t GapBefore(const RunsOfRow& row, size_t i) {
  return row[i]->m_visRect.left - row[i - 1]->m_visRect.right;
}

bool IsWide(const RunsOfRow& row, size_t i) { return 2 * GapBefore(row, i) > 3 * row[i]->m_spaceWidth; }

bool SaysSomething(std::wstring_view text) {
  return std::ranges::any_of(text, [](wchar_t c) { return IsLetter(c) || IsPlainDigit(c); });
}

bool HoldsValue(std::wstring_view text) {
  for (size_t i = 1; i + 1 < text.size(); ++i)
    if (IsOneOf(text[i], L"/:,-") && IsPlainDigit(text[i - 1]) && IsPlainDigit(text[i + 1])) return true;
  return false;
}

bool MayBeLabel(std::wstring_view text) {
  constexpr size_t kLongest = 3;  // digits
  size_t digits = 0, most = 0;
  for (const wchar_t c : text) {
    digits = IsPlainDigit(c) ? digits + 1 : 0;
    most = std::max(most, digits);
  }
  return most <= kLongest && !HoldsValue(text) && !HasLongWord(text);
}

RowsInTurn LeadOnAt(int32_t x, RowsInTurn parted, const std::vector<RunsOfRow>& rows,
                    const std::vector<std::vector<zqSegm>>& gaps) {
  const auto isParted = [&](size_t row) {
    return std::ranges::any_of(gaps[row],
                               [&](const zqSegm& gap) { return gap.start < x && x + 1 < gap.end; });
  };
  const auto isCrossed = [&](size_t row) {
    return std::ranges::any_of(rows[row], [&](const zqTextRun* run) { return run->m_visRect.right > x; });
  };
  const auto goesOn = [&](size_t row) { return isParted(row) || !isCrossed(row); };
  for (size_t row = parted.first; row > 0 && AreNear(rows, row - 1, row) && goesOn(row - 1);)
    if (isParted(--row)) parted.first = row;
  for (size_t row = parted.last; row + 1 < rows.size() && AreNear(rows, row, row + 1) && goesOn(row + 1);)
    if (isParted(++row)) parted.last = row;
  return parted;
}

std::vector<zqRect> zqFindSeams(const std::vector<RunsOfRow>& rows, const zqLeaps& leaps) {
  std::vector<Joint> joints = JointsOf(rows, leaps);
  std::vector<std::vector<zqSegm>> gaps(rows.size());
  for (const Joint& joint : joints) gaps[joint.row].push_back(joint.gap);
  const auto edge = [](const Joint& joint) { return joint.gap.end; };
  std::ranges::sort(joints, {}, edge);
  std::vector<zqRect> found;
  // A column may begin at any edge, so the groups of neighbouring edges overlap.
  for (auto from = joints.begin(), to = from; from != joints.end();) {
    while (to != joints.end() && edge(*to) <= edge(*from) + kSameEdge) ++to;
    std::vector<const Joint*> group;
    for (auto joint = from; joint != to; ++joint) group.push_back(&*joint);
    std::ranges::sort(group, {}, &Joint::row);
    while (!group.empty()) {
      Seam seam(rows, *group.front());
      std::vector<const Joint*> rest;
      bool goesOn = true;
      for (const Joint* joint : std::span(group).subspan(1)) {
        goesOn = goesOn && (!seam.IsAlike(*joint) || seam.GoesOnIn(*joint));
        if (!goesOn || !seam.IsAlike(*joint)) rest.push_back(joint);
      }
      if (seam.PartsCells()) found.push_back(seam.Place(gaps));
      group = std::move(rest);
    }
    from = std::ranges::upper_bound(from, to, edge(*from), {}, edge);
  }
  return found;
}
