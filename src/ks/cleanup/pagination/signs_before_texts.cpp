#include "ks/cleanup/pagination/signs_before_texts.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <vector>

#include "foundation/letter_case.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"

namespace {

constexpr int32_t kHighest = 2;    // lines
constexpr int32_t kSameSides = 8;  // units

/// A sentence that goes on behind a picture cannot do without it.
bool BeginsText(const zqPGData& record) {
  const zqTmpStr<wchar_t> text = Trimmed(record.m_unicode.Get());
  return !View(text).empty() && !IsSmallLetter(View(text).front());
}

bool StandsBefore(const zqRect& figure, const zqPGData& record) {
  const int32_t size = zqClampCoord(double{record.m_font.vSize} * zqUnitsPerInch / zqPointsPerInch);
  if (LongerSide(figure) > kHighest * size) return false;
  const zqRect sign = record.m_startSide == 0
                          ? figure
                          : zqRect(figure.top, figure.bottom, record.m_startSide - figure.right,
                                   record.m_startSide - figure.left);
  const zqRect text = record.AsRead();
  const zqSegm firstLine(text.top, std::min(text.bottom, zqClampCoord(int64_t{text.top} + size)));
  // The lines below the first may begin under the sign.
  const int64_t white = int64_t{text.left} - sign.right;
  return segm::Overlap(sign.YProj(), firstLine) && white >= -sign.Width() - size / 4 &&
         white <= kHighest * size;
}

bool HaveOneSize(const zqRect& a, const zqRect& b) {
  return std::abs(a.Width() - b.Width()) <= kSameSides && std::abs(a.Height() - b.Height()) <= kSameSides;
}

}  // namespace

void FindSignsBeforeTexts(const zqDgmPtrArray& diagrams, const zqPgPtrArray& paragraphs) {
  constexpr size_t kFewest = 3;
  std::multimap<int32_t, const zqPGData*> textsOn;  // the pages
  for (uint32_t i = 1; i < paragraphs.Num(); ++i) {
    if (const zqPGData* const text = paragraphs.Get(i)) textsOn.emplace(text->m_page, text);
  }
  std::map<std::vector<size_t>, std::vector<zqDgmData*>> signs;  // by their looks
  for (uint32_t i = 1; i < diagrams.Num(); ++i) {
    zqDgmData* const figure = diagrams.Get(i);
    if (figure == nullptr || figure->m_parts.empty() || figure->m_isNamed) continue;
    const auto [first, last] = textsOn.equal_range(figure->m_page);
    const bool isSign = std::any_of(first, last, [figure](const auto& on) {
      return StandsBefore(figure->m_rect, *on.second) && BeginsText(*on.second);
    });
    if (isSign) signs[figure->m_parts].push_back(figure);
  }
  for (const auto& [looks, alike] : signs) {
    const auto isOther = [&looks = looks, &first = alike.front()->m_rect](const auto& other) {
      return other.first != looks && HaveOneSize(other.second.front()->m_rect, first);
    };
    if (alike.size() < kFewest || std::ranges::any_of(signs, isOther)) continue;
    for (zqDgmData* const sign : alike) sign->m_isOrnament = true;
  }
}
