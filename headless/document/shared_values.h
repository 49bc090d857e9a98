#pragma once
#include <qpdf/QPDF.hh>

namespace headless {

/// Reads all objects of a large file, and lets equal numbers and names in them be one object.
///
/// The library reads them all anyway as soon as a new one is made, keeps them, and spends two hundred bytes
/// on each width of each font. Small files are left alone: there the walk costs more than it saves.
void shareEqualValues(QPDF&);

}  // namespace headless
