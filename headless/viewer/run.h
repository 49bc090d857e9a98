#pragma once
#include <string>

#include "host/types.h"

namespace headless {

/// How a menu command ended.
enum class Ending {
  succeeded,
  failed,    ///< The user was told why.
  disabled,  ///< The plug-in does not offer it for this document.
  missing,   ///< No such menu item.
};

/// Shows the document and runs the menu item of that name on it. The document is changed, not saved.
Ending runMenuCommand(const std::string& item, HostDoc);

/// Why a command may be disabled for the document, as far as the host can tell; else empty.
std::string refusal(HostDoc);
/// Whether the document says that it has tags, whether it has any, and both.
bool saysTagged(HostDoc);
bool hasTags(HostDoc);
bool isTagged(HostDoc);

}  // namespace headless
