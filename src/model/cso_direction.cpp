// Orientation, writing mode, glyph classes, and the edges of an object as its text sees them.

#include <utility>
#include <vector>

#include "model/cso.h"

namespace {

/// Folds the values of an object's kids into its own, where the kids may have to ask theirs first. known tells the
/// value of a kid that need not ask; join takes a kid's value in and answers whether the others still matter; keep
/// stores what came out.
template <class T, class Known, class Join, class Keep>
T Fold(zqCSO& root, T start, Known known, Join join, Keep keep) {
  struct Frame {
    zqCSO* object;
    zqCSO* kid;
    T value;
  };
  std::vector<Frame> open{{&root, root.FirstKid(), start}};
  for (;;) {
    Frame& frame = open.back();
    T value{};
    if (frame.kid == nullptr) {
      value = frame.value;
      keep(*frame.object, value);
      open.pop_back();
      if (open.empty()) return value;
    } else if (!known(*frame.kid, value)) {
      zqCSO* kid = frame.kid;
      open.push_back({kid, kid->FirstKid(), start});
      continue;
    }
    Frame& parent = open.back();
    parent.kid = join(parent.value, value) ? parent.kid->Next() : nullptr;
  }
}

/// The one value that all kids share, or mixed; kids without a value do not count.
template <class T>
bool JoinEqual(T& all, T one, T unknown, T mixed) {
  if (one == unknown) return true;
  if (all == unknown) {
    all = one;
  } else if (one != all) {
    all = mixed;
    return false;
  }
  return true;
}

constexpr zqWritingMode kTurned[] = {zqWriteLrTb, zqWriteBtLr, zqWriteRlBt, zqWriteTbRl,
                                     zqWriteRlTb, zqWriteTbLr, zqWriteLrBt, zqWriteBtRl};

bool IsDirected(zqWritingMode mode) { return mode >= zqWriteLrTb && mode <= zqWriteBtRl; }

/// One side of a rectangle, and whether the direction runs against its axis.
struct Side {
  int32_t zqRect::*side;
  bool mirrored;
};

enum Edge { kBefore, kAfter, kStart, kEnd };

Side SideOf(Edge edge, zqWritingMode mode) {
  if (!IsDirected(mode)) mode = zqWriteLrTb;
  constexpr Side top{&zqRect::top, false}, bottom{&zqRect::bottom, false};
  constexpr Side left{&zqRect::left, false}, right{&zqRect::right, false};
  constexpr Side topM{&zqRect::top, true}, bottomM{&zqRect::bottom, true};
  constexpr Side leftM{&zqRect::left, true}, rightM{&zqRect::right, true};
  static constexpr Side before[] = {top, left, bottomM, rightM};  // by the turn
  static constexpr Side after[] = {bottom, right, topM, leftM};
  static constexpr Side start[] = {left, bottomM, rightM, top, rightM, top, left, bottomM};
  static constexpr Side end[] = {right, topM, leftM, bottom, leftM, bottom, right, topM};
  switch (edge) {
    case kBefore: return before[mode % 4];
    case kAfter: return after[mode % 4];
    case kStart: return start[mode];
    default: return end[mode];
  }
}

/// The size of the object's page, from which mirrored coordinates are counted.
void PageExtent(const zqCSO& object, int32_t& width, int32_t& height) {
  const zqCSO* page = object.IsOfType(zqTypePage) ? &object : object.GetMy(zqTypePage);
  width = page != nullptr ? page->m_visRect.Width() : 0;
  height = page != nullptr ? page->m_visRect.Height() : 0;
}

int32_t Mirrored(const zqCSO& object, const Side& side, int32_t value) {
  int32_t width = 0, height = 0;
  PageExtent(object, width, height);
  const bool horizontal = side.side == &zqRect::left || side.side == &zqRect::right;
  return zqClampCoord(int64_t{horizontal ? width : height} - value);
}

int32_t GetEdge(zqCSO& object, Edge edge, const zqRect* rect, bool mirror) {
  const Side side = SideOf(edge, object.EffectiveWritingMode());
  const int32_t value = (rect != nullptr ? *rect : object.m_visRect).*side.side;
  return mirror && side.mirrored ? Mirrored(object, side, value) : value;
}

void SetEdge(zqCSO& object, Edge edge, int32_t value, zqRect* rect, bool mirror) {
  const Side side = SideOf(edge, object.EffectiveWritingMode());
  if (mirror && side.mirrored) value = Mirrored(object, side, value);
  zqRect& target = rect != nullptr ? *rect : object.m_visRect;
  target.*side.side = value;
}

int32_t Between(int64_t a, int64_t b) { return zqClampCoord((a + b + 1) / 2); }
int32_t Share(int64_t percent, int64_t a, int64_t b) { return zqClampCoord((percent * a + (100 - percent) * b + 50) / 100); }

}  // namespace

// An object without text would be searched for its direction whenever one of its edges is asked for, so what was not
// found is remembered until text can have come. Where layers are switched on and off, that says nothing.

