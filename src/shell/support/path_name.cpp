#include "shell/support/path_name.h"

#include <cstring>
#include <string_view>
#include <utility>

#include "host/doc_model.h"
#include "host/frame.h"
#include "host/texts.h"
#include "host/viewer_ui.h"
#include "shell/support/host_text.h"
#include "shell/support/memory.h"
#include "shell/support/strings.h"

namespace {

/// Takes bytes over that the host copied for us.
std::string taken(char* bytes) {
  std::string text = bytes != nullptr ? bytes : "";
  QXIfNotNullFree(bytes);
  return text;
}

CQXText hostEncoded(const char* bytes) {
  CQXText text;
  text.set(bytes, CQXText::kHostEncoded, 0);
  return text;
}

/// A text that says something, for the caller; else null.
HostText unlessEmpty(CQXText text) { return text.isEmpty() ? nullptr : text.detach(); }

}  // namespace

CQXPathName::CQXPathName(HostPath path, HostFileSys fileSys) : fileSys_(fileSys) { set(path, fileSys); }
CQXPathName::CQXPathName(const char* text, bool diPath) : fileSys_(nullptr) { set(text, diPath); }
CQXPathName::CQXPathName(HostText text, bool diPath) : fileSys_(nullptr) { set(text, diPath); }
CQXPathName::CQXPathName(const CQXFile& file) : fileSys_(nullptr) { set(file); }
CQXPathName::CQXPathName(const CQXPathName& other) : CQXPathName(other.path_, other.fileSys_) {}
CQXPathName& CQXPathName::operator=(const CQXPathName& other) {
  if (this == &other) return *this;
  release();
  fileSys_ = other.fileSys_;
  path_ = other.copyOfPath();
  return *this;
}
CQXPathName::~CQXPathName() { release(); }

HostFileSys CQXPathName::fileSys() const {
  if (fileSys_ == nullptr) fileSys_ = HostFileSysGetDefault();
  return fileSys_;
}

void CQXPathName::release() {
  if (path_ == nullptr) return;
  hostTry([this] { HostPathRelease(fileSys(), path_); });
  path_ = nullptr;
}

void CQXPathName::set(const char* text, bool diPath) {
  const bool empty = text == nullptr || *text == 0;
  set(HostAtomFromString(diPath ? "DIPath" : "Cstring"), empty ? nullptr : text, nullptr);
}

void CQXPathName::set(HostText text, bool diPath) {
  if (text != nullptr && !diPath)
    return set(taken(HostTextGetEncodedCopy(text, HostEncodingGetHost())).c_str(), false);
  set(HostAtomFromString("DIPathWithQXText"), text, nullptr);
}

void CQXPathName::set(HostPath path, HostFileSys fileSys) {
  HostFileSys const owner = fileSys != nullptr ? fileSys : this->fileSys();
  put(path != nullptr ? HostPathCopy(owner, path) : nullptr, fileSys);
}

void CQXPathName::set(HostAtom kind, const void* spec, const void* relative) {
  // The old path may be needed to make the new one, but goes even when that fails.
  CQXPathName old(nullptr, fileSys());
  old.path_ = detachPath();
  if (kind != kHostNoAtom && spec != nullptr) path_ = HostPathFromSpec(fileSys(), kind, spec, relative);
}

void CQXPathName::set(const CQXFile& file) {
  release();
  fileSys_ = nullptr;
  if (file.file == nullptr) return;
  fileSys_ = HostFileGetFileSys(file.file);
  path_ = HostFileAcquirePath(file.file);
}

void CQXPathName::put(HostPath path, HostFileSys fileSys) {
  release();
  if (fileSys != nullptr) fileSys_ = fileSys;
  path_ = path;
}

HostPath CQXPathName::detachPath() { return std::exchange(path_, nullptr); }
HostPath CQXPathName::copyOfPath() const {
  return path_ != nullptr ? HostPathCopy(fileSys(), path_) : nullptr;
}

std::int32_t CQXPathName::initSpecialFolder(std::int32_t category, std::int32_t folder, bool create) {
  release();
  return HostAppGetSpecialFolder(category, folder, create, &fileSys_, &path_);
}
std::int32_t CQXPathName::initSpecialFile(std::int32_t category, std::int32_t folder, const char* name) {
  release();
  return HostAppGetSpecialFile(category, folder, name, &fileSys_, &path_);
}
std::int32_t CQXPathName::initSpecialFile(std::int32_t category, std::int32_t folder, HostText name) {
  release();
  return HostAppGetSpecialFileText(category, folder, name, &fileSys_, &path_);
}
std::int16_t CQXPathName::initUserDataFile(std::int32_t folder, HostText name) {
  release();
  return static_cast<std::int16_t>(HostAppGetUserDataFile(folder, name, &fileSys_, &path_));
}

