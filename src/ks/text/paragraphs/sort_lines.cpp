#include "ks/text/paragraphs/sort_lines.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <utility>

#include "ks/text/lines/line_tools.h"
#include "model/obj_iter.h"
#include "model/paragraph.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

/// Text that holds an artifact: no list item and no heading, and no later step cuts it.
constexpr auto kTextWithArtifact = static_cast<zqTextType>(2);

/// The mean font size of a line, for which all its runs were asked once.
float ScaleOf(const zqTextLine& line) { return line.TempFloat(); }
float MeanScale(const zqTextLine& a, const zqTextLine& b) { return (ScaleOf(a) + ScaleOf(b)) * 0.5f; }

/// The distance of two baselines in thirds of the font size, rounded; 0 for text without a size.
int32_t SpacingClass(zqTextLine& previous, zqTextLine& line) {
  const double scale = MeanScale(previous, line);
  if (!(scale > 0)) return 0;
  return zqClampCoord((3.0 * (double{line.BaseLine(true)} - previous.BaseLine(true)) + 0.5 * scale) / scale);
}

// --- Far-east text, in which Latin words and digits have a font of their own

bool IsLatinLetter(wchar_t c) { return (c >= 0x41 && c <= 0x7A) || (c >= 0xFF21 && c <= 0xFF5A); }

bool IsAllLatin(const zqTextLine& line) {
  zqTmpStr<wchar_t> text;
  line.GetUnicodeString(text);
  return std::all_of(text + 0, text + text.length(), IsLatinLetter);
}

struct LineFont {
  std::string_view name;
  float size = 0;
};

/// The font of the line's first upright run; skipLatin passes over those with Latin letters or digits.
bool GetFontInfo(zqTextLine& line, bool skipLatin, LineFont& font) {
  zqObjBag_It<zqCSO> runs(line, zqTypeTextRun);
  while (zqCSO* object = runs++) {
    auto* run = static_cast<zqTextRun*>(object);
    if (run->Orientation(false) != zqOrientUpright) continue;
    const wchar_t* const text = run->m_unicode;
    const bool latin = std::any_of(text, text + run->m_unicode.length(),
                                   [](const wchar_t& c) { return IsLatinLetter(c) || zqKS::IsDigitCJK(&c); });
    if (skipLatin && latin) continue;
    const char* name = run->Font();
    font = {name != nullptr ? name : "", run->m_vSize};
    return true;
  }
  return false;
}

/// Whether two lines differ in font only because one of them holds Latin text.
bool KanjiMixedAlphabet(zqTextLine& previous, zqTextLine& line) {
  if (!previous.HasGlyphType(zqGlyphsFarEast) || !line.HasGlyphType(zqGlyphsFarEast)) return false;
  const int32_t height = line.Block(), otherHeight = line.Block(&previous.m_visRect);
  const int64_t gap = int64_t{line.Before()} - line.After(&previous.m_visRect);
  if (std::abs(int64_t{height} - otherHeight) > height / 3 || gap < 0 ||
      gap > int64_t{2} * std::min(height, otherHeight))
    return false;
  const bool latin = IsAllLatin(line), otherLatin = IsAllLatin(previous);
  LineFont font, other;
  return !(latin && otherLatin) && GetFontInfo(line, !latin, font) &&
         GetFontInfo(previous, !otherLatin, other) && font.size == other.size &&
         (latin || otherLatin || font.name == other.name);
}

/// Two pieces of one line, a little apart.
bool BeSameBaseLine(zqTextLine& previous, zqTextLine& line) {
  LineFont font, other;
  return previous.HasGlyphType(zqGlyphsFarEast) && line.HasGlyphType(zqGlyphsFarEast) &&
         previous.BaseLine(true) == line.BaseLine(true) &&
         std::abs(int64_t{line.Start()} - line.End(&previous.m_visRect)) <= 200 &&
         GetFontInfo(line, true, font) && GetFontInfo(previous, true, other) && font.size == other.size &&
         font.name == other.name;
}

