#pragma once
#include "ks/regions/region_page.h"

class zqXmlStore;

/// Takes from what "Evaluate Environment" has learned the columns that agree with the page's own separators,
/// and the places of its running head and foot.
void GetDocEnvironment(zqRegionPage& page);

/// The columns into which the separators of a set in the layout record divide the page's text, as far as the
/// page has these separators too. At most six.
std::vector<zqRect> GetDocConsistentColumns(const zqRegionPage& page, const zqXmlStore* set);

// For other callers.
/// The same of a record whose layout lists separators itself, outside any set.
std::vector<zqRect> GetDocColumns(const zqRegionPage& page, const zqXmlStore& record);
