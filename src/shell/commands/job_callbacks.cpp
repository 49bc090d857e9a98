/*
 * Links the engine of a running job with the user: what the engine reports or asks goes to the
 * procedures of whoever started the job, and messages can end in an alert of the host instead.
 * InitJobCallbacks has to run first, since it fills the table of procedures and the cancel record
 * that the engine's procedures get as data. Those procedures look up their target there and do
 * nothing where it is missing. The last status texts belong to the whole file, not to one job.
 */
#include "shell/commands/job_callbacks.h"

#include <algorithm>
#include <cstring>
#include <initializer_list>

#include "engine/entries.h"
#include "foundation/ping.h"
#include "host/frame.h"
#include "host/tools.h"
#include "shell/commands/job.h"
#include "shell/support/host_text.h"

namespace {

/// Runs a call into the host or the caller; whatever fails there ends it, and nothing else.
template <class Body>
void quietly(Body&& body) noexcept {
  try {
    hostTry(body);
  } catch (...) {
  }
}

struct Text {
  explicit Text(StrIDS id) { mdGetString(id, bytes, sizeof bytes); }
  char bytes[1024] = "";
};

// An empty resource would match every text, as comparing zero characters succeeds, so it counts as
// no match.
bool beginsWith(const char* text, StrIDS id) {
  const Text start(id);
  return start.bytes[0] != 0 && std::strncmp(text, start.bytes, std::strlen(start.bytes)) == 0;
}

// A message comes as finished text without a code, so a refusal is known by the resource it begins
// with; what follows those words does not matter.
bool isRefusal(const char* text) {
  static constexpr StrIDS kRefusals[] = {
      strID("IDS_ERR_PERMIT_OPEN"),   strID("IDS_ERR_PERMIT_COPY"), strID("IDS_ERR_PERMIT_MODIFY"),
      strID("IDS_ERR_PERMIT_SAVEAS"), strID("IDS_ERR_TAG_ALREADY"), strID("IDS_ERR_STRUCT_ALREADY"),
  };
  return std::any_of(std::begin(kRefusals), std::end(kRefusals),
                     [&](StrIDS id) { return beginsWith(text, id); });
}

void showAlert(const char* text, HostReportKind kind) {
  const CQXText message = CQXText::ofUser(text);
  const CQXText button = CQXText::ofUser(Text(strID("IDS_OK")).bytes);
  HostAlertRecord record{};
  record.size = sizeof record;
  record.icon = kind == kHostReportError     ? kHostAlertError
                : kind == kHostReportWarning ? kHostAlertWarning
                                             : kHostAlertNotice;
  record.message = message.text();
  record.unknown24 = 1;
  record.button1 = button.text();
  HostAlertWithParams(&record);
}

/// Status texts come in two levels: what is done, and with what. They stay from one job to the next.
constexpr int kLevels = 2;
char statusTexts[kLevels][kMessageSize];
std::int64_t statusTime = 0;  ///< Processor time in milliseconds when the host last got a text.
constexpr std::int64_t kStatusPause = 1000;

}  // namespace

// Needs options in the talk. The cancel record set up here points into the talk and into its
// options, so neither may move or go away while the engine can still ask.
void InitJobCallbacks(JobTalk* talk) {
  const StructLibCallerOptions& options = *talk->options;
  StructLibCallbacks& callbacks = talk->callbacks;
  callbacks = {};
  switch (options.callerKind) {
    case kCallerOwn:
    case kCallerReports:
      if (options.callerData != nullptr)
        callbacks = *static_cast<const StructLibCallbacks*>(options.callerData);
      break;
    case kCallerCommand: {
      const HostCommand command = static_cast<HostCommand>(options.callerData);
      callbacks.monitor = HostCommandGetProgressMonitor(command);
      callbacks.report = HostCommandGetReportProc(command);
      callbacks.cancel = HostCommandGetCancelProc(command);
      callbacks.monitorData = callbacks.reportData = callbacks.cancelData = command;
      break;
    }
    default:
      callbacks.monitor = HostAppGetProgressMonitor(&callbacks.monitorData);
      callbacks.report = HostAppGetReportProc(&callbacks.reportData);
      callbacks.cancel = HostAppGetCancelProc(&callbacks.cancelData);
  }
  // Set after the copy, which brought the caller's own value along.
  callbacks.size = sizeof callbacks;
  // Without the flag the monitor goes, which ends the status texts as well as the progress value,
  // since both use it. Cancelling has no flag and stays.
  if ((options.flags & kCallerWantsProgress) == 0)
    callbacks.monitor = nullptr, callbacks.monitorData = nullptr;
  if ((options.flags & kCallerWantsTexts) == 0) callbacks.report = nullptr, callbacks.reportData = nullptr;
  talk->cancel = {&callbacks, &talk->options->canceled};
}

