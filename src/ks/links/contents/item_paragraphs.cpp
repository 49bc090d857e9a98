#include "ks/links/contents/item_paragraphs.h"

#include <cmath>
#include <optional>
#include <utility>

#include "foundation/contents_titles.h"
#include "foundation/onedset.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/links/contents/entry_ids.h"
#include "ks/links/contents/entry_list.h"
#include "ks/text/lines/line_tools.h"
#include "model/obj_list.h"
#include "model/paragraph.h"
#include "model/text_line.h"

namespace links {
namespace {

std::vector<zqParagraph*> ParagraphsOf(zqCSO& root) { return zqCollect<zqParagraph>(root, zqTypeParagraph); }

std::vector<zqCSO*> Tagged(zqParagraph& paragraph, const char* tag) {
  std::vector<zqCSO*> containers = zqCollect(paragraph, zqTypeContainer);
  std::erase_if(containers, [tag](zqCSO* container) { return !zqIsTagged(*container, tag); });
  return containers;
}

bool HoldsContents(zqParagraph& paragraph) {
  const auto tags = {kTocTitle, kTocLabel, kTocLeader, kTocPage};
  return std::any_of(tags.begin(), tags.end(),
                     [&](const char* tag) { return !Tagged(paragraph, tag).empty(); });
}

std::vector<zqTextLine*> LooseLines(const zqParagraph& paragraph) {
  std::vector<zqTextLine*> lines;
  for (zqCSO* kid = paragraph.FirstKid(); kid != nullptr; kid = kid->Next()) {
    if (kid->IsOfType(zqTypeTextLine)) lines.push_back(static_cast<zqTextLine*>(kid));
  }
  return lines;
}

OneDSet RowsOf(const std::vector<zqTextLine*>& lines) {
  OneDSet rows;
  for (const zqTextLine* line : lines) rows += line->m_visRect.YProj();
  return rows;
}

/// The rows of a paragraph that has several, and containers among them.
struct MixedRows {
  explicit MixedRows(zqParagraph& paragraph) : all(RowsOf(zqLinesOf(paragraph))) {
    if (all.Count() > 1 && paragraph.HasDescendentsOfType(zqTypeContainer))
      loose = RowsOf(LooseLines(paragraph));
  }
  bool FirstIsLoose() const { return loose.Count() > 0 && loose.GetFirstSegm() == all.GetFirstSegm(); }
  bool LastIsLoose() const { return loose.Count() > 0 && loose.GetLastSegm() == all.GetLastSegm(); }

