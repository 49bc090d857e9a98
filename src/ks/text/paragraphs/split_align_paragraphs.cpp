#include "ks/text/paragraphs/split_align_paragraphs.h"

#include <algorithm>
#include <cstdlib>
#include <unordered_map>
#include <vector>

#include "foundation/list.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/tables/white_space/page_layout_info.h"
#include "ks/text/lines/hanging_number.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/ruby/ruby_records.h"
#include "model/obj_iter.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/session.h"

namespace {

struct Line {
  int32_t baseline;
  int32_t ruby;  ///< the room that small text above the line takes
  int32_t start, end, height;
  int32_t lastBlank;  ///< by which its end may miss the border
  zqTextLine* text;

  int32_t Centre() const { return zqClampCoord((int64_t{start} + end) / 2); }
};

/// Where a text goes on below its number, the lines beside that stand in by its room only.
void TakeOutRoomOfNumber(std::vector<Line>& lines) {
  if (lines.size() < 3 || !zqIsSetRoundNumber(*lines[0].text)) return;
  const auto below = std::find_if_not(lines.begin() + 1, lines.end(), [&](const Line& line) {
    return std::abs(int64_t{line.start} - lines[1].start) <= line.height / 3;
  });
  // One in a disc does not begin at the margin.
  if (below == lines.end() || below->start > int64_t{lines[0].start} + below->height / 3) return;
  for (auto line = lines.begin(); line != below; ++line) line->start = below->start;
}

/// A piece to be cut off the front of the paragraph.
struct Piece {
  int32_t lines = 0;
  uint16_t confidence = 0;
  zqAlign align = zqAlignNone;
  int32_t indent = 0;
  bool isItem = false;
  bool isRun = false;
};

/// Finds the first run of lines that are aligned alike, and with it the lines before that belong to none.
class RunFinder {
 public:
  RunFinder(const std::vector<Line>& lines, size_t first, zqSplitPgType type, bool single)
      : m_lines(lines), m_first(first), m_left(type != zqSplitByOther), m_single(single) {}

  /// labels tells the lines with a list label; null when labels do not matter.
  void Find(const std::vector<bool>* labels) {
    bool hasLabel = false;
    while (m_first + m_seen < m_lines.size()) {
      if (labels != nullptr) {
        const bool label = (*labels)[m_first + m_seen];
        if (label && (hasLabel || m_seen > 0)) {
          // The item ends here; or the text that comes before the first one.
          if (hasLabel) EndItem();
          break;
        }
        hasLabel |= label;
        if (!hasLabel) {
          ++m_seen;
          ++m_skipped;
          continue;
        }
      }
      ++m_seen;
      m_starts += At(-1).start;
      m_ends += At(-1).end;
      if (m_seen - m_skipped < 3 || Continues()) continue;
      if (m_seen - m_skipped > 3) {
        --m_seen;
        break;
      }
      m_starts -= At(0).start;
      m_ends -= At(0).end;
      ++m_skipped;
    }
    Finish(hasLabel);
  }

  Piece front, run;  ///< without lines where there is none

 private:
  /// A line of the window, counted from its begin, or from its end when below 0.
  const Line& At(int32_t i) const {
    return m_lines[m_first + (i < 0 ? m_seen : m_skipped) + static_cast<size_t>(i)];
  }
  /// From the line before, without the room for ruby between the two.
  int64_t Advance(int32_t i) const { return int64_t{At(i).baseline} - At(i).ruby - At(i - 1).baseline; }

  bool Continues();
  void EndItem() {
    m_align = zqAlignJustify;
    m_indent = m_seen - m_skipped > 1 ? At(-2).start - At(-1).start : 0;
  }
  void Finish(bool hasLabel);

