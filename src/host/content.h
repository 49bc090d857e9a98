#pragma once
#include <cstddef>

#include "host/op.h"

// Page content as elements: texts, paths, images, forms, shadings and containers of marked content. Positions
// are in the page's default user space, y up, before the page is turned.
//
// One counter serves elements, contents, clips and fonts. Who makes or copies an object owns one reference;
// what a getter answers is borrowed; whoever takes an object in keeps a reference of its own. An operation
// that fails raises a host error.

struct ContentReadTable {
  static constexpr const char* name = "PDFEditRead";
  static constexpr unsigned top = 1006;
};
struct ContentWriteTable {
  static constexpr const char* name = "PDFEditWrite";
  static constexpr unsigned top = 1008;
};
struct ContentPrivateTable {
  static constexpr const char* name = "PDFEditPrivate";
  static constexpr unsigned top = 18;
};
struct PageContentTable {
  static constexpr const char* name = "PagePDEContent";
  static constexpr unsigned top = 1009;
};

template <unsigned Selector, class Signature>
using ContentReadOp = HostOp<ContentReadTable, Selector, Signature>;
template <unsigned Selector, class Signature>
using ContentWriteOp = HostOp<ContentWriteTable, Selector, Signature>;

/// What HostElemGetType answers.
enum HostElemKind : std::int32_t {
  kHostElemContent = 0,
  kHostElemText = 1,
  kHostElemPath = 2,
  kHostElemImage = 3,
  kHostElemForm = 4,
  kHostElemPostScript = 5,
  kHostElemXObject = 6,
  kHostElemClip = 7,
  kHostElemMark = 11,
  kHostElemContainer = 12,
  kHostElemShading = 16,
  kHostElemTransparencyGroup = 17,
  kHostElemGroup = 23,
};

/// Any counted object of page content. All four kinds of handle turn into one.
struct HostCounted {
  HostCounted() = default;
  HostCounted(std::nullptr_t) {}
  HostCounted(HostElem o) : object(o) {}
  HostCounted(HostContent o) : object(o) {}
  HostCounted(HostClip o) : object(o) {}
  HostCounted(HostFont o) : object(o) {}
  void* object = nullptr;
};

/// What an index given to a text operation counts.
enum HostTextIndex : std::int32_t {
  kHostByRun = 1,
  kHostByChar = 2,
  kHostByRunOnPage = 5,   ///< A run; the answer is in page space.
  kHostByCharOnPage = 6,  ///< A character; the answer is in page space.
};

using HostColorValue =
    const struct HostColorValueRec*;  ///< The pattern of a colour; equal ones are one handle.

struct HostColorSpec {
  HostColorSpace space;
  HostFixed components[8];
  HostColorValue value;
};

/// Flags of HostGState: which of its fields are given. A field without its flag has its default.
enum HostGStateFlags : std::uint32_t {
  kHostFillSpace = 0x1,
  kHostFillColor = 0x2,
  kHostStrokeSpace = 0x4,
  kHostStrokeColor = 0x8,
  kHostDash = 0x10,
  kHostLineWidth = 0x20,
  kHostMiterLimit = 0x40,
  kHostFlatness = 0x80,
  kHostLineCap = 0x100,
  kHostLineJoin = 0x200,
  kHostIntent = 0x400,
  kHostExtGState = 0x800,
};

struct HostDashPattern {
  std::int32_t count;
  HostFixed lengths[11];  ///< The first ones of a longer pattern.
  HostFixed phase;
};

/// A graphics state. Compare it field by field, each only when its flag is set.
struct HostGState {
  std::uint32_t flags;
  HostColorSpec fill;
  HostColorSpec stroke;
  HostDashPattern dash;
  HostFixed lineWidth;
  HostFixed miterLimit;
  HostFixed flatness;
  std::int32_t lineCap;
  std::int32_t lineJoin;
  HostAtom intent;
  HostExtGState extGState;
  std::int32_t own[12];  ///< The host's: pass on what was read, zero for a new state.
};

