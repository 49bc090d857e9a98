/*
 * Holds what is known of one page while tables are looked for. The lists of its objects are made
 * when first asked for and kept until Changed() drops them, so whoever alters the tree must call
 * that before asking again. Groups of regions keep their members by pointer and serial, and Find
 * turns these back into objects that can be used. Finish comes last and turns a failure noted on
 * the way into the answer.
 */
#include "ks/tables/white_space/table_page.h"

#include "ks/text/listings/program_text.h"
#include "model/region.h"
#include "model/walk.h"
#include "run/session.h"

zqWSTUtil::zqWSTUtil(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeTable;
  SetProcessingOption(zqOptionNoWhiteSpaceTables);
}

bool zqWSTUtil::IsScanletDoc() const {
  return m_session != nullptr && (m_session->m_process.m_status & zqStateScanned) != 0;
}

namespace wst {
namespace {

constexpr uint32_t kBlocks = zqTypeRegion | zqTypeTable | zqTypeFigure | zqTypeImage;

}  // namespace

bool IsNumbered(const zqCSO& object) {
  return object.IsOfType(zqAnyContainer) && static_cast<const zqContainer&>(object).m_area != 0;
}

bool IsTableLike(const zqCSO* object) {
  return object && object->IsOfType(zqTypeRegion) && static_cast<const zqRegion*>(object)->m_tableLike;
}

void zqPageObjects::Changed() {
  m_changed = true;
  // These lists hold plain pointers, which may lead to deleted objects once the tree has changed.
  // m_changed stays set from here on, so Find checks what it is given.
  m_blocks.reset();
  m_placedBlocks.reset();
  m_placedDrawings.reset();
  m_present.clear();
}

std::vector<zqCSO*> zqPageObjects::Blocks(uint32_t kinds) {
  if (!m_blocks) m_blocks = ObjectsUnder(m_page, kBlocks);
  std::vector<zqCSO*> found;
  for (zqCSO* block : *m_blocks)
    if (block->IsOfType(kinds)) found.push_back(block);
  return found;
}

std::vector<zqCSO*> zqPageObjects::Tables() {
  std::vector<zqCSO*> tables = Blocks(zqTypeTable);
  std::erase_if(tables, [](zqCSO* table) { return IsListing(*table); });
  return tables;
}

std::vector<zqCSO*> zqPageObjects::Overlapping(const zqRect& area, uint32_t kinds) {
  if (!m_placedBlocks) m_placedBlocks.emplace(Blocks(kBlocks));
  std::vector<zqCSO*> found = m_placedBlocks->In(area, 0);
  // Drawings are gathered only when a kind beyond the blocks is wanted. Taking the block kinds out
  // of their mask keeps an object from being found twice.
  if ((kinds & ~kBlocks) != 0) {
    if (!m_placedDrawings) m_placedDrawings.emplace(ObjectsUnder(m_page, zqAnyDrawing & ~kBlocks));
    for (zqCSO* drawing : m_placedDrawings->In(area, 0)) found.push_back(drawing);
  }
  std::erase_if(found, [&](const zqCSO* object) { return !object->IsOfType(kinds); });
  return found;
}

zqCSO* zqPageObjects::Find(const zqHeldObject& held) {
  if (!m_changed) return held.object;
  // Empty stands for not yet gathered, as Changed() leaves it.
  if (m_present.empty()) {
    zqTreeWalk walk(&m_page);
    for (const zqCSO* object = walk.Next(); object; object = walk.Next(!object->IsOfType(zqTypeTextLine)))
      m_present.insert(object);
  }
  // The pointer is looked up before it is followed, as its object may be deleted. The serial then
  // tells whether another object has since been made at the same address.
  return m_present.contains(held.object) && held.object->m_serial == held.serial ? held.object : nullptr;
}

std::vector<zqCSO*> zqPageObjects::Find(const std::vector<zqHeldObject>& held) {
  std::vector<zqCSO*> found;
  for (const zqHeldObject& one : held)
    if (zqCSO* object = Find(one)) found.push_back(object);
  return found;
}

void zqWSTRegion::Add(zqCSO& object) {
  Grow(rect, PlaceOf(object));
  objects.emplace_back(object);
}

zqWSTParameters GetWSTParameters(const zqKS& source) {
  zqWSTParameters parameters;
  const auto read = [&](const char* name, int32_t& target) {
    // A value that is absent, zero or negative leaves the default: 0 columns still means 3.
    if (int32_t value = 0; source.GetParameter(name, value) && value > 0) target = value;
  };
  read("Min Num WSTable Columns", parameters.minColumns);
  read("Min Num WSTable Rows", parameters.minRows);
  source.GetParameter("Allow Sparse in WSTable", parameters.allowSparse);
  return parameters;
}

zqWSTPage::zqWSTPage(zqWSTUtil& source, zqCSO& page)
    : source(source),
      cso(page),
      objects(page),
      farEastPage(page.HasGlyphType(zqGlyphsFarEast)),
      scanletDoc(source.IsScanletDoc()) {}

bool zqWSTPage::Finish() {
  // Lost memory in the rules replaces any failure noted before.
  if (rules.OutOfMemory()) failure = zqStatusNoMemory;
  return failure == zqStatusOK || source.SetError(failure, failureText);
}

zqRect GetPageRect(zqCSO& page) {
  // The sides start the wrong way round, so that the first object sets them.
  zqRect content(kUnmeasured, 0, kUnmeasured, 0);
  for (zqCSO* object : ObjectsUnder(page, kBlocks | zqTypeFormXObj | zqTypeCompressed))
    content.Enclose(VisibleRectOf(*object));
  content.top = std::max(content.top, 0);
  content.left = std::max(content.left, 0);
  return Tamed(content);
}

bool FindRegionInArray(const zqWSTPage& page, const zqCSO& object) {
  // Serials are compared and no member is followed, so a group may still name deleted regions. A
  // group of one does not count.
  return std::ranges::any_of(page.regionMatrix, [&](const zqWSTRegion& group) {
    return group.objects.size() > 1 &&
           std::ranges::count(group.objects, object.m_serial, &zqHeldObject::serial) > 0;
  });
}

}  // namespace wst
