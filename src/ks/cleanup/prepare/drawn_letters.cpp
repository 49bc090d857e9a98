#include "ks/cleanup/prepare/drawn_letters.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/onedset.h"
#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/cleanup/prepare/dense_drawings.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/image.h"
#include "model/page.h"
#include "model/text_run.h"

namespace {

/// From the first of these runs to the last, nothing is heard.
void Silence(zqCSO& page, const zqTextRun& first, const zqTextRun& last) {
  constexpr wchar_t kNothing = 0xAD;  // a character that readers skip
  if (!page.IsOfType(zqTypePage)) return;
  static_cast<zqPage&>(page).m_actualTexts[last.m_origSerial] = {
      first.m_origSerial, zqTmpStr<wchar_t>(&kNothing, 1), false, true};
}

bool HoldAsPicture(std::vector<zqCSO*> parts, const zqRect& place, bool isStave = false) {
  const int32_t serial = parts.front()->m_origSerial;
  zqDenseDrawing drawing{std::move(parts), {}};
  drawing.shape.Set(place);
  zqImage* const picture = MakePicture(drawing);
  if (picture == nullptr) return false;
  picture->m_origSerial = serial;  // what is painted with it is part of the drawing
  picture->m_stave = isStave;
  return true;
}

/// Whether a run is set over the one before, and carries the text no further than that.
bool IsSetOver(zqTextRun& run, zqTextRun& before) {
  return run.m_fontId == before.m_fontId && run.Parent() == before.Parent() && run.m_visible &&
         run.m_contentChars > 0 && run.Inline() <= 1 &&
         RectsOverlap(Inflated(run.m_visRect, 1), before.m_visRect);
}

bool HoldSlices(zqCSO& page) {
  constexpr ptrdiff_t kFewest = 4;                   // a letter and its marks are no more
  constexpr int32_t kSmallest = zqUnitsPerInch / 2;  // a sign may be put together as well
  const std::vector<zqTextRun*> runs = zqRunsOf(page);
  for (auto begin = runs.begin(), end = begin; begin != runs.end(); begin = end) {
    zqRect place = (*begin)->m_visRect;
    for (++end; end != runs.end() && IsSetOver(**end, **(end - 1)); ++end) place.Enclose((*end)->m_visRect);
    if (end - begin < kFewest || ShorterSide(place) < kSmallest) continue;
    Silence(page, **begin, *end[-1]);
    if (!HoldAsPicture({begin, end}, place)) return false;
  }
  return true;
}

/// Whether a piece of a slanted line goes on from another: to the right, and up or down.
bool GoesOnAtSlant(zqTextRun& piece, const zqTextRun& before) {
  const zqRect &own = piece.m_visRect, &last = before.m_visRect;
  return piece.m_fontId == before.m_fontId && own.left >= last.left && own.left <= last.right + 1 &&
         GapBetween(own.YProj(), last.YProj()) <= EmOf(piece) / 3;
}

struct SlantedLine {
  zqRect place, first, last;  ///< of the whole, and of the pieces at its ends
  std::vector<zqTextRun*> pieces;
};

/// Whether a line leads from a gap in one side of a box to a gap in the other. So a box is broken that holds
/// more than there is room for, as in the layout of a message.
bool IsBreak(const SlantedLine& line, const std::vector<zqCSO*>& uprights) {
  const auto endsInGap = [&](const zqRect& end, int32_t x) {
    OneDSet side, gaps;
    for (const zqCSO* rule : uprights) {
      if (Inflated(rule->m_visRect, 1).XProj().IsValInside(x)) side += rule->m_visRect.YProj();
    }
    return side.GetAllGaps(&gaps) == zqStatusOK && std::ranges::any_of(gaps, [&](const zqSegm& gap) {
             return segm::WideLength(gap) <= 2 * end.Height() &&
                    OneDSet::OverlapOrTouch(gap, Inflated(end, 1).YProj());
           });
  };
  return endsInGap(line.first, line.place.left) && endsInGap(line.last, line.place.right);
}

/// Whether a line strikes something out, as in a formula: it runs through letters, and text fills most of the
/// width between its ends. In a drawing, what it leads to stands there, and lines keep off the labels.
bool StrikesOut(const SlantedLine& line, std::span<zqTextRun* const> texts) {
  const zqPoint start = line.first.Center(), end = line.last.Center();
  OneDSet filled;
  bool runsThroughText = false;
  for (const zqTextRun* text : texts) {
    if (!RectsOverlap(text->m_visRect, line.place)) continue;
    const zqSegm shared = segm::Common(text->m_visRect.XProj(), line.place.XProj());
    const int64_t along = int64_t{segm::Middle(shared)} - start.x, length = int64_t{end.x} - start.x;
    const int32_t height = start.y + zqScaled(along, int64_t{end.y} - start.y, length);
    runsThroughText |= text->m_visRect.YProj().IsValInside(height);
    filled += shared;
  }
  return runsThroughText && 2 * int64_t{filled.SumLength()} > line.place.Width();
}

/// Drawings with slanted lines, whose rows of pieces stand at places that no text has: a row of text has one
/// height, and a column one side. The heads of arrows have no characters either, and all else is rules. Lines
/// that break a box or strike something out are decoration: the rules round the texts there are not drawn for
/// them.
bool HoldSlantedLines(zqCSO& page) {
  constexpr size_t kFewest = 3;
  constexpr int kMostRounds = 20;  // in which a drawing grows over all that touches it
  std::vector<zqTextRun*> runs = zqRunsOf(page);
  std::set<uint32_t> fontsOfText;
  for (const zqTextRun* run : runs) {
    if (View(run->m_unicode) != std::wstring_view(&kUnknownCharacter, 1)) fontsOfText.insert(run->m_fontId);
  }
  const auto texts = std::stable_partition(
      runs.begin(), runs.end(), [&](const zqTextRun* run) { return !fontsOfText.contains(run->m_fontId); });
  const std::vector<zqTextRun*> letters(texts, runs.end());
  runs.erase(texts, runs.end());
  std::vector<SlantedLine> lines;
  for (auto begin = runs.begin(), end = begin; begin != runs.end(); begin = end) {
    zqRect place;
    std::set<int32_t> heights, sides;
    do {
      place.Enclose((*end)->m_visRect);
      heights.insert((*end)->m_baseline.y);
      sides.insert((*end)->m_baseline.x);
    } while (++end != runs.end() && GoesOnAtSlant(**end, *end[-1]));
    if (std::min(heights.size(), sides.size()) >= kFewest)
      lines.push_back({place, (*begin)->m_visRect, end[-1]->m_visRect, {begin, end}});
  }
  const auto struck = std::stable_partition(
      lines.begin(), lines.end(), [&](const SlantedLine& line) { return !StrikesOut(line, letters); });
  std::set<const zqCSO*> strokes;
  for (auto line = struck; line != lines.end(); ++line) {
    zqArtifact* const aside = zqLeadingArtifact(page, zqArtLayout);
    if (aside == nullptr ||
        !std::ranges::all_of(line->pieces, [&](zqTextRun* piece) { return aside->Append(piece); }))
      return false;
    strokes.insert(line->pieces.begin(), line->pieces.end());
  }
  lines.erase(struck, lines.end());
  std::erase_if(runs, [&](const zqTextRun* run) { return strokes.contains(run); });
  if (lines.empty()) return true;
  const int32_t em = EmOf(*runs.front());
  const std::vector<zqCSO*> uprights = zqCollect(page, zqTypeVerticalLine);
  const auto breaks = std::stable_partition(
      lines.begin(), lines.end(), [&](const SlantedLine& line) { return !IsBreak(line, uprights); });
  for (auto line = breaks; line != lines.end(); ++line) {
    const zqRect near = Inflated(line->place, em);
    const auto rest = std::stable_partition(
        runs.begin(), runs.end(), [&](const zqTextRun* run) { return !RectsOverlap(near, run->m_visRect); });
    zqArtifact* const aside = zqLeadingArtifact(page, zqArtLayout);
    if (aside == nullptr ||
        !std::all_of(rest, runs.end(), [&](zqTextRun* run) { return aside->Append(run); }))
      return false;
    runs.erase(rest, runs.end());
  }
  lines.erase(breaks, lines.end());
  std::vector<zqCSO*> parts(runs.begin(), runs.end());
  std::ranges::copy(zqCollect(page, zqAnyPath), std::back_inserter(parts));
  std::erase_if(parts, [&](const zqCSO* part) {  // the ground of the page
    return 2 * part->m_visRect.Area() > page.m_visRect.Area();
  });
  for (const SlantedLine& line : lines) {
    zqRect place = line.place;
    std::vector<zqCSO*> drawing;
    size_t known = parts.size() + 1;
    for (int round = 0; round < kMostRounds && known != parts.size(); ++round) {
      known = parts.size();
      const auto rest = std::stable_partition(parts.begin(), parts.end(), [&](const zqCSO* part) {
        return !RectsOverlap(Inflated(place, em), part->m_visRect);
      });
      for (auto part = rest; part != parts.end(); ++part) place.Enclose((*part)->m_visRect);
      drawing.insert(drawing.end(), rest, parts.end());
      parts.erase(rest, parts.end());
    }
    if (drawing.empty()) continue;
    for (const zqCSO* part : drawing) {
      if (part->IsOfType(zqTypeTextRun))
        Silence(page, static_cast<const zqTextRun&>(*part), static_cast<const zqTextRun&>(*part));
    }
    if (!HoldAsPicture(std::move(drawing), place)) return false;
  }
  return true;
}

constexpr int32_t kRounding = 2;  // units

/// Whether all letters of a run are as wide as the font is high. Those of the Far East are, too.
bool HasSquareLetters(zqTextRun& run) {
  const int32_t letters = run.m_contentChars;
  return letters > 0 && run.m_leadBlanks + run.m_trailBlanks == 0 && IsUpright(run) &&
         !run.HasGlyphType(zqGlyphsFarEast) &&
         std::abs(run.m_visRect.Width() - letters * EmOf(run)) <= kRounding * letters;
}

/// Rows of square letters that leave no room between them.
class Board {
 public:
  explicit Board(zqTextRun& first) : m_place(first.m_visRect) { Add(first); }

