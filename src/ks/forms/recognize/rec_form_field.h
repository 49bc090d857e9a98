#pragma once
#include <map>
#include <memory>
#include <optional>
#include <unordered_map>
#include <vector>

#include "ks/forms/order/form_layout.h"
#include "ks/forms/recognize/field_count.h"
#include "model/forms/form_cell.h"

/// What the form-field recogniser knows while it works on one page. Its stages (stages.h) are functions over
/// this: ruling lines become cells; cells and boxes become combs, check boxes and text fields; fields get
/// labels, are split, grouped and put in order. All results are objects of the form page.
///
/// What was on the page before is told from what is new by m_permitted, which the caller clears on all of it.
struct zqRecFormField : zqOrderFormField, zqFormFieldCount {
  zqRecFormField(zqFormPage& page, bool matchFields, bool createFields);
  ~zqRecFormField();

  /// The ruling lines and texts by their places.
  const zqFormIndex& LinesAndTexts();

  const bool matchFields;   ///< old fields are looked for, and fields are grouped with their cells and labels
  const bool createFields;  ///< new fields are made where there is no old one

  /// The cells that a ruling line borders, the oldest first.
  std::unordered_map<const zqOrthLine*, std::vector<zqFormCell*>> lineCells;
  /// The first comb whose top a horizontal line has cut, by the line's serial number.
  std::map<uint32_t, std::pair<zqOrthLine*, zqStringField*>> lineCombs;
  /// What has been taken off the page. It lasts until the end, when all links to it are cleared.
  std::vector<std::unique_ptr<zqFormObject>> discarded;

  /// Made when a stage first needs it, and forgotten after that stage.
  struct {
    std::optional<zqFormIndex> linesAndTexts;
    std::optional<std::vector<zqFormField*>> oldFields;
  } stageCache;
};

/// Numbers and names a new field, and appends it to the page.
template <class Field>
Field& SetFormField(zqRecFormField& rec, zqFormType type, zqRecType kind, const zqRect& rect) {
  Field& field = rec.page.Adopt(std::make_unique<Field>(type));
  field.m_id = rec.NextFieldNumber();
  rec.SetFormName(field, kind);
  field.SetRect(rect);
  return field;
}

/// Moves second into the field group of first, which is made in first's place when there is none.
void AddLogicalGroup(zqFormObject& first, zqFormObject& second);
/// Null when the object is in none.
zqFormGroup* FieldGroupOf(const zqFormObject& object);

/// So many per cent of an old field lie in the place that it was made for.
inline constexpr int32_t kSamePlace = 75;
/// The old field that lies most in the area, or without areaCovers covers most of it; null below percent.
zqFormField* LocateObject(zqRecFormField& rec, const zqRect& area, bool areaCovers,
                          int32_t percent = kSamePlace);
/// The old field in a cell or box; null when there is none, or none is looked for.
zqFormField* LocateObject(zqRecFormField& rec, const zqFormObject& box);

/// Takes a cell off the page, and out of its neighbours' links.
void DeleteCell(zqRecFormField& rec, zqFormCell& cell);
/// Takes a field, or a group and all in it, off the page. What is printed goes back to the page's end.
void Discard(zqRecFormField& rec, zqFormObject& object);

// For other callers.
/// The object itself when it is of these kinds, else its first such kid.
zqFormObject* GetDescendentOfType(zqFormObject& object, uint32_t kinds);
