#pragma once
#include <cstdio>

#include "shell/support/encoded/encoded_string.h"

// Lines and values in files, and the parts of their names.

/// Reads the next line that is not empty, from the position on. Answers the position behind it, or -1 at the
/// end and after an error.
std::int32_t QXFileGetLine(HostFile, EStr line, std::int32_t position);

/// Copies what stands between key and endKey, as much as fits. White space inside the two keys is passed
/// over. False when the input ends first.
bool miFfind(std::FILE*, const char* key, const char* endKey, char* buffer, std::int32_t size);

// Names of eight characters and extensions of three, with "/" between them.
bool miIsValidDOSChar(char);
/// Begins with a drive, such as "C:".
bool miIsValidDOSPath(const char* path);
/// A relative path.
bool miIsValidDOSDIPath(const char* path);

/// Cuts the path itself at its last "/" and the last "." behind that. Folder and extension become null when
/// there is none.
char* miFNBreak(char* path, char** folder, char** name, char** extension);
/// The path with the parts that are not null in place of its own; without any extension, no point. out must
/// have room for all four texts and three more bytes.
void miFNDerive(const char* path, const char* folder, const char* name, const char* extension, char* out);

/// The device-independent text of the path.
void miQXPathNameToString(HostPath, HostFileSys, EStr out);
