#include "ks/cleanup/artifacts/hidden_graphics.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/sub_grid.h"
#include "ks/cleanup/artifacts/page_artifacts.h"
#include "ks/common/geometry.h"
#include "ks/common/object_kinds.h"
#include "ks/common/tree_tools.h"
#include "model/clip.h"
#include "model/compressed.h"
#include "model/graphic.h"
#include "model/image.h"
#include "model/text_run.h"

namespace {

constexpr uint8_t kPaperWhite = 255;

/// The blanks of recognised text have no place, and yet they part its words.
bool IsRecognised(const zqCSO& object) {
  return object.IsOfType(zqTypeTextRun) && static_cast<const zqTextRun&>(object).m_recognised;
}

bool IsInArtifact(const zqCSO* object) { return object->GetMy(zqTypeArtifact) != nullptr; }

bool IsQuarterTurns(float angle) { return std::abs(std::sin(2 * angle)) < 0.001f; }

/// What the curve of a round corner cuts off from the box. `bend` holds the curve's two ends with its control
/// points between them, which stand on the way to the corner.
void CutCorner(const std::array<zqPoint, 4>& bend, const zqPoint& corner, zqComplex& box) {
  constexpr int kPieces = 8;
  zqPoint from = bend[0];
  for (int i = 1; i <= kPieces; ++i) {
    const double t = static_cast<double>(i) / kPieces, u = 1 - t;
    const auto at = [&](int32_t zqPoint::*axis) {
      return zqClampCoord(std::round(u * u * u * bend[0].*axis + 3 * t * u * u * bend[1].*axis +
                                     3 * t * t * u * bend[2].*axis + t * t * t * bend[3].*axis));
    };
    const zqPoint to(at(&zqPoint::y), at(&zqPoint::x));
    zqRect piece;
    for (const zqPoint& point : {from, to, zqPoint(corner.y, from.x), zqPoint(corner.y, to.x)})
      piece.Enclose(point);
    box -= piece;
    from = to;
  }
}

/// What a filled box with four round corners paints; nothing for any other path. A dot, which has no sides,
/// is part of a drawing.
zqComplex InsideRoundBox(const std::vector<int32_t>& path) {
  const std::vector<zqPathOperation> operations = zqOperationsOf(path);
  zqRect box;
  for (const zqPathOperation& one : operations) {
    if (one.code != zqPathClose) box.Enclose(one.End());
  }
  const auto isOnSide = [&](const zqPoint& a, const zqPoint& b) {
    return (a.x == b.x && (a.x == box.left || a.x == box.right - 1)) ||
           (a.y == b.y && (a.y == box.top || a.y == box.bottom - 1));
  };
  const auto isBetween = [](const zqPoint& point, const zqPoint& a, const zqPoint& b) {
    zqRect way;
    way.Enclose(a);
    way.Enclose(b);
    return way.IsPointIn(point);
  };
  zqComplex inside;
  inside.Set(box);
  std::vector<zqPoint> corners;
  bool hasSide = false;
  zqPoint pen;
  for (const zqPathOperation& one : operations) {
    if ((one.code == zqPathMove) != (&one == &operations.front())) return {};
    if (one.code == zqPathClose) continue;
    const zqPoint end = one.End();
    if (one.code == zqPathCurve) {
      const zqPoint ahead(pen.y, end.x), below(end.y, pen.x);
      const zqPoint corner =
          isOnSide(pen, ahead) && isOnSide(ahead, end) && isBetween(one.Point(0), pen, ahead) ? ahead : below;
      if (!isOnSide(pen, corner) || !isOnSide(corner, end) || !isBetween(one.Point(0), pen, corner) ||
          !isBetween(one.Point(1), corner, end) || std::ranges::count(corners, corner) > 0)
        return {};
      corners.push_back(corner);
      CutCorner({pen, one.Point(0), one.Point(1), end}, corner, inside);
    } else if (one.code != zqPathMove && (one.code != zqPathLine || !isOnSide(pen, end))) {
      return {};
    }
    hasSide |= one.code == zqPathLine && pen != end;
    pen = end;
  }
  return hasSide && corners.size() == 4 && isOnSide(pen, operations.front().End()) ? inside : zqComplex();
}

bool AllPaintTheirOutlines(const zqObjList<zqCSO>& parts);

/// Whether no pattern, dash or clip leaves holes in a path.
bool IsSolid(const zqCSO& cover) {
  const auto* const clip = zqClipOf(cover);
  return cover.IsCoveringObject() && (clip == nullptr || clip->exact) && cover.IsOfType(zqAnyPath) &&
         !cover.m_fillColor.IsPattern() && !cover.m_strokeColor.IsPattern() &&
         (!static_cast<const zqGraphic&>(cover).m_stroked ||
          static_cast<const zqGraphic&>(cover).m_dashStyle == zqLineSolid);
}

/// Outlines err on the large side, which is safe for asking what overlaps. But what they cover is deleted, so
/// only objects count that leave no hole, gap or corner of theirs unpainted.
bool PaintsItsOutline(const zqCSO& cover) {
  if (cover.IsOfType(zqTypeCompressed))
    return AllPaintTheirOutlines(static_cast<const zqCmprCSO&>(cover).m_members);
  const auto* const clip = zqClipOf(cover);
  if (!cover.IsCoveringObject() || (clip != nullptr && !clip->exact)) return false;
  if (cover.IsOfType(zqTypeImage)) {
    const auto& image = static_cast<const zqImage&>(cover);
    if (image.m_pieces != nullptr) return AllPaintTheirOutlines(*image.m_pieces);
    return !image.m_shading && IsQuarterTurns(image.m_rotation) && IsQuarterTurns(image.m_skew);
  }
  return IsSolid(cover) && zqHasExactOutline(static_cast<const zqGraphic&>(cover).m_data);
}

/// Adds what an object hides for certain.
void AddHidden(const zqCSO& cover, zqOutline& hidden) {
  if (PaintsItsOutline(cover)) {
    hidden += cover.VisOutline();
  } else if (cover.IsOfType(zqTypeCompressed)) {
    const auto& parts = static_cast<const zqCmprCSO&>(cover).m_members;
    for (auto it = parts.initIterator(); const zqCSO* part = it++;) AddHidden(*part, hidden);
  } else if (IsSolid(cover) && static_cast<const zqGraphic&>(cover).m_filled) {
    zqComplex inside = InsideRoundBox(static_cast<const zqGraphic&>(cover).m_data);
    inside &= cover.VisOutline().GetComplex();  // as far as its clip lets it through
    hidden += inside;
  }
}

bool AllPaintTheirOutlines(const zqObjList<zqCSO>& parts) {
  for (auto it = parts.initIterator(); const zqCSO* part = it++;) {
    if (!PaintsItsOutline(*part)) return false;
  }
  return true;
}

/// What may hide an object.
std::vector<zqCSO*> CoversOf(const zqCSO& object) {
  // Of a picture made of many strokes, some may be painted on what hides the others.
  if (object.IsOfType(zqTypeImage) && static_cast<const zqImage&>(object).m_pieces != nullptr) return {};
  std::vector<zqCSO*> covers = zqPartners(object, zqUpperPartners, true);
  // Another layer can be switched off.
  std::erase_if(covers,
                [&](const zqCSO* cover) { return cover->m_ocId != 0 && cover->m_ocId != object.m_ocId; });
  return covers;
}

/// Whether a text lies under a picture that is too large to be there for its sake. What hides or replaces
/// words is a box, or fits them.
bool LiesUnderPicture(const zqCSO& text) {
  constexpr int32_t kHigh = 2;  // lines
  return text.IsOfType(zqTypeTextRun) && std::ranges::any_of(CoversOf(text), [&](const zqCSO* cover) {
           return cover->IsOfType(zqAnyPicture) &&
                  ShorterSide(cover->m_visRect) > kHigh * EmOf(static_cast<const zqTextRun&>(text));
         });
}

/// A picture ends where a bar over its edge begins: what stands on the bar is no part of it. One picture over
/// another makes one of both.
void CutToWhatIsSeen(zqCSO& picture, const zqRect& sheet) {
  if (!picture.IsOfType(zqAnyPicture)) return;
  zqRect whole = picture.m_visRect;
  whole.ClipTo(sheet);
  zqComplex seen;
  seen.Set(whole);
  for (const zqCSO* cover : CoversOf(picture)) {
    // What lies within the picture leaves its edges.
    if (cover->IsOfType(zqAnyPath) && !whole.Contains(cover->m_visRect, 100) && PaintsItsOutline(*cover))
      seen -= cover->VisOutline().GetComplex();
  }
  const zqRect place = seen.BoundRect();
  if (!place.IsValid() || place == whole) return;
  picture.SetRect(place, zqPathVisible);
  picture.SetOutline(picture.VisOutline().GetComplex().Inside(place), zqPathVisible);
}

/// Whether a shape only stands beside another one, as the cells of a table do that are painted one by one,
/// and they have no more than the rounding of their edges in common. One too flat for text is a line that
/// parts them, and a line down its side makes a box of it.
bool StandsBeside(const zqCSO& shape, const zqCSO& other) {
  constexpr int32_t kRounding = 2, kFlattest = 40;  // units
  const auto meet = [](const zqSegm& a, const zqSegm& b) {
    return std::min(a.end, b.end) - std::max(a.start, b.start) <= kRounding && !segm::Covers(a, b) &&
           !segm::Covers(b, a);
  };
  const zqRect &own = shape.m_visRect, &its = other.m_visRect;
  return ShorterSide(own) >= kFlattest &&
         (meet(own.YProj(), its.YProj()) ||
          (meet(own.XProj(), its.XProj()) && !other.IsOfType(zqTypeVerticalLine)));
}

}  // namespace

