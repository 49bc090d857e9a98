// Cutting a run in two, in the tree and on the page.

#include <algorithm>
#include <cstdlib>
#include <utility>
#include <vector>

#include "foundation/onedset.h"
#include "model/obj_list.h"
#include "model/text_run.h"

namespace {

/// Moves what lies behind a place to another string.
template <class T>
void CutTail(zqTmpStr<T>& head, uint32_t at, zqTmpStr<T>& tail) {
  const auto n = static_cast<int32_t>(at);
  // The tail is copied before the head is shortened, since afterwards its characters would be
  // gone. A place at or past the end leaves the head whole and the tail empty.
  if (n < head.length()) {
    tail.CopyStr(head + n, head.length() - n);
    head.TruncateTo(n);
  } else {
    tail.Clear();
  }
}

// Tabs do not count here, though they part words below. A text of blanks alone gives its full
// length from either end.
int32_t CountBlanks(const zqTmpStr<char>& text, bool fromEnd) {
  int32_t n = 0;
  while (n < text.length() && text[fromEnd ? text.length() - 1 - n : n] == ' ') ++n;
  return n;
}

/// The words of a text: where each begins, and how long it is.
std::vector<zqSegm> Words(const zqTmpStr<char>& text) {
  const auto isGap = [](char c) { return c == ' ' || c == '\t' || c == '\n'; };
  std::vector<zqSegm> words;
  for (int32_t i = 0; i < text.length(); ++i) {
    if (isGap(text[i])) continue;
    const int32_t start = i;
    while (i < text.length() && !isGap(text[i])) ++i;
    // A segment ends one place past its last letter: "ab cd" gives 0 to 2 and 3 to 5.
    words.emplace_back(start, i);
  }
  return words;
}

// A vertical cut is given by its x, so it is the extent in x that is compared with it.
zqSegm Projection(const zqRect& r, bool vertical) { return vertical ? r.XProj() : r.YProj(); }
bool HasExtent(const zqSegm& s) { return zqRect::IsExtent(s.start, s.end); }
// Added in 64 bits, because the sum of two large coordinates may not fit in 32.
int64_t Centre(const zqSegm& s) { return (int64_t{s.start} + s.end) / 2; }

}  // namespace

bool zqTextRun::CanSplitRun(uint32_t index, uint32_t* codes, uint32_t* bytes, uint32_t* unicodeChars) const {
  for (uint32_t* out : {codes, bytes, unicodeChars}) {
    if (out) *out = 0;
  }
  if (m_compressed) {
    uint32_t before = 0;
    const zqTextRun* part = GetCompressedSplitIndices(before, index);
    if (!part) return false;
    // An index of zero means a cut between two parts, which needs a part before it. The three
    // results stay zero for a compressed run.
    return index == 0 ? before > 0 : part->CanSplitRun(index);
  }
  if (index == 0 || index >= static_cast<uint32_t>(m_text.length())) return false;

  // The codes still hold the blanks that were taken from the text.
  const auto removed = static_cast<uint32_t>(m_removedLead);
  // Each code has one decimal digit in each of these strings, and a code past the end of a string
  // counts for nothing.
  const auto digit = [](const zqTmpStr<char>& counts, int32_t i) {
    return i < counts.length() ? static_cast<uint32_t>(counts[i] - '0') : 0;
  };
  uint32_t chars = 0, usedBytes = 0, unicode = 0;
  int32_t code = 0;
  // The walk stops as soon as enough characters are passed, so a code without text right at the
  // cut goes to the second part.
  for (; chars < index + removed; ++code) {
    if (code >= m_numBytes || code >= m_codeTextCounts.length()) return false;
    chars += digit(m_codeTextCounts, code);
    usedBytes += digit(m_codeByteCounts, code);
    unicode += digit(m_codeUnicodeCounts, code);
  }
  if (codes) *codes = static_cast<uint32_t>(code);
  if (bytes) *bytes = usedBytes;
  // The removed blanks are not in the Unicode text either. The minimum keeps the unsigned
  // difference from wrapping round.
  if (unicodeChars) *unicodeChars = unicode - std::min(unicode, removed);
  // One code may stand for several characters, and a cut inside it is refused: with counts "121",
  // index 2 takes the sum from 1 to 3. The results are already written then, so callers must look
  // at the return value first.
  return chars == index + removed;
}

