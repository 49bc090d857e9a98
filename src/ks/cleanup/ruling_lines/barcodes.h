#pragma once

class zqCSO;
struct zqRulingPage;

/// Looks for one barcode among the line objects of a direction, and adds it to the page's beams.
void FindBarcodes(zqRulingPage& page, bool horizontal);
/// Whether the object is a bar of a barcode found; ask before other beams are added.
bool BarcodeLine(const zqRulingPage& page, const zqCSO& object);
