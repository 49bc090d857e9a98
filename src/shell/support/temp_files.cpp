#include "shell/support/temp_files.h"

#include "host/support.h"
#include "shell/support/host_text.h"
#include "shell/support/path_name.h"
#include "shell/support/strings.h"

namespace {

CQXPathName inFolder(const CQXPathName& folder, HostText name) {
  CQXPathName item(folder);
  item.appendFolder(name);
  return item;
}

}  // namespace

HostPath miCreateQXTempFile(HostText name, HostFileSys* fileSys) {
  *fileSys = HostFileSysGetAlternate();
  if (*fileSys == nullptr) *fileSys = HostFileSysGetDefault();

  CQXPathName unused(nullptr, *fileSys);
  unused.put(HostPathNewTemp(*fileSys, nullptr), *fileSys);
  if (unused.path() == nullptr) return nullptr;
  unused.rmFile();
  CQXText folderName;
  if (HostPathGetNameText(*fileSys, unused.path(), folderName.text()) != 0) return nullptr;
  folderName += CQXText::ofUser(".dir").text();
  const CQXPathName folder = inFolder(unused.getParent(), folderName.text());
  if (folder.path() == nullptr || HostFolderCreate(*fileSys, folder.path(), 1) != 0) return nullptr;

  HostPath result = nullptr;
  if (const std::uint16_t* units = name != nullptr ? HostTextGetUnicode(name) : nullptr) {
    if (const std::uint16_t* const slash = miUCSStrrchr(units, '/')) units = slash + 1;
    CQXText last;
    last.set(units, 0, kHostUtf16Native);
    if (!last.isEmpty()) result = inFolder(folder, last.text()).detachPath();
  }
  if (result == nullptr) HostFolderRemove(*fileSys, folder.path());
  return result;
}

HostPath miCreateTempFile(const char* name, HostFileSys* fileSys) {
  CQXText text;
  text.set(name, CQXText::kHostEncoded, 0);
  return miCreateQXTempFile(text.text(), fileSys);
}

void miDestroyTempFile(HostFileSys fileSys, HostPath path) {
  if (path == nullptr) return;
  CQXPathName file;
  file.put(path, fileSys);
  const CQXPathName folder = file.getParent();
  file.rmFile();
  if (folder.path() != nullptr) HostFolderRemove(fileSys, folder.path());
}
