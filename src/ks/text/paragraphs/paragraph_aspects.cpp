/*
 * Settles alignment, indent, margins and leading of paragraphs in three steps of growing scope.
 * The first computes them for a paragraph by itself. The second compares the paragraphs of a
 * region: RegionText counts how the lines are set, decides paragraph by paragraph and hands
 * leadings to single lines. The third aligns what stands outside the main text of a page. Both
 * later steps start from the alignment and indent that a paragraph already has, and what they
 * settle is flagged on it, so that the first step leaves it alone.
 */
#include "ks/text/paragraphs/paragraph_aspects.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <vector>

#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "model/obj_iter.h"
#include "model/paragraph.h"
#include "model/text_line.h"

namespace {

/// A paragraph and where it stands between the borders of its text flow.
struct Entry {
  Entry(zqParagraph& p, zqCSO& container) : paragraph(&p) {
    zqObjBag_It<zqCSO> walk(p, zqTypeTextLine);
    while (zqCSO* object = walk++) {
      auto* line = static_cast<zqTextLine*>(object);
      if (lines < 2) firstLines[static_cast<size_t>(lines)] = line;
      ++lines;
      const float scale = line->AverageScaleY();
      minScale = std::min(minScale, scale);
      maxScale = std::max(maxScale, scale);
    }
    zqRect flow;
    p.GetThreadRect(flow);
    // Distances run along the container's own line direction, so left is the room at the start. A
    // paragraph that juts out of the flow gets a negative one.
    left = double(container.Start(&p.m_visRect)) - container.Start(&flow);
    right = double(container.End(&flow)) - container.End(&p.m_visRect);
    offCentre = double(container.Center(&p.m_visRect)) - container.Center(&flow);
    // Each side counts for a fifth of the flow at most, so a short line does not earn a huge
    // tolerance. In a flow of 1000 with 100 free at the left and 400 at the right, (100 + 200) /
    // 20 gives 15; three lines in a height of 120 give half a line, 20, and the larger value
    // holds.
    const double limit = container.Inline(&flow) / 5.0;
    const double share = (std::min(left, limit) + std::min(right, limit)) / 20;
    tolerance = std::max(share, container.Block(&p.m_visRect) / (2.0 * std::max(lines, 1)));
  }

  bool Is(zqAlign align) const { return paragraph->m_horzAlign == align; }
  double Indent() const { return paragraph->m_indent; }
  /// Justified text of which more than chance makes the lines share a centre.
  bool IsLongJustified() const {
    return Is(zqAlignJustify) && (std::fabs(Indent()) > tolerance / 5 || lines > 2);
  }

  zqParagraph* paragraph;
  int32_t lines = 0;
  std::array<zqTextLine*, 2> firstLines{};
  float minScale = std::numeric_limits<float>::max(), maxScale = 0;
  double left, right, offCentre;  ///< distances from the borders and the centre of the flow
  double tolerance;
  bool decided = false;
};

void SetMargins(zqParagraph& p, double left, double right) {
  p.SetLeftMargin(static_cast<float>(left), true);
  p.SetRightMargin(static_cast<float>(right), true);
}

void Settle(zqParagraph& p, zqAlign align) {
  p.m_aspectsFixed = true;
  p.SetHorzAlign(align, true);
}

void Centre(zqParagraph& p) {
  Settle(p, zqAlignCenter);
  SetMargins(p, 0, 0);
  p.SetIndent(0, true);
}

std::vector<zqParagraph*> ParagraphsBelow(zqCSO& container) {
  return zqCollect<zqParagraph>(container, zqTypeParagraph, zqAnyDiagram | zqTypeTextLine);
}

/// The paragraphs of a region that holds more than one.
class RegionText {
 public:
  RegionText(zqCSO& region, bool allowEnd) : m_region(region), m_allowEnd(allowEnd) {
    for (zqParagraph* paragraph : ParagraphsBelow(region)) m_entries.emplace_back(*paragraph, region);
    Count();
  }

