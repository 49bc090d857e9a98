#pragma once
#include <vector>

#include "ks/structure/order/order_regions.h"

// The steps that put the texts of a page into the order of reading, a file each. Those that answer a bool say
// false when there is no memory left.

/// Reads a page in another order where that is clearly better as a whole. Looked at are all orders that come
/// from cutting the page straight across or straight down, again and again, with what stands in a panel read
/// in one go.
///
/// Each step from a text to the next has a price: the way down, aside or up; less where a sentence goes on, a
/// title stands above its text, or a name beside it. So has a cut that tears rows, or a region. Dearest is
/// what comes too early: a step before the one that it counts on from, or leads on from by an arrow, and
/// anything before the title of the page above it. Pictures go with the text that they stand at.
bool ReadInBestOrder(std::vector<zqCSO*>& order, const std::vector<zqRect>& panels,
                     const std::vector<int32_t>& divides, zqCSO& page, const zqOrderFrame& frame);

/// Reads the texts of a page as the file draws them, where that is better than the order found by their
/// places.
///
/// Most programs draw a page in the order in which its author wrote it, though nothing holds them to it. So
/// the drawing order is a witness: it is believed where it contradicts nothing that the places make sure,
/// tears no sentence, and lets the eye go a shorter way or tells of rows: where white runs across the page,
/// what stands below it may be a row of its own, or end all columns. A region that was drawn in several goes,
/// as it holds the title of a box below or lines of two columns, is parted. Where the whole order is not
/// believed, a sentence still goes on where it was drawn on.
bool ReadAsDrawn(std::vector<zqCSO*>& order, const std::vector<zqRect>& rules, const zqOrderFrame& frame);

/// Parts a region whose lines stand at several pictures side by side: what stands below or above one picture
/// alone is a text of its own.
bool PartTextsAtPictures(std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame);
/// Parts the caption of a picture from the text that stands beside both, as a list does beside a drawing.
bool PartCaptionsFromTextsBeside(std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame);
/// Whether a text stands directly below a picture.
bool IsBelowPicture(const zqCSO& text, const zqCSO& picture, const zqOrderFrame& frame);
/// Whether a text between pictures is a title of the next, though it may stand nearer to the last: only such
/// texts stand between these pictures, one above the first, and none right below the last.
bool IsTitleOfNext(std::vector<zqCSO*> objects, const zqCSO& text, const zqOrderFrame& frame);
/// Of pictures side by side, each is read with the text directly below it: its name, or notes on it.
void PutTextsBelowPictures(std::vector<zqCSO*>& order, const zqOrderFrame& frame);

/// Of tables or pictures side by side, each with a title above it, every one is read behind its own title.
bool PutTitlesToTheirs(std::vector<zqCSO*>& order, const zqOrderFrame& frame);

/// Of short texts below each other, each of which names what stands beside it, every one is read before its
/// own: the days of a journey, the steps of a guide, the dates of what happened, or "Name:" on a form.
bool PutTextsToNames(std::vector<zqCSO*>& order, const zqOrderFrame& frame);
/// Makes one block again of two that are no columns but rows, as commands and what they do: the file has
/// written the lines of one right behind those of the other.
bool JoinRows(std::vector<zqOrderElem>& blocks, const zqOrderFrame& frame);
/// Makes one block of a text in a form and what goes on with its rows behind fields, such as the answers to
/// its questions.
bool JoinRowsWithFields(std::vector<zqOrderElem>& blocks, zqCSO& page, const zqOrderFrame& frame);