enum HostTextStateFlags : std::uint32_t {
  kHostCharSpacing = 1,
  kHostWordSpacing = 2,
  kHostRenderMode = 4,
  kHostFontSize = 8,
  kHostHorizontalScaling = 16,
  kHostTextRise = 32,
};

inline constexpr std::int32_t kHostInvisibleText = 3;  ///< HostTextState::renderMode

/// Spacings in ems. Size, scaling and rise of a run that was read are in its matrix; here they are 1, 1 and
/// 0.
struct HostTextState {
  std::uint32_t flags;
  HostFixed charSpacing;
  HostFixed wordSpacing;
  std::int32_t renderMode;
  HostFixed fontSize;
  HostFixed horizontalScaling;
  HostFixed rise;
};

/// Measures are in thousandths of an em.
struct HostFontAttrs {
  HostAtom name;  ///< With its subset prefix.
  HostAtom type;  ///< "Type0", "Type1", "Type3" …
  HostAtom charSet;
  HostAtom encoding;
  std::uint32_t flags;  ///< HostFontFlags
  std::int32_t left, bottom, right, top;
  std::int16_t vertical;
  std::int16_t reserved;
  std::int32_t capHeight;
  std::int32_t ascent;
  std::int32_t descent;
  std::int32_t italicAngle;
  std::int32_t stemWidth;
  std::int32_t unused[8];
};

enum HostFontFlags : std::uint32_t {
  kHostFontFixedPitch = 0x1,
  kHostFontSerif = 0x2,
  kHostFontSymbolic = 0x4,
  kHostFontScript = 0x8,
  kHostFontItalic = 0x40,
  kHostFontAllCap = 0x10000,
};

/// Path data are 32-bit words: an operator, then its points as h and v in HostFixed.
enum HostPathOperator : std::int32_t {
  kHostMoveTo = 0,
  kHostLineTo = 1,
  kHostCurveTo = 2,       ///< Three points.
  kHostCurveToStart = 3,  ///< Two; the first control point is the current point.
  kHostCurveToEnd = 4,    ///< Two; the last control point is the end point.
  kHostRectangle = 5,     ///< Corner, then width and height.
  kHostClosePath = 6,
};
inline constexpr std::int32_t kHostPathWords[] = {3, 3, 7, 5,
                                                  5, 5, 1};  ///< Operator and operands, by operator.

enum HostPathPaint : std::uint32_t { kHostStroke = 1, kHostFill = 2, kHostEvenOddFill = 4 };

struct HostImageAttrs {
  std::uint32_t flags;
  std::int32_t width, height;  ///< In samples.
  std::int32_t reserved[10];
};
enum HostImageFlags : std::uint32_t {
  kHostImageIsXObject = 0x1,
  kHostImageIsMask = 0x2,
  kHostImageHasMask = 0x20,
  kHostImageHasColorKey = 0x40,
};

/// The filters a page's stream had: count, then two entries with the filter's name.
struct HostFilters {
  struct Entry {
    std::int32_t reserved[4];
    HostAtom name;
  };
  std::int32_t count;
  Entry entries[2];
};

/// Flags of HostElemCopy.
inline constexpr std::int32_t kHostCopyWithoutClip = 0;
inline constexpr std::int32_t kHostCopyForClip = 1;
inline constexpr std::int32_t kHostCopyWithClip = 2;

/// The position of HostClipAddElem.
inline constexpr std::int32_t kHostClipEnd = -1;

/// Gets each element of a clip; answering 0 stops.
using HostElemEnumProc = HostBool (*)(HostElem, void* data);

// Contents and elements

