#pragma once
#include <qpdf/QPDF.hh>

#include <functional>
#include <string>
#include <vector>

// The PDF library writes a "#" in a name as it is, where it must be "#23": such a name cannot be read again.
// But it writes a zero byte as "#", so the three bytes 0, "2", "3" come out right, whatever its version.

namespace headless {

class OpenedFile;

/// A name, given with its slash, as it stands in a file.
std::string writtenName(const std::string& name);

/// For as long as it lives, the document's names are spelled so that the library writes them right.
class EscapedNumberSigns {
 public:
  /// The file that the document is read from spares the walk over all objects, as a rule; it may be null.
  EscapedNumberSigns(QPDF& pdf, OpenedFile* source);
  ~EscapedNumberSigns();
  EscapedNumberSigns(const EscapedNumberSigns&) = delete;
  EscapedNumberSigns& operator=(const EscapedNumberSigns&) = delete;

 private:
  void escapeWithin(QPDFObjectHandle object, int depth);

  std::vector<std::function<void()>> undo_;
};

}  // namespace headless
