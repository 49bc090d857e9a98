#include "ks/text/listings/program_text.h"

#include <gtest/gtest.h>

namespace {

TEST(ProgramText, CommandsByTheirWords) {
  for (const wchar_t* text : {L"ps ax | grep boats", L"nano ~/harbour_start.sh", L"chmod a+x ./open.sh",
                              L"crontab -e", L"$ harbour --list", L"# /etc/init.d/harbour -v",
                              L"cp boats.txt /var/harbour/", L"C:\\boats\\>harbour boats.txt"})
    EXPECT_TRUE(IsCommand(text)) << testing::PrintToString(text);
  for (const wchar_t* text : {L"A/B tests",
                              L"C++",
                              L"~/.profile",
                              L"crontab",
                              L"-e",
                              L"--list",
                              L"",
                              L"$",
                              L"The option -e",
                              L"Harbour | Market",
                              L"harbour | market",
                              L"boats and/or crews",
                              L"speed in km /h",
                              L"mothers- and -in-law",
                              L"1.2 crontab -e",
                              L"boats - crews",
                              L"boats -- crews",
                              L"boats |",
                              L"science | policy and people",
                              L"C:\\boats"})
    EXPECT_FALSE(IsCommand(text)) << testing::PrintToString(text);
}

}  // namespace
