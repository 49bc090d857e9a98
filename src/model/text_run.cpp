// The run's own data: copies, texts, marks for the write-back, blanks.

#include "model/text_run.h"

#include <algorithm>
#include <cstring>
#include <numbers>
#include <string>

#include "foundation/drawn_text.h"
#include "foundation/list.h"
#include "foundation/win_ansi.h"
#include "host/core.h"
#include "model/describe.h"
#include "run/session.h"
#include "run/text_edits.h"

namespace {

/// Copies a group of members, and answers whether any of them differed.
template <class... Members>
bool CopyMembers(zqTextRun& to, const zqTextRun& from, Members... members) {
  // The comparison has to come before the assignment, which makes the members equal. It stops at
  // the first difference, while the assignment below goes through the whole group.
  const bool differed = ((to.*members != from.*members) || ...);
  ((to.*members = from.*members), ...);
  // Counted even when nothing differed: the answer tells of a change, this counter only of a
  // possible one.
  ++zqTextEdits;
  return differed;
}

/// How many codes at one end of the run give this many characters.
int32_t CodesFor(const zqTmpStr<char>& counts, int32_t chars, bool fromEnd) {
  const int32_t length = counts.length();
  int32_t codes = 0;
  // A code that is only partly needed still counts whole: with counts "121", two characters from
  // the front take two codes, though these give three.
  for (int32_t sum = 0; sum < chars && codes < length; ++codes) {
    sum += counts[fromEnd ? length - 1 - codes : codes] - '0';
  }
  return codes;
}

/// Of so many characters at one end of the run, those that can leave the page: a code goes whole or not at
/// all, and one without any text is no blank but a glyph whose text another code has.
int32_t InWholeCodes(const zqTmpStr<char>& counts, int32_t chars, bool fromEnd) {
  const int32_t length = counts.length();
  int32_t sum = 0;
  for (int32_t i = 0; i < length; ++i) {
    const int32_t count = counts[fromEnd ? length - 1 - i : i] - '0';
    // With counts "112" and three characters from the front, the first two codes fit and the third
    // would make four, so the answer is 2.
    if (count == 0 || sum + count > chars) return sum;
    sum += count;
  }
  // Reached only when the codes run out first. A run without counts therefore sets no limit, and
  // the number asked for stands.
  return chars;
}

}  // namespace

zqTextRun::zqTextRun(bool created) : zqCSO(zqTypeTextRun, created) {}

// The members start from their defaults, so the assignment finds no parts to delete.
zqTextRun::zqTextRun(const zqTextRun& other) : zqModifiableData(), zqCSO(zqTypeTextRun, false) {
  *this = other;
}

// The list of parts does not own its entries, so they have to be deleted one by one before it
// goes.
zqTextRun::~zqTextRun() { DeleteCompressed(); }

zqTextRun& zqTextRun::operator=(const zqTextRun& other) {
  // Without this test, a compressed run assigned to itself would lose its parts.
  if (&other == this) return *this;
  // No group below copies m_compressed. The copy of a compressed run has the merged text, but is a
  // plain run that cannot be taken apart.
  DeleteCompressed();
  CopyBase(other);
  CopyAspects(other);
  CopyPreData(other);
  CopyPostData(other);
  CopyByteData(other);
  CopyModsData(other);
  CopyOthrData(other);
  return *this;
}

std::unique_ptr<zqTextRun> zqTextRun::NewTextRunPiece() {
  zqSessionData* session = zqSession::GetSessionData();
  // Read before the piece is made, so that afterwards only a mark that was not there already is
  // taken back. Text that was really created earlier stays reported.
  const bool before = session && (session->m_process.GetModifyData(zqModifyCreated) & zqTypeTextRun);
  auto piece = std::make_unique<zqTextRun>(true);
  if (session && !before) session->m_process.SetModifyData(zqModifyCreated, zqTypeTextRun, true, false);
  return piece;
}

// --- Copying

void zqTextRun::CopyBase(const zqTextRun& other) {
  zqCSO::operator=(other);
  zqModifiableData::operator=(other);
}

