#pragma once
#include "host/dialogs.h"

// The suites behind dialogs. They are acquired together when the first is needed, and released for good when
// the host shuts down. No command opens a dialog; this folder is kept ready for those that will.

void AcquireWdgSuitesFromCQuorWdgDialog();
/// One pass over the suites that are still missing.
void AcquireMissingWdgSuites();
/// What the host calls when it shuts down.
void ReleaseWdgSuites(void*, void*, void*);

/// The operation, with its suite acquired: wdg(WdgItemShow)(item, 1). Without the suite the call is an error
/// that ends at the caller's frame.
template <class Suite, unsigned Position, class Signature>
const auto& wdg(const HostOp<Suite, Position, Signature>& operation) {
  if (hostSlots<Suite> == nullptr) AcquireWdgSuitesFromCQuorWdgDialog();
  return operation;
}

// The suites themselves; null for one that the host lacks.
HostTable getWdgBasic();
HostTable getWdgHost();
HostTable getWdgDialog();
HostTable getWdgItem();
HostTable getWdgList();
HostTable getWdgEntry();
HostTable getWdgImage();
HostTable getWdgDrawer();
HostTable getWdgNotifier();
HostTable getWdgTracker();
HostTable getWdgHierarchyList();
HostTable getWdgListEntry();
HostTable getGuxCheckBoxSuite();
HostTable getGuxEnvironSuite();
HostTable getGuxEventTranslatorSuite();
HostTable getGuxGroupBoxSuite();
HostTable getGuxHierarchyListBoxSuite();
HostTable getGuxIDSuite();
HostTable getGuxImageSuite();
HostTable getGuxItemSuite();
HostTable getGuxMultiColumnListViewSuite();
HostTable getGuxPaneSuite();
HostTable getGuxPicturePushButtonSuite();
HostTable getGuxPictureStaticSuite();
HostTable getGuxPopupListSuite();
HostTable getGuxPushButtonSuite();
HostTable getGuxRadioButtonGroupSuite();
HostTable getGuxRadioButtonSuite();
HostTable getGuxScrollingViewSuite();
HostTable getGuxSliderSuite();
HostTable getGuxTabGroupSuite();
HostTable getGuxTabSuite();
HostTable getGuxTextControlSuite();
HostTable getGuxTextEditPopupSuite();
HostTable getGuxVersionSuite();
HostTable getGuxVisualObjectSuite();
HostTable getGuxWindowSuite();
HostTable getWdgGuxConversionSuite();
HostTable getWdgIcon();
HostTable getUnixHostSuite();  ///< No host has it.
