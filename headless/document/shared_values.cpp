#include "headless/document/shared_values.h"

#include <string>
#include <unordered_map>

namespace headless {

namespace {

class Values {
 public:
  /// The library reads no object that is nested deeply enough to harm this recursion.
  void shareWithin(QPDFObjectHandle object) {
    if (object.isArray()) {
      for (int i = 0, count = object.getArrayNItems(); i < count; ++i)
        if (QPDFObjectHandle item = object.getArrayItem(i); share(item)) object.setArrayItem(i, item);
    } else if (object.isDictionary()) {
      for (auto& [key, value] : object.getDictAsMap())
        if (share(value)) object.replaceKey(key, value);
    }
  }

 private:
  /// True when the value has become an equal one that was met before.
  bool share(QPDFObjectHandle& value) {
    if (value.isIndirect()) return false;
    if (!value.isName() && !value.isNumber()) {
      shareWithin(value);
      return false;
    }
    const auto [known, fresh] = known_.try_emplace(value.isName() ? value.getName() : value.unparse(), value);
    value = known->second;
    return !fresh;
  }

  std::unordered_map<std::string, QPDFObjectHandle> known_;  ///< By their text.
};

}  // namespace

void shareEqualValues(QPDF& pdf) {
  constexpr long long kManyObjects = 5000;
  QPDFObjectHandle size = pdf.getTrailer().getKey("/Size");
  if (!size.isInteger() || size.getIntValue() < kManyObjects) return;
  Values values;
  for (const auto& [id, entry] : pdf.getXRefTable()) {
    QPDFObjectHandle object = pdf.getObject(id);
    values.shareWithin(object.isStream() ? object.getDict() : object);
  }
}

}  // namespace headless
