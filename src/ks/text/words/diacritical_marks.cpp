#include "ks/text/words/diacritical_marks.h"

#include <algorithm>
#include <memory>
#include <set>
#include <span>
#include <string_view>
#include <vector>

#include "fonts/glyph_names.h"
#include "foundation/placed.h"
#include "foundation/win_ansi.h"
#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "ks/text/lines/line_tools.h"
#include "model/text_run.h"

namespace {

constexpr const char* kKeeper = "Diacritical Marks";
struct Mark {
  std::unique_ptr<zqTextRun> run;
  /// The middle of the letter that an accent goes before; unset for marks, which follow theirs.
  zqRect letter;
};
using Marks = std::vector<Mark>;

struct Range {
  wchar_t first, last;
};
constexpr Range kOverlay[] = {{0x334, 0x338}};
constexpr Range kAbove[] = {{0x300, 0x315}, {0x31A, 0x31A}, {0x33D, 0x344}, {0x346, 0x346}, {0x34A, 0x34C},
                            {0x360, 0x361}, {0xE31, 0xE31}, {0xE34, 0xE37}, {0xE47, 0xE4E}};
constexpr Range kBelow[] = {{0x316, 0x319}, {0x31C, 0x333}, {0x339, 0x33C}, {0x345, 0x345},
                            {0x347, 0x349}, {0x34D, 0x34E}, {0x362, 0x362}, {0xE38, 0xE3A}};
constexpr Range kAttached[] = {{0x31B, 0x31B}, {0x322, 0x322}, {0x360, 0x362}};

/// Nothing but marks of one kind; a run without text counts too.
bool IsMark(const zqTextRun& run) {
  zqTmpStr<wchar_t> text = WideTextOf(run);
  const auto allIn = [&](std::span<const Range> kind) {
    return std::all_of(text + 0, text + text.length(), [&](wchar_t c) {
      return std::any_of(kind.begin(), kind.end(),
                         [c](const Range& r) { return r.first <= c && c <= r.last; });
    });
  };
  return allIn(kOverlay) || allIn(kAbove) || allIn(kBelow) || allIn(kAttached);
}

/// A letter at one end of a run, with its box.
struct EndOfRun {
  zqTextRun* run;
  const zqRect* box = nullptr;
  int32_t wide = 0, narrow = 0;  ///< its place in both texts

