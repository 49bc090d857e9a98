#pragma once
#include <array>
#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "run/run_types.h"

class zqKS;
class zqScriptText;

/// On which objects a line of the script works: the clauses on, containing, except, and except ...
/// containing. Each is a mask of object kinds with an aspect that the object must have, or null. A clause
/// with neither does not exist.
struct zqScriptQual_tag {
  uint32_t on = 0;
  uint32_t containing = 0;
  uint32_t except = 0;
  uint32_t exceptContaining = 0;
  const char* onAspect = nullptr;
  const char* containingAspect = nullptr;
  const char* exceptAspect = nullptr;
  const char* exceptContainingAspect = nullptr;

  bool IsSet() const {
    return on || onAspect || HasContaining() || except || exceptAspect || HasExceptContaining();
  }
  bool HasContaining() const { return containing || containingAspect; }
  bool HasExceptContaining() const { return exceptContaining || exceptContainingAspect; }
};

/// A knowledge source by name. All lines that name it share one, made for the last of them.
struct zqScriptKSD_tag {
  const char* name;
  zqKS* source;  ///< owned; null while no pass that names it is acquired
};

/// One line of a group: run a knowledge source, or do a group.
struct zqScriptRef_tag {
  bool isGroup;
  void* target;  ///< zqScriptFGD_tag or zqScriptKSD_tag
  zqScriptQual_tag selection;

  struct zqScriptFGD_tag* Group() const {
    return isGroup ? static_cast<zqScriptFGD_tag*>(target) : nullptr;
  }
  zqScriptKSD_tag* Source() const { return isGroup ? nullptr : static_cast<zqScriptKSD_tag*>(target); }
};

/// A functional group: lines that run one after another. A pass is the group of that name.
struct zqScriptFGD_tag {
  const char* name;
  uint16_t count;
  zqScriptRef_tag* refs;
};

/// A parameter of the script, by the name under which knowledge sources ask for it.
struct zqScriptParm {
  const char* name;
  int32_t value;
};

/// The recognition script: which knowledge sources run in which pass, in which order, on which objects, and
/// the parameters they ask for.
///
/// The built-in script is made from resources/Script.zqs when the program is built; the notation is explained
/// at the top of that file. A caller can name a folder: a file "Script.zqs" in it that is newer than the
/// program then replaces the script as a whole, and the tables made from it are written beside it. The shell
/// names none.
class zqScript {
 public:
  zqScript(const char* folder, const char* programName);
  zqScript(const zqScript&) = delete;
  zqScript& operator=(const zqScript&) = delete;
  ~zqScript();

  /// The group of a pass with all its knowledge sources made. Pass -1 only loads the script. Answers null and
  /// sets error when that fails; null and no error for a pass that does not exist. Without a session nothing
  /// happens.
  zqScriptFGD_tag* AcquirePass(zqKSPassType pass, const char*& error);
  /// Ends the life of the pass's knowledge sources, also of those that it shares with other passes.
  bool ReleasePass(zqScriptFGD_tag* pass);
  static std::unique_ptr<zqKS> AcquireKS(const char* name, uint32_t onMask, uint32_t exceptMask);

  /// Uses this text, whatever is in the program's folder. A pass that it leaves out is empty. For tests and
  /// experiments; no pass may be acquired.
  bool SetText(std::string_view text, const char*& error);

  static const char* PassName(int32_t pass);
  /// What the objects of a pass are when its lines don't say it.
  static uint32_t PassMask(int32_t pass);

 private:
  bool Load();
  /// Copies the tables. Knowledge sources belong to one run, and the built-in tables serve all.
  void Adopt(zqScriptFGD_tag* const* passes, const zqScriptParm* params, size_t numParams);
  zqScriptFGD_tag* Adopt(zqScriptFGD_tag& group, std::unordered_map<void*, void*>& copies);
  bool AcquireKSs(zqScriptFGD_tag* group, uint32_t mask);
  bool ReleaseKSs(zqScriptFGD_tag* group);

  std::string m_folder;
  std::string m_programName;
  std::string m_error;
  bool m_loaded = false;
  uint32_t m_session = 0;                ///< the run that looks up parameters here
  std::unique_ptr<zqScriptText> m_text;  ///< owns the names, unless the script is the built-in one
  std::deque<zqScriptFGD_tag> m_groups;
  std::deque<zqScriptKSD_tag> m_sources;
  std::vector<std::unique_ptr<zqScriptRef_tag[]>> m_refs;
  std::array<zqScriptFGD_tag*, zqPassCount> m_passes{};
  std::vector<const char*> m_paramNames;
  std::vector<int32_t> m_paramValues;
};
