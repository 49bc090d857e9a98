/*
 * Keeps a paragraph's text type, derives its layout from its lines and describes it in text. The
 * type is not stored as such: there is a confidence for each type and the highest one wins, so the
 * tag, the type name and the overall confidence all follow from that array. CalculateAspects reads
 * the text lines below the paragraph and sets baseline, margins, leading and alignment, which the
 * debug description then prints.
 */
#include "model/paragraph.h"

#include <algorithm>
#include <cmath>
#include <string_view>

#include "model/describe.h"
#include "model/obj_iter.h"
#include "model/text_line.h"

namespace {

// Read in both directions. A name that is not listed becomes zqTextPlain, and a type that is not
// listed is written as P.
constexpr struct {
  const char* name;
  zqTextType type;
} kTypeNames[] = {
    {"Caption", zqTextCaption}, {"P", zqTextBody},      {"H", zqTextHeading},    {"H1", zqTextHeading1},
    {"H2", zqTextHeading2},     {"H3", zqTextHeading3}, {"H4", zqTextHeading4},  {"H5", zqTextHeading5},
    {"H6", zqTextHeading6},     {"LI", zqTextListItem}, {"TOCI", zqTextTocItem},
};

/// Appends a text in lines of at most 72 characters, broken after blanks where there are any.
void AppendWrapped(zqTmpStr<char>& out, const zqTmpStr<char>& text) {
  constexpr size_t kWidth = 72;
  const bool utf8 = text.IsUTF8(true);
  std::string_view rest(text, static_cast<size_t>(text.length()));
  while (!rest.empty()) {
    size_t n = rest.size();
    if (n > kWidth) {
      // Looks for the last blank among the first 72 bytes and keeps it on the line. Of 100 bytes
      // with that blank at index 60, the first line takes 61 and leaves 39. Without a blank the
      // cut falls at 72, moved back in UTF-8 so that it does not split a character; at least one
      // byte is taken, so the loop ends.
      const size_t blank = rest.rfind(' ', kWidth - 1);
      n = blank == rest.npos ? kWidth : blank + 1;
      while (utf8 && n > 1 && (rest[n] & 0xC0) == 0x80) --n;
    }
    out.AppendStr(rest.data(), static_cast<int32_t>(n));
    out += "\r\n";
    rest.remove_prefix(n);
  }
}

}  // namespace

zqParagraph::zqParagraph(const char* tag, bool created)
    : zqContainer(tag, zqTypeParagraph, created),
      zqPlacementData(zqAlignNone, zqAlignNone, 0, 0, 0, 0, zqPlaceNone) {
  // Fills the confidences from the tag, without marking the paragraph as modified.
  SetType(zqTmpStr<char>(tag), false);
}

zqParagraph::zqParagraph(const zqParagraph& other) : zqParagraph("", false) { *this = other; }

zqParagraph::~zqParagraph() = default;

zqParagraph& zqParagraph::operator=(const zqParagraph& other) {
  // Needed for more than speed: the reset at the end would otherwise drop the paragraph's own
  // m_convertArtifact.
  if (this == &other) return *this;
  zqContainer::operator=(other);
  zqPlacementData::operator=(other);
  m_typeConfidences = other.m_typeConfidences;
  m_classMapNames = other.m_classMapNames;
  m_firstLine = other.m_firstLine;
  m_pgDataIndex = other.m_pgDataIndex;
  m_liDataIndex = other.m_liDataIndex;
  m_footnoteIndex = other.m_footnoteIndex;
  m_baseline = other.m_baseline;
  m_largeSpaceLines = other.m_largeSpaceLines;
  m_smallestLargeSpace = other.m_smallestLargeSpace;
  m_lineCount = other.m_lineCount;
  m_fixedFormat = other.m_fixedFormat;
  m_lastLineDone = other.m_lastLineDone;
  m_lastLineFull = other.m_lastLineFull;
  m_isSetApart = other.m_isSetApart;
  m_artifactLocation = other.m_artifactLocation;
  m_isListItem = other.m_isListItem;
  m_aspectsFixed = other.m_aspectsFixed;
  // The conversion to an artifact is not taken over from the other paragraph, and one that was set
  // here is dropped.
  m_convertArtifact.reset();
  return *this;
}

// --- The text type

zqTextType zqParagraph::Type() const {
  // Of equal confidences the first wins, so the type with the lower number is chosen; if all are
  // zero, that is the type numbered 0.
  const auto highest = std::max_element(m_typeConfidences.begin(), m_typeConfidences.end());
  return static_cast<zqTextType>(highest - m_typeConfidences.begin());
}

