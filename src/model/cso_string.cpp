// Objects described as text, and what their text is set in.

#include <algorithm>
#include <vector>

#include "host/core.h"
#include "model/cso.h"
#include "model/describe.h"
#include "model/obj_iter.h"
#include "model/struct_data_records.h"
#include "model/text_run.h"
#include "model/walk.h"
#include "run/keeper_names.h"
#include "run/session.h"

namespace {

constexpr uint16_t kIndentStep = 4;
// Starting from indent 0, the cap is reached sixty levels down; whatever lies deeper is written at
// the same column.
constexpr uint16_t kMostIndent =
    240;  // a dump of a tree as deep as a hostile document makes it must not grow as n * n

// The width argument pads an empty string to n blanks, so n of 0 appends nothing.
void AppendBlanks(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t n) {
  zqDescribe(text, wide, "%*s", n, "");
}

/// A text run is written behind its line, or behind the run before it.
bool IsJoined(const zqCSO& object) {
  // Directly under a text line even the first run is joined. A run held deeper inside the line is
  // joined only when the sibling before it is a run too.
  if (!object.IsOfType(zqTypeTextRun) || !object.GetMy(zqTypeTextLine)) return false;
  const zqCSO* prev = object.Prev();
  return object.Parent()->IsOfType(zqTypeTextLine) || (prev && prev->IsOfType(zqTypeTextRun));
}

// Record must be the type that the named keeper really stores: the store comes back as an untyped
// pointer and the cast below checks nothing. A missing session, a negative index and an absent
// store all give null.
template <class Record>
const Record* FindRecord(const zqSessionData* session, const char* keeper, int32_t index) {
  if (!session || index < 0) return nullptr;
  const void* store =
      session->m_process.m_keeper.Get(zqProcessSession::GlobalKeeperIndex(zqKeeperDoc), keeper);
  return store ? static_cast<const zqRecordStore<Record>*>(store)->Get(static_cast<uint32_t>(index))
               : nullptr;
}

// A limit of 0 or less means no limit. With maxLen 20, a text of 25 units is cut to 16 and the
// four of the dots bring it back to 20. A limit under 4 leaves just the dots.
template <class T>
void CutTo(zqTmpStr<T>& text, int32_t maxLen, const T* dots) {
  if (maxLen <= 0 || text.length() <= maxLen) return;
  int32_t end = std::max(maxLen - 4, 0);
  while (end > 0 && text.NumUTF8Char(text[end]) == 0) --end;
  text.TruncateTo(end);
  text += dots;
}

// Each text is measured in its own units. Beyond ASCII the UTF-8 one is longer, so it may be cut
// where the wide one still fits.
void CutBoth(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t maxLen) {
  CutTo(text, maxLen, " ...");
  CutTo(wide, maxLen, L" ...");
}

}  // namespace

// An object that still has its first serial shows one number, such as "12". Otherwise the original
// serial and the part number follow: "15 12:2".
std::string zqCSO::GetSerialNumberString() const {
  std::string text = std::to_string(static_cast<int32_t>(m_serial));
  if (static_cast<int32_t>(m_serial) != m_origSerial) {
    text += " " + std::to_string(m_origSerial) + ":" + std::to_string(m_partNum);
  }
  return text;
}

// The sides come in the order top, bottom, left, right, then the clip index in brackets unless it
// is 0: "[10 20 5 90 (3)]".
std::string zqCSO::GetRectString() const {
  const std::string clip = m_clipIndex ? " (" + std::to_string(m_clipIndex) + ")" : "";
  if (!m_visRect.IsValid()) return "[invalid rect" + clip + "]";
  std::string text = "[";
  for (const int32_t side : {m_visRect.top, m_visRect.bottom, m_visRect.left})
    text += std::to_string(side) + " ";
  return text + std::to_string(m_visRect.right) + clip + "]";
}

bool zqCSO::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  if (!textOnly) {
    // The two Z counts are the objects painted over this one, then those painted under it. This
    // line ends itself, unlike that of GetDocString, whose caller adds the break.
    zqDescribe(text, wide, "<%s> %s   Z:%u,%u   %s\r\n", GetSerialNumberString().c_str(), Nickname(),
               SizeZOrderList(false, false), SizeZOrderList(false, true), GetRectString().c_str());
  }
  return true;
}

bool zqCSO::GetDocString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  if (!textOnly) zqDescribe(text, wide, "<%s> %s", GetSerialNumberString().c_str(), Nickname());
  return true;
}

