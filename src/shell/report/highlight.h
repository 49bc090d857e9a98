#pragma once
#include "host/page_holder.h"
#include "host/viewer.h"

/// The rectangle that a page link highlights. To the host it is the document's selection: SetHighlight makes
/// one and hands it over, the host has it drawn whenever the page shows, and gives it back to be deleted when
/// another selection takes its place or the document closes.
class CAccLogViewerSelectionServer {
 public:
  /// Offers this kind of selection to the host, under the panel's name with "SelectionServer" behind it.
  static void Initialize(HostAtom panelName);
  static void Destroy();

  /// Shows the page with the rectangle. False when that cannot be done; nothing is raised.
  static bool SetHighlight(HostViewDoc, std::int32_t page, const HostRect&);
  static void ClearHighlight(HostViewDoc);

 private:
  CAccLogViewerSelectionServer(HostViewDoc, std::int32_t page, const HostRect&);

  // What the host calls.
  static HostAtom GetType();
  static void GettingSelection(HostViewDoc, void* record, HostBool highlight);
  static void LosingSelection(HostViewDoc, void* record, HostBool highlight);
  static void HighlightSelection(HostViewDoc, void* record);

  bool IsShown() const;
  HostDeviceRect OnScreen() const;
  template <class Draw>
  void OnItsPage(Draw) const;

  HostPageView m_pageView;
  CSmartPDPage m_page;
  HostRect m_rect;
};
