/*
 * Sorts the pictures and shades of a page into background, doubtful cases and content, and later
 * brings the doubtful ones back. FindBackgroundImages judges groups of shapes by the words on and
 * around them, FindFullPageRects judges filled boxes by size alone, and both pass what they find
 * to MoveToBackground. Page keepers carry the state between sources: SetAside fills
 * kTrickyImagesKeeper, and zqRecoverComplexImages must run after it to put those pictures back as
 * figures. zqRecoverHiddenObjects restores objects that other passes put away.
 */
#include "ks/cleanup/artifacts/background_graphics.h"

#include <optional>

#include "foundation/placed.h"
#include "foundation/subrect.h"
#include "ks/common/geometry.h"
#include "ks/common/keeper_lists.h"
#include "ks/common/row_tints.h"
#include "ks/common/tree_tools.h"
#include "model/diagram.h"
#include "model/graphic.h"
#include "model/obj_iter.h"
#include "model/obj_list.h"
#include "run/keeper_names.h"
#include "run/session.h"

namespace {

// Used twice, when the word list is built and again when Words filters it: a word of two
// characters is ignored, one of three counts.
constexpr int32_t kShortestWord = 3;  // characters

/// What a picture, or a shade, is to the text of its page.
enum class Role { kNone, kBackground, kTricky, kUnderSomeText };

/// Narrow, nearly as high as the page, and at its left or right edge.
bool IsSideBand(const zqRect& band, const zqRect& page) {
  constexpr int64_t kWidest = 40, kLowest = 80;  // percent of the page
  // Widened to 64 bits before the multiplication by 100, so that large coordinates do not
  // overflow.
  const int64_t width = page.Width();
  // On a page 600 wide and 800 high, with its left edge at 0, a band must be narrower than 240,
  // higher than 640, and either start left of 60 or end right of 540. The comparisons are strict,
  // so a band exactly 240 wide fails.
  return 100 * int64_t{band.Width()} < kWidest * width &&
         100 * int64_t{band.Height()} > kLowest * int64_t{page.Height()} &&
         (band.left < page.left + width / 10 || band.right > page.right - width / 10);
}

/// The places of a page's words, the shortest left out.
class Words {
 public:
  explicit Words(const zqList& words) {
    for (const zqListElement* e = words.Head(); e != nullptr; e = e->Next()) {
      if (e->Numeric() >= kShortestWord) m_places.Add(static_cast<const zqSubRect*>(e->Private())->rect);
    }
  }

  // Here rect is the bounding box of a group and area the ground its shapes really cover, so a
  // word can lie inside rect and still miss area. Words on the area speak for a background, words
  // in the gaps for a tricky picture.
  Role RoleOf(const zqRect& rect, const zqComplex& area, const zqRect& page) const {
    constexpr size_t kManyOn = 16, kManyAround = 4;
    constexpr uint64_t kWholePage = 90;  // percent
    // Without this test a page without words would pass the comparison of counts below as 0 == 0,
    // and a picture filling the page would be taken for background.
    if (m_places.All().empty()) return Role::kNone;
    size_t on = 0, around = 0;
    bool touched = false;
    for (const zqRect& word : m_places.Near(rect)) {
      // A word counts as on the area when half of it lies there.
      if (area.Contains(word, 50)) {
        // The seventeenth word on the area settles it. The two limits race: if a group would pass
        // both, the one reached first in the order of Near decides.
        if (++on > kManyOn) return Role::kBackground;
      } else if (rect.Contains(word, 50) && ++around > kManyAround) {
        // The fifth word that lies in the box but not on the area settles it.
        return Role::kTricky;
      }
      touched = touched || (area & word);
    }
    // Catches pages with too few words for the limit above: every counted word is on the picture,
    // and the picture takes up more than about 90 percent of the page. Dividing both sides avoids
    // a large product. For a page area of 480000 the right side is 4800, so the picture needs an
    // area of at least 432090.
    if (on == m_places.All().size() && rect.Area() / kWholePage > page.Area() / 100) return Role::kBackground;
    return touched ? Role::kUnderSomeText : Role::kNone;
  }