// --- Invisible

zqRmvInvGraphics::zqRmvInvGraphics(uint32_t onMask, uint32_t exceptMask)
    : zqRemoveGraphics(onMask, exceptMask) {
  m_process = zqProcessOnce;
}

bool zqRmvInvGraphics::Process(zqCSO* page) {
  const bool retain = IsSet("Retain Invisible Graphics");
  // Else the drawings went when they got their partners.
  const uint32_t types = retain || GetZOrderMode() == zqZOrderByGrid ? kPainted : zqTypeTextRun;
  zqArtifact* artifact = nullptr;
  for (zqCSO* object : zqCollect(*page, types, zqTypeArtifact)) {
    if (object->IsVisible() && (object->m_visRect.IsValid() || IsRecognised(*object))) continue;
    if (!RemoveKidFromPage(retain, artifact, page, object)) return false;
  }
  if (artifact != nullptr) artifact->CalculateRect(false);
  return true;
}

// --- White

zqRmvWhiteGraphics::zqRmvWhiteGraphics(uint32_t onMask, uint32_t exceptMask)
    : zqRemoveGraphics(onMask, exceptMask) {
  SetProcessingOption(zqNotWithoutGraphics);
}

bool zqRmvWhiteGraphics::Process(zqCSO* page) {
  const bool retain = IsSet("Retain White Bkgd Graphics");
  zqArtifact* artifact = nullptr;
  const bool good = zqHasPartners(GetZOrderMode(), RecognitionMode())
                        ? RemoveByPartners(*page, retain, artifact)
                        : RemoveByGrid(*page, retain, artifact);
  if (artifact != nullptr) artifact->CalculateRect(false);
  return good;
}

