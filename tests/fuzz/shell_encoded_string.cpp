/*
 * Runs six edits in a row on one encoded string and aborts once the string is no longer closed by
 * two zero bytes within its capacity. Bytes of the input pick each edit and its number; the second
 * string serves as search text, replacement, separator or addition. A host error raised by an edit
 * ends that step and not the run, so the next one starts from whatever the failed one left.
 */
#include <cstdlib>
#include <string>

#include "host/frame.h"
#include "shell/support/encoded/encoded_string_ops.h"
#include "small_host.h"

namespace {

OwnedEStr made(const std::string& bytes) {
  OwnedEStr e(EStrNewImpl(nullptr, kESEPdfDoc));
  EStrSetBytesWithSize(e.get(), bytes.data(), kESEAutomatic, static_cast<std::int32_t>(bytes.size()));
  return e;
}

void apply(int operation, EStr e, EStr other, std::int8_t number) {
  switch (operation % 14) {
    case 0:
      // The mask drops the sign, so the remainder lies between 0 and 18: -1 gives 127 and then 13.
      return EStrSetEncoding(e, ESEncoding((number & 0x7F) % 19));
    case 1:
      return EStrReplace(e, other, made("\xFE\xFF").get());
    case 2:
      return EStrReplaceByIndex(e, other, number, 3);
    case 3:
      return EStrPrepend(e, other->bytes);
    case 4:
      return EStrCat(e, other->bytes);
    case 5:
      return EStrInsertChar(e, 0xFEFF, number);
    case 6:
      return EStrTrunc(e, number);
    case 7:
      return number < 0 ? EStrStrip(e) : EStrStripAll(e);
    case 8:
      return static_cast<void>(EStrSnarf(e, other, number < 0 ? nullptr : other, number, e));
    case 9:
      return static_cast<void>(EStrICmp(e, other) + EStrCharAt(e, number) + EStrHash(EStrFlipBytes(e)));
    case 10:
      return EStrReplaceDigits(e, 0x660);
    case 11:
      return e->length < 2000 ? EStrIffyCharsToCharEntities(e) : void();
    case 12:
      return EStrSetSize(e, number, number % 2 == 0);
    default: {
      // The pieces and the array that lists them are released apart, the pieces first, as the
      // array is needed to reach them.
      ArrayRec* const pieces = number < 0 ? EStrSplitKeep(e, other) : EStrSplitNum(e, other, number);
      for (std::int16_t i = 0; i < ArrayGetCount(pieces); ++i)
        EStrDelete(static_cast<EStr>(ArrayGetItem(pieces, i)));
      ArrayDelete(pieces);
    }
  }
}

}  // namespace

// Six operations with a number each, then two strings, a line each. The string stays ended within its buffer.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  constexpr std::size_t kProgram = 12;
  if (size < kProgram) return 0;
  installSmallHost();
  const std::string input(data + kProgram, data + size);
  // Without a line break both strings are the whole input, since npos + 1 wraps to 0.
  const OwnedEStr e = made(input.substr(0, input.find('\n'))),
                  other = made(input.substr(input.find('\n') + 1));
  for (std::size_t at = 0; at < kProgram; at += 2) {
    hostTry([&] { apply(data[at], e.get(), other.get(), static_cast<std::int8_t>(data[at + 1])); });
    // The end takes two bytes, as a string of 16-bit units needs: a length of 10 asks for a
    // capacity of 12 or more.
    if (e->length + 2 > e->capacity || e->bytes[e->length] != 0 || e->bytes[e->length + 1] != 0) std::abort();
  }
  return 0;
}
