/*
 * Holds what page content is built from: matrices, runs of text with their layout, and the records
 * of fonts, colours and graphics states that a document's contents share. DocContent is made for a
 * document at first use and gives one record for equal keys, so callers can keep and compare
 * pointers. Laying out a run asks its font for metrics; the font registers with DocContent the
 * objects it was measured by. The document's measureEdits counter ties these together: a layout or
 * a font that remembers another count looks again. Effort budgets bound what a page and the whole
 * document may cost.
 */
#include "headless/content/content.h"

#include <algorithm>
#include <cmath>

#include "headless/document/opened_file.h"
#include "headless/document/shared_values.h"
#include "headless/document/stream_store.h"

namespace headless {

Counted::~Counted() = default;

// Deletes an object with its last reference. Objects that its destructor drops are queued rather
// than deleted inside it, so a long chain of nested objects does not use up the stack. The queue
// is shared without a lock, so drops must come from one thread.
void drop(Counted* object) {
  if (--object->references > 0) return;
  // What the object held is dropped by its destructor and waits here for its turn.
  static std::vector<Counted*> waiting;
  static bool busy = false;
  waiting.push_back(object);
  if (busy) return;
  busy = true;
  while (!waiting.empty()) {
    // Taken off the list before the delete, because the destructor may add to the list.
    Counted* next = waiting.back();
    waiting.pop_back();
    delete next;
  }
  busy = false;
}

// The left matrix is applied first. Doubling and then moving by 10 gives h = 10; moving first and
// then doubling gives h = 20.
Matrix operator*(const Matrix& m, const Matrix& n) {
  return {m.a * n.a + m.b * n.c, m.a * n.b + m.b * n.d,       m.c * n.a + m.d * n.c,
          m.c * n.b + m.d * n.d, m.h * n.a + m.v * n.c + n.h, m.h * n.b + m.v * n.d + n.v};
}

// The determinant must not be zero. For {2, 0, 0, 4, 10, 20} it is 8 and the result is {0.5, 0, 0,
// 0.25, -5, -5}.
Matrix inverse(const Matrix& m) {
  const double det = m.determinant();
  return {m.d / det,
          -m.b / det,
          -m.c / det,
          m.a / det,
          (m.c * m.v - m.d * m.h) / det,
          (m.b * m.h - m.a * m.v) / det};
}

std::shared_ptr<const Placement> placedBy(const Matrix& own, std::shared_ptr<const Placement> outer) {
  constexpr int kDeepest = 8;
  const Matrix full = outer != nullptr ? own * outer->full : own;
  // Null stands for no placement, also when own and outer cancel each other out.
  if (full.isIdentity()) return nullptr;
  // Whether ten decimals give the number back to within 1e-14 of its size: 0.25 passes, 1/3 does
  // not.
  const auto isWritable = [](double value) {
    return std::abs(value) < 99999 &&
           std::abs(std::nearbyint(value * 1e10) / 1e10 - value) <= std::abs(value) * 1e-14;
  };
  // The mean scale of both directions: 2 across and 8 up give sqrt(16) = 4.
  const double scale = std::sqrt(std::abs(full.determinant()));
  Placement made{std::move(outer), own, full};
  if (made.outer != nullptr) made.depth = made.outer->depth + 1;
  made.usable = scale > 1e-3 && scale < 100 && (made.outer == nullptr || made.outer->usable);
  for (const double value : {own.a, own.b, own.c, own.d, own.h, own.v})
    made.usable = made.usable && isWritable(value);
  // A placement that cannot be used, or is nested deeper than 8, lets go of its outer one and so
  // ends the chain. It keeps the full matrix, from which inner ones are still worked out, but
  // those become unusable too.
  if (!made.usable || made.depth > kDeepest) {
    made.usable = false;
    made.outer = nullptr;
    made.depth = 1;
  }
  return std::make_shared<const Placement>(std::move(made));
}

HostMatrix toRecord(const Matrix& m) {
  return {toFixed(m.a), toFixed(m.b), toFixed(m.c), toFixed(m.d), toFixed(m.h), toFixed(m.v)};
}

Matrix fromRecord(const HostMatrix& m) {
  return {fromFixed(m.a), fromFixed(m.b), fromFixed(m.c), fromFixed(m.d), fromFixed(m.h), fromFixed(m.v)};
}

// Anything but an array of six gives the identity, and an entry that is no number keeps the
// identity's value in its place.
Matrix matrixOf(QPDFObjectHandle array) {
  double v[6] = {1, 0, 0, 1, 0, 0};
  if (array.isArray() && array.getArrayNItems() == 6)
    for (int i = 0; i < 6; ++i)
      if (array.getArrayItem(i).isNumber()) v[i] = array.getArrayItem(i).getNumericValue();
  return {v[0], v[1], v[2], v[3], v[4], v[5]};
}

void Box::add(const Matrix& m, double x1, double y1, double x2, double y2) {
  // All four corners count, because under a turn or a slant the extremes may lie at any of them.
  for (const double x : {x1, x2})
    for (const double y : {y1, y2}) add(m.x(x, y), m.y(x, y));
}

HostRect Box::record() const {
  return empty() ? HostRect{} : HostRect{toFixed(left), toFixed(top), toFixed(right), toFixed(bottom)};
}

// Text.

Run::Run(const Run& o)
    : codes(o.codes),
      font(o.font),
      state(o.state),
      text(o.text),
      matrix(o.matrix),
      fine(o.fine),
      beyond(o.beyond),
      second(o.second ? std::make_unique<HostMatrix>(*o.second) : nullptr),
      characters(o.characters),
      line(o.line),
      order(o.order),
      narrowing(o.narrowing) {}

// Splits a matrix into three parts that exactMatrix adds up again: whole units of the position
// beyond 32000, the fixed-point record, and in fine what the record loses, in steps of 2^-32. A
// position of 40000.5 becomes 8000 in beyond and 32000.5 in the record.
void Run::setMatrix(const Matrix& given) {
  const auto excess = [](double place) {
    constexpr double kNear = 32000;  // leaves callers room to move it
    // The outer clamp keeps the number within the range of the integer, since casting a larger one
    // would be undefined.
    return static_cast<std::int32_t>(std::clamp(place - std::clamp(place, -kNear, kNear), -2e9, 2e9));
  };
  beyond = {excess(given.h), excess(given.v)};
  const Matrix m{given.a, given.b, given.c, given.d, given.h - beyond[0], given.v - beyond[1]};
  matrix = toRecord(m);
  const Matrix kept = fromRecord(matrix);
  const double rest[] = {m.a - kept.a, m.b - kept.b, m.c - kept.c, m.d - kept.d, m.h - kept.h, m.v - kept.v};
  // To the nearest: with the number right below one half nothing is rounded up that lies below it.
  constexpr double kHalf = 0.49999999999999994;
  for (std::size_t i = 0; i < fine.size(); ++i) {
    // Held to what 16 bits can store before the cast.
    const double steps = std::clamp(rest[i] * 4294967296.0, -32768.0, 32767.0);
    // The cast cuts towards zero, so nearly a half is added away from zero first: 2.6 becomes 3
    // and -2.6 becomes -3.
    fine[i] = static_cast<std::int16_t>(steps + std::copysign(kHalf, steps));
  }
}

Matrix Run::exactMatrix() const {
  const Matrix m = fromRecord(matrix);
  const auto rest = [this](std::size_t i) { return fine[i] / 4294967296.0; };
  return {m.a + rest(0),
          m.b + rest(1),
          m.c + rest(2),
          m.d + rest(3),
          m.h + rest(4) + beyond[0],
          m.v + rest(5) + beyond[1]};
}

// From the font's own units to the page: size, horizontal scaling and rise are applied before the
// run's matrix. Size 12 at scaling 0.5 makes one unit 6 wide. The first test spares the product
// where it would change nothing.
Matrix Run::full() const {
  const Matrix m = exactMatrix();
  if (text.fontSize == kHostFixedOne && text.horizontalScaling == kHostFixedOne && text.rise == 0) return m;
  const double size = fromFixed(text.fontSize);
  return Matrix{size * fromFixed(text.horizontalScaling), 0, 0, size, 0, fromFixed(text.rise)} * m;
}

// Entry i is the number of the first character of run i, and one more entry holds the total: runs
// of 3 and 4 characters give 0, 3, 7. The list must hold its first entry already, and run may be
// at most the number of runs.
void TextElem::extendOffsets(std::size_t run) const {
  while (offsets_.size() <= run) offsets_.push_back(offsets_.back() + runs[offsets_.size() - 1].characters);
}

bool TextElem::has(std::int32_t character) const {
  // A text is often edited from front to back: only the offsets up to the last edit are known then.
  while (offsets_.back() <= character && offsets_.size() <= runs.size()) offset(offsets_.size());
  // The offsets now reach past the character, or they are complete and the last one is the length
  // of the text.
  return character >= 0 && character < offsets_.back();
}

std::size_t TextElem::runOf(std::int32_t character) const {
  // Mostly one character after the other is asked for, and one run after the other.
  for (const std::size_t near : {layout_.run, layout_.run + 1})
    if (near < offsets_.size() - 1 && offsets_[near] <= character && character < offsets_[near + 1])
      return near;
  has(character);
  // The run before the first offset above the character. With offsets 0, 3, 3, 7, character 3
  // belongs to run 2, so the empty run 1 is passed over.
  const auto after = std::upper_bound(offsets_.begin(), offsets_.end(), character);
  const auto run = static_cast<std::size_t>(after - offsets_.begin());
  // Characters outside the text are given to the first or the last run; an empty text answers 0.
  return std::min(run == 0 ? 0 : run - 1, runs.empty() ? 0 : runs.size() - 1);
}

// To be called when a run's codes or character count change. Where the run begins depends on the
// runs before it, so that offset stays and the later ones go. SIZE_MAX marks the layout as
// belonging to no run.
void TextElem::changed(std::size_t run) {
  if (offsets_.size() > run + 1) offsets_.resize(run + 1);
  layout_.run = SIZE_MAX;
}

// Keeps the layout of a single run. The reference returned is overwritten as soon as another run
// is asked for.
const TextElem::Layout& TextElem::layout(std::size_t index) const {
  const Run& run = runs[index];
  const std::uint64_t edit = run.font->doc->measureEdits;
  if (layout_.run == index && layout_.edit == edit) return layout_;
  const FontMetrics& metrics = run.font->metrics();
  // Both lists begin with a zero, so n glyphs give n + 1 entries and glyph i lies between entries
  // i and i + 1.
  layout_.bytes.assign(1, 0);
  layout_.along.assign(1, 0);
  layout_.blank.clear();
  const std::string_view codes = run.codes;
  for (std::size_t at = 0; at < codes.size();) {
    // A glyph must take at least one byte, or the loop would not end.
    const Glyph glyph = metrics.next(codes.substr(at));
    double advance = glyph.advance + fromFixed(run.text.charSpacing);
    // Word spacing belongs to the one-byte code 32; a space within a longer code does not get it.
    if (glyph.length == 1 && codes[at] == ' ') advance += fromFixed(run.text.wordSpacing);
    at += glyph.length;
    layout_.bytes.push_back(static_cast<std::uint32_t>(at));
    layout_.along.push_back(layout_.along.back() + advance);
    // The list grows when a glyph with a blank comes up. If the third is the first such one, two
    // zeros go before it. It may stay empty or shorter than the number of glyphs.
    if (glyph.blank > 0) layout_.blank.resize(layout_.along.size() - 1, 0);
    if (glyph.blank > 0) layout_.blank.back() = glyph.blank;
  }
  const Matrix m = layout_.matrix = run.full();
  layout_.edges.clear();
  // Edges, top and bottom are worked out for upright horizontal text. For other text the edges are
  // empty, and top and bottom still hold what an earlier run left.
  if (m.b == 0 && m.c == 0 && !metrics.vertical()) {
    for (const double along : layout_.along) layout_.edges.push_back(toFixed(m.a * along + m.h));
    layout_.top = toFixed(m.d * metrics.ascent() + m.v);
    layout_.bottom = toFixed(m.d * metrics.descent() + m.v);
  }
  layout_.run = index;
  layout_.edit = edit;
  return layout_;
}

}  // namespace headless

