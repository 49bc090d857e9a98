#pragma once
#include <cstddef>

class zqCSO;
class zqKS;

/// Makes artifacts of the stamps on a page, such as "Copy": large words that run at a slant across its lines.
/// They go before regions and tables are looked for, as they lie on the text of many. False when the source
/// cannot go on.
bool SetStampsAside(zqKS& source, zqCSO& page);

/// What stamps say on one page, however often. Where slanted lines say more different things, they are a
/// text.
constexpr size_t zqMostSaidByStamps = 3;
