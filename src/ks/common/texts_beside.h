#pragma once
#include <span>
#include <vector>

class zqCSO;
class zqTextLine;

// Texts side by side are read one after the other, where the rows of a table are read across. Often their
// lines stand in rows, too; then the sentences tell.

/// The lines of a text, or the pieces of these, as they were written.
using zqTextPieces = std::span<zqTextLine* const>;

/// Whether two pieces stand on one baseline, nearly: a change of font can begin a piece in the midst of a
/// line, and a raised or lowered sign does.
bool AreInRow(zqTextLine& a, zqTextLine& b);
/// Whether each text was written as a whole, where a table is written row by row. One may stand between two
/// parts of another.
bool AreWrittenInTurn(std::span<const std::vector<zqTextLine*>> texts);
/// Whether two lines end with a number each, as "from 8.30" and "at 9" do: they tell when or how much of what
/// stands beside them, and no sentence goes on, though both begin with a small letter.
bool EndWithNumbers(const zqTextLine& line, const zqTextLine& next);
/// Whether a sentence of some words goes on from one line to the next.
bool IsRunningText(zqTextPieces text);
/// Whether most lines say something by themselves, or where somebody is reached. Where they are single words,
/// as the days of opening hours, what stands beside each belongs to it.
bool SaysMoreThanNames(zqTextPieces text);
/// Whether two texts begin in the same type.
bool LookAlike(const zqCSO& a, const zqCSO& b);
/// Whether its first line is a title, in bold or larger letters than its last one.
bool HasTitleOfItsOwn(zqTextPieces text);
/// Whether it is running text below a title of its own.
bool IsArticle(zqTextPieces text);
/// Whether each text side by side that has several lines is running text, so that these are no rows. A single
/// text tells nothing of what it stands beside, and neither do the boxes to be ticked beside a question.
bool HoldRunningTexts(std::span<const std::vector<zqTextLine*>> texts);
/// Whether some texts side by side are typed and others are not, as commands and what they do: each line
/// belongs to what stands beside it, though both may begin small.
bool AreCommandsBesideTexts(std::span<const std::vector<zqTextLine*>> texts);
/// Whether one of two texts is a list or a program, and the other one runs on beside its entries, as a remark
/// does beside the hours of a day. They make no rows.
bool AreEntriesBesideText(std::span<const std::vector<zqTextLine*>> texts);
/// Whether texts side by side say the same of different people, as the signatures below a contract do: lines
/// of all begin alike, as in "Name: ..." or with a date, and those of one text each in its own way. In the
/// columns of a table it is the other way round.
bool AreTwins(std::span<const std::vector<zqTextLine*>> texts);
/// Whether a text is the whole address of somebody, such as a customer on an invoice: a name, a street or box
/// with its number, the place with its postcode, and at most the country, a telephone number and the like. It
/// is read as one, whatever stands beside it. In a table of places the cells have no name.
bool IsPostalAddress(zqTextPieces text);
