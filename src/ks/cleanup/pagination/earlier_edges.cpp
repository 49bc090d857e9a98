#include "ks/cleanup/pagination/earlier_edges.h"

#include <algorithm>
#include <cstdlib>
#include <string>

#include "engine/ks.h"
#include "ks/common/geometry.h"
#include "model/struct_data_records.h"
#include "run/keeper_names.h"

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
                    zqNumbersAgree(piece.numbers, words.numbers, line.pagesBefore, countsOn);
           });
  });
}
