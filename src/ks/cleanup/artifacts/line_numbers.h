#pragma once
#include "ks/cleanup/artifacts/remove_graphics.h"

/// "Remove Line Numbers" puts the numbers that legal texts and listings print beside their lines into the
/// layout artifact: a column at the side of the text that counts in ones, fives or tens, at even distances
/// or with a number for each line, from the top of the body to its bottom. It begins anew on each page or
/// counts on, and a document may begin amid it. Patents have one between their two columns, for both.
class zqRmvLineNumbers : public zqRemoveGraphics {
 public:
  zqRmvLineNumbers(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Remove Line Numbers"; }
  bool Process(zqCSO* page) override;

  /// Looks for columns that count in this step.
  bool ProcessMultiple(zqCSO* page, uint32_t step);
  /// Whether the text is a number, with nothing but blanks around it.
  static bool GetCountingNumber(std::string_view text, bool allowZero, uint32_t& number);
};
