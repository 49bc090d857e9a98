// Orientation, writing mode, glyph classes, and the edges of an object as its text sees them.

#include <utility>
#include <vector>

#include "model/cso.h"
#include "model/obj_iter.h"

namespace {

/// Folds the values of an object's kids into its own, where the kids may have to ask theirs first. known
/// tells the value of a kid that need not ask; join takes a kid's value in and answers whether the others
/// still matter; keep stores what came out.
template <class T, class Known, class Join, class Keep>
T Fold(zqCSO& root, T start, Known known, Join join, Keep keep) {
  // An object whose kids are still being asked: the kid whose turn it is, and what the kids before
  // it have come to.
  struct Frame {
    zqCSO* object;
    zqCSO* kid;
    T value;
  };
  // A stack of its own instead of recursion, so a deep tree costs heap and not call stack.
  std::vector<Frame> open{{&root, root.FirstKid(), start}};
  for (;;) {
    Frame& frame = open.back();
    T value{};
    if (frame.kid == nullptr) {
      value = frame.value;
      // Runs once the kids are done, so objects are stored from the bottom up. If keep changes the
      // value, the changed one is what the object above joins.
      keep(*frame.object, value);
      open.pop_back();
      if (open.empty()) return value;
    } else if (!known(*frame.kid, value)) {
      // push_back may move the frames and leave the reference dangling, so the kid is read out
      // first and the frame is not touched again.
      zqCSO* kid = frame.kid;
      open.push_back({kid, kid->FirstKid(), start});
      continue;
    }
    // Fetched anew because a finished object has just been popped. Either way the value now
    // belongs to the kid that this frame points at.
    Frame& parent = open.back();
    // When join has seen enough, the remaining kids are skipped, and nothing is stored in them or
    // below them.
    parent.kid = join(parent.value, value) ? parent.kid->Next() : nullptr;
  }
}

/// The one value that all kids share, or mixed; kids without a value do not count.
template <class T>
bool JoinEqual(T& all, T one, T unknown, T mixed) {
  // With CW, unknown, CW the result is CW; with CW, then upright, it is mixed and the search ends.
  if (one == unknown) return true;
  if (all == unknown) {
    all = one;
  } else if (one != all) {
    all = mixed;
    return false;
  }
  return true;
}

bool IsLevelMode(zqWritingMode mode) {
  return mode == zqWriteLrTb || mode == zqWriteRlTb || mode == zqWriteHorz;
}

/// Text that runs both ways on its lines is open so far, and still one text.
bool JoinModes(zqWritingMode& all, zqWritingMode one) {
  // LrTb with RlTb becomes Horz, and Horz with either stays Horz. Horz with TbRl fails this test
  // and becomes mixed below.
  if (all != one && IsLevelMode(all) && IsLevelMode(one)) {
    all = zqWriteHorz;
    return true;
  }
  return JoinEqual(all, one, zqWriteUnknown, zqWriteMixed);
}

/// Text from the left and from the right goes by most of its words. Numbers and signs are none: they stand in
/// text of either kind.
zqWritingMode ModeOfMostWords(zqCSO& text) {
  constexpr uint32_t kFromLeft = zqGlyphLetter | zqGlyphsFarEast | zqGlyphIndic | zqGlyphEthiopic;
  int64_t fromLeft = 0, fromRight = 0;
  zqObjBag_It<zqCSO> runs(text, zqTypeTextRun);
  while (zqCSO* run = runs++) {
    zqTmpStr<wchar_t> letters;
    run->GetUnicodeString(letters);
    // A run with glyphs of both kinds counts on both sides, with its full length each time.
    if (run->HasGlyphType(zqGlyphRightToLeft)) fromRight += letters.length();
    if (run->HasGlyphType(kFromLeft)) fromLeft += letters.length();
  }
  // Without any such letters the mode stays open as Horz. A tie goes to the left: 10 against 10
  // gives LrTb.
  return fromLeft + fromRight == 0 ? zqWriteHorz : fromRight > fromLeft ? zqWriteRlTb : zqWriteLrTb;
}

// Two rings of four, where each step is a quarter turn. The order must be that of zqWritingMode,
// because the index is computed from the mode's number.
constexpr zqWritingMode kTurned[] = {zqWriteLrTb, zqWriteBtLr, zqWriteRlBt, zqWriteTbRl,
                                     zqWriteRlTb, zqWriteTbLr, zqWriteLrBt, zqWriteBtRl};

/// The size of the object's page, from which mirrored coordinates are counted.
void PageExtent(const zqCSO& object, int32_t& width, int32_t& height) {
  const zqCSO* page = object.IsOfType(zqTypePage) ? &object : object.GetMy(zqTypePage);
  // Without a page both sizes are 0, and a mirrored coordinate is then simply the negated one.
  width = page != nullptr ? page->m_visRect.Width() : 0;
  height = page != nullptr ? page->m_visRect.Height() : 0;
}

}  // namespace