bool zqCSO::MayGiveDirection() const {
  return IsOfType(zqTypeTextRun) || m_orientation[0] != zqOrientUnknown || m_orientation[1] != zqOrientUnknown ||
         m_writingMode != zqWriteUnknown ||
         (m_kids.Head() != nullptr && !(IsKnownToLack(kExact) && IsKnownToLack(kNearest) && IsKnownToLack(kMode)));
}

zqOrientation zqCSO::Orientation(bool nearest) {
  const DirectionOf what = nearest ? kNearest : kExact;
  if (m_orientation[nearest] != zqOrientUnknown || IsKnownToLack(what)) return m_orientation[nearest];
  bool layers = false;
  return Fold(
      *this, zqOrientUnknown,
      [=](zqCSO& kid, zqOrientation& value) {
        value = kid.IsOfType(zqAnyLeaf) ? kid.Orientation(nearest) : kid.m_orientation[nearest];
        return kid.IsOfType(zqAnyLeaf) || value != zqOrientUnknown || kid.IsKnownToLack(what);
      },
      [](zqOrientation& all, zqOrientation one) { return JoinEqual(all, one, zqOrientUnknown, zqOrientMixed); },
      [=, &layers](zqCSO& object, zqOrientation value) {
        object.m_orientation[nearest] = value;
        layers |= object.CheckOptionalContent(true);
        if (value == zqOrientUnknown && !layers) object.NoteLack(what);
      });
}

void zqCSO::SetOrientation(zqOrientation orientation, bool nearest) {
  if (orientation != zqOrientUnknown && orientation != m_orientation[nearest]) ++m_additions;
  m_orientation[nearest] = orientation;
}

const char* zqCSO::OrientStr() {
  static constexpr const char* names[] = {"0", "CCW", "180", "CW", "<other>", "<mixed>"};
  const zqOrientation orientation = Orientation(false);
  return orientation >= zqOrientUpright && orientation <= zqOrientMixed ? names[orientation] : "<unknown>";
}

zqWritingMode zqCSO::WritingMode() {
  if (m_writingMode != zqWriteUnknown || IsKnownToLack(kMode)) return m_writingMode;
  bool layers = false;
  return Fold(
      *this, zqWriteUnknown,
      [](zqCSO& kid, zqWritingMode& value) {
        value = kid.m_writingMode;
        return value != zqWriteUnknown || kid.FirstKid() == nullptr || kid.IsKnownToLack(kMode);
      },
      [](zqWritingMode& all, zqWritingMode one) { return JoinEqual(all, one, zqWriteUnknown, zqWriteMixed); },
      [&layers](zqCSO& object, zqWritingMode value) {
        object.m_writingMode = value;
        layers |= object.CheckOptionalContent(true);
        if (value == zqWriteUnknown && !layers) object.NoteLack(kMode);
      });
}

void zqCSO::SetWritingMode(zqWritingMode mode, bool) {
  if (mode != zqWriteUnknown && mode != m_writingMode) ++m_additions;
  m_writingMode = mode;
}

const char* zqCSO::WrModeStr() {
  static constexpr const char* names[] = {"LrTb", "BtLr", "RlBt",   "TbRl",   "RlTb",    "TbLr",
                                          "LrBt", "BtRl", "<horz>", "<vert>", "<other>", "<mixed>"};
  const zqWritingMode mode = WritingMode();
  return mode >= zqWriteLrTb && mode <= zqWriteMixed ? names[mode] : "<unknown>";
}

zqWritingMode zqCSO::CalcEffectiveWritingMode(zqWritingMode mode, zqOrientation orientation) {
  if (!IsDirected(mode) || orientation < zqOrientUpright || orientation > zqOrientCW) return mode;
  return kTurned[(int{mode} + int{orientation}) % 4 + mode / 4 * 4];
}

zqWritingMode zqCSO::EffectiveWritingMode() { return CalcEffectiveWritingMode(WritingMode(), Orientation(true)); }

zqOrientation zqCSO::CalculateOriginalOrientation(zqWritingMode mode) {
  const zqWritingMode own = WritingMode();
  const int32_t turns = mode - own;
  if (!IsDirected(own) || !IsDirected(mode) || turns < -3 || turns > 3) return zqOrientUnknown;
  return zqOrientation((turns + 4) % 4);
}

bool zqCSO::SimilarWritingModes(zqCSO& other, zqWritingMode& mode) {
  const zqWritingMode theirs = other.WritingMode();
  if (theirs == zqWriteOther || theirs == zqWriteMixed) {
    mode = theirs;
    return false;
  }
  if (theirs == zqWriteUnknown || theirs == mode) return true;
  if (mode == zqWriteUnknown) {
    mode = theirs;
    return true;
  }
  // A mode whose sense is still open takes a settled one of its axis.
  const auto settle = [&](zqWritingMode open, zqWritingMode a, zqWritingMode b) {
    const zqWritingMode settled = mode == open ? theirs : mode;
    mode = settled == a || settled == b ? settled : zqWriteMixed;
    return mode != zqWriteMixed;
  };
  if ((theirs == zqWriteHorz) != (mode == zqWriteHorz)) return settle(zqWriteHorz, zqWriteLrTb, zqWriteRlTb);
  if ((theirs == zqWriteVert) != (mode == zqWriteVert)) return settle(zqWriteVert, zqWriteTbRl, zqWriteTbLr);
  if (theirs == zqWriteLrTb) return true;
  mode = mode == zqWriteLrTb ? theirs : zqWriteMixed;
  return mode != zqWriteMixed;
}

