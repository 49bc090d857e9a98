/*
 * Cuts a text line in which rules and boxes are typed as characters into neighbouring lines of one
 * kind each. ExtractAsciiArt lets ClassifyAsciiArt measure the first piece, has PerformSplit move
 * what follows into a new line behind it, and goes on with that one. The cuts change the page tree
 * itself, and the returned pieces only point into it. Whether dots lead to a number depends on the
 * pieces around them, so that is settled after the cutting.
 */
#include "ks/forms/recognize/text_marks.h"

#include <algorithm>
#include <utility>

#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

constexpr zqTextMark kText{zqFormStaticText};
constexpr zqTextMark kSolid{zqFormOrthLine, zqLineType::kSolid}, kDashed{zqFormOrthLine, zqLineType::kDashed};
constexpr zqTextMark kDotted{zqFormOrthLine, zqLineType::kDotted},
    kDashDot{zqFormOrthLine, zqLineType::kDashDot};

struct Pattern {
  std::string_view bytes;
  zqTextMark mark;
};
/// The first that matches holds. 0x85 is the ellipsis, 0x96 and 0x97 are dashes, 0xAD is the soft hyphen.
constexpr Pattern kPatterns[] = {
    {"__", kSolid},
    {"--", kDashed},
    {"\xAD\xAD", kDashed},
    {"\x97\x97\x97", kDashed},
    {"\x96\x96\x96", kDashed},
    {".....", kDotted},
    {"....\x85", kDotted},
    {"...\x85", kDotted},
    {"..\x85", kDotted},
    {".\x85.", kDotted},
    {".\x85\x85", kDotted},
    {"\x85..", kDotted},
    {"\x85.\x85", kDotted},
    {"\x85\x85", kDotted},
    {"-.-.", kDashDot},
    {"\xAD.\xAD.", kDashDot},
    {"\x97.\x97.", kDashDot},
    {"\x96.\x96.", kDashDot},
    {"\x81", {zqFormEnclosure, zqLineType::kNone, zqBoxOval}},
    {"\x8F", {zqFormEnclosure, zqLineType::kNone, zqBoxSquare}},
    {"\x90", {zqFormEnclosure, zqLineType::kNone, zqBoxDiamond}},
    {"", kText},
};

/// The kid with which the rest begins when the line is cut after so many characters; a run is split for it.
zqCSO* KidAfter(zqTextLine& line, size_t length) {
  // The length counts down by the text of each kid passed: with kids of 5 and 8 characters, a cut
  // after 7 leaves 2 and splits the second run there. A cut at the end of the last kid gives null,
  // as does one inside a kid that is no run.
  for (zqCSO* kid = line.FirstKid(); kid != nullptr; kid = kid->Next()) {
    zqTmpStr<char> text;
    kid->AppendTextString(text);
    const auto own = static_cast<size_t>(text.length());
    if (length == own) return kid->Next();
    if (length < own) {
      zqTextRun *first = dynamic_cast<zqTextRun*>(kid), *second = nullptr;
      return first != nullptr && zqTextRun::SplitRun(static_cast<uint32_t>(length), first, second) ? second
                                                                                                   : nullptr;
    }
    length -= own;
  }
  return nullptr;
}

/// The new line with the rest; null when the line cannot be cut there.
zqTextLine* PerformSplit(zqTextLine& line, size_t length) {
  zqCSO* kid = KidAfter(line, length);
  zqTextLine* const rest =
      kid != nullptr ? zqPlace(std::make_unique<zqTextLine>(true), line, &zqCSO::InsertAfter) : nullptr;
  if (rest == nullptr) return nullptr;
  while (kid != nullptr) rest->Append(std::exchange(kid, kid->Next(true)));
  for (zqTextLine* part : {&line, rest}) {
    part->CalculateBounds(false, zqDefaultShift);
    part->CalculateBaseLine();
  }
  return rest;
}

}  // namespace

bool EndsWithColon(std::string_view text) {
  // For blanks alone npos + 1 wraps to 0, which leaves an empty text and so gives false.
  return text.substr(0, text.find_last_not_of(' ') + 1).ends_with(':');
}

bool IsNumberLedTo(std::string_view text, bool dotsFollow) {
  constexpr size_t kMost = 24;  // characters, as of "see page 12"
  text = text.substr(0, text.find_last_not_of(' ') + 1);
  return !dotsFollow && !text.empty() && text.size() <= kMost &&
         (text.find_first_of("0123456789") != text.npos ||
          text.find_first_not_of(" ivxlcIVXLC.)$") == text.npos);
}

bool ClassifyAsciiArt(std::string_view text, size_t& length, zqTextMark& mark) {
  const auto behind = [&](size_t from, const char* set) {
    return std::min(text.find_first_not_of(set, from), text.size());
  };
  mark = {};
  // The search moves on by single characters, so that overlapping matches make one line.
  for (size_t at = length = behind(0, " "); length < text.size(); ++at) {
    // The empty pattern at the end of the table matches everything, so the search finds an entry
    // and can be dereferenced.
    const Pattern& found = *std::ranges::find_if(
        kPatterns, [&](const Pattern& p) { return text.substr(at).starts_with(p.bytes); });
    if (mark.kind == zqFormNone) mark = found.mark;
    // The first pass has set a length of at least 1 and the loop condition keeps it below the
    // size, so neither side of a cut is empty.
    if (found.mark != mark) return true;
    const size_t end = at + found.bytes.size();
    // In "___ Name" the first two steps reach 2 and then 4, with the blank; the third sees a lone
    // underscore, which is text, and the piece ends at 4. Dots are taken to their end at once.
    length = mark == kText ? at + 1 : behind(mark == kDotted ? behind(end, ".\x85") : end, " ");
  }
  return false;
}

std::vector<zqMarkedPiece> ExtractAsciiArt(zqTextLine& whole) {
  std::vector<zqMarkedPiece> pieces;
  zqTextMark mark;
  for (zqTextLine* line = &whole; line != nullptr;) {
    zqTmpStr<char> text = NarrowTextOf(*line);
    size_t length = 0;
    const bool more = ClassifyAsciiArt(static_cast<const char*>(text), length, mark);
    zqTextLine* const rest = more ? PerformSplit(*line, length) : nullptr;
    // A piece that cannot be cut off still has the other text in its line, so the whole is kept as
    // text.
    if (more && rest == nullptr) mark = kText;
    if (mark.kind != zqFormNone) pieces.push_back({line, mark});
    line = rest;
  }
  for (size_t i = 0; i + 1 < pieces.size(); ++i) {
    // Returns a copy, since the narrow text is a temporary that is gone afterwards.
    const auto textOf = [&](size_t piece) { return std::string(NarrowTextOf(*pieces[piece].line)); };
    const bool dotsFollow = i + 2 < pieces.size() && pieces[i + 2].mark == kDotted;
    // In "Total .....12" the dots become text. After "Total:" they stay a line, and so do the
    // first dots of "1 ..... 2 .....", because more dots follow the 2.
    if (pieces[i].mark == kDotted && IsNumberLedTo(textOf(i + 1), dotsFollow) &&
        (i == 0 || !EndsWithColon(textOf(i - 1))))
      pieces[i].mark = kText;
  }
  return pieces;
}