/// Lines with different main fonts that have a third one in common, but in another size: a heading in bold
/// letters, and text that holds a bold word.
bool ShareOnlyAnotherSize(zqTextLine& previous, zqTextLine& line) {
  constexpr uint16_t kMost = 3;
  uint32_t ids[2][kMost], flags[2][kMost];
  float sizes[2][kMost];
  const uint16_t before = previous.ConsistentFont(kMost, ids[0], flags[0], sizes[0]);
  const uint16_t count = line.ConsistentFont(kMost, ids[1], flags[1], sizes[1]);
  if (before == 0 || count == 0 || ids[0][0] == ids[1][0]) return false;
  for (uint16_t i = 0; i < before; ++i) {
    for (uint16_t j = 0; j < count; ++j) {
      if (ids[0][i] == ids[1][j] && std::fabs(sizes[0][i] - sizes[1][j]) < 0.05f * sizes[0][i]) return false;
    }
  }
  return true;
}

/// Whether a line goes on in the sentence before it, though in other letters: emphasis may fill whole lines,
/// and the end of a quotation can be a number alone. Headings and page numbers stand after lines that end
/// early.
bool GoesOn(zqTextLine& previous, zqTextLine& line, int32_t flowEnd) {
  const float scale = MeanScale(previous, line);
  return std::fabs(ScaleOf(previous) - ScaleOf(line)) < 0.1f * scale && !zqEndsEarly(previous, line, flowEnd);
}

/// How far the lines of a region reach: those that begin at one place, as quotations and list items do, have
/// an end of their own.
class FlowEnds {
 public:
  explicit FlowEnds(const std::vector<zqTextLine*>& lines) {
    for (zqTextLine* line : lines) {
      Ends& ends = m_ends[line->Start() / kStep];
      ++ends.count;
      ends.last = std::max(ends.last, line->End());
      m_last = std::max(m_last, line->End());
    }
  }
  int32_t Of(zqTextLine& line) const {
    Ends all;
    for (int32_t i = line.Start() / kStep - 1, last = i + 2; i <= last; ++i) {
      const auto ends = m_ends.find(i);
      if (ends == m_ends.end()) continue;
      all.count += ends->second.count;
      all.last = std::max(all.last, ends->second.last);
    }
    return all.count < 3 ? m_last : all.last;
  }

 private:
  static constexpr int32_t kStep = 25;  // half a letter: less than any indent
  struct Ends {
    int32_t count = 0;
    int32_t last = std::numeric_limits<int32_t>::min();
  };
  std::unordered_map<int32_t, Ends> m_ends;
  int32_t m_last = std::numeric_limits<int32_t>::min();
};

/// Whether a paragraph ends with a line, though nothing but its text and the room behind it says so.
bool IsLastLine(zqTextLine& line, zqTextLine& next, int32_t flowEnd) {
  zqTmpStr<char> text;
  next.GetTextString(text);
  text.StripLeadingSpaces();
  return text.length() > 0 && !text.CharIsOfType(0, zqCharLower) && zqEndsSentence(line) &&
         zqEndsEarly(line, next, flowEnd);
}

/// The number that a line begins with, as footnotes do: without a period. 0 when there is none.
int32_t NoteNumber(const zqTextLine& line) {
  zqTmpStr<char> text;
  line.GetTextString(text);
  text.StripLeadingSpaces();
  const int32_t digits = text.Strspn("0123456789");
  return digits > 0 && digits < 4 && text.length() > digits && text[digits] != '.' ? std::atoi(text) : 0;
}

/// Whether the next footnote begins after one that begins with the first line.
bool BeginsNextNote(const zqTextLine& first, zqTextLine& previous, zqTextLine& line, int32_t flowEnd) {
  const int32_t note = NoteNumber(line);
  return note > 1 && NoteNumber(first) == note - 1 &&
         (zqEndsSentence(previous) || zqEndsEarly(previous, line, flowEnd));
}

