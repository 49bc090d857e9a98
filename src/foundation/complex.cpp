/*
 * Unites, cuts, intersects and tidies areas that are held as rectangles. Small operands are worked
 * through one rectangle at a time by Unite and Subtract, which change the store through Put and
 * Take so that the sum of areas, the bounding box and the canonical flag keep step with it. Large
 * ones are intersected pair by pair, and a large difference goes through RunSweep, which gives the
 * canonical form directly. Flags note when rectangles may share cells or when tidying was put off,
 * and Update settles both. Split-off parts have to be joined, and both areas be half-open, before
 * their rectangles are combined.
 */
#include "foundation/complex.h"

#include <algorithm>

#include "foundation/complex_halfopen.h"

namespace {

bool (*g_callback)(void*) = nullptr;
void* g_userData = nullptr;

/// Asks the abort callback after every so many steps.
class Patience {
 public:
  explicit Patience(int32_t steps) : m_steps(steps), m_left(steps) {}
  bool IsOver() {
    // With 4096 steps the first 4096 calls answer false at once and the next one asks the
    // callback; then the count starts again.
    if (m_left-- > 0) return false;
    m_left = m_steps;
    return zqComplex::CheckAbort();
  }

 private:
  int32_t m_steps, m_left;
};

bool Encloses(const zqRect& outer, const zqRect& inner) {
  return outer.top <= inner.top && inner.bottom <= outer.bottom && outer.left <= inner.left &&
         inner.right <= outer.right;
}

/// Calls add with the up to four pieces of r that lie outside cut: above, below, left, right.
template <class Add>
void Remainders(const zqRect& r, const zqRect& cut, Add add) {
  // The strips above and below take the full width, the side pieces just the rows shared with cut,
  // so no two pieces overlap. With r covering rows and columns 0 to 10 and cut rows 3 to 6,
  // columns 4 to 7, the areas are 30, 40, 12 and 9, which is 100 less the 9 cut out. The two must
  // overlap, or the strips would reach beyond r.
  const int32_t top = std::max(r.top, cut.top), bottom = std::min(r.bottom, cut.bottom);
  if (r.top < cut.top) add(zqRect(r.top, cut.top, r.left, r.right));
  if (cut.bottom < r.bottom) add(zqRect(cut.bottom, r.bottom, r.left, r.right));
  if (r.left < cut.left) add(zqRect(top, bottom, r.left, cut.left));
  if (cut.right < r.right) add(zqRect(top, bottom, cut.right, r.right));
}

/// Sweeps down the page over rectangles that share no cell, keeping the runs of the current row. What comes
/// out are the longest runs, each as far down as it stays the same. Holes are left out; each lies within one
/// rectangle.
class RunSweep {
 public:
  explicit RunSweep(const zqRectStore& rects, std::vector<zqRect> holes = {})
      : m_rects(rects),
        m_ends(ByBottom({rects.begin(), rects.end()})),
        m_holes(std::move(holes)),
        m_holeEnds(ByBottom(m_holes)) {
    std::sort(m_holes.begin(), m_holes.end());
    m_result.reserve(m_ends.size());
  }

  std::vector<zqRect> Sweep() {
    auto start = m_rects.begin();
    auto hole = m_holes.begin(), holeEnd = m_holeEnds.begin();
    // The last event of all is the end of a rectangle, since holes lie within rectangles, so
    // nothing is pending when this loop stops.
    for (auto end = m_ends.begin(); end != m_ends.end();) {
      // Jump to the next row where anything begins or ends; between two such rows the runs stay
      // the same.
      m_row = end->bottom;
      if (start != m_rects.end()) m_row = std::min(m_row, start->top);
      if (hole != m_holes.end()) m_row = std::min(m_row, hole->top);
      if (holeEnd != m_holeEnds.end()) m_row = std::min(m_row, holeEnd->bottom);
      // In this order every rectangle is complete when it begins and when it ends.
      for (; holeEnd != m_holeEnds.end() && holeEnd->bottom == m_row; ++holeEnd)
        Add(holeEnd->left, holeEnd->right);
      for (; end != m_ends.end() && end->bottom == m_row; ++end) Remove(end->left, end->right);
      for (; start != m_rects.end() && start->top == m_row; ++start) Add(start->left, start->right);
      for (; hole != m_holes.end() && hole->top == m_row; ++hole) Remove(hole->left, hole->right);
      FinishRow();
    }
    // Rectangles were put out in the order in which they ended, while the store is filled in order
    // of their tops.
    std::sort(m_result.begin(), m_result.end());
    // The result is handed away, so an object can sweep just once.
    return std::move(m_result);
  }

