#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>

class zqCSO;
class zqPageWindow;
class zqSessionData;

/// Pages as text: trees of content objects, written by hand and printed for comparison.
///
///     Page
///       Paragraph "The first line\nand the second." type=H1 size=20   # makes two text lines
///       Region y1000 x600
///         TextLine "One run"
///         TextLine
///           TextRun "Two runs, " @a
///           TextRun "one of them red" fill=red
///       Image 300x200 layer=1                                         # layeroff=2 where it is hidden
///       GraphicRect y50..60 x100..400 fill=gray200 stroke=black
///
/// One object stands on a line, its kids below it and further in. First comes its kind, by the name that
/// dumps use, in any case; then, in any order:
///  - "a text". Lines get a run for it, all other containers get a text line for each of its lines. The
///    escapes \n, \t, \" and \\ are known.
///  - a place: y200 is the top, y200..240 top and bottom, x the same from left to right, 300x40 width and
///    height. What is left out follows from the kids; else objects flow downwards, runs and cells to the
///    right. "nowhere" is what it says: bounds that nobody has set.
///  - @name, by which a test finds the object.
///  - attributes, key=value, or the key alone for a mark. They stand in one table in page_text.cpp; put there
///    what a test needs. Those of runs may stand with the text that makes the runs.
///
/// Everything left out has a sensible value: black text of 12 points, each character as wide as the others,
/// paths that fit their place. A comment begins with # after a blank. The printer leaves out what the reader
/// would put in.
///
/// The page is made in the current session, as if it had just been loaded. Throws PageTextError for what it
/// does not understand.
std::unique_ptr<zqCSO> ReadPage(std::string_view text, std::map<std::string, zqCSO*>* names = nullptr);

/// The object with all below it, also what hidden layers hold. Without places only what the objects are.
std::string PrintPage(zqCSO& root, bool places = true);

/// The same for a part of a large tree.
struct PagePart {
  bool places = true;
  std::function<bool(const zqCSO&)> shows;    ///< false leaves out an object with all below it
  std::function<std::string(zqCSO&)> remark;  ///< stands as a comment behind the object, unless empty
};
std::string PrintPage(zqCSO& root, const PagePart& part);

struct PageTextError : std::runtime_error {
  PageTextError(int line, const std::string& what)
      : std::runtime_error("line " + std::to_string(line) + ": " + what) {}
};

/// A session that holds one page, for tests that need no document.
class TestPage {
 public:
  explicit TestPage(std::string_view text = "Page");
  ~TestPage();
  TestPage(const TestPage&) = delete;
  TestPage& operator=(const TestPage&) = delete;

  /// The object called @name; fails loudly when there is none.
  zqCSO* operator[](const std::string& name) const;
  template <class T>
  T& Get(const std::string& name) const {
    return static_cast<T&>(*(*this)[name]);
  }
  std::string Text(bool places = false) const { return PrintPage(*root, places); }
  /// Shows the layers of a mask only; bit 0 is what belongs to none.
  void ShowLayers(uint32_t mask);

  zqSessionData* session = nullptr;
  zqPageWindow* window = nullptr;
  std::unique_ptr<zqCSO> root;

 private:
  class Names;

  std::unique_ptr<Names> m_host;  // when there is no other
  uint32_t m_id = 0, m_before = 0;
  std::map<std::string, zqCSO*> m_names;
};
