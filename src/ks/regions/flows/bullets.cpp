#include "ks/regions/flows/bullets.h"

#include <algorithm>
#include <limits>
#include <map>

#include "foundation/list_labels.h"
#include "foundation/tmpstr.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/initials_over_lines.h"
#include "ks/regions/cuts/measures.h"
#include "ks/regions/graphics/elements.h"
#include "ks/regions/graphics/shapes.h"
#include "ks/regions/graphics/stage/steps.h"
#include "ks/regions/graphics/text_relation.h"
#include "model/cso.h"
#include "model/obj_iter.h"
#include "model/text_line.h"

namespace {

// --- What both kinds share

/// The text follows its bullet within so many line heights.
constexpr int32_t kReachInLineHeights = 8;

zqTxtLn& LineAt(zqRegionPage& page, int32_t i) { return page.lines[static_cast<size_t>(i)]; }

/// Whether the lines of the page run towards larger coordinates.
bool RunsForward(const zqRegionPage& page) { return LinesRunWithAxis(page.pageOrientation); }

int32_t CentreAcross(const zqRegionPage& page, const zqRect& rect) {
  return IsLevel(page.pageOrientation) ? rect.Center().y : rect.Center().x;
}

/// The nearest line that follows a bullet at its height and has no drawn bullet yet; -1 when there is none.
int32_t FindTextlineForBullet(zqRegionPage& page, const zqRect& bullet) {
  const zqAxes axes = AxesOf(page.pageOrientation);
  const zqSegm own = axes.Column(bullet);
  const int32_t reach = Times(page.avgLineSize, kReachInLineHeights), centre = CentreAcross(page, bullet);
  int32_t found = -1;
  int64_t nearest = int64_t{reach} + 1;
  for (const int32_t i : LinesNear(page, axes.Rect(Widened(own, reach), axes.Flow(bullet)))) {
    const zqTxtLn& line = LineAt(page, i);
    if (!line.IsFree() || line.figureNumb >= 0 || line.isTextInFigure || !line.IsTxtLine()) continue;
    if (line.orientation != page.pageOrientation || line.OwnsGraphBullet()) continue;
    const zqRect& rect = line.cso->m_visRect;
    const zqSegm along = axes.Column(rect);
    const int64_t gap = RunsForward(page) ? int64_t{along.start} - own.end : int64_t{own.start} - along.end;
    if (gap <= 0 || gap >= nearest || !axes.Flow(rect).IsValInside(centre)) continue;
    nearest = gap;
    found = i;
  }
  return found;
}

/// The stretches along the lines that two possible bullets or more share.
OneDSet ColumnsOf(const zqHistogram& bullets) {
  OneDSet columns;
  bullets.GetSegments(&columns, 1);
  return columns;
}

bool FitsColumn(const zqSegm& bullet, const zqSegm& column) {
  constexpr int32_t kSameWidth = 80;  // percent
  return column.Contains(bullet, kSameWidth) && bullet.Contains(column, kSameWidth);
}

/// The bullets of one column. They make a list when all stand at the same height of their lines, whose frames
/// may reach further up or down for an index or a sum.
class BulletColumn {
 public:
  void Add(const zqRegionPage& page, const zqRect& bullet, const zqTxtLn& line) {
    const float baseline = static_cast<zqTextLine*>(line.cso)->BaseLine(false);
    const float offset = baseline - static_cast<float>(CentreAcross(page, bullet));
    m_lowest = std::min(m_lowest, offset);
    m_highest = std::max(m_highest, offset);
    m_typeSize = std::max(m_typeSize, line.fontHeight);
    ++m_count;
  }
  bool IsList() const { return m_count >= 2 && m_highest - m_lowest <= static_cast<float>(m_typeSize) / 4; }
  int32_t Count() const { return m_count; }

 private:
  int32_t m_count = 0;
  float m_lowest = std::numeric_limits<float>::max(), m_highest = std::numeric_limits<float>::lowest();
  int32_t m_typeSize = 0;
};

// --- Characters

/// The beginning of a line whose first run has one or two characters, or is a number in brackets.
struct ShortRun {
  bool IsBlank(int32_t at) const { return text.CharIsOfType(at, zqCharSpace); }
  uint8_t At(int32_t at) const { return static_cast<uint8_t>(static_cast<const char*>(text)[at]); }

