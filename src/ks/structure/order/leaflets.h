#pragma once
#include <array>
#include <optional>

#include "ks/cleanup/pagination/doc_data.h"

class OneDSet;

/// The white at the two folds of a sheet that lies on its side and has three panels, one white where that in
/// the middle is empty; none of any other sheet. Sheet and texts are as they are read.
std::optional<std::array<zqSegm, 2>> FindFolds(const OneDSet& texts, const zqRect& sheet);

/// "Order Leaflet" reads a folded sheet as one unfolds it. Its outer side is the first page, where the cover
/// stands last: the panels before that, the flap and the back, come behind the inner side.
class zqOrderLeaflet : public zqDocData {
 public:
  zqOrderLeaflet(uint32_t onMask, uint32_t exceptMask);
  const char* Name() override { return "Order Leaflet"; }
  bool Process(zqCSO* document) override;
};
