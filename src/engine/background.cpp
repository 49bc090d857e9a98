/*
 * Takes one page through a conversion in steps, each made by a call of Cycles. ConvertPage only
 * stores the page index and the message buffers. Cycles then acts on m_state: kLoad opens the page
 * and the first pass, kRun runs one script line, kFinish closes the page, and kDone or kFailed
 * ends the run. GetRef picks the next line and, when a pass is used up, changes passes through
 * FreePass and LoadPass.
 */
#include "engine/background.h"

#include "engine/current_session.h"
#include "engine/script.h"
#include "model/obj_list.h"
#include "model/page.h"

zqStructDataBkg::zqStructDataBkg(zqStructLibOptions* options, zqRecognitionMode mode,
                                 zqBackgroundProc completed, void* data)
    : zqStructData(options, mode), m_completed(completed), m_completedData(data) {}

bool zqStructDataBkg::ConvertPage(int32_t page, char* error, char* warning) {
  m_pageIndex = page;
  m_error = error;
  m_warning = warning;
  return true;
}

// The result stays true after kDone, when further calls do nothing. The end of a good run
// therefore shows in the completed callback, not in this result.
bool zqStructDataBkg::Cycles(void* data) {
  if (data == nullptr) return false;
  auto& engine = *static_cast<zqStructDataBkg*>(data);
  if (engine.m_session == nullptr) {
    engine.SetError(engine.m_error, errCode("IDS_ERR_CONVERT_PAGE"));
    engine.Fail();
    return false;
  }
  const zqCurrentSession own(engine.m_sessionId);
  // Whatever gets out of a step ends the run.
  const bool finished = HostGuarded([&] {
    switch (engine.m_state) {
      case kLoad:
        return engine.InitPage();
      case kRun:
        return engine.RunInBkg();
      case kFinish:
        return engine.FinishPage();
      default:
        return;
    }
  });
  if (!finished) {
    engine.SetError(engine.m_error, errCode("IDS_ERR_CONVERT_PAGE"));
    engine.Fail();
  }
  return engine.m_continue;
}

void zqStructDataBkg::Fail() {
  m_continue = false;
  m_state = kFailed;
}

void zqStructDataBkg::InitPage() {
  InitializeConvert(m_error, m_warning);
  if (LoadScript(m_error) && InitializePagePass(m_page, m_pageIndex, m_error) && LoadPass()) {
    m_state = kRun;
  } else {
    Fail();
  }
}

/// Goes on to the next pass, unless there is one. False after the last.
bool zqStructDataBkg::LoadPass() {
  if (m_group != nullptr) return true;
  // The cast is needed because m_pass starts at -1, before the first pass.
  switch (static_cast<int32_t>(m_pass)) {
    case -1:
      m_pass = zqPassStandardInitial;
      break;
    case zqPassStandardInitial:
      m_pass = zqPassStandardInteractive;
      break;
    case zqPassStandardInteractive:
      m_pass = zqPassStandardFinal;
      break;
    default:
      return false;
  }
  ++m_passesBegun;
  m_next = 0;
  m_group = AcquirePass(m_pass, m_error);
  if (m_group != nullptr) m_session->m_process.m_passType = m_pass;
  return m_group != nullptr;
}

// m_group is cleared together with the pass's keeper, so that GetRef cannot read lines of a pass
// that was given back.
void zqStructDataBkg::FreePass() {
  m_session->m_process.m_keeper.FreeAll(zqKeeperPass);
  m_group = nullptr;
  m_next = 0;
  if (m_pass == zqPassStandardInitial) return;  // what it made is new to the next pass
  m_session->m_process.m_createdTypes = 0;
  if (m_page != nullptr) m_page->SetCreate(false, true, zqAllTypes);
}

// Loops because a pass may have no line left worth running. The reference points into m_group and
// must not be used after FreePass. m_next is already counted up when progress is shown, so the
// first of 40 lines reports 1 of 40.
const zqScriptRef_tag* zqStructDataBkg::GetRef() {
  while (m_group != nullptr) {
    if (m_next < m_group->count) {
      const zqScriptRef_tag& ref = m_group->refs[m_next++];
      if (NothingNew(ref)) continue;
      ShowProgress(0, 1, m_passesBegun, 3, m_next, m_group->count);
      return &ref;
    }
    FreePass();
    if (!LoadPass()) return nullptr;
  }
  return nullptr;
}

void zqStructDataBkg::RunInBkg() {
  const zqScriptRef_tag* const ref = GetRef();
  if (ref == nullptr) {
    m_state = kFinish;
    return;
  }
  zqObjList<zqCSO> objects;
  objects.add(*m_page);
  // Set just for the time of RunRef and cleared right after it, whatever the result.
  m_passError = m_error;
  const bool good = RunRef(*ref, *m_page, objects);
  m_passError = nullptr;
  if (good) return;
  // The page is given up, and the rest of the run with it.
  FreePass();
  SetStatus(zqStatePageOpen, false);
  m_state = kFinish;
}

void zqStructDataBkg::FinishPage() {
  // The message goes into a local buffer first, so that an empty one does not wipe out what
  // m_error already says.
  char message[kMessageSize] = "";
  const bool finished = HostGuarded([&] {
    if (FinalizePagePass(m_page, m_pageIndex, false, false, message)) {
      m_continue = FinalizeConvert(m_error, m_warning);
      return;
    }
    // A knowledge source that failed has left its own message.
    if (m_continue && *message != 0 && m_error != nullptr) SL_SafeStrCpy(m_error, message);
    m_continue = false;
  });
  if (!finished) {
    SetError(m_error, errCode("IDS_ERR_CONVERT_PAGE"));
    m_continue = false;
  }
  m_page = nullptr;
  m_state = m_continue ? kDone : kFailed;
  // Called after a failed finish too, and last, when m_page and m_state have their final values.
  if (m_completed != nullptr) HostGuarded([&] { m_completed(m_completedData); });
}
