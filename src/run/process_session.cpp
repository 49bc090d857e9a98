/*
 * Answers script parameters, with overrides ahead of the script's own table, records
 * modifications, and manages what all runs share: the layer loop, the null areas and the speller.
 * Those three are counted by their users: the first acquire creates, the last release destroys, so
 * each acquire needs its release. The layer loop keeps a list and two flags for each index, and
 * its current index also enters KeeperIndex.
 */
#include "run/process_session.h"

#include <strings.h>

#include <algorithm>
#include <new>

#include "run/speller.h"
#include "run/text_edits.h"

std::uint32_t zqProcessSession::m_optContIndex = 0;
std::uint32_t zqProcessSession::m_optContRefs = 0;
std::uint32_t zqProcessSession::m_optContSize = 0;
std::vector<std::uint8_t> zqProcessSession::m_optContData;
std::unique_ptr<zqList[]> zqProcessSession::m_optContList;
zqProcessSession::Spy zqProcessSession::m_csoSpyProc = nullptr;
void* zqProcessSession::m_csoSpyData = nullptr;
std::uint32_t zqProcessSession::m_areaRefs = 0;
zqRect* zqProcessSession::m_pNullRect = nullptr;
zqOutline* zqProcessSession::m_pNullOutln = nullptr;
std::uint32_t zqProcessSession::m_spellRefs = 0;
zqSpellInf* zqProcessSession::m_pSpeller = nullptr;

std::uint32_t zqProcessSession::KeeperIndex(zqKeeperType type, zqProcessType process) {
  // Document keepers leave out the process and the layer, so their index stays the same through
  // the loop.
  return type == zqKeeperDoc ? GlobalKeeperIndex(type) : std::uint32_t{type} + process + m_optContIndex;
}

bool zqProcessSession::GetParameter(const char* name, std::int32_t& value) {
  if (name == nullptr) return false;
  if (const zqListElement* e = m_overrides.Find(name)) {
    value = static_cast<std::int32_t>(e->Numeric());
    return true;
  }
  // A cheap filter before strcasecmp: 'N' (0x4E) and 'n' (0x6E) both give 0x6E. Other characters
  // may collide too, which the full comparison sorts out.
  const auto initial = [](const char* text) { return *text | 0x20; };  // the same for both cases of a letter
  for (int i = 0; i < m_paramCount; ++i) {
    if (initial(name) == initial(m_paramNames[i]) && strcasecmp(name, m_paramNames[i]) == 0) {
      value = m_paramValues[i];
      return true;
    }
  }
  return false;
}

bool zqProcessSession::GetParameter(const char* name, bool& flag) {
  std::int32_t value = 0;
  if (!GetParameter(name, value)) return false;
  // Zero and negative values are false.
  flag = value >= 1;
  return true;
}

bool zqProcessSession::CanEditFonts() {
  bool forbidden = false;
  GetParameter("No Font Editing", forbidden);
  return !forbidden && (m_options & zqOptionNoFontEditing) == 0 && (m_status & zqStateToolQuery) == 0;
}

void zqProcessSession::SetParameterOverride(const char* name, std::uint32_t value) {
  if (name == nullptr) return;
  // An existing entry is changed in place, so that one removal later takes away the whole
  // override.
  if (zqListElement* e = m_overrides.Find(name)) {
    e->Numeric(value);
  } else {
    m_overrides.Append(value, name, nullptr, zqNotOwned);
  }
}

void zqProcessSession::RemoveParameterOverride(const char* name) {
  if (name == nullptr) return;
  if (zqListElement* e = m_overrides.Find(name)) m_overrides.Delete(e);
}

std::uint32_t zqProcessSession::SetModifyData(zqModifyType type, std::uint32_t bits, bool noSummary,
                                              bool on) {
  m_modified[type] = on ? m_modified[type] | bits : m_modified[type] & ~bits;
  if (!noSummary) m_modified[zqModifySummary] |= bits;
  return m_modified[type];
}

bool zqProcessSession::AcquireOCList(std::uint32_t count) {
  // Growing drops the old lists, so pointers from GetOCList die here, while the reference count
  // carries on for the earlier users.
  if (m_optContList == nullptr || m_optContSize < std::uint64_t{count} + 1) {
    if (m_optContList == nullptr) m_optContRefs = 0;
    // Rounds count + 1 up to a multiple of 4, the extra place being index 0: count 3 gives 4,
    // count 4 gives 8.
    const std::uint32_t size = count / 4 * 4 + 4;
    std::unique_ptr<zqList[]> list(new (std::nothrow) zqList[size]);
    if (list == nullptr) return false;
    m_optContData.assign(std::size_t{size} * 2, 1);
    m_optContList = std::move(list);
    m_optContSize = size;
  }
  ++m_optContRefs;
  // Also runs when the list is reused: an acquire turns all flags on again, for the users already
  // there as well.
  SetOCViz(true);
  SetOCMod(true);
  return true;
}