// An object without text would be searched for its direction whenever one of its edges is asked for, so what
// was not found is remembered until text can have come. Where layers are switched on and off, that says
// nothing.

bool zqCSO::MayGiveDirection() const {
  // Placed asks this to decide whether a move counts as an addition. An object with kids gives no
  // direction only if all three searches are known to have failed.
  return IsOfType(zqTypeTextRun) || m_orientation[0] != zqOrientUnknown ||
         m_orientation[1] != zqOrientUnknown || m_writingMode != zqWriteUnknown ||
         (m_kids.Head() != nullptr &&
          !(IsKnownToLack(kExact) && IsKnownToLack(kNearest) && IsKnownToLack(kMode)));
}

zqOrientation zqCSO::Orientation(bool nearest) {
  // The flag is also the index into m_orientation: 0 holds the exact value, 1 the nearest.
  const DirectionOf what = nearest ? kNearest : kExact;
  if (m_orientation[nearest] != zqOrientUnknown || IsKnownToLack(what)) return m_orientation[nearest];
  bool layers = false;
  return Fold(
      *this, zqOrientUnknown,
      [=](zqCSO& kid, zqOrientation& value) {
        // A leaf is asked directly and its answer is final, even if unknown, so Fold never opens a
        // leaf. Other kids count as known if they hold a value or are noted to lack one.
        value = kid.IsOfType(zqAnyLeaf) ? kid.Orientation(nearest) : kid.m_orientation[nearest];
        return kid.IsOfType(zqAnyLeaf) || value != zqOrientUnknown || kid.IsKnownToLack(what);
      },
      [](zqOrientation& all, zqOrientation one) {
        return JoinEqual(all, one, zqOrientUnknown, zqOrientMixed);
      },
      [=, &layers](zqCSO& object, zqOrientation value) {
        object.m_orientation[nearest] = value;
        // Once set, the flag holds for whatever is finished later, above all for the objects
        // higher up. A note left out costs no more than another search.
        layers |= object.CheckOptionalContent(true);
        if (value == zqOrientUnknown && !layers) object.NoteLack(what);
      });
}

void zqCSO::SetOrientation(zqOrientation orientation, bool nearest) {
  // Setting unknown, or the same value again, brings nothing that an earlier search could have
  // missed, so it does not count.
  if (orientation != zqOrientUnknown && orientation != m_orientation[nearest]) ++m_additions;
  m_orientation[nearest] = orientation;
}

const char* zqCSO::OrientStr() {
  // Indexed by the enumerator, so the order must match zqOrientation; the range test below keeps
  // other values out.
  static constexpr const char* names[] = {"0", "CCW", "180", "CW", "<other>", "<mixed>"};
  const zqOrientation orientation = Orientation(false);
  return orientation >= zqOrientUpright && orientation <= zqOrientMixed ? names[orientation] : "<unknown>";
}