  EndOfRun(zqTextRun& of, bool atEnd) : run(&of) {
    narrow = atEnd ? of.m_leadBlanks + of.m_contentChars - 1 : of.m_leadBlanks;
    wide = atEnd ? of.m_unicode.length() - of.m_trailBlanks - 1 : of.m_leadBlanks;
    if (of.m_contentChars > 0 && !of.m_appendSpace && wide >= 0 && wide < of.m_unicode.length())
      box = of.LetterBox(narrow);
    if (box != nullptr && (!zqRect::IsExtent(box->left, box->right) || box->top == zqUnsetCoord))
      box = nullptr;
  }
  wchar_t Sign() const { return run->m_unicode[wide]; }
};

/// Typesetters without accented letters draw the accent, step back and draw the letter, or go on from the
/// letter to the accent. Either way these are two runs.
bool StandsAtLetter(const EndOfRun& accent, const EndOfRun& letter) {
  constexpr std::wstring_view kAccents =
      L"^`~\u00A8\u00A9\u00AF\u00B4\u00B8\u02C6\u02C7\u02D8\u02D9\u02DA\u02DB\u02DC\u02DD\u20DD\u25EF";
  if (accent.box == nullptr || letter.box == nullptr || accent.run->m_ocId != letter.run->m_ocId ||
      !IsOneOf(accent.Sign(), kAccents))
    return false;
  // The accent's box is its ink or a whole letter's, as the font tells. In one that tells no descent, a
  // cedilla has no height.
  zqRect ink = *accent.box, reach = *letter.box;
  ink.bottom = std::max(ink.bottom, ink.top + 1);
  reach.Inflate(0, letter.box->Height());
  return reach.IsPointIn(ink.Center());
}

/// Makes the sign a run of its own, and puts what is cut off into the list behind it. Null where the page
/// cannot be cut.
zqTextRun* RunOf(std::vector<zqTextRun*>& runs, const EndOfRun& sign) {
  zqTextRun* alone = sign.run;
  for (const int32_t at : {sign.narrow + 1, sign.narrow}) {
    if (at == 0 || at == sign.run->Length(false)) continue;
    zqTextRun *first = sign.run, *second = nullptr;
    if (!zqTextRun::SplitRun(static_cast<uint32_t>(at), first, second)) return nullptr;
    runs.insert(std::find(runs.begin(), runs.end(), sign.run) + 1, second);
    if (at == sign.narrow) alone = second;
  }
  return alone;
}

/// The text at a place becomes another, which the page is told, too.
void Retell(zqTextRun& run, int32_t wideAt, int32_t narrowAt, wchar_t sign) {
  run.m_unicode.Replace(wideAt, sign);
  char narrow[5];
  unsigned int count = 0;
  if (UnicodeCharToWinAnsiStr(sign, narrow, count) && count == 1) run.m_text.Replace(narrowAt, narrow[0]);
  run.m_retold = true;
  run.SetModified(true);
}

/// Takes the accent between a run and the next out of the tree, and gives it to its letter. Null where there
/// is none.
zqTextRun* TakeAccent(std::vector<zqTextRun*>& runs, zqTextRun& run, zqRect& middle) {
  constexpr wchar_t kBlank = 0xA0;  // for readers that see all of the page; it is not to part words
  zqCSO* const object = run.Next();
  if (object == nullptr || !object->IsOfType(zqTypeTextRun)) return nullptr;
  auto& next = static_cast<zqTextRun&>(*object);
  EndOfRun accent(run, true), letter(next, false);
  if (!StandsAtLetter(accent, letter)) {
    accent = EndOfRun(next, false);
    letter = EndOfRun(run, true);
    if (!StandsAtLetter(accent, letter)) return nullptr;
  }
  const wchar_t both =
      AccentedLetter(static_cast<uint16_t>(letter.Sign()), static_cast<uint16_t>(accent.Sign()));
  if (both == 0) {
    // Over a letter of a formula, say. It must not end the line.
    if (accent.run != &run || run.Length(true) != 1 || !run.Remove()) return nullptr;
    const zqPoint centre = letter.box->Center();
    middle = zqRect(centre.y, centre.y + 1, centre.x, centre.x + 1);
    return &run;
  }
  zqTextRun* const mark = RunOf(runs, accent);
  if (mark == nullptr || !mark->Remove()) return nullptr;
  Retell(*letter.run, letter.wide, letter.narrow, both);
  Retell(*mark, 0, 0, kBlank);
  return mark;
}

/// Typesetters without low quotation marks draw a high one below the line, so that it hangs from the baseline
/// where a comma stands. It belongs to the line of the word that it opens.
void RaiseLowQuote(zqTextRun& quote, zqTextRun& word) {
  const wchar_t sign = quote.Length(true) == 1 ? quote.m_unicode[0] : L'\0';
  const bool isDouble = IsOneOf(sign, L"\"\u201C\u201D");
  if ((!isDouble && !IsOneOf(sign, L"'\u2018\u2019")) || quote.m_ocId != word.m_ocId ||
      quote.m_vSize != word.m_vSize ||  // an exponent stands higher, too
      quote.m_contentChars == 0 || word.m_contentChars == 0 || quote.Orientation(false) != zqOrientUpright ||
      word.Orientation(false) != zqOrientUpright)
    return;
  const zqEdges edges = word.Edges();
  const int64_t em = EmOf(word), lower = int64_t{quote.BaseLine(true)} - word.BaseLine(true);
  const int64_t gap = int64_t{edges.Start(word.m_visRect)} - edges.End(quote.m_visRect);
  // As far as a capital is higher than a comma; the next line is further down.
  if (8 * lower < 3 * em || 4 * lower > 3 * em || 4 * std::abs(gap) > em) return;
  quote.m_baseline.y = word.m_baseline.y;
  Retell(quote, 0, 0, isDouble ? L'\u201E' : L'\u201A');
}

/// A glyph that does not carry the text on stands over a letter, whatever character it says.
bool CarriesOn(zqTextRun& run) { return run.Inline() > 1; }

bool StandsOverLetter(zqTextRun& mark, zqTextRun& letter) {
  if (mark.m_contentChars == 0 || !mark.m_visRect.IsValid() || CarriesOn(mark)) return false;
  if (letter.m_contentChars == 0 || !letter.m_visRect.IsValid() || !CarriesOn(letter) ||
      letter.m_ocId != mark.m_ocId || letter.Parent() != mark.Parent() ||
      letter.Orientation(false) != mark.Orientation(false)) {
    return false;
  }
  const zqEdges edges = letter.Edges();
  const zqRect &at = mark.m_visRect, &text = letter.m_visRect;
  // The mark of a slim letter stands over the next one.
  const int32_t reach = std::max(edges.Block(text) / 2, EmOf(letter) / 3);
  return edges.Start(at) >= edges.Start(text) - reach && edges.End(at) <= edges.End(text) + reach &&
         edges.Before(at) <= edges.After(text) + reach && edges.After(at) >= edges.Before(text) - reach;
}

/// Gives the mark a place at the end of its letter, on the same line. As it was drawn, it would end the line,
/// or be sorted behind the next letter.
void StandWith(zqTextRun& letter, zqTextRun& mark) {
  const zqEdges edges = letter.Edges();
  zqRect place = letter.m_visRect;
  const int32_t end = edges.End(place), narrow = edges.Block(place) / 4 + 1;
  edges.SetStart(std::max(edges.Start(place), end - narrow) + 1, place);
  edges.SetEnd(end + 1, place);
  mark.SetRect(place, zqPathBothClipped);
  for (int32_t i = 0; i < mark.m_numCharRects; ++i) {
    if (mark.m_charRects[i].IsValid()) mark.m_charRects[i] = place;
  }
  mark.m_baseline = letter.m_baseline;
  mark.m_reversedChars = letter.m_reversedChars;
  mark.m_advance = letter.m_advance;
  mark.m_spaceWidth = letter.m_spaceWidth;
  mark.SetWritingMode(letter.WritingMode(), true);
}

/// A mark is drawn after its letter, and may reach over the next one. Moved back, it meets the right one
/// first.
void ShiftBack(zqTextRun& mark) {
  constexpr int32_t kLeast = 4;
  if (!mark.m_visRect.IsValid()) return;
  const int64_t by = std::max(LongerSide(mark.m_visRect) / 4, kLeast);
  mark.SetStart(zqClampCoord(mark.Start() - by));
  mark.SetEnd(zqClampCoord(mark.End() - by / 2));
}

/// Marks that are drawn next to their letters stay there: behind them, or before those that are read from the
/// right, but drawn from the left. Answers these marks.
std::set<const zqTextRun*> KeepWithLetters(const std::vector<zqTextRun*>& runs) {
  std::set<const zqTextRun*> kept;
  const auto tryPair = [&](zqTextRun& letter, zqTextRun& mark, bool reversed) {
    if (letter.m_reversedChars != reversed || !StandsOverLetter(mark, letter)) return;
    StandWith(letter, mark);
    kept.insert(&mark);
  };
  // From the letter on, so that a second mark finds the first.
  for (size_t i = runs.size(); i > 1; --i) tryPair(*runs[i - 1], *runs[i - 2], true);
  for (size_t i = 1; i < runs.size(); ++i) tryPair(*runs[i - 1], *runs[i], false);
  return kept;
}

/// The blank and the line feed behind a letter stand behind its mark.
void TakeEnding(zqTextRun& letter, zqTextRun& mark) {
  if (letter.m_appendSpace && letter.AppendSpace(false)) mark.AppendSpace(true);
  if (letter.m_appendLineFeed && letter.AppendLineFeed(false)) mark.AppendLineFeed(true);
}

/// The runs of a page by their places, with the marks that have come back.
class RunFinder {
 public:
  explicit RunFinder(zqCSO& page) : m_page(page) {
    for (zqTextRun* run : zqRunsOf(page)) Add(*run);
  }
  void Add(zqTextRun& run) {
    if (run.m_visRect.IsValid()) m_runs.Add(&run, run.m_visRect);
  }
  /// The first in the document that overlaps the box, as all that holds it does.
  zqTextRun* GetPrevRun(const zqRect& box) const {
    if (!box.IsValid()) return nullptr;
    zqTextRun* first = nullptr;
    for (zqTextRun* run : m_runs.Near(box)) {
      const zqCSO* at = run;
      while (at != &m_page && RectsOverlap(at->m_visRect, box)) at = at->Parent();
      if (at == &m_page && (first == nullptr || run->Compare(*first) < 0)) first = run;
    }
    return first;
  }

