/*
 * Runs the jobs of the plug-in: tagging, finding tables or their cells, and finding or ordering
 * form fields. Each takes the same path: jobFor gathers the request, PreProcess checks permission
 * and starts an engine, the job's own work runs on it, and PostProcess ends the progress display
 * and the engine. Errors pass between these steps as texts, with null for success. A background
 * tagging job is split in two: it starts in TagwrightPageBkgInt, waits in a map under its cookie,
 * and ends in TagwrightPageBkgTerm.
 */
#include "shell/commands/job.h"

#include <map>
#include <memory>

#include "engine/entries.h"
#include "host/frame.h"
#include "host/tables.h"
#include "host/tools.h"
#include "shell/support/texts.h"

namespace {

/// The error of a job that failed without a message.
constexpr char zqUndefinedError[] = "";

/// One job, from its options to the end of its engine.
struct zqProcessJob {
  zqRecognitionMode mode = zqModeTag;
  HostDoc document = nullptr;
  std::int32_t page = -1;
  StructLibCallerOptions* options = nullptr;
  zqStructLibOptions engineOptions;
  char resourceFolder[kMessageSize] = "";
  _StructLibCookie* cookie = nullptr;
  zqBackgroundProc completed = nullptr;  ///< Background jobs have one, no other does.
  void* completedData = nullptr;
  zqStructData* engine = nullptr;
  JobTalk talk;
  bool showsProgress = false;
};

/// Runs work that answers null or an error text. A text that is thrown is the error, a null one stands for
/// that of the options; anything else that is thrown is an error without a text.
template <class Work>
const char* attempt(const zqProcessJob& job, Work work) {
  // Preset so that work which breaks off without an answer counts as failed, not as done.
  const char* error = zqUndefinedError;
  try {
    if (hostTry([&] { error = work(); }) != 0) return zqUndefinedError;
  } catch (const char* text) {
    return text != nullptr ? text : job.options->error;
  } catch (...) {
    return zqUndefinedError;
  }
  return error;
}

// Writes the string into the caller's error buffer and answers that buffer, so the text reaches
// both the caller and the message shown by run.
const char* message(StructLibCallerOptions& options, StrIDS id) {
  JobResourceTextProc(nullptr, id, options.error);
  return options.error;
}

// Background jobs, callers with kCallerMayAlways and the two table modes are let through without a
// question. For the rest the document must either grant everything or answer 0 to both requests,
// to modify and to save.
bool mayChange(const zqProcessJob& job) {
  if (job.completed != nullptr || (job.options->flags & kCallerMayAlways) != 0) return true;
  if (job.mode == zqModeTable || job.mode == zqModeTableCells) return true;
  return HostDocGetPermissions(job.document) == kHostAllPermissions ||
         (HostDocPermRequest(job.document, 1, kHostPermModify, nullptr) == 0 &&
          HostDocPermRequest(job.document, 1, kHostPermSave, nullptr) == 0);
}

// Takes out the top eight bits and the three flags that concern only the shell. For tagging,
// 0xFF000071 becomes 0x71 by the first mask and 0x01 by the second. The table modes then force
// some options on and others off, whatever the caller asked.
std::uint32_t engineFlags(zqRecognitionMode mode, std::uint32_t flags) {
  constexpr std::uint32_t kEngineBits = 0x00FFFFFF;
  flags &= kEngineBits & ~(kCallerSilent | kCallerWantsTexts | kCallerWantsProgress);
  if (mode != zqModeTable && mode != zqModeTableCells) return flags;
  flags |= zqOptionNoFontEditing | zqOptionUnknownGlyphsWarn;
  // Whoever asks for a table cannot switch off what it takes to make one.
  flags &= ~(zqOptionNoKerningCheck | zqOptionNoLayoutAttributes | zqOptionNoAnnotOrder |
             zqOptionNoWhiteSpaceTables);
  // Cells cannot be found without the table analysis. In zqModeTable the caller's choice stands.
  if (mode == zqModeTableCells) flags &= ~zqOptionNoTableAnalysis;
  return flags;
}

/// Where the engine is to look for files of its own. The plug-in carries all that it needs, so the text stays
/// empty, and no file that lies beside it can change the analysis.
void BuildEngineResourcePaths(char* folder) { *folder = 0; }

// Connects the engine to whoever listens. A procedure in the caller's options wins over the
// monitor or cancel procedure of the callbacks, which is reached through an adapter such as
// JobProgressProc. Needs job.talk to be filled already, since the callbacks are read from there.
void BuildEngineOptions(zqProcessJob& job) {
  StructLibCallerOptions& from = *job.options;
  StructLibCallbacks& callbacks = job.talk.callbacks;
  zqStructLibOptions& to = job.engineOptions;
  to = {};
  BuildEngineResourcePaths(job.resourceFolder);
  to.programPath = job.resourceFolder;
  to.reportPath = from.reportPath;
  to.documentPath = from.documentPath;
  to.documentName = from.documentName;
  to.optionFlags = engineFlags(job.mode, from.flags);
  if (job.mode == zqModeFindFields) to.annotationProc = JobAnnotationProc;

  const HostProgressMonitor* const monitor = callbacks.monitor;
  // Progress and texts need their flag as well as a receiver; without the flag even the caller's
  // own procedure is left out. Cancelling, further down, depends on no flag.
  if ((from.flags & kCallerWantsProgress) != 0) {
    if (from.progressProc != nullptr) {
      to.progressProc = from.progressProc;
      to.progressData = from.progressData;
      to.progressKind = from.progressKind;
    } else if (monitor != nullptr && monitor->setValue != nullptr) {
      to.progressProc = JobProgressProc;
      to.progressData = &callbacks;
      // A run over the whole document has page -1 and gets kind 1; a single page gets kind 2.
      to.progressKind = job.page < 0 ? 1 : 2;
    }
  }
  if ((from.flags & kCallerWantsTexts) != 0) {
    if (from.feedbackProc != nullptr) {
      to.feedbackProc = from.feedbackProc;
      to.feedbackData = from.feedbackData;
      to.feedbackFlag = from.feedbackFlag;
    } else if (monitor != nullptr && monitor->setText != nullptr) {
      to.feedbackProc = JobFeedbackProc;
      to.feedbackData = &callbacks;
      to.feedbackFlag = 1;
    }
  }
  if (from.cancelProc != nullptr) {
    to.cancelProc = from.cancelProc;
    to.cancelData = from.cancelData;
  } else if (callbacks.cancel != nullptr) {
    to.cancelProc = JobCancelProc;
    to.cancelData = &job.talk.cancel;
  }
  to.failureProc = from.failureProc;
  to.failureData = from.failureData;
  to.resourceProc = JobResourceTextProc;
}

void beginProgress(zqProcessJob& job) {
  const HostProgressMonitor* const monitor = job.talk.callbacks.monitor;
  if (monitor == nullptr || job.completed != nullptr) return;
  void* const data = job.talk.callbacks.monitorData;
  // Set before the monitor is called, so that PostProcess also calls its end procedure when one of
  // these calls raises an error. Such an error does not stop the job.
  job.showsProgress = true;
  hostTry([&] {
    if (monitor->begin != nullptr) monitor->begin(data);
    if (monitor->setDuration != nullptr) monitor->setDuration(100, data);
    if (monitor->setValue != nullptr) monitor->setValue(0, data);
  });
}

/// Everything up to an engine that can work. Null, or why there is none.
const char* PreProcess(zqProcessJob& job) {
  // Everything later relies on this check: attempt and the work of each job use the options
  // without testing them.
  if (job.options == nullptr) return zqUndefinedError;
  StructLibCallerOptions& options = *job.options;
  job.talk.options = &options;
  return attempt(job, [&]() -> const char* {
    // A record may come back from an earlier job, with what went wrong then.
    options.canceled = 0;
    options.error[0] = options.warning[0] = 0;

    // A host that wants quiet loses warnings and the report, but still gets errors; the silent
    // flag suppresses both errors and warnings.
    const bool quiet = QueryFeatureTable();
    const bool silent = (options.flags & kCallerSilent) != 0;
    job.talk.toReportProc = options.callerKind == kCallerReports || options.callerKind == kCallerCommand;
    job.talk.noErrors = silent;
    job.talk.noWarnings = silent || quiet;
    // Comes before beginProgress and BuildEngineOptions, as both read the callbacks. The
    // permission check that follows stands ahead of them, so a refused job shows no progress and
    // starts no engine.
    InitJobCallbacks(&job.talk);
    if (!mayChange(job)) return message(options, strID("IDS_ERR_PERMIT_MODIFY"));
    // Cleared in the caller's own record, before the engine is given a pointer to it.
    if (quiet) options.reportPath[0] = 0;
    beginProgress(job);
    HaveSpellTable();

    BuildEngineOptions(job);
    job.engine = job.completed != nullptr ? StructLibBkgInit(&job.engineOptions, job.mode, &job.cookie,
                                                             job.completed, job.completedData)
                                          : StructLibInitExt(&job.engineOptions, job.mode);
    // There may be an engine although its start failed. It stays in job.engine, so that the
    // clean-up still finalizes it.
    if (job.engine == nullptr || job.engineOptions.success == 0)
      return message(options, strID("IDS_FAIL_PDF_INIT"));
    RegisterJobProcessCallbacks(job.engine, options);
    return nullptr;
  });
}

// Works after any outcome of PreProcess, even null options, for then neither showsProgress nor
// engine is set. The monitor's end procedure runs inside attempt, so an error there cannot keep
// the engine from being finalized.
void PostProcess(zqProcessJob& job) {
  const StructLibCallbacks& callbacks = job.talk.callbacks;
  if (job.showsProgress && callbacks.monitor->end != nullptr)
    attempt(job, [&]() -> const char* { return callbacks.monitor->end(callbacks.monitorData), nullptr; });
  if (job.engine != nullptr) StructLibFinalize(job.engine);
}

/// A whole job. The work gets the engine and the buffer for its error, and answers whether it succeeded.
template <class Work>
bool run(zqProcessJob& job, Work work) {
  const char* error = PreProcess(job);
  if (error == nullptr)
    error = attempt(job, [&]() -> const char* {
      return work(job.engine, job.options->error) ? nullptr : job.options->error;
    });
  // Shown while the progress display and engine still exist. A job that the user canceled is
  // reported as a notice, not as an error. Without options there is no one to tell, and the answer
  // is just false.
  if (error != nullptr && job.options != nullptr)
    ShowJobMessage(job.talk, error, job.options->canceled != 0 ? kHostReportNotice : kHostReportError);
  PostProcess(job);
  return error == nullptr;
}

/// The warnings stand in the report, if there is one.
void showWarnings(const zqProcessJob& job, HostReportKind kind) {
  // Looks at the path after the engine's work, so a report path that was emptied on the way lets
  // the warnings through as a message.
  if (job.options->reportPath[0] == 0 && job.options->warning[0] != 0)
    ShowJobMessage(job.talk, job.options->warning, kind);
}

zqProcessJob jobFor(zqRecognitionMode mode, HostDoc document, std::int32_t page,
                    StructLibCallerOptions* options) {
  zqProcessJob job;
  job.mode = mode;
  job.document = document;
  job.page = page;
  job.options = options;
  return job;
}

zqProcessJob jobFor(zqRecognitionMode mode, HostPage page, StructLibCallerOptions* options) {
  return jobFor(mode, HostPageGetDoc(page), HostPageGetNumber(page), options);
}

/// Background runs between their two calls: the engine points into them.
std::map<const _StructLibCookie*, std::unique_ptr<zqProcessJob>>& backgroundJobs() {
  static std::map<const _StructLibCookie*, std::unique_ptr<zqProcessJob>> all;
  return all;
}

}  // namespace

