#include "shell/support/texts.h"

#include "host/texts.h"
#include "host/viewer_ui.h"
#include "shell/support/host_text.h"
#include "shell/support/platform.h"
#include "shell/support/resource_context.h"

// The road of a text: index, key, the host's string facility with the resources that are current, filter.

namespace {

constexpr const char* kSuite = "QB Access Suite";
constexpr std::int32_t kSuiteVersion = 3;

HostAccessSuite* gZStringAccessSuite = nullptr;
std::int16_t sUIStringFilter = -1;  ///< The host's preference; -1 until it was read.

void readFromCurrent(const char* key, HostText text) {
  const HostResourceContext context = HostResourceGetContext();
  HostStringSource source = nullptr;
  gZStringAccessSuite->getStringSource(context, &source);
  HostZStringGet(source, key, text);
}

bool known(StrIDS id) { return static_cast<std::uint16_t>(id) < kStringCount; }

}  // namespace

void AcquireZStringSuites() {
  const HostSuiteAccess* const access = HostSuiteGetAccess();
  if (access == nullptr || gZStringAccessSuite != nullptr) return;
  void* suite = nullptr;
  access->acquire(kSuite, kSuiteVersion, &suite);
  gZStringAccessSuite = static_cast<HostAccessSuite*>(suite);
}

void ReleaseZStringSuites() {
  const HostSuiteAccess* const access = HostSuiteGetAccess();
  if (access != nullptr && gZStringAccessSuite != nullptr) access->release(kSuite, kSuiteVersion);
  gZStringAccessSuite = nullptr;
}

void miGetZStringExRaw(const char* key, HostText text) {
  if (text == nullptr) return;
  HostTextMakeEmpty(text);
  if (gZStringAccessSuite == nullptr) AcquireZStringSuites();
  if (gZStringAccessSuite != nullptr) {
    readFromCurrent(key, text);
    void* current = nullptr;
    HostResourceGetCurrent(HostResourceGetContext(), &current);
    if (current != gHandle && gHandle != nullptr && HostTextIsEmpty(text) != 0) {
      // A language library need not hold every text; English is better than none.
      const StWdgResourceContext own(gHandle);
      readFromCurrent(key, text);
    }
  }
  if (sUIStringFilter == -1)
    sUIStringFilter = static_cast<std::int16_t>(HostPrefGetInt("QVPrivate", "uiStringFilter", 0));
  HostTextFilterForUI(text, sUIStringFilter);
}

char* miGetZStringRaw(const char* key, char* buffer, std::uint16_t size) {
  const CQXText text;
  miGetZStringExRaw(key, text.text());
  SL_SafeStrCpy(buffer, HostTextGetEncoded(text.text(), HostAppGetLanguageEncoding()), size);
  return size > 0 && *buffer != 0 ? buffer : nullptr;
}

char* miGetZString(StrIDS id, char* buffer, std::uint16_t size) {
  const StWdgResourceContext context(nullptr);
  return known(id) ? miGetZStringRaw(kStringKeys[id], buffer, size) : nullptr;
}

char* mdGetString(StrIDS id, char* buffer, std::uint16_t size) { return miGetZString(id, buffer, size); }

void miGetQXText(StrIDS id, HostText text) {
  if (text == nullptr) return;
  char buffer[4096] = "";
  mdGetString(id, buffer, sizeof buffer);
  HostTextSetEncoded(text, buffer, HostAppGetLanguageEncoding());
}

void miGetZStringEx(StrIDS id, HostText text) {
  const StWdgResourceContext context(nullptr);
  if (known(id)) miGetZStringExRaw(kStringKeys[id], text);
}

char* miGetZStringFromStrID(const char* key, char* buffer, std::uint16_t size) {
  const StWdgResourceContext context(nullptr);
  return miGetZStringRaw(key, buffer, size);
}

void miGetZStringExFromStrID(const char* key, HostText text) {
  const StWdgResourceContext context(nullptr);
  miGetZStringExRaw(key, text);
}

void miAddZString(const char* key, HostText value) { HostZStringAdd(key, value); }