/// The elements of a stream, an array of streams or the null object. Raises when any of it cannot be read:
/// nothing that paints is left out silently.
inline constexpr ContentReadOp<1, HostContent(ObxObj contents, ObxObj resources)> HostContentFromObj{};
inline constexpr ContentReadOp<4, std::int32_t(HostContent)> HostContentGetNumElems{};
inline constexpr ContentReadOp<5, HostElem(HostContent, std::int32_t index)> HostContentGetElem{};
inline constexpr ContentReadOp<6, void(HostElem, HostRect* out)> HostElemGetBBox{};
inline constexpr ContentReadOp<7, void(HostElem, HostGState* out, std::int32_t size)> HostElemGetGState{};
inline constexpr ContentReadOp<8, void(HostElem, HostMatrix* out)> HostElemGetMatrix{};
/// Null without a clip; the same clip is the same handle.
inline constexpr ContentReadOp<9, HostClip(HostElem)> HostElemGetClip{};
inline constexpr ContentReadOp<50, std::int32_t(HostCounted)> HostElemGetType{};
inline constexpr ContentReadOp<51, void(HostCounted)> HostElemAcquire{};
inline constexpr ContentReadOp<52, void(HostCounted)> HostElemRelease{};

// Text: runs of character codes. Characters are counted over the whole text.

inline constexpr ContentReadOp<10, std::int32_t(HostElem text)> HostTextElemCountChars{};
inline constexpr ContentReadOp<1004, std::int32_t(HostElem text)> HostTextElemGetTotalChars{};
inline constexpr ContentReadOp<11, std::int32_t(HostElem text)> HostTextElemGetNumRuns{};
inline constexpr ContentReadOp<12, std::int32_t(HostElem text, std::int32_t character)>
    HostTextElemGetRunForChar{};
inline constexpr ContentReadOp<13, std::int32_t(HostElem text, std::int32_t run)> HostTextElemGetCharOffset{};
inline constexpr ContentReadOp<14, std::int32_t(HostElem text, std::int32_t run)>
    HostTextElemGetRunNumChars{};
inline constexpr ContentReadOp<16, void(HostElem text, std::int32_t by, std::int32_t run, HostGState* out,
                                        std::int32_t size)>
    HostTextElemGetGState{};
inline constexpr ContentReadOp<17, void(HostElem text, std::int32_t by, std::int32_t run, HostTextState* out,
                                        std::int32_t size)>
    HostTextElemGetTextState{};
inline constexpr ContentReadOp<18, HostFont(HostElem text, std::int32_t by, std::int32_t run)>
    HostTextElemGetFont{};
/// Maps one em to the page; its h and v are where the baseline starts.
inline constexpr ContentReadOp<19, void(HostElem text, std::int32_t by, std::int32_t run, HostMatrix* out)>
    HostTextElemGetMatrix{};
/// A second matrix that is only carried from run to run.
inline constexpr ContentReadOp<20, void(HostElem text, std::int32_t by, std::int32_t run, HostMatrix* out)>
    HostTextElemGetTextMatrix{};
/// An advance, despite the name: of a run in text space, or of a run or character on the page.
inline constexpr ContentReadOp<21, void(HostElem text, std::int32_t by, std::int32_t index, HostPoint* out)>
    HostTextElemGetWritingMode{};
/// The number of bytes of the run's codes; they are copied when there is a buffer.
inline constexpr ContentReadOp<22,
                               std::int32_t(HostElem text, std::int32_t by, std::int32_t run, char* buffer)>
    HostTextElemGetText{};
inline constexpr ContentReadOp<57,
                               void(HostElem text, std::int32_t by, std::int32_t character, HostQuad* out)>
    HostTextElemGetBBox{};
/// The number of bytes, despite the name, of a run or of a character.
inline constexpr ContentReadOp<71, std::int32_t(HostElem text, std::int32_t by, std::int32_t index)>
    HostTextElemGetNumChars{};

// Paths, images, forms, clips

/// The size of all data in bytes; copies at most as many as the buffer takes.
inline constexpr ContentReadOp<23, std::int32_t(HostElem path, std::int32_t* buffer, std::int32_t bytes)>
    HostPathElemGetData{};
inline constexpr ContentReadOp<24, std::uint32_t(HostElem path)> HostPathElemGetPaintOp{};
inline constexpr ContentReadOp<25, void(HostElem image, HostImageAttrs* out, std::int32_t size)>
    HostImageElemGetAttrs{};
