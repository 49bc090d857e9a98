#include "ks/tables/white_space/grouping/group_ws_table.h"

#include "ks/tables/white_space/contents_blocks.h"
#include "ks/tables/white_space/framed_rows.h"
#include "ks/tables/white_space/grouping/blank_bands.h"
#include "ks/tables/white_space/grouping/form_tables.h"
#include "ks/tables/white_space/grouping/heads_above.h"
#include "ks/tables/white_space/grouping/named_values.h"
#include "ks/tables/white_space/grouping/over_the_page.h"
#include "ks/tables/white_space/grouping/paired_texts.h"
#include "ks/tables/white_space/grouping/parted_rows.h"
#include "ks/tables/white_space/grouping/running_rows.h"
#include "ks/tables/white_space/grouping/stack_tables.h"
#include "ks/tables/white_space/grouping/stacks.h"
#include "ks/tables/white_space/grouping/titles_between.h"
#include "ks/tables/white_space/grouping/value_tables.h"
#include "ks/tables/white_space/lists_beside.h"
#include "ks/tables/white_space/memory.h"
#include "ks/tables/white_space/page_layout_info.h"
#include "ks/tables/white_space/regions.h"
#include "ks/tables/white_space/side_by_side/blocks_beside.h"
#include "ks/tables/white_space/side_by_side/notes_beside_rows.h"
#include "ks/text/lines/line_tools.h"

bool zqGroupWSTableKS::Process(zqCSO* object) {
  using namespace wst;
  if (!object->IsOfType(zqTypePage)) return false;
  zqWSTPage page(*this, *object);
  if (RecognitionMode() == zqModeForm) {
    CheckRawFormTables(page);
    FindFormTables(page);
    MakeFormTables(page);
    return page.Finish();
  }

  SeparateContents(page);
  const zqPageLayoutInfo* layout = GetPLInfo(page);
  if (layout && (layout->tocPage || layout->indexPage)) return true;
  page.pageRect = layout ? layout->layoutRect : GetPageRect(*object);
  KeepRegionsApart(page);
  SeparateRunningRows(page);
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
  TakeHeadsIn(page);
  SeparateBlocksSideBySide(page, true);
  NoteTableAtEnd(page);
  return page.Finish();
}
