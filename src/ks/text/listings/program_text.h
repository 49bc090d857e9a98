#pragma once
#include <vector>

#include "foundation/rect.h"

class zqCSO;
class zqTextLine;
class zqTextRun;

/// Program text: commands, the lines of a program or of a file, as they were typed. Its lines begin and end
/// anywhere, so nothing that tells paragraphs, tables, lists and headings from each other holds for them.
///
/// It is set in letters of one width, and full of signs that sentences and figures do without. A letter or a
/// form can be typed, too, and stays what it is. So does most of what stands in a line of its own. On a page
/// whose sentences are not typed, a tint of its own shows what is program text, and what a program has
/// answered. So does a prompt above an answer.
///
/// Text in figures and tables is left out, and so are the running heads and feet above and below a listing.
/// What a program answers at a prompt may go on on the next page, so isAnswer is told whether the page before
/// ended in that, and tells the same of this one.
struct zqListing {
  zqRect place;
  std::vector<const zqCSO*> notes;  ///< lines that stand beside its shorter ones, and are none of it
};
std::vector<zqListing> FindProgramText(zqCSO& page, const std::vector<zqRect>& headsAndFeet, bool& isAnswer);
/// Percent of a line that lies in the place of the listing to which it belongs.
inline constexpr int32_t kLeastOfLineInListing = 70;

/// The number of a program's line, in small figures before it; null when the line has none.
zqTextRun* LineNumberIn(zqTextLine& line);

/// Whether a line that lies in the rectangle of such a table is one of its notes.
bool IsNoteBeside(zqCSO& listing, const zqCSO& line);

/// Whether a table stands for a listing while the page is divided into blocks; see "Find Program Text".
bool IsListing(zqCSO& table);
inline constexpr char kListingTag[] = "Code";
