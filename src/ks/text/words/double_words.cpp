#include "ks/text/words/double_words.h"

#include <algorithm>
#include <memory>
#include <unordered_map>
#include <unordered_set>

#include "foundation/list.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/diagram.h"
#include "model/text_run.h"

namespace {

constexpr int32_t kOverlapPercent = 50;
constexpr int32_t kCellSize = zqUnitsPerInch;
// Character spacing, in font sizes, that takes the pen back to about where the letter began.
constexpr float kPenBackFrom = -1.3333334f, kPenBackTo = -0.75f;

struct DoubleWord {
  std::vector<std::unique_ptr<zqTextRun>> copies;  ///< in the order in which they stood
  uint32_t stayed = 0;                             ///< a serial number, for that run may go meanwhile
};
using DoubleWords = std::vector<DoubleWord>;

/// One letter, struck several times by a single run.
bool RepeatsOneLetter(const zqTextRun& run) {
  if (!(run.m_charSpacing >= kPenBackFrom && run.m_charSpacing <= kPenBackTo)) return false;
  zqTmpStr<wchar_t> text = WideTextOf(run);
  return text.length() >= 2 && text.NumOf(text[0]) == text.length();
}

bool AreCopies(zqTextRun& a, zqTextRun& b) {
  const zqRect &r = a.m_visRect, &s = b.m_visRect;
  if (!segm::Overlap(r.XProj(), s.XProj()) || !segm::Overlap(r.YProj(), s.YProj())) return false;
  return a.m_ocId == b.m_ocId && a.Orientation(false) == b.Orientation(false) &&
         a.WritingMode() == b.WritingMode() && r.Contains(s, kOverlapPercent) &&
         s.Contains(r, kOverlapPercent) &&
         zqCompressDoubleWords::CheckMatchingStrings(Trimmed(WideTextOf(a)), Trimmed(WideTextOf(b)));
}

/// The runs that the copies go back to, by serial number; null for one that is gone. Those that have become
/// part of a compressed run are taken out of it.
std::unordered_map<uint32_t, zqTextRun*> FindStayed(zqCSO& page, const DoubleWords& words) {
  std::unordered_map<uint32_t, zqTextRun*> stayed;
  for (const DoubleWord& word : words) stayed[word.stayed] = nullptr;
  for (zqTextRun* run : zqAllRunsOf(page)) {
    const zqListElement* part = run->m_compressed ? run->m_compressed->Head() : nullptr;
    while (part != nullptr && !stayed.contains(static_cast<zqTextRun*>(part->Private())->m_serial))
      part = part->Next();
    if (part != nullptr) zqTextRun::Decompress(run, true, false);
  }
  for (zqTextRun* run : zqAllRunsOf(page)) {
    if (const auto at = stayed.find(run->m_serial); at != stayed.end()) at->second = run;
  }
  return stayed;
}

/// What is read for all copies: the shortest of their texts, and a blank where the word ends with one.
zqTmpStr<wchar_t> TextOf(const DoubleWord& word, const zqTextRun& stayed) {
  zqTmpStr<wchar_t> text = WideTextOf(stayed);
  const int32_t length = text.length();
  text.StripTrailingSpaces();
  const bool blank = text.length() < length;
  for (auto copy = word.copies.rbegin(); copy != word.copies.rend(); ++copy) {
    zqTmpStr<wchar_t> other;
    (*copy)->GetUnicodeString(other);
    if (other.length() < text.length()) text = other;
  }
  if (blank) text += L' ';
  return text;
}

/// Moves the run into a figure: that of the double word right before it, or a new one.
bool Wrap(zqTextRun& run, const zqTmpStr<wchar_t>& text, std::unordered_set<zqCSO*>& figures) {
  auto* figure = static_cast<zqFigure*>(figures.contains(run.Prev()) ? run.Prev() : nullptr);
  if (figure == nullptr) {
    figure = zqPlace(std::make_unique<zqFigure>(), run, &zqCSO::InsertBefore);
    if (figure == nullptr) return false;
    figure->SetPlacement(zqPlaceInline, true);
    figures.insert(figure);
  }
  figure->EditDirectKey(zqKeyActualText) += text;
  return figure->Append(&run);
}

/// Copies of a line whose letters are single runs would stand letter by letter. Readers that know no actual
/// text find the words where each copy of the line stands by itself.
bool PartCopies(zqCSO& figure) {
  std::vector<zqTextRun*> runs = zqRunsOf(figure);
  std::stable_sort(runs.begin(), runs.end(),
                   [](const auto* a, const auto* b) { return a->TempLong() < b->TempLong(); });
  return std::all_of(runs.begin(), runs.end(), [&](zqCSO* run) { return figure.Append(run); });
}

}  // namespace

