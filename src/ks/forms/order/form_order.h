#pragma once
#include "ks/forms/order/form_layout.h"

/// Puts the kids of the page, and of every group, into the order in which a reader meets them: row by row and
/// from the left, but column by column where a free line or a white space parts them. Cells come after texts
/// and fields, and ruling lines last.
void OrderPage(zqOrderFormField& layout);
