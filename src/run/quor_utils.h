#pragma once
#include <cstdint>

#include "host/frame.h"

/// The engine's thin layer over the host's document services. What everybody leans on is its error record:
/// whoever catches a host error stores the code here, the first one wins, and the engine's error report reads
/// and clears it. One record for the whole process.
///
/// The layer never opens the host's document services itself, so Open, Close and Save report failure; the
/// host opens and saves the documents of this system.
class QuorUtils {
 public:
  using TermProc = void (*)();

  static void SetQuorvelError(std::int32_t code);
  static void ClearQuorvelError();
  /// Copies the message when buffer is not null; it has room for at least 256 bytes.
  static std::int32_t GetQuorvelErrorCode(char* buffer);
  static const char* GetQuorvelErrorString(std::int32_t* code);

  static bool Init(const char* temporaryFolder, std::uint32_t count);
  static bool SetTempPath(const char* path);
  static bool SetResourceDirectories(const char* path);
  static void SetTermProc(TermProc procedure);
  static void Term(std::uint32_t count);
  static bool Load(bool);
  static void Unload();
  static bool CheckInit() { return bInit; }

  static double GetMemoryAvailable();
  static void CheckMemoryUsed();
  static double GetMemoryLowPoint();
  static std::int32_t NumberOfDocsLeft();

  static HostDoc Open(const char* path, std::int32_t* error);
  static bool Close(HostDoc& document);
  static bool SaveExt(HostDoc document, const char* path, std::int8_t flags, bool, bool, bool, void* progress,
                      void* progressData, void* cancel, void* cancelData);
  static bool Save(HostDoc document, const char* path, void* progress, void* progressData, void* cancel,
                   void* cancelData);

  static char cmapPath[512];
  static char fontPath[512];
  static char tmpPath[512];

 private:
  static bool bInit;
  static TermProc termProc;
  static double minMemoryLeft;
  static double maxMemoryUsed;
  static double lstMemoryLeft;
};

/// Runs body inside a host frame. A host error is stored in the error record; any exception gives false and
/// none gets out.
template <class Body>
bool HostGuarded(Body&& body) {
  try {
    const std::int32_t code = hostTry(std::forward<Body>(body));
    if (code == 0) return true;
    QuorUtils::SetQuorvelError(code);
  } catch (...) {
  }
  return false;
}
