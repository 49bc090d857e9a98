#pragma once
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFObjectHandle.hh>

#include <cstdint>
#include <deque>
#include <exception>
#include <map>
#include <memory>
#include <new>
#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "headless/packed.h"
#include "host/op.h"

// What all tables of the headless host stand on: open documents and their handles, atoms, errors, byte
// streams, and the registry of the tables. Everything runs on one thread.

/// A page of an open document. The record lives until the document closes and follows its page when others
/// are deleted.
struct HostPageRec {
  HostDoc doc = nullptr;
  QPDFObjectHandle object;      ///< The page dictionary.
  std::int32_t index = -1;      ///< From 0; -1 once the page was deleted.
  std::int32_t references = 0;  ///< Acquired and not yet released.
  std::vector<ObxObj>
      annots;  ///< What HostPageGetAnnot answers, as long as annotsEdit is the document's annotEdits.
  std::uint64_t annotsEdit = 0;
};

/// The object layer of a document; HostObjDocGetDoc leads back.
struct HostObjDocRec {
  HostDoc doc = nullptr;
};

namespace headless {

class DocContent;
class OpenedFile;
class StreamStore;

/// A number or name tree, read whole at its first use and written back when the document is saved.
struct Tree {
  ObxObj dict{};
  std::map<std::int32_t, ObxObj> numbers;
  std::map<std::string, ObxObj> names;
  bool numbersRead = false, namesRead = false;
  bool numbersChanged = false, namesChanged = false;
};

/// An array of the library that was emptied to save room, and the second words of its items' handles.
struct RestingArray {
  QPDFObjectHandle array;
  std::vector<std::uint32_t> items;
};

}  // namespace headless

/// An open document.
struct HostDocRec {
  std::shared_ptr<QPDF> pdf;
  std::string path;                   ///< Where it was opened from; empty for a document made in memory.
  std::shared_ptr<HostFileRec> file;  ///< What HostDocGetFile answers.
  HostObjDocRec objects;
  std::uint32_t number = 0;  ///< The first word of its handles; never used twice.
  ObxObj catalogue{};        ///< What catalogueOf answers, from its first call on.

  // The second word of a handle is a place in handles, or with kPackedBit one in packed. Handles stay valid
  // until the document closes. There may be millions; a vector would stop to copy them each time it grows.
  std::deque<QPDFObjectHandle> handles;
  std::deque<headless::PackedObject> packed;
  std::vector<ObxObj> shells;  ///< The sealed ones that objects of the library may hold.
  /// The places of objects that have a handle, by the stretch of memory that the object lies in: millions of
  /// single entries would be sorted anew each time the table grows.
  std::unordered_map<std::uintptr_t, std::vector<std::pair<const void*, std::uint32_t>>> places;

  std::vector<HostPage> pages;                            ///< In page order.
  std::vector<std::unique_ptr<HostPageRec>> pageRecords;  ///< Deleted ones too.
  std::unordered_map<int, HostPage> pageByNumber;         ///< By object number.

  std::unordered_map<std::uint32_t, headless::Tree> trees;                      ///< By place.
  std::unordered_map<std::uint32_t, std::vector<QPDFObjectHandle>> longArrays;  ///< By place, while edited.
  std::unordered_map<std::uint32_t, headless::RestingArray> resting;  ///< By place, which is empty meanwhile.
  std::unordered_map<std::uint32_t, std::unique_ptr<std::string>> strings;  ///< What callers point into.
  std::unordered_map<std::string, std::uint32_t> names;                     ///< Name objects, by key.
  // The direct numbers and strings that were made through the tables, by value: equal ones are one object.
  std::unordered_map<std::int32_t, std::uint32_t> integers, reals;
  std::unordered_map<std::string, std::uint32_t> texts;
  std::shared_ptr<headless::StreamStore> streams;  ///< Null until the first is made.
  std::unordered_map<int, int> generations;  ///< Of the objects whose generation is not 0; read when needed.
  std::vector<std::shared_ptr<QPDF>> sources;  ///< Documents that streams were copied from.
  std::unordered_map<const QPDF*, std::unordered_set<int>> copied;  ///< Objects copied from each source.
  std::shared_ptr<struct HostLayersRec> layers;  ///< What is known of its optional content.
  std::map<std::pair<std::uint32_t, std::int32_t>, std::shared_ptr<struct HostMarkRec>>
      marks;                                     ///< structure.cpp
  std::unordered_set<std::uint32_t> annotLists;  ///< Places of the "Annots" arrays that were read.
  std::uint64_t annotEdits = 1;   ///< Grows with every change that can alter which annotations a page has.
  std::size_t lastFieldPage = 0;  ///< The place among the pages where a field was last changed.
  std::size_t lastField = 0;      ///< Its place among the annotations there.
  std::unordered_map<std::uint32_t, std::uint64_t>
      measured;  ///< Places of fonts and of their lists of widths and glyphs, with their last change.
  std::uint64_t measureEdits = 1;                ///< Grows with every change to one of these.
  std::shared_ptr<headless::OpenedFile> source;  ///< What it is read from; null for a document in memory.
  bool encryptionHidden = false;                 ///< See locked_attachments.h.
  std::shared_ptr<headless::DocContent> content;  ///< What the tables of page content keep for it.
};

