// A static text that grows or shrinks takes the items below it along. The items of an older dialog stand side
// by side; those of one built on the toolkit form a tree, in which children move with their parent.

#include <algorithm>
#include <string_view>
#include <vector>

#include "shell/dialogs/wdg_utils.h"
#include "shell/support/host_text.h"

namespace WdgUtils {

namespace {

constexpr std::int32_t kUnbounded = 32767;  // an edge that is never moved

WdgRect BoundsOf(IWdgItem item) {
  WdgRect bounds{};
  wdg(WdgItemGetBounds)(item, &bounds);
  return bounds;
}

bool IsEmpty(HostText text) { return text == nullptr || HostTextIsEmpty(text); }

/// A toolkit item's frame, which is a property of its visual object.
class CGuxItem {
 public:
  explicit CGuxItem(GuxItemRef item) {
    if (VisualObjectConstants[0] == 0)
      GuxVisualObjectGetConstants(VisualObjectConstants, 1, sizeof VisualObjectConstants);
    if (Constants[0] == 0) GuxItemGetConstants(Constants, 1, sizeof Constants);
    GuxItemGetVisualObject(item, &m_object);
  }
  WdgRect Frame() const {
    WdgRect frame{};
    GuxVisualObjectGetProperty(m_object, Constants[1], &frame);
    return frame;
  }
  void SetFrame(const WdgRect& frame) const { GuxVisualObjectSetProperty(m_object, Constants[1], &frame); }

 private:
  static inline std::int32_t VisualObjectConstants[1], Constants[2];  ///< 0 until they are fetched.
  GuxVisualObjectRef m_object = nullptr;
};

/// The items that have no part in the change.
struct ItemFilter {
  std::int32_t changed;
  const std::int32_t* ignored;

