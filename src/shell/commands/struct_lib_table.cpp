/*
 * Offers Tagwright's jobs to other plug-ins as a table of host callbacks. An entry typically turns
 * its page into a document and page number, wraps the caller's options, and passes both to a
 * function of the job code; -1 as page number stands for the whole document. Jobs with news create
 * a StructLibNews first, so subscribers hear of the start before the work and of the end after it.
 * Background runs outlast their first call, so their options stay in a map under their cookie
 * until the run ends. ProvideStructLibHFTServer fills the table once, and DestroyStructLibHFT ends
 * the runs before the table.
 */
#include "shell/commands/struct_lib_table.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <memory>
#include <type_traits>
#include <utility>

#include "host/doc_model.h"
#include "host/frame.h"
#include "host/support.h"
#include "shell/commands/job.h"
#include "shell/commands/subscribers.h"

namespace {

// Set by the first successful request, and null again after DestroyStructLibHFT.
HostTable gStructLibHFT = nullptr;

/// A record that another plug-in filled may hold texts without an end.
void endTexts(StructLibCallerOptions& options) {
  // A text that fills its whole buffer loses its last character to the zero.
  for (char* const text :
       {options.error, options.reportPath, options.warning, options.documentPath, options.documentName})
    text[kMessageSize - 1] = 0;
}

/// A copy to work on, whatever the length of the caller's record.
class OptionsCopy {
 public:
  // Copies the smaller of the two sizes: a shorter record leaves the remaining fields at their
  // defaults, and a longer one is cut to the fields known here.
  explicit OptionsCopy(const StructLibCallerOptions* from) : given_(from != nullptr) {
    if (!given_) return;
    std::memcpy(static_cast<void*>(&copy_), from, std::min<std::size_t>(from->length, sizeof copy_));
    endTexts(copy_);
  }
  // Null stays null, so the job can tell that no options were given. The pointer leads into this
  // object; a temporary in an argument list lives until the whole expression is done, which covers
  // the job.
  operator StructLibCallerOptions*() { return given_ ? &copy_ : nullptr; }

 private:
  bool given_;
  StructLibCallerOptions copy_{};
};

/// The caller's own record, in which they read what happened. A short one is stood in for; giveBack copies as
/// much as it has room for.
class OptionsInPlace {
 public:
  // A length of 0 counts as a full record, which is then used directly. Any other length below the
  // full size gets a complete copy, so that the job can write to every field without running past
  // the caller's memory.
  explicit OptionsInPlace(StructLibCallerOptions* options) : caller_(options) {
    if (options == nullptr) return;
    if (options->length == 0 || options->length >= sizeof *options)
      endTexts(*options);
    else
      full_ = std::make_unique<OptionsCopy>(options);
  }
  OptionsInPlace(const OptionsInPlace&) = delete;
  OptionsInPlace& operator=(const OptionsInPlace&) = delete;

  operator StructLibCallerOptions*() { return full_ != nullptr ? *full_ : caller_; }

  // Does nothing when the job wrote straight into the caller's record. It may be called more than
  // once, as a background run does after its start and at its end.
  void giveBack() {
    if (full_ == nullptr) return;
    StructLibCallerOptions& from = *static_cast<StructLibCallerOptions*>(*full_);
    const std::size_t length = caller_->length;
    char* const end = reinterpret_cast<char*>(&from) + length;
    // A text that the short length cuts through needs an end within the part that is copied. If a
    // text began at offset 100 and the record were 150 bytes long, byte 149 would become zero,
    // provided that the text reaches beyond offset 150.
    for (char* const text : {from.error, from.reportPath, from.warning, from.documentPath, from.documentName})
      if (text < end && end < text + kMessageSize) end[-1] = 0;
    // Copies no more than the caller's length, so that memory behind a short record stays
    // untouched.
    std::memcpy(static_cast<void*>(caller_), &from, length);
  }

