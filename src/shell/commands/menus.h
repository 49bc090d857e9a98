#pragma once
#include "host/objects.h"
#include "shell/commands/caller_options.h"

// The commands in the host's menus, and when they are enabled.

/// Puts the items into the menu for accessibility. Without such a menu there are none.
void CreateMenuItems();
/// Ends the callbacks of the items; the items themselves are the host's.
void DestroyMenuCallbacks();

/// The host's question, with the text that the item was made with: "TGW", "FF", "AF" (add tags, find form
/// fields, add form fields to the tags), or "true" and "false". An empty text asks only whether the active
/// document may be changed.
HostBool ComputeMenuItemEnabled(const char* text);
/// Whether the form has fields that stand alone, as those do that nobody has put in order.
bool HasSolitaryAnnots(HostDoc);
/// Whether there are pages with text, on which fields could be found.
bool HasFieldCandidates(HostDoc);

// The commands work on the active document. The hidden items, which compare versions, pass kHiddenItem.
inline constexpr std::uintptr_t kHiddenItem = 0xD1FF;
void TagwrightProc(void* clientData);
void FindFormFieldsProc(void* clientData);
void OrderFormFieldsProc(void* clientData);

/// Tells the report where the document lies and how it is called, and chooses the place of the report:
/// options get it for the engine, reportName, of kMessageSize bytes, for the panel. Both stay empty, and the
/// answer is false, for a document without a file.
bool PrepareReportPath(HostDoc, StructLibCallerOptions* options, char* reportName);
/// What a link "tgwAlert" in the report of a document calls.
void ShowReportAlertCallback(void* document, char* unused);

/// The host's message for the error that is being handled, without its full stop, into kMessageSize bytes.
void ReportCommandError(char* buffer);
/// Removes the annotation that a text "NUMBER,PAGE" names from the page of the document that the report is
/// about. Answers 0, or -1 when it is not there.
std::int32_t DeleteReportAnnot(HostDoc, const char* text, ObxObj* annotation, std::int32_t* page);
