#include "shell/dialogs/suites.h"

#include "host/frame.h"
#include "host/viewer_ui.h"

namespace {

// The suites of which no procedure is called yet. The others are kept where their operations look for them.
HostTable sWdgBasic, sGuxCheckBoxSuite, sGuxEnvironSuite, sGuxEventTranslatorSuite, sGuxGroupBoxSuite,
    sGuxHierarchyListBoxSuite, sGuxIDSuite, sGuxImageSuite, sGuxMultiColumnListViewSuite, sGuxPaneSuite,
    sGuxPicturePushButtonSuite, sGuxPictureStaticSuite, sGuxPopupListSuite, sGuxPushButtonSuite,
    sGuxRadioButtonGroupSuite, sGuxRadioButtonSuite, sGuxScrollingViewSuite, sGuxSliderSuite,
    sGuxTabGroupSuite, sGuxTabSuite, sGuxTextControlSuite, sGuxTextEditPopupSuite, sGuxVersionSuite,
    sGuxWindowSuite, sWdgIcon;

struct SuiteInfo {
  const char* name;
  std::int32_t version;
  HostTable* suite;  ///< Null unless it is acquired.
};

template <class Suite>
constexpr SuiteInfo Info() {
  return {Suite::name, Suite::version, &hostSlots<Suite>};
}

constexpr SuiteInfo g_SuitesInfoArray[] = {
    {"Wdg Basic Suite", 8, &sWdgBasic},
    Info<WdgHostSuite>(),
    Info<WdgDialogSuite>(),
    Info<WdgItemSuite>(),
    Info<WdgListSuite>(),
    Info<WdgEntrySuite>(),
    Info<WdgImageSuite>(),
    Info<WdgDrawerSuite>(),
    Info<WdgNotifierSuite>(),
    Info<WdgTrackerSuite>(),
    Info<WdgHierarchyListSuite>(),
    Info<WdgListEntrySuite>(),
    {"Gux CheckBox Suite", 3, &sGuxCheckBoxSuite},
    {"Gux Environ Suite", 1, &sGuxEnvironSuite},
    {"Gux Event Suite", 2, &sGuxEventTranslatorSuite},
    {"Gux GroupBox Suite", 2, &sGuxGroupBoxSuite},
    {"Gux HierarchyListBox Suite", 3, &sGuxHierarchyListBoxSuite},
    {"Gux ID Suite", 1, &sGuxIDSuite},
    {"Gux Image Suite", 2, &sGuxImageSuite},
    Info<GuxItemSuite>(),
    {"Gux Multi Column List View Suite", 3, &sGuxMultiColumnListViewSuite},
    {"Gux Pane Suite", 2, &sGuxPaneSuite},
    {"Gux PicturePushButton Suite", 3, &sGuxPicturePushButtonSuite},
    {"Gux PictureStatic Suite", 2, &sGuxPictureStaticSuite},
    {"Gux PopupList Suite", 2, &sGuxPopupListSuite},
    {"Gux PushButton Suite", 2, &sGuxPushButtonSuite},
    {"Gux RadioButtonGroup Suite", 1, &sGuxRadioButtonGroupSuite},
    {"Gux RadioButton Suite", 2, &sGuxRadioButtonSuite},
    {"Gux ScrollingView Suite", 2, &sGuxScrollingViewSuite},
    {"Gux Slider Suite", 2, &sGuxSliderSuite},
    {"Gux TabGroup Suite", 2, &sGuxTabGroupSuite},
    {"Gux Tab Suite", 2, &sGuxTabSuite},
    {"Gux TextControl Suite", 3, &sGuxTextControlSuite},
    {"Gux TextEditPopup Suite", 2, &sGuxTextEditPopupSuite},
    {"Gux Version Suite", 2, &sGuxVersionSuite},
    Info<GuxVisualObjectSuite>(),
    {"Gux Window Suite", 3, &sGuxWindowSuite},
    Info<WdgGuxConversionSuite>(),
    {"Wdg Icon Suite", 2, &sWdgIcon},
};

bool gWdgSuitesAcquired = false;

HostTable Acquired(const HostTable& suite) {
  if (suite == nullptr) AcquireWdgSuitesFromCQuorWdgDialog();
  return suite;
}

}  // namespace

void AcquireWdgSuitesFromCQuorWdgDialog() {
  if (gWdgSuitesAcquired) return;
  HostDialogSuitesWillBeAcquired();
  AcquireMissingWdgSuites();
  gWdgSuitesAcquired = true;
  HostNotificationRegister(kHostShutdown, hostExtension, hostProc<ReleaseWdgSuites>().entry, nullptr);
  HostDialogSuitesWereAcquired();
}

