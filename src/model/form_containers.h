#pragma once
#include "model/container.h"

// The parts of a form. Form recognition makes them from text lines and widgets, from the section down to the
// label of one item; each is written with a tag of its own, and a standard role under which readers know it.

/// The number or letter in front of a form item.
class zqID : public zqContainer {
 public:
  explicit zqID(const char* tag = "ID", bool created = true);
  const char* Nickname() const override { return "ID"; }
  bool AllowedKids(uint32_t typeMask) const override {
    return (typeMask & (zqTypeTextLine | zqTypeTextRun)) != 0;
  }
};

/// The text that says what to fill in.
class zqName : public zqContainer {
 public:
  explicit zqName(const char* tag = "Name", bool created = true);
  const char* Nickname() const override { return "Name"; }
  bool AllowedKids(uint32_t typeMask) const override {
    return (typeMask & (zqTypeTextLine | zqTypeTextRun)) != 0;
  }
};

/// Text that tells how to fill in an item; readers take it for a note. Recognition makes none, they come with
/// documents whose structure has them.
class zqInstruction : public zqContainer {
 public:
  explicit zqInstruction(const char* tag = "Instruction", bool created = true);
  const char* Nickname() const override { return "Instructions"; }
  bool AllowedKids(uint32_t typeMask) const override {
    return (typeMask & (zqTypeTextLine | zqTypeTextRun | zqTypeParagraph)) != 0;
  }
};

/// A part of a form page, between two of the long rules that divide it. The fields of a section are looked
/// for among its own content only.
class zqSection : public zqContainer {
 public:
  explicit zqSection(const char* tag = "Section", bool created = true);
  const char* Nickname() const override { return "Section"; }
};

/// One item to fill in: its number, its name and its widgets.
class zqField : public zqContainer {
 public:
  explicit zqField(const char* tag = "Field", bool created = true);
  const char* Nickname() const override { return "Field"; }
  bool AllowedKids(uint32_t typeMask) const override { return (typeMask & kKids) != 0; }

  static constexpr uint32_t kKids = zqTypeTextLine | zqTypeTextRun | zqTypeAnnot | zqTypeParagraph |
                                    zqTypeArtifact | zqTypeID | zqTypeName | zqTypeInstruction;
  zqDirection m_labelSide = zqDirTop;  ///< where the label stands, seen from the widget
};

/// Fields that belong together, such as the buttons of one question.
class zqFieldGroup : public zqContainer {
 public:
  explicit zqFieldGroup(const char* tag = "FieldGroup", bool created = true);
  const char* Nickname() const override { return "FieldGroup"; }
  bool AllowedKids(uint32_t typeMask) const override {
    return (typeMask & (zqField::kKids | zqTypeField)) != 0;
  }
};
