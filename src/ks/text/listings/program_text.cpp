#include "ks/text/listings/program_text.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <span>
#include <string>
#include <string_view>

#include "engine/ks.h"
#include "foundation/letter_case.h"
#include "foundation/rect_index.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/container.h"
#include "model/graphic.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// With these begin remarks, and what is typed at a prompt.
constexpr std::wstring_view kRemarks = L"%>#/";
/// A typed font may lack them. Commas are not among them: they stand between the pages of an index of
/// commands.
constexpr std::wstring_view kBorrowed = L"{}\\<>|'\"`\u2018\u2019";

bool IsFigures(std::wstring_view text) {
  return std::ranges::any_of(text, IsPlainDigit) &&
         std::ranges::all_of(text, [](wchar_t c) { return IsWideBlank(c) || IsPlainDigit(c); });
}

/// The number that a text of figures tells, as far as that matters for the lines of a program.
int64_t ValueOf(std::wstring_view figures) {
  constexpr int64_t kMost = 1'000'000'000;
  int64_t value = 0;
  for (const wchar_t c : figures)
    if (IsPlainDigit(c)) value = std::min(10 * value + (c - L'0'), kMost);
  return value;
}

/// "$ 7.50"
bool IsPrice(std::wstring_view text) {
  constexpr std::wstring_view kCurrency = L"$ ";
  text.remove_prefix(std::min(text.find_first_not_of(L' '), text.size()));
  const size_t amount = text.find_first_not_of(kCurrency);
  return text.starts_with(kCurrency) && amount != text.npos && IsPlainDigit(text[amount]);
}

/// "$ ls" or "R> plot(x)": what is typed behind the sign of a program that waits for it. "> 18" is a
/// condition.
bool IsAtPrompt(std::wstring_view text) {
  constexpr size_t kLongest = 10;  // letters of the name before the sign
  text.remove_prefix(std::min(text.find_first_not_of(L' '), text.size()));
  const size_t blank = text.find(L' '), command = text.find_first_not_of(L' ', blank);
  if (blank == text.npos || command == text.npos || IsPlainDigit(text[command])) return false;
  const std::wstring_view prompt = text.substr(0, blank);
  const size_t name = std::ranges::find_if_not(prompt, IsLetter) - prompt.begin();
  return prompt == L"$" || (name <= kLongest && prompt.substr(name) == L">");
}

bool IsArrows(std::wstring_view text) {
  const auto isArrow = [](wchar_t c) { return (c >= 0x2190 && c <= 0x21FF) || (c >= 0x2900 && c <= 0x297F); };
  return std::ranges::any_of(text, isArrow) &&
         std::ranges::none_of(text, [](wchar_t c) { return IsLetter(c) || IsPlainDigit(c); });
}

/// A text line, or the part of one between wide gaps.
struct Piece {
  explicit Piece(zqTextLine& line);
  /// Comments may have letters of their own, and line numbers always do.
  bool IsTyped() const { return !isMixed && typed > 4 * written; }
  bool IsNumber() const { return written == 0 && IsFigures(text); }
  /// Also a brace alone, as in the last line of many a program, which may come from a font of formulas.
  bool MayBeTyped() const {
    const size_t sign = text.find_first_not_of(L' ');
    return IsTyped() || (written == 0 && sign != text.npos && IsOneOf(text[sign], L"{}") &&
                         text.find_first_not_of(L' ', sign + 1) == text.npos);
  }
  /// How far the baselines of one line may differ, as an index hangs lower, and so may letters of another
  /// font.
  int32_t Leeway() const { return size / 3; }
  bool SharesLine(const Piece& other) const { return std::abs(other.baseline - baseline) <= Leeway(); }
  bool StandsBefore(const Piece& next) const {
    return rect.right <= next.rect.left && (SharesLine(next) || next.SharesLine(*this));
  }
  bool StandsBelow(const Piece& other) const { return baseline > other.baseline && !SharesLine(other); }

  const zqCSO* line;
  zqRect rect;
  int32_t baseline;
  int32_t size = 0;
  int64_t typed = 0, written = 0;  ///< letters of one width, and others that are no figures or borrowed
  std::vector<int32_t> starts;     ///< of the typed words behind others
  std::wstring text;
  uint32_t serial;
  int64_t painted = 0;   ///< its place in the order of the page's content
  bool isMixed = false;  ///< of a line that has other letters as well
  bool isName = false;   ///< in the margin, painted right after the text that it stands before
  bool isBreak = false;  ///< an arrow at the end of a line that was too long and goes on below
  bool isInBlock = false;
  bool isBehindTyped = false;     ///< painted in one go with the typed text before it in its line
  const Piece* number = nullptr;  ///< of its line, if that is a text of its own
  bool isNumbered;                ///< the number of the line stands before it, and lies in its rectangle
  bool isNote;                    ///< a footnote may begin with an address, and stand right below an answer
};

