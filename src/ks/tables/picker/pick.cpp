#include "ks/tables/picker/pick.h"

#include "engine/ks.h"
#include "ks/tables/table_content.h"

std::optional<zqTablePick> zqTablePick::Read(const zqKS& source, zqCSO& page) {
  enum { kByPoint = 1, kByRect = 2 };
  const auto parameter = [&](const char* name) {
    int32_t value = -1;
    source.GetParameter(name, value);
    return value;
  };
  if (!page.IsOfType(zqTypePage)) return std::nullopt;
  const int32_t mode = parameter("Table Picker Mode");
  zqTablePick pick;
  if (mode == kByPoint) {
    pick.point = {parameter("Table Picker Y"), parameter("Table Picker X")};
    if (VisibleRectOf(page).IsPointIn(pick.point)) return pick;
  } else if (mode == kByRect) {
    const zqRect asked(parameter("Table Picker Minimum Y"), parameter("Table Picker Maximum Y"),
                       parameter("Table Picker Minimum X"), parameter("Table Picker Maximum X"));
    pick.point = asked.Center();
    if (asked.IsValid() && zqRect::Intersection(asked, VisibleRectOf(page), pick.rect)) return pick;
  }
  return std::nullopt;
}
