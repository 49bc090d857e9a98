#include "ks/cleanup/finish/rows_to_write_on.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string_view>
#include <vector>

#include "ks/common/answers.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/words/gaps.h"
#include "model/text_run.h"

namespace {

/// Dots or strokes on one level.
struct WritingRow {
  zqRect place;
  int32_t level = 0;
  int32_t em = 0;
  bool isDrawn = false;
};

bool IsNear(int32_t a, int32_t b, int32_t reach) { return std::abs(a - b) <= reach; }

class WritingRows {
 public:
  explicit WritingRows(zqCSO& page) : m_fields(zqCollect(page, zqTypeAnnot)) {
    for (zqTextRun* run : zqRunsOf(page)) {
      constexpr std::string_view kSigns = "_. \x85\xB7";
      const std::string_view text = View(run->m_text);
      if (!run->IsVisible() || !IsUpright(*run) || ConsistsOf(text, " \xA0")) continue;
      if (ConsistsOf(text, kSigns))
        Add(*run);
      else
        m_words.push_back(run);
    }
    AddDrawn(page);
    constexpr int64_t kShortest = 4;  // em
    std::erase_if(m_rows, [this](const WritingRow& row) {
      return row.place.Width() < kShortest * row.em || HasWords(row) || HasField(row);
    });
  }

  void Tell() const {
    for (const WritingRow& row : m_rows) {
      if (ToNext(row, -1) != 0) continue;
      zqTextRun* const above = Nearest(row, -1);
      if (const int32_t next = ToNext(row, 1); next != 0) {
        // A line that is drawn right below words ends them.
        if (above != nullptr && (!row.isDrawn || 4 * (row.level - above->m_baseline.y) >= 3 * next))
          TellBehind(*above);
        continue;
      }
      // Two beside each other are to be signed, each by the one whose name stands below, not quite in its
      // middle.
      const std::vector<WritingRow> beside = Beside(row);
      zqTextRun* const name = beside.empty() || row.isDrawn ? nullptr : Nearest(row, 1);
      const auto reaches = [&](const WritingRow& other) {
        const int64_t shared = zqXProjOverlap(other.place, name->m_visRect);
        return 2 * shared >= zqXProjOverlap(row.place, name->m_visRect);
      };
      if (name != nullptr && std::ranges::none_of(beside, reaches)) TellBefore(*name, row);
    }
  }

 private:
  static constexpr int64_t kReach = 4;  // em, to the words and to the next row

  void Add(const zqTextRun& run) {
    const int32_t em = EmOf(run), level = run.m_baseline.y;
    if (!m_rows.empty() && IsNear(m_rows.back().level, level, em / 4) &&
        GapBetween(m_rows.back().place.XProj(), run.m_visRect.XProj()) <= em / 2)
      m_rows.back().place.Enclose(run.m_visRect);
    else
      m_rows.push_back({run.m_visRect, level, em});
  }

  /// Those of pictures are no rows, and an empty row of a table has its cells.
  void AddDrawn(zqCSO& page) {
    constexpr int32_t kEm = zqUnitsPerInch / 6;
    const std::vector<zqCSO*> others = zqCollect(page, zqTypeFigure | zqTypeTable);
    for (const zqRect& rule : zqFreeRules(page))
      if (std::ranges::none_of(others,
                               [&](const zqCSO* other) { return RectsOverlap(other->m_visRect, rule); }))
        m_rows.push_back({rule, rule.bottom, kEm, true});
  }

  /// Dots may lead on to them.
  bool HasWords(const WritingRow& row) const {
    return std::ranges::any_of(m_words, [&](const zqTextRun* run) {
      return IsNear(run->m_baseline.y, row.level, row.em / 2) &&
             GapBetween(run->m_visRect.XProj(), row.place.XProj()) <= kReach * row.em;
    });
  }