Piece::Piece(zqTextLine& line)
    : line(&line),
      rect(line.m_visRect),
      baseline(zqClampCoord(double{line.BaseLine(true)})),
      serial(line.m_serial),
      isNumbered(LineNumberIn(line) != nullptr),
      isNote(zqKS::BeginsWithNoteMark(line)) {
  for (zqTextRun* run : zqRunsOf(line)) {
    const std::wstring_view own = View(run->m_unicode);
    const bool isTyped = IsTypedRun(*run);
    (isTyped ? typed : written) += std::ranges::count_if(own, [&](wchar_t c) {
      return !IsWideBlank(c) && (isTyped || !(IsPlainDigit(c) || IsOneOf(c, kBorrowed)));
    });
    if (isTyped && written > 0) starts.push_back(run->m_visRect.left);
    size = std::max(size, EmOf(*run));
    text.append(own).push_back(L' ');
  }
}

/// How much of a text are signs that sentences, addresses and figures do without.
struct Signs {
  void Read(std::wstring_view text);
  bool AreOfProgram() const {
    constexpr int64_t kLeastShare = 3;  // percent; of typed sentences it is one at most
    return 100 * signs >= kLeastShare * all && 10 * letters > all;
  }
  int64_t signs = 0, letters = 0, all = 0;
  int64_t prompts = 0, prices = 0;
  /// Above prices, "$ Fee" is the head of their column.
  bool AreAtPrompt() const { return prompts > prices; }
};

void Signs::Read(std::wstring_view text) {
  constexpr std::wstring_view kSigns = L"{}[]<>=\\#*_|~^+";
  const bool isAddress = text.find(L"//") != text.npos && text.find(L"//") > 0;
  wchar_t last = 0, before = 0;  // the last one may be a blank
  int64_t own = 0;
  for (const wchar_t c : text) {
    const bool isCall = IsLetter(std::exchange(before, c)) && c == L'(';
    if (IsWideBlank(c)) continue;
    ++all;
    letters += IsLetter(c);
    // A row of one sign is a line to write on, or a rule.
    own += isCall || (IsOneOf(c, kSigns) && c != last) || (last == 0 && IsOneOf(c, kRemarks));
    last = c;
  }
  own += last == L';';
  prompts += IsAtPrompt(text), prices += IsPrice(text);
  if (!isAddress) signs += own;
}

/// The tints of a page, those of one colour that touch each other as one: most listings get a tint for each
/// line. Large ones were set aside as the ground of the page.
std::vector<zqRect> TintsOf(zqCSO& page) {
  constexpr uint8_t kPaper = 250;       // gray
  constexpr int32_t kJoint = 5;         // units
  constexpr size_t kMostPieces = 1000;  // more are a drawing
  std::vector<std::pair<zqRect, zqColor>> tints;
  const auto add = [&](std::pair<zqRect, zqColor> tint) {
    const auto touches = [&](const std::pair<zqRect, zqColor>& other) {
      return other.second == tint.second && RectsOverlap(Inflated(other.first, kJoint), tint.first);
    };
    for (auto found = tints.begin(); (found = std::ranges::find_if(tints, touches)) != tints.end();) {
      tint.first.Enclose(found->first);
      tints.erase(found);
    }
    tints.push_back(tint);
  };
  const std::vector<zqGraphic*> pieces = zqCollect<zqGraphic>(page, zqAnyPath, zqAnyDiagram);
  if (pieces.size() > kMostPieces) return {};
  for (const zqGraphic* piece : pieces) {
    const bool isLine = piece->IsOfType(zqTypeHorizontalLine);  // a flat tint is one, too
    if ((isLine || piece->m_filled) && !piece->IsWhite(kPaper, false))
      add({piece->m_visRect, isLine ? piece->m_strokeColor : piece->m_fillColor});
  }
  std::vector<zqRect> places;
  for (const auto& [place, colour] : tints) places.push_back(place);
  return places;
}

/// Typed lines below each other with nothing else between, or all that stand on a tint of their own.
struct Block {
  void Add(const Piece& piece) {
    isNumbered |= piece.isNumbered;
    pieces.push_back(&piece);
    rect.Enclose(piece.rect);
  }
  /// The pieces of each line. They come from the top down.
  std::vector<std::span<const Piece* const>> Rows() const {
    std::vector<std::span<const Piece* const>> rows;
    for (auto next = pieces.begin(); next != pieces.end();) {
      const auto first = next;
      next = std::find_if(first, pieces.end(),
                          [&](const Piece* piece) { return !(*first)->SharesLine(*piece); });
      rows.emplace_back(first, next);
    }
    return rows;
  }
  std::vector<const Piece*> pieces;
  zqRect rect;
  bool isNumbered = false;
  bool isOnTint = false;
  bool isAtPrompt = false;  ///< it begins so, and may hold anything that a program has answered
  bool isCounted = false;   ///< a program by the numbers of its lines and what these end with
};

/// The numbers of lines below each other.
struct Numbers {
  std::vector<const Piece*> pieces;
  int64_t step = 0;  ///< from one to the next: each line may have one, or each fifth
  int32_t down = 0;  ///< from the first to the second
};

