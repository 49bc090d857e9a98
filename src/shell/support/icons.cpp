#include "shell/support/icons.h"

#include <glib.h>

#include <cstring>
#include <map>
#include <memory>
#include <string>

#include "host/frame.h"
#include "host/support.h"
#include "host/viewer_ui.h"
#include "shell/support/memory.h"
#include "shell/support/platform.h"
#include "shell/support/strings.h"

namespace {

bool endsWith(const char* name, const char* ending) {
  const std::size_t length = std::strlen(name), size = std::strlen(ending);
  return length >= size && miStricmp(name + length - size, ending) == 0;
}

HostResource resourceOf(const char* name) {
  const char* const type = endsWith(name, ".png") ? "PNGI" : endsWith(name, ".bundle") ? "BNDL" : nullptr;
  if (type == nullptr) return nullptr;
  GString* const text = g_string_new(name);
  const auto id = static_cast<std::int32_t>(g_string_hash(text));
  g_string_free(text, TRUE);
  return LrxFindResource(mdGetLocaleDependentResourceHandle(), type, id, nullptr);
}

struct HostFree {
  void operator()(void* block) const { HostMemFree(block); }
};

/// A picture that is read when the host first wants to see it.
struct IconFile {
  std::string name;
  HostStream stream = nullptr;
  std::unique_ptr<void, HostFree> data;
};

std::int32_t readIcon(void* buffer, std::int32_t size, void* client) {
  IconFile& icon = *static_cast<IconFile*>(client);
  if (icon.stream == nullptr) {
    std::int32_t length = 0;
    icon.data.reset(mdGetDataFromName(icon.name.c_str(), &length));
    if (icon.data == nullptr) return 0;
    icon.stream = HostStreamOpenMemory(static_cast<const char*>(icon.data.get()), length);
  }
  return HostStreamRead(buffer, 1, size, icon.stream);
}

void closeIcon(void* client) {
  const std::unique_ptr<IconFile> icon(static_cast<IconFile*>(client));
  if (icon->stream != nullptr) HostStreamClose(icon->stream);
}

constexpr HostStreamProcs gFileIconStmHandler = {&HostProc<readIcon>::call, &HostProc<closeIcon>::call};

/// Two streams, one after the other.
struct TwoStreams {
  HostStream streams[2];
  int at = 0;
};

std::int32_t readBoth(void* buffer, std::int32_t size, void* client) {
  TwoStreams& both = *static_cast<TwoStreams*>(client);
  std::int32_t done = 0;
  for (; both.at < 2; ++both.at) {
    if (both.streams[both.at] != nullptr)
      done += HostStreamRead(static_cast<char*>(buffer) + done, 1, size - done, both.streams[both.at]);
    if (done == size) break;
  }
  return done;
}

void closeBoth(void* client) {
  const std::unique_ptr<TwoStreams> both(static_cast<TwoStreams*>(client));
  for (const HostStream stream : both->streams) {
    if (stream != nullptr) HostStreamClose(stream);
  }
}

constexpr HostStreamProcs kBothProcs = {&HostProc<readBoth>::call, &HostProc<closeBoth>::call};

struct LayeredBundle : HostIconBundleRec {
  HostIconBundle layers[2];
};

HostStream pictureOf(HostIconBundle bundle, std::int32_t state) {
  return bundle != nullptr ? bundle->procs->openPicture(bundle, state) : nullptr;
}

HostStream openLayers(HostIconBundle bundle, std::int32_t state) {
  const auto& layered = *static_cast<const LayeredBundle*>(bundle);
  const HostStream bottom = pictureOf(layered.layers[0], state), top = pictureOf(layered.layers[1], state);
  if (bottom == nullptr && top == nullptr) return nullptr;
  return HostStreamOpenWithProcs(&kBothProcs, new TwoStreams{{bottom, top}});
}

void destroyLayers(HostIconBundle bundle) { delete static_cast<LayeredBundle*>(bundle); }

constexpr HostIconBundleProcs kLayerProcs = {&HostProc<openLayers>::call, &HostProc<destroyLayers>::call};

HostIconBundle bundleOf(std::int32_t kind, const HostIconEntry* entries, std::int32_t count) {
  const HostIconBundle bundle = count > 0 ? HostIconBundleNew(kind, entries, count) : nullptr;
  for (std::int32_t i = 0; bundle == nullptr && i < count; ++i) HostStreamClose(entries[i].picture);
  return bundle;
}

}  // namespace