  // Goes round until no paragraph is turned to the region's alignment, then once more with last
  // set, when the waiting single lines are centred. It ends because a paragraph is decided only
  // once, and only a decision can report a change.
  void Decide() {
    for (bool last = false, done = false; !done;) {
      bool changed = false;
      for (size_t i = 0; i < m_entries.size(); ++i) changed |= Decide(i, last);
      done = last;
      last = !changed;
    }
  }
  void SetLeadings();

 private:
  /// Lines of paragraphs, and how many of them share a centre with their neighbours.
  struct Lines {
    int32_t all = 0, centred = 0;
    void Add(const Entry& e) {
      all += e.lines;
      if (e.paragraph->m_linesCentred) centred += e.lines;
    }
    // For three quarters, 6 centred lines of 8 give 24 against 24 and pass. A group without lines
    // passes too, as 0 >= 0.
    bool AreCentred(int32_t quarters) const { return int64_t{4} * centred >= int64_t{quarters} * all; }
  };

  void Count();
  bool Decide(size_t i, bool last);
  bool ShouldCentre(const Entry& e, const Entry* previous, const Entry* next, bool& formatted) const;
  void PlaceLines(const Entry& e, bool formatted) const;
  void PlaceLine(const Entry& e, const Entry* previous, const Entry* next, bool formatted) const;

