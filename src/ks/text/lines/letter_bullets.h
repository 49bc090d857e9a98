#pragma once

class zqCSO;

/// Where the font for bullets was not at hand, each of them reads as the letter at its place, such as "l" for
/// a disc, or is a large full stop, and the circles to tick in a typed form are the letter "O". From now on
/// it reads as a bullet, is heard as one, and stands in the line of its text. Works on the lines of a page as
/// they were made of its runs; false when one cannot be changed.
bool zqNameLetterBullets(zqCSO& page);