bool CQXPathName::makeTemp() {
  release();
  hostTry([this] { path_ = HostPathNewTemp(fileSys(), nullptr); });
  return path_ != nullptr;
}

bool CQXPathName::operator==(const CQXPathName& other) const {
  if (path_ == nullptr || other.path_ == nullptr) return path_ == other.path_;
  const HostFileSys mine = fileSys(), theirs = other.fileSys();
  if (mine == theirs) return mine->isSamePath(nullptr, path_, other.path_) != 0;

  // The alternate file system can name every file of the default one.
  const HostFileSys usual = HostFileSysGetDefault(), alternate = HostFileSysGetAlternate();
  const bool mineIsUsual = mine == usual && theirs == alternate;
  if (alternate == nullptr || (!mineIsUsual && !(mine == alternate && theirs == usual))) return false;
  CQXText location;
  if (HostPathGetDIPathText(usual, mineIsUsual ? path_ : other.path_, location.text()) != 0) return false;
  CQXPathName translated(nullptr, alternate);
  translated.set(location.text(), true);
  return translated.path_ != nullptr &&
         alternate->isSamePath(nullptr, translated.path_, mineIsUsual ? other.path_ : path_) != 0;
}

HostText CQXPathName::getNewQXText(pathType type) const {
  if (path_ == nullptr) return nullptr;
  CQXText text;
  std::int32_t status = 0;
  switch (type) {
    case kDisplay:
      status = displayString(text.text());
      break;
    case kDeviceIndependent:
    case kDeviceIndependentToo:
      status = HostPathGetDIPathText(fileSys(), path_, text.text());
      break;
    case kPlatform:
      return unlessEmpty(hostEncoded(urlPath().c_str()));
    case kFileName:
      status = HostPathGetNameText(fileSys(), path_, text.text());
      break;
    case kBaseName:
    case kExtension: {
      char* extension = nullptr;
      const bool split = getBaseNameAndExtension(text.text(), &extension);
      const std::string suffix = taken(extension);
      if (!split) return nullptr;
      return unlessEmpty(type == kBaseName ? std::move(text) : hostEncoded(suffix.c_str()));
    }
    default:
      return nullptr;
  }
  return status == 0 ? unlessEmpty(std::move(text)) : nullptr;
}

std::int32_t CQXPathName::displayString(HostText out) const {
  return HostPathGetDisplayText(fileSys(), path_, out);
}

std::string CQXPathName::diPath() const {
  return path_ != nullptr ? taken(HostPathToDIPath(fileSys(), path_, nullptr)) : std::string();
}
std::string CQXPathName::mdPath() const { return diPath(); }
std::string CQXPathName::urlPath() const {
  return path_ != nullptr ? taken(HostPathGetPlatformPath(fileSys(), path_)) : std::string();
}
std::string CQXPathName::getFilename() const {
  char name[1022] = "";
  if (path_ == nullptr || HostPathGetFileName(fileSys(), path_, name, sizeof name) != 0) return {};
  return name;
}

bool CQXPathName::getBaseNameAndExtension(HostText base, char** extension) const {
  return path_ != nullptr &&
         HostPathGetBaseNameText(fileSys(), path_, fNumExt, fExtList, base, extension) != 0;
}
bool CQXPathName::getBaseNameAndExtension(char** base, char** extension) const {
  return path_ != nullptr && HostPathGetBaseNameAndExt(fileSys(), path_, base, extension) != 0;
}
bool CQXPathName::getBaseNameAndExtension(std::string& base, std::string& extension) const {
  char *first = nullptr, *second = nullptr;
  const bool split = getBaseNameAndExtension(&first, &second);
  base = taken(first);
  extension = taken(second);
  if (!split) {
    base.clear();
    extension.clear();
  }
  return split;
}
std::string CQXPathName::getBaseName() const {
  std::string base, extension;
  getBaseNameAndExtension(base, extension);
  return base;
}
std::string CQXPathName::getExtension() const {
  std::string base, extension;
  getBaseNameAndExtension(base, extension);
  return extension;
}

CQXPathName CQXPathName::getParent() const {
  CQXPathName parent(nullptr, fileSys());
  if (path_ != nullptr) parent.path_ = HostPathGetParent(fileSys(), path_);
  return parent;
}