class Page {
 public:
  Page(zqCSO& page, const std::vector<zqRect>& headsAndFeet, bool beginsWithAnswer)
      : m_beginsWithAnswer(beginsWithAnswer) {
    constexpr int32_t kMostlyInside = 50;  // percent
    const auto runs = [&](const zqTextLine* line) {
      return std::ranges::any_of(
          headsAndFeet, [&](const zqRect& band) { return band.Contains(line->m_visRect, kMostlyInside); });
    };
    for (zqTextLine* line : zqLinesOf(page, zqBesideText)) {
      if (IsUpright(*line) && line->m_visRect.IsValid() && !runs(line)) m_pieces.emplace_back(*line);
    }
    std::ranges::stable_sort(m_pieces, {}, &Piece::serial);
    for (size_t i = 0; i < m_pieces.size(); ++i) m_pieces[i].painted = static_cast<int64_t>(i);
    FindMixedLines();
    std::ranges::stable_sort(m_pieces, {}, &Piece::baseline);
    for (size_t i = 0; i < m_pieces.size(); ++i) m_places.Add(static_cast<int32_t>(i), m_pieces[i].rect);
    TakeNumbersAndBreaks();
    for (const Piece& piece : m_pieces) m_typed += piece.typed, m_written += piece.written;
    FindTintedBlocks(page);
    FindCountedBlocks();
  }

  std::vector<Block> FindBlocks() const {
    std::vector<Block> blocks = m_found;
    for (const Piece& piece : m_pieces) {
      if (!piece.MayBeTyped() || piece.isInBlock) continue;
      // The lines that it stands below, or goes on with, come before others beside it.
      auto home = blocks.rend();
      for (const bool isBelow : {true, false}) {
        if (home != blocks.rend()) break;
        home = std::find_if(blocks.rbegin(), blocks.rend(), [&](const Block& block) {
          const Piece& last = *block.pieces.back();
          const bool isNext = piece.painted == last.painted + 1 && !last.isName;
          return !block.isOnTint && !block.isCounted && GoesOn(block, piece) &&
                 (segm::Overlap(block.rect.XProj(), piece.rect.XProj()) || isNext) == isBelow;
        });
      }
      const bool isNew = home == blocks.rend();
      if (isNew && !piece.IsTyped()) continue;
      Block& block = isNew ? blocks.emplace_back() : *home;
      block.isAtPrompt |= isNew && IsSession(piece);
      block.Add(piece);
    }
    return blocks;
  }

  /// Whether what was typed at a prompt, or answered there, is the last text of the page.
  bool EndsWithAnswer(const std::vector<Block>& blocks) const {
    return std::ranges::any_of(blocks, [&](const Block& block) {
      return block.isAtPrompt && block.pieces.back() == &m_pieces.back();
    });
  }

  /// Whether a few lines are the end of a paragraph, such as a long address, or go on below the first of
  /// several typed words behind "Other names:". To a program leads a colon, but not that of "http:", a space,
  /// or an indent.
  bool IsRestOfParagraph(const Block& block) const {
    const Piece& first = *block.pieces.front();
    const int32_t line = 14 * first.size / 10;
    const auto leadsToAddress = [](const std::wstring& text) {
      return text.ends_with(L"http") || text.ends_with(L"https");
    };
    return std::ranges::any_of(
        m_places.Near({first.baseline - line, first.baseline, block.rect.left, block.rect.right}),
        [&](int32_t i) {
          const Piece& above = m_pieces[static_cast<size_t>(i)];
          const size_t last = above.text.find_last_not_of(L' ');
          const auto isAbove = [&](int32_t left) { return std::abs(left - first.rect.left) < line / 3; };
          return !above.IsTyped() && above.baseline < first.baseline - line / 3 &&
                 above.baseline >= first.baseline - line &&
                 (isAbove(above.rect.left) || std::ranges::any_of(above.starts, isAbove)) &&
                 last != above.text.npos &&
                 (above.text[last] != L':' || leadsToAddress(above.text.substr(0, last)));
        });
  }

  /// Whether a typed sentence runs into the block. Where typed text is spaced widely, each line of it is a
  /// block, and many an item of a list ends as a statement does.
  bool IsRestOfSentence(const Block& block) const {
    constexpr int32_t kWidestSpacing = 4;  // type sizes
    const Piece& first = *block.pieces.front();
    const Piece* above = nullptr;
    for (int32_t i : m_places.Near({first.baseline - kWidestSpacing * first.size, first.baseline,
                                    block.rect.left, block.rect.right})) {
      const Piece& other = m_pieces[static_cast<size_t>(i)];
      if (first.StandsBelow(other) && (above == nullptr || other.baseline > above->baseline)) above = &other;
    }
    return above != nullptr && above->IsTyped() &&
           (GoesOnWithSmallLetter(above->text, first.text) || RemarkGoesOn(above->text, first.text));
  }

  /// Whether words right above stand over columns of the block, or a command and what explains it: then it is
  /// a part of a table of commands. The lines of a program have one title at most.
  bool HasHeads(const Block& block) const {
    constexpr ptrdiff_t kFewestHeads = 2;
    const Piece& first = *block.pieces.front();
    const int32_t reach = 2 * first.size;  // there may be a rule between
    ptrdiff_t heads = 0, written = 0;
    for (int32_t i :
         m_places.Near({first.baseline - reach, first.baseline, block.rect.left, block.rect.right})) {
      const Piece& above = m_pieces[static_cast<size_t>(i)];
      const bool isWritten = above.written > above.typed;
      if ((!isWritten && !above.isMixed) || !first.StandsBelow(above) ||
          above.baseline < first.baseline - reach || !StandsOverColumn(above, block.pieces))
        continue;
      ++heads;
      written += isWritten;
    }
    return heads >= kFewestHeads && written > 0;
  }

