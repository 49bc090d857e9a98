#pragma once
#include <vector>

class zqContainer;
class zqCSO;
struct zqFieldName;

/// Moves the elements of a page's fields to the texts that they are heard with, which the names tell, one for
/// each field. The tab key follows the elements. Most fields come in the order of their texts. Where they do
/// not, an order that a person can follow is kept, and a field stands behind its predecessor; one that leads
/// to and fro gives way to the texts. Only a field that is all that a table's cell holds stays there in any
/// case.
void PlaceFields(zqCSO& page, const std::vector<zqContainer*>& fields, const std::vector<zqFieldName>& names);
