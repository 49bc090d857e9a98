/*
 * Keeps arrays and dictionaries as short runs of 32-bit words and turns them into qpdf objects
 * when needed. newPacked adds a record to the document and returns a handle with its index; wordOf
 * and fromWord translate between handles and words. unpack moves the words into a library object,
 * the shell, and empties the record. Sealed values met on the way get only an empty shell and are
 * listed in doc->shells, which unpackShells works off later. viewOf builds a separate copy for
 * reading.
 */
#include "headless/packed.h"

#include <algorithm>
#include <bit>

#include "headless/store.h"

namespace headless {

namespace {

/// The words that an object of this size has room for. Most stay small, and have little to spare.
std::size_t roomFor(std::size_t size) {
  // The room is not stored but worked out from the size, so insert and assign must both allocate
  // exactly this much. 5 words get room for 8, and 33 get room for 64.
  constexpr std::size_t kSmall = 32, kStep = 4;
  return size <= kSmall ? (size + kStep - 1) / kStep * kStep : std::bit_ceil(size);
}

}  // namespace

void PackedObject::insert(std::size_t at, std::initializer_list<std::uint32_t> words) {
  const std::size_t size = size_ + words.size();
  // The size has 28 bits, so 268,435,455 words are the most.
  if (size >> kSizeBits != 0) throw std::bad_alloc();
  // After erase the block may be larger than this assumes. The worst result is a new block sooner
  // than needed, never a write past the end.
  if (size > roomFor(size_)) {
    auto larger = std::make_unique_for_overwrite<std::uint32_t[]>(roomFor(size));
    std::copy_n(words_.get(), size_, larger.get());
    words_ = std::move(larger);
  }
  // The ranges overlap, so the tail has to move from its last word backwards.
  std::copy_backward(words_.get() + at, words_.get() + size_, words_.get() + size);
  std::copy(words.begin(), words.end(), words_.get() + at);
  size_ = static_cast<std::uint32_t>(size);
}

void PackedObject::erase(std::size_t at, std::size_t count) {
  std::copy(words_.get() + at + count, words_.get() + size_, words_.get() + at);
  size_ -= static_cast<std::uint32_t>(count);
}

void PackedObject::assign(std::span<const std::uint32_t> words) {
  // The old block goes before the words are copied, so they must not be this object's own.
  words_ = words.empty() ? nullptr : std::make_unique_for_overwrite<std::uint32_t[]>(roomFor(words.size()));
  std::copy(words.begin(), words.end(), words_.get());
  size_ = static_cast<std::uint32_t>(words.size());
}

std::size_t PackedObject::find(HostAtom key) const {
  // Steps over pairs, so a value that happens to equal the key is not taken for it.
  std::size_t at = 0;
  while (at < size_ && words_[at] != key) at += 2;
  return at;
}

namespace {

QPDFObjectHandle emptyLike(const PackedObject& record) {
  return record.kind == PackedObject::Kind::array ? QPDFObjectHandle::newArray()
                                                  : QPDFObjectHandle::newDictionary();
}

/// Gives the object its library object, which stays empty.
QPDFObjectHandle& withShell(ObxObj object) {
  PackedObject& record = recordOf(object);
  const HostDoc doc = docOf(object);
  if (record.shell == 0) {
    QPDFObjectHandle shell = emptyLike(record);
    // Only a direct object is put into its container as it is; the others become indirect objects
    // of the PDF.
    if (record.form != PackedObject::Form::direct) shell = doc->pdf->makeIndirectObject(shell);
    record.shell = enterHandle(doc, std::move(shell), object.b);
    if (record.form == PackedObject::Form::sealed) doc->shells.push_back(object);
  }
  return doc->handles[record.shell];
}

/// Puts what the record holds into a library object; valueFor gives each value in that form.
template <class ValueFor>
void fill(QPDFObjectHandle& target, HostDoc doc, const PackedObject& record, ValueFor&& valueFor) {
  const auto words = record.words();
  if (record.kind == PackedObject::Kind::dictionary) {
    // Each key takes two words: {12, 0x80000003} maps atom 12 to the packed object with index 3.
    for (std::size_t at = 0; at < words.size(); at += 2)
      target.replaceKey(keyOf(static_cast<HostAtom>(words[at])), valueFor(fromWord(doc, words[at + 1])));
    return;
  }
  for (const std::uint32_t word : words) target.appendItem(valueFor(fromWord(doc, word)));
}

}  // namespace

ObxObj newPacked(HostDoc doc, PackedObject::Kind kind, PackedObject::Form form) {
  const auto index = static_cast<std::uint32_t>(doc->packed.size());
  // The index must leave the top bit free for the mark. The fifth object has index 4 and the
  // handle word 0x80000004.
  if (index == kPackedBit) throw std::bad_alloc();
  doc->packed.emplace_back(kind, form);
  return {doc->number, index | kPackedBit};
}

std::uint32_t wordOf(HostDoc doc, ObxObj value) {
  // The document's number is left out, as fromWord puts it back; that is why a foreign value must
  // first be copied into this document.
  const HostDoc owner = docOf(value);
  return owner == nullptr ? 0 : owner == doc ? value.b : toHost(doc, belongingTo(doc, value)).b;
}

ObxObj fromWord(HostDoc doc, std::uint32_t word) { return word != 0 ? ObxObj{doc->number, word} : ObxObj{}; }

std::uint32_t unpack(ObxObj object) {
  if (const PackedObject& record = recordOf(object); record.unpacked) return record.shell;
  // Without recursion: chains may be as long as the document.
  std::vector<ObxObj> waiting{object};
  const auto valueFor = [&waiting](ObxObj value) {
    const PackedObject* const inner = packedOf(value);
    if (inner == nullptr) return peek(value);
    // The container gets the shell while it is still empty. Handles of the library share their
    // object, so what is filled in later shows there too.
    if (inner->form != PackedObject::Form::sealed) waiting.push_back(value);
    return withShell(value);
  };
  while (!waiting.empty()) {
    const ObxObj next = waiting.back();
    waiting.pop_back();
    PackedObject* const record = packedOf(next);
    if (record == nullptr) continue;
    fill(withShell(next), docOf(next), *record, valueFor);
    record->unpacked = true;
    // The library object holds the values now. One that was queued twice, by two containers, has
    // no words left to add again.
    record->assign({});
  }
  return recordOf(object).shell;
}

QPDFObjectHandle& shellOf(ObxObj object) {
  return recordOf(object).form == PackedObject::Form::sealed ? withShell(object) : peek(object);
}

void unpackShells(HostDoc doc) {
  // Unpacking may put further shells on the list, so it is read from its end until nothing is
  // left.
  while (!doc->shells.empty()) {
    const ObxObj next = doc->shells.back();
    doc->shells.pop_back();
    unpack(next);
  }
}

QPDFObjectHandle viewOf(ObxObj object) {
  const PackedObject* const record = packedOf(object);
  if (record == nullptr) return peek(object);
  const HostDoc doc = docOf(object);
  // Its values are unpacked on the way, and one of them may lead back to it.
  PackedObject copy(record->kind, record->form);
  copy.assign(record->words());
  // The view is a new direct object, so changes to it do not reach the record.
  QPDFObjectHandle view = emptyLike(copy);
  fill(view, doc, copy, [doc](ObxObj value) { return belongingTo(doc, value); });
  return view;
}

}  // namespace headless
