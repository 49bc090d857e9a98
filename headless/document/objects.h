#pragma once
#include "headless/store.h"
#include "host/objects.h"

// The operations of the object table that other tables of the host use themselves.

namespace headless {

std::int32_t kindOf(ObxObj);
/// By value for numbers, names and the like; containers are only equal to themselves.
HostBool equal(ObxObj, ObxObj);
ObxObj dictGet(ObxObj dict, HostAtom key);
void dictPut(ObxObj dict, HostAtom key, ObxObj value);
void dictRemove(ObxObj dict, HostAtom key);
/// The name as whatever holds it has it: one object for all, never to be made indirect.
ObxObj directName(HostDoc, const std::string& key);
std::int32_t lengthOf(ObxObj array);
ObxObj arrayGet(ObxObj array, std::int32_t index);
void arrayPut(ObxObj array, std::int32_t index, ObxObj value);
void arrayInsert(ObxObj array, std::int32_t index, ObxObj value);
void arrayRemoveNth(ObxObj array, std::int32_t index);

}  // namespace headless