  zqCSO& m_region;
  bool m_allowEnd;
  std::vector<Entry> m_entries;
  Lines m_lines, m_indentedStart, m_hangingJustify;
  bool m_hasLongText = false;
  double m_meanIndent = 0;
  zqAlign m_dominant = zqAlignNone;
};

void RegionText::Count() {
  std::array<int64_t, zqAlignOwn> lines{};
  int64_t all = 0, indents = 0;
  for (const Entry& e : m_entries) {
    // Single lines count only here; the other figures come from paragraphs of two lines or more.
    m_lines.Add(e);
    if (e.lines < 2) continue;
    const zqParagraph& p = *e.paragraph;
    all += e.lines;
    if (p.m_horzAlign >= 0 && p.m_horzAlign < zqAlignOwn)
      lines[static_cast<size_t>(p.m_horzAlign)] += e.lines;
    if (std::fabs(p.m_indent) <= p.m_leading * 0.5) continue;
    if (e.Is(zqAlignStart) || e.Is(zqAlignJustify)) {
      ++indents;
      m_meanIndent += p.m_indent;
    }
    if (e.Is(zqAlignStart)) m_indentedStart.Add(e);
    if (e.Is(zqAlignJustify) && p.m_indent < 0) m_hangingJustify.Add(e);
  }
  // A mean over paragraphs, not lines, in which hanging ones count as negative.
  if (indents > 0) m_meanIndent /= static_cast<double>(indents);
  m_hasLongText = all > 0;
  const int64_t start = lines[zqAlignStart], justify = lines[zqAlignJustify];
  // More than a fifth at the start tips justified text over: of 100 lines, 70 justified and 20 at
  // the start give 100 > 90 and thus start, while 80 and 10 give 50 < 90 and stay justified. With
  // no lines counted the first test holds as well, and justified is the result; m_hasLongText
  // tells that case apart.
  if (2 * justify >= all) {
    m_dominant = 5 * start > justify + start ? zqAlignStart : zqAlignJustify;
  } else if (2 * lines[zqAlignCenter] >= all) {
    m_dominant = zqAlignCenter;
  } else if (2 * (justify + start) >= all) {
    m_dominant = zqAlignStart;
  }
}

/// Answers whether the paragraph was turned to the region's alignment, which may matter to its neighbours.
bool RegionText::Decide(size_t i, bool last) {
  Entry& e = m_entries[i];
  zqParagraph& p = *e.paragraph;
  if (e.decided || e.lines == 0 || !p.IsOptionalContentModifiable()) return false;
  const Entry* previous = i > 0 ? &m_entries[i - 1] : nullptr;
  const Entry* next = i + 1 < m_entries.size() ? &m_entries[i + 1] : nullptr;
  // ShouldCentre sets this even when it answers no, and the branches below rely on it.
  bool formatted = false;
  if (ShouldCentre(e, previous, next, formatted)) {
    // A single line waits until its neighbours are known.
    if ((e.lines == 1) != last) return false;
    Centre(p);
  } else if (e.lines > 1) {
    PlaceLines(e, formatted);
  } else {
    PlaceLine(e, previous, next, formatted);
  }
  e.decided = true;
  // Justified text in a region aligned at the start is turned whatever its length; the other way
  // round only single lines are. This may replace what PlaceLine has just settled.
  if (e.Is(zqAlignJustify) && m_dominant == zqAlignStart) {
    Settle(p, zqAlignStart);
  } else if (e.Is(zqAlignStart) && m_dominant == zqAlignJustify && e.lines == 1) {
    Settle(p, zqAlignJustify);
  } else {
    return false;
  }
  return true;
}

bool RegionText::ShouldCentre(const Entry& e, const Entry* previous, const Entry* next,
                              bool& formatted) const {
  const double t = e.tolerance, indent = e.Indent();
  // A positive offset lies towards the end. With a tolerance of 20, a paragraph may be off by -20
  // to 20, or up to 40 where the region is aligned at the start; a single line there has -30 to
  // 60.
  double low = -t, high = m_dominant == zqAlignStart ? 2 * t : t;
  if (e.lines == 1) {
    low *= 1.5;
    high *= 1.5;
  }
  const int32_t quarters = m_dominant == zqAlignNone ? 2 : 3;
  const bool evidence =
      m_dominant == zqAlignCenter || m_lines.AreCentred(quarters) ||
      (e.Is(zqAlignStart) && std::fabs(indent) > t && m_indentedStart.AreCentred(quarters)) ||
      (e.Is(zqAlignJustify) && indent < -t && m_hangingJustify.AreCentred(quarters));
  // Where the region gives no evidence, the paragraph must stand clear of both borders, or lines
  // that nearly fill the flow would pass as centred.
  const bool centred = e.offCentre >= low && e.offCentre <= high && (evidence || (e.left > t && e.right > t));
  // With limits of -20 and 20, only -5 to 5 is exact, and text of fixed format must be exact to be
  // centred.
  const bool exactly = centred && e.offCentre >= low / 4 && e.offCentre <= high / 4;
  formatted = e.paragraph->IsFormattedText(zqFormatFixed) && !exactly;

  // A neighbour that is not centred, and whose indent or left margin matches this paragraph's
  // distance from the border, explains that distance without a centre. One whose lines share a
  // centre has a say only once it is decided, so the answer can change between rounds.
  const auto aligned = [&](const Entry* other) {
    return other != nullptr && !other->Is(zqAlignNone) && !other->Is(zqAlignCenter) &&
           (other->decided || !other->paragraph->m_linesCentred) &&
           (std::fabs(e.left - other->Indent()) <= t ||
            std::fabs(e.left - other->paragraph->m_leftMargin) <= t);
  };
  const bool twoLineHanging = e.Is(zqAlignJustify) && indent < -t && e.lines == 2;
  return (twoLineHanging || (!e.IsLongJustified() && centred)) && !aligned(previous) && !aligned(next) &&
         !formatted && e.paragraph->m_linesCentred;
}

void RegionText::PlaceLines(const Entry& e, bool formatted) const {
  zqParagraph& p = *e.paragraph;
  const zqRect& first = e.firstLines[0]->m_visRect;
  const zqRect& second = e.firstLines[1]->m_visRect;
  // A first line at 140 above a second at 100 gives 40, and a hanging one a negative value. Both
  // lines exist, as Decide comes here only with two or more.
  int32_t indent = m_region.Start(&first) - m_region.Start(&second);
  if (e.Is(zqAlignEnd)) indent = m_region.End(&second) - m_region.End(&first);
  if (e.Is(zqAlignCenter)) indent = 0;
  p.SetIndent(static_cast<float>(indent), true);

  const double half = e.tolerance / 2;
  const bool indented = std::fabs(e.left) >= half;
  double right = std::fabs(e.right) < half || formatted ? 0 : e.right;
  // So much more room at the end is put down to where the lines break, not to a margin: 50 and 200
  // set the mark and leave the right margin at 0.
  if (indented && e.right > 2 * std::fabs(e.left)) {
    p.MarkAsFormattedText(zqFormatLayout);
    right = 0;
  }
  SetMargins(p, indented ? e.left : 0, right);
}

void RegionText::PlaceLine(const Entry& e, const Entry* previous, const Entry* next, bool formatted) const {
  zqParagraph& p = *e.paragraph;
  const double t = e.tolerance;
  // With a tolerance of 20, 150 free at the end and 10 at the start exceed both limits, 100 and
  // 50. The alignment must be settled first, since the margins below depend on it.
  if (e.right > 5 * t && e.right > 5 * e.left) {
    Settle(p, zqAlignStart);
  } else if (m_allowEnd && e.left > 5 * t && e.left > 5 * e.right) {
    Settle(p, zqAlignEnd);
  } else if (m_hasLongText) {
    Settle(p, m_dominant);
  }

  /// The neighbour that stands nearer at one side, the previous one on a tie.
  const auto nearer = [&](double Entry::*side, int32_t minimumLines) {
    const Entry* best = nullptr;
    for (const Entry* other : {previous, next}) {
      if (other == nullptr || other->lines < minimumLines) continue;
      if (best == nullptr || std::fabs(e.*side - other->*side) < std::fabs(e.*side - best->*side))
        best = other;
    }
    return best;
  };
  double left = 0, right = 0;
  if ((e.Is(zqAlignStart) || e.Is(zqAlignJustify)) && std::fabs(e.left) > t) {
    const Entry* other = nearer(&Entry::left, 2);
    // The neighbour must itself be flush or set in by the usual indent. With a tolerance of 20, a
    // mean indent of 40 and a neighbour at 0, a line at 45 gets margin 0 and indent 45; without
    // such a neighbour it gets margin 45 and no indent.
    const bool follows = other != nullptr && std::fabs(e.left - other->left) < t + std::fabs(m_meanIndent) &&
                         (std::fabs(other->left) <= t || std::fabs(other->left - m_meanIndent) <= t);
    left = follows ? other->left : e.left;
    if (!follows) {
      p.SetIndent(0, true);
    } else if (std::fabs(e.left - left) > t) {
      p.SetIndent(static_cast<float>(e.left - left), true);
    }
  }
  if ((e.Is(zqAlignEnd) || e.Is(zqAlignJustify)) && !formatted && std::fabs(e.right) > t) {
    const Entry* other = nearer(&Entry::right, 0);
    const bool follows = other != nullptr && std::fabs(e.right - other->right) < t && other->right > t;
    // With no neighbour to follow, the room at the end is a margin only for text aligned there; a
    // justified line may simply be short.
    right = follows ? other->right : e.Is(zqAlignEnd) ? e.right : 0;
  }
  SetMargins(p, left, right);
}

/// A single line has no leading of its own. It takes that of the nearest paragraph in its size.
void RegionText::SetLeadings() {
  const auto suits = [](const Entry& e, const Entry& other) {
    return other.lines > 0 && other.paragraph->Parent() == e.paragraph->Parent() &&
           other.minScale >= e.minScale - 0.25f && other.maxScale <= e.minScale + 0.25f;
  };
  for (size_t i = 0; i < m_entries.size(); ++i) {
    const Entry& e = m_entries[i];
    if (e.lines != 1 || e.paragraph->m_leading > 0 || !e.paragraph->IsOptionalContentModifiable()) continue;
    const Entry* found = nullptr;
    // An earlier match wins over a later one, even if that stands nearer. Earlier single lines
    // have had their turn, so a leading is handed on down a row of them.
    for (size_t j = i; j > 0 && found == nullptr; --j) {
      if (suits(e, m_entries[j - 1])) found = &m_entries[j - 1];
    }
    for (size_t j = i + 1; j < m_entries.size() && found == nullptr; ++j) {
      if (suits(e, m_entries[j])) found = &m_entries[j];
    }
    if (found != nullptr) e.paragraph->SetLeading(found->paragraph->m_leading, true);
  }
}

/// Text alone in its region is centred when its lines share a centre, and that is the centre of the flow.
/// With nothing beside it to mistake it for, all the room around the text counts for how exact that must be.
void DecideAlone(Entry e) {
  constexpr int32_t kTitleSize = 14;  // points
  zqParagraph& p = *e.paragraph;
  if (e.lines == 0 || !p.IsOptionalContentModifiable()) return;
  // Leaves out the cap of a fifth: 300 free at both sides of a flow of 1000 raise 20 to 30. The
  // entry is a copy, so the caller's stays as it was.
  e.tolerance = std::max(e.tolerance, (e.left + e.right) / 20);
  constexpr uint32_t kBeyondLatin =
      zqGlyphsFarEast | zqGlyphIndic | zqGlyphRightToLeft | zqGlyphMongolian | zqGlyphEthiopic;
  if (!p.m_linesCentred || p.HasGlyphType(kBeyondLatin)) {
    SetMargins(p, e.left, e.right);
    return;
  }
  const bool title = p.IsTitleText(kTitleSize);
  // A title may be centred even where longer justified text may not.
  if (std::fabs(e.offCentre) <= e.tolerance && (title || !e.IsLongJustified()) &&
      !p.IsFormattedText(zqFormatFixed))
    Centre(p);
}

/// Whether a single line stands over or under the middle of the main text, short of both its sides, and is
/// set otherwise than its neighbour.
bool IsCentredOver(zqCSO& page, const zqRect& main, const zqParagraph& line, const zqParagraph* other) {
  constexpr int32_t kSameIndent = 5;  // units
  const bool differs = other == nullptr || std::fabs(line.m_indent - other->m_indent) > kSameIndent ||
                       line.m_horzAlign != other->m_horzAlign || other->m_horzAlign == zqAlignNone;
  const zqRect* const own = &line.m_visRect;
  // The line's height is the measure for all three distances. As they have no sign, a line that
  // juts out at both ends passes too.
  const double height = page.Block(own);
  const auto apart = [](double a, double b) { return std::fabs(a - b); };
  return differs && apart(page.Center(own), page.Center(&main)) < height &&
         apart(page.Start(own), page.Start(&main)) > height && apart(page.End(own), page.End(&main)) > height;
}

}  // namespace