// The report procedure, silence and an alert are tried in this order. A job bound to the report
// procedure drops the message when there is none, and kCallerSilent does not hold back reports,
// being tested later.
void ShowJobMessage(const JobTalk& talk, const char* text, HostReportKind kind) {
  if (talk.options == nullptr) return;
  quietly([&] {
    const Text unknown(strID("IDS_ERROR_UNKNOWN"));
    if (text == nullptr || *text == 0) text = unknown.bytes;
    if (talk.toReportProc) {
      if (talk.callbacks.report == nullptr) return;
      const CQXText message = CQXText::ofUser(text);
      talk.callbacks.report(kind, 0, message.text(), nullptr, nullptr, talk.callbacks.reportData);
      return;
    }
    if ((talk.options->flags & kCallerSilent) != 0) return;

    // A cancel notice follows noErrors, too; only warnings and the notice about missing fields
    // look at noWarnings.
    bool silenced = talk.noErrors;
    StrIDS wrapper = strID("IDS_ERROR_WRAPPER");
    if (kind == kHostReportWarning) {
      silenced = talk.noWarnings;
      wrapper = strID("IDS_WARNING_WRAPPER");
    } else if (kind == kHostReportError) {
      if (isRefusal(text)) wrapper = strID("IDS_NOACCESS_WRAPPER");
    } else if (beginsWith(text, strID("IDS_WARN_NO_NEW_FIELDS"))) {
      if (!talk.noWarnings) showAlert(text, kind);
      return;
    } else {
      wrapper = strID("IDS_CANCEL_WRAPPER");
    }
    if (silenced) return;
    char message[2048];
    formatMessage(message, sizeof message, Text(wrapper).bytes, text);
    showAlert(message, kind);
  });
}

void RegisterJobProcessCallbacks(zqStructData* engine, const StructLibCallerOptions& options) {
  if (options.hasProcessCallbacks == 0) return;
  StructLibRegisterForProcessCallBacks(
      engine,
      {options.scratchDocument, options.currentContainer, options.addContainer, options.addObject,
       options.addElement, options.makeElement, options.pageParent, options.setAttribute, options.takeStreams,
       options.pageContent, options.takeContent, options.unused, options.client});
}

void JobFeedbackProc(void* data, std::int32_t level, char* given) {
  const auto* const callbacks = static_cast<const StructLibCallbacks*>(data);
  const char* const text = given != nullptr ? given : "";
  if (callbacks == nullptr || callbacks->monitor == nullptr || callbacks->monitor->setText == nullptr) return;
  // The length is checked for the strcpy below: kMessageSize - 1 characters still fit, and a
  // longer text is dropped, not cut.
  if (level < 1 || level > kLevels || std::strlen(text) >= kMessageSize) return;

  char* const kept = statusTexts[level - 1];
  const bool isNew = std::strcmp(kept, text) != 0;
  if (isNew) std::strcpy(kept, text);
  // Texts of the second level come by the thousand.
  const std::int64_t now = zqIterCB::TimeInMilliSecs();
  // With statusTime at 5000, a second-level text at 6000 is held back and one at 6001 goes on;
  // first-level texts do not wait.
  if (level > 1 && now - statusTime <= kStatusPause) return;
  statusTime = now;
  if (!isNew) return;

  // After "Reading" on level 1, "Page 3" on level 2 is shown as "Reading; Page 3", while a text of
  // level 1 stands alone.
  char shown[kLevels * (kMessageSize + 2)] = "";
  for (int i = 0; i < level; ++i) {
    if (i > 0) SL_SafeStrCat(shown, "; ", sizeof shown);
    SL_SafeStrCat(shown, statusTexts[i], sizeof shown);
  }
  quietly([&] { callbacks->monitor->setText(CQXText::ofUser(shown).text(), callbacks->monitorData); });
}

void JobProgressProc(void* data, std::int32_t value, std::int32_t, std::int32_t) {
  const auto* const callbacks = static_cast<const StructLibCallbacks*>(data);
  if (callbacks == nullptr || callbacks->monitor == nullptr || callbacks->monitor->setValue == nullptr)
    return;
  quietly([&] { callbacks->monitor->setValue(std::clamp(value, 0, 100), callbacks->monitorData); });
}

// A yes is remembered in the options, and from then on the caller's procedure is not asked again.
// When that procedure fails, stop is still false and the work goes on.
std::uint16_t JobCancelProc(void* data) {
  const auto* const record = static_cast<const JobCancelRecord*>(data);
  if (record == nullptr) return 0;
  if (*record->canceled != 0) return 1;
  bool stop = false;
  quietly([&] {
    const StructLibCallbacks& callbacks = *record->callbacks;
    stop = callbacks.cancel != nullptr && callbacks.cancel(callbacks.cancelData) != 0;
  });
  if (stop) *record->canceled = 1;
  return stop;
}

void JobResourceTextProc(void*, std::int32_t index, char* buffer) {
  // The report is written in UTF-8, everything else shown in the encoding of the user interface.
  constexpr int kFirstReportText = stringIndex("IDS_CONF_OFFSET") + 1;
  // Both offsets lie outside the range themselves: with offsets 500 and 600, the texts 501 to 599
  // would go out in UTF-8.
  constexpr int kLastReportText = stringIndex("IDS_PROG_OFFSET") - 1;
  if (buffer == nullptr) return;
  *buffer = 0;
  // The buffer was emptied before, so a lookup that fails before writing leaves an empty text.
  quietly([&] {
    const StrIDS id = StrIDS(index);
    if (index < kFirstReportText || index > kLastReportText) {
      mdGetString(id, buffer, kMessageSize);
      return;
    }
    CQXText text;
    miGetQXText(id, text.text());
    SL_SafeStrCpy(buffer, text.utf8().c_str());
  });
}

void JobAnnotationProc(void*, void* annotation) {
  if (annotation == nullptr) return;
  quietly([&] {
    if (HaveFormsTable()) HostFormFieldWasMade(HostAnnotGetObj(*static_cast<const ObxObj*>(annotation)));
  });
}