  bool shouldIgnore(std::int32_t id) const {
    for (const std::int32_t* one = ignored; one != nullptr && *one != 0; ++one)
      if (*one == id) return true;
    return id == changed;
  }
};

/// Another item of the dialog, with its top as it was before anything moved.
struct Neighbour {
  IWdgItem item;
  GuxItemRef gux;  ///< Null in an older dialog.
  std::int32_t top;
};

void preorder_gux_tree_walk(GuxItemRef gux, const ItemFilter& filter, std::vector<Neighbour>& found) {
  const IWdgItem item = WdgItemOfGuxItem(gux);
  if (item != nullptr && !filter.shouldIgnore(WdgItemGetID(item)))
    found.push_back({item, gux, CGuxItem(gux).Frame().top});
  std::int32_t index = 0;
  GuxItemCountChildren(gux, &index);
  while (index-- > 0) {
    GuxItemRef child = nullptr;
    GuxItemGetChild(gux, index, &child);
    if (child != nullptr) preorder_gux_tree_walk(child, filter, found);
  }
}

void old_world_item_walk(IWdgDialog dialog, const ItemFilter& filter, std::vector<Neighbour>& found) {
  for (IWdgItem item = WdgDialogGetItem(dialog, kWdgFirstItem); item != nullptr;
       item = WdgDialogGetNextItem(dialog, item)) {
    const std::int32_t id = WdgItemGetID(item);
    if (id > 0 && std::string_view(WdgItemGetType(item)) != "Wdg Item Group Type" && !filter.shouldIgnore(id))
      found.push_back({item, nullptr, BoundsOf(item).top});
  }
}

std::vector<Neighbour> NeighboursOf(IWdgItem item, const std::int32_t* ignoreIDs) {
  const ItemFilter filter{WdgItemGetID(item), ignoreIDs};
  std::vector<Neighbour> found;
  if (const GuxItemRef gux = GuxItemOfWdgItem(item))
    preorder_gux_tree_walk(GuxItemGetRoot(gux), filter, found);
  else
    old_world_item_walk(WdgItemGetDialog(item), filter, found);
  return found;
}

/// The nearest top below the limit; the limit itself when there is none.
std::int32_t FindNextItemTop(const std::vector<Neighbour>& neighbours, std::int32_t limit) {
  constexpr std::int32_t kNone = 100000;
  std::int32_t best = kNone;
  for (const Neighbour& one : neighbours)
    if (one.top > limit) best = std::min(best, one.top);
  return best != kNone ? best : limit;
}

/// Edges at or below the line move, so that a frame around the changed item grows with it.
WdgRect Shifted(WdgRect rect, std::int32_t line, std::int32_t delta) {
  for (std::int32_t* const edge : {&rect.top, &rect.bottom})
    if (*edge >= line && *edge != kUnbounded) *edge += delta;
  return rect;
}

void Move(const Neighbour& one, std::int32_t line, std::int32_t delta) {
  if (one.gux == nullptr) {
    const WdgRect bounds = Shifted(BoundsOf(one.item), line, delta);
    WdgItemSetBounds(one.item, &bounds);
    return;
  }
  const CGuxItem item(one.gux);
  const bool movedWithParent = item.Frame().top != one.top;
  if (movedWithParent || WdgItemGetID(one.item) == 0) return;
  WdgRect frame = Shifted(item.Frame(), line, delta);
  frame.bottom = std::max(frame.bottom, frame.top);
  item.SetFrame(frame);
}

std::int32_t HeightOf(const std::uint16_t* units, IWdgItem item, const WdgRect& bounds) {
  const std::int32_t width = bounds.right - bounds.left;
  std::int32_t height = 0;
  if (const GuxItemRef gux = GuxItemOfWdgItem(item)) {
    GuxItemGetTextHeight(gux, units, &width, &height);
    return height;
  }
  void* const window = WdgDialogGetWindow(WdgItemGetDialog(item));
  const std::int32_t font = WdgItemGetFont(item);
  const IWdgDrawer ofWindow = WdgDrawerAcquireForWindow(window);
  const IWdgDrawer measuring = WdgDrawerCreateMeasuring(ofWindow, &bounds, font, 0);
  WdgDrawerSetFont(measuring, font);
  height = WdgDrawerGetTextHeight(measuring, units, static_cast<std::int16_t>(width));
  WdgDrawerReleaseMeasuring(measuring);
  WdgDrawerReleaseForWindow(window, ofWindow);
  return height;
}

}  // namespace

GuxItemRef GuxItemGetRoot(GuxItemRef item) {
  for (GuxItemRef parent = item; parent != nullptr; wdg(GuxItemGetParent)(item, &parent)) item = parent;
  return item;
}

void ResizeItemToFitText(IWdgItem item, HostText text) {
  if (item == nullptr) return;
  WdgRect bounds = BoundsOf(item);
  const std::int32_t height =
      IsEmpty(text) ? 0 : HeightOf(HostTextGetUnicode(CQXText(text).text()), item, bounds);
  if (bounds.bottom - bounds.top == height) return;
  bounds.bottom = bounds.top + height;
  WdgItemSetBounds(item, &bounds);
}

void SetTextAndResize(IWdgItem item, HostText text, const std::int32_t* ignoreIDs, bool moveUp,
                      bool growDialog) {
  if (item == nullptr) return;
  const WdgRect before = BoundsOf(item);
  WdgItemShow(item, !IsEmpty(text));
  if (!IsEmpty(text)) ResizeItemToFitText(item, text);
  const std::vector<Neighbour> neighbours = NeighboursOf(item, ignoreIDs);
  const std::int32_t delta = IsEmpty(text) ? before.top - FindNextItemTop(neighbours, before.bottom)
                                           : BoundsOf(item).bottom - before.bottom;

  if (delta > 0 || (delta < 0 && moveUp)) {
    const IWdgDialog dialog = WdgItemGetDialog(item);
    if (growDialog) {
      WdgRect bounds{};
      WdgDialogGetBounds(dialog, &bounds);
      bounds.bottom += delta;
      WdgDialogSetBounds(dialog, &bounds);
    }
    const HostBool updating = WdgDialogIsUpdating(dialog);
    WdgDialogSetUpdating(dialog, 0);
    for (const Neighbour& one : neighbours) Move(one, before.bottom, delta);
    WdgDialogSetUpdating(dialog, updating);
  }
  SetQXText(item, text);
}

}  // namespace WdgUtils
