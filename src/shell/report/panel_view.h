#pragma once
#include <string>

#include "shell/report/host_views.h"
#include "shell/report/link_url.h"
#include "shell/report/report_panel.h"

/// The report panel as one document shows it: a view for HTML, and what the links in it do.
/// The host's first showing of the panel for a document makes it; it ends with its view.
class CAccLogViewerPanel {
 public:
  // The panel as such, in report_panel.cpp.
  static void Initialize(HostAtom name, void* largeIcon, void* smallIcon);
  static void Destroy();
  static void ShowHTMLLog(const char* location);
  /// Shows the panel for the active document; null when there is none.
  static CAccLogViewerPanel* GetPanelForActiveDoc();
  static void ForgetDoc(HostDoc);

  ~CAccLogViewerPanel();
  void UpdateHTMLView(const char* location);
  void ShowPanel(bool show);

  // Its links, in panel_links.cpp.
  static bool RegisterCallback(const char* name, AccLogCallback, void* data);
  static bool UnregisterCallback(const char* name);
  static void DestroyCallbackMap();

  /// False leaves the link to the view.
  bool DoHandleNavigation(const char* url);
  bool OpenPDFDoc(const CHighlightInfo&);
  bool HighlightRect(const CHighlightInfo&);
  void ResetHighlight();

 private:
  CAccLogViewerPanel(HostPanelView, HostView parent);

  static HostView CreateCustomView(HostPanelView, HostView parent);
  static void HTMLViewWillDestroy(std::int32_t event, HostView, void* panel);
  static HostBool HandleHTMLNavigation(const char* url, void* panel);

  void FollowPageLink(const CURLObj&);
  void SetLinkDoc(HostViewDoc);

  const HostPanelView m_panelView;
  const HostViewDoc m_ownDoc;
  CQVHTMLView m_html;
  HostView m_htmlHandle = nullptr;  ///< The wrapper may have heard of the view's end before this does.

  // Where page links highlight: the panel's own document, until a link opens another. The host names a
  // document that closes, not its view.
  HostViewDoc m_linkView = nullptr;
  HostDoc m_linkDoc = nullptr;
  std::string m_lastLink;  ///< The fragment of the link whose highlight shows.
};

/// A warning under the panel's title.
void AccLogViewerAlert(StrIDS message);
