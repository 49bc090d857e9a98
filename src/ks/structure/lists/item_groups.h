#pragma once
#include "ks/structure/headings/doc_survey.h"
#include "model/struct_data_records.h"

// What is done inside the containers of lists and contents, once the runs have made them. False when the tree
// refuses a move; what has been made stays.

/// Takes away the containers of labels and texts in the object, and leaves what they hold.
bool DissolveItemParts(zqCSO& object);
/// Of an item, without the containers of its label and its text. Null is no harm.
void MakePlainParagraph(zqParagraph* item);
/// What stands in a list between two items, such as a paragraph, a picture or an inner list, goes into the
/// body of the first: who listens hears one list, as long as it is on the page.
bool GroupListItems(zqDocSurvey& doc);
/// Where label and text of an item begin. Null for what its page took for none.
const zqLIData* FindItemPlace(const zqDocSurvey& doc, const zqParagraph* item);
/// The items of a list get the alignment, margins and indent that most of them have.
void CorrectListItemAlignement(zqDocSurvey& doc);

/// As for lists; and the entries that no run has taken get a container with all that stands between them.
bool GroupTOCItems(zqDocSurvey& doc);
/// The first two tables of contents that stand side by side become one.
bool CombineConsecutiveTOCs(zqCSO& document);
/// A bold line before the first table of contents becomes its caption, if it is large or says "Contents".
bool FindTOCCaption(zqDocSurvey& doc, const zqFontStat& body);