zqCompressDoubleWords::zqCompressDoubleWords(uint32_t onMask, uint32_t exceptMask)
    : zqRemoveGraphics(onMask, exceptMask) {
  m_process = zqProcessOnce;
}

bool zqCompressDoubleWords::Process(zqCSO* page) {
  const bool reload = PassType() == zqPassStandardReload || PassType() == zqPassFormReload;
  m_excludeMask = reload ? uint32_t{zqTypeFigure} : zqTypeFigure | zqTypeArtifact;
  return MatchDoubleWords(BuildWordLists(*page)) ? CompressDoubleWords(*page) : SetError(zqStatusCancelled);
}

zqCompressDoubleWords::Grid zqCompressDoubleWords::BuildWordLists(zqCSO& page) {
  Grid grid;
  std::unordered_map<int32_t, size_t> cells;
  const auto cellOf = [](int64_t at) {
    return static_cast<int32_t>(std::clamp<int64_t>(at, 0, 65535)) / kCellSize;
  };
  for (zqTextRun* run : zqRunsOf(page, m_excludeMask)) {
    run->SetTempLong(0);
    zqTextRun* rest = nullptr;
    if (RepeatsOneLetter(*run) && zqTextRun::SplitRun(1, run, rest)) {
      run->SetTempLong(++m_groupCount);
      rest->SetTempLong(m_groupCount);
      continue;
    }
    const zqEdges edges = run->Edges();
    const zqRect& r = run->m_visRect;
    const int64_t reach = int64_t{kOverlapPercent} * std::min(edges.Block(r), edges.Inline(r)) / 100;
    const int64_t before = edges.Before(r), start = edges.Start(r);
    for (int32_t row = cellOf(before - reach); row <= cellOf(before + reach); ++row) {
      for (int32_t column = cellOf(start - reach); column <= cellOf(start + reach); ++column) {
        const auto [cell, isNew] = cells.try_emplace(row << 16 | column, grid.size());
        if (isNew) grid.emplace_back();
        grid[cell->second].push_back(run);
      }
    }
  }
  for (auto& cell : grid)
    std::sort(cell.begin(), cell.end(),
              [](const auto* a, const auto* b) { return a->m_serial < b->m_serial; });
  return grid;
}

bool zqCompressDoubleWords::MatchDoubleWords(const Grid& grid) {
  for (const auto& cell : grid) {
    if (!Ping()) return false;
    for (auto first = cell.begin(); first != cell.end(); ++first) {
      for (auto second = first + 1; second != cell.end(); ++second) {
        zqTextRun &a = **first, &b = **second;
        if (!AreCopies(a, b)) continue;
        const int32_t group = b.TempLong() != 0   ? b.TempLong()
                              : a.TempLong() != 0 ? a.TempLong()
                                                  : ++m_groupCount;
        a.SetTempLong(group);
        b.SetTempLong(group);
      }
    }
  }
  return true;
}

