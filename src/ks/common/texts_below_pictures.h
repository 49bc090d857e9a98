#pragma once
#include <span>

class zqCSO;
class zqTextLine;

/// "Figure 2. The harbour"
bool BeginsCaption(const zqCSO& line);

/// Whether some lines under a picture are no caption of it but begin what follows there: they are a title,
/// larger than the text of the page, a sentence that goes on below, or the item of a list before others. What
/// stands above a caption belongs to the picture.
bool BeginsWhatFollows(std::span<zqTextLine* const> lines, std::span<zqTextLine* const> page);