  const std::vector<Line>& m_lines;
  size_t m_first;
  bool m_left, m_single;
  size_t m_seen = 0;                 // lines looked at
  size_t m_skipped = 0;              // of these, lines before the window
  int64_t m_starts = 0, m_ends = 0;  // sums over the window
  const Line* m_second = nullptr;    // of the first window; it stays when the window moves on
  int64_t m_advance = 0;             // to that line
  zqAlign m_align = zqAlignNone;
  int32_t m_indent = 0;
  bool m_sameStart = true, m_sameCentre = true, m_sameEnd = true, m_sameEndsBefore = true;
  bool m_firstCentre = true, m_firstEnd = true;
};

/// Whether the last line of the window, the third or a later one, is aligned like those before it.
bool RunFinder::Continues() {
  if (m_second == nullptr) {
    m_second = &At(1);
    m_advance = Advance(1);
  }
  const Line& line = At(-1);
  const int32_t tolerance = line.height / 5;
  // A raised letter or a formula moves the lines of a sentence apart. Where the wide distance is that between
  // entries, a line that stands closer and further in is the rest of one.
  const int64_t wider = Advance(-1) - m_advance, off = std::abs(wider);
  const bool hangs = m_left && wider < 0 && line.start > m_second->start + tolerance;
  const auto inSentence = [&] {
    return MayGoOnFromAbove(*line.text) && (!hangs || MayGoOnFromAbove(*m_second->text));
  };
  if (off >= tolerance && (2 * off >= line.height || !inSentence())) return false;

  const auto count = static_cast<int64_t>(m_seen - m_skipped);
  if (count == 3) m_indent = At(0).start - At(1).start;
  const int64_t start = (m_starts - m_indent) / count;
  const int64_t end = (m_ends - line.end) / (count - 1);
  const int64_t centre = (m_starts + m_ends) / (2 * count);
  const auto isNear = [tolerance](int64_t value, int64_t mean) {
    return std::abs(value - mean) <= tolerance;
  };
  const auto endsNear = [tolerance, end](const Line& l) {
    return std::abs(l.end - end) <= tolerance + l.lastBlank;
  };
  if (count == 3) {
    m_sameStart = m_sameCentre = m_sameEnd = m_sameEndsBefore = true;
    m_firstCentre = isNear(At(0).Centre(), centre);
    m_firstEnd = endsNear(At(0));
  }
  m_sameStart &= isNear(line.start, start);
  m_sameCentre &= isNear(line.Centre(), centre);
  m_sameEnd &= endsNear(line);
  m_sameEndsBefore &= endsNear(At(-2));

  const bool endsMeet = m_sameEndsBefore && m_firstEnd && !m_single;
  zqAlign align = zqAlignNone;
  if (m_left) {
    if (m_sameStart) align = endsMeet ? zqAlignJustify : zqAlignStart;
  } else if (m_sameCentre && m_firstCentre) {
    align = zqAlignCenter;
  } else if (m_sameEnd && endsMeet) {
    align = zqAlignEnd;
  }
  if (align == zqAlignNone) return false;
  if (m_align == zqAlignNone) m_align = align;
  if (m_align == zqAlignJustify && align == zqAlignStart) m_align = align;
  // Lines of one length are centred by chance.
  if (m_align == zqAlignCenter && align == zqAlignEnd) m_align = align;
  return align == m_align || align == zqAlignJustify;
}

void RunFinder::Finish(bool hasLabel) {
  constexpr int32_t kUnaligned = 55, kAligned = 85;  // confidence
  const size_t window = m_seen - m_skipped;
  const bool small = window <= 2 && !hasLabel;
  front.lines = static_cast<int32_t>(small ? m_seen : m_skipped);
  front.isItem = hasLabel && m_skipped > 0;
  front.confidence = front.isItem || m_align != zqAlignNone ? 100 : kUnaligned;
  if (small) return;
  run.lines = static_cast<int32_t>(window);
  run.isItem = hasLabel && m_skipped == 0;
  run.isRun = true;
  run.confidence = run.isItem ? 100 : kAligned;
  run.align = m_align;
  if (m_align == zqAlignJustify || m_align == zqAlignStart) run.indent = m_indent;
}

/// Whether a paragraph begins with the line: the one before ends early, or at least its sentence, and the
/// line stands further in than the text at edge.
bool BeginsParagraph(const std::vector<Line>& lines, size_t line, int32_t edge) {
  zqTextLine &before = *lines[line - 1].text, &first = *lines[line].text;
  return EndsEarly(before, first) ||
         (lines[line].start > edge + lines[line].height / 5 && EndsSentence(before));
}

/// Whether a line stands further in than the next one and begins with a sentence, behind the full stop of
/// another.
bool StandsInAsParagraph(const std::vector<Line>& lines, size_t line) {
  const Line &before = lines[line - 1], &first = lines[line], &next = lines[line + 1];
  return first.start > next.start + first.height / 5 && SentenceEndsBefore(*before.text, *first.text) &&
         EndsWithStop(View(WideTextOf(*before.text)));
}

/// Whether a sentence goes on with a line, or a remark in brackets, which may begin with a number. Those of a
/// formula are no remark.
bool GoesOnFromAbove(const std::vector<Line>& lines, size_t line) {
  zqTextLine &before = *lines[line - 1].text, &next = *lines[line].text;
  const zqTmpStr<wchar_t> text = Trimmed(WideTextOf(before)), nextText = WideTextOf(next);
  return SentenceGoesOn(before, next) ||
         (RemarkGoesOn(View(text), View(nextText)) && !(HasEquation(text) && HasEquation(nextText)));
}

/// Whether the text of an item may go on with a line further in: its sentence may, or the line above was
/// stretched and ends none, so that a name begins the next one.
bool ItemGoesOn(zqTextLine& line, zqTextLine& next) {
  return StandsBelow(line, next) && (MayGoOn(line, next) || (!EndsSentence(line) && IsJustified(line)));
}

/// Where a paragraph begins as the lines before it stand, with an indent say, their run takes its first lines
/// along. These go back to it, and what has no beginning of its own to the piece before.
std::vector<Piece> WithWholeSentences(const std::vector<Line>& lines, const std::vector<Piece>& pieces) {
  std::vector<Piece> whole;
  size_t begin = 0, end = 0;  // of the last piece
  for (Piece piece : pieces) {
    const size_t next = end + static_cast<size_t>(piece.lines);
    if (end > 0 && !piece.isItem && GoesOnFromAbove(lines, end)) {
      size_t first = end - 1;
      while (first > begin && !BeginsParagraph(lines, first, lines[end].start)) --first;
      piece.lines += static_cast<int32_t>(end - first);
      if (piece.isRun) piece.indent = lines[first].start - lines[first + 1].start;
      if (first > begin) {
        whole.back().lines -= static_cast<int32_t>(end - first);
      } else {
        piece.isItem = whole.back().isItem;
        if (!piece.isRun) {
          const int32_t count = piece.lines;
          piece = whole.back();
          piece.lines = count;
        }
        whole.pop_back();
      }
      end = first;
    }
    // An author may have broken the lines of an item anywhere. An entry of its own begins where the item
    // does.
    if (!piece.isItem && !whole.empty() && whole.back().isItem &&
        lines[end].start > lines[begin].start + lines[end].height / 5 &&
        ItemGoesOn(*lines[end - 1].text, *lines[end].text)) {
      whole.back().lines += piece.lines;
      end = next;
      continue;
    }
    whole.push_back(piece);
    begin = end;
    end = next;
  }
  return whole;
}

}  // namespace

