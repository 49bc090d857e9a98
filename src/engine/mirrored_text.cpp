#include "engine/mirrored_text.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <string_view>
#include <vector>

#include "foundation/drawn_text.h"
#include "foundation/letter_case.h"
#include "foundation/rect_index.h"
#include "model/annot.h"
#include "model/obj_iter.h"
#include "model/text_run.h"

namespace {

constexpr float kUnitsPerPoint = 8.333333f;
constexpr uint32_t kWordFromLeft =
    zqGlyphLetter | zqGlyphsFarEast | zqGlyphIndic | zqGlyphEthiopic | zqGlyphMongolian;

bool IsLevel(zqTextRun& run) { return run.Orientation(true) % 2 == 0; }
bool IsFromRight(zqTextRun& run) { return run.HasGlyphType(zqGlyphRightToLeft); }
bool IsWord(zqTextRun& run) { return run.HasGlyphType(kWordFromLeft); }
bool IsNumber(zqTextRun& run) { return run.HasGlyphType(zqGlyphDigit); }

struct Letters {
  explicit Letters(zqCSO& text) {
    zqObjBag_It<zqCSO> runs(text, zqTypeTextRun);
    while (zqCSO* object = runs++) {
      auto& run = static_cast<zqTextRun&>(*object);
      if (IsFromRight(run)) {
        fromRight += run.m_unicode.length();
      } else if (IsWord(run)) {
        fromLeft += run.m_unicode.length();
      }
    }
  }
  int64_t fromLeft = 0, fromRight = 0;
};

int64_t HeightOf(const zqTextRun& run) { return std::max(run.m_visRect.Height(), 1); }

/// By how much a run stands beside others; negative where it overlaps them.
int64_t GapBeside(const zqRect& others, const zqTextRun& run) {
  return std::max(int64_t{run.m_visRect.left} - others.right, int64_t{others.left} - run.m_visRect.right);
}
int64_t GapAcross(const zqRect& others, const zqTextRun& run) {
  return std::max(int64_t{run.m_visRect.top} - others.bottom, int64_t{others.top} - run.m_visRect.bottom);
}

template <class Test>
bool HasSign(const zqTextRun& run, Test test) {
  return std::any_of(run.m_unicode + 0, run.m_unicode + run.m_unicode.length(), test);
}

/// Also those of formulas.
bool HasLetters(zqTextRun& run) {
  return IsWord(run) ||
         HasSign(run, [](wchar_t c) { return IsLetter(c) || kQuantitySigns.find(c) != kQuantitySigns.npos; });
}

/// Whether a run is what a text from the left is made of, and not only a sign in it.
bool IsContent(zqTextRun& run) { return !IsFromRight(run) && (HasLetters(run) || IsNumber(run)); }

/// Whether a run has a sign of mathematics, which is read from the left with all that it connects.
bool Calculates(const zqTextRun& run) {
  return HasSign(run, [](wchar_t c) {
    return (c >= L'\u2190' && c <= L'\u22FF') ||
           std::wstring_view(L"+<=>\u00B1\u00D7\u00F7").find(c) != std::wstring_view::npos;
  });
}

/// Whether a run has digits of the script that is read from the right. These calculate from the right, too.
bool HasOwnDigits(const zqTextRun& run) { return HasSign(run, IsArabicDigit); }

/// Whether a run parts the numbers on its sides, as the dash of "8:30–9:15" does. Colons, points, slashes and
/// hyphens make one number of them.
bool PartsNumbers(const zqTextRun& run) {
  return HasSign(run, [](wchar_t c) { return c >= L'\u2012' && c <= L'\u2015'; });
}

/// A text from the left that grows run by run, in the order in which they were drawn.
class PieceFromLeft {
 public:
  explicit PieceFromLeft(zqTextRun& first) { Add(first); }
  void Add(zqTextRun& run) {
    m_place.Enclose(run.m_visRect);
    m_words |= HasLetters(run);
    m_formula |= Calculates(run);
    m_ownDigits |= HasOwnDigits(run);
    m_size = std::max(m_size, run.m_vSize);
  }
  /// Whether a run belongs to the piece, be it a word of a name or a sentence, a part of a formula or of one
  /// number.
  bool GoesOnWith(zqTextRun& run) const {
    const int64_t size = HeightOf(run);
    const auto em = static_cast<int64_t>(std::max(m_size, run.m_vSize) * kUnitsPerPoint);
    const bool formula = (m_formula || Calculates(run)) && !m_ownDigits && !HasOwnDigits(run);
    const int64_t beside = GapBeside(m_place, run), across = GapAcross(m_place, run);
    // Limits stand below their sum in smaller letters, and the parts of a fraction above and below its bar.
    if (across > (IsSmall(run) && beside < 0 ? 3 * em / 4 : formula ? em / 4 : -size / 5)) return false;
    // A dash is as far from its neighbours as a word.
    return beside <= (m_words || formula || HasLetters(run) ? std::max(size, 7 * em / 10) : size / 5);
  }
  /// As exponents are, among them primes and stars.
  bool IsSmall(const zqTextRun& run) const { return 5 * run.m_vSize < 4 * m_size; }
  bool IsOfNumbers() const { return !m_words && !m_formula; }
  /// Whether a run beside the piece stands at its left on the page, which is the right in the mirror.
  bool BeginsWith(const zqTextRun& run) const { return run.m_visRect.Center().x > m_place.Center().x; }

