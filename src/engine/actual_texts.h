#pragma once

class zqDocSession;
class zqPage;
class zqPDFBase;
class zqPDFData;

// Marked content may say what its glyphs stand for: a ligature, a flag, small capitals. The analysis
// dissolves it and gives the text to a structure element, where it finds one that fits. But who searches or
// copies reads the page's content and not its structure, so the text is written there again, round the very
// same glyphs.

/// After the page was loaded.
void NoteActualTexts(zqPage& page, zqDocSession& fonts);
/// Before anything is written. Where they can, the glyphs themselves are made to say the text and need no
/// element for it: browsers give each small capital and each ligature a text of its own. An accent that its
/// letter says is only drawn.
bool TellActualTextsByGlyphs(zqPage& page, zqPDFData& writer);
/// Before the marks of its runs are written: a blank, or the bar of a fraction, that is added within such a
/// text must be part of it.
void AddBlanksToActualTexts(zqPage& page);
/// When no run is cut any more.
bool RestoreActualTexts(zqPage& page, const zqPDFBase& writer);
