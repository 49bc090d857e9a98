// Neighbours that make one word are compressed into one run, and taken apart again; and which runs belong
// together.

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "foundation/letter_case.h"
#include "foundation/list.h"
#include "foundation/win_ansi.h"
#include "model/text_run.h"
#include "run/font_attrs.h"

namespace {

zqTextRun* AsRun(const zqListElement* e) { return e ? static_cast<zqTextRun*>(e->Private()) : nullptr; }

/// Gives a run the partners of another one in the drawing order; within, only those whose shape it meets.
void TakeOverPartners(zqTextRun& run, const zqTextRun& from, bool onlyIfMet) {
  for (const bool under : {false, true}) {
    for (uint32_t i = 0; i < from.SizeZOrderList(false, under); ++i) {
      zqCSO* partner = from.GetZOrderObject(i, under);
      if (partner == &run || run.IsInZOrder(*partner, false, under)) continue;
      if (onlyIfMet && !(*partner->GetOutline(zqPathVisible) & *run.GetOutline(zqPathVisible))) continue;
      under ? zqCSO::AddZOrderObjects(run, *partner) : zqCSO::AddZOrderObjects(*partner, run);
    }
  }
}

void ClearPartners(zqTextRun& run) {
  run.FreeZOrderList(false);
  run.FreeZOrderList(true);
}

}  // namespace

uint32_t zqTextRun::NumCompressed() const { return m_compressed ? m_compressed->GetCount() : 0; }

zqTextRun* zqTextRun::GetCompressedRun(uint32_t n) const {
  return n < NumCompressed() ? AsRun(m_compressed->GetNth(static_cast<int32_t>(n))) : nullptr;
}

zqTextRun* zqTextRun::GetCompressedSplitIndices(uint32_t& count, uint32_t& index) const {
  count = 0;
  uint32_t start = 0;
  for (const zqListElement* e = m_compressed ? m_compressed->Head() : nullptr; e; e = e->Next()) {
    if (index < e->Numeric()) {
      index -= start;
      return AsRun(e);
    }
    start = e->Numeric();
    ++count;
  }
  return nullptr;
}

zqTextRun* zqTextRun::Compress(uint32_t n, zqTextRun* target) {
  if (n == 0) return nullptr;
  if (n == 1) return this;
  if (!Parent() || !IsInTree(nullptr)) return nullptr;

  // All parts are found before anything is touched: a neighbour that cannot go along must not cost the
  // others.
  std::vector<zqTextRun*> parts;
  int32_t numBytes = 0, numChars = 0;
  bool hasRects = false;
  const bool hidden = !IsOptionalContentEnabled();
  for (zqCSO* object = this; parts.size() < n; object = object->Next(hidden)) {
    if (object && object == target) object = object->Next(hidden);
    if (!object || !object->IsOfType(zqTypeTextRun)) return nullptr;
    auto* part = static_cast<zqTextRun*>(object);
    if (part->m_compressed) return nullptr;
    const int32_t gap = part->m_appendSpace && parts.size() + 1 < n;
    numBytes += part->m_numBytes + gap;
    numChars += part->m_text.length() + gap;
    hasRects |= part->m_charRects != nullptr;
    parts.push_back(part);
  }

  std::unique_ptr<zqTextRun> made;
  if (!target) {
    made = NewTextRunPiece();
    target = made.get();
  }
  zqTextRun& whole = *target;
  whole.Remove();
  whole.CopyBase(*this);
  whole.CopyAspects(*this);
  whole.CopyOthrData(*this);
  whole.CopyPreData(*this);
  whole.CopyPostData(*parts.back());
  whole.CopyModsData(*parts.back());
  whole.m_origSerial = m_origSerial;
  whole.m_partNum = m_partNum;
  if (!InsertBefore(&whole)) return nullptr;
  made.release();
  ClearPartners(whole);
  whole.ClearText();
  whole.m_compressed = std::make_unique<zqList>();
  uint8_t* bytes = whole.AllocateBytes(numBytes);
  zqRect* rects = hasRects ? whole.AllocateRects(numChars) : nullptr;

  zqRect bounds;
  uint32_t end = 0;
  for (zqTextRun* part : parts) {
    const int32_t length = part->m_text.length();
    whole.m_text += part->m_text;
    whole.m_unicode += part->m_unicode;
    whole.m_codeTextCounts += part->m_codeTextCounts;
    whole.m_codeUnicodeCounts += part->m_codeUnicodeCounts;
    whole.m_codeByteCounts += part->m_codeByteCounts;
    bytes = std::copy_n(part->m_bytes.get(), part->m_numBytes, bytes);
    if (rects) {
      std::copy_n(part->m_charRects.get(), std::min(length, part->m_numCharRects), rects);
      rects += length;
    }
    if (part->m_appendSpace && part != parts.back()) {
      whole.m_text += ' ';
      whole.m_unicode += L' ';
      for (auto* counts : {&whole.m_codeTextCounts, &whole.m_codeUnicodeCounts, &whole.m_codeByteCounts})
        *counts += '1';
      *bytes++ = ' ';
      if (rects) ++rects;
    }
    end += static_cast<uint32_t>(length + part->m_appendSpace);
    bounds.Enclose(part->m_rect);
    TakeOverPartners(whole, *part, false);
    ClearPartners(*part);
    part->Remove();
    whole.m_compressed->Append(end, nullptr, part, zqNotOwned);
  }
  whole.m_contentChars = static_cast<int32_t>(end) - whole.m_leadBlanks - whole.m_trailBlanks;
  whole.SetBounds(bounds);
  whole.CalculateGlyphTypes();
  return &whole;
}

