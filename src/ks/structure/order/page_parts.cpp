#include "ks/structure/order/page_parts.h"

#include <algorithm>
#include <iterator>
#include <set>

#include "foundation/onedset.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/texts_beside.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/order/block_parts.h"
#include "ks/structure/order/leaflets.h"
#include "ks/structure/order/text_parts.h"
#include "model/annot.h"
#include "model/text_line.h"

namespace {

using Part = std::vector<zqOrderElem>;
using Parts = std::vector<Part>;

void Append(Parts& parts, Parts more) { std::move(more.begin(), more.end(), std::back_inserter(parts)); }

bool IsShort(const zqOrderElem& text) {
  constexpr int32_t kMostLines = 3;
  return text.lineCount <= kMostLines;
}

/// Divides at headlines. All rectangles are as they are read.
class Divider {
 public:
  explicit Divider(const zqOrderFrame& frame) : m_frame(frame) {}

  /// One part when there is nothing to divide.
  Parts Divide(const Part& blocks) const {
    for (const zqOrderElem& headline : blocks) {
      if (!IsShort(headline)) continue;
      if (!SpansColumns(headline, blocks)) continue;
      Parts parts = DivideAt(headline, blocks);
      if (parts.size() > 1) return parts;
    }
    return {blocks};
  }

 private:
  zqRect At(const zqOrderElem& block) const { return m_frame.AsRead(block.rect); }
  /// Without what the letters of the next line may reach into.
  zqSegm CoreOf(const zqOrderElem& headline) const {
    const zqSegm height = At(headline).YProj();
    const int32_t rim = segm::Length(height) / 8;
    return {height.start + rim, height.end - rim};
  }

  /// Longer text in smaller type.
  static bool IsColumnOf(const zqOrderElem& headline, const zqOrderElem& block) {
    return block.column >= 0 && !IsShort(block) && block.fontHeight < headline.fontHeight;
  }

  /// Whether two columns stand below it, each of them partly under it.
  bool SpansColumns(const zqOrderElem& headline, const Part& blocks) const {
    const zqSegm width = At(headline).XProj();
    std::vector<zqRect> under;
    for (const zqOrderElem& block : blocks) {
      const zqRect rect = At(block);
      if (IsColumnOf(headline, block) && rect.top >= CoreOf(headline).end &&
          segm::Length(segm::Common(rect.XProj(), width)) > headline.fontHeight)
        under.push_back(rect);
    }
    return std::any_of(under.begin(), under.end(), [&](const zqRect& a) {
      return std::any_of(under.begin(), under.end(), [&](const zqRect& b) {
        return a.right < b.left && segm::Overlap(a.YProj(), b.YProj());
      });
    });
  }

  Parts DivideAt(const zqOrderElem& headline, const Part& blocks) const {
    const zqSegm core = CoreOf(headline);
    Part above, title, below;
    for (const zqOrderElem& block : blocks) {
      const zqRect rect = At(block);
      (rect.bottom <= core.start ? above : rect.top >= core.end ? below : title).push_back(block);
    }
    if (title.size() > 1) return DivideBeside(headline, blocks);
    Parts rest = Divide(below);
    if (above.empty() && rest.size() == 1) return {blocks};
    Parts parts;
    if (!above.empty()) parts = Divide(above);
    parts.push_back(title);
    Append(parts, std::move(rest));
    return parts;
  }

  /// Parts the column at the side from the headline's, if white runs all the way between them.
  Parts DivideBeside(const zqOrderElem& headline, const Part& blocks) const {
    zqSegm main = At(headline).XProj();
    for (bool grows = true; grows;) {
      grows = false;
      for (const zqOrderElem& block : blocks) {
        const zqSegm width = At(block).XProj();
        if (!segm::Overlap(width, main) || segm::Covers(main, width)) continue;
        main.Enclose(width);
        grows = true;
      }
    }
    Part before, inside, after;
    for (const zqOrderElem& block : blocks) {
      const zqSegm width = At(block).XProj();
      (width.end <= main.start ? before : width.start >= main.end ? after : inside).push_back(block);
    }
    if (inside.size() == blocks.size()) return {blocks};
    Parts divided = Divide(inside);
    if (divided.size() == 1) return {blocks};
    Parts parts;
    if (!before.empty()) parts = Divide(before);
    Append(parts, std::move(divided));
    if (!after.empty()) Append(parts, Divide(after));
    return parts;
  }

