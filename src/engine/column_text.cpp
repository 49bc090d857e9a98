#include "engine/column_text.h"

#include <algorithm>
#include <cstdlib>
#include <string_view>

#include "model/text_run.h"
#include "model/walk.h"

namespace {

constexpr float kUnitsPerPoint = 600.0f / 72;
/// How much of a letter of the Far East stands above the baseline, in percent.
constexpr int64_t kAscent = 88;

/// In the order in which they are drawn.
std::vector<zqTextRun*> RunsOf(const zqCSO& page) {
  std::vector<zqTextRun*> runs;
  zqTreeWalk walk(&page, zqAnyDepth, true);
  while (zqCSO* object = walk.Next()) {
    if (object->IsOfType(zqTypeTextRun)) runs.push_back(static_cast<zqTextRun*>(object));
  }
  return runs;
}

int64_t SizeOf(const zqTextRun& run) { return zqClampCoord(double{run.m_hScale} * kUnitsPerPoint); }
bool HasVerticalFont(const zqTextRun& run) { return (run.m_advance & zqAdvanceVertical) != 0; }

/// Full stops, commas and the like. Some programs put them where their shape is, far down in their cell.
bool IsMark(const zqTextRun& run) {
  constexpr std::wstring_view kMarks = L"\u3001\u3002\uFF01\uFF0C\uFF0E\uFF1A\uFF1B\uFF1F";
  return run.m_unicode.length() == 1 && kMarks.find(run.m_unicode[0]) != kMarks.npos;
}

/// What stands on one line and takes the place of one letter; or a longer run.
struct Piece {
  zqRect box;
  int64_t baseline;
  int64_t size;
  int32_t letters;
  bool farEast;
  bool vertical;  ///< a whole column, in a font for such text

  explicit Piece(zqTextRun& run)
      : box(run.m_visRect),
        baseline(run.m_baseline.y),
        size(SizeOf(run)),
        letters(run.m_unicode.length()),
        farEast(run.HasGlyphType(zqGlyphsFarEast)),
        vertical(HasVerticalFont(run)) {}

  bool IsOneLetter() const { return box.Width() <= size + size / 4; }
  bool GoesOnWith(const Piece& next) const {
    return std::abs(next.baseline - baseline) < size / 8 && next.box.left >= box.left &&
           int64_t{next.box.left} - box.right < size;
  }
  bool StandsBelow(const Piece& above) const {
    const int64_t aside = (int64_t{box.left} + box.right - above.box.left - above.box.right) / 2;
    if (!IsOneLetter() || !above.IsOneLetter()) return false;
    if (vertical != above.vertical)  // a number between two parts of a column
      return std::abs(int64_t{box.top} - above.box.bottom) < size && std::abs(aside) < size / 2;
    const int64_t down = baseline - above.baseline;
    return down > size / 8 && down < 2 * size && std::abs(aside) < size / 4;
  }
  /// Small letters, to the right of a column.
  bool IsRubyOf(const Piece& base) const {
    return 5 * size <= 3 * base.size && std::abs(int64_t{box.left} - base.box.right) < base.size / 2 &&
           std::abs(baseline - base.baseline) < 3 * base.size;
  }
};

void SetUpright(zqTextRun& run) {
  run.m_advance = zqAdvanceRight;
  run.m_angle = 0;
  run.SetOrientation(zqOrientUpright, false);
  run.SetOrientation(zqOrientUpright, true);
  run.SetWritingMode(zqWriteLrTb, true);
}

/// The part with this index, of count equal ones.
zqSegm Part(int64_t from, int64_t to, int64_t index, int64_t count) {
  return {zqClampCoord(from + (to - from) * index / count),
          zqClampCoord(from + (to - from) * (index + 1) / count)};
}

/// The letters get the height of the place. With evenly they share its length, else each keeps its own.
void PlaceLetters(zqTextRun& run, const zqRect& place, bool evenly) {
  const int32_t letters = run.m_numCharRects - 1;  // the last rectangle belongs to none
  for (int32_t i = 0; i < letters; ++i) {
    zqRect& letter = run.m_charRects[i];
    if (!letter.IsValid()) continue;
    const zqSegm along = evenly ? Part(place.left, place.right, i, letters) : letter.XProj();
    letter = zqRect(place.top, place.bottom, along.start, along.end);
  }
  run.SetRect(place, zqPathBothClipped);
  run.SetOutline(place, zqPathBothClipped);
}

}  // namespace