void zqTextRun::CountBlanksAgain() {
  m_trailBlanks = CountBlanks(m_text, true);
  // A text of blanks alone counts as trailing only. Counted from both ends, "   " would leave -3
  // characters of content.
  m_leadBlanks = m_trailBlanks < m_text.length() ? CountBlanks(m_text, false) : 0;
  m_contentChars = m_text.length() - m_leadBlanks - m_trailBlanks;
  if (m_appendSpace) m_trailBlanks = 1;
}

void zqTextRun::SetBounds(const zqRect& r) {
  SetRect(r, zqPathBothClipped);
  if (r.IsValid()) {
    SetOutline(r, zqPathBothClipped);
  } else {
    ClearOutline(zqPathBoth);
  }
}

void zqTextRun::FitToCharacters() {
  // Needs blank counts that fit the present text: the rectangles of blanks are emptied by them
  // before the rest are joined.
  CheckForInvalidCharRects();
  zqRect r;
  for (int32_t i = 0; i < m_numCharRects; ++i) r.Enclose(m_charRects[i]);
  // A box without height or width gets one unit, while unset sides stay unset, so that a run
  // without rectangles gets no bounds.
  if (r.top != zqUnsetCoord && r.bottom <= r.top) r.bottom = r.top + 1;
  if (r.left != zqUnsetCoord && r.right <= r.left) r.right = r.left + 1;
  SetBounds(r);
}

// A plain run stays in first and keeps the front, and second is a new piece. A compressed run may
// come back as another object in first, with the old one left for the caller to delete.
bool zqTextRun::SplitRunNoDelete(uint32_t index, zqTextRun*& first, zqTextRun*& second) {
  zqTextRun& head = *first;
  uint32_t codes = 0, bytes = 0, unicode = 0;
  if (!head.CanSplitRun(index, &codes, &bytes, &unicode)) return false;
  if (head.m_compressed) return SplitRunCompressed(index, first, second);
  // Once the page is cut, the second part must find its place.
  if (!head.Parent() || !head.IsInTree(nullptr)) return false;

  std::unique_ptr<zqTextRun> made = NewTextRunPiece();
  zqTextRun& tail = *made;
  // Until the piece stands in the tree, the smart pointer owns it and destroys it on a failed
  // return.
  if (!head.SplitAt(static_cast<int32_t>(codes), tail)) return false;
  if (!head.InsertAfter(&tail)) return false;
  second = made.release();

  tail.m_origSerial = head.m_origSerial;
  // Counts from the start of the uncut run: cut at 3 and then 2 further on, part 0 is followed by
  // parts 3 and 5.
  tail.m_partNum = head.m_partNum + static_cast<int32_t>(index);
  tail.m_clipIndex = head.m_clipIndex;
  tail.CopyColor(head);
  tail.m_renameType = head.m_renameType;
  for (const bool nearest : {false, true}) tail.SetOrientation(head.Orientation(nearest), nearest);
  tail.SetWritingMode(head.WritingMode(), true);
  tail.CopyAspects(head);
  tail.CopyOthrData(head);
  // What follows the run follows its second part now.
  tail.CopyModsData(head);
  // These may be cleared only after the copies above have read them from the head.
  head.m_appendTab = head.m_appendSpace = head.m_softHyphen = head.m_appendLineFeed = false;
  head.m_appendSlash = head.m_appendGap = false;
  tail.m_removedTrail = std::exchange(head.m_removedTrail, 0);
  tail.m_blankFollows = std::exchange(head.m_blankFollows, false);

  // Counts are cut by codes, Unicode by its own characters and text by the index, as the three may
  // differ in length.
  CutTail(head.m_codeByteCounts, codes, tail.m_codeByteCounts);
  CutTail(head.m_codeUnicodeCounts, codes, tail.m_codeUnicodeCounts);
  CutTail(head.m_codeTextCounts, codes, tail.m_codeTextCounts);
  CutTail(head.m_unicode, unicode, tail.m_unicode);
  CutTail(head.m_text, index, tail.m_text);
  const int32_t numBytes = std::min(static_cast<int32_t>(bytes), head.m_numBytes);
  std::copy(head.m_bytes.get() + numBytes, head.m_bytes.get() + head.m_numBytes,
            tail.AllocateBytes(head.m_numBytes - numBytes));
  head.m_numBytes = numBytes;
  head.CountBlanksAgain();
  tail.CountBlanksAgain();
  if (tail.m_modCharSpacing) tail.m_charSpacingFrom = tail.m_leadBlanks;

  const auto at = static_cast<int32_t>(index);
  if (head.m_charRects && head.m_numCharRects > at) {
    tail.AllocateRects(head.m_numCharRects - at - 1);
    std::copy_n(head.m_charRects.get() + at, tail.m_numCharRects, tail.m_charRects.get());
    // The last slot kept still holds the first letter of the tail. It lies past the head's text,
    // so FitToCharacters empties it before it can widen the box.
    head.m_numCharRects = at + 1;
    head.FitToCharacters();
    tail.FitToCharacters();
    const zqRect &a = head.m_visRect, &b = tail.m_visRect;
    if (a.IsValid() && b.IsValid()) {
      const zqOrientation orientation = head.Orientation(false);
      // The baseline moves by the distance between the edges where the two parts begin. For
      // upright text with left edges at 100 and 160, x grows by 60 and y stays; at odd angles both
      // move.
      const bool along = orientation == zqOrientUpright || orientation == zqOrient180;
      const bool across = orientation == zqOrientCCW || orientation == zqOrientCW;
      if (!across) tail.m_baseline.x += orientation == zqOrient180 ? b.right - a.right : b.left - a.left;
      if (!along) tail.m_baseline.y += orientation == zqOrientCCW ? b.bottom - a.bottom : b.top - a.top;
    }
  }
  head.CalculateGlyphTypes();
  tail.CalculateGlyphTypes();
  if (head.WasModified()) tail.SetModified(true);
  tail.CopyZOrders(head);
  head.RecalcZOrders();
  tail.RecalcZOrders();
  return true;
}

