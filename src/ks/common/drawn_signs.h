#pragma once
#include <set>
#include <string_view>
#include <vector>

#include "ks/common/geometry.h"

class zqCSO;
class zqGraphic;

// Small drawings that stand for a word: the ticks and dots of a table, the boxes of a form.

/// Whether one line goes once round most of its rectangle, as that of a box with round corners or of a dot
/// does. An arrow or a letter leaves out more.
bool GoesRoundItsBox(const zqGraphic& path);
/// Whether a path is a frame: stroked, or one rectangle cut out of another.
bool IsFrame(const zqGraphic& path);

/// The character that drawings in one place stand for together: a box, empty or ticked, a tick, a cross, a
/// dot, a ring or a dash. Letters may draw a box, too. 0 for all others. How large they may be is for the
/// caller to say.
wchar_t SignOf(std::vector<const zqCSO*> drawings);

/// Such a character, and what draws it.
struct zqDrawnSign {
  wchar_t character = 0;
  zqRect place;
  std::vector<zqCSO*> parts;
};

/// The lines of a page that are items of a list whose bullets are drawn. Several of these are alike and stand
/// below each other, each before its text. So may the dots of places on a map, but their names are short.
std::set<const zqCSO*> ItemsWithDrawnBullets(zqCSO& page);

/// How far the next key to a chart may stand, in the same row or column.
inline constexpr int32_t kNextKey = 2 * zqUnitsPerInch;
/// Whether two boxes are keys to the parts of a chart: they are alike but for their paint.
bool AreKeys(const zqDrawnSign& box, const zqDrawnSign& other);
/// What a sign stands for beside another one: a box that is black all over is ticked where the other is
/// empty, as large, and in the same row or column. Else it stays what it is.
wchar_t SignBeside(const zqDrawnSign& sign, const zqDrawnSign& other);

/// What the bar of a fraction is read as, and a line that is the underscore of a name.
inline constexpr wchar_t kFractionBar = L'/';
inline constexpr wchar_t kUnderscore = L'_';

/// Whether a character is a box to be ticked, or one that is.
bool IsTickBox(wchar_t sign);
/// What an empty box stands for in which a mark was typed: one that is ticked. 0 for other texts and boxes.
wchar_t BoxWithMark(wchar_t box, std::wstring_view text);
/// What a ring stands for that is there to be ticked, or is: a box as any other. 0 for other signs.
wchar_t TickBoxOf(wchar_t ring);
/// Whether a text is nothing but such a sign. In a table it is a value, as a number is.
bool IsSign(std::wstring_view text);

/// What a listener is told of such a sign, in the language of a code such as "en-GB": many screen readers
/// pass over the character itself, which is the answer for languages that are not known here.
std::wstring_view NameOfSign(wchar_t sign, std::string_view language);