 private:
  const zqCSO& m_page;
  zqPlaced<zqTextRun*> m_runs;
};

}  // namespace

zqRemoveDiacriticalMarks::zqRemoveDiacriticalMarks(uint32_t onMask, uint32_t exceptMask)
    : zqKS(onMask, exceptMask) {
  m_changes[zqModifyChanged] = zqTypeTextRun;
}

bool zqRemoveDiacriticalMarks::Process(zqCSO* page) {
  const bool indic = page->HasGlyphType(zqGlyphIndic);
  std::vector<zqTextRun*> runs = zqRunsOf(*page);
  std::set<const zqTextRun*> kept;
  if (indic || page->HasGlyphType(zqGlyphRightToLeft)) kept = KeepWithLetters(runs);
  auto* marks = static_cast<Marks*>(GetKeeper(zqKeeperPage, kKeeper));
  const auto keep = [&](zqTextRun* run, const zqRect& letter) {
    if (marks == nullptr && !SetKeeper(zqKeeperPage, kKeeper, marks = new Marks, zqOwned)) return false;
    marks->push_back({std::unique_ptr<zqTextRun>(run), letter});
    return true;
  };
  for (size_t i = 0; i < runs.size(); ++i) {
    zqTextRun* const run = runs[i];
    if (kept.contains(run) || run->Parent() == nullptr) continue;
    zqRect letter;
    if (zqTextRun* const accent = TakeAccent(runs, *run, letter)) {
      if (!keep(accent, letter)) return SetError(zqStatusNoMemory);
    } else if (indic && IsMark(*run) && (!run->Remove() || !keep(run, zqRect()))) {
      return SetError(zqStatusNoMemory);
    }
  }
  std::erase_if(runs, [](zqTextRun* run) { return run->Parent() == nullptr; });
  for (size_t i = 1; i < runs.size(); ++i) RaiseLowQuote(*runs[i - 1], *runs[i]);
  return true;
}

