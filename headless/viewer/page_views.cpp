#include <algorithm>

#include "headless/calls.h"
#include "headless/viewer/viewer.h"

// The pages of a document's view, and the tools that work on them. Nothing is drawn; it is noted.

namespace headless {

namespace {

HostPageViewRec& of(HostPageView pages) {
  if (pages == nullptr) raise(kErrorArgument, "no page view");
  return *pages;
}

HostPage pageAt(HostPageView pages, std::int32_t index) {
  const auto& all = of(pages).doc->pages;
  if (index < 0 || static_cast<std::size_t>(index) >= all.size()) raise(kErrorArgument, "no such page");
  return all[static_cast<std::size_t>(index)];
}

void goToPage(HostPageView pages, std::int32_t index) {
  if (pageAt(pages, index)->index != pages->page) pages->highlights.clear();
  pages->page = pages->drawingPage = index;
}

void toDevice(HostPageView pages, const HostRect* rect, HostDeviceRect* out) {
  if (rect == nullptr || out == nullptr) raise(kErrorArgument, "no rectangle");
  const HostRect box = pageBox(pageAt(pages, of(pages).drawingPage)->object);
  const auto pixels = [](std::int64_t from, std::int64_t to) {
    return static_cast<std::int32_t>((to - from) / kHostFixedOne);
  };
  *out = {pixels(box.left, rect->left), pixels(rect->top, box.top), pixels(box.left, rect->right),
          pixels(rect->bottom, box.top)};
}

/// Takes the highlight of just that rectangle away; whether there was one.
bool redraw(HostPageView pages, const HostDeviceRect* rect) {
  if (rect == nullptr) raise(kErrorArgument, "no rectangle");
  return std::erase_if(of(pages).highlights, [&](const HostDeviceRect& one) {
           return one.left == rect->left && one.top == rect->top && one.right == rect->right &&
                  one.bottom == rect->bottom;
         }) != 0;
}

void invert(HostPageView pages, const HostDeviceRect* rect, std::int32_t) {
  if (!redraw(pages, rect)) pages->highlights.push_back(*rect);
}

void scrollTo(HostPageView pages, const HostDeviceRect* rect, std::int32_t, std::int32_t,
              std::int32_t margin) {
  if (rect == nullptr) raise(kErrorArgument, "no rectangle");
  of(pages).scrolledDown = std::max(rect->top - margin, 0);
}

HostToolRec tools[] = {{"Hand"}, {"Tx"}, {"CheckBox"}, {"RadioButton"}, {"Sig"}};
HostTool current = tools;

HostTool toolNamed(HostAtom name) {
  for (HostToolRec& tool : tools)
    if (atomText(name) == tool.name) return &tool;
  return nullptr;
}

const TablePart<ViewerTable> pageViews(0x60000, [](auto& table) {
  table
      .provide(HostViewDocGetPageView,
               [](HostViewDoc view) { return view != nullptr ? &view->pages : nullptr; })
      .provide(HostPageViewGetZoom, [](HostPageView pages) { return of(pages).zoom; })
      .provide(HostPageViewShowPage, guarded<goToPage>)
      .provide(HostPageViewHasOnScreen,
               [](HostPageView pages, std::int32_t page) -> HostBool { return of(pages).page == page; })
      .provide(
          HostPageViewSetDrawnPage,
          [](HostPageView pages, std::int32_t page) { return std::exchange(of(pages).drawingPage, page); })
      .provide(HostPageViewForbidsHighlight, [](HostPageView) -> HostBool { return 0; })
      .provide(HostPageViewScrollToRect, scrollTo)
      .provide(HostPageViewInvalidateRect,
               [](HostPageView pages, const HostDeviceRect* rect) { redraw(pages, rect); })
      .provide(HostPageViewInvertRect, guarded<invert>)
      .provide(HostPageViewRectToDevice, guarded<toDevice>)
      .provide(HostAppGetToolByName, toolNamed)
      .provide(HostAppSetActiveTool,
               [](HostTool tool, HostBool) { current = tool != nullptr ? tool : tools; });
});

}  // namespace

HostTool activeTool() { return current; }

}  // namespace headless
