/*
 * Keeps the state that the host's tables share and translates between their small handles and the
 * objects of the PDF library. A handle is a pair of words: docOf finds the open document by the
 * first, peek the object by the second, and toHost leads back by the object's address. Some arrays
 * stand beside their library objects for a while, being edited or at rest, so code that reads
 * arrays through the library has to settle them first. Failures go to raise, which notes code and
 * message and hands over to the innermost handler. Tables enter the registry from static objects,
 * while the program is loaded.
 */
#include "headless/store.h"

#include <libdeflate.h>
#include <qpdf/Pipeline.hh>

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <stdexcept>

#include "headless/document/stream_store.h"
#include "host/core.h"

namespace headless {

// Errors.

namespace {

// The message belongs to messageCode, not to code: HostErrorRaise sets only the code and leaves
// the message of an earlier raise standing.
struct Errors {
  std::vector<HostErrorHandler> frames;
  std::int32_t code = 0;
  std::int32_t messageCode = 0;
  std::string message;
};
Errors errors;

// The handler is expected to leave by an exception. If it returns, or there is no frame, the
// program ends here. A code of 0 is replaced, so a handler does not see an error that looks like
// none.
[[noreturn]] void raiseCode(std::int32_t code) {
  errors.code = code != 0 ? code : kErrorLibrary;
  if (!errors.frames.empty()) errors.frames.back()(errors.code);
  std::fprintf(stderr, "host error %#x outside of every frame: %s\n", static_cast<unsigned>(errors.code),
               errorMessage(errors.code).c_str());
  std::abort();
}

void pushHandler(void*, HostErrorHandler handler) { errors.frames.push_back(handler); }
void popHandler() {
  if (!errors.frames.empty()) errors.frames.pop_back();
}
std::int32_t errorCode() { return errors.code; }

}  // namespace

void raise(std::int32_t code, const std::string& message) {
  errors.messageCode = code;
  errors.message = message;
  raiseCode(code);
}

std::size_t frameDepth() { return errors.frames.size(); }

// The comparison keeps an old message from being shown for a different code that a plug-in raised
// without a text.
std::string errorMessage(std::int32_t code) {
  return code == errors.messageCode ? errors.message : std::string();
}

// Atoms.

namespace {

// Both lists must be deques: growing at the end leaves their strings where they are. The views in
// byText and the pointers from atomChars point into them, and a vector would move short texts
// along with the string objects.
struct Atoms {
  std::deque<std::string> keys{{}};  ///< "/Type"; the index is the atom. 0 is never given out.
  std::deque<std::string> texts{{}};
  std::unordered_map<std::string_view, HostAtom> byText;
};

Atoms& atoms() {
  static auto* const all = new Atoms;  // texts are handed out for the life of the process
  return *all;
}

const char* atomChars(HostAtom a) { return atomText(a).c_str(); }
// Null counts as the empty text, which gets a number of its own like other texts, since byText
// does not know the entry at 0.
HostAtom atomOf(const char* text) { return atom(text != nullptr ? text : ""); }

}  // namespace

HostAtom atom(std::string_view text) {
  auto& all = atoms();
  if (const auto found = all.byText.find(text); found != all.byText.end()) return found->second;
  // The next number is the count so far, so this check also keeps kHostNoAtom itself from being
  // given out.
  if (all.texts.size() >= kHostNoAtom) raise(kErrorMemory, "more than 65534 different names");
  const auto number = static_cast<HostAtom>(all.texts.size());
  all.texts.emplace_back(text);
  all.keys.emplace_back("/" + all.texts.back());
  // The key has to view the stored copy; the memory behind the argument belongs to the caller.
  all.byText.emplace(all.texts.back(), number);
  return number;
}

const std::string& atomText(HostAtom a) { return atoms().texts[a < atoms().texts.size() ? a : 0]; }

// Stricter than atomText, which answers the empty text at 0 for an unknown number: a wrong key
// must not get into a dictionary.
const std::string& keyOf(HostAtom a) {
  if (a == 0 || a >= atoms().keys.size()) raise(kErrorArgument, "not a name");
  return atoms().keys[a];
}

// The pointer is only an atom's number in disguise and must not be followed. Equal names give
// equal pointers, so encodings can be compared directly.
HostEncoding encodingNamed(std::string_view name) {
  return reinterpret_cast<HostEncoding>(static_cast<std::uintptr_t>(atom(name)));
}

// Handles.

std::vector<HostDoc> OpenDocuments::byNumber_{nullptr};

// The list starts with a null entry, so the first document becomes number 1 and a first word of 0
// is left for the null object. In the same way the one empty handle keeps place 0 from being given
// to an object.
void OpenDocuments::add(HostDoc doc) {
  doc->number = static_cast<std::uint32_t>(byNumber_.size());
  byNumber_.push_back(doc);
  doc->objects.doc = doc;
  doc->handles.resize(1);
}

HostDoc OpenDocuments::of(const QPDF* pdf) {
  const auto doc = std::ranges::find_if(
      byNumber_, [&](HostDoc open) { return open != nullptr && open->pdf.get() == pdf; });
  return doc != byNumber_.end() ? *doc : nullptr;
}

HostDoc OpenDocuments::latest() {
  for (auto doc = byNumber_.rbegin(); doc != byNumber_.rend(); ++doc)
    if (*doc != nullptr) return *doc;
  return nullptr;
}

namespace {

// Addresses 8192 to 12287 share the list with key 2, for example. Looking up a stretch without
// entries creates its empty list.
auto& placesNear(HostDoc doc, const void* address) {
  constexpr std::uintptr_t stretch = 4096;
  return doc->places[reinterpret_cast<std::uintptr_t>(address) / stretch];
}

QPDFObjectHandle& nullObject() {
  static QPDFObjectHandle null = QPDFObjectHandle::newNull();
  return null;
}

}  // namespace

// The address is taken before the handle is moved away. The stored handle keeps the object alive,
// so its address cannot pass to a new object while places still lists it.
std::uint32_t enterHandle(HostDoc doc, QPDFObjectHandle handle, std::uint32_t word) {
  const void* const address = handle.getObjectPtr();
  const auto place = static_cast<std::uint32_t>(doc->handles.size());
  doc->handles.push_back(std::move(handle));
  placesNear(doc, address).emplace_back(address, word != 0 ? word : place);
  return place;
}

// Objects are matched by identity, not by value: two equal but separate numbers get two handles.
// The word found may carry kPackedBit, when enterHandle was given such a word.
ObxObj toHost(HostDoc doc, QPDFObjectHandle handle) {
  if (!handle.isInitialized() || handle.isNull()) return {};
  const void* const address = handle.getObjectPtr();
  for (const auto& [known, word] : placesNear(doc, address)) {
    if (known == address) return {doc->number, word};
  }
  return {doc->number, enterHandle(doc, std::move(handle))};
}

ObxObj catalogueOf(HostDoc doc) {
  if (doc->catalogue.a == 0) doc->catalogue = toHost(doc, doc->pdf->getRoot());
  return doc->catalogue;
}

namespace {

// The second word of a packed handle is no place in handles, so unpack has to supply one. Looking
// at an object can therefore change the document's record.
std::uint32_t placeOf(ObxObj object) { return (object.b & kPackedBit) != 0 ? unpack(object) : object.b; }

/// The library object at a place, filled again if it was resting.
QPDFObjectHandle& awake(HostDoc doc, std::uint32_t place) {
  // An uninitialized handle is the mark that letRest leaves. The items need no waking of their
  // own, as only numbers and names are put to rest.
  QPDFObjectHandle& handle = doc->handles[place];
  if (handle.isInitialized()) return handle;
  RestingArray& resting = doc->resting.at(place);
  std::vector<QPDFObjectHandle> items;
  for (const std::uint32_t item : resting.items) items.push_back(doc->handles[item]);
  resting.array.setArrayFromVector(items);
  handle = resting.array;
  // Comes last, because resting refers into the entry that is erased.
  doc->resting.erase(place);
  return handle;
}

}  // namespace

QPDFObjectHandle& peek(ObxObj object) {
  const HostDoc doc = docOf(object);
  if (doc == nullptr) return nullObject();
  const std::uint32_t place = placeOf(object);
  if (place == 0 || place >= doc->handles.size()) raise(kErrorArgument, "not an object");
  return awake(doc, place);
}

// Edited arrays are written back first, or outdated items would be put to rest. The checks come
// before the first change to the array, so one that does not qualify keeps its contents.
void letRest(ObxObj object) {
  const HostDoc doc = docOf(object);
  if (doc == nullptr || packedOf(object) != nullptr) return;
  settleArrays(doc);
  const std::uint32_t place = placeOf(object);
  RestingArray resting{doc->handles[place], {}};
  // Not initialized means that it rests already.
  if (!resting.array.isInitialized() || !resting.array.isArray()) return;
  std::vector<QPDFObjectHandle> items = resting.array.getArrayAsVector();
  resting.items.reserve(items.size());
  for (QPDFObjectHandle& item : items) {
    if (!item.isNumber() && !item.isName()) return;
    resting.items.push_back(toHost(doc, item).b);
  }
  // The library's array is emptied, not replaced: objects that hold it keep the same one and see
  // its items again after awake. The entry must exist before the handle is cleared, since awake
  // looks for it then.
  doc->resting.emplace(place, std::move(resting)).first->second.array.setArrayFromVector({});
  doc->handles[place] = QPDFObjectHandle();
}

// Each round starts from the beginning because awake erases the entry it was given.
void wakeArrays(HostDoc doc) {
  while (!doc->resting.empty()) awake(doc, doc->resting.begin()->first);
}

QPDFObjectHandle& peekPlain(ObxObj object) {
  return packedOf(object) != nullptr ? nullObject() : peek(object);
}

// Uses peek, since toLibrary would call this function again before the list is cleared, without
// end.
void settleArrays(HostDoc doc) {
  if (doc->longArrays.empty()) return;
  for (auto& [place, items] : doc->longArrays) peek({doc->number, place}).setArrayFromVector(items);
  doc->longArrays.clear();
}

// The long arrays are written back for the whole document, because the caller may reach others
// from this object.
QPDFObjectHandle toLibrary(ObxObj object) {
  if (const HostDoc doc = docOf(object)) settleArrays(doc);
  return peek(object);
}

namespace {

/// The library copies by recursion: a chain of a hundred thousand objects would end the program. Each object
/// is looked at once for all copies between two documents.
void checkChains(std::unordered_set<int>& seen, const QPDFObjectHandle& start) {
  // One step of the walk: the values inside an object and the next one to look at. The stack of
  // these replaces recursion.
  struct Level {
    std::vector<QPDFObjectHandle> inside;
    std::size_t next = 0;
  };
  std::vector<Level> levels;
  levels.push_back({{start}});
  while (!levels.empty()) {
    Level& level = levels.back();
    if (level.next == level.inside.size()) {
      levels.pop_back();
      continue;
    }
    QPDFObjectHandle object = level.inside[level.next++];
    // Also ends cycles, which can only close through an indirect object.
    if (object.isIndirect() && !seen.insert(object.getObjectID()).second) continue;
    // Only the start stands alone on the first level, so a page is followed when the copy begins
    // with it, but not when it is met on the way.
    if (levels.size() > 1 && object.isIndirect() && (object.isPageObject() || object.isPagesObject()))
      continue;
    if (object.isStream()) object = object.getDict();
    Level below;
    if (object.isArray()) below.inside = object.getArrayAsVector();
    if (object.isDictionary())
      for (auto& [key, value] : object.getDictAsMap()) below.inside.push_back(value);
    // The depth counts, not the number of objects: an array of a million numbers passes, while an
    // object met with 5001 levels open fails even if it holds nothing.
    if (levels.size() > 5000) throw std::runtime_error("a chain of objects is too long to be copied");
    if (!below.inside.empty()) levels.push_back(std::move(below));
  }
}

// Direct values are rebuilt piece by piece for the target; an indirect one is left to the library,
// which copies what hangs on it. The depth limit covers direct nesting, checkChains the rest.
QPDFObjectHandle copyValue(HostDoc target, QPDFObjectHandle value, int depth) {
  if (depth > 500) throw std::runtime_error("an object is nested too deeply to be copied");
  if (value.isIndirect()) {
    QPDF* owner = value.getOwningQPDF();
    if (owner == target->pdf.get() || owner == nullptr) return value;
    try {
      // If the set outlived a failure, a second attempt would skip the objects in it and pass the
      // check unexamined.
      checkChains(target->copied[owner], value);
    } catch (...) {
      target->copied.erase(owner);  // what was seen was not copied
      throw;
    }
    return target->pdf->copyForeignObject(value);
  }
  if (value.isArray()) {
    std::vector<QPDFObjectHandle> items = value.getArrayAsVector();
    for (auto& item : items) item = copyValue(target, item, depth + 1);
    return QPDFObjectHandle::newArray(items);
  }
  if (value.isDictionary()) {
    auto copy = QPDFObjectHandle::newDictionary();
    for (auto& [key, entry] : value.getDictAsMap()) copy.replaceKey(key, copyValue(target, entry, depth + 1));
    return copy;
  }
  if (value.isInteger()) return QPDFObjectHandle::newInteger(value.getIntValue());
  // A real is copied as its text, so its digits stay as they were.
  if (value.isReal()) return QPDFObjectHandle::newReal(value.getRealValue());
  if (value.isBool()) return QPDFObjectHandle::newBool(value.getBoolValue());
  if (value.isName()) return QPDFObjectHandle::newName(value.getName());
  if (value.isString()) return QPDFObjectHandle::newString(value.getStringValue());
  return QPDFObjectHandle::newNull();
}

}  // namespace

// The source is settled first, as copyValue sees only library objects: a resting array would be
// copied empty. Holding the source's QPDF keeps it alive after that document is closed.
QPDFObjectHandle copyTo(HostDoc target, HostDoc source, QPDFObjectHandle value) {
  settle(source);
  // Copied streams read their data from the source when the target is saved.
  if (source != target &&
      std::find(target->sources.begin(), target->sources.end(), source->pdf) == target->sources.end())
    target->sources.push_back(source->pdf);
  return copyValue(target, std::move(value), 0);
}

// A value of the same document is not copied; while it is packed, shellOf stands in for it. The
// null object has no owner and comes out as null.
QPDFObjectHandle belongingTo(HostDoc doc, ObxObj value) {
  const HostDoc owner = docOf(value);
  if (owner != nullptr && owner != doc) return copyTo(doc, owner, peek(value));
  return packedOf(value) != nullptr ? shellOf(value) : peek(value);
}

std::string nameOf(QPDFObjectHandle object) {
  return object.isName() ? object.getName().substr(1) : std::string();
}

// Numbers.

HostFixed toFixed(double value) {
  // A double this large has no room for a fraction, so adding it rounds.
  constexpr double kRounding = 6755399441055744.0;
  // 0.1 gives 6553.6 and becomes 6554. Ties go to the even neighbour.
  const double scaled = value * 65536.0;
  if (scaled > -2147483648.0 && scaled < 2147483647.0)
    return static_cast<HostFixed>(scaled + kRounding - kRounding);
  // Not-a-number fails both comparisons, here and above, and gives 0.
  return scaled > 0 ? INT32_MAX : scaled < 0 ? INT32_MIN : 0;
}

double fromFixed(HostFixed value) { return value / 65536.0; }

namespace {

double parsed(std::string_view text) {
  if (!text.empty() && text.front() == '+') text.remove_prefix(1);
  double value = 0;
  const auto result =
      std::from_chars(text.data(), text.data() + text.size(), value, std::chars_format::fixed);
  // Out of range can mean too large or too small, and value is still 0 in both cases. A digit
  // other than 0 before the point tells them apart: 1 with 400 zeros becomes 1e300, which toFixed
  // saturates, while a tiny fraction stays 0.
  if (result.ec == std::errc::result_out_of_range && text.find_first_of("123456789") < text.find('.'))
    value = text.front() == '-' ? -1e300 : 1e300;
  return value;
}

}  // namespace

HostFixed fixedOf(QPDFObjectHandle number) {
  if (number.isInteger()) return toFixed(static_cast<double>(number.getIntValue()));
  return number.isReal() ? toFixed(parsed(number.getRealValue())) : 0;
}

std::string fixedText(HostFixed value) {
  char text[40];
  // Beginning with one digit gives whole numbers a point: 65536 becomes "1.0". 6554 becomes "0.1",
  // and 1 needs five digits, "0.00002". Five are enough for each value, as their error stays below
  // half a step of 1/65536.
  for (int digits = 1;; ++digits) {
    const auto end =
        std::to_chars(text, text + sizeof text, fromFixed(value), std::chars_format::fixed, digits).ptr;
    const std::string_view written(text, static_cast<std::size_t>(end - text));
    if (digits >= 6 || toFixed(parsed(written)) == value) return std::string(written);
  }
}

QPDFObjectHandle newFixed(HostFixed value) { return QPDFObjectHandle::newReal(fixedText(value)); }

bool rectOf(QPDFObjectHandle array, HostRect* out) {
  *out = {};
  if (!array.isArray() || array.getArrayNItems() < 4) return false;
  // Collected apart, so that out stays zero when a later item is no number. [0 792 612 0] gives 0,
  // 792, 612, 0: the smaller x, the larger y, the larger x, the smaller y. Items after the fourth
  // are ignored.
  HostFixed value[4];
  for (int i = 0; i < 4; ++i) {
    auto item = array.getArrayItem(i);
    if (!item.isNumber()) return false;
    value[i] = fixedOf(item);
  }
  *out = {std::min(value[0], value[2]), std::max(value[1], value[3]), std::max(value[0], value[2]),
          std::min(value[1], value[3])};
  return true;
}

// Writes the lower left corner first, then the upper right, even if the sides of rect are swapped.
QPDFObjectHandle newRect(const HostRect& rect) {
  return QPDFObjectHandle::newArray(
      {newFixed(std::min(rect.left, rect.right)), newFixed(std::min(rect.top, rect.bottom)),
       newFixed(std::max(rect.left, rect.right)), newFixed(std::max(rect.top, rect.bottom))});
}

// Data.

std::size_t& mostStreamData() {
  static std::size_t most = std::size_t{64} << 20;
  return most;
}

namespace {

/// Collects data up to the limit; a stream may unpack to a thousand times its size.
class BoundedBuffer : public Pipeline {
 public:
  explicit BoundedBuffer(std::size_t most) : Pipeline("stream data", nullptr), most_(most) {}
  void write(unsigned char const* data, std::size_t size) override {
    // The bytes held do not exceed most_, so the difference cannot wrap. With room for 2 more, a
    // write of 5 stores 2 and throws, which stops the unpacking; data that fit exactly do not
    // count as full.
    full = size > most_ - bytes.size();
    bytes.append(reinterpret_cast<const char*>(data), std::min(size, most_ - bytes.size()));
    if (full) throw std::runtime_error("stream data too large");
  }
  void finish() override {}

