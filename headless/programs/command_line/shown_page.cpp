/*
 * Finds out what a page paints and how it is marked. lookAt joins the page's content streams and
 * has a Looker walk through the operators, with one stack for the role that marked content gives
 * and another for the scale of areas. Bytes of text go into one of two sets by the innermost role,
 * and pictures add their share of the page. A form is read by the same walk, starts from the role
 * and scale at the place where it is drawn, and adds to the same findings.
 */
#include "headless/programs/command_line/shown_page.h"

#include <algorithm>
#include <bitset>
#include <cmath>
#include <set>

#include "headless/calls.h"
#include "headless/content/lexer.h"
#include "headless/programs/command_line/pdf_objects.h"

using headless::ContentLexer;
using headless::Operand;

namespace {

bool paints(std::string_view operation) {
  static const std::set<std::string_view> all = {"Tj", "TJ", "'", "\"", "Do", "BI", "sh", "S",
                                                 "s",  "f",  "F", "f*", "B",  "B*", "b",  "b*"};
  return all.count(operation) != 0;
}

/// The bytes that text was written with.
class Letters {
 public:
  void add(const ContentLexer& lexer) {
    for (const Operand& operand : lexer.operands()) {
      if (operand.kind == Operand::string) add(lexer.text(operand));
      if (operand.kind != Operand::array) continue;
      const Operand* const items = lexer.items(operand);
      for (std::size_t i = 0; i < operand.end - operand.begin; ++i)
        if (items[i].kind == Operand::string) add(lexer.text(items[i]));
    }
  }
  /// Blanks show nothing, and which codes they have is known to their fonts alone: but they are always the
  /// same few.
  bool makeWords() const { return bytes_.count() > 3; }

 private:
  void add(std::string_view text) {
    for (const char c : text) bytes_.set(static_cast<unsigned char>(c));
  }
  // Counts different bytes, not the length: "noon" has 2 and makes no words, "Page" has 4 and
  // does.
  std::bitset<256> bytes_;
};

/// By how much a matrix enlarges an area.
double enlargement(const std::vector<double>& matrix) {
  // The determinant, without the sign that mirroring gives it: 2 0 0 3 10 10 yields 6. Without six
  // numbers, as for a form with no matrix, the area stays as it is.
  return matrix.size() == 6 ? std::abs(matrix[0] * matrix[3] - matrix[1] * matrix[2]) : 1;
}

/// What marked content makes of what stands in it.
enum class Role { loose, tagged, decoration, runningHead };

Role roleOf(const ContentLexer& lexer, QPDFObjectHandle resources, Role outside) {
  const std::vector<Operand>& operands = lexer.operands();
  // Whatever is nested in an artifact stays part of it, even with an MCID.
  if (operands.empty() || outside == Role::decoration || outside == Role::runningHead) return outside;
  // BDC brings its properties written out or as a name to look up in the resources; BMC has none.
  auto properties = QPDFObjectHandle::newNull();
  if (operands.back().kind == Operand::dictionary)
    properties = QPDFObjectHandle::parse(std::string(lexer.written(operands.back())), "property list");
  else if (operands.size() > 1)
    properties = entry(entry(resources, "/Properties"), std::string("/").append(lexer.text(operands.back())));
  // Content counts as tagged only through an MCID; a Span that has just a language keeps the role
  // around it.
  if (lexer.text(operands.front()) != "Artifact")
    return entry(properties, "/MCID").isInteger() ? Role::tagged : outside;
  QPDFObjectHandle type = entry(properties, "/Type");
  const bool head = type.isNameAndEquals("/Pagination") || type.isNameAndEquals("/Page");
  return head ? Role::runningHead : Role::decoration;
}

class Looker {
 public:
  explicit Looker(double pageArea) : pageArea_(pageArea) {}

  /// Content of the page, or of a form that it draws; the scale is that of areas. Answers whether it could be
  /// read to its end.
  bool read(const std::string& content, QPDFObjectHandle resources, Role, double scale = 1, int depth = 0);

  ShownPage page;
  Letters tagged, untagged;

 private:
  void draw(QPDFObjectHandle object, QPDFObjectHandle resources, Role, double scale, int depth);

