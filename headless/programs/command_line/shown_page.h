#pragma once
#include "headless/store.h"

/// What somebody sees on a page, and whether it is among what somebody hears.
struct ShownPage {
  bool readable = false;      ///< All of this was found out.
  bool loose = false;         ///< Something is neither tagged nor declared as decoration.
  bool taggedText = false;    ///< Text is tagged, be it as part of a figure.
  bool untaggedText = false;  ///< Other text than that of running heads and feet is not.
  double pictures = 0;        ///< How much of the page they cover; 1 is all.
};

/// Reads the page as it stands, and changes nothing in the document.
ShownPage lookAt(HostPage);
