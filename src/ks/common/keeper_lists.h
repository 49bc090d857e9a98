#pragma once
#include "engine/ks.h"

// Most keepers are lists, which the first who has something to add begins. Find answers null when there is
// none; Open makes it then, and answers null only when that fails.

// Of the source's own kind of loop over layers, and of the present loop.
inline zqList* FindKeeperList(const zqKS& source, zqKeeperType scope, const char* name) {
  return static_cast<zqList*>(source.GetKeeper(scope, name));
}
inline zqList* OpenKeeperList(zqKS& source, zqKeeperType scope, const char* name) {
  zqList* list = FindKeeperList(source, scope, name);
  return list != nullptr || source.NewKeeperList(scope, name, list) ? list : nullptr;
}

// Shared by all sources and loops.
inline zqList* FindGlobalKeeperList(zqKeeperType scope, const char* name) {
  return static_cast<zqList*>(zqKS::GetGlobalKeeper(scope, name));
}
inline zqList* OpenGlobalKeeperList(zqKeeperType scope, const char* name) {
  zqList* list = FindGlobalKeeperList(scope, name);
  return list != nullptr || zqKS::NewGlobalKeeperList(scope, name, list) ? list : nullptr;
}