  zqTmpStr<char> text;
  int32_t length = 0;  ///< 0: the line does not begin so, or has its bullet
  zqRect rect;
  bool more = false;       ///< other runs follow
  bool isCounted = false;  ///< it is the number of a reference, such as "[15]"
};

ShortRun FirstShortRun(const zqTxtLn& line) {
  ShortRun first;
  if (line.charBulletLine >= 0 || !line.IsTxtLine()) return first;
  zqObjBag_It<zqCSO> runs(*line.cso, zqTypeTextRun);
  zqCSO* run = runs++;
  if (run == nullptr) return first;
  first.more = static_cast<bool>(runs);
  first.rect = run->m_visRect;
  run->GetTextString(first.text);
  zqTmpStr<char> label(first.text);
  label.StripTrailingSpaces();
  first.isCounted = !first.more && label.length() > 2 && label[0] == '[' && *label.LastChar() == ']' &&
                    label.NumCharsOfType(zqCharDigit) == label.length() - 2;
  if (first.text.length() <= 2 || first.isCounted) first.length = first.text.length();
  return first;
}

bool CanBeCharBullet(const zqTxtLn& line, const ShortRun& run) {
  if (run.length == 0) return false;
  if (line.bulletOwner >= 0 || run.isCounted) return true;
  const int32_t at = run.length == 2 && run.IsBlank(0) ? 1 : 0;
  const bool last = at + 1 == run.length;
  // Before text only the bullet proper counts; alone, also the codes that symbol fonts put theirs on.
  if (run.more) return last && run.text[at] == zqNarrowBullet;
  return (last || run.IsBlank(1)) && run.text.CharIsOfType(at, zqCharUnassigned);
}

/// A line that is a bullet, or begins with one.
struct CharBullet {
  int32_t record = 0;
  bool alone = false;  ///< it is the whole line
  bool isCounted = false;
  zqRect runRect;
  int32_t item = -1;  ///< the line that a lone one introduces
  bool dropped = false;

