/*
 * Turns the paths of page elements into the program's own coordinates and builds outlines of clips
 * from them. Path data is a flat list of words, an operation code followed by its coordinates; the
 * host gives the horizontal one first, whereas converted words hold y before x. GetPathData reads,
 * cleans and converts a path, and NarrowClip intersects such paths into one outline. AddClip
 * stores the result in the cache of m_window, where GetClip and ReachesThroughClip find it. The
 * latter never fills the cache, so GetClip has to see a clip first.
 */
#include <algorithm>
#include <cmath>
#include <exception>

#include "foundation/outline.h"
#include "host/support.h"
#include "model/cso.h"
#include "pdfio/fixed.h"
#include "pdfio/pdf_data.h"
#include "run/session.h"

namespace {

/// The words of the operation that begins at i; 0 when there is none, or not all of it.
size_t WordsAt(const std::vector<int32_t>& words, size_t i) {
  // The range check also protects the index into kHostPathWords. Loops over a path end on the 0,
  // be it at the end of the words or at an operation that is cut short.
  if (i >= words.size() || words[i] < kHostMoveTo || words[i] > kHostClosePath) return 0;
  const auto count = static_cast<size_t>(kHostPathWords[words[i]]);
  return count <= words.size() - i ? count : 0;
}

constexpr HostFixed kNudge = 256;  ///< 1/256 of a point.

/// Whether a point lies on the quarter of an ellipse whose tangents meet in a corner.
bool IsOnArc(const zqPoint& at, const zqPoint& corner, const zqPoint& centre) {
  constexpr double kOff = 0.05;  // of the half axes
  // Scaled so that the centre is 0 and the corner 1 on both axes, where the arc has radius 1. With
  // centre (0, 0) and corner (100, 100), the point (71, 71) gives 1.004 and is on it, while (50,
  // 50) gives 0.707 and is not. A quarter without height or width divides by zero, and the
  // comparisons then fail.
  const double down = (double(at.y) - centre.y) / (double(corner.y) - centre.y),
               aside = (double(at.x) - centre.x) / (double(corner.x) - centre.x);
  return down >= 0 && aside >= 0 && std::abs(std::hypot(down, aside) - 1) < kOff;
}

/// Makes one curve of each corner of a box with round ones. Browsers draw it in up to sixteen pieces, and a
/// path of so many is too long to be followed. A circle, which has no sides, is a drawing.
void JoinCorners(std::vector<int32_t>& words) {
  constexpr size_t kCurve = 7, kMostPieces = 16, kMoveAndClose = 4, kSide = 3;
  // A box in its shortest form: four sides, four curves, a move and a close, 44 words. Anything up
  // to that needs no joining, and above 464, with sixteen pieces at each corner, it cannot be such
  // a box.
  constexpr size_t kBox = 4 * (kSide + kCurve) + kMoveAndClose;
  constexpr double kControl = 0.5523;  // how far towards the corner the control points stand
  if (words.size() <= kBox || words.size() > kBox + 4 * (kMostPieces - 1) * kCurve) return;
  // The point whose two words end just before word i. It expects converted words, y first, so this
  // must run after TransformData has converted the path.
  const auto pointBefore = [&](size_t i) { return zqPoint(words[i - 2], words[i - 1]); };
  const auto isCurve = [&](size_t i) { return WordsAt(words, i) == kCurve && words[i] == kHostCurveTo; };
  // Widened to 64 bits, because the difference of two coordinates may not fit in 32.
  const auto gap = [](int32_t a, int32_t b) { return std::abs(int64_t{a} - b); };
  std::vector<int32_t> joined;
  zqPoint pen;
  bool hasSide = false;
  for (size_t i = 0, n; (n = WordsAt(words, i)) != 0; i += n) {
    hasSide |= words[i] == kHostLineTo;
    const zqPoint out = isCurve(i) ? pointBefore(i + 3) : pen;
    // The first control point shows whether the curve sets out horizontally. That decides which of
    // the two possible corners its tangents meet in.
    const bool level = gap(out.y, pen.y) < gap(out.x, pen.x);
    zqPoint corner;
    // Tries ever longer runs of curves and remembers the longest that forms a quarter. A failed
    // try does not end the search: half a corner does not yet arrive at a right angle to its
    // start, but the whole one does.
    for (size_t end = i + n; isCurve(i) && isCurve(end);) {
      end += kCurve;
      const zqPoint to = pointBefore(end), in = pointBefore(end - 2), ahead(pen.y, to.x), below(to.y, pen.x);
      // The last piece has to arrive at a right angle to the start, give or take one unit.
      bool isArc = (level ? gap(in.x, to.x) : gap(in.y, to.y)) <= 1;
      for (size_t joint = i + kCurve; isArc && joint < end; joint += kCurve)
        isArc = IsOnArc(pointBefore(joint), level ? ahead : below, level ? below : ahead);
      if (isArc) n = end - i, corner = level ? ahead : below;
    }
    if (n > kCurve) {
      const zqPoint to = pointBefore(i + n);
      const auto towards = [](int32_t from, int32_t to) {
        // For a pen at 0 and a corner at 100 the control point lands on 55.
        return from + static_cast<int32_t>(std::lround(kControl * (double(to) - from)));
      };
      joined.insert(joined.end(), {kHostCurveTo, towards(pen.y, corner.y), towards(pen.x, corner.x),
                                   towards(to.y, corner.y), towards(to.x, corner.x), to.y, to.x});
    } else {
      joined.insert(joined.end(), &words[i], &words[i] + n);
    }
    // Still longer than a plain box, so it is some other shape; words has not been changed yet.
    if (joined.size() > kBox) return;
    // A close path is a single word without a point, so the pen stays where it was.
    if (n > 1) pen = pointBefore(i + n);
  }
  if (hasSide) words = std::move(joined);
}

HostBool Collect(HostElem element, void* data) {
  static_cast<std::vector<HostElem>*>(data)->push_back(element);
  return 1;
}

}  // namespace