  /// False for what neither goes on with the row nor begins the next one.
  bool Take(zqTextRun& run) {
    const zqTextRun& last = *m_runs.back();
    const int32_t down = run.m_baseline.y - m_baseLine, em = EmOf(last);
    const bool isNextRow = std::abs(down - em) <= kRounding && IsSame(run.m_visRect.left, m_place.left) &&
                           IsSame(last.m_visRect.right, m_place.right);
    const bool goesOn = std::abs(down) <= kRounding && IsSame(run.m_visRect.left, last.m_visRect.right) &&
                        (m_rows == 1 || run.m_visRect.right <= m_place.right + kRounding);
    if (run.m_fontId != last.m_fontId || (!isNextRow && !goesOn)) return false;
    if (isNextRow) ++m_rows;
    Add(run);
    return true;
  }
  bool IsOne() const {
    constexpr int32_t kFewestSquares = 4;  // each way
    return m_rows >= kFewestSquares && m_place.Width() >= kFewestSquares * EmOf(*m_runs.back()) &&
           IsSame(m_runs.back()->m_visRect.right, m_place.right);
  }
  const std::vector<zqTextRun*>& Runs() const { return m_runs; }
  const zqRect& Place() const { return m_place; }

 private:
  static bool IsSame(int32_t side, int32_t other) { return std::abs(side - other) <= kRounding; }
  void Add(zqTextRun& run) {
    m_runs.push_back(&run);
    m_place.Enclose(run.m_visRect);
    m_baseLine = run.m_baseline.y;
  }