// Walks the tree with a stack of its own instead of recursion, so the depth of a document costs no
// call stack. An object is written when it is opened; closing it adds at most a line break.
void zqCSO::WritePageStructure(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, uint32_t typeMask,
                               bool textOnly, uint16_t indent, uint16_t level) {
  // What is settled on opening an object and needed again later: the indent for its kids, and
  // whether it was written behind its line.
  struct Open {
    zqCSO* object;
    uint16_t kidIndent;
    bool joined;
  };
  std::vector<Open> open;
  const auto begin = [&](zqCSO* object, uint16_t by) {
    const bool joined = !textOnly && IsJoined(*object);
    // Only containers and text lines push their kids to the right. Kids of a document or a page
    // start at column 0, as does everything in a text-only dump.
    const bool steps = !textOnly && object->IsOfType(zqAnyContainer | zqTypeTextLine);
    const uint16_t kidIndent =
        steps ? std::min<uint16_t>(static_cast<uint16_t>(by + kIndentStep), kMostIndent) : 0;
    if (!joined) AppendBlanks(text, wide, by);
    // The stack does not hold this object yet, so its size is the depth below the start, and the
    // start itself gets the given level.
    object->GetDebugString(text, wide, static_cast<int32_t>(level + open.size()), textOnly);
    // The line is left open when a run comes first, because that run is written behind it. The
    // break then comes from the closing of the last run.
    if (!textOnly && object->IsOfType(zqTypeTextLine)) {
      const zqCSO* first = object->FirstKid();
      if (!first || !first->IsOfType(zqTypeTextRun)) zqDescribe(text, wide, "\r\n");
    }
    open.push_back({object, kidIndent, joined});
  };
  const auto end = [&] {
    // The entry is copied, not referenced, because it is popped right after.
    const auto [object, _, joined] = open.back();
    open.pop_back();
    const zqCSO* next = object->Next();
    // Text-only dumps break after each text line. Full dumps break after the last of a row of
    // joined runs, that is, one without kids whose next sibling is not a run.
    if (textOnly ? object->IsOfType(zqTypeTextLine)
                 : joined && !object->FirstKid() && (!next || !next->IsOfType(zqTypeTextRun))) {
      zqDescribe(text, wide, "\r\n");
    }
  };
  // Skips siblings of kinds outside the mask. Their kids are skipped with them, even those of a
  // wanted kind.
  const auto nextShown = [typeMask](zqCSO* object) {
    while (object && !object->IsOfType(typeMask)) object = object->Next();
    return object;
  };

  if (!IsOfType(typeMask)) return;
  begin(this, indent);
  // Goes down while there is a kid to show; otherwise closes the innermost open object and goes on
  // with its next sibling.
  for (zqCSO* next = nextShown(FirstKid());;) {
    if (next) {
      begin(next, open.back().kidIndent);
      next = nextShown(next->FirstKid());
      continue;
    }
    zqCSO* done = open.back().object;
    end();
    // This test comes before the step to the next sibling, so the siblings of the start object are
    // never written.
    if (open.empty()) return;
    next = nextShown(done->Next());
  }
}

// Nested, the text of the whole subtree is appended to what the caller has. Otherwise both texts
// are cleared first, and only the object and its direct kids are listed.
void zqCSO::WriteDocStructure(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, bool nested, uint16_t) {
  if (nested) {
    GetDocString(text, wide, 0, true);
    zqTreeWalk walk(this);
    while (zqCSO* object = walk.Next()) object->GetDocString(text, wide, 0, true);
    return;
  }
  text.Clear();
  wide.Clear();
  GetDocString(text, wide, 0, false);
  zqDescribe(text, wide, "\r\n\r\n");
  for (zqCSO* kid = FirstKid(); kid; kid = kid->Next()) {
    AppendBlanks(text, wide, kIndentStep);
    kid->GetDocString(text, wide, 0, false);
    zqDescribe(text, wide, "\r\n\r\n");
  }
}