std::vector<int32_t> zqPDFData::ReadPath(HostElem path) {
  // An image stands for the unit square, which the matrix of the element later stretches to its
  // place on the page.
  if (HostElemGetType(path) == kHostElemImage) return {kHostRectangle, 0, 0, kHostFixedOne, kHostFixedOne};
  // The first call, without a buffer, asks for the size in bytes; a negative answer is taken as an
  // empty path.
  std::vector<int32_t> words(static_cast<size_t>(std::max(HostPathElemGetData(path, nullptr, 0), 0)) / 4);
  if (!words.empty()) HostPathElemGetData(path, words.data(), static_cast<int32_t>(words.size() * 4));
  return words;
}

// Returns false when reading throws, and then leaves words and empty as they were. Otherwise the
// element itself may change as well, since TransformData is told to write the cleaned path back.
bool zqPDFData::GetPathData(HostElem path, std::vector<int32_t>& words, bool& empty) {
  try {
    words = ReadPath(path);
  } catch (const std::exception&) {
    return false;
  }
  TransformData(path, words, empty, true);
  return true;
}

// Works in place: first it closes the gaps left by useless moves, then it overwrites host points
// with converted ones. The flag empty stays true when nothing but moves and closes is found, so a
// path may be empty although words is not.
void zqPDFData::TransformData(HostElem path, std::vector<int32_t>& words, bool& empty, bool writeBack) {
  empty = true;
  size_t kept = 0, i = 0;
  bool dropped = false;
  for (size_t n; (n = WordsAt(words, i)) != 0; i += n) {
    const int32_t code = words[i];
    if (code == kHostMoveTo) {
      // The move before a lone close path stays: without it that would draw from wherever the path was.
      const size_t next = WordsAt(words, i + n);
      // A move followed by another move, a rectangle or nothing draws nothing. Of move, move, line
      // only the last two operations stay, 6 words instead of 9.
      if (next == 0 || words[i + n] == kHostMoveTo || words[i + n] == kHostRectangle) {
        dropped = true;
        continue;
      }
    } else if (code != kHostClosePath) {
      empty = false;
    }
    if (kept != i)
      std::copy_n(words.begin() + static_cast<ptrdiff_t>(i), n, words.begin() + static_cast<ptrdiff_t>(kept));
    kept += n;
  }
  // False when the loop stopped at an operation it could not read. The rest is then cut off in
  // words, but the element keeps its full data.
  const bool sound = i == words.size();
  words.resize(kept);
  if (words.empty()) return;
  // Has to happen before the conversion below, while the words are still in the host's
  // coordinates.
  if (dropped && writeBack && sound) {
    HostPathElemSetData(path, words.data(), static_cast<int32_t>(words.size() * 4));
  }

  HostMatrix matrix{};
  HostElemGetMatrix(path, &matrix);
  const bool identity = matrix.a == kHostFixedOne && matrix.b == 0 && matrix.c == 0 &&
                        matrix.d == kHostFixedOne && matrix.h == 0 && matrix.v == 0;
  zqPoint current;
  for (int32_t *at = words.data(), *const end = at + words.size(); at != end;) {
    const int32_t code = *at++;
    const int32_t count = kHostPathWords[code] / 2;
    if (count == 0) continue;
    HostPoint points[3];
    for (int32_t p = 0; p < count; ++p) points[p] = {at[2 * p], at[2 * p + 1]};
    if (code == kHostRectangle) {
      // A rectangle comes as origin and size. The size is turned into the opposite corner first,
      // because a matrix with an offset would shift a size as if it were a point.
      points[1] = {Sum(points[0].h, points[1].h), Sum(points[0].v, points[1].v)};
    }
    for (int32_t p = 0; p < count && !identity; ++p) {
      const HostPoint from = points[p];
      HostMatrixTransformPoint(&points[p], &matrix, &from);
    }
    const bool curve = code >= kHostCurveTo && code <= kHostCurveToEnd;
    // Writes the points over the words they came from and moves at past them. A curve also passes
    // its starting point, which belongs to its extent but is not among its own words.
    ConvertData(points, count, at, curve ? &current : nullptr);
    current = {at[-2], at[-1]};
  }
  JoinCorners(words);
}

