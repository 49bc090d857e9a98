#include "bridge/page_marks.h"

#include <cstring>

#include "host/atoms.h"
#include "host/dict_access.h"
#include "host/frame.h"
#include "host/object_read.h"
#include "host/page_holder.h"
#include "host/structure.h"
#include "host/support.h"
#include "host/texts.h"

using namespace SL_Atoms;

ObxObj PDPageGetPieceInfo(HostPage page, HostAtom key, bool create) {
  const ObxObj dict = HostPageGetObj(page);
  const HostObjDoc document = HostObjGetDoc(dict);
  const auto under = [&](ObxObj parent, HostAtom name, HostBool indirect, std::int32_t room) {
    ObxObj value;
    if (ObxDictGetIfKnown(parent, name, &value) && hostIs(value, kHostDict)) return value;
    if (!create) return HostObjNewNull();
    HostDictPut(parent, name, HostObjNewDict(document, indirect, room));
    return HostDictGet(parent, name);
  };
  const ObxObj all = under(dict, PieceInfo_K, 1, 1);
  return hostIs(all, kHostDict) ? under(all, key, 0, 2) : all;
}

ObxObj PDPageRemovePieceInfo(HostPage page, HostAtom key) {
  const ObxObj dict = HostPageGetObj(page);
  ObxObj all, old = HostObjNewNull();
  if (!ObxDictGetIfKnown(dict, PieceInfo_K, &all)) return old;
  if (ObxDictGetIfKnown(all, key, &old)) HostDictRemove(all, key);
  if (hostIs(all, kHostDict) && ObxDictIsEmpty(all)) HostDictRemove(dict, PieceInfo_K);
  return old;
}

void PDPageUpdatePieceInfoLastModified(HostPage page, HostAtom key) {
  const ObxObj info = PDPageGetPieceInfo(page, key, true);
  const HostTime now = HostTimeNew();
  char* const date = HostTimeGetDateString(now, 1);
  HostTimeDestroy(now);
  if (date == nullptr) return;
  HostDictPut(info, LastModified_K,
              HostObjNewString(HostObjGetDoc(info), 0, date, static_cast<std::int32_t>(std::strlen(date))));
  HostMemFree(date);
}

void PDPageUpdatePieceInfoPrivate(HostPage page, HostAtom key, ObxObj value) {
  HostDictPut(PDPageGetPieceInfo(page, key, true), Private_K, value);
}

bool PDPagePreviousProcessed(HostPage page, std::uint32_t& revision) {
  const auto found = hostInteger(HostDictGet(PDPageGetPieceInfo(page, Tagwright_K, false), Private_K));
  if (found) revision = static_cast<std::uint32_t>(*found);
  return found.has_value();
}

bool PDDocPreviouslyProcessed(HostDoc document, std::uint32_t& revision) {
  revision = 0;
  ObxObj root, roleMap;
  if (!HostStructTreeGetRoot(document, &root) || HostStructTreeRootGetNumKids(root) == 0 ||
      !HostStructTreeRootGetRoleMap(root, &roleMap))
    return false;
  std::int32_t marked = 0;
  const std::int32_t pages = HostDocGetPageCount(document);
  hostTry([&] {
    std::uint32_t found = 0;
    while (marked < pages &&
           PDPagePreviousProcessed(CSmartPDPage(HostDocAcquirePage(document, marked)).page, found) &&
           found == kNewStructureRevision)
      ++marked;
  });
  if (pages == 0 || marked < pages) return false;
  revision = kNewStructureRevision;
  return true;
}

std::string PageRootLabel(std::int32_t page, std::uint32_t revision) {
  const std::string number = std::to_string(std::int64_t{page} + 1);
  return revision == 0 ? "SLTP_" + number : "SLTP_rev" + std::to_string(revision) + "_" + number;
}
