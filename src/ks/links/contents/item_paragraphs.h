#pragma once
#include "ks/links/contents/toc_page.h"

class zqParagraph;

// The paragraphs of a contents page were made as if it were running text: one may hold many entries, and a
// heading too. A "loose" line is one of a paragraph that is in none of the containers of an entry.

namespace links {

inline constexpr const char* kTocLabel = "TOCI_Label";
inline constexpr const char* kTocTitle = "TOCI_Title";
inline constexpr const char* kTocLeader = "TOCI_Leader";
inline constexpr const char* kTocPage = "TOCI_Page";

/// Gives each entry a paragraph of its own, and the headings between them too. What refuses to be moved stays
/// where it is.
void MakeItemParagraphs(zqTocPage& page);

void MarkAsTocItem(zqTocPage& page, zqParagraph& paragraph, uint16_t confidence);
/// Moves objects from the end of a paragraph into a new one, which is put after another object. Null, and
/// nothing changed, when there is no text line among them.
zqParagraph* SplitOff(zqParagraph& paragraph, const std::vector<zqCSO*>& objects, zqCSO& after);
/// Whether an object only reaches into a rectangle, and its middle lies outside.
bool Grazes(zqCSO& object, const zqRect& rect);

}  // namespace links