  zqRect Rect(zqRegionPage& page) const { return alone ? LineAt(page, record).CombinedFrame() : runRect; }
};

std::vector<CharBullet> FindPossibleCharBullets(const zqRegionPage& page) {
  std::vector<CharBullet> bullets;
  for (const zqTxtLn& line : page.lines) {
    if (!line.IsFree()) continue;
    const ShortRun run = FirstShortRun(line);
    if (CanBeCharBullet(line, run))
      bullets.push_back({line.index, !run.more || line.bulletOwner >= 0, run.isCounted, run.rect});
  }
  return bullets;
}

/// Whether one of a few rules runs down between a column of marks and the text: then they are a table's
/// column.
bool RulePartsFromText(const zqRegionPage& page, zqSegm column) {
  constexpr int32_t kFewRules = 7, kNearInLineHeights = 4;
  const zqAxes axes = AxesOf(page.pageOrientation);
  const OneDSet& spans = axes.horizontal ? page.vertRulesY : page.horzRulesX;
  const OneDSet& places = axes.horizontal ? page.vertRulesX : page.horzRulesY;
  if (!(spans & axes.Flow(page.bulletExtent)) || places.Count() > kFewRules) return false;
  const zqSegm near = Widened(column, Times(page.avgLineSize, kNearInLineHeights));
  return places & (RunsForward(page) ? zqSegm(column.start, near.end) : zqSegm(near.start, column.end));
}

BulletColumn FindItemsOfCharBullets(zqRegionPage& page, std::vector<CharBullet>& bullets,
                                    const zqSegm& column) {
  BulletColumn found;
  for (CharBullet& bullet : bullets) {
    const zqRect rect = bullet.Rect(page);
    const zqSegm along = AxesOf(page.pageOrientation).Column(rect);
    if (bullet.dropped || bullet.item >= 0 || !segm::Overlap(along, column)) continue;
    if (bullet.alone) {
      // Numbers are not all as long.
      const bool fits = bullet.isCounted || FitsColumn(along, column);
      bullet.item = fits ? FindTextlineForBullet(page, rect) : -1;
      bullet.dropped = bullet.item < 0;
    }
    if (!bullet.dropped) found.Add(page, rect, LineAt(page, bullet.alone ? bullet.item : bullet.record));
  }
  return found;
}

/// One list on the page is enough for every line that begins with a bullet, wherever it stands.
void LinkCharBullets(zqRegionPage& page, const std::vector<CharBullet>& bullets, const zqSegm& column) {
  for (const CharBullet& bullet : bullets) {
    zqTxtLn& line = LineAt(page, bullet.record);
    if (line.bulletOwner >= 0) continue;
    if (!bullet.alone) {
      line.bulletOwner = line.charBulletLine = line.index;
      line.charBulletRect = bullet.runRect;
    } else if (bullet.item >= 0 &&
               segm::Overlap(AxesOf(page.pageOrientation).Column(bullet.Rect(page)), column)) {
      LineAt(page, bullet.item).AddCharBullet(line);
    }
  }
}

// --- Graphics

// Values of zqGraphicElem::bulletLine below the numbers of lines.
constexpr int32_t kPossibleBullet = -1;
constexpr int32_t kNoBullet = -2;

/// Too small for text, it was taken for decoration.
bool IsFilledPoint(const zqGraphicElem& element) {
  const int32_t width = element.rect.Width(), height = element.rect.Height();
  return (element.csoType & (zqTypeRect | zqTypeGraphic)) != 0 && element.filled && !element.ground &&
         element.componentCount == 1 && 4 * std::min(width, height) >= 3 * std::max(width, height) &&
         StandsOutFromGround(*element.cso);
}

/// Small, compact, beside the text, and with text after it. A check box may be larger than the letters.
bool CanBeGrBullet(const zqRegionPage& page, const zqGraphicElem& element) {
  if (element.IsLine() || (element.IsArtifact() && !IsFilledPoint(element)) ||
      element.ContainsSubType(zqGrTextBox | zqGrFrame | zqGrHorzArrow | zqGrVertArrow | zqGrAnnotFrame))
    return false;
  const auto [shorter, longer] = std::minmax({element.rect.Width(), element.rect.Height()});
  if ((longer > page.avgLineSize && !element.IsCheckbox()) || shorter < longer / 4) return false;

  const zqAxes axes = AxesOf(page.pageOrientation);
  const zqRect& upright = page.orientationRects[static_cast<size_t>(page.pageOrientation)];
  if (axes.Flow(upright).DistFrom(CentreAcross(page, element.rect)) != 0) return false;
  const zqSegm own = axes.Column(element.rect), room = axes.Column(element.FreeSpace());
  const zqSegm text = axes.Column(page.textRect);
  const bool textFollows = RunsForward(page) ? room.end < text.end : room.start > text.start;
  const int64_t gap = RunsForward(page) ? int64_t{room.end} - own.end : int64_t{own.start} - room.start;
  return textFollows && gap > 0 && gap <= Times(page.avgLineSize, kReachInLineHeights);
}

/// Whether a bullet stands clear of other graphics. One or two close round it, such as its shadow, become
/// part of it.
bool CertifyGrBullet(zqRegionPage& page, zqElemIndex& index, zqGraphicElem& bullet) {
  constexpr size_t kMostParts = 2;
  const zqRect surroundings = Inflated(bullet.rect, LongerSide(bullet.rect) / 2);
  std::vector<zqGraphicElem*> parts;
  for (zqGraphicElem* other : index.Near(surroundings)) {
    if (other == &bullet || other->IsArtifact() || other->ground || !RectsOverlap(other->rect, surroundings))
      continue;
    if (parts.size() == kMostParts || !surroundings.Contains(other->rect, 100)) return false;
    parts.push_back(other);
  }
  for (zqGraphicElem* part : parts) MergeGrElems(page, *part, bullet);
  index.Grown(bullet);
  return true;
}

/// Gives the bullets of a column to their lines, when they make a list; answers how many. all is where the
/// page's possible bullets lie across the lines.
int32_t AttachGrBullets(zqRegionPage& page, zqElemIndex& index, const zqSegm& column, const zqSegm& all) {
  const zqAxes axes = AxesOf(page.pageOrientation);
  const int32_t margin = LengthOf(column) / 2;
  const zqRect window = axes.Rect(Widened(column, margin), Widened(all, margin));
  const std::vector<zqGraphicElem*> near = index.Near(window);
  const auto inColumn = [&](const zqGraphicElem& e) { return segm::Overlap(axes.Column(e.rect), column); };

  BulletColumn found;
  bool crowded = false;
  for (zqGraphicElem* element : near) {
    if (element->bulletLine != kNoBullet && !inColumn(*element)) continue;
    if (element->bulletLine == kNoBullet || !FitsColumn(axes.Column(element->rect), column)) {
      element->bulletLine = kNoBullet;
      crowded = crowded || RectsOverlap(element->rect, window);
      continue;
    }
    const int32_t line = FindTextlineForBullet(page, element->rect);
    element->bulletLine = line >= 0 ? line : kNoBullet;
    if (line >= 0) found.Add(page, element->rect, LineAt(page, line));
  }
  if (!found.IsList()) return 0;

  int32_t count = found.Count();
  for (zqGraphicElem* bullet : near) {
    if (!bullet->IsPrincipal() || bullet->bulletLine < 0 || bullet->grType == zqGrBullet ||
        !inColumn(*bullet))
      continue;
    if (crowded && !CertifyGrBullet(page, index, *bullet)) {
      --count;
      continue;
    }
    bullet->grType = zqGrBullet;
    bullet->firstLine = bullet->bulletLine;
    LineAt(page, bullet->bulletLine).graphBullet = bullet;
  }
  return count;
}

}  // namespace

