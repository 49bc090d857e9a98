#pragma once
#include "host/core.h"
#include "host/struct_lib.h"

// Who is told what happens to documents: other plug-ins, by way of the exported table, and the shell itself.

/// How much of a document a job is about.
enum StructLibFocus : std::int32_t {
  kFocusDocument = 1,
  kFocusPage = 2,
  kFocusArea = 3,        ///< A part of a page.
  kFocusAnnotation = 4,  ///< One annotation of a page.
};

using StructLibSimpleCallback = void (*)(HostDoc, std::int32_t action, void* data);
using StructLibFocusCallback = void (*)(HostDoc, std::int32_t action, std::int32_t focus, void* data);

// An owner may subscribe several times; each call of Unregister ends one of its subscriptions. All of this
// may happen inside a callback.
void StructLibRegisterForNotificationsImpl(HostAtom owner, StructLibSimpleCallback, void* data);
void StructLibRegisterForNotificationsExImpl(HostAtom owner, StructLibFocusCallback, void* data);
void StructLibUnregisterForNotificationsImpl(HostAtom owner);
void DestroyActionPublisher();  ///< Ends all subscriptions.

/// Tells every subscriber, unless one of them caused this while being told of the same document.
void NotifyClientsOfUpdate(HostDoc, std::int32_t action, StructLibFocus) noexcept;

/// Tells that a job starts, and how it ended, whatever happens in between.
class StructLibNews {
 public:
  StructLibNews(HostDoc document, StructLibAction start, StructLibFocus focus)
      : document_(document), start_(start), focus_(focus) {
    NotifyClientsOfUpdate(document, start, focus);
  }
  ~StructLibNews() { end(false); }
  StructLibNews(const StructLibNews&) = delete;
  StructLibNews& operator=(const StructLibNews&) = delete;

  /// Answers what it is given. Only the first call tells anybody.
  bool end(bool succeeded) {
    if (!ended_) NotifyClientsOfUpdate(document_, start_ + (succeeded ? -1 : 1), focus_);
    ended_ = true;
    return succeeded;
  }

 private:
  HostDoc document_;
  StructLibAction start_;
  StructLibFocus focus_;
  bool ended_ = false;
};
