#pragma once
#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "headless/content/effort.h"
#include "headless/content/font_metrics.h"
#include "headless/content/functions.h"
#include "headless/store.h"
#include "host/content.h"

// Page content as the tables hand it out: counted elements, and what they share for as long as the document
// is open.

namespace headless {

/// The base of everything that HostElemAcquire and HostElemRelease count.
struct Counted {
  explicit Counted(std::int32_t k) : kind(k) {}
  virtual ~Counted();
  Counted(const Counted&) = delete;
  Counted& operator=(const Counted&) = delete;

  struct ClientValue {
    HostExtension owner;
    HostAtom key;
    std::uintptr_t value;
  };

  std::int32_t references = 0;
  const std::int32_t kind;  ///< HostElemKind, or kFontKind.
  std::unique_ptr<std::vector<ClientValue>> client;
};
inline constexpr std::int32_t kFontKind = 100;

inline void hold(Counted* object) { ++object->references; }
/// Takes apart what nobody holds any more, however deeply it is nested, without recursion.
void drop(Counted* object);

/// The value of all graphics parameters that the record shows, shared by the elements they hold for.
struct GraphicsState {
  std::int32_t references = 0;
  HostGState values{};
  std::vector<HostFixed> dash;  ///< All lengths of a pattern that is too long for the record.
};
inline void hold(GraphicsState* state) { ++state->references; }
inline void drop(GraphicsState* state) {
  if (--state->references == 0) delete state;
}

template <class T>
class Ref {
 public:
  Ref() = default;
  Ref(T* object) : object_(object) {
    if (object_ != nullptr) hold(object_);
  }
  Ref(const Ref& other) : Ref(other.object_) {}
  Ref(Ref&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
  ~Ref() {
    if (object_ != nullptr) drop(object_);
  }
  Ref& operator=(Ref other) noexcept {
    std::swap(object_, other.object_);
    return *this;
  }
  T* get() const { return object_; }
  T* operator->() const { return object_; }
  T& operator*() const { return *object_; }
  explicit operator bool() const { return object_ != nullptr; }
  /// Hands the reference over to the caller.
  T* release() { return std::exchange(object_, nullptr); }

 private:
  T* object_ = nullptr;
};

struct Matrix {
  double a = 1, b = 0, c = 0, d = 1, h = 0, v = 0;

  bool operator==(const Matrix&) const = default;
  bool isIdentity() const { return *this == Matrix{}; }
  double x(double px, double py) const { return a * px + c * py + h; }
  double y(double px, double py) const { return b * px + d * py + v; }
  double determinant() const { return a * d - b * c; }
};
inline constexpr HostMatrix kIdentity{kHostFixedOne, 0, 0, kHostFixedOne, 0, 0};
/// First one, then the other.
Matrix operator*(const Matrix& first, const Matrix& then);
HostMatrix toRecord(const Matrix&);
Matrix fromRecord(const HostMatrix&);
/// The identity for what is no matrix.
Matrix matrixOf(QPDFObjectHandle array);

/// The transformations in force where text was read, the outermost first. Text is written under the same
/// ones: where a letter falls between two pixels, or two words stand equally far left, the last bit of a
/// position decides what viewers and readers make of it.
struct Placement {
  std::shared_ptr<const Placement> outer;
  Matrix own, full;
  int depth = 1;
  bool usable = true;  ///< Can be written exactly, and undone.
};
/// The placement inside `cm` with this matrix; null where nothing is transformed.
std::shared_ptr<const Placement> placedBy(const Matrix& own, std::shared_ptr<const Placement> outer);
/// What undoes a matrix whose determinant isn't 0.
Matrix inverse(const Matrix&);

/// How a line of text was placed: the two lowest bits of its number.
enum LineStart : std::int32_t {
  kLineByMatrix = 0,
  kLineByDistance = 1,  ///< From the line before.
  kLineFromOrigin = 2,  ///< By a distance alone, right behind `BT`.
};

/// What a page makes of the device colour spaces: the "Default…" entries of its resources. Null when it has
/// none.
struct DefaultSpaces {
  QPDFObjectHandle gray, rgb, cmyk;
};

}  // namespace headless

struct HostColorSpaceRec {
  HostDoc doc = nullptr;
  QPDFObjectHandle object;          ///< A name, or an array.
  std::string family;               ///< "DeviceGray", "ICCBased" …
  std::int32_t components = 1;      ///< 0 for a pattern without colour of its own.
  std::int32_t baseComponents = 0;  ///< Of the colour that a pattern is painted in.
  const headless::DefaultSpaces* defaults = nullptr;