using namespace headless;

// The cheap comparison comes first: without an edit since the last look nothing else is checked.
// An object that is no longer in the list counts as changed, which is how letFontsRest makes fonts
// measure again.
bool HostFontRec::isMeasuredAnew() const {
  return edit_ != doc->measureEdits && std::ranges::any_of(measuredBy, [&](std::uint32_t place) {
           const auto measured = doc->measured.find(place);
           return measured == doc->measured.end() || measured->second > edit_;
         });
}

const FontMetrics& HostFontRec::metrics() {
  if (metrics_ == nullptr || isMeasuredAnew()) {
    // Registered anew, since the font's entries may refer to other objects by now.
    DocContent::of(doc).wake(this);
    // Most edits of a font add something else, or belong to another one.
    std::string measures;
    for (auto entry : {differencesOf(dict), dict.getKey("/FirstChar"), dict.getKey("/LastChar"),
                       dict.getKey("/Widths"), dict.getKey("/Encoding")}) {
      if (entry.isArray()) {
        // Arrays are written out item by item. An indirect one would unparse to its reference,
        // which stays the same when its contents change.
        measures += std::to_string(entry.getArrayNItems());
        for (auto& item : entry.getArrayAsVector()) measures += " " + item.unparse();
        measures += ' ';
      } else if (!entry.isStream() && !entry.isDictionary()) {
        measures += entry.unparse() + " ";
      }
    }
    if (metrics_ == nullptr || measures != measures_)
      metrics_ = std::make_unique<FontMetrics>(dict, DocContent::of(doc).effort);
    measures_ = std::move(measures);
  }
  // Noted even when the metrics were kept, so that the same edits are not looked through again.
  edit_ = doc->measureEdits;
  return *metrics_;
}