 private:
  struct Run {
    int32_t left, right, top;
  };
  using Runs = std::vector<Run>;

  /// From right to left, so that a run that ends piece by piece only ever gets shorter.
  static std::vector<zqRect> ByBottom(std::vector<zqRect> rects) {
    std::sort(rects.begin(), rects.end(), [](const zqRect& a, const zqRect& b) {
      return a.bottom != b.bottom ? a.bottom < b.bottom : a.left > b.left;
    });
    return rects;
  }
  /// The first run that begins behind x.
  Runs::iterator Behind(int32_t x) {
    // The binary search relies on m_runs being ordered by left side, which Add and Remove keep up
    // by inserting in place.
    return std::partition_point(m_runs.begin(), m_runs.end(), [x](const Run& run) { return run.left <= x; });
  }
  /// Before a run changes, it is put by as it came from the row above.
  void PutBy(Run& run) {
    // A run whose top is the current row has been put by already or began here, so nothing is
    // recorded twice and no rectangle of height zero comes out.
    if (run.top == m_row) return;
    m_changed.push_back(run);
    run.top = m_row;
  }
  void Remove(int32_t left, int32_t right) {
    // The stretch from left to right must lie within one run. That is why ended holes are filled
    // before rectangles are removed, and new holes are cut after all rectangles have begun.
    const auto run = std::prev(Behind(left));
    PutBy(*run);
    const Run rest{right, run->right, m_row};
    run->right = left;
    // Taking 3 to 6 out of a run from 0 to 10 leaves 0 to 3 in place and inserts 6 to 10. When one
    // side is empty the run is reused for the other, and when both are it goes.
    const bool keepsLeft = run->left < run->right, keepsRight = rest.left < rest.right;
    if (keepsLeft && keepsRight)
      m_runs.insert(run + 1, rest);
    else if (keepsRight)
      *run = rest;
    else if (!keepsLeft)
      m_runs.erase(run);
  }
  void Add(int32_t left, int32_t right) {
    auto next = Behind(left);
    // Runs that touch are merged, which keeps each run as long as it can be: adding 3 to 6 between
    // 0 to 3 and 6 to 10 leaves the single run 0 to 10. Both neighbours are put by first, while
    // they still have their old sides.
    const bool touchesNext = next != m_runs.end() && next->left == right;
    const bool touchesLast = next != m_runs.begin() && std::prev(next)->right == left;
    if (touchesNext) PutBy(*next);
    if (touchesLast) PutBy(*std::prev(next));
    if (touchesLast && touchesNext) {
      std::prev(next)->right = next->right;
      m_runs.erase(next);
    } else if (touchesLast) {
      std::prev(next)->right = right;
    } else if (touchesNext) {
      next->left = left;
    } else {
      m_runs.insert(next, {left, right, m_row});
    }
  }
  /// A run that is back as it was goes on; the others end here.
  void FinishRow() {
    // Say one rectangle covers rows 0 to 2 and another rows 2 to 5, both columns 0 to 4. At row 2
    // the run is removed and added again with the same sides, so it gets its old top 0 back, and
    // at row 5 a single rectangle from 0 to 5 comes out.
    for (const Run& old : m_changed) {
      const auto behind = Behind(old.left);
      if (behind != m_runs.begin() && std::prev(behind)->left == old.left &&
          std::prev(behind)->right == old.right)
        std::prev(behind)->top = old.top;
      else
        m_result.emplace_back(old.top, m_row, old.left, old.right);
    }
    m_changed.clear();
  }

  const zqRectStore& m_rects;
  // The order of declaration matters: m_holeEnds is built from m_holes, which has to be
  // initialised before it.
  std::vector<zqRect> m_ends, m_holes, m_holeEnds, m_result;
  Runs m_runs, m_changed;
  int32_t m_row = 0;
};

/// The pieces that two areas have in common, in no order.
std::vector<zqRect> CommonPieces(const zqRectStore& a, const zqRectStore& b) {
  // Walk the smaller area and search the larger one, so that there are fewer searches. The pieces
  // share no cell only if neither area has rectangles that do, which callers check first.
  const bool fewerInA = a.Size() < b.Size();
  std::vector<zqRect> pieces;
  for (const zqRect& r : fewerInA ? a : b) {
    (fewerInA ? b : a).ForEachIn(r, [&](const zqRect& e) {
      pieces.emplace_back(std::max(e.top, r.top), std::min(e.bottom, r.bottom), std::max(e.left, r.left),
                          std::min(e.right, r.right));
      return true;
    });
  }
  return pieces;
}

/// From this many rectangles on, areas are combined as a whole instead of one rectangle after the other.
constexpr uint32_t kLarge = 256;

}  // namespace

