// The second half of "Find Ruby Warichu": notes in two half-size lines within one row.

#include <algorithm>

#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/ruby/find_ruby.h"
#include "ks/text/ruby/japanese_text.h"
#include "ks/text/ruby/line_matrix.h"
#include "ks/text/ruby/ruby_records.h"
#include "model/text_run.h"

namespace {

// By so many engine units a line must reach over the end of a note to be cut there, and over its start or
// over a bracket to count as standing there.
constexpr int64_t kOverEdge = 2, kBeyond = 3;

// --- Finding

/// The small runs that may be a note, gathered from the lines of a row.
struct Candidate {
  void Add(const zqLineMatrix& matrix, const zqTextRun& run) {
    parts += matrix.Across(run.m_visRect);
    area.Enclose(run.m_visRect);
    fontSize = run.m_vSize;
    ++runs;
  }

  zqRect area;
  OneDSet parts;  ///< across the row: a note has two
  float fontSize = 0;
  int32_t runs = 0;
};

/// Takes the line's first stretch of runs that are less than half as large as their row.
bool CanBeWarichu(const zqLineMatrix& matrix, const zqRubyLine& row, zqTextLine& line, Candidate& note) {
  for (const zqTextRun* run : zqRunsOf(line)) {
    if (2 * matrix.Thickness(run->m_visRect) < row.size && 2 * run->m_vSize < row.maxFontSize + 1) {
      note.Add(matrix, *run);
    } else if (note.runs > 0) {
      break;
    }
  }
  return note.runs > 0;
}

/// Takes the runs of the note's size that a line begins with; true when that is all of it.
bool FindOtherPartWarichu(const zqLineMatrix& matrix, const zqRubyLine& row, zqTextLine& line,
                          Candidate& note) {
  const std::vector<zqTextRun*> runs = zqRunsOf(line);
  for (const zqTextRun* run : runs) {
    if (3 * matrix.Thickness(run->m_visRect) >= 2 * int64_t{row.size} || run->m_vSize != note.fontSize)
      return false;
    note.Add(matrix, *run);
  }
  return !runs.empty();
}

/// Answers the font size of the last note of the row, 0 without one.
float FindInRow(const zqLineMatrix& matrix, const zqRubyLine& row, std::vector<zqRect>& areas) {
  float fontSize = 0;
  for (size_t i = 0; i < row.lines.size(); ++i) {
    Candidate note;
    if (!CanBeWarichu(matrix, row, *row.lines[i], note)) continue;
    const int32_t ownRuns = note.runs;
    size_t end = i + 1;
    while (end < row.lines.size() && FindOtherPartWarichu(matrix, row, *row.lines[end], note)) ++end;
    if (note.parts.Count() == 2) {
      areas.push_back(note.area);
      fontSize = note.fontSize;
    }
    if (note.runs > ownRuns) i = end;
  }
  return fontSize;
}

std::vector<zqRect> FindWarichu(const zqLineMatrix& matrix) {
  std::vector<zqRect> areas;
  float lastSize = 0;
  for (size_t i = 0; i < matrix.rows.size(); ++i) {
    const zqRubyLine& row = matrix.rows[i];
    if (lastSize == 0 || lastSize != row.maxFontSize || i + 1 == matrix.rows.size()) {
      lastSize = FindInRow(matrix, row, areas);
      continue;
    }
    // Where a note fills a whole line, no large letters hold its halves together, and each is a row.
    zqRect& area = areas.emplace_back();
    for (const size_t half : {i, i + 1}) {
      for (const zqTextLine* line : matrix.rows[half].lines) area.Enclose(line->m_visRect);
    }
    lastSize = 0;
    ++i;
  }
  return areas;
}

// --- Cutting a note and its brackets out of their row

/// lead becomes what stands last before the note, and text that of the row's lines up to the note's first.
/// False when no line reaches the note.
bool GetWarichuLeadingTLine(const zqLineMatrix& matrix, const zqRect& area, size_t row, zqTextLine*& lead,
                            zqTmpStr<wchar_t>& text) {
  const int64_t start = matrix.Along(area).start;
  for (zqTextLine* line : matrix.rows[row].lines) {
    line->AppendUnicodeString(text);
    if (!matrix.horizontal && area.Contains(line->m_visRect, 100)) continue;
    const zqSegm extent = matrix.Along(line->m_visRect);
    if (RectsOverlap(area, line->m_visRect) && extent.start < start && extent.end > start + kOverEdge) {
      lead = line;
      zqCutLine(*line, start, matrix.horizontal);
      return true;
    }
    if (extent.end > start + kBeyond) return true;
    lead = line;
  }
  return false;
}

/// What follows the note in its row; null when nothing does.
zqTextLine* GetWarichuFollowTLine(const zqLineMatrix& matrix, const zqRect& area, size_t row) {
  const int64_t end = matrix.Along(area).end;
  for (zqTextLine* line : matrix.rows[row].lines) {
    const zqSegm extent = matrix.Along(line->m_visRect);
    if (RectsOverlap(area, line->m_visRect) && extent.end > end + kOverEdge) {
      zqTextLine* rest = zqCutLine(*line, end, matrix.horizontal);
      return rest != nullptr ? rest : line;
    }
    if (extent.start >= end) return line;
  }
  return nullptr;
}

/// Whether the row after this one begins with that note.
bool IsConsecutiveWarichu(const zqLineMatrix& matrix, const zqRect& next, size_t row) {
  return row + 1 < matrix.rows.size() && !matrix.rows[row + 1].lines.empty() &&
         RectsOverlap(matrix.rows[row + 1].lines.front()->m_visRect, next);
}

uint32_t SerialOfFirstRun(const zqTextLine* line) {
  const zqCSO* run = line != nullptr ? line->FirstDescendentOfType(zqTypeTextRun) : nullptr;
  return run != nullptr ? run->m_serial : 0;
}

// These cut a bracket off the line next to a note, and answer the serial number of its run; 0 when there is
// none, or when it cannot be parted from other text.

uint32_t GetWarichuLeadingPuncTRun(const zqLineMatrix& matrix, zqTextLine* lead) {
  auto* run = static_cast<zqTextRun*>(lead != nullptr ? lead->LastDescendentOfType(zqTypeTextRun) : nullptr);
  int32_t last = run != nullptr ? run->m_unicode.length() - 1 : -1;
  while (last >= 0 && run->m_unicode[last] == L' ') --last;
  if (last < 0 || !IsOpeningBracket(run->m_unicode[last])) return 0;
  zqRect box;
  run->CalculateTextBBox(box, last, 1, false);
  const int64_t start = matrix.Along(box).start;
  const bool alone = matrix.Along(lead->m_visRect).start >= start - kBeyond;
  return box.IsValid() ? SerialOfFirstRun(alone ? lead : zqCutLine(*lead, start, matrix.horizontal)) : 0;
}

uint32_t GetWarichuFollowPuncTRun(const zqLineMatrix& matrix, zqTextLine* follow) {
  zqTextRun* run = follow != nullptr ? FirstRunOf(*follow) : nullptr;
  if (run == nullptr || !IsClosingBracket(run->m_unicode[0])) return 0;
  zqRect box;
  run->CalculateTextBBox(box, 0, 1, false);
  const int64_t end = matrix.Along(box).end;
  const bool alone = end + kBeyond >= matrix.Along(follow->m_visRect).end;
  return box.IsValid() && (alone || zqCutLine(*follow, end, matrix.horizontal) != nullptr)
             ? SerialOfFirstRun(follow)
             : 0;
}

/// Lists the runs of the lines within a note, and makes one line of them. A line from another row ends the
/// note, and then all lines stay as they are. False when runs cannot be moved.
bool GetWarichuTRuns(zqLineMatrix& matrix, const zqRect& area, size_t row, bool twoRows,
                     std::vector<uint32_t>& runs) {
  std::vector<zqTextLine*> lines;
  for (zqTextLine* line : zqLinesOf(matrix.region)) {
    if (!line->m_visRect.IsValid() || !area.Contains(line->m_visRect, 100)) continue;
    for (const zqTextRun* run : zqRunsOf(*line)) runs.push_back(run->m_serial);
    const auto leaves = [&](size_t i) { return i < matrix.rows.size() && matrix.rows[i].DelTxLine(line); };
    if (!lines.empty() && !leaves(row) && matrix.horizontal && !(twoRows && leaves(row + 1))) return true;
    lines.push_back(line);
  }
  if (lines.empty()) return true;

  zqTextLine& note = *lines.front();
  for (auto line = lines.begin() + 1; line != lines.end(); ++line) {
    for (zqTextRun* run : zqRunsOf(**line)) {
      if (!note.Append(run)) return false;
    }
    if ((*line)->NumKids(true) != 0) continue;
    for (zqRubyLine& other : matrix.rows) other.DelTxLine(*line);
    if (!zqCSO::Delete(*line, false)) return false;
  }
  note.CalculateBounds(false, zqDefaultShift);
  note.m_baseline = static_cast<float>(matrix.horizontal ? area.bottom : area.left);
  return true;
}

}  // namespace

