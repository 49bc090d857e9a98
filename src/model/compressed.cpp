#include "model/compressed.h"

#include <algorithm>
#include <vector>

#include "model/describe.h"
#include "model/stand_in.h"

namespace {
const char* KindName(zqCompressType kind) {
  switch (kind) {
    case zqCompressBlend:
      return "blend";
    case zqCompressLocal:
      return "local";
    case zqCompressTouch:
      return "touch";
    default:
      return "default";
  }
}
}  // namespace

zqCmprCSO::zqCmprCSO(bool created) : zqCmprCSO(zqCompressDefault, created) {}
zqCmprCSO::zqCmprCSO(zqCompressType kind, bool created)
    : zqCSO(zqTypeCompressed, created), m_compressKind(kind) {}
zqCmprCSO::zqCmprCSO(const zqCmprCSO& other) : zqCSO(other.m_type, false) { *this = other; }

zqCmprCSO::~zqCmprCSO() {
  if (m_closed) m_members.freeList(TShouldDelete::DeleteElements);
}

zqCmprCSO& zqCmprCSO::operator=(const zqCmprCSO& other) {
  if (&other == this) return *this;
  m_whiteness = other.m_whiteness;
  m_filled = other.m_filled;
  m_covering = other.m_covering;
  m_typeSet = other.m_typeSet;
  m_compressKind = other.m_compressKind;
  m_members.freeList(m_closed ? TShouldDelete::DeleteElements : TShouldDelete::KeepElements);
  m_closed = false;
  zqCSO::operator=(other);
  return *this;
}

bool zqCmprCSO::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  if (textOnly) return true;
  zqDescribe(text, wide, "<%s> %s   T:%s   N:%d   Z:%u,%u   %s\r\n", GetSerialNumberString().c_str(),
             Nickname(), KindName(m_compressKind), m_members.Count(), SizeZOrderList(false, false),
             SizeZOrderList(false, true), GetRectString().c_str());
  return true;
}

void zqCmprCSO::MarkCompressedKidsAsDeleted(bool quiet) {
  for (auto it = m_members.initIterator(); zqCSO* member = it++;) {
    member->MarkCompressedKidsAsDeleted(quiet);
    if (!quiet) SetModifyType(zqModifyDeleted, true);
  }
}

bool zqCmprCSO::AddCSO(zqCSO& object) {
  if (!m_members.add(object)) return false;
  m_typeSet |= object.m_type;
  if (m_covering && !object.IsCoveringObject()) {
    m_covering = false;
    // Pairs in which the upper object covers come first, so those below this group have to be sorted in
    // again.
    std::vector<zqCSO*> below;
    for (uint32_t i = 0; i < SizeZOrderList(false, true); ++i) below.push_back(GetZOrderObject(i, true));
    for (zqCSO* partner : below) {
      if (!RemoveZOrderObjects(*this, *partner)) return false;
    }
    for (zqCSO* partner : below) {
      if (!AddZOrderObjects(*this, *partner)) return false;
    }
  }
  OwnOutline() += object.VisOutline();
  VisOutline() += object.VisOutline();
  m_rect.Enclose(object.m_visRect);
  m_visRect.Enclose(object.m_visRect);
  return zqTakeZOrder(*this, object);
}

uint8_t zqCmprCSO::Whiteness(const zqCSO& object) {
  int level = 0;
  for (int bit = 0x80; bit != 0; bit >>= 1) {
    if (object.IsWhite(static_cast<uint8_t>(level | bit), false)) level |= bit;
  }
  return static_cast<uint8_t>(level);
}

bool zqCmprCSO::Compress() {
  m_whiteness = 255;
  for (auto it = m_members.initIterator(); zqCSO* member = it++;) {
    m_whiteness = std::min(m_whiteness, Whiteness(*member));
    if (m_whiteness == 0) break;
  }
  m_closed = m_members.Detach();
  return m_closed;
}

bool zqCmprCSO::Expand() {
  if (!zqPutBack(*this, m_members)) return false;
  m_closed = false;
  return true;
}
