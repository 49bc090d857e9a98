#pragma once
#include "headless/store.h"
#include "host/content.h"
#include "host/core.h"
#include "host/doc_model.h"
#include "host/objects.h"
#include "host/structure.h"
#include "host/support.h"
#include "host/texts.h"
#include "host/tools.h"
#include "host/viewer_ui.h"

namespace headless {

template <class... Tags>
static void installEach() {
  ((hostSlots<Tags> = findTable(Tags::name, 0)), ...);
}

/// Lets a program or test call the operations directly, without a plug-in. Each program has table variables
/// of its own, hence not a function of the library. A new header of operations adds its tables here.
static inline void installTables() {
  installEach<CoreTable, SupportTable, ObxTable, DocModelTable, StructReadTable, StructWriteTable, ExtraTable,
              ToolTable, UnixTable, SpellTable, ViewerTable, ViewerUITable, SuiteTable>();
  installEach<ContentReadTable, ContentWriteTable, ContentPrivateTable, PageContentTable>();
}

}  // namespace headless
