#pragma once
#include "engine/types.h"
#include "host/viewer.h"

// What callers of the exported table fill. The layout is fixed: other plug-ins have it compiled in.

enum StructLibCallerKind : std::uint32_t {
  kCallerHost = 0,     ///< Progress, cancelling and messages are the application's.
  kCallerOwn = 1,      ///< Those of the caller's own record.
  kCallerReports = 2,  ///< The same, and messages go to the report procedure in place of alerts.
  kCallerCommand = 3,  ///< Those of a batch command.
};

// Flags for the shell. All others, up to the top eight bits, are the engine's.
inline constexpr std::uint32_t kCallerSilent = 0x10;
inline constexpr std::uint32_t kCallerWantsTexts = 0x20;
inline constexpr std::uint32_t kCallerWantsProgress = 0x40;
inline constexpr std::uint32_t kCallerMayAlways = 0x800000;  ///< No question about permissions.

/// How a job talks to whoever started it. Anything may be null.
struct StructLibCallbacks {
  std::int32_t size;
  const HostProgressMonitor* monitor;
  void* monitorData;
  HostCancelProc cancel;
  void* cancelData;
  HostReportProc report;
  void* reportData;
};

/// What a caller wants of a job, and how it is told of progress and errors.
struct StructLibCallerOptions {
  std::uint32_t length;  ///< Of the record; what a shorter one lacks counts as 0.
  std::uint32_t flags;
  HostBool canceled;         ///< Out: the user canceled. The caller may set it, to stop a run.
  char error[kMessageSize];  ///< Out: why the job failed.
  std::uint32_t callerKind;
  void* callerData;  ///< The command, or the caller's StructLibCallbacks.
  zqFeedbackProc feedbackProc;
  void* feedbackData;
  std::uint16_t feedbackFlag;
  zqProgressProc progressProc;
  void* progressData;
  std::int32_t progressKind;
  zqCancelProc cancelProc;
  void* cancelData;
  /// Where the report goes: the last three characters become "htm". Empty for no report, and afterwards when
  /// there was nothing to report.
  char reportPath[kMessageSize];
  std::uint16_t hasProcessCallbacks;  ///< Not 0: the next twelve, and the last field, count.
  decltype(zqStructLibProcessCallbacks::scratchDocument) scratchDocument;
  decltype(zqStructLibProcessCallbacks::currentContainer) currentContainer;
  decltype(zqStructLibProcessCallbacks::addContainer) addContainer;
  decltype(zqStructLibProcessCallbacks::addObject) addObject;
  decltype(zqStructLibProcessCallbacks::addElement) addElement;
  decltype(zqStructLibProcessCallbacks::makeElement) makeElement;
  decltype(zqStructLibProcessCallbacks::pageParent) pageParent;
  decltype(zqStructLibProcessCallbacks::setAttribute) setAttribute;
  decltype(zqStructLibProcessCallbacks::pageContent) pageContent;
  decltype(zqStructLibProcessCallbacks::takeContent) takeContent;
  decltype(zqStructLibProcessCallbacks::takeStreams) takeStreams;
  void* client;
  char warning[kMessageSize];  ///< Out.
  char documentPath[kMessageSize];
  char documentName[kMessageSize];
  zqFailureProc failureProc;
  void* failureData;
  void (*unused)();
};
static_assert(sizeof(void*) != 4 || (sizeof(StructLibCallerOptions) == 2676 &&
                                     offsetof(StructLibCallerOptions, reportPath) == 564 &&
                                     offsetof(StructLibCallerOptions, warning) == 1128));
