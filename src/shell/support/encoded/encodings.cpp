// From one encoding to another, always by way of Unicode, and to and from the host's texts and PDF objects.

#include <algorithm>
#include <optional>
#include <span>
#include <vector>

#include "host/doc_model.h"
#include "host/frame.h"
#include "host/object_read.h"
#include "host/support.h"
#include "host/tables.h"
#include "host/tools.h"
#include "host/viewer_ui.h"
#include "shell/support/encoded/contents.h"
#include "shell/support/host_text.h"
#include "shell/support/memory.h"
#include "shell/support/stream_bytes.h"

using namespace estr;

namespace {

using Units = std::vector<std::uint16_t>;

constexpr std::uint16_t kBullet = 0x2022, kEuro = 0x20AC;
constexpr std::uint16_t kMisreadEuro = 0xFF9B;

// Without these tools EStrSetEncoding cannot convert and leaves a text that is not empty in its
// bytes.
bool HaveTools() { return hostOffers<ToolTable>(0x50010); }
bool HaveScripts() { return hostOffers<ScriptTable>(0x70000); }

/// The handle of an encoding is the atom of its name.
HostEncoding Named(const char* name) {
  // One name gives one atom, so handles made here can be compared with ==.
  return reinterpret_cast<HostEncoding>(std::uintptr_t{HostAtomFromString(name)});
}
HostEncoding PdfDoc() { return Named("PDFDocEncoding"); }

std::int32_t Count(const auto& sequence) { return static_cast<std::int32_t>(sequence.size()); }

Units UnitsOf(EStr e) {
  const std::u16string characters = Characters(e);
  return {characters.begin(), characters.end()};
}

Units Decode(std::string_view bytes, HostEncoding encoding) {
  std::int32_t count = 0;
  // The first call has no buffer and only measures; the second fills a buffer of exactly that
  // size.
  HostEncodingConvert(bytes.data(), Count(bytes), encoding, nullptr, 0, &count);
  Units units(static_cast<std::size_t>(count));
  if (count > 0 && HostEncodingConvert(bytes.data(), Count(bytes), encoding, units.data(), count, &count) !=
                       kHostConverted)
    hostRaise(kHostErrorNoMemory);
  return units;
}

struct Encoded {
  std::string bytes;
  // True when at least one character could not be expressed in the encoding; it does not say
  // which.
  bool loss;
};

Encoded Encode(std::span<const std::uint16_t> units, HostEncoding encoding) {
  std::int32_t size = 0;
  HostBool loss = 0;
  // Measures first, as Decode does. The loss that counts is the one reported by the second call.
  HostEncodingConvertEx(units.data(), Count(units), encoding, nullptr, 0, &size, &loss);
  std::string bytes(static_cast<std::size_t>(size), '\0');
  if (HostEncodingConvertEx(units.data(), Count(units), encoding, bytes.data(), size, &size, &loss) !=
      kHostConverted)
    hostRaise(kHostErrorNoMemory);
  return {std::move(bytes), loss != 0};
}

/// The host only tells that something was lost. Halving finds where, and costs a text that fits one trial.
void ReplaceUnrepresentable(std::span<std::uint16_t> units, HostEncoding encoding) {
  // The units are changed in place. One bad unit among 8 costs 7 trials: the whole, then two
  // halves at each of the sizes 4, 2 and 1.
  if (units.empty() || !Encode(units, encoding).loss) return;
  // Splitting has to end here: half of one unit is none, and the other half would be the same unit
  // again, without end.
  if (units.size() == 1) {
    units[0] = kBullet;
    return;
  }
  ReplaceUnrepresentable(units.first(units.size() / 2), encoding);
  ReplaceUnrepresentable(units.subspan(units.size() / 2), encoding);
}

/// The characters of a Unicode string, with bullets for those that the encoding lacks.
Encoded EncodeWithBullets(EStr e, HostEncoding encoding) {
  Units units = UnitsOf(e);
  // Must run before the bullets are set, or the unit could already have been replaced by one.
  // Other encodings keep it as it is.
  if (encoding == PdfDoc()) std::replace(units.begin(), units.end(), kMisreadEuro, kEuro);
  ReplaceUnrepresentable(units, encoding);
  // After the replacement, loss can remain only if the encoding lacks the bullet as well.
  return Encode(units, encoding);
}

void ToUnicode(EStr e, ESEncoding form = kESEUnicode) {
  if (!IsWide(e->encoding)) {
    // 8-bit text is really decoded. Text in another wide form already has the right units and is
    // only relabelled below.
    const Units units = Decode(Contents(e), ConvertEncodingToPtfm(e->encoding));
    SetCharacters(e, std::u16string(units.begin(), units.end()), form);
  } else if (e->encoding == form) {
    return;
  }
  EStrCollapseCountryAndLanguageEscapes(EStrThisIsTheEncoding(e, form));
}

void ToPdfDocIfWhole(EStr e) {
  ToUnicode(e);
  // Encoded without bullets, because a lossy result is thrown away and the string then stays
  // Unicode.
  const Encoded narrow = Encode(UnitsOf(e), PdfDoc());
  // Two letters of that encoding have the bytes of the mark; a text that begins with them would be misread.
  if (!narrow.loss && !narrow.bytes.starts_with(kMark)) SetContents(e, narrow.bytes, kESEPdfDoc);
}

// Works on a copy, so asking for the best encoding does not convert the string.
Units UnicodeOf(EStr e) { return UnitsOf(OwnedEStr(EStrCopySetEncodingImpl(e, kESEUnicode)).get()); }

void SetPdfText(EStr e, std::string_view bytes) {
  EStrSetBytesWithSize(e, bytes.data(), kESEAutomatic, Count(bytes));
}

}  // namespace

