#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

#include "fonts/sign_fonts.h"
#include "foundation/win_ansi.h"
#include "host/atoms.h"
#include "host/content.h"
#include "host/object_read.h"
#include "model/node.h"
#include "pdfio/pdf_base.h"
#include "pdfio/silent_texts.h"
#include "run/session.h"

namespace {

uint32_t Byte(std::string_view bytes, size_t i) {
  return i < bytes.size() ? static_cast<unsigned char>(bytes[i]) : 0;
}

wchar_t FromPDFDocEncoding(uint32_t byte) {
  constexpr char16_t accents[] = u"\u02D8\u02C7\u02C6\u02D9\u02DD\u02DB\u02DA\u02DC";  // from 0x18
  constexpr char16_t marks[] =                                                         // from 0x80
      u"\u2022\u2020\u2021\u2026\u2014\u2013\u0192\u2044\u2039\u203A\u2212\u2030\u201E\u201C\u201D\u2018"
      u"\u2019\u201A\u2122\uFB01\uFB02\u0141\u0152\u0160\u0178\u017D\u0131\u0142\u0153\u0161\u017E";
  if (byte >= 0x18 && byte <= 0x1F) return accents[byte - 0x18];
  if (byte >= 0x80 && byte <= 0x9E) return marks[byte - 0x80];
  return byte == 0xA0 ? L'\u20AC' : static_cast<wchar_t>(byte);
}

/// Characters beyond U+FFFF come out as two. What is no UTF-8 becomes U+FFFD, byte by byte.
std::wstring FromUTF8(std::string_view bytes) {
  std::wstring text;
  for (size_t i = 0; i < bytes.size();) {
    const uint32_t lead = Byte(bytes, i);
    const size_t more = lead < 0x80   ? 0
                        : lead < 0xC2 ? 4
                        : lead < 0xE0 ? 1
                        : lead < 0xF0 ? 2
                        : lead < 0xF5 ? 3
                                      : 4;
    uint32_t c = more == 0 ? lead : lead & (0x3F >> more);
    bool sound = more < 4;
    for (size_t k = 1; sound && k <= more; ++k) {
      const uint32_t next = Byte(bytes, i + k);
      sound = (next & 0xC0) == 0x80;
      c = c << 6 | (next & 0x3F);
    }
    constexpr uint32_t smallest[] = {0, 0x80, 0x800, 0x10000};
    if (!sound || c < smallest[more] || c > 0x10FFFF) {
      text += L'\uFFFD';
      ++i;
      continue;
    }
    if (c > 0xFFFF) {
      text += static_cast<wchar_t>(0xD7C0 + (c >> 10));
      c = 0xDC00 | (c & 0x3FF);
    }
    text += static_cast<wchar_t>(c);
    i += more + 1;
  }
  return text;
}

ObxObj CopyFontPart(ObxObj object, HostObjDoc target, bool deep, int levels);

struct CopyTarget {
  ObxObj dict;
  HostObjDoc doc;
  int levels;
};

HostBool CopyEntry(ObxObj key, ObxObj value, void* data) {
  const auto& to = *static_cast<const CopyTarget*>(data);
  const HostAtom name = HostObjGetName(key);
  const bool own =
      name == SL_Atoms::Encoding_K || name == SL_Atoms::Widths_K || name == SL_Atoms::Differences_K;
  HostDictPut(to.dict, name, CopyFontPart(value, to.doc, own, to.levels - 1));
  return 1;
}

/// An indirect object is only copied when deep is set. An encoding may hold itself, hence the levels.
ObxObj CopyFontPart(ObxObj object, HostObjDoc target, bool deep, int levels) {
  const HostBool indirect = HostObjIsIndirect(object);
  if (indirect && (!deep || levels <= 0)) return object;
  switch (HostObjGetType(object)) {
    case kHostInteger:
      return HostObjNewInteger(target, 0, HostObjGetInteger(object));
    case kHostReal:
      return HostObjNewFixed(target, 0, HostObjGetFixed(object));
    case kHostBoolean:
      return HostObjNewBoolean(target, 0, HostObjGetBoolean(object));
    case kHostName:
      return HostObjNewName(target, 0, HostObjGetName(object));
    case kHostString: {
      const std::string_view bytes = hostString(object).value_or(std::string_view());
      return HostObjNewString(target, 0, bytes.data(), static_cast<int32_t>(bytes.size()));
    }
    case kHostDict: {
      CopyTarget to{HostObjNewDict(target, indirect, 10), target, levels};
      HostObjEnum(object, &CopyEntry, &to);
      return to.dict;
    }
    case kHostArray: {
      const int32_t length = HostArrayGetLength(object);
      const ObxObj copy = HostObjNewArray(target, indirect, length);
      for (int32_t i = 0; i < length; ++i) {
        HostArrayPut(copy, i, CopyFontPart(HostArrayGet(object, i), target, false, levels - 1));
      }
      return copy;
    }
    case kHostStreamObj:
      return object;
    default:
      return HostObjNewNull();
  }
}

/// Without the prefix of a subset, blanks, and the style or the encoding that files write behind a hyphen.
std::string PlainNameOf(const zqFontAttrsStruct& font) {
  std::string name(hostAtomText(font.host.name));
  if (name.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ") == 6 && name[6] == '+') name.erase(0, 7);
  name.resize(std::min(name.find('-'), name.size()));
  std::erase(name, ' ');
  return name;
}

/// Some programs number their fonts instead, and keep the places of signs: most of those are of Wingdings.
bool IsNameless(const zqFontAttrsStruct& font) {
  return std::string_view(hostAtomText(font.host.name)).starts_with("CIDFont+");
}

}  // namespace

bool zqPDFBase::UniStringToObj(const zqTmpStr<wchar_t>& text, ObxObj& out) const {
  std::string bytes("\xFE\xFF");
  const wchar_t* const wide = text;
  for (int32_t i = 0; i < text.length(); ++i) {
    bytes += static_cast<char>(wide[i] >> 8);
    bytes += static_cast<char>(wide[i]);
  }
  out = HostObjNewString(TargetDoc(), 0, bytes.data(), static_cast<int32_t>(bytes.size()));
  return hostIs(out, kHostString);
}

bool zqPDFBase::UniStringValue(ObxObj string, zqTmpStr<wchar_t>& out) {
  out.Clear();
  const auto bytes = hostString(string);
  if (!bytes) return false;
  std::wstring text;
  if (bytes->starts_with("\xFE\xFF")) {
    if (bytes->size() % 2 != 0) return false;
    for (size_t i = 2; i < bytes->size(); i += 2) {
      text += static_cast<wchar_t>(Byte(*bytes, i) << 8 | Byte(*bytes, i + 1));
    }
  } else if (bytes->starts_with("\xEF\xBB\xBF")) {
    text = FromUTF8(bytes->substr(3));
  } else {
    for (size_t i = 0; i < bytes->size(); ++i) text += FromPDFDocEncoding(Byte(*bytes, i));
  }
  if (!text.empty()) out.CopyStr(text.data(), static_cast<int32_t>(text.size()));
  return true;
}

bool SaysNothing(const VylNode& node) {
  ObxObj value{};
  zqTmpStr<wchar_t> text;
  return node.GetAttribute(SL_Atoms::ActualText_K, value, kHostNoAtom) &&
         zqPDFBase::UniStringValue(value, text) && text.length() == 0;
}

bool zqPDFBase::IsWingdings(const zqFontAttrsStruct& font) {
  const std::string name = PlainNameOf(font);
  return name == "Webdings" || name == "Wingdings" || name == "Wingdings2" || name == "Wingdings3";
}

uint16_t zqPDFBase::BoxOfWingdings(const zqFontAttrsStruct& font, uint16_t code, int32_t bytes,
                                   uint16_t character) {
  constexpr uint16_t kFirstPlace = 0xF000;
  constexpr std::string_view kHollow = "\x81\x8F\x90";
  const auto isHollow = [&](uint16_t sign) {
    char narrow[5] = {};
    unsigned int count = 0;
    return UnicodeCharToWinAnsiStr(sign, narrow, count) && kHollow.find(narrow[0]) != kHollow.npos;
  };
  if (isHollow(character)) return character;
  // Without a text of its own, a code is the sign's place in the font.
  const uint16_t sign = IsNameless(font) ? TextOfSign("Wingdings", character)
                        : bytes == 1     ? TextOfSign(PlainNameOf(font), kFirstPlace | code)
                                         : uint16_t{0};
  return sign != 0 && isHollow(sign) ? sign : 0xFFFD;
}

bool zqPDFBase::IsBoxWithoutName(const zqFontAttrsStruct& font, uint16_t character) {
  return IsNameless(font) && BoxOfWingdings(font, 0, 0, character) != 0xFFFD;
}

bool zqPDFBase::IsStandInForWingdings(const zqFontAttrsStruct& font, uint16_t character) {
  constexpr uint16_t kFirstPrivate = 0xE000, kLastPrivate = 0xF8FF;
  constexpr uint16_t kMicro = 0xF06D;  // no picture, but the first letter of a unit
  return character >= kFirstPrivate && character <= kLastPrivate && character != kMicro &&
         PlainNameOf(font) == "OpenSymbol";
}

bool zqPDFBase::CanModifyFont(const zqFontAttrsStruct& font, bool edited) {
  return !IsWingdings(font) &&
         !hostIs(HostDictGet(edited ? font.editDict : font.fontDict, SL_Atoms::Encoding_K), kHostStreamObj);
}

bool zqPDFBase::CanEditFonts() const { return m_session == nullptr || m_session->m_process.CanEditFonts(); }

bool zqPDFBase::ProcessPDEFont(zqFontAttrsStruct& font, bool wantEditCopy) {
  // A font that stands directly in the resources is edited in place: the page finds its edited fonts by their
  // number.
  if (wantEditCopy && HostObjIsIndirect(font.fontDict) && HostObjGetDoc(font.fontDict) == TargetDoc() &&
      CanEditFonts() && CanModifyFont(font, false)) {
    if (m_session == nullptr) return false;
    HostFont edited = m_session->m_doc.GetPDEFont(font.fontDict);
    ObxObj dict{};
    if (edited != nullptr) {
      HostElemAcquire(edited);
      HostFontGetObj(edited, &dict);
    } else {
      dict = FontCopy(font.fontDict);
      edited = HostFontOfObj(dict);
      if (!m_session->m_doc.AddPDEFont(font.fontDict, edited)) return false;
    }
    font.editDict = dict;
    font.editFont = edited;
  } else {
    font.editDict = font.fontDict;
    font.editFont = font.contentFont;
  }
  font.modifiable = CanModifyFont(font, true);
  return true;
}

ObxObj zqPDFBase::FontCopy(ObxObj font) const { return CopyFontPart(font, m_objDoc, true, 16); }
