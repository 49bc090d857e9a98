#include "headless/document/number_signs.h"

#include <algorithm>
#include <set>
#include <string_view>

#include "headless/document/opened_file.h"

namespace headless {
namespace {

constexpr int kDeepest = 500;  ///< The library reads no deeper.

bool hasSign(const std::string& name) { return name.find('#') != std::string::npos; }
bool hasSign(QPDFObjectHandle value) { return value.isName() && hasSign(value.getName()); }

std::string escaped(const std::string& name) {
  std::string result;
  for (const char c : name) result += c == '#' ? std::string("\00023", 3) : std::string(1, c);
  return result;
}

QPDFObjectHandle escaped(QPDFObjectHandle name) { return QPDFObjectHandle::newName(escaped(name.getName())); }

bool mayHaveSigns(QPDF& pdf, OpenedFile& source) {
  if (source.contains("#23")) return true;
  std::set<int> packed;
  for (const auto& [object, entry] : pdf.getXRefTable())
    if (entry.getType() == 2) packed.insert(entry.getObjStreamNumber());
  try {
    for (const int number : packed) {
      const auto data = pdf.getObjectByID(number, 0).getStreamData();
      const std::string_view text(reinterpret_cast<const char*>(data->getBuffer()), data->getSize());
      if (text.find("#23") != std::string_view::npos) return true;
    }
  } catch (...) {
    return true;
  }
  return false;
}

}  // namespace

std::string writtenName(const std::string& name) {
  // Most names are words of the structure, which the file has as they are.
  const auto isPlain = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
  if (name.starts_with('/') && std::all_of(name.begin() + 1, name.end(), isPlain)) return name;
  return QPDFObjectHandle::newName(hasSign(name) ? escaped(name) : name).unparse();
}

EscapedNumberSigns::EscapedNumberSigns(QPDF& pdf, OpenedFile* source) {
  if (source != nullptr && !mayHaveSigns(pdf, *source)) return;
  for (auto& object : pdf.getAllObjects()) escapeWithin(object.isStream() ? object.getDict() : object, 0);
}

EscapedNumberSigns::~EscapedNumberSigns() {
  for (auto step = undo_.rbegin(); step != undo_.rend(); ++step) (*step)();
}

void EscapedNumberSigns::escapeWithin(QPDFObjectHandle object, int depth) {
  if (depth > kDeepest || (depth > 0 && object.isIndirect())) return;
  if (object.isArray()) {
    int index = 0;
    for (auto& item : object.getArrayAsVector()) {
      escapeWithin(item, depth + 1);
      if (hasSign(item)) {
        object.setArrayItem(index, escaped(item));
        undo_.emplace_back([object, index, item]() mutable { object.setArrayItem(index, item); });
      }
      ++index;
    }
  } else if (object.isDictionary()) {
    for (auto& [key, value] : object.getDictAsMap()) {
      escapeWithin(value, depth + 1);
      if (!hasSign(key) && !hasSign(value)) continue;
      object.removeKey(key);
      object.replaceKey(escaped(key), hasSign(value) ? escaped(value) : value);
      undo_.emplace_back([object, key = key, value = value]() mutable {
        object.removeKey(escaped(key));
        object.replaceKey(key, value);
      });
    }
  }
}

}  // namespace headless