  /// Makes a colour of the space behind it from amounts of ink. Null for a function that cannot be read, and
  /// for spaces without one.
  const headless::Function* tint();
  /// The space that this one is made of, which the object has at that place; always the same.
  HostColorSpaceRec* madeOf(int place);

 private:
  HostColorSpaceRec* madeOf_ = nullptr;
  std::optional<std::unique_ptr<const headless::Function>> tint_;  ///< Read when first asked for.
};

/// A pattern, or a colour of more components than the record has room for.
struct HostColorValueRec {
  HostDoc doc = nullptr;
  QPDFObjectHandle pattern;
  std::vector<HostFixed> components;
};

/// The entries of extended graphics states that are in force and differ from their defaults.
struct HostExtGStateRec {
  HostDoc doc = nullptr;
  std::map<std::string, QPDFObjectHandle> entries;
};

struct HostFontRec : headless::Counted {
  HostFontRec() : Counted(headless::kFontKind) {}
  HostDoc doc = nullptr;
  QPDFObjectHandle dict;

  std::vector<std::uint32_t> measuredBy;  ///< The places of what tells its widths.

  /// Widths and the like; read again after the dictionary was edited.
  const headless::FontMetrics& metrics();
  /// They are read again when they are needed.
  void forgetMetrics();

 private:
  bool isMeasuredAnew() const;

  std::unique_ptr<headless::FontMetrics> metrics_;
  std::string measures_;
  std::uint64_t edit_ = 0;
};

struct HostClipRec;

struct HostElemRec : headless::Counted {
  using Counted::Counted;
  HostDoc doc = nullptr;
  headless::Ref<HostClipRec> clip;
  headless::Ref<headless::GraphicsState> state;  ///< Null for texts, containers and marks.
  const headless::DefaultSpaces* defaults = nullptr;
};

struct HostContentRec : headless::Counted {
  HostContentRec() : Counted(kHostElemContent) {}
  std::vector<headless::Ref<HostElemRec>> elems;
  std::vector<headless::Ref<HostClipRec>>
      clips;  ///< Those of all elements read, so that their handles stay good.
};

/// A clip is the one it narrows and further elements; the area is the intersection of all.
struct HostClipRec : headless::Counted {
  HostClipRec() : Counted(kHostElemClip) {}
  headless::Ref<HostClipRec> outer;
  std::vector<headless::Ref<HostElemRec>> elems;  ///< Without those of the outer clip.
  std::int32_t before = 0;                        ///< Elements of the outer clip.
  std::int32_t depth = 1;                         ///< One more than the outer clip's.
};

namespace headless {

struct Run {
  std::string codes;
  HostFont font = nullptr;
  Ref<GraphicsState> state;
  HostTextState text{};
  HostMatrix matrix{};
  std::array<std::int16_t, 6> fine{};  ///< What the matrix lacks of the one that was read, in 2^-32.
  /// What its place lacks, in whole points. Text far beyond every page has a matrix near the end of the
  /// numbers.
  std::array<std::int32_t, 2> beyond{};
  std::unique_ptr<HostMatrix> second;  ///< Null is the identity.
  std::int32_t characters = 0;
  /// The line of text that it was read from and its place there. Runs that follow each other are written so
  /// that a viewer goes on where it stands, whatever widths it takes. The number of a line tells how it was
  /// placed (LineStart); written so again, it comes to stand at exactly the same place.
  std::int32_t line = 0, order = 0;
  /// The horizontal scaling that the page set, 0 for none. It is in the matrix, but written by itself:
  /// viewers do not agree whether it moves vertical glyphs sideways, and measure gaps between words without
  /// it.
  HostFixed narrowing = 0;

  Run() = default;
  Run(Run&&) = default;
  Run& operator=(Run&&) = default;
  Run(const Run&);
  Run& operator=(const Run& other) { return *this = Run(other); }
  void setMatrix(const Matrix&);
  Matrix exactMatrix() const;
  /// The matrix with size, scaling and rise that a caller set on top of it.
  Matrix full() const;
};

struct TextElem : HostElemRec {
  TextElem() : HostElemRec(kHostElemText) {}
  std::vector<Run> runs;

  /// The position of a run's first character; for the number of runs, the number of characters.
  std::int32_t offset(std::size_t run) const {
    if (offsets_.size() <= run) extendOffsets(run);
    return offsets_[run];
  }
  bool has(std::int32_t character) const;
  /// The run that holds a character; the last one for the position behind the end.
  std::size_t runOf(std::int32_t character) const;
  /// To be called after a change to this run or to the number of runs.
  void changed(std::size_t run);

