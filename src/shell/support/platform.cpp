#include "shell/support/platform.h"

#include <dirent.h>
#include <dlfcn.h>
#include <glib.h>
#include <unistd.h>

#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "host/core.h"
#include "host/support.h"
#include "host/tools.h"
#include "shell/support/match_name.h"
#include "shell/support/memory.h"
#include "shell/support/strings.h"

namespace {

void* sLocaleDependentResourceHandle = nullptr;

constexpr const char* kLanguages[] = {"CHS", "CHT", "DAN", "DEU", "ENU", "ESP", "FRA", "ITA",
                                      "JPN", "KOR", "NLD", "NOR", "PTB", "SUO", "SVE"};

/// The language code that the preference names, or else the environment; null for none.
const char* chosenLanguage() {
  const std::int32_t preference = HostPrefGetInt("QVPrivate", "UnixLanguageStartup", 0);
  if (preference == 0) return std::getenv("QUOR_LANG");
  for (const char* const code : kLanguages) {
    if (preference == (code[0] << 16 | code[1] << 8 | code[2])) return code;
  }
  return nullptr;
}

void* loadLibrary(const char* language) {
  char name[64];
  // The environment names a language, not a place: a path would load a module from anywhere.
  if (std::strchr(language, '/') != nullptr ||
      miSnprintf(name, sizeof name, "%s.%s", "Tagwright", language) >= static_cast<std::int32_t>(sizeof name))
    return nullptr;
  dbgprintf("(Plugin) Using sidecar %s\n", name);
  void* library = ::dlopen(name, RTLD_NOW);
  if (library == nullptr) {  // not where the loader searches: it may lie beside the plug-in
    char folder[kAppDirSize];
    mdGetAppDir(folder);
    if (*folder != 0) library = ::dlopen((std::string(folder) + "/" + name).c_str(), RTLD_NOW);
  }
  if (library == nullptr)
    dbgprintf("(Plugin) Could not dlopen %s: %s\tFalling back on English resources\n", name, ::dlerror());
  return library;
}

std::string decimalSeparator() {
  const char* const separator = HostUIGetDecimalSeparator();
  return separator != nullptr && *separator != 0 ? separator : ".";
}

/// The text in memory of the host; a copy of the input when the conversion failed. Frees what GLib made.
char* handedOver(char* converted, const char* text) {
  const char* const result = converted != nullptr ? converted : text;
  auto* const copy =
      static_cast<char*>(miCopyMem(result, static_cast<std::uint32_t>(std::strlen(result)) + 1));
  g_free(converted);
  return copy;
}

}  // namespace

bool mdInit() {
  mdCommonInit();
  return true;
}

bool mdCommonInit() {
  sLocaleDependentResourceHandle = nullptr;
  const char* const language = chosenLanguage();
  if (language != nullptr && miStrcmp(language, "ENU") != 0)
    sLocaleDependentResourceHandle = loadLibrary(language);
  if (sLocaleDependentResourceHandle == nullptr) sLocaleDependentResourceHandle = gHandle;
  return true;
}

void mdTerm() {}
void mdAbout() {}

void* mdGetLocaleDependentResourceHandle() { return sLocaleDependentResourceHandle; }
void mdSetLocaleDependentResourceHandle(void* handle) { sLocaleDependentResourceHandle = handle; }

void dbgprintf(const char*, ...) {}
void mdAssert(...) {}
void mdOutputDebugString(const char* text) {
  if (text != nullptr) std::fputs(text, stderr);
}

std::int32_t mdStricmp(const char* a, const char* b) {
  for (;; ++a, ++b) {
    const int first = std::tolower(static_cast<unsigned char>(*a));
    const int second = std::tolower(static_cast<unsigned char>(*b));
    if (first != second) return first < second ? -1 : 1;
    if (first == 0) return 0;
  }
}

char* mdGetButtonString(StrIDS id, char* buffer, std::uint16_t size) {
  if (size == 0) return buffer;
  *buffer = 0;
  mdGetString(id, buffer, size);
  // No encoding in use has "&" as the second byte of a character.
  char* to = buffer;
  for (const char* from = buffer; *from != 0; ++from) {
    if (*from == '&' && *++from == 0) break;
    *to++ = *from;
  }
  *to = 0;
  return buffer;
}

void mdSwab(const char* from, char* to, std::int32_t size) { ::swab(from, to, size); }

