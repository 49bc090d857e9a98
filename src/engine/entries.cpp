/*
 * Forwards plain function calls to the engine's methods. Nearly all go through With, which makes
 * the engine's session current for the call and puts the caller's back afterwards, so several
 * engines can take turns. Make builds the engines and turns exceptions into null. The functions
 * for a single page share m_stepPage and m_stepIndex, so they must be called in order, from
 * StructLibInitializePage to StructLibFinalizePage.
 */
#include "engine/entries.h"

#include <new>
#include <optional>
#include <utility>

#include "engine/background.h"
#include "engine/current_session.h"
#include "engine/struct_data.h"
#include "model/page.h"

namespace {

/// Calls a method of the engine, in the engine's own session. A null engine answers false.
template <class Call>
auto With(zqStructData* engine, Call&& call) -> decltype(call(*engine)) {
  using Answer = decltype(call(*engine));
  // A value-initialised answer is false for bool and null for pointers, so one template serves all
  // return types.
  if (engine == nullptr) return Answer{};
  try {
    // Optional because an engine may have no session. It is declared inside the try block, so the
    // caller's session is back before the handler runs.
    std::optional<zqCurrentSession> own;
    // If this session is already current, nothing is switched, neither here nor at the end.
    if (engine->m_session != nullptr) own.emplace(engine->m_session->m_id);
    return call(*engine);
  } catch (...) {  // out of memory: all others end in the engine
    return Answer{};
  }
}

// Engine may be a class derived from zqStructData; the caller gets the base pointer either way.
template <class Engine, class... Args>
zqStructData* Make(zqStructLibOptions* options, Args... args) {
  try {
    return new Engine(options, args...);
  } catch (...) {
    // Covers only a constructor that threw. One that returns reports through the options itself.
    if (options != nullptr) options->success = 0;
    return nullptr;
  }
}

}  // namespace

zqStructData* StructLibInitExt(zqStructLibOptions* options, zqRecognitionMode mode) {
  return Make<zqStructData>(options, mode);
}

zqStructData* StructLibInitialize(zqStructLibOptions* options) {
  return StructLibInitExt(options, zqModeTag);
}

// The address is returned only for comparison or for clearing a variable. Deleting null does
// nothing.
void* StructLibFinalize(zqStructData* engine) {
  void* const was = engine;
  delete engine;
  return was;
}

zqStructData* StructLibBkgInit(zqStructLibOptions* options, zqRecognitionMode mode, _StructLibCookie** cookie,
                               zqBackgroundProc completed, void* data) {
  // The run in the background is not the current one, except while it does a step.
  const zqSessionData* const current = zqSession::GetSessionData();
  // Asking for the session that is already current switches nothing now; the point is the
  // destructor. If building the engine makes session 7 current where 3 was, leaving this function
  // brings 3 back, and where there was none, 0 is set.
  const zqCurrentSession keep(current != nullptr ? current->m_id : 0);
  zqStructData* const engine = Make<zqStructDataBkg>(options, mode, completed, data);
  // Without a place for the cookie the engine is still returned, but nothing here can run its
  // steps.
  if (cookie == nullptr) return engine;
  *cookie = engine != nullptr
                ? new (std::nothrow)
                      _StructLibCookie{engine, &zqStructDataBkg::Cycles,
                                       static_cast<void*>(static_cast<zqStructDataBkg*>(engine))}
                : nullptr;
  // If only the cookie could not be allocated, *cookie is null while the engine is not. It must
  // still be finalized, so callers have to look at both.
  return engine;
}

// The engine is read out before the cookie is deleted and lives on. A missing cookie gives null,
// which StructLibFinalize accepts.
zqStructData* StructLibBkgTerm(_StructLibCookie** cookie) {
  if (cookie == nullptr || *cookie == nullptr) return nullptr;
  zqStructData* const engine = (*cookie)->engine;
  delete *cookie;
  return engine;
}

bool StructLibRegisterForProcessCallBacks(zqStructData* engine,
                                          const zqStructLibProcessCallbacks& callbacks) {
  // The comma drops any result of the method, so true says only that the call was made, not that
  // this record was taken.
  return With(engine, [&](zqStructData& e) { return e.RegisterForProcessCallBacks(callbacks), true; });
}

HostDoc StructLibOpenFile(zqStructData* engine, const char* path, char* error) {
  return With(engine, [&](zqStructData& e) { return e.OpenFile(path, error); });
}

bool StructLibOpenFileAndTemplate(zqStructData* engine, const char* path, const char* templatePath,
                                  char* error) {
  return With(engine, [&](zqStructData& e) { return e.OpenFileAndTemplate(path, templatePath, error); });
}

bool StructLibSaveFile(zqStructData* engine, const char* path, char* error) {
  return With(engine, [&](zqStructData& e) { return e.SaveFile(path, error); });
}

bool StructLibCloseFile(zqStructData* engine, char* error) {
  return With(engine, [&](zqStructData& e) { return e.CloseFile(error); });
}

bool StructLibInitializeDoc(zqStructData* engine, char* error) {
  return With(engine, [&](zqStructData& e) { return e.InitializeDoc(error); });
}

