#include "ks/cleanup/artifacts/compress_graphics.h"

#include <algorithm>
#include <span>

#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "model/compressed.h"
#include "model/graphic.h"
#include "model/image.h"
#include "model/obj_iter.h"

namespace {

constexpr size_t kManyPieces = 32;  ///< fewer make no blend, and no local group

bool CompressObjects(std::span<zqCSO* const> objects, zqCompressType kind) {
  zqCmprCSO* const group =
      zqPlace(std::make_unique<zqCmprCSO>(kind, true), *objects.front(), &zqCSO::InsertAfter);
  if (group == nullptr) return false;
  group->m_filled = zqCompressGraphics::IsFilled(objects.front());
  return std::all_of(objects.begin(), objects.end(), [&](zqCSO* object) { return group->AddCSO(*object); });
}

/// Makes a group of every long enough row of siblings in which each joins the one before. The test also gets
/// the rectangle round the row so far. What another layer paints between two siblings parts them: a group
/// that lies under it and over it seems to hide it.
template <class Joins>
bool CompressRows(const std::vector<zqCSO*>& objects, zqCompressType kind, size_t least, Joins joins) {
  for (size_t begin = 0, end = 0; begin < objects.size(); begin = end) {
    zqRect row = objects[begin]->m_visRect;
    for (end = begin + 1; end < objects.size(); ++end) {
      if (objects[end - 1]->Next(true) != objects[end] || !joins(*objects[end - 1], *objects[end], row))
        break;
      row.Enclose(objects[end]->m_visRect);
    }
    if (end - begin >= least && !CompressObjects(std::span(objects).subspan(begin, end - begin), kind))
      return false;
  }
  return true;
}

/// Rules and boxes may be the cells of a table, and join only their like.
bool AreAlike(const zqCSO& a, const zqCSO& b) {
  constexpr uint32_t kBoxes = zqAnyRule | zqTypeRect;
  if (!a.IsOfType(kBoxes) && !b.IsOfType(kBoxes)) return true;
  return a.m_type == b.m_type && a.SameColor(b, true, true);
}

bool Touch(const zqOutline& a, const zqOutline& b, int32_t percent) {
  return percent > 0 ? a.Contains(b, percent) || b.Contains(a, percent) : (a & b) || a.Adjacent(b, true);
}

bool AreStepsOfABlend(zqCSO& a, zqCSO& b) {
  constexpr int32_t kShared = 90;  // percent
  if (a.m_type != b.m_type || zqCompressGraphics::IsFilled(&a) != zqCompressGraphics::IsFilled(&b))
    return false;
  if (!a.IsOfType(zqAnyRule))
    return a.m_visRect.Contains(b.m_visRect, kShared) && b.m_visRect.Contains(a.m_visRect, kShared);
  const auto length = [&](const zqRect& r) -> int64_t {
    return a.IsOfType(zqTypeHorizontalLine) ? r.Width() : r.Height();
  };
  const zqRect both = Enclosing(a.m_visRect, b.m_visRect);
  return length(both) * kShared <= 100 * std::min(length(a.m_visRect), length(b.m_visRect));
}

}  // namespace

zqCompressGraphics::zqCompressGraphics(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyCreated] = zqTypeCompressed;
}

bool zqCompressGraphics::IsFilled(zqCSO* object) {
  if (object->IsOfType(zqAnyPath)) {
    const auto& path = static_cast<zqGraphic&>(*object);
    return path.m_filled && !path.m_transparent;
  }
  if (object->IsOfType(zqTypeImage)) return object->IsCoveringObject();
  return object->IsOfType(zqTypeFormXObj | zqTypeCompressed);
}

bool zqCompressGraphics::CompressTouching(zqCSO* page) {
  const std::vector<zqCSO*> objects = zqCollect(*page, zqAnyPath | zqTypeImage);
  if (objects.empty()) return true;
  int32_t percent = 0;
  GetParameter("Compress Graphics Overlap", percent);
  if (percent < 0) return false;
  const auto joins = [percent = std::min(percent, 100)](zqCSO& a, zqCSO& b, const zqRect&) {
    return IsFilled(&b) && AreAlike(a, b) && Touch(a.VisOutline(), b.VisOutline(), percent);
  };
  return CompressRows(objects, zqCompressTouch, 2, joins) && CompressGraphics(page, zqCompressTouch);
}

bool zqCompressGraphics::CompressBlends(zqCSO* page) {
  const auto joins = [](zqCSO& a, zqCSO& b, const zqRect&) { return AreStepsOfABlend(a, b); };
  return CompressRows(zqCollect(*page, zqAnyRule | zqTypeRect | zqTypeParallelogram | zqTypeImage),
                      zqCompressBlend, kManyPieces, joins) &&
         CompressGraphics(page, zqCompressBlend);
}

bool zqCompressGraphics::CompressLocals(zqCSO* page) {
  const auto joins = [](zqCSO& a, zqCSO& b, zqRect row) {
    row.Enclose(b.m_visRect);
    return RectsOverlap(a.m_visRect, b.m_visRect) && row.Width() <= zqUnitsPerInch &&
           row.Height() <= zqUnitsPerInch;
  };
  return CompressRows(zqCollect(*page, zqTypeGraphic), zqCompressLocal, kManyPieces, joins) &&
         CompressGraphics(page, zqCompressLocal);
}

zqExpandGraphics::zqExpandGraphics(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_process = zqProcessEachLayer;
  m_changes[zqModifyDeleted] = zqTypeCompressed;
}

// --- Images

zqCompressImages::zqCompressImages(uint32_t onMask, uint32_t exceptMask)
    : zqRemoveGraphics(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeImage;
}

bool zqCompressImages::Process(zqCSO* page) {
  zqObjBag_It<zqCSO> images(*page, zqTypeImage, zqTypeArtifact);
  zqObjList<zqCSO> strips;
  zqRect rect;
  zqComplex area;
  zqDirection direction = zqDirNone;
  while (GetImagesRect(images, rect, area, strips, direction, false)) {
    if (strips.Count() > 1) new zqImage(strips, direction);  // it takes their place in the tree
  }
  return true;
}

zqExpandImages::zqExpandImages(uint32_t onMask, uint32_t exceptMask) : zqKS(onMask, exceptMask) {
  m_changes[zqModifyDeleted] = zqTypeImage;
}

bool zqExpandImages::Process(zqCSO* page) {
  // All layers at once, and wherever it lies: by now an image may stand in a container of another layer.
  for (zqCSO* object : zqCollectAll(*page, zqTypeImage)) {
    auto* const image = static_cast<zqImage*>(object);
    if (image->m_pieces != nullptr && !(image->Uncompress() && zqCSO::Delete(image, true))) return false;
  }
  return true;
}
