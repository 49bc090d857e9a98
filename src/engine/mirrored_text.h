#pragma once

class zqCSO;

/// Text that is read from the right, as Arabic and Hebrew. A page of such text is read in the mirror: then
/// its lines begin at the left, and so do its lists, indents, columns and tables, and all that holds for text
/// from the left holds for them.
namespace zqMirrored {

/// Whether a page, as it lies in the file, is one of text from the right, with few words from the left. Where
/// there are more, they have lines and lists of their own, which begin at the left.
bool Prevails(zqCSO& page);
/// Letters from the right are taken to be stored backwards, as most pages draw them from the left. Some draw
/// them one by one from the right: there they are in their order, and the marks follow theirs.
void FindLettersInOrder(zqCSO& page);
/// On the same page, loaded anew and mirrored, numbers and words from the left run backwards. Turns them
/// round, each where it stands.
void TurnWordsRound(zqCSO& mirrored);
/// Whether a text of a mirrored page is read from the right when it is shown.
bool IsReadFromRight(zqCSO& text);

}  // namespace zqMirrored
