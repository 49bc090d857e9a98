#include "ks/cleanup/ruling_lines/find_underlines.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "foundation/letter_case.h"
#include "foundation/word_count.h"
#include "ks/cleanup/ruling_lines/beam.h"
#include "ks/cleanup/ruling_lines/neighbours.h"
#include "ks/common/directions.h"
#include "ks/common/geometry.h"
#include "ks/common/object_cache.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "model/annot.h"
#include "model/artifact.h"
#include "model/obj_list.h"
#include "model/text_line.h"
#include "model/text_run.h"

namespace {

constexpr int32_t kLineSlack = 37;    // units, a sixteenth of an inch: how far a line may be off its place
constexpr int32_t kMarkupInset = 18;  // units; a markup that only grazes a text is not meant for it

// --- Decorating runs

/// The characters of a run from the first to the last whose box is covered; none when no box is. The letters
/// of a ligature count as one.
template <class Covers>
std::optional<zqSegm> RangeOverlap(zqTextRun& run, Covers covers) {
  std::optional<zqSegm> range;
  const int32_t length = std::min(run.m_text.length(), run.m_numCharRects);
  // The codes still hold the blanks that were taken from the text.
  for (int32_t code = 0, at = -run.m_removedLead; at < length; ++code) {
    const int32_t letters = code < run.m_codeTextCounts.length() ? run.m_codeTextCounts[code] - '0' : 1;
    const int32_t start = std::max(at, 0), end = std::min(at += letters, length);
    zqRect box;
    for (int32_t i = start; i < end; ++i) box.Enclose(run.m_charRects[i]);
    if (box.IsValid() && covers(run, box)) range = zqSegm(range ? range->start : start, end);
  }
  return range;
}

/// Whether a word of the run goes on past a cut. Scripts without blanks have no words that a line could end.
bool IsInsideWord(const zqTextRun& run, int32_t at) {
  const auto isOfWord = [&](int32_t i) {
    const wchar_t c = i >= 0 && i < run.m_unicode.length() ? run.m_unicode[i] : L' ';
    return (IsLetter(c) || (c >= L'0' && c <= L'9')) && ShareOfWord(c) == 0;
  };
  return isOfWord(at - 1) && isOfWord(at);
}

/// A cut here leaves more than blanks on both sides.
bool IsInsideContent(const zqTextRun& run, int32_t at) {
  return run.m_leadBlanks < at && at < run.m_leadBlanks + run.m_contentChars;
}

/// Cuts from the first and the last run what is not covered; where the page cannot be cut, a little less.
/// Words stay whole: browsers draw no line below a "g".
template <class Covers>
bool CheckOverlap(zqTextRun*& first, zqTextRun*& last, Covers covers) {
  const std::optional<zqSegm> ofFirst = RangeOverlap(*first, covers), ofLast = RangeOverlap(*last, covers);
  if (!ofFirst || !ofLast) return false;
  const bool single = first == last;
  zqTextRun* rest = nullptr;
  for (int32_t at = ofLast->end; IsInsideContent(*last, at); ++at) {
    if (!IsInsideWord(*last, at) && zqTextRun::SplitRun(static_cast<uint32_t>(at), last, rest)) break;
  }
  if (single) first = last;
  for (int32_t at = ofFirst->start; IsInsideContent(*first, at); --at) {
    if (IsInsideWord(*first, at) || !zqTextRun::SplitRun(static_cast<uint32_t>(at), first, rest)) continue;
    first = rest;
    break;
  }
  if (single) last = first;
  return true;
}

/// Decorates what is covered, from the first to the last run of the line that is meant; false when none is.
template <class Meant, class Covers>
bool Decorate(zqCSO& line, zqDecoration decoration, Meant meant, Covers covers) {
  zqTextRun *first = nullptr, *last = nullptr;
  for (zqTextRun* run : zqRunsOf(line)) {
    if (!meant(*run)) continue;
    if (first == nullptr) first = run;
    last = run;
  }
  if (first == nullptr || !CheckOverlap(first, last, covers)) return false;

  bool within = false;
  for (zqTextRun* run : zqRunsOf(line)) {
    within = within || run == first;
    if (within) run->m_decoration = decoration;
    if (run == last) break;
  }
  return true;
}

// --- By drawn lines

bool HasAll(const zqBeam& beam, zqBeamType bits) { return (beam.type & bits) == bits; }

zqDecoration DecorationOf(const zqBeam& beam) {
  if (beam.disabled || beam.horizontal == beam.vertical) return zqDecorNone;
  if (HasAll(beam, zqBeamOverText)) return zqDecorOverline;
  if (HasAll(beam, zqBeamUnderText)) return zqDecorUnderline;
  return HasAll(beam, zqBeamThroughText) ? zqDecorLineThrough : zqDecorNone;
}

/// Whether the beam runs along the line, at the height where its decoration belongs.
bool IsPlacedAt(const zqBeam& beam, zqTextLine& line) {
  const zqOrientation turn = line.Orientation(false);
  const bool parallel = beam.horizontal ? IsLevel(turn) : IsSideways(turn);
  const int64_t thickness = ShorterSide(beam.rect);
  if (!parallel || line.Block() < 2 * thickness) return false;

  const double height = line.Middle(&beam.rect), top = line.Before(), baseline = line.BaseLine(true);
  if (HasAll(beam, zqBeamOverText) && std::abs(height - top) > kLineSlack) return false;
  if (HasAll(beam, zqBeamUnderText) && std::abs(height - baseline) > kLineSlack) return false;
  return !HasAll(beam, zqBeamThroughText) || (top <= height && height <= baseline);
}

bool DecorateByBeam(zqTextLine& line, const zqBeam& beam) {
  const auto overlap = [&](zqTextRun& run, const zqRect& box) {
    return int64_t{std::min(run.End(&box), run.End(&beam.rect))} -
           std::max(run.Start(&box), run.Start(&beam.rect));
  };
  const auto covers = [&](zqTextRun& run, const zqRect& box) {
    return run.Inline(&box) <= 2 * overlap(run, box);
  };
  const auto rangeOf = [&](zqTextRun& run) {
    return overlap(run, run.m_visRect) >= 0 ? RangeOverlap(run, covers) : std::nullopt;
  };
  const auto meant = [&](zqTextRun& run) { return rangeOf(run).has_value(); };
  if (!IsPlacedAt(beam, line)) return false;
  // The rule above a footnote, or a side of a box, ends anywhere.
  if (HasAll(beam, zqBeamOverText)) {
    for (zqTextRun* run : zqRunsOf(line)) {
      const std::optional<zqSegm> range = rangeOf(*run);
      if (range && (IsInsideWord(*run, range->start) || IsInsideWord(*run, range->end))) return false;
    }
  }
  return Decorate(line, DecorationOf(beam), meant, covers);
}

/// What draws the beam, as far as it is still in the region.
std::vector<zqCSO*> FindGraphics(const zqCSO& region, const zqObjectCache& drawings, const zqRect& rect) {
  std::vector<zqCSO*> found = drawings.Near(rect);
  std::erase_if(found, [&](const zqCSO* drawing) {
    return !rect.Contains(drawing->m_visRect, 100) || !drawing->IsInTree(&region);
  });
  return found;
}

// --- By annotations

bool FindAnnotDecorations(zqCSO& region) {
  std::optional<zqObjectCache> lines;
  for (zqCSO* object : zqCollect(region, zqTypeAnnot, zqBesideText | zqTypeTextLine)) {
    auto& markup = *static_cast<zqAnnot*>(object);
    if (markup.m_kind != zqAnnotUnderline && markup.m_kind != zqAnnotStrikeOut) continue;
    const zqDecoration decoration = markup.m_kind == zqAnnotUnderline ? zqDecorUnderline : zqDecorLineThrough;
    const auto meant = [&](const zqCSO& text) {
      return *markup.GetOutline(zqPathVisible) & Inflated(text.m_visRect, -kMarkupInset, -kMarkupInset);
    };
    const auto covers = [&](zqTextRun&, const zqRect& box) { return markup.ContainsPoint(box.Center()); };

    if (!lines) lines.emplace(zqCollect(region, zqTypeTextLine));
    for (zqCSO* line : lines->Near(markup.GetComplex(zqPathVisible)->BoundRect())) {
      if (meant(*line)) Decorate(*line, decoration, meant, covers);
    }
    // It stays on the page, but is nothing that a listener should meet besides the text.
    if (!zqCSO::Delete(&markup, true)) return false;
  }
  return true;
}

void FindOffset(zqCSO& region) {
  for (zqTextLine* line : zqLinesOf(region)) {
    if (line->Orientation(false) == zqOrientOther) continue;  // each letter of a slanted line stands higher
    for (zqTextRun* run : zqRunsOf(*line)) run->m_baselineShift = line->BaselineShiftOf(*run);
  }
}

}  // namespace