  /// Where a block ends with the remarks behind its longest lines.
  zqRect WithRemarks(const Block& block) const {
    constexpr int32_t kWidestGap = 12;  // type sizes
    zqRect all = block.rect;
    for (const Piece* row : block.pieces) {
      const zqRect& place = row->rect;
      for (int32_t i :
           m_places.Near({place.top, place.bottom, place.right, place.right + kWidestGap * row->size})) {
        const Piece& remark = m_pieces[static_cast<size_t>(i)];
        if (remark.painted == row->painted + 1 && !remark.IsTyped() && IsRemark(remark) &&
            row->SharesLine(remark))
          all.Enclose(remark.rect);
      }
    }
    return all;
  }

  /// Whether the heads are typed as well, and a blank line parts them from their rows. What a program has
  /// answered has none there.
  static bool HasTypedHeads(const Block& block) {
    constexpr size_t kFewestHeads = 3, kFewestRows = 3;  // with that of the heads
    const std::vector<std::span<const Piece* const>> rows = block.Rows();
    if (rows.size() < kFewestRows || rows[0].size() < kFewestHeads) return false;
    const auto baseline = [&](size_t row) { return rows[row].front()->baseline; };
    return 2 * (baseline(1) - baseline(0)) > 3 * (baseline(2) - baseline(1)) &&
           std::ranges::all_of(rows[0], [&](const Piece* head) {
             return StandsOverColumn(*head, std::span(block.pieces).subspan(rows[0].size()));
           });
  }

  /// Words between the rows would end a listing, so they stand beside its shorter lines, with all that does.
  std::vector<const zqCSO*> NotesIn(const Block& block) const {
    std::vector<const zqCSO*> notes;
    ptrdiff_t between = 0;
    for (int32_t i : m_places.Near(block.rect)) {
      const Piece& piece = m_pieces[static_cast<size_t>(i)];
      if (piece.MayBeTyped() || piece.IsNumber() || piece.isBreak || IsRemark(piece)) continue;
      notes.push_back(piece.line);
      between += std::ranges::none_of(block.pieces, [&](const Piece* row) { return piece.SharesLine(*row); });
    }
    return between > 1 && !block.isOnTint && !block.isCounted ? notes : std::vector<const zqCSO*>();
  }

 private:
  static bool StandsOverColumn(const Piece& head, std::span<const Piece* const> pieces) {
    constexpr ptrdiff_t kFewestRows = 2;
    return std::ranges::count_if(pieces, [&](const Piece* piece) {
             return std::abs(piece->rect.left - head.rect.left) <= head.size / 10;
           }) >= kFewestRows;
  }

  /// Whether the typed lines from here on are what somebody has told a program, and it has answered. Where
  /// hardly anything is written otherwise, the next sentences are typed, too.
  bool IsSession(const Piece& first) const {
    constexpr int64_t kLeastWritten = 10;  // percent
    return (m_beginsWithAnswer && &first == &m_pieces.front()) ||
           (100 * m_written >= kLeastWritten * m_typed && IsAtPrompt(first.text));
  }

  /// Where sentences are not typed, typed lines on a tint that holds nothing else are to stay as they were
  /// typed: what a program has answered is full of columns, and has few signs.
  void FindTintedBlocks(zqCSO& page) {
    std::vector<Block> blocks;
    int64_t typed = m_typed, written = m_written;  // outside
    for (const zqRect& tint : TintsOf(page)) {
      constexpr int32_t kMostlyInside = 50;  // percent; numbers of lines may stand before it
      Block block;
      int64_t typedHere = 0, writtenHere = 0;
      for (int32_t i : m_places.Near(tint)) {
        const Piece& piece = m_pieces[static_cast<size_t>(i)];
        if (!tint.Contains(piece.rect, kMostlyInside)) continue;
        typedHere += piece.typed, writtenHere += piece.written;
        if (piece.MayBeTyped()) block.Add(piece);  // a caption may end it
      }
      if (block.pieces.empty() || typedHere <= 4 * writtenHere) continue;
      const Piece &first = *block.pieces.front(), &last = *block.pieces.back();
      if (first.SharesLine(last)) continue;
      typed -= typedHere, written -= writtenHere;
      if (HoldsColumns(block)) continue;
      block.isOnTint = true;
      if (writtenHere == 0) block.rect.Enclose(tint);
      blocks.push_back(std::move(block));
    }
    if (written <= typed) return;
    Keep(std::move(blocks));
  }

  /// Whether several programs stand side by side on a tint: each begins higher than the one painted before it
  /// has ended, and wholly beside that.
  static bool HoldsColumns(const Block& block) {
    std::vector<const Piece*> painted = block.pieces;
    std::ranges::sort(painted, {}, &Piece::painted);
    zqRect before = painted.front()->rect;
    for (size_t i = 1; i < painted.size(); ++i) {
      if (painted[i - 1]->StandsBelow(*painted[i]) && painted[i]->rect.left > before.right) return true;
      before.Enclose(painted[i]->rect);
    }
    return false;
  }

  void Keep(std::vector<Block> blocks) {
    for (Block& block : blocks) {
      for (const Piece* piece : block.pieces) m_pieces[piece - m_pieces.data()].isInBlock = true;
      m_found.push_back(std::move(block));
    }
  }

