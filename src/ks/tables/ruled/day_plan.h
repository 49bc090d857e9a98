#pragma once
#include <memory>

class zqCSO;
class zqList;
class zqTblPrototype;

/// "14:30", "9.15 am", "8h", "20h00 - 21h00", "2. 8:45" or "8 - 10 Uhr".
bool IsHour(zqCSO* text);

/// The grid of a plan such as that of lessons, courses or rooms; null when there is none. Hours stand on one
/// side, days or places on the next, and what takes place is written on boxes in between, each as long as it
/// lasts. Much of the grid is empty, and drawn lines that run on below a box part nothing, so only the hours
/// and the boxes tell its rows. A plan whose drawn lines show the same is left to those who read lines.
std::unique_ptr<zqTblPrototype> FindDayPlan(zqCSO& page, const zqList* beams);
