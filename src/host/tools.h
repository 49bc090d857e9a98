#pragma once
#include "host/op.h"

// The small tables: encodings, the desktop, speller, forms, features, reflow and scripts. All but the first
// two may be absent; ask for the operation before calling it.

struct HostDateTime;

struct ToolTable {
  static constexpr const char* name = "CoreTool";
  static constexpr unsigned top = 401;
};
struct UnixTable {
  static constexpr const char* name = "Unix";
  static constexpr unsigned top = 24;
};
struct SpellTable {
  static constexpr const char* name = "Spell";
  static constexpr unsigned top = 22;
};
struct FormTable {
  static constexpr const char* name = "Forms";
  static constexpr unsigned top = 5;
};
struct FeatureTable {
  static constexpr const char* name = "FeatHFT";
  static constexpr unsigned top = 5;
};
struct ReflowTable {
  static constexpr const char* name = "FLOWReflow";
  static constexpr unsigned top = 1;
};
struct ScriptTable {
  static constexpr const char* name = "QuorScriptInterface";
  static constexpr unsigned top = 1;
};

template <unsigned Selector, class Signature>
using ToolOp = HostOp<ToolTable, Selector, Signature>;
template <unsigned Selector, class Signature>
using UnixOp = HostOp<UnixTable, Selector, Signature>;
template <unsigned Selector, class Signature>
using SpellOp = HostOp<SpellTable, Selector, Signature>;

/// A page area to be drawn into a bitmap: grey, one bit for each pixel, rows from top to bottom, the leftmost
/// pixel in the highest bit, ink 0.
struct HostDrawing {
  HostMatrix pageToPixels;
  std::int32_t left, top, right, bottom;  ///< The bitmap's bounds in pixels.
  HostRect page;
  unsigned char* bits;
  std::int32_t rowBytes;
};

/// Answers of the two conversions.
enum HostConvertStatus : std::int32_t {
  kHostConverted = 0,
  kHostConvertNoRoom = 2,  ///< The output did not fit; the size needed is told.
  kHostConvertNoMemory = 4,
};

inline constexpr ToolOp<3, std::int32_t(const char* bytes, std::int32_t length, HostEncoding,
                                        std::uint16_t* out, std::int32_t capacity, std::int32_t* count)>
    HostEncodingConvert{};
/// loss tells whether characters had to be replaced.
inline constexpr ToolOp<4,
                        std::int32_t(const std::uint16_t* units, std::int32_t count, HostEncoding, char* out,
                                     std::int32_t capacity, std::int32_t* length, HostBool* loss)>
    HostEncodingConvertEx{};
/// The first occurrence of the pattern in the text, or null.
inline constexpr ToolOp<9, const std::uint16_t*(const std::uint16_t* text, const std::uint16_t* pattern)>
    HostUnitsFind{};
inline constexpr ToolOp<59, HostEncoding(const std::uint16_t* units, std::int32_t bytes)>
    HostEncodingGetBest{};
inline constexpr ToolOp<218, HostTable(HostAtom name, std::uint32_t version)> HostToolTableGet{};
/// Draws a page area; answers the bitmap when it was drawn. Object and last argument are null.
inline constexpr ToolOp<281, void*(HostPage, ObxObj none, HostDrawing*, void* unused)> HostPageDrawArea{};
inline constexpr ToolOp<327, void(HostDateTime* out)> HostTimeGetLocal{};
/// Not 0 when the document's fonts must not be edited.
inline constexpr ToolOp<401, std::int32_t(HostDoc)> HostDocForbidsFontEdits{};

/// The plug-in's file; the host keeps the text.
inline constexpr UnixOp<7, const char*(HostExtension)> HostPluginGetPath{};
/// The host's title of a common button.
inline constexpr UnixOp<14, const char*(const char* button, const char* title)> HostButtonGetTitle{};
inline constexpr UnixOp<23, void*(HostViewDoc)> HostUnixGetParentWindow{};
inline constexpr UnixOp<24, void*()> HostUnixOp24{};

// Words are bytes of Windows-1252. A language is a code such as "en" or "de-CH".
/// Whether the dictionary of any of the languages knows the word.
inline constexpr SpellOp<2, HostBool(HostViewDoc active, const char* word, void* unused, std::int32_t length,
                                     const char* const* languages, std::int32_t count)>
    HostSpellCheckWord{};
/// Tells for each language how many of the words it knows. They are in small letters, with blanks between
/// them.
inline constexpr SpellOp<16, void(const char* words, std::int32_t count, const char* const* languages,
                                  std::int32_t* known)>
    HostSpellCheckWords{};
/// The languages that have a dictionary; the host keeps the list. Answers 0 when there are none.
inline constexpr SpellOp<22, std::int32_t(const char* const** languages, std::int32_t* count)>
    HostSpellGetDictionaries{};

/// Told of every form field that was made, by its annotation.
inline constexpr HostOp<FormTable, 5, void(ObxObj annotation)> HostFormFieldWasMade{};
/// Not 0: no report, and only errors are told.
inline constexpr HostOp<FeatureTable, 5, std::int32_t()> HostFeatureWantsQuiet{};
/// Not 0 while the view is reflowed.
inline constexpr HostOp<ReflowTable, 1, std::int32_t()> HostReflowIsActive{};
inline constexpr HostOp<ScriptTable, 1,
                        HostEncoding(const std::uint16_t* units, std::int32_t bytes, HostEncoding preferred)>
    HostScriptGetBestEncodingWithPref{};