  /// A program may be set in letters of different widths. Then the numbers of its lines tell where it is, and
  /// what these begin and end with tells that it is one.
  void FindCountedBlocks() {
    std::vector<Block> blocks;
    std::vector<bool> isTaken(m_pieces.size());
    for (size_t i = 0; i < m_pieces.size(); ++i) {
      if (isTaken[i] || !m_pieces[i].IsNumber() || m_pieces[i].isInBlock) continue;
      const Numbers numbers = CountFrom(i);
      for (const Piece* number : numbers.pieces) isTaken[number - m_pieces.data()] = true;
      if (!CountLines(numbers)) continue;
      Block block = LinesBehind(numbers);
      int64_t typed = 0, written = 0;
      for (const Piece* piece : block.pieces) typed += piece->typed, written += piece->written;
      if (written > typed && HoldsStatements(block, numbers.step * std::ssize(numbers.pieces)))
        blocks.push_back(std::move(block));
    }
    Keep(std::move(blocks));
  }

  /// The numbers that count on below one, at the same edge and in equal steps.
  Numbers CountFrom(size_t first) const {
    constexpr int64_t kWidestStep = 10;
    constexpr int32_t kMostLines = 4;      // that a long one may take
    constexpr int64_t kWidestLeading = 3;  // sizes of the numbers, which may be tiny
    const int32_t sameEdge = m_pieces[first].size / 4;
    Numbers numbers{{&m_pieces[first]}};
    for (size_t i = first + 1; i < m_pieces.size(); ++i) {
      const Piece &last = *numbers.pieces.back(), &piece = m_pieces[i];
      const int32_t below = piece.baseline - last.baseline;
      const bool isSecond = numbers.step == 0;
      if (below > (isSecond ? kWidestLeading * kWidestStep * last.size : kMostLines * numbers.down)) break;
      if (!piece.IsNumber() || last.SharesLine(piece) ||
          std::abs(piece.rect.right - last.rect.right) > sameEdge)
        continue;
      const int64_t by = ValueOf(piece.text) - ValueOf(last.text);
      if (by <= 0 || by > kWidestStep || (!isSecond && by != numbers.step)) break;
      // Those of chapters stand farther apart, and those of pages in an index closer than the lines they
      // count.
      if (isSecond && (below > kWidestLeading * by * last.size || below < by * last.size)) break;
      if (isSecond) numbers.step = by, numbers.down = below;
      numbers.pieces.push_back(&piece);
    }
    return numbers;
  }

  /// Whether numbers may be those of lines. Few of these are so long that they go on in the next one, unlike
  /// footnotes, which may hold addresses that read like a program.
  static bool CountLines(const Numbers& numbers) {
    constexpr size_t kFewest = 3;
    if (numbers.pieces.size() < kFewest) return false;
    std::vector<int32_t> steps;
    for (size_t i = 1; i < numbers.pieces.size(); ++i)
      steps.push_back(numbers.pieces[i]->baseline - numbers.pieces[i - 1]->baseline);
    const int32_t least = *std::ranges::min_element(steps);
    return 4 * std::ranges::count_if(steps, [&](int32_t step) { return 2 * step > 3 * least; }) <=
           std::ssize(steps);
  }

  /// All that stands behind the numbers, up to the next column of the page, and the last lines where not each
  /// has a number.
  Block LinesBehind(const Numbers& numbers) const {
    constexpr int32_t kGutter = 2;  // type sizes
    const Piece &first = *numbers.pieces.front(), &last = *numbers.pieces.back();
    const int64_t down = numbers.down;
    const int32_t near = first.Leeway();
    std::vector<const Piece*> behind;
    int32_t foot = last.baseline;
    const auto start = std::ranges::lower_bound(m_pieces, first.baseline - near, {}, &Piece::baseline);
    for (const Piece& piece : std::span(start, m_pieces.end())) {
      if (piece.baseline > last.baseline + down) break;
      if ((piece.rect.left < first.rect.right && !piece.isNumbered) || piece.isInBlock) continue;
      const bool isNext = std::abs(foot + down / numbers.step - piece.baseline) <= near;
      if (isNext && piece.baseline < last.baseline + down - near) foot = piece.baseline;
      if (piece.baseline <= foot + near) behind.push_back(&piece);
    }
    std::ranges::stable_sort(behind, {}, [](const Piece* piece) { return piece->rect.left; });
    std::vector<const Piece*> lines = numbers.pieces;
    int32_t end = first.rect.right;
    for (const Piece* piece : behind) {
      if (lines.size() > numbers.pieces.size() && piece->rect.left > end + kGutter * first.size) break;
      end = std::max(end, piece->rect.right);
      lines.push_back(piece);
    }
    std::ranges::stable_sort(lines, {}, &Piece::baseline);
    Block block;
    block.isCounted = true;
    for (const Piece* piece : lines) block.Add(*piece);
    block.isNumbered = true;
    return block;
  }

