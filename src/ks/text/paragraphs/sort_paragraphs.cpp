#include "ks/text/paragraphs/sort_paragraphs.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

#include "foundation/tolerant_sort.h"
#include "ks/common/geometry.h"
#include "ks/text/lines/line_tools.h"
#include "model/obj_iter.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "run/process_session.h"

namespace {

uint32_t CountLines(const zqCSO& object) { return object.NumDescendentsOfType(zqTypeTextLine); }
bool AreSideBySide(const zqCSO& a, const zqCSO& b) {
  const zqRect &first = a.m_visRect, &second = b.m_visRect;
  return segm::Overlap(first.YProj(), second.YProj()) && !segm::Overlap(first.XProj(), second.XProj());
}
int64_t Percent(int64_t value) { return std::clamp<int64_t>(value, 0, 100); }

}  // namespace

zqSortParagraphs::zqSortParagraphs(uint32_t onMask, uint32_t exceptMask) : zqParagraphKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyMoved] = zqTypeParagraph;
}

bool zqSortParagraphs::Initialize(zqCSO* root) {
  m_lineTotal = 0;
  for (const zqParagraph* paragraph : ParagraphsOf(*root)) m_lineTotal += CountLines(*paragraph);
  return true;
}

bool zqSortParagraphs::Finalize(zqCSO*) {
  m_byBottom = {};
  m_byBottomLoop.reset();
  return true;
}

bool zqSortParagraphs::Process(zqCSO* region) {
  if (m_lineTotal == 0) return true;
  const std::vector<zqParagraph*> paragraphs = ParagraphsOf(*region);
  const std::vector<double> places = zqPlacesInRows(
      {paragraphs.begin(), paragraphs.end()},
      [](zqCSO& paragraph) { return double{static_cast<zqParagraph&>(paragraph).BaseLine(true)}; });
  std::vector<bool> placed(paragraphs.size());
  int64_t linesBefore = 0;

  // Only siblings change places. Each is judged as soon as it has its own, before the rest is sorted.
  for (size_t from = 0, to = 0; from < paragraphs.size(); from = to) {
    while (to < paragraphs.size() && paragraphs[to]->Parent() == paragraphs[from]->Parent()) ++to;
    std::vector<size_t> order(to - from);
    std::iota(order.begin(), order.end(), from);
    // Those side by side keep their order, though one may be set a little higher.
    constexpr double kOneRow = double{zqUnitsPerInch} / zqPointsPerInch;
    zqTolerantSort(order, [&](size_t a, size_t b) {
      return places[a] + kOneRow < places[b] && !AreSideBySide(*paragraphs[a], *paragraphs[b]);
    });
    for (const size_t next : order) {
      while (placed[from]) ++from;
      if (!paragraphs[from]->InsertBefore(paragraphs[next])) return false;
      placed[next] = true;
      const std::vector<zqTextLine*> lines = LinesOf(*paragraphs[next]);
      if (!lines.empty()) EstimateType(*paragraphs[next], lines, linesBefore);
      linesBefore += std::ssize(lines);
    }
  }
  return true;
}

void zqSortParagraphs::EstimateType(zqParagraph& paragraph, const std::vector<zqTextLine*>& lines,
                                    int64_t linesBefore) {
  // All in percent.
  const int64_t count = std::ssize(lines), lastOfPage = std::max<int64_t>(m_lineTotal - 1, 1);
  const int64_t single = count == 1 ? 100 : count == 2 ? 50 : 0;
  const int64_t nearBottom = Percent(100 * (linesBefore + count - 1) / lastOfPage);
  const int64_t nearTop = Percent(100 * (lastOfPage - linesBefore) / lastOfPage);
  // Running heads and feet are often drawn apart from the text, so they are the ones that sorting moves far.
  const int64_t moved = Percent(100 * std::abs(linesBefore - paragraph.m_firstLine) / lastOfPage);

  int64_t head = single * (nearTop * moved / 100) / 100;
  int64_t foot = single * (nearBottom * moved / 100) / 100;
  const int64_t rest = 100 - head - foot;
  int64_t heading = single * rest / 100, body = (100 - single) * rest / 100;
  if (count == 1 && (CheckDate(lines.front()) || CheckPageNum(lines.front()))) {
    head += nearTop * (100 - moved) / 100;
    foot += nearBottom * (100 - moved) / 100;
    heading -= 100 - moved;
  }
  if (body < foot && !IsfooterArtifact(&paragraph)) body = foot + 1;

  const auto set = [&](zqTextType type, int64_t confidence) {
    paragraph.SetTypeConfidence(type, static_cast<uint16_t>(confidence), type == zqTextRunningHead);
  };
  set(zqTextRunningHead, Percent(head));
  set(zqTextRunningFoot, Percent(foot));
  if (BeginsItem(*lines.front())) set(zqTextListItem, nearBottom);
  set(zqTextBody, std::max<int64_t>(body, 0));  // 101 outdoes a sure foot
  set(zqTextHeading, Percent(heading));
  CheckForArtifact(&paragraph);
}

bool zqSortParagraphs::IsfooterArtifact(zqParagraph* paragraph) {
  const auto lines = static_cast<int32_t>(paragraph != nullptr ? CountLines(*paragraph) : 0);
  if (lines == 0) return true;
  zqParagraph* previous = nullptr;
  int32_t gap = 0;
  if (!FindPrevParagraph(paragraph, previous, gap) || gap < paragraph->Block() / lines ||
      IsOneListItemParagraph(paragraph))
    return false;
  zqCSO* next = paragraph->Next();
  if (next == nullptr) return true;
  if (CountLines(*next) > 1) return false;
  zqCSO* afterNext = next->Next();
  return afterNext == nullptr || (CountLines(*afterNext) <= 1 && !IsOneListItemParagraph(afterNext));
}

bool zqSortParagraphs::IsOneListItemParagraph(zqCSO* paragraph) {
  zqObjBag_It<zqCSO> lines(*paragraph, zqTypeTextLine);
  while (zqCSO* line = lines++) {
    if (BeginsItem(static_cast<zqTextLine&>(*line))) return true;
  }
  return false;
}

bool zqSortParagraphs::FindPrevParagraph(zqParagraph* paragraph, zqParagraph*& previous, int32_t& gap) {
  zqCSO* page = paragraph != nullptr ? paragraph->GetMy(zqTypePage) : nullptr;
  if (page == nullptr) return false;
  const auto bottomOf = [](const zqParagraph* p) { return p->m_visRect.bottom; };
  if (m_byBottomLoop != zqProcessSession::GetOCIndex()) {
    m_byBottomLoop = zqProcessSession::GetOCIndex();
    m_byBottom = ParagraphsOf(*page);
    std::stable_sort(m_byBottom.begin(), m_byBottom.end(),
                     [&](const auto* a, const auto* b) { return bottomOf(a) > bottomOf(b); });
  }
  const int32_t top = paragraph->m_visRect.top;
  auto above = std::partition_point(m_byBottom.begin(), m_byBottom.end(),
                                    [&](const auto* p) { return bottomOf(p) > top; });
  if (above != m_byBottom.end() && *above == paragraph) ++above;
  previous = nullptr;
  gap = INT16_MAX;
  if (above == m_byBottom.end() || int64_t{top} - bottomOf(*above) >= gap) return false;
  previous = *above;
  gap = top - bottomOf(previous);
  return true;
}
