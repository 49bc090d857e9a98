#pragma once

namespace wst {

struct zqWSTPage;

/// Tables whose rows have an account of what they tell below them, which runs on across the columns.
void MakeTablesWithAccounts(zqWSTPage& page);

}  // namespace wst
