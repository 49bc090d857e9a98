// The master pages of a run. They outlive the document in which they were made.

#include <cstring>
#include <string>

#include "foundation/list.h"
#include "model/quark.h"
#include "run/session.h"

namespace {
zqListElement* FindMaster(uint32_t id) {
  zqList* list = zqCSQ::GetMasterList(false);
  return list != nullptr ? list->Find(id) : nullptr;
}
}  // namespace

zqList* zqCSQ::GetMasterList(bool create) {
  static constexpr const char* name = "Master List";
  zqSessionData* session = zqSession::GetSessionData();
  if (session == nullptr) return nullptr;
  const uint32_t index = zqProcessSession::GlobalKeeperIndex(zqKeeperDoc);
  zqKeeper& keeper = session->m_process.m_keeper;
  auto* list = static_cast<zqList*>(keeper.Get(index, name));
  if (list == nullptr && create && !keeper.NewList(index, name, list)) return nullptr;
  return list;
}

bool zqCSQ::ExportObject(const char* name, zqCSO* object, uint32_t id) {
  std::unique_ptr<zqCSQ> copy = CopyCSO(object, true);
  zqList* list = copy != nullptr ? GetMasterList(true) : nullptr;
  if (list == nullptr) return false;
  if (name == nullptr) {
    RemoveObject(id);
    return list->Append(id, nullptr, copy.release(), zqOwned);
  }
  // The name's last four characters are its ending.
  std::string path = name;
  if (path.size() < 4) return false;
  path.replace(path.size() - 4, 4, "-" + std::to_string(id) + ".csq");
  RemoveObject(id);  // an older master of this number may lie in the same file
  return copy->ExportFile(path.c_str()) && list->Append(id, path.c_str(), nullptr, zqNotOwned);
}

zqCSQ* zqCSQ::ImportObject(uint32_t id) {
  zqListElement* master = FindMaster(id);
  if (master == nullptr) return nullptr;
  if (master->Private() == nullptr && *master->String() != '\0') {
    if (std::unique_ptr<zqCSQ> read = ImportFile(master->String())) master->Private(read.release(), zqOwned);
  }
  return static_cast<zqCSQ*>(master->Private());
}

bool zqCSQ::ExistObject(uint32_t id) { return FindMaster(id) != nullptr; }

bool zqCSQ::RemoveObject(zqListElement* element) {
  auto* tree = static_cast<zqCSQ*>(element->Private());
  element->Private(nullptr, zqNotOwned);
  delete tree;
  return *element->String() == '\0' || RemoveFile(element->String());
}

bool zqCSQ::RemoveObject(uint32_t id) {
  zqList* list = GetMasterList(false);
  if (list == nullptr) return false;
  zqListElement* master = list->Find(id);
  if (master == nullptr) return true;
  const bool removed = RemoveObject(master);
  return list->Delete(master) && removed;
}

bool zqCSQ::RemoveAllObjects() {
  zqList* list = GetMasterList(false);
  bool all = true;
  while (zqListElement* master = list != nullptr ? list->Head() : nullptr) {
    all = RemoveObject(master) && all;
    list->Delete(master);
  }
  return all;
}