 private:
  StructLibCallerOptions* caller_;
  std::unique_ptr<OptionsCopy> full_;
};

struct BackgroundRun {
  HostDoc document;
  // Held by pointer so that its address stays the same when the run moves into the map: the run
  // may still write through the pointer it was started with.
  std::unique_ptr<OptionsInPlace> options;  ///< What it writes into, until it ends.
};
// A cookie counts as valid exactly while it is a key here. Lookups compare the pointer and do not
// read what it points to.
std::map<_StructLibCookie*, BackgroundRun> backgroundRuns;

// The news is told before the options are copied and the job starts. Should the job throw, end is
// not reached and the destructor of news reports a failure.
HostBool TagwrightDoc(HostDoc document, StructLibCallerOptions* options) {
  StructLibNews news(document, kTaggingStarts, kFocusDocument);
  return news.end(TagwrightInt(document, -1, OptionsCopy(options)));
}
HostBool TagwrightPage(HostPage page, StructLibCallerOptions* options) {
  const HostDoc document = HostPageGetDoc(page);
  StructLibNews news(document, kTaggingStarts, kFocusPage);
  return news.end(TagwrightInt(document, HostPageGetNumber(page), OptionsCopy(options)));
}
// Creates no StructLibNews, so no subscriber hears of it. The messages reach a short record
// through giveBack, which has to follow the job.
HostBool TagwrightPageSilent(HostPage page, StructLibCallerOptions* options) {
  OptionsInPlace inPlace(options);
  const bool done = TagwrightInt(HostPageGetDoc(page), HostPageGetNumber(page), inPlace);
  inPlace.giveBack();
  return done;
}

// The area and the point exclude each other: each entry passes null for the one that it was not
// given. These table entries tell no news.
ObxObj MakeTable(HostPage page, const HostRect* area, StructLibCallerOptions* options) {
  return MakeTableInt(page, area, nullptr, OptionsCopy(options));
}
ObxObj MakeTableAlt(HostPage page, const HostPoint* point, StructLibCallerOptions* options) {
  return MakeTableInt(page, nullptr, point, OptionsCopy(options));
}
HostBool MakeTableCells(HostPage page, const HostRect* area, StructLibCallerOptions* options) {
  return MakeTableCellsInt(page, area, nullptr, OptionsCopy(options));
}
HostBool MakeTableCellsAlt(HostPage page, const HostPoint* point, StructLibCallerOptions* options) {
  return MakeTableCellsInt(page, nullptr, point, OptionsCopy(options));
}

// Serves the page and the area entries. A null area means the whole page; the focus is what
// subscribers are told and does not depend on the area.
HostBool FindFields(HostPage page, const HostRect* area, StructLibCallerOptions* options,
                    StructLibFocus focus) {
  const HostDoc document = HostPageGetDoc(page);
  StructLibNews news(document, kFindingFieldsStarts, focus);
  return news.end(FindFormFieldsInt(document, HostPageGetNumber(page), area, OptionsCopy(options)));
}
HostBool FindFormFieldsDoc(HostDoc document, StructLibCallerOptions* options) {
  StructLibNews news(document, kFindingFieldsStarts, kFocusDocument);
  return news.end(FindFormFieldsInt(document, -1, nullptr, OptionsCopy(options)));
}
HostBool FindFormFieldsPage(HostPage page, StructLibCallerOptions* options) {
  return FindFields(page, nullptr, options, kFocusPage);
}
HostBool FindFormFieldsPageEx(HostPage page, const HostRect* area, StructLibCallerOptions* options) {
  return FindFields(page, area, options, kFocusArea);
}

// Shared by three entries: both pointers null for a whole page, or one of them set for an area or
// a single annotation.
HostBool OrderFields(HostPage page, const HostRect* area, const ObxObj* annotation,
                     StructLibCallerOptions* options, StructLibFocus focus) {
  const HostDoc document = HostPageGetDoc(page);
  StructLibNews news(document, kOrderingFieldsStarts, focus);
  return news.end(
      OrderFormFieldsInt(document, HostPageGetNumber(page), area, annotation, OptionsCopy(options)));
}
HostBool OrderFormFieldsDoc(HostDoc document, StructLibCallerOptions* options) {
  StructLibNews news(document, kOrderingFieldsStarts, kFocusDocument);
  return news.end(OrderFormFieldsInt(document, -1, nullptr, nullptr, OptionsCopy(options)));
}
HostBool OrderFormFieldsPage(HostPage page, StructLibCallerOptions* options) {
  return OrderFields(page, nullptr, nullptr, options, kFocusPage);
}
HostBool OrderFormFieldsPageEx(HostPage page, const HostRect* area, StructLibCallerOptions* options) {
  return OrderFields(page, area, nullptr, options, kFocusArea);
}
HostBool OrderFormFieldsPageEx2(HostPage page, const ObxObj* annotation, StructLibCallerOptions* options) {
  return OrderFields(page, nullptr, annotation, options, kFocusAnnotation);
}

_StructLibCookie* TagwrightPageBkgInit(HostPage page, StructLibCallerOptions* options,
                                       zqBackgroundProc completed, void* data) {
  // On the heap, because the options must outlive this call if the run starts.
  auto inPlace = std::make_unique<OptionsInPlace>(options);
  _StructLibCookie* const cookie =
      TagwrightPageBkgInt(HostPageGetDoc(page), HostPageGetNumber(page), *inPlace, completed, data);
  // Gives a short record what the start wrote, even when no run came of it.
  inPlace->giveBack();
  // Without a cookie there is no run to remember, and the options are freed on return.
  if (cookie != nullptr) backgroundRuns[cookie] = {HostPageGetDoc(page), std::move(inPlace)};
  return cookie;
}
HostBool TagwrightPageBkgEnd(void*, _StructLibCookie** cookie, char* error) {
  if (cookie == nullptr) return 0;
  // Taken out of the map before the run is ended, so that a call arriving in the meantime cannot
  // find the cookie and end it twice. The extracted node keeps the options alive to the end of
  // this function.
  const auto run = backgroundRuns.extract(*cookie);
  // An unknown cookie, or one that EndBackgroundRuns has ended, is cleared for the caller without
  // being read.
  if (run.empty()) {
    *cookie = nullptr;
    return 0;
  }
  const bool done = TagwrightPageBkgTerm(cookie, error);
  // Has to follow the end of the run, which may still write messages.
  run.mapped().options->giveBack();
  return done;
}
StructLibCycleProc GetResultPair(void*, _StructLibCookie* cookie, void** argument) {
  // Checked before the cookie is read, since an ended one may point to freed memory.
  if (backgroundRuns.count(cookie) == 0) return nullptr;
  if (argument != nullptr) *argument = cookie->data;
  return cookie->cycle;
}

// The table knows callbacks by one general type. The caller must pass a function with exactly the
// parameters of StructLibSimpleCallback, as the cast cannot check it.
void RegisterForNotifications(HostAtom owner, HostCallback callback, void* data) {
  StructLibRegisterForNotificationsImpl(owner, reinterpret_cast<StructLibSimpleCallback>(callback), data);
}
void RegisterForNotificationsEx(HostAtom owner, HostCallback callback, void* data) {
  StructLibRegisterForNotificationsExImpl(owner, reinterpret_cast<StructLibFocusCallback>(callback), data);
}

// The unnamed parameter serves to deduce the entry number and its signature. A procedure that does
// not fit the declared entry fails to compile instead of being called wrongly through the table.
template <auto Procedure, unsigned Entry, class Signature>
void fill(const StructLibOp<Entry, Signature>&) {
  static_assert(std::is_same_v<decltype(Procedure), Signature*>);
  HostTableReplaceEntry(gStructLibHFT, Entry, hostCallback<Procedure>(), 0);
}

}  // namespace

