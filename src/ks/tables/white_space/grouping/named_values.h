#pragma once

namespace wst {
struct zqWSTPage;

/// Makes a table of the values of a form that have their names below them in small letters. Each is one cell
/// with its name, and names are no heads of what stands further down.
void MakeTablesOfNamedValues(zqWSTPage& page);

}  // namespace wst