zqColumnText::zqColumnText(zqCSO& page) {
  const std::vector<zqTextRun*> runs = RunsOf(page);
  if (std::none_of(runs.begin(), runs.end(),
                   [](zqTextRun* run) { return run->HasGlyphType(zqGlyphsFarEast); }))
    return;
  std::vector<Piece> pieces;
  for (uint32_t i = 0; i < runs.size(); ++i) {
    const Piece piece(*runs[i]);
    const zqOrientation orientation = runs[i]->Orientation(false);
    if (orientation == zqOrientCW && !HasVerticalFont(*runs[i]))
      (piece.farEast ? m_inColumns : m_lying) += piece.letters;
    if (orientation != zqOrientUpright || piece.letters == 0 || !piece.box.IsValid()) continue;
    if (!m_cells.empty() && m_cells.back().first + m_cells.back().count == i &&
        pieces.back().GoesOnWith(piece)) {
      Piece both = pieces.back();
      both.box.Enclose(piece.box);
      both.letters += piece.letters;
      if (both.IsOneLetter()) {
        pieces.back() = both;
        ++m_cells.back().count;
        continue;
      }
    }
    m_cells.push_back({i});
    pieces.push_back(piece);
  }

  for (size_t i = 0; i < pieces.size(); ++i) {
    const Piece& piece = pieces[i];
    const Piece* const before = i > 0 ? &pieces[i - 1] : nullptr;
    const Piece* const after = i + 1 < pieces.size() ? &pieces[i + 1] : nullptr;
    const bool vertical = HasVerticalFont(*runs[m_cells[i].first]);
    const bool inLine =
        !vertical && (!piece.IsOneLetter() || (before != nullptr && before->GoesOnWith(piece)) ||
                      (after != nullptr && piece.GoesOnWith(*after)));
    m_cells[i].follows = before != nullptr && piece.StandsBelow(*before);
    const bool inColumn = vertical || m_cells[i].follows || (after != nullptr && after->StandsBelow(piece));
    if (inLine) m_inLines += piece.letters;
    if (inColumn && piece.farEast) m_inColumns += piece.letters;
    // A letter that stands alone goes with the others of its script.
    m_cells[i].inColumn = inColumn || (!inLine && piece.farEast);
    m_hasRuby |= before != nullptr && (piece.IsRubyOf(*before) || before->IsRubyOf(piece));
  }
}

void zqColumnText::StandUp(zqCSO& turned) const {
  const std::vector<zqTextRun*> runs = RunsOf(turned);
  int64_t end = 0;  // of the cell before
  for (const Cell& cell : m_cells) {
    if (cell.first + cell.count > runs.size()) return;
    if (!cell.inColumn) continue;
    zqRect bounds;
    for (uint32_t i = 0; i < cell.count; ++i) bounds.Enclose(runs[cell.first + i]->m_visRect);
    const zqTextRun& first = *runs[cell.first];
    const bool vertical = HasVerticalFont(first);
    const int64_t size = SizeOf(first), top = (int64_t{bounds.top} + bounds.bottom - size) / 2,
                  baseline = top + kAscent * size / 100;
    int64_t start = vertical ? bounds.left : first.m_baseline.x - kAscent * size / 100;
    if (cell.follows && IsMark(first) && start > end && start < end + size) start = end;
    end = vertical ? bounds.right : start + size;

    for (uint32_t i = 0; i < cell.count; ++i) {
      zqTextRun& run = *runs[cell.first + i];
      SetUpright(run);
      // As high as it would be in a line of its font, unless ruby stands there.
      float ascent = 0, descent = 0;
      run.GetCharacterExtents(&ascent, &descent, false);
      const double height = double{zqTextRun::GetExactPosition(zqCharAscent, ascent, descent)};
      const zqSegm along = Part(start, end, i, cell.count);
      const zqRect place(zqClampCoord(m_hasRuby ? double(top) : double(baseline) - height),
                         zqClampCoord(m_hasRuby ? top + size : baseline), along.start, along.end);
      run.m_baseline = zqPoint(zqClampCoord(baseline), place.left);
      PlaceLetters(run, place, !vertical);
    }
  }
}

std::vector<zqCSO*> zqColumnText::ReadTurned(zqCSO& turned) {
  std::vector<zqCSO*> found;
  zqTreeWalk walk(&turned, zqAnyDepth, true);
  for (zqCSO* object = walk.Next(); object != nullptr;) {
    const bool text = object->IsOfType(zqTypeParagraph | zqTypeTable);
    if (text && object->Orientation(true) == zqOrientUpright && object->WritingMode() == zqWriteLrTb)
      found.push_back(object);
    object = walk.Next(!text && !object->IsOfType(zqTypeArtifact));
  }
  return found;
}