zqGetParagraphAspects::zqGetParagraphAspects(uint32_t onMask, uint32_t exceptMask)
    : zqParagraphKS(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoLayoutAttributes);
  m_changes[zqModifyContainer] = zqTypeParagraph;
}

bool zqGetParagraphAspects::Process(zqCSO* object) {
  auto* paragraph = static_cast<zqParagraph*>(object);
  return paragraph->m_aspectsFixed || paragraph->CalculateAspects(true);
}

zqAverageRegionAspects::zqAverageRegionAspects(uint32_t onMask, uint32_t exceptMask)
    : zqParagraphKS(onMask, exceptMask) {
  m_process = zqProcessLayerAndBase;
  SetProcessingOption(zqOptionNoParagraphRepair);
  m_changes[zqModifyContainer] = zqTypeParagraph;
}

bool zqAverageRegionAspects::Process(zqCSO* page) {
  zqObjBag_It<zqCSO> regions(*page, zqTypeRegion);
  while (zqCSO* region = regions++) {
    if (!ProcessOneRegion(page, region)) return false;
  }
  return true;
}

bool zqAverageRegionAspects::ProcessOneRegion(zqCSO*, zqCSO* region) {
  if (!InCompoundArea(region)) {
    const std::vector<zqParagraph*> paragraphs = ParagraphsBelow(*region);
    // Outside a compound area only the first paragraph is decided.
    if (!paragraphs.empty()) DecideAlone(Entry(*paragraphs.front(), *region));
    return true;
  }
  RegionText text(*region, AllowRightJust());
  text.Decide();
  text.SetLeadings();
  return true;
}

