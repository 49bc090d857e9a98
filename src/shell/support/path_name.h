#pragma once
#include <string>

#include "host/support.h"

/// A file that is open in the host, borrowed.
struct CQXFile {
  HostFile file = nullptr;
};

/// A host path with an owner and the file system that it belongs to. It may hold no path: then texts are
/// empty and questions are answered with false.
class CQXPathName {
 public:
  enum pathType : std::int32_t {
    kDisplay = 0,
    kDeviceIndependent = 1,
    kDeviceIndependentToo = 2,
    kPlatform = 3,
    kFileName = 4,
    kBaseName = 5,
    kExtension = 6,
  };

  explicit CQXPathName(HostPath path = nullptr, HostFileSys fileSys = nullptr);  ///< Copies the path.
  CQXPathName(const char* text, bool diPath);
  CQXPathName(HostText text, bool diPath);
  explicit CQXPathName(const CQXFile& file);
  CQXPathName(const CQXPathName&);
  CQXPathName& operator=(const CQXPathName&);
  ~CQXPathName();

  HostPath path() const { return path_; }
  HostFileSys fileSys() const;

  void set(const char* text, bool diPath);
  void set(HostText text, bool diPath);
  void set(HostPath path, HostFileSys fileSys);
  void set(HostAtom kind, const void* spec, const void* relative);
  void set(const CQXFile& file);
  void put(HostPath path, HostFileSys fileSys);  ///< Takes the path over.
  HostPath detachPath();                         ///< Gives it away.
  HostPath copyOfPath() const;

  // Answer the host's status, 0 for success.
  std::int32_t initSpecialFolder(std::int32_t category, std::int32_t folder, bool create);
  std::int32_t initSpecialFile(std::int32_t category, std::int32_t folder, const char* name);
  std::int32_t initSpecialFile(std::int32_t category, std::int32_t folder, HostText name);
  std::int16_t initUserDataFile(std::int32_t folder, HostText name);
  bool makeTemp();

  bool operator==(const CQXPathName& other) const;

  /// The caller destroys it; null when there is nothing to tell.
  HostText getNewQXText(pathType type) const;
  std::int32_t displayString(HostText out) const;
  std::string diPath() const;
  std::string mdPath() const;
  std::string urlPath() const;
  std::string getFilename() const;
  bool getBaseNameAndExtension(HostText base, char** extension) const;
  bool getBaseNameAndExtension(char** base, char** extension) const;
  bool getBaseNameAndExtension(std::string& base, std::string& extension) const;
  std::string getBaseName() const;
  std::string getExtension() const;
  CQXPathName getParent() const;
  bool getProps(HostItemProps* props) const;
  bool isExistingFile() const;
  bool isExistingFolder() const;
  bool isLocalPath() const;
  bool haveFullAccess() const;
  /// By its extension and, when asked, its first bytes. Kind 0 PDF, 1 FDF, 2 either.
  bool isPDF(bool checkContent, std::int32_t kind) const;

  void appendFolder(const char* name);
  void appendFolder(HostText name);
  void appendFile(const char* name, const char* extension);
  void appendFile(HostText name, const char* extension);
  /// Renames the file, keeping the part that is null; in a folder, names a file inside it.
  void replaceParts(const char* name, const char* extension);
  void replaceParts(HostText name, const char* extension);
  bool createFolder(bool recursive) const;
  void rmFile() const;
  void setMacTypeAndCreator(std::uint32_t type, std::uint32_t creator) const;
  void getMacTypeAndCreator(std::uint32_t* type, std::uint32_t* creator) const;

 private:
  void release();

  /// Extensions of several parts that the host should know; none.
  static constexpr std::int32_t fNumExt = 0;
  static constexpr const char* const* fExtList = nullptr;

  mutable HostFileSys fileSys_;
  HostPath path_ = nullptr;
};
