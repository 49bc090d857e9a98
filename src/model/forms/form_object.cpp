/*
 * Turns a form object and what lies below it into a text listing, and keeps a text's rectangles in
 * step with its baseline. GetInfo asks InfoLine for a line per object, and InfoLine asks Details
 * for what is particular to the kind; both WriteInfo functions end in a file unless a spy takes
 * the page first.
 */
#include "model/forms/form_object.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <string>

#include "foundation/list_labels.h"
#include "foundation/win_ansi.h"
#include "model/forms/form_cell.h"
#include "model/forms/form_iter.h"
#include "model/forms/form_page.h"

namespace {

// The casts are unchecked and follow the kind bit, so an object must be of the class that belongs
// to its kind.
std::string Details(const zqFormObject& object) {
  if (object.IsOfType(zqFormFormCell)) {
    std::string lines;
    // A side without a line is listed as 0, which no line has, since serial numbers start at 1.
    for (const zqOrthLine* line : static_cast<const zqFormCell&>(object).m_lines)
      lines += (lines.empty() ? "" : " ") + std::to_string(line != nullptr ? line->m_serial : 0);
    return "  [" + lines + "]";
  }
  if (object.IsOfType(zqFormStaticText)) {
    const std::string text(static_cast<const zqStaticText&>(object).m_text);
    return text.empty() ? text : "  \"" + text + "\"";
  }
  if (!object.IsOfType(zqFormGroups | zqFormFields)) return {};
  const std::string text(static_cast<const zqNamedFormObject&>(object).m_desc);
  return text.empty() ? text : "  {" + text + "}";
}

// Indents by depth below the base: depth 3 with base 1 gives 12 blanks. An object above the base
// gets none, as a negative count would turn into a huge size.
std::string InfoLine(const zqFormObject& object, int32_t baseDepth) {
  constexpr size_t kIndent = 6, kNameColumn = 10;
  const std::string kind = object.GetTypeString(), details = Details(object);
  const zqRect& r = object.m_rect;
  std::string line(kIndent * static_cast<size_t>(std::max(object.Depth() - baseDepth, 0)), ' ');
  line += "<" + std::to_string(object.m_serial) + ">  " + kind + "  [" + std::to_string(r.top);
  for (const int32_t side : {r.bottom, r.left, r.right}) line += " " + std::to_string(side);
  if (object.IsOfType(zqFormStaticText))
    line += " (" + std::to_string(static_cast<const zqStaticText&>(object).m_baseline) + ")";
  line += "]  ";
  // Details line up after a column of 10: "Table" gets 5 blanks more, "StaticText" none. The min
  // keeps the unsigned difference from wrapping for longer names.
  if (!details.empty()) line += std::string(kNameColumn - std::min(kind.size(), kNameColumn), ' ') + details;
  return line + "\r\n";
}

/// A file that nobody else can have put in place; empty when none can be made.
std::string NewDumpFile() {
  // With an error code the folder lookup reports failure instead of throwing. mkstemps creates the
  // file at once, and has to be told the length of the suffix to find the X's before it.
  std::error_code error;
  std::string path = std::filesystem::temp_directory_path(error) / "fields-XXXXXX.txt";
  const int file = error ? -1 : mkstemps(path.data(), static_cast<int>(std::strlen(".txt")));
  if (file < 0) return {};
  close(file);
  return path;
}

}  // namespace

void zqFormObject::SetStrings(zqTmpStr<wchar_t>& wide, zqTmpStr<char>& ansi, const wchar_t* text) {
  wide = text != nullptr ? text : L"";
  ansi.Clear();
  UnicodeToWinAnsi(wide, ansi);
}

// Blanks are stripped after the characters are dropped, because a bullet in front leaves the blank
// behind it at the start. The local copy lets the text point into the string that is being set.
void zqFormObject::GenValidName(zqTmpStr<wchar_t>& wide, zqTmpStr<char>& ansi, const wchar_t* text) {
  constexpr wchar_t kUnknown = 0xFFFD;
  zqTmpStr<wchar_t> name;
  for (; text != nullptr && *text != 0; ++text) {
    if (*text != kUnknown && !IsBulletShape(*text)) name += *text;
  }
  name.StripLeadingSpaces();
  name.StripTrailingSpaces();
  SetStrings(wide, ansi, name);
}