void zqProcessSession::ReleaseOCList() {
  if (m_optContRefs > 0) --m_optContRefs;
  if (m_optContRefs > 0) return;
  m_optContList.reset();
  m_optContData.clear();
  m_optContSize = 0;
  // Back to 0, so that KeeperIndex has no layer offset outside the loop.
  m_optContIndex = 0;
}

bool zqProcessSession::SetOCIndex(std::uint32_t index) {
  if (m_optContList == nullptr || index >= m_optContSize) return false;
  m_optContIndex = index;
  return true;
}

zqList* zqProcessSession::GetOCList() {
  return m_optContList != nullptr && m_optContIndex < m_optContSize ? &m_optContList[m_optContIndex]
                                                                    : nullptr;
}

namespace {
/// One half of the flag array.
struct Flags {
  std::vector<std::uint8_t>& data;
  std::uint32_t from, size;

  void setAll(bool on) { std::fill_n(data.begin() + from, size, std::uint8_t{on}); }
  bool set(std::uint32_t index, bool on) {
    // Without this check an index past the visible half would land among the modifiable flags.
    if (index >= size) return false;
    data[from + index] = on;
    return true;
  }
  std::uint32_t first() const {
    for (std::uint32_t i = 0; i < size; ++i) {
      if (data[from + i] != 0) return i;
    }
    // Also the answer when no flag is set, so 0 alone does not prove that index 0 is on.
    return 0;
  }
  bool get(std::uint32_t index) const {
    // With no list acquired, only index 0 counts as on.
    return size == 0 ? index == 0 : index < size && data[from + index] != 0;
  }
};
}  // namespace

void zqProcessSession::SetOCViz(bool on) {
  ++zqTextEdits, ++zqTreeEdits;
  Flags{m_optContData, 0, m_optContSize}.setAll(on);
}
bool zqProcessSession::SetOCViz(std::uint32_t i, bool on) {
  // Both counters move even if the index is then refused; the modifiable flags leave them alone.
  ++zqTextEdits, ++zqTreeEdits;
  return Flags{m_optContData, 0, m_optContSize}.set(i, on);
}
std::uint32_t zqProcessSession::GetOCViz() { return Flags{m_optContData, 0, m_optContSize}.first(); }
bool zqProcessSession::GetOCViz(std::uint32_t i) { return Flags{m_optContData, 0, m_optContSize}.get(i); }
void zqProcessSession::SetOCMod(bool on) { Flags{m_optContData, m_optContSize, m_optContSize}.setAll(on); }
bool zqProcessSession::SetOCMod(std::uint32_t i, bool on) {
  return Flags{m_optContData, m_optContSize, m_optContSize}.set(i, on);
}
std::uint32_t zqProcessSession::GetOCMod() {
  return Flags{m_optContData, m_optContSize, m_optContSize}.first();
}
bool zqProcessSession::GetOCMod(std::uint32_t i) {
  return Flags{m_optContData, m_optContSize, m_optContSize}.get(i);
}

void zqProcessSession::SetSpy(Spy procedure, void* data) {
  m_csoSpyProc = procedure;
  m_csoSpyData = data;
}

bool zqProcessSession::CallSpy(void* object) {
  // Without a hook the answer is true.
  return m_csoSpyProc == nullptr || m_csoSpyProc(m_csoSpyData, object);
}

bool zqProcessSession::CheckNewSpyPage(std::int32_t page) {
  // m_spyPage starts at -1, so page 0 counts as new the first time; asking for it again gives
  // false.
  if (page == m_spyPage) return false;
  m_spyPage = page;
  return true;
}

bool zqProcessSession::AcquireAreas() {
  if (m_areaRefs == 0) {
    m_pNullRect = new zqRect;
    m_pNullOutln = new zqOutline;
  }
  ++m_areaRefs;
  return true;
}

void zqProcessSession::ReleaseAreas() {
  // The test for 0 comes first, so a surplus release cannot wrap the unsigned count.
  if (m_areaRefs == 0 || --m_areaRefs > 0) return;
  delete m_pNullRect;
  delete m_pNullOutln;
  m_pNullRect = nullptr;
  m_pNullOutln = nullptr;
}

zqSpellInf* zqProcessSession::AcquireSpeller(const char* dictionaryFolder) {
  if (m_spellRefs == 0) {
    m_pSpeller = new zqSpellInf;
    // Only the first user's folder counts; later ones get the speller as it is.
    if (dictionaryFolder != nullptr) m_pSpeller->SetDictPath(dictionaryFolder);
    for (int language = 0; language < csoLanguageCount; ++language) {
      const bool variant = language == csoEnglishUK || language == csoFrenchCA || language == csoGermanCH ||
                           language == csoPortugueseBR;
      if (!variant) m_pSpeller->OpenLangDictionary(csoLanguage(language));
    }
  }
  ++m_spellRefs;
  return m_pSpeller;
}

void zqProcessSession::ReleaseSpeller() {
  if (m_spellRefs == 0 || --m_spellRefs > 0) return;
  delete m_pSpeller;
  m_pSpeller = nullptr;
}