  /// Where the characters of one run begin: in its codes, and along its baseline in ems.
  struct Layout {
    std::size_t run = SIZE_MAX;
    std::uint64_t edit = 0;  ///< As the document's measureEdits was.
    Matrix matrix;           ///< The run's own, in full.
    std::vector<std::uint32_t> bytes;
    std::vector<double> along;
    std::vector<double> blank;  ///< What of each character's way lies behind its glyph; mostly none.
    // Upright text stands between two lines of the page, and its characters begin and end at these places
    // there. None for other text.
    std::vector<HostFixed> edges;
    HostFixed top = 0, bottom = 0;
  };
  const Layout& layout(std::size_t run) const;

 private:
  void extendOffsets(std::size_t run) const;

  mutable std::vector<std::int32_t> offsets_{0};  ///< Right up to the first run that changed.
  mutable Layout layout_;
};

struct PathElem : HostElemRec {
  PathElem() : HostElemRec(kHostElemPath) {}
  std::vector<std::int32_t> words;
  std::uint32_t paint = 0;
  HostMatrix matrix = kIdentity;
  QPDFObjectHandle group;  ///< The transparency group of the opened form that it was painted in, if any.
};

/// Images, forms and all other XObjects, and shadings: what has an object and a matrix.
struct ObjectElem : HostElemRec {
  using HostElemRec::HostElemRec;
  QPDFObjectHandle object;  ///< The stream; for an inline image its dictionary; for a shading either.
  std::string data;         ///< Of an inline image, as the filters in its dictionary left them.
  bool isInline = false;
  Matrix matrix;
  HostTextState
      text{};  ///< What a form takes over from the text before it: spacings in points, scaling, mode.
  QPDFObjectHandle resources;  ///< Those of the page it was read from.
  HostRect area{};             ///< Of a shading: the page.
};

struct ContainerElem : HostElemRec {
  ContainerElem() : HostElemRec(kHostElemContainer) {}
  explicit ContainerElem(std::int32_t k) : HostElemRec(k) {}
  std::string tag;
  ObxObj properties{};  ///< Null when it has none.
  bool isInline = false;
  Ref<HostContentRec> content;  ///< Null for a marked point.
};

/// A name that content uses, and the kind of resource that it stands for.
struct ResourceUse {
  std::string kind, name;
  bool operator==(const ResourceUse&) const = default;
};

/// What the contents of one document share until it closes. Equal things are one handle.
class DocContent {
 public:
  explicit DocContent(HostDoc doc);
  static DocContent& of(HostDoc);

  /// The font of a dictionary, always the same one.
  HostFont font(QPDFObjectHandle dict);
  /// The one for text that names a font which is missing.
  HostFont commonFont();
  /// Notes that a font is in use, and which objects its measures come from.
  void wake(HostFont);
  /// Fonts stay, but a long document has thousands, and a page needs few. Called between two pages: once many
  /// were used, they drop their metrics, and their lists of widths and glyphs rest.
  void letFontsRest();
  HostColorSpace space(QPDFObjectHandle object, const DefaultSpaces* defaults = nullptr);
  HostColorSpace device(const char* name, const DefaultSpaces* defaults = nullptr);
  HostColorValue value(QPDFObjectHandle pattern, std::vector<HostFixed> components);
  /// Null when nothing differs from the defaults.
  HostExtGState extGState(std::map<std::string, QPDFObjectHandle> entries);
  const DefaultSpaces* defaults(QPDFObjectHandle resources);

  /// Gives a form, pattern or mask the entries that it takes from the resources around it, the innermost
  /// last.
  void complete(QPDFObjectHandle stream, std::vector<QPDFObjectHandle> outer);
  /// Whether a form is drawn again by its own content, which viewers leave out. True where that is not clear.
  bool drawsItself(QPDFObjectHandle form);
  /// Whether a form ends with a clip operator that no path has used.
  bool leavesClipOpen(QPDFObjectHandle form);
  /// The glyphs of a Type 3 font without resources are drawn with those of the page, which are replaced when
  /// it is written. Answers a copy that has what its glyphs use, or the font itself if that is nothing. Other
  /// pages may have something else under the same names, or lack them.
  QPDFObjectHandle fontOn(QPDFObjectHandle resources, QPDFObjectHandle font);
  /// The resources that a form or pattern without any of its own was given, by its handle.
  std::unordered_map<std::uint32_t, std::uint32_t> adopted;
  /// Forms that were looked into and are drawings, by their handles.
  std::unordered_set<std::uint32_t> drawings;
  /// Whether something in a form is mixed with what lies below it by more than its opacity.
  bool blends(QPDFObjectHandle form);
  /// Copies of soft masks, and of forms and fonts drawn with the resources of several pages.
  std::unordered_map<std::string, QPDFObjectHandle> copies;
  /// The copy of an object for a transformation; not initialized before it is made.
  QPDFObjectHandle& copyAt(std::string kind, QPDFObjectHandle object, const Matrix&);
  /// A form or pattern that has the transformation in its own matrix.
  QPDFObjectHandle placed(QPDFObjectHandle object, const Matrix&);
  /// Numbers of lines, for all pages together.
  std::int32_t newLine(LineStart);
  /// Text of this line and those after it stands under the placement.
  void notePlacement(std::int32_t line, const std::shared_ptr<const Placement>&);
  /// Null when there is none, or none that can be used.
  const Placement* placementOf(std::int32_t line) const;

