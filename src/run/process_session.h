#pragma once
#include <array>
#include <memory>
#include <vector>

#include "foundation/list.h"
#include "foundation/outline.h"
#include "foundation/rect.h"
#include "foundation/tmpstr.h"
#include "run/keeper.h"
#include "run/run_types.h"

class zqSpellInf;

/// The state that knowledge sources share while a run goes: script parameters, options and status, keepers,
/// the record of modifications, the loop over optional content. One for each run; what is static here is
/// shared by all runs and counted by its users.
class zqProcessSession {
 public:
  zqProcessSession() = default;
  zqProcessSession(const zqProcessSession&) = delete;
  zqProcessSession& operator=(const zqProcessSession&) = delete;

  zqTmpStr<char> m_programFolder;
  zqTmpStr<char> m_programName;
  zqKSPassType m_passType = zqPassStandardInitial;
  zqRecognitionMode m_mode = zqModeTag;
  const char* m_ksName = "<initialize>";  ///< The knowledge source that runs.
  zqKeeper m_keeper;

  // The parameter table belongs to the script, which puts it here with each pass.
  std::uint16_t m_paramCount = 0;
  const char* const* m_paramNames = nullptr;
  const std::int32_t* m_paramValues = nullptr;

  std::uint32_t m_createdTypes = 0;  ///< Types of which objects were made since the last page load or pass.
  std::uint32_t m_outlineInaccuracy = 0;         ///< The default shift that outlines are calculated with.
  std::uint32_t m_options = 0;                   ///< zqProcessOptionFlag
  std::uint32_t m_status = 0;                    ///< zqProcessStateFlag
  std::array<std::uint32_t, 6> m_permissions{};  ///< Object types that knowledge sources may be triggered by.
  std::array<std::uint32_t, 6> m_modified{};     ///< By zqModifyType: types of the objects changed that way.
  std::array<std::uint32_t, zqSerialCount> m_serials{};
  std::uint32_t m_spyCalls = 0;
  std::int32_t m_spyPage = -1;

  /// The keeper index of a knowledge source: its loop's own, or for document keepers the one shared by all.
  static std::uint32_t KeeperIndex(zqKeeperType type, zqProcessType process);
  static std::uint32_t GlobalKeeperIndex(zqKeeperType type) { return std::uint32_t{type} + zqProcessOnce; }

  /// False, and the value left alone, when neither the overrides nor the script know the name. The script
  /// lists its names with the value 0, so a caller whose default is another number takes 0 as "not set".
  bool GetParameter(const char* name, std::int32_t& value);
  bool GetParameter(const char* name, bool& flag);
  void SetParameterOverride(const char* name, std::uint32_t value);
  void RemoveParameterOverride(const char* name);
  /// Whether texts may get characters that their fonts lack.
  bool CanEditFonts();
  void RemoveAllParameterOverrides() { m_overrides.Purge(); }

  void SetProcessOption(std::uint32_t bits, bool on) {
    m_options = on ? m_options | bits : m_options & ~bits;
  }
  void SetProcessStatus(std::uint32_t bits, bool on) { m_status = on ? m_status | bits : m_status & ~bits; }

  void ClearModifyData() { m_modified.fill(0); }
  std::uint32_t GetModifyData(zqModifyType type) const { return m_modified[type]; }
  /// Answers the mask as it is afterwards.
  std::uint32_t SetModifyData(zqModifyType type, std::uint32_t bits, bool noSummary, bool on);

  // The loop over optional content. Index 0 stands for what belongs to no layer.
  static bool AcquireOCList(std::uint32_t count);
  static void ReleaseOCList();
  static bool SetOCIndex(std::uint32_t index);
  static std::uint32_t GetOCIndex() { return m_optContIndex; }
  static zqList* GetOCList();
  static void SetOCViz(bool on);
  static bool SetOCViz(std::uint32_t index, bool on);
  static std::uint32_t GetOCViz();
  static bool GetOCViz(std::uint32_t index);
  static void SetOCMod(bool on);
  static bool SetOCMod(std::uint32_t index, bool on);
  static std::uint32_t GetOCMod();
  static bool GetOCMod(std::uint32_t index);

  /// A hook for looking at objects between two knowledge sources.
  using Spy = bool (*)(void* data, void* object);
  static void SetSpy(Spy procedure, void* data);
  static bool CallSpy(void* object);
  std::uint32_t NumSpyCalls(bool increment) { return increment ? m_spyCalls++ : m_spyCalls; }
  bool CheckNewSpyPage(std::int32_t page);

  /// The rectangle and the outline of objects that have none.
  static bool AcquireAreas();
  static void ReleaseAreas();
  static zqRect* m_pNullRect;
  static zqOutline* m_pNullOutln;

  static zqSpellInf* AcquireSpeller(const char* dictionaryFolder);
  static void ReleaseSpeller();
  static zqSpellInf* m_pSpeller;

 private:
  zqList m_overrides;

  static std::uint32_t m_optContIndex;
  static std::uint32_t m_optContRefs;
  static std::uint32_t m_optContSize;
  static std::vector<std::uint8_t> m_optContData;  // visible flags, then modifiable flags
  static std::unique_ptr<zqList[]> m_optContList;
  static Spy m_csoSpyProc;
  static void* m_csoSpyData;
  static std::uint32_t m_areaRefs;
  static std::uint32_t m_spellRefs;
};
