// The object itself: its life, its shapes, and what the run hears of it.

#include "model/cso.h"

#include <utility>

#include "foundation/polygon.h"
#include "model/clip.h"
#include "model/diagram.h"
#include "model/paragraph.h"
#include "model/table_cell.h"
#include "model/walk.h"
#include "run/session.h"

namespace {

// Keeps the own and visible shapes of a content object and reports its creation and changes to the
// session, if there is one. The path kind given to a setter picks the shapes it writes; the
// clipped kind then cuts the visible one by the clip from the page window. Bounds are worked out
// as rectangles first, then outlines from them. The functions at the end reach an object's layout
// records through its type bits.
bool SetsOwn(zqPathType kind) { return kind == zqPathOwn || kind == zqPathBoth || kind == zqPathBothClipped; }
bool SetsVisible(zqPathType kind) {
  return kind == zqPathVisible || kind == zqPathBoth || kind == zqPathBothClipped;
}

void ClipOutline(zqCSO& object, zqPathType kind) {
  if (kind != zqPathBothClipped) return;
  if (const auto* clip = zqClipOf(object)) object.VisOutline() &= clip->outline;
}

template <class Shape>
void SetOutlines(zqCSO& object, const Shape& shape, zqPathType kind) {
  const zqOutline outline(shape);  // the shape may lie in the object
  if (SetsOwn(kind)) object.OwnOutline() = outline;
  if (SetsVisible(kind)) object.VisOutline() = outline;
  ClipOutline(object, kind);
}

}  // namespace

zqPageWindow::Clip* zqClipOf(const zqCSO& object) {
  return object.m_clipIndex != 0 && object.m_window != nullptr
             ? object.m_window->CheckClipCache(object.m_clipIndex)
             : nullptr;
}

zqCSO::zqCSO(zqCSOType type, bool created) : m_origSerial(static_cast<int32_t>(m_serial)) {
  m_type = type;
  // The type must be set by now: SetCreate tests it against the mask and adds it to the session's
  // created types.
  SetCreate(true, false, zqAllTypes);
  SetOptionalContentInfo();
  // Follows the layer information because the report says whether the layer may be modified.
  // During construction this class's own version answers that virtual question, not a derived one.
  if (created) SetModifyType(zqModifyCreated, true);
}

zqCSO::~zqCSO() {
  // Closes the gap in the content chain: of A, this, B, A then leads to B and B back to A. At an
  // end the neighbour gets null.
  if (m_prevContent != nullptr) m_prevContent->m_nextContent = m_nextContent;
  if (m_nextContent != nullptr) m_nextContent->m_prevContent = m_prevContent;
  FreeZOrderList(true);
  FreeZOrderList(false);
}

zqCSO& zqCSO::operator=(const zqCSO& other) {
  // Self-assignment would otherwise lose the kids, which the base assignment below drops.
  if (&other == this) return *this;
  m_rect = other.m_rect;
  m_visRect = other.m_visRect;
  m_outlines = other.m_outlines;
  m_clipIndex = other.m_clipIndex;
  m_type = other.m_type;
  m_engineMade = other.m_engineMade;
  m_created = other.m_created;
  CopyColor(other);
  m_orientation[0] = other.m_orientation[0];
  m_orientation[1] = other.m_orientation[1];
  m_writingMode = other.m_writingMode;
  m_glyphTypes = other.m_glyphTypes;
  m_renameType = other.m_renameType;
  m_orderIndex = other.m_orderIndex;
  CopyZOrder(other, true);
  CopyZOrder(other, false);
  VylNode::operator=(other);
  return *this;
}

// --- Shape

zqRect* zqCSO::GetRect(zqPathType kind) {
  if (kind == zqPathOwn) return &m_rect;
  if (kind == zqPathVisible) return &m_visRect;
  // Kinds that name both shapes get the shared rectangle as well. A clip's rectangle belongs to
  // the window's cache, not to this object.
  auto* clip = kind == zqPathClip ? zqClipOf(*this) : nullptr;
  return clip != nullptr ? &clip->rect : zqProcessSession::m_pNullRect;
}