void zqComplex::SetAbortCallback(bool (*callback)(void*), void* data) {
  g_callback = callback;
  g_userData = data;
}

// No callback, or one that throws, counts as a wish to go on.
bool zqComplex::CheckAbort() {
  try {
    return g_callback && g_callback(g_userData);
  } catch (...) {
    return false;
  }
}

zqComplex& zqComplex::operator=(zqComplex&& other) noexcept {
  if (this == &other) return *this;
  m_rects = std::move(other.m_rects);
  m_parts = std::exchange(other.m_parts, {});
  m_bound = other.m_bound;
  m_area = other.m_area;
  m_inclusive = other.m_inclusive;
  m_canonical = other.m_canonical;
  m_overlapping = other.m_overlapping;
  m_settleLater = other.m_settleLater;
  m_boundsValid = other.m_boundsValid;
  m_split = other.m_split;
  other.DeleteAllBlocks();
  return *this;
}

// The inclusive mode is left as it is, so an operation may empty the area halfway and go on adding
// in the same mode.
int16_t zqComplex::DeleteAllBlocks() {
  m_rects.Clear();
  m_parts.clear();
  m_bound = {};
  m_area = 0;
  m_canonical = m_boundsValid = true;
  m_overlapping = m_settleLater = m_split = false;
  return zqStatusOK;
}

int16_t zqComplex::Set(const zqComplex& other) {
  if (this == &other) return zqStatusOK;
  other.JoinParts();
  DeleteAllBlocks();
  m_inclusive = other.m_inclusive;
  // A plain copy would take over the shared cells, so the rectangles are united one by one
  // instead.
  if (other.m_overlapping) return *this += other;
  m_rects = other.m_rects;
  m_bound = other.m_bound;
  m_area = other.m_area;
  m_canonical = other.m_canonical;
  m_settleLater = other.m_settleLater;
  m_boundsValid = other.m_boundsValid;
  return zqStatusOK;
}

int16_t zqComplex::Set(const zqRect& r) {
  const zqRect only = r;  // r may be a side of this very area
  DeleteAllBlocks();
  return *this += only;
}

bool zqComplex::IsEmpty() const {
  return m_rects.Empty() &&
         std::all_of(m_parts.begin(), m_parts.end(), [](const auto& part) { return part->IsEmpty(); });
}

int32_t zqComplex::GetNumberOfEntries() const {
  if (!m_canonical) Update();
  return static_cast<int32_t>(m_rects.Size());
}

const zqRect& zqComplex::BoundRect() const {
  JoinParts();
  if (!m_boundsValid) m_bound = m_rects.Bound();
  m_boundsValid = true;
  return m_bound;
}

uint64_t zqComplex::CellsOf(const zqRect& r) const {
  if (!m_inclusive) return r.Area();
  // Inclusive sides 3 and 5 are 2 apart but cover 3 cells. The sides are widened to 64 bits before
  // 1 is added.
  return (static_cast<uint64_t>(r.Width()) + 1) * (static_cast<uint64_t>(r.Height()) + 1);
}

void zqComplex::IncludeRgtBot() const {
  if (m_inclusive) return;
  // Just the notation changes. m_area counts cells and stays, while the bounding box has to be
  // worked out again from the moved sides.
  m_inclusive = true;
  m_rects.MoveFarSides(-1);
  m_boundsValid = false;
  for (const auto& part : m_parts) part->IncludeRgtBot();
}

void zqComplex::ExcludeRgtBot() const {
  if (!m_inclusive) return;
  m_inclusive = false;
  m_rects.MoveFarSides(1);
  m_boundsValid = false;
  for (const auto& part : m_parts) part->ExcludeRgtBot();
}

