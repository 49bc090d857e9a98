/*
 * Finds the page numbers printed at the head and foot of a page and makes links of them. Lines of
 * pagination artifacts join the paragraphs, MayHaveLinks keeps those near the top or bottom, and
 * ReadLine turns their words into candidates. ValidatePageNumber names the place of a candidate,
 * then IsRejected looks in its line and around it for signs that it is something else. Both judge
 * differently once m_links holds a number, so the order in which lines are read affects the
 * result.
 */
#include "ks/links/find_page_numbers.h"

#include <cstdlib>

#include "foundation/list_labels.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/artifact.h"
#include "model/text_line.h"
#include "run/keeper_names.h"

using namespace links;

namespace {

constexpr size_t kMaxLinks = 10;  // of a page

// The difference is taken in 64 bits, as that of two coordinates far apart could overflow 32.
int64_t Distance(int32_t a, int32_t b) { return std::abs(int64_t{a} - b); }

bool IsBullet(const Text& word) {
  const zqListSign* const sign = word.length() == 1 ? FindListSign(word[0]) : nullptr;
  return sign != nullptr && sign->common;
}

}  // namespace

/// The words of a line, and their boxes.
struct zqFindPageNumKS::Line {
  Line(zqTextLine& line, bool farEast)
      : cso(line),
        farEast(farEast),
        words(WordsOf(line, farEast)),
        narrow(farEast ? Text() : NarrowTextOf(line)),
        wide(farEast ? WideTextOf(line) : WideText()) {}

  /// The word as it is tested, with plain digits.
  Text Plain(size_t i) const { return farEast ? ToNarrow(FromUTF8(words[i].text)) : words[i].text; }
  /// Where the text of a word occurs, and its box there.
  int32_t Locate(size_t i, int32_t from) const {
    // Positions count wide characters on a Far Eastern page and narrow ones elsewhere, so BoxAt
    // must measure the length in the same unit.
    return farEast ? Find(wide, FromUTF8(words[i].text), from) : Find(narrow, words[i].text, from);
  }
  zqRect BoxAt(size_t i, int32_t at) const {
    return TextBox(cso, at, farEast ? FromUTF8(words[i].text).length() : words[i].text.length(), farEast);
  }
  zqRect Box(size_t i) const { return BoxAt(i, Locate(i, 0)); }

  zqTextLine& cso;
  bool farEast;
  Words words;
  Text narrow;
  WideText wide;
};

/// A word that has the form and the place of a page number.
struct zqFindPageNumKS::Candidate {
  size_t index = 0;
  Text text;
  zqRect box;
  int16_t pattern = zqPatternNone;
  uint32_t place = zqDirNone;
  // The last word before it that has not.
  Text previous;
  int32_t previousRight = 0;
};

zqFindPageNumKS::zqFindPageNumKS(uint32_t onMask, uint32_t exceptMask) : zqFindLinkStdKS(onMask, exceptMask) {
  SetProcessingOption(zqOptionNoLinks | zqOptionNoPageLabels);
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeAnnot;
  m_changes[zqModifyContainer] = zqAllTypes;
  m_keeperName = kPageNumberDefKeeper;
  m_useColumnData = true;
}

// A lone number in a corner has become an artifact by now. Its line counts as a paragraph of the page's text.
std::vector<zqCSO*> zqFindPageNumKS::Paragraphs(zqCSO& page) {
  std::vector<zqCSO*> paragraphs = zqFindLinkStdKS::Paragraphs(page);
  for (zqTextLine* line : zqLinesOf(page, zqTypeParagraph)) {
    const auto* const artifact = static_cast<const zqArtifact*>(line->GetMy(zqTypeArtifact));
    if (artifact == nullptr || artifact->m_kind != zqArtPagination || !IsUpright(*line)) continue;
    paragraphs.push_back(line);
    // The text area grows by the line, so that the bands of MayHaveLinks and the corners of
    // ValidatePageNumber are measured from the outermost number.
    m_pageRect.Enclose(line->m_visRect);
  }
  return paragraphs;
}

bool zqFindPageNumKS::MayHaveLinks(zqCSO& paragraph) {
  constexpr int32_t kLittleText = 1000;  // units of height
  constexpr uint32_t kMostHeadLines = 4;
  // A text area 3000 units high has bands of 300; one of 800 has two of 400, which meet in the
  // middle.
  const int32_t band = m_pageRect.Height() / (m_pageRect.Height() < kLittleText ? 2 : 10);
  const zqRect& rect = paragraph.m_visRect;
  return rect.top > m_pageRect.bottom - band ||
         (rect.bottom < m_pageRect.top + band &&
          paragraph.NumDescendentsOfType(zqTypeTextLine) <= kMostHeadLines);
}