void zqTextRun::CopyAspects(const zqTextRun& other) {
  CopyMembers(*this, other, &zqTextRun::m_baseline, &zqTextRun::m_fontIndex, &zqTextRun::m_fontId,
              &zqTextRun::m_visible, &zqTextRun::m_recognised, &zqTextRun::m_fixedPitch, &zqTextRun::m_retold,
              &zqTextRun::m_hScale, &zqTextRun::m_hSize, &zqTextRun::m_vScale, &zqTextRun::m_vSize,
              &zqTextRun::m_angle, &zqTextRun::m_angleSum, &zqTextRun::m_charSpacing,
              &zqTextRun::m_wordSpacing, &zqTextRun::m_spaceWidth, &zqTextRun::m_advance,
              &zqTextRun::m_formula);
}

void zqTextRun::CopyPreData(const zqTextRun& other) {
  // Leading and trailing data are separate groups because a merged run takes the former from its
  // first part and the latter from its last. Decompress hands them back the same way.
  CopyMembers(*this, other, &zqTextRun::m_leadBlanks, &zqTextRun::m_removedLead, &zqTextRun::m_prependGap);
}

void zqTextRun::CopyPostData(const zqTextRun& other) {
  CopyMembers(*this, other, &zqTextRun::m_trailBlanks, &zqTextRun::m_removedTrail,
              &zqTextRun::m_blankFollows);
}

void zqTextRun::CopyByteData(const zqTextRun& other) {
  // Needed here as well as in the assignment, since this group can be copied by itself:
  // DeleteBytes would free the source before it is read.
  if (&other == this) return;
  m_text = other.m_text;
  m_unicode = other.m_unicode;
  ++zqTextEdits;
  m_codeUnicodeCounts = other.m_codeUnicodeCounts;
  m_codeTextCounts = other.m_codeTextCounts;
  m_codeByteCounts = other.m_codeByteCounts;
  m_contentChars = other.m_contentChars;
  m_loaded = other.m_loaded;
  // AllocateBytes answers null while an array exists, so the old one has to go before the copy is
  // written.
  DeleteBytes();
  if (other.m_bytes) std::copy_n(other.m_bytes.get(), other.m_numBytes, AllocateBytes(other.m_numBytes));
  DeleteRects();
  if (other.m_charRects) {
    // AllocateRects would add one more: five characters have six rectangles, and the count copied
    // here already includes the sixth.
    m_charRects = std::make_unique<zqRect[]>(static_cast<std::size_t>(other.m_numCharRects));
    m_numCharRects = other.m_numCharRects;
    std::copy_n(other.m_charRects.get(), m_numCharRects, m_charRects.get());
  }
}

bool zqTextRun::CopyModsData(const zqTextRun& other) {
  // Decompress relies on the answer: it marks the last part as modified only if the marks of the
  // whole differ from the part's own.
  return CopyMembers(*this, other, &zqTextRun::m_appendTab, &zqTextRun::m_appendSlash,
                     &zqTextRun::m_appendGap, &zqTextRun::m_appendSpace, &zqTextRun::m_softHyphen,
                     &zqTextRun::m_appendLineFeed);
}

bool zqTextRun::CopyOthrData(const zqTextRun& other) {
  // The rest is for the analysis: nothing of it is written with the text.
  CopyMembers(*this, other, &zqTextRun::m_decoration, &zqTextRun::m_glyphOrient, &zqTextRun::m_reversedChars,
              &zqTextRun::m_baselineShift);
  // Only this group decides the answer. m_charSpacingFrom is a position in one particular run, so
  // Decompress works it out again for each part after copying.
  return CopyMembers(*this, other, &zqTextRun::m_modCharSpacing, &zqTextRun::m_charSpacingFrom,
                     &zqTextRun::m_modWordSpacing, &zqTextRun::m_checkLineHeight, &zqTextRun::m_lineHeight);
}

// --- Texts

void zqTextRun::GetTextString(zqTmpStr<char>& text) const {
  text.Clear();
  AppendTextString(text);
}

void zqTextRun::AppendTextString(zqTmpStr<char>& text) const {
  if (m_reversedChars && std::strchr(m_text, zqNoNarrowForm) != nullptr) {
    // It has lost its letters, but its blanks part words.
    for (int32_t i = m_text.length(); i-- > 0;) text += m_text[i];
  } else if (m_reversedChars) {
    std::wstring drawn;
    // Where char is signed, a code such as 0xE4 would widen to a negative value without the cast.
    for (int32_t i = 0; i < m_text.length(); ++i) drawn += static_cast<unsigned char>(m_text[i]);
    for (const wchar_t c : ReadFromRight(drawn)) text += static_cast<char>(c);
  } else {
    text += m_text;
  }
  if (HasAppendedSpace()) text += ' ';
}

