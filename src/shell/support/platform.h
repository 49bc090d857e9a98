#pragma once
#include <cstdint>

#include "host/viewer_ui.h"
#include "shell/support/texts.h"

// The operating system and the desktop. The language of the texts is chosen here, once, at start-up.

typedef struct _GtkWidget GtkWidget;

/// The plug-in's own module, as the host gives it to the entry: what dlopen answered for it.
inline void* gHandle = nullptr;

/// The invisible window that mdInitUtils (desktop.h) makes; null before.
inline GtkWidget* gParentWindow = nullptr;

/// Chooses the language by the host's preference or the environment variable QUOR_LANG and loads its library.
/// What cannot be loaded means English; always true.
bool mdInit();
bool mdCommonInit();
void mdTerm();
void mdAbout();

/// The module with the texts in force: the language library, or the plug-in itself. Null before mdInit.
void* mdGetLocaleDependentResourceHandle();
void mdSetLocaleDependentResourceHandle(void* handle);

void dbgprintf(const char* format, ...);
void mdAssert(...);
void mdOutputDebugString(const char* text);

// Texts and numbers.
/// Below, equal, above: -1, 0, 1.
std::int32_t mdStricmp(const char* a, const char* b);
/// A button's title without the marks of its shortcut.
char* mdGetButtonString(StrIDS id, char* buffer, std::uint16_t size);
/// Swaps the bytes of each pair; an odd last byte is not copied.
void mdSwab(const char* from, char* to, std::int32_t size);
/// A number written with a point, whatever the user's decimal separator is, and back.
double mdAtof(const char* text);
void FloatToCString(char* buffer, std::uint32_t size, const char* format, double value);
/// Between UTF-8 and the encoding of the C locale, into memory of the host; what cannot be converted is
/// copied.
char* unix_locale_from_utf8(const char* text);
char* unix_locale_to_utf8(const char* text);
/// Whether a text is free of the characters by which a shell starts, redirects or expands something. It may
/// still hold quotation marks, backslashes and line ends: put it between apostrophes.
bool mdIsCommandLineSafe(const char* text);

// The screen.
struct HostColor {
  std::int32_t space;
  HostFixed component[3];
};
std::int32_t mdGetSystemScrollWidth();
bool mdGetSystemHighlightColor(HostColor* color, bool light);
void mdFillWindowRect(...);

// The network.
/// Stores the first address in dotted form; false when the name is unknown or the time is over. 0 seconds: no
/// limit.
bool mdNetworkResolveHostname(const char* name, char* address, std::uint32_t seconds);
bool mdNetworkCanConnect(const char* address, std::uint16_t port, std::uint32_t milliseconds);

// Files.
struct DirectoryListing {
  char** entries = nullptr;
  std::int32_t capacity = 0, count = 0, next = 0;
};
/// Collects the paths of the entries whose names match the pattern and answers the first.
const char* mdReadDir(const char* directory, const char* pattern, DirectoryListing* listing);
const char* mdReadNext(DirectoryListing* listing);
void mdCloseDir(DirectoryListing* listing);
std::int32_t mdChdir(const char* path);
inline constexpr std::uint32_t kAppDirSize = 1024;
/// The folder of the plug-in's file, into a buffer of kAppDirSize bytes.
void mdGetAppDir(char* buffer);
HostPath miCreatePathNameOfPluginBinary();
bool UnixGetProductVersion(std::int32_t* major, std::int32_t* minor, std::int32_t* patch, char* date);
