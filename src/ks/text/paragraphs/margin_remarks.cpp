#include "ks/text/paragraphs/margin_remarks.h"

#include <algorithm>
#include <cstdint>
#include <limits>
#include <string>
#include <vector>

#include "foundation/letter_case.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

int64_t GapBetween(const zqTextRun& a, const zqTextRun& b) {
  return b.m_visRect.left - int64_t{a.m_visRect.right};
}

/// The narrowest blank between the words of a line, as far as these are runs of their own: a justified line
/// has wide ones, and the one behind a label is no measure.
int64_t BlankOf(const std::vector<zqTextRun*>& runs) {
  int64_t blank = std::numeric_limits<int32_t>::max();
  for (size_t i = 1; i < runs.size(); ++i) {
    if (runs[i - 1]->m_appendSpace) blank = std::min(blank, GapBetween(*runs[i - 1], *runs[i]));
  }
  return blank;
}

/// Whether a line ends in a remark, too, below one that begins there: the lines are rows, each with its own.
bool HasRemarkBelow(const zqTextLine& line, int32_t begin) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  return line.m_visRect.right > begin && text.length() > 0 && IsOneOf(View(text).back(), L"])");
}

/// Parts the remark from the line beside it, when the sentence of that line goes on in the next one. Null
/// when there is none. The number of an equation stays with it.
zqTextLine* PartRemark(zqTextLine& line, const zqTextLine& next) {
  if (line.EffectiveWritingMode() != zqWriteLrTb) return nullptr;
  const auto runs = zqCollect<zqTextRun>(line, zqTypeTextRun);
  const auto gap = std::ranges::adjacent_find(runs, [&](const zqTextRun* a, const zqTextRun* b) {
    return GapBetween(*a, *b) > line.Block() && View(WideTextOf(*b)).find_first_of(L"[(") == 0;
  });
  if (gap == runs.end() ||
      next.m_visRect.right >= segm::Middle({gap[1]->m_visRect.left, line.m_visRect.right}) ||
      HasRemarkBelow(next, gap[1]->m_visRect.left))
    return nullptr;
  const std::vector<zqTextRun*> words(runs.begin(), gap + 1);
  if (words.size() > 1 && GapBetween(*gap[0], *gap[1]) < 2 * BlankOf(words)) return nullptr;

  const auto textOf = [](auto first, auto last) {
    std::wstring text;
    for (; first != last; ++first) text += std::wstring(View(WideTextOf(**first))) + L' ';
    return Trimmed(zqTmpStr<wchar_t>(text.c_str()));
  };
  const zqTmpStr<wchar_t> before = textOf(runs.begin(), gap + 1), remark = textOf(gap + 1, runs.end());
  if (View(remark).find_first_of(L"])") + 1 != View(remark).size() || HasEquation(before) ||
      !GoesOnWithSmallLetter(View(before), View(Trimmed(WideTextOf(next)))))
    return nullptr;
  const int32_t middle = segm::Middle({gap[0]->m_visRect.right, gap[1]->m_visRect.left});
  auto* const parted = static_cast<zqTextLine*>(line.Split(middle, true, true, false));
  if (parted == nullptr) return nullptr;
  line.CalculateBaseLine();
  parted->CalculateBaseLine();
  return parted;
}

/// "file: the path of the file" below "int load (const char * file)" is no more of the declaration.
bool IsExplainedBy(const zqTextLine& line, const zqTextLine& next) {
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(line));
  std::wstring below(View(Trimmed(WideTextOf(next))));
  if (text.length() == 0 || below.empty() || IsLetter(View(text).back()) || !IsLetter(below.front()))
    return false;
  below.front() = L'A';  // such a name may be a small one
  return IsNameWithValue(below);
}

}  // namespace

zqMoveMarginRemarks::zqMoveMarginRemarks(uint32_t onMask, uint32_t exceptMask)
    : zqParagraphKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeTextLine;
}

bool zqMoveMarginRemarks::Process(zqCSO* paragraph) {
  const std::vector<zqTextLine*> lines = LinesOf(*static_cast<zqParagraph*>(paragraph));
  size_t end = lines.size();  // of the text that a remark stands beside
  for (size_t i = lines.size(); i-- > 1;) {
    zqTextLine &line = *lines[i - 1], &next = *lines[i];
    zqTextLine* const remark = PartRemark(line, next);
    if (IsExplainedBy(line, next)) end = i;
    if (remark == nullptr) continue;
    if (!lines[end - 1]->InsertAfter(remark)) return false;
    end = i - 1;
  }
  return true;
}
