/*
 * Holds the tables of a recognition script for one run and makes or destroys the knowledge sources
 * that a pass names. AcquirePass loads the script on first use, from a newer text file or else
 * from the built-in tables, and Adopt copies either kind into containers of this object. Names are
 * not copied, so m_text has to live as long as the tables. The session gets pointers into the
 * parameter vectors, and the destructor withdraws them.
 */
#include "engine/script.h"

#include <sys/stat.h>

#include <iterator>

#include "engine/factory.h"
#include "engine/script_text.h"
#include "foundation/path.h"
#include "run/session.h"

namespace {

using zqScriptKSD = zqScriptKSD_tag;
using zqScriptFGD = zqScriptFGD_tag;
using zqScriptRef = zqScriptRef_tag;
#define STATIC_LOCAL static
#if defined(__clang__)
#pragma clang diagnostic ignored "-Wmissing-braces"
#endif
#include "resources/builtin_script.inc"
#undef STATIC_LOCAL

/// When the file was changed last, in seconds; 0 without a folder or a file.
uint32_t FileDate(const std::string& folder, const std::string& name) {
  struct stat info {};
  if (folder.empty() || stat(zqJoinPath(folder, name).c_str(), &info) != 0) return 0;
  return static_cast<uint32_t>(info.st_mtime);
}

}  // namespace

zqScript::zqScript(const char* folder, const char* programName)
    : m_folder(folder != nullptr ? folder : ""), m_programName(programName != nullptr ? programName : "") {}

// The session is looked up by number because it may have ended earlier. Another script may have
// put its own parameters there since, so the count is cleared just when the names are still those
// of this object.
zqScript::~zqScript() {
  zqSessionData* session = m_session != 0 ? zqSession::GetSessionData(m_session) : nullptr;
  if (session != nullptr && session->m_process.m_paramNames == m_paramNames.data()) {
    session->m_process.m_paramCount = 0;
  }
  for (zqScriptKSD_tag& source : m_sources) delete source.source;
}

std::unique_ptr<zqKS> zqScript::AcquireKS(const char* name, uint32_t onMask, uint32_t exceptMask) {
  return zqKSFactory::Make(name, onMask, exceptMask);
}

zqScriptFGD_tag* zqScript::AcquirePass(zqKSPassType pass, const char*& error) {
  if (!m_loaded) {
    // Without a session the script stays unloaded, so a later call can still load it and give that
    // session its parameters.
    if (zqSession::GetSessionData() == nullptr) return nullptr;
    if (!Load()) {
      error = m_error.c_str();
      return nullptr;
    }
  }
  error = nullptr;
  if (pass < 0 || pass >= zqPassCount) return nullptr;
  zqScriptFGD_tag* const group = m_passes[static_cast<size_t>(pass)];
  if (AcquireKSs(group, PassMask(pass))) return group;
  // Releasing can write m_error too, so the reason is kept aside and put back before error is
  // pointed at it. Sources made before the failing line are destroyed by the release.
  const std::string reason = m_error;
  ReleasePass(group);
  m_error = reason;
  error = m_error.c_str();
  return nullptr;
}

bool zqScript::ReleasePass(zqScriptFGD_tag* pass) { return ReleaseKSs(pass); }

bool zqScript::Load() {
  const uint32_t textDate = FileDate(m_folder, "Script.zqs");
  // Equal dates keep the built-in script: a program of 200 and a text of 200 take the else branch,
  // a text of 201 is read. Without a folder both dates are 0 and the built-in script is used.
  if (FileDate(m_folder, m_programName) < textDate) {
    auto text = std::make_unique<zqScriptText>();
    if (!text->Read(zqJoinPath(m_folder, "Script.zqs"))) {
      m_error = text->Error();
      return false;
    }
    // Whoever works on the script looks at the tables; the run can do without the file.
    if (textDate >= FileDate(m_folder, "Script.zqc")) text->Write(zqJoinPath(m_folder, "Script.zqc"));
    m_text = std::move(text);
    Adopt(m_text->Passes(), m_text->Params().data(), m_text->Params().size());
  } else {
    Adopt(compPass, compParm, std::size(compParm));
  }
  return true;
}

