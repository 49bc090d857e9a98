#pragma once
#include <gtest/gtest.h>

#include "headless/store.h"

/// Tests that load a plug-in: it starts only on a host that has every table.
class WholeHost : public testing::Test {
 protected:
  void SetUp() override {
    for (const char* const table : {"PDFEditRead", "PDFEditWrite", "PagePDEContent"})
      if (headless::findTable(table, 0) == nullptr) GTEST_SKIP() << "the host has no table " << table;
  }
};
