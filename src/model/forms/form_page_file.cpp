// A form page as text: a header, then a record for each object, a group before its kids. Every record begins
// with a line of kind (the number of its bit), number, source, permission and rectangle.

#include <algorithm>
#include <bit>
#include <charconv>
#include <fstream>
#include <map>
#include <vector>

#include "foundation/path.h"
#include "model/forms/form_cell.h"
#include "model/forms/form_iter.h"
#include "model/forms/form_page.h"

namespace {

// Stands for an empty string, so that a string has a visible line of its own in every case.
constexpr std::string_view kEmptyText = "<empty string>";
constexpr std::string_view kBlanks = " \t\r\n";

// --- Writing

template <class... Numbers>
std::string Line(Numbers... numbers) {
  // Line(3, 7) gives "3 7" and a line end, which takes the place of the last blank; there must be
  // at least one number. Unsigned values above the signed range come out negative, and the reader
  // casts them back.
  std::string line;
  ((line += std::to_string(static_cast<int32_t>(numbers)) + " "), ...);
  line.back() = '\n';
  return line;
}

// The reader takes a string up to the end of its line, so a break inside one would push all that
// follows out of step. Breaks become blanks.
std::string SafeStringToSave(const zqTmpStr<wchar_t>& text) {
  if (text.length() == 0) return std::string(kEmptyText) + "\n";
  zqTmpStr<char> bytes;
  UnicodeToUTF8Str(text, bytes);
  std::string line(bytes);
  std::ranges::replace_if(
      line, [](char c) { return c == '\n' || c == '\r'; }, ' ');
  return line + "\n";
}

// Null is written as 0, which Locate turns back into null.
int32_t NumberOf(const zqFormObject* object) { return object != nullptr ? object->m_id : 0; }

// The order of the numbers is a contract with ReadCell: fill, limits, border, owner, then four
// each of lines, border bits and neighbours, by side in the order of zqHeadings.
std::string CellRecord(const zqFormCell& cell) {
  const auto& lines = cell.m_lines;
  const auto& cells = cell.m_cells;
  const auto& bits = cell.m_borders;
  const zqRect& r = cell.m_limits;
  return SafeStringToSave(cell.m_wtext) +
         Line(cell.m_fill, r.top, r.bottom, r.left, r.right, cell.m_boxBorder, NumberOf(cell.m_owner),
              NumberOf(lines[0]), NumberOf(lines[1]), NumberOf(lines[2]), NumberOf(lines[3]), bits[0],
              bits[1], bits[2], bits[3], NumberOf(cells[0]), NumberOf(cells[1]), NumberOf(cells[2]),
              NumberOf(cells[3])) +
         "\n";
}

// Writes one object without its kids, and is false for a kind outside the listed sets, which ends
// the saving. The kind goes out as a bit number: zqFormTable, 0x1000, has a bit width of 13 and is
// written as 12.
bool SaveRecord(const zqFormObject& object, std::string& out) {
  const zqRect& r = object.m_rect;
  out += Line(std::bit_width(uint32_t{object.m_type}) - 1, object.m_id, object.m_source, object.m_permitted,
              r.top, r.bottom, r.left, r.right);
  if (const auto* line = dynamic_cast<const zqOrthLine*>(&object)) {
    out += Line(line->m_lineType, line->m_color.red, line->m_color.green, line->m_color.blue) + "\n";
  } else if (const auto* box = dynamic_cast<const zqEnclosure*>(&object)) {
    out += Line(box->m_shape, box->m_thickness, NumberOf(box->m_field), box->m_color.red, box->m_color.green,
                box->m_color.blue) +
           "\n";
  } else if (const auto* text = dynamic_cast<const zqStaticText*>(&object)) {
    out += SafeStringToSave(text->m_wtext) +
           Line(text->m_size, text->m_style, text->m_hscale, text->m_baseline, text->m_color.red,
                text->m_color.green, text->m_color.blue) +
           "\n";
  } else if (const auto* cell = dynamic_cast<const zqFormCell*>(&object)) {
    out += CellRecord(*cell);
  } else if (const auto* named = dynamic_cast<const zqNamedFormObject*>(&object)) {
    out += SafeStringToSave(named->m_wname) + SafeStringToSave(named->m_wdesc);
    // The count of direct kids is what lets the reader rebuild the tree from a flat row of
    // records. A field's line has its confidence only, and the numbers of its class follow on
    // another.
    out += object.IsOfType(zqFormGroups) ? Line(object.NumKids(), named->m_confidence) + "\n"
                                         : Line(named->m_confidence);
    if (const auto* field = dynamic_cast<const zqStringField*>(named))
      out += Line(field->m_maxLength, field->m_underline, field->m_multiLine) + "\n";
    if (const auto* toggle = dynamic_cast<const zqToggleField*>(named))
      out += Line(toggle->m_shape, toggle->m_border) + "\n";
  }
  return object.IsOfType(zqFormMarks | zqFormFormCell | zqFormOtherDrawings | zqFormGroups | zqFormFields);
}

// --- Reading

/// Reads one file. Once something is missing or wrong it only answers zeros, and is no longer good.
class Reader {
 public:
  explicit Reader(std::string_view text) : m_rest(text) {}