  const zqOrderFrame& m_frame;
};

/// The panels of a leaflet.
Parts DivideAtFolds(const Part& blocks, const zqRect& sheet, const zqOrderFrame& frame) {
  OneDSet text;
  for (const zqOrderElem& block : blocks) {
    if (block.type != zqTypeFigure) text += frame.AsRead(block.rect).XProj();
  }
  const auto folds = FindFolds(text, sheet);
  if (!folds || folds->front() == folds->back()) return {blocks};
  const auto& [first, second] = *folds;
  Parts panels(3);
  for (const zqOrderElem& block : blocks) {
    const int32_t middle = segm::Middle(frame.AsRead(block.rect).XProj());
    panels[middle < first.end ? 0 : middle < second.end ? 1 : 2].push_back(block);
  }
  // A short title above three columns stands in the middle, too.
  const auto topOf = [&](const Part& panel) {
    const auto isHigher = [&](const zqOrderElem& a, const zqOrderElem& b) {
      return frame.AsRead(a.rect).top < frame.AsRead(b.rect).top;
    };
    return frame.AsRead(std::min_element(panel.begin(), panel.end(), isHigher)->rect);
  };
  if (topOf(panels[1]).bottom <= std::min(topOf(panels[0]).top, topOf(panels[2]).top)) return {blocks};
  // What was a column of the sheet is all that stands in its panel.
  for (Part& panel : panels) {
    std::set<int32_t> columns;
    for (const zqOrderElem& block : panel)
      if (block.zone == zqZoneColumn) columns.insert(block.column);
    if (columns.size() != 1) continue;
    for (zqOrderElem& block : panel)
      if (block.zone == zqZoneColumn) block.zone = zqZoneBody, block.column = -1;
  }
  return panels;
}

/// Groups the blocks that no straight white line parts, across the page or down it, in reading order.
Parts SplitAtWhite(Part blocks, const zqOrderFrame& frame, bool down) {
  constexpr int32_t kLeastWhite = zqUnitsPerInch / 12;
  const auto extentOf = [&](const zqOrderElem& block) {
    const zqRect rect = frame.AsRead(block.rect);
    return down ? rect.XProj() : rect.YProj();
  };
  std::stable_sort(blocks.begin(), blocks.end(), [&](const zqOrderElem& a, const zqOrderElem& b) {
    return extentOf(a).start < extentOf(b).start;
  });
  Parts groups;
  int32_t end = 0;
  for (const zqOrderElem& block : blocks) {
    const zqSegm extent = extentOf(block);
    if (groups.empty() || extent.start >= end + kLeastWhite) groups.emplace_back();
    end = groups.back().empty() ? extent.end : std::max(end, extent.end);
    groups.back().push_back(block);
  }
  return groups;
}

/// Whether several longer texts stand below each other.
bool IsStackOfNotices(const Part& blocks) {
  return std::count_if(blocks.begin(), blocks.end(), [](const zqOrderElem& b) { return !IsShort(b); }) > 1;
}

/// Whether notices side by side begin at one height.
bool BeginTogether(const Part& row, const zqOrderFrame& frame) {
  constexpr int32_t kSameHeight = zqUnitsPerInch / 12;
  return std::any_of(row.begin(), row.end(), [&](const zqOrderElem& a) {
    return std::any_of(row.begin(), row.end(), [&](const zqOrderElem& b) {
      const zqRect first = frame.AsRead(a.rect), second = frame.AsRead(b.rect);
      return first.right < second.left && std::abs(first.top - second.top) < kSameHeight;
    });
  });
}

/// Notices that are piled up side by side, one pile after the other, where they stand in no rows. White may
/// run across by chance.
Parts DivideStacks(const Part& blocks, const zqOrderFrame& frame) {
  const Parts rows = SplitAtWhite(blocks, frame, false);
  const bool inRows =
      std::any_of(rows.begin() + 1, rows.end(), [&](const Part& row) { return BeginTogether(row, frame); });
  if (!inRows) {
    Parts stacks = SplitAtWhite(blocks, frame, true);
    if (stacks.size() > 1 && std::all_of(stacks.begin(), stacks.end(), IsStackOfNotices)) return stacks;
  }
  if (rows.size() == 1) return {blocks};
  // What is not divided stays together.
  Parts parts;
  bool divided = true;
  for (const Part& row : rows) {
    Parts inner = DivideStacks(row, frame);
    if (inner.size() == 1 && !divided) {
      parts.back().insert(parts.back().end(), row.begin(), row.end());
    } else {
      divided = inner.size() > 1;
      Append(parts, std::move(inner));
    }
  }
  return parts;
}

/// Stacks of notices on drawings, as the steps of a diagram are. Each drawing stays with the first stack that
/// it reaches into; one beside them all is read first or last.
Parts DivideStacksOnDrawings(const Part& blocks, const zqOrderFrame& frame) {
  Part text, drawings;
  for (const zqOrderElem& block : blocks) (block.type == zqTypeFigure ? drawings : text).push_back(block);
  const auto isPlainText = [&](const zqOrderElem& block) {
    return block.type == zqTypeRegion && block.column == text.front().column && block.combination == 1;
  };
  if (text.empty() || !std::all_of(text.begin(), text.end(), isPlainText)) return {blocks};
  Parts parts = DivideStacks(text, frame);
  const auto boundsOf = [&](const Part& part) {
    zqRect bounds;
    for (const zqOrderElem& block : part) bounds.Enclose(frame.AsRead(block.rect));
    return bounds;
  };
  const int32_t top = boundsOf(text).top;
  for (const zqOrderElem& drawing : drawings) {
    const zqRect place = frame.AsRead(drawing.rect);
    const auto own = std::find_if(parts.begin(), parts.end(),
                                  [&](const Part& part) { return RectsOverlap(boundsOf(part), place); });
    (own != parts.end() ? *own : place.bottom <= top ? parts.front() : parts.back()).push_back(drawing);
  }
  return parts;
}

/// Divides at a rule below and above texts that stand side by side: those above it are read first, though
/// each may look like the begin of the column below.
Parts DivideAtRules(const Part& blocks, const std::vector<zqRect>& rules, const zqOrderFrame& frame) {
  const auto standBeside = [&](const Part& row, const zqSegm& width) {
    return std::any_of(row.begin(), row.end(), [&](const zqOrderElem& a) {
      return std::any_of(row.begin(), row.end(), [&](const zqOrderElem& b) {
        const zqRect first = frame.AsRead(a.rect), second = frame.AsRead(b.rect);
        return first.right < second.left && segm::Overlap(first.YProj(), second.YProj()) &&
               width.start <= segm::Middle(first.XProj()) && width.end >= segm::Middle(second.XProj());
      });
    });
  };
  for (const zqRect& line : rules) {
    const zqRect rule = frame.AsRead(line);
    if (rule.Height() > rule.Width()) continue;
    Part above, below;
    for (const zqOrderElem& block : blocks)
      (segm::Middle(frame.AsRead(block.rect).YProj()) < rule.top ? above : below).push_back(block);
    const auto isFreeOf = [&](const zqOrderElem& block) {
      const zqRect rect = frame.AsRead(block.rect);
      return block.combination != 1 || (segm::Overlap(rect.XProj(), rule.XProj()) &&
                                        (rect.top >= rule.top || rect.bottom <= rule.bottom));
    };
    if (!std::all_of(blocks.begin(), blocks.end(), isFreeOf) || !standBeside(above, rule.XProj()) ||
        !standBeside(below, rule.XProj()))
      continue;
    Parts parts = DivideAtRules(above, rules, frame);
    Append(parts, DivideAtRules(below, rules, frame));
    return parts;
  }
  return {blocks};
}

/// Without heads and feet, which stand over all columns.
Parts DivideText(const Part& blocks, const std::vector<zqRect>& rules, const zqOrderFrame& frame) {
  const auto isText = [](const zqOrderElem& block) {
    return block.zone > zqZoneHeader && block.zone < zqZoneFooter;
  };
  const auto standsBesideText = [&](const zqOrderElem& end) {
    const zqSegm height = frame.AsRead(end.rect).YProj();
    return end.IsInside() && std::any_of(blocks.begin(), blocks.end(), [&](const zqOrderElem& block) {
             return isText(block) && segm::Overlap(frame.AsRead(block.rect).YProj(), height);
           });
  };
  Part head, text, foot;
  for (const zqOrderElem& block : blocks)
    (isText(block) || standsBesideText(block) ? text
     : block.zone <= zqZoneHeader             ? head
                                              : foot)
        .push_back(block);
  Parts divided;
  for (const Part& row : DivideAtRules(text, rules, frame)) {
    Parts inner = Divider(frame).Divide(row);
    Append(divided, inner.size() == 1 ? DivideStacksOnDrawings(row, frame) : std::move(inner));
  }
  if (divided.size() <= 1) return {blocks};
  Parts parts;
  if (!head.empty()) parts.push_back(std::move(head));
  Append(parts, std::move(divided));
  if (!foot.empty()) parts.push_back(std::move(foot));
  return parts;
}

/// The lines of a region in strips with white on both sides, all the way down. The fields of a form are no
/// white: its rows go on behind them.
std::vector<TextPart> StripsOf(zqCSO& region, const zqOrderFrame& frame) {
  constexpr int32_t kLeastGutter = zqUnitsPerInch / 6;
  const std::vector<zqCSO*> lines = LinesFromTop(region, frame);
  OneDSet widths;
  for (const zqCSO* line : lines) widths += frame.AsRead(line->m_visRect).XProj();
  for (const zqCSO* annot : zqKids(region, zqTypeAnnot))
    if (static_cast<const zqAnnot*>(annot)->IsWidget()) widths += frame.AsRead(annot->m_visRect).XProj();
  widths.CloseSmallGaps(kLeastGutter);
  std::vector<TextPart> strips;
  for (const zqSegm& width : widths) {
    std::vector<zqCSO*> own;
    std::ranges::copy_if(lines, std::back_inserter(own), [&](const zqCSO* line) {
      return segm::Overlap(frame.AsRead(line->m_visRect).XProj(), width);
    });
    if (!own.empty()) strips.emplace_back(region, own, frame);
  }
  return strips;
}

/// Whether a strip is the title right above running text: it begins with that, or stands in its middle. A
/// running head does so over the first column only.
bool HeadsText(const TextPart& title, const zqOrderElem& block, const zqOrderFrame& frame) {
  if (!IsOwnText(*block.object)) return false;
  const TextPart text(*block.object, LinesFromTop(*block.object, frame), frame);
  std::vector<zqTextLine*> lines;
  for (zqCSO* line : text.lines) lines.push_back(static_cast<zqTextLine*>(line));
  const zqSegm own = title.place.XProj(), width = text.place.XProj();
  return title.Heads(text) && IsRunningText(lines) &&
         2 * std::min(std::abs(own.start - width.start), std::abs(segm::Middle(own) - segm::Middle(width))) <=
             title.first->m_visRect.Height();
}

/// Of the lines of a text the title right above a table, the last one first, where a title set alike stands
/// beside it: that one is over what the text goes on with. Empty when there is none.
std::vector<zqCSO*> TitleBeside(const std::vector<zqCSO*>& fromTop, const zqCSO& table,
                                const zqOrderFrame& frame) {
  const zqRect place = frame.AsRead(table.m_visRect);
  std::vector<zqCSO*> title;
  zqRect below = place;
  for (auto it = fromTop.rbegin(); it != fromTop.rend(); ++it) {
    zqCSO* const line = *it;
    const zqRect at = frame.AsRead(line->m_visRect);
    const int32_t height = at.Height(), space = below.top - at.bottom;
    if (!segm::Overlap(at.XProj(), place.XProj()) || at.top >= place.top) continue;
    if (space > (title.empty() ? 2 : 1) * height) break;
    if (at.left < place.left - height || at.right > place.right + height) return {};
    title.push_back(line);
    below = at;
  }
  if (title.empty()) return {};
  // The number of the title itself, as in "4  Fees", may stand at the margin, before the table begins.
  const auto isNumberOf = [&](zqCSO& line, const zqCSO& own) {
    const zqRect number = frame.AsRead(line.m_visRect), text = frame.AsRead(own.m_visRect);
    return number.right <= text.left && text.left - number.right <= 2 * text.Height() &&
           !HasLongWord(View(WideTextOf(static_cast<zqTextLine&>(line))));
  };
  // A line of text may have been parted between two sentences.
  const auto isParted = [&](const zqCSO* line) {
    const zqRect at = frame.AsRead(line->m_visRect);
    return std::ranges::any_of(fromTop, [&](const zqCSO* other) {
      return other != line && segm::Overlap(frame.AsRead(other->m_visRect).YProj(), at.YProj()) &&
             GapBetween(frame.AsRead(other->m_visRect), at) < at.Height();
    });
  };
  const auto isTitleBeside = [&](zqCSO* line) {
    return !segm::Overlap(frame.AsRead(line->m_visRect).XProj(), place.XProj()) && !isParted(line) &&
           std::ranges::any_of(title, [&](zqCSO* own) {
             return LookAlike(*line, *own) &&
                    AreInRow(static_cast<zqTextLine&>(*line), static_cast<zqTextLine&>(*own)) &&
                    !isNumberOf(*line, *own);
           });
  };
  const std::vector<zqCSO*> cells = LinesFromTop(table, frame);
  if (cells.empty() || std::ranges::none_of(fromTop, isTitleBeside)) return {};
  zqTextLine* const pair[] = {static_cast<zqTextLine*>(title.front()),
                              static_cast<zqTextLine*>(cells.back())};
  return HasTitleOfItsOwn(pair) ? title : std::vector<zqCSO*>();
}

/// The lines at the head of a text that stand over it and over those at both of its sides, as the subtitle
/// over three authors does: in the middle of the page, apart from the line that is level with the others'
/// first.
std::vector<zqCSO*> HeadOverNeighbours(const std::vector<zqOrderElem>& blocks, const zqOrderElem& block,
                                       const zqOrderFrame& frame) {
  constexpr size_t kMostLines = 2;
  const std::vector<zqCSO*> lines = LinesFromTop(*block.object, frame);
  const auto at = [&](const zqCSO* line) { return frame.AsRead(line->m_visRect); };
  zqRect page;
  for (const zqOrderElem& other : blocks) page.Enclose(frame.AsRead(other.rect));
  for (size_t k = 1; k <= kMostLines && k + 1 < lines.size(); ++k) {
    const zqRect head = at(lines[k - 1]), first = at(lines[k]), second = at(lines[k + 1]);
    const auto isNeighbour = [&](const zqOrderElem& other) {
      const zqRect place = frame.AsRead(other.rect);
      return IsOwnText(*other.object) && std::abs(place.top - first.top) <= first.Height() / 4 &&
             !segm::Overlap(place.XProj(), frame.AsRead(block.rect).XProj());
    };
    const auto isLeft = [&](const zqOrderElem& other) {
      return isNeighbour(other) && frame.AsRead(other.rect).right <= first.left;
    };
    const auto isRight = [&](const zqOrderElem& other) {
      return isNeighbour(other) && frame.AsRead(other.rect).left >= first.right;
    };
    if (first.top - head.bottom > 2 * std::max(0, second.top - first.bottom) &&
        2 * (first.top - head.bottom) > head.Height() &&
        std::abs(head.Center().x - page.Center().x) <= head.Height() && std::ranges::any_of(blocks, isLeft) &&
        std::ranges::any_of(blocks, isRight))
      return {lines.begin(), lines.begin() + static_cast<ptrdiff_t>(k)};
  }
  return {};
}

}  // namespace

