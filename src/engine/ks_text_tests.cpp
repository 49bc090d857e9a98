/*
 * Decides from the text of a line, and partly from its place on the page, whether it is a page
 * number, a date or the beginning of a list item. Segment reads the pieces of a label between
 * separators for IsPageNumberString and IsNote. CheckListItem goes through the kinds of label in
 * turn and asks the neighbouring lines where the label alone is no proof. Far-east labels are
 * first rewritten in a Latin form, so that one comparison of successive labels serves both
 * scripts.
 */
#include <algorithm>
#include <cstring>
#include <string_view>

#include "engine/ks.h"
#include "foundation/list_labels.h"
#include "model/obj_iter.h"
#include "model/text_line.h"
#include "model/text_run.h"

// Single characters of the 8-bit text are Windows-1252.

namespace {

// Numerals up to C count as Roman; D and M are ordinary letters here.
constexpr std::string_view kUpperRoman = "IVXLC", kLowerRoman = "ivxlc";
// An opening bracket and its partner have the same index in the two strings, and IsNote depends on
// that.
constexpr std::string_view kOpening = "\xAB([{<", kClosing = "\xBB)]}>";

bool Has(std::string_view set, char c) { return set.find(c) != set.npos; }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsUpper(char c) { return (zqTmpStr<char>::GetCharType(c) & zqCharUpper) != 0; }
bool IsLetter(char c) { return (zqTmpStr<char>::GetCharType(c) & (zqCharUpper | zqCharLower)) != 0; }

// Borrows the characters, so the string must outlive the view and stay unchanged meanwhile.
std::string_view View(const zqTmpStr<char>& text) {
  return {static_cast<const char*>(text), static_cast<size_t>(text.length())};
}

/// A stretch of a label or page number between separators: one letter, a Roman numeral in one case, or
/// digits.
struct Segment {
  enum Kind { kEmpty, kLetter, kRoman, kDigits } kind = kEmpty;
  // One unbroken piece of the caller's buffer that grows by a character at a time. The buffer must
  // hold the characters side by side and must not move while the segment is in use.
  std::string_view text;

