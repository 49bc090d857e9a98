#include "ks/structure/order/steps.h"

#include <algorithm>
#include <cstdlib>
#include <functional>

#include "foundation/onedset.h"
#include "foundation/word_count.h"
#include "ks/common/geometry.h"
#include "ks/common/sentences.h"
#include "ks/common/texts.h"
#include "ks/common/texts_below_pictures.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "ks/structure/order/cut_sentences.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// Lines of one block that are drawn in one go; or all of a block that has no text of its own.
struct DrawnPiece {
  zqCSO* block = nullptr;
  zqRect place;  ///< as it is read
  std::vector<zqCSO*> lines;
  zqTextLine *top = nullptr, *bottom = nullptr;  ///< the first and the last of them, as they stand

  bool IsText() const { return !lines.empty(); }
  void Add(zqTextLine& line, const zqOrderFrame& frame) {
    const zqRect own = frame.AsRead(line.m_visRect);
    if (!IsText() || own.top < frame.AsRead(top->m_visRect).top) top = &line;
    if (!IsText() || own.bottom > frame.AsRead(bottom->m_visRect).bottom) bottom = &line;
    lines.push_back(&line);
    place.Enclose(own);
  }
};
using DrawnPieces = std::vector<const DrawnPiece*>;

/// The pieces of all blocks, those of texts as they are drawn. Text that belongs to a figure is read with it.
std::vector<DrawnPiece> FindDrawnPieces(const std::vector<zqCSO*>& order, const zqOrderFrame& frame) {
  struct Line {
    zqCSO* block;
    zqTextLine* line;
    const zqTextRun* first;
  };
  const auto isBefore = [](const zqTextRun* a, const zqTextRun* b) { return a->SerialNumberCompare(*b) < 0; };
  std::vector<DrawnPiece> pieces;
  std::vector<Line> lines;
  for (zqCSO* block : order) {
    const size_t known = lines.size();
    const bool isText = block->IsOfType(zqTypeTable) || IsOwnText(*block);
    for (zqTextLine* line : isText ? zqLinesOf(*block) : std::vector<zqTextLine*>()) {
      const std::vector<zqTextRun*> runs = zqRunsOf(*line);
      if (!runs.empty()) lines.push_back({block, line, *std::ranges::min_element(runs, isBefore)});
    }
    if (lines.size() == known) pieces.push_back({block, frame.AsRead(block->m_visRect), {}});
  }
  std::ranges::stable_sort(lines, isBefore, &Line::first);
  for (const Line& line : lines) {
    if (pieces.empty() || pieces.back().block != line.block) pieces.push_back({line.block, {}, {}});
    pieces.back().Add(*line.line, frame);
  }
  return pieces;
}

/// The same in the order of their blocks.
DrawnPieces AsLaidOut(const std::vector<DrawnPiece>& pieces, const std::vector<zqCSO*>& order) {
  DrawnPieces sorted;
  for (const zqCSO* block : order) {
    for (const DrawnPiece& piece : pieces) {
      if (piece.block == block) sorted.push_back(&piece);
    }
  }
  return sorted;
}

/// Whether a picture between two texts stands over the second, and nearer to that. A short title may end
/// before the picture over it begins, which then has nothing above or below it in the first text's column.
bool StandsOver(const DrawnPiece& picture, const DrawnPiece& text, const DrawnPiece& before) {
  const auto isInColumnOf = [&](const DrawnPiece& other) {
    return segm::Overlap(picture.place.XProj(), other.place.XProj());
  };
  return picture.place.bottom <= text.place.top && (isInColumnOf(text) || !isInColumnOf(before)) &&
         GapBetween(picture.place, text.place) < GapBetween(picture.place, before.place);
}

