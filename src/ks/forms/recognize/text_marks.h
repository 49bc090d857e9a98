#pragma once
#include <cstddef>
#include <string_view>
#include <vector>

#include "model/forms/form_types.h"

class zqTextLine;

// Many forms type their fill-in lines and check boxes: with underscores, dashes or dots, and with box
// characters.

/// What a stretch of text shows: a line, a box, or just text. Blanks alone are of no kind.
struct zqTextMark {
  zqFormType kind = zqFormNone;
  zqLineType line = zqLineType::kNone;
  zqBoxShape shape = zqBoxNone;

  bool operator==(const zqTextMark&) const = default;
};

/// The first piece of a narrow text, and its length with the blanks before it. Blanks after a line or a box
/// belong to that. True when another piece follows.
bool ClassifyAsciiArt(std::string_view text, size_t& length, zqTextMark& mark);

/// Whether a text is little more than a number, as of a page or a line: dots before it may only lead the eye
/// there. Where more dots follow, it is the label of a place to write in.
bool IsNumberLedTo(std::string_view text, bool dotsFollow);
/// Unless the text in front of them ends so: then they are a place to write in.
bool EndsWithColon(std::string_view text);

struct zqMarkedPiece {
  zqTextLine* line;
  zqTextMark mark;
};

/// Cuts a text line of the page into lines of one piece each. Dots before a number are no
/// fill-in line; and what cannot be cut is text.
std::vector<zqMarkedPiece> ExtractAsciiArt(zqTextLine& line);