zqOutline* zqCSO::GetOutline(zqPathType kind) {
  if (kind == zqPathOwn) return &OwnOutline();
  if (kind == zqPathVisible) return &VisOutline();
  auto* clip = kind == zqPathClip ? zqClipOf(*this) : nullptr;
  return clip != nullptr ? &clip->outline : zqProcessSession::m_pNullOutln;
}

zqComplex* zqCSO::GetComplex(zqPathType kind) {
  zqOutline* outline = GetOutline(kind);
  return outline != nullptr ? &outline->GetComplex() : nullptr;
}

zqPolygon* zqCSO::GetPolygon(zqPathType kind) {
  zqOutline* outline = GetOutline(kind);
  return outline != nullptr ? &outline->GetPolygon() : nullptr;
}

int16_t zqCSO::GetFlatness(zqPathType kind) {
  if (kind == zqPathOwn) return static_cast<int16_t>(OwnOutline().GetFlatness());
  if (kind == zqPathVisible) return static_cast<int16_t>(VisOutline().GetFlatness());
  const auto* clip = kind == zqPathClip ? zqClipOf(*this) : nullptr;
  return clip != nullptr ? static_cast<int16_t>(clip->outline.GetFlatness()) : int16_t{0};
}

void zqCSO::SetRect(const zqRect& rect, zqPathType kind) {
  const zqRect value = rect;  // which may be one of this object's own
  if (SetsOwn(kind)) m_rect = value;
  if (SetsVisible(kind)) m_visRect = value;
  if (kind != zqPathBothClipped) return;
  // With own bounds from 0 to 100 and a clip from 20 to 60, m_rect keeps 0 to 100 and m_visRect
  // shrinks to 20 to 60.
  if (const auto* clip = zqClipOf(*this)) m_visRect.Intersection(clip->rect);
}

void zqCSO::SetOutline(const zqOutline& outline, zqPathType kind) { SetOutlines(*this, outline, kind); }
void zqCSO::SetOutline(const zqComplex& area, zqPathType kind) { SetOutlines(*this, area, kind); }
void zqCSO::SetOutline(const zqRect& rect, zqPathType kind) {
  const zqRect shape = rect;  // it may lie in the object
  // An invalid rectangle empties the chosen outlines instead of being stored.
  if (!shape.IsValid()) return ClearOutline(kind);
  if (SetsOwn(kind)) OwnOutline() = shape;
  if (SetsVisible(kind)) VisOutline() = shape;
  ClipOutline(*this, kind);
}

void zqCSO::ClearOutline(zqPathType kind) {
  // The accessors below go through Edit(), so leaving early spares a shapeless object from getting
  // empty outlines.
  if (!m_outlines.IsMade()) return;
  if (SetsOwn(kind)) OwnOutline().Clear();
  if (SetsVisible(kind)) VisOutline().Clear();
}

void zqCSO::CalculateRect(bool deep) {
  // Works out no rectangle for this object itself; it only passes the call to the shown kids of a
  // root.
  if (!deep || !IsOfType(zqAnyRoot)) return;
  for (zqCSO* kid = FirstKid(); kid != nullptr; kid = kid->Next()) kid->CalculateRect(true);
}

void zqCSO::CalculateOutline(bool, int32_t shift) {
  if (shift > 0) {
    const auto coarse = [shift](int32_t& side) {
      // Rounds down to a multiple of 2^shift: with shift 4, 100 becomes 96 and -5 becomes -16. An
      // unset side must keep its marker value. Shifting by 32 or more is undefined, so from 31 on
      // the result is simply 0.
      if (side != zqUnsetCoord)
        side = shift < 31 ? static_cast<int32_t>(static_cast<uint32_t>(side >> shift) << shift) : 0;
    };
    // The rectangles themselves are rounded, so they agree with the outlines made from them below.
    for (zqRect* rect : {&m_rect, &m_visRect}) {
      for (int32_t* side : {&rect->top, &rect->bottom, &rect->left, &rect->right}) coarse(*side);
    }
  }
  OwnOutline().Set(m_rect);
  VisOutline().Set(m_visRect);
}

