#include "headless/viewer/run.h"

#include "headless/calls.h"
#include "headless/viewer/viewer.h"
#include "host/core.h"
#include "host/doc_model.h"
#include "host/struct_lib.h"
#include "host/tagged.h"

namespace headless {

namespace {

/// Listens to what the user is told, for plug-ins that tell nobody else how a command ended.
class Listener : public User {
 public:
  Listener() : before_(user()) { setUser(this); }
  ~Listener() override { setUser(&before_); }

  std::int32_t answer(const Message& message) override {
    errors += message.icon == kHostAlertError;
    return before_.answer(message);
  }
  void progress(std::int32_t percent, const std::string& text) override { before_.progress(percent, text); }
  void report(const std::string& path) override { before_.report(path); }
  bool canceled() override { return before_.canceled(); }

  int errors = 0;

 private:
  User& before_;
};

/// Subscribes to the plug-in's own news of its jobs.
class News {
 public:
  News() : table_(own(HostTableGet)(atom(StructLibTable::name), kStructLibVersion)) {
    if (table_ != nullptr)
      callBack<void>("a subscription", table_[19], owner(), reinterpret_cast<HostCallback>(&hear),
                     static_cast<void*>(this));
  }
  ~News() {
    if (table_ != nullptr) callBack<void>("a subscription", table_[20], owner());
  }

  bool exist() const { return table_ != nullptr; }
  bool good = false;

 private:
  static HostAtom owner() { return atom("Tagwright host"); }
  static void hear(HostDoc, std::int32_t action, std::int32_t, void* data) {
    if (action == kTaggingSucceeded || action == kFieldsFound || action == kFieldsOrdered)
      static_cast<News*>(data)->good = true;
    else if (action == kTaggingFailed || action == kFindingFieldsFailed || action == kOrderingFieldsFailed)
      static_cast<News*>(data)->good = false;
  }

  HostTable table_;
};

}  // namespace

Ending runMenuCommand(const std::string& name, HostDoc doc) {
  openView(doc);
  const HostMenuItem item = menuItem(name);
  if (item == nullptr) return Ending::missing;
  if (!isEnabled(item)) return Ending::disabled;
  const std::size_t before = faults().size();
  Listener listener;
  News news;
  const bool ran = choose(item);
  const bool good = news.exist() ? news.good : listener.errors == 0;
  return ran && good && faults().size() == before ? Ending::succeeded : Ending::failed;
}

bool saysTagged(HostDoc doc) {
  return hostSaysTagged([](const auto& operation) { return own(operation); }, doc);
}

bool hasTags(HostDoc doc) {
  return hostHasTags([](const auto& operation) { return own(operation); }, doc);
}

bool isTagged(HostDoc doc) { return saysTagged(doc) && hasTags(doc); }

std::string refusal(HostDoc doc) {
  const auto permissions = own(HostDocGetPermissions);
  return permissions != nullptr && permissions(doc) != 0xFFFF ? "its owner forbids changes" : "";
}

}  // namespace headless
