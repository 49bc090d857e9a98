// "Clean Up Objects": the label and the title of a list item.

#include "foundation/list_labels.h"
#include "ks/cleanup/finish/clean_up_objects.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/hanging_number.h"
#include "model/diagram.h"
#include "model/paragraph.h"
#include "model/text_line.h"

namespace {

bool SwapKids(zqCSO& a, zqCSO& b) {
  const std::vector<zqCSO*> ofB = zqAllKids(b);
  if (!zqMoveKids(a, b)) return false;
  for (zqCSO* kid : ofB) {
    if (!a.Append(kid)) return false;
  }
  return true;
}

/// Whether lines run against the page's axis, so that the part before a cut is their end.
bool RunsBackwards(zqWritingMode mode) {
  return mode == zqWriteBtLr || mode == zqWriteRlBt || mode == zqWriteRlTb || mode == zqWriteBtRl;
}

/// Cuts a line behind the box of its label, which is what remains of it. Null when it cannot be cut.
zqTextLine* CutOffLabel(zqTextLine& line, const zqRect& box, bool swapBackwards) {
  constexpr int64_t kNearTheEnd = 10;
  if (line.End(&box) + kNearTheEnd >= line.End()) return &line;
  const zqWritingMode mode = line.EffectiveWritingMode();
  const bool horizontal = IsModeOfRows(mode);
  auto* const rest = static_cast<zqTextLine*>(line.Split(line.End(&box, false), horizontal, true, false));
  if (rest == nullptr) return nullptr;
  if (swapBackwards && RunsBackwards(mode)) SwapKids(line, *rest);
  for (zqTextLine* part : {&line, rest}) {
    part->CalculateRect(false);
    part->CalculateBaseLine();
  }
  return &line;
}

// --- Labels that are a word

bool GetLabelWord(zqTmpStr<char> text, zqTmpStr<char>& word) {
  text.StripLeadingSpaces();
  text.StripTrailingPuncs();
  if (const auto mark = static_cast<int32_t>(LengthOfMarkBeforeLabel(View(text))); mark != 0) {
    if (!GetLabelWord(zqTmpStr<char>(text, mark, text.length()), word)) return false;
    word = zqTmpStr<char>(text, 0, mark + word.length());
    return true;
  }
  if (const size_t length = ReadCountedLabel(View(text)).length; length != 0) {
    word = zqTmpStr<char>(text, 0, static_cast<int32_t>(length));
    return true;
  }
  if (text.length() == 0 || !text.GetToken(1, &word, " ")) return false;
  int16_t bullets = 0;
  return zqKS::IsListLabel(word, bullets) || (bullets > 0 && zqKS::GetBulletLabel(word));
}

zqTextLine* GetLebelTextLine(zqTextLine& line) {
  if (line.HasKidsOfType(zqTypeRect)) return nullptr;
  if (const std::optional<zqHangingNumber> number = zqHangingNumberOf(line)) {
    zqRect box;
    if (!line.CalculateTextBBox(box, 0, number->length, false)) return &line;
    // It may stand on a disc, which goes with it.
    for (const zqCSO* disc : zqKids(line, zqTypeFigure)) {
      if (disc->m_visRect.Contains(box, 100)) box.Enclose(disc->m_visRect);
    }
    return CutOffLabel(line, box, true);
  }
  if (const zqForeignCount count = FindForeignCount(View(WideTextOf(line))); count.end != 0) {
    zqRect box;
    return line.CalculateTextBBox(box, 0, static_cast<int32_t>(count.end), true)
               ? CutOffLabel(line, box, true)
               : &line;
  }
  zqTmpStr<char> text, word;
  line.GetTextString(text);
  if (!GetLabelWord(text, word) || word.length() == 0) return nullptr;
  if (word == text || line.Orientation(false) > zqOrientCW) return &line;
  int32_t position = 0;
  if (!text.ContainsStr(word, 0, &position)) return nullptr;
  zqRect box;
  line.CalculateTextBBox(box, position, word.length(), false);
  return CutOffLabel(line, box, true);
}

// --- Labels of far-east text, which need no blank after them

bool IsSign(wchar_t c) { return zqKS::IsBulletCJK(&c) || IsBulletShape(c); }

/// How far the label reaches, with the blanks before it and all parts of "3.1"; 0 where there is none.
int32_t LengthOfCJKLabel(const zqTmpStr<wchar_t>& text) {
  constexpr std::wstring_view kBlanks = L" \u00A0\u3000", kStops = L".\uFF0E";
  const std::wstring_view all = View(text);
  const size_t begin = std::min(all.find_first_not_of(kBlanks), all.size());
  size_t end = begin;
  while (end < all.size() && IsSign(all[end])) ++end;
  if (end > begin) return static_cast<int32_t>(end);
  const zqTmpStr<wchar_t> label(text, static_cast<int32_t>(begin), text.length());
  int16_t found = 0;
  if (!zqKS::CheckNumberPeriod(label, found) && !zqKS::IsParenthesizedNumber(label, found) &&
      !zqKS::IsFormattedListItemCJK(label, found))
    return 0;
  end += static_cast<size_t>(found);
  while (end < all.size() && IsOneOf(all[end - 1], kStops) && zqKS::IsDigitCJK(&all[end])) {
    while (end < all.size() && zqKS::IsDigitCJK(&all[end])) ++end;
    if (end < all.size() && IsOneOf(all[end], kStops)) ++end;
  }
  return static_cast<int32_t>(end);
}

zqTextLine* GetCJKLebelTextLine(zqTextLine& line) {
  const zqTmpStr<wchar_t> text = WideTextOf(line);
  const int32_t length = LengthOfCJKLabel(text);
  if (length == 0 || length >= text.length() - 1) return nullptr;
  if (!zqEdges::IsDirected(line.EffectiveWritingMode())) return &line;
  zqRect box;
  line.CalculateTextBBox(box, 0, length, true);
  return CutOffLabel(line, box, false);
}

// --- Labels that are drawn

zqCSO* FigureBefore(const zqTextLine& line) {
  zqCSO* const before = line.Prev();
  return before != nullptr && before->IsOfType(zqTypeFigure) ? before : nullptr;
}

/// The figure before the first line, when it is no higher than that line and stands on it. Letters without
/// tails may end a little above a bullet, which is one compact drawing. A sign of a formula has several, and
/// a place to write on is long.
zqFigure* GetLebelFigure(zqTextLine& line) {
  zqCSO* const figure = FigureBefore(line);
  if (figure == nullptr) return nullptr;
  const zqRect& place = figure->m_visRect;
  const bool isCompact = figure->NumKids(true) == 1 && 2 * ShorterSide(place) >= LongerSide(place);
  const int32_t rim = isCompact ? line.Block() / 16 : 0;
  const bool bullet = figure->Block() <= line.Block() && figure->After() <= line.After() + rim &&
                      figure->Before() >= line.Before() - rim;
  return bullet ? static_cast<zqFigure*>(figure) : nullptr;
}

}  // namespace