// Rounding can flatten a thin rectangle or curve to no width or height. The last point is then
// moved to a neighbouring value, so that the shape keeps an extent in both directions. A single
// point without a predecessor is only converted.
void zqPDFData::ConvertData(const HostPoint* points, int32_t count, int32_t*& out,
                            const zqPoint* current) const {
  zqPoint converted[3];
  for (int32_t i = 0; i < count; ++i) converted[i] = PDFtoCSC(points[i]);
  if (count + (current != nullptr) >= 2) {
    const zqPoint first = current != nullptr ? *current : converted[0];
    bool wide = false, high = false;
    for (int32_t i = 0; i < count; ++i) {
      wide = wide || converted[i].x != first.x;
      high = high || converted[i].y != first.y;
    }
    zqPoint& last = converted[count - 1];
    const HostPoint p = points[count - 1];
    const HostFixed steps = CSCtoPDF(1.0f) / kNudge;
    // Looks on both sides of the exact point in growing steps, up to one unit away, until the two
    // sides round differently. If last.x is 10, less.x 9 and more.x 10, it becomes 9; with 10 and
    // 11 it becomes 11.
    for (HostFixed k = 1; k <= steps && !(wide && high); ++k) {
      const HostFixed by = k * kNudge;
      const zqPoint less = PDFtoCSC(HostPoint{Sum(p.h, -by), Sum(p.v, -by)});
      const zqPoint more = PDFtoCSC(HostPoint{Sum(p.h, by), Sum(p.v, by)});
      if (!wide && less.x != more.x) {
        last.x = less.x != last.x ? less.x : more.x;
        wide = true;
      }
      if (!high && less.y != more.y) {
        last.y = less.y != last.y ? less.y : more.y;
        high = true;
      }
    }
  }
  for (int32_t i = 0; i < count; ++i) {
    *out++ = converted[i].y;
    *out++ = converted[i].x;
  }
}

// Intersects one more path into the outline. While first is true the outline holds no limit yet,
// so the path replaces it. Once exact has become false it stays so for the rest of the clip.
bool zqPDFData::NarrowClip(zqOutline& outline, bool& first, bool& exact, HostElem path) {
  std::vector<int32_t> words;
  bool empty = true;
  if (!GetPathData(path, words, empty)) return false;
  const bool evenOdd = (HostPathElemGetPaintOp(path) & kHostEvenOddFill) != 0;
  exact = exact && zqHasExactOutline(words);
  if (empty) {
    // A path that encloses nothing lets nothing through, and later intersections cannot bring
    // anything back.
    outline.Clear();
  } else if (first || evenOdd || exact) {
    // A later path counts only when all are exact, or it is filled by the even-odd rule: the area may come
    // out too large, but nothing that can be seen is lost.
    zqOutline shape;
    shape.CalculateFromData(static_cast<int32_t>(words.size()), words.data(), true, -1.0f, evenOdd, true, -1);
    if (first) {
      outline = std::move(shape);
    } else {
      outline &= shape;
    }
  }
  first = false;
  return true;
}