bool zqCompressDoubleWords::CheckMatchingStrings(const zqTmpStr<wchar_t>& a, const zqTmpStr<wchar_t>& b) {
  const auto& shorter = a.length() <= b.length() ? a : b;
  const auto& longer = a.length() <= b.length() ? b : a;
  if (shorter.length() == 0 || longer.length() % shorter.length() != 0) return false;
  const int32_t times = longer.length() / shorter.length();
  for (int32_t i = 0; i < longer.length(); ++i) {
    if (longer[i] != shorter[i / times]) return false;
  }
  return true;
}

bool zqCompressDoubleWords::CompressDoubleWords(zqCSO& page) {
  std::vector<std::vector<zqTextRun*>> groups;
  std::unordered_map<int32_t, size_t> places;
  for (zqTextRun* run : zqRunsOf(page, m_excludeMask)) {
    if (run->TempLong() == 0) continue;
    const auto [place, isNew] = places.try_emplace(run->TempLong(), groups.size());
    if (isNew) groups.emplace_back();
    groups[place->second].push_back(run);
  }
  if (groups.empty()) return true;

  auto* words = static_cast<DoubleWords*>(GetKeeper(zqKeeperPage, zqDoubleWordKeeper));
  if (words == nullptr && !SetKeeper(zqKeeperPage, zqDoubleWordKeeper, words = new DoubleWords, zqOwned))
    return SetError(zqStatusNoMemory);
  for (auto& group : groups) {
    // All copies end up where the last one stands, and real text must not follow it into an artifact.
    const auto isReal = [](const zqTextRun* run) { return run->GetMy(zqTypeArtifact) == nullptr; };
    const auto real = std::find_if(group.begin(), group.end(), isReal);
    if (real != group.end() && !isReal(group.back())) std::rotate(real, real + 1, group.end());

    DoubleWord& word = words->emplace_back();
    word.stayed = group.back()->m_serial;
    group.pop_back();
    for (zqTextRun* copy : group) {
      copy->FreeZOrderList(zqUpperPartners);
      copy->FreeZOrderList(zqLowerPartners);
      if (!copy->Remove()) return SetError(zqStatusNoMemory);
      word.copies.emplace_back(copy);
    }
  }
  return true;
}

zqExpandDoubleWords::zqExpandDoubleWords(uint32_t onMask, uint32_t exceptMask)
    : zqRemoveGraphics(onMask, exceptMask) {
  m_process = zqProcessOnce;
  SetProcessingOption(zqRunOnEveryPage);
}

bool zqExpandDoubleWords::Process(zqCSO* page) {
  auto* words = static_cast<DoubleWords*>(GetKeeper(zqKeeperPage, zqDoubleWordKeeper));
  if (words == nullptr) return true;
  const auto stayed = FindStayed(*page, *words);
  std::unordered_set<zqCSO*> figures;
  // In the order of the text, so that a word struck letter by letter grows into one figure.
  for (DoubleWord& word : *words) {
    zqTextRun* run = stayed.at(word.stayed);
    if (run != nullptr && run->GetMy(zqTypeFigure | zqTypeArtifact) == nullptr &&
        !Wrap(*run, TextOf(word, *run), figures))
      return SetError(zqStatusNoMemory);
    // Which copy of its line a run belongs to, counted back from the one that stayed.
    int32_t copyNumber = -static_cast<int32_t>(word.copies.size());
    if (run != nullptr) run->SetTempLong(0);
    for (auto& copy : word.copies) {
      copy->SetTempLong(copyNumber++);
      if (!(run != nullptr ? run->InsertBefore(copy.get()) : page->Append(copy.get())))
        return SetError(zqStatusNoMemory);
      static_cast<void>(copy.release());
    }
  }
  // A figure has no blank after it, so its box takes in the room of one.
  for (zqCSO* figure : figures) {
    if (!PartCopies(*figure)) return SetError(zqStatusNoMemory);
    figure->CalculateBounds(false, zqDefaultShift);
    const zqTextRun* run = FirstRunOf(*figure);
    figure->SetEnd(zqClampCoord(int64_t{figure->End()} + run->m_spaceWidth));
  }
  FreeKeeper(zqKeeperPage, zqDoubleWordKeeper, false);
  return true;
}
