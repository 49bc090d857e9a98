#pragma once
#include <cstdint>

#include "ks/links/link_text.h"

// For other callers: tests for words in running text that point to a page, a table or a figure, and for
// telling such a word from the label of the figure itself. Our finders make no links of them.

namespace links {

/// "page" or "pp."
bool HasPage(const Text& word);
/// index is 0 for a table, 1 a figure, 2 an example, 3 a listing or exhibit.
bool HasOther(const Text& word, int32_t& index);
/// The number of a chapter or a section, such as 2, 2.1.3, A or A.3.
bool IsCapNumber(const Text& word, int16_t& pattern);
/// Whether a paragraph in the area, above or below the run, has a run that names a table or a figure.
bool CheckLinkLabel(zqTextRun& run, const zqRect& area, bool above);
/// Whether the run stands apart from the drawings and paragraphs around it. If not, confidence may tell how
/// likely it belongs to them. pageRect is that of the page's text.
bool CheckArea(zqTextRun& run, const zqRect& pageRect, int16_t& confidence);

}  // namespace links