zqRect zqComplex::ToHalfOpen(const zqRect& r) const {
  if (!m_inclusive) return r;
  // The 1 is added in 64 bits and the sum clamped, so the largest coordinate does not overflow.
  return {r.top, zqClampCoord(int64_t{r.bottom} + 1), r.left, zqClampCoord(int64_t{r.right} + 1)};
}

// ---- One rectangle in, one out. From here on rectangles are half-open.

void zqComplex::Put(const zqRect& r) const {
  // The caller vouches that r shares no cell with the area, or sets m_overlapping itself. A first
  // rectangle is canonical by itself; any further one might join with a neighbour, so the flag
  // falls.
  if (m_rects.Empty()) {
    m_bound = r;
    m_boundsValid = true;
  } else {
    if (m_boundsValid) m_bound.Enclose(r);
    m_canonical = false;
  }
  m_rects.Insert(r);
  m_area += r.Area();
}

void zqComplex::Take(const zqRect& r) {
  if (!m_rects.Remove(r)) return;
  m_area -= r.Area();
  // Whether the bounding box shrinks cannot be told from m_bound, so BoundRect asks the store next
  // time.
  m_canonical = m_boundsValid = false;
}

int16_t zqComplex::FastAdd(const zqRect& r) {
  // The conversion reads m_inclusive to know how r is meant, so it comes before the switch to
  // half-open mode.
  const zqRect area = ToHalfOpen(r);
  if (!area.IsValid()) return zqStatusOK;
  HalfOpen mode(*this);
  // Asked before Put, since afterwards the new rectangle would find itself.
  m_overlapping = m_overlapping || m_rects.AnyIn(area);
  Put(area);
  return zqStatusOK;
}

int16_t zqComplex::FastCopy(zqComplex& target) const {
  if (this == &target) return zqStatusOK;
  target.DeleteAllBlocks();
  for (const zqRect& r : *this) target.FastAdd(r);
  return zqStatusOK;
}

// ---- Union

int16_t zqComplex::Unite(const zqRect& r) {
  if (m_rects.Empty()) {
    Put(r);
    return zqStatusOK;
  }
  Patience patience(4096);
  std::vector<zqRect> todo, above, sides, met;
  // Pieces of r can only meet what r meets, so one look is enough unless there is very much or it changes.
  enum { Unknown, Listed, TooMany } meets = Unknown;
  for (zqRect rest = r;; rest = todo.back(), todo.pop_back()) {
    // A piece that covers the whole area replaces it. The list in met then names rectangles that
    // are gone and has to be made again.
    if (!m_rects.Empty() && Encloses(rest, BoundRect())) {
      DeleteAllBlocks();
      meets = Unknown;
    }
    // With many rectangles and a piece larger than an eighth of the area, it is simpler to clear
    // the ground and put the piece down whole. With an area of 800 cells this starts at 101.
    if (m_rects.Size() > 64 && rest.Area() > m_area >> 3) {
      Subtract(rest);
      Put(rest);
      if (todo.empty()) return zqStatusOK;
      meets = Unknown;
      continue;
    }
    if (meets == Unknown) meets = m_rects.ListIn(r, met) ? Listed : TooMany;
    const bool listed = meets == Listed || m_rects.ListIn(rest, met);
    const auto next = [&](zqRect& e) {
      if (!listed) return m_rects.FirstIn(rest, e);
      const auto found = std::find_if(met.begin(), met.end(),
                                      [&](const zqRect& m) { return zqRectStore::Overlap(m, rest); });
      if (found != met.end()) e = *found;
      return found != met.end();
    };
    // Go down over what is there already. The strips between are new; what lies beside is looked at on its
    // own, since more may stand there.
    above.clear();
    sides.clear();
    bool finished = false;
    // With rest covering rows and columns 0 to 10 and e rows 3 to 6, columns 4 to 7, rows 0 to 3
    // go to above, columns 0 to 4 and 7 to 10 of rows 3 to 6 go to sides, and rest goes on from
    // row 6. The strip above e is free only because e is the topmost rectangle that meets rest, so
    // both ways of looking must give the first in order.
    for (zqRect e; !finished && next(e);) {
      if (patience.IsOver()) return zqStatusCancelled;
      const int32_t top = std::max(e.top, rest.top), bottom = std::min(e.bottom, rest.bottom);
      if (rest.top < e.top) above.emplace_back(rest.top, e.top, rest.left, rest.right);
      if (rest.left < e.left) sides.emplace_back(top, bottom, rest.left, e.left);
      if (e.right < rest.right) sides.emplace_back(top, bottom, e.right, rest.right);
      finished = e.bottom >= rest.bottom;
      if (!finished) rest.top = e.bottom;
    }
    // Nothing more was met below the last rectangle, so what remains of rest is free.
    if (!finished) Put(rest);
    for (const zqRect& piece : above) Put(piece);
    // Sorted backwards, so that the topmost piece stands last and is taken first.
    std::sort(sides.begin(), sides.end(), [](const zqRect& a, const zqRect& b) { return b < a; });
    todo.insert(todo.end(), sides.begin(), sides.end());
    if (todo.empty()) return zqStatusOK;
  }
}

