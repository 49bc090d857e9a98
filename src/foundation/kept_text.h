#pragma once
#include <string>

#include "foundation/tmpstr.h"

/// A Unicode text that is kept long and read seldom, such as that of every paragraph of a document. It takes
/// a byte for a Latin letter where zqTmpStr takes four, and gives back any element as it was, also half a
/// pair.
class zqKeptText {
 public:
  zqKeptText& operator=(const wchar_t* text);
  zqTmpStr<wchar_t> Get() const;

 private:
  std::string
      m_bytes;  // seven bits of an element in each, the lowest first; the eighth says that more follow
};