void zqTextRun::ClearText() {
  DeleteBytes();
  DeleteRects();
  m_text.Clear();
  m_unicode.Clear();
  for (auto* counts : {&m_codeTextCounts, &m_codeUnicodeCounts, &m_codeByteCounts}) counts->Clear();
}

uint32_t zqTextRun::Decompress(zqTextRun*& run, bool deleteCompressed, bool countPlain) {
  if (!run) return 0;
  if (!run->m_compressed) return countPlain ? 0 : 1;
  zqTextRun& whole = *run;
  zqTextRun* last = AsRun(whole.m_compressed->Tail());
  if (!last || !whole.Parent() || !whole.IsInTree(nullptr)) return 0;

  last->CopyPostData(whole);
  if (last->CopyModsData(whole)) last->SetModified(true);
  const uint32_t count = whole.NumCompressed();
  // Each part has a shift of its own, unless the whole was given another one.
  const bool shifted = whole.m_baselineShift != AsRun(whole.m_compressed->Head())->m_baselineShift;
  zqTextRun* first = last;
  while (zqListElement* e = whole.m_compressed->Tail()) {
    first = AsRun(e);
    if (!whole.InsertAfter(first)) return 0;
    whole.m_compressed->Delete(e);
    const int32_t shift = shifted ? whole.m_baselineShift : first->m_baselineShift;
    const bool changed = first->CopyOthrData(whole);
    first->m_baselineShift = shift;
    first->m_formula = whole.m_formula;
    if (whole.m_charSpacingFrom != 0) first->m_charSpacingFrom = first->m_removedLead + first->m_leadBlanks;
    if (changed || whole.m_charSpacingFrom != 0) first->SetModified(true);
    TakeOverPartners(*first, whole, true);
  }
  first->CopyPreData(whole);
  ClearPartners(whole);
  whole.m_compressed.reset();
  run = first;
  if (deleteCompressed) return DeleteFromSplit(&whole) ? count : 0;
  whole.ClearText();
  return count;
}

void zqTextRun::DeleteCompressed() {
  if (!m_compressed) return;
  while (zqListElement* e = m_compressed->Tail()) {
    Delete(AsRun(e), true);
    m_compressed->Delete(e);
  }
  m_compressed.reset();
}