HostTable ProvideStructLibHFTServer(HostTableServer server, std::uint32_t version) {
  // Older versions get the same table; a request for a newer one is refused.
  if (version > kStructLibVersion) return nullptr;
  // Later requests share the first table, whatever server they name.
  if (gStructLibHFT != nullptr) return gStructLibHFT;
  // Stored before the entries are filled, because fill writes to the global.
  gStructLibHFT = HostTableNew(server, StructLibTable::top);
  if (gStructLibHFT == nullptr) return nullptr;
  fill<TagwrightDoc>(StructLibHFTTagwrightDoc);
  fill<TagwrightPage>(StructLibHFTTagwrightPage);
  fill<TagwrightPageSilent>(StructLibHFTTagwrightPageSilent);
  fill<MakeTable>(StructLibHFTMakeTable);
  fill<MakeTableAlt>(StructLibHFTMakeTableAlt);
  fill<MakeTableCells>(StructLibHFTMakeTableCells);
  fill<MakeTableCellsAlt>(StructLibHFTMakeTableCellsAlt);
  fill<FindFormFieldsDoc>(StructLibHFTFindFormFieldsDoc);
  fill<FindFormFieldsPage>(StructLibHFTFindFormFieldsPage);
  fill<FindFormFieldsPageEx>(StructLibHFTFindFormFieldsPageEx);
  fill<OrderFormFieldsDoc>(StructLibHFTOrderFormFieldsDoc);
  fill<OrderFormFieldsPage>(StructLibHFTOrderFormFieldsPage);
  fill<OrderFormFieldsPageEx>(StructLibHFTOrderFormFieldsPageEx);
  fill<OrderFormFieldsPageEx2>(StructLibHFTOrderFormFieldsPageEx2);
  fill<TagwrightPageBkgInit>(StructLibHFTTagwrightPageBkgInit);
  fill<TagwrightPageBkgEnd>(StructLibHFTTagwrightPageBkgTerm);
  fill<GetResultPair>(StructLibHFTGetResultPair);
  fill<RegisterForNotifications>(StructLibHFTRegisterForNotifications);
  fill<RegisterForNotificationsEx>(StructLibHFTRegisterForNotificationsEx);
  fill<StructLibUnregisterForNotificationsImpl>(StructLibHFTUnregisterForNotifications);
  return gStructLibHFT;
}

void EndBackgroundRuns(HostDoc document) {
  // The end of a run gets a copy of the cookie, because the key in the map must not change. Each
  // run is ended within its own hostTry, so an error in one does not keep the others from ending,
  // and its entry is erased either way.
  std::erase_if(backgroundRuns, [&](const auto& run) {
    if (document != nullptr && run.second.document != document) return false;
    _StructLibCookie* cookie = run.first;
    char error[kMessageSize] = "";
    hostTry([&] { TagwrightPageBkgTerm(&cookie, error); });
    return true;
  });
}

void DestroyStructLibHFT() {
  EndBackgroundRuns(nullptr);
  // The global is cleared before the table is destroyed, so it does not point to a dying table.
  if (gStructLibHFT != nullptr) HostTableDestroy(std::exchange(gStructLibHFT, nullptr));
  DestroyActionPublisher();
}
