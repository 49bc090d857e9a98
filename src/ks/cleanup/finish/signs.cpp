// "Clean Up Objects": drawings that stand for a word get a name.

#include <map>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/list.h"
#include "ks/cleanup/finish/clean_up_objects.h"
#include "ks/cleanup/finish/fraction_parts.h"
#include "ks/cleanup/finish/what_figures_say.h"
#include "ks/common/drawn_signs.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"
#include "model/diagram.h"
#include "model/page.h"
#include "model/page_element.h"
#include "model/paragraph.h"
#include "model/text_run.h"
#include "run/keeper_names.h"
#include "run/session.h"

namespace {

zqDrawnSign SignIn(const zqCSO& figure) {
  std::vector<zqCSO*> parts = zqCollectAll(figure, ~(zqAnyContainer | zqTypeTextLine));
  return {SignOf({parts.begin(), parts.end()}), figure.m_visRect, std::move(parts)};
}

/// Whether a box in the same row or column is painted in another colour. What lies behind their edges may
/// have become decoration.
bool IsKeyToChart(zqCSO& page, const zqCSO& figure) {
  const std::vector<zqCSO*> paths = zqCollectAll(page, zqAnyPath);
  const auto onItsGround = [&](const zqCSO& edge) {
    constexpr int32_t kRounding = 4;  // units
    const zqRect place = Inflated(edge.m_visRect, kRounding);
    zqDrawnSign sign = SignIn(edge);
    sign.parts.clear();
    std::ranges::copy_if(paths, std::back_inserter(sign.parts),
                         [&](const zqCSO* path) { return place.Contains(path->m_visRect, 100); });
    return sign;
  };
  const zqDrawnSign box = onItsGround(figure);
  const zqRect row = Inflated(box.place, kNextKey, 0), column = Inflated(box.place, 0, kNextKey);
  return std::ranges::any_of(zqCollect(page, zqTypeFigure), [&](const zqCSO* other) {
    const zqRect& place = other->m_visRect;
    return (RectsOverlap(place, row) || RectsOverlap(place, column)) &&
           LongerSide(place) < 2 * LongerSide(box.place) && AreKeys(box, onItsGround(*other));
  });
}

/// The language that most text of the page is in.
std::string LanguageOfPage(zqCSO& page) {
  std::map<std::string, int32_t> letters;
  for (zqCSO* object : zqCollect(page, zqTypeParagraph)) {
    zqTmpStr<char> code;
    if (static_cast<zqParagraph*>(object)->GetLangStr(code))
      letters[std::string(View(code))] += WideTextOf(*object).length();
  }
  const auto most = std::ranges::max_element(letters, {}, [](const auto& entry) { return entry.second; });
  if (most != letters.end()) return most->first;
  return page.m_session != nullptr ? std::string(View(page.m_session->m_doc.m_language)) : std::string();
}

void GiveName(zqFigure& figure, wchar_t sign, const std::string& language) {
  if (sign == 0) return;  // a picture
  const std::wstring name(NameOfSign(sign, language));
  figure.SetDirectKey(zqKeyAlternateText, name.c_str(), true);
}

/// A field tells by itself whether it is ticked.
bool IsField(zqCSO& page, const zqRect& place) {
  return std::ranges::any_of(zqCollect(page, zqTypeAnnot),
                             [&](const zqCSO* annot) { return RectsOverlap(annot->m_visRect, place); });
}

/// Whether text as large as a box begins or ends right beside it.
bool IsBesideText(zqCSO& page, const zqRect& place) {
  return std::ranges::any_of(zqRunsOf(page, zqTypeArtifact), [&](const zqTextRun* run) {
    const zqRect& rect = run->m_visRect;
    return rect.YProj().IsValInside(place.Center().y) && !RectsOverlap(rect, place) &&
           GapBetween(rect.XProj(), place.XProj()) < 2 * EmOf(*run) && 2 * place.Height() < 3 * EmOf(*run) &&
           2 * place.Height() >= EmOf(*run);
  });
}

/// The text that is read before a drawn line, and can tell of it by a character that is not seen. Null when
/// there is none, or it must stay as it is.
zqTextRun* TextBefore(const zqFigure& bar) {
  const auto before = [&] {
    zqCSO* const object = bar.Prev();
    return object != nullptr && object->IsOfType(zqTypeTextRun) ? static_cast<zqTextRun*>(object) : nullptr;
  };
  zqTextRun* run = before();
  if (run != nullptr && run->m_compressed != nullptr) {
    zqTextRun::Decompress(run, true, false);
    run = before();
  }
  if (run == nullptr || run->m_element == nullptr || (run->m_element->m_flags & VylPDERefuseEdits) != 0 ||
      run->m_session == nullptr || !run->m_session->m_process.CanEditFonts())
    return nullptr;
  return run;
}

/// Lets a text tell of the bar of a fraction, or the underscore, that stands for a letter behind it.
bool TellOfLine(zqTextRun& text, const zqTextRun& letter) {
  if (letter.m_unicode[0] == kFractionBar) return text.AppendSlash();
  auto* const page = static_cast<zqPage*>(text.GetMy(zqTypePage));
  if (page == nullptr) return false;
  page->m_untyped[text.m_serial].underscore = true;
  text.AppendSpace(letter.m_appendSpace);
  text.SetModified(true);
  return true;
}

using LettersBySerial = std::unordered_map<int32_t, zqTextRun*>;

/// The runs that stand for the signs of a list. Those that have become part of a compressed run are taken out
/// of it.
LettersBySerial FindLetters(zqCSO& page, const zqList& signs) {
  LettersBySerial letters;
  for (const zqListElement* e = signs.Head(); e != nullptr; e = e->Next())
    letters.emplace(static_cast<int32_t>(e->Numeric()), nullptr);
  for (zqTextRun* run : zqAllRunsOf(page)) {
    const zqListElement* part = run->m_compressed ? run->m_compressed->Head() : nullptr;
    while (part != nullptr && !letters.contains(static_cast<zqTextRun*>(part->Private())->m_origSerial))
      part = part->Next();
    if (part != nullptr) zqTextRun::Decompress(run, true, false);
  }
  for (zqTextRun* run : zqAllRunsOf(page)) {
    const auto at = letters.find(run->m_origSerial);
    if (at != letters.end() && run->m_compressed == nullptr) at->second = run;
  }
  return letters;
}

/// While all letters still stand for their signs: a part may hold another fraction.
void BracketFractions(zqCSO& page, const LettersBySerial& letters) {
  const auto isBar = [](const auto& entry) {
    const zqTextRun* const run = entry.second;
    return run != nullptr && run->m_formula.IsValid() && run->m_unicode[0] == kFractionBar &&
           run->GetMy(zqTypeArtifact | zqTypeFigure) == nullptr;
  };
  if (!page.IsOfType(zqTypePage) || std::ranges::none_of(letters, isBar) || page.m_session == nullptr ||
      !page.m_session->m_process.CanEditFonts())
    return;
  const std::vector<zqTextRun*> runs = zqAllRunsOf(page);
  for (size_t i = 0; i < runs.size(); ++i) {
    const auto letter = letters.find(runs[i]->m_origSerial);
    if (letter != letters.end() && letter->second == runs[i] && isBar(*letter))
      BracketParts(static_cast<zqPage&>(page), runs, i);
  }
}

}  // namespace

