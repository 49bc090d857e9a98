#pragma once
#include "host/viewer.h"

// Pictures by name, from the resources of the language library or the plug-in. An icon has up to three
// states: normal, disabled, pointed at; a file name tells it by N, D or H before its last point.

/// The bytes of NAME.png or NAME.bundle, for the caller to free; null when there are none.
void* mdGetDataFromName(const char* name, std::int32_t* size);
/// The same as a stream, which reads them when they are first asked for.
HostStream mdGetIconDataFromName(const char* name);
HostStream mdGetIconDataFromID(std::int32_t id);  ///< Icons have names, no numbers: null.

HostIconBundle mdCreateIconBundle6(std::int32_t kind, std::int32_t idN, std::int32_t idD, std::int32_t idH);
HostIconBundle mdCreateIconBundle6FromName(const char* nameN, const char* nameD, const char* nameH);
/// Finds the names of the other states by that of one, and keeps the bundle for the next call.
HostIconBundle miGetIconBundle6FromName(const char* name);
/// Draws one icon over another: for each state the pictures of the first, then those of the second.
HostIconBundle IconLayer(HostIconBundle bottom, HostIconBundle top);

// Bitmaps are the host's matter.
void* mdGetBitmap(std::int32_t id);
HostIconBundle mdGetIconBundle(std::int32_t id);
std::int32_t mdGetBitmapSize(void* bitmap);
void mdReleaseIconBundle(HostIconBundle bundle);
void mdReleaseBitmap(void* bitmap);
