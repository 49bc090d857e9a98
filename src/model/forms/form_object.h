#pragma once
#include <cstdint>
#include <memory>

#include "foundation/rect.h"
#include "foundation/tmpstr.h"
#include "model/forms/form_node.h"

class zqContainer;

/// Anything that form recognition knows of a page: what is printed there (ruling lines, small boxes, texts),
/// the cells that the lines make, fields, and groups of these.
///
/// "Gather Form Data" makes the first under a zqFormPage, the recogniser adds the others, and the form writer
/// turns the permitted fields into widgets. All go with the page. Pointers between objects own nothing.
class zqFormObject : public zqFormNode {
 public:
  explicit zqFormObject(zqFormType type) : zqFormNode(type) {}

  virtual void SetRect(const zqRect& rect) { m_rect = rect; }
  /// Only a text has another rectangle than its own.
  virtual zqRect& Rect(bool own) { return m_rect; }

  /// Appends a new object, which this one owns from then on.
  template <class T>
  T& Adopt(std::unique_ptr<T> kid) {
    Append(*kid);
    return *kid.release();
  }

  /// Sets a text in both its forms; null is empty.
  static void SetStrings(zqTmpStr<wchar_t>& wide, zqTmpStr<char>& ansi, const wchar_t* text);
  /// The same without unknown characters, bullets and boxes, and without blanks at the ends.
  static void GenValidName(zqTmpStr<wchar_t>& wide, zqTmpStr<char>& ansi, const wchar_t* text);

  const char* GetTypeString() const;
  /// A line for the object, unless it is the page, and for each of these kinds below it.
  void GetInfo(zqTmpStr<char>& out, uint32_t mask) const;
  /// Writes those lines to a file. Without a path there is nothing to do.
  bool WriteInfo(const char* path, bool append, const char* title) const;
  /// Shows a page to its spy. Without one, the lines go to a file of this process in the temporary folder.
  bool WriteInfo(bool append, const char* title);

  zqRect m_rect;
  int32_t m_id = 0;  ///< its number among the lines, or among the fields and groups; 0 none
  /// Of a text: the serial number of its text line. Of a field: the object number of its widget. 0 none.
  uint32_t m_source = 0;
  /// While the recogniser runs: it is new. Afterwards: it may be written, or put in order.
  bool m_permitted = true;
};

/// An object with a name and a description: a field, or a group.
class zqNamedFormObject : public zqFormObject {
 public:
  using zqFormObject::zqFormObject;
  void SetName(const wchar_t* text) { GenValidName(m_wname, m_name, text); }
  void SetDescription(const wchar_t* text) { GenValidName(m_wdesc, m_desc, text); }

  zqTmpStr<char> m_name;  ///< kind and count, "fill_3"; it serves when the description makes no name
  zqTmpStr<wchar_t> m_wname;
  zqTmpStr<char> m_desc;  ///< the text of its label
  zqTmpStr<wchar_t> m_wdesc;
  int32_t m_confidence = 100;
};

class zqFormGroup : public zqNamedFormObject {
 public:
  using zqNamedFormObject::zqNamedFormObject;
};

/// A place to fill in: one that the document has already, or one that the recogniser proposes.
class zqFormField : public zqNamedFormObject {
 public:
  using zqNamedFormObject::zqNamedFormObject;

  zqContainer* m_element = nullptr;  ///< in the page's tree: what its widget goes into; null without tags
};

/// A field for text, or for a signature.
class zqStringField : public zqFormField {
 public:
  explicit zqStringField(zqFormType type) : zqFormField(type), m_underline(type == zqFormFillInUL) {}

  int32_t m_maxLength = 0;   ///< characters, or the boxes of a comb; 0 no limit
  bool m_underline;          ///< made from a fill-in line, whatever its kind has become since
  bool m_multiLine = false;  ///< one of several lines for one answer
};

/// A check box or radio button.
class zqToggleField : public zqFormField {
 public:
  using zqFormField::zqFormField;

  zqBoxShape m_shape = zqBoxNone;
  int32_t m_border = 0;  ///< the width of the printed line around it
};

/// A list, a combo box or a push button.
class zqGenField : public zqFormField {
 public:
  using zqFormField::zqFormField;
};

/// A drawing of one of the reserved kinds.
class zqGenDraw : public zqFormObject {
 public:
  using zqFormObject::zqFormObject;
};

/// A small box that is drawn in one piece, or is a character.
class zqEnclosure : public zqFormObject {
 public:
  zqEnclosure() : zqFormObject(zqFormEnclosure) {}

  zqBoxShape m_shape = zqBoxNone;
  int32_t m_thickness = 0;
  zqFormField* m_field = nullptr;  ///< the comb that it is a box of
  zqFormColor m_color;
};

/// A piece of printed text. Its own rectangle ends at the baseline, so that descenders reach into nothing.
class zqStaticText : public zqFormObject {
 public:
  zqStaticText() : zqFormObject(zqFormStaticText) {}
  void SetRect(const zqRect& rect) override;
  zqRect& Rect(bool own) override { return own ? m_rect : m_fullRect; }
  void SetBaseline(int32_t baseline);

  zqTmpStr<char> m_text;
  zqTmpStr<wchar_t> m_wtext;
  zqRect m_fullRect;
  int32_t m_baseline = 0;
  int32_t m_size = 0;    ///< tenths of a point
  uint32_t m_style = 0;  ///< flags of its font
  int32_t m_hscale = 0;  ///< per cent
  zqFormColor m_color;
};
