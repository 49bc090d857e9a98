#pragma once
#include "host/op.h"

// Memory, error messages, table servers, fixed-point numbers, paths, files and byte streams.
// Operations that answer an int32_t status answer 0 for success.

struct SupportTable {
  static constexpr const char* name = "QuorSupport";
  static constexpr unsigned top = 1001;
};

template <unsigned Selector, class Signature>
using SupportOp = HostOp<SupportTable, Selector, Signature>;

/// A file system, as far as plug-ins look into it.
struct HostFileSysRec {
  void (*unused0[12])();
  HostBool (*isSamePath)(void* unused, HostPath, HostPath);
  void (*unused13[6])();
  HostAtom (*getName)();  ///< May be null: local files.
};

/// What HostPathGetProps fills; size is set by the caller, the rest zero.
struct HostItemProps {
  std::int32_t size;
  std::int16_t exists;
  std::int16_t isFolder;
  std::int32_t reserved[16];
};

/// A stream made of the caller's own procedures. read answers the number of bytes, 0 at the end.
struct HostStreamProcs {
  std::int32_t (*read)(void* buffer, std::int32_t size, void* client);
  void (*close)(void* client);
};

/// Makes a plug-in's table when somebody asks for it; null when the version is not to be had.
using HostTableProvider = HostTable (*)(HostTableServer, std::uint32_t version);

inline constexpr SupportOp<1, void*(std::uint32_t bytes)> HostMemAlloc{};
inline constexpr SupportOp<2, void*(void* block, std::uint32_t bytes)> HostMemRealloc{};
inline constexpr SupportOp<3, void(void* block)> HostMemFree{};
inline constexpr SupportOp<4, void(std::int32_t code, char* buffer, std::uint32_t size)>
    HostErrorGetMessage{};
inline constexpr SupportOp<6, HostTableServer(const char* name, HostCallback provider, void*, void*)>
    HostTableServerCreate{};
inline constexpr SupportOp<8, HostTable(HostTableServer, std::int32_t entries)> HostTableNew{};
inline constexpr SupportOp<9, void(HostTable)> HostTableDestroy{};
inline constexpr SupportOp<10, void(HostTable, std::int32_t entry, HostCallback, std::int32_t unused)>
    HostTableReplaceEntry{};
inline constexpr SupportOp<13, HostFixed(HostFixed, HostFixed)> HostFixedDiv{};
inline constexpr SupportOp<14, void(HostFixed, char* buffer, std::int32_t digits)> HostFixedToCString{};
inline constexpr SupportOp<18, void(HostMatrix* out, const HostMatrix*, const HostMatrix*)>
    HostMatrixConcat{};
inline constexpr SupportOp<21, HostFileSys()> HostFileSysGetDefault{};
inline constexpr SupportOp<22, char*(HostFileSys, HostPath, HostPath base)> HostPathToDIPath{};
inline constexpr SupportOp<23, HostPath(HostFileSys, const char* text, HostPath base)> HostPathFromDIPath{};
inline constexpr SupportOp<24, HostPath(HostFileSys, HostPath)> HostPathCopy{};
inline constexpr SupportOp<25, void(HostFileSys, HostPath)> HostPathRelease{};
inline constexpr SupportOp<26, std::int32_t(HostFileSys, HostPath, std::int32_t mode, HostFile* out)>
    HostFileOpen{};
inline constexpr SupportOp<27, void(HostFileSys, HostPath)> HostFileRemove{};
inline constexpr SupportOp<29, void(HostFile)> HostFileClose{};
inline constexpr SupportOp<30, void(HostFile, std::uint32_t position)> HostFileSetPos{};
inline constexpr SupportOp<34,
                           std::int32_t(void* buffer, std::int32_t itemSize, std::int32_t count, HostFile)>
    HostFileRead{};
inline constexpr SupportOp<37, HostPath(HostFile)> HostFileAcquirePath{};
inline constexpr SupportOp<38, HostFileSys(HostFile)> HostFileGetFileSys{};
inline constexpr SupportOp<41, HostStream(const char* bytes, std::int32_t length)> HostStreamOpenMemory{};
inline constexpr SupportOp<43,
                           std::int32_t(void* buffer, std::int32_t itemSize, std::int32_t count, HostStream)>
    HostStreamRead{};
inline constexpr SupportOp<45, void(HostStream)> HostStreamClose{};
inline constexpr SupportOp<52, HostPath(HostFileSys, HostAtom kind, const void* spec, const void* relative)>
    HostPathFromSpec{};
inline constexpr SupportOp<58, std::int32_t(HostFileSys, HostPath, HostItemProps*)> HostPathGetProps{};
inline constexpr SupportOp<62, HostPath(HostFileSys, HostPath)> HostPathGetParent{};
inline constexpr SupportOp<64, std::int32_t(HostFileSys, HostPath, char* buffer, std::int32_t size)>
    HostPathGetFileName{};
inline constexpr SupportOp<65, HostPath(HostFileSys, HostPath folder)> HostPathNewTemp{};
inline constexpr SupportOp<70, char*(HostFileSys, HostPath)> HostPathGetPlatformPath{};
/// The item as a file URL, escaped; the caller frees it.
inline constexpr SupportOp<71, char*(HostFileSys, HostPath)> HostPathGetURL{};
inline constexpr SupportOp<72, std::int32_t(HostFileSys, HostPath, HostBool recursive)> HostFolderCreate{};
inline constexpr SupportOp<73, void(HostFileSys, HostPath)> HostFolderRemove{};
inline constexpr SupportOp<77, void(HostFileSys, HostPath, std::uint32_t type, std::uint32_t creator)>
    HostPathSetFileTypeCreator{};
inline constexpr SupportOp<78, void(HostFileSys, HostPath, std::uint32_t* type, std::uint32_t* creator)>
    HostPathGetFileTypeCreator{};
inline constexpr SupportOp<83, HostStream(const HostStreamProcs*, void* client)> HostStreamOpenWithProcs{};
inline constexpr SupportOp<90, void*(HostFileSys, HostPath, HostAtom kind)> HostPathGetSpec{};
inline constexpr SupportOp<91, void(void* spec)> HostPathFreeSpec{};
inline constexpr SupportOp<98, std::int32_t(HostFileSys, HostPath, HostText out)> HostPathGetNameText{};
inline constexpr SupportOp<99, std::int32_t(HostFileSys, HostPath, HostText out)> HostPathGetDisplayText{};
inline constexpr SupportOp<103, std::uint32_t(HostTable)> HostTableGetVersion{};
inline constexpr SupportOp<105, std::int32_t(HostFileSys, HostPath, HostText out)> HostPathGetDIPathText{};
inline constexpr SupportOp<107, HostFileSys()> HostFileSysGetForTemp{};
inline constexpr SupportOp<120, HostFileSys()> HostFileSysGetAlternate{};
inline constexpr SupportOp<124, void(HostFileSys)> HostSupportOp124{};
inline constexpr SupportOp<1001, void(HostPoint* out, const HostMatrix*, const HostPoint* in)>
    HostMatrixTransformPoint{};

inline constexpr std::int32_t kHostFileReadMode = 1;