int16_t zqComplex::operator+=(const zqRect& r) {
  if (!r.IsValid()) return zqStatusOK;
  const zqRect area = ToHalfOpen(r);
  JoinParts();
  HalfOpen mode(*this);
  return Unite(area);
}

int16_t zqComplex::operator+=(const zqComplex& other) {
  if (this == &other) return zqStatusOK;
  other.JoinParts();
  if (other.m_rects.Empty()) return zqStatusOK;
  JoinParts();
  HalfOpen mode(*this), otherMode(other);
  const auto [fewer, more] = std::minmax({m_rects.Size(), other.m_rects.Size()});
  // Sizes 40 and 10 are large and, with 50 together, go to UniteSeparated. Sizes 300 and 10 exceed
  // kLarge, so they are united singly and tidied later. Sizes 40 and 2 are united singly without
  // that mark.
  const bool large = more > 31 && fewer > 3;
  if (large && fewer + more <= kLarge) return UniteSeparated(other);
  for (const zqRect& r : other.m_rects) {
    const int16_t status = Unite(r);
    if (status != zqStatusOK) return status;
  }
  if (large) m_settleLater = true;
  return zqStatusOK;
}

/// Unites only what can interact and adds the rest as it is.
int16_t zqComplex::UniteSeparated(const zqComplex& other) {
  zqComplex dependent, independent, othersDependent, othersIndependent;
  if (!SeparateIndependentBlocks(other, dependent, independent)) {
    for (const zqRect& r : other.m_rects) Put(r);
    m_overlapping = m_overlapping || other.m_overlapping;
    return zqStatusOK;
  }
  // Keeping just the rectangles that meet other makes each Unite search less. The rest overlaps
  // nothing in other, so it can be put back unchecked, and other can be sorted against the reduced
  // area with the same outcome.
  if (!independent.IsEmpty()) Set(dependent);
  other.SeparateIndependentBlocks(*this, othersDependent, othersIndependent);
  for (const zqRect& r : othersDependent.m_rects) {
    const int16_t status = Unite(r);
    if (status != zqStatusOK) return status;
  }
  for (const zqRect& r : independent.m_rects) Put(r);
  for (const zqRect& r : othersIndependent.m_rects) Put(r);
  m_overlapping = m_overlapping || independent.m_overlapping || othersIndependent.m_overlapping;
  // Called for its effect, not its answer: it brings the area into canonical form.
  if (m_rects.Size() > 64) GetNumberOfEntries();
  return zqStatusOK;
}

bool zqComplex::SeparateIndependentBlocks(const zqComplex& other, zqComplex& dependent,
                                          zqComplex& independent) const {
  if (m_rects.Empty() || other.m_rects.Empty()) return false;
  HalfOpen mode(*this), otherMode(other);
  dependent.DeleteAllBlocks();
  independent.DeleteAllBlocks();
  // Copies from an area with shared cells may still share them, so both outputs inherit the flag.
  dependent.m_overlapping = independent.m_overlapping = m_overlapping;
  for (const zqRect& r : m_rects) {
    (other.m_rects.AnyIn(r) ? dependent : independent).Put(r);
  }
  return !dependent.IsEmpty();
}

// ---- Difference

void zqComplex::Subtract(const zqRect& r) {
  // Collected first, because Take and Put change the store that is being walked.
  std::vector<zqRect> hit;
  m_rects.ForEachIn(r, [&](const zqRect& e) {
    hit.push_back(e);
    return true;
  });
  for (const zqRect& e : hit) {
    Take(e);
    Remainders(e, r, [this](const zqRect& piece) { Put(piece); });
  }
}

