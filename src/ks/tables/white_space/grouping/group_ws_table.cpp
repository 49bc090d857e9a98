/*
 * Runs the steps that find tables without rules over one shared page object, which they change in
 * turn, so their order matters. Forms take a short path of their own.
 */
#include "ks/tables/white_space/grouping/group_ws_table.h"

#include "ks/tables/white_space/contents_blocks.h"
#include "ks/tables/white_space/framed_rows.h"
#include "ks/tables/white_space/grouping/steps.h"
#include "ks/tables/white_space/grouping/value_tables.h"
#include "ks/tables/white_space/lists_beside.h"
#include "ks/tables/white_space/memory.h"
#include "ks/tables/white_space/page_layout_info.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/side_by_side/blocks_beside.h"

bool zqGroupWSTableKS::Process(zqCSO* object) {
  using namespace wst;
  if (!object->IsOfType(zqTypePage)) return false;
  zqWSTPage page(*this, *object);
  if (RecognitionMode() == zqModeForm) {
    // Ruled tables come first; then the runs of sections are gathered, and the last step reads
    // them from the region matrix.
    CheckRawFormTables(page);
    FindFormTables(page);
    MakeFormTables(page);
    return page.Finish();
  }

  SeparateContents(page);
  const zqPageLayoutInfo* layout = GetPLInfo(page);
  // Pages of contents or an index end here, after their contents were parted, and no table is
  // sought on them.
  if (layout && (layout->tocPage || layout->indexPage)) return true;
  // Set before the searches, which measure typed rules and running heads against it.
  page.pageRect = layout ? layout->layoutRect : GetPageRect(*object);
  KeepRegionsApart(page);
  SeparateRunningRows(page);
  SeparateNotesBelowRows(page);
  SeparateFramedRows(page);
  SeparateNotesBesideRows(page);
  MakeTablesOfNamedValues(page);
  MakeTablesOfPartedRows(page);
  TakeHeadsIn(page);
  MakeTablesBetweenBlanks(page);
  SeparateBlocksSideBySide(page, false);
  SeparateTablesBelowOthers(page);
  SeparateListsSideBySide(page);
  SeparateTitlesBetweenTables(page);
  MakeTablesOfPairs(page);
  stacks::MakeRegMatrix(page);
  stacks::CheckRegMatrix(page);
  MakeTablesOfValues(page);
  GoOnWithTableBefore(page);
  // Runs again for the tables made since the first time.
  TakeHeadsIn(page);
  SeparateBlocksSideBySide(page, true);
  SeparateHeadsOverFields(page);
  SeparateTitlesAmongHeads(page);
  NoteTableAtEnd(page);
  return page.Finish();
}