 private:
  zqPlaced<zqRect> m_places;
};

/// Whether white boxes hide no more than the edge of a picture, as text boxes below a banner do. Nobody sees
/// them, and the picture is no ground of their text.
bool CoversEdgeOfPicture(zqObjList<zqCSO>& boxes) {
  constexpr int32_t kMoreThanEdge = 20;  // percent of the picture
  bool found = false;
  for (auto it = boxes.initIterator(); zqCSO* box = it++;) {
    // A single member that is not a white box makes the whole group fail.
    if (!box->IsOfType(zqTypeRect) || !box->IsWhite(zqPaper, false)) return false;
    for (const zqCSO* under : zqPartners(*box, zqLowerPartners)) {
      const zqRect& own = under->m_visRect;
      // What lies beneath must be a picture or a form, and the box may hide less than 20 percent
      // of it.
      if (!under->IsOfType(zqTypeImage | zqTypeFormXObj) || box->m_visRect.Contains(own, kMoreThanEdge))
        return false;
      found = true;
    }
  }
  // White boxes with nothing beneath them answer false and keep the role they were given.
  return found;
}

}  // namespace

zqRmvBkgdGraphics::zqRmvBkgdGraphics(uint32_t onMask, uint32_t exceptMask)
    : zqRemoveGraphics(onMask, exceptMask) {
  m_process = zqProcessOnce;
  m_changes[zqModifyCreated] = zqTypeArtifact | zqTypeFigure;
}

// False means that a step failed; finding no background is a success. Background objects are only
// gathered during the loop, because a later group can still forbid the move.
bool zqRmvBkgdGraphics::FindBackgroundImages(zqCSO* page) {
  const zqPageWindow* const window = zqSession::GetPageWindow();
  if (window == nullptr) return SetError(zqStatusNoObject);
  // With this flag set, only the side band test can give a role, and the words are never gathered.
  const bool onlyBands = (window->m_properties & zqPageGraphicsMoved) != 0;
  zqObjBag_It<zqCSO> shapes(*page, zqTypeRect | zqTypeParallelogram | zqTypeImage | zqTypeFormXObj,
                            onlyBands ? zqTypeArtifact : zqTypeArtifact | zqTypeFigure);
  // Built for the first group that needs it and kept for the later ones, so a page with nothing
  // but side bands never pays for the word list.
  std::optional<Words> words;
  zqObjList<zqCSO> run, background;
  zqRect rect;
  zqComplex area;
  zqDirection direction = zqDirNone;
  bool textOnPictures = false;
  while (GetImagesRect(shapes, rect, area, run, direction, true)) {
    // Comes before the word test, so a side band is background even on a page without words.
    Role role = IsSideBand(rect, page->m_visRect) ? Role::kBackground : Role::kNone;
    if (role == Role::kNone && !onlyBands) {
      if (!words) {
        zqList list;
        if (!BuildWordsList(list, page, kShortestWord)) return false;
        words.emplace(list);
      }
      role = words->RoleOf(rect, area, page->m_visRect);
    }
    // Applies to side bands as well as to groups judged by their words.
    if (role == Role::kBackground && CoversEdgeOfPicture(run)) role = Role::kNone;
    // Unlike background, tricky objects leave the page at once, and they stay away even if text on
    // another picture later stops the move.
    if (role == Role::kTricky && !SetAside(run)) return false;
    if (role == Role::kBackground) {
      for (auto it = run.initIterator(); zqCSO* object = it++;) background.add(*object);
    }
    // One such group is enough: with two background groups and a third under ten of the page's
    // many words, nothing is moved to the background.
    textOnPictures |= role == Role::kUnderSomeText;
  }
  // Where text stands on pictures that stay, the page is a composition, and no layer of it is taken away.
  return textOnPictures || MoveToBackground(*page, background);
}

bool zqRmvBkgdGraphics::SetAside(zqObjList<zqCSO>& tricky) {
  // Stored as the number of the list element, which zqRecoverComplexImages later reads back as the
  // confidence of the figure.
  constexpr uint32_t kConfidence = 100;
  zqList* const list = OpenGlobalKeeperList(zqKeeperPage, kTrickyImagesKeeper);
  if (list == nullptr) return false;
  for (auto it = tricky.initIterator(); zqCSO* object = it++;) {
    // Recorded before it is removed: if the append fails, the object is still on the page. The
    // list does not own the object, yet after the removal it is the way by which the object is
    // found again.
    if (!list->Append(kConfidence, nullptr, object, zqNotOwned) || !object->Remove()) return false;
  }
  return true;
}