  const double pageArea_;
  std::unordered_set<int> forms_;  ///< The numbers of those that were read.
};

bool Looker::read(const std::string& content, QPDFObjectHandle resources, Role outside, double scale,
                  int depth) {
  ContentLexer lexer(content);
  std::vector<Role> roles{outside};
  // Separate from the roles, since q and Q need not nest with marked content. The lowest entry of
  // both stays, so a surplus Q or EMC changes nothing.
  std::vector<double> scales{scale};
  while (lexer.next()) {
    const std::string_view operation = lexer.op();
    const std::vector<Operand>& operands = lexer.operands();
    if (operation == "q") {
      scales.push_back(scales.back());
    } else if (operation == "Q") {
      if (scales.size() > 1) scales.pop_back();
    } else if (operation == "cm") {
      std::vector<double> matrix;
      for (const Operand& operand : operands) matrix.push_back(operand.value);
      // Determinants multiply, so one number per level is enough. On a page of 600 by 800, "300 0
      // 0 400 0 0 cm" gives 120000, and an image, which fills the unit square, covers 0.25 of the
      // page.
      scales.back() *= enlargement(matrix);
    } else if (operation == "BMC" || operation == "BDC") {
      roles.push_back(roleOf(lexer, resources, roles.back()));
    } else if (operation == "EMC") {
      if (roles.size() > 1) roles.pop_back();
    } else if (paints(operation)) {
      // Text of running heads goes into neither set; that of other artifacts counts as untagged.
      const Role role = roles.back();
      page.loose = page.loose || role == Role::loose;
      if (operation == "BI") {
        page.pictures += scales.back() / pageArea_;
        // The data after ID is raw and could look like operators, so the lexer is set behind it.
        // When no end is found, reading stops.
        const bool hasData = lexer.next() && lexer.op() == "ID";
        const std::size_t end = hasData ? headless::findImageEnd(content, lexer.position()) : content.npos;
        if (end == content.npos) return false;
        lexer.moveTo(end + 2);
      } else if (operation == "Do" && !operands.empty()) {
        const std::string name = std::string("/").append(lexer.text(operands.back()));
        draw(entry(entry(resources, "/XObject"), name), resources, role, scales.back(), depth);
      } else if (role != Role::runningHead) {
        (role == Role::tagged ? tagged : untagged).add(lexer);
      }
    }
  }
  return !lexer.damaged();
}

// A form is read once for a page, which also stops one that draws itself; its role and scale are
// those of the first time.
void Looker::draw(QPDFObjectHandle object, QPDFObjectHandle resources, Role role, double scale, int depth) {
  constexpr int kMostDepth = 10;
  if (!object.isStream()) return;
  QPDFObjectHandle dict = object.getDict();
  if (dict.getKey("/Subtype").isNameAndEquals("/Image")) page.pictures += scale / pageArea_;
  if (!dict.getKey("/Subtype").isNameAndEquals("/Form") || depth == kMostDepth ||
      !forms_.insert(object.getObjectID()).second)
    return;
  std::vector<double> matrix;
  for (QPDFObjectHandle& number : each(dict.getKey("/Matrix")))
    matrix.push_back(headless::fromFixed(headless::fixedOf(number)));
  QPDFObjectHandle own = dict.getKey("/Resources");
  headless::intoPlugin("reading a form", [&] {
    read(headless::decodedData(object), own.isDictionary() ? own : resources, role,
         scale * enlargement(matrix), depth + 1);
  });
}

}  // namespace

ShownPage lookAt(HostPage page) {
  const HostRect box = headless::pageBox(page->object);
  const double width = headless::fromFixed(box.right) - headless::fromFixed(box.left);
  const double height = headless::fromFixed(box.top) - headless::fromFixed(box.bottom);
  // An empty box would otherwise make the share of a picture a division by zero.
  Looker looker(std::max(width * height, 1.0));
  headless::intoPlugin("reading a page", [&] {
    std::string content;
    for (QPDFObjectHandle& stream : each(entry(page->object, "/Contents"))) {
      if (stream.isNull()) continue;
      // Leaving here keeps readable false, rather than judging the page by a part of its content.
      if (!stream.isStream() || content.size() > headless::mostStreamData()) return;
      // The line break keeps the last token of one stream from running into the first of the next.
      content += headless::decodedData(stream) + "\n";
    }
    looker.page.readable = looker.read(content, headless::pageEntry(page->object, "/Resources"), Role::loose);
  });
  looker.page.taggedText = looker.tagged.makeWords();
  looker.page.untaggedText = looker.untagged.makeWords();
  return looker.page;
}