  /// A field tells by itself what it is.
  bool HasField(const WritingRow& row) const {
    const zqRect room(row.level - row.em, row.level, row.place.left, row.place.right);
    return std::ranges::any_of(m_fields,
                               [&](const zqCSO* field) { return RectsOverlap(field->m_visRect, room); });
  }

  /// How far something stands above a row (side -1) or below it; 0 when it is not within reach.
  static int32_t Distance(const WritingRow& row, int32_t level, int32_t side) {
    const int32_t distance = side * (level - row.level);
    return distance > row.em / 2 && distance <= kReach * row.em ? distance : 0;
  }

  zqTextRun* Nearest(const WritingRow& row, int32_t side) const {
    zqTextRun* nearest = nullptr;
    int32_t least = INT32_MAX;
    for (zqTextRun* run : m_words) {
      const int32_t distance = Distance(row, run->m_baseline.y, side);
      if (distance == 0 || distance >= least || !segm::Overlap(run->m_visRect.XProj(), row.place.XProj()))
        continue;
      least = distance;
      nearest = run;
    }
    return nearest;
  }

  /// How far the answer's next row stands above or below, with no words in between; 0 for none.
  int32_t ToNext(const WritingRow& row, int32_t side) const {
    const zqTextRun* const words = Nearest(row, side);
    int32_t least = words != nullptr ? side * (words->m_baseline.y - row.level) : INT32_MAX;
    bool isFound = false;
    for (const WritingRow& next : m_rows) {
      const int32_t distance = Distance(row, next.level, side);
      if (distance == 0 || distance >= least || next.isDrawn != row.isDrawn ||
          !IsNear(next.place.left, row.place.left, row.em / 2) ||
          !IsNear(next.place.right, row.place.right, 2 * row.em))
        continue;
      least = distance;
      isFound = true;
    }
    return isFound ? least : 0;
  }

  std::vector<WritingRow> Beside(const WritingRow& row) const {
    std::vector<WritingRow> beside;
    std::ranges::copy_if(m_rows, std::back_inserter(beside), [&](const WritingRow& other) {
      return &other != &row && IsNear(other.level, row.level, row.em / 4);
    });
    return beside;
  }

  /// The words of a run's line in its paragraph or cell, as they are read.
  static std::vector<zqTextRun*> LineWith(zqTextRun& word) {
    zqCSO* const block = word.GetMy(zqTypeParagraph | zqTypeTableCell);
    if (block == nullptr || word.GetMy(zqTypeArtifact) != nullptr) return {};
    std::vector<zqTextRun*> line = zqRunsOf(*block, zqTypeArtifact);
    std::erase_if(line, [&](const zqTextRun* run) {
      return !IsNear(run->m_baseline.y, word.m_baseline.y, EmOf(word) / 4) || run->m_contentChars == 0;
    });
    // Letters from the right stand as they were drawn.
    const bool isFromRight =
        std::ranges::any_of(line, [](zqTextRun* run) { return run->HasGlyphType(zqGlyphRightToLeft); });
    return isFromRight ? std::vector<zqTextRun*>() : line;
  }

  static void TellBehind(zqTextRun& word) {
    const std::vector<zqTextRun*> line = LineWith(word);
    if (!line.empty() && !EndsWithLineToFillIn(View(Trimmed(line.back()->m_unicode))))
      line.back()->AddGap(false);
  }
  /// Both names may be one paragraph.
  static void TellBefore(zqTextRun& name, const WritingRow& row) {
    const std::vector<zqTextRun*> line = LineWith(name);
    const auto first = std::ranges::find_if(
        line, [&](const zqTextRun* run) { return segm::Overlap(run->m_visRect.XProj(), row.place.XProj()); });
    if (first != line.end()) (*first)->AddGap(true);
  }

  std::vector<zqCSO*> m_fields;
  std::vector<zqTextRun*> m_words;
  std::vector<WritingRow> m_rows;
};

}  // namespace

void zqTellRowsToWriteOn(zqCSO& page) { WritingRows(page).Tell(); }