// The steps are chained, so the first that fails ends the job with its text in the error buffer. A
// caller with its own process callbacks gets the document finalized in place of saved. Warnings
// are shown only if every step succeeded.
bool TagwrightInt(HostDoc document, std::int32_t page, StructLibCallerOptions* options) {
  zqProcessJob job = jobFor(zqModeTag, document, page, options);
  return run(job, [&](zqStructData* engine, char* error) {
    const bool done = StructLibInitializeDocExt(engine, document, error) &&
                      (page >= 0 ? StructLibConvertPage(engine, page, error, options->warning)
                                 : StructLibConvertDoc(engine, error, options->warning)) &&
                      (options->hasProcessCallbacks != 0 ? StructLibFinalizeDoc(engine, error)
                                                         : StructLibSaveDoc(engine, error));
    if (done) showWarnings(job, kHostReportWarning);
    return done;
  });
}

ObxObj MakeTableInt(HostPage page, const HostRect* area, const HostPoint* point,
                    StructLibCallerOptions* options) {
  zqProcessJob job = jobFor(zqModeTable, page, options);
  // The answer if the job fails at any stage. A point, if given, decides the search and the area
  // is then ignored; without one the area is used.
  ObxObj result = HostObjNewNull();
  run(job, [&](zqStructData* engine, char* error) {
    const ObxObj* const table = point == nullptr ? StructLibGetTableStructure(engine, page, area, error)
                                                 : StructLibFindTableStructure(engine, page, point, error);
    if (table != nullptr) result = *table;  // the engine takes its place with it
    return table != nullptr;
  });
  return result;
}