uint32_t zqCSO::GlyphTypes(bool recalc) {
  if (IsOfType(zqTypeTextRun)) return m_glyphTypes;
  if (IsOfType(zqAnyLeaf)) return 0;
  if (!recalc && m_glyphTypes != 0) return m_glyphTypes;
  return Fold(
      *this, 0u,
      [recalc](zqCSO& kid, uint32_t& value) {
        if (!kid.IsOfType(zqAnyLeaf) && (recalc || kid.m_glyphTypes == 0)) return false;
        value = kid.IsOfType(zqAnyLeaf & ~zqTypeTextRun) ? 0 : kid.m_glyphTypes;
        return true;
      },
      [](uint32_t& all, uint32_t one) {
        all |= one;
        return true;
      },
      [](zqCSO& object, uint32_t value) { object.m_glyphTypes = value; });
}

// --- Edges

int32_t zqCSO::Before(const zqRect* rect, bool mirror) { return GetEdge(*this, kBefore, rect, mirror); }
int32_t zqCSO::After(const zqRect* rect, bool mirror) { return GetEdge(*this, kAfter, rect, mirror); }
int32_t zqCSO::Start(const zqRect* rect, bool mirror) { return GetEdge(*this, kStart, rect, mirror); }
int32_t zqCSO::End(const zqRect* rect, bool mirror) { return GetEdge(*this, kEnd, rect, mirror); }
void zqCSO::SetBefore(int32_t value, zqRect* rect, bool mirror) { SetEdge(*this, kBefore, value, rect, mirror); }
void zqCSO::SetAfter(int32_t value, zqRect* rect, bool mirror) { SetEdge(*this, kAfter, value, rect, mirror); }
void zqCSO::SetStart(int32_t value, zqRect* rect, bool mirror) { SetEdge(*this, kStart, value, rect, mirror); }
void zqCSO::SetEnd(int32_t value, zqRect* rect, bool mirror) { SetEdge(*this, kEnd, value, rect, mirror); }

int32_t zqCSO::Middle(const zqRect* rect, bool mirror) { return Between(Before(rect, mirror), After(rect, mirror)); }
int32_t zqCSO::Center(const zqRect* rect, bool mirror) { return Between(Start(rect, mirror), End(rect, mirror)); }
int32_t zqCSO::Block(const zqRect* rect, bool mirror) {
  return zqClampCoord(int64_t{After(rect, mirror)} - Before(rect, mirror));
}
int32_t zqCSO::Inline(const zqRect* rect, bool mirror) {
  return zqClampCoord(int64_t{End(rect, mirror)} - Start(rect, mirror));
}
int32_t zqCSO::PosBlock(int32_t percent, const zqRect* rect, bool mirror) {
  return Share(percent, Before(rect, mirror), After(rect, mirror));
}
int32_t zqCSO::PosInline(int32_t percent, const zqRect* rect, bool mirror) {
  return Share(percent, Start(rect, mirror), End(rect, mirror));
}

namespace {
/// How a mode's inline and block axes lie on the page.
struct Axes {
  bool inlineIsX;
  bool inlineMirrored;
  bool blockMirrored;
};
constexpr Axes kAxes[] = {{true, false, false}, {false, true, false}, {true, true, true}, {false, false, true},
                          {true, true, false},  {false, false, false}, {true, false, true}, {false, true, true}};
}  // namespace

void zqCSO::EffectivePosition(int32_t& x, int32_t& y, zqWritingMode mode) const {
  if (!IsDirected(mode)) return;
  const Axes& axes = kAxes[mode];
  int32_t width = 0, height = 0;
  PageExtent(*this, width, height);
  int32_t inlinePos = axes.inlineIsX ? x : y;
  int32_t blockPos = axes.inlineIsX ? y : x;
  if (axes.inlineMirrored) inlinePos = zqClampCoord(int64_t{axes.inlineIsX ? width : height} - inlinePos);
  if (axes.blockMirrored) blockPos = zqClampCoord(int64_t{axes.inlineIsX ? height : width} - blockPos);
  x = inlinePos;
  y = blockPos;
}

void zqCSO::ActualPosition(int32_t& inlinePos, int32_t& blockPos, zqWritingMode mode) const {
  if (!IsDirected(mode)) return;
  const Axes& axes = kAxes[mode];
  int32_t width = 0, height = 0;
  PageExtent(*this, width, height);
  if (axes.inlineMirrored) inlinePos = zqClampCoord(int64_t{axes.inlineIsX ? width : height} - inlinePos);
  if (axes.blockMirrored) blockPos = zqClampCoord(int64_t{axes.inlineIsX ? height : width} - blockPos);
  if (!axes.inlineIsX) std::swap(inlinePos, blockPos);
}
