#include "host/core.h"

#include <charconv>
#include <cstdlib>
#include <cstring>

#include "headless/store.h"
#include "headless/viewer/optional_tables.h"
#include "host/support.h"

// Tables and their servers, memory, fixed-point numbers, byte streams.

struct HostTableServerRec {
  std::string name;
  HostTableProvider provider;
};

namespace headless {

namespace {

// Tables that plug-ins offer.

struct OwnTable {
  std::unique_ptr<HostEntry[]> entries;
  std::int32_t count = 0;
  std::uint32_t version = 1;
};

std::vector<std::unique_ptr<HostTableServerRec>> servers;
std::unordered_map<HostTable, OwnTable> ownTables;

HostTableServer serverCreate(const char* name, HostCallback provider, void*, void*) {
  if (name == nullptr || provider == nullptr) return nullptr;
  servers.push_back(std::make_unique<HostTableServerRec>(
      HostTableServerRec{name, reinterpret_cast<HostTableProvider>(provider)}));
  return servers.back().get();
}

HostTable tableNew(HostTableServer, std::int32_t entries) {
  if (entries < 1 || entries > 0xFFFF) raise(kErrorArgument, "a table of impossible size");
  OwnTable table{std::make_unique<HostEntry[]>(static_cast<std::size_t>(entries) + 1), entries};
  const HostTable slots = table.entries.get();
  ownTables.emplace(slots, std::move(table));
  return slots;
}

void tableDestroy(HostTable table) { ownTables.erase(table); }

void tableReplaceEntry(HostTable table, std::int32_t entry, HostCallback procedure, std::int32_t) {
  const auto found = ownTables.find(table);
  if (found == ownTables.end() || entry < 1 || entry > found->second.count)
    raise(kErrorArgument, "no such entry in the table");
  found->second.entries[static_cast<std::size_t>(entry)] = procedure;
}

HostTable tableGet(HostAtom name, std::uint32_t version) {
  const std::string& text = atomText(name);
  if (const HostTable table = findTable(text, version)) return table;
  if (const HostTable table = findOptionalTable(text)) return table;
  for (std::size_t i = 0; i < servers.size(); ++i) {
    if (servers[i]->name != text) continue;
    const HostTable table = servers[i]->provider(servers[i].get(), version);
    if (const auto found = ownTables.find(table); found != ownTables.end()) {
      found->second.version = std::max(found->second.version, version);
      return table;
    }
  }
  return nullptr;
}

std::uint32_t versionOf(HostTable table) {
  if (const auto found = ownTables.find(table); found != ownTables.end()) return found->second.version;
  return tableVersion(table);
}

HostCallback callbackCreate(HostWrapped procedure, HostExtension) { return procedure.entry; }
void callbackDestroy(HostCallback) {}

// Memory, and the text of errors.

void* memAlloc(std::uint32_t bytes) { return std::malloc(bytes != 0 ? bytes : 1); }
void* memRealloc(void* block, std::uint32_t bytes) { return std::realloc(block, bytes != 0 ? bytes : 1); }
void memFree(void* block) { std::free(block); }

void errorGetMessage(std::int32_t code, char* buffer, std::uint32_t size) {
  if (buffer == nullptr || size == 0) return;
  // Plug-ins show this to the user, and the PDF library's own words are meant for programmers.
  std::string text = code == kErrorLibrary ? "damaged or unsupported data" : errorMessage(code);
  if (text.size() >= size) {
    std::size_t end = size - 1;
    while (end > 0 && (text[end] & 0xC0) == 0x80) --end;  // between two characters
    text.resize(end);
  }
  std::memcpy(buffer, text.c_str(), text.size() + 1);
}

// Fixed-point numbers.

HostFixed saturated(__int128 value) {
  if (value > INT32_MAX) return INT32_MAX;
  return value < INT32_MIN ? INT32_MIN : static_cast<HostFixed>(value);
}

HostFixed fixedDiv(HostFixed a, HostFixed b) {
  if (b == 0) return a < 0 ? INT32_MIN : INT32_MAX;
  const std::int64_t top = std::int64_t{a} * kHostFixedOne;
  const std::int64_t half = std::abs(std::int64_t{b}) / 2;
  return saturated((top < 0 ? top - half : top + half) / b);
}

void fixedToCString(HostFixed value, char* buffer, std::int32_t digits) {
  if (buffer == nullptr) return;
  char* end = std::to_chars(buffer, buffer + 30, fromFixed(value), std::chars_format::fixed,
                            std::clamp(digits, 0, 16))
                  .ptr;
  *end = 0;
  if (std::strchr(buffer, '.') != nullptr) {
    while (end[-1] == '0') *--end = 0;
    if (end[-1] == '.') *--end = 0;
  }
  if (std::strcmp(buffer, "-0") == 0) std::strcpy(buffer, "0");
}

void transformPoint(HostPoint* out, const HostMatrix* m, const HostPoint* in) {
  if (out == nullptr || m == nullptr || in == nullptr) raise(kErrorArgument, "no point to transform");
  const auto along = [&](HostFixed x, HostFixed y, HostFixed offset) {
    const __int128 sum = static_cast<__int128>(x) * in->h + static_cast<__int128>(y) * in->v;
    return saturated(((sum + 0x8000) >> 16) + offset);
  };
  *out = {along(m->a, m->c, m->h), along(m->b, m->d, m->v)};
}

// Byte streams.

class BorrowedBytes : public HostStreamRec {
 public:
  BorrowedBytes(const char* bytes, std::size_t size) : at_(bytes), left_(size) {}
  std::int32_t read(char* buffer, std::int32_t size) override {
    const std::size_t count = std::min(left_, static_cast<std::size_t>(size));
    if (count != 0) std::memcpy(buffer, at_, count);
    at_ += count;
    left_ -= count;
    return static_cast<std::int32_t>(count);
  }

