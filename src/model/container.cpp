#include "model/container.h"

#include <algorithm>
#include <new>
#include <string_view>

#include "host/atoms.h"
#include "host/object_read.h"
#include "model/describe.h"
#include "run/session.h"

namespace {

/// A damaged document may claim any number of columns.
constexpr int32_t kMaxColumns = 100'000;

/// Containers nest as deep as the document likes, so these walks do without recursion: visit gets
/// every object whose ancestors up to root are containers, an object after its kids, until it answers false.
template <class Visit>
bool WalkContainers(const zqCSO& root, Visit visit) {
  zqCSO* at = root.FirstKid();
  while (at) {
    if (zqCSO* kid = at->IsOfType(zqAnyContainer) ? at->FirstKid() : nullptr) {
      at = kid;
      continue;
    }
    for (;;) {
      if (!visit(*at)) return false;
      if (zqCSO* next = at->Next()) {
        at = next;
        break;
      }
      at = at->Parent();
      if (at == &root) return true;
    }
  }
  return true;
}

/// The same for what is in the containers, without them.
template <class Visit>
bool WalkContents(const zqCSO& root, Visit visit) {
  return WalkContainers(root,
                        [&](zqCSO& object) { return object.IsOfType(zqAnyContainer) || visit(object); });
}

void EncloseKids(zqCSO& object) {
  zqRect own, visible;
  for (zqCSO* kid = object.FirstKid(); kid; kid = kid->Next()) {
    own.Enclose(*kid->GetRect(zqPathOwn));
    visible.Enclose(*kid->GetRect(zqPathVisible));
  }
  object.SetRect(own, zqPathOwn);
  object.SetRect(visible, zqPathVisible);
}

bool BeginsWith(std::string_view text, std::string_view start) {
  return text.size() >= start.size() &&
         zqTmpStr<char>::Strnicmp(text.data(), start.data(), static_cast<int32_t>(start.size())) == 0;
}

}  // namespace

zqContainer::zqContainer(const char* tag, zqCSOType type, bool created) : zqCSO(type, created), m_tag(tag) {
  m_engineMade = created;
  zqContainer::SetModified(created);
  m_flags |= VylNodeKeepEmpty;
  if (!created) return;  // a long document has many, and nobody doubts them
  const std::string source = m_session ? m_session->m_process.m_ksName : "<initialize>";
  SetConfidence(100, ("[" + source + "]").c_str());
}

zqContainer::zqContainer(const zqContainer& other) : zqContainer("", other.m_type, true) { *this = other; }

zqContainer::~zqContainer() = default;

zqContainer& zqContainer::operator=(const zqContainer& other) {
  if (this == &other) return *this;
  zqCSO::operator=(other);
  zqModifiableData::operator=(other);
  m_tag = other.m_tag;
  m_formConfidence = other.m_formConfidence;
  m_directKeys = other.m_directKeys;
  m_decoration = other.m_decoration;
  m_glyphOrient = other.m_glyphOrient;
  m_lineHeight = other.m_lineHeight;
  m_baselineShift = other.m_baselineShift;
  m_area = other.m_area;
  m_listNumbering = other.m_listNumbering;
  m_listFirstIndex = other.m_listFirstIndex;
  m_confidences = other.m_confidences;
  m_columns = other.m_columns;
  return *this;
}

void zqContainer::SetModified(bool modified) {
  SetModifyType(zqModifyContainer, true);
  zqModifiableData::SetModified(modified);
}

// --- Confidences

const zqConfidence* zqContainer::GetConfElem(zqCSOType type) const {
  if (type == zqTypeOwn) type = m_type;
  const auto at = std::find_if(m_confidences.begin(), m_confidences.end(),
                               [type](const zqConfidence& c) { return c.type == type; });
  return at == m_confidences.end() ? nullptr : &*at;
}

void zqContainer::SetConfidence(uint16_t value, const char* source, zqCSOType type) {
  auto* element = const_cast<zqConfidence*>(GetConfElem(type));
  if (!element) {
    element = &m_confidences.emplace_back();
    element->type = type == zqTypeOwn ? m_type : type;
  }
  element->value = std::min<uint16_t>(value, 100);
  element->serial = zqSession::NewSerialNum(zqSerialConfidence);
  element->source = source ? source : "";
}