  /// Whether many rows of a block begin or end as the lines of a program do. The items of a list may end in
  /// semicolons, too, the rows of a table in "12 %", and addresses in strokes or brackets. What is typed
  /// among other letters, as the name of a command in contents, tells nothing of these, nor do signs without
  /// words, which have a column of their own. There are few more rows than the lines that were counted.
  static bool HoldsStatements(const Block& block, int64_t counted) {
    constexpr std::wstring_view kFirst = L"{}<\\#/%", kLast = L"{}>/%";
    constexpr int64_t kFewest = 2, kFewestLetters = 2;  // of a row
    int64_t rows = 0, marked = 0, ended = 0, letters = 0;
    for (const std::span<const Piece* const> pieces : block.Rows()) {
      std::vector<const Piece*> row(pieces.begin(), pieces.end());
      std::ranges::sort(row, {}, [](const Piece* piece) { return piece->rect.left; });
      std::wstring text;
      for (const Piece* piece : row)
        if (piece != row.front() || !piece->IsNumber()) text += piece->text;
      std::erase_if(text, IsWideBlank);
      if (text.empty()) continue;
      ++rows;
      letters += std::ranges::count_if(text, IsLetter);
      if (std::ranges::any_of(row, [](const Piece* piece) { return piece->typed > 0; }) ||
          text.find(L"://") != text.npos)
        continue;
      const bool isShare = text.size() > 1 && text.back() == L'%' && IsPlainDigit(text[text.size() - 2]);
      if (IsOneOf(text.front(), kFirst) || (IsOneOf(text.back(), kLast) && !isShare))
        ++marked;
      else if (text.back() == L';')
        ++ended;
    }
    return marked >= kFewest && 10 * marked >= rows && 4 * (marked + ended) >= rows &&
           letters >= kFewestLetters * rows && 4 * rows <= 5 * counted;
  }

  /// A typed word at the beginning or end of a line is explained there, or belongs to its sentence. What was
  /// painted in one go is one line, also over a wide gap.
  void FindMixedLines() {
    const std::vector<Piece> painted = m_pieces;
    const auto goesOn = [&](size_t i) {
      return i + 1 < painted.size() && painted[i].StandsBefore(painted[i + 1]);
    };
    // Right behind the entries of an index stand their pages. The numbers of lines may stand there, too, but
    // in a column of their own, away from most lines.
    const auto hasNumberBehind = [&](size_t i) {
      return goesOn(i) && painted[i].IsTyped() && painted[i + 1].IsNumber() && !painted[i + 1].IsTyped();
    };
    const auto isNearNext = [&](size_t i) {
      constexpr int32_t kWidestGap = 2;  // type sizes
      return painted[i + 1].rect.left - painted[i].rect.right <= kWidestGap * painted[i].size;
    };
    std::map<int32_t, int32_t> nearer;  // how many more of those that end at one edge stand near than away
    for (size_t i = 0; i < painted.size(); ++i)
      if (hasNumberBehind(i)) nearer[painted[i + 1].rect.right] += isNearNext(i) ? 1 : -1;
    const auto hasPageBehind = [&](size_t i) {
      return hasNumberBehind(i) && isNearNext(i) && nearer[painted[i + 1].rect.right] > 0;
    };
    for (size_t i = 0; i < painted.size(); ++i) {
      m_pieces[i].isBreak = !painted[i].IsTyped() && IsArrows(painted[i].text) && !goesOn(i);
      m_pieces[i].isBehindTyped = i > 0 && painted[i - 1].IsTyped() && goesOn(i - 1);
      if (i == 0 || m_pieces[i].isBreak || !goesOn(i - 1)) continue;
      const Piece &before = painted[i - 1], &piece = painted[i];
      const bool isAlike = before.IsTyped() == piece.IsTyped() || before.IsNumber() || piece.IsNumber();
      if (!hasPageBehind(i - 1) && (isAlike || IsRemark(piece))) continue;
      m_pieces[i - 1].isMixed = m_pieces[i].isMixed = true;
    }
    // A name in the margin is painted with the line of the text that it stands before.
    for (size_t i = 1; i < painted.size(); ++i) {
      const Piece &text = painted[i - 1], &name = painted[i];
      m_pieces[i].isName = name.IsTyped() && !text.IsNumber() && name.StandsBefore(text);
      m_pieces[i].isMixed |= m_pieces[i].isName && !text.IsTyped();
    }
    // In a table of commands so are the typed words before such a one, in row after row.
    constexpr ptrdiff_t kFewestRows = 3;
    std::vector<size_t> before;
    for (size_t i = painted.size(); i-- > 1;)
      if (painted[i - 1].IsTyped() && painted[i].IsTyped() && goesOn(i - 1) &&
          (m_pieces[i].isMixed || (!before.empty() && before.back() == i)))
        before.push_back(i - 1);
    for (const size_t i : before)
      m_pieces[i].isMixed |= std::ranges::count_if(before, [&](size_t other) {
                               return painted[other].rect.left == painted[i].rect.left;
                             }) >= kFewestRows;
  }

  /// Lines grow by their numbers, and by the arrows at their ends. Beside a line that has its number, another
  /// is a cell of what stands there, and has the same if it was written right behind. All are found before
  /// any line grows by its own, or those of the next column would have it, too.
  void TakeNumbersAndBreaks() {
    for (size_t i = 0; i < m_pieces.size(); ++i) {
      Piece& piece = m_pieces[i];
      if (!piece.IsTyped() || piece.isNumbered) continue;
      const Piece* const before = i > 0 ? &m_pieces[i - 1] : nullptr;
      const bool isBehind = before != nullptr && before->number != nullptr &&
                            before->painted + 1 == piece.painted && before->StandsBefore(piece);
      piece.number = isBehind ? before->number : NumberBefore(piece);
      piece.isNumbered = piece.number != nullptr;
    }
    for (Piece& piece : m_pieces) {
      if (piece.number != nullptr) piece.rect.Enclose(piece.number->rect);
      const Piece* const arrow = piece.IsTyped() ? BreakBehind(piece) : nullptr;
      if (arrow != nullptr) piece.rect.Enclose(arrow->rect);
    }
  }