bool CQXPathName::getProps(HostItemProps* props) const {
  return path_ != nullptr && HostPathGetProps(fileSys(), path_, props) == 0;
}
bool CQXPathName::isExistingFile() const {
  HostItemProps props{sizeof props, 0, 0, {}};
  return getProps(&props) && props.exists != 0 && props.isFolder == 0;
}
bool CQXPathName::isExistingFolder() const {
  HostItemProps props{sizeof props, 0, 0, {}};
  return getProps(&props) && props.exists != 0 && props.isFolder == 1;
}

bool CQXPathName::isLocalPath() const {
  if (fileSys_ == nullptr || path_ == nullptr) return false;
  bool local = false;
  hostTry([&] {
    const HostAtom name = fileSys_->getName != nullptr ? fileSys_->getName() : kHostNoAtom;
    local = fileSys_->getName == nullptr ||
            (name != HostAtomFromString("EWHFileSys") && name != HostAtomFromString("OLE"));
  });
  return local;
}

bool CQXPathName::haveFullAccess() const { return true; }

bool CQXPathName::isPDF(bool checkContent, std::int32_t kind) const {
  struct Kind {
    std::int32_t other;  ///< The kind that does not take this one.
    const char* extension;
    std::string_view mark;
  };
  static constexpr Kind kKinds[] = {{1, "pdf", "%PDF-"}, {0, "fdf", "%FDF-"}};

  const std::string extension = getExtension();
  const auto any = [&](auto fits) {
    for (const Kind& one : kKinds) {
      if (kind != one.other && fits(one)) return true;
    }
    return false;
  };
  if (!any([&](const Kind& one) { return miStricmp(extension.c_str(), one.extension) == 0; })) return false;
  if (!checkContent) return true;

  struct Open {
    HostFile file = nullptr;
    ~Open() {
      if (file != nullptr) hostTry([this] { HostFileClose(file); });
    }
  } open;
  if (!isExistingFile() || HostFileOpen(fileSys(), path_, kHostFileReadMode, &open.file) != 0) return false;
  char bytes[1024];
  const std::int32_t size = HostFileRead(bytes, 1, sizeof bytes, open.file);
  if (size < 6) return false;
  const std::string_view head(bytes, static_cast<std::size_t>(size) - 1);
  return any([&](const Kind& one) { return head.find(one.mark) != std::string_view::npos; });
}

void CQXPathName::appendFolder(const char* name) { set(HostAtomFromString("FolderPathName"), path_, name); }
void CQXPathName::appendFolder(HostText name) {
  set(HostAtomFromString("FolderPathNameWithQXText"), path_, name);
}

void CQXPathName::appendFile(const char* name, const char* extension) {
  if (name == nullptr) return;
  std::string file = name;
  if (extension != nullptr) file.append(".").append(extension);
  appendFolder(file.c_str());
}

void CQXPathName::appendFile(HostText name, const char* extension) {
  if (name == nullptr || HostTextIsEmpty(name) != 0) return;
  CQXText file(name);
  if (extension != nullptr)
    file += hostEncoded(((*extension == '.' ? "" : ".") + std::string(extension)).c_str()).text();
  appendFolder(file.text());
}

void CQXPathName::replaceParts(const char* name, const char* extension) {
  if (name == nullptr && extension == nullptr) return;
  if (path_ == nullptr) return appendFile(name, extension);
  if (isExistingFolder()) return appendFile(name != nullptr ? name : "*", extension);
  const std::string base = getBaseName(), suffix = getExtension();
  if (extension == nullptr && !suffix.empty()) extension = suffix.c_str();
  CQXPathName renamed = getParent();
  renamed.appendFile(name != nullptr ? name : base.c_str(), extension);
  put(renamed.detachPath(), renamed.fileSys());
}

void CQXPathName::replaceParts(HostText name, const char* extension) {
  if (name == nullptr || HostTextIsEmpty(name) != 0)
    return replaceParts(static_cast<const char*>(nullptr), extension);
  replaceParts(taken(HostTextGetEncodedCopy(name, HostEncodingGetHost())).c_str(), extension);
}

bool CQXPathName::createFolder(bool recursive) const {
  std::int32_t status = -1;
  hostTry([&] { status = HostFolderCreate(fileSys(), path_, recursive); });
  return status == 0;
}

void CQXPathName::rmFile() const {
  if (path_ != nullptr) HostFileRemove(fileSys(), path_);
}

void CQXPathName::setMacTypeAndCreator(std::uint32_t type, std::uint32_t creator) const {
  if (path_ != nullptr) HostPathSetFileTypeCreator(fileSys(), path_, type, creator);
}
void CQXPathName::getMacTypeAndCreator(std::uint32_t* type, std::uint32_t* creator) const {
  if (path_ != nullptr) HostPathGetFileTypeCreator(fileSys(), path_, type, creator);
}