/// The null object for an inline image.
inline constexpr ContentReadOp<33, void(HostElem image, ObxObj* out)> HostImageElemGetObj{};
inline constexpr ContentReadOp<34, std::int32_t(HostClip)> HostClipGetNumElems{};
inline constexpr ContentReadOp<35, HostElem(HostClip, std::int32_t index)> HostClipGetElem{};
/// The stream of a form or of any other XObject that is no image.
inline constexpr ContentReadOp<37, void(HostElem form, ObxObj* out)> HostFormElemGetObj{};
/// Every element, those inside containers included; false as soon as the procedure answers false.
inline constexpr ContentReadOp<1005, HostBool(HostClip, HostElemEnumProc, void* data)>
    HostClipFlattenedEnumElems{};

// Fonts, colours, states

inline constexpr ContentReadOp<41, void(HostFont, HostFontAttrs* out, std::int32_t size)> HostFontGetAttrs{};
inline constexpr ContentReadOp<43, void(HostFont, ObxObj* out)> HostFontGetObj{};
/// The colour space's object, a name or an array.
inline constexpr ContentReadOp<45, void(HostColorSpace, ObxObj* out)> HostColorSpaceGetName{};
inline constexpr ContentReadOp<1006, HostAtom(HostExtGState)> HostExtGStateGetBlendMode{};
inline constexpr ContentReadOp<97, HostBool(HostExtGState)> HostExtGStateHasSoftMask{};
inline constexpr ContentReadOp<98, HostBool(HostExtGState)> HostContentReadOp98{};  ///< Always false.
inline constexpr ContentReadOp<99, HostFixed(HostExtGState)> HostExtGStateGetFillOpacity{};
inline constexpr ContentReadOp<100, HostFixed(HostExtGState)> HostExtGStateGetStrokeOpacity{};

// Containers

inline constexpr ContentReadOp<60, HostAtom(HostElem container)> HostContainerGetTag{};
/// False and the null object without properties. isInline, which may be null, tells a dictionary that stands
/// in the content from one that the resources name. The dictionary is live.
inline constexpr ContentReadOp<61, HostBool(HostElem container, ObxObj* out, HostBool* isInline)>
    HostContainerGetDict{};
inline constexpr ContentReadOp<62, HostContent(HostElem container)> HostContainerGetContent{};

// Making and changing contents and elements

inline constexpr ContentWriteOp<1, HostContent()> HostContentNew{};
/// Writes the content as a new stream and its resources. An error leaves everything as it was.
inline constexpr ContentWriteOp<2, void(HostContent, std::uint32_t flags, std::int32_t, std::int32_t,
                                        HostObjDoc, const HostFilters*, ObxObj* stream, ObxObj* resources)>
    HostContentToObj{};
inline constexpr ContentWriteOp<3, void(HostContent, std::int32_t index)> HostContentRemoveElem{};
/// Puts the element behind the one at that index: -1 makes it the first, count - 1 and above append.
inline constexpr ContentWriteOp<4, void(HostContent, std::int32_t after, HostElem)> HostContentAddElem{};
inline constexpr ContentWriteOp<5, void(HostElem, const HostGState*, std::int32_t size)> HostElemSetGState{};
inline constexpr ContentWriteOp<6, void(HostElem, const HostMatrix*)> HostElemSetMatrix{};
inline constexpr ContentWriteOp<7, void(HostElem, HostClip)> HostElemSetClip{};
/// A copy without client data.
inline constexpr ContentWriteOp<8, HostElem(HostElem, std::int32_t flags)> HostElemCopy{};
inline constexpr ContentWriteOp<39, void(HostCounted, HostExtension, HostAtom key, std::uintptr_t value)>
    HostElemSetClientData{};
/// 0 when absent.
inline constexpr ContentWriteOp<40, std::uintptr_t(HostCounted, HostExtension, HostAtom key)>
    HostElemGetClientData{};
inline constexpr ContentWriteOp<41, void(HostCounted, HostExtension, HostAtom key)>
    HostElemRemoveClientData{};

// Changing text

/// Only fields whose flag is set count. The run's matrix stays.
inline constexpr ContentWriteOp<10, void(HostElem text, std::int32_t run, const HostTextState*)>
    HostTextElemSetTextState{};
