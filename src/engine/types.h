#pragma once
#include <cstdint>

#include "bridge/bridge_types.h"  // zqStructLibProcessCallbacks
#include "run/callbacks.h"
#include "run/run_types.h"

// What a caller hands to the engine, and gets from it.

/// How a run is to go. Read once, when the engine is made; the three report texts and everything behind a
/// data pointer must live as long as the engine. Whatever is left 0 is left out.
struct zqStructLibOptions {
  uint32_t length = sizeof(zqStructLibOptions);
  const char* resourceFileSuffix = nullptr;
  const char* programPath = nullptr;  ///< of the program's file; a recognition script may stand beside it
  const char* tempFolder = nullptr;
  const char* resourceFolder = nullptr;  ///< null: "Resources" beside the program
  const char* dictionaryFolder = nullptr;
  /// The name of the report, but for its last three characters, which become "htm". Writable: the engine
  /// empties the text when the run had nothing to report.
  char* reportPath = nullptr;
  const char* documentPath = nullptr;  ///< as the report shows it, like the next
  const char* documentName = nullptr;
  uint32_t optionFlags = 0;  ///< zqProcessOptionFlag, and bits that switch knowledge sources off
  zqFeedbackProc feedbackProc = nullptr;
  void* feedbackData = nullptr;
  uint16_t feedbackFlag = 0;  ///< not 0: moving dots behind the text, and progress while a file is saved
  zqProgressProc progressProc = nullptr;
  void* progressData = nullptr;
  int32_t progressKind = 0;  ///< number of bars: 1 for a document, 2 for one page
  zqCancelProc cancelProc = nullptr;
  void* cancelData = nullptr;
  zqResourceProc resourceProc = nullptr;  ///< gives the texts of messages
  void* resourceData = nullptr;
  uint16_t ownHostLayer = 0;            ///< not 0: the engine sets up the host's document services itself
  uint16_t success = 0;                 ///< written by the engine: 1 when it was built completely
  zqFailureProc failureProc = nullptr;  ///< hears of difficult pages
  void* failureData = nullptr;
  zqAnnotationProc annotationProc = nullptr;  ///< hears of form fields that were made
  void* annotationData = nullptr;
};

/// The completion procedure of a background run. Its answer is not used.
using zqBackgroundProc = uint16_t (*)(void* data);

/// A run in the background: whoever holds the cookie calls cycle with data, again and again, until it answers
/// false or the completion procedure was called.
struct _StructLibCookie {
  class zqStructData* engine;
  bool (*cycle)(void* data);
  void* data;
};