bool zqCleanUpObjects::DoListItems(zqCSO* page) {
  if (IsTableRun()) return true;
  const bool farEast = page->HasGlyphType(zqGlyphsFarEast);
  for (zqCSO* object : zqCollect(*page, zqTypeParagraph)) {
    auto& paragraph = static_cast<zqParagraph&>(*object);
    if (paragraph.Type() == zqTextListItem && !ShapeListItem(paragraph, farEast)) return false;
  }
  return true;
}

bool zqCleanUpObjects::ShapeListItem(zqParagraph& item, bool farEast) {
  auto* const line = static_cast<zqTextLine*>(item.FirstKidOfType(zqTypeTextLine));
  if (line == nullptr) return true;
  // What stands beside a drawn bullet is no second label, not even where the bullet is higher than the line.
  zqFigure* const bullet = GetLebelFigure(*line);
  // What holds text may be the sign that a formula explains.
  if (bullet != nullptr && !bullet->HasDescendentsOfType(zqTypeTextRun))
    bullet->SetDirectKey(zqKeyActualText, L"\u2022", true);
  zqCSO* begin = bullet;
  zqCSO* const drawn = FigureBefore(*line);
  if (begin == nullptr && (drawn == nullptr || !HasDrawnBullet(line, {drawn})))
    begin = farEast ? GetCJKLebelTextLine(*line) : GetLebelTextLine(*line);

  zqContainer* label = nullptr;
  if (begin != nullptr) {
    label = WrapSurely(*begin, "LI_Label");
    if (label == nullptr) return false;
    label->CalculateBounds(true, zqDefaultShift);
  }
  // All else is what the item says, be it an icon before its first line.
  std::vector<zqCSO*> content = zqAllKids(item);
  std::erase(content, label);
  if (content.empty()) return true;
  zqContainer* const title = zqPlace(zqNewContainer("LI_Title"), item, &zqCSO::Append);
  if (title == nullptr) return false;
  SetConfidence(*title, 100);
  for (zqCSO* kid : content) {
    if (!title->Append(kid)) return false;
  }
  title->CalculateBounds(true, zqDefaultShift);
  return true;
}