  OneDSet all, loose;
};

// --- Splitting

enum class Move { kEntries, kLooseLines };

/// Moves what lies below y into a new item, after the paragraph itself unless another one is given. Null when
/// there is nothing to move.
zqParagraph* SplitParagraph(zqTocPage& page, zqParagraph& paragraph, int32_t y, Move what,
                            zqCSO* after = nullptr) {
  constexpr int32_t kLikely = 80;  // confidence
  zqRect zone = paragraph.m_visRect;
  zone.top = y;
  std::vector<zqCSO*> objects;
  for (zqCSO* kid = paragraph.FirstKid(); kid != nullptr; kid = kid->Next()) {
    if (!RectsOverlap(kid->m_visRect, zone)) continue;
    // Lines after the first entry that moves go with it, or they would be read before it.
    const bool moves = what == Move::kLooseLines        ? kid->IsOfType(zqTypeTextLine)
                       : kid->IsOfType(zqTypeContainer) ? !(page.collectedFlag && Grazes(*kid, zone))
                                                        : !objects.empty();
    if (moves) objects.push_back(kid);
  }
  const float spaceAfter = paragraph.m_spaceAfter;
  zqParagraph* const lower = SplitOff(paragraph, objects, after != nullptr ? *after : paragraph);
  if (lower == nullptr) return nullptr;
  lower->SetSpaceAfter(spaceAfter, true);
  lower->SetLeftMargin(paragraph.m_leftMargin, true);
  lower->SetRightMargin(paragraph.m_rightMargin, true);
  lower->SetLeading(paragraph.m_leading, true);
  lower->SetHorzAlign(paragraph.m_horzAlign, true);
  page.source.SetConfidence(paragraph, kLikely);
  MarkAsTocItem(page, *lower, kLikely);
  return lower;
}

/// Leaves a first row that is no entry, such as "Contents", in a paragraph of its own.
void SplitOffHeader(zqTocPage& page, zqParagraph& paragraph, int32_t below) {
  SplitParagraph(page, paragraph, below, Move::kEntries);
  paragraph.m_isListItem = false;
  paragraph.SetType(zqTextBody, true);
}

/// Splits between every two titles.
void DoParagraph(zqTocPage& page) {
  bool firstSplit = true;
  for (zqParagraph* paragraph : ParagraphsOf(page.cso)) {
    while (paragraph != nullptr && HoldsContents(*paragraph)) {
      MarkAsTocItem(page, *paragraph, 100);
      const std::vector<zqCSO*> titles = Tagged(*paragraph, kTocTitle);
      if (titles.size() < 2) break;
      const int32_t between =
          zqClampCoord((int64_t{titles[0]->m_visRect.bottom} + titles[1]->m_visRect.top) / 2);
      zqParagraph* const lower = SplitParagraph(page, *paragraph, between, Move::kEntries);
      if (!std::exchange(firstSplit, false)) paragraph->SetIndent(0, true);
      if (titles[0]->GetMy(zqTypeParagraph) != paragraph) break;  // side by side: no cut divides them
      paragraph = lower;
    }
  }
}

/// A word such as "Page" over the column of numbers is no part of the first entry.
void SplitTopMixedParagraphs(zqTocPage& page) {
  constexpr int32_t kWidestHeader = 200;  // units
  zqRect topThird = page.pageRect;
  topThird.bottom = topThird.top + topThird.Height() / 3;
  for (zqCSO* region : zqCollect(page.cso, zqTypeRegion)) {
    if (!RectsOverlap(region->m_visRect, topThird)) return;
    for (zqParagraph* paragraph : ParagraphsOf(*region)) {
      const std::vector<zqTextLine*> loose = LooseLines(*paragraph);
      if (loose.size() != 1 || !paragraph->HasKidsOfType(zqTypeContainer)) continue;
      const OneDSet rows = RowsOf(zqLinesOf(*paragraph));
      const zqRect& header = loose[0]->m_visRect;
      if (rows.Count() < 2 || header.bottom > rows.GetFirstSegm().end ||
          paragraph->m_visRect.right > header.left + kWidestHeader)
        continue;
      const int32_t firstGap = segm::Middle({rows.GetSegm(0).end, rows.GetSegm(1).start});
      SplitOffHeader(page, *paragraph, firstGap);
    }
  }
}

/// The lowest of the paragraphs that overlap this one; null when none does.
zqParagraph* OverlapWithOtherParagraphs(zqCSO& page, const zqParagraph& paragraph) {
  zqParagraph* lowest = nullptr;
  for (zqParagraph* other : ParagraphsOf(page)) {
    if (other != &paragraph && RectsOverlap(other->m_visRect, paragraph.m_visRect) &&
        (lowest == nullptr || other->m_visRect.top > lowest->m_visRect.top))
      lowest = other;
  }
  return lowest;
}

/// A loose first or last row with other paragraphs between it and the entry is no part of that.
void SplitOverlappedParagraphs(zqTocPage& page) {
  for (zqParagraph* paragraph : ParagraphsOf(page.cso)) {
    const MixedRows rows(*paragraph);
    zqParagraph* const other =
        rows.loose.Count() == 1 ? OverlapWithOtherParagraphs(page.cso, *paragraph) : nullptr;
    if (other == nullptr) continue;
    if (rows.FirstIsLoose()) {
      SplitParagraph(page, *paragraph, rows.loose.End() + 1, Move::kEntries);
    } else if (rows.LastIsLoose()) {
      const bool isBetween = other->m_visRect.top < rows.loose.Start();
      SplitParagraph(page, *paragraph, rows.loose.Start() - 1, Move::kLooseLines,
                     isBetween ? other : nullptr);
    }
  }
}

// --- Titles that begin in an earlier row

/// The title that earlier lines may join: the last one, unless a label has opened the entry.
zqCSO* OpenTitle(zqParagraph& paragraph) {
  const std::vector<zqCSO*> titles = Tagged(paragraph, kTocTitle);
  return titles.empty() || !Tagged(paragraph, kTocLabel).empty() ? nullptr : titles.back();
}

void MoveIntoTitle(const std::vector<zqTextLine*>& lines, zqCSO& title, zqParagraph& item) {
  zqObjList<zqCSO> list;
  for (zqTextLine* line : lines) list.add(*line);
  if (lines.empty() || !list.MoveUnder(&title, false, true)) return;
  item.m_baseline = lines.front()->BaseLine(true);
  item.CalculateBounds(false, zqDefaultShift);
  item.CalculateAspects(true);
  // They may come from the region above.
  if (zqCSO* const region = item.GetMy(zqTypeRegion)) region->CalculateRect(true);
}

bool BeginInOneFont(const zqCSO& text, const zqCSO& title) {
  const zqTextRun *own = FirstRunOf(text), *other = FirstRunOf(title);
  if (own == nullptr || other == nullptr) return false;
  const Font a(own), b(other);
  return a.size == b.size && BeSameFontFamily(a.name, b.name);
}

/// Makes an item that is all title.
bool ConvertToItem(zqTocPage& page, zqParagraph& paragraph) {
  constexpr int32_t kLikely = 80;  // confidence
  const std::vector<zqTextLine*> lines = LooseLines(paragraph);
  zqContainer* const title = lines.empty() ? nullptr : zqWrap(*lines.front(), kTocTitle);
  if (title == nullptr) return false;
  for (zqTextLine* line : lines) title->Append(line);
  title->CalculateBounds(false, zqDefaultShift);
  page.source.SetConfidence(*title, kLikely);
  paragraph.m_isListItem = true;
  paragraph.SetType(zqTextTocItem, true);
  return true;
}

/// Whether a row stands over the contents, and not only over a part of them.
bool HeadsContents(zqTextLine& row, zqParagraph& below) {
  const zqTextRun *own = FirstRunOf(row), *entry = FirstRunOf(*zqLinesOf(below).back());
  return IsTitleOfContents(View(WideTextOf(row))) ||
         (own != nullptr && entry != nullptr && Font(own).size > Font(entry).size);
}

/// A loose first row heads the contents, begins the title or is the title of a part, which has letters of its
/// own or a label behind it. A loose last row begins the next entry.
void SplitMixedParagraphs(zqTocPage& page) {
  for (zqParagraph* paragraph : ParagraphsOf(page.cso)) {
    const MixedRows rows(*paragraph);
    const bool first = rows.FirstIsLoose(), last = rows.LastIsLoose();
    if (rows.loose.Count() != first + last) continue;
    if (last) SplitParagraph(page, *paragraph, rows.loose.GetLastSegm().start - 1, Move::kLooseLines);
    if (!first) continue;
    const int32_t below = rows.all.GetFirstSegm().end + 1;
    const std::vector<zqTextLine*> lines = LooseLines(*paragraph);
    zqCSO* const title = OpenTitle(*paragraph);
    if (HeadsContents(*lines.front(), *paragraph)) {
      SplitOffHeader(page, *paragraph, below);
    } else if (title != nullptr && BeginInOneFont(*lines.front(), *title)) {
      MoveIntoTitle(lines, *title, *paragraph);
    } else if (SplitParagraph(page, *paragraph, below, Move::kEntries) != nullptr) {
      ConvertToItem(page, *paragraph);
    }
  }
}

/// Whether a title goes on below a line: its first word had no room left there, where titles end.
bool GoesOnBelow(const zqParagraph& above, const zqCSO& title, int32_t end) {
  const std::vector<zqTextLine*> lines = LooseLines(above);
  zqTextLine* const next = FirstLineOf(title);
  if (lines.size() != 1 || next == nullptr) return false;
  const zqRect& place = lines.front()->m_visRect;
  const zqRect word = TextBox(*next, 0, GetTheFirstWord(NarrowTextOf(*next)).length());
  return word.IsValid() && place.right + word.Width() >= end &&
         next->m_visRect.top - place.bottom < place.Height() && next->m_visRect.top > place.top;
}

/// The title of the second paragraph, when the first is an item of loose lines in its font, or its beginning;
/// else null.
zqCSO* ShouldBeMerged(zqParagraph& first, zqParagraph& second, int32_t endOfTitles) {
  if (first.HasKidsOfType(zqTypeContainer) || second.HasKidsOfType(zqTypeTextLine)) return nullptr;
  zqCSO* const title = OpenTitle(second);
  if (title == nullptr || (first.Type() != zqTextTocItem && !GoesOnBelow(first, *title, endOfTitles)))
    return nullptr;
  return BeginInOneFont(first, *title) ? title : nullptr;
}

void DeleteEmptyParagraphs(zqCSO& page) {
  std::vector<zqParagraph*> paragraphs = ParagraphsOf(page);
  std::erase_if(paragraphs, [](const zqParagraph* paragraph) { return paragraph->NumKids(true) > 0; });
  for (zqParagraph* paragraph : paragraphs) zqCSO::Delete(paragraph, false);
}

void MergeTOCITitles(zqTocPage& page) {
  const std::vector<zqParagraph*> paragraphs = ParagraphsOf(page.cso);
  int32_t end = 0;  // of the longest title
  for (zqParagraph* paragraph : paragraphs) {
    for (const zqCSO* title : Tagged(*paragraph, kTocTitle)) end = std::max(end, title->m_visRect.right);
  }
  for (size_t i = 0; i + 1 < paragraphs.size(); ++i) {
    zqParagraph &first = *paragraphs[i], &second = *paragraphs[i + 1];
    zqCSO* const title = ShouldBeMerged(first, second, end);
    if (title == nullptr || !first.HasKidsOfType(zqTypeTextLine)) continue;
    MoveIntoTitle(LooseLines(first), *title, second);
    zqCSO* emptied = &first;
    while (emptied->IsOfType(zqTypeParagraph | zqTypeRegion) && emptied->NumKids(true) == 0)
      zqCSO::Delete(std::exchange(emptied, emptied->Parent()), false);
    ++i;
  }
}

// --- Headings between the entries

bool BeAllAlpha(const Text& text, bool allowPunct) {
  const uint8_t classes = zqCharSpace | zqCharUpper | zqCharLower | (allowPunct ? zqCharPunct : 0);
  return text.NumCharsOfType(classes) == text.length();
}

/// The text of a paragraph of exactly one line; else none.
Text SingleLine(const zqParagraph& paragraph) {
  return paragraph.NumDescendentsOfType(zqTypeTextLine) == 1 ? NarrowTextOf(*FirstLineOf(paragraph)) : Text();
}

/// "PART II The harbour"
bool IsFirstSectionPg(const Text& text) {
  const Words words = ExtractWords(text);
  return words.size() > 2 && words[0].text == "PART" && IsRomanIdNumber(words[1].text, false);
}

/// "3 Harbours" over "3.1 Piers"
bool CountsOver(zqParagraph& paragraph, zqParagraph& next) {
  const Text count = GetTheFirstWord(SingleLine(paragraph));
  return !IsEmpty(count) && FirstLineOf(next) != nullptr && !HeadsContents(*FirstLineOf(paragraph), next) &&
         View(NarrowTextOf(*FirstLineOf(next))).starts_with(std::string(View(count)) + '.');
}

bool IsWordOfPage(const zqParagraph& paragraph) {
  return Trimmed(SingleLine(paragraph)).IsEqualTo("page", false);
}
/// Whether the contents end above a paragraph, and others may begin below it.
bool IsOutside(const zqTocPage& page, const zqParagraph& paragraph) {
  return !page.columns.empty() && std::ranges::none_of(page.columns, [&](const zqRect& column) {
    return RectsOverlap(column, paragraph.m_visRect);
  });
}
bool IsItem(const zqParagraph* paragraph) { return paragraph->Type() == zqTextTocItem; }

/// The page to which an item leads; 0 when that has no number.
int32_t PageOf(zqParagraph& item) {
  const std::vector<zqTextLine*> lines = zqLinesOf(item);
  const Words words = lines.empty() ? Words() : ExtractWords(NarrowTextOf(*lines.back()));
  return words.empty() ? 0 : static_cast<int>(words.back().text);
}
/// Whether another list begins between two items, such as that of the figures: its pages count anew.
bool BeginsList(zqParagraph& before, zqParagraph& after) {
  const int32_t page = PageOf(after);
  return page > 0 && page < PageOf(before);
}

void ChangeSectionPgToTOCI(zqTocPage& page) {
  const std::vector<zqParagraph*> all = ParagraphsOf(page.cso);
  const auto afterItems = static_cast<size_t>(all.rend() - std::find_if(all.rbegin(), all.rend(), IsItem));
  int32_t converted = 0;
  bool inParts = false;  // the contents are divided into parts, whose headings may be of several paragraphs
  for (size_t i = 1; i + 1 < afterItems; ++i) {
    zqParagraph& current = *all[i];
    const zqTextType type = current.Type();
    if ((type != zqTextBody && type != zqTextRunningFoot) || IsOutside(page, current)) continue;
    inParts |= type == zqTextBody && IsItem(all[i + 1]) && IsFirstSectionPg(SingleLine(current));
    const bool isAmidItems = IsItem(all[i - 1]) && IsItem(all[i + 1]);
    if (isAmidItems && BeginsList(*all[i - 1], *all[i + 1])) {
      current.SetType(zqTextBody, true);
    } else if (inParts || (isAmidItems && !IsWordOfPage(current)) ||
               (IsItem(all[i + 1]) && CountsOver(current, *all[i + 1]))) {
      converted += ConvertToItem(page, current);
    }
  }
  // A page of twelve paragraphs, four of them headings, ends in a fifth.
  if (all.size() == 12 && converted == 4 && !IsItem(all.back())) {
    const Text text = SingleLine(*all.back());
    if (!IsEmpty(text) && BeAllAlpha(text, true)) ConvertToItem(page, *all.back());
  }
}

// --- Alignment

struct Measured {
  zqAlign align = zqAlignNone;
  float leftMargin = 0, indent = 0;
};

/// How the lines are aligned if they are not centred.
std::optional<Measured> Measure(zqParagraph& item) {
  Measured found;
  bool centred = false;
  float start = 0, end = 0, spread = 0;
  if (!item.GetAlignment(found.align, centred, true, false, start, end, found.indent, spread))
    return std::nullopt;
  zqRect thread;
  item.GetThreadRect(thread);
  const float margin = start - static_cast<float>(item.Start(&thread));
  found.leftMargin = std::abs(margin) < spread / 2 ? 0 : margin;
  return found;
}

void Apply(const Measured& layout, zqParagraph& item) {
  item.SetHorzAlign(layout.align, true);
  item.SetLeftMargin(layout.leftMargin, true);
  item.SetIndent(layout.indent, true);
}

/// Lines that fill the width look centred. Such items are measured again, or go with the majority.
void CheckTOCIAlignment(zqCSO& page) {
  int32_t total = 0, indented = 0, justified = 0, started = 0;
  float indentSum = 0;
  std::vector<std::pair<zqParagraph*, Measured>> waiting;
  for (zqParagraph* item : ParagraphsOf(page)) {
    if (!IsItem(item) && item->Type() != zqTextListItem) continue;
    if (item->m_horzAlign == zqAlignCenter) {
      const std::optional<Measured> layout = Measure(*item);
      if (layout && layout->align == zqAlignNone) waiting.emplace_back(item, *layout);
      if (!layout || layout->align == zqAlignNone) continue;
      Apply(*layout, *item);
      item->SetRightMargin(0, true);
    }
    ++total;
    indented += item->m_indent != 0;
    indentSum += item->m_indent;
    justified += item->m_horzAlign == zqAlignJustify;
    started += item->m_horzAlign == zqAlignStart;
  }
  for (auto& [item, layout] : waiting) {
    layout.align = justified > started ? zqAlignJustify : zqAlignStart;
    layout.indent = indented == 0 || indented < total / 2 ? 0 : indentSum / static_cast<float>(indented);
    Apply(layout, *item);
  }
}

}  // namespace

bool Grazes(zqCSO& object, const zqRect& rect) {
  const int64_t overlap = object.m_visRect.MinOverlap(rect);
  return overlap > 0 && 2 * overlap < object.Block();
}

void MarkAsTocItem(zqTocPage& page, zqParagraph& paragraph, uint16_t confidence) {
  paragraph.m_isListItem = true;
  paragraph.SetType(zqTextTocItem, true);
  page.source.SetConfidence(paragraph, confidence);
}

zqParagraph* SplitOff(zqParagraph& paragraph, const std::vector<zqCSO*>& objects, zqCSO& after) {
  const auto hasLine = [](const zqCSO* o) {
    return o->IsOfType(zqTypeTextLine) || FirstLineOf(*o) != nullptr;
  };
  if (std::none_of(objects.begin(), objects.end(), hasLine)) return nullptr;
  zqParagraph* const lower = zqPlace(std::make_unique<zqParagraph>("P", true), after, &zqCSO::InsertAfter);
  if (lower == nullptr) return nullptr;
  for (zqCSO* object : objects) lower->Append(object);
  lower->CalculateBounds(false, zqDefaultShift);
  if (zqTextLine* line = FirstLineOf(*lower)) lower->m_baseline = line->BaseLine(true);
  if (zqTmpStr<char> language; paragraph.GetLangStr(language)) lower->SetLangStr(language, true);
  paragraph.SetSpaceAfter(0, true);
  paragraph.CalculateBounds(false, zqDefaultShift);
  return lower;
}

void MakeItemParagraphs(zqTocPage& page) {
  DoParagraph(page);
  SplitTopMixedParagraphs(page);
  SplitOverlappedParagraphs(page);
  SplitMixedParagraphs(page);
  MergeTOCITitles(page);
  ChangeSectionPgToTOCI(page);
  CheckTOCIAlignment(page.cso);
  DeleteEmptyParagraphs(page.cso);
}

}  // namespace links