zqSplitAlignParagraphs::zqSplitAlignParagraphs(uint32_t onMask, uint32_t exceptMask)
    : zqParagraphKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  SetProcessingOption(zqOptionNoParagraphRepair);
  m_changes[zqModifyCreated] = zqTypeParagraph;
}

bool zqSplitAlignParagraphs::Initialize(zqCSO* page) {
  m_region = nullptr;
  m_figures.clear();
  zqObjBag_It<zqCSO> lines(*page, zqTypeTextLine);
  while (zqCSO* line = lines++) line->SetTempLong(0);

  // Each loop over the layers has records of its own, and this is called for all of them.
  std::unordered_map<uint32_t, zqCSO*> runs;
  const uint32_t loop = zqProcessSession::GetOCIndex();
  for (uint32_t i = 0; zqProcessSession::SetOCIndex(i); ++i) {
    const zqList* rubies = FindKeeperList(*this, zqKeeperPage, zqRubyKeeper);
    if (rubies == nullptr) continue;
    if (runs.empty()) {
      zqObjBag_It<zqCSO> all(*page, zqTypeTextRun);
      while (zqCSO* run = all++) runs[run->m_serial] = run;
    }
    for (const zqListElement* e = rubies->Head(); e != nullptr; e = e->Next()) {
      const auto* ruby = static_cast<const zqRubyWarichuStruct*>(e->Private());
      if (ruby->rubyLine == nullptr) continue;
      for (const uint32_t serial : {ruby->firstBaseRun, ruby->lastBaseRun}) {
        const auto run = runs.find(serial);
        zqCSO* line = run != runs.end() ? run->second->GetMy(zqTypeTextLine) : nullptr;
        if (line != nullptr) line->SetTempLong(line->Block(&ruby->rubyLine->m_visRect) / 2);
      }
    }
  }
  zqProcessSession::SetOCIndex(loop);
  return true;
}