 private:
  zqRect m_place;
  float m_size = 0;
  bool m_words = false, m_formula = false, m_ownDigits = false;
};

/// The brackets of the kind that a run begins with, if they open or close what stands on its other side.
/// Square ones may do either, as those of an interval.
std::wstring_view BracketsOf(const zqTextRun& run, bool opening) {
  const wchar_t sign = run.m_unicode.length() > 0 ? run.m_unicode[0] : L'\0';
  if (sign == L'[' || sign == L']') return L"[]";
  if (sign == (opening ? L'(' : L')')) return L"()";
  return sign == (opening ? L'{' : L'}') ? L"{}" : L"";
}

/// The runs round one of the first content, in the order in which they were drawn, that are one piece from
/// the left. What is not closed at its ends is text round it, and so are other signs.
std::span<zqTextRun* const> FromLeft(std::span<zqTextRun* const> runs, size_t at) {
  PieceFromLeft piece(*runs[at]);
  size_t first = at, end = at + 1, number = 0;  // the last is the end of the first number
  for (size_t i = end; i < runs.size() && !IsFromRight(*runs[i]) && piece.GoesOnWith(*runs[i]); ++i) {
    piece.Add(*runs[i]);
    if (number == 0 && PartsNumbers(*runs[i])) number = end;
    if (IsContent(*runs[i]) || piece.IsSmall(*runs[i])) end = i + 1;
  }
  if (number != 0 && piece.IsOfNumbers()) end = number;
  const auto bracketsAt = [&](size_t i) {
    const bool near = i < runs.size() && !IsFromRight(*runs[i]) && piece.GoesOnWith(*runs[i]);
    return near ? BracketsOf(*runs[i], piece.BeginsWith(*runs[i])) : std::wstring_view();
  };
  const auto isOpen = [&](std::wstring_view kind) {
    ptrdiff_t count = 0;
    for (size_t i = first; i < end; ++i) {
      const wchar_t* const text = runs[i]->m_unicode;
      count += std::count_if(text, text + runs[i]->m_unicode.length(),
                             [kind](wchar_t c) { return kind.find(c) != kind.npos; });
    }
    return count % 2 != 0;
  };
  for (;;) {
    const std::wstring_view before = bracketsAt(first - 1), behind = bracketsAt(end);
    const bool round = !before.empty() && before == behind;
    const bool closes = isOpen(behind), opens = !closes && isOpen(before);
    if (!round && !closes && !opens) break;
    if (!closes) --first;
    if (!opens) ++end;
  }
  return runs.subspan(first, end - first);
}

zqRect Turned(const zqRect& r, const zqRect& within) {
  const int64_t sum = int64_t{within.left} + within.right;
  return r.IsValid() ? zqRect(r.top, r.bottom, zqClampCoord(sum - r.right), zqClampCoord(sum - r.left)) : r;
}

void TurnRound(zqCSO& object, const zqRect& within) {
  const zqRect place = Turned(object.m_visRect, within);
  object.SetRect(place, zqPathBothClipped);
  object.SetOutline(place, zqPathBothClipped);
}

void TurnRound(zqTextRun& run, const zqRect& within) {
  for (int32_t i = 0; i < run.m_numCharRects; ++i) run.m_charRects[i] = Turned(run.m_charRects[i], within);
  TurnRound(static_cast<zqCSO&>(run), within);
  run.m_advance = zqAdvanceRight;
}

/// The bars of fractions, the lines under words, and links. They are turned with their text.
class Attached {
 public:
  explicit Attached(zqCSO& page) {
    zqObjBag_It<zqCSO> objects(page, zqTypeHorizontalLine | zqTypeAnnot);
    while (zqCSO* object = objects++) {
      const bool link = object->IsOfType(zqTypeAnnot) && !static_cast<zqAnnot*>(object)->IsWidget();
      if (!object->m_visRect.IsValid() || (object->IsOfType(zqTypeAnnot) && !link)) continue;
      m_index.Add(static_cast<int32_t>(m_objects.size()), object->m_visRect);
      m_objects.push_back(object);
    }
  }
  void TurnRound(const zqRect& text) {
    constexpr int32_t kMargin = 12;  // units, by which a link is wider than its text
    for (const int32_t i : m_index.Near(text)) {
      zqCSO*& object = m_objects[static_cast<size_t>(i)];
      if (object == nullptr || object->m_visRect.left < text.left - kMargin ||
          object->m_visRect.right > text.right + kMargin)
        continue;
      ::TurnRound(*object, text);
      if (object->IsOfType(zqTypeAnnot)) {
        for (auto& quad : static_cast<zqAnnot*>(object)->m_quads) {
          for (zqPoint& corner : quad) corner.x = zqClampCoord(int64_t{text.left} + text.right - corner.x);
        }
      }
      object = nullptr;
    }
  }

