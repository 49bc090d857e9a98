#pragma once
#include <string_view>
#include <vector>

class zqPage;
class zqTextRun;

/// Whether a part of a fraction is only heard as a whole in brackets once a sign is read for the bar: above
/// it a sum, and below it a product as well. Exponents are left out of the text, and so are blanks.
bool NeedsBrackets(std::wstring_view part, bool isBelow);

/// Has the texts above and below the bar of a fraction tell of the brackets that it spares them. The runs are
/// those of the page in reading order, and bar is the place of the one that is read for the bar.
void BracketParts(zqPage& page, const std::vector<zqTextRun*>& runs, size_t bar);