void zqTextRun::GetUnicodeString(zqTmpStr<wchar_t>& text) const {
  text.Clear();
  AppendUnicodeString(text);
}

void zqTextRun::AppendUnicodeString(zqTmpStr<wchar_t>& text) const {
  if (m_reversedChars) {
    std::wstring drawn(static_cast<const wchar_t*>(m_unicode), static_cast<size_t>(m_unicode.length()));
    // The letters of one glyph, such as lam and alef, are in their order.
    auto at = drawn.begin();
    // Each glyph's letters are turned round in place first, so that reading the whole from the
    // right puts them back in order. With counts "12", the text a b c becomes a c b, and is then
    // read as b c a.
    for (int32_t i = 0; i < m_codeUnicodeCounts.length(); ++i) {
      // The counts may promise more characters than the text has left; the range must not pass its
      // end.
      const auto count = std::min<ptrdiff_t>(m_codeUnicodeCounts[i] - '0', drawn.end() - at);
      std::reverse(at, at + count);
      at += count;
    }
    text += ReadFromRight(drawn).c_str();
  } else {
    text += m_unicode;
  }
  if (HasAppendedSpace()) text += L' ';
}

void zqTextRun::SetText(const char* text, int32_t n, bool modified) {
  constexpr char kSubstitute = 0x1A;
  if (n <= 0) {
    m_text.Clear();
  } else if (text) {
    m_text.CopyStr(text, n);
  } else {
    m_text.CopyStr(std::string(static_cast<std::size_t>(n), kSubstitute).c_str(), n);
  }
  SetModified(modified);
}

void zqTextRun::SetUnicodeText(const wchar_t* text, int32_t n) {
  // This does not go through SetModified, so the edit is counted here and the run is not marked.
  ++zqTextEdits;
  if (text && n > 0) {
    m_unicode.CopyStr(text, n);
  } else {
    m_unicode.Clear();
  }
}

const zqFontAttrsStruct* zqTextRun::FontRecord() const {
  return m_session ? m_session->m_doc.CheckFontCache(m_fontId) : nullptr;
}

const char* zqTextRun::Font() const {
  const zqFontAttrsStruct* font = FontRecord();
  const char* const name = font ? HostAtomGetString(font->host.name) : nullptr;
  if (name == nullptr || (m_fontIndex & kDrawnBold) == 0) return name;
  // The joined name is a temporary. As an atom it is kept by the host, so the pointer outlives
  // this call.
  return HostAtomGetString(HostAtomFromString((std::string(name) + ",Bold").c_str()));
}

// --- Marks for the write-back

void zqTextRun::SetModified(bool modified) {
  // Only the last call below heeds the argument; with false, the edit is still counted and the
  // type of change still set.
  ++zqTextEdits;
  SetModifyType(zqModifyChanged, true);
  zqModifiableData::SetModified(modified);
}

bool zqTextRun::Mark(bool zqTextRun::*mark, bool on) {
  this->*mark = on;
  SetModified(true);
  return true;
}

bool zqTextRun::EndsWith(char c) const {
  // In a run stored against the reading order, the character read last is the first one stored. An
  // empty text ends with nothing.
  return m_text.length() && m_text[m_reversedChars ? 0 : m_text.length() - 1] == c;
}

bool zqTextRun::AppendTab(bool on) { return !EndsWith('\t') && Mark(&zqTextRun::m_appendTab, on); }

bool zqTextRun::AppendSlash() {
  // This clears the mark and the trailing blank that stood for the space, so the slash does not
  // follow a blank.
  if (m_appendSpace) AppendSpace(false);
  return Mark(&zqTextRun::m_appendSlash, true);
}

bool zqTextRun::AddGap(bool before) {
  return Mark(before ? &zqTextRun::m_prependGap : &zqTextRun::m_appendGap, true);
}