  // Links come last, because a cell or box may name an object whose record stands further down.
  // Only numbers from this text are known to them, not those of objects that the page had before.
  bool ReadPage(zqFormPage& page) {
    Number();  // the version, which says nothing yet
    m_good = m_good && m_rest.starts_with('.');
    // An empty rest must not be shortened, so the dot is taken off only once it has been seen.
    m_rest.remove_prefix(m_good ? 1 : 0);
    Number();
    const int32_t kids = Number();
    EndLine();
    zqFormObject::SetStrings(page.m_wpageName, page.m_pageName, SafeStringFromLoad());
    page.m_resolution = Number();
    page.SetRect(Rect());
    page.m_color = Color();
    EndLine();
    return ReadKids(page, kids, 0) && LocateEncInfoByID() && LocateCellInfoByID();
  }

 private:
  /// The numbers of the objects that a cell points to, until all are read.
  struct CellLinks {
    zqFormCell* cell;
    int32_t owner;
    std::array<int32_t, 4> lines, borders, neighbours;
  };

  // Line ends count as blanks here, so numbers may run over several lines, and the empty line
  // between records is skipped. With nothing but blanks left, the search gives npos and min turns
  // it into the whole rest. A number that does not fit 32 bits is an error too.
  int32_t Number() {
    m_rest.remove_prefix(std::min(m_rest.find_first_not_of(kBlanks), m_rest.size()));
    int32_t number = 0;
    const auto [end, error] = std::from_chars(m_rest.data(), m_rest.data() + m_rest.size(), number);
    m_rest.remove_prefix(static_cast<size_t>(end - m_rest.data()));
    m_good = m_good && error == std::errc();
    return m_good ? number : 0;
  }
  // Braces evaluate from left to right, which takes the numbers in the order of the file; the
  // arguments of an ordinary call would have no fixed order. Sides, Color and the links of a cell
  // rest on the same rule.
  zqRect Rect() { return {Number(), Number(), Number(), Number()}; }
  std::array<int32_t, 4> Sides() { return {Number(), Number(), Number(), Number()}; }
  zqFormColor Color() {
    return {static_cast<uint8_t>(Number()), static_cast<uint8_t>(Number()), static_cast<uint8_t>(Number())};
  }

  // A line must have its end: a file cut off in the middle of its last line is refused.
  std::string_view RestOfLine() {
    const size_t end = m_rest.find('\n');
    m_good = m_good && end != m_rest.npos;
    if (!m_good) return {};
    const std::string_view line = m_rest.substr(0, end);
    m_rest.remove_prefix(end + 1);
    return line;
  }
  void EndLine() {
    // Anything but blanks after the expected numbers means that record and reader are out of step.
    if (RestOfLine().find_first_not_of(kBlanks) != m_rest.npos) m_good = false;
  }
  zqTmpStr<wchar_t> SafeStringFromLoad() {
    const std::string line(RestOfLine());
    zqTmpStr<wchar_t> text;
    if (line != kEmptyText) UTF8ToUnicodeStr(zqTmpStr<char>(line.c_str()), text);
    return text;
  }

  // The depth limit bounds the recursion through ReadRecord, whatever the file says. The page's
  // kids have depth 0, and a group whose kids would have depth 65 fails even if it has none. A
  // count that is too high ends at the first missing record, and a negative one reads nothing.
  bool ReadKids(zqFormGroup& parent, int32_t count, int32_t depth) {
    constexpr int32_t kDeepest = 64;
    if (depth > kDeepest) m_good = false;
    for (int32_t i = 0; i < count && m_good; ++i) ReadRecord(parent, depth);
    return m_good;
  }

