#pragma once
#include "run/messages.h"
#include "run/run_types.h"
#include "shell/commands/caller_options.h"
#include "shell/commands/job_callbacks.h"

// Every operation runs as a job, whoever asks for it: the engine is set up by the caller's options, does its
// work on the document, and ends. What went wrong is told to the user, or through the caller's procedures.
//
// Page -1 is all pages. Without options a job fails and says nothing. The answer tells success.

/// The flags of the shell's own commands, in the menu and in a batch.
inline constexpr std::uint32_t kFormFlags =
    zqOptionStructureAllowed | zqOptionUnknownGlyphsWarn | kCallerWantsTexts | kCallerWantsProgress;
inline constexpr std::uint32_t kTaggingFlags = kFormFlags | zqOptionNoPageLabels;

bool TagwrightInt(HostDoc, std::int32_t page, StructLibCallerOptions*);
/// The structure element of the table in an area, or around a point; the other one is null. The null object
/// on failure.
ObxObj MakeTableInt(HostPage, const HostRect* area, const HostPoint* point, StructLibCallerOptions*);
bool MakeTableCellsInt(HostPage, const HostRect* area, const HostPoint* point, StructLibCallerOptions*);
/// Only within the area, when there is one.
bool FindFormFieldsInt(HostDoc, std::int32_t page, const HostRect* area, StructLibCallerOptions*);
/// Only within the area, or only the annotation, when there is one.
bool OrderFormFieldsInt(HostDoc, std::int32_t page, const HostRect* area, const ObxObj* annotation,
                        StructLibCallerOptions*);

/// Begins to tag a page in the background; null when it cannot. The caller drives the run through the cookie
/// and keeps the options alive until TagwrightPageBkgTerm, which clears the cookie.
_StructLibCookie* TagwrightPageBkgInt(HostDoc, std::int32_t page, StructLibCallerOptions*, zqBackgroundProc,
                                      void* data);
bool TagwrightPageBkgTerm(_StructLibCookie** cookie, char* error);

/// Whether the host wants no reports, and no messages but errors.
bool QueryFeatureTable();
bool HaveFormsTable();
bool HaveSpellTable();

// For the texts of the options: what does not fit is cut between two characters, and there is always an end.
inline void TGW_SafeStrCpy(char* to, const char* from, std::int32_t size) { SL_SafeStrCpy(to, from, size); }
inline void TGW_SafeStrCat(char* to, const char* from, std::int32_t size) { SL_SafeStrCat(to, from, size); }

/// Raises the host's error 1, which ends at the caller's frame.
[[noreturn]] void RaiseHostError1();
