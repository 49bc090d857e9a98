/*
 * Reads the number in front of a form item, compares two such numbers, and clears the flag that
 * marks new fields.
 */
#include "ks/forms/tagging/analyze_form.h"

#include <algorithm>

#include "ks/common/texts.h"
#include "ks/common/tree_tools.h"

std::optional<zqItemID> zqAnalyzeForm::IsValidID(std::string_view text) {
  const auto behindBlanks = [&](size_t from) {
    return std::min(text.find_first_not_of(' ', from), text.size());
  };
  zqItemID id;
  size_t at = behindBlanks(0);
  // The number is clamped at each digit, so a long row of digits cannot overflow it.
  for (; at < text.size() && IsAsciiDigit(text[at]); ++at)
    id.number = zqClampCoord(int64_t{10} * id.number + (text[at] - '0'));
  if (at < text.size() && text[at] >= 'a' && text[at] <= 'z') id.index = text[at++] - 'a';
  // One letter at most is taken: "12a" gives number 12 and index 0, while "12ab" is no ID.
  if (at < text.size() && text[at] != ' ') return {};
  id.end = static_cast<int32_t>(at);
  id.textStart = static_cast<int32_t>(behindBlanks(at));
  id.whole = behindBlanks(at) == text.size();
  return id;
}

std::optional<zqItemID> zqAnalyzeForm::IsValidID(const zqCSO& object) {
  zqTmpStr<char> text = NarrowTextOf(object);
  return IsValidID(std::string_view(text));
}

bool zqAnalyzeForm::IDsMatch(const zqItemID& a, const zqItemID& b) {
  // A number of 0 stands for no digits: "b" matches "12b", but two bare letters do not match each
  // other.
  return a.index == b.index && (a.number == 0 || b.number == 0 ? a.number != b.number : a.number == b.number);
}

void ForgetNewFields(zqCSO& root) {
  for (zqCSO* field : zqCollect(root, zqTypeField)) field->SetTempBool(false, kFieldIsNew);
}