  /// Takes the character at the end of text; false when it does not go with the others.
  bool Take(const char* at, int maxDigits) {
    const char c = *at;
    const char first = text.empty() ? c : text[0];
    Kind next = kLetter;
    if (IsDigit(c)) {
      next = kDigits;
    } else if (Has(kUpperRoman, c) || Has(kLowerRoman, c)) {
      next = kRoman;
    } else if (!IsLetter(c)) {
      return false;
    }
    // Kinds do not mix, and a letter takes no second one: "iv" and "12" go on, while "ab" and "i2"
    // fail at their second character.
    if (kind != kEmpty && (kind != next || next == kLetter)) return false;
    // The first character sets the case, so "iV" fails.
    if (next == kRoman && Has(kUpperRoman, c) != Has(kUpperRoman, first)) return false;
    // A maxDigits of 0 sets no limit; with 3, a four-digit year fails at its last digit.
    if (next == kDigits && maxDigits != 0 && text.size() == static_cast<size_t>(maxDigits)) return false;
    kind = next;
    // Blanks within a label are left out, so the characters need not be neighbours.
    text = text.empty() ? std::string_view(at, 1) : std::string_view(text.data(), text.size() + 1);
    return true;
  }
  // An empty segment is good, too, so callers that need content have to test for it themselves.
  bool IsGood() const { return kind != kRoman || zqKS::CheckRoman(zqTmpStr<char>(text.data(), Length())); }
  int32_t Length() const { return static_cast<int32_t>(text.size()); }
};

zqTmpStr<wchar_t> LineText(const zqTextLine* line) {
  zqTmpStr<wchar_t> text;
  line->GetUnicodeString(text);
  text.StripLeadingSpaces();
  return text;
}

/// The first that is no blank; 0 in a line without any.
wchar_t FirstCharacter(const zqTextLine& line) {
  zqTmpStr<wchar_t> text;
  for (const zqCSO* kid = line.FirstKid(); kid != nullptr; kid = kid->Next()) {
    kid->GetUnicodeString(text);
    text.StripLeadingSpaces();
    if (text.length() > 0) return text[0];
  }
  return 0;
}

// In both ranges, ASCII and fullwidth, the low four bits are the value of the digit, which
// CountCJK uses.
bool IsWideDigit(wchar_t c) { return (c >= L'0' && c <= L'9') || (c >= 0xFF10 && c <= 0xFF19); }
bool IsWideBlank(wchar_t c) { return c == L' ' || c == 0xA0 || c == 0x3000; }
// wcschr also finds the terminator of the set, so a 0 has to be excluded first.
bool IsIn(const wchar_t* set, wchar_t c) { return c != 0 && std::wcschr(set, c) != nullptr; }

/// One or two digits from a place on; 0 when there are none or more.
int16_t CountDigits(const wchar_t* p) {
  int16_t n = 0;
  while (IsWideDigit(p[n]) && n < 3) ++n;
  return n < 3 ? n : 0;
}

/// The label at the beginning of a range of characters; null when there is none. Only one kind counts, if
/// given.
template <class Iterator>
const zqListSign* FindLabel(Iterator at, Iterator end, const zqListSign* only) {
  // Expects signs, then perhaps blanks, then text. In "- one" the dash becomes kind, the blank is
  // noted, and the "o" counts as text, so the dash is returned. A blank before the first sign
  // makes the search fail, which is why the caller strips both ends.
  const zqListSign* kind = nullptr;
  int count = 0;
  bool blank = false;
  for (; at != end; ++at) {
    if (zqTmpStr<char>::GetCharType(*at) == zqCharSpace) {
      blank = true;
      continue;
    }
    const zqListSign* label = FindListSign(*at);
    // "- one" has one label: the "o" begins a word.
    if (blank && label != nullptr && label->needsBlank) {
      const Iterator next = std::next(at);
      if (next == end || zqTmpStr<char>::GetCharType(*next) != zqCharSpace) label = nullptr;
    }
    if (label == nullptr) return kind != nullptr && (blank || !kind->needsBlank) ? kind : nullptr;
    // Signs must be alike and stand together: another kind, or a sign behind a blank, means that
    // there is no label.
    if (blank || (kind != nullptr && label != kind) || (only != nullptr && label != only)) return nullptr;
    kind = label;
    if (++count > kind->times) return nullptr;
  }
  // Signs and blanks without any text behind them label nothing.
  return nullptr;
}

/// Whether a figure stands where a drawn bullet of the line would.
bool IsDrawnBullet(zqTextLine& line, zqCSO& figure) {
  constexpr float kOfTallLetters = 0.75F;  // of the size of the type: "yes" has none of them
  constexpr float kOfLine = 1.25F;         // a picture of a letter has the white above and below it, too
  const zqRect* r = figure.GetRect(zqPathVisible);
  const float size = std::abs(line.AverageScaleY());
  // If the size is 100 and the line is 50 high, block becomes 75. The figure may then be 125 high
  // and 150 wide, and must end between 150 before the start of the line and 37 behind it, with its
  // middle within the line.
  const int64_t block = std::max(line.Block(), static_cast<int32_t>(kOfTallLetters * size));
  const int64_t highest = std::max(3 * block / 2, static_cast<int64_t>(kOfLine * size));
  const int64_t end = line.End(r), start = line.Start(), middle = line.Middle(r);
  return line.Block(r) <= highest && line.Inline(r) <= 2 * block && end >= start - 2 * block &&
         end <= start + block / 2 && middle >= line.Before() && middle <= line.After();
}

// IsOneOfCountedItems reads the labels of Latin lines with this, and those of far-east lines with
// LabelOfLineCJK.
std::string CountedLabelOf(zqTextLine& line) {
  zqTmpStr<char> text;
  line.GetTextString(text);
  text.StripLeadingSpaces();
  return ReadCountedLabel(View(text)).label;
}

/// In the font of the bullets, a dash may be smaller than its item, and raised to its middle.
bool IsSignOfItem(wchar_t c) {
  return IsBulletShape(c) || IsIn(L"-\u2010\u2011\u2012\u2013\u2014\u00B7\u00BB", c);
}

bool IsBulletChar(char c) {
  // Signs that need a blank behind them, such as the letter o, are left out, because here a
  // character is judged without its neighbours.
  const zqListSign* const sign = FindListSign(c);
  return sign != nullptr && !sign->needsBlank;
}

}  // namespace