void zqFindPageNumKS::GetLinks(zqCSO& paragraph) {
  if (paragraph.IsOfType(zqTypeTextLine)) return ReadLine(static_cast<zqTextLine&>(paragraph));
  for (zqTextLine* line : zqLinesOf(paragraph)) ReadLine(*line);
}

void zqFindPageNumKS::ReadLine(zqTextLine& cso) {
  const Line line(cso, m_farEastPage);
  Candidate word;
  for (; word.index < line.words.size() && m_links.size() < kMaxLinks; ++word.index) {
    word.box = line.Box(word.index);
    if (!word.box.IsValid()) continue;
    word.text = line.Plain(word.index);
    if (Contains(word.text, "c-")) word.text.ToUpper();  // a small C is hard to tell from a capital
    word.place = IsPageNumber(word.text, word.pattern) ? ValidatePageNumber(word.box) : zqDirNone;
    // A candidate that IsRejected turns down does not become previous, so the next one is still
    // compared with the last ordinary word.
    if (word.place == zqDirNone) {
      word.previous = word.text;
      word.previousRight = word.box.right;
    } else if (!IsRejected(line, word)) {
      AddLink(NewLink(zqLinkPageNumber, word.text, word.box));
    }
  }
}

uint32_t zqFindPageNumKS::ValidatePageNumber(const zqRect& box) const {
  // A second number must keep closer to the usual places.
  const bool first = m_links.empty();
  // A width of 1600 gives 420 for the first number and 210 for later ones.
  const int32_t tolerance = (m_pageRect.Width() / 4 + 20) / (first ? 1 : 2);
  const int64_t height = box.Height(), footLines = first ? 4 : 2;
  const int32_t middle = m_pageRect.Center().x;
  const bool centred = box.left >= middle - tolerance && box.right < middle + tolerance;
  if (box.top - m_pageRect.top < 4 * height) {
    // The zones overlap: at a width of 1600 from 0 the left one ends at 420 and the middle one
    // begins at 380. The corner is asked first and wins.
    if (box.right < m_pageRect.left + tolerance) return zqDirTop | zqDirLeft;
    if (centred) return zqDirTop;
    if (box.left > m_pageRect.right - tolerance) return zqDirTop | zqDirRight;
  }
  // The last line of a page that is half empty is not its foot.
  const int64_t roomBelow = int64_t{m_page->m_visRect.bottom} - m_pageRect.bottom;
  // For the first number the text must end below four fifths of the page, for later ones below two
  // thirds: past 2400 or 2000 when the page ends at 3000.
  if (m_pageRect.bottom - box.bottom < footLines * height && footLines * roomBelow < m_pageRect.bottom) {
    // Unlike at the head, a number here needs only to reach into the corner, not to lie wholly
    // inside it.
    if (box.left < m_pageRect.left + tolerance) return zqDirBottom | zqDirLeft;
    if (centred) return zqDirBottom;
    if (box.right > m_pageRect.right - tolerance) return zqDirBottom | zqDirRight;
  }
  return zqDirNone;
}

bool zqFindPageNumKS::IsRejected(const Line& line, const Candidate& number) const {
  const std::string_view text = View(number.text);
  const zqRect& lineRect = line.cso.m_visRect;

  // Part of a date, a sentence or a heading.
  if (IsDate(line.words, number.index) || Contains(number.text, ",") || IsOneOf(text.back(), kTrailing))
    return true;
  // After a month only a number in plain digits is taken for a day, but after "chapter" or
  // "section" any form belongs to the heading.
  if ((number.pattern == zqPatternArabic && HasMonth(number.previous)) || HasHeader(number.previous))
    return true;
  if (number.place == (zqDirTop | zqDirLeft) && number.index == 1 && number.pattern == zqPatternUpperRoman &&
      PageIndex() > zqFrontMatterEnd)
    return true;

  // Too close to other text.
  if ((number.place & zqDirRight) != 0 && number.previousRight > 0 &&
      2 * (number.box.left - number.previousRight) < number.box.Width())
    return true;
  // Once a number has been found, a line such as "Page 4 of 9" fails here with its four words,
  // while "4 of 9" gets past this test.
  if (number.place == zqDirBottom && !m_links.empty() && line.words.size() > 3) return true;
  if (number.place != zqDirTop && BigParentRegion(line, number)) return true;
  const bool named = !m_farEastPage && line.words.size() == 2 &&
                     (number.previous == "page" || number.previous == "Page" || number.previous == "PAGE");
  if (!named && BigSiblingGap(line, number, IsFirstLineOrLastLine(lineRect) ? 1 : 3)) return true;

  return IsTocItems(lineRect) || CloseToGraphic(lineRect);
}

