#include "model/struct_data_records.h"

#include <algorithm>
#include <cstdio>
#include <type_traits>

#include "foundation/path.h"
#include "run/session.h"

namespace {

/// The text of an outline entry, with dots in place of what is too long.
template <class T>
void AppendShort(zqTmpStr<T>& out, const zqTmpStr<T>& text, int32_t maxLen) {
  zqTmpStr<T> part(text);
  if (part.length() > maxLen + 1) {
    // A cut inside a character is refused; the one before it will do.
    int32_t n = std::max(maxLen - 2, 0);
    while (part.TruncateTo(n).length() > n && n > 0) --n;
    for (int i = 0; i < 3; ++i) part += T('.');
  }
  out += part;
}

template <class T>
void AppendAscii(zqTmpStr<T>& out, const char* text) {
  for (; *text; ++text) out += static_cast<T>(*text);
}

template <class T>
void Describe(const zqDocStructData& entry, zqTmpStr<T>& out, int32_t maxLen, int32_t depth, int32_t number);

template <class T>
void DescribeAll(const zqDblList& list, zqTmpStr<T>& out, int32_t maxLen, int32_t depth) {
  int32_t number = 0;
  for (const zqDblListNode* node = list.Head(); node; node = node->Next())
    Describe(*static_cast<const zqDocStructData*>(node), out, maxLen, depth, ++number);
}

template <class T>
void Describe(const zqDocStructData& entry, zqTmpStr<T>& out, int32_t maxLen, int32_t depth, int32_t number) {
  char line[80];
  for (int32_t i = 0; i < depth; ++i) AppendAscii(out, "    ");
  std::snprintf(line, sizeof line, "%2d.%02d P:%2d CF:%2d ==> ", depth, number, entry.m_page,
                std::clamp(entry.m_confidence, 0, 100));
  AppendAscii(out, line);
  const auto& [label, title] = [&]() -> std::pair<const zqTmpStr<T>&, const zqTmpStr<T>&> {
    if constexpr (std::is_same_v<T, char>)
      return {entry.m_label, entry.m_title};
    else
      return {entry.m_wlabel, entry.m_wtitle};
  }();
  if (label.length()) {
    AppendAscii(out, "[");
    AppendShort(out, label, maxLen);
    AppendAscii(out, "] ");
  }
  AppendShort(out, title, maxLen);
  AppendAscii(out, "\r\n");
  DescribeAll(entry, out, maxLen, depth + 1);
}

}  // namespace

zqDocStructData::zqDocStructData(const zqDocStructData& other) : zqSubDblList(), zqDblListNode() {
  *this = other;
}

zqDocStructData& zqDocStructData::operator=(const zqDocStructData& other) {
  m_page = other.m_page;
  m_label = other.m_label;
  m_title = other.m_title;
  m_wlabel = other.m_wlabel;
  m_wtitle = other.m_wtitle;
  m_kind = other.m_kind;
  m_pgData = other.m_pgData;
  m_number = other.m_number;
  m_confidence = other.m_confidence;
  return *this;
}

bool zqDocStructData::IsLessThan(zqDblListNode* other) {
  return m_page < static_cast<const zqDocStructData*>(other)->m_page;
}

void zqDocStructData::GetDbgString(zqTmpStr<char>& out, int32_t maxLen, int32_t depth, int32_t number) const {
  Describe(*this, out, maxLen, depth, number);
}

void zqDocStructData::GetDbgUnicodeString(zqTmpStr<wchar_t>& out, int32_t maxLen, int32_t depth,
                                          int32_t number) const {
  Describe(*this, out, maxLen, depth, number);
}

void zqDocStructData::GetDbgStrings(const zqDblList& list, zqTmpStr<char>& out, int32_t maxLen,
                                    int32_t depth) {
  DescribeAll(list, out, maxLen, depth);
}

void zqDocStructData::GetDbgUnicodeStrings(const zqDblList& list, zqTmpStr<wchar_t>& out, int32_t maxLen,
                                           int32_t depth) {
  DescribeAll(list, out, maxLen, depth);
}

bool zqDocStructData::DebugDocumentData(const zqDblList& list, const char* folder, bool unicode) {
  const zqSessionData* session = zqSession::GetSessionData();
  if (!session) return false;
  std::string name(session->m_doc.m_fileName);
  name.resize(name.size() > 4 ? name.size() - 4 : 0);  // the extension
  const std::string path =
      zqJoinPath(folder ? folder : static_cast<const char*>(session->m_doc.m_folder), name + "_struct.dbg");

  zqTmpStr<char> text;
  if (unicode) {
    zqTmpStr<wchar_t> wide;
    GetDbgUnicodeStrings(list, wide, 32, 1);
    UnicodeToUTF8Str(wide, text);
  } else {
    GetDbgStrings(list, text, 32, 1);
  }

  std::FILE* file = std::fopen(path.c_str(), "w");
  if (!file) return false;
  const bool written = std::fputs(text, file) >= 0 && std::fputs("\r\n\r\n", file) >= 0;
  if (std::fclose(file) == 0 && written) return true;
  std::remove(path.c_str());
  return false;
}