double mdAtof(const char* text) {
  std::string number = text;
  const std::size_t point = number.find('.');
  if (point != std::string::npos) number.replace(point, 1, decimalSeparator());
  return std::atof(number.c_str());
}

void FloatToCString(char* buffer, std::uint32_t size, const char* format, double value) {
  if (size == 0) return;
  miSnprintf(buffer, size, format, value);
  const std::string separator = decimalSeparator();
  char* const at = std::strstr(buffer, separator.c_str());
  if (at == nullptr) return;
  *at = '.';
  std::memmove(at + 1, at + separator.size(), std::strlen(at + separator.size()) + 1);
}

char* unix_locale_from_utf8(const char* text) {
  return text != nullptr ? handedOver(g_locale_from_utf8(text, -1, nullptr, nullptr, nullptr), text)
                         : nullptr;
}
char* unix_locale_to_utf8(const char* text) {
  return text != nullptr ? handedOver(g_locale_to_utf8(text, -1, nullptr, nullptr, nullptr), text) : nullptr;
}

bool mdIsCommandLineSafe(const char* text) {
  return text != nullptr && g_utf8_validate(text, -1, nullptr) != 0 &&
         std::strpbrk(text, ";`$><|'{}*?&") == nullptr;
}

std::int32_t mdGetSystemScrollWidth() { return 15; }

bool mdGetSystemHighlightColor(HostColor* color, bool light) {
  const HostFixed value = light ? kHostFixedOne : 0;
  *color = {1, {value, value, value}};
  return true;
}

void mdFillWindowRect(...) {}

const char* mdReadDir(const char* directory, const char* pattern, DirectoryListing* listing) {
  constexpr std::int32_t kStep = 64;
  *listing = {};
  DIR* const open = ::opendir(directory);
  if (open == nullptr) return nullptr;
  while (const dirent* const item = ::readdir(open)) {
    if (!MatchName(item->d_name, pattern, true)) continue;
    if (listing->count == listing->capacity) {
      const auto size = static_cast<std::uint32_t>(listing->capacity + kStep) * sizeof(char*);
      void* const grown = listing->entries != nullptr
                              ? HostMemRealloc(listing->entries, static_cast<std::uint32_t>(size))
                              : HostMemAlloc(static_cast<std::uint32_t>(size));
      if (grown == nullptr) {
        mdCloseDir(listing);
        break;
      }
      listing->entries = static_cast<char**>(grown);
      listing->capacity += kStep;
    }
    const std::string path = std::string(directory) + "/" + item->d_name;
    char* const entry = miCopyStrImpl(path.c_str());
    if (entry == nullptr) {
      mdCloseDir(listing);
      break;
    }
    listing->entries[listing->count++] = entry;
  }
  ::closedir(open);
  return mdReadNext(listing);
}

const char* mdReadNext(DirectoryListing* listing) {
  return listing->next < listing->count ? listing->entries[listing->next++] : nullptr;
}

void mdCloseDir(DirectoryListing* listing) {
  for (std::int32_t i = 0; i < listing->count; ++i) HostMemFree(listing->entries[i]);
  QXIfNotNullFree(listing->entries);
  *listing = {};
}

std::int32_t mdChdir(const char* path) { return path != nullptr ? ::chdir(path) : -1; }

void mdGetAppDir(char* buffer) {
  const char* const file = HostPluginGetPath(hostExtension);
  const char* const slash = file != nullptr ? std::strrchr(file, '/') : nullptr;
  const std::size_t length = slash != nullptr ? static_cast<std::size_t>(slash - file) : 0;
  miStrncpy_Standard(buffer, length != 0 ? std::string(file, length).c_str() : "", kAppDirSize);
}

HostPath miCreatePathNameOfPluginBinary() {
  const char* const file = HostPluginGetPath(hostExtension);
  return file != nullptr
             ? HostPathFromSpec(HostFileSysGetDefault(), HostAtomFromString("Cstring"), file, nullptr)
             : nullptr;
}

bool UnixGetProductVersion(std::int32_t* major, std::int32_t* minor, std::int32_t* patch, char* date) {
  if (major != nullptr) *major = 8;
  if (minor != nullptr) *minor = 1;
  if (patch != nullptr) *patch = 7;
  if (date != nullptr) std::strcpy(date, "Oct  8 2009");
  return true;
}
