#include "model/image.h"

#include <string>

#include "model/describe.h"
#include "model/stand_in.h"

zqImage::zqImage(bool created) : zqCSO(zqTypeImage, created) {}

zqImage::zqImage(zqObjList<zqCSO>& pieces, zqDirection direction)
    : zqCSO(zqTypeImage, true), m_pieces(std::make_unique<zqObjList<zqCSO>>()) {
  const bool stacked = direction == zqDirTop || direction == zqDirBottom;
  for (auto it = pieces.initIterator(); zqCSO* object = it++;) {
    auto& piece = static_cast<zqImage&>(*object);
    if (m_pieces->isEmpty()) {
      m_transparent = piece.m_transparent;
      m_shading = piece.m_shading;
      m_mask = piece.m_mask;
      (stacked ? m_width : m_height) = stacked ? piece.m_width : piece.m_height;
      m_rotation = piece.m_rotation;
      m_skew = piece.m_skew;
      piece.InsertBefore(this);
      m_rect = piece.m_rect;
      m_visRect = piece.m_visRect;
      OwnOutline() = piece.OwnOutline();
      VisOutline() = piece.VisOutline();
    } else {
      m_rect.Enclose(piece.m_rect);
      m_visRect.Enclose(piece.m_visRect);
      OwnOutline() += piece.OwnOutline();
      VisOutline() += piece.VisOutline();
    }
    int32_t& length = stacked ? m_height : m_width;
    length = zqClampCoord(int64_t{length} + (stacked ? piece.m_height : piece.m_width));
    m_pieces->add(piece);
    zqTakeZOrder(*this, piece);
    piece.Remove();
  }
}

zqImage::zqImage(const zqImage& other) : zqCSO(other.m_type, false) { *this = other; }

zqImage::~zqImage() {
  if (m_pieces != nullptr) m_pieces->freeList(TShouldDelete::DeleteElements);
}

zqImage& zqImage::operator=(const zqImage& other) {
  if (&other == this) return *this;
  m_seen = other.m_seen;
  m_shading = other.m_shading;
  m_transparent = other.m_transparent;
  m_mask = other.m_mask;
  m_external = other.m_external;
  m_height = other.m_height;
  m_width = other.m_width;
  m_rotation = other.m_rotation;
  m_skew = other.m_skew;
  if (m_pieces != nullptr) m_pieces->freeList(TShouldDelete::DeleteElements);
  m_pieces.reset();
  zqCSO::operator=(other);
  return *this;
}

bool zqImage::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  if (textOnly) return true;
  std::string about = m_pieces != nullptr ? "(compressed" : m_external ? "(external" : "(inline";
  if (m_transparent) about += ", transparent";
  about += m_shading ? ", shade)" : m_mask ? ", mask)" : ")";
  const std::string pieces =
      m_pieces != nullptr ? "   [" + std::to_string(m_pieces->Count()) + " pieces]" : std::string();
  zqDescribe(text, wide, "<%s> %s %s   Z:%u,%u   %s%s\r\n", GetSerialNumberString().c_str(), Nickname(),
             about.c_str(), SizeZOrderList(false, false), SizeZOrderList(false, true),
             GetRectString().c_str(), pieces.c_str());
  return true;
}

void zqImage::MarkCompressedKidsAsDeleted(bool quiet) {
  if (m_pieces == nullptr) return;
  for (auto it = m_pieces->initIterator(); zqCSO* piece = it++;) {
    piece->MarkCompressedKidsAsDeleted(quiet);
    if (!quiet) SetModifyType(zqModifyDeleted, true);
  }
}

bool zqImage::Uncompress() {
  if (m_pieces == nullptr) return true;
  if (!zqPutBack(*this, *m_pieces)) return false;
  m_pieces.reset();
  return true;
}

const zqCSO* zqHeldIn(const zqCSO& object) {
  const auto* const pieces =
      object.IsOfType(zqTypeImage) ? static_cast<const zqImage&>(object).m_pieces.get() : nullptr;
  return pieces != nullptr ? pieces->initIterator()++ : nullptr;
}

bool zqIsSetInType(const zqCSO& object) {
  const zqCSO* const held = zqHeldIn(object);
  return held != nullptr && held->IsOfType(zqTypeTextRun);
}
