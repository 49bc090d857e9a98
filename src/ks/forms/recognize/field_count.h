#pragma once
#include <array>
#include <cstdint>

#include "model/forms/form_object.h"

/// What fields and groups are counted and named as.
enum zqRecType : uint32_t {
  zqRecToggle,
  zqRecFill,
  zqRecCell,
  zqRecTable,
  zqRecRow,
  zqRecComb,
  zqRecSig,
  zqRecList,
  zqRecCombo,
  zqRecOther,
  zqRecGroup,
  zqRecCount
};

/// Numbers fields, and names them by kind and count: "toggle_3".
class zqFormFieldCount {
 public:
  void SetFormName(zqNamedFormObject& object, zqRecType kind) {
    static constexpr const wchar_t* formIDStr[zqRecCount] = {L"toggle_", L"fill_",  L"cell_", L"table_",
                                                             L"row_",    L"comb_",  L"sig_",  L"list_",
                                                             L"combo_",  L"other_", L"group_"};
    zqTmpStr<wchar_t> name(formIDStr[kind]);
    object.SetName(name += ++m_counts[kind]);
  }
  int32_t NextFieldNumber() { return ++m_fields; }

 private:
  std::array<int32_t, zqRecCount> m_counts{};
  int32_t m_fields = 0;
};
