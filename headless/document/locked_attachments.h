#pragma once
#include <string>

// A file of which only the attachments are encrypted opens without a password, but not with the PDF library.
// So the library is not told of the encryption: two names are spelled otherwise while it has the file. It
// then hands the attachments and the encryption dictionary on as they are.

namespace headless {

/// Whether the file can be changed without its password. With keys of less than 256 bits it cannot: those
/// depend on the numbers of the objects, which saving changes.
bool onlyAttachmentsAreLocked(const std::string& bytes);
// Neither moves a byte.
void hideEncryption(std::string& bytes);
void showEncryption(std::string& bytes);

}  // namespace headless
