// "Break Up Objects": which object is painted over which.

#include "foundation/placed.h"
#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/cleanup/prepare/break_up_objects.h"
#include "ks/common/geometry.h"
#include "ks/common/tree_tools.h"
#include "model/text_run.h"

namespace {

/// An object with its effective area.
struct Painted {
  zqCSO* object;
  zqRect rect;                   ///< of text; else round the outline
  zqOutline* outline = nullptr;  ///< none for text

  bool Overlaps(const Painted& other) const {
    if (outline != nullptr)
      return other.outline != nullptr ? *outline & *other.outline : *outline & other.rect;
    return other.outline != nullptr ? *other.outline & rect : RectsOverlap(rect, other.rect);
  }
};

/// Objects of one colour look the same in any order, and are no partners.
void FindLowerPartners(const Painted& upper, const zqPlaced<Painted>& canvas) {
  for (const Painted& lower : canvas.Near(upper.rect)) {
    if (!upper.object->SameDrawColor(*lower.object) && upper.Overlaps(lower))
      zqCSO::AddZOrderObjects(*upper.object, *lower.object);
  }
}

/// Only white text on bare paper is made invisible. The rest is painted as before: a clip knows better where
/// the ink lies, and what was set aside as blanks may be letters of a font that tells lies.
void Hide(zqTextRun& run) {
  if (run.m_recognised) return;  // a blank without a place; the page hides it anyway
  if (run.IsVisible() && run.m_visRect.IsValid()) run.m_flags |= VylNodeInvisibleText;
  run.m_visible = false;
}

}  // namespace

bool zqBreakUpObjects::GetEffectiveArea(zqCSO& object, zqRect& rect, zqOutline*& outline) {
  zqOutline ofText;
  zqOutline* const effective = GetEffectiveOutline(&object, ofText);
  outline = effective != &ofText ? effective : nullptr;
  if (effective == nullptr || effective->IsEmpty()) return false;
  rect = effective->GetRect();
  return true;
}

bool zqBreakUpObjects::SetUpZOrder(zqCSO* page) {
  constexpr int32_t kObjectsPerPing = 1000;
  constexpr int32_t kPureWhite = 255;  // gray
  if (!zqHasPartners(GetZOrderMode(), RecognitionMode())) return true;
  bool retainInvisible = false, retainWhite = false;
  GetParameter("Retain Invisible Graphics", retainInvisible);
  GetParameter("Retain White Bkgd Graphics", retainWhite);

  zqPlaced<Painted> canvas;  // what has been painted so far
  zqPlaced<Painted> specks;  // dots and the like, which matter to white shapes only: these may hide them
  zqArtifact* none = nullptr;
  uint32_t count = 0;
  // Fields and links are drawn over all content of the page, wherever they stand.
  for (zqCSO* object : zqCollect(*page, zqAnyLeaf & ~uint32_t{zqTypeAnnot})) {
    if (++count % kObjectsPerPing == 0 && !Ping()) return Cancel();
    const bool text = object->IsOfType(zqTypeTextRun), placed = object->m_visRect.IsValid();
    const bool white = !retainWhite && object->IsWhite(kPureWhite, false);
    Painted painted{object, {}};
    bool hasArea = placed && object->IsVisible() && GetEffectiveArea(*object, painted.rect, painted.outline);
    if (!hasArea && text && white && placed && object->IsVisible()) {
      // Nothing is left of a hyphen or a dot, and yet it shows on a dark ground.
      painted.rect = object->m_visRect;
      hasArea = true;
    }
    if (hasArea) FindLowerPartners(painted, canvas);
    if (hasArea && white && !text) FindLowerPartners(painted, specks);

    const bool unseen = !placed || (!object->IsVisible() && !retainInvisible) ||
                        (white && object->SizeZOrderList(false, zqLowerPartners) == 0);
    if (!unseen) {
      if (hasArea)
        canvas.Add(painted, painted.rect);
      else if (text && object->IsVisible())
        specks.Add({object, object->m_visRect}, object->m_visRect);
    } else if (text) {
      Hide(static_cast<zqTextRun&>(*object));
    } else if (object->IsOfType(zqAnyDrawing) && !RemoveKidFromPage(false, none, page, object)) {
      return false;
    }
  }
  return true;
}