// r may be an entry of this very area, so Subtract works on a copy that outlives the entry.
int16_t zqComplex::operator-=(const zqRect& r) {
  JoinParts();
  if (m_rects.Empty()) return zqStatusOK;
  if (m_inclusive) return zqStatusRefused;
  // Sides count as numbers here, but an empty rectangle must not cut anything in two.
  if (r.top < r.bottom && r.left < r.right) Subtract(zqRect(r));
  return zqStatusOK;
}

int16_t zqComplex::operator-=(const zqComplex& other) {
  if (this == &other) return DeleteAllBlocks();
  JoinParts();
  other.JoinParts();
  if (m_rects.Empty() || other.m_rects.Empty()) return zqStatusOK;
  HalfOpen mode(*this), otherMode(other);
  // The sweep passes over all of this area, so other must be large in proportion: against 8000
  // rectangles it needs more than 1000. Shared cells rule it out, since RunSweep expects none.
  if (other.m_rects.Size() > std::max(kLarge, m_rects.Size() / 8) && !m_overlapping && !other.m_overlapping) {
    if (CheckAbort()) return zqStatusCancelled;
    // The common pieces serve as holes; each lies within one rectangle of this area, as the sweep
    // requires.
    Replace(RunSweep(m_rects, CommonPieces(m_rects, other.m_rects)).Sweep());
    m_canonical = true;
    return zqStatusOK;
  }
  Patience patience(4096);
  for (const zqRect& r : other.m_rects) {
    if (patience.IsOver()) return zqStatusCancelled;
    Subtract(r);
  }
  // What is left of an area is in canonical form.
  if (m_rects.Size() > kLarge)
    m_settleLater = true;
  else
    Update();
  return zqStatusOK;
}

// ---- Intersection and symmetric difference

int16_t zqComplex::operator&=(const zqRect& r) {
  // A copy, since r may be an entry that is about to be replaced.
  const zqRect area = r;
  JoinParts();
  if (m_inclusive) return zqStatusRefused;
  if (m_rects.Empty() || Encloses(area, BoundRect())) return zqStatusOK;
  if (m_rects.Size() == 1 && !area.IsValid()) return DeleteAllBlocks();
  *this = Inside(area);
  return zqStatusOK;
}

zqComplex zqComplex::Inside(const zqRect& r) const {
  const zqRect area = ToHalfOpen(r);
  JoinParts();
  HalfOpen mode(*this);
  std::vector<zqRect> kept;
  Rects().ForEachIn(area, [&](const zqRect& e) {
    const zqRect piece(std::max(e.top, area.top), std::min(e.bottom, area.bottom),
                       std::max(e.left, area.left), std::min(e.right, area.right));
    // Sides that are unset or the wrong way round can give a piece without cells, which must not
    // enter the store.
    if (piece.top < piece.bottom && piece.left < piece.right) kept.push_back(piece);
    return true;
  });
  // Clipping can change the order: tops 0 and 2 with left sides 5 and 1 both become top 3 under an
  // area that starts there, and then the left side decides.
  std::sort(kept.begin(), kept.end());
  // The copy is half-open, whatever mode this area is in.
  zqComplex inside;
  inside.Replace(std::move(kept));
  inside.m_canonical = inside.m_rects.Size() < 2;
  inside.m_overlapping = m_overlapping;
  return inside;
}

int16_t zqComplex::operator&=(const zqComplex& other) {
  if (this == &other) return zqStatusOK;
  JoinParts();
  other.JoinParts();
  if (m_rects.Empty()) return zqStatusOK;
  if (other.m_rects.Empty()) return DeleteAllBlocks();
  HalfOpen mode(*this), otherMode(other);
  if (other.m_rects.Size() == 1 && Encloses(*other.m_rects.At(0), BoundRect())) return zqStatusOK;
  if (std::max(m_rects.Size(), other.m_rects.Size()) > kLarge && !m_overlapping && !other.m_overlapping) {
    std::vector<zqRect> common = CommonPieces(m_rects, other.m_rects);
    std::sort(common.begin(), common.end());
    Replace(std::move(common));
    // Neighbouring pieces may now form longer runs, so tidying is left to the first who looks.
    m_canonical = false;
    m_settleLater = true;
    return zqStatusOK;
  }
  // Keeping what lies in other is the same as removing what lies outside it. With columns 0 to 6
  // here and 4 to 10 in other, the box is 0 to 10, outside is 0 to 4, and 4 to 6 remains.
  zqRect box = BoundRect();
  box.Enclose(other.BoundRect());
  zqComplex outside;
  outside.Set(box);
  const int16_t status = outside -= other;
  return status != zqStatusOK ? status : *this -= outside;
}

