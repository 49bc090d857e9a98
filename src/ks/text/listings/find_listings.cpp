/*
 * Keeps program text whole while the rest of a page is divided. The first step asks
 * FindProgramText where the listings of a page are and moves their lines and drawings into a table
 * with the tag kListingTag; the second finds these tables by that tag, makes a paragraph of the
 * lines and dissolves the table. Rows that recur at the head or foot of neighbouring pages are
 * found first, so that they stay out of the listings. The first step remembers edge rows and an
 * unfinished answer from page to page, so it relies on pages coming in ascending order.
 */
#include "ks/text/listings/find_listings.h"

#include <algorithm>
#include <cstdlib>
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
#include "ks/text/words/title_spaces.h"
#include "model/artifact.h"
#include "model/obj_list.h"
#include "model/paragraph.h"
#include "model/table.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// The number that a text is; 0 for other texts, and for numbers that no page has.
int32_t NumberIn(const zqTextRun& run) {
  constexpr size_t kMostFigures = 4;
  int32_t number = 0;
  size_t figures = 0;
  for (const wchar_t c : View(run.m_unicode)) {
    // Blanks are skipped wherever they stand, so "1 2" reads as 12. A fifth figure makes the
    // result 0, which callers take as no number.
    if (IsWideBlank(c)) continue;
    if (!IsPlainDigit(c) || ++figures > kMostFigures) return 0;
    number = 10 * number + static_cast<int32_t>(c - L'0');
  }
  return number;
}

/// Whether numbers of several figures stand at one place, whichever end or middle they keep.
bool HaveOnePlace(const zqRect& a, const zqRect& b) {
  // With heights of 12 and 16 the leeway is 3 units. "9" and "10" set flush right differ at the
  // left by a whole figure, but still agree at the right.
  const int32_t near = std::min(a.Height(), b.Height()) / 4;
  const auto isNear = [=](int32_t x, int32_t y) { return std::abs(x - y) <= near; };
  return isNear(a.bottom, b.bottom) && (isNear(a.left, b.left) || isNear(a.right, b.right) ||
                                        isNear((a.left + a.right) / 2, (b.left + b.right) / 2));
}

}  // namespace

zqFindListings::zqFindListings(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeTable;
}

bool zqFindListings::ShouldProcess(zqCSO*) { return RecognitionMode() == zqModeTag; }

zqFindListings::EdgeRow zqFindListings::FindEdgeRow(zqCSO& page, bool isHead) {
  // Pages ahead have no lines yet, but blanks in the empty ones.
  std::vector<zqTextRun*> runs = zqCollect<zqTextRun>(page, zqTypeTextRun, zqBesideText);
  // A blank run at the very edge would otherwise be taken for the outermost row. Empty runs go as
  // well, since all_of holds for them.
  std::erase_if(runs, [](const zqTextRun* run) {
    return std::ranges::all_of(View(run->m_unicode), [](wchar_t c) { return IsWideBlank(c); });
  });
  if (runs.empty()) return {};
  // Coordinates grow downwards, so the negated bottom lets the same search for the least value
  // find the lowest run.
  const auto fromEdge = [=](const zqTextRun* run) {
    return isHead ? run->m_visRect.top : -run->m_visRect.bottom;
  };
  EdgeRow row{(*std::ranges::min_element(runs, {}, fromEdge))->m_visRect, {}, {}};
  // Runs are compared with this copy, not with the growing row.place, or one tall run could draw
  // the next row in.
  const zqRect outermost = row.place;
  bool isClear = true;
  // Letters are joined from left to right, whatever the order of painting, so that equal rows give
  // equal strings.
  std::ranges::stable_sort(runs, {}, [](const zqTextRun* run) { return run->m_visRect.left; });
  for (const zqTextRun* run : runs) {
    const zqRect& place = run->m_visRect;
    if (place.top < outermost.bottom && outermost.top < place.bottom) {
      row.place.Enclose(place);
      std::ranges::copy_if(View(run->m_unicode), std::back_inserter(row.letters), IsLetter);
      if (const int32_t number = NumberIn(*run); number > 0) row.numbers.emplace_back(place, number);
    } else if (GapBetween(zqSegm(place.top, place.bottom), zqSegm(outermost.top, outermost.bottom)) <
               EmOf(*run)) {
      isClear = false;
    }
  }
  // Numbers are kept even then, as they are matched by how they count and not by what stands
  // around them.
  if (!isClear) row.letters.clear();
  return row;
}

