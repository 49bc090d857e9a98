#include "ks/cleanup/pagination/earlier_edges.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string>

#include "engine/ks.h"
#include "ks/common/geometry.h"
#include "model/struct_data_records.h"
#include "run/keeper_names.h"

namespace {

/// Whether two lists of numbers are the same but for those of the pages, of which a sheet may show two.
bool Agree(std::vector<int64_t> a, std::vector<int64_t> b, int64_t pages, bool& countsOn) {
  constexpr size_t kMostPages = 2;
  std::ranges::sort(a);
  std::ranges::sort(b);
  std::vector<int64_t> before, after;
  std::ranges::set_difference(a, b, std::back_inserter(before));
  std::ranges::set_difference(b, a, std::back_inserter(after));
  countsOn = !before.empty();
  return before.size() <= kMostPages &&
         std::ranges::equal(before, after, [pages](int64_t number, int64_t next) {
           return next - number == pages || next - number == 2 * pages;
         });
}

}  // namespace

zqEarlierEdges::zqEarlierEdges() {
  constexpr int32_t kReach = 2;
  const auto* const records =
      static_cast<const zqPgPtrArray*>(zqKS::GetGlobalKeeper(zqKeeperDoc, kParagraphDataKeeper));
  if (records == nullptr) return;
  const int32_t page = zqKS::PageIndex();
  for (uint32_t i = records->Num(); i-- > 1;) {
    const zqPGData* const record = records->Get(i);
    if (record == nullptr || record->m_page >= page) continue;
    if (record->m_page < page - kReach) break;
    if (record->m_lineCount > 1) continue;
    m_lines.push_back({page - record->m_page, record->m_rect, zqRunningPieces(*record)});
    for (zqRunningWords& piece : m_lines.back().pieces) std::ranges::sort(piece.letters);
  }
}

bool zqEarlierEdges::Have(std::wstring_view text, const zqRect& place, bool& countsOn) const {
  constexpr int32_t kSamePlace = zqUnitsPerInch / 16;
  zqPGData own;
  own.m_unicode = std::wstring(text).c_str();
  zqRunningWords words(own);
  std::ranges::sort(words.letters);  // which may come in two orders from the right
  return std::ranges::any_of(m_lines, [&](const Line& line) {
    return std::abs(int64_t{line.place.bottom} - place.bottom) <= kSamePlace &&
           std::ranges::any_of(line.pieces, [&](const zqRunningWords& piece) {
             return piece.letters == words.letters &&
                    Agree(piece.numbers, words.numbers, line.pagesBefore, countsOn);
           });
  });
}
