#include <algorithm>
#include <string_view>

#include "ks/common/texts.h"
#include "ks/forms/order/obstruction.h"
#include "ks/forms/recognize/toggles.h"
#include "model/forms/form_iter.h"

namespace {

/// The toggles of a row or a column, in their order.
using Series = std::vector<zqFormObject*>;

bool BordersBoxOf(const zqOrthLine& line, const zqFormObject& toggle) {
  const zqFormGroup* const group = FieldGroupOf(toggle);
  const auto* const box =
      group != nullptr ? static_cast<const zqFormCell*>(group->FirstNodeOfType(zqFormFormCell)) : nullptr;
  return box != nullptr && std::ranges::find(box->m_lines, &line) != box->m_lines.end();
}

/// Adds the rows, or the columns, cut where a ruling line parts them; a column is also cut by a text.
void FindSeries(const zqRecFormField& rec, const Series& toggles, bool rows, std::vector<Series>& found) {
  std::map<int32_t, std::map<int32_t, zqFormObject*>> lined;
  for (zqFormObject* toggle : toggles) {
    const zqPoint bucket = toggle->m_rect.Center() / rec.Inch(64);
    lined[rows ? bucket.y : bucket.x].emplace(rows ? bucket.x : bucket.y, toggle);
  }
  const zqFormIndex texts(rec, rows ? zqFormNone : zqFormStaticText);
  const bool ruled = !(rows ? rec.vertOrths : rec.horzOrths).IsEmpty();
  const auto areParted = [&](const zqFormObject& a, const zqFormObject& b) {
    // The sides of a box can stick out of its toggle by a rounding.
    const auto counts = [&](const zqOrthLine& line) {
      return !a.m_permitted || !b.m_permitted || !(BordersBoxOf(line, a) || BordersBoxOf(line, b));
    };
    return ruled && Obstruction(rec, a, b, {counts, false, false, &texts}) != zqUnobstructed;
  };
  for (const auto& [across, members] : lined) {
    found.emplace_back();
    for (const auto& [along, toggle] : members) {
      if (!found.back().empty() && areParted(*found.back().back(), *toggle)) found.emplace_back();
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

bool IsOneOf(const zqNamedFormObject& object, std::initializer_list<std::wstring_view> words) {
  zqTmpStr<wchar_t> text = object.m_wdesc;
  text.StripLeadingSpaces();
  text.StripLeadingPuncs();
  text.StripTrailingSpaces();
  text.StripTrailingPuncs();
  return std::ranges::find(words, std::wstring_view(text.ToLower())) != words.end();
}

/// Answers of which only one can hold.
const struct Choice {
  zqFormType kind;
  const wchar_t* description;
  std::initializer_list<std::wstring_view> answers;
} kChoices[] = {
    {zqFormRadioGrp1, nullptr, {L"yes", L"no"}},
    {zqFormRadioGrp1, nullptr, {L"m", L"f"}},
    {zqFormRadioGrp1, nullptr, {L"male", L"female"}},
    {zqFormRadioGrp0, L"suffix", {L"jr", L"sr"}},
    {zqFormRadioGrp1, L"salutation", {L"mr", L"dr", L"miss", L"ms", L"mrs"}},
};

}  // namespace

void GroupToggles(zqRecFormField& rec) {
  Series toggles = zqFormObjects(rec.page, zqFormToggles);
  const auto isGrouped = [](const zqFormObject* toggle) { return toggle->HasAscOfType(zqFormToggleGroups); };
  std::erase_if(toggles, isGrouped);
  std::vector<Series> series;
  FindSeries(rec, toggles, true, series);
  FindSeries(rec, toggles, false, series);
  while (!series.empty()) {
    Series& longest = *std::ranges::max_element(series, {}, [](const Series& s) { return s.size(); });
    if (longest.size() < 2) break;
    MakeToggleGroup(rec, longest);
    longest.clear();
    for (Series& other : series) std::erase_if(other, isGrouped);
  }
}

void CheckRadioToggles(zqRecFormField& rec) {
  constexpr int64_t kMost = 65;  // per cent of the toggles
  for (zqFormGroup* group : zqFormObjects<zqFormGroup>(rec.page, zqFormToggleGroups)) {
    if (!group->m_permitted) continue;
    const auto toggles = zqFormObjects<zqFormField>(*group, zqFormToggles);
    for (const Choice& choice : kChoices) {
      const auto answers = std::ranges::count_if(
          toggles, [&](const zqFormField* toggle) { return IsOneOf(*toggle, choice.answers); });
      if (100 * answers <= kMost * std::ssize(toggles)) continue;
      group->m_type = choice.kind;
      SetToggleKidTypes(*group);
      if (choice.description != nullptr) group->SetDescription(choice.description);
      break;
    }
  }
}

void CheckRadioGroup(zqRecFormField& rec) {
  for (zqFormGroup* group : zqFormObjects<zqFormGroup>(rec.page, zqFormToggleGroups)) {
    if (!group->m_permitted || !IsOneOf(*group, {L"salutation", L"sex", L"occupation"})) continue;
    group->m_type = zqFormRadioGrp1;
    SetToggleKidTypes(*group);
  }
}
