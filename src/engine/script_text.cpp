/*
 * Parses a script text into groups, references, knowledge source records and parameters that point
 * to each other. ReadText cuts the text into lines, ReadLine splits each into words and tries four
 * line forms in turn, and after the last line the passes are tied to their groups and circles are
 * looked for. A form that answers false with m_error empty means "not mine", one that leaves an
 * error ends the reading. Records live in storage of fixed capacity and names in a pool, so that
 * plain pointers can join them.
 */
#include "engine/script_text.h"

#include <algorithm>
#include <charconv>
#include <fstream>
#include <sstream>

namespace {

// The limits on sources, groups and references are also the sizes reserved in the constructor.
// Growing past them would move records that other records point to.
constexpr size_t kMaxWords = 24, kMaxLength = 63, kMaxNames = 512, kMaxSources = 192, kMaxGroups = 128,
                 kMaxRefs = 512, kMaxParams = 64;

// The order counts, since GetCSOTypes takes the first entry that begins with the word: "Table" has
// to stand before "TableCell". Some masks are unions: Diagram 0xC0000 is Figure 0x40000 with Table
// 0x80000.
constexpr struct {
  std::string_view name;
  uint32_t mask;
} kTypes[] = {
    {"Annot", 0x4000},        {"Artifact", 0x400000},
    {"Compressed", 0x1000},   {"Container", 0x3FFF0000},
    {"Field", 0x8000000},     {"FieldGroup", 0x10000000},
    {"Document", 0x1},        {"Diagram", 0xC0000},
    {"Figure", 0x40000},      {"Graphic", 0x10},
    {"GraphicLine", 0x80},    {"HorizontalLine", 0x20},
    {"VerticalLine", 0x40},   {"Instructions", 0x4000000},
    {"Image", 0x400},         {"ID", 0x1000000},
    {"Name", 0x2000000},      {"Page", 0x2},
    {"Parallelogram", 0x200}, {"Paragraph", 0x20000},
    {"Opaque", 0x2000},       {"Other", 0x8000},
    {"OtherLine", 0x40},      {"Rect", 0x100},
    {"Region", 0x800000},     {"Section", 0x20000000},
    {"Table", 0x80000},       {"TableCell", 0x200000},
    {"TableRow", 0x100000},   {"TextLine", 0x4},
    {"TextRun", 0x8},         {"XForm", 0x800},
};

// Indexed by pass number, so the order has to follow that of the pass constants. ReadText finds
// the group of a pass by these names, without regard to case.
constexpr const char* kPassNames[zqPassCount] = {
    "Standard Initial",  "Standard Reload",   "Standard Mirror",  "Standard Interactive", "Standard Final",
    "Standard Document", "Table Picker Page", "Table Picker Doc", "Table Cell Page",      "Form Initial",
    "Form Reload",       "Form Mirror",       "Form Interactive", "Form Final",           "Form Document",
    "Form Fields",       "Form Order",
};

char Lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }

bool SameWord(std::string_view a, std::string_view b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](char x, char y) { return Lower(x) == Lower(y); });
}

// The range from tab to carriage return also takes in the "\r" of lines that end in "\r\n", which
// ReadText leaves on the line.
bool IsBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

}  // namespace

const char* zqScript::PassName(int32_t pass) {
  return pass >= 0 && pass < zqPassCount ? kPassNames[pass] : "";
}

// The values are those of Document (0x1) and Page (0x2) in kTypes. A number that is none of the
// three document passes gets the page mask.
uint32_t zqScript::PassMask(int32_t pass) {
  return pass == zqPassStandardDocument || pass == zqPassTablePickerDoc || pass == zqPassFormDocument ? 0x1
                                                                                                      : 0x2;
}

// The records are made once at full size, because groups keep pointers into this array.
zqScriptText::zqScriptText() : m_refs(std::make_unique<zqScriptRef_tag[]>(kMaxRefs)) {
  m_sources.reserve(kMaxSources);
  m_groups.reserve(kMaxGroups);
}

bool zqScriptText::Fail(std::string text) {
  m_error = std::move(text);
  return false;
}