void* mdGetDataFromName(const char* name, std::int32_t* size) {
  void* const handle = mdGetLocaleDependentResourceHandle();
  const HostResource resource = name != nullptr ? resourceOf(name) : nullptr;
  if (resource == nullptr) return nullptr;
  *size = LrxSizeofResource(handle, resource);
  return miCopyMem(LrxLoadResource(handle, resource), static_cast<std::uint32_t>(*size));
}

HostStream mdGetIconDataFromName(const char* name) {
  if (name == nullptr || resourceOf(name) == nullptr) return nullptr;
  return HostStreamOpenWithProcs(&gFileIconStmHandler, new IconFile{name, nullptr, nullptr});
}

HostStream mdGetIconDataFromID(std::int32_t) { return nullptr; }

HostIconBundle mdCreateIconBundle6(std::int32_t kind, std::int32_t idN, std::int32_t idD, std::int32_t idH) {
  HostIconEntry entries[3] = {};
  std::int32_t count = 0, state = 0;
  for (const std::int32_t id : {idN, idD, idH}) {
    const HostStream picture = id != 0 ? mdGetIconDataFromID(id) : nullptr;
    if (picture != nullptr) entries[count++] = {picture, state};
    ++state;
  }
  return bundleOf(kind, entries, count);
}

HostIconBundle mdCreateIconBundle6FromName(const char* nameN, const char* nameD, const char* nameH) {
  HostIconEntry entries[3] = {};
  std::int32_t kind = 0, count = 0, state = 0;
  for (const char* const name : {nameN, nameD, nameH}) {
    const HostStream picture = name != nullptr && *name != 0 ? mdGetIconDataFromName(name) : nullptr;
    if (picture != nullptr) {
      entries[count++] = {picture, state};
      if (std::strstr(name, ".bundle") != nullptr) {  // holds all states
        kind = 1;
        break;
      }
    }
    ++state;
  }
  return bundleOf(kind, entries, count);
}

HostIconBundle miGetIconBundle6FromName(const char* name) {
  static std::map<std::string, HostIconBundle> known;
  if (name == nullptr || std::strlen(name) > 255) return nullptr;
  if (const auto found = known.find(name); found != known.end()) return found->second;
  std::string names[3] = {name, "", ""};
  const std::size_t point = names[0].rfind('.');
  if (point != std::string::npos && point > 0 && std::strchr("NDH", name[point - 1]) != nullptr) {
    names[1] = names[2] = names[0];
    for (int i = 0; i < 3; ++i) names[i][point - 1] = "NDH"[i];
  }
  const HostIconBundle bundle =
      mdCreateIconBundle6FromName(names[0].c_str(), names[1].c_str(), names[2].c_str());
  if (bundle != nullptr) known.emplace(name, bundle);
  return bundle;
}

HostIconBundle IconLayer(HostIconBundle bottom, HostIconBundle top) {
  return new LayeredBundle{{kHostIconBundleMark, kHostIconBundleVersion, &kLayerProcs}, {bottom, top}};
}

void* mdGetBitmap(std::int32_t) { return nullptr; }
HostIconBundle mdGetIconBundle(std::int32_t) { return nullptr; }
std::int32_t mdGetBitmapSize(void*) { return 0; }
void mdReleaseIconBundle(HostIconBundle) {}
void mdReleaseBitmap(void*) {}
