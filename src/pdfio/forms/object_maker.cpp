/*
 * Builds the PDF objects of one document for the form writer and converts text between encodings.
 * The simple makers wrap host calls, and Array, Dict and Stream fill what they make through
 * AddArrayObj and AddDictObjs. Objects are direct unless indirect is asked for, except streams,
 * which are always indirect. Host errors pass through to the caller, which has to guard against
 * them.
 */
#include "pdfio/forms/object_maker.h"

#include <algorithm>
#include <string>

#include "foundation/win_ansi.h"
#include "host/object_read.h"
#include "host/support.h"
#include "pdfio/forms/form_export.h"
#include "pdfio/pdf_base.h"

namespace {

// Stands in the table for a byte that has no counterpart in the other encoding.
constexpr uint8_t kNoCode = 0x01;
constexpr wchar_t kSoftHyphen = 0xAD;

/// Where the two encodings differ.
struct Pair {
  uint8_t winAnsi, pdfDoc;
};
constexpr Pair kPairs[] = {{0x80, 0xA0},   {0x81, kNoCode}, {0x82, 0x91}, {0x83, 0x86},    {0x84, 0x8C},
                           {0x85, 0x83},   {0x86, 0x81},    {0x87, 0x82}, {0x88, 0x1A},    {0x89, 0x8B},
                           {0x8A, 0x97},   {0x8B, 0x88},    {0x8C, 0x96}, {0x8D, kNoCode}, {0x8E, 0x99},
                           {0x8F, 0x80},   {0x90, kNoCode}, {0x91, 0x8F}, {0x92, 0x90},    {0x93, 0x8D},
                           {0x94, 0x8E},   {0x95, 0x80},    {0x96, 0x85}, {0x97, 0x84},    {0x98, 0x1F},
                           {0x99, 0x92},   {0x9A, 0x9D},    {0x9B, 0x89}, {0x9D, kNoCode}, {0x9F, 0x98},
                           {0x1A, kNoCode}};

void Recode(zqTmpStr<char>& text, uint8_t Pair::*from, uint8_t Pair::*to) {
  // Bytes that are not in the table are the same in both encodings and stay. Each position is
  // looked up once, so a new byte is not converted again: 0x83 becomes 0x86 and does not go on to
  // 0x81.
  for (int32_t i = 0; i < text.length(); ++i) {
    const Pair* const pair = std::ranges::find(kPairs, static_cast<uint8_t>(text[i]), from);
    if (pair != std::end(kPairs)) text.Replace(i, static_cast<char>(pair->*to));
  }
}

}  // namespace

void zqObjectMaker::WinAnsiToPDFDocEnc(zqTmpStr<char>& text) { Recode(text, &Pair::winAnsi, &Pair::pdfDoc); }
void zqObjectMaker::PDFDocToWinAnsiEnc(zqTmpStr<char>& text) { Recode(text, &Pair::pdfDoc, &Pair::winAnsi); }

bool zqObjectMaker::ToPDFDocEnc(const zqTmpStr<wchar_t>& text, zqTmpStr<char>& bytes) {
  // A different length means that some character did not become exactly one byte. After a failure
  // the content of bytes is not to be used.
  if (!UnicodeToWinAnsi(text, bytes) || bytes.length() != text.length()) return false;
  WinAnsiToPDFDocEnc(bytes);
  // One byte without a counterpart is enough to refuse the whole text, as is a character 0x01 in
  // the text itself.
  return bytes.NumOf(static_cast<char>(kNoCode)) == 0;
}

ObxObj zqObjectMaker::Name(const char* name) const {
  return HostObjNewName(m_document, false, HostAtomFromString(name));
}

ObxObj zqObjectMaker::Long(int32_t value) const { return HostObjNewInteger(m_document, false, value); }

ObxObj zqObjectMaker::Number(float value) const {
  // Whole values are written as integers: 12.0 becomes 12. Others are stored in units of 1/65536,
  // so 1.5 becomes 98304.
  if (zqExpFormPDF::IsIntegral(value)) return Long(zqExpFormPDF::Rounded(value));
  return HostObjNewFixed(m_document, false, zqClampCoord(value * 65536.0f + 0.5));
}