// --- Which runs belong together

namespace {

/// The run whose direction both are measured in.
zqTextRun& Measure(zqTextRun& a, zqTextRun& b) {
  return a.WritingMode() == zqWriteLrTb && b.WritingMode() != zqWriteLrTb ? b : a;
}

wchar_t FirstSign(const zqTextRun& run) {
  return run.m_unicode.length() > run.m_leadBlanks ? run.m_unicode[run.m_leadBlanks] : wchar_t{};
}

/// Nothing but the dots or rules that lead the eye from one column to the next.
bool IsLeader(const zqTmpStr<char>& text, int32_t from, int32_t to, bool rules) {
  for (int32_t i = std::max(from, 0); i < std::min(to, text.length()); ++i) {
    const char c = text[i];
    if (c != '.' && c != ' ' && !(rules && (c == '-' || c == '_'))) return false;
  }
  return true;
}

bool IsDotted(const zqTextRun& run) {
  const std::string_view text(run.m_text, static_cast<size_t>(run.m_text.length()));
  return text.find_first_not_of(' ') != text.npos && text.find_first_not_of(zqLeaderSigns) == text.npos;
}

}  // namespace

bool zqTextRun::CanCombineInTextLine(zqTextRun& other) {
  const bool isSeenWithIt = m_ocId == other.m_ocId || (m_ocOn && other.m_ocOn);
  if (!isSeenWithIt || Orientation(false) != other.Orientation(false) || Parent() != other.Parent()) {
    return false;
  }
  zqWritingMode mode = WritingMode();
  return SimilarWritingModes(other, mode);
}

int64_t zqTextRun::GapTo(zqTextRun& other) {
  // Numbers of a line from right to left follow each other as its words do.
  zqCSO* const line = Parent();
  const bool backwards = line == other.Parent() && line != nullptr && line->IsOfType(zqTypeTextLine) &&
                         other.m_visRect.right <= m_visRect.left && line->WritingMode() == zqWriteRlTb;
  const zqEdges edges = (backwards ? *line : Measure(*this, other)).Edges();
  const zqFontAttrsStruct* font = FontRecord();
  const int32_t letterGap = font ? zqClampCoord(double(font->averageSpacing) / 10000 * m_vSize + 0.5) : 0;
  return int64_t{edges.Start(other.m_visRect)} - edges.End(m_visRect) - letterGap;
}

int32_t zqTextRun::DistFromAlign(zqTextRun& other, uint16_t spaces) {
  return zqClampCoord(GapTo(other) - int64_t{spaces} * m_spaceWidth);
}

bool zqTextRun::ShouldNeedSpace(zqTextRun& other, uint16_t spaces) {
  const int64_t gap = GapTo(other);
  // The blank between two fonts may be of either, and that of a typewriter is wide. Raised and lowered signs
  // are smaller.
  constexpr std::wstring_view kBehindBlanks = L"([{\u00AB\u00BB\u2018\u201C\u201E\u2013\u2014";
  const wchar_t first = FirstSign(other);
  const bool isOfEither = (IsLetter(first) || kBehindBlanks.find(first) != kBehindBlanks.npos) &&
                          other.m_spaceWidth > 0 &&
                          5 * std::min(m_vSize, other.m_vSize) >= 4 * std::max(m_vSize, other.m_vSize);
  const int64_t rest =
      gap - int64_t{spaces} * (isOfEither ? std::min(m_spaceWidth, other.m_spaceWidth) : m_spaceWidth);
  return rest >= 0 || (gap >= 1 && -100 * rest < 125 * gap);
}

