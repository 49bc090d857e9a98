#pragma once
#include <cstddef>
#include <vector>

#include "ks/structure/order/order_frame.h"

class zqCSO;
class zqTextLine;

/// Lines of a region that are read in one go, or a whole table, with the pictures that stand at it. Lives
/// while the order of a page is looked at as a whole.
struct TextPart {
  TextPart(zqCSO& from, std::vector<zqCSO*> own, const zqOrderFrame& frame);

  /// Whether it is the title of a text below it.
  bool Heads(const TextPart& below) const;
  /// Whether the sentence at the end goes on in another part.
  bool GoesOnIn(const TextPart& next) const;
  /// Whether the next part is no text of its own.
  bool IsReadOnIn(const TextPart& next) const {
    return next.block == block && !next.isApart && behind.empty() && next.before.empty();
  }

  zqCSO* block;
  std::vector<zqCSO*> lines;           ///< none of a table
  std::vector<zqCSO*> before, behind;  ///< pictures
  zqRect place;                        ///< as it is read
  zqSegm height;                       ///< with its pictures, across which no page is cut
  zqTextLine *first = nullptr, *last = nullptr;
  float size = 0;
  const zqCSO* rest = nullptr;  ///< the text below in which its column goes on
  bool isTitle = false;         ///< short, and no sentence
  bool headsText = false;       ///< is the title of the text right below it
  bool isTurned = false;        ///< runs up the page
  bool isBelowText = false;     ///< belongs to the text above it
  bool isApart = false;         ///< is no text with what stands before it in the region
  bool takesPicture = false;    ///< one that was read too early or too late
};

/// The parts in the order in which they are read now. Columns end at the divides.
std::vector<TextPart> TextPartsOf(const std::vector<zqCSO*>& order, const std::vector<int32_t>& divides,
                                  const zqOrderFrame& frame);

/// Two parts of which one comes first, whatever is read between them.
struct TextTurn {
  size_t first, second;
  bool isStep = true;  ///< leads on from the other, wherever that stands
};
/// The steps of a series that counts on from the first one that is read now, the boxes between which arrows
/// lead, and titles over all columns with what stands above and below them.
std::vector<TextTurn> TurnsOf(const std::vector<TextPart>& parts, zqCSO& page);