bool PartAtTables(std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame) {
  for (size_t i = 0; i < blocks.size(); ++i) {
    if (!IsOwnText(*blocks[i].object)) continue;
    const std::vector<zqCSO*> lines = LinesFromTop(*blocks[i].object, frame);
    const auto last = std::ranges::adjacent_find(lines, [&](const zqCSO* above, const zqCSO* below) {
      const zqSegm gap(frame.AsRead(above->m_visRect).top, frame.AsRead(below->m_visRect).top);
      return std::ranges::any_of(blocks, [&](const zqOrderElem& block) {
        return block.type == zqTypeTable && blocks[i].rect.Contains(block.rect, 100) &&
               gap.IsValInside(frame.AsRead(block.rect).Center().y);
      });
    });
    if (last != lines.end() && !LiftOut(blocks, i, {last + 1, lines.end()})) return false;
    for (size_t k = 0; k < blocks.size(); ++k) {
      if (blocks[k].type != zqTypeTable) continue;
      const std::vector<zqCSO*> title =
          TitleBeside(LinesFromTop(*blocks[i].object, frame), *blocks[k].object, frame);
      if (title.empty()) continue;
      if (!LiftOut(blocks, i, {title.rbegin(), title.rend()})) return false;
      blocks.back().zone = blocks[k].zone;
      blocks.back().column = blocks[k].column;
    }
  }
  return true;
}

