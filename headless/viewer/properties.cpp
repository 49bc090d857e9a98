#include <time.h>

#include <chrono>
#include <cstdlib>

#include "headless/calls.h"
#include "headless/files.h"
#include "headless/texts.h"

// Property stores and times.

std::unique_ptr<HostCabRec> HostCabRec::copy() const {
  auto result = std::make_unique<HostCabRec>();
  for (const auto& [key, value] : entries) {
    if (const auto* const store = std::get_if<std::unique_ptr<HostCabRec>>(&value))
      result->entries.emplace(key, *store != nullptr ? (*store)->copy() : nullptr);
    else if (const auto* const text = std::get_if<std::u16string>(&value))
      result->entries.emplace(key, *text);
    else if (const auto* const pointer = std::get_if<Pointer>(&value))
      result->entries.emplace(key, *pointer);
    else
      result->entries.emplace(key, std::get<bool>(value));
  }
  return result;
}

/// A point in time, and the zone in which it is told.
struct HostTimeRec {
  std::int64_t milliseconds = 0;  ///< Since 1970 in UTC.
  std::int32_t offset = 0;        ///< Minutes east.
};

namespace headless {

namespace {

HostCabRec& of(HostCab store) {
  if (store == nullptr) raise(kErrorArgument, "no property store");
  return *store;
}
const char* keyText(const char* key) {
  if (key == nullptr) raise(kErrorArgument, "no key");
  return key;
}

HostCab newStore() { return new HostCabRec; }
HostCab fromTable(const HostCabEntry* entry) {
  auto store = std::make_unique<HostCabRec>();
  for (; entry != nullptr && entry->key != nullptr; ++entry) {
    const std::string type = entry->type != nullptr ? entry->type : "";
    if (type == kHostCabBool)
      store->entries[entry->key] = entry->value != 0;
    else
      store->entries[entry->key] = HostCabRec::Pointer{type, reinterpret_cast<void*>(entry->value)};
  }
  return store.release();
}
void destroyStore(HostCab store) { delete store; }
std::int32_t count(HostCab store) { return static_cast<std::int32_t>(of(store).entries.size()); }
HostBool known(HostCab store, const char* key) { return of(store).entries.count(keyText(key)) != 0; }

void* pointer(HostCab store, const char* key, const char* type) {
  const auto found = of(store).entries.find(keyText(key));
  if (found == store->entries.end()) return nullptr;
  const auto* const value = std::get_if<HostCabRec::Pointer>(&found->second);
  return value != nullptr && (type == nullptr || value->type == type) ? value->value : nullptr;
}

void putStore(HostCab store, const char* key, HostCab value) {
  std::unique_ptr<HostCabRec> taken(value);
  of(store).entries[keyText(key)] = std::move(taken);
}
void putText(HostCab store, const char* key, HostText text) {
  if (text == nullptr) raise(kErrorArgument, "no text");
  of(store).entries[keyText(key)] = std::u16string(text->units);
}
void clear(HostCab store) { of(store).entries.clear(); }
HostCab duplicate(HostCab store) { return of(store).copy().release(); }

void merge(HostCab target, HostCab second, std::int32_t how) {
  auto& entries = of(target).entries;
  auto others = of(second).copy();
  switch (how) {
    case kHostCabAddMissing:
      entries.merge(others->entries);
      break;
    case kHostCabReplace:
    case kHostCabReplaceAll:
      for (auto& [key, value] : others->entries) entries[key] = std::move(value);
      break;
    case kHostCabKeepCommon:
      std::erase_if(entries, [&](const auto& entry) { return others->entries.count(entry.first) == 0; });
      break;
    default:
      raise(kErrorArgument, "property stores cannot be combined so");
  }
}

// Times.

HostTimeRec& of(HostTime time) {
  if (time == nullptr) raise(kErrorArgument, "no time");
  return *time;
}

std::int32_t localOffset(std::int64_t milliseconds) {
  const time_t seconds = static_cast<time_t>(milliseconds / 1000);
  struct tm parts {};
  return ::localtime_r(&seconds, &parts) != nullptr ? static_cast<std::int32_t>(parts.tm_gmtoff / 60) : 0;
}

HostTimeRec current() {
  const auto since = std::chrono::system_clock::now().time_since_epoch();
  const std::int64_t milliseconds = std::chrono::duration_cast<std::chrono::milliseconds>(since).count();
  return {milliseconds, localOffset(milliseconds)};
}

struct tm partsOf(const HostTimeRec& time) {
  std::int64_t seconds = time.milliseconds / 1000 + std::int64_t{time.offset} * 60;
  if (time.milliseconds % 1000 < 0) --seconds;
  const time_t shifted = static_cast<time_t>(seconds);
  struct tm parts {};
  ::gmtime_r(&shifted, &parts);
  return parts;
}

HostDateTime recordOf(const HostTimeRec& time) {
  const struct tm parts = partsOf(time);
  const auto narrow = [](std::int64_t value) { return static_cast<std::int16_t>(value); };
  return {narrow(parts.tm_year + 1900),
          narrow(parts.tm_mon + 1),
          narrow(parts.tm_mday),
          narrow(parts.tm_hour),
          narrow(parts.tm_min),
          narrow(parts.tm_sec),
          narrow(((time.milliseconds % 1000) + 1000) % 1000),
          narrow(parts.tm_wday),
          narrow(time.offset / 30)};
}

HostTime newTime() { return new HostTimeRec(current()); }
void destroyTime(HostTime time) { delete time; }
void makeLocal(HostTime time) { of(time).offset = localOffset(time->milliseconds); }

void setTime(HostTime time, const HostDateTime* record) {
  if (record == nullptr) raise(kErrorArgument, "no date");
  struct tm parts {};
  parts.tm_year = record->year - 1900;
  parts.tm_mon = record->month - 1;
  parts.tm_mday = record->day;
  parts.tm_hour = record->hour;
  parts.tm_min = record->minute;
  parts.tm_sec = record->second;
  of(time).offset = record->utcOffset * 30;
  time->milliseconds =
      (std::int64_t{::timegm(&parts)} - std::int64_t{time->offset} * 60) * 1000 + record->millisecond;
}

char* dateText(HostTime time, std::int32_t) {
  const struct tm parts = partsOf(of(time));
  const int offset = std::abs(time->offset);
  char text[80];
  std::snprintf(text, sizeof text, "D:%04d%02d%02d%02d%02d%02d%c%02d'%02d'", parts.tm_year + 1900,
                parts.tm_mon + 1, parts.tm_mday, parts.tm_hour, parts.tm_min, parts.tm_sec,
                time->offset < 0 ? '-' : '+', offset / 60, offset % 60);
  return hostCopy(text);
}

void getRecord(HostTime time, HostDateTime* out) { *out = recordOf(of(time)); }

const TablePart<ExtraTable> storesAndTimes(0x60000, [](auto& table) {
  table.provide(HostCabNew, guarded<newStore>)
      .provide(HostCabFromTable, guarded<fromTable>)
      .provide(HostCabDestroy, destroyStore)
      .provide(HostCabCount, guarded<count>)
      .provide(HostCabKnown, guarded<known>)
      .provide(HostCabGetPointer, guarded<pointer>)
      .provide(HostCabPutCab, guarded<putStore>)
      .provide(HostCabPutText, guarded<putText>)
      .provide(HostCabMakeEmpty, guarded<clear>)
      .provide(HostCabDup, guarded<duplicate>)
      .provide(HostCabMerge, guarded<merge>)
      .provide(HostTimeNew, guarded<newTime>)
      .provide(HostTimeDestroy, destroyTime)
      .provide(HostTimeMakeLocal, guarded<makeLocal>)
      .provide(HostTimeSetFromRec, guarded<setTime>)
      .provide(HostTimeGetDateString, guarded<dateText>)
      .provide(HostTimeGetRec, guarded<getRecord>);
});

}  // namespace

HostDateTime now() { return recordOf(current()); }

std::string displayTime(const HostDateTime& time) {
  char text[40];
  std::snprintf(text, sizeof text, "%04d-%02d-%02d %02d:%02d", time.year, time.month, time.day, time.hour,
                time.minute);
  return text;
}

}  // namespace headless