bool zqKS::CheckRoman(const zqTmpStr<char>& text) {
  zqTmpStr<char> lower(text);
  lower.ToLower();
  std::string_view letters = View(lower);
  // Judges the first stretch of Roman letters wherever it stands, so "(iv)" is checked as "iv". A
  // text without such letters passes.
  letters.remove_prefix(std::min(letters.find_first_of(kLowerRoman), letters.size()));
  letters = letters.substr(0, letters.find_first_not_of(kLowerRoman));
  return letters.empty() || RomanValue(letters) != 0;
}

bool zqKS::IsPageNumberString(const zqTmpStr<char>& text) {
  const std::string_view all = View(text);
  Segment group;
  // In "A-12" the dash closes the letter and the digits decide, so it passes. "12-" ends with an
  // empty segment and "A" with a letter, so both fail. A blank is accepted as the last character
  // alone.
  for (size_t i = 0; i < all.size(); ++i) {
    if (all[i] == ' ') {
      if (i + 1 != all.size()) return false;
    } else if (Has("-/.", all[i])) {
      if (!group.IsGood()) return false;
      group = {};
    } else if (!group.Take(&all[i], 0)) {
      return false;
    }
  }
  return group.kind == Segment::kDigits || (group.kind == Segment::kRoman && group.IsGood());
}

bool zqKS::CheckPageNum(zqTextLine* line) {
  zqTmpStr<char> text;
  line->GetTextString(text);
  return IsPageNumberString(text);
}

bool zqKS::IsDateString(const zqTmpStr<char>& text) {
  const std::string_view all = View(text);
  int separators = 0;
  for (size_t i = 0; i < all.size(); ++i) {
    if (all[i] == ' ') return separators == 2 && i + 1 == all.size();
    if (Has("-/.", all[i])) {
      ++separators;
    } else if (!IsDigit(all[i])) {
      return false;
    }
  }
  return false;
}

bool zqKS::CheckDate(zqTextLine* line) {
  zqTmpStr<char> text;
  line->GetTextString(text);
  return IsDateString(text);
}

bool zqKS::CheckNote(zqTextLine* line) {
  zqTmpStr<char> text;
  line->GetTextString(text);
  return IsNote(View(text), line->HasGlyphType(zqGlyphsFarEast));
}

bool zqKS::IsNote(std::string_view rest, bool farEast) {
  rest.remove_prefix(std::min(rest.find_first_not_of(" \t"), rest.size()));

  // An index into kOpening, or npos without a bracket; kClosing at the same index is the one
  // character that can close the label.
  size_t bracket = rest.empty() ? kOpening.npos : kOpening.find(rest[0]);
  if (bracket != kOpening.npos) rest.remove_prefix(1);
  std::string label;  // without blanks, so that a segment is one piece
  // Room for all that can come, so that appending never reallocates: the segment points into
  // label.
  label.reserve(rest.size());
  Segment segment;
  bool separated = false, closed = false, content = false;
  for (const char c : rest) {
    const bool blank = c == ' ' || c == '\t';
    if (closed) {
      if (blank) break;
      // Text may follow the bracket directly if the label ends in digits and the text begins with
      // a capital that is no Roman numeral. Without farEast, "(1)Text" passes and "(1)In" does
      // not.
      if (IsUpper(c) && !Has(kUpperRoman, c)) return segment.kind == Segment::kDigits && segment.IsGood();
      if (farEast) break;
      return false;
    }
    if (blank) {
      // Once a separator has been seen, a blank ends the label; before that it is skipped, so "1 .
      // Text" reads like "1. Text".
      if (separated && content) break;
      continue;
    }
    if ((c == ':' || c == '.') && segment.kind != Segment::kEmpty) {
      if (!segment.IsGood()) return false;
      segment = {};
      separated = true;
      continue;
    }
    if (bracket != kOpening.npos && c == kClosing[bracket] && segment.kind != Segment::kEmpty) {
      closed = true;
      continue;
    }
    label += c;
    if (segment.Take(&label.back(), 3)) {
      content = true;
      continue;
    }
    // Far-east text may follow a label without a blank, so there a character that does not fit
    // ends the label; elsewhere it refutes it.
    if (farEast) break;
    return false;
  }
  // The last segment may be empty, as in "1.", but a count alone is not enough: a bare "1" has
  // neither bracket nor separator and fails.
  return segment.IsGood() && content && (closed || separated);
}

