/*
 * Prepares a run and takes its helpers down again: the periodic tick and the bridge, the font
 * data, the script's passes, and the session's permissions and parameter overrides. The bridge,
 * font data and passes are kept in members, and their set-up and release methods come in pairs.
 * Permissions and overrides go into the session instead, where they steer the run, so the session
 * must exist before they are set.
 */
#include <algorithm>

#include "bridge/kvl_server.h"
#include "engine/script.h"
#include "engine/struct_data.h"
#include "fonts/font_lib.h"
#include "foundation/path.h"
#include "foundation/ping.h"
#include "run/session.h"

namespace {

constexpr uint32_t kTickMs = 250;

void Tick(void* engine, uint32_t) { static_cast<zqStructDataCB*>(engine)->IterMessage(); }
bool IsCancelled(void* engine) { return static_cast<zqStructDataCB*>(engine)->CheckCancel(); }

}  // namespace

bool zqStructData::InitializeVylariumServer(char* error) {
  if (m_session == nullptr) return false;
  // Drops the tick of an earlier call, so that calling this twice does not leave two callbacks
  // running.
  if (m_tickId != 0) zqIterCB::RemoveCallback(m_tickId);
  // The callbacks receive a void pointer and cast it back to zqStructDataCB, so it must be
  // converted from exactly that type; a plain this could carry a different address.
  m_tickId = zqIterCB::AddCallback(&Tick, &IsCancelled, static_cast<zqStructDataCB*>(this), kTickMs, true);
  const bool made = HostGuarded([&] {
    // m_service only points into what m_bridge owns, so it is cleared before the old bridge goes.
    // The old bridge is destroyed before the new one is built.
    m_service = nullptr;
    m_bridge.reset();
    m_bridge = std::make_unique<VylKvlSrv>(m_session, m_doc, HasCallbacks(), m_callbacks.get());
    m_service = m_bridge.get();
  });
  // If the construction was cut short, m_bridge may be null, so made has to be tested first.
  return (made && m_bridge->Status() == VylStatusOK) || SetError(error, errCode("IDS_ERR_VYLKVLSRV"));
}

bool zqStructData::FinalizeVylariumServer(char*) {
  if (m_tickId != 0) zqIterCB::RemoveCallback(m_tickId);
  m_tickId = 0;
  if (m_bridge == nullptr) return true;
  // Timing has to be written while the bridge still exists. It is done under guard, and its result
  // is ignored, so that a failure there does not keep the bridge from being released.
  HostGuarded([&] {
    const int32_t timing = TimingInfoEnabled();
    zqTmpStr<char> file;
    // Only negative timing values write statistics here: -2 skips the first call below, -3 skips
    // the second, and others make both.
    if (timing >= 0 || !GetTimingFileName(file)) return;
    const int32_t mode = Parameter("Timing Statistics Mode");
    // The mode holds two switches: 1 gives false and true, 2 gives true and false, 3 gives true
    // for both.
    if (timing != -2) m_bridge->FinalizeTiming(file, 0, mode / 2 != 0, (mode & 1) != 0);
    if (timing != -3) m_bridge->FinalizeTiming(file, -1, mode / 2 != 0, (mode & 1) != 0);
  });
  m_service = nullptr;
  m_bridge.reset();
  return true;
}

bool zqStructData::InitializeFontedText(char* error) {
  // Releases the data of an earlier call, whose pointer would otherwise be overwritten.
  FinalizeFontedText(error);
  m_fontError = 0;
  return Guarded(error, errCode("IDS_ERR_INIT_FONT_TEXT"), nullptr, [&] {
    zqTmpStr<char> folder;
    FontedTextDocInitEx(m_doc, &m_fontData, GetResourcePath(folder));
    return true;
  });
}

