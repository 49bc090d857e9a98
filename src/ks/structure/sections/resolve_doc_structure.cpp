/*
 * Builds the document's structure in stages that each rely on the tree the former one left.
 * Headings are made and wrapped in sections first; footnotes, columns and cut paragraphs follow
 * only where region data exists, and the tidying steps come last. A failing status ends the run
 * through SetError, with the changes made so far still in the tree.
 */
#include "ks/structure/sections/resolve_doc_structure.h"

#include "ks/common/keeper_lists.h"
#include "ks/common/tree_tools.h"
#include "ks/structure/headings/paragraph_index.h"
#include "ks/structure/outline_entries.h"
#include "ks/structure/sections/footnotes.h"
#include "ks/structure/sections/outline_check.h"
#include "ks/structure/sections/paragraph_spans.h"
#include "ks/structure/sections/sections.h"
#include "ks/structure/sections/text_columns.h"
#include "run/keeper_names.h"

zqResolveDocStruct::zqResolveDocStruct(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeContainer;
  m_changes[zqModifyMoved] = zqAnyContainer;
  SetProcessingOption(zqOptionNoDocStructure);
}

bool zqResolveDocStruct::Process(zqCSO* document) {
  const auto* const records = static_cast<const zqPgPtrArray*>(GetKeeper(zqKeeperDoc, kParagraphDataKeeper));
  // An empty document or one without paragraph records counts as success.
  if (document->FirstKid() == nullptr || records == nullptr) return true;

  // Each step that joins paragraphs leaves the next a new index.
  int16_t status = zqStatusOK;
  void* const outlines = GetKeeper(zqKeeperDoc, kDocStructDataKeeper);
  if (zqDblList* headings = OutlineOf(outlines, zqOutlineOfHeadings)) {
    const zqParagraphIndex index(*records, *document, PageIndex());
    if (zqDblList* contents = OutlineOf(outlines, zqOutlineOfContents))
      status = VerifyByTOC(index, *contents, *headings);
    if (status == zqStatusOK) status = PlaceUnderStruct(index, *headings, *document);
  }
  // Missing region data also ends the run here, with zqStatusOK as the status.
  if (status != zqStatusOK || GetKeeper(zqKeeperDoc, kRegionDataKeeper) == nullptr) return SetError(status);

  const zqList* const notes = FindKeeperList(*this, zqKeeperDoc, kFootNoteDefDataKeeper);
  const zqList* const references = FindKeeperList(*this, zqKeeperDoc, kFootNoteRefDataKeeper);
  if (notes != nullptr && references != nullptr)
    PlaceFootnotes({*records, *document, PageIndex()}, *references, *notes);

  // Where headings were made, these kids are the outermost sections and whatever stands before the
  // first.
  for (zqCSO* kid : zqAllKids(*document)) {
    if (!MarkTextColumns(*kid)) return SetError(zqStatusNoMemory);
  }
  status = CompleteNotes({*records, *document, PageIndex()});
  if (status == zqStatusOK) status = CompleteItems({*records, *document, PageIndex()});
  if (status == zqStatusOK) status = CombineParagraphs({*records, *document, PageIndex()}, *document);
  if (status != zqStatusOK) return SetError(status);
  DropEmptyContainers(*document);
  PlaceAsides(*document);
  // Fields come after the asides: a field put behind its title would part an aside from that
  // heading, and PlaceAsides climbs only over headings directly before it.
  PartFieldsFromTitles({*records, *document, PageIndex()}, *document);
  return true;
}