 private:
  const char* at_;
  std::size_t left_;
};

class CallerStream : public HostStreamRec {
 public:
  CallerStream(const HostStreamProcs& procs, void* client) : procs_(procs), client_(client) {}
  ~CallerStream() override {
    if (procs_.close != nullptr) procs_.close(client_);
  }
  std::int32_t read(char* buffer, std::int32_t size) override { return procs_.read(buffer, size, client_); }

 private:
  HostStreamProcs procs_;
  void* client_;
};

HostStream streamOpenMemory(const char* bytes, std::int32_t length) {
  return new BorrowedBytes(bytes, bytes != nullptr && length > 0 ? static_cast<std::size_t>(length) : 0);
}

HostStream streamOpenWithProcs(const HostStreamProcs* procs, void* client) {
  if (procs == nullptr || procs->read == nullptr) raise(kErrorArgument, "a stream without a reader");
  return new CallerStream(*procs, client);
}

std::int32_t streamRead(void* buffer, std::int32_t itemSize, std::int32_t count, HostStream stream) {
  if (buffer == nullptr || stream == nullptr || itemSize < 1 || count < 0 || count > INT32_MAX / itemSize)
    raise(kErrorArgument, "nothing to read");
  const std::int32_t wanted = itemSize * count;
  std::int32_t done = 0;
  while (done < wanted) {
    const std::int32_t got = stream->read(static_cast<char*>(buffer) + done, wanted - done);
    if (got <= 0 || got > wanted - done) break;
    done += got;
  }
  return done;
}

void streamClose(HostStream stream) { delete stream; }

const TablePart<CoreTable> tables(0x50000, [](auto& table) {
  table.provide(HostCallbackCreate, callbackCreate)
      .provide(HostCallbackDestroy, callbackDestroy)
      .provide(HostTableGet, guarded<tableGet>);
});

const TablePart<SupportTable> support(0x60000, [](auto& table) {
  table.provide(HostMemAlloc, memAlloc)
      .provide(HostMemRealloc, memRealloc)
      .provide(HostMemFree, memFree)
      .provide(HostErrorGetMessage, guarded<errorGetMessage>)
      .provide(HostTableServerCreate, guarded<serverCreate>)
      .provide(HostTableNew, guarded<tableNew>)
      .provide(HostTableDestroy, guarded<tableDestroy>)
      .provide(HostTableReplaceEntry, guarded<tableReplaceEntry>)
      .provide(HostTableGetVersion, versionOf)
      .provide(HostFixedDiv, fixedDiv)
      .provide(HostFixedToCString, fixedToCString)
      .provide(HostMatrixTransformPoint, guarded<transformPoint>)
      .provide(HostStreamOpenMemory, guarded<streamOpenMemory>)
      .provide(HostStreamOpenWithProcs, guarded<streamOpenWithProcs>)
      .provide(HostStreamRead, guarded<streamRead>)
      .provide(HostStreamClose, streamClose);
});

}  // namespace

void dropTableServers() {
  servers.clear();
  ownTables.clear();
}

}  // namespace headless
