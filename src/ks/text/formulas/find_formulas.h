#pragma once
#include "engine/ks.h"

/// "Find Formulas" puts what a formula has over and under its line into that line, where it is to be read.
///
/// The two parts of a fraction, the upper one first: "a 3/4 cup". It is known by its bar: a rule as long as
/// the text that is centred over it and under it, at half the height of the letters beside it, or by another
/// fraction there. The bar itself is read between the two, as "/".
///
/// A few small letters: an index and an exponent behind what they belong to, in this order, and the limits of
/// a sum, from the lower one on. What names such as "lim" and "max" run over is read behind them.
///
/// The rows that a tall bracket opens or closes, one after the other: those of a matrix, and the cases of a
/// function.
///
/// The sign of a root, before what stands below its bar.
///
/// What follows behind such signs goes on in the same line, and so do the pieces of a formula whose accents
/// or relations part it.
///
/// Boxes that are drawn round parts of a formula, such as its result, are decoration.
class zqFindFormulas : public zqKS {
 public:
  zqFindFormulas(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Find Formulas"; }
  bool Process(zqCSO* page) override;
};