bool zqRmvWhiteGraphics::RemoveByPartners(zqCSO& page, bool retain, zqArtifact*& artifact) {
  for (zqCSO* object : zqCollect(page, kPainted, zqTypeArtifact)) {
    if (!object->IsWhite(kPaperWhite, false)) continue;
    std::vector<zqCSO*> under = zqPartners(*object, zqLowerPartners);
    // What a shape hides would be seen again without it.
    const bool coversNothing = under.empty();
    std::erase_if(under, [&](zqCSO* other) {
      zqOutline ofText;
      return StandsBeside(*object, *other) || GetEffectiveOutline(other, ofText) == nullptr;
    });
    // A white shape on a background is part of that. White text on it can be read.
    const bool stays = object->IsOfType(zqTypeTextRun)
                           ? !under.empty()
                           : !std::all_of(under.begin(), under.end(), IsInArtifact);
    if (!stays && !RemoveKidFromPage(retain || !coversNothing, artifact, &page, object)) return false;
  }
  return true;
}

bool zqRmvWhiteGraphics::RemoveByGrid(zqCSO& page, bool retain, zqArtifact*& artifact) {
  zqSubGrid* const painted = FindGrid(&page, zqGridOutline, 0);
  if (painted == nullptr) return false;
  uint32_t count = 0;
  for (zqCSO* object : zqCollect(page, kPainted)) {
    if (IsCancelled(++count)) return true;
    zqOutline ofText;
    const zqOutline* outline = GetEffectiveOutline(object, ofText);
    if (outline == nullptr) outline = &object->VisOutline();  // a hyphen or a dot
    if (!object->IsWhite(kPaperWhite, false) || IsInArtifact(object) ||
        painted->CheckOutlineOverlap(*outline)) {
      painted->AddOutline(*outline);
    } else if (!RemoveKidFromPage(retain, artifact, &page, object)) {
      return false;
    }
  }
  return true;
}