bool zqTextRun::AppendSpace(bool on) {
  if (EndsWith(' ')) return false;
  // The text itself has no blank at its end here, so the appended one is the only one: the count
  // becomes 1, or 0 when it is taken back. HasAppendedSpace needs both the mark and the count.
  m_trailBlanks = on;
  return Mark(&zqTextRun::m_appendSpace, on);
}

bool zqTextRun::AppendLineFeed(bool on) { return !EndsWith('\n') && Mark(&zqTextRun::m_appendLineFeed, on); }
bool zqTextRun::ModifyHyphen(bool soft) { return Mark(&zqTextRun::m_softHyphen, soft); }
bool zqTextRun::SetCheckLineHeight(bool on) { return Mark(&zqTextRun::m_checkLineHeight, on); }

bool zqTextRun::SetLineHeight(float points) {
  m_lineHeight = points;
  SetModified(true);
  return true;
}

// Without its spacing the run would draw its letters elsewhere, so only a single one may lose it.
bool zqTextRun::CanModifyCharSpacing() const { return m_charSpacing == 0 || m_contentChars == 1; }

bool zqTextRun::ModifyCharSpacing() {
  if (!CanModifyCharSpacing()) return false;
  // An earlier change is dropped first, so a run without spacing answers true with no change left
  // standing.
  m_modCharSpacing = false;
  m_charSpacingFrom = 0;
  if (m_charSpacing == 0) return true;
  // The position counts characters as the page has them. Of three leading blanks with two gone
  // from the text, 2 + 1 gives 3, the first character that is no blank.
  m_charSpacingFrom = m_removedLead + m_leadBlanks;
  return Mark(&zqTextRun::m_modCharSpacing, true);
}

bool zqTextRun::CanModifyWordSpacing() const {
  // Word spacing acts on the code 32, so the page's bytes are searched and not the text. Where
  // there is none, the spacing can go without moving anything.
  return m_wordSpacing == 0 || std::count(m_bytes.get(), m_bytes.get() + m_numBytes, ' ') == 0;
}

bool zqTextRun::ModifyWordSpacing() {
  if (!CanModifyWordSpacing()) return false;
  m_modWordSpacing = false;
  return m_wordSpacing == 0 || Mark(&zqTextRun::m_modWordSpacing, true);
}

// --- Blanks

bool zqTextRun::RemovePrecedingSpaces(int32_t n) {
  // The counts still include blanks already gone from the text, so those are added for the lookup
  // and taken off again. With counts "112", one blank removed and two more wanted, three
  // characters are asked for, two fit, and one blank goes.
  const int32_t blanks =
      InWholeCodes(m_codeTextCounts, m_removedLead + std::min(n, m_leadBlanks), false) - m_removedLead;
  // A compressed run is left as it is, and the answer is true all the same.
  if (blanks <= 0 || m_compressed) return true;
  m_leadBlanks -= blanks;
  m_removedLead += blanks;
  m_text.StripLeadingCharacters(blanks);
  m_unicode.StripLeadingCharacters(blanks);
  if (m_charRects) {
    // The boxes move up with the text, so that box i still belongs to character i; the extra one
    // at the end moves along.
    std::copy(m_charRects.get() + blanks, m_charRects.get() + m_numCharRects, m_charRects.get());
    m_numCharRects -= blanks;
  }
  SetModified(true);
  return true;
}

bool zqTextRun::RemoveTrailingSpaces(int32_t n) {
  int32_t blanks = std::min(n, m_trailBlanks);
  // An appended space has no code on the page, so whole codes matter only for blanks of the text.
  if (!m_appendSpace) blanks = InWholeCodes(m_codeTextCounts, m_removedTrail + blanks, true) - m_removedTrail;
  if (blanks <= 0 || m_compressed) return true;
  m_trailBlanks -= blanks;
  if (m_appendSpace) {
    // The page never had this space. Dropping the mark is enough, and nothing is remembered in
    // m_removedTrail.
    m_appendSpace = false;
  } else {
    m_removedTrail += blanks;
    m_text.StripTrailingCharacters(blanks);
    m_unicode.StripTrailingCharacters(blanks);
    if (m_charRects) m_numCharRects -= blanks;
  }
  SetModified(true);
  return true;
}

