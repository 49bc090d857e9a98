#pragma once
#include "host/types.h"
#include "run/messages.h"

// The texts that a user sees. Each is named by its string index, strID("IDS_OK"), and read through the host
// from the language library in force, or from the plug-in's own tables.

/// The place of a text's key in the one list of keys (run/messages.h).
enum StrIDS : std::int16_t {};
consteval StrIDS strID(std::string_view key) { return StrIDS(stringIndex(key)); }

extern "C" {

/// Fills the buffer with the text in the encoding of the user interface and answers it. An empty text answers
/// null with an empty buffer; an index beyond the last answers null and leaves the buffer as it is.
char* miGetZString(StrIDS id, char* buffer, std::uint16_t size);
char* mdGetString(StrIDS id, char* buffer, std::uint16_t size);
/// Sets a host text, which the caller made; null does nothing.
void miGetQXText(StrIDS id, HostText text);
void miGetZStringEx(StrIDS id, HostText text);

// By key. The Raw functions read from the module whose resources are current; the others make the language
// library's or the plug-in's current first.
char* miGetZStringRaw(const char* key, char* buffer, std::uint16_t size);
void miGetZStringExRaw(const char* key, HostText text);
char* miGetZStringFromStrID(const char* key, char* buffer, std::uint16_t size);
void miGetZStringExFromStrID(const char* key, HostText text);
void miAddZString(const char* key, HostText value);

/// The host's suite behind the string tables: acquired at the first look-up, released when the plug-in
/// unloads.
void AcquireZStringSuites();
void ReleaseZStringSuites();

}  // extern "C"