zqRestoreDiacriticalMarks::zqRestoreDiacriticalMarks(uint32_t onMask, uint32_t exceptMask)
    : zqKS(onMask, exceptMask) {
  SetProcessingOption(zqRunOnEveryPage);
  m_changes[zqModifyChanged] = zqTypeTextRun;
}

bool zqRestoreDiacriticalMarks::Process(zqCSO* page) {
  auto* marks = static_cast<Marks*>(GetKeeper(zqKeeperPage, kKeeper));
  if (marks == nullptr) return true;
  RunFinder runs(*page);
  zqArtifact* strays = nullptr;
  zqTextRun *last = nullptr, *lastLetter = nullptr;  // the last mark that went behind its letter, and that
  for (auto& kept : *marks) {
    if (!page->Append(kept.run.get())) return SetError(zqStatusNoMemory);
    zqTextRun* mark = kept.run.release();
    const bool accent = kept.letter.IsValid() || mark->m_retold;
    if (!accent) ShiftBack(*mark);
    // An accent that its letter has taken over is only drawn. Amid the word it would part it for some
    // readers.
    zqTextRun* letter = mark->m_retold ? nullptr : runs.GetPrevRun(accent ? kept.letter : mark->m_visRect);
    if (letter == nullptr && strays == nullptr)
      strays = zqPlace(zqNewArtifact(zqArtLayout), *page, &zqCSO::Append);
    // A tone stands above a vowel of the same letter, and is read after it.
    zqTextRun* const owner = letter;
    if (!accent && letter != nullptr && letter == lastLetter) letter = last;
    const bool placed = letter == nullptr ? strays != nullptr && strays->Append(mark)
                        : accent          ? letter->InsertBefore(mark)
                                          : letter->InsertAfter(mark);
    if (!placed) return SetError(zqStatusNoMemory);
    runs.Add(*mark);
    if (accent || letter == nullptr) continue;
    TakeEnding(*letter, *mark);
    last = mark;
    lastLetter = owner;
  }
  if (strays != nullptr) strays->CalculateBounds(false, zqDefaultShift);
  FreeKeeper(zqKeeperPage, kKeeper, false);
  return true;
}