/// The texts as they are drawn, each with the pictures that are read behind it, but for those right above the
/// next text, which go with that. They are drawn at any time.
DrawnPieces AsDrawn(const std::vector<DrawnPiece>& pieces, const DrawnPieces& laidOut) {
  const auto nextText = [&](auto from) {
    return std::find_if(from, laidOut.end(), std::mem_fn(&DrawnPiece::IsText));
  };
  const auto endOf = [&](auto text) {
    const auto next = nextText(text + 1);
    auto end = next;
    while (next != laidOut.end() && end != text + 1 && StandsOver(**(end - 1), **next, **text)) --end;
    return end;
  };
  const auto first = nextText(laidOut.begin());
  DrawnPieces drawn(laidOut.begin(), first);
  for (const DrawnPiece& piece : pieces) {
    if (!piece.IsText()) continue;
    const auto at = std::ranges::find(laidOut, &piece);
    auto begin = at;
    if (at != first) {
      do --begin;
      while (!(*begin)->IsText());
      begin = endOf(begin);
    }
    drawn.insert(drawn.end(), begin, endOf(at));
  }
  return drawn;
}

/// Whether the places of two texts leave no doubt that the first is read before the second. What stands
/// higher and further right may be in the next column, or in the row above.
bool SurelyPrecedes(const DrawnPiece& first, const DrawnPiece& second) {
  const zqRect &a = first.place, &b = second.place;
  const bool beside = segm::Overlap(a.YProj(), b.YProj()), above = !beside && a.top < b.top;
  return segm::Overlap(a.XProj(), b.XProj()) ? above : a.left < b.left && (above || beside);
}

/// Whether the sentence of a text goes on in another. A caption belongs to its picture, whatever mark ends
/// the text before.
bool SentenceGoesOnIn(const DrawnPiece& text, const DrawnPiece& next) {
  return !BeginsCaption(*text.top) && !BeginsCaption(*next.top) && IsSentenceCut(*text.bottom, *next.top);
}

/// The same, or what its colon leads to.
bool LeadsTo(const DrawnPiece& text, const DrawnPiece& next) {
  return SentenceGoesOnIn(text, next) ||
         (!BeginsCaption(*next.top) && View(Trimmed(WideTextOf(*text.bottom))).ends_with(L':'));
}

/// How good an order is.
struct Reading {
  explicit Reading(const DrawnPieces& order) {
    DrawnPieces texts;
    for (const DrawnPiece* piece : order) {
      for (const DrawnPiece* before : texts) {
        if (!piece->IsText()) break;
        right += SurelyPrecedes(*before, *piece);
        wrong += SurelyPrecedes(*piece, *before);
      }
      if (piece->IsText()) texts.push_back(piece);
    }
    std::erase_if(texts, [](const DrawnPiece* text) { return text->block->IsOfType(zqTypeTable); });
    for (size_t i = 1; i < texts.size(); ++i) sentences += LeadsTo(*texts[i - 1], *texts[i]);
    for (size_t i = 1; i < order.size(); ++i) {
      const zqRect &from = order[i - 1]->place, &to = order[i]->place;
      way += std::abs(int64_t{to.top} - from.bottom) + std::abs(int64_t{to.left} - from.left);
    }
  }

  int64_t right = 0, wrong = 0;  ///< pairs of texts whose order is sure
  int64_t sentences = 0;         ///< that go on from one text to the next
  int64_t way = 0;               ///< of the eye, from the end of each piece to the next
};

/// Two texts as they are drawn, though they are laid out the other way round.
struct Dispute {
  const DrawnPiece *first, *second;

  /// Whether white runs across the page between the two, as between the rows of a layout, or between columns
  /// and what stands below them. A single line may be the title of a text that is drawn later.
  bool IsFromRowToRow(const DrawnPieces& drawn) const {
    constexpr int32_t kLeastWhite = zqUnitsPerInch / 12;
    if (first->place.bottom > second->place.top || first->top == first->bottom) return false;
    OneDSet white(zqSegm(first->place.bottom, second->place.top));
    for (const DrawnPiece* piece : drawn) white -= piece->place.YProj();
    return white.MaxSegmSize() >= kLeastWhite;
  }
  /// Whether a rule ends what stands above it, which is then read first.
  bool IsSettledBy(const zqRect& rule) const {
    return rule.top >= second->place.bottom && rule.bottom <= first->place.top &&
           segm::Overlap(rule.XProj(), first->place.XProj()) &&
           segm::Overlap(rule.XProj(), second->place.XProj());
  }
};