  std::string bytes;
  bool full = false;

 private:
  const std::size_t most_;
};

/// Of a stream that was made here and is not packed yet; else null.
const std::string* plainData(const QPDFObjectHandle& stream, const QPDF* pdf) {
  const HostDoc doc = OpenDocuments::of(pdf);
  return doc != nullptr && doc->streams != nullptr ? doc->streams->plain(stream.getObjectID()) : nullptr;
}

/// Whether the data could be read to their end, or until the buffer was full.
bool unpack(QPDFObjectHandle stream, QPDF* pdf, BoundedBuffer& buffer) {
  // The library can report damage as a warning and still deliver data, so a changed count is taken
  // as a sign of damage.
  const std::size_t warnings = pdf != nullptr ? pdf->numWarnings() : 0;
  bool filtered = false;
  try {
    if (!stream.pipeStreamData(&buffer, &filtered, 0, qpdf_dl_all, true)) filtered = false;
  } catch (const std::exception&) {
    filtered = false;
  }
  const bool warned = pdf != nullptr && pdf->numWarnings() != warnings;
  if (!buffer.full) return filtered && !warned;
  if (!warned) return true;
  // The library takes it for damage that nobody wants the rest.
  std::vector<QPDFExc> before = pdf->getWarnings();
  // getWarnings also empties the library's list, so the older ones are put back. With 2 before and
  // 3 now, only the third is dropped. The list is not empty here, and as it only shrinks, front()
  // merely satisfies resize.
  before.resize(warnings, before.front());
  for (const QPDFExc& warning : before) pdf->warn(warning);
  return true;
}

[[noreturn]] void raiseBroken() { raise(kErrorDamaged, "a stream cannot be read to its end"); }

}  // namespace

// Damage does not raise here: what could be unpacked is kept, and isWhole_ remembers that the end
// is missing.
DecodedBytes::DecodedBytes(QPDFObjectHandle stream) {
  if (!stream.isStream()) raise(kErrorArgument, "not a stream");
  QPDF* const pdf = stream.getOwningQPDF();
  if (const std::string* data = plainData(stream, pdf); data != nullptr && data->size() <= mostStreamData()) {
    bytes = *data;
    return;
  }
  BoundedBuffer buffer(mostStreamData());
  isWhole_ = unpack(stream, pdf, buffer);
  // unpack counts a full buffer as success, which suits decodedStart; here it means that data are
  // missing.
  if (buffer.full) raise(kErrorDamaged, "a stream unpacks to more than can be held");
  bytes = std::move(buffer.bytes);
}

std::int32_t DecodedBytes::read(char* buffer, std::int32_t size) {
  // Raises only after the good bytes were handed out: with 10 of them and reads of 8, the answers
  // are 8 and 2, and the third read raises.
  if (at_ == bytes.size() && !isWhole_) raiseBroken();
  const std::size_t count = bytes.copy(buffer, static_cast<std::size_t>(std::max(size, 0)), at_);
  at_ += count;
  return static_cast<std::int32_t>(count);
}

std::string decodedData(QPDFObjectHandle stream) {
  DecodedBytes data(stream);
  if (!data.isWhole()) raiseBroken();
  return std::move(data.bytes);
}

std::string decodedStart(QPDFObjectHandle stream, std::size_t most) {
  if (!stream.isStream()) raise(kErrorArgument, "not a stream");
  QPDF* const pdf = stream.getOwningQPDF();
  if (const std::string* data = plainData(stream, pdf)) return data->substr(0, most);
  BoundedBuffer buffer(most);
  // Once the buffer is full, damage further on does not matter; a stream that breaks off earlier
  // raises.
  if (!unpack(stream, pdf, buffer)) raiseBroken();
  return std::move(buffer.bytes);
}

std::string deflated(std::string_view data) {
  // Every page that is written passes here: a fifth of the time that the PDF library takes for the same data.
  constexpr int kLevel = 6;
  static const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> compressor(
      libdeflate_alloc_compressor(kLevel), &libdeflate_free_compressor);
  if (compressor == nullptr) throw std::bad_alloc();
  // The bound covers the worst case, so the call below cannot run out of room. The text is then
  // cut to the size really used.
  std::string packed(libdeflate_zlib_compress_bound(compressor.get(), data.size()), '\0');
  packed.resize(
      libdeflate_zlib_compress(compressor.get(), data.data(), data.size(), packed.data(), packed.size()));
  return packed;
}

QPDFObjectHandle newStream(HostDoc doc, std::string_view data) {
  // What an encrypted document holds is not for a temporary file.
  if (doc->streams == nullptr)
    doc->streams =
        std::make_shared<StreamStore>(doc->pdf->isEncrypted() ? SIZE_MAX : StreamStore::kUsualRoom);
  // The stream is made without data; they go to the store, where plainData asks for them by object
  // number.
  auto stream = doc->pdf->newStream();
  doc->streams->keep(stream, data);
  return stream;
}

ContainerAccess& containerAccess() {
  static ContainerAccess access;
  return access;
}

// The registry.

namespace {

struct Registered {
  std::string name;
  std::uint32_t version;
  HostTable slots;
};

// A static inside the function exists at its first use. Tables register while statics of several
// files are being built, in an order that is not fixed between files.
std::vector<Registered>& registry() {
  static std::vector<Registered> tables;
  return tables;
}

}  // namespace

// A table filled from several files arrives once for each part. The slots of the first call stay
// and the highest version wins: 0x50000 and then 0x60000 leave 0x60000.
void registerTable(const char* name, std::uint32_t version, HostTable slots) {
  for (auto& table : registry()) {
    if (table.name == name) {
      table.version = std::max(table.version, version);
      return;
    }
  }
  registry().push_back({name, version, slots});
}

// A name is listed once, so a version that is too old ends the search.
HostTable findTable(std::string_view name, std::uint32_t version) {
  for (const auto& table : registry())
    if (table.name == name) return table.version >= version ? table.slots : nullptr;
  return nullptr;
}

std::uint32_t tableVersion(HostTable slots) {
  for (const auto& table : registry())
    if (table.slots == slots) return table.version;
  return 0;
}

namespace {

// atomOf is guarded because it allocates and can fail; atomChars answers the empty text for an
// unknown number instead of raising.
const TablePart<CoreTable> errorsAndAtoms(0x50000, [](auto& table) {
  table.provide(HostErrorRaise, [](std::int32_t code) { raiseCode(code); })
      .provide(HostErrorPushHandler, pushHandler)
      .provide(HostErrorPopHandler, popHandler)
      .provide(HostErrorGetCode, errorCode)
      .provide(HostAtomFromString, guarded<atomOf>)
      .provide(HostAtomGetString, atomChars);
});

}  // namespace

}  // namespace headless