void zqParagraph::TypeName(zqTmpStr<char>& out, zqTextType type) const {
  if (type == zqTextOwn) type = Type();
  const auto known = std::find_if(std::begin(kTypeNames), std::end(kTypeNames),
                                  [type](const auto& entry) { return entry.type == type; });
  out = known == std::end(kTypeNames) ? "P" : known->name;
}

void zqParagraph::SetTypeConfidence(zqTextType type, uint16_t value, bool clearOthers) {
  // Clearing comes before the range check. A type out of range therefore still wipes the others,
  // and the paragraph's confidence becomes 0.
  if (clearOthers) m_typeConfidences.fill(0);
  if (type >= 0 && type < zqNumTextTypes) m_typeConfidences[static_cast<size_t>(type)] = value;
}

void zqParagraph::SetType(zqTextType type, bool modified) {
  SetTypeConfidence(type, 100, true);
  SetModified(modified);
}

void zqParagraph::SetType(const zqTmpStr<char>& name, bool modified) {
  const auto known = std::find_if(std::begin(kTypeNames), std::end(kTypeNames),
                                  [&name](const auto& entry) { return name == entry.name; });
  SetType(known == std::end(kTypeNames) ? zqTextPlain : known->type, modified);
}

const char* zqParagraph::GetTag() {
  // The tag is written anew from the type on each call, so an unlisted tag given to the
  // constructor comes back as P. The pointer belongs to m_tag, which the next call overwrites.
  TypeName(m_tag, zqTextOwn);
  return m_tag;
}

bool zqParagraph::TagName(zqTmpStr<char>& text) const {
  TypeName(text, zqTextOwn);
  return true;
}

uint16_t zqParagraph::GetConfidence(bool combined, zqCSOType type) const {
  // The best type confidence acts as a percentage of the container's own: 80 with a best type of
  // 50 gives 40.
  return static_cast<uint16_t>(zqContainer::GetConfidence(combined, type) *
                               *std::max_element(m_typeConfidences.begin(), m_typeConfidences.end()) / 100);
}

const char* zqParagraph::ClassMapName(int32_t i) const {
  if (i < 0 || i > 1) return nullptr;
  const zqTmpStr<char>& name = m_classMapNames[static_cast<size_t>(i)];
  // An empty name is reported as null, just like an index other than 0 and 1.
  return name.length() ? static_cast<const char*>(name) : nullptr;
}

void zqParagraph::SetClassMapName(int32_t i, const char* name) {
  if (i >= 0 && i <= 1) m_classMapNames[static_cast<size_t>(i)] = name;
}

// --- Layout

float zqParagraph::BaseLine(bool mirrored) {
  const zqWritingMode mode = mirrored ? EffectiveWritingMode() : zqWriteUnknown;
  const bool upwards = mode == zqWriteRlBt || mode == zqWriteLrBt;
  // Without mirrored the mode is unknown and the stored value is returned. For the four modes
  // named here it is measured from the opposite side of the page: on a page 600 wide, a baseline
  // of 150 becomes 450 in zqWriteTbRl.
  if (!upwards && mode != zqWriteTbRl && mode != zqWriteBtRl) return m_baseline;
  zqCSO* page = GetMy(zqTypePage);
  const zqRect rect = page ? *page->GetRect(zqPathVisible) : zqRect();
  return static_cast<float>(upwards ? rect.Height() : rect.Width()) - m_baseline;
}

