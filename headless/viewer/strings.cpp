#include <dlfcn.h>

#include <map>
#include <optional>

#include "headless/calls.h"
#include "headless/plugin.h"
#include "headless/viewer/dialogs.h"
#include "headless/viewer/viewer.h"

// Resources of modules, the string tables among them, and the suites by which they are reached.

struct HostResourceContextRec {
  void* current = nullptr;  ///< What dlopen answered for the module whose resources are in force.
};

/// The texts of one module, by key.
struct HostStringSourceRec {
  std::map<std::string, std::u16string, std::less<>> texts;
};

extern "C" {

HostResource LrxFindResource(void* handle, const char* type, std::int32_t id, const char* name) {
  if (handle == nullptr) return nullptr;
  const auto find = reinterpret_cast<HostFindResource>(::dlsym(handle, "_localFindResource"));
  return find != nullptr ? find(nullptr, id, type, name) : nullptr;
}

std::int32_t LrxSizeofResource(void* handle, HostResource resource) {
  if (handle == nullptr || resource == nullptr) return 0;
  const auto size = reinterpret_cast<HostSizeOfResource>(::dlsym(handle, "_localSizeOfResource"));
  const std::uint32_t bytes = size != nullptr ? size(nullptr, resource) : 0;
  return bytes <= INT32_MAX ? static_cast<std::int32_t>(bytes) : 0;
}

const void* LrxLoadResource(void* handle, HostResource resource) {
  if (handle == nullptr || resource == nullptr) return nullptr;
  const auto load = reinterpret_cast<HostLoadResource>(::dlsym(handle, "_localLoadResource"));
  return load != nullptr ? load(nullptr, resource) : nullptr;
}

}  // extern "C"

namespace headless {

namespace {

HostResourceContextRec context;
std::map<void*, HostStringSourceRec>& sources() {
  static std::map<void*, HostStringSourceRec> all;
  return all;
}
std::map<std::string, std::u16string, std::less<>> added;

constexpr std::string_view kTableMark{"ZString Binary Format\2\1\0\1", 25};

/// Reads big-endian numbers, nothing once the data are at their end.
class Bytes {
 public:
  explicit Bytes(std::string_view data) : data_(data) {}

  std::optional<std::string_view> take(std::uint64_t size) {
    if (size > data_.size() - at_) return {};
    const std::string_view taken = data_.substr(at_, size);
    at_ += size;
    return taken;
  }
  std::optional<std::uint32_t> number() {
    const auto four = take(4);
    return four ? std::optional(numberAt(*four, 0, 4)) : std::nullopt;
  }
  static std::uint32_t numberAt(std::string_view array, std::size_t index, std::size_t width) {
    std::uint32_t value = 0;
    for (std::size_t i = 0; i < width; ++i)
      value = value << 8 | static_cast<unsigned char>(array[index * width + i]);
    return value;
  }

