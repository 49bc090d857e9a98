#include "ks/text/listings/find_listings.h"

#include <algorithm>
#include <iterator>
#include <memory>

#include "foundation/letter_case.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/table_content.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/listings/program_text.h"
#include "ks/text/ruby/line_matrix.h"
#include "model/artifact.h"
#include "model/obj_list.h"
#include "model/paragraph.h"
#include "model/table.h"
#include "model/text_line.h"
#include "model/text_run.h"

zqFindListings::zqFindListings(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeTable;
}

bool zqFindListings::ShouldProcess(zqCSO*) { return RecognitionMode() == zqModeTag; }

zqFindListings::EdgeRow zqFindListings::FindEdgeRow(zqCSO& page, bool isHead) {
  // Pages ahead have no lines yet, but blanks in the empty ones.
  std::vector<zqTextRun*> runs = zqCollect<zqTextRun>(page, zqTypeTextRun, zqBesideText);
  std::erase_if(runs, [](const zqTextRun* run) {
    return std::ranges::all_of(View(run->m_unicode), [](wchar_t c) { return IsWideBlank(c); });
  });
  if (runs.empty()) return {};
  const auto fromEdge = [=](const zqTextRun* run) {
    return isHead ? run->m_visRect.top : -run->m_visRect.bottom;
  };
  EdgeRow row{(*std::ranges::min_element(runs, {}, fromEdge))->m_visRect, {}};
  const zqRect outermost = row.place;
  std::ranges::stable_sort(runs, {}, [](const zqTextRun* run) { return run->m_visRect.left; });
  for (const zqTextRun* run : runs) {
    const zqRect& place = run->m_visRect;
    if (place.top < outermost.bottom && outermost.top < place.bottom) {
      row.place.Enclose(place);
      std::ranges::copy_if(View(run->m_unicode), std::back_inserter(row.letters), IsLetter);
    } else if (GapBetween(zqSegm(place.top, place.bottom), zqSegm(outermost.top, outermost.bottom)) <
               EmOf(*run)) {
      return {};
    }
  }
  return row;
}

/// Those that say the same as on one of the pages around, but for its number.
std::vector<zqRect> zqFindListings::FindHeadAndFoot(zqCSO& page) {
  constexpr int32_t kReach = 2;  // left and right pages may differ
  const int32_t number = PageIndex();
  const auto edgesOf = [](zqCSO& any) { return std::array{FindEdgeRow(any, true), FindEdgeRow(any, false)}; };
  m_edges.insert_or_assign(number, edgesOf(page));
  zqCSO* ahead = page.Next();
  for (int32_t i = number + 1; i <= number + kReach && ahead != nullptr; ++i, ahead = ahead->Next()) {
    if (!m_edges.contains(i)) m_edges.emplace(i, edgesOf(*ahead));
  }
  m_edges.erase(m_edges.begin(), m_edges.lower_bound(number - kReach));
  std::vector<zqRect> found;
  for (const size_t side : {0, 1}) {
    const EdgeRow& own = m_edges.at(number)[side];
    const auto saysTheSame = [&](const auto& other) {
      return other.first != number && other.second[side].letters == own.letters;
    };
    if (!own.letters.empty() && std::ranges::any_of(m_edges, saysTheSame)) found.push_back(own.place);
  }
  return found;
}

bool zqFindListings::Process(zqCSO* page) {
  for (zqTextLine* line : zqLinesOf(*page, zqBesideText)) {
    // A name in the margin is a line of its own, not the beginning of the numbered one beside it.
    const zqTextRun* const number = IsUpright(*line) ? LineNumberIn(*line) : nullptr;
    if (number != nullptr && number != FirstRunOf(*line)) zqCutLine(*line, number->m_visRect.left, true);
  }
  for (const auto& [place, notes] : FindProgramText(*page, FindHeadAndFoot(*page))) {
    zqObjList<zqCSO> content;
    constexpr uint32_t kContent = zqTypeTextLine | (zqAnyDrawing & ~zqAnyPicture);
    for (zqCSO* object : ObjectsUnder(*page, kContent, zqTypePage)) {
      if (place.Contains(object->m_visRect, kLeastOfLineInListing) && std::ranges::count(notes, object) == 0)
        content.add(*object);  // with its frame
    }
    auto made = std::make_unique<zqTable>(kListingTag, false);
    PlaceContainer(*made, place);
    SetConfidence(*made, 100);
    zqTable* const table = zqPlace(std::move(made), *page, &zqCSO::Append);
    if (table == nullptr || !content.MoveUnder(table, true, false)) return SetError(zqStatusRefused);
    table->m_created = false;  // nobody is to make rows of it
  }
  return true;
}

zqMakeListings::zqMakeListings(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyDeleted] = zqTypeTable;
  m_changes[zqModifyCreated] = zqTypeParagraph | zqTypeArtifact;
}

bool zqMakeListings::Process(zqCSO* page) {
  for (zqCSO* object : zqCollectAll(*page, zqTypeTable)) {
    auto* const table = static_cast<zqTable*>(object);
    if (!IsListing(*table)) continue;
    std::vector<zqTextLine*> rows;
    for (zqCSO* line : zqCollectAll(*table, zqTypeTextLine)) rows.push_back(static_cast<zqTextLine*>(line));
    if (!zqJoinRows(rows)) return SetError(zqStatusNoMemory);
    if (!rows.empty()) {
      zqParagraph* const listing = zqMakeParagraph(rows, table);
      if (listing == nullptr) return SetError(zqStatusNoMemory);
      SetConfidence(*listing, 100);
      listing->SetType(zqTextAsItStands, true);
      listing->MarkAsFormattedText(zqFormatPitch);
    }
    zqObjList<zqCSO> drawn;
    for (zqCSO* drawing : zqCollectAll(*table, zqAnyDrawing)) drawn.add(*drawing);
    if (!drawn.isEmpty()) {
      zqArtifact* const ground = CreateArtifacts(&drawn, zqArtLayout, 100);
      if (ground == nullptr || !table->InsertBefore(ground)) return SetError(zqStatusNoMemory);
    }
    if (!zqDissolve(table, false)) return SetError(zqStatusNoMemory);
  }
  return true;
}