void zqCSO::CalculateBounds(bool deep, int32_t shift) {
  // Without a session the default is 0, which rounds nothing.
  if (shift < 0)
    shift = m_session != nullptr ? static_cast<int32_t>(m_session->m_process.m_outlineInaccuracy) : 0;
  CalculateRect(deep);
  CalculateOutline(deep, shift);
}

// --- What the run is told

void zqCSO::SetCreate(bool created, bool recurse, uint32_t typeMask) {
  const auto set = [created, typeMask](zqCSO& object) {
    if (!object.IsOfType(typeMask)) return;
    object.m_created = created;
    // Types are only added here: when one object's flag is cleared, others of its type may still
    // be new.
    if (created && object.m_session != nullptr) object.m_session->m_process.m_createdTypes |= object.m_type;
  };
  set(*this);
  if (!recurse) return;
  zqTreeWalk walk(this);
  while (zqCSO* object = walk.Next()) set(*object);
}

bool zqCSO::CheckCreate(bool deep) const {
  if (m_created || !deep) return m_created;
  zqTreeWalk walk(this);
  while (const zqCSO* object = walk.Next()) {
    if (object->m_created) return true;
  }
  return false;
}

void zqCSO::SetModifyType(zqModifyType kind, bool set) {
  if (m_session != nullptr)
    m_session->m_process.SetModifyData(kind, m_type, IsOptionalContentModifiable(), set);
}

bool zqCSO::CheckOptionalContent(bool anyWindow) const {
  return HasLayers() && (anyWindow || m_window == zqSession::GetPageWindow());
}

bool zqCSO::SetOptionalContentInfo() {
  if (m_window == nullptr) return false;
  // A window without layers counts as success, and the object's layer data stays as it was.
  if (m_window->OptionalContentCount() == 0) return true;
  const uint32_t id = zqProcessSession::GetOCViz();
  return SetOptionalContent(m_window->GetOCMD(id), m_window->GetOCOn(id));
}

bool zqCSO::IsOptionalContentEnabled() const { return zqProcessSession::GetOCViz(m_ocId); }
bool zqCSO::IsOptionalContentModifiable() const { return zqProcessSession::GetOCMod(m_ocId); }

void zqCSO::SetRenameType(HostAtom role) {
  if (IsOfType(zqTypeOpaque)) m_renameType = role;
}

// --- Around in the tree

void zqCSO::ForEachBelow(const std::function<void(zqCSO&)>& act) {
  zqTreeWalk walk(this);
  while (zqCSO* below = walk.Next()) act(*below);
}

// --- Layout records

zqAlignData* AlignDataOf(zqCSO* object) {
  if (object == nullptr) return nullptr;
  // No check happens at run time, so m_type must match the real class, or the record pointer would
  // be wrong.
  if (object->IsOfType(zqTypeParagraph)) return static_cast<zqParagraph*>(object);
  return object->IsOfType(zqTypeTableCell) ? static_cast<zqTableCell*>(object) : nullptr;
}

zqLayoutData* LayoutDataOf(zqCSO* object) {
  return object != nullptr && object->IsOfType(zqTypeParagraph) ? static_cast<zqParagraph*>(object) : nullptr;
}

zqPlacementData* PlacementDataOf(zqCSO* object) {
  if (object == nullptr) return nullptr;
  if (object->IsOfType(zqTypeParagraph)) return static_cast<zqParagraph*>(object);
  return object->IsOfType(zqAnyDiagram) ? static_cast<zqDiagram*>(object) : nullptr;
}

// The placement record converts to its space and margin bases, and null stays null.
zqSpaceData* SpaceDataOf(zqCSO* object) { return PlacementDataOf(object); }
zqMarginData* MarginDataOf(zqCSO* object) { return PlacementDataOf(object); }