bool zqFindPageNumKS::BigParentRegion(const Line& line, const Candidate& number) const {
  const zqCSO* const paragraph = line.cso.GetMy(zqTypeParagraph);
  // An artifact line need not lie in a paragraph, and then counts as its own block.
  const zqRect &block = (paragraph != nullptr ? paragraph : &line.cso)->m_visRect, &box = number.box;
  // For a number 30 units high and 40 wide, a block over 60 high is too big. A lower one passes if
  // it is up to 200 wide; a wider one must be no more than 45 high and not look like part of a
  // table.
  if (block.Height() > 2 * box.Height()) return true;
  if (block.Width() <= 5 * box.Width()) return false;
  return block.Height() > 3 * box.Height() / 2 || IsTableCell(line, number);
}

// The nearest line with the same margin has a number of the same form at the same place.
bool zqFindPageNumKS::IsTableCell(const Line& line, const Candidate& number) const {
  const zqRect& own = line.cso.m_visRect;
  zqTextLine* nearest = nullptr;
  int64_t least = INT64_MAX;
  for (zqTextLine* other : ParagraphLines(*m_page)) {
    const zqRect& rect = other->m_visRect;
    const int64_t distance = std::min(Distance(rect.bottom, own.top), Distance(rect.top, own.bottom));
    if (other == &line.cso || Distance(rect.left, own.left) >= own.Height() || distance >= least) continue;
    nearest = other;
    least = distance;
  }
  if (nearest == nullptr) return false;
  const Line row(*nearest, m_farEastPage);
  for (size_t i = 0; i < row.words.size(); ++i) {
    int16_t pattern = zqPatternNone;
    if (IsPageNumber(row.Plain(i), pattern) && pattern == number.pattern &&
        Distance(row.Box(i).left, number.box.left) < own.Height())
      return true;
  }
  return false;
}

bool zqFindPageNumKS::IsTocItems(const zqRect& area) const {
  const std::vector<zqLink*> items = zqLinksOf(GetKeeper(zqKeeperPage, kTocItemsOnThisPageKeeper));
  return std::any_of(items.begin(), items.end(),
                     [&](const zqLink* item) { return RectsOverlap(item->rect, area); });
}

// Whether the word beside the number is nearer than so many times the number's height.
bool zqFindPageNumKS::BigSiblingGap(const Line& line, const Candidate& number, int32_t factor) {
  constexpr int32_t kLeeway = 10;  // units
  // The first word is compared with the one after it, any other with the one before. A number
  // alone in its line has no neighbour and passes.
  const size_t neighbour = number.index > 0 ? number.index - 1 : 1;
  if (neighbour >= line.words.size() || IsEmpty(line.words[neighbour].text)) return false;
  if (factor == 1 && IsBullet(line.words[neighbour].text)) return false;
  const zqRect& own = number.box;
  // The neighbour's text may occur at several places in the line, so they are tried in turn; box
  // != own leaves out the number itself, as in "3 3".
  for (int32_t at = line.Locate(neighbour, 0); at >= 0; at = line.Locate(neighbour, at + 1)) {
    const zqRect box = line.BoxAt(neighbour, at);
    const int64_t gap = std::min(Distance(own.left, box.right), Distance(box.left, own.right));
    // At a height of 30 the limit is 20 units with factor 1 and 80 with factor 3.
    if (box != own && gap <= int64_t{factor} * own.Height() - kLeeway) return true;
  }
  return false;
}

bool zqFindPageNumKS::IsFirstLineOrLastLine(const zqRect& line) const {
  const int64_t height = line.Height();
  // Being near the top or bottom is not enough: a short centred line is far from both sides, and
  // its number must keep the wider gap.
  return std::min(Distance(line.top, m_pageRect.top), Distance(line.bottom, m_pageRect.bottom)) <= height &&
         std::min(Distance(line.left, m_pageRect.left), Distance(line.right, m_pageRect.right)) <= 2 * height;
}

bool zqFindPageNumKS::CloseToGraphic(const zqRect& line) const {
  zqRect reach = Inflated(line, 2 * line.Height(), 0);
  reach.left = std::max(reach.left, 0);
  const std::vector<zqCSO*> drawings = zqCollect(*m_page, zqAnyDrawing);
  return std::any_of(drawings.begin(), drawings.end(),
                     [&](const zqCSO* drawing) { return RectsOverlap(drawing->m_visRect, reach); });
}