zqUnderlineKS::zqUnderlineKS(uint32_t on, uint32_t except) : zqKS(on, except) {
  m_process = zqProcessEachLayer;
  SetProcessingOption(zqOptionNoPageData);
  m_changes[zqModifyContainer] = zqTypeTextRun;
}

bool zqUnderlineKS::Process(zqCSO* region) {
  if (!FindGraphicLineDecorations(*region) || !FindAnnotDecorations(*region)) return false;
  FindOffset(*region);
  return true;
}

bool zqUnderlineKS::FindGraphicLineDecorations(zqCSO& region) {
  const zqRect around = Inflated(region.m_visRect, 2 * kLineSlack, 2 * kLineSlack);
  std::vector<const zqBeam*> beams;
  for (const zqBeam& beam : BeamsOf(PageBeams())) {
    if (DecorationOf(beam) != zqDecorNone && around.Contains(beam.rect, 100)) beams.push_back(&beam);
  }
  zqCSO* page = region.GetMy(zqTypePage);
  if (beams.empty() || page == nullptr) return true;

  const zqObjectCache drawings(zqCollect(region, zqAnyDrawing, zqBesideText));
  const zqObjectCache lines(zqCollect(region, zqTypeTextLine));
  for (const zqBeam* beam : beams) {
    const std::vector<zqCSO*> graphics = FindGraphics(region, drawings, beam->rect);
    if (graphics.empty()) continue;
    bool used = false;
    for (zqCSO* line : lines.Near(Inflated(beam->rect, 2 * kLineSlack, 2 * kLineSlack)))
      used = DecorateByBeam(*static_cast<zqTextLine*>(line), *beam) || used;
    if (!used) continue;
    zqArtifact* artifact = MakeLayoutArtifact(graphics);
    if (artifact == nullptr || !page->Prepend(artifact)) return false;
  }
  return true;
}

bool zqUnderlineKS::Finalize(zqCSO* page) {
  const std::vector<zqCSO*> loose = zqCollect(*page, zqAnyDrawing, zqBesideText);
  return loose.empty() || MakeLayoutArtifact(loose) != nullptr;
}

zqArtifact* zqUnderlineKS::MakeLayoutArtifact(const std::vector<zqCSO*>& drawings) {
  zqObjList<zqCSO> list;
  for (zqCSO* drawing : drawings) {
    if (!list.add(*drawing)) return nullptr;
  }
  return CreateArtifacts(&list, zqArtLayout, 100);
}