zqAverageMarginAspects::zqAverageMarginAspects(uint32_t onMask, uint32_t exceptMask)
    : zqParagraphKS(onMask, exceptMask) {
  m_process = zqProcessLayerAndBase;
  SetProcessingOption(zqOptionNoParagraphRepair);
  m_changes[zqModifyContainer] = zqTypeParagraph;
}

bool zqAverageMarginAspects::Process(zqCSO* page) {
  const std::vector<zqParagraph*> paragraphs = ParagraphsBelow(*page);
  zqRect inner;
  for (const zqParagraph* p : paragraphs) inner.Enclose(p->m_visRect);
  if (!inner.IsValid()) return true;
  // Takes off about a tenth. A paragraph that does not reach into what is left stands at the edge
  // of the page's text, as a header or footer does, and is settled in the last loop.
  inner.Inflate(-(inner.Height() / 10), -2 * (inner.Width() / 20));
  if (!inner.IsValid()) return true;
  const auto isInside = [&inner](const zqParagraph& p) { return RectsOverlap(inner, p.m_visRect); };

  zqRect main;
  double leadings = 0;
  int32_t advances = 0;
  const auto countLines = [](const zqParagraph& p) {
    return static_cast<int32_t>(p.NumDescendentsOfType(zqTypeTextLine));
  };
  for (const zqParagraph* p : paragraphs) {
    if (p->m_isListItem || !isInside(*p)) continue;
    main.Enclose(p->m_visRect);
    // Weighs each leading by the steps between lines: 5 lines at 50 and 2 at 60 give 260 over 5
    // steps, a mean of 52. A single line widens the main text but has no step.
    const int32_t following = countLines(*p) - 1;
    if (following < 1) continue;
    advances += following;
    leadings += double{p->m_leading} * following;
  }
  // Where each paragraph is numbered, as in a contract, the items are the text.
  for (const zqParagraph* p : paragraphs)
    if (advances == 0 && p->m_isListItem && isInside(*p)) main.Enclose(p->m_visRect);
  if (!main.IsValid()) return true;
  const double halfLeading = advances > 0 ? leadings / advances / 2 : 0;
  const double mainStart = page->Start(&main), mainEnd = page->End(&main);
  const double width = page->Inline(&main);

  for (size_t i = 0; i < paragraphs.size(); ++i) {
    zqParagraph& p = *paragraphs[i];
    if (isInside(p) || p.m_isListItem || InCompoundArea(&p) || !p.IsOptionalContentModifiable()) continue;
    const double start = page->Start(&p.m_visRect), end = page->End(&p.m_visRect);
    const auto settle = [&p](zqAlign align) {
      Settle(p, align);
      p.SetIndent(0, true);
    };
    if (countLines(p) == 1) {
      SetMargins(p, 0, 0);
      const zqParagraph* other = i + 1 < paragraphs.size() ? paragraphs[i + 1]
                                 : i > 0                   ? paragraphs[i - 1]
                                                           : nullptr;
      const double centre = page->Center(&p.m_visRect);
      const zqAlign align = centre < mainStart                     ? zqAlignStart
                            : centre > mainEnd && AllowRightJust() ? zqAlignEnd
                            : IsCentredOver(*page, main, p, other) ? zqAlignCenter
                                                                   : zqAlignNone;
      if (align != zqAlignNone) {
        settle(align);
        continue;
      }
    }
    double left = start - mainStart, right = mainEnd - end;
    // Both rooms above a third leave less than a third for the paragraph: in a width of 900, rooms
    // of 320 and 310 give 960 and 930.
    if (3 * left > width && 3 * right > width) {
      settle(zqAlignCenter);
      left = right = 0;
    } else if (left > width / 2 && AllowRightJust()) {
      settle(zqAlignEnd);
      left = 0;
    } else if (right > width / 2) {
      Settle(p, zqAlignStart);
      right = 0;
    }
    const bool justified = p.m_horzAlign == zqAlignJustify;
    // A side keeps its margin only if the text is aligned there and the room is at least half a
    // leading: with 26, a room of 20 is dropped and 30 stays. The negative room of text that juts
    // out is dropped as well.
    SetMargins(p, left >= halfLeading && (justified || p.m_horzAlign == zqAlignStart) ? left : 0,
               right >= halfLeading && (justified || p.m_horzAlign == zqAlignEnd) ? right : 0);
  }
  return true;
}
