#pragma once

class zqCSO;

/// Makes a picture of each drawing that is set in type. Its letters give themselves away by their places, as
/// nobody sets words there:
/// - the fonts of charts have a glyph for each slice, which lie over each other in one place;
/// - slanted lines are set piece by piece in a font that tells no characters. Those that break a box
///   whose content is longer than drawn are decoration, and the boxes keep their rules;
/// - the men and squares of a game's board touch each other on all sides;
/// - notes stand on the lines of a stave, whose lines go with them, also where the notes are drawn. The words
///   of the song stay text;
/// - the points of a chart are one sign, again and again, that keeps to no rows and columns.
///
/// The letters come back before the page is written. That nobody hears what they are in other fonts, they say
/// nothing then. Paths have to be broken up before. False when memory has run out.
bool HoldDrawnLetters(zqCSO& page);

/// Once they are back: those in a figure that has lines or pictures, too, become decoration, which is silent.
/// So who copies or searches the page finds the letters that it always had. Where a figure has nothing else,
/// as a board, they stay its content. False when memory has run out.
bool SetDrawnLettersAside(zqCSO& page);