// Empty when the object stands in no region. The figures are the same for every line of a region,
// so one list can serve HasDrawnBullet for all of them.
std::vector<zqCSO*> zqKS::FiguresAround(const zqCSO& object) {
  std::vector<zqCSO*> figures;
  zqCSO* const region = object.GetMy(zqTypeRegion);
  if (region == nullptr) return figures;
  zqObjBag_It<zqCSO> walk(*region, zqTypeFigure, zqTypeArtifact);
  while (zqCSO* figure = walk++) figures.push_back(figure);
  return figures;
}

bool zqKS::HasDrawnBullet(zqTextLine* line, const std::vector<zqCSO*>& figures) {
  return std::any_of(figures.begin(), figures.end(),
                     [line](zqCSO* figure) { return IsDrawnBullet(*line, *figure); });
}

// A note mark is a first run that is smaller than the run right behind it and raised above the
// baseline. A bullet or dash in that place is no note mark, so CheckListItem goes on to test it as
// a label.
bool zqKS::BeginsWithNoteMark(zqTextLine& line) {
  auto* const mark = static_cast<zqTextRun*>(line.FirstKidOfType(zqTypeTextRun));
  const zqCSO* const text = mark != nullptr ? mark->Next() : nullptr;
  return text != nullptr && text->IsOfType(zqTypeTextRun) && !IsSignOfItem(FirstCharacter(line)) &&
         mark->m_vSize < static_cast<const zqTextRun*>(text)->m_vSize && line.BaselineShiftOf(*mark) < 0;
}

bool zqKS::CheckListItem(zqTextLine* line, bool withGraphics) {
  // Tested before the note mark, so a drawn bullet settles the matter whatever the text looks
  // like.
  if (withGraphics && HasDrawnBullet(line, FiguresAround(*line))) return true;
  if (BeginsWithNoteMark(*line)) return false;

  constexpr wchar_t kUnknown = 0xFFFD;
  if (!line->HasGlyphType(0x17F0) && FirstCharacter(*line) == kUnknown) {
    zqTmpStr<wchar_t> wide = LineText(line);
    wide.StripTrailingSpaces();
    int32_t bullets = 0;
    while (bullets < wide.length() && wide[bullets] == kUnknown) ++bullets;
    // One to three unknown characters at the start pass for bullets if more than five characters
    // follow and none of those is unknown. Two of them directly before "Apples" leave 6, which is
    // enough.
    if (bullets >= 1 && bullets <= 3 && wide.length() - bullets > 5 && wide.NumOf(kUnknown) == bullets)
      return true;
  }
  zqTmpStr<char> text;
  line->GetTextString(text);
  const bool farEast = line->HasGlyphType(zqGlyphsFarEast);
  if (IsNote(View(text), farEast)) return true;
  if (farEast && (CheckNumberPeriod(line) || IsFormattedListItemCJK(line) || IsBulletCJK(line))) return true;

  text.StripLeadingSpaces();
  text.StripTrailingSpaces();
  const std::string_view all = View(text);
  const zqListSign* label = FindLabel(all.begin(), all.end(), nullptr);
  // A sign that also ends the line, as in "- 5 -", does not make it an item, and the counted
  // labels are not tried then. They are the last resort for a line that begins with no sign.
  return label != nullptr ? FindLabel(all.rbegin(), all.rend(), label) == nullptr
                          : IsOneOfCountedItems(*line, CountedLabelOf, IsNextLabel);
}

