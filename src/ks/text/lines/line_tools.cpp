#include "ks/text/lines/line_tools.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "ks/common/texts.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"

bool zqSortAlongLine(zqTextLine& line) {
  std::vector<std::pair<int32_t, zqCSO*>> kids;
  int32_t start = std::numeric_limits<int32_t>::min();
  const zqEdges edges = line.Edges();
  for (zqCSO* kid = line.FirstKid(); kid != nullptr; kid = kid->Next()) {
    // A blank without a place stays behind its neighbour.
    if (kid->m_visRect.IsValid()) start = edges.Start(kid->m_visRect);
    kids.emplace_back(start, kid);
  }
  const auto earlier = [](const auto& a, const auto& b) { return a.first < b.first; };
  if (std::is_sorted(kids.begin(), kids.end(), earlier)) return true;
  std::stable_sort(kids.begin(), kids.end(), earlier);
  zqCSO* at = line.FirstKid();
  for (const auto& [_, kid] : kids) {
    if (kid == at) {
      at = at->Next();
    } else if (!at->InsertBefore(kid)) {
      return false;
    }
  }
  return true;
}

bool zqIsReadBefore(zqCSO& a, zqCSO& b, double below, double rowTolerance) {
  if (!(std::fabs(below) <= rowTolerance)) return below < 0;
  zqCSO& measure = a.WritingMode() != zqWriteLrTb ? a : b;
  return measure.End(&a.m_visRect) < measure.Start(&b.m_visRect);
}

bool zqEndsEarly(zqTextLine& line, zqTextLine& next, int32_t flowEnd) {
  int32_t length = 0;
  for (const zqCSO* kid = next.FirstKid(); kid != nullptr; kid = kid->Next()) {
    zqTmpStr<char> text = NarrowTextOf(*kid);
    const int32_t letters = text.Strcspn(" ");
    length += letters;
    if (letters < text.length()) break;
  }
  zqRect word;
  if (!next.CalculateTextBBox(word, 0, length, false)) return false;
  const int32_t blank = line.Block() / 4;
  return int64_t{flowEnd} - line.End() > int64_t{next.Inline(&word)} + blank;
}

bool zqEndsSentence(const zqTextLine& line) {
  zqTmpStr<char> text = NarrowTextOf(line);
  text.StripTrailingSpaces();
  // The last are what closes a quotation or a remark.
  return text.length() > 0 && std::strchr(".:;!?\x85\"')]\x92\x94\xBB\x9B", *text.LastChar()) != nullptr;
}

zqTextLine* zqLineAbove(zqTextLine& line) {
  zqCSO* const region = line.GetMy(zqTypeRegion);
  if (region == nullptr) return nullptr;
  zqObjBag_It<zqCSO> walk(*region, zqTypeTextLine);
  walk.reset(&line);
  auto* const above = static_cast<zqTextLine*>(--walk);
  const bool near =
      above != nullptr && int64_t{line.Before()} - line.After(&above->m_visRect) <= line.Block();
  return near ? above : nullptr;
}

bool zqGoesOnWithSentence(zqTextLine& line) {
  constexpr std::wstring_view kGoesOn = L",-\u00AD\u2010";  // a comma, or a hyphen within a word
  zqTextLine* const above = zqLineAbove(line);
  if (above == nullptr) return false;
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(*above));
  return text.length() > 0 &&
         (IsLetter(*text.LastChar()) || kGoesOn.find(*text.LastChar()) != kGoesOn.npos) &&
         !zqEndsEarly(*above, line, line.GetMy(zqTypeRegion)->End());
}

zqParagraph* zqMakeParagraph(const std::vector<zqTextLine*>& lines, zqCSO* after) {
  auto made = std::make_unique<zqParagraph>("P", true);
  if (after != nullptr && !after->InsertAfter(made.get())) return nullptr;
  zqObjList<zqCSO> list;
  for (zqTextLine* line : lines) list.add(*line);
  const bool moved = list.MoveUnder(made.get(), true, false);  // they are calculated below
  zqParagraph* paragraph = made->Parent() != nullptr ? made.release() : nullptr;
  if (!moved || paragraph == nullptr) return nullptr;
  paragraph->CalculateBounds(false, zqDefaultShift);
  paragraph->m_baseline = lines.front()->BaseLine(false);
  return paragraph;
}
