#pragma once
#include "shell/commands/caller_options.h"

class zqStructData;

/// What the engine asks to learn whether it has to stop.
struct JobCancelRecord {
  const StructLibCallbacks* callbacks;
  HostBool* canceled;  ///< The options' own word.
};

/// How a job hears of the user and talks to them. The engine keeps its address while it lives.
struct JobTalk {
  StructLibCallerOptions* options = nullptr;
  StructLibCallbacks callbacks{};
  JobCancelRecord cancel{};
  bool toReportProc = false;  ///< Messages go there, and nowhere else.
  bool noErrors = false;
  bool noWarnings = false;
};

/// Takes progress, cancelling and messages from where the kind of caller has them.
void InitJobCallbacks(JobTalk*);

/// A notice tells that the job was canceled, or that there were no form fields to find.
void ShowJobMessage(const JobTalk&, const char* text, HostReportKind kind);

/// Hands the caller's own procedures for a page's structure to the engine, when the options have them.
void RegisterJobProcessCallbacks(zqStructData* engine, const StructLibCallerOptions&);

// The procedures that the engine gets. The data of the first two is a StructLibCallbacks, of the third a
// JobCancelRecord, and the others take none.
void JobFeedbackProc(void* callbacks, std::int32_t level, char* text);
void JobProgressProc(void* callbacks, std::int32_t value, std::int32_t, std::int32_t);
std::uint16_t JobCancelProc(void* record);
void JobResourceTextProc(void*, std::int32_t index, char* buffer);
void JobAnnotationProc(void*, void* annotation);