  /// The number of the line right before a piece of it, at any indent; null when there is none.
  const Piece* NumberBefore(const Piece& piece) const {
    constexpr int32_t kDeepestIndent = 30;  // type sizes
    const Piece* last = nullptr;
    for (int32_t i : m_places.Near({piece.rect.top, piece.rect.bottom,
                                    piece.rect.left - kDeepestIndent * piece.size, piece.rect.left})) {
      const Piece& other = m_pieces[static_cast<size_t>(i)];
      if (&other != &piece && other.rect.right <= piece.rect.left && piece.SharesLine(other) &&
          (last == nullptr || other.rect.left > last->rect.left))
        last = &other;
    }
    // A typed figure behind a typed word is a word, too, however wide the gap. The numbers of lines may have
    // names before them.
    const bool isNumber = last != nullptr && last->IsNumber() && !(last->IsTyped() && last->isBehindTyped);
    return isNumber && !IsOnAxis(*last) && !IsOutsideNumbers(*last, piece) ? last : nullptr;
  }

  /// Whether a number grows less down the page, as on the axis of a chart beside a program. Those of lines
  /// grow. The nearest number above or below it tells, as another listing or axis may come next.
  bool IsOnAxis(const Piece& number) const {
    constexpr int32_t kReach = 12;  // type sizes
    const int32_t sameEdge = number.size / 4, reach = kReach * number.size;
    int32_t nearest = INT32_MAX;
    bool isOnAxis = false;
    for (int32_t i : m_places.Near(
             {number.baseline - reach, number.baseline + reach, number.rect.left, number.rect.right})) {
      const Piece& other = m_pieces[static_cast<size_t>(i)];
      const int32_t down = other.baseline - number.baseline;
      if (!other.IsNumber() || number.SharesLine(other) || std::abs(down) > nearest ||
          (std::abs(other.rect.left - number.rect.left) > sameEdge &&
           std::abs(other.rect.right - number.rect.right) > sameEdge))
        continue;
      const int64_t more = ValueOf(other.text) - ValueOf(number.text);
      const bool growsLess = down > 0 ? more < 0 : more > 0;
      isOnAxis = growsLess && (isOnAxis || std::abs(down) < nearest);
      nearest = std::abs(down);
    }
    return isOnAxis;
  }

  /// Whether a number stands further out than that of the program's line above. So does one of a table beside
  /// a line that was too long and goes on below.
  bool IsOutsideNumbers(const Piece& number, const Piece& piece) const {
    const int32_t above = piece.baseline - 2 * piece.size;
    return std::ranges::any_of(
        m_places.Near({above, piece.baseline, number.rect.left, piece.rect.right}), [&](int32_t i) {
          const Piece& other = m_pieces[static_cast<size_t>(i)];
          return other.isNumbered && other.IsTyped() && piece.StandsBelow(other) && other.baseline > above &&
                 (other.number != nullptr ? *other.number : other).rect.left > number.rect.right;
        });
  }

  /// The arrow that says that the line of a piece goes on below; null when there is none.
  const Piece* BreakBehind(const Piece& piece) const {
    constexpr int32_t kWidestGap = 2;  // type sizes
    for (int32_t i : m_places.Near({piece.rect.top, piece.rect.bottom, piece.rect.right,
                                    piece.rect.right + kWidestGap * piece.size})) {
      const Piece& other = m_pieces[static_cast<size_t>(i)];
      if (other.isBreak && other.rect.left >= piece.rect.right && piece.SharesLine(other)) return &other;
    }
    return nullptr;
  }

  /// Whether a block has the next words of a line, right behind the piece. They come first where an index
  /// makes this one hang lower.
  static bool IsWrittenBefore(const Piece& piece, const Block& block) {
    return std::ranges::any_of(block.pieces, [&](const Piece* next) {
      return next->painted == piece.painted + 1 && piece.SharesLine(*next) &&
             next->rect.left > piece.rect.right && next->rect.left - piece.rect.right <= piece.size;
    });
  }

  /// An answer may be smaller than what was typed at a prompt.
  static bool IsAsLarge(const Block& block, const Piece& piece) {
    const int32_t size =
        block.isAtPrompt ? std::min(piece.size, block.pieces.front()->size) : block.pieces.back()->size;
    return 10 * std::abs(piece.size - size) <= piece.size;
  }