bool zqTextRun::RemoveFromPage(int32_t& removed, bool fromEnd) {
  if (m_compressed) return false;
  if (removed == 0) return true;
  // removed is the run's own m_removedLead or m_removedTrail and counts characters, while the page
  // content is cut by codes.
  const int32_t codes = CodesFor(m_codeTextCounts, removed, fromEnd);
  // Nothing of the run has changed yet, so after a failure the blanks are still remembered.
  if (!RemoveChars(fromEnd, codes)) return false;
  removed = 0;
  // The codes are counted from what is on the page, so they leave with it.
  int32_t bytes = 0;
  for (int32_t i = 0, last = m_codeByteCounts.length() - 1; i < codes && i <= last; ++i) {
    bytes += m_codeByteCounts[fromEnd ? last - i : i] - '0';
  }
  bytes = std::min(bytes, m_numBytes);
  // At the end it is enough to lower the count; at the front the remaining bytes have to move up.
  // Two codes of two bytes each take four bytes.
  if (!fromEnd && bytes) std::copy(m_bytes.get() + bytes, m_bytes.get() + m_numBytes, m_bytes.get());
  m_numBytes -= bytes;
  // The three strings have one digit for each code and must lose the same codes, or they would no
  // longer match each other.
  for (zqTmpStr<char>* counts : {&m_codeUnicodeCounts, &m_codeTextCounts, &m_codeByteCounts}) {
    fromEnd ? counts->StripTrailingCharacters(codes) : counts->StripLeadingCharacters(codes);
  }
  return true;
}

bool zqTextRun::RemovePrecedingSpaces() { return RemoveFromPage(m_removedLead, false); }
bool zqTextRun::RemoveTrailingSpaces() { return RemoveFromPage(m_removedTrail, true); }

// --- Arrays

uint8_t* zqTextRun::AllocateBytes(int32_t n) {
  if (m_bytes || n < 0) return nullptr;
  // A length of 0 also makes an array, so a further call is refused until DeleteBytes.
  m_bytes = std::make_unique<uint8_t[]>(static_cast<std::size_t>(n));
  m_numBytes = n;
  return m_bytes.get();
}

void zqTextRun::DeleteBytes() {
  m_bytes.reset();
  m_numBytes = 0;
}

zqRect* zqTextRun::AllocateRects(int32_t n) {
  // The largest value is refused because n + 1 would overflow.
  if (m_charRects || n < 0 || n == INT32_MAX) return nullptr;
  m_charRects = std::make_unique<zqRect[]>(static_cast<std::size_t>(n) + 1);
  m_numCharRects = n + 1;
  return m_charRects.get();
}

void zqTextRun::DeleteRects() {
  m_charRects.reset();
  m_numCharRects = 0;
}

// --- Dump

bool zqTextRun::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t level, bool textOnly) {
  // Inside a text line, the heading and the line break are left out, so its runs follow each other
  // directly. Level 0 gives the full form even there.
  const bool inLine = level != 0 && GetMy(zqTypeTextLine);
  if (!inLine) {
    const auto degrees = [](float radians) { return zqClampCoord(radians * 180 / std::numbers::pi); };
    zqTmpStr<char> color;
    GetColorString(color);
    // Spacing that is marked to go is shown as 0, though the member keeps its value.
    zqDescribe(
        text, wide,
        "<%s> %s   %s   B:%d  O:%s  WM:%s  YS:%5.2f   A:%d,%d   CSP:%5.3f WSP:%5.3f   Z:%u,%u   %s ==> ",
        GetSerialNumberString().c_str(), Nickname(), static_cast<const char*>(color), BaseLine(false),
        OrientStr(), WrModeStr(), double{m_vSize}, degrees(m_angle), degrees(m_angleSum),
        m_modCharSpacing ? 0.0 : double{m_charSpacing}, m_modWordSpacing ? 0.0 : double{m_wordSpacing},
        SizeZOrderList(false, false), SizeZOrderList(false, true), GetRectString().c_str());
  } else if (!textOnly) {
    zqDescribe(text, wide, "<%s>", GetSerialNumberString().c_str());
  }
  // Headings go to both outputs, but the text is divided: its 8-bit form to one, its Unicode form
  // to the other.
  AppendTextString(text);
  AppendUnicodeString(wide);
  if (!inLine) zqDescribe(text, wide, "\r\n");
  return true;
}
