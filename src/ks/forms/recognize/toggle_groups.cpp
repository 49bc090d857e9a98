#include <algorithm>
#include <string>
#include <string_view>
#include <utility>

#include "ks/common/geometry.h"
#include "ks/common/texts.h"
#include "ks/forms/order/obstruction.h"
#include "ks/forms/recognize/toggles.h"
#include "model/forms/form_iter.h"

namespace {

/// The toggles of a row or a column, in their order.
using Series = std::vector<zqFormField*>;

/// What stands at a toggle, as it is compared.
std::wstring AnswerOf(const zqNamedFormObject& object) {
  zqTmpStr<wchar_t> text = object.m_wdesc;
  text.StripLeadingSpaces();
  text.StripLeadingPuncs();
  text.StripTrailingSpaces();
  text.StripTrailingPuncs();
  return std::wstring(text.ToLower());
}

/// Answers of which only one can hold.
const struct Choice {
  zqFormType kind;
  const wchar_t* description;
  std::vector<std::wstring_view> answers;
  bool alone = false;  ///< a single letter can mean a day as well: it answers only beside its like
} kChoices[] = {
    {zqFormRadioGrp1, nullptr, {L"yes", L"no"}},
    {zqFormRadioGrp1, nullptr, {L"m", L"f"}, true},
    {zqFormRadioGrp1, nullptr, {L"male", L"female"}},
    {zqFormRadioGrp0, L"suffix", {L"jr", L"sr"}},
    {zqFormRadioGrp1, L"salutation", {L"mr", L"dr", L"miss", L"ms", L"mrs"}},
};

/// The choice that most of the toggles are answers of. None when an answer occurs twice: those belong to
/// several questions.
const Choice* ChoiceOf(const Series& toggles) {
  constexpr int64_t kMost = 65, kNearlyAll = 99;  // per cent of the toggles
  std::vector<std::wstring> texts;
  for (const zqFormField* toggle : toggles) texts.push_back(AnswerOf(*toggle));
  const auto isMeant = [&](const Choice& choice) {
    int64_t answers = 0;
    for (const std::wstring_view answer : choice.answers) {
      const auto times = std::ranges::count(texts, answer);
      if (times > 1) return false;
      answers += times;
    }
    return 100 * answers > (choice.alone ? kNearlyAll : kMost) * std::ssize(toggles);
  };
  const auto* const found = std::ranges::find_if(kChoices, isMeant);
  return found != std::end(kChoices) ? found : nullptr;
}

/// Whether both stand for the same answer, which a question has once.
bool AnswerAlike(const zqFormField& a, const zqFormField& b) {
  const std::wstring text = AnswerOf(a);
  return !text.empty() && text == AnswerOf(b);
}

bool IsKnownAnswer(const zqFormField& toggle) {
  return std::ranges::any_of(kChoices, [text = AnswerOf(toggle)](const Choice& choice) {
    return std::ranges::find(choice.answers, text) != choice.answers.end();
  });
}

/// Whether the answers to another question begin with the second of two toggles in a row: between them stands
/// more than the first one's own text.
bool BeginsQuestion(zqRecFormField& rec, const zqFormField& toggle, const zqFormField& next) {
  if (IsKnownAnswer(toggle) || !IsKnownAnswer(next)) return false;
  const zqRect &a = toggle.m_rect, &b = next.m_rect, gap(a.top, a.bottom, a.right, b.left);
  return std::ranges::count_if(rec.LinesAndTexts().Near(gap), [&](const zqFormObject* object) {
           return object->IsOfType(zqFormStaticText) && RectsOverlap(object->m_rect, gap);
         }) > 1;
}

bool BordersBoxOf(const zqOrthLine& line, const zqFormObject& toggle) {
  const zqFormGroup* const group = FieldGroupOf(toggle);
  const auto* const box =
      group != nullptr ? static_cast<const zqFormCell*>(group->FirstNodeOfType(zqFormFormCell)) : nullptr;
  return box != nullptr && std::ranges::find(box->m_lines, &line) != box->m_lines.end();
}

/// Adds the rows, or the columns, cut where a ruling line parts them and where the next question's answers
/// begin; a column is also cut by a text.
void FindSeries(zqRecFormField& rec, const Series& toggles, bool rows, std::vector<Series>& found) {
  std::map<int32_t, std::map<int32_t, zqFormField*>> lined;
  for (zqFormField* toggle : toggles) {
    const zqPoint bucket = toggle->m_rect.Center() / rec.Inch(64);
    lined[rows ? bucket.y : bucket.x].emplace(rows ? bucket.x : bucket.y, toggle);
  }
  const zqFormIndex texts(rec, rows ? zqFormNone : zqFormStaticText);
  const bool ruled = !(rows ? rec.vertOrths : rec.horzOrths).IsEmpty();
  const auto areParted = [&](const zqFormField& a, const zqFormField& b) {
    if (rows && BeginsQuestion(rec, a, b)) return true;
    // The sides of a box can stick out of its toggle by a rounding.
    const auto counts = [&](const zqOrthLine& line) {
      return !a.m_permitted || !b.m_permitted || !(BordersBoxOf(line, a) || BordersBoxOf(line, b));
    };
    return ruled && Obstruction(rec, a, b, {counts, false, INT32_MAX, &texts}) != zqUnobstructed;
  };
  for (const auto& [across, members] : lined) {
    found.emplace_back();
    for (const auto& member : members) {
      zqFormField* const toggle = member.second;
      const Series& last = found.back();
      const bool isNext =
          std::ranges::any_of(last, [&](const zqFormField* other) { return AnswerAlike(*other, *toggle); });
      if (isNext || (!last.empty() && areParted(*last.back(), *toggle))) found.emplace_back();
      found.back().push_back(toggle);
    }
  }
}

void SetToggleKidTypes(zqFormGroup& group) {
  const zqFormType kind = group.IsOfType(zqFormToggleGrp)   ? zqFormTogGrpBtn
                          : group.IsOfType(zqFormRadioGrp0) ? zqFormRadioBtn0
                          : group.IsOfType(zqFormRadioGrp1) ? zqFormRadioBtn1
                                                            : zqFormToggleBtn;
  for (zqFormObject* toggle : zqFormObjects(group, zqFormToggles)) toggle->m_type = kind;
}

void MakeToggleGroup(zqRecFormField& rec, const Series& toggles) {
  zqFormGroup& group = rec.page.Adopt(std::make_unique<zqFormGroup>(zqFormToggleGrp));
  rec.SetFormName(group, zqRecGroup);
  for (zqFormObject* toggle : toggles) {
    zqFormObject* const member = FieldGroupOf(*toggle) != nullptr ? FieldGroupOf(*toggle) : toggle;
    group.Append(*member);
    group.m_rect.Enclose(member->m_rect);
  }
  SetToggleKidTypes(group);
}

}  // namespace

