#include "headless/content/functions.h"

#include "written_pdf.h"

namespace {

std::string stream(const std::string& entries, const std::string& data) {
  return "<< " + entries + " /Length " + std::to_string(data.size()) + " >>\nstream\n" + data + "\nendstream";
}
std::string program(const std::string& text, const std::string& range = "[0 1]") {
  return stream("/FunctionType 4 /Domain [-9 9 -9 9] /Range " + range, text);
}

TEST(Functions, AnswerWhatTheFileSays) {
  const std::string table = "/FunctionType 0 /BitsPerSample 8 /Domain [0 1] /Range [0 1] ";
  const std::string curve = "<< /FunctionType 2 /N 1 /C0 [0.5] /C1 [1] >>";
  const struct {
    std::string function;
    std::vector<double> inputs, expected;  ///< None expected: it cannot be read.
  } kCases[] = {
      {"<< /FunctionType 2 /Domain [0 1] /N 2 /C0 [0 1] /C1 [1 0] >>", {0.5}, {0.25, 0.75}},
      {"<< /FunctionType 2 /N 1 >>", {7}, {1}},
      {stream(table + "/Size [2]", "\xFF@"), {0}, {1}},
      {stream(table + "/Size [3]", std::string("\xFF\0\xFF", 3)), {0.25}, {0.5}},
      {stream(table + "/Size [2] /Encode [1 0] /Decode [0 0.5]", std::string("\0\xFF", 2)), {0}, {0.5}},
      // Two inputs, the first one varying fastest; samples of four bits for two outputs.
      {stream("/FunctionType 0 /BitsPerSample 4 /Domain [0 1 0 1] /Range [0 1 0 1] /Size [2 2]",
              std::string("\x00\xF0\x0F\xFF", 4)),
       {1, 0.5},
       {1, 0.5}},
      {stream(table + "/Size [9]", "short"), {0}, {}},
      {stream(table + "/Size [99999999]", "short"), {0}, {}},
      {"<< /FunctionType 3 /Domain [0 1] /Bounds [0.5] /Encode [0 1 1 0] /Functions [" + curve + curve +
           "] >>",
       {0.75},
       {0.75}},
      {"4 0 R", {0}, {}},  // made of itself, many times over
      {program("{ pop }"), {0.25, 1}, {0.25}},
      {program("{ 2 copy gt { exch } if pop 0 exch sub abs }"), {0.5, 0.25}, {0.25}},
      {program("{ 1 index 0 eq { pop pop 1 } { div } ifelse % a comment }\n }"), {0.5, 2}, {0.25}},
      {program("{ 0.5 3 1 roll }", "[0 1 0 1 0 1]"), {0.1, 0.2}, {0.5, 0.1, 0.2}},
      {program("{ dup mul exch 30 sin add dup 1 gt not {pop true}if }"), {0.25, 0.5}, {1}},
      {program("{ pop pop pop }"), {0, 0}, {}},
      {program("{ 0 div }"), {1, 1}, {}},
      {program("{ 1e9 copy }"), {1, 1}, {}},
      {program("{ add"), {1, 1}, {}},
      {program("{ add loop }"), {1, 1}, {}},
      {"/Identity", {0}, {}},
  };
  for (const auto& one : kCases) {
    OpenDocument document({"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Kids [] /Count 0 >>",
                           one.function,
                           "<< /FunctionType 3 /Bounds [0.2 0.4 0.6] /Encode [0 1 0 1 0 1 0 1]"
                           "   /Functions [4 0 R 4 0 R 4 0 R 4 0 R] >>"});
    const auto function = headless::Function::read(headless::toLibrary(document.object(3)));
    const std::vector<double> found = function != nullptr ? function->at(one.inputs) : std::vector<double>();
    ASSERT_EQ(found.size(), one.expected.size()) << one.function;
    for (std::size_t i = 0; i < found.size(); ++i)
      EXPECT_NEAR(found[i], one.expected[i], 0.002) << one.function;
  }
}

}  // namespace
