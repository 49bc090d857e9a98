#pragma once

class zqCSO;

/// Joins the number of a section to its title, where it hangs before that in the margin. The numbers of
/// several sections would make a column of the page, and each be heard far from what it counts. False when a
/// piece cannot be moved.
bool zqJoinNumbersToTitles(zqCSO& page);