/// The list item that lines are being added to. The text of items hangs from their labels, so a line that
/// stands further out goes on after the list. As long as no item has a second line, one ends where its only
/// line ends early.
class ListItem {
 public:
  void Begin(zqTextLine& line, bool isItem) {
    if (!isItem || !m_open || std::abs(int64_t{line.Start()} - m_label) > Tolerance(line)) m_text.reset();
    m_open = isItem;
    m_label = line.Start();
    m_lines = 1;
  }
  void Add(zqTextLine& line) {
    ++m_lines;
    if (line.Start() > m_label + Tolerance(line))
      m_text = std::min(line.Start(), m_text.value_or(line.Start()));
  }
  bool EndsBefore(zqTextLine& line, zqTextLine& previous, int32_t flowEnd) const {
    if (!m_open) return false;
    if (m_text) return line.Start() < *m_text - Tolerance(line);
    return m_lines == 1 && line.Start() <= m_label + Tolerance(line) && zqEndsEarly(previous, line, flowEnd);
  }

 private:
  static int32_t Tolerance(zqTextLine& line) { return line.Block() / 4; }

  bool m_open = false;
  int32_t m_lines = 0;
  int32_t m_label = 0;
  std::optional<int32_t> m_text;
};

/// "2.1. Scope"
bool HasSecNumber(const zqTextLine& line) {
  zqTmpStr<char> text;
  line.GetTextString(text);
  const int32_t length = text.Strcspn(" ");
  return length > 0 && text.Strspn("0123456789.") >= length && text[length - 1] == '.';
}

/// A heading after a list keeps the list's distances more often than not; its number gives it away.
bool IsHeadingAfterItem(zqTextLine& item, zqTextLine& line) {
  const int64_t indent = int64_t{line.Start(&item.m_visRect)} - line.Start();
  const int64_t gap = int64_t{line.Before()} - line.After(&item.m_visRect);
  return indent <= int64_t{3} * line.Block(&item.m_visRect) && gap > line.Block() && HasSecNumber(line);
}

}  // namespace

zqSortLines::zqSortLines(uint32_t onMask, uint32_t exceptMask) : zqParagraphKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeParagraph;
}

bool zqSortLines::IsTitleFont(zqTextLine* line) {
  LineFont font;
  if (!GetFontInfo(*line, false, font)) return false;
  zqTmpStr<char> name(font.name.data());
  name.ToLower();
  const std::string_view lower(name);
  return lower.find("gothic") != lower.npos || lower.find("bold") != lower.npos;
}

bool zqSortLines::Initialize(zqCSO* page) {
  m_bullets.Find(*page);
  return true;
}

bool zqSortLines::Finalize(zqCSO*) {
  m_bullets.Clear();
  return true;
}

bool zqSortLines::Process(zqCSO* region) {
  if (!RemoveLinesFromFigures(region)) return false;
  std::vector<zqTextLine*> lines;
  zqObjBag_It<zqCSO> walk(*region, zqTypeTextLine, zqAnyDiagram | zqTypeArtifact | zqTypeParagraph);
  while (zqCSO* line = walk++) lines.push_back(static_cast<zqTextLine*>(line));
  for (zqTextLine* line : lines) line->SetTempFloat(line->AverageScaleY());
  SetBinData(lines);
  SetBinExtrema();
  for (const auto& list : BuildLists(lines, region->HasGlyphType(zqGlyphsFarEast, true))) {
    if (!CreateParagraph(list)) return false;
  }
  return true;
}

/// The text of a figure belongs to the picture; it is never read line by line.
bool zqSortLines::RemoveLinesFromFigures(zqCSO* region) {
  zqObjBag_It<zqCSO> figures(*region, zqTypeFigure);
  while (zqCSO* figure = figures++) {
    zqObjBag_It<zqCSO> lines(*figure, zqTypeTextLine);
    while (zqCSO* line = lines++) {
      while (zqCSO* kid = line->FirstKid(true)) {
        if (!line->InsertBefore(kid)) return false;
      }
      if (!zqCSO::Delete(line, true)) return false;
    }
  }
  return true;
}