  std::vector<zqTextRun*> m_runs;
  zqRect m_place;
  int32_t m_baseLine = 0;
  int32_t m_rows = 1;
};

/// Boards with what is drawn beside them, not farther than a square is wide, and the letters and numbers of
/// their rows and columns, which are heard.
bool HoldBoards(zqCSO& page) {
  constexpr int32_t kLongestName = 2;  // of a row
  std::vector<Board> boards;
  for (zqTextRun* run : zqRunsOf(page)) {
    if (HasSquareLetters(*run) && (boards.empty() || !boards.back().Take(*run))) boards.emplace_back(*run);
  }
  std::erase_if(boards, [](const Board& board) { return !board.IsOne(); });
  return std::ranges::all_of(boards, [&](const Board& board) {
    const std::set<const zqCSO*> squares(board.Runs().begin(), board.Runs().end());
    for (const zqTextRun* run : board.Runs()) Silence(page, *run, *run);
    const zqRect near = Inflated(board.Place(), EmOf(*board.Runs().front()));
    std::vector<zqCSO*> parts = zqCollect(page, zqTypeTextRun | zqAnyPath);
    const auto isName = [](zqTextRun& run) {  // and no square of the next board
      return run.m_contentChars <= kLongestName && !HasSquareLetters(run);
    };
    std::erase_if(parts, [&](zqCSO* part) {
      const bool isBeside = near.Contains(part->m_visRect, 100) &&
                            (!part->IsOfType(zqTypeTextRun) || isName(static_cast<zqTextRun&>(*part)));
      return !squares.contains(part) && !isBeside;
    });
    return HoldAsPicture(std::move(parts), board.Place());
  });
}

/// The places of all staves: five rules of one length, and no more, at even distances. Some programs draw
/// them bar by bar.
std::vector<zqRect> StavesOf(zqCSO& page) {
  constexpr size_t kLines = 5;
  std::map<std::pair<int32_t, int32_t>, std::vector<int32_t>> heights;  // by the ends of the rules
  for (const zqCSO* rule : zqCollect(page, zqTypeHorizontalLine)) {
    const zqRect& place = rule->m_visRect;
    heights[{place.left, place.right}].push_back(place.Center().y);
  }
  std::vector<zqRect> staves;
  for (auto& [ends, lines] : heights) {
    std::ranges::sort(lines);
    for (size_t begin = 0, end = 0; begin + 1 < lines.size(); begin = end) {
      const int32_t gap = lines[begin + 1] - lines[begin];
      for (end = begin + 1; end < lines.size() && std::abs(lines[end] - lines[end - 1] - gap) <= kRounding;)
        ++end;
      if (end - begin == kLines && gap > kRounding)
        staves.emplace_back(lines[begin], lines[end - 1], ends.first, ends.second);
    }
  }
  // They come in the order of their left ends.
  std::vector<zqRect> whole;
  for (const zqRect& bar : staves) {
    const auto goesOn = std::ranges::find_if(whole, [&](const zqRect& stave) {
      return std::abs(stave.top - bar.top) <= kRounding && std::abs(stave.bottom - bar.bottom) <= kRounding &&
             std::abs(stave.right - bar.left) <= kRounding;
    });
    if (goesOn == whole.end())
      whole.push_back(bar);
    else
      goesOn->right = bar.right;
  }
  return whole;
}

/// The stave that an object stands on, or above or below within its height; null when there is none.
const zqRect* StaveOf(const std::vector<zqRect>& staves, const zqCSO& object) {
  zqRect place = object.m_visRect;
  // The boxes of notes tell little of where they are.
  if (object.IsOfType(zqTypeTextRun))
    place.top = place.bottom = static_cast<const zqTextRun&>(object).m_baseline.y;
  const zqRect* nearest = nullptr;
  const auto distance = [&](const zqRect& to) { return std::abs(to.Center().y - place.Center().y); };
  for (const zqRect& stave : staves) {
    const zqRect around = Inflated(stave, stave.Height());
    const bool isNear = place.left >= around.left && place.right <= around.right && place.top >= around.top &&
                        place.bottom <= around.bottom;
    if (isNear && (nearest == nullptr || distance(stave) < distance(*nearest))) nearest = &stave;
  }
  return nearest;
}

/// Whether a letter is set across the lines of a stave. Those in the rows of a table are smaller than these.
bool IsOn(const zqRect& stave, const zqTextRun& run) {
  return 2 * EmOf(run) > stave.Height() && RectsOverlap(stave, run.m_visRect);
}

/// Whether a text has as many letters in a row as no sign of dynamics has.
bool HasWord(const zqTextRun& run) {
  constexpr int kFewestLetters = 4;
  const auto isLetter = [](wchar_t c) { return (c >= L'a' && c <= L'z') || (c >= L'A' && c <= L'Z'); };
  int letters = 0;
  return std::ranges::any_of(View(run.m_unicode), [&](wchar_t c) {
    return (letters = isLetter(c) ? letters + 1 : 0) >= kFewestLetters;
  });
}

/// The fonts that are set across the lines of staves, or beside them without carrying the text any further,
/// more often than else, and never for a word.
std::set<uint32_t> FontsOfNotes(zqCSO& page, const std::vector<zqRect>& staves) {
  std::map<uint32_t, ptrdiff_t> notes;
  std::set<uint32_t> fonts;
  const std::vector<zqTextRun*> runs = zqRunsOf(page);
  for (zqTextRun* run : runs) {
    const zqRect* const stave = StaveOf(staves, *run);
    notes[run->m_fontId] += stave != nullptr && (run->Inline() <= 1 || IsOn(*stave, *run)) ? 1 : -1;
  }
  for (const auto& [font, more] : notes) {
    if (more > 0) fonts.insert(font);
  }
  for (const zqTextRun* run : runs) {
    if (HasWord(*run)) fonts.erase(run->m_fontId);
  }
  return fonts;
}

/// Whether a text above a stave counts its bars or voices, which is part of the drawing. Below it, such a
/// number begins a verse.
bool IsCount(const zqRect& stave, zqTextRun& run) {
  return run.GlyphTypes() == zqGlyphDigit && run.m_baseline.y < stave.bottom;
}

constexpr size_t kFewestHeights = 3;  // a tune goes up and down, and words over some rules do not

/// Whether the heads of notes are drawn on a stave: shapes of one size, as high as its lines are apart, that
/// stand on the lines as well as between them. What fills the rows of a table stands on no rule.
bool HasDrawnNotes(const zqRect& stave, const std::vector<zqCSO*>& parts) {
  const int32_t gap = stave.Height() / 4;
  std::map<std::pair<int32_t, int32_t>, std::set<int32_t>> steps;  // by the size of the shapes
  for (const zqCSO* part : parts) {
    const zqRect& place = part->m_visRect;
    if (!part->IsOfType(zqTypeGraphic) || std::abs(place.Height() - gap) > gap / 4 ||
        place.Width() < place.Height() || place.Width() > 2 * gap)
      continue;
    const int32_t down = place.Center().y - (stave.top - stave.Height());
    steps[{place.Width(), place.Height()}].insert((2 * down + gap / 2) / gap);
  }
  return std::ranges::any_of(steps, [](const auto& size) {
    const auto isOnLine = [](int32_t step) { return step % 2 == 0; };
    const std::set<int32_t>& heights = size.second;
    return heights.size() >= kFewestHeights && std::ranges::any_of(heights, isOnLine) &&
           !std::ranges::all_of(heights, isOnLine);
  });
}

/// Staves with all that is drawn on them. What others than the fonts of notes say there is heard.
bool HoldStaves(zqCSO& page) {
  const std::vector<zqRect> staves = StavesOf(page);
  if (staves.empty()) return true;
  const std::set<uint32_t> fonts = FontsOfNotes(page, staves);
  const auto isNote = [&](const zqCSO* part) {
    return part->IsOfType(zqTypeTextRun) && fonts.contains(static_cast<const zqTextRun*>(part)->m_fontId);
  };
  std::map<const zqRect*, std::vector<zqCSO*>> drawn;
  for (zqCSO* object : zqCollect(page, zqTypeTextRun | zqAnyPath)) {
    const zqRect* const stave = StaveOf(staves, *object);
    const auto isLabel = [&](zqTextRun& run) { return IsOn(*stave, run) || IsCount(*stave, run); };
    if (stave != nullptr &&
        (!object->IsOfType(zqTypeTextRun) || isNote(object) || isLabel(static_cast<zqTextRun&>(*object))))
      drawn[stave].push_back(object);
  }
  std::set<int32_t> sizes;  // of staves with drawn notes; others of the song may have rests or one tone alone
  for (const auto& [stave, parts] : drawn)
    if (HasDrawnNotes(*stave, parts)) sizes.insert(stave->Height());
  for (const auto& [stave, parts] : drawn) {
    std::set<int32_t> heights;
    for (const zqCSO* part : parts) {
      if (isNote(part)) heights.insert(static_cast<const zqTextRun*>(part)->m_baseline.y);
    }
    const int32_t height = stave->Height();
    const auto isSame = [&](int32_t size) { return std::abs(size - height) <= kRounding; };
    if (heights.size() < kFewestHeights && std::ranges::none_of(sizes, isSame)) continue;
    for (const zqCSO* part : parts) {
      if (isNote(part))
        Silence(page, static_cast<const zqTextRun&>(*part), static_cast<const zqTextRun&>(*part));
    }
    if (!HoldAsPicture(parts, *stave, true)) return false;
  }
  return true;
}

/// Whether one sign is set again and again at places that make neither rows nor columns, and among no words,
/// as the ticks of a form are.
bool AreScattered(std::span<zqTextRun* const> signs, const zqRect& place,
                  std::span<zqTextRun* const> allRuns) {
  constexpr size_t kFewest = 12;
  if (signs.size() < kFewest) return false;
  std::set<int32_t> heights, sides;
  for (const zqTextRun* sign : signs) {
    heights.insert(sign->m_baseline.y);
    sides.insert(sign->m_baseline.x);
  }
  const auto isBetweenRows = [&](zqTextRun* sign) {  // nearer to another height than two rows may be
    const int32_t own = sign->m_baseline.y, near = EmOf(*sign) / 2;
    const auto below = heights.upper_bound(own + kRounding), above = heights.lower_bound(own - near);
    return (below != heights.end() && *below <= own + near) || *above < own - kRounding;
  };
  return 2 * sides.size() > signs.size() &&
         2 * std::ranges::count_if(signs, isBetweenRows) > std::ssize(signs) &&
         std::ranges::none_of(allRuns, [&](const zqTextRun* run) {
           const std::wstring_view text = View(run->m_unicode);
           return RectsOverlap(place, run->m_visRect) &&
                  (run->m_contentChars > 1 || HasLetter(text) || std::ranges::any_of(text, IsPlainDigit));
         });
}

/// The points of charts, with the frames and axes right around them.
bool HoldPoints(zqCSO& page) {
  const std::vector<zqTextRun*> runs = zqRunsOf(page);
  const auto isSame = [](const zqTextRun& one, const zqTextRun& next) {
    // What a font tells no characters for may be any letters, and full stops are left out of something.
    const std::wstring_view sign = View(one.m_unicode);
    if (sign == std::wstring_view(&kUnknownCharacter, 1) || sign.starts_with(L'.')) return false;
    return one.m_contentChars == 1 && next.m_visible && one.m_fontId == next.m_fontId &&
           sign == View(next.m_unicode);
  };
  for (auto begin = runs.begin(), end = begin; begin != runs.end(); begin = end) {
    zqRect place = (*begin)->m_visRect;
    for (++end; end != runs.end() && isSame(**begin, **end); ++end) place.Enclose((*end)->m_visRect);
    if (!AreScattered({begin, end}, place, runs)) continue;
    Silence(page, **begin, *end[-1]);
    std::vector<zqCSO*> parts(begin, end);
    const zqRect near = Inflated(place, 2 * EmOf(**begin));
    for (zqCSO* path : zqCollect(page, zqAnyPath)) {
      if (!near.Contains(path->m_visRect, 100)) continue;
      parts.push_back(path);
      place.Enclose(path->m_visRect);
    }
    if (!HoldAsPicture(std::move(parts), place)) return false;
  }
  return true;
}

}  // namespace