const char* zqFormObject::GetTypeString() const {
  static constexpr struct {
    uint32_t kind;
    const char* name;
  } kNames[] = {
      {zqFormPageRoot, "Page"},       {zqFormStaticText, "StaticText"}, {zqFormOrthLine, "OrthLine"},
      {zqFormEnclosure, "Enclosure"}, {zqFormFormCell, "FormCell"},     {zqFormFillInUL, "FillInUL"},
      {zqFormFillInSL, "FillInSL"},   {zqFormFillInML, "FillInML"},     {zqFormFillInTbl, "FillInTbl"},
      {zqFormOpenComb, "OpenComb"},   {zqFormCloseComb, "CloseComb"},   {zqFormDigSig, "DigSig"},
      {zqFormRadioGrp0, "RadioGrp0"}, {zqFormRadioGrp1, "RadioGrp1"},   {zqFormToggleGrp, "ToggleGrp"},
      {zqFormTableRow, "TableRow"},   {zqFormTable, "Table"},           {zqFormLogicGrp, "LogicGrp"},
      {zqFormFieldGrp, "FieldGrp"},   {zqFormToggleBtn, "ToggleBtn"},   {zqFormTogGrpBtn, "TogGrpBtn"},
      {zqFormRadioBtn0, "RadioBtn0"}, {zqFormRadioBtn1, "RadioBtn1"},   {zqFormListBox, "ListBox"},
      {zqFormComboBox, "ComboBox"},   {zqFormGenField, "GenField"}};
  for (const auto& [kind, name] : kNames) {
    if (IsOfType(kind)) return name;
  }
  return "Unknown";
}

void zqFormObject::GetInfo(zqTmpStr<char>& out, uint32_t mask) const {
  const bool page = IsOfType(zqFormPageRoot);
  // The page itself has no line, so objects at depth 1 start at the margin; otherwise this object
  // does.
  const int32_t baseDepth = page ? 1 : Depth();
  std::string text = page ? "" : InfoLine(*this, baseDepth);
  for (zqFormIter it(*this, mask); it; ++it) text += InfoLine(*it.current(), baseDepth);
  out = (text + "\r\n").c_str();
}

bool zqFormObject::WriteInfo(const char* path, bool append, const char* title) const {
  if (path == nullptr) return true;
  zqTmpStr<char> text;
  GetInfo(text, zqFormAll);
  std::FILE* const file = std::fopen(path, append ? "a" : "w");
  if (file == nullptr) return false;
  if (title != nullptr) std::fprintf(file, "=== %s ===\r\n", title);
  std::fprintf(file, "%s\n", static_cast<const char*>(text));
  // Buffered text may reach the disk only here, so closing decides about success.
  return std::fclose(file) == 0;
}

bool zqFormObject::WriteInfo(bool append, const char* title) {
  auto* const page = dynamic_cast<zqFormPage*>(this);
  if (page != nullptr && page->CallSpy()) return true;
  // Made once, at the first listing without a spy, and used by all later ones. If that fails the
  // path stays empty, and each later call returns false.
  static const std::string path = NewDumpFile();
  return WriteInfo(path.c_str(), append, title);
}

void zqStaticText::SetRect(const zqRect& rect) {
  m_rect = m_fullRect = rect;
  // With top 100, bottom 120 and baseline 115 the own rectangle ends at 115 and the full one at
  // 120. A baseline on an edge or outside cuts nothing.
  if (rect.IsValid() && rect.top < m_baseline && m_baseline < rect.bottom) m_rect.bottom = m_baseline;
}

void zqStaticText::SetBaseline(int32_t baseline) {
  m_baseline = baseline;
  // Starts from the full rectangle, since the own one may be cut already and could not grow again
  // when the baseline moves down.
  SetRect(m_fullRect);
}