ObxObj zqObjectMaker::String(std::string_view bytes) const {
  // The length is passed because the UTF-16 strings from Text contain zero bytes, at which a C
  // string would end.
  return HostObjNewString(m_document, false, bytes.data(), static_cast<int32_t>(bytes.size()));
}

ObxObj zqObjectMaker::Text(const zqTmpStr<wchar_t>& text) const {
  // Tries one byte for each character first and falls back on UTF-16 for a text that this cannot
  // hold or that has a soft hyphen.
  if (zqTmpStr<char> bytes; ToPDFDocEnc(text, bytes) && text.NumOf(kSoftHyphen) == 0) {
    // The narrow form of some characters is only one that looks like them, and names must stay apart.
    const ObxObj string = String(static_cast<const char*>(bytes));
    // The string counts only if it reads back as exactly the same text.
    if (zqTmpStr<wchar_t> read; zqPDFBase::UniStringValue(string, read) && read == text) return string;
  }
  std::string units = "\xFE\xFF";
  // High byte first, as the mark FE FF announces: "Ab" becomes FE FF 00 41 00 62.
  for (const wchar_t c : std::wstring_view(text)) units += {static_cast<char>(c >> 8), static_cast<char>(c)};
  return String(units);
}

ObxObj zqObjectMaker::Array(std::initializer_list<ObxObj> elements, bool indirect) const {
  const ObxObj array = HostObjNewArray(m_document, indirect, static_cast<int32_t>(elements.size()));
  for (const ObxObj element : elements) AddArrayObj(array, element);
  return array;
}

ObxObj zqObjectMaker::Longs(std::initializer_list<int32_t> values) const {
  const ObxObj array = Array({});
  for (const int32_t value : values) AddArrayObj(array, Long(value));
  return array;
}

ObxObj zqObjectMaker::Dict(std::initializer_list<Entry> entries, bool indirect) const {
  const ObxObj dict = HostObjNewDict(m_document, indirect, static_cast<int32_t>(entries.size()));
  AddDictObjs(dict, entries);
  return dict;
}

ObxObj zqObjectMaker::Stream(std::string_view content, std::initializer_list<Entry> entries) const {
  const auto length = static_cast<int32_t>(content.size());
  const HostStream source = HostStreamOpenMemory(content.data(), length);
  ObxObj stream{};
  // The source has to be closed on both ways out. The error is then thrown on, so that the
  // caller's guard still sees it.
  try {
    stream = HostObjNewStream(m_document, true, source, 0, false, HostObjNewNull(), HostObjNewNull(), length);
  } catch (...) {
    HostStreamClose(source);
    throw;
  }
  HostStreamClose(source);
  // The entries go into the dictionary that the host made along with the stream, beside what it
  // put there itself.
  AddDictObjs(HostStreamGetDict(stream), entries);
  return stream;
}

ObxObj zqObjectMaker::GetDictObj(ObxObj dict, const char* key) {
  return HostDictGet(dict, HostAtomFromString(key));
}

void zqObjectMaker::AddDictObj(ObxObj dict, const char* key, ObxObj value) {
  HostDictPut(dict, HostAtomFromString(key), value);
}

void zqObjectMaker::AddDictObjs(ObxObj dict, std::initializer_list<Entry> entries) {
  for (const auto& [key, value] : entries) AddDictObj(dict, key, value);
}

ObxObj zqObjectMaker::Ensure(ObxObj dict, const char* key, HostObjKind kind) const {
  // An entry of another kind counts as missing and is replaced.
  if (const ObxObj known = GetDictObj(dict, key); hostIs(known, kind)) return known;
  // The new container is indirect and empty, and the handle returned is the one put into dict, so
  // what is added through it later belongs to the document.
  const ObxObj made = kind == kHostDict ? IndirectDict({}) : Array({}, true);
  AddDictObj(dict, key, made);
  return made;
}
