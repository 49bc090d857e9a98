#pragma once
#include "host/op.h"

// Error frames, atoms, callbacks and access to the other tables.

struct CoreTable {
  static constexpr const char* name = "Core";
  static constexpr unsigned top = 11;
};

template <unsigned Selector, class Signature>
using CoreOp = HostOp<CoreTable, Selector, Signature>;

/// Who the plug-in is to the host: given at set-up, asked for by callbacks and by marks on page elements.
inline HostExtension hostExtension = nullptr;

/// Called by the host when an operation fails; does not return.
using HostErrorHandler = void (*)(std::int32_t code);

/// A procedure that lets no exception out; only hostProc (frame.h) makes one.
struct HostWrapped {
  HostEntry entry;
};

inline constexpr CoreOp<1, void(std::int32_t code)> HostErrorRaise{};
inline constexpr CoreOp<2, void(void* unused, HostErrorHandler)> HostErrorPushHandler{};
inline constexpr CoreOp<3, void()> HostErrorPopHandler{};
inline constexpr CoreOp<4, std::int32_t()> HostErrorGetCode{};
inline constexpr CoreOp<5, HostAtom(const char* text)> HostAtomFromString{};
inline constexpr CoreOp<7, const char*(HostAtom)> HostAtomGetString{};
inline constexpr CoreOp<8, HostCallback(HostWrapped, HostExtension)> HostCallbackCreate{};
inline constexpr CoreOp<9, void(HostCallback)> HostCallbackDestroy{};
inline constexpr CoreOp<10, HostTable(HostAtom name, std::uint32_t version)> HostTableGet{};
inline constexpr CoreOp<11, const char*(HostAtom key)> HostConfigGetString{};
