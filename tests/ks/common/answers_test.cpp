/*
 * Checks which lines ask the reader for something: open boxes, a tick between two words or a blank
 * to fill do, while a tick at either end of a phrase does not.
 */
#include "ks/common/answers.h"

#include <gtest/gtest.h>

#include <string>

namespace {

TEST(Answers, WhatAsksForOneIsNoTitle) {
  const struct {
    std::wstring_view text;
    bool asks;
  } cases[] = {
      {L"Can you swim? \u2610 yes \u2610 no", true},
      {L"Yes \u2714No", true},  // ticked in type; the boxes are drawn
      {L"Date: ______", true},
      {L"Why we swim", false},
      {L"\u2714 Ready for the sea", false},
      {L"Ready for the sea \u2714", false},
  };
  for (const auto& c : cases)
    EXPECT_EQ(AsksForAnswer(c.text), c.asks) << std::string(c.text.begin(), c.text.end());
}

}  // namespace