  void ReadRecord(zqFormGroup& parent, int32_t depth) {
    const int32_t bit = Number(), id = Number(), source = Number(), permitted = Number();
    const zqRect rect = Rect();
    EndLine();
    int32_t kids = 0;
    // Only bits 0 to 30 can be kinds, 30 being zqFormGenField. Any other number becomes
    // zqFormNone, for which ReadBody makes nothing, and so the reading fails.
    std::unique_ptr<zqFormObject> made =
        ReadBody(bit >= 0 && bit < 31 ? zqFormType(1u << bit) : zqFormNone, id, kids);
    m_good = m_good && made != nullptr;
    // An object that was read in part is destroyed here while the maps may still hold its address.
    // ReadPage therefore follows links only after every record has been read well.
    if (!m_good) return;
    // Comes after the body, since a text needs its baseline before its rectangle can be cut. The
    // record holds the own rectangle only, so a text from a file has the same one as its full one.
    made->SetRect(rect);
    made->m_id = id;
    made->m_source = static_cast<uint32_t>(source);
    made->m_permitted = permitted != 0;
    zqFormObject& object = parent.Adopt(std::move(made));
    // The object already belongs to the page when its kids are read, so a failure further down
    // loses nothing that is complete. The cast holds because ReadBody makes a zqFormGroup for
    // every group kind it accepts.
    if (object.IsOfType(zqFormGroups)) ReadKids(static_cast<zqFormGroup&>(object), kids, depth + 1);
  }

  /// Null for a kind that cannot be read. A page is none of another's kids.
  std::unique_ptr<zqFormObject> ReadBody(zqFormType kind, int32_t id, int32_t& kids) {
    std::unique_ptr<zqFormObject> object;
    if (kind == zqFormOrthLine) object = ReadLine(id);
    if (kind == zqFormEnclosure) object = ReadEnclosure();
    if (kind == zqFormStaticText) object = ReadText();
    if (kind == zqFormFormCell) object = ReadCell(id);
    if ((kind & zqFormFields) != 0) object = ReadField(kind, id);
    if ((kind & zqFormGroups) != 0 && kind != zqFormPageRoot) {
      auto group = std::make_unique<zqFormGroup>(kind);
      group->SetName(SafeStringFromLoad());
      group->SetDescription(SafeStringFromLoad());
      kids = Number();
      group->m_confidence = Number();
      object = std::move(group);
    }
    EndLine();
    return object;
  }

  std::unique_ptr<zqFormObject> ReadLine(int32_t id) {
    auto line = std::make_unique<zqOrthLine>();
    line->m_lineType = static_cast<zqLineType>(Number());
    line->m_color = Color();
    // A number that is already taken makes emplace answer false, and the file is refused; a link
    // to it would have two meanings. Cells and fields do the same, each in a map of their own.
    m_good = m_good && m_lineById.emplace(id, line.get()).second;
    return line;
  }

  std::unique_ptr<zqFormObject> ReadEnclosure() {
    auto box = std::make_unique<zqEnclosure>();
    box->m_shape = static_cast<zqBoxShape>(Number());
    box->m_thickness = Number();
    // The comb may come later in the file, so its number is kept until LocateEncInfoByID.
    m_encFieldIds.emplace_back(box.get(), Number());
    box->m_color = Color();
    return box;
  }

  std::unique_ptr<zqFormObject> ReadText() {
    auto text = std::make_unique<zqStaticText>();
    // A printed text keeps its bullets and outer blanks, unlike the text of a cell, which goes
    // through GenValidName.
    zqFormObject::SetStrings(text->m_wtext, text->m_text, SafeStringFromLoad());
    text->m_size = Number();
    text->m_style = static_cast<uint32_t>(Number());
    text->m_hscale = Number();
    text->SetBaseline(Number());
    text->m_color = Color();
    return text;
  }

  std::unique_ptr<zqFormObject> ReadCell(int32_t id) {
    auto cell = std::make_unique<zqFormCell>();
    zqFormObject::GenValidName(cell->m_wtext, cell->m_text, SafeStringFromLoad());
    cell->m_fill = static_cast<zqCellFill>(Number());
    cell->m_limits = Rect();
    cell->m_boxBorder = Number();
    // Takes owner, lines, borders and neighbours in the order in which CellRecord writes them.
    m_cellLinks.push_back({cell.get(), Number(), Sides(), Sides(), Sides()});
    m_good = m_good && m_cellById.emplace(id, cell.get()).second;
    return cell;
  }