bool zqTextRun::SplitRun(uint32_t index, zqTextRun*& first, zqTextRun*& second) {
  zqTextRun* run = first;
  // Only a compressed run is replaced in first, and its old object is deleted after the cut has
  // succeeded.
  return SplitRunNoDelete(index, first, second) && (first == run || DeleteFromSplit(run));
}

bool zqTextRun::SplitRunCompressed(uint32_t index, zqTextRun*& first, zqTextRun*& second) {
  zqTextRun* shell = first;
  uint32_t before = 0;
  // Looked up while the shell still holds its parts. From here on, index counts within the part
  // found.
  zqTextRun* part = shell->GetCompressedSplitIndices(before, index);
  if (!part || (index == 0 && before == 0)) return false;
  const uint32_t count = Decompress(first, false, true);
  if (count == 0) return false;
  // With index zero the cut falls between parts, and this one begins the second run as it is.
  second = part;
  if (index != 0) {
    if (!SplitRun(index, part, second)) {
      // The page would not be cut there: all is put back as it was.
      if (first->Compress(count, shell)) first = shell;
      second = nullptr;
      return false;
    }
    // The front half of the cut part belongs to the first run too. Of 3 parts cut inside the
    // second, 2 go to the first run and 3 + 1 - 2 = 2 to the second.
    ++before;
  }
  // One part alone is a plain run again, and the shell is left to the caller.
  first = first->Compress(before, shell);
  if (!first) return false;
  second = second->Compress(count + (index != 0) - before, nullptr);
  return second != nullptr;
}