// --- Covered

zqRmvCoveredGraphics::zqRmvCoveredGraphics(uint32_t onMask, uint32_t exceptMask)
    : zqRemoveGraphics(onMask, exceptMask) {
  SetProcessingOption(zqNotWithoutGraphics);
}

bool zqRmvCoveredGraphics::Process(zqCSO* page) {
  const bool retain = IsSet("Retain Covered Graphics");
  zqArtifact* artifact = nullptr;
  if (GetZOrderMode() == zqZOrderByGrid) {
    if (!RemoveByGrid(*page, retain, artifact)) return false;
  } else {
    std::vector<zqCSO*> covered;
    for (zqCSO* object : zqCollect(*page, kPainted, zqTypeArtifact)) {
      if (IsCoveredByPartners(*object)) {
        covered.push_back(object);
      } else {
        CutToWhatIsSeen(*object, page->m_visRect);
      }
    }
    const auto partlySeen = LinesPartlySeen(*page, covered);
    for (zqCSO* object : covered) {
      const bool isRead = partlySeen.contains(object) && LiesUnderPicture(*object);
      if (!isRead && !RemoveKidFromPage(retain, artifact, page, object)) return false;
    }
  }
  if (artifact != nullptr) artifact->CalculateRect(false);
  return true;
}

bool zqRmvCoveredGraphics::IsCoveredByPartners(zqCSO& object) {
  const std::vector<zqCSO*> covers = CoversOf(object);
  zqOutline ofText;
  const zqOutline* const outline = covers.empty() ? nullptr : GetEffectiveOutline(&object, ofText);
  if (outline == nullptr || outline->IsEmpty()) return false;

  // A background lies under thousands of objects, whose union is costly.
  uint64_t area = 0;
  for (const zqCSO* cover : covers) area += cover->VisOutline().Area();
  if (area < outline->Area()) return false;
  zqOutline covered;
  for (const zqCSO* cover : covers) AddHidden(*cover, covered);
  return covered.Contains(*outline, 100);
}

bool zqRmvCoveredGraphics::RemoveByGrid(zqCSO& page, bool retain, zqArtifact*& artifact) {
  zqSubGrid* const covered = FindGrid(&page, zqGridOutline, 0);
  if (covered == nullptr) return false;
  const std::vector<zqCSO*> objects = zqCollect(page, kPainted, zqTypeArtifact);
  uint32_t count = 0;
  for (auto at = objects.rbegin(); at != objects.rend(); ++at) {
    if (IsCancelled(++count)) return true;
    zqOutline ofText;
    const zqOutline* const outline = GetEffectiveOutline(*at, ofText);
    if (outline != nullptr && covered->CheckOutlineCoverage(*outline)) {
      if (!RemoveKidFromPage(retain, artifact, &page, *at)) return false;
    } else if (PaintsItsOutline(**at)) {
      covered->AddOutline((*at)->VisOutline());
    }
  }
  return true;
}
