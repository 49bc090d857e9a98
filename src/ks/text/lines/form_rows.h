#pragma once
#include <string_view>

class zqCSO;
class zqTextLine;

// The rows of a form that is filled in line by line, as that for a tax. Each tells its number twice: before
// its words, and before the place for the answer, to which a gap or dots lead. Or it tells it once, behind that
// place.

/// Whether a text is such a row: "8a Taxable interest ..... 8a", and below it "b Tax-exempt interest .....
/// 8b".
bool zqIsFormRow(std::string_view text);
/// Whether a text line is one, and a field for the answer stands behind it.
bool zqIsFormRow(zqCSO& line);
/// The same for one of several lines.
bool zqIsFormRow(zqTextLine& first, zqTextLine& last);
/// Whether one begins with the line. Where only its end tells a number, it may begin some lines further up.
bool zqBeginsFormRow(zqCSO& line);

/// Joins what stands in a row from its first number to the last into one text line, however far it is apart
/// and whatever rules and fields part it. False when a piece cannot be moved.
bool zqJoinFormRows(zqCSO& page);