void GroupToggles(zqRecFormField& rec) {
  Series toggles = zqFormObjects<zqFormField>(rec.page, zqFormToggles);
  const auto isGrouped = [](const zqFormObject* toggle) { return toggle->HasAscOfType(zqFormToggleGroups); };
  std::erase_if(toggles, isGrouped);
  std::vector<Series> series;
  FindSeries(rec, toggles, true, series);
  FindSeries(rec, toggles, false, series);
  while (!series.empty()) {
    // The answers to one question stay together, however many stand below each other.
    const auto rank = [](const Series& s) {
      return std::pair(s.size() > 1 && ChoiceOf(s) != nullptr, s.size());
    };
    Series& longest = *std::ranges::max_element(series, {}, rank);
    if (longest.size() < 2) break;
    MakeToggleGroup(rec, longest);
    longest.clear();
    for (Series& other : series) std::erase_if(other, isGrouped);
  }
}

void CheckRadioToggles(zqRecFormField& rec) {
  for (zqFormGroup* group : zqFormObjects<zqFormGroup>(rec.page, zqFormToggleGroups)) {
    const Choice* const choice =
        group->m_permitted ? ChoiceOf(zqFormObjects<zqFormField>(*group, zqFormToggles)) : nullptr;
    if (choice == nullptr) continue;
    group->m_type = choice->kind;
    SetToggleKidTypes(*group);
    if (choice->description != nullptr) group->SetDescription(choice->description);
  }
}

void CheckRadioGroup(zqRecFormField& rec) {
  for (zqFormGroup* group : zqFormObjects<zqFormGroup>(rec.page, zqFormToggleGroups)) {
    const std::wstring title = AnswerOf(*group);
    if (!group->m_permitted || (title != L"salutation" && title != L"sex" && title != L"occupation"))
      continue;
    group->m_type = zqFormRadioGrp1;
    SetToggleKidTypes(*group);
  }
}