std::vector<Dispute> FindDisputes(const DrawnPieces& drawn, const DrawnPieces& laidOut) {
  std::vector<Dispute> disputes;
  std::vector<DrawnPieces::const_iterator> before;
  for (const DrawnPiece* piece : laidOut) {
    if (!piece->IsText()) continue;
    const auto place = std::ranges::find(drawn, piece);
    for (const auto other : before) {
      if (other > place) disputes.push_back({piece, *other});
    }
    before.push_back(place);
  }
  return disputes;
}

/// What of its block is drawn later, in another go; null when that is nothing.
const DrawnPiece* RestOf(const DrawnPiece* const& piece, const DrawnPieces& drawn) {
  const auto isRest = [&](const DrawnPiece* other) { return other->block == piece->block; };
  const auto rest = std::find_if(drawn.begin() + (&piece - drawn.data()) + 1, drawn.end(), isRest);
  return rest != drawn.end() ? *rest : nullptr;
}

/// Whether all that is drawn in several goes may be parted. Lines right below each other are one text, and
/// the rows of a table stay together.
bool MayBeParted(const DrawnPieces& drawn) {
  return std::ranges::all_of(drawn, [&](const DrawnPiece* const& piece) {
    const DrawnPiece* const rest = RestOf(piece, drawn);
    return rest == nullptr ||
           (piece->block->IsOfType(zqTypeRegion) && !StandsBelow(*piece->bottom, *rest->top));
  });
}

/// Whether texts were laid out in rows: with white across the page below each row, and titles of their own.
/// Without these they may be the columns of a table that is yet to be found.
bool AreInRows(const DrawnPieces& drawn, const std::vector<Dispute>& disputes) {
  return std::ranges::all_of(disputes,
                             [&](const Dispute& dispute) { return dispute.IsFromRowToRow(drawn); }) &&
         std::ranges::all_of(drawn, [&](const DrawnPiece* const& piece) {
           return RestOf(piece, drawn) == nullptr || piece->top->FontDiffersFrom(piece->bottom, true);
         });
}

/// A witness who has told little that could be checked is not believed.
bool IsBetterAsDrawn(const DrawnPieces& drawn, const DrawnPieces& laidOut, const std::vector<zqRect>& rules) {
  const Reading own(drawn), other(laidOut);
  if (own.wrong > 0 || own.sentences < other.sentences || !MayBeParted(drawn)) return false;
  const std::vector<Dispute> disputes = FindDisputes(drawn, laidOut);
  if (other.wrong == 0 && own.way >= other.way && !AreInRows(drawn, disputes)) return false;
  return own.right > std::ssize(disputes) && std::ranges::none_of(disputes, [&](const Dispute& dispute) {
           return std::ranges::any_of(rules, [&](const zqRect& rule) { return dispute.IsSettledBy(rule); });
         });
}

/// Where a text begins and ends, as it stands; null for anything else.
struct TextEnds {
  TextEnds(const zqCSO* block, const std::vector<DrawnPiece>& pieces) {
    for (const DrawnPiece& piece : pieces) {
      if (piece.block != block || !piece.IsText()) continue;
      if (first == nullptr || piece.place.top < first->place.top) first = &piece;
      if (last == nullptr || piece.place.bottom > last->place.bottom) last = &piece;
    }
  }
  const DrawnPiece *first = nullptr, *last = nullptr;
};

/// Whether a sentence surely goes on in another text.
bool GoesOnIn(const DrawnPiece& text, const DrawnPiece& next) {
  constexpr int kFewestWords = 5;  // of a line; others may be in a table
  return text.block->IsOfType(zqTypeRegion) && next.block->IsOfType(zqTypeRegion) && text.IsText() &&
         next.IsText() && SentenceGoesOnIn(text, next) &&
         CountWords(View(WideTextOf(*text.bottom))) >= kFewestWords;
}

/// Whether a text holds up the one that it is read amid, as a box with a title does: what comes behind would
/// belong to that. Notes in smaller letters do not, and the paragraph is put together round them.
bool HoldsUp(const DrawnPiece& text, const DrawnPiece& other) {
  constexpr float kRounding = 0.25f;  // points
  return text.block->IsOfType(zqTypeRegion) &&
         text.top->AverageScaleY() + kRounding > other.bottom->AverageScaleY();
}

