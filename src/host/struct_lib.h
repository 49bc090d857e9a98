#pragma once
#include "host/op.h"

// The table that Tagwright itself exports to other plug-ins and to the host, as far as the host uses it.

struct StructLibTable {
  static constexpr const char* name = "StructLib";
  static constexpr unsigned top = 20;
};
inline constexpr std::uint32_t kStructLibVersion = 0x10006;

/// What subscribers are told of a job.
enum StructLibAction : std::int32_t {
  kTaggingSucceeded = 1,
  kTaggingStarts = 2,
  kTaggingFailed = 3,
  kFieldsFound = 4,
  kFindingFieldsStarts = 5,
  kFindingFieldsFailed = 6,
  kFieldsOrdered = 7,
  kOrderingFieldsStarts = 8,
  kOrderingFieldsFailed = 9,
};

/// Subscribes; the callback is void(HostDoc, std::int32_t action, std::int32_t focus, void* data), focus 1
/// for the whole document.
inline constexpr HostOp<StructLibTable, 19, void(HostAtom owner, HostCallback, void* data)>
    StructLibHFTRegisterForNotificationsEx{};
inline constexpr HostOp<StructLibTable, 20, void(HostAtom owner)> StructLibHFTUnregisterForNotifications{};
