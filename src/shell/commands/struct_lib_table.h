#pragma once
#include "host/struct_lib.h"
#include "shell/commands/caller_options.h"

// The table "StructLib", by which other plug-ins reach Tagwright. Entries 19 and 20 stand in
// host/struct_lib.h.
//
// Most entries work on a copy of the caller's options, so the caller reads no messages there. Those marked
// with "in place" write into the record that they are given. Subscribers are told of the tagging of a
// document or page (but for the silent one) and of everything that is done to form fields.

template <unsigned Entry, class Signature>
using StructLibOp = HostOp<StructLibTable, Entry, Signature>;

inline constexpr StructLibOp<1, HostBool(HostDoc, StructLibCallerOptions*)> StructLibHFTTagwrightDoc{};
inline constexpr StructLibOp<2, HostBool(HostPage, StructLibCallerOptions*)> StructLibHFTTagwrightPage{};
/// In place.
inline constexpr StructLibOp<3, HostBool(HostPage, StructLibCallerOptions*)>
    StructLibHFTTagwrightPageSilent{};
/// The structure element of the table that fills the area, or that lies around a point; else the null object.
inline constexpr StructLibOp<4, ObxObj(HostPage, const HostRect*, StructLibCallerOptions*)>
    StructLibHFTMakeTable{};
inline constexpr StructLibOp<5, ObxObj(HostPage, const HostPoint*, StructLibCallerOptions*)>
    StructLibHFTMakeTableAlt{};
inline constexpr StructLibOp<6, HostBool(HostPage, const HostRect*, StructLibCallerOptions*)>
    StructLibHFTMakeTableCells{};
inline constexpr StructLibOp<7, HostBool(HostPage, const HostPoint*, StructLibCallerOptions*)>
    StructLibHFTMakeTableCellsAlt{};
inline constexpr StructLibOp<8, HostBool(HostDoc, StructLibCallerOptions*)> StructLibHFTFindFormFieldsDoc{};
inline constexpr StructLibOp<9, HostBool(HostPage, StructLibCallerOptions*)> StructLibHFTFindFormFieldsPage{};
inline constexpr StructLibOp<10, HostBool(HostPage, const HostRect*, StructLibCallerOptions*)>
    StructLibHFTFindFormFieldsPageEx{};
inline constexpr StructLibOp<11, HostBool(HostDoc, StructLibCallerOptions*)> StructLibHFTOrderFormFieldsDoc{};
inline constexpr StructLibOp<12, HostBool(HostPage, StructLibCallerOptions*)>
    StructLibHFTOrderFormFieldsPage{};
inline constexpr StructLibOp<13, HostBool(HostPage, const HostRect*, StructLibCallerOptions*)>
    StructLibHFTOrderFormFieldsPageEx{};
inline constexpr StructLibOp<14, HostBool(HostPage, const ObxObj* annotation, StructLibCallerOptions*)>
    StructLibHFTOrderFormFieldsPageEx2{};

/// Tags a page step by step: entry 17 answers the procedure that does one, and what to call it with; entry 16
/// ends the run and clears the cookie. In place: the options must live until then.
inline constexpr StructLibOp<15,
                             _StructLibCookie*(HostPage, StructLibCallerOptions*, zqBackgroundProc, void*)>
    StructLibHFTTagwrightPageBkgInit{};
inline constexpr StructLibOp<16, HostBool(void* unused, _StructLibCookie**, char* error)>
    StructLibHFTTagwrightPageBkgTerm{};
using StructLibCycleProc = decltype(_StructLibCookie::cycle);
inline constexpr StructLibOp<17, StructLibCycleProc(void* unused, _StructLibCookie*, void** argument)>
    StructLibHFTGetResultPair{};

/// The callback is void(HostDoc, std::int32_t action, void* data).
inline constexpr StructLibOp<18, void(HostAtom owner, HostCallback, void* data)>
    StructLibHFTRegisterForNotifications{};

/// Makes the table when it is first asked for.
HostTable ProvideStructLibHFTServer(HostTableServer, std::uint32_t version);
/// Ends the background runs on a document that closes; null ends all. Their cookies count as none from then
/// on.
void EndBackgroundRuns(HostDoc);
/// Ends the table, every background run and every subscription.
void DestroyStructLibHFT();