uint16_t zqContainer::GetConfidence(bool combined, zqCSOType type) const {
  const zqConfidence* element = GetConfElem(type);
  const int value = element ? element->value : type == zqTypeOwn ? 100 : 0;
  const zqCSO* parent = combined ? Parent() : nullptr;
  if (!parent || !parent->IsOfType(zqAnyContainer)) return static_cast<uint16_t>(value);
  return static_cast<uint16_t>(
      value * static_cast<const zqContainer*>(parent)->GetConfidence(false, zqTypeOwn) / 100);
}

uint16_t zqContainer::GetConfidenceNearest(bool combined, zqCSOType type) const {
  const uint16_t value = GetConfidence(combined, type);
  for (const uint16_t step : {85, 70, 55, 40, 20})
    if (value >= step) return step;
  return 0;
}

const char* zqContainer::GetConfidKS(zqCSOType type) const {
  const zqConfidence* element = GetConfElem(type);
  return element ? element->source.c_str() : "<undefined>";
}

uint32_t zqContainer::GetConfidID(zqCSOType type) const {
  const zqConfidence* element = GetConfElem(type);
  return element ? element->serial : 0;
}

bool zqContainer::IsAForm(uint16_t threshold, uint16_t* out) const {
  if (out) *out = m_formConfidence;
  return m_formConfidence >= threshold;
}

// --- Texts and numbers for the structure element

void zqContainer::SetDirectKey(zqDirectKey key, const wchar_t* text, bool modified) {
  if (key < 0 || key >= zqNumDirectKeys) return;
  if (GetDirectKey(key).length() > 0 || (text != nullptr && *text != 0)) EditDirectKey(key) = text;
  SetModified(modified);
}

const zqTmpStr<wchar_t>& zqContainer::GetDirectKey(zqDirectKey key) const {
  static const zqTmpStr<wchar_t> none;
  return key >= 0 && key < zqNumDirectKeys ? m_directKeys.Get()[static_cast<size_t>(key)].Get() : none;
}

zqTmpStr<wchar_t>& zqContainer::EditDirectKey(zqDirectKey key) {
  if (key >= 0 && key < zqNumDirectKeys) return m_directKeys.Edit()[static_cast<size_t>(key)].Edit();
  static zqTmpStr<wchar_t> none;
  return none.Clear();
}

bool zqContainer::HasDirectKey(zqDirectKey key) const {
  if (key == zqKeyAny)
    return std::any_of(m_directKeys.Get().begin(), m_directKeys.Get().end(),
                       [](const auto& text) { return text.Get().length() > 0; });
  return GetDirectKey(key).length() > 0;
}

bool zqContainer::GetLangStr(zqTmpStr<char>& text) const {
  UnicodeToUTF8Str(GetDirectKey(zqKeyLanguage), text);
  return text.length() > 0;
}

void zqContainer::SetLangStr(const zqTmpStr<char>& text, bool modified) {
  zqTmpStr<wchar_t> wide;
  UTF8ToUnicodeStr(text, wide);
  SetDirectKey(zqKeyLanguage, wide, modified);
}

void zqContainer::SetListNumberingType(zqListNumberingType type, bool modified) {
  m_listNumbering = type;
  SetModified(modified);
}

void zqContainer::SetListNumberingIndex(int32_t index, bool modified) {
  if (index < 0) return;
  m_listFirstIndex = index;
  SetModified(modified);
}

// --- Columns

bool zqContainer::SetNumColumns(int32_t n) {
  if (n < 0 || n > kMaxColumns) return false;
  try {
    if (n != NumColumns()) m_columns.Edit().resize(static_cast<size_t>(n));
  } catch (const std::bad_alloc&) {
    return false;
  }
  return true;
}

bool zqContainer::ColumnWidth(int32_t i, int32_t& out) const {
  const bool known = i >= 0 && i < NumColumns();
  out = known ? m_columns.Get()[static_cast<size_t>(i)].width : 0;
  return known;
}

