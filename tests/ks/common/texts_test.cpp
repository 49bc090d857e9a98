#include "ks/common/texts.h"

#include <gtest/gtest.h>

TEST(Texts, FontsTellByTheirNamesThatTheyAreBold) {
  for (const char* name :
       {"Arial,Bold", "NimbusRomNo9L-Medi", "CMBX12", "AdvOTb83ee1dd.B", "AdvOT8244d044.BI+03"})
    EXPECT_TRUE(IsBoldName(name)) << name;
  for (const char* name : {"Arial", "Gotham-Medium", "AdvOTb92eb7df.I", "AdvOT863180fb+fb", "B"})
    EXPECT_FALSE(IsBoldName(name)) << name;
}