  /// The page that has these contents; not initialized when none has.
  QPDFObjectHandle pageWith(QPDFObjectHandle contents);

  /// What may still be spent on the page that was begun last. When nothing is left, it cannot be read.
  Effort effort{Effort::kPage};
  /// And on what the page can do without: telling its colours, and looking into forms. When that is spent,
  /// the rest of the document is read as before.
  Effort extras{Effort::kPage / 4};
  /// False when those before it have spent what the document may take.
  bool beginPage(QPDFObjectHandle contents);

  /// What HostPageAcquireContent gave out.
  std::unordered_map<HostPage, Ref<HostContentRec>> pages;

 private:
  void completeAnnotations();
  /// Gives the resources what is used and only the outer ones have, and so on for what that uses.
  void adopt(const std::vector<ResourceUse>&, QPDFObjectHandle own, std::vector<QPDFObjectHandle> outer);

  HostDoc doc_;
  Effort forAllPages_;
  std::size_t givenToPage_ = 0;  ///< To the last one, if the document pays for it.
  std::int32_t lines_ = 0;
  std::size_t lastPage_ = 0;  ///< That was looked for. Pages are read one after the other.
  std::vector<std::pair<std::int32_t, std::shared_ptr<const Placement>>> placements_;  ///< By first line.
  std::set<std::uint32_t> complete_;
  std::unordered_map<std::uint32_t, bool> openClips_, blending_;           ///< By the form's handle.
  std::unordered_map<std::uint32_t, std::vector<ResourceUse>> glyphUses_;  ///< By the font's handle.
  std::unordered_map<std::uint64_t, QPDFObjectHandle> fontsOnPages_;       ///< By its and the resources'.
  std::unordered_map<std::uint32_t, Ref<HostFontRec>> fonts_;
  QPDFObjectHandle commonFont_;
  std::unordered_set<HostFont> wakeFonts_;
  std::unordered_set<std::uint32_t> wakeLists_;
  std::unordered_map<std::string, std::unique_ptr<HostColorSpaceRec>> spaces_;
  std::unordered_map<std::string, std::unique_ptr<HostColorValueRec>> values_;
  std::unordered_map<std::string, std::unique_ptr<HostExtGStateRec>> extGStates_;
  std::unordered_map<std::string, std::unique_ptr<DefaultSpaces>> defaults_;
};

/// The state at the start of a page.
Ref<GraphicsState> initialState(HostDoc, const DefaultSpaces* defaults = nullptr);
/// The state of a caller's record: what it doesn't give has its default.
Ref<GraphicsState> stateFrom(HostDoc, const HostGState&);

/// Number of components that a colour of this space has, its pattern left out.
inline std::int32_t colorComponents(const HostColorSpaceRec& space) {
  return space.components + space.baseComponents;
}

/// Reads a page's streams, a single one, or none.
Ref<HostContentRec> readContent(HostDoc, QPDFObjectHandle contents, QPDFObjectHandle resources);

struct Written {
  QPDFObjectHandle stream, resources;
};
Written writeContent(HostDoc target, HostContentRec&);

/// Extends a box of page space by a point.
struct Box {
  double left = 1e300, bottom = 1e300, right = -1e300, top = -1e300;
  void add(double x, double y) {
    left = x < left ? x : left;
    right = x > right ? x : right;
    bottom = y < bottom ? y : bottom;
    top = y > top ? y : top;
  }
  /// An area within a transformation.
  void add(const Matrix&, double x1, double y1, double x2, double y2);
  bool empty() const { return left > right; }
  HostRect record() const;
};

/// Where an element is drawn.
Box boxOf(const HostElemRec&);

/// Calls with each operator and its operands, (operator, const std::int32_t* operands); stops at what is no
/// path.
template <class Visit>
void visitPath(const std::vector<std::int32_t>& words, Visit&& visit) {
  for (std::size_t i = 0; i < words.size();) {
    const std::int32_t op = words[i];
    if (op < kHostMoveTo || op > kHostClosePath ||
        words.size() - i < static_cast<std::size_t>(kHostPathWords[op]))
      return;
    visit(op, words.data() + i + 1);
    i += static_cast<std::size_t>(kHostPathWords[op]);
  }
}

}  // namespace headless