bool zqScriptText::Read(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  std::ostringstream text;
  // Inserting an empty buffer sets the fail bit of the stream, so an empty file is reported as
  // unreadable too.
  if (!file || !(text << file.rdbuf())) {
    return Fail("cannot read file '" + path + "' at line 0");
  }
  return ReadText(text.str(), true);
}

// Errors get the number of the line last read; for a circle, found after the loop, that is the
// last line of the text. The count is not set back, so one object is meant to read one text.
bool zqScriptText::ReadText(std::string_view text, bool complete) {
  bool good = true;
  while (good && !text.empty()) {
    const size_t end = std::min(text.find('\n'), text.size());
    ++m_line;
    good = ReadLine(text.substr(0, end));
    // Without a closing newline end equals the size, and the min keeps end + 1 from reaching
    // beyond the text.
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  for (int32_t pass = 0; good && pass < zqPassCount; ++pass) {
    const auto group = std::find_if(m_groups.begin(), m_groups.end(), [&](const zqScriptFGD_tag& g) {
      return SameWord(g.name, kPassNames[pass]);
    });
    if (group != m_groups.end()) {
      m_passes[pass] = &*group;
    } else {
      // An incomplete text gets an empty group for the pass. Adding it leaves the earlier entries
      // of m_passes valid because the vector stays within its reserve.
      good = !complete && (m_passes[pass] = RetrieveFGD(kPassNames[pass])) != nullptr;
    }
  }
  // Sized after the passes are filled in, so that groups added there have a state as well.
  std::vector<uint8_t> state(m_groups.size());
  for (size_t i = 0; good && i < m_groups.size(); ++i) good = !FindCircle(m_groups[i], state);
  if (!good) m_error += " at line " + std::to_string(m_line);
  return good;
}

/// A group that holds itself would be run without end. state: 1 while the group is open, 2 when it is known
/// to be good.
bool zqScriptText::FindCircle(const zqScriptFGD_tag& group, std::vector<uint8_t>& state) {
  uint8_t& mine = state[IndexOf(group)];
  if (mine == 2) return false;
  // Fail answers false, so its negation reports the circle. If A does B and B does A, A is still 1
  // when B reaches it, and the error names A.
  if (mine == 1) return !Fail("group '" + std::string(group.name) + "' contains itself");
  mine = 1;
  for (uint16_t i = 0; i < group.count; ++i) {
    if (group.refs[i].isGroup && FindCircle(*group.refs[i].Group(), state)) return true;
  }
  mine = 2;
  return false;
}

bool zqScriptText::ReadLine(std::string_view line) {
  m_error.clear();
  if (!SplitWords(line)) return false;
  if (m_words.empty()) return true;
  for (const auto form : {&zqScriptText::CheckGroupDef, &zqScriptText::CheckGroupRef,
                          &zqScriptText::CheckParamDef, &zqScriptText::CheckParamRef}) {
    if ((this->*form)()) return true;
    if (!m_error.empty()) return false;
  }
  return Fail("syntax error");
}

// A comment begins where "//" starts a word; in "a//b" it is part of the word. A line holds up to
// 24 words of up to 63 characters.
bool zqScriptText::SplitWords(std::string_view line) {
  m_words.clear();
  for (size_t i = 0;;) {
    while (i < line.size() && IsBlank(line[i])) ++i;
    if (i == line.size() || line.substr(i, 2) == "//") return true;
    const size_t start = i;
    while (i < line.size() && !IsBlank(line[i])) ++i;
    if (m_words.size() == kMaxWords) return Fail("maxWord limit reached");
    if (i - start > kMaxLength) return Fail("syntax error");
    m_words.emplace_back(line.substr(start, i - start));
  }
}

// An index past the last word answers false, so callers can ask without looking at the count
// first.
bool zqScriptText::CheckWord(size_t i, std::string_view keyword) const {
  return i < m_words.size() && SameWord(m_words[i], keyword);
}

// Words are joined by one blank, whatever stood between them in the text, so spacing makes no
// difference between names.
std::string zqScriptText::GetName(size_t from, size_t to) const {
  std::string name;
  for (size_t i = from; i < to; ++i) name += (i > from ? " " : "") + m_words[i];
  return name;
}

bool zqScriptText::CheckGroupDef() {
  const size_t n = m_words.size();
  std::string name;
  // "Start Standard Initial Pass" has four words, and words 1 and 2 give "Standard Initial", the
  // name of pass 0. At least three words are needed for the name not to be empty.
  if (n >= 3 && CheckWord(0, "start") && CheckWord(n - 1, "pass")) {
    name = GetName(1, n - 1);
  } else if (n >= 3 && CheckWord(0, "functional") && CheckWord(1, "group")) {
    name = GetName(2, n);
  } else {
    return false;
  }
  zqScriptFGD_tag* group = RetrieveFGD(name);
  if (group == nullptr) return false;
  // A group that was merely named by an earlier "do" line has no lines yet and may still be
  // defined here.
  if (group->count != 0) return Fail("syntax error");  // defined before
  m_current = group;
  // The lines of a group lie side by side from here on. With 512 references used the index is held
  // at 511, inside the array; RetrieveRef then refuses further lines.
  group->refs = &m_refs[std::min<size_t>(m_numRefs, kMaxRefs - 1)];
  return true;
}

// Finds the clauses first, then reads each, and takes a reference record last, so a bad line
// leaves no gap among the group's records. In "run X on Table except Figure" the clauses begin at
// words 2 and 4, and order becomes 2, 4, 6.
bool zqScriptText::CheckGroupRef() {
  const bool isGroup = CheckWord(0, "do");
  if (m_words.size() < 2 || (!isGroup && !CheckWord(0, "run")) || m_current == nullptr) return false;

  // Where each clause begins. One out of order counts as words of the clause before it, which it spoils.
  size_t start[4] = {}, order[5] = {}, clauses = 0;
  int clause = -1;
  for (size_t i = 1; i < m_words.size(); ++i) {
    // "containing" belongs to "on" before an "except" and to the exception after it, hence rank 1
    // or 3.
    const int next = CheckWord(i, "on")           ? 0
                     : CheckWord(i, "containing") ? (clause < 2 ? 1 : 3)
                     : CheckWord(i, "except")     ? 2
                                                  : -1;
    if (next <= clause) continue;
    clause = next;
    start[next] = i;
    order[clauses++] = i;
  }
  order[clauses] = m_words.size();
  if (order[0] == 1) return false;  // no name

  zqScriptQual_tag selection;
  uint32_t* const masks[] = {&selection.on, &selection.containing, &selection.except,
                             &selection.exceptContaining};
  const char** const aspects[] = {&selection.onAspect, &selection.containingAspect, &selection.exceptAspect,
                                  &selection.exceptContainingAspect};
  for (size_t i = 0; i < 4; ++i) {
    if (start[i] == 0) continue;
    // A clause ends where the next begins. For the start 2 in 2, 4, 6 this gives 4, for the start
    // 4 it gives 6, the end of the line.
    const size_t end = *std::upper_bound(order, order + clauses, start[i]);
    if (!CheckClause(start[i] + 1, end, *masks[i], *aspects[i])) return false;
  }

  const std::string name = GetName(1, order[0]);
  void* const target = isGroup ? static_cast<void*>(RetrieveFGD(name)) : RetrieveKSD(name);
  zqScriptRef_tag* ref = target != nullptr ? RetrieveRef() : nullptr;
  if (ref == nullptr) return false;
  *ref = {isGroup, target, selection};
  ++m_current->count;
  return true;
}

/// An optional aspect, then kinds joined by "and": an even number of words has an aspect.
bool zqScriptText::CheckClause(size_t from, size_t to, uint32_t& mask, const char*& aspect) {
  if (from >= to) return false;
  if ((to - from) % 2 == 0) {
    // "this" and "all" may stand in the place of the aspect and leave it null. "all Tables and
    // Figures" has four words; the first is skipped and the mask becomes 0x80000 | 0x40000 =
    // 0xC0000.
    if (!CheckWord(from, "this") && !CheckWord(from, "all") &&
        (aspect = RetrieveName(m_words[from])) == nullptr) {
      return false;
    }
    ++from;
  }
  for (size_t i = from; i < to; i += 2) {
    const uint32_t type = GetCSOTypes(m_words[i]);
    if (type == 0 || (i > from && !CheckWord(i - 1, "and"))) return false;
    mask |= type;
  }
  return true;
}

uint32_t zqScriptText::GetCSOTypes(std::string_view word) {
  // Plurals lose their "s", and beginnings of a name are enough. "IDs" becomes "ID", while
  // "Instructions" is cut to "Instruction" and still matches as a beginning.
  if (word.size() > 2 && Lower(word.back()) == 's') word.remove_suffix(1);
  for (const auto& type : kTypes) {
    if (!word.empty() && SameWord(word, type.name.substr(0, word.size()))) return type.mask;
  }
  return 0;
}

bool zqScriptText::CheckParamDef() {
  if (m_words.size() != 2 || !CheckWord(0, "start") || !CheckWord(1, "parameters")) return false;
  // With no current group, "run" and "do" lines are refused until another group starts.
  m_current = nullptr;
  return true;
}

bool zqScriptText::CheckParamRef() {
  const size_t n = m_words.size();
  if (n < 4 || !CheckWord(0, "set") || !CheckWord(n - 2, "=")) return false;
  int32_t value = 0;
  std::string_view number = m_words[n - 1];
  // from_chars takes no plus sign, so "+5" is read as "5". In "+-5" the plus stays, and the number
  // is refused.
  if (number.size() > 1 && number[0] == '+' && number[1] != '-') number.remove_prefix(1);
  const auto [end, error] = std::from_chars(number.data(), number.data() + number.size(), value);
  // Refuses values outside 32 bits and numbers with something behind them, such as "12a".
  if (error != std::errc() || end != number.data() + number.size()) return false;
  const char* name = RetrieveName(GetName(1, n - 2));
  if (name == nullptr) return false;
  if (m_params.size() == kMaxParams) return Fail("maxParm limit reached");
  m_params.push_back({name, value});
  return true;
}

// The spelling met first is kept for the later ones that differ in case. A deque leaves its
// strings in place as it grows, so the pointers handed out stay good.
const char* zqScriptText::RetrieveName(const std::string& name) {
  for (const std::string& known : m_names) {
    if (SameWord(known, name)) return known.c_str();
  }
  const bool tooLong = name.size() > kMaxLength;
  if (tooLong || m_names.size() == kMaxNames) {
    Fail(tooLong ? "maxID limit reached" : "maxName limit reached");
    return nullptr;
  }
  return m_names.emplace_back(name).c_str();
}

// The pool holds each name once, so records are found by their pointer to it.

zqScriptKSD_tag* zqScriptText::RetrieveKSD(const std::string& name) {
  const char* const id = RetrieveName(name);
  if (id == nullptr) return nullptr;
  for (zqScriptKSD_tag& source : m_sources) {
    if (source.name == id) return &source;
  }
  // Refusing here keeps the vector inside its reserve; a reallocation would leave the targets of
  // earlier lines dangling.
  if (m_sources.size() == kMaxSources) return Fail("maxKSDs limit reached"), nullptr;
  return &m_sources.emplace_back(zqScriptKSD_tag{id, nullptr});
}

// Used for definitions and mentions alike, so a "do" line can name a group that is defined further
// down. Until then it is a group of no lines.
zqScriptFGD_tag* zqScriptText::RetrieveFGD(const std::string& name) {
  const char* const id = RetrieveName(name);
  if (id == nullptr) return nullptr;
  for (zqScriptFGD_tag& group : m_groups) {
    if (group.name == id) return &group;
  }
  if (m_groups.size() == kMaxGroups) return Fail("maxFGDs limit reached"), nullptr;
  return &m_groups.emplace_back(zqScriptFGD_tag{id, 0, nullptr});
}

zqScriptRef_tag* zqScriptText::RetrieveRef() {
  if (m_numRefs == kMaxRefs) return Fail("maxRefs limit reached"), nullptr;
  return &m_refs[m_numRefs++];
}