HostEncoding ConvertEncodingToPtfm(ESEncoding encoding) {
  if (encoding == kESEHost || encoding == kESEHostToo) return HostEncodingGetHost();
  // Everything else, Unicode included, answers PDFDocEncoding, so wide strings must be told apart
  // with IsWide beforehand.
  return encoding == kESEShiftJIS ? Named("Shift-JIS") : PdfDoc();
}

ESEncoding ConvertPtfmToEncoding(HostEncoding handle) {
  // Null stands for PDFDocEncoding, which is also how EStrGetBestEncoding reports it.
  if (handle == nullptr || handle == PdfDoc()) return kESEPdfDoc;
  return handle == ConvertEncodingToPtfm(kESEShiftJIS) ? kESEShiftJIS : kESEHost;
}

std::int32_t ESEToFontType(ESEncoding encoding) {
  // Not reversible for each value: encoding 1 gives type 1, which FontTypeToESE turns into 5,
  // while 6 gives 15 and comes back as 6. Numbers outside the table give 0.
  static constexpr std::int32_t kTypes[] = {0, 1, 0, 0, 2, 1, 15, 10, 11, 14, 8, 9, 3, 4, 5, 12, 13};
  return encoding >= 0 && encoding < std::ssize(kTypes) ? kTypes[encoding] : 0;
}

ESEncoding FontTypeToESE(std::int32_t type) {
  // Types 6 and 14 both give 9, and ESEToFontType leads from there to 14 only.
  static constexpr std::int32_t kEncodings[] = {2, 5, 4, 12, 13, 14, 9, 6, 10, 11, 7, 8, 15, 16, 9, 6};
  return type >= 0 && type < std::ssize(kEncodings) ? ESEncoding(kEncodings[type]) : kESEHost;
}

std::uint16_t EStrCharAt(EStr e, std::int32_t index) {
  if (index < 0 || index >= EStrGetCharLen(e)) return 0;
  // Read as unsigned, since a negative char would spoil both the shift and the comparison with
  // 0x80.
  const auto* const bytes = reinterpret_cast<const unsigned char*>(e->bytes);
  // The first 2 bytes are the mark, and the high byte of a unit comes first: index 1 is made of
  // bytes 4 and 5.
  if (IsWide(e->encoding))
    return static_cast<std::uint16_t>(bytes[2 + 2 * index] << 8 | bytes[3 + 2 * index]);
  if (bytes[index] < 0x80) return bytes[index];
  const Units units = Decode({e->bytes + index, 1}, PdfDoc());
  return units.empty() ? 0 : units[0];
}

