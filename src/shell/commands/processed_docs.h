#pragma once
#include "host/types.h"

// What was done to a document as a whole since it last changed. The menu items for form fields are disabled
// by it. A third mark stands while subscribers are being told about the document; it keeps the other two as
// they are and the news from going round in circles.

bool IsDetectInTGWDocList(HostDoc);  ///< Its form fields were found.
bool IsOrderInTGWDocList(HostDoc);   ///< Its form fields are in the tags.
bool IsInsideInTGWDocList(HostDoc);

void AddDetectToTGWDocList(HostDoc);
void AddOrderToTGWDocList(HostDoc);
void AddDetectAndOrderToTGWDocList(HostDoc);
void AddInsideToTGWDocList(HostDoc);

void RmvDetectFromTGWDocList(HostDoc);
void RmvOrderFromTGWDocList(HostDoc);
void RmvInsideFromTGWDocList(HostDoc);
void RmvFromTGWDocList(HostDoc);  ///< Forgets the document.
void ClearTGWDocList();

/// Listens to the shell's own news, which set the marks, and to the host's, which take them away.
void FormFieldsRegisterNotifications();
void FormFieldsUnregisterNotifications();

/// The document whose form-field report was shown last; null when it changed or closed since.
inline HostDoc gReportDocument = nullptr;
void TagwrightLogRegisterNotifications();
void TagwrightLogUnregisterNotifications();