 private:
  std::string_view data_;
  std::size_t at_ = 0;
};

/// Adds the texts of a string table; a damaged one adds what can be read.
void readTable(std::string_view data, HostStringSourceRec& out) {
  Bytes bytes(data);
  const auto mark = bytes.take(kTableMark.size());
  if (!mark || *mark != kTableMark) return;
  const auto localeLength = bytes.number();
  if (!localeLength || !bytes.take(*localeLength) || !bytes.number() || !bytes.take(1)) return;
  const auto keys = bytes.number(), values = bytes.number(), buckets = bytes.number();
  const auto keySize = bytes.number(), valueSize = bytes.number();
  if (!keys || !values || !buckets || !keySize || !valueSize || *keys != *values) return;
  const std::uint64_t count = *keys;
  const auto keyOffsets = bytes.take(count * 4), keyLengths = bytes.take(count * 2);
  const auto valueOffsets = bytes.take(count * 4), valueLengths = bytes.take(count * 2);
  const auto keyArea = bytes.take(*keySize), valueArea = bytes.take(*valueSize);
  if (!keyOffsets || !keyLengths || !valueOffsets || !valueLengths || !keyArea || !valueArea) return;

  const auto part = [](std::string_view area, std::string_view offsets, std::string_view lengths,
                       std::size_t i) -> std::optional<std::string_view> {
    const std::uint32_t offset = Bytes::numberAt(offsets, i, 4), length = Bytes::numberAt(lengths, i, 2);
    if (offset > area.size() || length > area.size() - offset) return {};
    return area.substr(offset, length);
  };
  for (std::size_t i = 0; i < count; ++i) {
    const auto key = part(*keyArea, *keyOffsets, *keyLengths, i);
    const auto value = part(*valueArea, *valueOffsets, *valueLengths, i);
    if (key && value) out.texts.try_emplace(std::string(*key), fromPdfText("\xFE\xFF" + std::string(*value)));
  }
}

HostStringSource sourceOf(void* handle) {
  const auto [place, fresh] = sources().try_emplace(handle);
  if (!fresh || handle == nullptr) return &place->second;
  struct Found {
    void* handle;
    HostStringSource source;
  } found{handle, &place->second};
  const auto each = reinterpret_cast<HostEnumResources>(::dlsym(handle, "_enumResourcesInType"));
  if (each != nullptr)
    each(
        nullptr, "ZDCT",
        [](void*, const char* type, std::int32_t id, void* data) -> std::int32_t {
          const auto& into = *static_cast<Found*>(data);
          const HostResource resource = LrxFindResource(into.handle, type, id, nullptr);
          const void* const bytes = LrxLoadResource(into.handle, resource);
          const std::int32_t size = LrxSizeofResource(into.handle, resource);
          if (bytes != nullptr)
            readTable({static_cast<const char*>(bytes), static_cast<std::size_t>(size)}, *into.source);
          return 1;
        },
        &found);
  return found.source;
}

std::int32_t getSource(HostResourceContext, HostStringSource* out) {
  *out = sourceOf(context.current);
  return 0;
}

const HostAccessSuite accessSuite = {{}, guarded<getSource>};

std::int32_t acquire(const char* name, std::int32_t version, void** out) {
  if (name == nullptr || out == nullptr) return 1;
  const void* const suite = std::string_view(name) == "QB Access Suite" && version <= 3
                                ? static_cast<const void*>(&accessSuite)
                                : findDialogSuite(name, version);
  if (suite == nullptr) return 1;
  *out = const_cast<void*>(suite);
  return 0;
}
std::int32_t release(const char*, std::int32_t) { return 0; }

const HostSuiteAccess* suiteAccess() {
  static const HostSuiteAccess access = {acquire, release};
  return &access;
}

HostResourceContext resourceContext() { return &context; }
void getCurrent(HostResourceContext, void** handle) { *handle = context.current; }
void setCurrent(HostResourceContext, void* handle) { context.current = handle; }

/// The source's own text, else one that was added, else the plug-in's: a language library need not
/// translate everything.
void getText(HostStringSource source, const char* key, HostText out) {
  if (out == nullptr) return;
  out->set({});
  if (key == nullptr) return;
  const auto fill = [&](const auto& texts) {
    const auto found = texts.find(std::string_view(key));
    if (found == texts.end()) return false;
    out->set(std::u16string(found->second));
    return true;
  };
  if ((source != nullptr && fill(source->texts)) || fill(added)) return;
  if (loadedModule() != nullptr) fill(sourceOf(loadedModule())->texts);
}

void addText(const char* key, HostText text) {
  if (key != nullptr && text != nullptr) added[key] = text->units;
}

const TablePart<SuiteTable> suites(0x50000, [](auto& table) {
  table.provide(HostSuiteGetAccess, suiteAccess)
      .provide(HostResourceGetContext, resourceContext)
      .provide(HostResourceGetCurrent, getCurrent)
      .provide(HostResourceSetCurrent, setCurrent);
});

const TablePart<ViewerUITable> texts(0x60000, [](auto& table) {
  table.provide(HostZStringAdd, guarded<addText>).provide(HostZStringGet, guarded<getText>);
});

}  // namespace

void forgetStrings() {
  sources().clear();
  added.clear();
  context.current = nullptr;
}

}  // namespace headless