/// Sets what HostTextElemGetMatrix reads.
inline constexpr ContentWriteOp<12, void(HostElem text, std::int32_t run, const HostMatrix*)>
    HostTextElemSetTextMatrix{};
/// A new run in front of the one at that position; the number of runs appends.
inline constexpr ContentWriteOp<
    14, void(HostElem text, std::int32_t by, std::int32_t position, const char* codes, std::int32_t bytes,
             HostFont, const HostGState*, std::int32_t gstateSize, const HostTextState*,
             std::int32_t textStateSize, const HostMatrix* matrix, const HostMatrix* second)>
    HostTextElemAdd{};
/// A run left without characters goes; the rest of a run keeps its matrix.
inline constexpr ContentWriteOp<15, void(HostElem text, std::int32_t by, std::int32_t character,
                                         std::int32_t count)>
    HostTextElemRemove{};
inline constexpr ContentWriteOp<16, HostElem()> HostTextElemNew{};
/// The run keeps what stands before the character, which is counted over the whole text; a new run behind it
/// gets the rest. Nothing changes on the page.
inline constexpr ContentWriteOp<51, void(HostElem text, std::int32_t run, std::int32_t character)>
    HostTextElemSplitRun{};
/// The codes of one character, or all of a run, become these bytes.
inline constexpr ContentWriteOp<53, void(HostElem text, std::int32_t by, std::int32_t index,
                                         const char* codes, std::int32_t bytes)>
    HostTextElemReplaceChars{};

// Making paths, clips, fonts and containers

inline constexpr ContentWriteOp<17, void(HostElem path, const std::int32_t* words, std::int32_t bytes)>
    HostPathElemSetData{};
inline constexpr ContentWriteOp<18, void(HostElem path, std::uint32_t paint)> HostPathElemSetPaintOp{};
inline constexpr ContentWriteOp<19, HostElem()> HostPathElemNew{};
inline constexpr ContentWriteOp<24, void(HostClip, std::int32_t position, HostElem)> HostClipAddElem{};
inline constexpr ContentWriteOp<26, HostClip()> HostClipNew{};
/// A font with a new dictionary in the document that was opened last.
inline constexpr ContentWriteOp<34, HostFont(const HostFontAttrs*, std::int32_t size, std::int32_t firstCode,
                                             std::int32_t lastCode, const void* widths)>
    HostFontNewFromAttrs{};
/// The font of a dictionary that exists.
inline constexpr ContentWriteOp<35, HostFont(ObxObj dict)> HostFontOfObj{};
/// An inline dictionary is copied, without its "MCID"; one that the resources are to name is kept as it is.
inline constexpr ContentWriteOp<47, HostElem(HostAtom tag, const ObxObj* properties, std::int32_t isInline)>
    HostContainerNew{};
inline constexpr ContentWriteOp<48, void(HostElem container, const ObxObj* properties, std::int32_t isInline)>
    HostContainerSetDict{};
inline constexpr ContentWriteOp<1007,
                                void(HostElem container, const ObxObj* properties, std::int32_t isInline)>
    HostContainerSetProperties{};
inline constexpr ContentWriteOp<1008, void(HostElem container, HostAtom tag)> HostContainerSetTag{};
inline constexpr ContentWriteOp<50, void(HostElem container, HostContent)> HostContainerSetContent{};

/// The colour as red, green and blue, each from 0 to 1; good enough to tell light from dark.
inline constexpr HostOp<ContentPrivateTable, 18, void(const HostColorSpec*, HostFixed* out)>
    HostColorSpecToRGB{};

/// Lets go of the host's own content of a page, after its streams were replaced.
inline constexpr HostOp<PageContentTable, 4, void(HostPage, HostExtension)> HostPageReleaseContent{};
/// The page's content, one for all callers until it is released.
inline constexpr HostOp<PageContentTable, 9, HostContent(HostPage, HostExtension)> HostPageAcquireContent{};
/// Fills a word that goes back into HostContentToObj.
inline constexpr HostOp<PageContentTable, 1009, void(HostPage, std::uint32_t* flags)>
    HostPageGetContentFlags{};
