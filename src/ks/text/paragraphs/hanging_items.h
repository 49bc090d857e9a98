#pragma once

class zqTextLine;

/// Whether a line begins right where the text of an item does behind its label, and neither is typed alone.
bool zqIsBelowTextOf(zqTextLine& item, zqTextLine& line);

/// Whether the text of an item hangs behind its label, and after the end of a sentence a line begins no
/// further in than the label: there begins another text. The further lines of the item, and of those with
/// labels above and below its own, tell whether it hangs. Where none has any, the label may stand in as the
/// first line of a paragraph does: only after a bullet is a line further out another text. Below a large
/// number the text of its item may go on.
bool zqIsBelowHangingItem(zqTextLine& item, zqTextLine& last, zqTextLine& line);