 private:
  std::vector<zqCSO*> m_objects;  // null once turned
  zqRectIndex m_index;
};

}  // namespace

bool zqMirrored::Prevails(zqCSO& page) {
  const Letters letters(page);
  return letters.fromRight > 2 * letters.fromLeft;
}

bool zqMirrored::IsReadFromRight(zqCSO& text) {
  const Letters letters(text);
  return letters.fromRight > letters.fromLeft;
}

void zqMirrored::FindLettersInOrder(zqCSO& page) {
  std::vector<zqTextRun*> alone;
  int64_t inOrder = 0, against = 0;
  const zqTextRun* last = nullptr;
  zqObjBag_It<zqCSO> runs(page, zqTypeTextRun);
  while (zqCSO* object = runs++) {
    auto& run = static_cast<zqTextRun&>(*object);
    if (!run.m_reversedChars || !run.m_visRect.IsValid()) continue;  // as marks, which have no width
    if (const int32_t codes = run.m_codeTextCounts.length(); codes > 1) {
      against += codes - 1;
      last = nullptr;
      continue;
    }
    if (last != nullptr && 2 * GapAcross(last->m_visRect, run) < -HeightOf(run) &&
        5 * GapBeside(last->m_visRect, run) < HeightOf(run)) {
      const bool onwards = (run.m_advance & zqAdvanceLeft) != 0 ? run.m_visRect.left < last->m_visRect.left
                                                                : run.m_visRect.left > last->m_visRect.left;
      ++(onwards ? against : inOrder);
    }
    alone.push_back(&run);
    last = &run;
  }
  if (inOrder <= against) return;
  for (zqTextRun* run : alone) run->m_reversedChars = false;
}

void zqMirrored::TurnWordsRound(zqCSO& mirrored) {
  std::vector<zqTextRun*> level;
  zqObjBag_It<zqCSO> runs(mirrored, zqTypeTextRun);
  while (zqCSO* object = runs++) {
    auto& run = static_cast<zqTextRun&>(*object);
    run.SetWritingMode(zqWriteLrTb, true);
    if (IsLevel(run)) {
      if (run.m_visRect.IsValid()) level.push_back(&run);
    } else if (!IsFromRight(run)) {
      // It lies on its other side.
      run.m_angle = -run.m_angle;
      for (const bool nearest : {false, true}) run.SetOrientation(zqOrientUnknown, nearest);
    }
  }
  Attached attached(mirrored);
  for (std::span<zqTextRun* const> rest(level); !rest.empty();) {
    const auto content = std::ranges::find_if(rest, [](zqTextRun* run) { return IsContent(*run); });
    if (content == rest.end()) break;
    const auto piece = FromLeft(rest, static_cast<size_t>(content - rest.begin()));
    zqRect place;
    for (const zqTextRun* run : piece) place.Enclose(run->m_visRect);
    for (zqTextRun* run : piece) TurnRound(*run, place);
    attached.TurnRound(place);
    rest = rest.last(static_cast<size_t>(&rest.back() - &piece.back()));
  }
  for (zqTextRun* run : level) run->m_baseline.x = run->m_visRect.left;
}
