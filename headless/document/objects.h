#pragma once
#include "headless/store.h"
#include "host/objects.h"

// The operations of the object table that other tables of the host use themselves.

namespace headless {

std::int32_t kindOf(ObxObj);
/// By value for numbers, names and the like; containers are only equal to themselves.
HostBool equal(ObxObj, ObxObj);
/// An array or a dictionary.
bool isContainer(ObxObj);
HostBool isIndirect(ObxObj);
/// As HostObjCopy within the object's document: the copy is direct and holds the same values.
ObxObj shallowCopy(ObxObj container);
struct DictEntry {
  std::string key;  ///< With its slash.
  ObxObj value;
};
/// The entries of a dictionary or a stream's, by key and without null values; none for anything else.
std::vector<DictEntry> entriesOf(ObxObj dict);
ObxObj dictGet(ObxObj dict, HostAtom key);
void dictPut(ObxObj dict, HostAtom key, ObxObj value);
void dictRemove(ObxObj dict, HostAtom key);
/// The name as whatever holds it has it: one object for all, never to be made indirect.
ObxObj directName(HostDoc, const std::string& key);
/// The same for a number and a string.
ObxObj directInteger(HostDoc, std::int32_t);
ObxObj directString(HostDoc, const std::string& bytes);
std::int32_t lengthOf(ObxObj array);
ObxObj arrayGet(ObxObj array, std::int32_t index);
void arrayPut(ObxObj array, std::int32_t index, ObxObj value);
void arrayInsert(ObxObj array, std::int32_t index, ObxObj value);
void arrayRemoveNth(ObxObj array, std::int32_t index);

}  // namespace headless