/// A host stream. Each read is a virtual call at most: some callers read byte by byte.
struct HostStreamRec {
  virtual ~HostStreamRec() = default;
  /// Answers the bytes read, 0 at the end.
  virtual std::int32_t read(char* buffer, std::int32_t size) = 0;
};

namespace headless {

// Errors.

inline constexpr std::int32_t kErrorMemory = 2;
inline constexpr std::int32_t kErrorArgument = 0x40000003;
inline constexpr std::int32_t kErrorLibrary =
    0x20000001;  ///< The PDF library refused; the message is its own.
inline constexpr std::int32_t kErrorDamaged = 0x20000002;  ///< Data that cannot be read to their end.

/// Makes code the current error and hands it to the innermost frame, which throws. Without a frame the
/// program ends with the message. Never call it from inside a callback of the PDF library.
[[noreturn]] void raise(std::int32_t code, const std::string& message);
/// Open frames. The same before and after every call into a plug-in.
std::size_t frameDepth();
/// The message kept for the code, empty when there is none.
std::string errorMessage(std::int32_t code);

template <auto Procedure>
struct Guarded;
template <class Result, class... Args, Result (*Procedure)(Args...)>
struct Guarded<Procedure> {
  static Result call(Args... args) {
    std::int32_t code = kErrorLibrary;
    std::string message;
    try {
      return Procedure(args...);
    } catch (const std::bad_alloc&) {
      code = kErrorMemory;
      message = "out of memory";
    } catch (const std::exception& error) {
      message = error.what();
    }
    raise(code, message);
  }
};
/// The procedure as a table offers it: exceptions of the PDF library and the like become host errors.
/// Host errors that come through from a callback pass.
template <auto Procedure>
inline constexpr auto guarded = &Guarded<Procedure>::call;

// Atoms: one for each text, for the life of the process.

HostAtom atom(std::string_view text);
/// Without a leading slash; empty for a number that was never given out.
const std::string& atomText(HostAtom);
/// The name as the PDF library writes it, "/Type".
const std::string& keyOf(HostAtom);

// Handles.

/// The handle of a library object. One object always gets the same one; any null object gets {0, 0}.
ObxObj toHost(HostDoc, QPDFObjectHandle);
/// The dictionary that a document begins with. It is asked for with every element.
ObxObj catalogueOf(HostDoc);
/// Gives a library object a new place, and answers it. From now on toHost answers a handle with this second
/// word for it, or for 0 with the place.
std::uint32_t enterHandle(HostDoc, QPDFObjectHandle, std::uint32_t word = 0);
/// The library object behind a handle, safe to read and change: what the host keeps beside the library's
/// arrays is put back first. Structure elements that it leads to may be empty shells until `settle`. Raises
/// for a handle of a closed document.
QPDFObjectHandle toLibrary(ObxObj);
/// As toLibrary, but long arrays that are being edited may be out of date. For objects that are no arrays.
/// The reference stays good until the document closes; nothing may be assigned to it.
QPDFObjectHandle& peek(ObxObj);
/// As peek, but a packed array or dictionary stays packed and reads as null. For who expects neither.
QPDFObjectHandle& peekPlain(ObxObj);
/// Keeps an array of numbers and names in a tenth of the room, until it is asked for by its handle or the
/// document is settled. Meanwhile it looks empty to whoever reaches it through the library. Other objects
/// stay as they are.
void letRest(ObxObj array);

/// Finds open documents by their numbers, which are never used twice.
class OpenDocuments {
 public:
  /// Gives a document its number.
  static void add(HostDoc);
  static void remove(HostDoc doc) { byNumber_[doc->number] = nullptr; }
  /// Null for one that was closed.
  static HostDoc numbered(std::uint32_t number) {
    return number < byNumber_.size() ? byNumber_[number] : nullptr;
  }
  /// The one that the library's object stands for; null for none.
  static HostDoc of(const QPDF*);
  /// The one opened last; null when none is open.
  static HostDoc latest();

