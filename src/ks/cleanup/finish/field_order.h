#pragma once
#include <vector>

class zqContainer;
class zqCSO;
struct zqFieldName;

/// Moves the elements of a page's fields to the texts that they are read with. They come in their author's
/// order, in which the tab key visits them, and keep it: each field stands at the best text that leaves most
/// others at theirs, and one without such a text behind its predecessor. Only a field that is all that a
/// table's cell holds stays there in any case, and a box to tick goes to the answer beside it before it is
/// heard with that of another box. Where the order runs up the page, nobody has set one, and the texts
/// decide. The names are those of the fields, one for each.
void PlaceFields(zqCSO& page, const std::vector<zqContainer*>& fields, const std::vector<zqFieldName>& names);