bool zqTextRun::ShouldCombineInTextLine(zqTextRun& other, bool anyFont, bool bothWays, bool allowSpace,
                                        bool bySize, bool flatSigns) {
  if (!CanCombineInTextLine(other) || (!anyFont && m_fontIndex != other.m_fontIndex)) return false;

  const zqEdges edges = Measure(*this, other).Edges();
  const int32_t base = BaseLine(true), otherBase = other.BaseLine(true);
  // What hangs below the baseline says nothing about the line.
  zqRect a = m_visRect, b = other.m_visRect;
  edges.SetAfter(base, a);
  edges.SetAfter(otherBase, b);
  // Many letters of these scripts are much narrower than their lines are high. So are an "i" of a narrow face
  // and an apostrophe, but they touch their neighbours.
  constexpr uint32_t kSlimLetters = zqGlyphIndic | zqGlyphRightToLeft;
  const int64_t gap = GapTo(other);
  const bool touches =
      m_fontId == other.m_fontId && base == otherBase && 10 * std::abs(gap) < edges.Block(m_visRect);
  const auto isUpright = [&](zqTextRun& run, const zqRect& r) {
    if (run.HasGlyphType(kSlimLetters) || edges.Block(r) <= int64_t{4} * edges.Inline(r)) return false;
    const wchar_t sign = FirstSign(run);
    return !touches || (!IsLetter(sign) && sign != L'\'' && sign != L'\u2019');
  };
  if (isUpright(*this, a) || isUpright(other, b)) return false;
  // The middle of a tall bracket is that of its line, and the rows that it stands round have other ones.
  const auto isTall = [&](const zqTextRun& run) {
    return double(edges.Block(run.m_visRect)) > 2 * double{run.m_vSize} * 8.333333;
  };
  const auto overlap = [&] {
    if (isTall(*this) || isTall(other)) return false;
    const int32_t band = HasGlyphType(zqGlyphsFarEast) || other.HasGlyphType(zqGlyphsFarEast) ? 50 : 75;
    return edges.PosBlock(100 - band, b) > edges.Before(a) && edges.PosBlock(band, b) < edges.After(a);
  };
  const auto sizeOf = [=](const zqTextRun& run, const zqRect& toBaseline) {
    const int32_t em = zqClampCoord(double{run.m_vSize} * 8.333333 + 0.5);
    if (bySize) return em;
    // Such a sign lies at the baseline, and has no height that could tell.
    if (flatSigns && run.m_contentChars == 1 && FirstSign(run) == L'_') return em / 2;
    return std::max(edges.Block(run.m_visRect), flatSigns ? edges.Block(toBaseline) : 0);
  };
  const int32_t size = std::min(sizeOf(*this, a), sizeOf(other, b));
  if (std::abs(int64_t{base} - otherBase) > size / 8 && !overlap()) return false;

  const int64_t gapBack = bothWays ? other.GapTo(*this) : 0;
  const auto close = [&](int32_t spaces) {
    const auto isNear = [=](int64_t distance, const zqTextRun& from) {
      return std::abs(distance - int64_t{spaces} * from.m_spaceWidth) <= size / 2;
    };
    return isNear(gap, *this) || (bothWays && isNear(gapBack, other));
  };
  if (close(0) || (allowSpace && close(1))) return true;
  // Joined letters from the right reach over each other.
  if (HasGlyphType(zqGlyphRightToLeft) && other.HasGlyphType(zqGlyphRightToLeft) &&
      m_fontId == other.m_fontId && base == otherBase && gap < 0 && -gap <= edges.Block(a) &&
      edges.Start(a) < edges.Start(b))
    return true;
  // The dots of a leader may be set closer than they are wide.
  if (flatSigns && IsDotted(*this) && IsDotted(other) && edges.Start(a) < edges.Start(b) &&
      edges.Start(b) < edges.End(a))
    return true;
  constexpr int32_t kLooked = 3;
  return IsLeader(m_text, bySize ? m_text.length() - kLooked : 0, m_text.length(), bySize) &&
         IsLeader(other.m_text, 0, bySize ? kLooked : other.m_text.length(), bySize) &&
         (close(2) || close(3));
}