bool zqSplitAlignParagraphs::ShouldProcess(zqCSO* object) {
  if (object == nullptr) return true;
  const zqList* list = FindKeeperList(*this, zqKeeperPage, kPageLayoutKeeper);
  if (list == nullptr || list->Head() == nullptr) return true;
  const auto* page = static_cast<const zqPageLayoutInfo*>(list->Head()->Private());
  return !page->tocPage && !page->indexPage;
}

bool zqSplitAlignParagraphs::Split(zqParagraph* paragraph, zqSplitPgType type) {
  if (paragraph->m_horzAlign != zqAlignNone || paragraph->Type() != zqTextBody) return true;
  std::vector<Line> lines;
  std::vector<bool> labels;
  if (const zqCSO* region = paragraph->GetMy(zqTypeRegion); m_listLabelMode && region != m_region) {
    m_region = region;
    m_figures = FiguresAround(*paragraph);
  }
  zqObjBag_It<zqCSO> walk(*paragraph, zqTypeTextLine, zqTypeTextRun);
  while (zqCSO* object = walk++) {
    auto* line = static_cast<zqTextLine*>(object);
    const zqRect& r = line->m_visRect;
    const int32_t baseline = zqClampCoord(double{line->BaseLine(true)});
    const bool farEast = line->HasGlyphType(zqGlyphsFarEast);
    // Text from right to left that is set flush left has the last blank of a line before the border.
    const zqCSO* run =
        line->EffectiveWritingMode() == zqWriteRlTb ? line->FirstDescendentOfType(zqTypeTextRun) : nullptr;
    lines.push_back({baseline, line->TempLong(), paragraph->Start(&r), paragraph->End(&r),
                     farEast ? paragraph->Block(&r) : zqClampCoord(int64_t{baseline} - paragraph->Before(&r)),
                     run != nullptr ? static_cast<const zqTextRun*>(run)->m_spaceWidth : 0, line});
    if (type == zqSplitByList) labels.push_back(BeginsItem(*line) || HasDrawnBullet(line, m_figures));
  }

  TakeOutRoomOfNumber(lines);

  const bool single = IsSingleIndent(paragraph, paragraph->Start());
  const int32_t linesBefore = paragraph->m_firstLine;
  const auto numLines = static_cast<int32_t>(lines.size());
  std::vector<Piece> pieces;
  for (int32_t done = 0; done < numLines;) {
    RunFinder finder(lines, static_cast<size_t>(done), type, single);
    finder.Find(type == zqSplitByList ? &labels : nullptr);
    for (Piece piece : {finder.front, finder.run}) {
      if (piece.lines == 0) continue;
      // Two lines are no run, but may be the last paragraph.
      const auto end = static_cast<size_t>(done + piece.lines);
      if (type == zqSplitByLeft && !piece.isRun && piece.lines > 2 && StandsInAsParagraph(lines, end - 2)) {
        piece.lines -= 2;
        pieces.push_back(piece);
        done += piece.lines;
        piece.lines = 2;
      }
      pieces.push_back(piece);
      done += piece.lines;
    }
  }

  int32_t done = 0;
  for (const Piece& piece : WithWholeSentences(lines, pieces)) {
    // The last piece is the paragraph itself, which is measured then.
    zqParagraph* made = CreateNewParagraph(paragraph, piece.lines, piece.confidence, false);
    if (made == nullptr) return false;
    made->SetHorzAlign(piece.align, true);
    made->m_firstLine = linesBefore + done;
    if (piece.isItem) {
      made->m_isListItem = true;
      made->SetType(zqTextListItem, true);
    }
    if (piece.isRun) made->SetIndent(static_cast<float>(piece.indent), true);
    done += piece.lines;
  }
  return true;
}

bool zqSplitListParagraphs::Process(zqCSO* paragraph) {
  return Split(static_cast<zqParagraph*>(paragraph), zqSplitByList);
}
bool zqSplitAlignLeftParagraphs::Process(zqCSO* paragraph) {
  return Split(static_cast<zqParagraph*>(paragraph), zqSplitByLeft);
}
bool zqSplitAlignOtherParagraphs::Process(zqCSO* paragraph) {
  return Split(static_cast<zqParagraph*>(paragraph), zqSplitByOther);
}