bool zqRmvBkgdGraphics::MoveToBackground(zqCSO& page, zqObjList<zqCSO>& objects) {
  if (objects.isEmpty()) return true;
  zqList* const list = OpenGlobalKeeperList(zqKeeperPage, kBackgroundObjectsKeeper);
  // The keeper is opened first, so a failure there leaves the page as it was.
  if (list == nullptr || !CreatePageArtifacts(&page, objects, zqArtBackground, true)) return false;
  for (auto it = objects.initIterator(); zqCSO* object = it++;) {
    // The number kept with the object is its serial, not a confidence as in SetAside.
    if (!list->Append(object->m_serial, nullptr, object, zqNotOwned)) return false;
  }
  return true;
}

bool zqRmvBkgdGraphics::FindFullPageRects(zqCSO* page) {
  const zqRect& paper = page->m_visRect;
  zqRect whole = paper, left = paper, right = paper;
  // The page is cut at its middle, so that a box filling one half, as on a spread, can be
  // recognized too.
  left.right = right.left = segm::LowMiddle(paper.XProj());
  // The parts shrink by a twentieth of the page's size, so a box may stop a little short of the
  // edges. A page of 600 by 800 gives 30 to 570 across for the whole, 30 to 270 for the left half
  // and 330 to 570 for the right.
  for (zqRect* part : {&whole, &left, &right}) part->Inflate(-paper.Width() / 20, -paper.Height() / 20);

  zqObjList<zqCSO> background;
  for (zqCSO* box : zqCollect(*page, zqTypeRect, zqTypeArtifact)) {
    const zqRect& rect = box->m_visRect;
    const auto fillsOnly = [&](const zqRect& half, const zqRect& other) {
      // With those numbers, a box from 0 to 300 over the full height holds the left half and
      // misses the right one, so it counts. One from 0 to 400 covers 70 of the 240 units of the
      // right half and does not.
      return rect.Contains(half, 100) && !rect.Contains(other, 1);
    };
    // An unfilled frame around the page is no ground and stays.
    if (IsFilledObject(box) &&
        (rect.Contains(whole, 100) || fillsOnly(left, right) || fillsOnly(right, left)))
      background.add(*box);
  }
  return MoveToBackground(*page, background);
}

// --- What comes back

zqRecoverComplexImages::zqRecoverComplexImages(uint32_t onMask, uint32_t exceptMask)
    : zqKS(onMask, exceptMask) {
  m_changes[zqModifyCreated] = zqTypeFigure;
}

bool zqRecoverComplexImages::Process(zqCSO* page) {
  const zqList* const images = FindGlobalKeeperList(zqKeeperPage, kTrickyImagesKeeper);
  // No keeper means that nothing was set aside, which is a success.
  if (images == nullptr) return true;
  for (const zqListElement* e = images->Head(); e != nullptr; e = e->Next()) {
    // A figure is made for each picture, even where several were set aside as one group.
    zqFigure* const figure = zqPlace(std::make_unique<zqFigure>(), *page, &zqCSO::Append);
    if (figure == nullptr || !figure->Append(static_cast<zqCSO*>(e->Private())))
      return SetError(zqStatusNoMemory);
    // Must follow the append, since the bounds come from what the figure holds.
    figure->CalculateBounds(false, zqDefaultShift);
    SetConfidence(*figure, static_cast<uint16_t>(e->Numeric()));
  }
  // Freed only after the last picture is back, so a second run finds no list and does not place
  // the pictures again.
  return FreeKeeper(zqKeeperPage, kTrickyImagesKeeper, false);
}

zqRecoverHiddenObjects::zqRecoverHiddenObjects(uint32_t onMask, uint32_t exceptMask)
    : zqKS(onMask, exceptMask) {
  m_changes[zqModifyDeleted] = zqTypeImage;
  SetProcessingOption(zqRunOnUserProperties | zqRunOnDifficult);
}

bool zqRecoverHiddenObjects::Process(zqCSO* page) {
  // The pictures of scanned words have no other way back in these passes. A group was put aside before the
  // others were expanded.
  zqList* const pictures = FindKeeperList(*this, zqKeeperPage, kScanletSuspectsKeeper);
  // The order is fixed by the chain: kids first, then the scanned words if there are some, then
  // the expansion. The first failure skips the rest and is what the caller gets.
  return RetrieveKidsFromPage(page) && (pictures == nullptr || zqPutBackAll(*pictures, *page)) &&
         ExpandGraphics(page, zqCompressTouch);
}