bool zqCSO::GetParagraphString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t index, int32_t maxLen,
                               bool header) const {
  const zqPGData* record = FindRecord<zqPGData>(m_session, kParagraphDataKeeper, index);
  if (!record) return false;
  // Built apart from the caller's texts, so that maxLen limits only what is added here.
  zqTmpStr<char> line;
  zqTmpStr<wchar_t> wideLine;
  if (header) {
    const zqRect& r = record->m_rect;
    const zqPlacementData& p = record->m_placement;
    zqDescribe(line, wideLine,
               "[%d %d %d %d]   R:%d   P:%d  T:%d   B:%d   S:[%d, %d]   L:%d   I:%d   M:[%s]   FMT:<%s>\r\n",
               r.top, r.bottom, r.left, r.right, index, record->m_page, record->m_area,
               zqWhole(record->m_baseline), zqWhole(p.m_spaceBefore), zqWhole(p.m_spaceAfter),
               zqWhole(p.m_leading), zqWhole(p.m_indent),
               zqMarginText(p.m_horzAlign, p.m_leftMargin, p.m_rightMargin).c_str(),
               record->m_formatted ? "yes" : "no");
    // A text that must be short is worth more than where it stands.
    if (maxLen >= 16 && line.length() >= maxLen - 16) {
      // With maxLen 100 a header of 83 characters stays and one of 84 is dropped. Limits under 16,
      // and 0 for no limit, never drop it.
      line.Clear();
      wideLine.Clear();
    }
  }
  line += record->m_text;
  wideLine += record->m_unicode.Get();
  CutBoth(line, wideLine, maxLen);
  text += line;
  wide += wideLine;
  return true;
}

bool zqCSO::GetDiagramString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t index,
                             int32_t maxLen) const {
  const zqDgmData* record = FindRecord<zqDgmData>(m_session, kDiagramDataKeeper, index);
  if (!record) return false;
  zqTmpStr<char> line;
  zqTmpStr<wchar_t> wideLine;
  const zqRect& r = record->m_rect;
  zqDescribe(line, wideLine, "[%d %d %d %d]   R:%d   P:%d  T:%d\r\n", r.top, r.bottom, r.left, r.right, index,
             record->m_page, record->m_area);
  // A cut takes the line break at the end away as well.
  CutBoth(line, wideLine, maxLen);
  text += line;
  wide += wideLine;
  return true;
}

uint16_t zqCSO::NumWords() const {
  zqTmpStr<char> text;
  GetTextString(text);
  text.StripLeadingSpaces();
  text.StripTrailingSpaces();
  // Held at the largest 16-bit value, so that the cast cannot wrap to a small number.
  return static_cast<uint16_t>(std::min(text.NumOf(' '), 0xFFFF));
}

// Groups the runs by font index and both sizes and picks the group with the most characters. On
// failure the result is left untouched.
bool zqCSO::GetDominantFont(zqFontData* out) {
  struct Font {
    const zqTextRun* run;  // the first one in it
    const zqFontAttrsStruct* record;
    uint64_t chars;
  };
  if (!out || !m_session) return false;
  std::vector<Font> fonts;
  uint64_t total = 0;
  zqObjBag_It<zqCSO> runs(*this, zqTypeTextRun);
  while (const auto* run = static_cast<const zqTextRun*>(runs++)) {
    const auto chars = static_cast<uint64_t>(run->m_unicode.length());
    total += chars;
    auto font = std::find_if(fonts.begin(), fonts.end(), [run](const Font& f) {
      return f.run->m_fontIndex == run->m_fontIndex && f.run->m_hSize == run->m_hSize &&
             f.run->m_vSize == run->m_vSize;
    });
    if (font == fonts.end()) {
      const zqFontAttrsStruct* record = run->FontRecord();
      // One run without a font record fails the whole query, as its group could not be described
      // if it won.
      if (!record) return false;
      // Inserting may move the array, so the iterator is taken anew from the result.
      font = fonts.insert(font, {run, record, 0});
    }
    font->chars += chars;
  }
  // Guards the divisions below, and also the dereference of the maximum, since without runs there
  // is no group.
  if (total == 0) return false;
  // Of groups with equal counts the first one met wins.
  const Font& most = *std::max_element(fonts.begin(), fonts.end(),
                                       [](const Font& a, const Font& b) { return a.chars < b.chars; });
  out->name = most.run->Font();
  out->flags = most.record->host.flags;
  out->count = static_cast<uint32_t>(most.chars * 100 / total);
  // Sums all sizes of the winning font. With 90 and 60 characters in two sizes of it and 50 in
  // another font, count is 45 and faceCount 75.
  uint64_t inFace = 0;
  for (const Font& font : fonts) inFace += font.run->m_fontIndex == most.run->m_fontIndex ? font.chars : 0;
  out->faceCount = static_cast<uint32_t>(inFace * 100 / total);
  out->fontIndex = most.run->m_fontIndex;
  out->hSize = most.run->m_hSize;
  out->vSize = most.run->m_vSize;
  return true;
}
