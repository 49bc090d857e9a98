#pragma once
#include <cstdint>
#include <string_view>

class zqCSO;
class zqTextLine;

/// Whether the sentence of a line surely goes on in the next one, by the words alone: a name or a number may
/// begin another. Where letters have no cases, text goes on that ends in no full stop: ask only for lines
/// that are full.
bool SentenceGoesOn(std::wstring_view line, std::wstring_view next);
/// The same where nobody knows whether the line is full: only with a small letter.
bool GoesOnWithSmallLetter(std::wstring_view line, std::wstring_view next);
/// The same of a line and the one right below it.
bool GoesOnWithSmallLetter(zqTextLine& line, zqTextLine& next);
/// Whether a text ends in the midst of a word, as its hyphen tells.
bool EndsInWord(std::wstring_view text);
/// Whether a quotation goes on from one text to the next, by its marks.
bool QuotationGoesOn(std::wstring_view text, std::wstring_view next);
/// Whether a remark in brackets does, which is closed in the next text.
bool RemarkGoesOn(std::wstring_view text, std::wstring_view next);
/// Of two lines of a region, also by their places. One that does not stand right below, in letters as large,
/// begins another sentence, and so does one whose first word would have fitted above.
bool SentenceGoesOn(zqTextLine& line, zqTextLine& next);

/// Whether a sentence may run from one line into the next by the words alone: with a small letter, or after a
/// comma.
bool MayGoOn(const zqTextLine& line, const zqTextLine& next);

/// Whether a line was read from a scan. What it says of the size of its letters is rough.
bool IsRecognised(const zqTextLine& line);
/// Whether a line stands right below another, at most a line apart, and in letters about as large.
bool StandsBelow(zqTextLine& line, zqTextLine& next);
/// Whether a text was wrapped between two such lines: the blank is left at which that was done.
bool IsWrapped(zqTextLine& line, zqTextLine& next);
/// Where a line has to end: at textEnd, or before that at a picture or table round which the text runs, or at
/// its caption.
int32_t RoomEnd(zqTextLine& line, int32_t textEnd);
/// Whether a line was stretched to where the text ends: others end right there, too, and in some of them a
/// sentence goes on.
bool IsJustified(zqTextLine& line);
/// Whether the lines around this one fill their measure and it does not, as only the last one of a text.
bool EndsJustifiedText(zqTextLine& line);
/// Whether a line ends although the next one's first word would have fitted before the end of the text:
/// there ends a paragraph, or an author wanted the break.
bool EndsEarly(zqTextLine& line, zqTextLine& next, int32_t textEnd);
/// Of a text that reaches as far as the lines around.
bool EndsEarly(zqTextLine& line, zqTextLine& next);
/// Whether a line of a script without blanks ends early. In such text each line of a paragraph but its last
/// is full.
bool IsLastLine(zqTextLine& line, zqTextLine& next, int32_t textEnd);
/// Whether a line is the title of a text, whose first two lines these are: the text fills the first of them,
/// and would have begun beside the title.
bool IsTitleOf(zqTextLine& title, zqTextLine& first, zqTextLine& second);
/// Whether the first word of a text is an address of the web or of mail. It begins small wherever it stands,
/// also below a title.
bool BeginsWithAddress(std::wstring_view text);
/// "© 2008 Harbour Trust", also behind the word itself. It has no full stop.
bool IsCopyrightNotice(std::wstring_view text);
/// Whether a text ends with a full stop or a colon, also in quotation marks or before the number of a note.
/// So do most that end with an address or a fraction.
bool EndsWithStop(std::wstring_view text);
/// Whether a line reaches about as far as the text around it, or as its region where it stands alone.
bool IsFull(zqTextLine& line);
/// Whether a text is a sentence of some words with its full stop, such as a note.
bool IsWholeSentence(std::wstring_view text);
/// Whether a sentence ends in a text and another one follows.
bool HoldsTwoSentences(std::wstring_view text);
/// Whether the last word of a line ends a sentence, or leads to what follows as a colon does. None ends
/// within brackets.
bool EndsSentence(const zqTextLine& line);
/// Whether another sentence begins with the next line, and not a line of a program.
bool SentenceEndsBefore(const zqTextLine& line, const zqTextLine& next);

/// Whether a line is an equation that stands by itself, or the last one of it: it ends with its number behind
/// a wide gap, or the next line is another one.
bool EndsEquation(zqTextLine& line, const zqTextLine* next);

/// Whether a line says something by itself, as each line of a name and address does: it has several words.
bool IsPhrase(const zqCSO& line);

/// The line right above in the region; null when there is none.
zqTextLine* LineAbove(zqTextLine& line);
/// Whether the sentence of the line above may go on in this one. That of an entry of a table of contents,
/// which ends in a number, does not.
bool MayGoOnFromAbove(zqTextLine& line);
