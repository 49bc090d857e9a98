/*
 * Builds a small tagged PDF from object texts and prints its structure as short strings, so that a
 * test can compare a whole tree at once. objects() lays out the default texts and lets the caller
 * replace or add some before the OpenDocument base receives them. shape() then follows the kids
 * from an element down, and parents() runs through the parent tree, which tells the same story
 * from the side of the pages. Comparing both shows whether an edit kept them in step.
 */
#pragma once
#include "bridge/parent_tree.h"
#include "bridge/struct_kids.h"
#include "host/atoms.h"
#include "tests/headless/written_pdf.h"

/// A tagged document of two pages. Its paragraph, object 12, runs from the first to the second; the link on
/// the first page, element 13, refers to annotation 7.
class TaggedPdf : public OpenDocument {
 public:
  explicit TaggedPdf(const std::vector<std::pair<int, std::string>>& others = {})
      : OpenDocument(objects(others)) {
    VylQXAtomsInit();
  }

  // /Length counts the data alone, without the newline before "endstream".
  static std::string stream(const std::string& data) {
    return "<< /Length " + std::to_string(data.size()) + " >> stream\n" + data + "\nendstream";
  }

  // Static because it runs before the base exists. Text i becomes object i + 1, and the texts
  // depend on each other: mark 1 on the first page belongs to element 13 because 13 lists it in /K
  // and slot 1 under key 0 names 13. A change to one side needs the other changed too.
  static std::vector<std::string> objects(const std::vector<std::pair<int, std::string>>& others) {
    std::vector<std::string> all{
        "<< /Type /Catalog /Pages 2 0 R /StructTreeRoot 10 0 R /MarkInfo << /Marked true >> >>",
        "<< /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 200 100] "
        "/Resources << /Font << /F1 << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >> >> >>",
        "<< /Type /Page /Parent 2 0 R /StructParents 0 /Contents 5 0 R /Annots [7 0 R] >>",
        "<< /Type /Page /Parent 2 0 R /StructParents 1 /Contents 6 0 R >>",
        stream(
            "BT /F1 12 Tf 9 50 Td /P <</MCID 0>> BDC (begins) Tj EMC /Link <</MCID 1>> BDC (here) Tj EMC ET"),
        stream("BT /F1 12 Tf 9 50 Td /P <</MCID 0>> BDC (ends) Tj EMC /P <</MCID 1>> BDC (Two) Tj EMC ET"),
        "<< /Type /Annot /Subtype /Link /Rect [0 0 9 9] /P 3 0 R /StructParent 2 >>",
        "null",
        "null",
        "<< /Type /StructTreeRoot /K 11 0 R /ParentTree 15 0 R >>",
        "<< /S /Document /P 10 0 R /K [12 0 R 13 0 R 14 0 R] >>",
        "<< /S /P /P 11 0 R /Pg 3 0 R /K [0 << /Type /MCR /Pg 4 0 R /MCID 0 >>] >>",
        "<< /S /Link /P 11 0 R /Pg 3 0 R /K [1 << /Type /OBJR /Obj 7 0 R >>] >>",
        "<< /S /P /P 11 0 R /Pg 4 0 R /K 1 >>",
        "<< /Nums [0 [12 0 R 13 0 R] 1 [12 0 R 14 0 R] 2 13 0 R] >>",
    };
    for (const auto& [number, text] : others) {
      // Numbers start at 1. Number 20 extends the fifteen defaults to twenty, with 16 to 19 as
      // null; of two pairs with one number the later wins.
      if (static_cast<std::size_t>(number) > all.size()) all.resize(static_cast<std::size_t>(number), "null");
      all[static_cast<std::size_t>(number) - 1] = text;
    }
    return all;
  }

  /// The element with its kids: "P(0 4:0)" has marked content 0 of its own page and 0 of page object 4.
  std::string shape(int number) const { return shape(object(number), 0); }

  /// The parent tree by object numbers: "0:[12 13] 2:13".
  std::string parents() const {
    std::string text;
    // The callback captures nothing, so the string travels through the data pointer. Returning 1
    // goes on to the next key.
    HostNumTreeEnum(
        GetParentTree(object(1)),
        [](ObxObj key, ObxObj value, void* data) -> HostBool {
          std::string& out = *static_cast<std::string*>(data);
          out += (out.empty() ? "" : " ") + std::to_string(HostObjGetInteger(key)) + ":";
          if (HostObjGetType(value) != kHostArray) {
            out += std::to_string(HostObjGetID(value));
            return 1;
          }
          for (std::int32_t i = 0; i < HostArrayGetLength(value); ++i)
            out +=
                (i == 0 ? "[" : " ") +
                (isNull(HostArrayGet(value, i)) ? "-" : std::to_string(HostObjGetID(HostArrayGet(value, i))));
          // An empty array never enters the loop that writes the opening bracket, so both are
          // added here.
          out += HostArrayGetLength(value) == 0 ? "[]" : "]";
          return 1;
        },
        &text);
    return text;
  }

 private:
  static std::string shape(ObxObj element, int depth) {
    // Ends the recursion in trees that contain themselves; levels 0 to 5 are printed.
    if (depth > 5) return "...";
    std::string text;
    if (HostObjGetType(entry(element, "S")) == kHostName)
      text = HostAtomGetString(HostObjGetName(entry(element, "S")));
    const std::int32_t count = StructElemGetNumKids(element);
    for (std::int32_t i = 0; i < count; ++i) {
      const ObxObj kid = PDSElementGetKidPrivate(element, i);
      text += i == 0 ? "(" : " ";
      if (HostObjGetType(kid) == kHostInteger)
        text += std::to_string(HostObjGetInteger(kid));
      else if (ObxObjIsPDSMCR(kid))
        text += std::to_string(HostObjGetID(entry(kid, "Pg"))) + ":" + std::to_string(PDSMCRGetMCID(kid));
      else if (ObxObjIsPDSOBJR(kid))
        text += "@" + std::to_string(HostObjGetID(entry(kid, "Obj")));
      else
        text += shape(kid, depth + 1);
    }
    return count > 0 ? text + ")" : text;
  }
};
