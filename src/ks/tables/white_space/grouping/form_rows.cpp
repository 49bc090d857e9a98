#include "ks/tables/white_space/grouping/form_rows.h"

#include "ks/tables/white_space/cell_text.h"
#include "ks/tables/white_space/regions.h"
#include "model/annot.h"
#include "model/text_line.h"

namespace wst {
namespace {

bool IsBox(const zqCSO& object) {
  if (!object.IsOfType(zqTypeAnnot)) return false;
  const zqAnnotKind kind = static_cast<const zqAnnot&>(object).m_kind;
  return kind == zqAnnotCheckBox || kind == zqAnnotRadioButton;
}

bool IsField(const zqAnnot& annot) {
  return IsBox(annot) || annot.m_kind == zqAnnotText || annot.m_kind == zqAnnotPushButton ||
         (annot.m_kind == zqAnnotTextField && annot.m_maxLength != zqAnnot::kMultiLine);
}

bool IsYesOrNo(const zqCSO& object) {
  if (!object.IsOfType(zqTypeTextLine)) return false;
  const std::string word = LowerCase(TrimEnd(TextOf(object), zqCharSpace));
  return word == "yes" || word == "no";
}

bool CleanUpFormTableSection(zqWSTPage& page, zqCSO& section) {
  zqCSO* const heir[] = {&page.cso};
  return Dissolve(page, section, heir);
}

bool FollowsClosely(zqCSO& object, zqCSO& next, int32_t maxGap) {
  return PlaceOf(next).left - PlaceOf(object).right < maxGap;
}

bool IsNextToAnnot(zqCSO& label, zqCSO& next, int32_t maxGap) {
  return next.IsOfType(zqTypeAnnot) && FollowsClosely(label, next, maxGap);
}

bool IsNextToText(zqCSO& box, zqCSO& next, int32_t maxGap) {
  return IsYesOrNo(next) && FollowsClosely(box, next, maxGap);
}

}  // namespace

zqFormRows::zqFormRows(std::span<zqCSO* const> objects) {
  zqRowFinder finder;
  for (zqCSO* object : objects) {
    const zqRect place = PlaceOf(*object);
    const size_t row = finder.RowOf(place);
    if (row == rows.size()) rows.push_back({(place.top + place.bottom) / 2, {}});
    rows[row].objects.push_back(object);
    x += place.XProj();
    y += place.YProj();
    NoteLineHeight(minLineHeight, place.Height());
  }
  std::ranges::stable_sort(rows, {}, &zqFormWSTLine::centerY);
  for (zqFormWSTLine& row : rows)
    std::ranges::stable_sort(row.objects, {}, [](zqCSO* o) { return PlaceOf(*o).left; });
}

std::vector<zqCSO*> FormFields(zqCSO& root) {
  std::vector<zqCSO*> fields = ObjectsUnder(root, zqTypeAnnot);
  std::erase_if(fields, [](const zqCSO* annot) { return !IsField(*static_cast<const zqAnnot*>(annot)); });
  return fields;
}

std::vector<zqCSO*> FormTexts(zqCSO& root) {
  const std::vector<zqTextLine*> lines = UprightLines(root);
  return {lines.begin(), lines.end()};
}

std::vector<zqCSO*> FormFieldsAndTexts(std::span<zqCSO* const> roots) {
  // The fields come first, so that they open the rows.
  std::vector<zqCSO*> objects;
  for (const auto find : {FormFields, FormTexts})
    for (zqCSO* root : roots)
      for (zqCSO* object : find(*root)) objects.push_back(object);
  return objects;
}

bool BeLeftRightAlignedAnnots(const zqFormWSTLine& row, int32_t tolerance, const OneDSet& columns) {
  return std::ranges::all_of(row.objects, [&](zqCSO* object) {
    const zqRect place = PlaceOf(*object);
    return std::ranges::any_of(columns, [&](const zqSegm& column) {
      return Apart(place.left, column.start) < tolerance || Apart(place.right, column.end) < tolerance;
    });
  });
}

void JoinLabelsAndFields(const zqFormWSTLine& row, int32_t maxGap) {
  for (size_t i = 0; i + 1 < row.objects.size(); ++i) {
    zqCSO &first = *row.objects[i], &second = *row.objects[i + 1];
    if (first.IsOfType(zqTypeTextLine) ? IsNextToAnnot(first, second, maxGap)
                                       : IsBox(first) && IsNextToText(first, second, maxGap))
      VisibleRectOf(first).Enclose(VisibleRectOf(second));
  }
}

bool ResolveFormTableSections(zqWSTPage& page, std::span<zqCSO* const> sections) {
  return std::ranges::all_of(sections,
                             [&](zqCSO* section) { return CleanUpFormTableSection(page, *section); });
}

}  // namespace wst
