#pragma once
#include <string_view>
#include <vector>

#include "host/types.h"

namespace headless {

/// The tables that only some hosts have. This one offers each while it is switched on; a plug-in may keep
/// what it has found, so switch before it is loaded.
struct OptionalTables {
  bool forms = false;
  std::vector<ObxObj> newFields;  ///< The annotations that "Forms" was told of.

  bool features = false;
  bool wantsQuiet = false;  ///< What "FeatHFT" answers: no reports, and no messages but errors.

  bool scripts = false;
};
OptionalTables& optionalTables();

/// Null for any other name, and while the table is switched off.
HostTable findOptionalTable(std::string_view name);

}  // namespace headless