bool zqContainer::SetColumnWidth(int32_t i, int32_t value, bool grow) {
  if (i < 0 || i >= kMaxColumns || (i >= NumColumns() && !(grow && SetNumColumns(i + 1)))) return false;
  m_columns.Edit()[static_cast<size_t>(i)].width = value;
  return true;
}

bool zqContainer::ColumnGap(int32_t i, int32_t& out) const {
  const bool known = i >= 0 && i < NumColumns() - 1;
  out = known ? m_columns.Get()[static_cast<size_t>(i)].gap : 0;
  return known;
}

bool zqContainer::SetColumnGap(int32_t i, int32_t value, bool grow) {
  if (i < 0 || i >= kMaxColumns || (i >= NumColumns() - 1 && !(grow && SetNumColumns(i + 2)))) return false;
  m_columns.Edit()[static_cast<size_t>(i)].gap = value;
  return true;
}

void zqContainer::FreeColumnData() { SetNumColumns(0); }

// --- From the kids

void zqContainer::GetTextString(zqTmpStr<char>& text) const {
  text.Clear();
  AppendTextString(text);
}

void zqContainer::AppendTextString(zqTmpStr<char>& text) const {
  WalkContents(*this, [&](const zqCSO& object) { return object.AppendTextString(text), true; });
}

void zqContainer::GetUnicodeString(zqTmpStr<wchar_t>& text) const {
  text.Clear();
  AppendUnicodeString(text);
}

void zqContainer::AppendUnicodeString(zqTmpStr<wchar_t>& text) const {
  WalkContents(*this, [&](const zqCSO& object) { return object.AppendUnicodeString(text), true; });
}

bool zqContainer::IsWhite(uint8_t threshold, bool all) const {
  return WalkContents(*this, [&](const zqCSO& object) { return object.IsWhite(threshold, all) == all; })
             ? all
             : !all;
}

void zqContainer::CalculateRect(bool deep) {
  if (deep)
    WalkContainers(*this, [](zqCSO& object) {
      if (object.IsOfType(zqAnyContainer))
        EncloseKids(object);
      else
        object.CalculateRect(true);
      return true;
    });
  EncloseKids(*this);
}

void zqContainer::SetWritingMode(zqWritingMode mode, bool modified) {
  zqCSO::SetWritingMode(mode, true);
  SetModified(modified);
}

// --- Identity and descriptions

bool zqContainer::TagName(zqTmpStr<char>& text) const {
  text = m_tag;
  return true;
}

int32_t zqContainer::IsPage() const {
  if (!BeginsWith(static_cast<const char*>(m_tag), "PageRoot") || !hostIs(m_object, kHostDict)) return 0;
  const std::string_view id = hostString(HostDictGet(m_object, SL_Atoms::ID_K)).value_or("");
  if (!BeginsWith(id, "SLTP_")) return 0;
  int64_t page = 0;
  for (const char c : id.substr(id.rfind('_') + 1)) {
    if (c < '0' || c > '9') return 0;
    page = page * 10 + (c - '0');
    if (page > INT32_MAX) return 0;
  }
  return static_cast<int32_t>(page);
}

bool zqContainer::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  if (textOnly) return true;
  const char* kind = m_nodeKind == VylNodeGrouping      ? "Temporary"
                     : m_nodeKind == VylNodeInline      ? "Inline"
                     : m_nodeKind == VylNodeStruct      ? "Struct"
                     : m_nodeKind == VylNodePlaceholder ? "Placeholder"
                                                        : "<unknown>";
  const std::string layer = m_ocId ? "OC:" + std::to_string(m_ocId) + (m_ocOn ? "+   " : "-   ") : "";
  zqDescribe(text, wide, "<%s> %s (\"%s\")   T:%s   Cf:%d   I:%d   %s%s\r\n", GetSerialNumberString().c_str(),
             Nickname(), GetTag(), kind, GetConfidence(false, zqTypeOwn), m_area, layer.c_str(),
             GetRectString().c_str());
  return true;
}

bool zqContainer::GetDocString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  if (!textOnly) zqDescribe(text, wide, "<%s> %s", GetSerialNumberString().c_str(), GetTag());
  return true;
}
