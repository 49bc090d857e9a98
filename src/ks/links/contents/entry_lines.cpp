/*
 * Turns the entries of a contents page into structure. The loose text lines under an entry's
 * rectangle are gathered, brought into one line or, over several rows, into one paragraph where
 * possible, and then cut into label, page number, leader and title. Each entry changes the page's
 * tree, so the lines are looked up afresh for the next one, and those already in a container are
 * passed over. The cuts must keep their order, because each works on what the one before has left;
 * the remainder is the title.
 */
#include "ks/links/contents/entry_lines.h"

#include <cmath>
#include <deque>

#include "foundation/onedset.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/contents/item_paragraphs.h"
#include "ks/links/page_number_util.h"
#include "ks/links/words.h"
#include "ks/text/lines/line_tools.h"
#include "model/obj_list.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/walk.h"

namespace links {
namespace {

using Lines = std::deque<zqTextLine*>;

constexpr int32_t kMargin = 10;  // units; what is shorter is not cut off a line

// --- The lines of an entry

/// The upright lines in the rectangle that are in no container yet.
std::vector<zqTextLine*> LooseLinesIn(zqCSO& page, const zqRect& rect) {
  // The lines are listed first, so that no later step moves or deletes them while the walk is
  // still under way.
  std::vector<zqTextLine*> lines;
  zqTreeWalk walk(&page);
  bool enter = true;
  while (zqCSO* object = walk.Next(enter)) {
    const bool near = RectsOverlap(object->m_visRect, rect), line = object->IsOfType(zqTypeTextLine);
    if (line && near && IsInParagraph(*object) && IsUpright(*object))
      lines.push_back(static_cast<zqTextLine*>(object));
    // Decides whether the walk goes down into this object. A paragraph off the rectangle is passed
    // over whole, while other groups are entered wherever their own rectangle lies.
    enter = !line && (near || !object->IsOfType(zqTypeParagraph));
  }
  return lines;
}

/// multiRow tells whether they stand on more than one row.
Lines CollectTLines(zqTocPage& page, const zqRect& entryRect, bool& multiRow) {
  Lines lines;
  OneDSet rows;
  float previousBaseline = 0;
  bool baselineJump = false;
  for (zqTextLine* line : LooseLinesIn(page.cso, entryRect)) {
    const zqRect& rect = line->m_visRect;
    const float baseline = line->BaseLine(true);
    // A jump of more than half the line's size means a new row even where the boxes overlap: at a
    // size of 12, baselines 100 and 107 give 14 > 12. A previous baseline of 0 stands for no line
    // before.
    const bool newRow =
        previousBaseline > 0 && 2 * std::abs(baseline - previousBaseline) > static_cast<float>(line->Block());
    if (!page.horizontalPage || line->WritingMode() == zqWriteTbRl) {
      if (lines.empty() || rect.bottom < lines.front()->m_visRect.top) lines.push_front(line);
      rows += rect.XProj();
    } else if (Grazes(*line, entryRect)) {
      // The line is left out of the entry, and its baseline is not compared with that of the next
      // line either.
      page.collectedFlag = true;
      continue;
    } else {
      lines.push_back(line);
      rows += rect.YProj();
    }
    baselineJump |= newRow;
    previousBaseline = baseline;
  }
  multiRow = lines.size() > 1 && (rows.Count() > 1 || (baselineJump && page.horizontalPage));
  return lines;
}

/// A new line, in the place of the first, with the text of all. Figures and artifacts stay where they are.
zqTextLine* MakeOneTextLine(const Lines& lines) {
  zqTextLine* const joined =
      zqPlace(std::make_unique<zqTextLine>(true), *lines.front(), &zqCSO::InsertBefore);
  // Nothing has been moved yet, so the old lines stay whole and the caller passes over the entry.
  if (joined == nullptr) return nullptr;
  for (const zqTextLine* line : lines) {
    for (zqCSO* kid : zqAllKids(*line)) {
      if (kid->IsOfType(zqTypeTextRun | zqTypeContainer)) joined->Append(kid);
    }
  }
  joined->CalculateBounds(false, zqDefaultShift);
  joined->CalculateWritingMode();
  joined->CalculateBaseLine();
  joined->SetOrientation(zqOrientUpright, true);
  joined->SetOrientation(zqOrientUpright, false);
  joined->Parent()->CalculateBounds(false, zqDefaultShift);
  return joined;
}

// Runs after the text has moved into the joined line. A line left empty is deleted; one that still
// holds a figure or an artifact is measured anew. The parent is read first, because the line may
// be gone when it is needed.
void PurgeOldTextLines(const Lines& lines) {
  for (zqTextLine* line : lines) {
    zqCSO* const paragraph = line->Parent();
    if (line->NumKids(true) == 0) {
      zqCSO::Delete(line, false);
    } else {
      line->CalculateBounds(false, zqDefaultShift);
    }
    if (paragraph->NumKids() > 0) paragraph->CalculateBounds(false, zqDefaultShift);
  }
}

// --- An entry in two paragraphs

bool AllKidsIncludedInArr(zqParagraph& paragraph, const Lines& lines) {
  // Text lines alone are compared, so a path in the paragraph does not count against it. A
  // paragraph without lines passes.
  const std::vector<zqTextLine*> own = zqLinesOf(paragraph);
  return std::all_of(own.begin(), own.end(),
                     [&](zqTextLine* line) { return std::count(lines.begin(), lines.end(), line) != 0; });
}

/// Moves all that one paragraph holds into another, and deletes it.
void MergeInto(zqParagraph& from, zqParagraph& to, bool bySerial) {
  zqObjList<zqCSO> kids;
  for (zqCSO* kid : zqAllKids(from)) kids.add(*kid);
  // If the move fails, the paragraph stays with what it holds.
  if (kids.MoveUnder(&to, false, bySerial)) zqCSO::Delete(&from, false);
  to.CalculateAspects(true);
}

/// The entry's share of two paragraphs becomes a third between them.
void GatherBetween(zqTocPage& page, zqParagraph& first, zqParagraph& second, const zqRect& entryRect) {
  constexpr int32_t kLikely = 90;  // confidence
  // The objects are listed before SplitOff moves them, since moving a kid would break the step to
  // its next sibling.
  std::vector<zqCSO*> objects;
  for (const zqParagraph* paragraph : {&first, &second}) {
    for (zqCSO* kid = paragraph->FirstKid(); kid != nullptr; kid = kid->Next()) {
      if (kid->IsOfType(zqTypeTextLine | zqAnyPath) && RectsOverlap(kid->m_visRect, entryRect))
        objects.push_back(kid);
    }
  }
  zqParagraph* const item = SplitOff(first, objects, first);
  if (item == nullptr) return;
  // The second paragraph may have lost its first line, so its baseline comes from the line that is
  // first now, or is 0 when none is left.
  zqTextLine* const line = FirstLineOf(second);
  second.m_baseline = line != nullptr ? line->BaseLine(true) : 0;
  second.SetSpaceBefore(0, true);
  second.CalculateBounds(false, zqDefaultShift);
  item->CalculateAspects(true);
  MarkAsTocItem(page, *item, kLikely);
}

// Deals with the first two neighbouring lines that have different parents. If the entry holds all
// lines of the second paragraph, that one goes into the first; failing that, a first paragraph
// held completely goes into the second. If both have lines outside the entry, only the entry's
// share is taken out. The casts rely on LooseLinesIn, which admits only lines in a paragraph.
void ReDoParagraphs(zqTocPage& page, const zqRect& entryRect, const Lines& lines) {
  const auto pair = std::adjacent_find(
      lines.begin(), lines.end(), [](zqTextLine* a, zqTextLine* b) { return a->Parent() != b->Parent(); });
  if (pair == lines.end()) return;
  auto& first = static_cast<zqParagraph&>(*pair[0]->Parent());
  auto& second = static_cast<zqParagraph&>(*pair[1]->Parent());
  if (AllKidsIncludedInArr(second, lines)) {
    MergeInto(second, first, false);
  } else if (AllKidsIncludedInArr(first, lines)) {
    // The merged paragraph will begin with the lines of the first, so it takes over that baseline,
    // which must be read before the first is deleted.
    second.m_baseline = first.BaseLine(false);
    MergeInto(first, second, true);
  } else {
    GatherBetween(page, first, second, entryRect);
  }
}

// --- Cutting a line

/// What has become of a line. Without a part nothing has; without a rest the whole line is that part.
struct Cut {
  zqTextLine* part = nullptr;
  zqTextLine* rest = nullptr;
};

/// The line keeps what lies left of x. Null when it cannot be cut there.
zqTextLine* CutAt(zqTextLine& line, int32_t x) {
  // Both pieces are measured anew, because the next cut compares its box with the line's
  // rectangle.
  auto* const right = static_cast<zqTextLine*>(line.Split(x, true, true, false));
  if (right == nullptr) return nullptr;
  for (zqTextLine* piece : {&line, right}) {
    piece->CalculateRect(false);
    piece->CalculateBaseLine();
  }
  return right;
}

/// Cuts off what begins with this box, unless that is where the line begins.
Cut CutEnd(zqTextLine& line, const zqRect& box) {
  // With the line beginning at 500, a box at 508 gives no cut and one at 511 does. The difference
  // is taken in 64 bits so that it cannot overflow.
  const bool inside = box.IsValid() && std::abs(int64_t{box.left} - line.m_visRect.left) > kMargin;
  return {inside ? CutAt(line, box.left) : nullptr, &line};
}

template <class T>
constexpr bool kIsWide = std::is_same_v<T, wchar_t>;

// Here the part is the left piece: "2.3 Scope" with the label "2.3" leaves the label in the given
// line, and the new line is the rest. A label that ends within kMargin of the line's right edge
// takes the whole line. Without a valid box, or when the split fails, nothing is cut.
template <class T>
Cut GetFirstPartOfTextLine(zqTextLine& line, const zqTmpStr<T>& text, const zqTmpStr<T>& label) {
  const int32_t at = IsEmpty(label) ? -1 : Find(text, label);
  const zqRect box = TextBox(line, at, label.length(), kIsWide<T>);
  if (!box.IsValid()) return {};
  if (text.length() <= label.length() || box.right + kMargin >= line.m_visRect.right) return {&line};
  zqTextLine* const rest = CutAt(line, box.right);
  return rest != nullptr ? Cut{&line, rest} : Cut{};
}

// Searches from the end, as the title may hold the same digits: in "1984 revisited 19" the number
// 19 is found at 15, not at 0.
template <class T>
Cut GetPageNumTextLine(zqTextLine& line, const zqTmpStr<T>& text, const zqTmpStr<T>& pageText) {
  const int32_t at = IsEmpty(pageText) ? -1 : FindLast(text, pageText);
  if (at < 0) return {};
  if (text.length() == pageText.length()) return {&line};
  return CutEnd(line, TextBox(line, at, pageText.length(), kIsWide<T>));
}

// Takes everything from the first pair of dots to the end of the line, so the page number must be
// off by now. "Scope....." is cut at 5.
Cut GetDotLeaderTextLine(zqTextLine& line) {
  const Text text = NarrowTextOf(line);
  const Text dots = Contains(text, "..") ? ".." : ". .";
  const int32_t at = Find(text, dots);
  if (at < 0) return {};
  return IsAllDot(text) ? Cut{&line} : CutEnd(line, TextBox(line, at, dots.length()));
}

Cut GetCJKDotLeaderTextLine(zqTextLine& line) {
  const WideText text = WideTextOf(line);
  int16_t start = 0;
  if (!zqPageNumberUtil::ContainsDotLeaderCJK(text, start)) return {};
  return IsAllDotSpaceCJK(text) ? Cut{&line}
                                : CutEnd(line, TextBox(line, start, text.length() - start, true));
}

/// Puts the part into its container, and the rest in the place of the line. False when there is no rest.
bool WrapPart(zqTocPage& page, const Cut& cut, zqTextLine*& line, const char* tag, uint16_t confidence) {
  // The line is a reference into the caller's list, so the list follows each cut.
  if (cut.part == nullptr) return true;
  if (zqContainer* container = zqWrap(*cut.part, tag)) page.source.SetConfidence(*container, confidence);
  line = cut.rest;
  return line != nullptr;
}

void WrapParts(zqTocPage& page, const zqTocStructure& entry, Lines& lines) {
  constexpr int32_t kLikely = 90;  // confidence
  const bool wide = page.farEastPage;
  // With a single line both names mean the same element, so the number is looked for in what the
  // label has left. An early return means that a cut has used up its line; it also keeps that null
  // pointer out of the loop below.
  zqTextLine *&first = lines.front(), *&last = lines.back();
  Cut cut = wide ? GetFirstPartOfTextLine(*first, WideTextOf(*first), entry.m_wlabel)
                 : GetFirstPartOfTextLine(*first, NarrowTextOf(*first), entry.m_label);
  if (!WrapPart(page, cut, first, kTocLabel, kLikely)) return;
  cut = wide ? GetPageNumTextLine(*last, WideTextOf(*last), entry.m_wpageText)
             : GetPageNumTextLine(*last, NarrowTextOf(*last), entry.m_pageText);
  if (!WrapPart(page, cut, last, kTocPage, 100)) return;
  cut = wide ? GetCJKDotLeaderTextLine(*last) : GetDotLeaderTextLine(*last);
  if (!WrapPart(page, cut, last, kTocLeader, 100)) return;

  // The container is placed at the last line and then draws in the lines of the earlier rows as
  // well.
  zqContainer* const title = zqPlace(zqNewContainer(kTocTitle), *last, &zqCSO::InsertBefore);
  if (title == nullptr) return;
  for (zqTextLine* line : lines) title->Append(line);
  title->CalculateBounds(false, zqDefaultShift);
  page.source.SetConfidence(*title, 100);
}

}  // namespace

// Several lines on one row are joined first, because label and number are each looked for in the
// text of a single line. Lines on different rows stay separate. After the purge the old pointers
// may be dead, so the list is replaced at once.
void DoTocItems(zqTocPage& page) {
  for (const zqTocStructure& entry : page.tocEntries) {
    bool multiRow = false;
    Lines lines = CollectTLines(page, entry.m_rect, multiRow);
    if (multiRow) {
      ReDoParagraphs(page, entry.m_rect, lines);
    } else if (lines.size() > 1) {
      zqTextLine* const joined = MakeOneTextLine(lines);
      if (joined == nullptr) continue;
      PurgeOldTextLines(lines);
      lines = {joined};
    }
    if (!lines.empty()) WrapParts(page, entry, lines);
  }
}

}  // namespace links
