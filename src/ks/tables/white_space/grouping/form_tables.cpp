/*
 * Finds the tables of a form in two ways. In a table that has rules, the rows where fields stand
 * above each other get further rules. Elsewhere sections are read in order: one of headings, then
 * sections of fields that stand in columns, are gathered as runs in the page's region matrix, and
 * each run of two or more becomes a table. The matrix links these two steps, so it must be filled
 * before tables are made from it, and the first section of a run is taken for its header.
 */
#include "ks/tables/white_space/grouping/steps.h"

#include "ks/tables/white_space/grouping/form_rows.h"
#include "ks/tables/white_space/grouping/stacks.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/ruled_grid.h"
#include "ks/tables/white_space/segments.h"
#include "ks/tables/white_space/separators.h"

namespace wst {
namespace {

bool HasAnnots(const zqCSO& object) { return object.HasDescendentsOfType(zqTypeAnnot); }

// --- Inside ruled tables

struct RowContent {
  OneDSet lines;
  int32_t fields = 0;
};

// Fields are shortened by 2 units at both ends, so that touching ones still leave a gap: 100 to
// 120 and 120 to 140 count as 102 to 118 and 122 to 138. Texts keep their full height, and one
// that reaches past such a gap closes it.
RowContent GetDetailRowSegs(std::span<zqCSO* const> objects, const zqRect& row) {
  constexpr int32_t kFrame = 2;  // units; fields often touch each other
  RowContent content;
  for (zqCSO* object : objects) {
    const zqRect place = PlaceOf(*object);
    if (!Overlap(place, row)) continue;
    const bool field = object->IsOfType(zqTypeAnnot);
    content.fields += field;
    content.lines += field ? zqSegm(place.top + kFrame, place.bottom - kFrame) : place.YProj();
  }
  return content;
}

void SyncWithProtoType(zqWSTPage& page, zqCSO* table, const zqTblPrototype& grid) {
  constexpr int32_t kGapsPerRule = 4, kManyFields = 8;  // the fields of one column
  const std::vector<zqCSO*> objects = FormFieldsAndTexts({&table, 1});
  for (int32_t i = 0; i < grid.GetNumbOfRows(); ++i) {
    const zqRect row = RowRect(grid, i);
    const RowContent content = GetDetailRowSegs(objects, row);
    if (content.fields == 0) continue;
    const OneDSet gaps = Gaps(content.lines);
    const auto drawn = std::ssize(page.objects.Overlapping(row, zqTypeHorizontalLine));
    // The row stays as drawn when its rules nearly suffice. With 2 lines and 3 columns that allows
    // up to 8 gaps and 31 fields, as 31 / 4 is 7. The added 1 also keeps the divisor above zero.
    const bool divided =
        gaps.Count() <= kGapsPerRule * drawn && content.fields / (grid.GetNumbOfCols() + 1) < kManyFields;
    if (!divided) page.rules.AddFormTableBeams(row, gaps, true);
  }
}

// --- Runs of sections

/// The fields of the section stand in columns.
bool IsFormTableAnnotBody(zqCSO& section) {
  // Measures the fields without their labels, which may fill the space between columns. The
  // tolerance is half the lowest field: 12 units where that is 24 high.
  const std::vector<zqCSO*> objects = FormFields(section);
  const zqFormRows fields(objects);
  int32_t lowest = kUnmeasured;
  for (zqCSO* field : objects) lowest = std::min(lowest, PlaceOf(*field).Height());
  return WideGaps(fields.x, lowest / 2) > 0 &&
         std::ranges::all_of(fields.rows, [&](const zqFormWSTLine& row) {
           return BeLeftRightAlignedAnnots(row, lowest / 2, fields.x);
         });
}

/// Its labels leave some of the gaps open.
bool IsFormTableBody(const zqFormRows& content) { return WideGaps(content.x, content.minLineHeight / 2) > 0; }

// The last row decides, since titles higher up may run over several columns. Without any row the
// answer is no.
bool EndsInColumns(const zqFormRows& text, const OneDSet& columns) {
  return !text.rows.empty() && BeLeftRightAlignedAnnots(text.rows.back(), text.minLineHeight / 2, columns);
}

/// The text of a section that may head these columns.
std::optional<zqFormRows> IsFormTableHeader(zqCSO* section, const OneDSet& columns) {
  constexpr int32_t kDeepestHeading = 10;  // lines
  if (!section || HasAnnots(*section)) return std::nullopt;
  zqFormRows text(FormTexts(*section));
  if (text.y.MaxSegmSize() > kDeepestHeading * text.minLineHeight || !EndsInColumns(text, columns))
    return std::nullopt;
  return text;
}

/// Sections are made one after the other, so their serial numbers tell their order. An empty one may lie
/// between two.
bool IsConsecutive(const std::vector<zqHeldObject>& run, const zqCSO& section) {
  // The run must not be empty, as its last member is read below. After serial 7, section 8 fits at
  // once, and 9 fits if the section before it has no children.
  if (std::ranges::count(run, section.m_serial - 1, &zqHeldObject::serial) > 0) return true;
  return run.back().serial + 2 == section.m_serial && section.Prev() && section.Prev()->NumKids() == 0;
}

void CollectFormSections(zqWSTPage& page, zqCSO& section, int32_t lineHeight) {
  for (zqWSTRegion& run : page.regionMatrix)
    if (!BigGapBetween(run.rect, PlaceOf(section), lineHeight, false) && IsConsecutive(run.objects, section))
      return run.Add(section);
  page.regionMatrix.emplace_back().Add(section);
}

// --- Their tables

/// Leads the separators of the body up through the header, row by row. The header ends at bottom.
void DivideHeader(zqWSTPage& page, zqCSO& header, const zqRect& table, int32_t bottom,
                  zqSeparators& separators) {
  // Bands go from the lowest up, because the separators come from the body. With the table's top
  // at 10, one gap from 40 to 60 and the bottom at 100, the first band is 51 to 100 and the next
  // 10 to 51.
  const zqFormRows text(FormTexts(header));
  const OneDSet gaps = Gaps(CombineSegments(text.y, text.minLineHeight));
  page.rules.AddFormTableBeams(table, gaps, true);
  for (int32_t row = gaps.Count(); row >= 0; --row) {
    const zqRect band(row > 0 ? Middle(gaps.GetSegm(row - 1)) + 1 : table.top, bottom, table.left,
                      table.right);
    const OneDSet headings = CombineSegments(GetSegsInBlock(header, band).x, text.minLineHeight);
    ExpandFormTableBeams(separators, band, headings, true);
    AddNewFormTableVertBeams(separators, band, headings, true);
    bottom = band.top;
  }
}

void MakeFormTable(zqWSTPage& page, const std::vector<zqCSO*>& sections, const zqRect& table) {
  constexpr int32_t kTouching = 3;  // units
  const zqFormRows body(FormFieldsAndTexts(std::span(sections).subspan(1)));
  zqSegs cells;
  for (const zqFormWSTLine& row : body.rows) {
    // Must come before the cells are measured: the enlarged label covers the space up to its
    // field, so no separator falls between them. The body's own x was measured earlier and still
    // has that gap, hence the new sums.
    JoinLabelsAndFields(row, body.minLineHeight);
    for (zqCSO* object : row.objects) {
      cells.x += PlaceOf(*object).XProj();
      cells.y += PlaceOf(*object).YProj();
    }
  }
  cells.x.CloseSmallGaps(body.minLineHeight / 3);
  // One column with several rows may still be a table, and so may one row with several columns.
  if (cells.x.Count() < 2 && cells.y.Count() < 2) return;
  page.rules.AddFormTableBeams(table, Gaps(cells.y), true);

  zqRect bodyRect = table;
  const OneDSet headings = GetSegsInRegion(*sections[0]).y;
  // Headings that end at 100 and cells that start at 110 get a rule at 105, where the body then
  // begins. When 3 units or less lie between, no rule is drawn there.
  if (headings.Count() > 0 && headings.End() + kTouching < cells.y.Start()) {
    bodyRect.top = (headings.End() + cells.y.Start()) / 2;
    page.rules.Add(RowSeparator(bodyRect.top, table));
  }
  // Collects the column separators of body and header first, so that they reach the page's rules
  // when both parts have shaped them.
  zqSeparators separators;
  AccumulateFormTableBeams(bodyRect, Gaps(cells.x), separators);
  DivideHeader(page, *sections[0], table, bodyRect.top, separators);
  ConvertFormTableVertBeams(page.rules, separators);
  CommonMarkWSTable(page, table, 100);
}

}  // namespace

void CheckRawFormTables(zqWSTPage& page) {
  if (!PageBeams()) return;
  for (zqCSO* table : page.objects.Blocks(zqTypeTable)) {
    if (!HasAnnots(*table)) continue;
    zqTblPrototype grid(PlaceOf(*table));
    if (LoadGrid(grid) == zqStatusNoMemory) page.failure = zqStatusNoMemory;
    SyncWithProtoType(page, table, grid);
  }
}

void FindFormTables(zqWSTPage& page) {
  std::optional<OneDSet> columns;  // of the header, while a run goes on
  for (zqCSO* section : ObjectsUnder(page.cso, zqTypeSection)) {
    if (IntersectWSTable(page, *section) || section->HasDescendentsOfType(zqTypeFigure)) {
      columns.reset();
      continue;
    }
    if (section->NumKids() == 0) continue;

    const zqFormRows content(FormFieldsAndTexts({&section, 1}));
    if (!HasAnnots(*section)) {
      // A section of text goes on with the run if its last row fits the header's columns;
      // otherwise it ends the run, and the next fields need a header again.
      if (columns && EndsInColumns(content, *columns))
        CollectFormSections(page, *section, content.minLineHeight);
      else
        columns.reset();
    } else if (!IsFormTableAnnotBody(*section) || !IsFormTableBody(content)) {
      continue;
    } else if (columns) {
      CollectFormSections(page, *section, content.minLineHeight);
    } else if (const auto header = IsFormTableHeader(section->Prev(), content.x)) {
      columns = header->x;
      // The header goes in before the fields, since the table maker reads the first section as
      // headings. Its serial number also lets the section after it join.
      page.regionMatrix.emplace_back().Add(*section->Prev());
      CollectFormSections(page, *section, header->minLineHeight);
    }
  }
}

void MakeFormTables(zqWSTPage& page) {
  for (const zqWSTRegion& run : page.regionMatrix)
    if (const std::vector<zqCSO*> sections = page.objects.Find(run.objects); sections.size() >= 2)
      MakeFormTable(page, sections, run.rect);
}

}  // namespace wst
