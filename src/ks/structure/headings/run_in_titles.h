#pragma once
#include "model/struct_data_records.h"

class zqCSO;

// "7. Consent.—Who asks for it ..." in a law, or larger words in a leaflet: the title of a section stands
// on the first line of its text. Its page puts what may be one into a container "RunInTitle", and leaves a
// record of it with that of the paragraph. Whether such titles name the sections of the document, or the
// items of a list, only all of them tell.

/// Parts those that name sections from their texts: they become paragraphs of their own, with records, and
/// are headings. The other containers go. False when the tree refuses it.
bool PartRunInTitles(zqPgPtrArray& records, zqCSO& document);
