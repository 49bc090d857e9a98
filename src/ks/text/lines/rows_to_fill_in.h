#pragma once

class zqCSO;
class zqTextLine;

// The rows of a form that is printed and filled in by hand: "Name ______ First name ______", or "Can you
// swim? ☐ yes ☐ no". Each is read on its own, and together they are no table, however far their words stand
// apart.

/// Whether a line is a row of answers with their boxes, and no item of a list: "☐ yes ☐ no".
bool zqIsRowOfChoices(const zqTextLine& line);

/// Whether a text line is one: it ends with a place to write on, or boxes to be ticked stand behind its
/// words.
bool zqIsRowToFillIn(zqTextLine& line);

/// Joins what stands on both sides of a place to write on into one text line, and the answers with their
/// boxes to the question before them. False when a piece cannot be moved.
bool zqJoinRowsToFillIn(zqCSO& page);
