#pragma once
#include <string>

#include "host/texts.h"
#include "shell/support/texts.h"

/// A host text with an owner. It may hold none, which counts as empty: reading then answers 0, null or false,
/// and editing does nothing.
class CQXText {
 public:
  /// The forms of a text in bytes, with what their argument means.
  enum encodingType : std::int32_t {
    kPdfText = 0,        ///< PDFDocEncoding, or UTF-16 behind FE FF.
    kScriptText = 1,     ///< The host's script code.
    kEncoded = 2,        ///< A HostEncoding.
    kHostEncoded = 3,    ///< The encoding of paths.
    kUserEncoded = 4,    ///< The encoding of the user interface.
    kUnicode = 5,        ///< kHostUtf16Big, kHostUtf16Native or kHostUtf8.
    kMarkedUnicode = 6,  ///< UTF-16 behind FE FF and a zero unit; for getStringCopy only.
  };
  using Argument = std::intptr_t;

  CQXText();
  explicit CQXText(HostText text);  ///< Copies it.
  explicit CQXText(std::uint32_t number);
  explicit CQXText(char pdfCharacter);
  /// The text of a string, name or stream object; empty for any other. script is read when useScript is set;
  /// -1 means the host's encoding.
  CQXText(ObxObj object, std::uint16_t useScript, std::int32_t script);
  CQXText(const CQXText&);
  CQXText(CQXText&&) noexcept;
  CQXText& operator=(CQXText) noexcept;
  ~CQXText();
  /// From bytes in the encoding of the user interface; null gives no text.
  static CQXText ofUser(const char* bytes);
  static CQXText ofId(StrIDS id);

  HostText text() const { return text_; }
  /// Gives the text away; the caller destroys it.
  HostText detach();
  void ensure();
  void erase(bool unused = true);

  void set(HostText const& text);
  void set(StrIDS id);
  void set(std::int32_t number);
  void set(const std::uint16_t* units, std::int32_t size, std::int16_t format);
  void set(const char* bytes, encodingType type, Argument argument);
  void set(const char* bytes, std::int32_t size, encodingType type, Argument argument);
  static Argument getDefaultFormat(encodingType type);

  CQXText& operator+=(HostText tail);
  CQXText operator+(HostText tail) const;
  void appendInt32(std::int32_t number);
  /// Any base but 10 appends the number as a signed decimal one.
  void appendUns32(std::uint32_t number, std::int16_t base);

  std::int32_t compare(HostText const& other) const;  ///< Case does not count.
  std::int32_t compareCaseSensitive(HostText const& other) const;
  /// Where the other text begins in this one, in units; -1 when nowhere.
  std::int32_t find(HostText const& other) const;

  bool isEmpty() const;
  void makeEmpty() const;
  bool canPDEncode() const;
  /// A copy that the caller frees with HostMemFree; null for an empty text. length may be null.
  char* getStringCopy(std::int32_t* length, encodingType type, Argument argument) const;
  std::string utf8() const;
  /// Valid until the text changes or the next call. kUnicode gives the host's own units, whatever the
  /// argument: for UTF-8 there is utf8().
  const char* getString(std::int32_t* length, encodingType type, Argument argument) const;
  std::int32_t len(encodingType type, Argument argument) const;
  std::uint32_t charLen() const;
  std::uint16_t operator[](std::uint32_t index) const;
  HostAtom getQXAtom() const;
  HostEncoding getBestEncoding() const;
  std::int32_t valueAsQXInt32() const;

  void replace(const CQXText& what, const CQXText& with);
  void replace(const char* what, const CQXText& with);
  /// Digits of one script become those of another; each is named by its zero.
  void replaceDigits(std::uint32_t fromZero, std::uint32_t toZero);
  /// White space at the ends, or all of it.
  void stripSpaces(bool all);
  /// Takes what stands between begin and end into out. Positions count bytes, two for each unit; answers the
  /// one behind end, 0 when begin is absent.
  std::int32_t snarf(std::int32_t start, const CQXText& begin, const CQXText& end, CQXText& out) const;
  /// Takes one field of a comma-separated text. False when it is empty.
  bool snarfEntry(std::uint32_t* position, CQXText& out, std::uint16_t unused);
  void normalizeEndOfLineFast();

 private:
  void take(HostText fresh);

  HostText text_;
  mutable char* kept_ = nullptr;  ///< What getString handed out as a PDF text.
};
