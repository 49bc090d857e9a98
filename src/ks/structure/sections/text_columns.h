#pragma once

class zqCSO;

/// Finds the text columns of a kid of the document from where its paragraphs, figures and tables begin.
/// Whatever lies wholly in columns carries their widths and gaps afterwards: the object itself, or new "Sect"
/// containers inside it. False when the tree refuses a move.
bool MarkTextColumns(zqCSO& object);
