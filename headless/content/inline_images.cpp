#include "headless/content/inline_images.h"

#include <algorithm>
#include <cmath>

namespace headless {
namespace {

[[noreturn]] void fail(const char* reason) { raise(kErrorDamaged, reason); }

}  // namespace

Ref<ObjectElem> readInlineImage(HostDoc doc, ContentLexer& lexer, QPDFObjectHandle colorSpaces) {
  const std::size_t begin = lexer.position();
  if (!lexer.next() || lexer.op() != "ID") fail("an inline image has no data");
  const std::string_view data = lexer.data();
  auto dict = QPDFObjectHandle::parse(
      doc->pdf.get(), "<<" + std::string(data.substr(begin, lexer.start() - begin)) + ">>", "image");
  if (!dict.isDictionary()) fail("the dictionary of an inline image cannot be read");
  const auto entry = [&](const char* full, const char* brief) {
    auto value = dict.getKey(brief);
    return value.isNull() ? dict.getKey(full) : value;
  };
  auto filter = entry("/Filter", "/F");
  if (filter.isArray() && filter.getArrayNItems() == 0) filter = QPDFObjectHandle::newNull();
  // A name belongs to the resources; the element keeps what it stands for.
  for (const char* key : {"/CS", "/ColorSpace"})
    if (auto name = dict.getKey(key); name.isName() && colorSpaces.isDictionary())
      if (auto object = colorSpaces.getKey(name.getName()); !object.isNull()) dict.replaceKey(key, object);
  auto space = entry("/ColorSpace", "/CS");
  // Readers differ on whether the short or the long form of a key holds, and so on the length of the data.
  const auto twice = [&](const char* full, const char* brief) {
    return dict.hasKey(full) && dict.hasKey(brief);
  };
  const bool measurable = filter.isNull() && !twice("/Filter", "/F") && !twice("/Width", "/W") &&
                          !twice("/Height", "/H") && !twice("/BitsPerComponent", "/BPC") &&
                          !twice("/ColorSpace", "/CS") && !twice("/ImageMask", "/IM");
  std::size_t from = std::min(data.size(), lexer.position() + 1), to = from;
  const auto integer = [](QPDFObjectHandle value) {
    return value.isInteger() ? static_cast<double>(value.getIntValue()) : 0.0;
  };
  const double width = integer(entry("/Width", "/W")), height = integer(entry("/Height", "/H"));
  if (measurable) {
    auto mask = entry("/ImageMask", "/IM");
    const bool isMask = mask.isBool() && mask.getBoolValue();
    const HostColorSpace rec = isMask || space.isNull() ? nullptr : DocContent::of(doc).space(space);
    const double bits = isMask ? 1 : std::max(1.0, integer(entry("/BitsPerComponent", "/BPC")));
    const bool indexed = rec != nullptr && (rec->family == "Indexed" || rec->family == "I");
    const double size =
        std::ceil(width * bits * (rec == nullptr || indexed ? 1 : rec->components) / 8) * height;
    if (width < 0 || height < 0 || size > static_cast<double>(data.size() - from))
      fail("the data of an inline image break off");
    to = from + static_cast<std::size_t>(size);
  }
  std::size_t end = findImageEnd(data, to);
  if (end == std::string_view::npos) fail("an inline image has no end");
  if (!measurable) to = end;
  Ref<ObjectElem> element(new ObjectElem(kHostElemImage));
  element->object = dict;
  element->data = data.substr(from, to - from);
  element->isInline = true;
  lexer.moveTo(end + 2);
  return element;
}

}  // namespace headless