void HostFontRec::forgetMetrics() {
  // The metrics are built again when next asked for. References that metrics() gave out before are
  // no longer valid.
  metrics_.reset();
  // Swapping with a new string gives up the memory, which clear() would keep.
  std::string().swap(measures_);
}

// Remembers a missing function as well, so that a space without one is not read again. The
// function is the fourth entry of the array, hence more than 3 entries are needed.
const headless::Function* HostColorSpaceRec::tint() {
  if (!tint_) {
    const bool inks = (family == "Separation" || family == "DeviceN") && object.isArray();
    tint_ = inks && object.getArrayNItems() > 3 ? Function::read(object.getArrayItem(3)) : nullptr;
  }
  return tint_->get();
}

// The first space found is kept, whatever place is asked for later; ask one record for one place.
HostColorSpace HostColorSpaceRec::madeOf(int place) {
  if (madeOf_ == nullptr && object.isArray() && place < object.getArrayNItems())
    madeOf_ = DocContent::of(doc).space(object.getArrayItem(place));
  return madeOf_;
}

namespace headless {

// What a document's contents share.

DocContent::DocContent(HostDoc doc)
    : doc_(doc),
      forAllPages_(Effort::ofDocument(doc->pages.size(), doc->source != nullptr ? doc->source->size() : 0)) {
  shareEqualValues(*doc->pdf);
  completeAnnotations();
}

DocContent& DocContent::of(HostDoc doc) {
  if (doc == nullptr) raise(kErrorArgument, "page content without a document");
  // The content is attached to the document after its constructor has finished, so nothing called
  // from that constructor may come back here.
  if (doc->content == nullptr) doc->content = std::make_shared<DocContent>(doc);
  return *doc->content;
}

std::int32_t DocContent::newLine(LineStart start) {
  if (++lines_ >= INT32_MAX / 4) {
    lines_ = 1;
    // The list is searched by ascending line numbers, which starting again at 1 would break.
    placements_.clear();  // lines without one are written as exactly as the page's own numbers allow
  }
  return lines_ * 4 + start;
}

// Records changes alone; an entry holds from its line until the next entry. Lines must come in
// ascending order.
void DocContent::notePlacement(std::int32_t line, const std::shared_ptr<const Placement>& placement) {
  if ((placements_.empty() ? nullptr : placements_.back().second) != placement)
    placements_.emplace_back(line / 4, placement);
}

const Placement* DocContent::placementOf(std::int32_t line) const {
  auto after = std::upper_bound(placements_.begin(), placements_.end(), line / 4,
                                [](std::int32_t number, const auto& entry) { return number < entry.first; });
  if (line <= 0 || after == placements_.begin()) return nullptr;
  const Placement* found = std::prev(after)->second.get();
  return found != nullptr && found->usable ? found : nullptr;
}

void DocContent::wake(HostFont font) {
  wakeFonts_.insert(font);
  font->measuredBy.clear();
  const auto isMeasuredBy = [&](ObxObj object) {
    // An object already listed keeps the number of its last edit, on which other fonts may depend.
    doc_->measured.try_emplace(object.b, 0);
    font->measuredBy.push_back(object.b);
  };
  for (auto& object : {font->dict, font->dict.getKey("/Encoding")}) isMeasuredBy(toHost(doc_, object));
  for (auto& object : {font->dict.getKey("/Widths"), differencesOf(font->dict)}) {
    const ObxObj list = toHost(doc_, object);
    peek(list);
    isMeasuredBy(list);
    // A font that stands directly in resources is compared and copied with them.
    if (font->dict.isIndirect()) wakeLists_.insert(list.b);
  }
}

void DocContent::letFontsRest() {
  constexpr std::size_t kManyFonts = 300;
  if (wakeFonts_.size() < kManyFonts) return;
  // The font records stay, as runs point to them; what goes is their metrics. The set is emptied
  // before the walk.
  for (const HostFont font : std::exchange(wakeFonts_, {})) font->forgetMetrics();
  for (const std::uint32_t list : std::exchange(wakeLists_, {})) letRest(fromWord(doc_, list));
  doc_->measured.clear();
  // Makes kept layouts and font metrics out of date at the next look.
  ++doc_->measureEdits;
}

// First charges the document for what the last page used: of 100 given and 30 left, 70 are spent.
// Then hands out a new budget. False means that the document's budget is used up.
bool DocContent::beginPage(QPDFObjectHandle contents) {
  if (const std::size_t left = effort.left() + extras.left(); givenToPage_ > left)
    forAllPages_.spend(givenToPage_ - left);
  // What was written here is what was read before, in more pieces and with marks.
  const bool isOwn =
      contents.isStream() && doc_->streams != nullptr && doc_->streams->has(contents.getObjectID());
  effort = Effort(Effort::kPage * (isOwn ? 4 : 1));
  extras = Effort(Effort::kPage / 4);
  // Zero keeps the next call from charging the document for a page written here. Such pages get
  // four times the effort and are not refused.
  givenToPage_ = isOwn ? 0 : effort.left() + extras.left();
  return isOwn || forAllPages_.left() > 0;
}

QPDFObjectHandle DocContent::pageWith(QPDFObjectHandle contents) {
  // Only pages have streams without a subtype, and a form would be looked for on all of them.
  if (contents.isNull() || (contents.isStream() && contents.getDict().hasKey("/Subtype"))) return {};
  // Begins at the page found last, so going through the document in order takes one or two looks a
  // page. One full round is made at most.
  for (std::size_t i = 0; i < doc_->pages.size(); ++i, ++lastPage_) {
    if (lastPage_ >= doc_->pages.size()) lastPage_ = 0;
    auto& page = doc_->pages[lastPage_]->object;
    if (page.getKey("/Contents").isSameObjectAs(contents)) return page;
  }
  return {};
}

HostFont DocContent::font(QPDFObjectHandle dict) {
  if (!dict.isDictionary()) raise(kErrorArgument, "a font is no dictionary");
  auto& font = fonts_[toHost(doc_, dict).b];
  if (!font) {
    font = Ref<HostFontRec>(new HostFontRec);
    font->doc = doc_;
    font->dict = dict;
    // Comes after doc and dict are set, because wake reads the dictionary.
    wake(font.get());
  }
  return font.get();
}

HostFont DocContent::commonFont() {
  if (!commonFont_.isInitialized())
    commonFont_ = doc_->pdf->makeIndirectObject(QPDFObjectHandle::parse(
        "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /Encoding /WinAnsiEncoding >>"));
  return font(commonFont_);
}

namespace {

/// A text that is the same for equal values; references stand for what they refer to.
std::string textOf(QPDFObjectHandle object) {
  return object.isInitialized() && !object.isNull() ? object.unparse() : std::string("-");
}

/// Components of a colour in a space, a pattern's own colour apart.
int componentsOf(QPDFObjectHandle space, int depth = 0) {
  // Names and arrays are treated alike: an array is known by its first entry. Families not listed
  // below count as one component.
  const std::string family =
      nameOf(space.isArray() && space.getArrayNItems() > 0 ? space.getArrayItem(0) : space);
  if (family == "DeviceRGB" || family == "RGB" || family == "CalRGB" || family == "Lab") return 3;
  if (family == "DeviceCMYK" || family == "CMYK" || family == "CalCMYK") return 4;
  if (family == "Pattern") return 0;
  auto second =
      space.isArray() && space.getArrayNItems() > 1 ? space.getArrayItem(1) : QPDFObjectHandle::newNull();
  if (family == "DeviceN" && second.isArray()) return std::min(second.getArrayNItems(), 64);
  if (family == "ICCBased" && second.isStream()) {
    auto count = second.getDict().getKey("/N");
    if (count.isInteger() && count.getIntValue() >= 1 && count.getIntValue() <= 4)
      return static_cast<int>(count.getIntValue());
    auto alternate = second.getDict().getKey("/Alternate");
    // The depth ends a chain of alternates that leads back to itself.
    if (!alternate.isNull() && depth < 4) return componentsOf(alternate, depth + 1);
  }
  return 1;
}

}  // namespace

HostColorSpace DocContent::device(const char* name, const DefaultSpaces* defaults) {
  return space(QPDFObjectHandle::newName(std::string("/") + name), defaults);
}

// One record for each space. "/RGB", "/DeviceRGB" and "[/DeviceRGB]" all end up as the name
// DeviceRGB and share it, as long as the defaults are the same.
HostColorSpace DocContent::space(QPDFObjectHandle object, const DefaultSpaces* defaults) {
  std::string family =
      nameOf(object.isArray() && object.getArrayNItems() > 0 ? object.getArrayItem(0) : object);
  if (family == "G") family = "DeviceGray";
  if (family == "RGB") family = "DeviceRGB";
  if (family == "CMYK") family = "DeviceCMYK";
  if (family.empty()) return nullptr;
  // A device space alone in an array is the same as its name.
  if (family.rfind("Device", 0) == 0 && family != "DeviceN") object = QPDFObjectHandle::newName("/" + family);
  if (object.isName()) {
    // Defaults replace device spaces, so other names drop them and are not stored once per set of
    // defaults. Arrays keep them.
    if (family.rfind("Device", 0) != 0) defaults = nullptr;
  }
  std::string key = object.isArray() && !object.isIndirect() ? object.unparse() : textOf(object);
  effort.spendOnBytes(key.size());
  // The address can serve as a key because defaults() returns the same record for equal sets.
  if (defaults != nullptr) key += " " + std::to_string(reinterpret_cast<std::uintptr_t>(defaults));
  auto& space = spaces_[key];
  if (space == nullptr) {
    space = std::make_unique<HostColorSpaceRec>();
    space->doc = doc_;
    space->object = object;
    space->family = family;
    space->components = componentsOf(object);
    space->defaults = defaults;
    if (family == "Pattern" && object.isArray() && object.getArrayNItems() > 1)
      space->baseComponents = componentsOf(object.getArrayItem(1));
  }
  return space.get();
}

HostColorValue DocContent::value(QPDFObjectHandle pattern, std::vector<HostFixed> components) {
  std::string key = pattern.isInitialized() ? std::to_string(toHost(doc_, pattern).b) : "-";
  // The pattern comes first, or "-" without one, then the components in their order.
  for (const HostFixed component : components) key += " " + std::to_string(component);
  auto& value = values_[key];
  if (value == nullptr) {
    value = std::make_unique<HostColorValueRec>();
    value->doc = doc_;
    value->pattern = pattern;
    value->components = std::move(components);
  }
  return value.get();
}

// Equal states share a record, and a state that says nothing but defaults is null. The map is
// sorted, so the order in which entries were given does not matter.
HostExtGState DocContent::extGState(std::map<std::string, QPDFObjectHandle> entries) {
  const auto isDefault = [&entries](const std::string& key, QPDFObjectHandle value) {
    if (key == "/BM") return nameOf(value) == "Normal" || nameOf(value) == "Compatible";
    if (key == "/ca" || key == "/CA") return !value.isNumber() || value.getNumericValue() >= 1;
    if (key == "/SMask") return !value.isDictionary();
    if (key == "/TK") return !value.isBool() || value.getBoolValue();
    // "OP" alone would set both.
    if (key == "/op" && entries.count("/OP") != 0) return false;
    if (key == "/AIS" || key == "/SA" || key == "/OP" || key == "/op")
      return !value.isBool() || !value.getBoolValue();
    if (key == "/OPM") return !value.isInteger() || value.getIntValue() == 0;
    return nameOf(value) == "Default";
  };
  std::string text;
  // "/OP" sorts before "/op", so a default "/OP" is gone when "/op" is judged, and both drop out
  // if both are false. With "/OP" true, a false "/op" has a meaning and stays.
  for (auto entry = entries.begin(); entry != entries.end();) {
    if (isDefault(entry->first, entry->second)) {
      entry = entries.erase(entry);
    } else {
      text += entry->first + " " + textOf(entry->second) + " ";
      ++entry;
    }
  }
  if (entries.empty()) return nullptr;
  auto& state = extGStates_[text];
  if (state == nullptr) {
    // Charged for a new state alone; finding a known one costs nothing here.
    effort.spend(10 * entries.size());
    state = std::make_unique<HostExtGStateRec>(HostExtGStateRec{doc_, std::move(entries)});
  }
  return state.get();
}

const DefaultSpaces* DocContent::defaults(QPDFObjectHandle resources) {
  auto spaces = resources.isDictionary() ? resources.getKey("/ColorSpace") : QPDFObjectHandle::newNull();
  if (!spaces.isDictionary()) return nullptr;
  DefaultSpaces found{spaces.getKey("/DefaultGray"), spaces.getKey("/DefaultRGB"),
                      spaces.getKey("/DefaultCMYK")};
  if (found.gray.isNull() && found.rgb.isNull() && found.cmyk.isNull()) return nullptr;
  // Equal sets from different resources share one record, whose address space() uses in its keys.
  auto& defaults = defaults_[textOf(found.gray) + " " + textOf(found.rgb) + " " + textOf(found.cmyk)];
  if (defaults == nullptr) defaults = std::make_unique<DefaultSpaces>(found);
  return defaults.get();
}

// Graphics states.

Ref<GraphicsState> initialState(HostDoc doc, const DefaultSpaces* defaults) {
  Ref<GraphicsState> state(new GraphicsState);
  HostGState& values = state->values;
  // The flags tell which values are set. Dash and extended state are missing here, and stateFrom
  // adds their flags when it takes them over.
  values.flags = kHostFillSpace | kHostFillColor | kHostStrokeSpace | kHostStrokeColor | kHostLineWidth |
                 kHostMiterLimit | kHostFlatness | kHostLineCap | kHostLineJoin | kHostIntent;
  values.fill.space = values.stroke.space = DocContent::of(doc).device("DeviceGray", defaults);
  values.lineWidth = kHostFixedOne;
  values.miterLimit = 10 * kHostFixedOne;
  static const HostAtom intent = atom("RelativeColorimetric");
  values.intent = intent;
  return state;
}

// Starts from the initial state and takes over what the flags announce, so the result is complete
// even if the caller filled in little. Null spaces, states and atoms are passed over despite their
// flag.
Ref<GraphicsState> stateFrom(HostDoc doc, const HostGState& given) {
  Ref<GraphicsState> state = initialState(doc);
  HostGState& values = state->values;
  const std::uint32_t flags = given.flags;
  // A colour means something in its own space alone, so it is not taken without one. A space
  // without a colour leaves the initial colour values in place.
  if ((flags & kHostFillSpace) != 0 && given.fill.space != nullptr) {
    values.fill.space = given.fill.space;
    if ((flags & kHostFillColor) != 0) values.fill = given.fill;
  }
  if ((flags & kHostStrokeSpace) != 0 && given.stroke.space != nullptr) {
    values.stroke.space = given.stroke.space;
    if ((flags & kHostStrokeColor) != 0) values.stroke = given.stroke;
  }
  if ((flags & kHostDash) != 0 && given.dash.count > 0) {
    values.dash = given.dash;
    values.dash.count = std::min(given.dash.count, 11);
    values.flags |= kHostDash;
  }
  if ((flags & kHostLineWidth) != 0) values.lineWidth = given.lineWidth;
  if ((flags & kHostMiterLimit) != 0) values.miterLimit = given.miterLimit;
  if ((flags & kHostFlatness) != 0) values.flatness = given.flatness;
  if ((flags & kHostLineCap) != 0) values.lineCap = given.lineCap;
  if ((flags & kHostLineJoin) != 0) values.lineJoin = given.lineJoin;
  if ((flags & kHostIntent) != 0 && given.intent != kHostNoAtom) values.intent = given.intent;
  if ((flags & kHostExtGState) != 0 && given.extGState != nullptr) {
    values.extGState = given.extGState;
    values.flags |= kHostExtGState;
  }
  // Copied whatever the flags say, as no flag is tested for it.
  std::copy(std::begin(given.own), std::end(given.own), std::begin(values.own));
  return state;
}

}  // namespace headless