int16_t zqComplex::operator^=(const zqComplex& other) {
  if (this == &other) return DeleteAllBlocks();
  JoinParts();
  HalfOpen mode(*this), otherMode(other);
  // The common part must be taken before the union changes this area. Columns 0 to 6 and 4 to 10
  // have 4 to 6 in common; their union 0 to 10 less that leaves 0 to 4 and 6 to 10.
  zqComplex common(*this);
  int16_t status = common &= other;
  if (status == zqStatusOK) status = *this += other;
  if (status == zqStatusOK) status = *this -= common;
  return status;
}

int16_t zqComplex::operator^=(const zqRect& r) {
  if (!r.IsValid()) return zqStatusOK;
  const zqRect area = r;
  zqComplex common(*this);
  // In inclusive mode this step is refused, and the status comes back before the area has changed.
  int16_t status = common &= area;
  if (status == zqStatusOK) status = *this += area;
  if (status == zqStatusOK) status = *this -= common;
  return status;
}

// ---- The canonical form

void zqComplex::Replace(std::vector<zqRect> sorted) const {
  // The sum is taken before the vector is moved away. m_canonical and m_overlapping are left to
  // the caller, who knows where the rectangles come from.
  m_area = 0;
  for (const zqRect& r : sorted) m_area += r.Area();
  m_rects.Assign(std::move(sorted));
  m_boundsValid = false;
}

int16_t zqComplex::Canonize() const {
  HalfOpen mode(*this);
  // The sweep needs rectangles that share no cell, so they are first united one by one into a
  // fresh area. Replace then counts the cells anew, without the doubles.
  if (m_overlapping) {
    zqComplex apart;
    for (const zqRect& r : m_rects) {
      const int16_t status = apart.Unite(r);
      if (status != zqStatusOK) return status;
    }
    m_rects = std::move(apart.m_rects);
    m_overlapping = false;
  }
  if (m_rects.Size() > kLarge && CheckAbort()) return zqStatusCancelled;
  Replace(RunSweep(m_rects).Sweep());
  return zqStatusOK;
}

int16_t zqComplex::Update() const {
  // Rects calls Update while this is set, and JoinParts does while m_parts holds anything, so both
  // are cleared before the work starts.
  m_settleLater = false;
  if (!m_parts.empty()) {
    const auto parts = std::exchange(m_parts, {});
    HalfOpen mode(*this);
    for (const auto& part : parts) {
      HalfOpen partMode(*part);
      for (const zqRect& r : part->m_rects) Put(r);
      m_overlapping = m_overlapping || part->m_overlapping;
    }
  }
  const int16_t status = m_rects.Size() > 1 ? Canonize() : zqStatusOK;
  m_canonical = true;
  m_split = false;
  return status;
}

int16_t zqComplex::Renew() {
  // A single rectangle, or none, cannot be cut differently.
  if (GetEntry(1) == nullptr) return zqStatusOK;
  HalfOpen mode(*this);
  zqComplex fresh;
  for (const zqRect& r : m_rects) {
    const int16_t status = fresh.Unite(r);
    if (status != zqStatusOK) return status;
  }
  return Set(fresh);
}

int16_t zqComplex::Reduce(int16_t shift) {
  if (shift <= 0) return zqStatusOK;
  const int64_t step = int64_t{1} << std::min<int16_t>(shift, 31);
  const auto coarsen = [step](int32_t& from, int32_t& to) {
    // The remainder of a negative number is negative in C++, so it is lifted first to round down:
    // with step 8, -3 gives the remainder 5 and becomes -8.
    const auto down = [step](int64_t v) { return v - ((v % step) + step) % step; };
    const int64_t low = down(from), high = down(to);
    from = zqClampCoord(low);
    // Both sides round down, so rectangles that touched still do. With step 8, 3 to 17 becomes 0
    // to 16, while 9 to 14 would shrink to nothing and is widened to 8 to 16.
    to = zqClampCoord(high == low ? low + step : high);
  };
  HalfOpen mode(*this);
  zqComplex coarse;
  for (zqRect r : *this) {
    coarsen(r.top, r.bottom);
    coarsen(r.left, r.right);
    // Coarsened rectangles can overlap, so they are united rather than put in unchecked.
    coarse += r;
  }
  return Set(coarse);
}