 private:
  static std::vector<HostDoc> byNumber_;
};

/// The document of a handle, null for the null object. It is asked for with every operation on an object.
inline HostDoc docOf(ObxObj object) {
  if (object.a == 0) return nullptr;
  const HostDoc doc = OpenDocuments::numbered(object.a);
  if (doc == nullptr) raise(kErrorArgument, "an object of a document that is closed");
  return doc;
}
/// What a handle with kPackedBit stands for, unpacked or not.
inline PackedObject& recordOf(ObxObj object) {
  const HostDoc doc = docOf(object);
  const std::uint32_t index = object.b & ~kPackedBit;
  if (doc == nullptr || index >= doc->packed.size()) raise(kErrorArgument, "not an object");
  return doc->packed[index];
}
/// Null for every object that is not packed, or no longer.
inline PackedObject* packedOf(ObxObj object) {
  if ((object.b & kPackedBit) == 0) return nullptr;
  PackedObject& record = recordOf(object);
  return record.unpacked ? nullptr : &record;
}
/// The value as it may be stored in the document: itself, or a copy when it belongs to another one.
QPDFObjectHandle belongingTo(HostDoc, ObxObj value);
/// Copies a value of another document; each indirect object on its way is copied once.
QPDFObjectHandle copyTo(HostDoc target, HostDoc source, QPDFObjectHandle value);
/// A name without its slash; empty for anything else.
std::string nameOf(QPDFObjectHandle);

// Numbers.

/// Rounded; saturates, and 0 for what is no number.
HostFixed toFixed(double);
double fromFixed(HostFixed);
HostFixed fixedOf(QPDFObjectHandle number);
/// The shortest decimal text with a point that reads back as the same value.
std::string fixedText(HostFixed);
QPDFObjectHandle newFixed(HostFixed);
/// The four numbers of a box, ordered. False for anything else; out is then all zero.
bool rectOf(QPDFObjectHandle array, HostRect* out);
QPDFObjectHandle newRect(const HostRect&);

// Data.

/// The stream's data with all filters undone. Raises when they cannot be read to their end or are too large.
std::string decodedData(QPDFObjectHandle stream);
/// The same to be read piece by piece, as far as they unpack. Where they break off, reading on raises.
class DecodedBytes : public HostStreamRec {
 public:
  explicit DecodedBytes(QPDFObjectHandle stream);
  std::int32_t read(char* buffer, std::int32_t size) override;
  bool isWhole() const { return isWhole_; }

  std::string bytes;

 private:
  std::size_t at_ = 0;
  bool isWhole_ = true;
};
/// No more than the first so many bytes: it may unpack to far more.
std::string decodedStart(QPDFObjectHandle stream, std::size_t most);
/// The data as FlateDecode stores them.
std::string deflated(std::string_view data);
/// A new indirect stream with these data, stored with FlateDecode.
QPDFObjectHandle newStream(HostDoc, std::string_view data);
/// The most that decodedData unpacks; 64 MiB unless a test wants less.
std::size_t& mostStreamData();

// Pages.

/// An entry of the page, or the one it inherits. Null when there is none.
QPDFObjectHandle pageEntry(QPDFObjectHandle page, const std::string& key);
/// The page's box for all coordinates: the crop box within the media box.
HostRect pageBox(QPDFObjectHandle page);

// Documents. These throw std::exception with a message for the user.

/// Among the warnings of a document that lost the branches of its page tree which lead back to themselves.
inline constexpr char kPageTreeWasCut[] = "the page tree leads back to itself";
/// Opens a file. Files locked with an empty user password need none.
HostDoc openDocument(const std::string& path, const std::string& password = {});
/// Opens a document that stands in memory.
HostDoc openMemory(std::string bytes, const std::string& password = {});
/// Writes the document anew, without what nothing refers to, its encryption kept. The file appears whole or
/// not at all; the file that was opened is only touched when it is the one named.
void saveDocument(HostDoc, const std::string& path);
void closeDocument(HostDoc);
/// Puts back into the library's objects all that the host keeps beside them.
void settle(HostDoc);
/// Arrays and trees only; what is packed stays so.
void settleTrees(HostDoc);
/// Long arrays only. Pages and their resources hold no trees, and a long document has large ones.
void settleArrays(HostDoc);
/// Ends what letRest began.
void wakeArrays(HostDoc);

// Texts.

/// The one handle of an encoding: "UTF-8" is the host's own.
HostEncoding encodingNamed(std::string_view name);

// Marked content. The structure tables read and set the MCID of containers that the content tables own.

struct ContainerAccess {
  std::int32_t (*mcid)(HostElem) = nullptr;  ///< -1 when it has none.
  void (*setMcid)(HostElem,
                  std::int32_t) = nullptr;  ///< Gives the container a property list when it lacks one.
};
/// Filled in by the content tables when they register.
ContainerAccess& containerAccess();

// The registry. A table may be filled from several files:
//
//   const headless::TablePart<ObxTable> part(0x60000, [](auto& table) {
//     table.provide(HostObjEqual, guarded<objEqual>);
//   });

void registerTable(const char* name, std::uint32_t version, HostTable);
/// The host's own table of that name when the host has it at the version or a later one, else null.
HostTable findTable(std::string_view name, std::uint32_t version);
/// The version of a table that findTable gave; 0 for any other.
std::uint32_t tableVersion(HostTable);
/// Forgets the tables that plug-ins offer; to be called once a plug-in was unloaded.
void dropTableServers();

template <class Tag>
HostTableImpl<Tag>& tableOf() {
  static HostTableImpl<Tag> table;
  return table;
}

template <class Tag>
struct TablePart {
  template <class Fill>
  TablePart(std::uint32_t version, Fill&& fill) {
    fill(tableOf<Tag>());
    registerTable(Tag::name, version, tableOf<Tag>().slots());
  }
};

}  // namespace headless