bool HoldDrawnLetters(zqCSO& page) {
  // The beams of notes would pass for slanted lines.
  return HoldSlices(page) && HoldStaves(page) && HoldSlantedLines(page) && HoldBoards(page) &&
         HoldPoints(page);
}

bool SetDrawnLettersAside(zqCSO& page) {
  if (!page.IsOfType(zqTypePage)) return true;
  auto& texts = static_cast<zqPage&>(page).m_actualTexts;
  std::map<const zqCSO*, bool> drawn;  // the figures, and whether they have drawings besides
  for (zqCSO* run : zqCollectAll(page, zqTypeTextRun)) {
    const auto text = texts.lower_bound(run->m_origSerial);
    if (text == texts.end() || !text->second.isDrawing || text->second.firstRun > run->m_origSerial) continue;
    if (run->GetMy(zqTypeArtifact) == nullptr) {
      const zqCSO* const figure = run->GetMy(zqTypeFigure);
      if (figure == nullptr) continue;
      const auto [known, isNew] = drawn.try_emplace(figure, false);
      if (isNew) known->second = !zqCollectAll(*figure, zqAnyDrawing).empty();
      if (!known->second) continue;
      zqArtifact* const aside = zqLeadingArtifact(page, zqArtLayout);
      if (aside == nullptr || !aside->Append(run)) return false;
    }
    if (text->second.firstRun == text->first) texts.erase(text);
  }
  return true;
}