bool zqScript::SetText(std::string_view source, const char*& error) {
  auto text = std::make_unique<zqScriptText>();
  if (!text->ReadText(source, false)) {
    m_error = text->Error();
    error = m_error.c_str();
    return false;
  }
  // The old text is replaced after the new one has been read well, so a bad text leaves the script
  // in use as it was. Adopt also sets m_loaded, which keeps AcquirePass from loading over it.
  m_text = std::move(text);
  Adopt(m_text->Passes(), m_text->Params().data(), m_text->Params().size());
  error = nullptr;
  return true;
}

void zqScript::Adopt(zqScriptFGD_tag* const* passes, const zqScriptParm* params, size_t numParams) {
  // Clearing m_sources does not delete the knowledge sources behind its records, hence the rule
  // that no pass is acquired now.
  m_groups.clear();
  m_sources.clear();
  m_refs.clear();
  // One map serves all passes, so a group or source that several of them name is copied once and
  // stays shared.
  std::unordered_map<void*, void*> copies;
  for (size_t pass = 0; pass < m_passes.size(); ++pass) m_passes[pass] = Adopt(*passes[pass], copies);

  m_paramNames.clear();
  m_paramValues.clear();
  for (size_t i = 0; i < numParams; ++i) {
    m_paramNames.push_back(params[i].name);
    m_paramValues.push_back(params[i].value);
  }
  if (zqSessionData* session = zqSession::GetSessionData()) {
    m_session = session->m_id;
    session->m_process.m_paramCount = static_cast<uint16_t>(numParams);
    session->m_process.m_paramNames = m_paramNames.data();
    session->m_process.m_paramValues = m_paramValues.data();
  }
  m_loaded = true;
}

// Copies depth first. A group enters the map after its lines are done, so one that held itself
// would recurse without end; for a script from text, FindCircle has ruled that out.
zqScriptFGD_tag* zqScript::Adopt(zqScriptFGD_tag& group, std::unordered_map<void*, void*>& copies) {
  if (const auto known = copies.find(&group); known != copies.end())
    return static_cast<zqScriptFGD_tag*>(known->second);
  auto refs = std::make_unique<zqScriptRef_tag[]>(group.count);
  for (uint16_t i = 0; i < group.count; ++i) {
    refs[i] = group.refs[i];
    if (refs[i].isGroup) {
      refs[i].target = Adopt(*refs[i].Group(), copies);
    } else {
      void*& copy = copies[refs[i].target];
      // A deque does not move its elements when it grows at the end, so the pointers put into the
      // lines stay good.
      if (copy == nullptr) copy = &m_sources.emplace_back(zqScriptKSD_tag{refs[i].Source()->name, nullptr});
      refs[i].target = copy;
    }
  }
  zqScriptFGD_tag& copy = m_groups.emplace_back(zqScriptFGD_tag{group.name, group.count, refs.get()});
  m_refs.push_back(std::move(refs));
  copies[&group] = &copy;
  return &copy;
}

bool zqScript::AcquireKSs(zqScriptFGD_tag* group, uint32_t mask) {
  if (group == nullptr) {
    m_error = "cannnot access FG";
    return false;
  }
  for (uint16_t i = 0; i < group->count; ++i) {
    const zqScriptRef_tag& ref = group->refs[i];
    // A line without kinds takes those of its surroundings. In a page pass the mask starts as 0x2;
    // a "do" line on Table hands 0x80000 down to the lines of its group that name no kinds.
    const uint32_t on = ref.selection.on != 0 ? ref.selection.on : mask;
    if (ref.isGroup) {
      if (!AcquireKSs(ref.Group(), on)) return false;
      continue;
    }
    zqScriptKSD_tag& source = *ref.Source();
    // The source may have been made for an earlier line or another pass. The new masks replace it,
    // and pointers to the old one are dead from here on.
    delete source.source;
    source.source = AcquireKS(source.name, on, ref.selection.except).release();
    if (source.source == nullptr) {
      m_error = "cannot allocate KS '" + std::string(source.name) + "'";
      return false;
    }
  }
  return true;
}

bool zqScript::ReleaseKSs(zqScriptFGD_tag* group) {
  if (group == nullptr) {
    m_error = "cannnot access FG";
    return false;
  }
  bool good = true;
  for (uint16_t i = 0; i < group->count; ++i) {
    const zqScriptRef_tag& ref = group->refs[i];
    if (ref.isGroup) {
      // The call stands before "good", so later groups are released even after a failure.
      good = ReleaseKSs(ref.Group()) && good;
    } else {
      delete ref.Source()->source;
      // A second line that names the same source then deletes null, which does nothing.
      ref.Source()->source = nullptr;
    }
  }
  return good;
}
