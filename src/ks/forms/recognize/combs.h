#pragma once
#include "ks/forms/recognize/rec_form_field.h"

// A comb is a text field drawn as a row of equal boxes, one to a character. Its field becomes the owner of
// the boxes, so that later stages leave them alone. Where an old field lies, no new one is made.

/// Separate boxes with small, equal gaps.
void FindSpacedCombs(zqRecFormField& rec);
/// Cells that share their dividers: closed ones, or ticks on a base line.
void FindTouchingCombs(zqRecFormField& rec);
/// Lone boxes as wide as those of a comb.
void FindSingletonCombs(zqRecFormField& rec);
/// Combs that only the sign between the groups of a number or a date parts, in place of one box, become one.
void JoinCombs(zqRecFormField& rec);
/// Ticks inside a closed box: the box adds a place at each end of their comb, and one tick alone makes two.
void FindOpenCombEndCaps(zqRecFormField& rec);