  bool GoesOn(const Block& block, const Piece& piece) const {
    constexpr int64_t kBlankLine = 26;      // tenths of the type size
    constexpr int64_t kDeepestIndent = 12;  // type sizes
    const Piece& last = *block.pieces.back();
    const int64_t size = piece.size, down = int64_t{piece.baseline} - last.baseline;
    // What stands before the numbers is a name in the margin. The rows of an answer may have numbers, too.
    if (piece.isNumbered ? !block.isNumbered && !block.isAtPrompt
                         : block.isNumbered && piece.rect.left < block.rect.left)
      return false;
    const int64_t later = piece.painted - last.painted;  // the number of its line may come before it
    const bool isOneLine = later == 1 && piece.isBehindTyped;
    // What was written after a line, and stands before it, is a name in the margin.
    if (later > 0 && piece.SharesLine(last) && piece.rect.right < block.rect.left) return false;
    if ((block.isAtPrompt && piece.isNote) || !IsAsLarge(block, piece) || 10 * down > kBlankLine * size ||
        (piece.rect.left > block.rect.right + kDeepestIndent * size && !isOneLine) ||
        piece.rect.right < block.rect.left - kDeepestIndent * size)
      return false;
    // What stands wholly beside the lines so far may be a program of the next column, which is written later.
    if ((piece.rect.left > block.rect.right || piece.rect.right < block.rect.left) &&
        (later < 1 || later > 2) && !IsWrittenBefore(piece, block))
      return false;
    constexpr int32_t kMuchLarger = 3;
    const int32_t near = piece.Leeway();
    const zqRect both = Enclosing(piece.rect, block.rect);
    const auto parts = [&](const Piece& other) {
      const bool isBehind = other.size > kMuchLarger * piece.size;  // letters that fill the ground
      if (other.MayBeTyped() || other.IsNumber() || other.isBreak || isBehind) return false;
      // A name in the margin is none of the lines below the text beside it.
      if (std::abs(other.baseline - last.baseline) <= near) return AreBelowEachOther(other, piece);
      if (std::abs(other.baseline - piece.baseline) <= near) return AreBelowEachOther(other, last);
      return other.baseline > last.baseline && other.baseline < piece.baseline;
    };
    return std::ranges::none_of(m_places.Near({last.rect.top, piece.rect.bottom, both.left, both.right}),
                                [&](int32_t i) { return parts(m_pieces[static_cast<size_t>(i)]); });
  }

  static bool AreBelowEachOther(const Piece& a, const Piece& b) {
    return a.rect.left < b.rect.right && b.rect.left < a.rect.right && !IsRemark(a);
  }
  static bool IsRemark(const Piece& piece) {
    const size_t first = piece.text.find_first_not_of(L' ');
    return first != piece.text.npos && IsOneOf(piece.text[first], kRemarks);
  }

  const bool m_beginsWithAnswer;
  int64_t m_typed = 0, m_written = 0;  ///< letters on the page
  std::vector<Piece> m_pieces;
  zqRectIndex m_places;
  std::vector<Block> m_found;  ///< before the lines of the others are looked for
};

}  // namespace

zqTextRun* LineNumberIn(zqTextLine& line) {
  constexpr float kSmaller = 0.9f;
  const std::vector<zqTextRun*> runs = zqRunsOf(line);
  const auto isNumber = [&](const zqTextRun* run, const zqTextRun* next) {
    return IsFigures(View(run->m_unicode)) && next->m_fixedPitch && run->m_vSize < kSmaller * next->m_vSize &&
           10 * std::abs(run->m_baseline.y - next->m_baseline.y) < EmOf(*next);
  };
  const auto found = std::ranges::adjacent_find(runs, isNumber);
  return found != runs.end() ? *found : nullptr;
}

std::vector<zqListing> FindProgramText(zqCSO& root, const std::vector<zqRect>& headsAndFeet, bool& isAnswer) {
  const Page page(root, headsAndFeet, isAnswer);
  const std::vector<Block> blocks = page.FindBlocks();
  isAnswer = page.EndsWithAnswer(blocks);
  std::vector<zqListing> found;
  for (const Block& block : blocks) {
    Signs signs;
    for (const Piece* piece : block.pieces) signs.Read(piece->text);
    const int64_t rows = std::ssize(block.Rows());
    constexpr int64_t kFewRows = 3, kFewestAtPrompt = 3;
    // Nothing can tear a single line, and a title may be the name of a command. But no title ends so. Below a
    // prompt, two lines are hardly torn either.
    const std::wstring& text = block.pieces.back()->text;
    const size_t last = text.find_last_not_of(L' ');
    const bool isStatement = last != text.npos && text[last] == L';' && !page.IsRestOfSentence(block);
    const bool isSession = block.isAtPrompt && signs.prices <= signs.prompts && rows >= kFewestAtPrompt;
    const bool isProgram = (signs.AreOfProgram() || isSession) && !page.HasHeads(block) &&
                           !Page::HasTypedHeads(block) && (rows > 1 || block.isNumbered || isStatement) &&
                           (rows > kFewRows || block.isNumbered || !page.IsRestOfParagraph(block));
    if (block.isCounted || (block.isOnTint ? signs.signs > 0 || signs.AreAtPrompt() : isProgram))
      found.push_back({page.WithRemarks(block), page.NotesIn(block)});
  }
  return found;
}

bool IsListing(zqCSO& table) {
  const char* const tag = static_cast<zqContainer&>(table).GetTag();
  return tag != nullptr && std::string_view(tag) == kListingTag;
}

bool IsNoteBeside(zqCSO& listing, const zqCSO& line) {
  return IsListing(listing) && line.Parent() != &listing &&
         listing.m_visRect.Contains(line.m_visRect, kLeastOfLineInListing);
}