/// Parts a box at the foot of a column, which was found in one region with the text above it.
bool PartBoxBelow(const DrawnPiece& text, std::vector<zqCSO*>& order, std::vector<DrawnPiece>& pieces) {
  std::vector<zqCSO*> lines;
  std::vector<DrawnPiece*> below;
  for (DrawnPiece& piece : pieces) {
    if (piece.block != text.block || piece.place.top < text.place.bottom) continue;
    if (StandsBelow(*text.bottom, *piece.top) || !HoldsUp(piece, text)) return true;
    below.push_back(&piece);
    lines.insert(lines.end(), piece.lines.begin(), piece.lines.end());
  }
  if (below.empty()) return true;
  std::vector<zqOrderElem> parts(1);
  parts.front().object = text.block;
  if (!LiftOut(parts, 0, lines)) return false;
  for (DrawnPiece* piece : below) piece->block = parts.back().object;
  order.insert(std::ranges::find(order, text.block) + 1, parts.back().object);
  return true;
}

/// Reads the rest of a sentence next where it is drawn next, though another text was to be read between. What
/// follows the rest in both orders comes with it. False when there is no memory left.
bool ReadSentencesAsDrawn(std::vector<zqCSO*>& order, std::vector<DrawnPiece>& pieces) {
  for (size_t i = 1; i < pieces.size(); ++i) {
    const DrawnPiece &begin = pieces[i - 1], &rest = pieces[i];
    if (!GoesOnIn(begin, rest) || StandsBelow(*begin.bottom, *rest.top) ||
        TextEnds(rest.block, pieces).first != &rest)
      continue;
    if (std::ranges::find(order, begin.block) < std::ranges::find(order, rest.block) &&
        !PartBoxBelow(begin, order, pieces))
      return false;
    if (TextEnds(begin.block, pieces).last != &begin) continue;
    const auto from = std::ranges::find(order, begin.block) + 1, to = std::ranges::find(order, rest.block);
    std::vector<TextEnds> between;
    for (auto block = from; block < to; ++block) {
      const TextEnds text(*block, pieces);
      if (text.first != nullptr) between.push_back(text);
    }
    const auto holdsUp = [&](const TextEnds& text) { return HoldsUp(*text.first, begin); };
    if (std::ranges::none_of(between, holdsUp) || GoesOnIn(begin, *between.front().first) ||
        GoesOnIn(*between.back().last, rest))
      continue;
    auto end = to + 1;
    for (const DrawnPiece* last = TextEnds(rest.block, pieces).last; end != order.end(); ++end) {
      const TextEnds next(*end, pieces);
      if (next.first == nullptr) continue;
      if (next.first != last + 1) break;
      last = next.last;
    }
    std::rotate(from, to, end);
  }
  return true;
}

}  // namespace

bool ReadAsDrawn(std::vector<zqCSO*>& order, const std::vector<zqRect>& rules, const zqOrderFrame& frame) {
  constexpr size_t kMostPieces = 1000;  // more are the labels of a drawing
  std::vector<DrawnPiece> pieces = FindDrawnPieces(order, frame);
  // Who has read a scan has only guessed its order, too.
  const auto isGuessed = [](const DrawnPiece& piece) { return piece.IsText() && IsRecognised(*piece.top); };
  if (pieces.size() > kMostPieces || std::ranges::any_of(pieces, isGuessed)) return true;
  std::vector<zqRect> rulesAsRead;
  for (const zqRect& rule : rules) rulesAsRead.push_back(frame.AsRead(rule));
  const DrawnPieces laidOut = AsLaidOut(pieces, order), drawn = AsDrawn(pieces, laidOut);
  if (drawn == laidOut) return true;
  if (!IsBetterAsDrawn(drawn, laidOut, rulesAsRead)) return ReadSentencesAsDrawn(order, pieces);
  order.clear();
  for (const DrawnPiece* piece : drawn) {
    std::vector<zqOrderElem> parts(1);
    parts.front().object = piece->block;
    if (std::ranges::find(order, piece->block) != order.end() && !LiftOut(parts, 0, piece->lines))
      return false;
    order.push_back(parts.back().object);
  }
  return true;
}