/// Those that say the same as on one of the pages around, but for its number. That alone may stand beside the
/// last line of a program.
std::vector<zqRect> zqFindListings::FindHeadAndFoot(zqCSO& page) {
  constexpr int32_t kReach = 2;  // left and right pages may differ
  const int32_t number = PageIndex();
  const auto edgesOf = [](zqCSO& any) { return std::array{FindEdgeRow(any, true), FindEdgeRow(any, false)}; };
  // The page may have been read while it was still ahead; that entry is replaced by its present
  // state.
  m_edges.insert_or_assign(number, edgesOf(page));
  zqCSO* ahead = page.Next();
  for (int32_t i = number + 1; i <= number + kReach && ahead != nullptr; ++i, ahead = ahead->Next()) {
    if (!m_edges.contains(i)) m_edges.emplace(i, edgesOf(*ahead));
  }
  // On page 10 the entries before 8 are dropped, while those read ahead, up to 12, are kept for
  // later calls.
  m_edges.erase(m_edges.begin(), m_edges.lower_bound(number - kReach));
  std::vector<zqRect> found;
  for (const size_t side : {0, 1}) {
    const EdgeRow& own = m_edges.at(number)[side];
    const auto saysTheSame = [&](const auto& other) {
      return other.first != number && other.second[side].letters == own.letters;
    };
    // Rows without letters would all equal each other, so an empty string never counts as a match.
    if (!own.letters.empty() && std::ranges::any_of(m_edges, saysTheSame)) found.push_back(own.place);
    for (const auto& [place, value] : own.numbers) {
      const auto countsOn = [&, &place = place, &value = value](const auto& other) {
        return other.first != number && std::ranges::any_of(other.second[side].numbers, [&](const auto& its) {
                 // Both must be equally far from their page index: 12 on page 10 and 13 on page 11
                 // are each 2 ahead. A number that stays the same on each page does not match.
                 return its.second - other.first == value - number && HaveOnePlace(its.first, place);
               });
      };
      if (std::ranges::any_of(m_edges, countsOn)) found.push_back(place);
    }
  }
  return found;
}

bool zqFindListings::Process(zqCSO* page) {
  for (zqTextLine* line : zqLinesOf(*page, zqBesideText)) {
    // A name in the margin is a line of its own, not the beginning of the numbered one beside it.
    const zqTextRun* const number = IsUpright(*line) ? LineNumberIn(*line) : nullptr;
    // This has to come before FindProgramText, which takes each line as a unit.
    if (number != nullptr && number != FirstRunOf(*line)) zqCutLine(*line, number->m_visRect.left, true);
  }
  const std::vector<zqRect> headsAndFeet = FindHeadAndFoot(*page);
  // The flag goes in as whether this page begins with an answer, and comes back as whether it ends
  // with one. After page 4 ends so, only page 5 starts with it set.
  bool isAnswer = m_pageOfAnswer == PageIndex();
  const std::vector<zqListing> listings = FindProgramText(*page, headsAndFeet, isAnswer);
  m_pageOfAnswer = isAnswer ? PageIndex() + 1 : -1;
  for (const auto& [place, notes] : listings) {
    zqObjList<zqCSO> content;
    constexpr uint32_t kContent = zqTypeTextLine | (zqAnyDrawing & ~zqAnyPicture);
    for (zqCSO* object : ObjectsUnder(*page, kContent, zqTypePage)) {
      if (place.Contains(object->m_visRect, kLeastOfLineInListing) &&
          std::ranges::count(notes, object) == 0 && std::ranges::count(headsAndFeet, object->m_visRect) == 0)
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
    // Letters of different widths may be spread over columns of one, so that words fall apart.
    for (zqTextLine* row : rows) {
      // One run of fixed pitch is enough to leave the row alone.
      if (std::ranges::none_of(zqRunsOf(*row), &zqTextRun::m_fixedPitch)) JoinSpacedLetters(*row);
    }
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
      // The drawings go before the table as one artifact while it still exists to mark the place;
      // the paragraph stays inside until the table is dissolved.
      if (ground == nullptr || !table->InsertBefore(ground)) return SetError(zqStatusNoMemory);
    }
    if (!zqDissolve(table, false)) return SetError(zqStatusNoMemory);
  }
  return true;
}
