#include "host/dict_access.h"

#include <algorithm>

#include "host/atoms.h"
#include "host/object_read.h"

HostAtom GetAtomValue(ObxObj dict, HostAtom key, std::int32_t index) {
  ObxObj value;
  if (!ObxDictGetIfKnown(dict, key, &value)) return kHostNoAtom;
  if (!hostIs(value, kHostArray)) return index == 0 ? hostName(value) : kHostNoAtom;
  return index >= 0 && index < HostArrayGetLength(value) ? hostName(HostArrayGet(value, index)) : kHostNoAtom;
}

bool ObxDictGetIfKnown(ObxObj dict, HostAtom key, ObxObj* out) {
  if (!hostIs(dict, kHostDict)) return false;
  if (out == nullptr) return HostDictKnown(dict, key) != 0;
  const ObxObj value = HostDictGet(dict, key);
  if (hostIs(value, kHostNull)) return false;
  *out = value;
  return true;
}

HostAtom ObxDictGetTypeEntry(ObxObj object) {
  if (hostIs(object, kHostInteger)) return SL_Atoms::MCR_K;
  ObxObj type;
  if (ObxDictGetIfKnown(object, SL_Atoms::Type_K, &type)) return hostName(type);
  return ObxObjIsPDSElement(object) ? SL_Atoms::StructElem_K : kHostNoAtom;
}

bool ObxDictIsEmpty(ObxObj dict) {
  return HostObjEnum(
             dict, [](ObxObj, ObxObj, void*) -> HostBool { return 0; }, nullptr) != 0;
}

void ObxDictAddMissing(ObxObj dict, ObxObj from) {
  HostObjEnum(
      from,
      [](ObxObj key, ObxObj value, void* data) -> HostBool {
        const ObxObj to = *static_cast<const ObxObj*>(data);
        const HostAtom name = HostObjGetName(key);
        if (!HostDictKnown(to, name)) HostDictPut(to, name, value);
        return 1;
      },
      &dict);
}

bool ObxGetRect(ObxObj dict, HostAtom key, HostRect* out) {
  FixedRectSetEmpty(out);
  ObxObj box;
  if (!ObxDictGetIfKnown(dict, key, &box) || hostArrayLength(box) < 4) return false;
  const auto at = [&](std::int32_t index) { return HostObjGetFixed(HostArrayGet(box, index)); };
  *out = {at(0), at(3), at(2), at(1)};
  return true;
}

bool ObxObjIsPDSTreeRoot(ObxObj object) { return ObxDictGetTypeEntry(object) == SL_Atoms::StructTreeRoot_K; }

bool ObxObjIsPDSElement(ObxObj object) {
  return ObxDictGetIfKnown(object, SL_Atoms::StructureType_K, nullptr) &&
         ObxDictGetIfKnown(object, SL_Atoms::Parent_K, nullptr);
}

bool ObxObjIsPDSOBJR(ObxObj object) { return ObxDictGetTypeEntry(object) == SL_Atoms::OBJR_K; }
bool ObxObjIsPDSMCR(ObxObj object) { return ObxDictGetTypeEntry(object) == SL_Atoms::MCR_K; }

namespace {

struct Transfer {
  ObxObj to;
  HostObjDoc target;
};

HostBool transferEntry(ObxObj key, ObxObj value, void* data) {
  const Transfer& transfer = *static_cast<const Transfer*>(data);
  // Indirect values are stored as references; the host copies those of another document once.
  if (!HostObjIsIndirect(value)) value = HostObjCopy(value, transfer.target, 1);
  HostDictPut(transfer.to, HostObjGetName(key), value);
  return 1;
}

}  // namespace

ObxObj TransferObxObj(ObxObj object, HostObjDoc target) {
  const std::int32_t kind = HostObjGetType(object);
  if (kind == kHostNull) return HostObjNewNull();
  if (HostObjIsIndirect(object) && HostObjGetDoc(object) == target) return object;
  if (kind != kHostDict) return HostObjCopy(object, target, 1);
  Transfer transfer{HostObjNewDict(target, 1, 3), target};
  HostObjEnum(object, transferEntry, &transfer);
  return transfer.to;
}

HostRect* FixedRectSetEmpty(HostRect* rect) {
  *rect = {INT32_MAX, INT32_MIN, INT32_MIN, INT32_MAX};
  return rect;
}

bool FixedRectEmpty(const HostRect& rect) { return !(rect.left < rect.right && rect.bottom < rect.top); }
void FixedRectCopy(HostRect* to, const HostRect& from) { *to = from; }

bool FixedRectOverlap(const HostRect& a, const HostRect& b) {
  return a.left <= b.right && b.left <= a.right && a.bottom <= b.top && b.bottom <= a.top;
}

void FixedRectUnion(const HostRect& a, const HostRect& b, HostRect* out) {
  if (FixedRectEmpty(a))
    *out = FixedRectEmpty(b) ? a : b;
  else if (FixedRectEmpty(b))
    *out = a;
  else
    *out = {std::min(a.left, b.left), std::max(a.top, b.top), std::max(a.right, b.right),
            std::min(a.bottom, b.bottom)};
}