bool zqCleanUpObjects::PutSignsBack(zqCSO* page) {
  zqList* const signs = FindKeeperList(*this, zqKeeperPage, kDrawnSignsKeeper);
  if (signs == nullptr) return true;
  const LettersBySerial letters = FindLetters(*page, *signs);
  const std::string language = LanguageOfPage(*page);
  BracketFractions(*page, letters);
  while (zqListElement* const e = signs->Head()) {
    auto* const figure = static_cast<zqFigure*>(e->Private());
    const auto letter = letters.find(static_cast<int32_t>(e->Numeric()));
    if (letter->second == nullptr) return SetError(zqStatusNoObject);
    zqTextRun& run = *letter->second;
    if (!run.InsertBefore(figure)) return false;
    e->Private(nullptr, zqNotOwned);
    signs->Delete(e);
    figure->CalculateBounds(false, zqDefaultShift);
    figure->SetPlacement(zqPlaceInline, true);
    SetConfidence(*figure, 100);
    // What is decoration, or part of a picture, is told with that or not at all.
    const bool isLine = run.m_unicode[0] == kFractionBar || run.m_unicode[0] == kUnderscore;
    if (run.GetMy(zqTypeArtifact | zqTypeFigure) != nullptr) {
      zqTextRun* const name = run.m_unicode[0] == kUnderscore ? TextBefore(*figure) : nullptr;
      if ((name != nullptr && !TellOfLine(*name, run)) || !zqDissolve(figure, true)) return false;
    } else if (zqTextRun* const text = isLine ? TextBefore(*figure) : nullptr) {
      if (!TellOfLine(*text, run) || CreateArtifact(*figure, zqArtLayout, true) == nullptr ||
          !zqCSO::Delete(figure, true))
        return false;
    } else if (isLine) {
      // Not as replacement text: not every viewer passes that on to the screen reader.
      figure->SetDirectKey(zqKeyAlternateText, run.m_unicode, true);
    } else if (const std::wstring formula = FormulaIn(*figure); !formula.empty()) {
      figure->SetDirectKey(zqKeyActualText, formula.c_str(), true);
    } else {
      // With its answer, a ring was read as a box.
      const wchar_t sign = run.m_unicode[0];
      GiveName(*figure, IsTickBox(sign) ? sign : SignIn(*figure).character, language);
    }
    if (!zqCSO::Delete(&run, true)) return false;
  }
  return true;
}

bool zqCleanUpObjects::NameSign(zqCSO& page, zqFigure& figure) {
  constexpr int32_t kLargest = zqUnitsPerInch / 4;
  if (LongerSide(figure.m_visRect) > kLargest) return false;
  const zqDrawnSign sign = SignIn(figure);
  if (sign.character == 0 || IsField(page, sign.place)) return false;
  // Before a line, a dot is its bullet.
  if (figure.GetMy(zqTypeTableCell) == nullptr &&
      (!IsTickBox(sign.character) || !IsBesideText(page, sign.place) || IsKeyToChart(page, figure)))
    return false;
  GiveName(figure, sign.character, LanguageOfPage(page));
  return true;
}