int32_t DetectCharBullets(zqRegionPage& page) {
  constexpr int32_t kLeastLines = 16;
  constexpr size_t kMostBullets = 128;
  if (page.LineCount() < kLeastLines || !IsQuarterTurn(page.pageOrientation)) return 0;
  std::vector<CharBullet> bullets = FindPossibleCharBullets(page);
  if (bullets.size() < 2 || bullets.size() > kMostBullets) return 0;

  zqHistogram profile;
  page.bulletExtent = zqRect();
  for (const CharBullet& bullet : bullets) {
    profile += AxesOf(page.pageOrientation).Column(bullet.Rect(page));
    page.bulletExtent.Enclose(bullet.Rect(page));
  }
  int32_t total = 0;
  for (const zqSegm& column : ColumnsOf(profile)) {
    if (RulePartsFromText(page, column)) continue;
    const BulletColumn found = FindItemsOfCharBullets(page, bullets, column);
    if (!found.IsList()) continue;
    total += found.Count();
    LinkCharBullets(page, bullets, column);
  }
  return total;
}

void AttachInitials(zqRegionPage& page) {
  std::vector<zqTextLine*> lines;
  std::map<const zqCSO*, int32_t> records;
  for (const zqTxtLn& line : page.lines) {
    if (!line.IsFree() || !line.IsTxtLine()) continue;
    lines.push_back(static_cast<zqTextLine*>(line.cso));
    records.emplace(line.cso, line.index);
  }
  for (const auto& [initial, beside] : FindInitialsOverLines(lines)) {
    zqTxtLn& record = LineAt(page, records[initial]);
    const auto isBehind = [&](const zqGraphicElem& element) {
      return RectsOverlap(element.rect, record.cso->m_visRect);
    };
    if (std::ranges::any_of(zqPrincipals(page.graphicList.get()), isBehind))
      continue;  // or it takes the text
    for (const zqTextLine* text : beside) {
      zqTxtLn& line = LineAt(page, records[text]);
      line.AddCharBullet(record);
      line.charBulletRect.top = text->m_visRect.top;
      line.charBulletRect.bottom = text->m_visRect.bottom;
    }
    record.bulletOwner = records[beside.front()];
  }
}

int32_t DetectGraphBullets(zqRegionPage& page) {
  if (!IsQuarterTurn(page.pageOrientation)) return 0;
  const zqAxes axes = AxesOf(page.pageOrientation);
  zqHistogram profile;
  zqRect extent;
  for (zqGraphicElem& element : zqPrincipals(page.graphicList.get())) {
    element.bulletLine = CanBeGrBullet(page, element) ? kPossibleBullet : kNoBullet;
    if (element.bulletLine == kNoBullet) continue;
    profile += axes.Column(element.rect);
    extent.Enclose(element.rect);
  }
  const OneDSet columns = ColumnsOf(profile);
  if (columns.Count() == 0) return 0;
  zqElemIndex index(page);
  int32_t total = 0;
  for (const zqSegm& column : columns) total += AttachGrBullets(page, index, column, axes.Flow(extent));
  return total;
}

uint8_t ExtractPotentialBullet(const zqRegionPage& page, int32_t line, bool* more, zqRect& rect) {
  const bool known = line >= 0 && line < page.LineCount();
  const ShortRun run = known ? FirstShortRun(page.lines[static_cast<size_t>(line)]) : ShortRun();
  const bool found = run.length == 1 || (run.length == 2 && !(run.IsBlank(0) && run.IsBlank(1)));
  *more = run.more;
  rect = found ? run.rect : zqRect();
  return found ? run.At(0) : ' ';
}