// A number at the beginning of a line may be there by chance, so a neighbour has to carry the
// label before or after it. labelOf reads the label of a line, and isNext(a, b) tells whether b
// comes after a.
bool zqKS::IsOneOfCountedItems(zqTextLine& line, std::string (*labelOf)(zqTextLine&),
                               bool (*isNext)(std::string_view, std::string_view)) {
  const std::string label = labelOf(line);
  zqCSO* const region = label.empty() ? nullptr : line.GetMy(zqTypeRegion);
  if (region == nullptr) return false;
  zqObjBag_It<zqCSO> walk(*region, zqTypeTextLine);
  const bool isCount = !CountOfLabel(label).empty() && !IsDigit(label.back());
  const auto neighbour = [&](auto step, auto countsOn) {
    // Both directions and the search further down share one iterator, so each has to set it back
    // to the line first.
    walk.reset(&line);
    while (zqCSO* object = step()) {
      // Positive when this line stands further in than the other. With starts of 100 and 140 and a
      // block of 60 it is -40: more than the 30 allowed for the same column but within 60, so the
      // other line counts if its label goes on with the count, and is passed over otherwise.
      const int32_t further = line.Start() - line.Start(&object->m_visRect);
      // Numbers may be set flush at their end.
      const bool isBelow = std::abs(further) <= line.Block() / 2;
      if (!isBelow && further < -line.Block()) continue;
      std::string other = labelOf(static_cast<zqTextLine&>(*object));
      // Whoever sets items in with blanks does not always hit the same place.
      if (isCount && std::abs(further) <= line.Block() && countsOn(other)) return other;
      if (!isBelow && further < 0) continue;
      // The other line stands further out here. A label of another form on it ends the search; a
      // line without a label is passed over.
      if (!isBelow) {
        // In the text of another item there may be another year or dash.
        if (!other.empty() && !AreOfOneForm(label, other)) break;
        continue;
      }
      // An inner list may stand no further in.
      if (!other.empty() && (AreOfOneForm(label, other) || CountOfLabel(label).empty())) return other;
    }
    return std::string();
  };
  const auto follows = [&](std::string_view other) { return isNext(label, other); };
  const auto precedes = [&](std::string_view other) { return isNext(other, label); };
  if (follows(neighbour([&] { return ++walk; }, follows)) ||
      precedes(neighbour([&] { return --walk; }, precedes)))
    return true;
  // The first one may stand on the line of an outer item.
  walk.reset(&line);
  // Looks for the nearest line above that begins further out by more than half a block. For "(b)"
  // this may be "1. (a) Scope", whose inner label comes right before it.
  zqCSO* above = --walk;
  while (above != nullptr && line.Start() - line.Start(&above->m_visRect) <= line.Block() / 2) above = --walk;
  if (above != nullptr) {
    zqTmpStr<char> text;
    above->GetTextString(text);
    text.StripLeadingSpaces();
    if (std::ranges::any_of(FirstLabelsInside(View(text)),
                            [&](const std::string& first) { return isNext(first, label); }))
      return true;
  }
  // Of items that stand side by side each has a region of its own.
  const auto firstLine = [](zqCSO* of) {
    return of != nullptr ? static_cast<zqTextLine*>(zqObjBag_It<zqCSO>(*of, zqTypeTextLine)++) : nullptr;
  };
  const auto beside = [&](zqCSO* other) {
    zqTextLine* const first = firstLine(other);
    return first != nullptr ? labelOf(*first) : std::string();
  };
  // Regions are compared by their first lines, so this holds for the first line of the region
  // alone. A missing sibling gives an empty label.
  return firstLine(region) == &line && (isNext(label, beside(region->NextSiblingOfType(zqTypeRegion))) ||
                                        isNext(beside(region->PrevSiblingOfType(zqTypeRegion)), label));
}

bool zqKS::CheckNumberPeriod(const zqTmpStr<wchar_t>& text, int16_t& length) {
  const auto isPeriod = [](wchar_t c) { return c == L'.' || c == 0xFF0E; };
  const int16_t digits = text.length() > 2 ? CountDigits(text) : int16_t{0};
  // For "12. x" the length is 3, with the period. Three digits or a second period, as in "1..",
  // are refused, and length is then left as it was.
  if (digits == 0 || !isPeriod(text[digits]) || isPeriod(text[digits + 1])) return false;
  length = static_cast<int16_t>(digits + 1);
  return true;
}

bool zqKS::CheckNumberPeriod(zqTextLine* line) {
  int16_t length = 0;
  return CheckNumberPeriod(LineText(line), length);
}