  std::unique_ptr<zqFormObject> ReadField(zqFormType kind, int32_t id) {
    // The strings and the confidence stand before the numbers that depend on the class, so they
    // wait in locals until the field is made.
    const zqTmpStr<wchar_t> name = SafeStringFromLoad(), description = SafeStringFromLoad();
    const int32_t confidence = Number();
    std::unique_ptr<zqFormField> field;
    if ((kind & zqFormStrings) != 0) {
      auto string = std::make_unique<zqStringField>(kind);
      string->m_maxLength = Number();
      // Replaces what the constructor concluded from the kind, as a field may have changed its
      // kind since it was made from a line.
      string->m_underline = Number() != 0;
      string->m_multiLine = Number() != 0;
      field = std::move(string);
    } else if ((kind & zqFormToggles) != 0) {
      auto toggle = std::make_unique<zqToggleField>(kind);
      toggle->m_shape = static_cast<zqBoxShape>(Number());
      toggle->m_border = Number();
      field = std::move(toggle);
    } else {
      field = std::make_unique<zqGenField>(kind);
    }
    field->SetName(name);
    field->SetDescription(description);
    field->m_confidence = confidence;
    m_good = m_good && m_fieldById.emplace(id, field.get()).second;
    return field;
  }

  /// Null for the number 0.
  template <class T>
  T* Locate(const std::map<int32_t, T*>& objects, int32_t id) {
    const auto found = id > 0 ? objects.find(id) : objects.end();
    m_good = m_good && (id == 0 || found != objects.end());
    return found != objects.end() ? found->second : nullptr;
  }

  bool LocateEncInfoByID() {
    for (const auto& [box, id] : m_encFieldIds) box->m_field = Locate(m_fieldById, id);
    return m_good;
  }

  bool LocateCellInfoByID() {
    for (const CellLinks& links : m_cellLinks) {
      // A heading is also the index of its side in each of the arrays, so line, neighbour and
      // border bits of one side stay together.
      for (const zqHeading side : zqHeadings) {
        links.cell->m_lines[side] = Locate(m_lineById, links.lines[side]);
        links.cell->SetCellID(side, Locate(m_cellById, links.neighbours[side]),
                              static_cast<uint32_t>(links.borders[side]));
      }
      links.cell->m_owner = Locate(m_fieldById, links.owner);
    }
    return m_good;
  }

  std::string_view m_rest;
  bool m_good = true;
  // After a failure these may point to the record that was given up.
  std::map<int32_t, zqOrthLine*> m_lineById;
  std::map<int32_t, zqFormCell*> m_cellById;
  std::map<int32_t, zqFormField*> m_fieldById;
  std::vector<std::pair<zqEnclosure*, int32_t>> m_encFieldIds;
  std::vector<CellLinks> m_cellLinks;
};

}  // namespace

bool zqFormPage::SaveText(std::string& text) const {
  // Replaces what the string held. The reader takes "1.0" as two numbers with a dot between them,
  // and the count after it covers the direct kids only. When a record fails, the text up to there
  // remains.
  text = "1.0 " + Line(NumKids()) + SafeStringToSave(m_wpageName) +
         Line(m_resolution, m_rect.top, m_rect.bottom, m_rect.left, m_rect.right, m_color.red, m_color.green,
              m_color.blue) +
         "\n";
  return std::ranges::all_of(zqFormObjects(*this, zqFormAll),
                             [&](const zqFormObject* object) { return SaveRecord(*object, text); });
}

bool zqFormPage::Save(const char* path) const {
  std::string text;
  // The text is complete before the file is opened, so a page that cannot be saved leaves an
  // existing file as it was.
  if (!SaveText(text)) return false;
  std::ofstream file(path, std::ios::binary);
  file << text;
  file.close();
  // Asked after closing, so that it covers opening, writing and the last flush.
  return !file.fail();
}

bool zqFormPage::LoadText(std::string_view text) { return Reader(text).ReadPage(*this); }

bool zqFormPage::Load(const char* path) {
  std::ifstream file(path, std::ios::binary);
  std::string text;
  // With a null character as the end mark, getline takes the whole file, or the part before the
  // first such character. It fails for a file that is empty or cannot be opened. The page name is
  // completed only after all else has gone well.
  return std::getline(file, text, '\0') && LoadText(text) && FixFilePaths(path);
}

bool zqFormPage::FixFilePaths(std::string_view path) {
  const std::string name(m_pageName);
  // A colon marks a name as complete, so it is left alone. Otherwise the folder goes into the
  // narrow name only, and m_wpageName keeps what the file said.
  if (name.find(':') != name.npos) return true;
  const std::string folder(path.substr(0, zqNameInPath(path)));
  m_pageName = (folder + name).c_str();
  return !folder.empty();
}
