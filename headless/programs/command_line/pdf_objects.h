#pragma once
#include <qpdf/QPDFObjectHandle.hh>

#include <string>
#include <vector>

// Reading objects of any kind without a check before each step.

/// The entry, or null for whatever is no dictionary.
inline QPDFObjectHandle entry(QPDFObjectHandle dict, const std::string& key) {
  return dict.isDictionary() ? dict.getKey(key) : QPDFObjectHandle::newNull();
}

/// The elements of an array, or the one object that stands in its place.
inline std::vector<QPDFObjectHandle> each(QPDFObjectHandle list) {
  if (list.isArray()) return list.getArrayAsVector();
  return list.isNull() ? std::vector<QPDFObjectHandle>{} : std::vector{list};
}