/// The number or letter that a far-east text counts with at a place, in Latin; end becomes the place behind
/// it. Empty for others.
static std::string CountCJK(std::wstring_view text, size_t& end) {
  constexpr std::wstring_view kNumerals = L"一二三四五六七八九十", kHangul = L"가나다라마바사아자차카타파하",
                              kKatakana = L"アイウエオカキクケコサシスセソタチツテト";
  constexpr size_t kMostDigits = 3;
  const size_t start = end;
  size_t value = 0;
  for (; end < text.size() && IsWideDigit(text[end]); ++end) value = 10 * value + (text[end] & 0xF);
  if (end == start) {
    for (; end < text.size() && kNumerals.find(text[end]) != kNumerals.npos; ++end) {
      const size_t digit = kNumerals.find(text[end]) + 1;
      // Ten multiplies what stands before it, or 1 if nothing does: 二十三 goes 2, 20, 23, and 十二
      // goes 10, 12.
      value = digit == 10 ? 10 * std::max(value, size_t{1}) : value + digit;
    }
  }
  // More than three characters are no count, so a year is refused, and a value that overflowed in
  // a long row of digits is not used.
  if (end > start) return end - start <= kMostDigits ? std::to_string(value) : std::string();
  for (const std::wstring_view letters : {kHangul, kKatakana}) {
    const size_t place = start < text.size() ? letters.find(text[start]) : letters.npos;
    if (place == letters.npos) continue;
    ++end;
    // The place in its own alphabet becomes the same place in the Latin one, 나 giving "b", so that
    // labels of both scripts can be compared.
    return {static_cast<char>('a' + place)};
  }
  return {};
}

std::string zqKS::CountedLabelCJK(const zqTmpStr<wchar_t>& text, int16_t& length) {
  const std::wstring_view all(static_cast<const wchar_t*>(text), static_cast<size_t>(text.length()));
  const bool opened = !all.empty() && IsIn(L"([\uFF08\uFF3B", all[0]);
  // Begins behind the bracket if there is one, as true becomes 1.
  size_t end = opened;
  const std::string count = CountCJK(all, end);
  // The count needs a character behind it, so a number that fills the whole text is no label.
  if (count.empty() || end >= all.size()) return {};
  const bool closed = IsIn(L")]\uFF09\uFF3D", all[end]);
  // A blank is enough behind a letter, of which a word has more.
  const bool isLetter = count[0] >= 'a', apart = isLetter && IsWideBlank(all[end]);
  // An opening bracket demands a closing one. Without it the count must be followed by a closing
  // bracket, one of the listed commas and periods or, if it is a letter, a blank.
  if (opened ? !closed : !closed && !apart && !IsIn(L"\u3001.\uFF0E", all[end])) return {};
  if (!closed && end + 1 < all.size() && IsWideDigit(all[end + 1])) return {};  // "1.5"
  length = static_cast<int16_t>(end + 1);
  // Brackets and periods are unified so that labels can be compared: "（二）" becomes "(2)" and "二、"
  // becomes "2.", while length stays that of the text itself, 3 and 2.
  return (opened ? "(" : "") + count + (closed ? ')' : '.');
}

static std::string LabelOfLineCJK(zqTextLine& line) {
  const zqTmpStr<wchar_t> text = LineText(&line);
  int16_t length = 0;
  const std::string label = zqKS::CountedLabelCJK(text, length);
  // The line has to go on behind its label; one that consists of the label alone counts as having
  // none.
  return length < text.length() ? label : std::string();
}

/// "第三条", an article.
static bool IsArticleCJK(const zqTmpStr<wchar_t>& text, int16_t& length) {
  const wchar_t* const p = text;
  if (p[0] != 0x7B2C) return false;
  int32_t n = 1, digits = 0;
  for (; IsWideBlank(p[n]) || zqKS::IsDigitCJK(p + n); ++n) digits += zqKS::IsDigitCJK(p + n);
  if (digits > 2 || p[n] != 0x6761 || !IsWideBlank(p[n + 1])) return false;
  length = static_cast<int16_t>(n + 1);
  return true;
}

// Judges the text by itself. The overload for a line also wants a neighbour with the adjoining
// label, unless it finds an article or a parenthesized number.
bool zqKS::IsFormattedListItemCJK(const zqTmpStr<wchar_t>& text, int16_t& length) {
  return IsArticleCJK(text, length) || !CountedLabelCJK(text, length).empty();
}