char* ESHost2UCS(EStr e, HostEncoding encoding, std::int32_t* outLength, HostBool* loss) {
  constexpr std::uint16_t kUnknown = 0xFFFD;
  const Units units = Decode(Contents(e), encoding);
  const OwnedEStr marked(EStrNewImpl(nullptr, kESEUnicode));
  SetCharacters(marked.get(), std::u16string(units.begin(), units.end()), kESEUnicode);
  if (outLength != nullptr) *outLength = marked->length;
  // Bytes that the encoding does not know are recognised by the replacement character U+FFFD in
  // the decoded text.
  if (loss != nullptr) *loss = std::count(units.begin(), units.end(), kUnknown) != 0;
  // Takes the buffer out of the holder, which would otherwise free it on return. It is the
  // caller's from here on.
  return std::exchange(marked->bytes, nullptr);
}

void EStrSetEncoding(EStr e, ESEncoding target) {
  if (e->encoding == target) return;
  // An empty string or one in PDFDocEncoding has nothing to decide, so automatic settles on
  // PDFDocEncoding at once.
  if (target == kESEAutomatic && (EStrIsNull(e) || e->encoding == kESEPdfDoc))
    return EStrSetEncoding(e, kESEPdfDoc);
  if (target == kESEBest) {
    // Best is resolved to a real encoding first. If that is the one the string has, the second
    // call returns immediately.
    return EStrSetEncoding(e, EStrGetBestESEEncoding(e));
  }
  // No characters need converting, so this works even without the host's tools.
  if (EStrIsNull(e)) return SetCharacters(e, {}, target);
  if (!HaveTools()) {
    // The only change made without tools is a new label on 8-bit text. Callers that depend on the
    // conversion must look at e->encoding afterwards.
    if (target == kESEAutomatic && !IsWide(e->encoding)) EStrThisIsTheEncoding(e, kESEPdfDoc);
    return;
  }
  if (IsWide(target)) return ToUnicode(e, target);
  if (target == kESEAutomatic) return ToPdfDocIfWhole(e);
  ToUnicode(e);
  // The units must be Unicode at this point, hence the step before. Characters that the target
  // lacks end as bullets, so this direction can lose text.
  SetContents(e, EncodeWithBullets(e, ConvertEncodingToPtfm(target)).bytes, target);
}

void EStrSetEncodingWithPDScript(EStr e, std::int32_t script) {
  constexpr std::int32_t kUnicodeScript = 32, kNoScript = -1;
  EStrSetEncoding(e, kESEUnicode);
  // The last test catches a conversion that did not take place for want of tools; the bytes are
  // then not units.
  if (script == kUnicodeScript || script == kNoScript || e->encoding != kESEUnicode) return;
  const Encoded narrow = EncodeWithBullets(e, HostAppGetLanguageEncoding());
  if (!narrow.loss) SetContents(e, narrow.bytes, kESEHost);
}

ESEncoding EStrGetBestESEEncoding(EStr e) {
  // A string in any other encoding already has its answer, and its characters are not examined.
  if (e->encoding != kESEPdfDoc && e->encoding != kESEUnicode) return e->encoding;
  if (!HaveScripts()) return kESEHost;
  const Units units = UnicodeOf(e);
  // The size is passed in bytes, two for each unit.
  return ConvertPtfmToEncoding(HostEncodingGetBest(units.data(), 2 * Count(units)));
}

ESEncoding EStrGetBestEncodingWithPref(EStr e, ESEncoding preferred) {
  if (preferred == kESEBest) return EStrGetBestESEEncoding(e);
  if (!HaveScripts()) return kESEHost;
  const Units units = UnicodeOf(e);
  return ConvertPtfmToEncoding(
      HostScriptGetBestEncodingWithPref(units.data(), 2 * Count(units), ConvertEncodingToPtfm(preferred)));
}

HostEncoding EStrGetBestEncoding(EStr e) {
  // Unlike the two functions above, this converts the caller's string.
  EStrSetEncoding(e, kESEAutomatic);
  if (e->encoding == kESEPdfDoc) return nullptr;
  const Units units = UnitsOf(e);
  return HostEncodingGetBest(units.data(), 2 * Count(units));
}

bool IsUIMirrored() {
  static std::optional<bool> mirrored;
  if (mirrored) return *mirrored;
  // Returning here leaves the stored answer empty, so a call made too early is repeated later
  // instead of being remembered as false.
  if (!hostOffers<ToolTable>(0x80080001)) return false;
  HostTable& table = hostSlots<ViewerUITable>;
  if (table == nullptr) table = HostToolTableGet(HostAtomFromString(ViewerUITable::name), 0x60000);
  // Only an answer that the host really gave is kept, and it then holds until the program ends.
  return table != nullptr && mirrored.emplace(HostUIIsMirrored() != 0);
}

