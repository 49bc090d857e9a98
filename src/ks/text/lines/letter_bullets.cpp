#include "ks/text/lines/letter_bullets.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "fonts/sign_fonts.h"
#include "foundation/letter_case.h"
#include "foundation/list_labels.h"
#include "foundation/placed.h"
#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/page.h"
#include "model/text_line.h"
#include "model/text_run.h"
#include "run/text_edits.h"

namespace {

/// Whether a letter has the place of a sign in the font from which most word processors take their bullets.
/// The "o" of a typewriter is a bullet by itself.
bool MayStandForSign(wchar_t letter) {
  constexpr uint16_t kFirstPlace = 0xF000;
  constexpr wchar_t kLastPlace = 0xFF;
  return IsLetter(letter) && letter <= kLastPlace && FindListSign(letter) == nullptr &&
         TextOfSign("Wingdings", static_cast<uint16_t>(kFirstPlace | letter)) != 0;
}

/// Forms that were typed have one before each answer, as a circle to tick.
constexpr wchar_t kTypedCircle = L'O';

/// Typesetters without a font for bullets took the full stop of a much larger size.
bool IsLargeStop(const zqTextRun& mark, const zqTextRun& text) {
  return Trimmed(mark.m_unicode)[0] == L'.' && mark.m_vSize >= 2 * text.m_vSize;
}

/// The letter that stands before several texts, in a font that says nothing else, or a large stop, or a typed
/// circle.
class LetterBullets {
 public:
  using Marks = std::vector<std::pair<zqTextRun*, zqTextRun*>>;  ///< each with the text that it stands before

  explicit LetterBullets(zqCSO& page) {
    const std::vector<zqTextRun*> runs = zqRunsOf(page, zqTypeArtifact);
    std::ranges::copy_if(runs, std::back_inserter(m_marks), [](const zqTextRun* run) {
      if (run->Prev() != nullptr) return false;
      const zqTmpStr<wchar_t> text = Trimmed(run->m_unicode);
      return text.length() == 1 && (text[0] == L'.' || text[0] == kTypedCircle || MayStandForSign(text[0]));
    });
    if (m_marks.size() < kFewest) {
      m_marks.clear();
      return;
    }
    for (zqTextRun* run : runs) {
      const zqTmpStr<wchar_t> text = Trimmed(run->m_unicode);
      if (text.length() == 0) continue;
      m_runs.Add(run, run->m_visRect);
      m_said[run->m_fontIndex].insert(View(text).begin(), View(text).end());
    }
    std::erase_if(m_marks, [&](const zqTextRun* mark) {
      const wchar_t sign = Trimmed(mark->m_unicode)[0];
      return sign != L'.' && sign != kTypedCircle && !HasOwnFont(*mark);
    });
  }

  Marks Find() const {
    std::map<std::pair<int32_t, wchar_t>, Marks> places;
    for (zqTextRun* mark : m_marks) {
      if (zqTextRun* const text = TextBehind(*mark))
        places[{mark->m_visRect.left, Trimmed(mark->m_unicode)[0]}].emplace_back(mark, text);
    }
    Marks found;
    for (const auto& [place, marks] : places)
      if (marks.size() >= kFewest &&
          (place.second != kTypedCircle || HasOwnFont(*marks.front().first) || AreCircles(marks)))
        found.insert(found.end(), marks.begin(), marks.end());
    return found;
  }

 private:
  static constexpr size_t kFewest = 3;  // texts

  bool HasOwnFont(const zqTextRun& mark) const { return m_said.at(mark.m_fontIndex).size() == 1; }

  /// Whether the letters stand right before their texts, and no others in their column, as those of blood
  /// groups do.
  bool AreCircles(const Marks& marks) const {
    zqRect column;
    for (const auto& [mark, text] : marks) {
      if (text->m_visRect.left - mark->m_visRect.right > EmOf(*mark) ||
          text->m_fontIndex != mark->m_fontIndex)
        return false;
      column.Enclose(mark->m_visRect);
    }
    return std::ranges::all_of(m_runs.Near(column), [&](const zqTextRun* run) {
      return !segm::Overlap(run->m_visRect.XProj(), column.XProj()) ||
             !segm::Overlap(run->m_visRect.YProj(), column.YProj()) ||
             View(Trimmed(run->m_unicode)) == std::wstring_view(&kTypedCircle, 1);
    });
  }

  /// What follows in the row, in letters at least as large. What stands closer is a word or a formula that
  /// the letter begins; null for that. No word begins with a large stop. Nor do ticks in the columns of a
  /// table stand before each other.
  zqTextRun* TextBehind(const zqTextRun& mark) const {
    constexpr int32_t kFarthest = 8;  // letters
    const zqRect& place = mark.m_visRect;
    const int32_t em = EmOf(mark);
    zqTextRun* next = nullptr;
    for (zqTextRun* run :
         m_runs.Near(zqRect(place.top, place.bottom, place.right, place.right + kFarthest * em))) {
      if (run == &mark || run->m_visRect.left < place.right ||
          !segm::Overlap(run->m_visRect.YProj(), place.YProj()))
        continue;
      if (next == nullptr || run->m_visRect.left < next->m_visRect.left) next = run;
    }
    if (next == nullptr || View(Trimmed(next->m_unicode)) == View(Trimmed(mark.m_unicode))) return nullptr;
    const bool isLetter =
        Trimmed(mark.m_unicode)[0] != L'.' && 2 * (int64_t{next->m_visRect.left} - place.right) > em &&
        mark.m_vSize <= next->m_vSize && next->m_visRect.YProj().IsValInside(place.Center().y);
    return isLetter || IsLargeStop(mark, *next) ? next : nullptr;
  }

  zqPlaced<zqTextRun*> m_runs;
  std::vector<zqTextRun*> m_marks;
  std::map<uint32_t, std::set<wchar_t>> m_said;  ///< by each font
};

}  // namespace

bool zqNameLetterBullets(zqCSO& page) {
  constexpr wchar_t kDisc = L'\u2022', kCircle = L'\u25CB';
  for (const auto& [mark, text] : LetterBullets(page).Find()) {
    const bool isCircle =
        Trimmed(mark->m_unicode)[0] == kTypedCircle && mark->m_fontIndex == text->m_fontIndex;
    const zqListSign& sign = *FindListSign(isCircle ? kCircle : kDisc);
    // Blanks round it keep their places.
    const size_t narrow = View(mark->m_text).find_first_not_of(' '),
                 wide = View(mark->m_unicode).find(Trimmed(mark->m_unicode)[0]);
    if (narrow >= View(mark->m_text).size()) continue;
    mark->m_text.Replace(static_cast<int32_t>(narrow), sign.narrow);
    mark->m_unicode.Replace(static_cast<int32_t>(wide), sign.sign);
    if (page.IsOfType(zqTypePage))
      static_cast<zqPage&>(page).m_actualTexts[mark->m_origSerial] = {mark->m_origSerial,
                                                                      zqTmpStr<wchar_t>(&sign.sign, 1), true};
    ++zqTextEdits;
    zqCSO *const own = mark->Parent(), *const line = text->Parent();
    if (own == line || own->FirstKid() != mark || mark->Next() != nullptr || text->Prev() != nullptr)
      continue;
    if (!line->Prepend(mark) || !zqCSO::Delete(own, false)) return false;
    line->CalculateBounds(false, zqDefaultShift);
  }
  return true;
}