bool zqStructData::FinalizeFontedText(char* error) {
  if (m_doc == nullptr || m_fontData == nullptr) return true;
  // The member is emptied before the data is finished, so a failure cannot lead to finishing the
  // same data twice.
  _t_FTData* const fonts = std::exchange(m_fontData, nullptr);
  return Guarded(error, errCode("IDS_ERR_DONE_FONT_TEXT"), nullptr,
                 [&] { return FontedTextDocFinish(m_doc, fonts), true; });
}

// Turns the folder of the cmap path into a slash path: "C:\app\res\x" becomes "/C\app\res\x",
// loses its last part and ends as "/C/app/res". Returns null for paths of six characters or fewer,
// without a backslash, or with doubled separators. The result points into the caller's string,
// which must outlive its use.
const char* zqStructData::GetResourcePath(zqTmpStr<char>& path) {
  std::string text = QuorUtils::cmapPath;
  if (text.size() <= 6) return nullptr;
  if (const size_t colon = text.find(':'); colon != text.npos) text = "/" + text.erase(colon, 1);
  const size_t last = text.rfind('\\');
  if (last == text.npos || text.find("\\\\") != text.npos || text.find("//") != text.npos) return nullptr;
  text.resize(last);
  std::replace(text.begin(), text.end(), '\\', '/');
  path = text.c_str();
  return path;
}

void zqStructData::ExtractPathAndName(const char* full, zqTmpStr<char>& path, zqTmpStr<char>& name) {
  const std::string text = full != nullptr ? full : "";
  const size_t at = zqNameInPath(text);
  name = text.c_str() + at;
  // Leaves out the separator before the name: with the name starting at 3, "/a/b.txt" gives "/a"
  // and "b.txt".
  path = text.substr(0, at > 0 ? at - 1 : 0).c_str();
}

// --- The script

bool zqStructData::LoadScript(char* error) {
  const char* reason = nullptr;
  // No group is kept from this call; only the reason it may set tells whether the script is
  // usable.
  if (m_script != nullptr) m_script->AcquirePass(static_cast<zqKSPassType>(-1), reason);
  return (m_script != nullptr && reason == nullptr) ||
         SetError(error, errCode("IDS_ERR_PAGE_SCRIPT"), reason);
}

zqScriptFGD_tag* zqStructData::AcquirePass(zqKSPassType pass, char* error) {
  if (pass < 0 || pass >= zqPassCount) return nullptr;
  // A reference to the slot, so the group acquired below is remembered and later calls return it
  // at once.
  zqScriptFGD_tag*& group = m_passes[static_cast<size_t>(pass)];
  if (group != nullptr) return group;
  const char* reason = nullptr;
  if (m_script != nullptr) group = m_script->AcquirePass(pass, reason);
  if (group != nullptr) return group;
  SetError(error, errCode("IDS_ERR_PAGE_SCRIPT"), reason);
  // One failed pass gives up the groups already acquired too, so pointers from earlier calls must
  // not be used after a null result.
  ReleaseAllPasses();
  return nullptr;
}

// Hands the groups back to the script that supplied them, so it must run while m_script is still
// that script. The slots are emptied even when there is no script.
void zqStructData::ReleaseAllPasses() {
  for (zqScriptFGD_tag*& group : m_passes) {
    if (group != nullptr && m_script != nullptr) m_script->ReleasePass(group);
    group = nullptr;
  }
}

// --- What the run may change, and where

