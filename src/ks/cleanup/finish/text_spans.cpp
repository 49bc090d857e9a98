// "Clean Up Objects": text lines give way to spans of one style.

#include <algorithm>
#include <utility>

#include "foundation/letter_case.h"
#include "ks/cleanup/finish/clean_up_objects.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/diagram.h"
#include "model/paragraph.h"
#include "model/text_run.h"
#include "run/session.h"
#include "run/text_edits.h"

namespace {

/// What a span says of its runs.
struct Style {
  int32_t baselineShift = 0;
  float lineHeight = 0;
  zqDecoration decoration = zqDecorNone;
  int32_t glyphOrient = -1;
  uint32_t clip = 0;

  bool operator==(const Style&) const = default;
};

/// Ruby and warichu stand off the baseline by nature.
bool IsInAnnotatingText(const zqCSO& run) {
  for (zqCSO* up = run.GetMy(zqTypeContainer); up != nullptr; up = up->GetMy(zqTypeContainer)) {
    for (const char* tag : {"WT", "WP", "RT", "RP"}) {
      if (zqIsTagged(*up, tag)) return true;
    }
  }
  return false;
}

/// Whether a word goes on from one run to the next, in letters as large.
bool IsOneWord(const zqTextRun& run, const zqTextRun& next) {
  const zqTmpStr<wchar_t> left = WideTextOf(run), right = WideTextOf(next);
  return run.m_fontId == next.m_fontId && run.m_vSize == next.m_vSize && !run.m_appendSpace &&
         left.length() > 0 && right.length() > 0 && IsLetter(*left.LastChar()) && IsLetter(right[0]);
}

Style StyleOf(const zqTextRun& run, bool withClip) {
  const bool shifted =
      run.m_baselineShift != 0 && run.GetMy(zqTypeFigure) == nullptr && !IsInAnnotatingText(run);
  return {shifted ? run.m_baselineShift : 0, run.m_lineHeight, run.m_decoration, run.m_glyphOrient,
          withClip ? run.m_clipIndex : 0};
}

std::unique_ptr<zqContainer> NewStyleSpan(const Style& style) {
  auto span = zqNewContainer("StyleSpan");
  span->m_baselineShift = static_cast<float>(-int64_t{style.baselineShift});  // the structure counts upwards
  span->m_lineHeight = style.lineHeight;
  span->m_decoration = style.decoration;
  span->m_glyphOrient = style.glyphOrient;
  return span;
}

void SetLineHeight(zqCSO& object, float height) {
  auto& run = static_cast<zqTextRun&>(object);
  if (run.m_lineHeight != height) run.SetLineHeight(height);
}

/// Whether viewers end a piece of text between two areas of a line: the gap is wider than a blank.
bool IsWideGap(const zqRect& a, const zqRect& b, int32_t em) {
  constexpr int64_t kWidestBlank = 60;  // percent of an em
  return 100 * (int64_t{std::max(a.left, b.left)} - std::min(a.right, b.right)) > kWidestBlank * em;
}

/// Whether viewers take the fonts of two runs for one. They go by the whole name, in which subsets of one
/// face differ.
bool AreOfOneFont(const zqTextRun& a, const zqTextRun& b) {
  const auto nameOf = [](const zqTextRun& run) {
    const zqFontAttrsStruct* const font = run.FontRecord();
    return font != nullptr ? font->host.name : kHostNoAtom;
  };
  return a.m_fontIndex == b.m_fontIndex && nameOf(a) == nameOf(b);
}

/// Letters that are read from the right, but drawn from the left one by one, stay as they were drawn. Viewers
/// begin a new piece of text wherever the page jumps back. The signs behind them are read with them. Digits,
/// words of other scripts and what comes from another font keep their places, and part them, and so do wide
/// gaps: there a new piece begins anyway, and pieces are read in their order.
bool KeepDrawnOrder(zqCSO& line) {
  const std::vector<zqCSO*> kids = zqAllKids(line);
  const auto runAt = [&](size_t i) {
    return i < kids.size() && kids[i]->IsOfType(zqTypeTextRun) ? static_cast<zqTextRun*>(kids[i]) : nullptr;
  };
  for (size_t first = 0, end = 0; first < kids.size(); first = std::max(end, first + 1)) {
    end = first;
    for (size_t i = first; zqTextRun* const run = runAt(i); ++i) {
      const bool sign = (run->GlyphTypes() & ~uint32_t{zqGlyphPunct | zqGlyphSymbol}) == 0;
      if (!run->m_reversedChars && (i == first || !sign)) break;
      if (!AreOfOneFont(*run, *static_cast<zqTextRun*>(kids[first]))) break;
      end = i + 1;
    }
    if (end < first + 2) continue;
    std::vector<zqCSO*> drawn(kids.begin() + static_cast<ptrdiff_t>(first),
                              kids.begin() + static_cast<ptrdiff_t>(end));
    zqCSO* const next = drawn.back()->Next();
    std::stable_sort(drawn.begin(), drawn.end(), [](const zqCSO* a, const zqCSO* b) {
      return IsDrawnBefore(static_cast<const zqTextRun&>(*a), static_cast<const zqTextRun&>(*b));
    });
    zqCSO *behind = next, *piece = drawn.front();
    zqRect shown = piece->m_visRect;
    for (zqCSO* object : drawn) {
      auto& run = static_cast<zqTextRun&>(*object);
      run.m_reversedChars = true;
      ++zqTextEdits;
      if (IsWideGap(shown, run.m_visRect, EmOf(run))) {
        behind = std::exchange(piece, &run);
        shown = run.m_visRect;
      }
      shown.Enclose(run.m_visRect);
      if (!(behind != nullptr ? behind->InsertBefore(&run) : line.Append(&run))) return false;
    }
  }
  return true;
}

}  // namespace

