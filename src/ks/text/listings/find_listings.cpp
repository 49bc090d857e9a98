#include "ks/text/listings/find_listings.h"

#include <algorithm>
#include <memory>

#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "ks/tables/table_content.h"
#include "ks/text/lines/line_tools.h"
#include "ks/text/listings/program_text.h"
#include "ks/text/ruby/line_matrix.h"
#include "model/artifact.h"
#include "model/obj_list.h"
#include "model/paragraph.h"
#include "model/table.h"
#include "model/text_line.h"
#include "model/text_run.h"

zqFindListings::zqFindListings(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeTable;
}

bool zqFindListings::ShouldProcess(zqCSO*) { return RecognitionMode() == zqModeTag; }

bool zqFindListings::Process(zqCSO* page) {
  for (zqTextLine* line : zqLinesOf(*page, zqBesideText)) {
    // A name in the margin is a line of its own, not the beginning of the numbered one beside it.
    const zqTextRun* const number = IsUpright(*line) ? LineNumberIn(*line) : nullptr;
    if (number != nullptr && number != FirstRunOf(*line)) zqCutLine(*line, number->m_visRect.left, true);
  }
  for (const auto& [place, notes] : FindProgramText(*page)) {
    zqObjList<zqCSO> content;
    constexpr uint32_t kContent = zqTypeTextLine | (zqAnyDrawing & ~zqAnyPicture);
    for (zqCSO* object : ObjectsUnder(*page, kContent, zqTypePage)) {
      if (place.Contains(object->m_visRect, kLeastOfLineInListing) && std::ranges::count(notes, object) == 0)
        content.add(*object);  // with its frame
    }
    auto made = std::make_unique<zqTable>(kListingTag, false);
    PlaceContainer(*made, place);
    SetConfidence(*made, 100);
    zqTable* const table = zqPlace(std::move(made), *page, &zqCSO::Append);
    if (table == nullptr || !content.MoveUnder(table, true, false)) return SetError(zqStatusRefused);
    table->m_created = false;  // nobody is to make rows of it
  }
  return true;
}

zqMakeListings::zqMakeListings(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyDeleted] = zqTypeTable;
  m_changes[zqModifyCreated] = zqTypeParagraph | zqTypeArtifact;
}

bool zqMakeListings::Process(zqCSO* page) {
  for (zqCSO* object : zqCollectAll(*page, zqTypeTable)) {
    auto* const table = static_cast<zqTable*>(object);
    if (!IsListing(*table)) continue;
    std::vector<zqTextLine*> rows;
    for (zqCSO* line : zqCollectAll(*table, zqTypeTextLine)) rows.push_back(static_cast<zqTextLine*>(line));
    if (!zqJoinRows(rows)) return SetError(zqStatusNoMemory);
    if (!rows.empty()) {
      zqParagraph* const listing = zqMakeParagraph(rows, table);
      if (listing == nullptr) return SetError(zqStatusNoMemory);
      SetConfidence(*listing, 100);
      listing->SetType(zqTextAsItStands, true);
      listing->MarkAsFormattedText(zqFormatPitch);
    }
    zqObjList<zqCSO> drawn;
    for (zqCSO* drawing : zqCollectAll(*table, zqAnyDrawing)) drawn.add(*drawing);
    if (!drawn.isEmpty()) {
      zqArtifact* const ground = CreateArtifacts(&drawn, zqArtLayout, 100);
      if (ground == nullptr || !table->InsertBefore(ground)) return SetError(zqStatusNoMemory);
    }
    if (!zqDissolve(table, false)) return SetError(zqStatusNoMemory);
  }
  return true;
}
