/*
 * Writes the packed objects of a document's structure tree into a file that the library has
 * already written. The constructor gathers the tree's objects and hangs what they need from the
 * library on the root's shell, so it must run before the library writes. Afterwards append reads
 * how the file ends, settles all numbers, cuts off the library's table and puts the objects, a new
 * table and a trailer in its place. The destructor takes the extra key off the shell again.
 */
#include "headless/document/packed_structure.h"

#include <unistd.h>
#include <qpdf/QPDFSystemError.hh>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <cstdlib>
#include <optional>
#include <set>
#include <stdexcept>

#include "headless/document/number_signs.h"
#include "headless/document/objects.h"

namespace headless {

namespace {

constexpr int kDeepest = 500;  ///< Of direct objects; the library reads no deeper.
// These values go into the cross-reference stream as they are and are compared with the library's
// entry types, so they can't be renumbered.
constexpr int kFree = 0, kPlain = 1, kInObjectStream = 2;
constexpr int kLastGeneration = 65535;
/// While the library writes, the shell of the root lists under this key what the tree needs of it.
const std::string kNeeds = "/Needs";

ObxObj structureRoot(HostDoc doc) { return toHost(doc, doc->pdf->getRoot().getKey("/StructTreeRoot")); }

// pread leaves the position of the stream alone but doesn't see its buffer, so the caller has to
// flush first. A short read gives an empty string, in which endingOf finds no pointer or ID.
std::string bytesOf(std::FILE* file, qpdf_offset_t from, qpdf_offset_t to) {
  std::string bytes(static_cast<std::size_t>(to - from), '\0');
  const ssize_t got = ::pread(::fileno(file), bytes.data(), bytes.size(), from);
  return got == to - from ? bytes : std::string();
}

/// How the library has ended a file.
struct Ending {
  qpdf_offset_t tableStart;
  bool isStream;   ///< The table is a cross-reference stream.
  std::string id;  ///< The array under "ID".
};

std::optional<Ending> endingOf(std::FILE* file) {
  // Enough for the last lines: "startxref" and "%%EOF" with their line ends take 17 bytes, which
  // leaves 23 for the offset.
  constexpr qpdf_offset_t kLastLines = 40;
  constexpr std::string_view kPointer = "startxref", kId = "/ID ";
  const qpdf_offset_t end = std::fflush(file) == 0 ? ::ftello(file) : -1;
  if (end < kLastLines) return {};
  const std::string last = bytesOf(file, end - kLastLines, end);
  const std::size_t pointer = last.rfind(kPointer);
  if (pointer == std::string::npos) return {};
  const qpdf_offset_t start = std::strtoll(last.c_str() + pointer + kPointer.size(), nullptr, 10);
  if (start <= 0 || start >= end) return {};

  const std::string table = bytesOf(file, start, end);
  const bool isStream = !table.starts_with("xref");
  // In a stream the search stays before the data, where compressed bytes could look like the key.
  // If the key is missing, id is npos and the search for the bracket fails too.
  const std::size_t id = table.rfind(kId, isStream ? table.find("\nstream\n") : std::string::npos);
  const std::size_t close = table.find(']', id);
  if (close == std::string::npos) return {};
  // With id at 10 and the bracket at 20, this takes 7 bytes from 14 on, both brackets included.
  return Ending{start, isStream, table.substr(id + kId.size(), close + 1 - id - kId.size())};
}

// The highest byte comes first: 258 in 4 bytes becomes 0, 0, 1, 2.
void appendBigEndian(std::string& bytes, qpdf_offset_t value, int size) {
  while (size-- > 0) bytes += static_cast<char>(value >> (8 * size));
}

}  // namespace

void cutFile(std::FILE* file, qpdf_offset_t length) {
  // The seek writes out what is buffered and puts the stream at the new end; ftruncate alone would
  // leave it at the old one, and the next write would leave a gap.
  if (::fseeko(file, length, SEEK_SET) != 0 || ::ftruncate(::fileno(file), length) != 0)
    throw QPDFSystemError("cutting the file", errno);
}

bool PackedStructure::applies(HostDoc doc) {
  // The objects are appended as plain text, so a document with encryption is left to the library
  // alone.
  return packedOf(structureRoot(doc)) != nullptr && !doc->pdf->isEncrypted() && !doc->encryptionHidden;
}

PackedStructure::PackedStructure(HostDoc doc)
    : doc_(doc), root_(structureRoot(doc)), objects_{root_}, numbers_(doc->packed.size()) {
  numberOf(root_) = 1;  // any but 0, until the numbers are given
  // objects_ grows while it is walked, hence the index. Indirect objects wait in this queue
  // instead of recursing, so only the nesting of direct ones counts towards the depth limit.
  for (std::size_t next = 0; next < objects_.size(); ++next) collect(objects_[next], 0);
  // The library writes what it can reach from the trailer; without this list, objects used by
  // packed ones alone would be missing. It is set last, so a constructor that throws leaves no key
  // behind.
  shellOf(root_).replaceKey(kNeeds, neededList_);
}

PackedStructure::~PackedStructure() { shellOf(root_).removeKey(kNeeds); }

void PackedStructure::collect(ObxObj container, int depth) {
  if (depth > kDeepest) throw std::runtime_error("an object is nested too deeply to be written");
  const auto take = [&](ObxObj value) {
    if (!isIndirect(value)) {
      if (isContainer(value)) collect(value, depth + 1);
    } else if (packedOf(value) == nullptr) {
      if (needed_.insert(value.b).second) neededList_.appendItem(peek(value));
    } else if (std::exchange(numberOf(value), 1) == 0) {
      // The exchange has marked the object by now, so one that is shared or refers back to its
      // parent is queued once.
      objects_.push_back(value);
    }
  };
  for (std::int32_t i = 0, count = lengthOf(container); i < count; ++i) take(arrayGet(container, i));
  for (const DictEntry& entry : entriesOf(container)) take(entry.value);
}

bool PackedStructure::append(QPDFWriter& writer, std::FILE* file) {
  writer_ = &writer;
  file_ = file;
  const std::optional<Ending> ending = endingOf(file);
  // Both checks come before the cut: on false the library's file is still complete. Numbers must
  // also be settled before the first object is written, as references may point to later ones.
  if (!ending || !takeNumbers(ending->tableStart)) return false;
  cutFile(file, ending->tableStart);
  written_ = ending->tableStart;

  constexpr std::size_t kBlock = 1 << 16;
  for (const ObxObj object : objects_) {
    // The place is taken before the object's text is added. For an object with a shell, this
    // replaces the entry of the shell that the library wrote.
    table_[numberOf(object)] = {kPlain, position(), 0};
    text_ += std::to_string(numberOf(object)) + " 0 obj\n";
    writeContainer(object);
    text_ += "\nendobj\n";
    if (text_.size() >= kBlock) flush();
  }
  const qpdf_offset_t start = position();
  // The kind of table stays the library's, since a plain table can't describe objects inside
  // object streams.
  ending->isStream ? writeTableStream(ending->id) : writeTable(ending->id);
  text_ += "startxref\n" + std::to_string(start) + "\n%%EOF\n";
  flush();
  return true;
}

/// An object whose shell was written takes over its number; the others follow those of the library.
bool PackedStructure::takeNumbers(qpdf_offset_t tableStart) {
  table_.assign(1, {kFree, 0, kLastGeneration});
  for (const auto& [id, entry] : writer_->getWrittenXRefTable()) {
    // A cross-reference stream is an object itself and is about to be cut off. If it had the
    // highest number, 11, the table ends at 10 and 11 is given out again.
    if (entry.getType() == kPlain && entry.getOffset() >= tableStart) continue;  // the table itself
    const auto number = static_cast<std::size_t>(id.getObj());
    if (number >= table_.size()) table_.resize(number + 1);
    table_[number] = entry.getType() == kPlain
                         ? Entry{kPlain, entry.getOffset(), 0}
                         : Entry{kInObjectStream, entry.getObjStreamNumber(), entry.getObjStreamIndex()};
  }
  const auto numberOfShell = [this](ObxObj object) {
    const PackedObject* const record = packedOf(object);
    if (record == nullptr || record->shell == 0) return 0;
    return writer_->getRenumberedObjGen(doc_->handles[record->shell].getObjGen()).getObj();
  };
  // The library wrote a shell that the walk from the root didn't reach. Nothing here would replace
  // it with the real object, so append gives up.
  for (const ObxObj object : doc_->shells)
    if (numberOf(object) == 0 && numberOfShell(object) != 0) return false;
  std::size_t next = table_.size();
  for (const ObxObj object : objects_) {
    // What the library wrote refers to a shell by its number, so the packed object must keep it.
    const auto number = static_cast<std::size_t>(numberOfShell(object));
    numberOf(object) = static_cast<std::uint32_t>(number != 0 ? number : next++);
  }
  table_.resize(next);
  return true;
}

void PackedStructure::writeValue(ObxObj value) {
  if (isIndirect(value)) {
    const std::int64_t number = packedOf(value) != nullptr
                                    ? std::int64_t{numberOf(value)}
                                    : writer_->getRenumberedObjGen(peek(value).getObjGen()).getObj();
    // 0 means that the library gave the object no number. The file has been cut by now, so it is
    // left unfinished when this is thrown.
    if (number == 0) throw std::runtime_error("an object that the structure needs was not written");
    text_ += std::to_string(number);
    text_ += " 0 R";
  } else if (isContainer(value)) {
    writeContainer(value);
  } else {
    QPDFObjectHandle& plain = peek(value);
    text_ += plain.isName() ? writtenName(plain.getName()) : plain.unparse();
  }
}

// Direct containers recurse through writeValue, to a depth that collect has already checked;
// indirect ones end as a reference.
void PackedStructure::writeContainer(ObxObj container) {
  const bool isArray = kindOf(container) == kHostArray;
  text_ += isArray ? "[ " : "<< ";
  for (std::int32_t i = 0, count = lengthOf(container); i < count; ++i) {
    writeValue(arrayGet(container, i));
    text_ += ' ';
  }
  for (const auto& [key, value] : entriesOf(container)) {
    text_ += writtenName(key);
    text_ += ' ';
    writeValue(value);
    text_ += ' ';
  }
  text_ += isArray ? "]" : ">>";
}

// The caller has opened the dictionary; this closes it. Entries that describe the old table are
// dropped, and "Size" counts the rows of table_, so every row must be there before the call.
void PackedStructure::writeTrailerEntries(const std::string& id) {
  static const std::set<std::string> ofOldTable = {"/ID",   "/Encrypt", "/Prev",   "/Index",
                                                   "/W",    "/Length",  "/Filter", "/DecodeParms",
                                                   "/Type", "/XRefStm", "/Size"};
  for (const auto& [key, value] : entriesOf(toHost(doc_, doc_->pdf->getTrailer()))) {
    if (ofOldTable.contains(key)) continue;
    text_ += writtenName(key) + " ";
    writeValue(value);
    text_ += ' ';
  }
  text_ += "/Size " + std::to_string(table_.size()) + " /ID " + id + " >>\n";
}

void PackedStructure::writeTable(const std::string& id) {
  text_ += "xref\n0 " + std::to_string(table_.size()) + "\n";
  for (const Entry& entry : table_) {
    char line[48];
    // Each line must have exactly 20 bytes, as readers compute where an entry is: place 1234 gives
    // "0000001234 00000 n" with a space and a line feed. The index serves as the generation here.
    std::snprintf(line, sizeof line, "%010lld %05d %c \n", entry.place, entry.index,
                  entry.type == kFree ? 'f' : 'n');
    text_ += line;
  }
  text_ += "trailer << ";
  writeTrailerEntries(id);
}

void PackedStructure::writeTableStream(const std::string& id) {
  const std::size_t number = table_.size();
  // The stream lists itself, at the same place that append notes for "startxref"; no text may be
  // added between the two.
  table_.push_back({kPlain, position(), 0});
  // The table comes last, so its own place is the largest and decides the width for all rows: 9 or
  // 13 bytes each.
  const int placeSize = position() <= UINT32_MAX ? 4 : 8;  // bytes; some readers take no sizes between these
  std::string fields;
  for (const Entry& entry : table_) {
    appendBigEndian(fields, entry.type, 1);
    appendBigEndian(fields, entry.place, placeSize);
    appendBigEndian(fields, entry.index, 4);
  }
  const std::string data = deflated(fields);
  text_ += std::to_string(number) + " 0 obj\n<< /Type /XRef /Length " + std::to_string(data.size()) +
           " /Filter /FlateDecode /W [ 1 " + std::to_string(placeSize) + " 4 ] ";
  writeTrailerEntries(id);
  text_ += "stream\n" + data + "\nendstream\nendobj\n";
}

/// An error stays noted in the file, and NewFile::finish tells it.
void PackedStructure::flush() {
  std::fwrite(text_.data(), 1, text_.size(), file_);
  // The position must be taken before the text is cleared, or the bytes just written would be lost
  // from all later offsets.
  written_ = position();
  text_.clear();
}

}  // namespace headless