uint32_t zqPDFData::AddClip(HostClip clip) {
  // Most clips narrow one that is known already: then only what is new is followed. An element of a clip
  // belongs to that one and to those that narrow it.
  constexpr int32_t kMostNew = 16;
  const int32_t count = HostClipGetNumElems(clip);
  zqPageWindow::ClipEnd start{};
  std::vector<HostElem> added;  // the last one first
  for (int32_t i = count; i-- > 0 && count - i <= kMostNew;) {
    const HostElem element = HostClipGetElem(clip, i);
    const auto known = m_window->m_clipEnds.find(element);
    // The count must match as well: the element has to end the known clip at the same position. If
    // a clip of 3 elements is known and this one has 5, elements 4 and 3 are collected and the
    // search stops at element 2.
    if (known != m_window->m_clipEnds.end() && known->second.count == i + 1) {
      start = known->second;
      break;
    }
    const int32_t kind = HostElemGetType(element);
    // Other kinds may hold elements of their own, so the clip is read in flattened form below.
    if (kind != kHostElemPath && kind != kHostElemText) break;
    added.push_back(element);
  }

  zqOutline outline;
  bool first = true, exact = true;
  if (start.id != 0) {
    exact = m_window->CheckClipCache(start.id)->exact;
    outline = m_window->CheckClipCache(start.id)->outline;
    // A known clip made of text alone has no area to intersect with, so the next path must start
    // the outline.
    first = !start.hasPaths;
    std::reverse(added.begin(), added.end());
  } else {
    // No known beginning was found, so the partial list is dropped and every element is followed
    // from the start.
    added.clear();
    if (HostClipFlattenedEnumElems(clip, &Collect, &added) == 0) return 0;
  }
  for (const HostElem element : added) {
    if (HostElemGetType(element) != kHostElemPath) {
      // Text does not narrow the outline, which is therefore no longer an exact picture of the
      // clip.
      exact = false;
    } else if (!NarrowClip(outline, first, exact, element)) {
      return 0;
    }
  }
  const uint32_t id = m_window->AddToClipCache(clip, outline);
  if (id != 0) m_window->CheckClipCache(id)->exact = exact;
  // Registered under its last element so that a clip which continues this one can start here. An
  // empty clip has no such element.
  if (id != 0 && count > 0) m_window->m_clipEnds[HostClipGetElem(clip, count - 1)] = {id, count, !first};
  return id;
}

// Notes the clip in the object, if there is one, and tells whether it is as good as a rectangle:
// its outline fills the whole rect. An outline of 75 in a rect of 100 gives false. An element
// without a clip gives true.
bool zqPDFData::GetClip(zqCSO* object, HostElem element) {
  const HostClip clip = m_window != nullptr ? HostElemGetClip(element) : nullptr;
  uint32_t id = 0;
  if (clip != nullptr) {
    id = m_window->CheckClipCache(clip);
    if (id == 0) id = AddClip(clip);
    // The clip could not be followed; the object's clip fields are left untouched.
    if (id == 0) return true;
  }
  if (object != nullptr) {
    object->m_clip = clip;
    object->m_clipIndex = id;
  }
  const zqPageWindow::Clip* const known = id != 0 ? m_window->CheckClipCache(id) : nullptr;
  return known == nullptr || known->outline.Area() == known->rect.Area();
}

bool zqPDFData::ReachesThroughClip(HostElem element, bool frame) {
  constexpr int32_t kMost = 90;  // percent
  constexpr uint64_t kMostOfFrame = 75;
  const HostClip clip = m_window != nullptr ? HostElemGetClip(element) : nullptr;
  const uint32_t id = clip != nullptr ? m_window->CheckClipCache(clip) : 0;
  if (id == 0) return true;
  const zqRect box = BoxOf(element);
  // A copy, since the intersection with the box must not alter the cached outline.
  zqOutline left = m_window->CheckClipCache(id)->outline;
  left &= box;
  if (left.IsEmpty()) return false;
  if (frame) return 100 * left.Area() >= kMostOfFrame * box.Area();
  // Of a border that is drawn along the edge of its cell, half the thickness may be cut off.
  const zqRect seen = left.GetRect();
  // Only the longer side counts. Of a border 200 by 4, a clip that leaves 185 by 2 passes, as
  // 18500 is at least 18000, although less than half of its area remains.
  return box.Width() > box.Height() ? 100 * int64_t{seen.Width()} >= int64_t{kMost} * box.Width()
                                    : 100 * int64_t{seen.Height()} >= int64_t{kMost} * box.Height();
}