bool StructLibInitializeDocExt(zqStructData* engine, HostDoc document, char* error) {
  return With(engine, [&](zqStructData& e) { return e.InitializeDoc(document, error); });
}

bool StructLibConvertPage(zqStructData* engine, int32_t page, char* error, char* warning) {
  return With(engine, [&](zqStructData& e) { return e.ConvertPage(page, error, warning); });
}

bool StructLibConvertPages(zqStructData* engine, char* error, char* warning) {
  // Goes through the other entry and not through With, which is entered there.
  return StructLibConvertDoc(engine, error, warning);
}

bool StructLibConvertDoc(zqStructData* engine, char* error, char* warning) {
  return With(engine, [&](zqStructData& e) { return e.ConvertDoc(error, warning); });
}

bool StructLibSaveDoc(zqStructData* engine, char* error) {
  return With(engine, [&](zqStructData& e) { return e.SaveDoc(error); });
}

bool StructLibFinalizeDoc(zqStructData* engine, char* error) {
  return With(engine, [&](zqStructData& e) { return e.FinalizeDoc(true, error); });
}

zqPage* StructLibInitializePage(zqStructData* engine, int32_t page, char* error) {
  return With(engine, [&](zqStructData& e) {
    // The index is stored before the call because the later steps take it from the engine, not
    // from their caller.
    e.m_stepIndex = page;
    // Fills m_stepPage by reference. The method's own result is dropped; the page pointer is the
    // answer.
    e.InitializePagePass(e.m_stepPage, page, error);
    return e.m_stepPage;
  });
}

bool StructLibOpenPage(zqStructData* engine, char* error) {
  // The page is passed from the engine's own field, so StructLibInitializePage must have come
  // before.
  return With(engine, [&](zqStructData& e) { return e.OpenPage(e.m_stepPage, e.m_stepIndex, error); });
}

bool StructLibUpdatePage(zqStructData* engine, char* error) {
  return With(engine, [&](zqStructData& e) { return e.UpdatePage(e.m_stepPage, e.m_stepIndex, error); });
}

bool StructLibClosePage(zqStructData* engine, char* error) {
  return With(engine, [&](zqStructData& e) { return e.ClosePage(e.m_stepPage, e.m_stepIndex, error); });
}

bool StructLibFinalizePage(zqStructData* engine, char* error) {
  return With(engine, [&](zqStructData& e) {
    // The field is emptied before the page is finalized, so the engine keeps no pointer to it even
    // if that call throws. A second call passes null.
    zqPage* const page = std::exchange(e.m_stepPage, nullptr);
    return e.FinalizePagePass(page, e.m_stepIndex, false, false, error);
  });
}

bool StructLibDocPass(zqStructData* engine, char* error) {
  // Passing true has untagged pages tagged first, so this also works without an earlier page run.
  return With(engine, [&](zqStructData& e) { return e.DocPass(true, error); });
}

ObxObj* StructLibGetTableStructure(zqStructData* engine, HostPage page, const HostRect* area, char* error) {
  // Area and point exclude each other: this entry passes a null point and the Find variant a null
  // area, and the method serves both.
  return With(engine, [&](zqStructData& e) { return e.GetTableStructure(page, area, nullptr, error); });
}

ObxObj* StructLibFindTableStructure(zqStructData* engine, HostPage page, const HostPoint* point,
                                    char* error) {
  return With(engine, [&](zqStructData& e) { return e.GetTableStructure(page, nullptr, point, error); });
}

bool StructLibGetTableCells(zqStructData* engine, HostPage page, const HostRect* area, char* error) {
  // The same pairing as for the structure calls, with a bool in place of an element.
  return With(engine, [&](zqStructData& e) { return e.GetTableCells(page, area, nullptr, error); });
}

bool StructLibFindTableCells(zqStructData* engine, HostPage page, const HostPoint* point, char* error) {
  return With(engine, [&](zqStructData& e) { return e.GetTableCells(page, nullptr, point, error); });
}

bool StructLibFindFormFields(zqStructData* engine, HostDoc document, int32_t page, const HostRect* area,
                             char* error, char* warning) {
  return With(engine,
              [&](zqStructData& e) { return e.FindFormFields(document, page, area, error, warning); });
}

bool StructLibOrderFormFields(zqStructData* engine, HostDoc document, int32_t page, const HostRect* area,
                              const ObxObj* annotation, char* error) {
  return With(engine,
              [&](zqStructData& e) { return e.OrderFormFields(document, page, area, annotation, error); });
}

const char* StructLibTextKey(int32_t key) {
  // The order must follow the numbers of zqDirectKey, since the key is used directly as index: 1
  // gives "ActualText". More texts than zqNumDirectKeys would not compile.
  static constexpr const char* keys[zqNumDirectKeys] = {"T", "ActualText", "Alt", "Lang", "E"};
  // Both ends are tested because the key is signed; -1 gives null.
  return key >= 0 && key < zqNumDirectKeys ? keys[key] : nullptr;
}