void zqStructData::SetModificationMasks(zqModFlagsMode mode) {
  if (m_session == nullptr) return;
  constexpr uint32_t text = zqAnyContainer | zqTypeTextLine;
  zqProcessSession& run = m_session->m_process;
  // These names are bound by position, so they must follow the order of the fields in
  // m_permissions.
  auto& [deleted, created, changed, moved, container, summary] = run.m_permissions;
  switch (mode) {
    case zqModNothing:
      run.m_permissions = {0, 0, zqAllTypes, zqAllTypes, 0, 0};
      break;
    case zqModTemplate:
      deleted = created = text;
      changed = moved = container = zqAllTypes;
      break;
    // From here on the masks are mostly added to, so the result depends on what earlier calls
    // allowed.
    case zqModOptions:
      if ((run.m_options & zqOptionNoLinks) == 0) created |= zqTypeAnnot;
      if ((run.m_options & zqOptionStructureAllowed) == 0) break;
      deleted |= text;
      created |= text;
      container = zqAllTypes;
      break;
    case zqModTag:
      // Text and containers are opened up only when the document has no structure tree yet.
      if (!HasStatus(zqStateHasStructTree)) {
        deleted |= text;
        created |= text;
        container = zqAllTypes;
      }
      deleted |= zqAnyDrawing;
      created |= zqAnyDrawing;
      // Comes after created is complete, so that whatever may be created may also be moved.
      moved |= created;
      container |= created;
      break;
    case zqModTable:
    case zqModForm:
      container = zqAllTypes;
      deleted |= text | (mode == zqModForm ? zqAnyDrawing | zqTypeAnnot : zqAnyPath);
      created |= text | (mode == zqModForm ? zqAnyDrawing | zqTypeAnnot : zqAnyPath);
      moved |= created;
      break;
  }
}

bool zqStructData::SetComparisonOverrides(char* error) {
  if (m_session == nullptr) return SetError(error, errCode("IDS_ERR_CONVERT_PAGE"));
  zqProcessSession& run = m_session->m_process;
  if ((run.m_options & zqOptionComparison) != 0) {
    run.SetParameterOverride("Maximum Time To Draw Graphics", 10000);
    run.SetParameterOverride("Draw Container Boxes", run.m_mode == zqModeFindFields ? 3 : 7);
  }
  return true;
}

bool zqStructData::SetTablePickerBounds(const HostRect* area, const HostPoint* point, char* error) {
  // One of the two is enough; if both are given, the area wins.
  if (m_session == nullptr || (area == nullptr && point == nullptr))
    return SetError(error, errCode("IDS_ERR_CONVERT_PAGE"));
  const auto set = [&](const char* name, int32_t value) {
    // Coordinates may be negative and are stored as unsigned: -5 becomes 4294967291, and
    // converting back to int32_t restores it.
    m_session->m_process.SetParameterOverride(name, static_cast<uint32_t>(value));
  };
  if (area != nullptr) {
    const zqRect r = PDFtoCSC(*area);
    set("Table Picker Mode", 2);
    set("Table Picker Minimum X", r.left);
    set("Table Picker Maximum X", r.right);
    set("Table Picker Minimum Y", r.top);
    set("Table Picker Maximum Y", r.bottom);
  } else {
    const zqPoint p = PDFtoCSC(*point);
    set("Table Picker Mode", 1);
    set("Table Picker X", p.x);
    set("Table Picker Y", p.y);
  }
  return true;
}

bool zqStructData::SetAnnotationBounds(const HostRect* area, const ObxObj* annotation, char* error) {
  // Unlike the table picker, both together are refused, while neither is fine and sets nothing.
  if (m_session == nullptr || (area != nullptr && annotation != nullptr))
    return SetError(error, errCode("IDS_ERR_CONVERT_PAGE"));
  const auto set = [&](const char* name, int32_t value) {
    m_session->m_process.SetParameterOverride(name, static_cast<uint32_t>(value));
  };
  if (area != nullptr) {
    const zqRect r = PDFtoCSC(*area);
    // An area without width or height returns false before any override is set, and without
    // setting an error text.
    if (!r.IsValid() || r.top >= r.bottom || r.left >= r.right) return false;
    set("Annot Process Mode", 1);
    set("Annot Process Minimum X", r.left);
    set("Annot Process Maximum X", r.right);
    set("Annot Process Minimum Y", r.top);
    set("Annot Process Maximum Y", r.bottom);
  } else if (annotation != nullptr) {
    const int32_t number = HostObjGetID(HostAnnotGetObj(*annotation));
    // The annotation is passed on by its object number, and 0 identifies no object.
    if (number == 0) return false;
    set("Annot Process Mode", 2);
    set("Annot Process ID", number);
  }
  return true;
}
