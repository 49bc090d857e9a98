// The links of a report. The fragment tells what one does:
//
//   #menuItem=NAME                       runs a command of the host
//   #toolItem=NAME                       makes one of its tools active
//   #callback=NAME&instance=TEXT         calls a procedure that the shell has registered
//   FILE.pdf#page=N&highlight=L,R,T,B    shows an area of a page
//
// The view may have wandered to any page, and the panel does not learn where a link stands. So links start
// only what a report itself can name.

#include <algorithm>
#include <map>

#include "host/tables.h"
#include "host/tools.h"
#include "shell/report/highlight.h"
#include "shell/report/panel_view.h"
#include "shell/support/strings.h"

namespace {

using Panel = CAccLogViewerPanel;

// The two keys with "&" in front are searched for inside a fragment, behind the value of the key
// before them. The other keys open a fragment or a search.
constexpr std::string_view PAGE_KEY = "page=", HIGHLIGHT_KEY = "&highlight=", TOOLITEM_KEY = "toolItem=",
                           MENUITEM_KEY = "menuItem=", CALLBACK_KEY = "callback=",
                           INSTANCE_KEY = "&instance=";

constexpr std::string_view kReportMenuItem = "VSEditor";
constexpr std::string_view kReportTools[] = {"Tx", "CheckBox", "RadioButton", "Sig"};

struct CallbackData {
  AccLogCallback procedure;
  void* data;
};
// The map keeps the data pointer as given and does not own it, so erasing an entry frees nothing
// behind it. What data points to has to last until the name is unregistered.
std::map<std::string, CallbackData> sCallbackMap;

void RunMenuItem(const std::string& name) {
  if (name != kReportMenuItem) return;
  const HostMenuItem item = HostMenubarFindItem(HostAppGetMenubar(), name.c_str());
  if (item == nullptr) return;
  // An error that the host raises while it runs the command ends inside hostTry, so the item is
  // still released below.
  hostTry([&] {
    if (!HostMenuItemIsMarked(item)) HostMenuItemExecute(item);
  });
  HostMenuItemRelease(item);
}

void ActivateTool(const std::string& name) {
  if (std::count(std::begin(kReportTools), std::end(kReportTools), name) == 0) return;
  if (const HostTool tool = HostAppGetToolByName(HostAtomFromString(name.c_str())))
    HostAppSetActiveTool(tool, 1);
}

// For "tgwAlert&instance=5" the key is found at 8, which gives the name "tgwAlert" and the
// instance "5". Without the key, end is npos and substr takes the whole text as the name.
void CallBack(const std::string& nameAndInstance) {
  const std::size_t end = nameAndInstance.find(INSTANCE_KEY);
  const auto found = sCallbackMap.find(nameAndInstance.substr(0, end));
  if (found == sCallbackMap.end()) return;
  const bool hasInstance = end != std::string::npos;
  // A local copy gives the procedure characters that it may write to, but only until it returns.
  // With nothing behind the key it gets an empty string, without the key null.
  std::string instance = hasInstance ? nameAndInstance.substr(end + INSTANCE_KEY.size()) : "";
  found->second.procedure(found->second.data, hasInstance ? instance.data() : nullptr);
}

// The table is asked for first, since the function may be called only when the host offers it.
bool IsReflowActive() { return hostOffers<ReflowTable>(1) && HostReflowIsActive() != 0; }

bool IsDocReflowed(HostViewDoc view) {
  const HostPageView pages = HostViewDocGetPageView(view);
  return (pages != nullptr && HostPageViewGetZoom(pages) == kHostZoomReflowed) || IsReflowActive();
}

}  // namespace

// A name that is registered again gets the new procedure. A null procedure changes nothing, and an
// earlier entry stays.
bool Panel::RegisterCallback(const char* name, AccLogCallback procedure, void* data) {
  if (procedure != nullptr) sCallbackMap[name] = {procedure, data};
  return procedure != nullptr;
}

bool Panel::UnregisterCallback(const char* name) { return sCallbackMap.erase(name) != 0; }

void Panel::DestroyCallbackMap() { sCallbackMap.clear(); }

HostBool Panel::HandleHTMLNavigation(const char* url, void* panel) {
  return url != nullptr && panel != nullptr && static_cast<Panel*>(panel)->DoHandleNavigation(url);
}

// The key tests come before the test for "pdf", so a command works whatever file the link names.
// True means only that the link is dealt with: "menuItem=Quit" runs nothing, yet the view does not
// follow it either.
bool Panel::DoHandleNavigation(const char* url) {
  const CURLObj link(url);
  if (link.Scheme() != "file") return false;
  if (link.Fragment().starts_with(MENUITEM_KEY))
    RunMenuItem(link.GetFragmentAfterEqualSign());
  else if (link.Fragment().starts_with(CALLBACK_KEY))
    CallBack(link.GetFragmentAfterEqualSign());
  else if (link.Fragment().starts_with(TOOLITEM_KEY))
    ActivateTool(link.GetFragmentAfterEqualSign());
  else if (link.Extension() == "pdf")
    FollowPageLink(link);
  else
    return false;
  return true;
}

void Panel::FollowPageLink(const CURLObj& link) {
  const std::string& fragment = link.Fragment();
  // Without "page=" the second search starts at npos and finds nothing, so the one test below
  // covers both missing keys.
  const std::size_t page = fragment.find(PAGE_KEY), area = fragment.find(HIGHLIGHT_KEY, page);
  if (area == std::string::npos) return;
  if (fragment == m_lastLink) return ResetHighlight();  // a second click takes the highlight away

  CHighlightInfo target;
  target.path = link.GetPathName();
  // Pages count from 1 in a link and from 0 here: "page=3" gives 2. Zero and negative numbers give
  // -1.
  target.page = std::max(miAtoi(fragment.c_str() + page + PAGE_KEY.size()), 0) - 1;
  target.SetHighlightRect(std::string_view(fragment).substr(area + HIGHLIGHT_KEY.size()));
  // Only a link that did highlight is remembered, so a second click on one that failed tries
  // again.
  if (HighlightRect(target)) m_lastLink = fragment;
}

void Panel::SetLinkDoc(HostViewDoc view) {
  m_linkView = view;
  m_linkDoc = view != nullptr ? HostViewDocGetDoc(view) : nullptr;
}

bool Panel::OpenPDFDoc(const CHighlightInfo& target) {
  if (m_linkView != nullptr && HostAppGetActiveDoc() == m_linkView) {
    if (!IsDocReflowed(m_linkView)) return true;
    AccLogViewerAlert(strID("IDS_ACCLOGVIEWER_ALERT_NO_REFLOW"));
    return false;
  }
  if (target.path.path() == nullptr) return false;
  HostViewDoc opened = nullptr;
  hostTry([&] { opened = HostDocOpenInViewer(target.path.path(), target.path.fileSys(), nullptr); });
  // A failed opening stores null here, and the next page link then opens its file anew.
  SetLinkDoc(opened);
  return opened != nullptr;
}

// The order matters: OpenPDFDoc may replace m_linkView, which SetHighlight reads afterwards.
bool Panel::HighlightRect(const CHighlightInfo& target) {
  return OpenPDFDoc(target) &&
         CAccLogViewerSelectionServer::SetHighlight(m_linkView, target.page, target.rect);
}

void Panel::ResetHighlight() {
  m_lastLink.clear();
  CAccLogViewerSelectionServer::ClearHighlight(m_linkView);
}