void zqSortLines::SetBinData(const std::vector<zqTextLine*>& lines) {
  m_spacings.fill({});
  for (zqTextLine* line : lines) {
    const zqOrientation orientation = line->Orientation(false);
    if (orientation < zqOrientUpright || orientation > zqOrientMixed) continue;
    Spacings& spacings = m_spacings[static_cast<size_t>(orientation)];
    zqTextLine* previous = std::exchange(spacings.lastLine, line);
    if (previous == nullptr) continue;
    const float difference = std::fabs(ScaleOf(*line) - ScaleOf(*previous));
    const bool overlap =
        line->Start(&previous->m_visRect) < line->End() && line->Start() < line->End(&previous->m_visRect);
    const int32_t spacing = SpacingClass(*previous, *line);
    if (difference < 0.25f * MeanScale(*previous, *line) && overlap && spacing >= 3 && spacing < kSpacings)
      ++spacings.counts[static_cast<size_t>(spacing)];
  }
}

/// From the smallest distance that occurs to the most frequent one, the larger of equals.
void zqSortLines::SetBinExtrema() {
  for (Spacings& spacings : m_spacings) {
    int32_t most = 0;
    for (int32_t i = 1; i < kSpacings; ++i) {
      const int32_t count = spacings.counts[static_cast<size_t>(i)];
      if (count > 0) spacings.min = std::min(spacings.min, i);
      if (count < most) continue;
      most = count;
      spacings.max = i;
    }
    if (spacings.max == spacings.min) ++spacings.max;
  }
}

bool zqSortLines::IsAccepted(zqTextLine& previous, zqTextLine& line) const {
  const zqOrientation orientation = line.Orientation(false);
  if (orientation < zqOrientUpright || orientation > zqOrientMixed) return false;
  const Spacings& spacings = m_spacings[static_cast<size_t>(orientation)];
  const int32_t spacing = SpacingClass(previous, line);
  return spacing >= spacings.min && spacing <= spacings.max;
}

bool zqSortLines::GoesWith(zqTextLine& previous, zqTextLine& line, bool farEast, int32_t flowEnd) const {
  const bool inRange = IsAccepted(previous, line);
  if (line.FontDiffersFrom(&previous, true) || ShareOnlyAnotherSize(previous, line)) {
    if (BeSameBaseLine(previous, line)) return true;
    return inRange && (KanjiMixedAlphabet(previous, line) || (!farEast && GoesOn(previous, line, flowEnd)));
  }
  return inRange;
}

std::vector<std::vector<zqTextLine*>> zqSortLines::BuildLists(const std::vector<zqTextLine*>& lines,
                                                              bool farEast) const {
  std::vector<std::vector<zqTextLine*>> lists;
  zqTextLine* previous = nullptr;
  bool previousIsItem = false;
  ListItem item;
  const FlowEnds flowEnds(lines);
  for (zqTextLine* line : lines) {
    const int32_t end = previous != nullptr ? std::max(flowEnds.Of(*previous), flowEnds.Of(*line)) : 0;
    const bool isItem = m_bullets.StandsBefore(*line) || BeginsItem(line, {}, previous, end);
    const bool begins =
        previous == nullptr || isItem || !GoesWith(*previous, *line, farEast, end) ||
        line->Orientation(false) != previous->Orientation(false) ||
        line->WritingMode() != previous->WritingMode() || line->ColorDiffersFrom(previous) ||
        (!farEast && ((previousIsItem && IsHeadingAfterItem(*previous, *line)) ||
                      item.EndsBefore(*line, *previous, end) || IsLastLine(*previous, *line, end) ||
                      BeginsNextNote(*lists.back().front(), *previous, *line, end)));
    if (begins) {
      lists.emplace_back();
      item.Begin(*line, isItem);
    } else {
      item.Add(*line);
    }
    lists.back().push_back(line);
    previous = line;
    previousIsItem = isItem;
  }
  return lists;
}

bool zqSortLines::CreateParagraph(const std::vector<zqTextLine*>& lines) {
  zqParagraph* paragraph = zqMakeParagraph(lines);
  if (paragraph == nullptr) return false;
  SetConfidence(*paragraph, 100);
  if (paragraph->HasDescendentsOfType(zqTypeArtifact)) {
    paragraph->SetType(kTextWithArtifact, false);
  } else if (m_bullets.StandsBefore(*lines.front()) || CheckListItem(lines.front(), false)) {
    // Where a paragraph begins, a label is one whatever stands before it.
    paragraph->m_isListItem = true;
    paragraph->SetType(zqTextListItem, false);
  }
  return true;
}