float zqCleanUpObjects::GetLineHeight(zqCSO* line, zqCSO* run) {
  constexpr float kUsualLeading = 1.2f;
  auto& tall = static_cast<zqTextRun&>(*run);
  const auto* const paragraph =
      tall.m_checkLineHeight ? static_cast<zqParagraph*>(line->GetMy(zqTypeParagraph)) : nullptr;
  if (paragraph == nullptr) return 0;
  float own = 0, highest = 0, lowest = 0;
  tall.GetCharacterExtents(&own, nullptr, false);
  bool others = false;
  for (zqCSO* object : zqCollect(*line, zqTypeTextRun)) {
    auto& other = static_cast<zqTextRun&>(*object);
    if (other.m_checkLineHeight) continue;
    float above = 0, below = 0;
    other.GetCharacterExtents(&above, &below, false);
    highest = std::max(highest, above);
    lowest = std::min(lowest, below);
    others = true;
  }
  if (!others || highest > own) return 0;
  return paragraph->m_leading != 0 ? own + paragraph->m_leading - highest : own - kUsualLeading * lowest;
}

bool zqCleanUpObjects::CleanUpTextLines(zqCSO* page) {
  if (m_session == nullptr) return SetError(zqStatusNoObject);
  const std::vector<zqCSO*> lines = zqCollectAll(*page, zqTypeTextLine);
  for (zqCSO* line : lines) {
    for (zqCSO* run : zqCollect(*line, zqTypeTextRun)) SetLineHeight(*run, GetLineHeight(line, run));
  }
  for (zqCSO* line : lines) {
    if (zqCSO* const paragraph = line->GetMy(zqTypeParagraph))
      ++static_cast<zqParagraph*>(paragraph)->m_lineCount;
    if (!KeepDrawnOrder(*line) || !zqDissolve(line, true)) return false;
  }
  for (zqCSO* paragraph : zqCollect(*page, zqTypeParagraph)) {
    if (!CreateTextSpans(*paragraph)) return false;
  }
  return CreateTextSpans(*page, zqTypeParagraph);  // cells and figures hold their text without paragraphs
}

bool zqCleanUpObjects::CreateTextSpans(zqCSO& root, uint32_t except) {
  const bool hasStyles = root.IsOfType(zqTypeParagraph), inFigure = root.GetMy(zqTypeFigure) != nullptr;
  std::vector<zqContainer*> spans;
  zqContainer *styled = nullptr, *reversed = nullptr;  // those that the next run may join
  Style lastStyle;
  const zqCSO* lastParent = nullptr;
  const zqTextRun* last = nullptr;
  bool closed = false;
  const std::vector<zqTextRun*> runs = zqRunsOf(root, except);
  for (size_t i = 0; i < runs.size(); ++i) {
    zqTextRun& run = *runs[i];
    Style style = hasStyles ? StyleOf(run, inFigure) : Style();
    // The lowered letter in the name of a typesetter is no subscript: by itself it would tear the word.
    if (style.baselineShift != 0 && last != nullptr && i + 1 < runs.size() && IsOneWord(*last, run) &&
        IsOneWord(run, *runs[i + 1]))
      style.baselineShift = 0;
    if (closed || run.Parent() != lastParent || style != lastStyle) styled = reversed = nullptr;
    // What lies between two runs stays there: a figure is painted in this order.
    const zqCSO* const outer = styled != nullptr ? styled : reversed;
    if (outer != nullptr && run.Prev() != outer) styled = reversed = nullptr;
    // Each line by itself: what is in a span is read from its end.
    if (last == nullptr || !GoesOnAsDrawn(*last, run)) reversed = nullptr;
    last = &run;
    lastStyle = style;
    lastParent = run.Parent();
    closed = run.m_appendTab && style.decoration != zqDecorNone;  // no line is drawn through a tab's gap
    if (run.GetMy(zqTypeArtifact) != nullptr) continue;

    if (styled == nullptr && style != Style()) {
      if ((styled = zqPlace(NewStyleSpan(style), run, &zqCSO::InsertBefore)) == nullptr) return false;
      spans.push_back(styled);
    }
    if (reversed == nullptr && run.m_reversedChars) {
      reversed = styled != nullptr ? zqPlace(zqNewContainer("ReversedChars"), *styled, &zqCSO::Append)
                                   : zqPlace(zqNewContainer("ReversedChars"), run, &zqCSO::InsertBefore);
      if (reversed == nullptr) return false;
      spans.push_back(reversed);
    }
    zqContainer* const span = reversed != nullptr ? reversed : styled;
    if (span != nullptr && !span->Append(&run)) return false;
  }
  // The inner ones first.
  for (auto span = spans.rbegin(); span != spans.rend(); ++span) {
    SetConfidence(**span, 100);
    (*span)->CalculateBounds(false, zqDefaultShift);
  }
  return true;
}
