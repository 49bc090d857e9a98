#pragma once
#include "engine/struct_data.h"

/// An engine that tags one page in small steps, so that a caller can do it while the user works: each call of
/// Cycles loads the page, or runs one line of a pass, or saves the page. It runs the passes of a new page and
/// no document pass. The run has a session of its own, which is the current one only during a step.
class zqStructDataBkg : public zqStructData {
 public:
  zqStructDataBkg(zqStructLibOptions* options, zqRecognitionMode mode, zqBackgroundProc completed,
                  void* data);

  /// Chooses the page. The texts are written to until the run ends.
  bool ConvertPage(int32_t page, char* error, char* warning) override;
  /// Never runs a whole pass at once.
  bool PerformPass(char*, zqCSO*, zqKSPassType) override { return false; }
  /// One step; engine is a zqStructDataBkg. False when the run has failed.
  static bool Cycles(void* engine);

 private:
  enum State : int32_t { kLoad = 2, kRun = 3, kFinish = 4, kDone = 6, kFailed = 7 };

  void Fail();
  void InitPage();
  bool LoadPass();
  void FreePass();
  const zqScriptRef_tag* GetRef();
  void RunInBkg();
  void FinishPage();

  int32_t m_pageIndex = -1;
  zqPage* m_page = nullptr;
  zqKSPassType m_pass = static_cast<zqKSPassType>(-1);
  zqScriptFGD_tag* m_group = nullptr;  ///< of the pass; null before and after
  uint16_t m_next = 0;                 ///< its next line
  int32_t m_passesBegun = 0;
  bool m_continue = true;
  State m_state = kLoad;
  zqBackgroundProc m_completed;
  void* m_completedData;
  char* m_error = nullptr;
  char* m_warning = nullptr;
};