HostText QXTextFromEStr(EStr e) {
  if (e == nullptr || EStrIsNull(e)) return HostTextNew();
  HostText text = nullptr;
  // Host text needs its encoding named. PDF text covers both PDFDocEncoding and the wide forms;
  // anything else goes through a Unicode copy.
  if (e->encoding == kESEHost)
    text = HostTextFromEncoded(e->bytes, HostAppGetLanguageEncoding());
  else if (e->encoding == kESEPdfDoc || IsWide(e->encoding))
    text = HostTextFromPDText(e->bytes);
  else
    text = HostTextFromPDText(OwnedEStr(EStrCopySetEncodingImpl(e, kESEUnicode))->bytes);
  HostTextSetLanguageCode(text, e->language);
  HostTextSetCountryCode(text, e->country);
  return text;
}

EStr EStrNewFromQXText(HostText text) {
  std::int32_t length = 0;
  // The host's buffer is freed on every way out. A null text leads to a string made from null.
  const std::unique_ptr<char, void (*)(void*)> bytes(
      text != nullptr ? HostTextGetPDText(text, &length) : nullptr, QXIfNotNullFree);
  return EStrNewImpl(bytes.get(), kESEAutomatic);
}

EStr EStrNewFromObxObjImpl(ObxObj object) {
  OwnedEStr e(EStrNewImpl(nullptr, kESEPdfDoc));
  EStrSetBytesFromObxObj(e.get(), object);
  return e.release();
}

EStr EStrSetBytesFromObxObj(EStr e, ObxObj object) {
  switch (HostObjGetType(object)) {
    case kHostNull:
      SetPdfText(e, "");
      break;
    case kHostInteger: {
      const std::string digits = std::to_string(HostObjGetInteger(object));
      // An integer is written in the encoding that the string already has; the other kinds choose
      // an encoding of their own.
      SetCharacters(e, std::u16string(digits.begin(), digits.end()), e->encoding);
      break;
    }
    case kHostReal: {
      char digits[34] = "";
      HostFixedToCString(HostObjGetFixed(object), digits, 4);
      SetPdfText(e, digits);
      break;
    }
    case kHostBoolean:
      SetPdfText(e, HostObjGetBoolean(object) ? "true" : "false");
      break;
    case kHostName:
      SetContents(e, hostAtomText(HostObjGetName(object)), kESEPdfDoc);
      break;
    case kHostString:
      // A string object that yields no value gives an empty text.
      SetPdfText(e, hostString(object).value_or(""));
      break;
    case kHostDict:
      SetPdfText(e, "<<dict>>");
      break;
    case kHostArray:
      SetPdfText(e, "[array]");
      break;
    case kHostStreamObj:
      SetPdfText(e, decodedBytes(object));
      break;
    default:
      // Types not listed leave the text as it was.
      break;
  }
  return e;
}

void EStrObxDictPut(ObxObj dict, HostAtom key, EStr e) {
  if (e == nullptr || key == kHostNoAtom) return;
  const HostObjDoc document = hostIs(dict, kHostDict) ? HostObjGetDoc(dict) : nullptr;
  // A new string object needs a document, so a dict that is not a dictionary, or belongs to none,
  // raises before anything is put.
  if (document == nullptr) hostRaise(kHostErrorNoMemory);
  // The copy is stored as PDFDocEncoding when that holds the whole text, otherwise as Unicode; the
  // caller's string stays unchanged.
  const OwnedEStr text(EStrCopySetEncodingImpl(e, kESEAutomatic));
  HostDictPut(dict, key, HostObjNewString(document, 0, text->bytes, text->length));
}

EStr EStrObxDictGet(ObxObj dict, HostAtom key) {
  EStr found = nullptr;
  // An error raised inside ends here, and the answer is null, just as for a value that is not a
  // string.
  hostTry([&] {
    if (const ObxObj value = HostDictGet(dict, key); hostIs(value, kHostString))
      found = EStrNewFromObxObjImpl(value);
  });
  return found;
}
