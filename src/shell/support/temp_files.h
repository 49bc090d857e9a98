#pragma once
#include "host/types.h"

// Temporary files. Each lies alone in a folder of its own, so that it can bear the name that a user expects.

/// A path for a new file of that name (the part behind the last "/"); null when the folder cannot be made.
HostPath miCreateQXTempFile(HostText name, HostFileSys* fileSys);
HostPath miCreateTempFile(const char* name, HostFileSys* fileSys);
/// Removes the file and its folder and releases the path.
void miDestroyTempFile(HostFileSys fileSys, HostPath path);