bool zqKS::IsFormattedListItemCJK(zqTextLine* line) {
  const zqTmpStr<wchar_t> text = LineText(line);
  int16_t length = 0;
  // A sentence may break before "二、", too.
  return IsArticleCJK(text, length) || IsParenthesizedNumber(text, length) ||
         IsOneOfCountedItems(*line, LabelOfLineCJK, IsNextLabel);
}

/// Kana count the clauses of Japanese texts, and Chinese numerals those of both.
static bool IsCountingLetterCJK(wchar_t c) {
  return (c >= 0x3041 && c <= 0x3093) || (c >= 0x30A1 && c <= 0x30F3) ||
         IsIn(L"\u4E00\u4E8C\u4E09\u56DB\u4E94\u516D\u4E03\u516B\u4E5D\u5341", c);
}

bool zqKS::IsParenthesizedNumber(const zqTmpStr<wchar_t>& text, int16_t& length) {
  // Four characters are the least, so "(1)" by itself is refused while "(1) x" passes.
  if (text.length() <= 3) return false;
  const wchar_t* const p = text;
  const auto isClosing = [](wchar_t c) { return IsIn(L")]\uFF09\uFF3D", c); };
  if (IsIn(L"([\uFF08\uFF3B", p[0])) {
    // Between brackets stands one kana or numeral, or one or two digits as in "(12)". The brackets
    // need not be of the same kind, and length includes both.
    const int16_t digits = IsCountingLetterCJK(p[1]) ? int16_t{1} : CountDigits(p + 1);
    if (digits == 0 || !isClosing(p[digits + 1])) return false;
    length = static_cast<int16_t>(digits + 2);
    return true;
  }
  // Without an opening bracket there is room for a single digit or Latin letter: "a)" passes and
  // "12)" does not.
  const bool label = IsWideDigit(p[0]) || (p[0] >= L'A' && p[0] <= L'Z') || (p[0] >= L'a' && p[0] <= L'z');
  if (!label || !isClosing(p[1])) return false;
  length = 2;
  return true;
}

bool zqKS::IsBulletCJK(const wchar_t* c) {
  const zqListSign* const sign = FindListSign(*c);
  return sign != nullptr && sign->farEast;
}

bool zqKS::IsBulletCJK(zqTextLine* line) { return IsBulletCJK(LineText(line)); }

bool zqKS::IsDigitCJK(const wchar_t* c) {
  return IsWideDigit(*c) || (*c >= 0x2160 && *c <= 0x2169) || (*c >= 0x2170 && *c <= 0x2179) ||
         (*c >= 0x2469 && *c <= 0x2473);
}

bool zqKS::IsRomanNumberCJK(const wchar_t* c) {
  // Below 0x100 the capitals I, V and X count, and above it the single characters for one to
  // twelve. Small letters are not accepted.
  return *c < 0x100 ? IsIn(L"IVX", *c) : *c >= 0x2160 && *c <= 0x216B;
}

bool zqKS::IsListLabel(const zqTmpStr<char>& label, int16_t& bullets) {
  // An empty label leaves bullets untouched.
  if (label.length() == 0) return false;
  // Word processors draw a hollow bullet with the letter o.
  const bool sign = label.length() == 1 && FindListSign(label[0]) != nullptr;
  const int32_t plain = label.NumCharsOfType(zqCharDigit | zqCharUpper | zqCharLower);
  bullets = 0;
  for (const char c : View(label)) bullets = static_cast<int16_t>(bullets + IsBulletChar(c));
  // A lone sign passes in any case. Otherwise there must be something besides letters and digits,
  // and bullets must not be mixed with those: "12" fails, and so does a bullet followed by a
  // letter.
  return sign || (plain != label.length() && (plain == 0 || bullets == 0));
}

bool zqKS::GetBulletLabel(zqTmpStr<char>& text) {
  int32_t n = 0;
  while (n < text.length() && IsBulletChar(text[n])) ++n;
  if (n == 0) return false;
  // The text is cut down to its leading bullets; without any it was left whole above.
  text.TruncateTo(n);
  return true;
}
