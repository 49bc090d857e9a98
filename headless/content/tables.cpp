#include <algorithm>
#include <cmath>
#include <cstring>

#include "headless/content/access.h"
#include "headless/content/page_forms.h"

// What page content answers when it is read.

namespace headless {
namespace {

HostContent contentFromObj(ObxObj contents, ObxObj resources) {
  HostDoc doc = docOf(contents);
  if (doc == nullptr) doc = docOf(resources);
  if (doc == nullptr) return Ref<HostContentRec>(new HostContentRec).release();
  return readContent(doc, toLibrary(contents), toLibrary(resources)).release();
}

std::int32_t contentCount(HostContent content) {
  return static_cast<std::int32_t>(checked(content).elems.size());
}
HostElem contentElem(HostContent content, std::int32_t index) {
  return checked(content).elems[checkedIndex(index, content->elems.size())].get();
}

std::int32_t elemType(HostCounted object) { return checked(static_cast<Counted*>(object.object)).kind; }
void elemAcquire(HostCounted object) { hold(&checked(static_cast<Counted*>(object.object))); }
void elemRelease(HostCounted object) {
  if (object.object != nullptr) drop(static_cast<Counted*>(object.object));
}

// Boxes.

Box pathBox(const PathElem& path) {
  Box box;
  const Matrix m = fromRecord(path.matrix);
  visitPath(path.words, [&](std::int32_t op, const std::int32_t* p) {
    if (op == kHostRectangle) {
      const double x = fromFixed(p[0]), y = fromFixed(p[1]);
      box.add(m, x, y, x + fromFixed(p[2]), y + fromFixed(p[3]));
      return;
    }
    for (int i = 0; i + 1 < kHostPathWords[op]; i += 2)
      box.add(m.x(fromFixed(p[i]), fromFixed(p[i + 1])), m.y(fromFixed(p[i]), fromFixed(p[i + 1])));
  });
  if ((path.paint & kHostStroke) == 0 || !path.state || box.empty()) return box;
  const double half = fromFixed(path.state->values.lineWidth) / 2;
  const double x = half * std::hypot(m.a, m.c), y = half * std::hypot(m.b, m.d);
  return {box.left - x, box.bottom - y, box.right + x, box.top + y};
}

/// What the last character of a run leaves empty behind it, in ems. Some writers give all letters the width
/// of a Japanese sign and step back behind each: a letter ends where the next one begins.
double blankBeforeNext(const TextElem& text, std::size_t index) {
  constexpr double kAccent = 0.2;  // what begins before is drawn over the letter
  const Run& run = text.runs[index];
  if (!run.font->metrics().isEmWide() || index + 1 >= text.runs.size() ||
      run.font != text.runs[index + 1].font)
    return 0;
  const auto& layout = text.layout(index);
  const Matrix &m = layout.matrix, next = text.runs[index + 1].full();
  const double area = m.determinant(), h = next.h - m.h, v = next.v - m.v;
  if (m.a != next.a || m.b != next.b || m.c != next.c || m.d != next.d || area == 0) return 0;
  const double blank = layout.along.back() - (m.d * h - m.c * v) / area, off = (m.a * v - m.b * h) / area;
  return std::abs(off) < 0.01 && blank > 0 && blank < 1 - kAccent ? blank : 0;
}

HostQuad characterQuad(const TextElem& text, std::int32_t character) {
  const std::size_t index = text.runOf(character);
  const auto within = static_cast<std::size_t>(character - text.offset(index));
  const auto& layout = text.layout(index);
  // The glyphs of drawings that stand upside down hang from the line, each as far as it is drawn.
  const bool hangs = text.runs[index].font->metrics().isType3() && layout.matrix.determinant() < 0;
  const double blank = within < layout.blank.size()        ? layout.blank[within]
                       : within + 2 == layout.along.size() ? blankBeforeNext(text, index)
                                                           : 0;
  if (!layout.edges.empty() && !hangs && blank == 0) {
    const HostFixed start = layout.edges[within], end = layout.edges[within + 1];
    return {{start, layout.top}, {end, layout.top}, {start, layout.bottom}, {end, layout.bottom}};
  }
  const Run& run = text.runs[index];
  const FontMetrics& metrics = run.font->metrics();
  const Matrix& m = layout.matrix;
  const double from = layout.along[within], to = layout.along[within + 1] - blank;
  const auto point = [&](double x, double y) { return HostPoint{toFixed(m.x(x, y)), toFixed(m.y(x, y))}; };
  if (!metrics.vertical()) {
    const auto [bottom, top] =
        hangs ? metrics.heightOf(run.codes[within]) : std::pair(metrics.descent(), metrics.ascent());
    return {point(from, top), point(to, top), point(from, bottom), point(to, bottom)};
  }
  const auto [left, width] = metrics.acrossOf(std::string_view(run.codes).substr(
      layout.bytes[within], layout.bytes[within + 1] - layout.bytes[within]));
  return {point(left, from), point(left + width, from), point(left, to), point(left + width, to)};
}

Box textBox(const TextElem& text) {
  Box box;
  for (std::int32_t i = 0, count = text.offset(text.runs.size()); i < count; ++i) {
    const HostQuad quad = characterQuad(text, i);
    for (const HostPoint p : {quad.topLeft, quad.topRight, quad.bottomLeft, quad.bottomRight})
      box.add(fromFixed(p.h), fromFixed(p.v));
  }
  return box;
}

Box clipBox(HostClip clip) {
  Box box{-16384, -16384, 16384, 16384};
  for (; clip != nullptr; clip = clip->outer.get()) {
    for (const auto& element : clip->elems) {
      Box one;
      if (element->kind == kHostElemPath) one = pathBox(static_cast<const PathElem&>(*element));
      if (element->kind == kHostElemText) one = textBox(static_cast<const TextElem&>(*element));
      if (one.empty()) continue;
      box = {std::max(box.left, one.left), std::max(box.bottom, one.bottom), std::min(box.right, one.right),
             std::min(box.top, one.top)};
    }
  }
  return box;
}

void elemBox(HostElem element, HostRect* out) { *out = boxOf(checked(element)).record(); }

// States.

void elemState(HostElem element, HostGState* out, std::int32_t size) {
  checkSize(size, sizeof *out);
  if (!checked(element).state) raise(kErrorArgument, "the element has no graphics state");
  *out = element->state->values;
}

void elemMatrix(HostElem element, HostMatrix* out) {
  *out = checked(element).kind == kHostElemPath ? pathOf(element).matrix : toRecord(objectOf(element).matrix);
}

HostClip elemClip(HostElem element) { return checked(element).clip.get(); }

// Text.

std::int32_t textTotal(HostElem text) { return textOf(text).offset(textOf(text).runs.size()); }
std::int32_t textRuns(HostElem text) { return static_cast<std::int32_t>(textOf(text).runs.size()); }
std::int32_t textRunForChar(HostElem text, std::int32_t character) {
  if (character < 0) raise(kErrorArgument, "no such character");
  return static_cast<std::int32_t>(textOf(text).runOf(character));
}
std::int32_t textOffset(HostElem text, std::int32_t run) {
  runOf(text, run);
  return textOf(text).offset(static_cast<std::size_t>(run));
}
std::int32_t textRunChars(HostElem text, std::int32_t run) { return runOf(text, run).characters; }

void textState(HostElem text, std::int32_t by, std::int32_t index, HostGState* out, std::int32_t size) {
  checkSize(size, sizeof *out);
  const Run& run = runBy(text, by, index);
  *out = run.state->values;
  out->own[4] = run.line;
  out->own[5] = run.order;
  out->own[9] = run.narrowing;
  std::memcpy(&out->own[6], run.fine.data(), sizeof run.fine);
  std::memcpy(&out->own[10], run.beyond.data(), sizeof run.beyond);
}
void textTextState(HostElem text, std::int32_t by, std::int32_t index, HostTextState* out,
                   std::int32_t size) {
  checkSize(size, sizeof *out);
  *out = runBy(text, by, index).text;
}
HostFont textFont(HostElem text, std::int32_t by, std::int32_t index) { return runBy(text, by, index).font; }
void textMatrix(HostElem text, std::int32_t by, std::int32_t index, HostMatrix* out) {
  *out = runBy(text, by, index).matrix;
}
void textSecondMatrix(HostElem text, std::int32_t by, std::int32_t index, HostMatrix* out) {
  const Run& run = runBy(text, by, index);
  *out = run.second ? *run.second : kIdentity;
}

void textAdvance(HostElem text, std::int32_t by, std::int32_t index, HostPoint* out) {
  const bool character = by == kHostByChar || by == kHostByCharOnPage;
  const Run& run = runBy(text, character ? kHostByChar : kHostByRun, index);
  const auto number = static_cast<std::size_t>(&run - textOf(text).runs.data());
  const auto& along = textOf(text).layout(number).along;
  double advance = along.back();
  if (character) {
    const auto within = static_cast<std::size_t>(index - textOf(text).offset(number));
    advance = along[within + 1] - along[within];
  }
  const bool vertical = run.font->metrics().vertical();
  const double x = vertical ? 0 : advance, y = vertical ? advance : 0;
  if (by != kHostByRunOnPage && by != kHostByCharOnPage) {
    *out = {toFixed(x), toFixed(y)};
    return;
  }
  const Matrix& m = textOf(text).layout(number).matrix;
  *out = {toFixed(m.a * x + m.c * y), toFixed(m.b * x + m.d * y)};
}

std::int32_t textCodes(HostElem text, std::int32_t by, std::int32_t index, char* buffer) {
  const std::string& codes = runBy(text, by, index).codes;
  if (buffer != nullptr) std::copy(codes.begin(), codes.end(), buffer);
  return static_cast<std::int32_t>(codes.size());
}

void textCharBox(HostElem text, std::int32_t by, std::int32_t character, HostQuad* out) {
  if (by != kHostByChar || !textOf(text).has(character)) raise(kErrorArgument, "no such character");
  *out = characterQuad(textOf(text), character);
}

std::int32_t textBytes(HostElem text, std::int32_t by, std::int32_t index) {
  if (by == kHostByRun) return static_cast<std::int32_t>(runOf(text, index).codes.size());
  const Run& run = runBy(text, by, index);
  const auto number = static_cast<std::size_t>(&run - textOf(text).runs.data());
  const auto within = static_cast<std::size_t>(index - textOf(text).offset(number));
  // The first one tells how long a font's codes are; editors ask for it after every change of the run.
  if (within == 0) return static_cast<std::int32_t>(run.font->metrics().next(run.codes).length);
  const auto& bytes = textOf(text).layout(number).bytes;
  return static_cast<std::int32_t>(bytes[within + 1] - bytes[within]);
}

// Paths, images, forms, clips.

std::int32_t pathData(HostElem path, std::int32_t* buffer, std::int32_t bytes) {
  const auto& words = pathOf(path).words;
  if (buffer != nullptr && bytes > 0)
    std::copy_n(words.begin(), std::min(words.size(), static_cast<std::size_t>(bytes) / 4), buffer);
  return static_cast<std::int32_t>(words.size() * 4);
}
std::uint32_t pathPaint(HostElem path) { return pathOf(path).paint; }

void imageAttrs(HostElem element, HostImageAttrs* out, std::int32_t size) {
  checkSize(size, sizeof *out);
  const ObjectElem& image = objectOf(element);
  QPDFObjectHandle object = image.object, dict = image.isInline ? object : object.getDict();
  const auto entry = [&](const char* full, const char* brief) {
    auto value = dict.getKey(full);
    return value.isNull() && image.isInline ? dict.getKey(brief) : value;
  };
  const auto integer = [](QPDFObjectHandle value) {
    return value.isNumber() ? static_cast<std::int32_t>(std::clamp(value.getNumericValue(), -1.0, 2e9)) : 0;
  };
  *out = {};
  out->width = integer(entry("/Width", "/W"));
  out->height = integer(entry("/Height", "/H"));
  auto isMask = entry("/ImageMask", "/IM"), mask = dict.getKey("/Mask");
  out->flags = (image.isInline ? 0u : kHostImageIsXObject) |
               (isMask.isBool() && isMask.getBoolValue() ? kHostImageIsMask : 0u) |
               (mask.isStream() || dict.getKey("/SMask").isStream() ? kHostImageHasMask : 0u) |
               (mask.isArray() ? kHostImageHasColorKey : 0u);
}
void imageObject(HostElem image, ObxObj* out) {
  *out = objectOf(image).isInline ? ObxObj{} : toHost(image->doc, objectOf(image).object);
}
void formObject(HostElem form, ObxObj* out) { *out = toHost(form->doc, objectOf(form).object); }

std::int32_t clipCount(HostClip clip) {
  return checked(clip).before + static_cast<std::int32_t>(clip->elems.size());
}
HostElem clipElem(HostClip clip, std::int32_t index) {
  checkedIndex(index, static_cast<std::size_t>(clipCount(clip)));
  while (index < clip->before) clip = clip->outer.get();
  return clip->elems[static_cast<std::size_t>(index - clip->before)].get();
}

HostBool clipEnum(HostClip clip, HostElemEnumProc visit, void* data) {
  std::vector<Ref<HostElemRec>> open;  // the next one is the last
  for (HostClip at = &checked(clip); at != nullptr; at = at->outer.get())
    open.insert(open.end(), at->elems.rbegin(), at->elems.rend());
  while (!open.empty()) {
    const Ref<HostElemRec> element = std::move(open.back());
    open.pop_back();
    if (element->kind == kHostElemContainer) {
      const auto& content = containerOf(element.get()).content;
      if (content) open.insert(open.end(), content->elems.rbegin(), content->elems.rend());
    } else if (!visit(element.get(), data)) {
      return 0;
    }
  }
  return 1;
}

// Colours and states.

void spaceObject(HostColorSpace space, ObxObj* out) {
  if (space == nullptr) raise(kErrorArgument, "no colour space");
  *out = toHost(space->doc, space->object);
}

QPDFObjectHandle entryOf(HostExtGState state, const char* key) {
  if (state == nullptr) return QPDFObjectHandle::newNull();
  const auto found = state->entries.find(key);
  return found != state->entries.end() ? found->second : QPDFObjectHandle::newNull();
}
HostAtom blendMode(HostExtGState state) {
  auto mode = entryOf(state, "/BM");
  if (mode.isArray() && mode.getArrayNItems() > 0) mode = mode.getArrayItem(0);
  return atom(mode.isName() ? mode.getName().substr(1) : "Normal");
}
HostBool hasSoftMask(HostExtGState state) { return entryOf(state, "/SMask").isDictionary(); }
HostBool never(HostExtGState) { return 0; }
HostFixed opacity(HostExtGState state, const char* key) {
  auto value = entryOf(state, key);
  return value.isNumber() ? toFixed(std::clamp(value.getNumericValue(), 0.0, 1.0)) : kHostFixedOne;
}
HostFixed fillOpacity(HostExtGState state) { return opacity(state, "/ca"); }
HostFixed strokeOpacity(HostExtGState state) { return opacity(state, "/CA"); }

// Containers.

HostAtom containerTag(HostElem container) {
  const std::string& tag = containerOf(container).tag;
  return tag.empty() ? kHostNoAtom : atom(tag);
}
HostBool containerDict(HostElem element, ObxObj* out, HostBool* isInline) {
  ContainerElem& container = containerOf(element);
  const bool has = container.properties.a != 0;
  if (out != nullptr) *out = container.properties;
  if (isInline != nullptr) *isInline = has && container.isInline;
  return has;
}
HostContent containerContent(HostElem container) { return containerOf(container).content.get(); }

const TablePart<ContentReadTable> part(0x80001, [](auto& table) {
  table.provide(HostContentFromObj, guarded<contentFromObj>)
      .provide(HostContentGetNumElems, guarded<contentCount>)
      .provide(HostContentGetElem, guarded<contentElem>)
      .provide(HostElemGetBBox, guarded<elemBox>)
      .provide(HostElemGetGState, guarded<elemState>)
      .provide(HostElemGetMatrix, guarded<elemMatrix>)
      .provide(HostElemGetClip, guarded<elemClip>)
      .provide(HostElemGetType, guarded<elemType>)
      .provide(HostElemAcquire, guarded<elemAcquire>)
      .provide(HostElemRelease, guarded<elemRelease>)
      .provide(HostTextElemCountChars, guarded<textTotal>)
      .provide(HostTextElemGetTotalChars, guarded<textTotal>)
      .provide(HostTextElemGetNumRuns, guarded<textRuns>)
      .provide(HostTextElemGetRunForChar, guarded<textRunForChar>)
      .provide(HostTextElemGetCharOffset, guarded<textOffset>)
      .provide(HostTextElemGetRunNumChars, guarded<textRunChars>)
      .provide(HostTextElemGetGState, guarded<textState>)
      .provide(HostTextElemGetTextState, guarded<textTextState>)
      .provide(HostTextElemGetFont, guarded<textFont>)
      .provide(HostTextElemGetMatrix, guarded<textMatrix>)
      .provide(HostTextElemGetTextMatrix, guarded<textSecondMatrix>)
      .provide(HostTextElemGetWritingMode, guarded<textAdvance>)
      .provide(HostTextElemGetText, guarded<textCodes>)
      .provide(HostTextElemGetBBox, guarded<textCharBox>)
      .provide(HostTextElemGetNumChars, guarded<textBytes>)
      .provide(HostPathElemGetData, guarded<pathData>)
      .provide(HostPathElemGetPaintOp, guarded<pathPaint>)
      .provide(HostImageElemGetAttrs, guarded<imageAttrs>)
      .provide(HostImageElemGetObj, guarded<imageObject>)
      .provide(HostClipGetNumElems, guarded<clipCount>)
      .provide(HostClipGetElem, guarded<clipElem>)
      .provide(HostFormElemGetObj, guarded<formObject>)
      .provide(HostClipFlattenedEnumElems, guarded<clipEnum>)
      .provide(HostColorSpaceGetName, guarded<spaceObject>)
      .provide(HostExtGStateGetBlendMode, guarded<blendMode>)
      .provide(HostExtGStateHasSoftMask, guarded<hasSoftMask>)
      .provide(HostContentReadOp98, guarded<never>)
      .provide(HostExtGStateGetFillOpacity, guarded<fillOpacity>)
      .provide(HostExtGStateGetStrokeOpacity, guarded<strokeOpacity>)
      .provide(HostContainerGetTag, guarded<containerTag>)
      .provide(HostContainerGetDict, guarded<containerDict>)
      .provide(HostContainerGetContent, guarded<containerContent>);
});

}  // namespace

Box boxOf(const HostElemRec& element) {
  Box box;
  switch (element.kind) {
    case kHostElemText:
      return textBox(static_cast<const TextElem&>(element));
    case kHostElemPath:
      return pathBox(static_cast<const PathElem&>(element));
    case kHostElemImage:
      box.add(static_cast<const ObjectElem&>(element).matrix, 0, 0, 1, 1);
      return box;
    case kHostElemShading:
      return clipBox(element.clip.get());
    case kHostElemForm:
      return placeOf(static_cast<const ObjectElem&>(element).object,
                     static_cast<const ObjectElem&>(element).matrix);
    default:
      return box;
  }
}

}  // namespace headless