zqWritingMode zqCSO::FindWritingMode() {
  if (IsKnownToLack(kMode)) return zqWriteUnknown;
  bool layers = false;
  return Fold(
      *this, zqWriteUnknown,
      [](zqCSO& kid, zqWritingMode& value) {
        value = kid.m_writingMode;
        // A kid without kids has nobody further to ask, so its missing mode is final and JoinModes
        // passes over it.
        return value != zqWriteUnknown || kid.FirstKid() == nullptr || kid.IsKnownToLack(kMode);
      },
      JoinModes,
      [&layers](zqCSO& object, zqWritingMode& value) {
        // Settled here, before the object above joins it: a paragraph with 300 letters from the
        // left and 40 from the right goes up as LrTb, not as Horz.
        if (value == zqWriteHorz) value = ModeOfMostWords(object);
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

// Gives the mode as it looks on the page after the turn. Modes without a direction, and
// orientations that are no quarter turn, leave it as it is.
zqWritingMode zqCSO::CalcEffectiveWritingMode(zqWritingMode mode, zqOrientation orientation) {
  if (!zqEdges::IsDirected(mode) || orientation < zqOrientUpright || orientation > zqOrientCW) return mode;
  // The remainder turns within the ring and the last term picks the ring: TbRl (3) turned once
  // gives (3 + 1) % 4 + 0 = 0, LrTb.
  return kTurned[(int{mode} + int{orientation}) % 4 + mode / 4 * 4];
}

zqOrientation zqCSO::CalculateOriginalOrientation(zqWritingMode mode) {
  const zqWritingMode own = WritingMode();
  const int32_t turns = mode - own;
  if (!zqEdges::IsDirected(own) || !zqEdges::IsDirected(mode) || turns < -3 || turns > 3)
    return zqOrientUnknown;
  // Adding 4 lifts a negative difference: from TbRl (3) to LrTb (0) it is -3, and (-3 + 4) % 4 =
  // 1, a single turn CCW.
  return zqOrientation((turns + 4) % 4);
}

// mode goes in as what was found so far and comes out joined with the other's, so one variable can
// be carried along a row of objects. After false it holds other or mixed.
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
    // One of the two is open, so this picks the settled one. Horz with RlTb gives RlTb; Horz with
    // Vert gives mixed, because Vert is not of that axis.
    const zqWritingMode settled = mode == open ? theirs : mode;
    mode = settled == a || settled == b ? settled : zqWriteMixed;
    return mode != zqWriteMixed;
  };
  if ((theirs == zqWriteHorz) != (mode == zqWriteHorz)) return settle(zqWriteHorz, zqWriteLrTb, zqWriteRlTb);
  if ((theirs == zqWriteVert) != (mode == zqWriteVert)) return settle(zqWriteVert, zqWriteTbRl, zqWriteTbLr);
  // LrTb gives way to any settled mode, even a vertical one: with TbRl it yields TbRl and true,
  // while RlTb with TbRl yields mixed and false.
  if (theirs == zqWriteLrTb) return true;
  mode = mode == zqWriteLrTb ? theirs : zqWriteMixed;
  return mode != zqWriteMixed;
}

uint32_t zqCSO::FindGlyphTypes(bool recalc) {
  if (IsOfType(zqAnyLeaf)) return 0;
  // Zero doubles as not yet known, so an object that has no glyph types is searched anew at each
  // call.
  if (!recalc && m_glyphTypes != 0) return m_glyphTypes;
  return Fold(
      *this, 0u,
      [recalc](zqCSO& kid, uint32_t& value) {
        // With recalc the stored values of containers are ignored, and the whole tree below is
        // opened again.
        if (!kid.IsOfType(zqAnyLeaf) && (recalc || kid.m_glyphTypes == 0)) return false;
        // Among the leaves only text runs contribute; the others count as 0.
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

namespace {
using Side = int32_t zqRect::*;
// Pointers to members let a row of the table name the fields it means. Rows follow the order of
// the modes; in a row the first pair lies across the lines, the second along them.
constexpr Side kTop = &zqRect::top, kBottom = &zqRect::bottom, kLeft = &zqRect::left, kRight = &zqRect::right;
}  // namespace

// Each side: which one, whether it lies along x, whether it is mirrored.
const zqEdges::Sides zqEdges::kSides[] = {
    {{kTop, false, false}, {kBottom, false, false}, {kLeft, true, false}, {kRight, true, false}},
    {{kLeft, true, false}, {kRight, true, false}, {kBottom, false, true}, {kTop, false, true}},
    {{kBottom, false, true}, {kTop, false, true}, {kRight, true, true}, {kLeft, true, true}},
    {{kRight, true, true}, {kLeft, true, true}, {kTop, false, false}, {kBottom, false, false}},
    {{kTop, false, false}, {kBottom, false, false}, {kRight, true, true}, {kLeft, true, true}},
    {{kLeft, true, false}, {kRight, true, false}, {kTop, false, false}, {kBottom, false, false}},
    {{kBottom, false, true}, {kTop, false, true}, {kLeft, true, false}, {kRight, true, false}},
    {{kRight, true, true}, {kLeft, true, true}, {kBottom, false, true}, {kTop, false, true}},
};

zqEdges zqCSO::MirroredEdges(zqWritingMode mode) const {
  // The page size goes along because mirrored sides are counted from the far edge of the page.
  int32_t width = 0, height = 0;
  PageExtent(*this, width, height);
  return {mode, true, width, height};
}

// Here and in the methods that follow, a null rect stands for the object's own m_visRect.
int32_t zqCSO::Before(const zqRect* rect, bool mirror) {
  return Edges(mirror).Before(rect ? *rect : m_visRect);
}
int32_t zqCSO::After(const zqRect* rect, bool mirror) {
  return Edges(mirror).After(rect ? *rect : m_visRect);
}
int32_t zqCSO::Start(const zqRect* rect, bool mirror) {
  return Edges(mirror).Start(rect ? *rect : m_visRect);
}
int32_t zqCSO::End(const zqRect* rect, bool mirror) { return Edges(mirror).End(rect ? *rect : m_visRect); }
int32_t zqCSO::Middle(const zqRect* rect, bool mirror) {
  return Edges(mirror).Middle(rect ? *rect : m_visRect);
}
int32_t zqCSO::Block(const zqRect* rect, bool mirror) {
  return Edges(mirror).Block(rect ? *rect : m_visRect);
}
int32_t zqCSO::Center(const zqRect* rect, bool mirror) {
  return Edges(mirror).Center(rect ? *rect : m_visRect);
}
int32_t zqCSO::Inline(const zqRect* rect, bool mirror) {
  return Edges(mirror).Inline(rect ? *rect : m_visRect);
}
int32_t zqCSO::PosBlock(int32_t percent, const zqRect* rect, bool mirror) {
  return Edges(mirror).PosBlock(percent, rect ? *rect : m_visRect);
}
int32_t zqCSO::PosInline(int32_t percent, const zqRect* rect, bool mirror) {
  return Edges(mirror).PosInline(percent, rect ? *rect : m_visRect);
}
// With a null rect the setters change the object's own bounds.
void zqCSO::SetBefore(int32_t value, zqRect* rect, bool mirror) {
  Edges(mirror).SetBefore(value, rect ? *rect : m_visRect);
}
void zqCSO::SetAfter(int32_t value, zqRect* rect, bool mirror) {
  Edges(mirror).SetAfter(value, rect ? *rect : m_visRect);
}
void zqCSO::SetStart(int32_t value, zqRect* rect, bool mirror) {
  Edges(mirror).SetStart(value, rect ? *rect : m_visRect);
}
void zqCSO::SetEnd(int32_t value, zqRect* rect, bool mirror) {
  Edges(mirror).SetEnd(value, rect ? *rect : m_visRect);
}

namespace {
/// How a mode's inline and block axes lie on the page.
struct Axes {
  bool inlineIsX;
  bool inlineMirrored;
  bool blockMirrored;
};
// In the order of the modes. TbRl, the fourth, runs along y from the top, and its lines follow
// each other from the right, so only the block axis is mirrored.
constexpr Axes kAxes[] = {{true, false, false}, {false, true, false}, {true, true, true},
                          {false, false, true}, {true, true, false},  {false, false, false},
                          {true, false, true},  {false, true, true}};
}  // namespace

void zqCSO::EffectivePosition(int32_t& x, int32_t& y, zqWritingMode mode) const {
  // Without a direction the point stays as it is; the test also keeps the index inside kAxes.
  if (!zqEdges::IsDirected(mode)) return;
  const Axes& axes = kAxes[mode];
  int32_t width = 0, height = 0;
  PageExtent(*this, width, height);
  int32_t inlinePos = axes.inlineIsX ? x : y;
  int32_t blockPos = axes.inlineIsX ? y : x;
  // The subtraction is done in 64 bits and clamped, so extreme coordinates cannot overflow.
  if (axes.inlineMirrored) inlinePos = zqClampCoord(int64_t{axes.inlineIsX ? width : height} - inlinePos);
  if (axes.blockMirrored) blockPos = zqClampCoord(int64_t{axes.inlineIsX ? height : width} - blockPos);
  // On a page 600 wide, the point (500, 40) in TbRl becomes 40 along the line and 600 - 500 = 100
  // across.
  x = inlinePos;
  y = blockPos;
}

// The reverse of EffectivePosition: the arguments go in as inline and block and come out as x and
// y.
void zqCSO::ActualPosition(int32_t& inlinePos, int32_t& blockPos, zqWritingMode mode) const {
  if (!zqEdges::IsDirected(mode)) return;
  const Axes& axes = kAxes[mode];
  int32_t width = 0, height = 0;
  PageExtent(*this, width, height);
  if (axes.inlineMirrored) inlinePos = zqClampCoord(int64_t{axes.inlineIsX ? width : height} - inlinePos);
  if (axes.blockMirrored) blockPos = zqClampCoord(int64_t{axes.inlineIsX ? height : width} - blockPos);
  // Swapped last, because the mirroring above still needs to know which is which. Inline 40 and
  // block 100 in the example become 40 and 500, then x = 500 and y = 40.
  if (!axes.inlineIsX) std::swap(inlinePos, blockPos);
}