bool PartHeadlines(std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame) {
  for (size_t i = 0; i < blocks.size(); ++i) {
    if (!IsOwnText(*blocks[i].object)) continue;
    const std::vector<zqCSO*> head = HeadOverNeighbours(blocks, blocks[i], frame);
    if (!head.empty() && !LiftOut(blocks, i, head)) return false;
    std::vector<TextPart> strips = StripsOf(*blocks[i].object, frame);
    if (strips.size() < 2) continue;
    std::ranges::stable_sort(strips, std::greater(), &TextPart::size);
    const auto isUnder = [&](const TextPart& strip) {
      return [&](const zqOrderElem& block) {
        const zqRect rect = frame.AsRead(block.rect);
        return &block != &blocks[i] && !IsShort(block) && rect.top >= strips.front().place.bottom &&
               segm::Overlap(rect.XProj(), strip.place.XProj());
      };
    };
    const auto isUnderHeadline = isUnder(strips.front());
    const bool spansColumns = std::ranges::any_of(blocks, [&](const zqOrderElem& a) {
      return isUnderHeadline(a) && std::ranges::any_of(blocks, [&](const zqOrderElem& b) {
               const zqRect one = frame.AsRead(a.rect), other = frame.AsRead(b.rect);
               return isUnderHeadline(b) && one.right < other.left &&
                      segm::Overlap(one.YProj(), other.YProj());
             });
    });
    const auto headsText = [&](const TextPart& strip) {
      return std::ranges::any_of(blocks,
                                 [&](const zqOrderElem& text) { return HeadsText(strip, text, frame); });
    };
    if (!spansColumns && !std::ranges::all_of(strips, headsText)) continue;
    for (size_t k = 1; k < strips.size(); ++k) {
      const auto column = std::ranges::find_if(blocks, isUnder(strips[k]));
      if (column == blocks.end() || std::ranges::any_of(blocks, [&](const zqOrderElem& block) {
            return isUnderHeadline(block) && isUnder(strips[k])(block);
          }))
        continue;
      const auto [zone, number] = std::pair(column->zone, column->column);
      if (!LiftOut(blocks, i, strips[k].lines)) return false;
      blocks.back().zone = zone;
      blocks.back().column = number;
    }
  }
  return true;
}

std::vector<std::vector<zqOrderElem>> DivideIntoParts(const std::vector<zqOrderElem>& blocks,
                                                      const std::vector<zqRect>& rules, const zqRect& sheet,
                                                      const zqOrderFrame& frame) {
  Parts parts;
  for (const Part& panel : DivideAtFolds(blocks, frame.AsRead(sheet), frame))
    Append(parts, DivideText(panel, rules, frame));
  return parts;
}