bool zqParagraph::CalculateAspects(bool allowRightJust) {
  // Excluding the runs keeps the walk from descending into them. A paragraph without lines counts
  // as done and keeps its old values.
  zqObjBag_It<zqCSO> lines(*this, zqTypeTextLine, zqTypeTextRun);
  if (!lines) return true;
  // current() does not move on, so the loop over the lines at the end still gets the first one.
  m_baseline = static_cast<zqTextLine*>(lines.current())->BaseLine(false);

  zqAlign align;
  bool centred = true;
  float start, end, firstIndent, advance;
  if (!GetAlignment(align, centred, true, allowRightJust, start, end, firstIndent, advance)) return false;
  zqRect flow;
  GetThreadRect(flow);
  // Distances below half the line advance count as none: with an advance of 12, a 5 becomes 0
  // while a 6 stays.
  const auto set = [advance](float distance) {
    return std::fabs(distance) < 0.5f * advance ? 0.0f : distance;
  };
  SetLeftMargin(set(start - static_cast<float>(Start(&flow))), true);
  SetRightMargin(set(static_cast<float>(End(&flow)) - end), true);
  SetLeading(advance, true);
  m_linesCentred = centred;
  // Overrides just the alignment; m_linesCentred keeps what the lines themselves showed.
  if (IsTitleText(24)) align = zqAlignCenter;

  m_aspectsFixed = align != zqAlignNone;
  SetHorzAlign(align, true);
  // The margins set above are only a start. Centred text loses both and its indent, start and
  // justified text keep the start margin, end-aligned text the end margin, each measured again
  // from the paragraph's own rectangle. Without an alignment both stay as they were set.
  switch (align) {
    case zqAlignCenter:
      SetIndent(0, true);
      SetLeftMargin(0, true);
      SetRightMargin(0, true);
      break;
    case zqAlignStart:
    case zqAlignJustify:
      SetLeftMargin(set(static_cast<float>(Start(&m_rect) - Start(&flow))), true);
      SetRightMargin(0, true);
      break;
    case zqAlignEnd:
      SetRightMargin(set(static_cast<float>(End(&flow) - End(&m_rect))), true);
      SetLeftMargin(0, true);
      break;
    default:
      break;
  }

  m_largeSpaceLines = m_smallestLargeSpace = 0;
  while (zqCSO* object = lines++) {
    auto* line = static_cast<zqTextLine*>(object);
    line->GetLargeSpaces(4);
    if (line->m_largeSpaces == 0) continue;
    // Takes the smallest of the lines' largest spaces. The first such line sets the value, as a
    // minimum with the initial 0 would stay 0. Largest spaces of 30 and 18 give a count of 2 and
    // the value 18.
    m_smallestLargeSpace =
        m_largeSpaceLines++ ? std::min(m_smallestLargeSpace, line->m_largestSpace) : line->m_largestSpace;
  }
  return true;
}

// --- Descriptions

bool zqParagraph::GetDebugString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t, bool textOnly) {
  const zqTextType type = Type();
  if (textOnly) {
    // List and contents items add no line break here, other paragraphs do.
    if (type != zqTextListItem && type != zqTextTocItem) text += "\r\n";
    return true;
  }
  const char* tag = GetTag();
  const auto yes = [](bool value) { return value ? "yes" : "no"; };
  // The strings made for the arguments live until the call is over, so their c_str() pointers stay
  // valid in it.
  zqDescribe(text, wide,
             "<%s> %s T:%s (\"%s\")  %s   Cf:%d   B:%d   S:[%d, %d]  L:%d   I:%d   M:[%s]   "
             "FMT:<%s> LLD:<%s> CCA:<%s>   TI:%d   O:%s  WM:%s\r\n",
             GetSerialNumberString().c_str(), tag, tag, tag, GetRectString().c_str(),
             GetConfidence(false, zqTypeOwn), zqWhole(m_baseline), zqWhole(m_spaceBefore),
             zqWhole(m_spaceAfter), zqWhole(m_leading), zqWhole(m_indent),
             zqMarginText(m_horzAlign, m_leftMargin, m_rightMargin).c_str(), yes(m_fixedFormat != 0),
             yes(m_lastLineDone), yes(m_artifactLocation >= 0 && m_artifactLocation <= 7), m_area,
             OrientStr(), WrModeStr());
  return true;
}

bool zqParagraph::GetDocString(zqTmpStr<char>& text, zqTmpStr<wchar_t>& wide, int32_t width, bool textOnly) {
  zqTmpStr<char> part;
  zqTmpStr<wchar_t> widePart;
  if (textOnly) {
    // An m_pgDataIndex of 0 stands for no text; then nothing is appended, not even an empty line.
    // Only the narrow text is wrapped, the wide one goes out in one piece.
    if (!m_pgDataIndex || !GetParagraphString(part, widePart, m_pgDataIndex, width, false)) return true;
    AppendWrapped(text, part);
    text += "\r\n";
    wide += widePart;
    wide += L"\r\n";
    return true;
  }
  zqDescribe(part, widePart, "<%s> %s", GetSerialNumberString().c_str(), GetTag());
  text += part;
  wide += widePart;
  const int32_t room = zqRoomAfter(part, width);
  // A paragraph that becomes an artifact shows its edges in place of its text.
  if (m_convertArtifact) {
    std::string note = "  <artifact> [dir = " + zqEdgeLetters(m_convertArtifact->edges) + "]";
    if (room > 0 && note.size() > static_cast<size_t>(room))
      note.replace(static_cast<size_t>(room - 4), note.npos, " ...");
    zqDescribe(text, wide, "%s", note.c_str());
    return true;
  }
  // Both buffers still hold the heading that has already been passed on.
  part.Clear();
  widePart.Clear();
  // The arrow takes its share of the room, and it is written only when there is text to follow it.
  if (m_pgDataIndex && GetParagraphString(part, widePart, m_pgDataIndex, zqRoomAfter(" ==> ", room), true)) {
    text += " ==> ";
    text += part;
    wide += L" ==> ";
    wide += widePart;
  }
  return true;
}
