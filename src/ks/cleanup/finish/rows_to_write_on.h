#pragma once

class zqCSO;

/// Lets the words that rows of dots or strokes belong to tell that there is room to write. Such rows have no
/// words in them: those of an answer stand below its question, and two to sign on beside each other, above
/// their names. A single one may as well part the texts around it.
void zqTellRowsToWriteOn(zqCSO& page);
