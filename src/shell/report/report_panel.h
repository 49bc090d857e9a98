#pragma once
#include "host/types.h"

// The panel beside a document that shows its recognition report.

/// A procedure that links in a report may call by name.
using AccLogCallback = void (*)(void* data, char* instance);
/// The name by which reports on form fields call ShowReportAlertCallback.
inline constexpr const char* accLogAlertID = "tgwAlert";

/// Offers the panel to the host under a name, with its icons in two sizes.
void AccLogViewerPanelInit(HostAtom name, void* largeIcon, void* smallIcon);
void AccLogViewerPanelDestroy();
/// Shows the report that lies there for the active document.
void AccLogViewerPanelShow(const char* report);
/// The document closes; links that have led there must not reach for it any more.
void AccLogViewerPanelForgetDoc(HostDoc);
HostBool AccLogViewerPanelRegisterCallback(const char* name, AccLogCallback, void* data);
HostBool AccLogViewerPanelUnregisterCallback(const char* name);