bool zqFindRubyWarichu::CheckWarichu(zqLineMatrix& matrix, const OneDSet& bands) {
  matrix.CollectTLinesAlongSegs(bands);
  const std::vector<zqRect> areas = FindWarichu(matrix);
  if (areas.empty()) return true;
  zqList* keeper = CreateNewInfoList(zqWarichuKeeper);
  if (keeper == nullptr) return false;

  // Once a note has run on into another row, all later ones of the region are taken to do so.
  bool continues = false, twoRows = false, previousContinues = false;
  for (auto area = areas.begin(); area != areas.end(); ++area) {
    size_t row = 0;
    if (!matrix.GetTextRow(row, *area)) continue;
    zqTextLine* lead = nullptr;
    zqTmpStr<wchar_t> text;
    if (!GetWarichuLeadingTLine(matrix, *area, row, lead, text) && lead != nullptr) continue;
    if (matrix.horizontal && text.length() == 1) continue;

    zqTextLine* follow = GetWarichuFollowTLine(matrix, *area, row);
    if (follow == nullptr) {
      if (area + 1 != areas.end() && !IsConsecutiveWarichu(matrix, area[1], row)) {
        if (!previousContinues || !IsConsecutiveWarichu(matrix, area[1], row + 1)) continue;
        twoRows = true;
      }
      continues = true;
    }

    auto record = std::make_unique<zqRubyWarichuStruct>();
    record->openingRun = GetWarichuLeadingPuncTRun(matrix, lead);
    if (record->openingRun != 0 || previousContinues)
      record->closingRun = GetWarichuFollowPuncTRun(matrix, follow);
    if (record->openingRun != 0 && record->closingRun == 0 && !continues) continue;
    if (!GetWarichuTRuns(matrix, *area, row, twoRows, record->runs)) return false;
    if (!keeper->Append(0, nullptr, record.release(), zqOwned)) return SetError(zqStatusNoMemory);
    previousContinues = continues;
  }
  return true;
}