bool MakeTableCellsInt(HostPage page, const HostRect* area, const HostPoint* point,
                       StructLibCallerOptions* options) {
  zqProcessJob job = jobFor(zqModeTableCells, page, options);
  return run(job, [&](zqStructData* engine, char* error) {
    return point == nullptr ? StructLibGetTableCells(engine, page, area, error)
                            : StructLibFindTableCells(engine, page, point, error);
  });
}

bool FindFormFieldsInt(HostDoc document, std::int32_t page, const HostRect* area,
                       StructLibCallerOptions* options) {
  zqProcessJob job = jobFor(zqModeFindFields, document, page, options);
  return run(job, [&](zqStructData* engine, char* error) {
    if (!StructLibFindFormFields(engine, document, page, area, error, options->warning)) return false;
    showWarnings(job, kHostReportNotice);
    return true;
  });
}

bool OrderFormFieldsInt(HostDoc document, std::int32_t page, const HostRect* area, const ObxObj* annotation,
                        StructLibCallerOptions* options) {
  zqProcessJob job = jobFor(zqModeOrderFields, document, page, options);
  return run(job, [&](zqStructData* engine, char* error) {
    return StructLibOrderFormFields(engine, document, page, area, annotation, error);
  });
}

_StructLibCookie* TagwrightPageBkgInt(HostDoc document, std::int32_t page, StructLibCallerOptions* options,
                                      zqBackgroundProc completed, void* data) {
  // A completion procedure is what marks a job as a background one, in PreProcess as well, so none
  // can start without it.
  if (completed == nullptr) return nullptr;
  auto job = std::make_unique<zqProcessJob>(jobFor(zqModeTag, document, page, options));
  job->completed = completed;
  job->completedData = data;
  const char* error = PreProcess(*job);
  if (error == nullptr)
    error = attempt(*job, [&]() -> const char* {
      // With a negative page the document is only initialized here and no page is converted.
      return StructLibInitializeDocExt(job->engine, document, options->error) &&
                     (page < 0 || StructLibConvertPage(job->engine, page, options->error, options->warning))
                 ? nullptr
                 : options->error;
    });
  _StructLibCookie* cookie = job->cookie;
  if (error == nullptr && cookie != nullptr) {
    // Moves the pointer and not the job, so what the engine points to stays in place until
    // TagwrightPageBkgTerm.
    backgroundJobs()[cookie] = std::move(job);
    return cookie;
  }
  // No message is shown on this path; the caller sees null. The background run is ended first and
  // the engine finalized after it, the same order as in TagwrightPageBkgTerm.
  StructLibBkgTerm(&cookie);
  if (job->engine != nullptr) StructLibFinalize(job->engine);
  return nullptr;
}

bool TagwrightPageBkgTerm(_StructLibCookie** cookie, char* error) {
  if (cookie == nullptr || *cookie == nullptr) return false;
  // Taken out of the map while the cookie is still intact, but held until this function returns,
  // because the engine uses the job's options up to StructLibFinalize.
  const auto job = backgroundJobs().extract(*cookie);
  zqStructData* const engine = StructLibBkgTerm(cookie);
  *cookie = nullptr;
  const bool done = StructLibFinalizeDoc(engine, error);
  if (engine != nullptr) StructLibFinalize(engine);
  return done;
}

// The table is checked first, so the host's function is called only where it is offered.
bool QueryFeatureTable() { return hostOffers<FeatureTable>(1) && HostFeatureWantsQuiet() != 0; }
bool HaveFormsTable() { return hostOffers<FormTable>(0x10002); }
// The same version that zqSpellInf::InitSpell asks for.
bool HaveSpellTable() { return hostOffers<SpellTable>(0x10003); }

void RaiseHostError1() { hostRaise(1); }
