#pragma once
#include <string>

#include "model/cso.h"

/// A form XObject: content that the page draws as one piece.
class zqFormXObj : public zqCSO {
 public:
  explicit zqFormXObj(bool created);
  zqFormXObj(const zqFormXObj& other);
  zqFormXObj& operator=(const zqFormXObj& other);

  const char* Nickname() const override { return "FormXObj"; }
  bool AllowedKids(uint32_t) const override { return false; }

  bool m_shading = false;           ///< it paints shadings, or one box, and nothing else
  bool m_hasStructParents = false;  ///< its content has structure of its own
  std::wstring m_formula;           ///< as it is read aloud, where the form draws one; else empty
  int32_t m_source = 0;             ///< number of its object in the file, which many pages may draw
};
