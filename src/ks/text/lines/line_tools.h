#pragma once
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "engine/ks.h"
#include "model/cso.h"
#include "run/run_types.h"

class zqParagraph;
class zqTextLine;
class zqTextRun;

/// For a source that puts text back: it runs whatever has been found out about the page since the text was
/// taken away.
inline constexpr uint32_t zqRunOnEveryPage = zqRunOnPartlyLoaded | zqRunOnUserProperties | zqRunOnDifficult;

/// Whether that is the size of an exponent of such letters, or of an index.
inline bool zqIsScriptSize(int64_t em, int64_t letters) { return 100 * em <= 85 * letters; }

/// Whether a text is one sign that is no letter and no number, also one from a font that knows no name for
/// it.
bool zqIsOneSign(std::wstring_view text);

/// Sorts a line's kids by where they start along it; kids that start together keep their order. False when
/// one cannot be moved.
bool zqSortAlongLine(zqTextLine& line);

/// In the 8-bit text of a line, a label such as "б)" reads as the Latin one that counts as much. Other
/// letters of such alphabets have no form there, and a minus sign that stands for the dash of an item has
/// none either. In text from the right its brackets open and close as they are read, however they are stored.
void zqNameLabel(zqTextLine& line);

/// Whether a is read before b: it stands in a higher row, or wholly before b in the same one. below tells how
/// far a's baseline lies below b's. "One row" holds for neighbours, not for the first and the last of many,
/// so it is no order: select with it, never sort.
bool zqIsReadBefore(zqCSO& a, zqCSO& b, double below, double rowTolerance);

/// The places of texts by which they follow each other down the page, in the order of the list: their
/// baselines. Turned text has its own on the other axis, which says nothing among rows: at the left of these,
/// as the title of an axis, it is read before all of them, and tears no paragraph.
std::vector<double> zqPlacesInRows(const std::vector<zqCSO*>& texts, double (*baselineOf)(zqCSO&));

/// What begins behind each wide gap of a line, as behind a tab. A formula has no words there, so nothing.
std::vector<zqTextRun*> zqBehindGaps(zqTextLine& line, int32_t heights = 1);
/// Whether a line begins below such a text in the line above.
bool zqHangsAtGap(zqTextLine& above, const zqTextLine& line);

/// A new paragraph of these lines, at least one. It goes to the place of the first line, or right after an
/// object. Null when the lines cannot be moved.
zqParagraph* zqMakeParagraph(const std::vector<zqTextLine*>& lines, zqCSO* after = nullptr);

/// Puts what another line holds into this one, where it stands, and deletes that. False when it cannot be
/// moved.
bool zqJoinPiece(zqTextLine& line, zqTextLine* piece);

/// Puts lines in order from top to bottom, and those together again that wide gaps had cut. False when one
/// cannot be moved.
bool zqJoinRows(std::vector<zqTextLine*>& lines);