// The list before takes what lies at lower coordinates than the cut, and after takes the rest. On
// a false return from a failed search for a gap, the run is in neither list.
bool zqTextRun::SplitAmong(int32_t at, bool vertical, bool atWordGap, zqObjList<zqCSO>* toDelete,
                           zqObjList<zqCSO>* before, zqObjList<zqCSO>* after) {
  const zqSegm extent = Projection(m_visRect, vertical);
  if (at >= extent.end) return before->add(*this);
  if (at <= extent.start) return after->add(*this);

  // Which way the text runs is seen from the letters themselves: right-to-left text may be stored either way.
  const int32_t firstChar = m_leadBlanks;
  std::vector<int32_t> letters;
  for (int32_t i = firstChar; i < std::min(firstChar + m_contentChars, m_numCharRects); ++i) {
    if (m_charRects[i].IsValid()) letters.push_back(i);
  }
  const auto centreOf = [this](int32_t i, bool x) { return Centre(Projection(m_charRects[i], x)); };
  const auto advance = [&](bool x) {
    return letters.empty() ? 0 : centreOf(letters.back(), x) - centreOf(letters.front(), x);
  };
  // True where coordinates fall as the index grows, as in text stored in reading order from right
  // to left.
  const bool backwards = advance(vertical) < 0;
  if (!atWordGap && (letters.empty() || std::abs(advance(vertical)) < std::abs(advance(!vertical)))) {
    // The cut goes along the line. Letters that hang low are no reason to tear a word.
    return (Centre(extent) < at ? before : after)->add(*this);
  }

  // Stays at the length if nothing lies beyond the cut, and then the whole run goes to the near
  // side.
  int32_t index = m_text.length();
  if (atWordGap) {
    OneDSet gaps;
    if (!GetSplitRunSet(&gaps, nullptr, vertical, 0)) return false;
    zqSegm gap;
    // Fails if the place lies within a word, for then no gap holds it.
    if (!gaps.GetParentSegm(at, &gap)) return false;
    for (const zqSegm& word : Words(m_text)) {
      zqRect box;
      CalculateTextBBox(box, word.start, word.end - word.start, false);
      const zqSegm s = Projection(box, vertical);
      // Skips words up to the gap. With words at 0 to 50 and 60 to 90 and a cut at 55, the gap is
      // 50 to 60, and the second word is the first to start at or past its end.
      if (!HasExtent(s) || (backwards ? s.end > gap.start : s.start < gap.end)) continue;
      index = word.start;
      break;
    }
  } else {
    // Finds the first letter beyond the cut in stored order. A letter centred exactly on the cut
    // goes to the list after, whichever way the text runs.
    const auto cut = std::find_if(letters.begin(), letters.end(),
                                  [&](int32_t i) { return (centreOf(i, vertical) < at) == backwards; });
    if (cut != letters.end()) index = *cut;
  }

  // Near takes the lower indices, which lie at the higher coordinates when the text runs
  // backwards.
  zqObjList<zqCSO>* near = backwards ? after : before;
  zqObjList<zqCSO>* far = backwards ? before : after;
  // Only blanks would stand before such a cut, so the run is not divided.
  if (index <= firstChar) return far->add(*this);
  if (index >= m_text.length()) return near->add(*this);
  zqTextRun *first = this, *second = nullptr;
  if (!SplitRunNoDelete(static_cast<uint32_t>(index), first, second)) return false;
  // The replaced run is this very object, so it is handed to the caller rather than deleted while
  // its method still runs.
  if (first != this) toDelete->add(*this);
  return near->add(*first) && far->add(*second);
}

bool zqTextRun::GetSplitRunSet(OneDSet* gaps, OneDSet* indices, bool vertical, int32_t margin) {
  if (!gaps && !indices) return false;
  zqTmpStr<char> text(m_text);  // as it is stored, which is the order of the letters' places
  if (HasAppendedSpace()) text += ' ';
  // Both sets begin as the whole extent, and each word is taken out of them, so what remains is
  // the gaps.
  if (gaps) *gaps = Projection(m_visRect, vertical);
  if (indices) *indices = zqSegm(0, text.length());
  for (const zqSegm& word : Words(text)) {
    if (indices) *indices -= word;
    if (!gaps) continue;
    zqRect box;
    CalculateTextBBox(box, word.start, word.end - word.start, false);
    // The margin widens the word on both sides: a gap from 50 to 60 shrinks to 53 to 57 with a
    // margin of 3, and a narrow one vanishes.
    const zqSegm s = Projection(box, vertical);
    if (HasExtent(s))
      *gaps -= zqSegm(zqClampCoord(int64_t{s.start} - margin), zqClampCoord(int64_t{s.end} + margin));
  }
  // When both sets are asked for, the gaps on the page alone decide the result.
  return (gaps ? gaps : indices)->Size() > 0;
}