void AcquireMissingWdgSuites() {
  const HostSuiteAccess* const access = HostSuiteGetAccess();
  if (access == nullptr) return;
  for (const SuiteInfo& info : g_SuitesInfoArray) {
    if (*info.suite != nullptr) continue;
    void* procedures = nullptr;
    access->acquire(info.name, info.version, &procedures);
    *info.suite = static_cast<HostTable>(procedures);
  }
}

void ReleaseWdgSuites(void*, void*, void*) {
  const HostSuiteAccess* const access = gWdgSuitesAcquired ? HostSuiteGetAccess() : nullptr;
  if (access == nullptr) return;
  for (const SuiteInfo& info : g_SuitesInfoArray)
    if (std::exchange(*info.suite, nullptr) != nullptr) access->release(info.name, info.version);
}

HostTable getWdgBasic() { return Acquired(sWdgBasic); }
HostTable getWdgHost() { return Acquired(hostSlots<WdgHostSuite>); }
HostTable getWdgDialog() { return Acquired(hostSlots<WdgDialogSuite>); }
HostTable getWdgItem() { return Acquired(hostSlots<WdgItemSuite>); }
HostTable getWdgList() { return Acquired(hostSlots<WdgListSuite>); }
HostTable getWdgEntry() { return Acquired(hostSlots<WdgEntrySuite>); }
HostTable getWdgImage() { return Acquired(hostSlots<WdgImageSuite>); }
HostTable getWdgDrawer() { return Acquired(hostSlots<WdgDrawerSuite>); }
HostTable getWdgNotifier() { return Acquired(hostSlots<WdgNotifierSuite>); }
HostTable getWdgTracker() { return Acquired(hostSlots<WdgTrackerSuite>); }
HostTable getWdgHierarchyList() { return Acquired(hostSlots<WdgHierarchyListSuite>); }
HostTable getWdgListEntry() { return Acquired(hostSlots<WdgListEntrySuite>); }
HostTable getGuxCheckBoxSuite() { return Acquired(sGuxCheckBoxSuite); }
HostTable getGuxEnvironSuite() { return Acquired(sGuxEnvironSuite); }
HostTable getGuxEventTranslatorSuite() { return Acquired(sGuxEventTranslatorSuite); }
HostTable getGuxGroupBoxSuite() { return Acquired(sGuxGroupBoxSuite); }
HostTable getGuxHierarchyListBoxSuite() { return Acquired(sGuxHierarchyListBoxSuite); }
HostTable getGuxIDSuite() { return Acquired(sGuxIDSuite); }
HostTable getGuxImageSuite() { return Acquired(sGuxImageSuite); }
HostTable getGuxItemSuite() { return Acquired(hostSlots<GuxItemSuite>); }
HostTable getGuxMultiColumnListViewSuite() { return Acquired(sGuxMultiColumnListViewSuite); }
HostTable getGuxPaneSuite() { return Acquired(sGuxPaneSuite); }
HostTable getGuxPicturePushButtonSuite() { return Acquired(sGuxPicturePushButtonSuite); }
HostTable getGuxPictureStaticSuite() { return Acquired(sGuxPictureStaticSuite); }
HostTable getGuxPopupListSuite() { return Acquired(sGuxPopupListSuite); }
HostTable getGuxPushButtonSuite() { return Acquired(sGuxPushButtonSuite); }
HostTable getGuxRadioButtonGroupSuite() { return Acquired(sGuxRadioButtonGroupSuite); }
HostTable getGuxRadioButtonSuite() { return Acquired(sGuxRadioButtonSuite); }
HostTable getGuxScrollingViewSuite() { return Acquired(sGuxScrollingViewSuite); }
HostTable getGuxSliderSuite() { return Acquired(sGuxSliderSuite); }
HostTable getGuxTabGroupSuite() { return Acquired(sGuxTabGroupSuite); }
HostTable getGuxTabSuite() { return Acquired(sGuxTabSuite); }
HostTable getGuxTextControlSuite() { return Acquired(sGuxTextControlSuite); }
HostTable getGuxTextEditPopupSuite() { return Acquired(sGuxTextEditPopupSuite); }
HostTable getGuxVersionSuite() { return Acquired(sGuxVersionSuite); }
HostTable getGuxVisualObjectSuite() { return Acquired(hostSlots<GuxVisualObjectSuite>); }
HostTable getGuxWindowSuite() { return Acquired(sGuxWindowSuite); }
HostTable getWdgGuxConversionSuite() { return Acquired(hostSlots<WdgGuxConversionSuite>); }
HostTable getWdgIcon() { return Acquired(sWdgIcon); }
HostTable getUnixHostSuite() { return Acquired(nullptr); }
